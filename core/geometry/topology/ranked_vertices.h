#pragma once

#include "core/geometry/model/point_2d.h"

#include <cstdint>
#include <span>
#include <vector>

namespace Vorl_runtimecore::Geometry {

class Edit_shape;

// A flat copy of the paths of some geometries in which each position is replaced by its rank in
// the order of sweeps, its "site". Equal positions are then equal numbers, and an edge leads upward
// if its end has the higher one.
struct Ranked_vertices {
    using Index = std::int32_t;

    struct Node {
        Index vertex;   // in the shape
        Index geometry; // position in the list given
        Index prev;     // nodes; -1 at the ends of an open path and in a multipoint
        Index next;
        Index site;
    };

    // Throws the invalid-argument error for a position that is NaN.
    Ranked_vertices(const Edit_shape& shape, std::span<const std::int64_t> geometries);

    Index site_count() const { return static_cast<Index>(sites.size()); }
    std::span<const Index> nodes_at(Index site) const {
        return {by_site.data() + site_starts[site], by_site.data() + site_starts[site + 1]};
    }

    std::vector<Node> nodes; // path by path
    std::vector<Point_2D> sites;
    std::vector<Index> by_site; // nodes, in their own order within a site
    std::vector<Index> site_starts;
};

// Orders the edges from `centre` to other sites counter-clockwise, from the positive x axis on; the
// upward ones thus come first, from right to left. Exact.
inline bool precedes_around(std::span<const Point_2D> sites, std::int32_t centre, std::int32_t a,
                            std::int32_t b) {
    if ((a > centre) != (b > centre))
        return a > centre;
    const int turn = a == b ? 0 : Point_2D::orientation_robust(sites[centre], sites[a], sites[b]);
    return turn != 0 ? turn > 0 : a < b;
}

} // namespace Vorl_runtimecore::Geometry
