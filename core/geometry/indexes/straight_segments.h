#pragma once

// Straight segments read directly from a multipath's vertices, for loops too hot for an iterator.

#include "core/geometry/model/multi_path_impl.h"

#include <algorithm>

namespace Vorl_runtimecore::Geometry {

inline double sqr_distance_to_segment(Point_2D point, Point_2D from, Point_2D to) {
    const Point_2D direction = to - from, offset = point - from;
    const double along = offset.dot_product(direction);
    if (along <= 0)
        return offset.sqr_length();
    const double sqr_length = direction.sqr_length();
    if (along >= sqr_length)
        return Point_2D::sqr_distance(point, to);
    const double across = offset.cross_product(direction);
    return across * (across / sqr_length);
}

// Calls `visit(start vertex, from, to)` for the segments of a path, the closing one included, until
// it returns true; says whether it did. A curve appears as its chord.
template <class Visitor>
bool any_segment_of_path(const Multi_path_impl& geometry, std::int64_t path, Visitor&& visit) {
    const Point_2D* points = geometry.get_points().data();
    const std::int64_t start = geometry.get_path_start(path);
    const std::int64_t last = geometry.get_path_end(path) - 1;
    for (std::int64_t vertex = start; vertex < last; ++vertex) {
        if (visit(vertex, points[vertex], points[vertex + 1]))
            return true;
    }
    return last >= start && geometry.is_closed_path(path) &&
           visit(last, points[last], points[start]);
}

// The same for all paths.
template <class Visitor>
bool any_segment(const Multi_path_impl& geometry, Visitor&& visit) {
    for (std::int64_t path = 0; path < geometry.get_path_count(); ++path) {
        if (any_segment_of_path(geometry, path, visit))
            return true;
    }
    return false;
}

// The end of the segment that starts at a vertex. `path` is a guess, and becomes the vertex's path;
// unlike the geometry's own hint, it is not shared between threads.
inline Point_2D segment_end(const Multi_path_impl& geometry, std::int64_t vertex,
                            std::int64_t& path) {
    if (vertex < geometry.get_path_start(path) || vertex >= geometry.get_path_end(path))
        path = geometry.get_path_index_from_point_index(vertex, path);
    const bool closes = vertex + 1 == geometry.get_path_end(path);
    return geometry.get_xy(closes ? geometry.get_path_start(path) : vertex + 1);
}

// The tree of segments that a geometry has been accelerated with, or null.
inline const Quad_tree_impl* segment_tree_of(const Multi_path_impl& geometry) {
    const auto& accelerators = geometry.get_accelerators_();
    return accelerators ? accelerators->get_quad_tree() : nullptr;
}

} // namespace Vorl_runtimecore::Geometry
