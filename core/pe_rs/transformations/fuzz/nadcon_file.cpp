// Any input serves as both files of a grid, which is used on demand and again after clipping.

#include "core/pe_rs/transformations/fuzz/input_file.h"
#include "core/pe_rs/transformations/nadcon.h"

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    auto* grid = new nadcon_grid;
    // Each half gets a stream of its own, though both hold the same bytes.
    for (nadcon_grid::Half& half : grid->halves)
        half.file = input_file(data, size);
    if (pe_mth_nh_load_constants(nullptr, grid, false, nullptr) != PE_CONSTANTS_LOADED)
        return 0;

    // The box is copied before the grid is clipped, so both rounds of shift_points start from the
    // same box, and the second also tries places that the clipped grid may no longer hold.
    const Pe_grids::Box box{grid->xmin, grid->ymin, grid->xmax, grid->ymax};
    const auto shift_points = [&] {
        for (const auto [lon, lat] : places_around(box)) {
            double point[1][2] = {{lon * PE_RADIANS_PER_DEGREE, lat * PE_RADIANS_PER_DEGREE}};
            pe_mth_nh_fwd(grid, 1, point);
            pe_mth_nh_inv(grid, 1, point);
        }
    };
    shift_points();
    const pe_gcs_extent_t part = middle_of(box);
    if (pe_mth_nh_data_from_file(grid, &part) == PE_CONSTANTS_LOADED) {
        shift_points();
        pe_mth_nh_close(grid);
    }
    return 0;
}
