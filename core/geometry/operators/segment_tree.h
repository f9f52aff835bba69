#pragma once

#include "core/geometry/model/multi_vertex_geometry_impl.h"

#include <boost/container/small_vector.hpp>

#include <vector>

namespace Vorl_runtimecore::Geometry {

class Multi_path_impl;

// A binary tree of boxes over a geometry's segments, cheap enough to build for a single operation:
// its leaves are short runs of segments that follow each other in a path. A curve appears as its
// chord; a multipoint's point, or a path of one vertex, as a segment without length.
//
// The geometry must not be empty, must outlive the tree and must not change meanwhile.
class Segment_tree {
public:
    struct Node {
        Envelope_2D box;
        std::int64_t first;     // the lowest start vertex
        std::int64_t count = 0; // a leaf's segments; 0 for an inner node
        std::int64_t left = 0;  // of a leaf: the vertex at which its last segment ends
        std::int64_t right = 0;
    };

    // The storage order groups the segments of a few paths well. Those of many are grouped by their
    // place, which takes longer and so is done only for `many_searches`.
    Segment_tree(const Multi_vertex_geometry_impl& geometry, bool many_searches);

    // For a handful of searches in a polygon without curves: its leaves are longer, and a small
    // ring is a single one.
    explicit Segment_tree(const Multi_path_impl& polygon);

    const Node& get_root() const { return nodes_.back(); }
    const Node& get_left(const Node& inner) const { return nodes_[inner.left]; }
    const Node& get_right(const Node& inner) const { return nodes_[inner.right]; }

    // In storage order.
    std::span<const Node> get_leaves() const { return {nodes_.data(), (nodes_.size() + 1) / 2}; }

    // Calls `visit(start vertex, from, to)` until it returns true; says whether it did.
    template <class Visitor>
    bool any_segment(const Node& leaf, Visitor&& visit) const {
        const std::int64_t last = leaf.first + leaf.count - 1;
        for (std::int64_t vertex = leaf.first; vertex < last; ++vertex) {
            if (visit(vertex, points_[vertex], points_[vertex + 1]))
                return true;
        }
        return visit(last, points_[last], points_[leaf.left]);
    }

    // The same for the segments in boxes whose `gap(box)` is at most `limit`, small gaps first.
    // The visitor may lower the limit.
    template <class Gap, class Visitor>
    bool search(Gap&& gap, const double& limit, Visitor&& visit) const {
        return gap(get_root().box) <= limit && search_(get_root(), gap, limit, visit);
    }

    // The same for the segments in boxes that `select(box)` accepts.
    template <class Filter, class Visitor>
    bool search(Filter&& select, Visitor&& visit) const {
        return search([&](const Envelope_2D& box) { return select(box) ? 0.0 : 1.0; }, 0, visit);
    }

    // The distance from a point to the segments. The search ends early, with some distance not
    // above `enough`, once it has found one; it answers `at_most` if none is smaller.
    double distance(Point_2D point, double enough, double at_most) const;

    // For a polygon: the result of `PointInPolygonHelper`.
    int locate(Point_2D point, double tolerance) const;

private:
    void add_leaves_(const Multi_path_impl& paths, std::int64_t run_length);
    std::int64_t join_(std::int64_t left, std::int64_t right);
    std::int64_t group_in_order_(std::int64_t first, std::int64_t count);
    std::int64_t group_by_place_(std::span<std::pair<Point_2D, std::int64_t>> leaves);

    template <class Gap, class Visitor>
    bool search_(const Node& node, Gap& gap, const double& limit, Visitor& visit) const {
        if (node.count > 0)
            return any_segment(node, visit);
        const Node *near = &get_left(node), *far = &get_right(node);
        double near_gap = gap(near->box), far_gap = gap(far->box);
        if (far_gap < near_gap) {
            std::swap(near, far);
            std::swap(near_gap, far_gap);
        }
        return (near_gap <= limit && search_(*near, gap, limit, visit)) ||
               (far_gap <= limit && search_(*far, gap, limit, visit));
    }

    const Point_2D* points_;
    bool even_odd_ = true;
    boost::container::small_vector<Node, 1>
        nodes_; // the leaves, then every inner node behind its children
};

} // namespace Vorl_runtimecore::Geometry
