/*
 * Helpers that move a pull parser through the JSON of symbols and write such JSON with a string
 * writer. Apart from peek_type, which returns to where it started, they read forward only, so
 * callers must take values in the order of the text. A failed check ends in refuse, which throws.
 * Writing starts with begin_object, goes on with the write functions on the same writer and closes
 * with end_object.
 */
#include "core/map_renderer/symbols/rest_json.h"

#include "core/common/exception.h"

#include <algorithm>
#include <cmath>

namespace Vorl_runtimecore::Map_renderer::Rest_json {

void refuse(const char* message) {
    throw Common::Invalid_argument_exception(message, Common::Library::map_renderer);
}

bool is_at_object(JSON_parser& parser) {
    if (parser.current_token() == JSON_token::none)
        parser.next_token();
    return parser.current_token() == JSON_token::start_object;
}

void require_object(JSON_parser& parser) {
    if (!is_at_object(parser))
        refuse("Invalid JSON. Current token is not a start object");
}

std::string peek_type(JSON_parser& parser) {
    if (!is_at_object(parser))
        return {};
    // The position is saved so that the caller can afterwards read the same object from its start.
    // The guard restores it on every return and also when the parser throws.
    parser.push_position();
    struct Return {
        ~Return() { parser.pop_position(); }
        JSON_parser& parser;
    } const back{parser};

    while (parser.next_token() == JSON_token::field_name) {
        const bool is_type = parser.current_string_view() == "type";
        const JSON_token value = parser.next_token();
        // A null "type" is passed over and the search goes on, while a number or an object ends it
        // with an empty text.
        if (is_type && value != JSON_token::value_null)
            return value == JSON_token::value_string ? parser.current_string() : std::string();
        // Steps over a nested object or array, so that a "type" inside it is not taken for that of
        // this object.
        parser.skip_children();
    }
    return {};
}

bool is_cim_type(std::string_view type) {
    return type.find("CIM") != type.npos || type.find("cim") != type.npos;
}

float read_float(const JSON_parser& parser) {
    return static_cast<float>(parser.current_double_value());
}

Color_RGBA read_color(JSON_parser& parser, std::optional<Color_RGBA> fallback) {
    if (parser.current_token() != JSON_token::start_array) {
        if (!fallback)
            refuse("Invalid JSON. A color is an array of four integers");
        return *fallback;
    }
    Color_RGBA color;
    // With a fallback, an empty array or one that begins with a text gives the fallback.
    if (parser.next_token() != JSON_token::value_int32 && fallback) {
        color = *fallback;
    } else {
        for (std::uint8_t* channel : {&color.red, &color.green, &color.blue, &color.alpha}) {
            *channel = static_cast<std::uint8_t>(parser.current_int32_value());
            parser.next_token();
        }
    }
    // Runs to the closing bracket, where read_members expects to go on. After [1, 2, 3, 4, 5] the
    // parser stands on 5, which is skipped here.
    for (; parser.current_token() != JSON_token::end_array; parser.next_token())
        parser.skip_children();
    return color;
}

int read_literal(const JSON_parser& parser, Literals literals, const char* failure) {
    const auto found = std::ranges::find(literals, parser.current_string_view());
    if (found == literals.end())
        refuse(failure);
    // The index is the enumeration's value: a match with the third text gives 2.
    return static_cast<int>(found - literals.begin());
}

void write_literal(JSON_string_writer& json, std::string_view name, Literals literals, int value,
                   const char* failure) {
    // With three texts, 0 to 2 pass; -1 and 3 are refused before they can index the span.
    if (value < 0 || value >= std::ssize(literals))
        refuse(failure);
    json.add_pair(name, literals[value]);
}

void write_color(JSON_string_writer& json, std::string_view name, Color_RGBA color) {
    json.add_field_name(name);
    json.start_array();
    for (const std::uint8_t channel : {color.red, color.green, color.blue, color.alpha})
        json.add_int32(channel);
    json.end_array();
}

void write_number(JSON_string_writer& json, std::string_view name, double value) {
    if (!std::isnan(value))
        json.add_pair(name, value);
}

void write_measure(JSON_string_writer& json, std::string_view name, double value) {
    if (std::isnan(value))
        return;
    json.add_field_name(name);
    json.add_double(value, 3);
}

void write_text(JSON_string_writer& json, std::string_view name, std::string_view text) {
    if (!text.empty())
        json.add_pair(name, text);
}

JSON_string_writer begin_object(std::string_view type) {
    JSON_string_writer json;
    json.start_object();
    json.add_pair("type", type);
    // The object is still open, so members can be added until end_object closes it.
    return json;
}

std::string end_object(JSON_string_writer& json) {
    json.end_object();
    return json.get_JSON_string();
}

} // namespace Vorl_runtimecore::Map_renderer::Rest_json
