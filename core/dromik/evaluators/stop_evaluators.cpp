#include "core/dromik/evaluators/stop_evaluators.h"

#include "core/dromik/evaluators/recognition_result.h"

namespace Vorl_runtimecore::Dromik {

void Stops_evaluator::get_edge_info(int record, Numbers& stops) const {
    if (record == 0 && listed_ != Ends::end)
        stops.push_back(get_leg_().first_stop);
    if (record == get_record_count_() - 1 && listed_ != Ends::begin)
        stops.push_back(get_leg_().last_stop);
}

void Stops_side_evaluator::get_stop_info(int stop, std::int32_t& side) const {
    const std::int64_t edge =
        get_record_(stop == get_leg_().first_stop ? 0 : get_record_count_() - 1).edge_eid;
    const Network_location& place = get_stop_(stop).network_location;
    Stop_side_type found = Stop_side_type::none;
    if (edge >= 0 && !is_junction_feature(get_view_(), place.get_source_object())) {
        const bool along =
            get_view_().get_edge_direction(edge) == Geodatabase::Edge_direction::along_digitized;
        found = place.side == along ? Stop_side_type::right : Stop_side_type::left;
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
