/*
 * Turns a #Name in a rule into the generator that writes its text. build_function looks the name
 * up among the built-in functions, then among the style's sector, select and position tokens, and
 * the first match builds the generator. The builders get the call's name and raw arguments with
 * the Generator_builder, through which they reach the style and the language and build the strings
 * and nested tokens they need. Missing settings or arguments throw std::runtime_error while the
 * generator is built, not when a text is worded.
 */
#include "core/dromik/text/text_functions.h"

#include "core/common/string_utils.h"
#include "core/dromik/evaluators/recognition_data.h"
#include "core/dromik/styles/enums_converter.h"
#include "core/dromik/text/measure_tokens.h"
#include "core/dromik/text/text_tokens.h"

namespace Vorl_runtimecore::Dromik {

namespace Text_functions {
namespace {

using Configuration = Directions_configuration;
using Keys = Recognition_data;

constexpr char missing_argument[] = "Unexpected expression in the parameters list";
constexpr char missing_string[] = "Resources doesn't contain key: ";
constexpr char missing_system_token[] = "No system token: ";

// A Call is one use of a function in a rule.
struct Call {
    Generator_builder& builder;
    std::string_view name;
    std::string_view arguments;
};

std::pair<Shared_generator, Shared_generator> two_arguments(const Call& call) {
    // Both arguments come from one tokenizer, so the first must be built before the comma is
    // looked for: in ({c}, {d}) the moves meet {c}, the comma and {d} in turn.
    Resource_tokenizer tokens(call.arguments);
    const auto next_argument = [&] {
        if (!tokens.move_next())
            throw std::runtime_error(missing_argument);
        return call.builder.build_token(tokens);
    };
    Shared_generator first = next_argument();
    if (!tokens.move_next() || tokens.get_token_type() != Resource_tokenizer::Token_type::comma)
        throw std::runtime_error("Comma symbol is unexpected at");
    return {std::move(first), next_argument()};
}

// The style's settings for the function.
const Configuration::System_token& system_token(const Call& call, std::string_view told_name) {
    const auto* token = find_by_id(call.builder.get_style().system_tokens, call.name);
    if (!token)
        throw std::runtime_error(missing_system_token + std::string(told_name));
    return *token;
}

// Takes a resource by its place and not by its key, so the order of resources in the style matters
// to the callers.
std::string_view resource_id(const Configuration::System_token& token, std::size_t index) {
    if (index >= token.resources.size())
        throw std::runtime_error(missing_string);
    return token.resources[index].second;
}

// Collects what a measured token needs: the limit, and the strings for a value below it and for
// the standard case. Of several resources with the same key the last one counts.
Threshold threshold_of(const Call& call) {
    const Configuration::System_token& token = system_token(call, call.name);
    std::string_view below;
    std::string_view standard;
    for (const auto& [key, id] : token.resources) {
        if (key == Configuration::Token_resource_key::below_threshold)
            below = id;
        else if (key == Configuration::Token_resource_key::standard)
            standard = id;
    }
    // A missing string is a fault only where the style gives both ids. With just one of them, it
    // is passed over and its generator stays null.
    for (const std::string_view id : {below, standard}) {
        if (!below.empty() && !standard.empty() && !call.builder.has_string(id))
            throw std::runtime_error(missing_string + std::string(id));
    }

    const auto build_if_present = [&](std::string_view id) {
        return call.builder.find_rule(id).empty() ? nullptr : call.builder.build_string(id);
    };
    Threshold threshold{0, build_if_present(below), build_if_present(standard)};
    // The first parameter is the limit, whatever its key. Without parameters the limit stays 0.
    if (!token.params.empty())
        Common::String_utils::str_to_double(token.params.front().second, threshold.value);
    return threshold;
}

// Builds tokens that need nothing from the call. Arguments, where the table lets a function have
// them, are ignored.
template <class Token>
Shared_generator plain(const Call&) {
    return std::make_shared<Token>();
}

template <class Token>
Shared_generator worded_by_resource(const Call& call) {
    return std::make_shared<Token>(
        call.builder.build_string(resource_id(system_token(call, ""), 0)));
}

template <class Token>
Shared_generator measured(const Call& call) {
    return std::make_shared<Token>(threshold_of(call));
}

// The key is a template argument, so that each instance is a plain function that fits the build
// pointer of the table.
template <class Token, const char* key>
Shared_generator measured_by(const Call& call) {
    return std::make_shared<Token>(key, threshold_of(call));
}

template <const char* key>
Shared_generator time_stamp(const Call&) {
    return std::make_shared<Stop_time_stamp_token>(key);
}

// This generator fails, so that the group around it vanishes.
Shared_generator nothing(const Call&) {
    // Without children the text stays empty, which Restrict_empty counts as a failure.
    return std::make_shared<Sequence_generator<Restrict_empty>>(std::vector<Shared_generator>());
}

Shared_generator select(const Call& call) {
    auto [first, second] = two_arguments(call);
    return std::make_shared<Select_token>(std::move(first), std::move(second));
}

Shared_generator first_upper(const Call& call) {
    return std::make_shared<First_upper_token>(call.builder.build_group(call.arguments));
}

Shared_generator stop_arrival(const Call& call) {
    // The arguments are built for their faults alone; the token does not get them.
    two_arguments(call);
    return std::make_shared<Stop_arrival>();
}

Shared_generator stop_side(const Call& call) {
    const Configuration::System_token& token = system_token(call, call.name);
    // The first resource is for the left and the second for the right, and both must have a rule.
    const std::string_view left = call.builder.find_rule(resource_id(token, 0));
    const std::string_view right = call.builder.find_rule(resource_id(token, 1));
    if (left.empty() || right.empty())
        throw std::runtime_error(missing_string);
    return std::make_shared<Stop_side>(call.builder.build_group(left),
                                       call.builder.build_group(right));
}

Shared_generator string_parameter(const Call& call) {
    std::int32_t index = 0;
    Common::String_utils::str_to_int32(call.arguments, index);
    return std::make_shared<String_paramater>(index);
}

template <class Number>
Shared_generator in_the_language(const Call& call) {
    // The decimal mark is settled from the language's id when the generator is built, not when it
    // is run.
    return std::make_shared<Number>(decimal_mark_of(call.builder.get_language().id));
}

Shared_generator junction_attribute(const Call& call) {
    // The arguments are not parsed but taken as they stand for the attribute's name, so
    // #Intersection(NAME) asks the junction for NAME.
    return std::make_shared<Attribute_token>(call.arguments, Element_type::junction);
}

Shared_generator cumulative_distance(const Call& call) {
    return std::make_shared<Cumulative_distance_token>(
        call.builder.build_string(resource_id(system_token(call, call.name), 0)));
}

// Only the neutral forms are shown, but a language must have them all.
Shared_generator distance_units(const Call& call) {
    Distance_units_token::Names names;
    for (const Configuration::Unit& unit : call.builder.get_style().formatting.units) {
        // Of several neutral forms the first is kept, and a unit without one gets a null name.
        Shared_generator neutral;
        for (const auto& [form, id] : unit.resources) {
            Shared_generator name = call.builder.build_string(id);
            if (form == Configuration::Unit_style_type::neutral && !neutral)
                neutral = std::move(name);
        }
        names.emplace(unit.id, std::move(neutral));
    }
    return std::make_shared<Distance_units_token>(std::move(names));
}

struct Function {
    std::string_view name;
    Shared_generator (*build)(const Call&);
    bool takes_arguments = false;
};

constexpr bool with_arguments = true;

// A built-in hides a style's sector, select or position token of the same name. Rows with nothing
// keep their names known: a rule that uses one loses the group around it, where an unknown name
// would throw. A row without a third value takes no arguments.
constexpr Function built_in_functions[]{
    {"Select", select, with_arguments},
    {"FirstUpper", first_upper, with_arguments},
    {"StopName", plain<Stop_name>},
    {"StopArrival", stop_arrival, with_arguments},
    {"StopSide", stop_side},
    {"String", string_parameter, with_arguments},
    {"SignpostExit", plain<Signpost_exit_token>},
    {"Intersection", junction_attribute, with_arguments},
    {"Door", junction_attribute, with_arguments},
    {"TZChange", worded_by_resource<Time_zone_change_token>},
    {"Restriction", plain<Restriction_token>},
    {"MinDistance", in_the_language<Min_distance_parameter>, with_arguments},
    {"Distance", in_the_language<Distance_paramater>, with_arguments},
    {"TotalHours", plain<Total_hours>, with_arguments},
    {"Sign", plain<Sign_token>},
    {"Days", plain<Days_token>, with_arguments},
    {"TotalETAEnd", plain<Total_ETA_end_token>},
    {"StopTimeWindowStart", time_stamp<Keys::s_stop_time_window_start>},
    {"ArriveTime", plain<Arrive_time_token>},
    {"DepartTime", plain<Depart_time_token>},
    {"StopTimeWindowEnd", time_stamp<Keys::s_stop_time_window_end>},
    {"DistanceUnits", distance_units},
    {"RoundedMinutesOfHour", plain<Rounded_minutes_of_hour>, with_arguments},
    {"HoursOfDay", nothing},
    {"TotalTimeStart", nothing},
    {"TotalTimeEnd", nothing},
    {"TotalLength", measured<Total_length_token>},
    {"TravelTime", measured<Travel_time_token>},
    {"ItemLength", measured<Item_length_token>},
    {"ItemTime", measured<Item_time_token>},
    {"StopLength", measured<Stop_length_token>},
    {"StopStayTime", measured_by<Stop_time_span_token, Keys::s_stop_stay_time_evaluator>},
    {"CumulativeDistance", cumulative_distance},
    {"StopWaitTime", measured_by<Stop_time_span_token, Keys::s_stop_wait_time_evaluator>},
    {"StopViolationTime", measured_by<Stop_time_span_token, Keys::s_stop_violation_time_evaluator>},
    {"StopFullTime", measured<Stop_full_time_token>},
    {"Destination", worded_by_resource<Destination_token>},
    {"Branch", worded_by_resource<Branch_token>},
    {"CrossNames", worded_by_resource<Cross_names>},
    {"ExitNumber", plain<Exit_number>},
    {"TotalTimeSpan", nothing},
    {"TotalStopViolationTime",
     measured_by<Stop_total_time_span_token, Keys::s_stop_violation_time_evaluator>},
    {"TotalStopWaitTime",
     measured_by<Stop_total_time_span_token, Keys::s_stop_wait_time_evaluator>},
    {"LandmarkName", plain<Landmark_name>},
};

const Function* find_built_in(std::string_view name) {
    const auto* found = std::ranges::find(built_in_functions, name, &Function::name);
    return found != std::end(built_in_functions) ? found : nullptr;
}

[[noreturn]] void refuse_feed(Configuration::Token_feed_type feed) {
    std::string name = std::to_string(std::int32_t(feed));
    Enums_converter::convert(feed, name);
    throw std::runtime_error("Unsupported feed type: " + name);
}

// Builds a token that picks its string by an angle. The strings are built before the feed is
// looked at, so a missing string is reported ahead of an unsupported feed.
Shared_generator sector_token(Generator_builder& builder,
                              const Configuration::Sector_token& token) {
    std::vector<Sector_token::Sector_description> ranges;
    for (const Configuration::Sector& sector : token.sectors)
        ranges.push_back(
            {sector.from, sector.to, sector.maneuver_type, builder.build_string(sector.resource)});
    // No angle leads to this one, but a language must have it.
    if (!token.none_sector.resource.empty())
        builder.build_string(token.none_sector.resource);
    // Stays null if the style gives no string for the other sector.
    Shared_generator other;
    if (!token.other_sector.resource.empty())
        other = builder.build_string(token.other_sector.resource);

    if (token.feed_type == Configuration::Token_feed_type::turn_angle)
        return std::make_shared<Turn_angle_token>(std::move(ranges), std::move(other));
    if (token.feed_type == Configuration::Token_feed_type::azimuth)
        return std::make_shared<Azimuth_token>(std::move(ranges), std::move(other));
    refuse_feed(token.feed_type);
}

template <class Token, class Value>
Shared_generator switch_token(Generator_builder& builder,
                              const Configuration::Select_token& token) {
    // Value is the enum whose names the style uses for the cases. They are stored as std::int32_t,
    // so one Case_description serves for different enums.
    std::vector<Switch_token::Case_description> cases;
    for (const Configuration::Case& choice : token.cases)
        cases.push_back({std::int32_t(Enums_converter::value_of<Value>(choice.value)),
                         choice.maneuver_type, builder.build_string(choice.resource)});
    return std::make_shared<Token>(std::move(cases));
}

Shared_generator select_token(Generator_builder& builder,
                              const Configuration::Select_token& token) {
    // Pairs each feed with the token that reads it and the enum that its cases are written in. The
    // two must fit, since the cases are mere integers afterwards. The default also meets the angle
    // feeds, which belong to sector tokens.
    switch (token.feed_type) {
        using enum Configuration::Token_feed_type;
    case fork_side:
        return switch_token<Fork_side_token, Fork_side>(builder, token);
    case landmark_position:
        return switch_token<Landmark_position_token, Landmark_position>(builder, token);
    case class_value:
        return switch_token<Road_class_token, Road_class>(builder, token);
    case door_transition:
        return switch_token<Door_transition_token, Door_transition_type>(builder, token);
    case elevation_course:
        return switch_token<Elevation_course_token, Elevation_course>(builder, token);
    default:
        refuse_feed(token.feed_type);
    }
}

// Wraps the first token of the arguments, such as NAME in #FirstTurn(NAME), with the place at
// which it is to be worded.
Shared_generator position_token(const Call& call, const Configuration::Token_parameters& params) {
    Shared_generator inner = call.builder.build_first_token(call.arguments);
    if (!inner)
        throw std::runtime_error(missing_argument);

    if (params.size() == 2) {
        // The origin and the position may come in either order. If the position stands first,
        // origin is 1, and 1 - origin finds the position at 0.
        const std::size_t origin =
            params[0].first == Configuration::Token_parameter_type::origin ? 0 : 1;
        const Position_token::Place place{
            Enums_converter::value_of<Configuration::Origin_type>(params[origin].second),
            Enums_converter::value_of<Configuration::Position_type>(params[1 - origin].second)};
        return std::make_shared<Position_token>(place, std::move(inner));
    }
    // The one other form is a single system key; other counts and keys are refused.
    if (params.size() != 1 || params[0].first != Configuration::Token_parameter_type::system_key)
        refuse_string(call.arguments);
    auto key = Configuration::System_key::unknown;
    Enums_converter::convert(params[0].second, key);
    return std::make_shared<Position_token>(key, std::move(inner));
}

} // namespace
} // namespace Text_functions

// Must search in the same order as build_function, so that both mean the same token. Sector and
// select tokens take no arguments and win over a position token of the same name. An unknown name
// gives false here, and build_function throws for it.
bool function_takes_arguments(const Directions_configuration::Style& style, std::string_view name) {
    if (const auto* function = Text_functions::find_built_in(name))
        return function->takes_arguments;
    return !find_by_id(style.sector_tokens, name) && !find_by_id(style.select_tokens, name) &&
           find_by_id(style.position_tokens, name);
}

// Expects the name without its # and the arguments without their outer brackets, since the tables
// are searched for the bare name and the arguments are cut into tokens as they stand.
Shared_generator build_function(Generator_builder& builder, std::string_view name,
                                std::string_view arguments) {
    using namespace Text_functions;
    const Configuration::Style& style = builder.get_style();
    const Call call{builder, name, arguments};
    if (const Function* function = find_built_in(name))
        return function->build(call);
    if (const auto* token = find_by_id(style.sector_tokens, name))
        return sector_token(builder, *token);
    if (const auto* token = find_by_id(style.select_tokens, name))
        return select_token(builder, *token);
    if (const auto* token = find_by_id(style.position_tokens, name))
        return position_token(call, token->params);
    throw std::runtime_error("Unknown function: " + std::string(name));
}

} // namespace Vorl_runtimecore::Dromik
