/*
 * At a given record, tests whether the route turns back along its own road there, and adds a
 * maneuver result if it does. The tests run in turn: a reversal on the spot, a way round whose
 * bends and curves add up to about 180 degrees, and a curve that is itself the opposite
 * carriageway. start_ must have found the facts first, since the tests read them through plain
 * pointers. last_end_ carries over between calls and keeps the records within a way round from
 * starting another U-turn, so records are expected in ascending order.
 */
#include "core/dromik/recognizers/uturn_recognizer.h"

namespace Vorl_runtimecore::Dromik {
namespace {

// A sum of several bends can pass a full circle, so it is normalized first: 530 becomes 170, which
// is within 30 of 180.
bool is_about_turn(double angle) {
    return std::abs(normalize_angle(angle) - 180) <= 30;
}

// By how many degrees two directions fall short of being opposite.
double get_lack_of_reversal(double a, double b) {
    // Azimuths within one circle need no normalizing, because a difference beyond 180 counts the
    // same as one below: 10 and 200 give 10, and 350 and 10 give 160.
    return std::abs(180 - std::abs(a - b));
}

} // namespace

bool UTurn_recognizer::start_() {
    class_changes_ = data_().find(class_change_fact_);
    adjacencies_ = data_().find(Keys::s_adjacencies_evaluator);
    names_ = data_().find(Keys::s_base_name_evaluator);
    valencies_ = data_().find(Keys::s_from_valency_evaluator);
    curves_ = data_().find(Keys::s_curve_angle_evaluator);
    to_azimuths_ = data_().find(Keys::s_to_azimuth_evaluator);
    oneways_ = data_().find(Keys::s_one_way_evaluator);
    ways_back_ = data_().find(Keys::s_way_back_evaluator);
    // A new route must not inherit the end of an earlier one's U-turn, or its first records would
    // be passed over.
    last_end_ = 0;
    return class_changes_ && adjacencies_ && names_ && valencies_ && curves_ && to_azimuths_ &&
           oneways_ && ways_back_ && data_().find(Keys::s_from_azimuth_evaluator) &&
           data_().find(Keys::s_turn_angle_evaluator);
}

void UTurn_recognizer::recognize_at(int record, Recognition_results& results) {
    // A stop at the road's end may be turned round at, without another metre driven.
    const bool turns_at_stop = record > 0 && record == get_record_count_() - 1 &&
                               check_valid_edge_(record - 1) && data_().is_edge(record) &&
                               recognize_by_azimuths_(record);
    if (record < last_end_ || !(is_passed_into_(record) || turns_at_stop))
        return;
    std::optional<int> end;
    // A reversal on the spot has no way round, so the record is its own target. It may even be the
    // record at which the last way round ended.
    if (recognize_by_azimuths_(record)) {
        end = record;
    } else if (record > last_end_) { // the way round of one U-turn is no road to turn back along
        if (const Candidate way = get_uturn_properties_(record);
            check_recognition_preconditions_(way))
            end = recognize_by_angle_in_sequence_(way);
        if (!end && recognize_at_first_road_(record))
            end = record;
        // The way-back fact can overrule the two tests above, but not a reversal on the spot.
        if (end && !ways_back_->get_fact(record, *end))
            end.reset();
    }
    if (!end)
        return;

    // After a way round from record 4 to record 6, record 5 is passed over and record 6 can start
    // another U-turn only on the spot. The result then reaches to the end of record 5.
    last_end_ = *end;
    Recognition_result& result = add_result_(results, Result_type::maneuver, record);
    result.to = {*end - 1, 1};
    result.maneuver_type = Maneuver_type::u_turn;
    result.set_extra(Extra_data_type::first_record, record);
    result.set_extra(Extra_data_type::target_record, *end);
}

bool UTurn_recognizer::is_ramp_or_roundabout_(int record) const {
    const Road_class road_class = data_().get_road_class(record);
    return road_class == Road_class::ramp || road_class == Road_class::roundabout;
}

bool UTurn_recognizer::check_turn_in_range_(int record, double low, double high) const {
    const double angle = get_turn_angle_(record);
    return angle >= low && angle <= high;
}

// A turn's angle may be that between two branches, and such angles don't add up.
double UTurn_recognizer::get_bend_(int record) const {
    // The first record has no edge before it to arrive by. Elsewhere, arriving at 350 and
    // departing at 20 gives -330, which is normalized to 30.
    return record == 0 ? get_turn_angle_(0)
                       : normalize_angle(get_depart_bearing_angle_(record) -
                                         to_azimuths_->at_edge<double>(record - 1));
}

bool UTurn_recognizer::recognize_by_azimuths_(int record) const {
    return get_lack_of_reversal(to_azimuths_->at_edge<double>(record - 1),
                                get_depart_bearing_angle_(record)) < 5 &&
           compare_names_(record - 1, record);
}

UTurn_recognizer::Candidate UTurn_recognizer::get_uturn_properties_(int record) const {
    const int last = get_record_count_() - 1;
    // A ramp or roundabout is a way round only from the record where its class begins. From
    // further in, the plain form is returned, and the preconditions then refuse it.
    if (!is_ramp_or_roundabout_(record) || !class_changes_->get_fact(record - 1, record))
        return {UTurn_type::plain, record, std::min(last, record + 3)};
    // With road, ramp, ramp, road at records 3 to 6, a start at 4 gives the end 6. If the class
    // does not change again, the last record is the end.
    int end = std::min(last, record + 1);
    while (end < last && !class_changes_->get_fact(end - 1, end))
        ++end;
    const bool is_ramp = data_().get_road_class(record) == Road_class::ramp;
    return {is_ramp ? UTurn_type::ramp : UTurn_type::roundabout, record, end};
}

bool UTurn_recognizer::check_recognition_preconditions_(const Candidate& way) const {
    const int before = way.first - 1;
    if (way.type != UTurn_type::plain) {
        // One of the two names must be known, because two empty names would later pass for the
        // same road.
        return (!get_name_(before).empty() || !get_name_(way.end).empty()) &&
               data_().get_road_class(before) == data_().get_road_class(way.end);
    }
    return check_turn_in_range_(way.first, 5, 355) && !is_ramp_or_roundabout_(way.first) &&
           is_intersection_(way.first) && !get_name_(before).empty() &&
           oneways_->at_edge<bool>(before);
}

// The record with which the route is back on its road, heading the other way.
std::optional<int> UTurn_recognizer::recognize_by_angle_in_sequence_(const Candidate& way) const {
    const bool is_plain = way.type == UTurn_type::plain;
    const int before = way.first - 1;
    // A longer way round that bears the road's own name is no link, but the road itself round a
    // block, where nobody may turn back.
    const bool is_same_road = is_plain && compare_names_(before, way.first);
    const double threshold = way.type == UTurn_type::roundabout
                                 ? roundabout_threshold_
                                 : connection_threshold_ / (is_same_road ? 2 : 1);
    const auto curve = [&](int record) { return curves_->at_edge<double>(record); };

    double angle = get_bend_(way.first); // up to the start of `record`
    double length = 0;
    int record = way.first;
    bool found = false;
    // A plain way stops at the first record that fits. For a ramp or roundabout `found` is set
    // anew at each step, so that only the test at way.end counts. A straight link with a bend of
    // 90 degrees at both ends gives 90 + 0 + 90 = 180.
    while (record < way.end && !(found && is_plain)) {
        length += get_length_(record);
        angle += curve(record) + get_bend_(record + 1);
        ++record;
        // These end the attempt even if the sum would fit at this record, so a way whose last turn
        // is by itself a reversal is refused here.
        if ((is_plain && is_ramp_or_roundabout_(record)) || length > threshold ||
            check_turn_in_range_(record, 150, 210))
            return std::nullopt;
        found = is_about_turn(angle) && compare_names_(before, record);
    }

    // The roads at a roundabout bend towards it, so one more at each end must agree.
    if (found && way.type == UTurn_type::roundabout) {
        // If the roundabout gives 200 and the roads add -10 at each end, the longer sum of 180
        // agrees. With +10 at each end it is 220, and the U-turn is dropped.
        found = way.end + 1 < get_record_count_() &&
                is_about_turn(get_bend_(before) + curve(before) + angle + curve(way.end) +
                              get_bend_(way.end + 1));
    }
    return found ? std::optional(record) : std::nullopt;
}

// The opposite carriageway may begin with the curve itself.
bool UTurn_recognizer::recognize_at_first_road_(int record) const {
    const int before = record - 1;
    // The curve is judged as a whole, from the direction in which the edge before it starts to
    // that in which this edge ends. The check against the last record must stay ahead of the name
    // check, which reads record + 1.
    return check_turn_in_range_(record, 45, 315) && !get_name_(record).empty() &&
           compare_names_(before, record) &&
           get_lack_of_reversal(get_depart_bearing_angle_(before),
                                to_azimuths_->at_edge<double>(record)) <= 5 &&
           is_intersection_(record) &&
           data_().get_road_class(before) == data_().get_road_class(record) &&
           record < get_record_count_() - 1 && check_road_continues_with_the_same_name_(record) &&
           oneways_->at_edge<bool>(record);
}

bool UTurn_recognizer::check_road_continues_with_the_same_name_(int record) const {
    // Without a choice at the next junction, the route's own next edge tells whether the road goes
    // on. With one, the route may leave the road there, so an adjacent edge of the same name is
    // enough.
    if (!is_intersection_(record + 1))
        return compare_names_(record, record + 1);
    const std::string name = get_name_(record);
    return std::ranges::any_of(
        adjacencies_->at_edge<Evaluator_base::Numbers>(record),
        [&](int adjacent) { return names_->at_adjacent<std::string>(record, adjacent) == name; });
}

} // namespace Vorl_runtimecore::Dromik
