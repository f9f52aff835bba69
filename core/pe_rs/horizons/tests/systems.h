/*
 * Builds projected systems for the horizon tests and reads back what the library derives from
 * them. A system from make_system goes to gcs_horizon, pcs_horizon or info_of. A horizon is then
 * walked with parts_of and points_of, and area_of tells which way a ring runs. The spans own
 * nothing, so the horizon pointer has to outlive them.
 */
#pragma once

#include "core/pe_rs/geodesy/angles.h"
#include "core/pe_rs/horizons/horizon.h"
#include "core/pe_rs/objects/objects.h"
#include "core/pe_rs/objects/pcsinfo.h"
#include "core/pe_rs/projections/parameter_list.h"
#include "core/pe_rs/projections/projection_list.h"

#include <gtest/gtest.h>

#include <map>
#include <optional>

namespace Test_horizons {

inline constexpr double radius = 6378137;
inline constexpr double sphere = 0, spheroid = 1 / 298.257223563; // flattenings

// Values by parameter code.
using Values = std::map<int, double>;

enum : int {
    cm = PE_PAR_CENTRAL_MERIDIAN,
    lon0 = PE_PAR_LONGITUDE_OF_ORIGIN,
    lat0 = PE_PAR_LATITUDE_OF_ORIGIN,
    lonc = PE_PAR_LONGITUDE_OF_CENTER,
    latc = PE_PAR_LATITUDE_OF_CENTER,
    lon1 = PE_PAR_LONGITUDE_OF_1ST_POINT,
    lat1 = PE_PAR_LATITUDE_OF_1ST_POINT,
    lon2 = PE_PAR_LONGITUDE_OF_2ND_POINT,
    lat2 = PE_PAR_LATITUDE_OF_2ND_POINT,
    sp1 = PE_PAR_STANDARD_PARALLEL_1,
    sp2 = PE_PAR_STANDARD_PARALLEL_2,
    pseudo_sp = PE_PAR_PSEUDO_STANDARD_PARALLEL_1,
    central_parallel = PE_PAR_CENTRAL_PARALLEL,
    scale = PE_PAR_SCALE_FACTOR,
    azimuth = PE_PAR_AZIMUTH,
    rotation = PE_PAR_XY_PLANE_ROTATION,
    x_scale = PE_PAR_X_SCALE,
    height = PE_PAR_HEIGHT,
    option = PE_PAR_OPTION,
    sphere_type = PE_PAR_AUXILIARY_SPHERE_TYPE,
    fe = PE_PAR_FALSE_EASTING,
    fn = PE_PAR_FALSE_NORTHING,
};

// A system in degrees with the projection's default parameters, but for those among `values`.
inline pe_object_ptr make_system(const char* projection_name, double flattening,
                                 const Values& values = {}, double metres_per_unit = 1) {
    pe_object_t* projection = pe_projlist_projection_from_name(projection_name, nullptr);
    pe_object_t* parameters[PE_PARM_MAX] = {};
    pe_projection_defaults(projection, parameters);
    // The loop goes over the projection's own parameters, so a code in `values` that it lacks is
    // passed over in silence and the defaults stand.
    for (pe_object_t* parameter : parameters) {
        if (const auto value = values.find(pe_parameter_code(parameter)); value != values.end())
            pe_parameter_value_set(parameter, value->second);
    }
    pe_object_t* geogcs = pe_geogcs_new(
        "G", pe_datum_new("D", pe_spheroid_new("S", radius, flattening)),
        pe_primem_new("Greenwich", 0), pe_angunit_new("Degree", PE_RADIANS_PER_DEGREE));
    pe_object_ptr system(pe_projcs_new("P", geogcs, projection, parameters,
                                       pe_linunit_new("Unit", metres_per_unit)));
    // An expectation does not end the test: after a failure the null system still goes back to the
    // caller.
    EXPECT_TRUE(system) << projection_name;
    return system;
}

inline pe_horizon_ptr gcs_horizon(const pe_object_ptr& system) {
    return pe_horizon_ptr(pe_horizon_gcs_generate(system.get()));
}

inline pe_horizon_ptr pcs_horizon(const pe_object_ptr& system) {
    return pe_horizon_ptr(pe_horizon_pcs_generate(system.get()));
}

inline std::span<const pe_horizon_t> parts_of(const pe_horizon_ptr& horizon) {
    // The first record carries the number of parts for the whole array. A null horizon gives an
    // empty span, so a loop over it does nothing.
    return {horizon.get(), horizon ? static_cast<std::size_t>(horizon->nump) : 0};
}

inline std::span<const double[2]> points_of(const pe_horizon_t& part) {
    return {part.coord, static_cast<std::size_t>(part.size)};
}

// With the domain as computed, unless another mode is asked for.
inline std::optional<pe_pcsinfo_t> info_of(const pe_object_ptr& system, int mode = 3) {
    pe_pcsinfo_t* record = pe_pcsinfo_generate_extended(system.get(), mode);
    // Copied before the record is deleted, so the caller has nothing to free. No record gives an
    // empty optional.
    const auto info = record ? std::optional(*record) : std::nullopt;
    pe_pcsinfo_del(record);
    return info;
}

// Positive for a clockwise ring.
inline double area_of(const pe_horizon_t& ring) {
    double sum = 0;
    const double* origin = ring.coord[0];
    // Sums a fan of triangles from the first point, each counted twice; fewer than three points
    // give 0. For (0,0), (0,1), (1,1), (1,0), (0,0) the terms are 1, 1 and 0, so the area is 1,
    // and the closing point adds nothing.
    for (int i = 1; i + 1 < ring.size; ++i) {
        const double *p = ring.coord[i], *q = ring.coord[i + 1];
        sum += (q[0] - origin[0]) * (p[1] - origin[1]) - (p[0] - origin[0]) * (q[1] - origin[1]);
    }
    return sum / 2;
}

} // namespace Test_horizons
