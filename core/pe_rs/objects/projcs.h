#pragma once

// Projected coordinate systems.

#include "core/pe_rs/objects/functions.h"

// `parameters` has PE_PARM_MAX slots and must hold what the projection needs: angles in the unit of
// `geogcs`, lengths in `linunit`. The components are taken only on success.
pe_object_t* pe_projcs_new_errext(const char* name, pe_object_t* geogcs, pe_object_t* projection,
                                  pe_object_t* const* parameters, pe_object_t* linunit,
                                  pe_err_t* err);
pe_object_t* pe_projcs_new(const char* name, pe_object_t* geogcs, pe_object_t* projection,
                           pe_object_t* const* parameters, pe_object_t* linunit);

pe_object_t* pe_projcs_geogcs(const pe_object_t* projcs);
pe_object_t* pe_projcs_projection(const pe_object_t* projcs);
pe_object_t* pe_projcs_unit(const pe_object_t* projcs);
// The record's own slots, or a copy of the pointers in them (all null for an invalid object).
pe_object_t* const* pe_projcs_parameters_ptr(const pe_object_t* projcs);
void pe_projcs_parameters(const pe_object_t* projcs, pe_object_t** parameters);

// The PE_PARM_MAX values that projection functions take: radians and metres, 0 for an empty slot,
// but 1 for a missing scale factor and one standard parallel for both. `projcs` must be valid.
void pe_projcs_parm_array(const pe_object_t* projcs, double* values);
// {semi-major axis, squared eccentricity} of a geographic or projected system.
void pe_coordsys_spheroid_pair(const pe_object_t* coordsys, double* sph);

// Equality without the names of the two systems. Parameter lists that differ but describe the same
// projection, such as with the standard parallels exchanged, are equal.
int pe_projcs_eqnn(const pe_object_t* a, const pe_object_t* b);

// The same system with its parameters in other units, without code or authority. Either unit may be
// null and stays with the caller; when neither changes anything, the result is a plain clone.
pe_object_t* pe_projcs_clone_alterunits(const pe_object_t* projcs, const pe_object_t* linunit,
                                        const pe_object_t* angunit);

// All that projecting a point needs, gathered once, when the constants are loaded.
struct pe_projcs_setup_t {
    pe_prj_func forward; // either may be null
    pe_prj_func inverse;
    const int* ivals; // null when the projection has no constants
    const double* dvals;
    double radians_per_unit;
    double metres_per_unit;
    double sph[2];
    double parm[PE_PARM_MAX];
};

// Loads the constants if need be. Null for an invalid system and when loading fails.
const pe_projcs_setup_t* pe_projcs_setup(const pe_object_t* projcs);

// 1 when the constants are loaded or none are needed. A failure is remembered until the constants
// are unloaded, and only then does a changed parameter take effect.
int pe_projcs_load_constants(const pe_object_t* projcs);
void pe_projcs_unload_constants(pe_object_t* projcs);
pe_constants_t* pe_projcs_constants(const pe_object_t* projcs);
int pe_projcs_isconstloaded(const pe_object_t* projcs);
int pe_projcs_constants_status(const pe_object_t* projcs);
