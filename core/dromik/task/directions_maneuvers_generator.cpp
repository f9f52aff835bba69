/*
 * Turns the recognition results of a leg into maneuvers with their events attached. The shapes
 * come from the geometry builder, and lengths and times are read at a stop or summed over the
 * records that a maneuver covers. Texts come after these costs, because they depend on them and
 * may in turn decide the maneuver's type. Generators for the style's groups are made on first use
 * and kept, so even the const methods change the object.
 */
#include "core/dromik/task/directions_maneuvers_generator.h"

#include "core/dromik/model/attribute_units_converter.h"
#include "core/dromik/model/turn_angles.h"

namespace Vorl_runtimecore::Dromik {
namespace {

using Maneuver_type = Route_result::Direction_maneuver_type;

// Angles are taken to rise from straight on through the right turns to `sharp_right`, then through
// the left turns back to straight on. Each test presumes that the earlier ones failed, so their
// order matters. NaN fails them all and comes out as `unknown`.
Maneuver_type classify_turn(double angle) {
    if (angle <= Turn_angles::straight_on || angle >= Turn_angles::bear_left)
        return Maneuver_type::straight;
    if (angle <= Turn_angles::bear_right)
        return Maneuver_type::bear_right;
    if (angle <= Turn_angles::turn_right)
        return Maneuver_type::turn_right;
    if (angle < Turn_angles::sharp_right)
        return Maneuver_type::sharp_right;
    if (angle == Turn_angles::sharp_right)
        return Maneuver_type::u_turn;
    if (angle < Turn_angles::sharp_left)
        return Maneuver_type::sharp_left;
    if (angle < Turn_angles::turn_left)
        return Maneuver_type::turn_left;
    return angle < Turn_angles::bear_left ? Maneuver_type::bear_left : Maneuver_type::unknown;
}

// What a stop adds of a cost. It counts at the arrival, and not again at the departure.
double get_stop_cost(const Recognition_result& stop, const Evaluator_base* costs) {
    const std::optional<std::int32_t> index = stop.get_extra(Extra_data_type::stop_index);
    // A null evaluator counts as no cost, so a caller may pass on what a lookup returned.
    if (!costs || !index || stop.result_type == Recognition_result::Result_type::stop_departure)
        return 0;
    return costs->at_stop<double>(*index);
}

} // namespace

Directions_maneuvers_generator::Directions_maneuvers_generator(const Directions_wording& wording)
    : wording_(wording) {
    using Group_type = Directions_configuration::Output_group_type;
    for (const auto& group : wording.get_style().formatting.groups) {
        if (group.type == Group_type::summary)
            continue;
        // A group that is neither a summary nor a stop group fills the maneuver resources. Because
        // of the clearing, the last group of a kind replaces earlier ones instead of merging with
        // them.
        Resources& resources =
            group.type == Group_type::stop ? stop_generators_ : maneuver_generators_;
        resources.clear();
        for (const auto& [type, id] : group.resources)
            resources[type] = {id, nullptr};
    }
}

std::vector<Route_result::Direction_maneuver>
Directions_maneuvers_generator::generate(const Recognition_data& data, const Options& options,
                                         const Result_groups& groups) const {
    std::vector<Maneuver> maneuvers;
    std::vector<Route_result::Direction_event> early_events;
    for (const Recognition_results& group : groups) {
        for (const auto& result : group) {
            const Context context{*result,
                                  data,
                                  options.distance_units,
                                  options.time_units,
                                  options.length_units,
                                  options.use_time};
            // In the order event, maneuver A, event, maneuver B, the first event waits in
            // `early_events` until A takes it by the swap, the second goes straight to A, and B
            // gets none. Later swaps exchange two empty lists. Without any maneuver the early
            // events are dropped.
            if (result->instruction_type == Instruction_type::event) {
                (maneuvers.empty() ? early_events : maneuvers.back().events)
                    .push_back(create_event_(context, options.geometry));
            } else {
                maneuvers.emplace_back(create_maneuver_(context, options.geometry))
                    .events.swap(early_events);
            }
        }
    }
    return maneuvers;
}

Route_result::Direction_maneuver
Directions_maneuvers_generator::create_maneuver_(const Context& context,
                                                 const Maneuver_geometry_builder& geometry) const {
    Recognition_result& result = context.result;
    const Recognition_data& data = context.data;
    const bool is_stop = result.maneuver_type == Maneuver_type::stop ||
                         result.maneuver_type == Maneuver_type::depart;
    // A stop takes its costs from the stop itself, and a departure gets 0. Other maneuvers sum
    // over their records, and one without extent costs 0.
    const auto get_cost = [&](Recognition_data::Required_key key) {
        if (is_stop)
            return get_stop_cost(result, &data[key]);
        return result.from < result.to
                   ? data.sum(key, result.from.record, result.to.get_whole_records())
                   : 0;
    };

    Maneuver maneuver;
    maneuver.shape = geometry.get_maneuver_geometry(data, result);
    maneuver.turn_angle = result.maneuver_type == Maneuver_type::u_turn ? 180 : result.turn_angle;
    maneuver.depart_bearing = result.depart_bearing;
    maneuver.estimated_arrival = result.time;
    maneuver.utc_arrival = result.utc_time;
    // This changes the result itself, so it must come before add_strings_, whose generators are
    // handed the same result.
    if (!is_stop) {
        maneuver.azimuth = geometry.get_azimuth(data, result);
        // The wording names the way that one sets off, not where a winding road ends up.
        result.set_extra(Extra_data_type::azimuth, result.depart_bearing);
    }
    maneuver.length = Attribute_units_converter(context.length_units, get_cost(data.length))
                          .to(context.distance_units);
    maneuver.time = get_cost(data.time);
    // The time is taken as seconds, so 90 becomes 1.5 if the attribute is in minutes. Without a
    // time attribute the number stays as it is.
    if (context.time_units != Attribute_units::unknown)
        maneuver.time = Attribute_units_converter::seconds(maneuver.time).to(context.time_units);

    // The wording may settle the type.
    add_strings_(context, is_stop, maneuver);
    // Only an unknown type is derived from the angle. `is_stop` was settled before the texts and
    // doesn't follow a type that they change.
    maneuver.type = result.maneuver_type == Maneuver_type::unknown
                        ? classify_turn(result.turn_angle)
                        : result.maneuver_type;
    return maneuver;
}

Route_result::Direction_event
Directions_maneuvers_generator::create_event_(const Context& context,
                                              const Maneuver_geometry_builder& geometry) const {
    Route_result::Direction_event event;
    event.shape = geometry.get_event_geometry(context.data, context.result);
    event.time = context.result.time;
    event.utc_time = context.result.utc_time;
    add_text_(context.result.text_id, String_type::general, context, event.strings);
    if (context.eta_wanted) {
        add_group_text_(maneuver_generators_, String_type::estimated_arrival_time, context,
                        event.strings);
    }
    return event;
}

// Needs the maneuver's length and time in their final units, since they decide which texts are
// wanted. The cumulative length and the arrival time come from the maneuver group even for a stop.
void Directions_maneuvers_generator::add_strings_(const Context& context, bool is_stop,
                                                  Maneuver& maneuver) const {
    using enum Route_result::Direction_string_type;
    const Recognition_result& result = context.result;
    const auto add = [&](const Resources& group, String_type type, bool wanted = true) {
        if (wanted)
            add_group_text_(group, type, context, maneuver.strings);
    };
    add_text_(result.text_id,
              !is_stop                                        ? general
              : result.maneuver_type == Maneuver_type::depart ? depart
                                                              : arrive,
              context, maneuver.strings);
    add(maneuver_generators_, cumulative_length);
    add(maneuver_generators_, estimated_arrival_time, context.eta_wanted);

    const Resources& own = is_stop ? stop_generators_ : maneuver_generators_;
    // A length up to about 6.2e-7 of the shown unit counts as none.
    const bool has_length = maneuver.length > 0.001 / 1609;
    const bool has_time = maneuver.time > 0;
    const auto summary_id = result.get_extra<std::string>(Extra_data_type::summary_id);
    // A maneuver's own summary replaces the group's, but a stop ignores it. With neither length
    // nor time the else branch runs with `wanted` false and adds nothing.
    if (summary_id && !is_stop && (has_length || has_time))
        add_text_(*summary_id, summary, context, maneuver.strings);
    else
        add(own, summary, has_length || has_time);
    add(own, length, has_length);
    add(own, time, has_time);

    if (is_stop) {
        const auto* stay_times = context.data.find(Recognition_data::s_stop_stay_time_evaluator);
        // Without a stay time evaluator, and at a departure, the cost is 0 and no service time is
        // added.
        add(own, service_time, get_stop_cost(result, stay_times) > 0);
        return;
    }
    for (const String_type type :
         {street_name, alternative_name, cross_street, exit, branch, toward})
        add(own, type);
}

void Directions_maneuvers_generator::add_text_(const std::string& id, String_type type,
                                               const Context& context,
                                               Route_result::Direction_strings& strings) const {
    if (std::string text; wording_.create_generator(id)->generate(context, text))
        strings.emplace_back(std::move(text), type);
}

void Directions_maneuvers_generator::add_group_text_(
    const Resources& group, String_type type, const Context& context,
    Route_result::Direction_strings& strings) const {
    const auto found = group.find(type);
    // A type that the style leaves out, or gives an empty id, is skipped without an error.
    if (found == group.end() || found->second.id.empty())
        return;
    const auto& [id, generator] = found->second;
    // The generator is a mutable member, so it can be filled in here and reused for later results.
    // The write takes no lock, as the object serves one thread.
    if (!generator)
        generator = wording_.create_generator(id);
    if (std::string text; generator->generate(context, text) && !text.empty())
        strings.emplace_back(std::move(text), type);
}

} // namespace Vorl_runtimecore::Dromik
