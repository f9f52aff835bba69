#pragma once

#include "core/pe_rs/horizons/horizon.h"

// The angle in radians from grid north to true north: clockwise for a negative `sign`, else
// counter-clockwise. The point is geographic for `type` PE_HORIZON_GCS and projected for
// PE_HORIZON_PCS, in the system's units. With `check` it must lie within `horizon`, which is of the
// same type, or null to have one generated.
//
// 0 at a pole that is a point inside the map. NaN at a pole that the map doesn't show, outside the
// checked horizon, and for bad arguments.
double pe_convergence_angle(const pe_object_t* projcs, int type, int sign, int check,
                            const pe_horizon_t* horizon, double x, double y);
