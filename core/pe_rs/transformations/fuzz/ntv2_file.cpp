// Any input is loaded and used, and is validated, clipped, written and printed.

#include "core/pe_rs/transformations/fuzz/input_file.h"
#include "core/pe_rs/transformations/ntv2.h"

namespace {

void shift_points(const std::uint8_t* data, std::size_t size, bool in_memory) {
    auto* file = new ntv2_file;
    file->fp = input_file(data, size);
    if (pe_ntv2_load(nullptr, file, in_memory, nullptr) != PE_CONSTANTS_LOADED)
        return;
    for (const auto [lon, lat] : places_around(file->grids.back().box())) {
        double point[1][2] = {{lon * PE_RADIANS_PER_DEGREE, lat * PE_RADIANS_PER_DEGREE}};
        pe_ntv2_fwd(file, 1, point);
        pe_ntv2_inv(file, 1, point);
    }
    pe_ntv2_close(file);
}

} // namespace

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    // The parity of the size sets `in_memory`: 7 bytes pass true, 8 pass false.
    shift_points(data, size, size % 2);

    ntv2_file file;
    file.fp = input_file(data, size);
    if (pe_ntv2_hdrs_read(&file, true) != NTV2_OK)
        return 0;
    const Pe_grids::File out = input_file(nullptr, 0);
    // No result is taken here, so the steps below run whatever the validation finds.
    pe_ntv2_validate(&file, out.get());
    const pe_gcs_extent_t part = middle_of(file.parents->box());
    // The order matters, and the first failure ends the chain: clip, read the nodes, then write. A
    // file that can't be clipped or read is an ordinary outcome; only a grid that was read but
    // can't be written aborts the run.
    if (pe_ntv2_process_ext(&file, &part) == NTV2_OK && pe_ntv2_data_read(&file, true) == NTV2_OK &&
        pe_ntv2_write_sf(out.get(), &file, file.parents) != NTV2_OK)
        std::abort();
    pe_ntv2_dump(&file, out.get(), NTV2_DUMP_HEADERS | NTV2_DUMP_SUMMARY | NTV2_DUMP_NODES);
    pe_ntv2_list(&file, out.get(), true);
    return 0;
}
