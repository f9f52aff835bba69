#pragma once

#include "core/pe_rs/projections/projection_class.h"

namespace Pe_projections {

// A map of the whole world on the sphere of the semi-major axis. `Map` is that of the unit sphere
// around longitude 0; it is made from the parameters if it has a use for them.
template <class Map>
class World {
public:
    World(Spheroid spheroid, const double* parm)
        : meridian_(parm[PE_SLOT_CENTRAL_MERIDIAN]), a_(spheroid.a), map_(make_map(parm)) {}

    Plane forward(Lon_lat p) const {
        const Plane q = map_.forward({meridian_.offset_of(p.lam), p.phi});
        return {a_ * q.x, a_ * q.y};
    }

    std::optional<Lon_lat> inverse(Plane p) const {
        std::optional<Lon_lat> result = map_.inverse({p.x / a_, p.y / a_});
        if (result)
            result->lam = meridian_.longitude_at(result->lam);
        return result;
    }

private:
    static Map make_map(const double* parm) {
        if constexpr (std::is_empty_v<Map>)
            return Map();
        else
            return Map(parm);
    }

    Meridian meridian_;
    double a_;
    Map map_;
};

} // namespace Pe_projections
