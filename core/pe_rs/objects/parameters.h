#pragma once

// Named values of projected and vertical systems and of transformations.

#include "core/pe_rs/objects/object.h"

struct pe_parmlist_t;

// Any name is accepted; one of the parameter registry brings its code along. The value is in the
// units of the object that will hold the parameter.
pe_object_t* pe_parameter_new_errext(const char* name, double value, pe_err_t* err);
pe_object_t* pe_parameter_new(const char* name, double value);
pe_object_t* pe_parameter_new_parmlist(const pe_parmlist_t* entry, double value, pe_err_t* err);

// 0 for an invalid object, and so for an empty slot.
double pe_parameter_value(const pe_object_t* parameter);
// The setters return 1 when they stored something. A new name leaves the code as it is.
int pe_parameter_value_set(pe_object_t* parameter, double value);
int pe_parameter_name_set(pe_object_t* parameter, const char* name);
void pe_parameter_set_orig_name(pe_object_t* parameter, const char* name);

// The parameter's slot: -1 when the registry does not know it, -2 for an invalid object.
int pe_parameter_index(const pe_object_t* parameter);
int pe_parameter_index_from_code(int code);
