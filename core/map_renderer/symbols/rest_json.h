#pragma once

#include "core/common/exception.h"
#include "core/common/json_parser.h"
#include "core/common/json_string_writer.h"
#include "core/map_renderer/symbols/symbol.h"

#include <optional>
#include <span>

// What the readers and writers of symbols and renderers share.
namespace Vorl_runtimecore::Map_renderer::Rest_json {

using Common::JSON_parser;
using Common::JSON_string_writer;
using Common::JSON_token;

// Throws Invalid_argument_exception.
[[noreturn]] void refuse(const char* message);

// Reads the first token if there is none yet.
bool is_at_object(JSON_parser& parser);
void require_object(JSON_parser& parser);

// Calls `read` with the name of each member that is not null, the parser on its value. What `read`
// leaves alone is skipped.
template <class Reader>
void read_members(JSON_parser& parser, Reader read) {
    require_object(parser);
    while (parser.next_token() == JSON_token::field_name) {
        const std::string name = parser.current_string();
        if (parser.next_token() != JSON_token::value_null)
            read(name);
        parser.skip_children();
    }
}

// The same for the elements of an array. Any other value has none.
template <class Reader>
void read_elements(JSON_parser& parser, Reader read) {
    if (parser.current_token() != JSON_token::start_array)
        return;
    while (parser.next_token() != JSON_token::end_array) {
        if (parser.current_token() != JSON_token::value_null)
            read();
        parser.skip_children();
    }
}

// The "type" of the object at which the parser stands and stays; empty if there is none.
std::string peek_type(JSON_parser& parser);
bool is_cim_type(std::string_view type);

float read_float(const JSON_parser& parser);

// From four integers. A value that does not begin with one gives `fallback`, or without that the
// parser's exception.
Color_RGBA read_color(JSON_parser& parser, std::optional<Color_RGBA> fallback);

// For enumerations that count from 0, with their texts in that order. Both refuse other values.
using Literals = std::span<const std::string_view>;
int read_literal(const JSON_parser& parser, Literals literals, const char* failure);
void write_literal(JSON_string_writer& json, std::string_view name, Literals literals, int value,
                   const char* failure);

void write_color(JSON_string_writer& json, std::string_view name, Color_RGBA color);

// These leave the member out for NaN, an empty text or null. A measure has three digits.
void write_number(JSON_string_writer& json, std::string_view name, double value);
void write_measure(JSON_string_writer& json, std::string_view name, double value);
void write_text(JSON_string_writer& json, std::string_view name, std::string_view text);

template <class Pointer>
void write_nested(JSON_string_writer& json, std::string_view name, const Pointer& object) {
    const std::string text = object ? object->to_JSON() : std::string();
    if (text.empty())
        return;
    json.add_field_name(name);
    json.add_JSON(text, true);
}

// A writer inside an object that has this "type", and the text of that object.
JSON_string_writer begin_object(std::string_view type);
std::string end_object(JSON_string_writer& json);

} // namespace Vorl_runtimecore::Map_renderer::Rest_json
