#pragma once

// The registry of the parameters of projected and vertical systems and of transformations: constant
// data, for any thread at any time.

#include "core/pe_rs/objects/object.h"

#include <span>

// Codes.
enum : int {
    PE_PAR_FALSE_EASTING = 100001,
    PE_PAR_FALSE_NORTHING = 100002,
    PE_PAR_SCALE_FACTOR = 100003,
    PE_PAR_AZIMUTH = 100004,
    PE_PAR_HEIGHT = 100005,
    PE_PAR_VERTICAL_SHIFT = 100006,
    PE_PAR_DIRECTION = 100007,
    PE_PAR_CENTRAL_MERIDIAN = 100010,
    PE_PAR_LONGITUDE_OF_ORIGIN = 100011,
    PE_PAR_LONGITUDE_OF_CENTER = 100012,
    PE_PAR_LONGITUDE_OF_1ST_POINT = 100013,
    PE_PAR_LONGITUDE_OF_2ND_POINT = 100014,
    PE_PAR_CENTRAL_PARALLEL = 100020,
    PE_PAR_LATITUDE_OF_ORIGIN = 100021,
    PE_PAR_LATITUDE_OF_CENTER = 100022,
    PE_PAR_LATITUDE_OF_1ST_POINT = 100023,
    PE_PAR_LATITUDE_OF_2ND_POINT = 100024,
    PE_PAR_STANDARD_PARALLEL_1 = 100025,
    PE_PAR_STANDARD_PARALLEL_2 = 100026,
    PE_PAR_PSEUDO_STANDARD_PARALLEL_1 = 100027,
    PE_PAR_AUXILIARY_SPHERE_TYPE = 100035,
    PE_PAR_OPTION = 100036,
    PE_PAR_X_SCALE = 100037,
    PE_PAR_Y_SCALE = 100038,
    PE_PAR_XY_PLANE_ROTATION = 100039,
    PE_PAR_X_AXIS_TRANSLATION = 100040,
    PE_PAR_Y_AXIS_TRANSLATION = 100041,
    PE_PAR_Z_AXIS_TRANSLATION = 100042,
    PE_PAR_X_AXIS_ROTATION = 100043,
    PE_PAR_Y_AXIS_ROTATION = 100044,
    PE_PAR_Z_AXIS_ROTATION = 100045,
    PE_PAR_SCALE_DIFFERENCE = 100046,
    PE_PAR_DATASET = 100047,
    PE_PAR_X_COORDINATE_OF_ROTATION_ORIGIN = 100048,
    PE_PAR_Y_COORDINATE_OF_ROTATION_ORIGIN = 100049,
    PE_PAR_Z_COORDINATE_OF_ROTATION_ORIGIN = 100050,
    PE_PAR_LONGITUDE_OFFSET = 100051,
    PE_PAR_LATITUDE_OFFSET = 100052,
    PE_PAR_VERTICAL_OFFSET = 100060,
    PE_PAR_LATITUDE_OF_EVALUATION = 100061,
    PE_PAR_LONGITUDE_OF_EVALUATION = 100062,
    PE_PAR_INCLINATION_NORTH = 100063,
    PE_PAR_INCLINATION_EAST = 100064,
    PE_PAR_INTERPOLATION_TYPE = 100065,
};

// Slots in an array of PE_PARM_MAX parameters or values. Parameters that share a slot exclude each
// other.
enum : int {
    PE_SLOT_FALSE_EASTING = 0,
    PE_SLOT_FALSE_NORTHING = 1,
    PE_SLOT_SCALE_FACTOR = 5,
    PE_SLOT_AZIMUTH = 7,
    PE_SLOT_HEIGHT = 15,
    PE_SLOT_VERTICAL_SHIFT = 0,
    PE_SLOT_DIRECTION = 1,
    PE_SLOT_CENTRAL_MERIDIAN = 2,
    PE_SLOT_LONGITUDE_OF_ORIGIN = 2,
    PE_SLOT_LONGITUDE_OF_CENTER = 10,
    PE_SLOT_LONGITUDE_OF_1ST_POINT = 8,
    PE_SLOT_LONGITUDE_OF_2ND_POINT = 9,
    PE_SLOT_CENTRAL_PARALLEL = 6,
    PE_SLOT_LATITUDE_OF_ORIGIN = 6,
    PE_SLOT_LATITUDE_OF_CENTER = 11,
    PE_SLOT_LATITUDE_OF_1ST_POINT = 3,
    PE_SLOT_LATITUDE_OF_2ND_POINT = 4,
    PE_SLOT_STANDARD_PARALLEL_1 = 3,
    PE_SLOT_STANDARD_PARALLEL_2 = 4,
    PE_SLOT_PSEUDO_STANDARD_PARALLEL_1 = 3,
    PE_SLOT_AUXILIARY_SPHERE_TYPE = 12,
    PE_SLOT_OPTION = 15,
    PE_SLOT_X_SCALE = 12,
    PE_SLOT_Y_SCALE = 13,
    PE_SLOT_XY_PLANE_ROTATION = 14,
    PE_SLOT_X_AXIS_TRANSLATION = 0,
    PE_SLOT_Y_AXIS_TRANSLATION = 1,
    PE_SLOT_Z_AXIS_TRANSLATION = 2,
    PE_SLOT_X_AXIS_ROTATION = 3,
    PE_SLOT_Y_AXIS_ROTATION = 4,
    PE_SLOT_Z_AXIS_ROTATION = 5,
    PE_SLOT_SCALE_DIFFERENCE = 6,
    PE_SLOT_DATASET = 15,
    PE_SLOT_X_COORDINATE_OF_ROTATION_ORIGIN = 7,
    PE_SLOT_Y_COORDINATE_OF_ROTATION_ORIGIN = 8,
    PE_SLOT_Z_COORDINATE_OF_ROTATION_ORIGIN = 9,
    PE_SLOT_LONGITUDE_OFFSET = 10,
    PE_SLOT_LATITUDE_OFFSET = 11,
    PE_SLOT_VERTICAL_OFFSET = 0,
    PE_SLOT_LATITUDE_OF_EVALUATION = 6,
    PE_SLOT_LONGITUDE_OF_EVALUATION = 2,
    PE_SLOT_INCLINATION_NORTH = 13,
    PE_SLOT_INCLINATION_EAST = 14,
    PE_SLOT_INTERPOLATION_TYPE = 12,
};

struct pe_parmlist_t {
    int code;
    const char* auth_name;
    const char* auth_version;
    const char* name;
    double default_value;
    int slot;
    int type_mask; // the types of object that may hold the parameter
};

extern const std::span<const pe_parmlist_t> pe_parmlist_tbl;

// Null, -1 or 0 when there is no such entry. Names compare loosely, and "Dataset_" followed by a
// file name finds the entry "Dataset_".
const pe_parmlist_t* pe_parmlist_from_code(int code);
const pe_parmlist_t* pe_parmlist_from_name(const char* name);
int pe_parmlist_index_from_code(int code);
int pe_parmlist_index_from_name(const char* name);
double pe_parmlist_default_from_code(int code);
double pe_parmlist_default_from_name(const char* name);
int pe_parmlist_count();

// Gives a parameter the code and authority of the entry with exactly its name, if there is one.
void pe_parmlist_set_code(pe_object_t* parameter);

// A new parameter object with the default or the given value, or null and a report.
pe_object_t* pe_parmlist_parameter_from_code(int code, pe_err_t* err);
pe_object_t* pe_parmlist_parameter_from_code_value(int code, pe_err_t* err, double value);
pe_object_t* pe_parmlist_parameter_from_name(const char* name, pe_err_t* err);
