#include "core/dromik/evaluators/stop_evaluators.h"

#include "core/dromik/evaluators/azimuth_calculator.h"
#include "core/dromik/evaluators/recognition_result.h"
#include "core/dromik/search/route_shape_creator.h"

namespace Vorl_runtimecore::Dromik {
namespace {

// On a one-way road, a stop is located on the side that its curb approach asks for, wherever it
// lies. This tells whether it really is to the right of a record; nothing where its location
// tells that as well, or better.
std::optional<bool> measure_stop_side(const Traversal_result& path, int record, const Stop& stop,
                                      const Route_settings& settings) {
    const bool asks_for_side = stop.curb_approach == Curb_approach::left_side ||
                               stop.curb_approach == Curb_approach::right_side;
    const Traversal_result_record& step = path.records.at(record);
    if (!asks_for_side || !stop.source_name_override.empty() || stop.distance_to_network < 0.01 ||
        step.edge_to_position <= step.edge_from_position)
        return std::nullopt;

    const auto reference = create_network_spatial_reference(path.get_view().get_definition());
    const auto shape = project_between(stop.point, settings.input_spatial_reference, reference);
    const Geometry::Point_2D point = static_cast<const Geometry::Point&>(*shape).get_xy();
    std::shared_ptr<Geometry::Polyline> road;
    path.get_partial_edge_geometry(record, road, false, 0, 0);
    const auto near = continue_past_edge(road, reference, point.x);
    const std::optional<Place_on_line> place =
        find_nearest_place(static_cast<const Geometry::Polyline&>(*near), point,
                           Network_metric(reference).get_local_metric(point));
    return place ? std::optional(place->right_side) : std::nullopt;
}

} // namespace

void Stops_evaluator::get_edge_info(int record, Numbers& stops) const {
    if (record == 0 && listed_ != Ends::end)
        stops.push_back(get_leg_().first_stop);
    if (record == get_record_count_() - 1 && listed_ != Ends::begin)
        stops.push_back(get_leg_().last_stop);
}

void Stops_side_evaluator::get_stop_info(int stop, std::int32_t& side) const {
    const int record = stop == get_leg_().first_stop ? 0 : get_record_count_() - 1;
    const std::int64_t edge = get_record_(record).edge_eid;
    const Network_location& place = get_stop_(stop).network_location;
    Stop_side_type found = Stop_side_type::none;
    if (edge >= 0 && !is_junction_feature(get_view_(), place.get_source_object())) {
        const bool along =
            get_view_().get_edge_direction(edge) == Geodatabase::Edge_direction::along_digitized;
        const std::optional<bool> measured =
            measure_stop_side(get_path_(), record, get_stop_(stop), get_leg_().route_settings);
        found =
            measured.value_or(place.side == along) ? Stop_side_type::right : Stop_side_type::left;
    }
    side = std::int32_t(found);
}

void Stop_type_evaluator::get_stop_info(int stop, std::int32_t& role) const {
    const std::vector<std::int32_t>& sequence = get_leg_().stop_sequence;
    role = std::int32_t(stop == sequence.front()  ? Stop_role::first
                        : stop == sequence.back() ? Stop_role::last
                                                  : Stop_role::intermediate);
}

void Stop_wait_time::get_stop_info(int stop, double& seconds) const {
    const Transportation_network_definition& definition = get_view_().get_definition();
    const auto& impedance = definition.get_attributes().at(
        definition.find_attribute(get_leg_().route_settings.impedance_attribute));
    seconds = get_stop_(stop).wait_time *
              std::max(0.0, definition.convert_units_to_seconds(impedance.units));
}

} // namespace Vorl_runtimecore::Dromik
