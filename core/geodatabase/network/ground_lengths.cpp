/*
 * Measures a line's segments both in plain coordinates and as scaled to the ground, so that a
 * fraction of the plain length can be turned into a ground length by interpolating between
 * vertices.
 */
#include "core/geodatabase/network/ground_lengths.h"

#include <algorithm>
#include <cmath>

namespace Vorl_runtimecore::Geodatabase {

Ground_lengths::Ground_lengths(const Geometry::Polyline& line, double radians_per_unit) {
    vertices_.push_back({0, 0});
    for (auto segments = line.query_segment_iterator(); segments.next_path();) {
        while (segments.has_next_segment()) {
            const Geometry::Segment& segment = segments.next_segment();
            const Geometry::Point_2D start = segment.get_start_xy();
            const Geometry::Point_2D step = segment.get_end_xy() - start;
            const double latitude = (start.y + step.y / 2) * radians_per_unit;
            const double length = segment.calculate_length_2D();
            // A step due east at latitude 60° gets 0.5, one due north gets 1. A step of no length
            // gives 0/0, and the test below drops it.
            const double scale =
                std::hypot(step.x * std::cos(latitude), step.y) / std::hypot(step.x, step.y);
            if (length > 0 && scale > 0)
                vertices_.push_back(
                    {vertices_.back().position + length, vertices_.back().length + length * scale});
        }
    }
    const double total = vertices_.back().position;
    for (Vertex& vertex : vertices_)
        vertex.position /= total;
    if (vertices_.size() < 3) // straight
        vertices_.clear();
}

double Ground_lengths::get_length(double position) const {
    if (vertices_.empty())
        return position;
    // The first and last vertices stay out of the search, so both neighbours exist for any
    // position, 0 and 1 included.
    const auto end = std::ranges::upper_bound(vertices_.begin() + 1, vertices_.end() - 1, position,
                                              {}, &Vertex::position);
    const Vertex& start = end[-1];
    return std::lerp(start.length, end->length,
                     (position - start.position) / (end->position - start.position));
}

} // namespace Vorl_runtimecore::Geodatabase
