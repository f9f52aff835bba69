#pragma once

// The registries of geographic ("meth"), vertical ("vtmeth") and planar ("htmeth") transformation
// methods: constant data, for any thread at any time.
//
// All three have the same accessors. Look-ups give null when there is no such entry, and compare
// names loosely. `_set_code` gives a method object the code and authority of the entry of its name,
// if there is one. `_<type>_from_code` and `_from_name` make a new method object, or report and
// give null. `_get_*` answer from the entry with the object's code.

#include "core/pe_rs/objects/functions.h"

#include <span>

struct pe_mth_vector_t {
    int code;
    const char* auth_name;
    const char* auth_version;
    const char* name;
    pe_mth_func fwd;
    pe_mth_func inv;
    pe_mth_load_func load; // null, like `unload`, for a method without a grid
    pe_unload_func unload;
    pe_dflts_func dflts;
    pe_valid_func valid;
    pe_usable_func usable; // null for a method that can always run
};

struct pe_vtm_vector_t {
    int code;
    const char* auth_name;
    const char* auth_version;
    const char* name;
    int coordsys_type; // the types of horizontal system that it accepts; 0 for any
    pe_vtm_func fwd;
    pe_vtm_func inv;
    pe_vtm_load_func load;
    pe_unload_func unload;
    pe_dflts_func dflts;
    pe_valid_func valid;
    pe_usable_func usable;
};

struct pe_htm_vector_t {
    int code;
    const char* auth_name;
    const char* auth_version;
    const char* name;
    pe_htm_func fwd;
    pe_htm_func inv;
    pe_object_t* (*array)(); // a new array with the coefficients of the identity
};

extern const pe_mth_vector_t pe_mth_bursa_wolf_vector, pe_mth_coordinate_frame_vector,
    pe_mth_geocentric_translation_vector, pe_mth_geographic_2d_offset_vector, pe_mth_harn_vector,
    pe_mth_longitude_rotation_vector, pe_mth_molodensky_vector, pe_mth_molodensky_abridged_vector,
    pe_mth_molodensky_badekas_vector, pe_mth_nadcon_vector, pe_mth_ntv2_vector, pe_mth_null_vector,
    pe_mth_position_vector_vector, pe_mth_unit_change_vector;
extern const pe_vtm_vector_t pe_vtm_egm84_vector, pe_vtm_egm84_ns_vector, pe_vtm_egm96_vector,
    pe_vtm_egm96_ns_vector, pe_vtm_geoid_vector, pe_vtm_vertcon_vector, pe_vtm_vtgridfile_vector,
    pe_vtm_vertical_offset_vector, pe_vtm_vertical_offset_slope_vector;
extern const pe_htm_vector_t pe_htm_2d_projective_parametric_vector,
    pe_htm_affine_parametric_vector;

extern const std::span<const pe_mth_vector_t* const> pe_methlist_tbl;
extern const std::span<const pe_vtm_vector_t* const> pe_vtmethlist_tbl;
extern const std::span<const pe_htm_vector_t* const> pe_htmethlist_tbl;

const pe_mth_vector_t* pe_methlist_from_code(int code);
const pe_mth_vector_t* pe_methlist_from_name(const char* name);
const pe_mth_vector_t* pe_methlist_from_indx(int index);
int pe_methlist_count();
void pe_methlist_set_code(pe_object_t* method);
pe_object_t* pe_methlist_method_from_code(int code, pe_err_t* err);
pe_object_t* pe_methlist_method_from_name(const char* name, pe_err_t* err);
pe_mth_func pe_methlist_get_forward(const pe_object_t* method);
pe_mth_func pe_methlist_get_inverse(const pe_object_t* method);
pe_mth_load_func pe_methlist_get_constfunc(const pe_object_t* method);
pe_unload_func pe_methlist_get_unloadfunc(const pe_object_t* method);
pe_dflts_func pe_methlist_get_dfltsfunc(const pe_object_t* method);
pe_valid_func pe_methlist_get_validfunc(const pe_object_t* method);
pe_usable_func pe_methlist_get_usablefunc(const pe_object_t* method);

const pe_vtm_vector_t* pe_vtmethlist_from_code(int code);
const pe_vtm_vector_t* pe_vtmethlist_from_name(const char* name);
const pe_vtm_vector_t* pe_vtmethlist_from_indx(int index);
int pe_vtmethlist_count();
void pe_vtmethlist_set_code(pe_object_t* vtmethod);
pe_object_t* pe_vtmethlist_vtmethod_from_code(int code, pe_err_t* err);
pe_object_t* pe_vtmethlist_vtmethod_from_name(const char* name, pe_err_t* err);
pe_vtm_func pe_vtmethlist_get_forward(const pe_object_t* vtmethod);
pe_vtm_func pe_vtmethlist_get_inverse(const pe_object_t* vtmethod);
pe_vtm_load_func pe_vtmethlist_get_constfunc(const pe_object_t* vtmethod);
pe_unload_func pe_vtmethlist_get_unloadfunc(const pe_object_t* vtmethod);
pe_dflts_func pe_vtmethlist_get_dfltsfunc(const pe_object_t* vtmethod);
pe_valid_func pe_vtmethlist_get_validfunc(const pe_object_t* vtmethod);
pe_usable_func pe_vtmethlist_get_usablefunc(const pe_object_t* vtmethod);

const pe_htm_vector_t* pe_htmethlist_from_code(int code);
const pe_htm_vector_t* pe_htmethlist_from_name(const char* name);
const pe_htm_vector_t* pe_htmethlist_from_indx(int index);
int pe_htmethlist_count();
void pe_htmethlist_set_code(pe_object_t* htmethod);
pe_object_t* pe_htmethlist_htmethod_from_code(int code, pe_err_t* err);
pe_object_t* pe_htmethlist_htmethod_from_name(const char* name, pe_err_t* err);
pe_htm_func pe_htmethlist_get_forward(const pe_object_t* htmethod);
pe_htm_func pe_htmethlist_get_inverse(const pe_object_t* htmethod);
pe_object_t* pe_htmethlist_array(const pe_object_t* htmethod);
