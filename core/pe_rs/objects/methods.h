#pragma once

// The objects that name an algorithm: projections, and geographic, planar and vertical
// transformation methods.
//
// Given null for its forward or inverse function, a constructor makes the registry's entry of that
// name, and fails when there is none. The function getters answer with the object's own function,
// else with that of the registry entry of its code, else with null.
//
// `_defaults` empties the PE_PARM_MAX slots of `parameters`, fills those of the method with new
// objects for the caller and returns how many. `_valid` tells whether the slots hold all that the
// registry entry of `code` needs and reports what is missing under `name`; a code of 0 or less
// needs nothing.

#include "core/pe_rs/objects/functions.h"

struct pe_prj_vector_t;
struct pe_mth_vector_t;
struct pe_htm_vector_t;
struct pe_vtm_vector_t;

pe_object_t* pe_projection_new_extended(const char* name, pe_prj_func forward, pe_prj_func inverse,
                                        pe_horizon_func horizon_gcs, pe_horizon_func horizon_pcs,
                                        pe_horizon_func horizon_gcs_raster,
                                        pe_horizon_func horizon_pcs_raster,
                                        pe_prj_constants_func constfunc, pe_err_t* err);
pe_object_t* pe_projection_new_errext(const char* name, pe_prj_func forward, pe_prj_func inverse,
                                      pe_horizon_func horizon_gcs, pe_err_t* err);
pe_object_t* pe_projection_new(const char* name, pe_prj_func forward, pe_prj_func inverse,
                               pe_horizon_func horizon_gcs);
pe_object_t* pe_projection_new_projlist(const pe_prj_vector_t* entry, pe_err_t* err);
pe_prj_func pe_projection_forward(const pe_object_t* projection);
pe_prj_func pe_projection_inverse(const pe_object_t* projection);
pe_prj_constants_func pe_projection_constfunc(const pe_object_t* projection);
pe_horizon_func pe_projection_horizon_gcs(const pe_object_t* projection);
pe_horizon_func pe_projection_horizon_pcs(const pe_object_t* projection);
pe_horizon_func pe_projection_horizon_gcs_raster(const pe_object_t* projection);
pe_horizon_func pe_projection_horizon_pcs_raster(const pe_object_t* projection);
int pe_projection_defaults(const pe_object_t* projection, pe_object_t** parameters);
int pe_projection_valid(pe_object_t* const* parameters, const char* name, int code, pe_err_t* err);

// A geographic method has either the extended pair of functions or the plain one. The two
// constructors of the plain pair need both functions, never ask the registry and give code 0.
pe_object_t* pe_method_new_errext(const char* name, pe_mth_plain_func forward,
                                  pe_mth_plain_func inverse, pe_err_t* err);
pe_object_t* pe_method_new(const char* name, pe_mth_plain_func forward, pe_mth_plain_func inverse);
pe_object_t* pe_method_new_extended(const char* name, pe_mth_func forward, pe_mth_func inverse,
                                    pe_mth_load_func constfunc, pe_unload_func unloadfunc,
                                    pe_err_t* err);
pe_object_t* pe_method_ext_new_errext(const char* name, pe_mth_func forward, pe_mth_func inverse,
                                      pe_err_t* err);
pe_object_t* pe_method_ext_new(const char* name, pe_mth_func forward, pe_mth_func inverse);
pe_object_t* pe_method_new_methlist(const pe_mth_vector_t* entry, pe_err_t* err);
pe_mth_plain_func pe_method_forward(const pe_object_t* method);
pe_mth_plain_func pe_method_inverse(const pe_object_t* method);
pe_mth_func pe_method_forward_ext(const pe_object_t* method);
pe_mth_func pe_method_inverse_ext(const pe_object_t* method);
pe_mth_load_func pe_method_constfunc(const pe_object_t* method);
// The method's own, even when null, if it has a constants function of its own.
pe_unload_func pe_method_unloadfunc(const pe_object_t* method);
int pe_method_defaults(const pe_object_t* method, pe_object_t** parameters);
int pe_method_valid(pe_object_t* const* parameters, const char* name, int code, pe_err_t* err);

pe_object_t* pe_htmethod_new_errext(const char* name, pe_htm_func forward, pe_htm_func inverse,
                                    pe_err_t* err);
pe_object_t* pe_htmethod_new(const char* name, pe_htm_func forward, pe_htm_func inverse);
pe_object_t* pe_htmethod_new_htmethlist(const pe_htm_vector_t* entry, pe_err_t* err);
pe_htm_func pe_htmethod_forward(const pe_object_t* htmethod);
pe_htm_func pe_htmethod_inverse(const pe_object_t* htmethod);

pe_object_t* pe_vtmethod_new_extended(const char* name, pe_vtm_func forward, pe_vtm_func inverse,
                                      pe_vtm_load_func constfunc, pe_unload_func unloadfunc,
                                      pe_err_t* err);
pe_object_t* pe_vtmethod_new_errext(const char* name, pe_vtm_func forward, pe_vtm_func inverse,
                                    pe_err_t* err);
pe_object_t* pe_vtmethod_new(const char* name, pe_vtm_func forward, pe_vtm_func inverse);
pe_object_t* pe_vtmethod_new_vtmethlist(const pe_vtm_vector_t* entry, pe_err_t* err);
// The types of horizontal system that the method accepts; 0 for any.
int pe_vtmethod_coordsys_type(const pe_object_t* vtmethod);
pe_vtm_func pe_vtmethod_forward(const pe_object_t* vtmethod);
pe_vtm_func pe_vtmethod_inverse(const pe_object_t* vtmethod);
pe_vtm_load_func pe_vtmethod_constfunc(const pe_object_t* vtmethod);
pe_unload_func pe_vtmethod_unloadfunc(const pe_object_t* vtmethod);
int pe_vtmethod_defaults(const pe_object_t* vtmethod, pe_object_t** parameters);
int pe_vtmethod_valid(pe_object_t* const* parameters, const char* name, int code, pe_err_t* err);

// The `_defaults` and `_valid` functions once more, reporting under these names.
int pe_parameter_projection_defaults(const pe_object_t* projection, pe_object_t** parameters);
int pe_parameter_method_defaults(const pe_object_t* method, pe_object_t** parameters);
int pe_parameter_vtmethod_defaults(const pe_object_t* vtmethod, pe_object_t** parameters);
int pe_parameter_projection_valid(pe_object_t* const* parameters, const char* name, int code,
                                  pe_err_t* err);
int pe_parameter_method_valid(pe_object_t* const* parameters, const char* name, int code,
                              pe_err_t* err);
int pe_parameter_vtmethod_valid(pe_object_t* const* parameters, const char* name, int code,
                                pe_err_t* err);
