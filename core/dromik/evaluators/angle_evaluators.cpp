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

bool Fork_side_evaluator::may_be_fork_(int record) const {
    return adjacencies_.get_incoming_adjacents(record, true).size() == 1 &&
           adjacencies_.get_outgoing_adjacents(record - 1, true).size() >= 2;
}

// One query then reads the shapes at all of the leg's forks.
void Fork_side_evaluator::announce_forks_() const {
    if (std::exchange(has_announced_forks_, true))
        return;
    for (int record = 1; record < get_record_count_(); ++record) {
        if (may_be_fork_(record))
            get_path_().add_adjacent_records(record - 1, true);
    }
}

Fork_side Fork_side_evaluator::get_fork_side_(int record) const {
    if (!may_be_fork_(record))
        return Fork_side::no_fork;
    announce_forks_();

    const double own = normalize_angle(turn_angle_.at_edge<double>(record), -180);
    bool on_left = false;
    bool on_right = false;
    for (const int way : adjacencies_.get_outgoing_adjacents(record - 1, true)) {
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
