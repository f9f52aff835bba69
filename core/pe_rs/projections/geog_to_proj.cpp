/*
 * Converts points in place between the angular unit and the grid unit of a projected coordinate
 * system, through the forward or inverse function in its setup. Those functions work in radians
 * and in metres without the false origin, so each call is wrapped in scaling before and after. If
 * nothing was converted, the first scaling is undone to hand back the input, apart from rounding
 * and clamped latitudes. Bad arguments give -1, a missing setup or function gives 0.
 */
#include "core/pe_rs/projections/geog_to_proj.h"

#include "core/pe_rs/geodesy/angles.h"
#include "core/pe_rs/objects/projcs.h"
#include "core/pe_rs/projections/parameter_list.h"

#include <algorithm>
#include <span>

namespace {

void to_angular_unit(const pe_projcs_setup_t& setup, std::span<double[2]> points) {
    const double unit = setup.radians_per_unit;
    for (auto& [lon, lat] : points) {
        lon /= unit;
        lat /= unit;
    }
}

// The false origin is in metres and so is added before the division: x = 1000 with an easting of
// 500000 and a unit of 0.3048 gives about 1643700.8.
void to_grid(const pe_projcs_setup_t& setup, std::span<double[2]> points) {
    const double unit = setup.metres_per_unit;
    const double easting = setup.parm[PE_SLOT_FALSE_EASTING];
    const double northing = setup.parm[PE_SLOT_FALSE_NORTHING];
    for (auto& [x, y] : points) {
        x = (x + easting) / unit;
        y = (y + northing) / unit;
    }
}

} // namespace

int pe_geog_to_proj(const pe_object_t* projcs, int n, double (*coord)[2]) {
    if (!pe_projcs_p(projcs) || !coord || n < 0)
        return -1;
    const pe_projcs_setup_t* setup = pe_projcs_setup(projcs);
    if (!setup || !setup->forward)
        return 0;

    const std::span points(coord, n);
    const double unit = setup->radians_per_unit;
    for (auto& [lon, lat] : points) {
        lon *= unit;
        // Keeps a pole that rounding pushed past 90° on the globe, but also pulls any larger
        // latitude back to the pole.
        lat = std::clamp(lat * unit, -PE_HALF_PI, PE_HALF_PI);
    }
    const int count = setup->forward(setup->sph, setup->parm, n, coord, setup->ivals, setup->dvals);
    // With partial success all points are scaled to the grid, including those that failed.
    if (count < 1)
        to_angular_unit(*setup, points);
    else
        to_grid(*setup, points);
    return count;
}

int pe_proj_to_geog(const pe_object_t* projcs, int n, double (*coord)[2]) {
    return pe_proj_to_geog_center(projcs, n, coord, 0);
}

int pe_proj_to_geog_center(const pe_object_t* projcs, int n, double (*coord)[2], double center) {
    if (!pe_projcs_p(projcs) || !coord || n < 0)
        return -1;
    const pe_projcs_setup_t* setup = pe_projcs_setup(projcs);
    if (!setup || !setup->inverse)
        return 0;

    const std::span points(coord, n);
    const double unit = setup->metres_per_unit;
    const double easting = setup->parm[PE_SLOT_FALSE_EASTING];
    const double northing = setup->parm[PE_SLOT_FALSE_NORTHING];
    for (auto& [x, y] : points) {
        x = x * unit - easting;
        y = y * unit - northing;
    }
    const int count = setup->inverse(setup->sph, setup->parm, n, coord, setup->ivals, setup->dvals);
    if (count < 1) {
        to_grid(*setup, points);
        return count;
    }
    // The centre arrives in the angular unit, so it is turned into radians and applied before the
    // longitudes leave radians. A centre of zero skips this step.
    if (const double middle = center * setup->radians_per_unit; !pe_is_tiny(middle)) {
        for (auto& point : points)
            point[0] = pe_delta_center(point[0], middle);
    }
    to_angular_unit(*setup, points);
    return count;
}

int pe_proj_geog(const pe_object_t* projcs, int n, double (*coord)[2], int direction) {
    if (direction == PE_TRANSFORM_G_TO_P)
        return pe_geog_to_proj(projcs, n, coord);
    // An unknown direction returns 0 and leaves the points untouched.
    return direction == PE_TRANSFORM_P_TO_G ? pe_proj_to_geog(projcs, n, coord) : 0;
}
