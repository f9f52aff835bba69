#pragma once

// Geographic and vertical transformations, and adjusted horizontal systems with their coefficients.
//
// Constructors take their components only when they succeed. `parameters` has PE_PARM_MAX slots and
// must hold what the method needs. `_parameters_ptr` gives the record's own slots, `_parameters` a
// copy of the pointers in them (all null for an invalid object).

#include "core/pe_rs/objects/functions.h"

pe_object_t* pe_geogtran_new_errext(const char* name, pe_object_t* geogcs1, pe_object_t* geogcs2,
                                    pe_object_t* method, pe_object_t* const* parameters,
                                    pe_err_t* err);
pe_object_t* pe_geogtran_new(const char* name, pe_object_t* geogcs1, pe_object_t* geogcs2,
                             pe_object_t* method, pe_object_t* const* parameters);
pe_object_t* pe_geogtran_geogcs1(const pe_object_t* geogtran);
pe_object_t* pe_geogtran_geogcs2(const pe_object_t* geogtran);
pe_object_t* pe_geogtran_method(const pe_object_t* geogtran);
pe_object_t* const* pe_geogtran_parameters_ptr(const pe_object_t* geogtran);
void pe_geogtran_parameters(const pe_object_t* geogtran, pe_object_t** parameters);

// 1 when the method's constants (its grid) are loaded or none are needed. The first caller loads
// and others wait for it. `extent` may be null; the short form loads into memory.
int pe_geogtran_load_constants_with_extent(const pe_object_t* geogtran, int in_memory,
                                           const pe_gcs_extent_t* extent);
int pe_geogtran_load_constants(const pe_object_t* geogtran);
void pe_geogtran_unload_constants(pe_object_t* geogtran);
pe_constants_t* pe_geogtran_constants(const pe_object_t* geogtran);
int pe_geogtran_constants_status(const pe_object_t* geogtran);
int pe_geogtran_isconstloaded(const pe_object_t* geogtran);
// Whether the method could run now: for a grid method, whether its files can be found.
int pe_geogtran_usable(const pe_object_t* geogtran);

// `coordsys` is the horizontal system that the transformation is tied to, and may be null.
pe_object_t* pe_verttran_new_errext(const char* name, pe_object_t* coordsys, pe_object_t* vertcs1,
                                    pe_object_t* vertcs2, pe_object_t* vtmethod,
                                    pe_object_t* const* parameters, pe_err_t* err);
pe_object_t* pe_verttran_new(const char* name, pe_object_t* coordsys, pe_object_t* vertcs1,
                             pe_object_t* vertcs2, pe_object_t* vtmethod,
                             pe_object_t* const* parameters);
pe_object_t* pe_verttran_coordsys(const pe_object_t* verttran);
pe_object_t* pe_verttran_vertcs1(const pe_object_t* verttran);
pe_object_t* pe_verttran_vertcs2(const pe_object_t* verttran);
pe_object_t* pe_verttran_vtmethod(const pe_object_t* verttran);
pe_object_t* const* pe_verttran_parameters_ptr(const pe_object_t* verttran);
void pe_verttran_parameters(const pe_object_t* verttran, pe_object_t** parameters);

int pe_verttran_load_constants_with_extent(const pe_object_t* verttran, int in_memory,
                                           const pe_gcs_extent_t* extent);
int pe_verttran_load_constants(const pe_object_t* verttran, int in_memory);
void pe_verttran_unload_constants(pe_object_t* verttran);
pe_constants_t* pe_verttran_constants(const pe_object_t* verttran);
int pe_verttran_constants_status(const pe_object_t* verttran);
int pe_verttran_isconstloaded(const pe_object_t* verttran);
int pe_verttran_usable(const pe_object_t* verttran);

// A named list of 1 to PE_ARRAY_MAX numbers.
inline constexpr int PE_ARRAY_MAX = 16;
pe_object_t* pe_array_new_errext(const char* name, int count, const double* values, pe_err_t* err);
pe_object_t* pe_array_new(const char* name, int count, const double* values);
int pe_array_num_values(const pe_object_t* array);
// These functions give PE_ARRAY_MAX values, the unused ones 0.
const double* pe_array_values_pointer(const pe_object_t* array);
void pe_array_values_copy(const pe_object_t* array, double* values);
// The setters return 1 when they stored something. `count` must be the array's own.
int pe_array_values_set(pe_object_t* array, int count, const double* values);
int pe_array_name_set(pe_object_t* array, const char* name);
// A new array with the coefficients under which a built-in planar method changes nothing.
pe_object_t* pe_array_htmethod_default(const pe_object_t* htmethod);

pe_object_t* pe_adjhcs_new_errext(const char* name, pe_object_t* coordsys, pe_object_t* htmethod,
                                  pe_object_t* array, pe_object_t* unit, pe_err_t* err);
pe_object_t* pe_adjhcs_new(const char* name, pe_object_t* coordsys, pe_object_t* htmethod,
                           pe_object_t* array, pe_object_t* unit);
pe_object_t* pe_adjhcs_coordsys(const pe_object_t* adjhcs);
pe_object_t* pe_adjhcs_htmethod(const pe_object_t* adjhcs);
pe_object_t* pe_adjhcs_array(const pe_object_t* adjhcs);
pe_object_t* pe_adjhcs_unit(const pe_object_t* adjhcs);
