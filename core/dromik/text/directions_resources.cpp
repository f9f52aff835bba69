/*
 * Reads a language document into a Language by walking the JSON once, with one function for each
 * level of nesting. The functions share a single parser and each reads its own object from it, so
 * they must be called where the parser stands on that object. Members are picked by name, and
 * required ids are checked after an object has been read, because its members may come in any
 * order. The finished style travels up through a unique_ptr that stays null until a style with an
 * id is found.
 */
#include "core/dromik/text/directions_resources.h"

#include "core/dromik/model/dromik_exception.h"
#include "core/dromik/styles/json_members.h"

namespace Vorl_runtimecore::Dromik {

namespace JSON_resources_parser {
namespace {

using namespace Documents;
using Language = Directions_resources::Language;
using Lookup = Directions_resources::Lookup;

std::pair<std::string, std::string> parse_language_string(JSON_parser& json) {
    std::pair<std::string, std::string> string;
    for_each_member(json, [&](std::string_view name) {
        if (name == "id")
            read_string(json, string.first);
        else if (name == "rule")
            read_string(json, string.second);
    });
    // A string without an id could not be referred to, so the id is required. A missing rule is
    // accepted and stays empty.
    require_item(string.first, "strings.id");
    return string;
}

// Reads the entries of a table. "defaultValue" stands inside an entry but belongs to the whole
// table, so it goes to the lookup and not to the pair.
void parse_lookup_values(JSON_parser& json, Lookup& lookup) {
    append_objects(json, lookup.values, [&](JSON_parser&) {
        std::pair<std::string, std::string> entry;
        for_each_member(json, [&](std::string_view name) {
            if (name == "key")
                read_string(json, entry.first);
            else if (name == "value")
                read_string(json, entry.second);
            else if (name == "defaultValue")
                read_string(json, lookup.default_value);
        });
        return entry;
    });
}

Lookup parse_config_lookup(JSON_parser& json) {
    Lookup lookup;
    for_each_member(json, [&](std::string_view name) {
        if (name == "id")
            read_string(json, lookup.id);
        else if (name == "value")
            parse_lookup_values(json, lookup);
    });
    return lookup;
}

void parse_language(JSON_parser& json, Language& language) {
    for_each_member(json, [&](std::string_view name) {
        if (name == "id")
            read_string(json, language.id);
        else if (name == "description")
            read_string(json, language.description);
        else if (name == "strings")
            append_objects(json, language.strings, parse_language_string);
        else if (name == "lookupMapping")
            for_each_element(json, [&] { language.lookups.push_back(parse_config_lookup(json)); });
    });
    // Checked here, so the id is required only where a "language" object is present.
    require_item(language.id, "language.id");
}

// A style with an id replaces the one before it.
void parse_style(JSON_parser& json, std::unique_ptr<Language>& result) {
    // The style is read into an object of its own, so that one without an id leaves the earlier
    // result as it was. Its language is still parsed in full, and a fault in it still throws.
    auto language = std::make_unique<Language>();
    for_each_member(json, [&](std::string_view name) {
        if (name == "id")
            read_string(json, language->style_id);
        else if (name == "language")
            parse_language(json, *language);
    });
    if (!language->style_id.empty())
        result = std::move(language);
}

std::unique_ptr<Language> parse_resources(std::string_view document) {
    std::unique_ptr<Language> result;
    JSON_parser json = open_document(document);
    with_member(json, "directions", [&] {
        bool is_first = true;
        for_each_member(json, [&](std::string_view name) {
            // Only the first member of "directions" is looked at, and only if it is "settings".
            // The exchange stands before the name test so that the flag is cleared by the first
            // member whatever its name. With {"version": 1, "settings": [...]} nothing is read and
            // the result stays null.
            if (std::exchange(is_first, false) && name == "settings")
                for_each_element(
                    json, [&] { with_member(json, "style", [&] { parse_style(json, result); }); });
        });
    });
    return result;
}

} // namespace
} // namespace JSON_resources_parser

std::unique_ptr<Directions_resources::Language>
Directions_resources::load_from_string(std::string_view document) {
    // Tested before the parser sees the text, so that an empty document is reported with a solve
    // code of its own.
    if (document.empty())
        throw Dromik_exception(Exception_value::invalid_route_settings,
                               "Language was not recognized.",
                               {{Solve_code::invalid_directions_language}});
    return JSON_resources_parser::parse_resources(document);
}

} // namespace Vorl_runtimecore::Dromik
