#pragma once

// What the classes that stand for a JSON object of settings have in common. They read its fields in
// any order, take null for "unchanged", keep the fields that they don't know as text, and write
// those back behind their own.

#include "core/common/json_parser.h"
#include "core/common/json_string_writer.h"

#include <algorithm>
#include <functional>
#include <map>
#include <span>
#include <typeinfo>

namespace Vorl_runtimecore::Kartix_rest {

// The JSON text of fields by their names.
using Unknown_JSON = std::map<std::string, std::string>;

// Is told of every unknown field, on the thread that reads it. It may be empty, and must not be
// replaced while another thread reads.
using Unknown_JSON_handler =
    std::function<void(const char* class_name, const char* field_name, const char* text)>;
void set_unknown_JSON_handler(Unknown_JSON_handler handler);
Unknown_JSON_handler get_unknown_JSON_handler();

namespace Detail {

// Moves a parser that has not begun to its first token. Throws unless it then stands on `token`.
void expect_start(Common::JSON_parser& parser, Common::JSON_token token);

// Reads the current value as it is written, and tells the handler.
std::string read_unknown(Common::JSON_parser& parser, const char* class_name,
                         const std::string& field_name);

} // namespace Detail

// Reads an object, or an enumeration's literal, and stops on its last token. An unknown literal is
// the first one. A value of the wrong kind throws a JSON_exception.
template <class T>
T from_JSON(Common::JSON_parser& parser) {
    using Token = Common::JSON_token;
    if constexpr (std::is_enum_v<T>) {
        const std::span<const std::string_view> literals = get_literals(T{});
        const auto found = std::ranges::find(literals, parser.current_string_view());
        return static_cast<T>(found == literals.end() ? 0 : found - literals.begin());
    } else {
        T object;
        Detail::expect_start(parser, Token::start_object);
        while (parser.next_token() == Token::field_name) {
            const std::string name = parser.current_string();
            parser.next_token();
            if (!object.JSON_field_reader(name, parser))
                object.insert_unknown_JSON(name,
                                           Detail::read_unknown(parser, typeid(T).name(), name));
        }
        return object;
    }
}

// A value that has no literal is written as the first one.
template <class T>
void to_JSON(const T& value, Common::JSON_string_writer& writer) {
    if constexpr (std::is_enum_v<T>) {
        const std::span<const std::string_view> literals = get_literals(value);
        const auto index = static_cast<std::size_t>(value);
        writer.add_string(literals[index < literals.size() ? index : 0]);
    } else {
        writer.start_object();
        value.JSON_field_writer(writer);
        for (const auto& [name, text] : value.get_unknown_JSON()) {
            writer.add_field_name(name);
            writer.add_JSON(text, false);
        }
        writer.end_object();
    }
}

} // namespace Vorl_runtimecore::Kartix_rest

// A class is given by a list of its properties: a macro that calls its argument with the type, the
// name, the JSON name and the default of each. From it come the members, `get_` and `set_` for
// each, and the comparison here, and reading and writing in json_fields.h.

// clang-format off
#define KARTIX_PROPERTY_MEMBER(Type, name, json_name, initial) Type name##_ = initial;

#define KARTIX_PROPERTY_ACCESSORS(Type, name, json_name, initial)                                  \
    Type get_##name() const { return name##_; }                                                    \
    void set_##name(Type value) { name##_ = std::move(value); }

#define KARTIX_DECLARE_PROPERTIES(Class, LIST)                                                     \
public:                                                                                            \
    LIST(KARTIX_PROPERTY_ACCESSORS)                                                                \
    bool operator==(const Class&) const = default;                                                 \
    /* False, with nothing read, for a name that the class does not know. */                       \
    bool JSON_field_reader(std::string_view name, Common::JSON_parser& parser);                    \
    /* The type and the known fields, without braces. */                                           \
    void JSON_field_writer(Common::JSON_string_writer& writer) const;                              \
    void insert_unknown_JSON(const std::string& name, std::string text) {                          \
        unknown_JSON_[name] = std::move(text);                                                     \
    }                                                                                              \
    Unknown_JSON get_unknown_JSON() const { return unknown_JSON_; }                                \
private:                                                                                           \
    LIST(KARTIX_PROPERTY_MEMBER)                                                                   \
    Unknown_JSON unknown_JSON_
// clang-format on
