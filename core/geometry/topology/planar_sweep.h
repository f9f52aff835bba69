#pragma once

#include "core/geometry/model/point_2d.h"
#include "core/geometry/topology/treap.h"

#include <span>
#include <utility>
#include <vector>

namespace Vorl_runtimecore::Geometry {

// Sweeps upward over straight edges that meet only in their ends, to tell which edge lies directly
// to the left of a vertex. A level edge counts as rising to the right.
//
// Edges are never compared with each other: new ones take the place of those that end, and only a
// vertex where none ends is searched for, with exact orientations. Edges that do cross give wrong
// answers, nothing worse.
//
// `ends(edge)` gives the pair of an edge's lower and upper end.
template <class Ends>
class Planar_sweep {
public:
    using Edges = std::span<const std::int32_t>;

    // Edges are numbered from 0.
    Planar_sweep(std::size_t edge_count, Ends ends) : node_of_(edge_count), probe_(ends) {}

    // Moves on to the next vertex by y, then x. `starting` goes from left to right. Returns the
    // nearest edge to the left that passes the vertex by, or -1.
    std::int32_t advance(Point_2D vertex, Edges ending, Edges starting) {
        if (ending.size() == 1 && starting.size() == 1) {
            const std::int64_t node = node_of_[starting[0]] = node_of_[ending[0]];
            status_.set_element(node, starting[0]);
            return edge_of_(Treap::get_prev(node));
        }
        std::int64_t left = -1;
        if (ending.empty()) {
            probe_.point = vertex;
            left = status_.search_lower_bound(probe_);
        }
        for (const std::int32_t edge : ending) {
            left = Treap::get_prev(node_of_[edge]);
            status_.delete_node(node_of_[edge]);
        }
        const std::int64_t right = left == -1 ? status_.get_first() : Treap::get_next(left);
        std::int64_t last = left;
        for (const std::int32_t edge : starting)
            last = node_of_[edge] =
                status_.add_element_at_position(last, right, edge, false, false);
        return edge_of_(left);
    }

private:
    struct Probe final : Treap::Moniker_comparator {
        explicit Probe(Ends function) : ends(function) {}

        int compare(const Treap&, std::int64_t node) override {
            const auto [lower, upper] = ends(edge_of_(node));
            return -Point_2D::orientation_robust(lower, upper, point);
        }

        Ends ends;
        Point_2D point{};
    };

    static std::int32_t edge_of_(std::int64_t node) {
        return node == -1 ? -1 : static_cast<std::int32_t>(Treap::get_element(node));
    }

    Treap status_;
    std::vector<std::int64_t> node_of_;
    Probe probe_;
};

} // namespace Vorl_runtimecore::Geometry
