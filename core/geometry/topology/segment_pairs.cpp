/*
 * Flattens the paths of a shape into one array of points, with their vertices at the same indexes
 * in a second one, and covers them with short runs that have a box each. Segment i leads from
 * point i to point i + 1. Only the runs tell which neighbours are joined: the last point of one
 * path and the first of the next form no segment.
 */
#include "core/geometry/topology/segment_pairs.h"

namespace Vorl_runtimecore::Geometry {

Segment_pairs::Segment_pairs(const Edit_shape& shape, double tolerance, bool with_points)
    : tolerance_(tolerance) {
    const std::int64_t count = shape.get_total_point_count() + shape.get_total_path_count();
    points_.reserve(count);
    vertices_.reserve(count);
    runs_.reserve(count / run_length_ + shape.get_total_path_count());
    for (auto g = shape.get_first_geometry(); g != -1; g = shape.get_next_geometry(g)) {
        for (auto path = shape.get_first_path(g); path != -1; path = shape.get_next_path(path)) {
            if (Geometry::is_multi_path(shape.get_geometry_type(g))) {
                add_path_(shape, path);
            } else if (with_points) {
                shape.for_each_vertex(path, [&](Edit_shape::Handle vertex) {
                    // The position goes in twice, as both ends of a segment without length, which
                    // gets a run of its own.
                    points_.resize(points_.size() + 2, shape.get_xy(vertex));
                    vertices_.resize(points_.size(), static_cast<std::int32_t>(vertex));
                    add_run_(points_.size() - 2, 1);
                });
            }
        }
    }
}

void Segment_pairs::add_path_(const Edit_shape& shape, Edit_shape::Handle path) {
    if (shape.get_path_size(path) < 2)
        return;
    std::int64_t first = points_.size();
    const auto add = [&](Edit_shape::Handle vertex) {
        points_.add(shape.get_xy(vertex));
        vertices_.add(static_cast<std::int32_t>(vertex));
    };
    shape.for_each_vertex(path, add);
    // Repeating the first vertex lets the closing segment be stored like the others.
    if (shape.is_closed_path(path))
        add(shape.get_first_vertex(path));
    // Successive runs share a point: 21 points make 20 segments, in runs of 8, 8 and 4.
    for (const std::int64_t end = points_.size() - 1; first < end; first += run_length_)
        add_run_(first, std::min<std::int64_t>(run_length_, end - first));
}

void Segment_pairs::add_run_(std::int64_t first, std::int64_t size) {
    Envelope_2D box{positive_infinity, positive_infinity, -positive_infinity, -positive_infinity};
    for (std::int64_t i = first; i <= first + size; ++i)
        box.merge_ne(points_[i]);
    runs_.add({box, static_cast<std::int32_t>(first), static_cast<std::int32_t>(size)});
}

} // namespace Vorl_runtimecore::Geometry
