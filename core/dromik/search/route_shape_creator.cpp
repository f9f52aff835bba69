/*
 * Draws the line of a route and brings it into the output's spatial reference. Legs extend one
 * measured line in the network's coordinates, so they must come in travel order and before the
 * finished line is asked for. That line, or a straight one through the stops, is then made
 * continuous across the world's edge, projected, and folded back where it leaves the output's
 * extent.
 */
#include "core/dromik/search/route_shape_creator.h"

#include "core/geometry/projecting/operator_project.h"

namespace Vorl_runtimecore::Dromik {

std::shared_ptr<Geometry::Spatial_reference>
create_network_spatial_reference(const Transportation_network_definition& definition) {
    const int code = definition.get_spatial_reference_code();
    return code == 0 ? nullptr : Geometry::Spatial_reference::create(code);
}

std::shared_ptr<Geometry::Geometry>
project_between(const std::shared_ptr<Geometry::Geometry>& geometry,
                const std::shared_ptr<Geometry::Spatial_reference>& from,
                const std::shared_ptr<Geometry::Spatial_reference>& to) {
    if (!from || !to || from->equal_horizontal(*to))
        return geometry;
    return Geometry::Operator_project::local()->execute(
        geometry, Geometry::Projection_transformation::create(from, to), nullptr);
}

std::shared_ptr<Geometry::Geometry>
continue_past_edge(const std::shared_ptr<Geometry::Geometry>& geometry,
                   const std::shared_ptr<Geometry::Spatial_reference>& reference, double near_x) {
    if (!geometry || !reference)
        return geometry;
    return Geometry::Operator_project::local()->normalize_geometry(geometry, reference, near_x);
}

std::shared_ptr<Geometry::Geometry>
project_to_output(const std::shared_ptr<Geometry::Geometry>& geometry,
                  const std::shared_ptr<Geometry::Spatial_reference>& from,
                  const std::shared_ptr<Geometry::Spatial_reference>& to) {
    // The line is joined up before it is projected, because the two worlds may have their edges at
    // different places.
    const auto result = project_between(continue_past_edge(geometry, from), from, to);
    const bool is_within = !result || !to || !to->is_pannable() || result->is_empty() ||
                           to->get_pannable_extent().contains(result->get_envelope_2D());
    return is_within ? result
                     : Geometry::Operator_project::local()->fold_into_360_range(result, to);
}

Route_shape_creator::Route_shape_creator(const Transportation_network_definition& definition,
                                         const Route_settings& settings)
    : settings_(settings), network_reference_(create_network_spatial_reference(definition)) {}

void Route_shape_creator::create_route_shape_with_measures(const Traversal_result& leg,
                                                           double measure, double added_cost) {
    const int k = leg.get_attribute_index(settings_.impedance_attribute);
    for (std::size_t i = 0; i < leg.records.size(); ++i) {
        const Traversal_result_record& record = leg.records[i];
        // A record without an edge draws nothing, but its junction still moves the measures on.
        // From a measure of 10, a turn of 2, an edge of 5 and a junction of 1 give a piece from 12
        // to 17, and the next record begins at 18.
        if (record.edge_eid != -1) {
            const double start = measure + record.turn_values[k];
            measure = start + record.edge_values[k];
            leg.extend_line(shape_, i, start, measure);
        }
        measure += record.junction_values[k];
    }
    if (leg.records.empty() || shape_.is_empty())
        return;
    // The last junction was priced after its edge was drawn, so the line does not hold that cost
    // yet. A junction of 1 and an added cost of 4 make a rest of 5.
    if (const double rest = added_cost + leg.records.back().junction_values[k]; rest > 0)
        shape_.add_measure(rest);
}

std::shared_ptr<Geometry::Polyline> Route_shape_creator::create_straight_line_route_shape_() const {
    // Stops with equal numbers are all kept, in the settings' order: 2, 1, 2 gives the second
    // stop, then the first and the third.
    std::multimap<std::int32_t, Geometry::Point_2D> by_sequence;
    for (const Stop& stop : settings_.stops) {
        // A stop that was given its place on the network need not have a point of its own.
        if (stop.sequence >= 0 && !stop.point->is_empty())
            by_sequence.emplace(stop.sequence, stop.point->get_xy());
    }
    std::vector<Geometry::Point_2D> points;
    for (const auto& [sequence, point] : by_sequence)
        points.push_back(point);
    auto line = std::make_shared<Geometry::Polyline>();
    // A single point makes no line; the polyline then stays empty, not null.
    if (points.size() > 1)
        line->add_path(points);
    return line;
}

std::shared_ptr<Geometry::Polyline> Route_shape_creator::create_route_shape() {
    // Straight lines are in the stops' coordinates and the true shape is in the network's, hence
    // the two source references.
    const bool is_straight = settings_.output_lines == Route_shape_type::straight_line;
    const auto& input = settings_.input_spatial_reference;
    const auto& output = settings_.output_spatial_reference;
    return std::static_pointer_cast<Geometry::Polyline>(project_to_output(
        is_straight ? create_straight_line_route_shape_() : shape_.get_line(),
        is_straight && input ? input : network_reference_, output ? output : network_reference_));
}

} // namespace Vorl_runtimecore::Dromik
