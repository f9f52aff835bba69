/*
 * Turns a JSON document of styles into Style objects. parse_directions descends to
 * directions.settings.styles and has parse_style build each style, which hands its lists to the
 * functions for their elements. All of these share one JSON_parser that moves on as they read, so
 * what depends on several members is mostly collected in locals and settled after the loop. A
 * missing member keeps its default unless require_item or a conversion asks for it, and names that
 * match no branch store nothing. An unknown enumeration text throws, except for the name of a
 * token parameter.
 */
#include "core/dromik/styles/json_directions_parser.h"

#include "core/common/string_utils.h"
#include "core/dromik/styles/enums_converter.h"
#include "core/dromik/styles/json_members.h"

namespace Vorl_runtimecore::Dromik {

namespace Style_reading {
namespace {

using namespace Documents;
using Configuration = Directions_configuration;
using Entry = std::pair<std::string, std::string>;

// Takes any scalar, as it is written.
void read_text(const JSON_parser& json, std::string& value) {
    // An object or an array leaves value as it was, so a default set beforehand survives.
    if (json.current_token() != JSON_token::start_object &&
        json.current_token() != JSON_token::start_array)
        value = json.current_string_view();
}

// A token that is no string, null included, keeps the present value; a string must be in the
// table, or value_of throws.
template <class Enum>
void read_enum(const JSON_parser& json, Enum& value) {
    if (json.current_token() == JSON_token::value_string)
        value = Enums_converter::value_of<Enum>(json.current_string_view());
}

// The two members of an object that holds nothing else of interest.
Entry parse_entry(JSON_parser& json, std::string_view first, std::string_view second,
                  void (*read)(const JSON_parser&, std::string&)) {
    // Either half stays empty if its member is absent, and the callers decide which of them they
    // need. They pass read_text where a number may stand in place of a string.
    Entry entry;
    for_each_member(json, [&](std::string_view name) {
        if (name == first)
            read(json, entry.first);
        else if (name == second)
            read(json, entry.second);
    });
    return entry;
}

// A key and a string id.
Entry parse_single_resource(JSON_parser& json) {
    // Only the id is demanded. An empty key marks the main string for parse_single_instruction,
    // but makes parse_unit_resource throw.
    Entry entry = parse_entry(json, "key", "stringId", read_string);
    require_item(entry.second, "resources.stringId");
    return entry;
}

Configuration::Fact parse_single_fact(JSON_parser& json) {
    auto [id, rule] = parse_entry(json, "id", "rule", read_string);
    // The rule is not checked: a fact that lacks one passes with an empty rule.
    require_item(id, "fact.id");
    return {std::move(id), std::move(rule)};
}

auto parse_recognizer_parameter(JSON_parser& json) {
    std::pair<Configuration::Recognizer_parameter, std::string> parameter;
    // Stands for a parameter that gives only a value. Both members go through read_text, so the
    // value may be written as a number.
    std::string parameter_name = "FactClassChange";
    for_each_member(json, [&](std::string_view name) {
        if (name == "name")
            read_text(json, parameter_name);
        else if (name == "value")
            read_text(json, parameter.second);
    });
    // Converted after the loop, since "name" may follow "value".
    parameter.first = Enums_converter::value_of<decltype(parameter.first)>(parameter_name);
    return parameter;
}

Configuration::Recognizer parse_single_recognizer(JSON_parser& json) {
    Configuration::Recognizer recognizer;
    for_each_member(json, [&](std::string_view name) {
        if (name == "id")
            read_string(json, recognizer.id);
        else if (name == "type")
            read_enum(json, recognizer.type);
        else if (name == "rule")
            read_string(json, recognizer.rule);
        else if (name == "params")
            append_objects(json, recognizer.params, parse_recognizer_parameter);
    });
    return recognizer;
}

// A priority is taken only from an integer token; 2.5 or "3" leaves the default.
Configuration::Conflict parse_single_conflict(JSON_parser& json) {
    Configuration::Conflict conflict;
    for_each_member(json, [&](std::string_view name) {
        if (name == "primary")
            read_string(json, conflict.primary);
        else if (name == "secondary")
            read_string(json, conflict.secondary);
        else if (name == "result")
            read_string(json, conflict.result);
        else if (name == "origin")
            read_string(json, conflict.origin);
        else if (name == "action")
            read_enum(json, conflict.action);
        else if (name == "priority" && json.current_token() == JSON_token::value_int32)
            conflict.priority = json.current_int32_value();
    });
    return conflict;
}

Configuration::Instruction parse_single_instruction(JSON_parser& json) {
    Configuration::Instruction instruction;
    std::vector<Entry> resources;
    for_each_member(json, [&](std::string_view name) {
        if (name == "type")
            read_enum(json, instruction.type);
        else if (name == "rule")
            read_string(json, instruction.rule);
        else if (name == "resource")
            append_objects(json, resources, parse_single_resource);
    });
    // A string without a key is the main one, and one with a key is the alternate, whatever the
    // key says. Later ones overwrite: with "A" under no key, "B" under "x" and "C" under "y",
    // resource becomes "A" and alternate_resource "C".
    for (auto& [key, id] : resources)
        (key.empty() ? instruction.resource : instruction.alternate_resource) = std::move(id);
    return instruction;
}

Configuration::Evaluator parse_single_evaluator(JSON_parser& json) {
    Configuration::Evaluator evaluator;
    // Kept as text instead of going through read_enum, which would let a missing type pass with
    // the default; value_of below throws for it.
    std::string type;
    for_each_member(json, [&](std::string_view name) {
        if (name == "recognizerId")
            read_string(json, evaluator.recognizer_id);
        else if (name == "type")
            read_string(json, type);
        else if (name == "instruction")
            append_objects(json, evaluator.instructions, parse_single_instruction);
    });
    require_item(evaluator.recognizer_id, "evaluators.recognizerId");
    evaluator.type = Enums_converter::value_of<Configuration::Evaluator_type>(type);
    return evaluator;
}

// A sector or a case has one string, the last that it lists.
void read_last_string_id(JSON_parser& json, std::string& id) {
    // Each id overwrites the one before, and read_text also admits an id that is written as a
    // number.
    for_each_element(json, [&] { with_member(json, "stringId", [&] { read_text(json, id); }); });
}

Configuration::Sector parse_single_sector(JSON_parser& json) {
    Configuration::Sector sector;
    std::string type;
    for_each_member(json, [&](std::string_view name) {
        if (name == "from")
            sector.from = json.current_double_value();
        else if (name == "to")
            sector.to = json.current_double_value();
        else if (name == "spanType")
            read_string(json, type);
        else if (name == "maneuverType")
            read_enum(json, sector.maneuver_type);
        else if (name == "resources")
            read_last_string_id(json, sector.resource);
    });
    // The type has to be given, because parse_sectors sorts by it; "maneuverType" may be left out.
    require_item(type, "sectors.spanType");
    sector.type = Enums_converter::value_of<Configuration::Sector_type>(type);
    return sector;
}

void parse_sectors(JSON_parser& json, Configuration::Sector_token& token) {
    // Both places are emptied first, so a list without such a sector leaves a default one.
    token.none_sector = token.other_sector = {};
    // Sectors of all types are read into one local list and then shared out. Ranges from 0 to 90
    // and from 90 to 180 plus one `other` leave two entries in token.sectors and one in
    // other_sector; of two `other` sectors the later stays.
    std::vector<Configuration::Sector> sectors;
    append_objects(json, sectors, parse_single_sector);
    for (Configuration::Sector& sector : sectors) {
        if (sector.type == Configuration::Sector_type::none)
            token.none_sector = std::move(sector);
        else if (sector.type == Configuration::Sector_type::other)
            token.other_sector = std::move(sector);
        else
            token.sectors.push_back(std::move(sector));
    }
}

Configuration::Case parse_single_case(JSON_parser& json) {
    // Unlike a sector, a case passes without any of its members.
    Configuration::Case choice;
    for_each_member(json, [&](std::string_view name) {
        if (name == "value")
            read_string(json, choice.value);
        else if (name == "maneuverType")
            read_enum(json, choice.maneuver_type);
        else if (name == "resources")
            read_last_string_id(json, choice.resource);
    });
    return choice;
}

// An unknown name is no fault: landmarks have parameters of their own.
Configuration::Token_parameters::value_type parse_token_parameter(JSON_parser& json) {
    auto [name, value] = parse_entry(json, "name", "value", read_text);
    require_item(value, "param.value");
    // Must be set before convert, which does not touch it for a name it does not know. "SignID"
    // becomes sign_id; an unlisted name ends as `unknown`, with its value kept.
    auto type = Configuration::Token_parameter_type::unknown;
    Enums_converter::convert(name, type);
    return {type, std::move(value)};
}

Configuration::Token_resources::value_type parse_token_resource(JSON_parser& json) {
    auto [key, id] = parse_entry(json, "key", "stringId", read_text);
    // Here an unlisted key throws, in contrast to the name of a parameter.
    return {Enums_converter::value_of<Configuration::Token_resource_key>(key), std::move(id)};
}

// The type may come last, so the members of all kinds are read.
void parse_single_token(JSON_parser& json, Configuration::Style& style) {
    std::string id;
    Configuration::Token_type type{};
    // Also holds the feed type for select tokens, as "feedType" may be read before the type is
    // known.
    Configuration::Sector_token sector;
    std::vector<Configuration::Case> cases;
    Configuration::Token_parameters params;
    Configuration::Token_resources resources;
    for_each_member(json, [&](std::string_view name) {
        if (name == "id")
            read_string(json, id);
        else if (name == "type")
            read_enum(json, type);
        else if (name == "feedType")
            read_enum(json, sector.feed_type);
        else if (name == "sectors" && json.current_token() == JSON_token::start_array)
            parse_sectors(json, sector);
        else if (name == "cases")
            append_objects(json, cases, parse_single_case);
        else if (name == "params")
            append_objects(json, params, parse_token_parameter);
        else if (name == "resources")
            append_objects(json, resources, parse_token_resource);
    });
    // Only what belongs to the type is kept: "cases" in a system token are parsed, and may throw,
    // but are then dropped. The lists can be moved from because a single case runs and the locals
    // end with this function.
    switch (type) {
    case Configuration::Token_type::system:
        style.system_tokens.push_back({id, type, std::move(params), std::move(resources)});
        break;
    case Configuration::Token_type::sector:
        sector.id = id;
        style.sector_tokens.push_back(std::move(sector));
        break;
    case Configuration::Token_type::select:
        style.select_tokens.push_back({id, type, sector.feed_type, std::move(cases)});
        break;
    case Configuration::Token_type::position:
        style.position_tokens.push_back({id, type, std::move(params)});
        break;
    }
}

void parse_tokens(JSON_parser& json, Configuration::Style& style) {
    // A repeated "tokens" member thus replaces the earlier tokens instead of adding to them.
    style.sector_tokens.clear();
    style.select_tokens.clear();
    style.system_tokens.clear();
    style.position_tokens.clear();
    // An element that is no object, such as null, is passed over.
    for_each_element(json, [&] {
        if (json.current_token() == JSON_token::start_object)
            parse_single_token(json, style);
    });
}

auto parse_unit_resource(JSON_parser& json) {
    auto [key, id] = parse_single_resource(json);
    // The key must be "Singular", "Plural" or "Neutral"; a missing one throws as well.
    return std::pair(Enums_converter::value_of<Configuration::Unit_style_type>(key), std::move(id));
}

Configuration::Unit parse_single_unit(JSON_parser& json) {
    Configuration::Unit unit;
    std::string id;
    std::string base_unit;
    for_each_member(json, [&](std::string_view name) {
        if (name == "id")
            read_string(json, id);
        else if (name == "baseUnit")
            read_string(json, base_unit);
        else if (name == "ratio")
            unit.ratio = json.current_double_value();
        else if (name == "resources")
            append_objects(json, unit.resources, parse_unit_resource);
    });
    require_item(id, "unit.id");
    require_item(base_unit, "unit.baseUnit");
    // "Yard" and "Second" pass as `unknown`, while a unit outside the table, such as "Inch",
    // throws.
    unit.id = Enums_converter::value_of<Attribute_units>(id);
    unit.base_unit = Enums_converter::value_of<Attribute_units>(base_unit);
    return unit;
}

Configuration::Group parse_single_group(JSON_parser& json) {
    using String_type = Route_result::Direction_string_type;
    Configuration::Group group;
    std::string group_id;
    // Runs while "resources" is being read and needs group_id by then, so "id" must come before
    // "resources" in the document, whereas the type of a token may come last. It also sets
    // group.type along the way.
    const auto parse_group_resource = [&](JSON_parser&) {
        auto [key, id] = parse_single_resource(json);
        require_item(group_id, "group.id");
        group.type = Enums_converter::value_of<Configuration::Output_group_type>(group_id);
        // The time window has no key of its own.
        if (group.type == Configuration::Output_group_type::stop && id == "StopTimeWindow")
            return std::pair(String_type::time_window, std::move(id));
        // The key is converted only after the test for the time window, because value_of would
        // throw for the key that such a resource lacks. Otherwise a key such as "Drive" gives
        // `summary`.
        return std::pair(Enums_converter::value_of<String_type>(key), std::move(id));
    };
    for_each_member(json, [&](std::string_view name) {
        if (name == "id")
            read_string(json, group_id);
        else if (name == "resources")
            append_objects(json, group.resources, parse_group_resource);
    });
    return group;
}

void parse_formatting(JSON_parser& json, Configuration::Formatting& formatting) {
    for_each_member(json, [&](std::string_view name) {
        if (name == "unit")
            append_objects(json, formatting.units, parse_single_unit);
        else if (name == "group")
            append_objects(json, formatting.groups, parse_single_group);
    });
}

// An origin is written as "source.Level".
void set_attribute_origin(Configuration::Attribute& attribute, const std::string& origin) {
    // The first dot splits the text: "network.Road.Name" gives the type `network` and the field
    // "Road.Name". With no dot, require_item gets an empty item, so the origin is treated as
    // missing.
    const std::size_t dot = origin.find('.');
    if (dot == std::string::npos)
        require_item({}, "attributes.origin");
    // Converted before the field is looked at, so an unknown type throws even when nothing follows
    // the dot. "network." converts, but leaves attribute.origin at its default.
    const auto type =
        Enums_converter::value_of<Configuration::Attribute_origin_type>(origin.substr(0, dot));
    attribute.origin_field = origin.substr(dot + 1);
    if (!attribute.origin_field.empty())
        attribute.origin = type;
}

Configuration::Attribute parse_network_single_attribute(JSON_parser& json) {
    Configuration::Attribute attribute;
    std::string origin;
    for_each_member(json, [&](std::string_view name) {
        if (name == "name")
            read_string(json, attribute.name);
        else if (name == "default")
            read_string(json, attribute.default_value);
        else if (name == "origin")
            read_string(json, origin);
    });
    require_item(attribute.name, "attributes.name");
    // An origin is optional, but one that is present must hold a dot.
    if (!origin.empty())
        set_attribute_origin(attribute, origin);
    return attribute;
}

Configuration::Plugin parse_network_single_plugin(JSON_parser& json) {
    Configuration::Plugin plugin;
    for_each_member(json, [&](std::string_view name) {
        if (name == "id")
            read_string(json, plugin.id);
        else if (name == "sensitivity")
            plugin.sensitivity = json.current_double_value();
    });
    // Only the id is demanded; without "sensitivity" the default of Plugin stands.
    require_item(plugin.id, "attributes.plugin");
    return plugin;
}

void parse_network_configuration(JSON_parser& json, Configuration::Network& network) {
    for_each_member(json, [&](std::string_view name) {
        if (name == "attributes")
            append_objects(json, network.attributes, parse_network_single_attribute);
        else if (name == "plugins")
            append_objects(json, network.plugins, parse_network_single_plugin);
    });
}

Configuration::Landmark_recognizer parse_single_landmark(JSON_parser& json) {
    Configuration::Landmark_recognizer landmark;
    Configuration::Token_parameters params;
    Configuration::Token_resources resources;
    for_each_member(json, [&](std::string_view name) {
        if (name == "type")
            read_enum(json, landmark.type);
        else if (name == "params")
            append_objects(json, params, parse_token_parameter);
        else if (name == "resources")
            append_objects(json, resources, parse_token_resource);
    });
    // Only the first parameter and the first resource count, whatever their name or key:
    // parameters with the values "25" and "40" give a threshold of 25. With no parameters the
    // default threshold stays.
    if (!params.empty())
        Common::String_utils::str_to_double(params.front().second, landmark.distance_threshold);
    if (!resources.empty())
        landmark.resource = resources.front().second;
    // Checked after the lists have been used, since resource is filled from them alone.
    require_item(landmark.resource, "resources.stringId");
    return landmark;
}

std::unique_ptr<Configuration::Style> parse_style(JSON_parser& json) {
    auto style = std::make_unique<Configuration::Style>();
    std::string is_default;
    for_each_member(json, [&](std::string_view name) {
        if (name == "id")
            read_string(json, style->id);
        else if (name == "default")
            read_string(json, is_default);
        else if (name == "facts")
            append_objects(json, style->facts, parse_single_fact);
        else if (name == "recognition")
            append_objects(json, style->recognizers, parse_single_recognizer);
        else if (name == "conflictResolver")
            append_objects(json, style->conflicts, parse_single_conflict);
        else if (name == "evaluators")
            append_objects(json, style->evaluators, parse_single_evaluator);
        else if (name == "tokens")
            parse_tokens(json, *style);
        else if (name == "formatting")
            parse_formatting(json, style->formatting);
        else if (name == "network")
            parse_network_configuration(json, style->network);
        else if (name == "landmarks")
            append_objects(json, style->landmarks, parse_single_landmark);
    });
    // Only the exact text "yes" makes a style the default; "Yes" or a missing member does not.
    style->is_default = is_default == "yes";
    return style;
}

} // namespace
} // namespace Style_reading

std::vector<std::unique_ptr<Directions_configuration::Style>>
JSON_directions_parser::parse_directions(std::string_view document) {
    using namespace Style_reading;
    // An exception from one element leaves the function and destroys this list, so the caller gets
    // all the styles of a document or none.
    std::vector<std::unique_ptr<Configuration::Style>> styles;
    JSON_parser json = open_document(document);
    with_member(json, "directions", [&] {
        with_member(json, "settings", [&] {
            with_member(json, "styles", [&] { append_objects(json, styles, parse_style); });
        });
    });
    return styles;
}

} // namespace Vorl_runtimecore::Dromik
