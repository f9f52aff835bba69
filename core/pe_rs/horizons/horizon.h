#pragma once

// The outline of the region in which a coordinate system gives valid results.

#include "core/pe_rs/objects/functions.h"

inline constexpr int PE_HORIZON_BOX = 0;  // two points: lower left and upper right
inline constexpr int PE_HORIZON_RING = 1; // the last point repeats the first
inline constexpr int PE_HORIZON_LINE = 2; // a fold inside the region

// Which copies of a geographic part, a full turn away, count too.
inline constexpr int PE_REPLICATE_NONE = 0;
inline constexpr int PE_REPLICATE_WEST = 1;
inline constexpr int PE_REPLICATE_EAST = 2;
inline constexpr int PE_REPLICATE_BOTH = 3;

// One part of a horizon. A horizon is an array of `nump` of them.
struct pe_horizon_t {
    int nump = 0;
    int kind = PE_HORIZON_BOX;
    int inclusive = 0; // 1 when the valid region lies inside the part, 0 when outside
    int replicate = PE_REPLICATE_NONE;
    int size = 0;
    double (*coord)[2] = nullptr; // owned; from pe_allocate_rtn
};

// `count` parts without points, or null.
pe_horizon_t* pe_horizon_allocate(int count);
void pe_horizon_del(pe_horizon_t* horizon);

struct pe_horizon_deleter_t {
    void operator()(pe_horizon_t* horizon) const { pe_horizon_del(horizon); }
};
using pe_horizon_ptr = std::unique_ptr<pe_horizon_t, pe_horizon_deleter_t>;

// The whole world around the central meridian, as a box in radians.
pe_horizon_t* pe_horizon_gcs_normal_cylindrical(const double* sph, double* parm);

// A new horizon in the system's angular unit, or in its linear unit with the false origin. Null
// when the projection has none. Only the first accepts a geographic system.
pe_horizon_t* pe_horizon_gcs_generate(const pe_object_t* coordsys);
pe_horizon_t* pe_horizon_pcs_generate(const pe_object_t* projcs);
pe_horizon_t* pe_horizon_gcs_raster_generate(const pe_object_t* projcs);
pe_horizon_t* pe_horizon_pcs_raster_generate(const pe_object_t* projcs);
inline pe_horizon_t* pe_generate_horizon(const pe_object_t* coordsys) {
    return pe_horizon_gcs_generate(coordsys);
}

// The plane in which a point and a horizon are given.
inline constexpr int PE_HORIZON_GCS = 1;
inline constexpr int PE_HORIZON_PCS = 2;

inline constexpr int PE_HORIZON_OUTSIDE = 0;
inline constexpr int PE_HORIZON_ON_EDGE = 1;
inline constexpr int PE_HORIZON_ON_VERTEX = 3;
inline constexpr int PE_HORIZON_INSIDE = 4;

// Where a point lies against the valid region, both in the system's units; -1 for an unknown
// `type`. A null `horizon` is generated for this one call, and everything is outside if there is
// none.
int pe_point_to_horizon_relation(const pe_object_t* projcs, const pe_horizon_t* horizon, int type,
                                 double x, double y);

// The extent of the projected horizon, and 1; NaN and 0 when there is none.
int pe_horizon_default_pcsminmax(const pe_object_t* projcs, double* min, double* max);
