#pragma once

// Reading and writing for the classes of json_properties.h; only their sources need it.

#include "core/kartix_rest/json_properties.h"

namespace Vorl_runtimecore::Kartix_rest::Detail {

template <class T>
void read_field(Common::JSON_parser& parser, T& value) {
    using Token = Common::JSON_token;
    if (parser.current_token() == Token::value_null)
        return;
    if constexpr (std::is_same_v<T, bool>) {
        value = parser.current_bool_value();
    } else if constexpr (std::is_same_v<T, std::int32_t>) {
        value = parser.current_int32_value();
    } else if constexpr (std::is_same_v<T, double>) {
        value = parser.current_double_value();
    } else if constexpr (std::is_same_v<T, std::string>) {
        value = parser.current_string();
    } else if constexpr (std::ranges::range<T>) {
        expect_start(parser, Token::start_array);
        T list;
        while (parser.next_token() != Token::end_array)
            if (parser.current_token() != Token::value_null)
                list.push_back(from_JSON<typename T::value_type>(parser));
        if (!list.empty())
            value = std::move(list);
    } else {
        value = from_JSON<T>(parser);
    }
}

// Enumerations and objects are always written, the others unless they have their default.
template <class T>
void write_field(Common::JSON_string_writer& writer, std::string_view name, const T& value,
                 const T& initial) {
    if constexpr (std::is_arithmetic_v<T>) {
        if (value != initial)
            writer.add_pair(name, value);
    } else if constexpr (std::is_same_v<T, std::string>) {
        if (!value.empty() || !initial.empty())
            writer.add_pair(name, std::string_view(value));
    } else if constexpr (std::ranges::range<T>) {
        if (value.empty())
            return;
        writer.add_field_name(name);
        writer.start_array();
        for (const auto& element : value)
            to_JSON(element, writer);
        writer.end_array();
    } else {
        writer.add_field_name(name);
        to_JSON(value, writer);
    }
}

} // namespace Vorl_runtimecore::Kartix_rest::Detail

// clang-format off
#define KARTIX_PROPERTY_READER(Type, name, json_name, initial)                                     \
    if (field == json_name) {                                                                      \
        Detail::read_field(parser, name##_);                                                       \
        return true;                                                                               \
    }

#define KARTIX_PROPERTY_WRITER(Type, name, json_name, initial)                                     \
    Detail::write_field<Type>(writer, json_name, name##_, initial);

#define KARTIX_DEFINE_PROPERTIES(Class, json_type, LIST)                                           \
    bool Class::JSON_field_reader(std::string_view field, Common::JSON_parser& parser) {           \
        LIST(KARTIX_PROPERTY_READER)                                                               \
        if (field == "type")                                                                       \
            parser.skip_children();                                                                \
        return field == "type";                                                                    \
    }                                                                                              \
    void Class::JSON_field_writer(Common::JSON_string_writer& writer) const {                      \
        writer.add_pair("type", json_type);                                                        \
        LIST(KARTIX_PROPERTY_WRITER)                                                               \
    }
// clang-format on
