#pragma once

// The signatures of the functions that projections, their horizons and transformation methods bring
// along. Objects and registries only store them and hand them out.
//
// `sph` is a spheroid as {semi-major axis in metres, squared eccentricity}. `parm` holds
// PE_PARM_MAX parameter values by slot, angles in radians and lengths in metres; `parameters` as
// many parameter objects. `coord` holds `n` pairs, x or longitude first, and is converted in place.

#include "core/pe_rs/objects/constants.h"
#include "core/pe_rs/objects/object.h"

struct pe_gcs_extent_t;
struct pe_horizon_t;
struct pe_pcsinfo_t;

// Reports the parameters that are missing, under `name`. 0 when the object cannot do without one.
using pe_valid_func = int (*)(pe_object_t* const* parameters, const char* name, pe_err_t* err);
// Puts new parameter objects with their default values into empty slots and returns how many.
using pe_dflts_func = int (*)(pe_object_t** parameters);

// Between radians and metres without false origin; returns how many points it converted. `ivals`
// and `dvals` are the projection's constants, or null to have them computed for this call.
using pe_prj_func = int (*)(const double* sph, const double* parm, int n, double (*coord)[2],
                            const int* ivals, const double* dvals);
// Fills an empty record. Negative when the parameters are impossible or there is no memory.
using pe_prj_constants_func = int (*)(pe_constants_t* constants, const double* sph,
                                      const double* parm);
// Whether two arrays of values, in their systems' own units, describe the same projection.
using pe_prj_comp_func = int (*)(const double* a, const double* b);
// Fills slots from other slots, before the values are converted to radians and metres.
using pe_prj_parm_func = void (*)(pe_object_t* const* parameters, double* values);

// A new horizon in radians, or in metres without false origin; or null. May overwrite `parm`.
using pe_horizon_func = pe_horizon_t* (*)(const double* sph, double* parm);
// Sets the central meridian and the flags of a zeroed record. 0 on success.
using pe_info_func = int (*)(pe_pcsinfo_t* info, const pe_object_t* projcs, const double* sph,
                             double* parm, double radians_per_unit);
// Writes the projected extent in the system's unit, with false origin, and returns 1; else 0.
using pe_pcsminmax_func = int (*)(const pe_object_t* projcs, double* min, double* max);

// A geographic method, in radians; `heights` may be null. Returns how many points it converted.
// `sph1` belongs to the transformation's first system in both directions.
using pe_mth_func = int (*)(const pe_object_t* geogtran, const double* sph1, const double* sph2,
                            const double* parm, int n, double (*coord)[2], double* heights);
// The same for a caller's own method without constants. The unnamed arguments are null.
using pe_mth_plain_func = int (*)(const double* sph1, const double* sph2, const double* parm, void*,
                                  int n, double (*coord)[2], double* heights, void*, void*, void*);
// Fills an empty record for the dataset and returns the new constants status. `extent` may be null.
using pe_mth_load_func = int (*)(pe_constants_t* constants, const char* dataset, int in_memory,
                                 const pe_gcs_extent_t* extent);
// Releases the `data` that the load function attached. `constants` may be null.
using pe_unload_func = void (*)(pe_constants_t* constants);
// Whether the method can run now, which for a grid method means that its files are there.
using pe_usable_func = int (*)(pe_object_t* const* parameters);

// A vertical method converts `heights` at the positions `coord`, which are in the horizontal
// system's angular unit. Returns how many it converted.
using pe_vtm_func = int (*)(const pe_object_t* verttran, const double* sph, const double* parm,
                            int n, const double (*coord)[2], double* heights,
                            double radians_per_unit, double primem_degrees, double factor1,
                            double factor2);
using pe_vtm_load_func = int (*)(pe_constants_t* constants, const char* dataset,
                                 int interpolation_type, int in_memory,
                                 const pe_gcs_extent_t* extent);

// A planar method. Returns how many points it converted.
using pe_htm_func = int (*)(const pe_object_t* adjhcs, const double* coefficients, int n,
                            double (*coord)[2]);
