/*
 * Holds the table of known parameters of projections, vertical systems and transformations, each
 * with its code, name, default value, slot and the types of object it belongs to, and answers
 * lookups in it. Codes are found by binary search, which depends on the order of the rows; names
 * are compared row by row, with a second chance for those that begin like a dataset. The slot and
 * default queries and the functions that make parameter objects all start from one of these
 * lookups. Nothing here changes the table, and an unknown key gives null, -1 or 0, depending on
 * the function.
 */
#include "core/pe_rs/projections/parameter_list.h"

#include "core/pe_rs/objects/parameters.h"
#include "core/pe_rs/projections/registry_support.h"

#include <algorithm>

namespace {

// Fills in the authority and version that all rows share. The mask may join several types with a
// bitwise or, as the dataset row does for geographic and vertical transformations.
constexpr pe_parmlist_t parameter_row(int code, const char* name, double default_value, int slot,
                                      int type_mask) {
    return {
        code,     Pe_registry::own_authority, Pe_registry::own_version, name, default_value, slot,
        type_mask};
}

// In the order of the codes.
constexpr pe_parmlist_t parameter_rows[] = {
    parameter_row(PE_PAR_FALSE_EASTING, "False_Easting", 0, PE_SLOT_FALSE_EASTING, PE_TYPE_PROJCS),
    parameter_row(PE_PAR_FALSE_NORTHING, "False_Northing", 0, PE_SLOT_FALSE_NORTHING,
                  PE_TYPE_PROJCS),
    parameter_row(PE_PAR_SCALE_FACTOR, "Scale_Factor", 1, PE_SLOT_SCALE_FACTOR, PE_TYPE_PROJCS),
    parameter_row(PE_PAR_AZIMUTH, "Azimuth", 45, PE_SLOT_AZIMUTH, PE_TYPE_PROJCS),
    parameter_row(PE_PAR_HEIGHT, "Height", 0, PE_SLOT_HEIGHT, PE_TYPE_PROJCS),
    parameter_row(PE_PAR_VERTICAL_SHIFT, "Vertical_Shift", 0, PE_SLOT_VERTICAL_SHIFT,
                  PE_TYPE_VERTCS),
    parameter_row(PE_PAR_DIRECTION, "Direction", 1, PE_SLOT_DIRECTION, PE_TYPE_VERTCS),
    parameter_row(PE_PAR_CENTRAL_MERIDIAN, "Central_Meridian", 0, PE_SLOT_CENTRAL_MERIDIAN,
                  PE_TYPE_PROJCS),
    parameter_row(PE_PAR_LONGITUDE_OF_ORIGIN, "Longitude_Of_Origin", 0, PE_SLOT_LONGITUDE_OF_ORIGIN,
                  PE_TYPE_PROJCS),
    parameter_row(PE_PAR_LONGITUDE_OF_CENTER, "Longitude_Of_Center", -75,
                  PE_SLOT_LONGITUDE_OF_CENTER, PE_TYPE_PROJCS),
    parameter_row(PE_PAR_LONGITUDE_OF_1ST_POINT, "Longitude_Of_1st_Point", 0,
                  PE_SLOT_LONGITUDE_OF_1ST_POINT, PE_TYPE_PROJCS),
    parameter_row(PE_PAR_LONGITUDE_OF_2ND_POINT, "Longitude_Of_2nd_Point", 60,
                  PE_SLOT_LONGITUDE_OF_2ND_POINT, PE_TYPE_PROJCS),
    parameter_row(PE_PAR_CENTRAL_PARALLEL, "Central_Parallel", 0, PE_SLOT_CENTRAL_PARALLEL,
                  PE_TYPE_PROJCS),
    parameter_row(PE_PAR_LATITUDE_OF_ORIGIN, "Latitude_Of_Origin", 0, PE_SLOT_LATITUDE_OF_ORIGIN,
                  PE_TYPE_PROJCS),
    parameter_row(PE_PAR_LATITUDE_OF_CENTER, "Latitude_Of_Center", 40, PE_SLOT_LATITUDE_OF_CENTER,
                  PE_TYPE_PROJCS),
    parameter_row(PE_PAR_LATITUDE_OF_1ST_POINT, "Latitude_Of_1st_Point", 0,
                  PE_SLOT_LATITUDE_OF_1ST_POINT, PE_TYPE_PROJCS),
    parameter_row(PE_PAR_LATITUDE_OF_2ND_POINT, "Latitude_Of_2nd_Point", 60,
                  PE_SLOT_LATITUDE_OF_2ND_POINT, PE_TYPE_PROJCS),
    parameter_row(PE_PAR_STANDARD_PARALLEL_1, "Standard_Parallel_1", 60,
                  PE_SLOT_STANDARD_PARALLEL_1, PE_TYPE_PROJCS),
    parameter_row(PE_PAR_STANDARD_PARALLEL_2, "Standard_Parallel_2", 60,
                  PE_SLOT_STANDARD_PARALLEL_2, PE_TYPE_PROJCS),
    parameter_row(PE_PAR_PSEUDO_STANDARD_PARALLEL_1, "Pseudo_Standard_Parallel_1", 60,
                  PE_SLOT_PSEUDO_STANDARD_PARALLEL_1, PE_TYPE_PROJCS),
    parameter_row(PE_PAR_AUXILIARY_SPHERE_TYPE, "Auxiliary_Sphere_Type", 0,
                  PE_SLOT_AUXILIARY_SPHERE_TYPE, PE_TYPE_PROJCS),
    parameter_row(PE_PAR_OPTION, "Option", 0, PE_SLOT_OPTION, PE_TYPE_PROJCS),
    parameter_row(PE_PAR_X_SCALE, "X_Scale", 1, PE_SLOT_X_SCALE, PE_TYPE_PROJCS),
    parameter_row(PE_PAR_Y_SCALE, "Y_Scale", 1, PE_SLOT_Y_SCALE, PE_TYPE_PROJCS),
    parameter_row(PE_PAR_XY_PLANE_ROTATION, "XY_Plane_Rotation", 0, PE_SLOT_XY_PLANE_ROTATION,
                  PE_TYPE_PROJCS),
    parameter_row(PE_PAR_X_AXIS_TRANSLATION, "X_Axis_Translation", 0, PE_SLOT_X_AXIS_TRANSLATION,
                  PE_TYPE_GEOGTRAN),
    parameter_row(PE_PAR_Y_AXIS_TRANSLATION, "Y_Axis_Translation", 0, PE_SLOT_Y_AXIS_TRANSLATION,
                  PE_TYPE_GEOGTRAN),
    parameter_row(PE_PAR_Z_AXIS_TRANSLATION, "Z_Axis_Translation", 0, PE_SLOT_Z_AXIS_TRANSLATION,
                  PE_TYPE_GEOGTRAN),
    parameter_row(PE_PAR_X_AXIS_ROTATION, "X_Axis_Rotation", 0, PE_SLOT_X_AXIS_ROTATION,
                  PE_TYPE_GEOGTRAN),
    parameter_row(PE_PAR_Y_AXIS_ROTATION, "Y_Axis_Rotation", 0, PE_SLOT_Y_AXIS_ROTATION,
                  PE_TYPE_GEOGTRAN),
    parameter_row(PE_PAR_Z_AXIS_ROTATION, "Z_Axis_Rotation", 0, PE_SLOT_Z_AXIS_ROTATION,
                  PE_TYPE_GEOGTRAN),
    parameter_row(PE_PAR_SCALE_DIFFERENCE, "Scale_Difference", 0, PE_SLOT_SCALE_DIFFERENCE,
                  PE_TYPE_GEOGTRAN),
    parameter_row(PE_PAR_DATASET, "Dataset_", 0, PE_SLOT_DATASET,
                  PE_TYPE_GEOGTRAN | PE_TYPE_VERTTRAN),
    parameter_row(PE_PAR_X_COORDINATE_OF_ROTATION_ORIGIN, "X_Coordinate_of_Rotation_Origin", 0,
                  PE_SLOT_X_COORDINATE_OF_ROTATION_ORIGIN, PE_TYPE_GEOGTRAN),
    parameter_row(PE_PAR_Y_COORDINATE_OF_ROTATION_ORIGIN, "Y_Coordinate_of_Rotation_Origin", 0,
                  PE_SLOT_Y_COORDINATE_OF_ROTATION_ORIGIN, PE_TYPE_GEOGTRAN),
    parameter_row(PE_PAR_Z_COORDINATE_OF_ROTATION_ORIGIN, "Z_Coordinate_of_Rotation_Origin", 0,
                  PE_SLOT_Z_COORDINATE_OF_ROTATION_ORIGIN, PE_TYPE_GEOGTRAN),
    parameter_row(PE_PAR_LONGITUDE_OFFSET, "Longitude_Offset", 0, PE_SLOT_LONGITUDE_OFFSET,
                  PE_TYPE_GEOGTRAN),
    parameter_row(PE_PAR_LATITUDE_OFFSET, "Latitude_Offset", 0, PE_SLOT_LATITUDE_OFFSET,
                  PE_TYPE_GEOGTRAN),
    parameter_row(PE_PAR_VERTICAL_OFFSET, "Vertical_Offset", 0, PE_SLOT_VERTICAL_OFFSET,
                  PE_TYPE_VERTTRAN),
    parameter_row(PE_PAR_LATITUDE_OF_EVALUATION, "Latitude_Of_Evaluation", 0,
                  PE_SLOT_LATITUDE_OF_EVALUATION, PE_TYPE_VERTTRAN),
    parameter_row(PE_PAR_LONGITUDE_OF_EVALUATION, "Longitude_Of_Evaluation", 0,
                  PE_SLOT_LONGITUDE_OF_EVALUATION, PE_TYPE_VERTTRAN),
    parameter_row(PE_PAR_INCLINATION_NORTH, "Inclination_North", 0, PE_SLOT_INCLINATION_NORTH,
                  PE_TYPE_VERTTRAN),
    parameter_row(PE_PAR_INCLINATION_EAST, "Inclination_East", 0, PE_SLOT_INCLINATION_EAST,
                  PE_TYPE_VERTTRAN),
    parameter_row(PE_PAR_INTERPOLATION_TYPE, "Interpolation_Type", 0, PE_SLOT_INTERPOLATION_TYPE,
                  PE_TYPE_VERTTRAN),
};
// The binary search by code needs this order, so a row in the wrong place stops the build instead
// of making some codes impossible to find. Equal codes would pass, and the search would then
// return the first of them.
static_assert(std::ranges::is_sorted(parameter_rows, {}, &pe_parmlist_t::code));

// The order of the rows is that of the codes and does not help here, so the rows are tried in
// turn. This lookup knows whole names only; the rule for dataset prefixes is added in
// pe_parmlist_from_name.
const pe_parmlist_t* find_parameter(const char* name) {
    for (const pe_parmlist_t& row : parameter_rows) {
        if (pe_strcmp_ci(row.name, name) == 0)
            return &row;
    }
    return nullptr;
}

// The buffer has nine characters, eight for the prefix and one for the terminator, so whatever
// follows the prefix is cut off before the comparison: dataset_abc matches, while a name without
// the underscore does not.
bool names_dataset(const char* name) {
    char prefix[sizeof "dataset_"];
    pe_strncpy(prefix, name, sizeof prefix);
    return pe_strcmp_i(prefix, "dataset_") == 0;
}

} // namespace

