#pragma once

// Geographic, geocentric, vertical and combined coordinate systems.
//
// Constructors take their components only when they succeed. The `_clone_alterunits` functions
// leave the new unit with the caller; their result has no code and no authority, since it is no
// longer the registered definition. Given no unit of the right kind they return a plain clone.

#include "core/pe_rs/objects/object.h"

pe_object_t* pe_geogcs_new_errext(const char* name, pe_object_t* datum, pe_object_t* primem,
                                  pe_object_t* angunit, pe_err_t* err);
pe_object_t* pe_geogcs_new(const char* name, pe_object_t* datum, pe_object_t* primem,
                           pe_object_t* angunit);
pe_object_t* pe_geogcs_datum(const pe_object_t* geogcs);
pe_object_t* pe_geogcs_primem(const pe_object_t* geogcs);
pe_object_t* pe_geogcs_unit(const pe_object_t* geogcs);
pe_object_t* pe_geogcs_clone_alterunits(const pe_object_t* geogcs, const pe_object_t* angunit);

pe_object_t* pe_geoxyzcs_new_errext(const char* name, pe_object_t* geogcs, pe_object_t* linunit,
                                    pe_err_t* err);
pe_object_t* pe_geoxyzcs_new(const char* name, pe_object_t* geogcs, pe_object_t* linunit);
pe_object_t* pe_geoxyzcs_geogcs(const pe_object_t* geoxyzcs);
pe_object_t* pe_geoxyzcs_unit(const pe_object_t* geoxyzcs);

// Heights or depths from a vertical or a geodetic datum. Of the PE_PARM_MAX `parameters`, slot 0 is
// the shift of the zero level in the system's unit, slot 1 the direction: 1 up, -1 down.
pe_object_t* pe_vertcs_new_errext(const char* name, pe_object_t* hvdatum,
                                  pe_object_t* const* parameters, pe_object_t* linunit,
                                  pe_err_t* err);
pe_object_t* pe_vertcs_new(const char* name, pe_object_t* hvdatum, pe_object_t* const* parameters,
                           pe_object_t* linunit);
pe_object_t* pe_vertcs_hvdatum(const pe_object_t* vertcs);
pe_object_t* pe_vertcs_unit(const pe_object_t* vertcs);
// The record's own slots, or a copy of the pointers in them (all null for an invalid object).
pe_object_t* const* pe_vertcs_parameters_ptr(const pe_object_t* vertcs);
void pe_vertcs_parameters(const pe_object_t* vertcs, pe_object_t** parameters);
// 1 for gravity-related heights, 2 for ellipsoidal ones, -1 for an invalid object.
int pe_vertcs_model(const pe_object_t* vertcs);
// A unit of the same size gives a plain clone.
pe_object_t* pe_vertcs_clone_alterunits(const pe_object_t* vertcs, const pe_object_t* linunit);

// A geographic or projected system with a vertical one. One of the two may be null.
pe_object_t* pe_hvcoordsys_new_extended_errext(const char* name, pe_object_t* coordsys,
                                               pe_object_t* vertcs, pe_err_t* err);
pe_object_t* pe_hvcoordsys_new_extended(const char* name, pe_object_t* coordsys,
                                        pe_object_t* vertcs);
pe_object_t* pe_hvcoordsys_new_errext(pe_object_t* coordsys, pe_object_t* vertcs, pe_err_t* err);
pe_object_t* pe_hvcoordsys_new(pe_object_t* coordsys, pe_object_t* vertcs);
pe_object_t* pe_hvcoordsys_coordsys(const pe_object_t* hvcoordsys);
pe_object_t* pe_hvcoordsys_vertcs(const pe_object_t* hvcoordsys);
