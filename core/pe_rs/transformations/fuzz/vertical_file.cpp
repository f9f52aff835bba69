// The first byte chooses format and interpolation. The rest is the file, which is used on demand
// and again after clipping.

#include "core/pe_rs/transformations/fuzz/input_file.h"
#include "core/pe_rs/transformations/vertical_formats.h"

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    // The choice takes one byte, and `data + 1` and `size - 1` below rely on its being there.
    if (size == 0)
        return 0;
    const pe_vtm_format_t* formats[] = {&pe_vtm_egm96_format, &pe_vtm_geoid_format,
                                        &pe_vtm_vertcon_format, &pe_vtm_vtgridfile_format};
    constexpr int types[] = {PE_VTM_BILINEAR, PE_VTM_BIQUADRATIC, PE_VTM_BICUBIC, PE_VTM_SMOOTH};
    auto owned = std::make_unique<vtm_header>();
    vtm_header* header = owned.get();
    header->fp = input_file(data + 1, size - 1);
    pe_constants_t constants;
    // The low two bits choose the format and the next two the interpolation: a first byte of 6
    // gives 6 % 4 = 2, vertcon, and 6 / 4 % 4 = 1, biquadratic. `owned` gives the header up only
    // once it has been read; until then it still frees it.
    if (formats[data[0] % 4]->hdr_from_file(header, types[data[0] / 4 % 4], 0) != 0 ||
        pe_vtm_std_load_constants(&constants, owned.release(), false, nullptr) !=
            PE_CONSTANTS_LOADED)
        return 0;

    // A point may be refused, but a value that is reported as good must be finite.
    const auto interpolate = [header] {
        for (const auto [lon, lat] : places_around(header->box())) {
            double value;
            if (pe_vtm_std_interpolate(header, &value, lon, lat) == 0 && !std::isfinite(value))
                std::abort();
        }
    };
    interpolate();
    const pe_gcs_extent_t part = middle_of(header->box());
    if (pe_vtm_std_read_data(header, &part) == PE_CONSTANTS_LOADED)
        interpolate();
    pe_vtm_std_unload_constants(&constants);
    return 0;
}