// With constinit the span is set up at compile time, so initialisers of static objects elsewhere
// can use it whatever order they run in.
constinit const std::span<const pe_parmlist_t> pe_parmlist_tbl = parameter_rows;

// The search stops at the first row whose code is not less than the one sought. That may be the
// end of the table, which has to be ruled out before the row is read, or the next higher code,
// which counts as not found.
const pe_parmlist_t* pe_parmlist_from_code(int code) {
    const pe_parmlist_t* row =
        std::ranges::lower_bound(parameter_rows, code, {}, &pe_parmlist_t::code);
    return row != std::end(parameter_rows) && row->code == code ? row : nullptr;
}

// The whole name is tried first. A name that fails but has the dataset prefix gets the common
// dataset row, so that any number of such names share one code, slot and default.
const pe_parmlist_t* pe_parmlist_from_name(const char* name) {
    if (const pe_parmlist_t* row = find_parameter(name))
        return row;
    return names_dataset(name) ? pe_parmlist_from_code(PE_PAR_DATASET) : nullptr;
}

// Callers have to test for -1 before using the result as an index.
int pe_parmlist_index_from_code(int code) {
    const pe_parmlist_t* row = pe_parmlist_from_code(code);
    return row ? row->slot : -1;
}

// Names with the dataset prefix lead to the dataset slot here.
int pe_parmlist_index_from_name(const char* name) {
    const pe_parmlist_t* row = pe_parmlist_from_name(name);
    return row ? row->slot : -1;
}

