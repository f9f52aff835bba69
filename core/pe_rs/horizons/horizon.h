#pragma once

// The outline of the region in which a coordinate system gives valid results.

#include "core/pe_rs/objects/functions.h"

inline constexpr int PE_HORIZON_BOX = 0;  // two points: lower left and upper right
inline constexpr int PE_HORIZON_RING = 1; // the last point repeats the first
inline constexpr int PE_HORIZON_LINE = 2; // a fold inside the region

// One part of a horizon. A horizon is an array of `nump` of them.
struct pe_horizon_t {
    int nump = 0;
    int kind = PE_HORIZON_BOX;
    int inclusive = 0; // 1 when the valid region lies inside the part, 0 when outside
    int replicate = 0; // which copies, a full turn away, count too: 1 west, 2 east, 3 both
    int size = 0;
    double (*coord)[2] = nullptr; // owned; from pe_allocate_rtn
};

// `count` parts without points, or null.
pe_horizon_t* pe_horizon_allocate(int count);
void pe_horizon_del(pe_horizon_t* horizon);

// The whole world around the central meridian, as a box in radians.
pe_horizon_t* pe_horizon_gcs_normal_cylindrical(const double* sph, double* parm);

// A new horizon in the system's angular unit, or in its linear unit with the false origin. Null
// when the projection has none. Only the first accepts a geographic system.
pe_horizon_t* pe_horizon_gcs_generate(const pe_object_t* coordsys);
pe_horizon_t* pe_horizon_pcs_generate(const pe_object_t* projcs);
pe_horizon_t* pe_horizon_gcs_raster_generate(const pe_object_t* projcs);
pe_horizon_t* pe_horizon_pcs_raster_generate(const pe_object_t* projcs);

// The extent of the projected horizon, and 1; NaN and 0 when there is none.
int pe_horizon_default_pcsminmax(const pe_object_t* projcs, double* min, double* max);
