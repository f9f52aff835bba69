#include "core/dromik/evaluators/angle_evaluators.h"

namespace Vorl_runtimecore::Dromik {

void Turn_angle_evaluator::get_edge_info(int record, double& angle) const {
    const auto is_travelled = [&](int at) {
        const Traversal_result_record& step = get_record_(at);
        return step.edge_eid >= 0 && step.edge_to_position > step.edge_from_position;
    };
    const double entered = calculator_.get_from_to_azimuth(record).first;
    if (record > 1 || (record == 1 && is_travelled(0)))
        angle = normalize_angle(entered - calculator_.get_from_to_azimuth(record - 1).second);
    else if (get_leg_().is_continuation())
        angle = normalize_angle(entered - get_leg_().previous_azimuth);
    else
        angle = 0;
}

void Turn_angle_evaluator::get_adjacent_info(int record, int adjacent, double& angle) const {
    angle = normalize_angle(calculator_.get_from_to_azimuth(record, adjacent).first -
                            calculator_.get_from_to_azimuth(record).second);
}

Fork_side Fork_side_evaluator::get_fork_side_(int record) const {
    if (adjacencies_.get_incoming_adjacents(record, true).size() != 1)
        return Fork_side::no_fork;
    const Numbers ways = adjacencies_.get_outgoing_adjacents(record - 1, true);
    if (ways.size() < 2)
        return Fork_side::no_fork;

    const double own = normalize_angle(turn_angle_.at_edge<double>(record), -180);
    bool on_left = false;
    bool on_right = false;
    for (const int way : ways) {
        // The route's own edge may be cut short by a stop, and would then seem to be another road.
        if (get_path_().get_adjacent_edge_element_info(record - 1, way).eid ==
            get_record_(record).edge_eid)
            continue;
        const double other =
            normalize_angle(turn_angle_.at_adjacent<double>(record - 1, way), -180);
        on_left |= other < own && other >= own - 45;
        on_right |= other > own && other <= own + 45;
    }
    if (on_left)
        return on_right ? Fork_side::center : Fork_side::right;
    return on_right ? Fork_side::left : Fork_side::no_fork;
}

} // namespace Vorl_runtimecore::Dromik
