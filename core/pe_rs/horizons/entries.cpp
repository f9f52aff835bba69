/*
 * Supplies registry entries with pole flags, default parameter objects and the extent of a
 * projected system. For an extent it reads the spheroid and parameters, asks a callback for the
 * farthest points, projects these if they are geographic, and then adds the false origin and
 * converts to the system's unit. On a return of 0, `min` and `max` have not been written.
 */
#include "core/pe_rs/horizons/entries.h"

#include "core/pe_rs/geodesy/vectors.h"
#include "core/pe_rs/objects/objects.h"

namespace Pe_horizons {

std::uint32_t poles_of(const Part& part) {
    const auto pole_at = [&](double latitude) {
        const bool reached =
            std::ranges::any_of(part.points, [=](Point p) { return pe_eq(p.y, latitude); });
        return reached == part.inclusive ? Pole::point_inside : Pole::outside;
    };
    return poles(pole_at(PE_HALF_PI), pole_at(-PE_HALF_PI));
}

int store_defaults(pe_object_t** parameters, std::initializer_list<int> codes) {
    for (const int code : codes)
        parameters[pe_parmlist_index_from_code(code)] =
            pe_parmlist_parameter_from_code(code, nullptr);
    return static_cast<int>(codes.size());
}

int extent_of_points(const pe_object_t* projcs, Extreme_points extremes, Plane plane, double* min,
                     double* max) try {
    if (!pe_projcs_p(projcs))
        return 0;
    double sph[2], parm[PE_PARM_MAX];
    pe_coordsys_spheroid_pair(projcs, sph);
    pe_projcs_parm_array(projcs, parm);
    // The callbacks count longitudes from the central meridian, so the forward projection below
    // must see 0 here too.
    parm[PE_SLOT_CENTRAL_MERIDIAN] = 0;

    Points points = extremes(sph, parm);
    const int count = static_cast<int>(points.size());
    if (count == 0)
        return 0;
    if (plane == Plane::geographic) {
        const pe_prj_func forward = pe_projection_forward(pe_projcs_projection(projcs));
        // All points have to project, because an extent made from some of them could be too small.
        if (!forward || forward(sph, parm, count, as_pairs(points), nullptr, nullptr) != count)
            return 0;
    }

    const double metres_per_unit = pe_linunit_factor(pe_projcs_unit(projcs));
    for (Point& point : points) {
        // Still metres here, like the false origin, hence the sum before the division.
        point.x = (point.x + parm[PE_SLOT_FALSE_EASTING]) / metres_per_unit;
        point.y = (point.y + parm[PE_SLOT_FALSE_NORTHING]) / metres_per_unit;
        if (!std::isfinite(point.x) || !std::isfinite(point.y))
            return 0;
    }
    pe_xyminmax_from_coordarray(as_pairs(points), count, min, max);
    return 1;
} catch (const std::bad_alloc&) {
    return 0;
}

} // namespace Pe_horizons
