#pragma once

// Spheroids, prime meridians, and geodetic and vertical datums.

#include "core/pe_rs/objects/object.h"

#include <array>
#include <span>

// `axis` is the semi-major axis in metres, `flattening` lies from 0 (a sphere) to 1.
pe_object_t* pe_spheroid_new_errext(const char* name, double axis, double flattening,
                                    pe_err_t* err);
pe_object_t* pe_spheroid_new(const char* name, double axis, double flattening);
// An invalid object counts as the unit sphere.
double pe_spheroid_axis(const pe_object_t* spheroid);
double pe_spheroid_flattening(const pe_object_t* spheroid);
double pe_spheroid_esquared(const pe_object_t* spheroid);
double pe_spheroid_semiminor_axis(const pe_object_t* spheroid);

struct pe_spheroid_row_t {
    int code;
    const char* name;
    double axis;
    double flattening;
};
// In the order of pe_strcmp_ci.
extern const std::span<const pe_spheroid_row_t> pe_spheroid_tbl;

// The built-in spheroid of this name, or null. When both values are close to its own, they are
// replaced by those.
const pe_spheroid_row_t* pe_spheroid_validate(const char* name, double* axis, double* flattening);

// The longitude is in degrees east of Greenwich, whatever the unit of the system that uses it.
pe_object_t* pe_primem_new_errext(const char* name, double longitude, pe_err_t* err);
pe_object_t* pe_primem_new(const char* name, double longitude);
double pe_primem_longitude(const pe_object_t* primem);

pe_object_t* pe_datum_new_errext(const char* name, pe_object_t* spheroid, pe_err_t* err);
pe_object_t* pe_datum_new(const char* name, pe_object_t* spheroid);
pe_object_t* pe_datum_spheroid(const pe_object_t* datum);

// TOWGS84 of a text: three translations in metres, three rotations in seconds of arc and a scale
// difference in parts per million, in the sense of PE_MTH_POSITION_VECTOR.
using pe_to_wgs84_t = std::array<double, 7>;
// Null unless the datum was read with one, as databases have none.
const pe_to_wgs84_t* pe_datum_to_wgs84(const pe_object_t* datum);
void pe_datum_to_wgs84_set(pe_object_t* datum, const pe_to_wgs84_t& values);

// A vertical datum is nothing but its name, which must not be empty.
pe_object_t* pe_vdatum_new_errext(const char* name, pe_err_t* err);
pe_object_t* pe_vdatum_new(const char* name);
