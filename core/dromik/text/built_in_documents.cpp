/*
 * Gives the built-in directions documents as JSON text and lists the languages they exist in. A
 * request is first matched to a built-in style by name or id, then answered either with the
 * document of the style itself or with a language document written from the composed wording. The
 * language document has the layout that Directions_resources::load_from_string() reads, so the
 * member names and their nesting must change on both sides together.
 */
#include "core/dromik/text/built_in_documents.h"

#include "core/common/json_string_writer.h"
#include "core/dromik/styles/built_in_styles.h"
#include "core/dromik/styles/directions_configuration.h"
#include "core/dromik/styles/text_scanning.h"
#include "core/dromik/text/phrase_tables.h"

namespace Vorl_runtimecore::Dromik {

namespace {

// Callers may use either half of a pair. The wording is composed by name, while the documents
// carry the id.
constexpr std::pair<std::string_view, std::string_view> style_names_and_ids[]{
    {"desktop", g_desktop_style},
    {"navigation", g_navigation_style},
    {"campus", g_campus_style},
};

void write_text_member(Common::JSON_writer& json, std::string_view name, std::string_view value) {
    json.add_field_name(name);
    json.add_string(value);
}

// An array of objects with two members each.
void write_text_pairs(Common::JSON_writer& json, std::string_view name,
                      const std::vector<std::pair<std::string, std::string>>& pairs,
                      std::string_view first_name, std::string_view second_name) {
    json.add_field_name(name);
    json.start_array();
    for (const auto& [first, second] : pairs) {
        json.start_object();
        write_text_member(json, first_name, first);
        write_text_member(json, second_name, second);
        json.end_object();
    }
    json.end_array();
}

// Writes the inner "style" object with the writer and puts the fixed outer levels around it as
// text.
std::string language_document(std::string_view style_id,
                              const Directions_resources::Language& language) {
    Common::JSON_string_writer json;
    json.start_object();
    write_text_member(json, "id", style_id);
    json.add_field_name("language");
    json.start_object();
    write_text_member(json, "id", language.id);
    write_text_member(json, "description", language.description);
    write_text_pairs(json, "strings", language.strings, "id", "rule");
    json.add_field_name("lookupMapping");
    json.start_array();
    for (const Directions_resources::Lookup& lookup : language.lookups) {
        json.start_object();
        write_text_member(json, "id", lookup.id);
        write_text_pairs(json, "value", lookup.values, "key", "value");
        json.end_object();
    }
    json.end_array();
    json.end_object();
    json.end_object();
    // "settings" has to stay the first member of "directions", since the reader ignores it in any
    // other place. The closing text ends the settings element, the array, "directions" and the
    // document, in that order.
    return R"({"directions":{"settings":[{"style":)" + json.get_JSON_string() + "}]}}";
}

} // namespace

std::vector<std::string> directions_languages() {
    std::vector<std::string> codes;
    for (auto [path, text] : wording_files()) {
        // Only paths under "languages/" count. Taking the prefix off this copy of the path leaves
        // the code, so "languages/en" becomes "en".
        if (Scanning::take(path, "languages/"))
            codes.emplace_back(path);
    }
    std::ranges::sort(codes);
    return codes;
}

std::optional<std::string> directions_document(std::string_view style, std::string_view language) {
    for (const auto& [name, id] : style_names_and_ids) {
        // A row matches by its name or by its id; the two are interchangeable for the caller.
        if (style != name && style != id)
            continue;
        if (language.empty())
            return built_in_style_document(id);
        // The code must match exactly, so "EN" does not find "en". An unlisted language is not
        // composed at all: the loop runs out and the result is empty, as for an unknown style.
        if (std::ranges::count(directions_languages(), language) > 0)
            return language_document(id, compose_language(name, language));
    }
    return std::nullopt;
}

} // namespace Vorl_runtimecore::Dromik
