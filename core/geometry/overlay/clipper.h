#pragma once

#include "core/geometry/model/multi_path.h"

namespace Vorl_runtimecore::Geometry {

// Cuts geometries to a box, boundary included. All comparisons are exact; curves stay curves.
// A result may be the input itself: clone it before changing it.
class Clipper {
public:
    // A polyline falls into open pieces, rings are closed along the box. With a `densify_distance`
    // above 0 the stretches of a ring along the box are cut into pieces of at most that length, but
    // into no more than 2048. The tolerance has no effect. A lone segment that crosses the boundary
    // throws the internal error.
    static std::shared_ptr<Geometry> clip(const std::shared_ptr<Geometry>& geometry,
                                          const Envelope_2D& box, double tolerance,
                                          double densify_distance);

    // A coarse filter: where the geometry has a quad tree, drops segments that do not matter within
    // the box, and cuts none.
    static std::shared_ptr<Multi_path>
    fast_clip_multi_path_(const std::shared_ptr<Multi_path>& geometry, const Envelope_2D& box);
};

} // namespace Vorl_runtimecore::Geometry
