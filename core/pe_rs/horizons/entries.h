#pragma once

// Makes registry entries of functions that work with values.

#include "core/pe_rs/horizons/parts.h"
#include "core/pe_rs/horizons/vectors.h"
#include "core/pe_rs/objects/pcsinfo.h"

#include <optional>

namespace Pe_horizons {

// `build(sph, parm)` returns a Part or Parts.
template <auto build>
pe_horizon_t* horizon_from(const double* sph, double* parm) try {
    return publish(build(sph, parm));
} catch (const std::bad_alloc&) {
    return nullptr;
}

// A pole's location and geometry, as the information record's flags have them.
enum class Pole : std::uint32_t {
    outside = 0x0,
    point_on_outline = 0x5,
    point_inside = 0x6,
    line_on_outline = 0x9,
    curve_on_outline = 0xd,
};

constexpr std::uint32_t poles(Pole north, Pole south) {
    return static_cast<std::uint32_t>(north) << PE_PCSINFO_NORTH_POLE_LOCATION_SHIFT |
           static_cast<std::uint32_t>(south) << PE_PCSINFO_SOUTH_POLE_LOCATION_SHIFT;
}
constexpr std::uint32_t poles(Pole both) {
    return poles(both, both);
}
// `near` is the north pole for a positive `latitude`, otherwise the south pole.
constexpr std::uint32_t poles_from(double latitude, Pole near, Pole far = Pole::outside) {
    return latitude > 0 ? poles(near, far) : poles(far, near);
}

// A pole is inside if a ring or box reaches it, or if a hole does not.
std::uint32_t poles_of(const Part& part);

inline constexpr std::uint32_t edge_duplicated = PE_PCSINFO_HORIZON_EDGE_DUPLICATED;
inline constexpr std::uint32_t convex = PE_PCSINFO_HORIZON_CONVEX_HULL;
inline constexpr std::uint32_t entire_world = PE_PCSINFO_ENTIRE_WORLD;
inline constexpr std::uint32_t densify = PE_PCSINFO_DENSIFICATION_NEEDED;
inline constexpr std::uint32_t upright = PE_PCSINFO_CENTRAL_MERIDIAN_VERTICAL;
inline constexpr std::uint32_t pannable = PE_PCSINFO_PANNABLE_RECTANGLE;

constexpr std::uint32_t flag_if(bool condition, std::uint32_t flag) {
    return condition ? flag : 0;
}

struct Description {
    double central_meridian;
    std::uint32_t flags;
};

// `describe(sph, parm)` returns a Description, or an empty optional for impossible parameters.
template <auto describe>
int info_from(pe_pcsinfo_t* info, const pe_object_t*, const double* sph, double* parm,
              double radians_per_unit) try {
    const std::optional<Description> description = describe(sph, parm);
    if (!description)
        return -1;
    info->central_meridian = description->central_meridian / radians_per_unit;
    info->flags = description->flags;
    return 0;
} catch (const std::bad_alloc&) {
    return -1;
}

template <std::uint32_t flags, int meridian_slot = PE_SLOT_CENTRAL_MERIDIAN>
Description always(const double*, const double* parm) {
    return {parm[meridian_slot], flags};
}

int store_defaults(pe_object_t** parameters, std::initializer_list<int> codes);

// The false origin and the parameters with the given codes.
template <int... codes>
int defaults_with(pe_object_t** parameters) {
    return store_defaults(parameters, {PE_PAR_FALSE_EASTING, PE_PAR_FALSE_NORTHING, codes...});
}

// Returns the points at which a projection reaches farthest, or none. It is given a central
// meridian of 0, and may change `parm` further.
using Extreme_points = Points (*)(const double* sph, double* parm);

enum class Plane { geographic, projected };

int extent_of_points(const pe_object_t* projcs, Extreme_points extremes, Plane plane, double* min,
                     double* max);

template <Extreme_points extremes, Plane plane = Plane::geographic>
int extent_from(const pe_object_t* projcs, double* min, double* max) {
    return extent_of_points(projcs, extremes, plane, min, max);
}

// An entry without raster horizons.
template <auto horizon_gcs, auto horizon_pcs, auto describe>
constexpr pe_hzn_vector_t entry(int code, pe_dflts_func defaults,
                                pe_pcsminmax_func extent = nullptr) {
    return {code,
            horizon_from<horizon_gcs>,
            horizon_from<horizon_pcs>,
            nullptr,
            nullptr,
            info_from<describe>,
            defaults,
            extent};
}

template <auto raster_gcs, auto raster_pcs>
constexpr pe_hzn_vector_t with_rasters(pe_hzn_vector_t vector) {
    vector.raster_gcs = horizon_from<raster_gcs>;
    vector.raster_pcs = horizon_from<raster_pcs>;
    return vector;
}

} // namespace Pe_horizons
