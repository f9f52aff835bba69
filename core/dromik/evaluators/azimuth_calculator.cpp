/*
 * Measures the directions in which edges begin and end, from their shapes in the network's own
 * coordinates. A point is found some metres along the line from either end, and the azimuth
 * between it and that end is taken, with longitude scaled for latitude. Where a record's shape
 * gives no direction, its neighbours stand in, and the network's own azimuths are the last resort.
 * reset must come first, since it sets the path and empties both caches.
 */
#include "core/dromik/evaluators/azimuth_calculator.h"

#include <numbers>

namespace Vorl_runtimecore::Dromik {
namespace {

using Geometry::Point_2D;

// A loop of three or more points begins and ends in one place but still has directions, so equal
// ends rule out only lines of up to two points.
bool has_no_direction(std::span<const Point_2D> points) {
    return points.empty() || (points.size() <= 2 && points.front() == points.back());
}

// Whether the second step is on the first one's feature, against its direction.
bool goes_back(const Traversal_result& path, const Traversal_result_record& first,
               const Traversal_result_record& second) {
    const Source_object& road = first.edge_source.source_object;
    const Source_object& next = second.edge_source.source_object;
    return second.edge_eid >= 0 && road.source_index == next.source_index &&
           road.object_id == next.object_id &&
           path.get_view().get_edge_direction(first.edge_eid) !=
               path.get_view().get_edge_direction(second.edge_eid);
}

// The point at a distance along some vertices, beyond the last if they are too short.
template <class Iterator>
std::optional<Point_2D> get_exact_point(Iterator vertex, Iterator end, double distance,
                                        Local_metric metric) {
    double walked = 0;
    double step = 0;
    Point_2D from{}, to{};
    for (; vertex + 1 != end && walked < distance; ++vertex) {
        const double length = metric.get_distance(vertex[0], vertex[1]);
        walked += length;
        // Where a line was cut at a vertex, there may be two that differ by a rounding error.
        if (length > 1e-3 * distance) {
            step = length;
            from = vertex[0], to = vertex[1];
        }
    }
    if (step == 0)
        return std::nullopt;
    // With a distance of 10, steps of 4 and 8 give walked 12 and step 8, so the point lies (10 -
    // 4) / 8 = 0.75 along the second step. Steps of 4 and 4 give 6 / 4 = 1.5, half a step past the
    // end.
    return from + (to - from) * ((distance - (walked - step)) / step);
}

} // namespace

Network_metric::Network_metric(const std::shared_ptr<Geometry::Spatial_reference>& reference) {
    if (!reference)
        return;
    is_geographic_ =
        reference->get_coordinate_system_type() == Geometry::Spatial_reference::geographic;
    units_per_meter_ =
        is_geographic_ ? 8.98312e-6 : 1 / reference->get_unit()->get_unit_to_base_factor();
    if (reference->is_pannable())
        world_width_ = reference->get_pannable_extent().get_width();
}

Local_metric Network_metric::get_local_metric(Point_2D place) const {
    // At latitude 60 a degree of longitude is half as long as one of latitude, so the factor is
    // 0.5.
    return {is_geographic_ ? std::cos(place.y * std::numbers::pi / 180) : 1};
}

double Network_metric::calculate_azimuth(Point_2D from, Point_2D to) const {
    Point_2D way = to - from;
    // Takes the shorter way round a world that repeats: in one 360 wide, going from 179 to -179 is
    // -358, which becomes 2.
    if (world_width_ > 0)
        way.x = std::remainder(way.x, world_width_);
    way = get_local_metric(from).scale(way);
    return from == to ? 0 : normalize_angle(std::atan2(way.x, way.y) * 180 / std::numbers::pi);
}

void Azimuth_calculator::reset(const Traversal_result& path) {
    path_ = &path;
    own_.assign(path.records.size(), std::nullopt);
    adjacent_.clear();
}

Azimuth_calculator::Azimuths Azimuth_calculator::get_from_to_azimuth(int record) {
    if (!own_.at(record))
        own_[record] = calculate_own_(record);
    return *own_[record];
}

// A record of no length takes the directions of the next, or at the leg's end the one it came in:
// reversed, if the route turns round there to have the stop on its other side.
Azimuth_calculator::Azimuths Azimuth_calculator::calculate_own_(int record) {
    const auto measure = [&](int at) -> std::optional<Azimuths> {
        const auto points = shape_.at_edge<Evaluator_base::Points>(at);
        if (has_no_direction(points))
            return std::nullopt;
        return measure_(points, road_class_.at_edge<std::int32_t>(at), path_->records[at].edge_eid);
    };
    for (int next = record; next < std::ssize(own_); ++next) {
        if (const auto found = measure(next))
            return *found;
    }
    for (int before = record - 1; before >= 0; --before) {
        if (const auto found = measure(before)) {
            // The earlier record lends the direction in which it ends, for both azimuths. An end
            // at 90 stays 90, or becomes 270 if the route goes back on the same feature.
            const bool turns_round =
                goes_back(*path_, path_->records[before], path_->records[record]);
            const double heading = normalize_angle(found->second + (turns_round ? 180 : 0));
            return {heading, heading};
        }
    }
    // Reached when no record of the path has a direction of its own. Without an edge both azimuths
    // are then 0.
    const std::int64_t edge = path_->records[record].edge_eid;
    return edge < 0 ? Azimuths() : path_->get_view().get_from_to_azimuths(edge);
}

Azimuth_calculator::Azimuths Azimuth_calculator::get_from_to_azimuth(int record, int adjacent) {
    if (const auto known = adjacent_.find({record, adjacent}); known != adjacent_.end())
        return known->second;
    const std::int64_t edge = path_->get_adjacent_edge_element_info(record, adjacent).eid;
    const auto line = shape_.at_adjacent<Evaluator_base::Shape>(record, adjacent);
    return adjacent_[{record, adjacent}] =
               has_no_direction(line->get_points())
                   ? path_->get_view().get_from_to_azimuths(edge)
                   : measure_(line->get_points(),
                              road_class_.at_adjacent<std::int32_t>(record, adjacent), edge);
}

double Azimuth_calculator::get_azimuth_ahead(int record, int adjacent) const {
    const auto line = shape_.at_adjacent<Evaluator_base::Shape>(record, adjacent);
    const std::span<const Point_2D> points = line->get_points();
    // An edge shorter than thirty metres is prolonged in line with its last step. The span does
    // not own its points, so the line must stay in scope.
    const auto ahead =
        has_no_direction(points)
            ? std::nullopt
            : get_exact_point(points.begin(), points.end(), 30 * metric_.get_units_per_meter(),
                              metric_.get_local_metric(points.front()));
    if (!ahead) {
        const std::int64_t edge = path_->get_adjacent_edge_element_info(record, adjacent).eid;
        return path_->get_view().get_from_to_azimuths(edge).first;
    }
    return metric_.calculate_azimuth(points.front(), *ahead);
}

Azimuth_calculator::Azimuths Azimuth_calculator::measure_(Evaluator_base::Points points,
                                                          std::int32_t road_class,
                                                          std::int64_t edge) const {
    // The test relies on these classes lying next to each other in the enumeration's order.
    const bool is_short = Road_class(road_class) >= Road_class::turning_arc &&
                          Road_class(road_class) <= Road_class::pedestrian_ramp;
    const double distance = metric_.get_units_per_meter() * (is_short ? 1 : 10);
    const Local_metric local = metric_.get_local_metric(points.front());
    const auto after_start = get_exact_point(points.begin(), points.end(), distance, local);
    // The reverse iterators walk from the end, so the point found lies before it, and the azimuth
    // runs from there to the last point.
    const auto before_end = get_exact_point(points.rbegin(), points.rend(), distance, local);
    if (!after_start || !before_end)
        return path_->get_view().get_from_to_azimuths(edge);
    return {metric_.calculate_azimuth(points.front(), *after_start),
            metric_.calculate_azimuth(*before_end, points.back())};
}

} // namespace Vorl_runtimecore::Dromik
