#pragma once

#include "core/geometry/model/polyline.h"

#include <vector>

namespace Vorl_runtimecore::Geometry {

// Cuts a polyline where another crosses it, and tells on which side of the cutter each piece lies,
// looking along the cutter with y up.
struct Cutter {
    enum Side : int {
        left = 0,
        right = 1,
        along = 2,     // runs on the cutter
        undecided = 3, // its two ends disagree, or neither tells
        uncut = 4,     // a whole path that the cutter does not cut
    };

    struct Cut_pair {
        std::shared_ptr<Polyline> geometry;
        Side side;
    };

    // Every stretch of the cuttee once, in its order and with its attributes; an empty cuttee is
    // one uncut piece. With `cut_at_touches` the cutter also cuts where it ends on the cuttee or
    // turns back there. Curves become fine lines.
    static std::vector<Cut_pair> cut_polyline(bool cut_at_touches, const Polyline& cuttee,
                                              const Polyline& cutter, double tolerance);
};

} // namespace Vorl_runtimecore::Geometry
