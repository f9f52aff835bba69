#pragma once

#include "core/pe_rs/facade/objects.h"
#include "core/pe_rs/projections/geog_to_proj.h"

namespace VORL_Kartix_PE {

// Projects points in place, with the units and results of geog_to_proj.h.
class PeCSTransformations {
public:
    static int geogToProj(const PeProjcs* pcs, int n, double coords[][2]) {
        return pe_geog_to_proj(pcs->getObj(), n, coords);
    }
    static int projToGeog(const PeProjcs* pcs, int n, double coords[][2]) {
        return pe_proj_to_geog(pcs->getObj(), n, coords);
    }
    static int projToGeogCenter(const PeProjcs* pcs, int n, double coords[][2], double center) {
        return pe_proj_to_geog_center(pcs->getObj(), n, coords, center);
    }
    static int projGeog(const PeProjcs* pcs, int n, double coords[][2], int direction) {
        return pe_proj_geog(pcs->getObj(), n, coords, direction);
    }
};

} // namespace VORL_Kartix_PE
