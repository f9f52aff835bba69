#pragma once

#include "core/geometry/model/multi_path_impl.h"

#include <functional>

namespace Vorl_runtimecore::Geometry {

// Finds the places where the straight segments of two multipaths come within a tolerance: through
// the tree of an accelerated one, else by trying a few pairs or sweeping over many.
class Pair_wise_intersector {
public:
    // Two segments that meet in one point or, with a count of 2, along a stretch.
    struct Contact {
        std::int64_t red_vertex; // that the red segment starts at
        Point_2D red_from;
        Point_2D red_to;
        int count;
        double on_red[2]; // parameters, ascending; exactly 0 or 1 near an end
        double on_blue[2];

        bool is_proper_crossing() const {
            return count == 1 && on_red[0] > 0 && on_red[0] < 1 && on_blue[0] > 0 && on_blue[0] < 1;
        }
        bool runs_same_way() const { return count == 2 && on_blue[1] >= on_blue[0]; }
        double red_length() const { return Point_2D::distance(red_from, red_to); }
        double length() const { return (on_red[count - 1] - on_red[0]) * red_length(); }
    };

    // Reports contacts, in any order, until `visit` returns true; says whether it did.
    static bool any_contact(const Multi_path_impl& red, const Multi_path_impl& blue,
                            double tolerance, const std::function<bool(const Contact&)>& visit);
};

} // namespace Vorl_runtimecore::Geometry
