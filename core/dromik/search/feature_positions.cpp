/*
 * Converts between points and positions along a line, and finds which parts of a line another one
 * covers. Nearness is judged on a copy stretched by the metric, while positions are fractions of
 * the plain length, so that a position from find_nearest_place can be given to
 * get_point_at_position. find_covered_ranges relies on both: the first cuts the line where the
 * part's paths end, the second gives a point to test between two cuts.
 */
#include "core/dromik/search/feature_positions.h"

#include "core/geometry/model/point.h"
#include "core/geometry/model/transformation_2d.h"
#include "core/geometry/operators/operator_proximity_2d.h"

#include <numbers>

namespace Vorl_runtimecore::Dromik {
namespace {

using Geometry::Point_2D;
using Geometry::Polyline;

Geometry::Proximity_2D_result find_nearest_coordinate(const Polyline& line, Point_2D point) {
    static const auto proximity = Geometry::Operator_proximity_2D::local();
    return proximity->get_nearest_coordinate(line, point, false, true);
}

} // namespace

std::optional<Place_on_line> find_nearest_place(const Polyline& line, Point_2D point,
                                                Local_metric metric) {
    // The copy is made only if the metric stretches x, and the caller's line stays as it is.
    std::optional<Polyline> scaled;
    if (metric.x_scale != 1) {
        Geometry::Transformation_2D scaling;
        scaling.set_scale(metric.x_scale, 1);
        scaled.emplace(line).apply_transformation(scaling);
    }
    const auto nearest = find_nearest_coordinate(scaled ? *scaled : line, metric.scale(point));
    if (nearest.is_empty())
        return std::nullopt;

    Place_on_line place{{}, 0, 0, nearest.get_vertex_index(), nearest.is_right_side()};
    const Point_2D found = nearest.get_coordinate();
    double total = 0;
    double before = 0;
    for (auto segments = line.query_segment_iterator(); segments.next_path();) {
        while (segments.has_next_segment()) {
            const Geometry::Segment& segment = segments.next_segment();
            // Scaling keeps the order of the vertices, so the index found on the copy also names
            // the segment of the original. With segments of 10, 20 and 10 and a place halfway
            // along the second, `before` is 20 and `total` 40, which gives position 0.5.
            if (segments.get_start_point_index() == place.segment) {
                // A vertex stays exactly that, and so ties with the junction that lies on it.
                const double t = found == metric.scale(segment.get_start_xy()) ? 0
                                 : found == metric.scale(segment.get_end_xy())
                                     ? 1
                                     : segment.get_closest_coordinate(
                                           {found.x / metric.x_scale, found.y}, false);
                place.point = segment.get_coord_2D(t);
                before = total + segment.t_to_length(t);
            }
            total += segment.calculate_length_2D();
        }
    }
    // Measured from the point that is returned, so that two lines which share a vertex give
    // exactly the same distance to it.
    place.distance = metric.get_distance(place.point, point);
    place.position = total > 0 ? std::clamp(before / total, 0.0, 1.0) : 0;
    return place;
}

Point_2D get_point_at_position(const Polyline& line, double position) {
    // With segments of 10, 20 and 10, position 0.5 leaves 20 to go: the first segment takes 10,
    // and the other 10 end halfway along the second.
    double left = position * line.calculate_length_2D();
    for (auto segments = line.query_segment_iterator(); position < 1 && segments.next_path();) {
        while (segments.has_next_segment()) {
            const Geometry::Segment& segment = segments.next_segment();
            const double length = segment.calculate_length_2D();
            if (left <= length)
                return left > 0 ? segment.get_coord_2D(segment.length_to_t(left))
                                : segment.get_start_xy();
            left -= length;
        }
    }
    // Reached for a position of 1 or more, and when rounding leaves a rest after the last segment.
    // A closed path ends at its first vertex.
    const std::int64_t last_path = line.get_path_count() - 1;
    return line.get_xy(line.is_closed_path(last_path) ? line.get_path_start(last_path)
                                                      : line.get_point_count() - 1);
}

std::vector<double> get_azimuths_near(const Polyline& line, std::int64_t segment, Point_2D point,
                                      double tolerance, Local_metric metric) {
    std::vector<double> azimuths;
    // Adds the segment's direction before it tests the distance, so the first segment that reaches
    // beyond the tolerance still counts. One without length has no direction and adds nothing, but
    // does not stop the walk.
    const auto add_and_go_on = [&](const Geometry::Segment& each) {
        const Point_2D tangent = metric.scale(each.get_tangent_(0));
        if (tangent.sqr_length() > 0)
            azimuths.push_back(std::atan2(tangent.x, tangent.y) * (180 / std::numbers::pi));
        return metric.get_distance(each.get_start_xy(), point) <= tolerance &&
               metric.get_distance(each.get_end_xy(), point) <= tolerance;
    };
    auto segments = line.query_segment_iterator_at_vertex(segment);
    if (!add_and_go_on(segments.next_segment()))
        return azimuths;
    while (segments.has_next_segment() && add_and_go_on(segments.next_segment())) {
    }
    // Back to the starting segment, to walk the other way. The directions stay those of
    // digitizing.
    segments.reset_to_vertex(segment);
    while (segments.has_previous_segment() && add_and_go_on(segments.previous_segment())) {
    }
    return azimuths;
}

double get_angular_delta(double a, double b) {
    // The remainder lies between -180 and 180, so the inputs may come from different circles: 350
    // and 10 give 20, -90 and 270 give 0.
    return std::abs(std::remainder(b - a, 360));
}

// The ends of the part's paths don't tell alone: on a ring they leave open which way it runs.
std::vector<std::pair<double, double>> find_covered_ranges(const Polyline& line,
                                                           const Polyline& part, double tolerance) {
    std::vector<double> cuts{0, 1};
    for (std::int64_t path = 0; path < part.get_path_count(); ++path) {
        const std::span<const Point_2D> points = part.get_path_points(path);
        // Visits the first and the last point of the path. The step is at least 1, so that a path
        // of one point ends the loop too.
        for (std::size_t i = 0; i < points.size();
             i += std::max<std::size_t>(points.size() - 1, 1)) {
            if (const auto place = find_nearest_place(line, points[i]))
                cuts.push_back(place->position);
        }
    }
    std::ranges::sort(cuts);

    std::vector<std::pair<double, double>> ranges;
    // With cuts at 0, 0.2, 0.6 and 1 and a part that runs from 0.2 to 0.6, the middles 0.1, 0.4
    // and 0.8 are tested, and only the second range stays. Neighbouring ranges that both stay are
    // merged.
    for (std::size_t i = 1; i < cuts.size(); ++i) {
        const Point_2D middle = get_point_at_position(line, (cuts[i - 1] + cuts[i]) / 2);
        if (cuts[i - 1] == cuts[i] ||
            !(find_nearest_coordinate(part, middle).get_distance() <= tolerance))
            continue;
        if (!ranges.empty() && ranges.back().second == cuts[i - 1])
            ranges.back().second = cuts[i];
        else
            ranges.emplace_back(cuts[i - 1], cuts[i]);
    }
    return ranges;
}

} // namespace Vorl_runtimecore::Dromik
