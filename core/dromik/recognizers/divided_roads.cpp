#include "core/dromik/recognizers/divided_roads.h"

#include "core/dromik/model/turn_angles.h"

#include <algorithm>
#include <set>

namespace Vorl_runtimecore::Dromik {
namespace {

using Evaluator_base = Recognition_data::Evaluator_base;

bool is_straight_on(double angle) {
    return angle <= Turn_angles::straight_on || angle >= Turn_angles::bear_left;
}

bool is_turn(double angle) {
    return angle > Turn_angles::bear_right && angle < Turn_angles::turn_left;
}

using Recognizer_type = Recognition_result::Recognizer_type;

Recognizer_type get_recognizer(const Recognition_result& result) {
    return result.get_extra<Recognizer_type>(Extra_data_type::recognizer_type)
        .value_or(Recognizer_type::none);
}

Recognition_results::iterator find_turn(Recognition_results& results) {
    return std::ranges::find_if(results, [](const auto& result) {
        const Recognizer_type recognizer = get_recognizer(*result);
        return result->result_type == Recognition_result::Result_type::maneuver &&
               (recognizer == Recognizer_type::rule_based ||
                recognizer == Recognizer_type::double_turn);
    });
}

// Whether one of the roads that meet the route where a record starts has a name of another record's
// road.
bool is_met(const Recognition_data& data, int record, int road) {
    const Evaluator_base* adjacencies = data.find(Recognition_data::s_adjacencies_evaluator);
    std::set<std::string> names;
    for (const std::int32_t name : data.get_road_name_indexes())
        names.insert(data[name].at_edge<std::string>(road));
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
    const auto get_name = [&](int record) { return names->at_edge<std::string>(record); };
    for (int piece = 1; piece + 1 < std::ssize(groups); ++piece) {
        const auto ahead = find_turn(groups[piece]);
        if (ahead == groups[piece].end() || !is_straight_on((*ahead)->turn_angle) ||
            get_name(piece) == get_name(piece - 1))
            continue;

        // Paths and lanes may cut the piece.
        int next = piece + 1;
        auto turn = find_turn(groups[next]);
        while (next + 1 < std::ssize(groups) && get_name(next) == get_name(piece) &&
               (turn == groups[next].end() || is_straight_on((*turn)->turn_angle)))
            turn = find_turn(groups[++next]);
        if (turn == groups[next].end() || !is_turn((*turn)->turn_angle) ||
            data.sum(Recognition_data::length, piece, next) > widest)
            continue;

        if ((*ahead)->id == (*turn)->id && is_met(data, piece, next)) {
            (*turn)->set_position((*ahead)->from, (*ahead)->to);
            (*turn)->time = (*ahead)->time;
            (*turn)->utc_time = (*ahead)->utc_time;
            *ahead = std::move(*turn);
            groups[next].erase(turn);
        } else if (get_name(next) != get_name(piece) || get_name(next).empty()) {
            groups[piece].erase(ahead);
        }
    }
}

} // namespace Vorl_runtimecore::Dromik
