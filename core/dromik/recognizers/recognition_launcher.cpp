/*
 * Runs the recognizers over one leg and turns what they find into ordered, worded maneuvers,
 * grouped by record. The results first go through conflict resolution and the joins at divided
 * roads. Then each is given a wording or dropped, and last the remaining ones are sorted and
 * stretched to reach one another. Wording must come before stretching, because it removes results
 * and settles which ones are events without length. The recognizers keep the leg they were started
 * on, so a launcher works on one leg at a time.
 */
#include "core/dromik/recognizers/recognition_launcher.h"

#include "core/dromik/model/attribute_units_converter.h"
#include "core/dromik/recognizers/divided_roads.h"
#include "core/dromik/recognizers/recognizers_factory.h"

namespace Vorl_runtimecore::Dromik {
namespace {

// `unknown` leaves the choice to the wording, or else to the turn angle.
Route_result::Direction_maneuver_type get_default_maneuver_type(Instruction_type instruction) {
    using Maneuver_type = Route_result::Direction_maneuver_type;
    switch (instruction) {
    case Instruction_type::u_turn:
        return Maneuver_type::u_turn;
    case Instruction_type::ferry:
        return Maneuver_type::ferry;
    case Instruction_type::header:
    case Instruction_type::depart:
        return Maneuver_type::depart;
    case Instruction_type::footer:
    case Instruction_type::arrive:
        return Maneuver_type::stop;
    case Instruction_type::roundabout:
        return Maneuver_type::roundabout;
    case Instruction_type::passage:
        return Maneuver_type::passage;
    default:
        return Maneuver_type::unknown;
    }
}

// At one place, leaving a stop comes before a door, and that before arriving.
bool comes_before(const std::unique_ptr<Recognition_result>& a,
                  const std::unique_ptr<Recognition_result>& b) {
    using Type = Recognition_result::Result_type;
    // Swaps the values of the two stop types and leaves the others as they are, so the order at
    // one place rests on the order in which Result_type lists its values.
    const auto rank = [](Type type) {
        return type == Type::stop_arrival     ? Type::stop_departure
               : type == Type::stop_departure ? Type::stop_arrival
                                              : type;
    };
    return a->from != b->from ? a->from < b->from : rank(a->result_type) < rank(b->result_type);
}

// What is worded as an event has no length, whatever was recognized.
bool is_stretched(const Recognition_result& result) {
    using Type = Recognition_result::Result_type;
    return result.result_type != Type::route_start && result.result_type != Type::stop_departure &&
           result.result_type != Type::event && result.instruction_type != Instruction_type::event;
}

void sort_and_stretch(Result_groups& groups) {
    // The walk goes backwards from the end of the last record, and each stretched result ends at
    // the limit that the one after it left. With three records and turns at {0, 0} and {2, 0}, the
    // second turn ends at {2, 1}, the limit {2, 0} becomes {1, 1}, and the first turn ends there.
    Recognition_result::Position limit{int(groups.size()) - 1, 1};
    for (auto group = groups.rbegin(); group != groups.rend(); ++group) {
        if (group->size() > 1)
            std::ranges::stable_sort(*group, comes_before);
        for (auto result = group->rbegin(); result != group->rend(); ++result) {
            // A result that is not stretched leaves the limit alone, so the maneuver before it
            // runs on past it.
            if (is_stretched(**result))
                (*result)->to = std::exchange(limit, (*result)->from);
        }
        // The start of a record is rewritten as the end of the one before. This waits until the
        // group is done, so of two stretched results at {2, 0} the first also ends at {2, 0} and
        // has no length.
        if (limit.record > 0 && limit.offset == 0)
            limit = {limit.record - 1, 1};
    }
}

} // namespace

Recognition_results_evaluator::Recognition_results_evaluator(
    const std::vector<Directions_configuration::Evaluator>& entries, const Recognition_data& data) {
    for (const auto& entry : entries) {
        std::vector<Instruction> instructions;
        for (const auto& wording : entry.instructions) {
            std::optional<Directions_rule> rule;
            // A wording with an empty rule fits every result. One whose rule cannot be created is
            // left out, for without its rule it would fit every result too.
            if (wording.rule.empty() || rule.emplace().create(wording.rule, data.get_references()))
                instructions.push_back({wording, std::move(rule)});
        }
        evaluators_[Recognition_result::make_id(entry.recognizer_id)] = std::move(instructions);
    }
}

void Recognition_results_evaluator::evaluate(Result_groups& groups) const {
    for (Recognition_results& group : groups)
        std::erase_if(group, [&](const auto& result) { return !evaluate_result_(*result); });
}

bool Recognition_results_evaluator::evaluate_result_(Recognition_result& result) const {
    const auto instructions = evaluators_.find(result.id);
    if (instructions == evaluators_.end())
        return false;
    // The first value is the record before the result's place: from record 5 it is 4, and max()
    // keeps it from falling below 0. The second is the restricted record, or else the target
    // record, or else the one where the result ends.
    const Directions_rule::Context context{
        std::max(0, (result.from.record > 0 ? result.from : result.to).record - 1),
        result.get_extra(Extra_data_type::restricted_record)
            .value_or(result.get_extra(Extra_data_type::target_record).value_or(result.to.record)),
        &result};
    // The first wording that fits wins, so one without a rule hides those listed after it.
    for (const auto& [wording, rule] : instructions->second) {
        if (rule && !rule->evaluate(context))
            continue;
        result.text_id = wording.resource;
        result.instruction_type = wording.type;
        if (result.maneuver_type == Route_result::Direction_maneuver_type::unknown)
            result.maneuver_type = get_default_maneuver_type(wording.type);
        if (!wording.alternate_resource.empty())
            result.set_extra(Extra_data_type::summary_id, wording.alternate_resource);
        return true;
    }
    return false;
}

Recognition_launcher::Recognition_launcher(const Directions_configuration::Style& style,
                                           const Recognition_data& data,
                                           Attribute_units length_units)
    : recognizers_(Recognizers_factory::create(style.recognizers, data, length_units)),
      conflict_resolver_(style.conflicts, length_units), results_evaluator_(style.evaluators, data),
      widest_road_(Attribute_units_converter::miles(data.s_widest_road).to(length_units)) {}

Result_groups Recognition_launcher::execute(const Recognition_data& data) {
    Result_groups groups = recognize_(data);
    conflict_resolver_.resolve(data, groups);
    join_turns_across_divided_roads(data, widest_road_, groups);
    join_turns_into_divided_roads(data, widest_road_, groups);
    join_turns_out_of_divided_roads(data, widest_road_ / 2, groups);
    results_evaluator_.evaluate(groups);
    sort_and_stretch(groups);
    return groups;
}

Result_groups Recognition_launcher::recognize_(const Recognition_data& data) {
    // One after the other: each has much code and data of its own, which stay in the caches.
    Result_groups groups;
    for (const auto& recognizer : recognizers_) {
        if (!recognizer->start(data))
            continue;
        // The groups get their size only once a recognizer starts. If none does, the outcome has
        // no groups at all, rather than an empty one for each record.
        groups.resize(data.get_record_count());
        for (int record = 0; record < std::ssize(groups); ++record)
            recognizer->recognize_at(record, groups[record]);
    }
    return groups;
}

} // namespace Vorl_runtimecore::Dromik
