/*
 * Finds maneuvers and events along a leg from its records and the junctions between them. Each
 * recognizer has a start_ that resets its state or tells whether it can work, and a recognize_at
 * that adds a result if the given record matches. Rule_based_recognizer and Double_turn_recognizer
 * put the question to a rule, Sequence_recognizer remembers where its last run ended, and
 * Fork_recognizer narrows down the adjacent roads by class, angle and name.
 */
#include "core/dromik/recognizers/turn_recognizers.h"

namespace Vorl_runtimecore::Dromik {

void Rule_based_recognizer::recognize_at(int record, Recognition_results& results) {
    // The rule looks at record - 1, so is_passed_into_ has to be asked first.
    if (is_passed_into_(record) && rule_.evaluate({record - 1, record}))
        add_result_(results, result_type_, record).set_extra(Extra_data_type::first_record, record);
}

bool Sequence_recognizer::start_() {
    run_end_ = 0;
    return true;
}

void Sequence_recognizer::recognize_at(int record, Recognition_results& results) {
    // Records must come in ascending order, as run_end_ hides those of a run already reported. A
    // run whose first edge is not valid is reported from its first valid one.
    if (record < run_end_ || data_().get_road_class(record) != road_class_ ||
        !check_valid_edge_(record))
        return;
    run_end_ = record + 1;
    while (run_end_ < get_record_count_() && data_().get_road_class(run_end_) == road_class_)
        ++run_end_;
    Recognition_result& result = add_result_(results, Result_type::maneuver, record);
    // With eight records and a run from 3 to 5, run_end_ is 6: the result reaches the end of 5 and
    // its target is 6. For a run from 5 to 7 the target is held at 7, the last record.
    result.to = {run_end_ - 1, 1};
    result.set_extra(Extra_data_type::last_record, run_end_ - 1);
    result.set_extra(Extra_data_type::target_record, std::min(run_end_, get_record_count_() - 1));
}

// An angle below zero after normalizing is a left turn: 270 becomes -90, so 270 and 80 give
// turn_left_right. A first angle of 0 gives unknown, whereas a second one of 0 counts as right.
Maneuver_recognizer::Maneuver_type Double_turn_recognizer::get_maneuver_type(double first_angle,
                                                                             double second_angle) {
    const double first = normalize_angle(first_angle, -180);
    const bool then_left = normalize_angle(second_angle, -180) < 0;
    if (first < 0)
        return then_left ? Maneuver_type::turn_left_left : Maneuver_type::turn_left_right;
    if (first > 0)
        return then_left ? Maneuver_type::turn_right_left : Maneuver_type::turn_right_right;
    return Maneuver_type::unknown;
}

void Double_turn_recognizer::recognize_at(int record, Recognition_results& results) {
    const int next = record + 1;
    // The bounds check stands first because later conditions read next. A road exactly as long as
    // the threshold still counts as short.
    if (next >= get_record_count_() || get_length_(record) > distance_threshold_ ||
        !is_passed_into_(record) || !is_passed_into_(next) ||
        !rule_.evaluate({record - 1, record}) || !rule_.evaluate({record, next}))
        return;
    Recognition_result& result = add_result_(results, Result_type::maneuver, record);
    result.to = {next, 0};
    result.maneuver_type = get_maneuver_type(result.turn_angle, get_turn_angle_(next));
    result.set_extra(Extra_data_type::second_turn_angle, get_turn_angle_(next));
    result.set_extra(Extra_data_type::first_record, record);
    result.set_extra(Extra_data_type::origin_record, next);
    result.set_extra(Extra_data_type::target_record, next);
}

bool Fork_recognizer::start_() {
    intersections_ = data_().find(intersection_fact_);
    sides_ = data_().find(Keys::s_fork_side_evaluator);
    angles_ = data_().find(Keys::s_turn_angle_evaluator);
    adjacencies_ = data_().find(Keys::s_adjacencies_evaluator);
    signposts_ = data_().find(Keys::s_signpost_evaluator);
    // Only the signposts may be missing. The other pointers are used later without a test, and
    // check_names_equal_ takes the front of the name indexes, which must not be empty.
    return intersections_ && sides_ && angles_ && adjacencies_ &&
           !data_().get_road_name_indexes().empty();
}

bool Fork_recognizer::check_pre_requirements_(int record) const {
    return is_passed_into_(record) && intersections_->get_fact(record - 1, record) &&
           std::abs(normalize_angle(get_turn_angle_(record), -180)) <= 60 &&
           data_().get_road_class(record) != Road_class::unknown;
}

// The adjacent numbers of those that leave the record's start, in the class of the road before.
std::vector<int> Fork_recognizer::list_roads_of_same_class_(int record) const {
    std::vector<int> roads = adjacencies_->at_edge<Evaluator_base::Numbers>(record - 1);
    std::erase_if(roads, [&](int road) {
        return Road_class(data_()[Keys::road_class].at_adjacent<std::int32_t>(record - 1, road)) !=
               data_().get_road_class(record - 1);
    });
    return roads;
}

int Fork_recognizer::get_fork_roads_count_(int record, const std::vector<int>& roads) const {
    // Names can rule out a fork only on a highway without a sign; a missing evaluator or a
    // negative value means that there is none.
    const bool names_decide = data_().get_road_class(record - 1) == Road_class::highway &&
                              (!signposts_ || signposts_->at_edge<std::int32_t>(record, -1) < 0);
    const double own = normalize_angle(get_turn_angle_(record), -180);
    std::set<double> angles;
    bool all_have_own_name = names_decide;
    for (const int road : roads) {
        const double angle = normalize_angle(angles_->at_adjacent<double>(record - 1, road), -180);
        // Roads at the same angle count once. With own at 5, the angles 5, 30, -10 and 60 make
        // three, as 60 is 55 away. The plain difference is enough, since check_pre_requirements_
        // has kept own within 60 degrees of straight on.
        if (std::abs(angle - own) < 45 && angles.insert(angle).second)
            all_have_own_name = all_have_own_name && check_names_equal_(record - 1, road);
    }
    return all_have_own_name ? 0 : int(angles.size());
}

// Whether an adjacent edge bears the name of the road that the route takes.
bool Fork_recognizer::check_names_equal_(int record, int adjacent) const {
    const std::vector<std::int32_t>& names = data_().get_road_name_indexes();
    // The caller passes the record before the junction, so record + 1 is the road taken. Its first
    // name is compared with each name of the adjacent road.
    const std::string own = data_()[names.front()].at_edge<std::string>(record + 1);
    return std::ranges::any_of(names, [&](std::int32_t name) {
        return data_()[name].at_adjacent<std::string>(record, adjacent) == own;
    });
}

void Fork_recognizer::recognize_at(int record, Recognition_results& results) {
    if (!check_pre_requirements_(record))
        return;
    // The classes come first, since the side and the count need the other roads' shapes.
    const std::vector<int> roads = list_roads_of_same_class_(record);
    if (roads.size() < 2)
        return;
    // A record without a side value reads as no_fork, and the roads are then not counted.
    const auto side = Fork_side(sides_->at_edge(record, std::int32_t(Fork_side::no_fork)));
    if (side != Fork_side::no_fork && get_fork_roads_count_(record, roads) >= 2)
        add_result_(results, Result_type::maneuver, record)
            .set_extra(Extra_data_type::fork_side, side);
}

} // namespace Vorl_runtimecore::Dromik
