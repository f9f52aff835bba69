/*
 * Settles pairs of results by a table of conflicts. The constructor sorts the configured conflicts
 * into lists by priority, and resolve goes through the lists in ascending order, each time over
 * the slots of all records. For each slot process_result_ seeks the results that start within its
 * extent, process_conflict_ picks the conflict for the two ids, and apply_ drops, merges or
 * replaces. A dropped result leaves a null slot until the very end, so the vectors never change
 * size while references to their slots are in use.
 */
#include "core/dromik/recognizers/conflict_resolver.h"

#include "core/dromik/model/attribute_units_converter.h"

namespace Vorl_runtimecore::Dromik {
namespace {

// A new result with the primary's kind, place, angles and time, and what both know that still holds
// of the two together.
std::unique_ptr<Recognition_result> mix_results(std::uint64_t id, const Recognition_result& primary,
                                                const Recognition_result& secondary) {
    using enum Recognition_result::Extra_data_type;
    // Extras not named below, such as restricted_record and second_turn_angle, are not carried
    // over; whoever needs them on the new result sets them after mixing.
    auto mixed = std::make_unique<Recognition_result>(id, primary.result_type);
    mixed->set_position(primary.from, primary.to);
    mixed->turn_angle = primary.turn_angle;
    mixed->depart_bearing = primary.depart_bearing;
    mixed->time = primary.time;
    mixed->utc_time = primary.utc_time;

    const auto keep = [&](Extra_data_type type, std::optional<std::int32_t> value) {
        if (value)
            mixed->set_extra(type, *value);
    };
    for (const auto type :
         {last_record, stop_index, first_record, recognizer_type, road_class, elevation_course})
        keep(type, primary.get_extra(type));
    // An empty optional compares less than any value, so the later target wins, or the only one:
    // none and 7 give 7.
    keep(target_record,
         std::max(primary.get_extra(target_record), secondary.get_extra(target_record)));
    // Here the primary goes first and the secondary only fills gaps.
    for (const auto type : {door_transition, destination_record, stop_type, department_type})
        keep(type, primary.get_extra(type) ? primary.get_extra(type) : secondary.get_extra(type));
    return mixed;
}

} // namespace

Conflict_resolver::Conflict_resolver(
    const std::vector<Directions_configuration::Conflict>& conflicts,
    Attribute_units length_units) {
    for (const auto& conflict : conflicts) {
        // The range check relies on the order of the enumeration: restrict must stay its first
        // action and merge_ending its last.
        if (conflict.action < Action::restrict || conflict.action > Action::merge_ending)
            throw std::runtime_error("Unknown conflict resolve action");
        // Conflicts of one priority stay in the order of the configuration, which matters because
        // process_conflict_ takes the first that fits.
        Conflict_description& description = descriptions_[conflict.priority].emplace_back();
        description.primary_id = Recognition_result::make_id(conflict.primary);
        description.secondary_id = Recognition_result::make_id(conflict.secondary);
        description.action = conflict.action;
        description.has_origin = !conflict.origin.empty();
        if (!conflict.result.empty())
            description.result_id = Recognition_result::make_id(conflict.result);
        // The configured threshold is in miles and is compared with sums of record lengths, hence
        // the conversion. Without one the optional stays empty and the distance does not matter.
        if (conflict.distance_threshold != conflict.s_invalid_distance_threshold) {
            description.distance_threshold =
                Attribute_units_converter::miles(conflict.distance_threshold).to(length_units);
        }
    }
}

void Conflict_resolver::resolve(const Recognition_data& data, Result_groups& groups) const {
    for (const auto& [priority, descriptions] : descriptions_) {
        for (Recognition_results& group : groups) {
            for (Slot& slot : group) {
                // An earlier conflict may have emptied the slot already.
                if (slot)
                    process_result_(data, descriptions, slot, groups);
            }
        }
    }
    for (Recognition_results& group : groups)
        std::erase(group, nullptr);
}

// The secondaries are those that start within the primary's extent as it is now. When it gets
// another id they are all tried again.
void Conflict_resolver::process_result_(const Recognition_data& data,
                                        const Descriptions& descriptions, Slot& primary,
                                        Result_groups& groups) {
    // Copies, because extend_ and replace_ put another object into the primary's slot. The search
    // keeps to this extent during the whole call, even when the primary grows or is tried again.
    const Recognition_result::Position from = primary->from;
    const Recognition_result::Position to = primary->to;
    // The extent may reach past the last group, so the index is limited to it.
    const int last = std::min(to.get_whole_records(), int(groups.size()) - 1);
    const auto keeps_its_id = [&] {
        const std::uint64_t id = primary->id;
        for (int record = from.record; record <= last; ++record) {
            for (Slot& other : groups[record]) {
                // The comparison of pointers keeps the primary from being taken as its own
                // secondary, since its slot lies in one of these groups.
                if (other && other != primary && from <= other->from && other->from <= to)
                    process_conflict_(data, descriptions, primary, other);
                // Must follow each conflict at once: the primary may be gone, and the next
                // comparison would read its position.
                if (!primary || primary->id != id)
                    return false;
            }
        }
        return true;
    };
    // Ends when a whole scan leaves the id alone, or when replace_primary without a result id has
    // emptied the slot.
    while (primary && !keeps_its_id()) {
    }
}

void Conflict_resolver::process_conflict_(const Recognition_data& data,
                                          const Descriptions& descriptions, Slot& primary,
                                          Slot& secondary) {
    // Only the first conflict for the two ids counts. If its threshold is exceeded, a later one
    // for the same ids is not tried.
    const auto conflict = std::ranges::find_if(descriptions, [&](const Conflict_description& it) {
        return it.primary_id == primary->id && it.secondary_id == secondary->id;
    });
    if (conflict == descriptions.end())
        return;
    // The length is taken from start to start, so what the primary itself covers counts too.
    if (!conflict->distance_threshold ||
        data.sum(Recognition_data::length, primary->from.record, secondary->from.record) <=
            *conflict->distance_threshold)
        apply_(*conflict, primary, secondary);
}

void Conflict_resolver::apply_(const Conflict_description& conflict, Slot& primary,
                               Slot& secondary) {
    // Touching counts as overlap here. With a primary from 3 to 5 and a secondary from 5, restrict
    // drops the secondary, while restrict_continuation, which compares strictly, keeps it.
    const bool overlap = primary->to >= secondary->from;
    const bool start_together = primary->from == secondary->from;
    const auto drop_if = [&](bool condition) {
        if (condition)
            secondary.reset();
    };
    // The extension reads the secondary, so it has to come before the drop.
    const auto merge_if = [&](bool condition) {
        if (condition)
            extend_(conflict, primary, *secondary);
        drop_if(condition);
    };
    switch (conflict.action) {
    case Action::restrict:
        return drop_if(overlap);
    // Only a secondary with the same start is dropped. One that starts later stays, and the
    // primary notes its record.
    case Action::restrict_beginning:
        if (overlap && !start_together)
            primary->set_extra(Extra_data_type::restricted_record, secondary->from.record);
        return drop_if(start_together);
    case Action::restrict_continuation:
        return drop_if(primary->to > secondary->from);
    // The secondary survives this one; only the primary changes.
    case Action::extend:
        return extend_(conflict, primary, *secondary);
    case Action::merge:
        // The angle is read first because merging destroys the secondary, and set last because
        // merging puts a new object into the primary's slot. Angles of 90 and 270 leave a
        // turn_angle of 90 and a second_turn_angle of 270.
        if (const double second_angle = secondary->turn_angle; overlap) {
            merge_if(true);
            primary->set_extra(Extra_data_type::second_turn_angle, second_angle);
        }
        return;
    // The secondary must lie wholly inside: a primary from 3 to 6 absorbs 4 to 6 but not 4 to 7.
    case Action::absorb:
        return merge_if(primary->from <= secondary->from && primary->to >= secondary->to);
    case Action::merge_beginning:
        return merge_if(start_together);
    case Action::merge_ending:
        return merge_if(primary->to == secondary->from);
    case Action::replace_primary:
    case Action::replace_secondary:
        if (overlap) {
            replace_(conflict, conflict.action == Action::replace_primary ? primary : secondary,
                     *secondary);
        }
    }
}

void Conflict_resolver::extend_(const Conflict_description& conflict, Slot& primary,
                                const Recognition_result& secondary) {
    // Without a result id the primary keeps its own, so process_result_ goes on with its scan; a
    // new id makes it start over.
    primary = mix_results(conflict.result_id.value_or(primary->id), *primary, secondary);
    // The end never moves back: 2 to 6 extended by 4 to 5 still ends at 6.
    primary->to = std::max(primary->to, secondary.to);
    if (conflict.has_origin)
        primary->set_extra(Extra_data_type::origin_record, primary->to.get_whole_records());
}

// The new result lies where the secondary does. Without a result id there is none.
void Conflict_resolver::replace_(const Conflict_description& conflict, Slot& replaced,
                                 const Recognition_result& secondary) {
    // With replace_secondary, `replaced` holds the very object that `secondary` refers to. It must
    // live until its position is copied, so the new result is built aside and moved in last.
    Slot replacement;
    if (conflict.result_id) {
        // Mixing the result with itself copies its own data under the new id and takes nothing but
        // the position from the other.
        replacement = mix_results(*conflict.result_id, *replaced, *replaced);
        replacement->set_position(secondary.from, secondary.to);
    }
    replaced = std::move(replacement);
}

} // namespace Vorl_runtimecore::Dromik
