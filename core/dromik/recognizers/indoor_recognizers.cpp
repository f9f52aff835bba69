/*
 * Finds stairs, elevators and the like, doors, and turning arcs along the route. Each start_ looks
 * up the evaluators and tells whether its recognizer can work; recognize_at relies on that and
 * adds the results for one record. Elevation_recognizer remembers where its last run ended, so it
 * needs the records in ascending order, while the other two look only at a record and its
 * neighbours.
 */
#include "core/dromik/recognizers/indoor_recognizers.h"

namespace Vorl_runtimecore::Dromik {

bool Elevation_recognizer::start_() {
    heights_ = data_().find_key(Keys::s_delta_z_evaluator);
    to_azimuths_ = data_().find(Keys::s_to_azimuth_evaluator);
    // Left over from an earlier start, the old end would suppress the first runs of the new one.
    run_end_ = 0;
    return heights_ != Keys::s_invalid_key_index && to_azimuths_ &&
           data_().find(Keys::s_from_azimuth_evaluator);
}

// The unknown type also serves recognize_at as the sign that a road class is none of its concern.
Maneuver_recognizer::Maneuver_type Elevation_recognizer::get_maneuver_type_(Road_class road_class) {
    switch (road_class) {
    case Road_class::stairs:
        return Maneuver_type::stairs;
    case Road_class::escalator:
        return Maneuver_type::escalator;
    case Road_class::elevator:
        return Maneuver_type::elevator;
    case Road_class::pedestrian_ramp:
        return Maneuver_type::pedestrian_ramp;
    default:
        return Maneuver_type::unknown;
    }
}

void Elevation_recognizer::recognize_at(int record, Recognition_results& results) {
    // A turning arc right before the run belongs to it. With an arc at 4 and stairs at 5 and 6,
    // `first` is 5, the run ends before 7, and the single result starts at 4; records 5 and 6 are
    // then skipped. An arc on the last record has nothing behind it and is left alone.
    const int first = record + (data_().get_road_class(record) == Road_class::turning_arc);
    if (record < run_end_ || first >= get_record_count_())
        return;
    const Road_class kind = data_().get_road_class(first);
    if (get_maneuver_type_(kind) == Maneuver_type::unknown)
        return;
    run_end_ = first + 1;
    // Only records of the same class are joined, so stairs followed by an escalator give two
    // results.
    while (run_end_ < get_record_count_() && data_().get_road_class(run_end_) == kind)
        ++run_end_;

    Recognition_result& result = add_bare_result_(results, Result_type::maneuver, {record, 0});
    // The extent ends at the start of the run's last record, so a run of one record without an arc
    // has no length.
    result.to = {run_end_ - 1, 0};
    result.maneuver_type = get_maneuver_type_(kind);
    set_arrive_time_(result, record);
    // An elevator itself has no direction.
    if (record > 0 && (kind != Road_class::elevator || first > record)) {
        // The angle skips the arc and compares the run's own direction with that of the record
        // before, while the bearing is taken where the result starts.
        result.turn_angle = normalize_angle(get_depart_bearing_angle_(first) -
                                            to_azimuths_->at_edge<double>(record - 1));
        result.depart_bearing = get_depart_bearing_angle_(record);
    }
    result.set_extra(Extra_data_type::road_class, kind);
    result.set_extra(Extra_data_type::destination_record, run_end_ - 1);
    result.set_extra(Extra_data_type::is_elevation, 1);
    // A sum of zero, or one that is not a number, gives no course.
    if (const double height = data_().sum(heights_, record, run_end_); height > 0 || height < 0) {
        result.set_extra(Extra_data_type::elevation_course,
                         height > 0 ? Elevation_course::up : Elevation_course::down);
    }
}

bool Door_transition_recognizer::start_() {
    // May stay null; get_transition_ then takes every door as a pass.
    buildings_ = data_().find(building_name_attribute_);
    return !data_().get_road_name_indexes().empty();
}

Door_transition_type Door_transition_recognizer::get_transition_(int record) const {
    if (!buildings_ || !data_().is_edge(record - 1))
        return Door_transition_type::pass;
    // An empty building name means outside. Going from one named building straight into another is
    // a pass, as neither side is outside.
    const bool was_outside = buildings_->at_edge<std::string>(record - 1).empty();
    if (was_outside == buildings_->at_edge<std::string>(record).empty())
        return Door_transition_type::pass;
    return was_outside ? Door_transition_type::enter : Door_transition_type::exit;
}

void Door_transition_recognizer::recognize_at(int record, Recognition_results& results) {
    // There is a first name index because start_ fails without one.
    const Evaluator_base& names = data_()[data_().get_road_name_indexes().front()];
    const auto add_door = [&](Door_transition_type transition) -> Recognition_result& {
        Recognition_result& door = add_result_(results, Result_type::door, record);
        door.maneuver_type = Maneuver_type::passage;
        door.turn_angle = 0;
        door.set_extra(Extra_data_type::door_transition, transition);
        return door;
    };
    if (record > 0 && !names.at_from_junction<std::string>(record).empty())
        add_door(get_transition_(record));
    // Elsewhere a door at the end of a record is found at the start of the next, which the last
    // record lacks.
    if (record == get_record_count_() - 1 && check_valid_edge_(record) &&
        !names.at_to_junction<std::string>(record).empty()) {
        Recognition_result& door = add_door(Door_transition_type::pass);
        // add_door places it at the start of the record, but this door is at the end.
        door.set_position({record, 1}, {record, 1});
        door.set_extra(Extra_data_type::last_road, record);
    }
}

bool Turning_arc_recognizer::start_() {
    curves_ = data_().find(Keys::s_curve_angle_evaluator);
    from_positions_ = data_().find(Keys::s_from_position_evaluator);
    return curves_ && from_positions_;
}

void Turning_arc_recognizer::recognize_at(int record, Recognition_results& results) {
    // An arc that the route enters partway gives no maneuver, since the curve's angle is that of
    // the whole record.
    if (data_().get_road_class(record) != Road_class::turning_arc ||
        from_positions_->at_edge<double>(record) != 0)
        return;
    Recognition_result& result = add_result_(results, Result_type::maneuver, record);
    result.turn_angle = curves_->at_edge<double>(record);
    result.set_extra(Extra_data_type::is_turning_arc, 1);
    // An arc at 4 reaches to the start of 5 and leads into 5. On the last record it gets neither a
    // destination nor a target.
    if (const int next = record + 1; next < get_record_count_()) {
        result.to = {next, 0};
        result.set_extra(Extra_data_type::destination_record, next);
        result.set_extra(Extra_data_type::target_record, next);
    }
}

} // namespace Vorl_runtimecore::Dromik
