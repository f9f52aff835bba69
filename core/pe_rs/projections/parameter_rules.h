/*
 * Checks parameter lists, compares them and prepares their values, through small function
 * templates that the constants in Rules bind to families of projections. A family's needs are
 * template arguments, so that each list becomes a function of its own with the plain signature
 * that Parameter_rules can store. Parameters and values come as arrays indexed by the PE_SLOT
 * numbers: the cone check and tangent_at_origin look at which parameter pointers are set, while
 * the comparisons read only the doubles. Some constants borrow functions from earlier ones, so
 * their order in Rules matters.
 */
#pragma once

// Which parameters each family of projections needs, and when two lists of them are equivalent.

#include "core/pe_rs/objects/functions.h"
#include "core/pe_rs/projections/registry_support.h"

namespace Pe_registry {

// The functions that check, compare and prepare the lists of one family. A family without a
// comparison or a preparation of its own leaves `comp` and `parm` null.
struct Parameter_rules {
    pe_valid_func valid;
    pe_prj_comp_func comp = nullptr;
    pe_prj_parm_func parm = nullptr;
};

// Every projection expects a false origin before anything else.
template <Need... Needs>
int projection_needs(pe_object_t* const* parameters, const char* name, pe_err_t* err) {
    // Constant data, one array for each set of template arguments. With an empty pack it still
    // holds the false origin, so it never has zero length.
    static constexpr Need needs[] = {expected(PE_PAR_FALSE_EASTING),
                                     expected(PE_PAR_FALSE_NORTHING), Needs...};
    return check_needs(needs, parameters, name, err);
}

// A cone needs something in at least one of the given slots.
template <int... Slots>
int cone_needs(pe_object_t* const* parameters, const char* name, pe_err_t* err) {
    const int valid =
        projection_needs<needed(PE_PAR_CENTRAL_MERIDIAN), expected(PE_PAR_LATITUDE_OF_ORIGIN)>(
            parameters, name, err);
    // Presence counts, not the value: a parallel given as 0 fills its slot. With none filled the
    // answer is 0, whatever the check above found.
    if ((parameters[Slots] || ...))
        return valid;
    report_missing(err, PE_ERR_ERROR, name, "Standard_Parallel_1/Standard_Parallel_2");
    return 0;
}

// Equal false origins, central meridians and values in the given slots; all others are ignored.
template <int... Slots>
int same_slots(const double* a, const double* b) {
    const auto same = [a, b](int slot) { return a[slot] == b[slot]; };
    // The values must be exactly equal, with no tolerance, and a NaN makes two lists differ. With
    // no slots given, the last part is true and the first three decide.
    return same(PE_SLOT_FALSE_EASTING) && same(PE_SLOT_FALSE_NORTHING) &&
           same(PE_SLOT_CENTRAL_MERIDIAN) && (same(Slots) && ...);
}

// The same with the latitude of origin, and the standard parallels in either order.
template <int... Slots>
int same_cone(const double* a, const double* b) {
    constexpr int first = PE_SLOT_STANDARD_PARALLEL_1, second = PE_SLOT_STANDARD_PARALLEL_2;
    // The parallels are compared as pairs: 30 and 60 match 60 and 30, but 30 and 30 do not match
    // 30 and 60, as they would if each value were merely looked up in the other list.
    return same_slots<PE_SLOT_LATITUDE_OF_ORIGIN, Slots...>(a, b) &&
           ((a[first] == b[first] && a[second] == b[second]) ||
            (a[first] == b[second] && a[second] == b[first]));
}

// Without standard parallels the cone touches at the latitude of origin.
inline void tangent_at_origin(pe_object_t* const* parameters, double* values) {
    // One given parallel is enough to leave the values alone. Only the first slot is written: an
    // origin at 45 without parallels gives a first parallel of 45, and the second stays as it was.
    if (!parameters[PE_SLOT_STANDARD_PARALLEL_1] && !parameters[PE_SLOT_STANDARD_PARALLEL_2])
        values[PE_SLOT_STANDARD_PARALLEL_1] = values[PE_SLOT_LATITUDE_OF_ORIGIN];
}

inline void unit_axis_scales(pe_object_t* const*, double* values) {
    for (const int slot : {PE_SLOT_X_SCALE, PE_SLOT_Y_SCALE}) {
        // The parameters are not consulted, so a scale given as 0 also becomes 1. Slot 12 holds
        // the auxiliary sphere type in other families, where 0 must not be changed into 1, so this
        // suits only those with axis scales.
        if (values[slot] == 0)
            values[slot] = 1;
    }
}

namespace Rules {

inline constexpr Need meridian = needed(PE_PAR_CENTRAL_MERIDIAN);
inline constexpr Need parallel = needed(PE_PAR_STANDARD_PARALLEL_1);
inline constexpr Need origin = expected(PE_PAR_LATITUDE_OF_ORIGIN);
inline constexpr Need scale = expected(PE_PAR_SCALE_FACTOR);
inline constexpr Need option = expected(PE_PAR_OPTION);
inline constexpr Need sphere_type = needed(PE_PAR_AUXILIARY_SPHERE_TYPE);
inline constexpr Need centre_lon = needed(PE_PAR_LONGITUDE_OF_CENTER);
inline constexpr Need centre_lat = needed(PE_PAR_LATITUDE_OF_CENTER);
inline constexpr Need azimuth = needed(PE_PAR_AZIMUTH);
inline constexpr Need rotation = needed(PE_PAR_XY_PLANE_ROTATION);
inline constexpr Need lon1 = needed(PE_PAR_LONGITUDE_OF_1ST_POINT);
inline constexpr Need lon2 = needed(PE_PAR_LONGITUDE_OF_2ND_POINT);
inline constexpr Need lat1 = needed(PE_PAR_LATITUDE_OF_1ST_POINT);
inline constexpr Need lat2 = needed(PE_PAR_LATITUDE_OF_2ND_POINT);

template <Need... Needs>
inline constexpr Parameter_rules needs = {projection_needs<Needs...>};

inline constexpr auto world = needs<meridian>;
inline constexpr auto world_auxs = needs<meridian, sphere_type>;
inline constexpr auto one_parallel = needs<meridian, parallel>;
inline constexpr auto one_parallel_auxs = needs<meridian, parallel, sphere_type>;
inline constexpr auto with_origin = needs<meridian, origin>;
inline constexpr auto with_origin_auxs = needs<meridian, sphere_type, origin>;
inline constexpr auto scaled = needs<scale, meridian, origin>;
inline constexpr auto scaled_auxs = needs<scale, meridian, sphere_type, origin>;
inline constexpr auto centred = needs<centre_lon, centre_lat>;
inline constexpr auto centred_auxs = needs<centre_lon, centre_lat, sphere_type>;
inline constexpr auto raised = needs<centre_lon, centre_lat, needed(PE_PAR_HEIGHT)>;
inline constexpr auto oblique = needs<scale, centre_lon, centre_lat, azimuth>;
inline constexpr auto rectified = needs<scale, centre_lon, centre_lat, azimuth, rotation>;
inline constexpr auto two_points = needs<lon1, lon2, lat1, lat2>;
inline constexpr auto oblique_two_points = needs<scale, lon1, lon2, lat1, lat2, centre_lat>;
inline constexpr auto interrupted = needs<option, meridian>;
inline constexpr auto fuller = needs<option>;
inline constexpr auto berghaus = needs<meridian, rotation, origin>;
inline constexpr auto loximuthal = needs<meridian, needed(PE_PAR_CENTRAL_PARALLEL)>;
// The longitude of origin has its own code but shares slot 2 with the central meridian, so code
// that reads values by slot finds it in the same place.
inline constexpr auto new_zealand = needs<needed(PE_PAR_LONGITUDE_OF_ORIGIN), origin>;

inline constexpr Parameter_rules mercator = {one_parallel.valid,
                                             same_slots<PE_SLOT_STANDARD_PARALLEL_1>};
// The sphere type takes part in the comparison, so lists that differ in nothing else are not
// equivalent.
inline constexpr Parameter_rules mercator_auxs = {
    projection_needs<expected(PE_PAR_AUXILIARY_SPHERE_TYPE), meridian, parallel>,
    same_slots<PE_SLOT_STANDARD_PARALLEL_1, PE_SLOT_AUXILIARY_SPHERE_TYPE>};
inline constexpr Parameter_rules conic = {
    cone_needs<PE_SLOT_STANDARD_PARALLEL_1, PE_SLOT_STANDARD_PARALLEL_2>, same_cone<>};
// Lists that differ only in the scale factor are equivalent for `conic`, but not here.
inline constexpr Parameter_rules ney = {conic.valid, same_cone<PE_SLOT_SCALE_FACTOR>};
// A latitude of origin alone is enough for this cone; tangent_at_origin then supplies the
// parallel.
inline constexpr Parameter_rules lambert_conic = {
    cone_needs<PE_SLOT_STANDARD_PARALLEL_1, PE_SLOT_STANDARD_PARALLEL_2,
               PE_SLOT_LATITUDE_OF_ORIGIN>,
    ney.comp, tangent_at_origin};
inline constexpr Parameter_rules krovak = {
    projection_needs<scale, centre_lon, centre_lat, needed(PE_PAR_PSEUDO_STANDARD_PARALLEL_1),
                     azimuth, expected(PE_PAR_X_SCALE), expected(PE_PAR_Y_SCALE),
                     expected(PE_PAR_XY_PLANE_ROTATION)>,
    nullptr, unit_axis_scales};

} // namespace Rules
} // namespace Pe_registry