// Many rows have 0 as their default, so a result of 0 does not tell whether the code is known.
double pe_parmlist_default_from_code(int code) {
    const pe_parmlist_t* row = pe_parmlist_from_code(code);
    return row ? row->default_value : 0;
}

// Looks up whole names only. A longer dataset name is not found and gives 0, which is also the
// default in the dataset row, so the answer is the same.
double pe_parmlist_default_from_name(const char* name) {
    const pe_parmlist_t* row = find_parameter(name);
    return row ? row->default_value : 0;
}

int pe_parmlist_count() {
    return int(std::size(parameter_rows));
}

// Objects that are not parameters are left alone. The name must match a row as a whole, without
// the rule for dataset prefixes; otherwise the row handed on is null.
void pe_parmlist_set_code(pe_object_t* parameter) {
    if (pe_parameter_p(parameter))
        Pe_registry::stamp(parameter, find_parameter(parameter->name));
}

// Code, name and value all come from the table here, and the object is marked PE_STATUS_CODE. The
// two functions below use PE_STATUS_STRING instead.
pe_object_t* pe_parmlist_parameter_from_code(int code, pe_err_t* err) {
    const pe_parmlist_t* row = pe_parmlist_from_code(code);
    if (!row)
        return Pe_registry::unknown_code(err, 218, __func__, code);
    return Pe_registry::with_status(pe_parameter_new_parmlist(row, row->default_value, err),
                                    PE_STATUS_CODE);
}

// Differs from the function above in that the value comes from the caller and the row's default is
// not used.
pe_object_t* pe_parmlist_parameter_from_code_value(int code, pe_err_t* err, double value) {
    const pe_parmlist_t* row = pe_parmlist_from_code(code);
    if (!row)
        return Pe_registry::unknown_code(err, 218, __func__, code);
    return Pe_registry::with_status(pe_parameter_new_parmlist(row, value, err), PE_STATUS_STRING);
}

// Accepts longer dataset names as well, because it goes through pe_parmlist_from_name; the value
// is the row's default. An unknown name is reported through `err`, together with the name of this
// function.
pe_object_t* pe_parmlist_parameter_from_name(const char* name, pe_err_t* err) {
    const pe_parmlist_t* row = pe_parmlist_from_name(name);
    if (!row)
        return Pe_registry::unknown_name(err, 308, __func__, name);
    return Pe_registry::with_status(pe_parameter_new_parmlist(row, row->default_value, err),
                                    PE_STATUS_STRING);
}
