#pragma once

#include "core/geometry/model/point_2d.h"

#include <cstdint>
#include <vector>

namespace Vorl_runtimecore::Geometry {

// The rings of one polygon while the simplificator works on them.
struct Ring_set {
    struct Corner {
        std::int32_t site;
        std::int32_t vertex; // of the edit shape
    };
    struct Ring {
        std::int32_t begin; // its corners
        std::int32_t end;
        std::int64_t path; // of the edit shape while that is exactly this ring, else -1
        bool exterior = false;
    };

    std::vector<Point_2D> sites; // all different, by y and then x
    std::vector<Corner> corners;
    std::vector<Ring> rings;
};

// Gives rings that neither cross nor share an edge their roles, by the number of rings around them:
// exterior rings come to run clockwise, holes counter-clockwise and right behind their exterior
// ring. A ring that is reversed keeps its first corner.
class Ring_orientation_fixer {
public:
    // With `fix_self_tangency`, rings are first split wherever they touch themselves. Returns
    // whether a ring was split or reversed.
    static bool execute(Ring_set& set, bool fix_self_tangency);

private:
    using Index = std::int32_t;

    struct Role {
        bool split_off = false;
        bool known = false;
        bool reversed = false;
        Index next_hole = -1; // a list that starts at the exterior ring
    };

    explicit Ring_orientation_fixer(Ring_set& set) : set_(set) {}

    bool fix_ring_self_tangency_();
    bool fix_ring_orientation_();
    void classify_rings_();
    void classify_(Index edge, Index left_edge);

    // An edge is known by the corner it starts at.
    Index next_(Index corner) const {
        const Ring_set::Ring& ring = set_.rings[ring_of_[corner]];
        return corner + 1 == ring.end ? ring.begin : corner + 1;
    }
    Index prev_(Index corner) const {
        const Ring_set::Ring& ring = set_.rings[ring_of_[corner]];
        return (corner == ring.begin ? ring.end : corner) - 1;
    }
    Index start_site_(Index edge) const { return set_.corners[edge].site; }
    Index end_site_(Index edge) const { return start_site_(next_(edge)); }
    bool runs_up_(Index edge) const { return end_site_(edge) > start_site_(edge); }

    Ring_set& set_;
    std::vector<Index> ring_of_; // by corner
    std::vector<Role> roles_;
};

} // namespace Vorl_runtimecore::Geometry
