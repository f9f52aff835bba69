/*
 * Changes in place which turns the groups hold and where they begin, so that crossing a divided
 * road gives one turn and not several. Each of the three passes walks the groups by record, pairs
 * a result with a turn further on, checks that the length between them is at most `widest`, and
 * then moves the later turn to the earlier place or drops the needless result. The first two
 * compare base names and the third compares azimuths; a pass does nothing when the evaluators for
 * that are absent.
 */
#include "core/dromik/recognizers/divided_roads.h"

#include "core/dromik/evaluators/evaluator_observer.h"
#include "core/dromik/model/turn_angles.h"
#include "core/dromik/recognizers/turn_recognizers.h"

#include <algorithm>
#include <set>

namespace Vorl_runtimecore::Dromik {
namespace {

using Evaluator_base = Recognition_data::Evaluator_base;

// Both limits belong to it: 15 and 345 are straight on, 20 is not.
bool is_straight_on(double angle) {
    return angle <= Turn_angles::straight_on || angle >= Turn_angles::bear_left;
}

// Both limits are excluded. An angle of 30 is neither straight on nor a turn, so the two tests are
// not opposites.
bool is_turn(double angle) {
    return angle > Turn_angles::bear_right && angle < Turn_angles::turn_left;
}

using Recognizer_type = Recognition_result::Recognizer_type;

// A result without the extra counts as none, so it matches no recognizer sought here.
Recognizer_type get_recognizer(const Recognition_result& result) {
    return result.get_extra<Recognizer_type>(Extra_data_type::recognizer_type)
        .value_or(Recognizer_type::none);
}

// Gives the first such maneuver, or end. Each entry is dereferenced, so the groups must hold no
// null slots.
Recognition_results::iterator find_turn(Recognition_results& results) {
    return std::ranges::find_if(results, [](const auto& result) {
        const Recognizer_type recognizer = get_recognizer(*result);
        return result->result_type == Recognition_result::Result_type::maneuver &&
               (recognizer == Recognizer_type::rule_based ||
                recognizer == Recognizer_type::double_turn);
    });
}

// Judges only the first maneuver that find_turn gives; a sharper one behind it in the group goes
// unnoticed.
bool has_turn(Recognition_results& group) {
    const auto turn = find_turn(group);
    return turn != group.end() && is_turn((*turn)->turn_angle);
}

// Puts the turn in the place of an earlier result.
void move_turn(Recognition_results& group, Recognition_results::iterator turn,
               std::unique_ptr<Recognition_result>& earlier) {
    (*turn)->set_position(earlier->from, earlier->to);
    (*turn)->time = earlier->time;
    (*turn)->utc_time = earlier->utc_time;
    // Destroys the earlier result, which is why its position and times are copied before. The turn
    // keeps its id, angle and extras. The erased slot is null by now, and iterators into `group`
    // from there on become invalid.
    earlier = std::move(*turn);
    group.erase(turn);
}

// Whether one of the roads that meet the route where a record starts has a name of another record's
// road.
bool is_met(const Recognition_data& data, int record, int road) {
    // Reads the adjacencies of the record before, so `record` must be at least 1.
    const Evaluator_base* adjacencies = data.find(Recognition_data::s_adjacencies_evaluator);
    std::set<std::string> names;
    for (const std::int32_t name : data.get_road_name_indexes())
        names.insert(data[name].at_edge<std::string>(road));
    // Otherwise any two roads with an unnamed field would count as the same road.
    names.erase("");
    const auto bears_one = [&](int adjacent) {
        return std::ranges::any_of(data.get_road_name_indexes(), [&](std::int32_t name) {
            return names.contains(data[name].at_adjacent<std::string>(record - 1, adjacent));
        });
    };
    return adjacencies && std::ranges::any_of(
                              adjacencies->at_edge<Evaluator_base::Numbers>(record - 1), bears_one);
}

} // namespace

void join_turns_into_divided_roads(const Recognition_data& data, double widest,
                                   Result_groups& groups) {
    const Evaluator_base* names = data.find(Recognition_data::s_base_name_evaluator);
    if (!names)
        return;
    const auto get_name = [&](int record) -> auto& {
        return names->get_kept_edge_text(record);
    };
    // Starts at 1 because the name of the record before is compared, and stops early enough for a
    // group to follow.
    for (int piece = 1; piece + 1 < std::ssize(groups); ++piece) {
        const auto ahead = find_turn(groups[piece]);
        // Without a change of name the route is still on the road it came by, and there is no
        // piece to join.
        if (ahead == groups[piece].end() || !is_straight_on((*ahead)->turn_angle) ||
            get_name(piece) == get_name(piece - 1))
            continue;

        // Paths and lanes may cut the piece.
        int next = piece + 1;
        // Walks on while the name stays that of the piece and nothing but straight on is found.
        // With piece 4, a path cutting it at 5 and the turn at 6, `next` ends at 6.
        auto turn = find_turn(groups[next]);
        while (next + 1 < std::ssize(groups) && get_name(next) == get_name(piece) &&
               (turn == groups[next].end() || is_straight_on((*turn)->turn_angle)))
            turn = find_turn(groups[++next]);
        // The walk also stops at a new name, at a slight bend or at the last group, so whether it
        // found a real turn is still open.
        if (turn == groups[next].end() || !is_turn((*turn)->turn_angle) ||
            data.sum(Recognition_data::length, piece, next) > widest)
            continue;

        // The turn moves forward only if the road it leads into already meets the route where the
        // piece starts, and both results have the same id.
        if ((*ahead)->id == (*turn)->id && is_met(data, piece, next)) {
            move_turn(groups[next], turn, *ahead);
        } else if (get_name(next) != get_name(piece) || get_name(next).empty()) {
            // The turn stays where it is and only the instruction before it goes. When the turn
            // follows the piece's own name, both remain.
            groups[piece].erase(ahead);
        }
    }
}

void join_turns_out_of_divided_roads(const Recognition_data& data, double widest,
                                     Result_groups& groups) {
    const Evaluator_base* names = data.find(Recognition_data::s_base_name_evaluator);
    if (!names)
        return;
    const auto get_name = [&](int record) -> auto& {
        return names->get_kept_edge_text(record);
    };
    for (int piece = 1; piece + 1 < std::ssize(groups); ++piece) {
        const auto turn = find_turn(groups[piece]);
        if (turn == groups[piece].end() || !is_turn((*turn)->turn_angle))
            continue;
        int next = piece + 1;
        // Unlike the walk in join_turns_into_divided_roads, this one passes slight bends and stops
        // only at a real turn, a new name or the last group.
        while (next + 1 < std::ssize(groups) && get_name(next) == get_name(piece) &&
               !has_turn(groups[next]))
            ++next;
        const auto ahead = find_turn(groups[next]);
        // The road behind needs a name, and one other than the piece's, or there is nothing new to
        // lead into.
        if (ahead == groups[next].end() || (*ahead)->id != (*turn)->id ||
            !is_straight_on((*ahead)->turn_angle) || get_name(next).empty() ||
            get_name(next) == get_name(piece) ||
            data.sum(Recognition_data::length, piece, next) > widest)
            continue;
        (*ahead)->turn_angle = normalize_angle((*turn)->turn_angle + (*ahead)->turn_angle);
        // The later result survives, with both angles added, such as 90 and 5 to 95, and takes the
        // place of the first turn, which is destroyed.
        move_turn(groups[next], ahead, *turn);
    }
}

void join_turns_across_divided_roads(const Recognition_data& data, double widest,
                                     Result_groups& groups) {
    const Evaluator_base* from_azimuths = data.find(Recognition_data::s_from_azimuth_evaluator);
    const Evaluator_base* to_azimuths = data.find(Recognition_data::s_to_azimuth_evaluator);
    if (!from_azimuths || !to_azimuths)
        return;
    for (int first = 1; first + 1 < std::ssize(groups); ++first) {
        const auto back = std::ranges::find(groups[first], Recognizer_type::u_turn,
                                            [](auto& result) { return get_recognizer(*result); });
        // A target record equal to the start, or none at all, means that no carriageway is
        // followed between.
        const int end = back == groups[first].end()
                            ? first
                            : (*back)->get_extra(Extra_data_type::target_record).value_or(first);
        if (end == first) // on the spot
            continue;
        // The search begins behind the record where the U-turn ends, which must be an index into
        // the groups.
        const auto group = std::find_if(groups.begin() + end + 1, groups.end(), has_turn);
        const int last = int(group - groups.begin());
        if (group == groups.end() || data.sum(Recognition_data::length, first, last) > widest)
            continue;
        // The change of direction as if the carriageway between were not there: arriving at 10 and
        // leaving at 100 gives 90.
        const double angle = normalize_angle(from_azimuths->at_edge<double>(last) -
                                             to_azimuths->at_edge<double>(first - 1));
        // The joined turn must go to the same side as the U-turn: with a U-turn at 170, an angle
        // of 90 passes and 270 does not.
        if (!is_turn(angle) || (angle < 180) != ((*back)->turn_angle < 180))
            continue;

        // Cannot be end, since has_turn chose this group.
        const auto turn = find_turn(*group);
        (*turn)->turn_angle = angle;
        // The type of a double turn depends on both angles, and the first has just changed.
        if (const auto next = (*turn)->get_extra<double>(Extra_data_type::second_turn_angle))
            (*turn)->maneuver_type = Double_turn_recognizer::get_maneuver_type(angle, *next);
        move_turn(*group, turn, *back);
    }
}

} // namespace Vorl_runtimecore::Dromik
