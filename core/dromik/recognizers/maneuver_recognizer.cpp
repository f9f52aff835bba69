/*
 * Holds what the recognizers share while they look along one leg. start() looks up the common
 * evaluators and then lets the derived class look up its own; after that, the helpers read values
 * for a record and build results from them. A result carries the recognizer's id, by which the
 * launcher's evaluator later finds its wording.
 */
#include "core/dromik/recognizers/maneuver_recognizer.h"

namespace Vorl_runtimecore::Dromik {

bool Maneuver_recognizer::start(const Recognition_data& data) {
    // Each start replaces all of these, so none still points to the leg before. They are set ahead
    // of start_(), which can then use data_().
    leg_data_ = &data;
    record_count_ = data.get_record_count();
    turn_angles_ = data.find(Keys::s_turn_angle_evaluator);
    bearings_ = data.find(Keys::s_from_azimuth_evaluator);
    times_ = data.find(Keys::s_ETA_evaluator);
    utc_times_ = data.find(Keys::s_UTC_ETA_evaluator);
    return start_();
}

double Maneuver_recognizer::get_turn_angle_(int record) const {
    return turn_angles_ ? turn_angles_->at_edge<double>(record) : 0;
}

double Maneuver_recognizer::get_depart_bearing_angle_(int record) const {
    return bearings_ ? bearings_->at_edge<double>(record) : 0;
}

void Maneuver_recognizer::set_arrive_time_(Recognition_result& result, int record) const {
    if (times_)
        times_->get_edge_info(record, result.time);
    if (utc_times_)
        utc_times_->get_edge_info(record, result.utc_time);
}

bool Maneuver_recognizer::check_valid_edge_(int record) const {
    // The position difference is asked for only once the record is known to be an edge.
    return data_().is_edge(record) &&
           data_()[Keys::position_difference].at_edge<double>(record) > 0;
}

Recognition_result& Maneuver_recognizer::add_bare_result_(Recognition_results& results,
                                                          Result_type type, Position place) const {
    Recognition_result& result =
        *results.emplace_back(std::make_unique<Recognition_result>(id_, type));
    result.set_position(place, place);
    result.set_extra(Extra_data_type::recognizer_type, type_);
    // The launcher's evaluator hands this record to the wording rules unless a restricted record
    // is set.
    result.set_extra(Extra_data_type::target_record, place.record);
    return result;
}

Recognition_result& Maneuver_recognizer::add_result_(Recognition_results& results, Result_type type,
                                                     int record) const {
    Recognition_result& result = add_bare_result_(results, type, {record, 0});
    result.turn_angle = get_turn_angle_(record);
    result.depart_bearing = get_depart_bearing_angle_(record);
    set_arrive_time_(result, record);
    return result;
}

} // namespace Vorl_runtimecore::Dromik
