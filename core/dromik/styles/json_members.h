#pragma once

#include "core/common/json_members.h"

#include <stdexcept>
#include <string>

// The steps that the readers of style and language documents share. Each starts on a value and
// passes over one of another JSON type than it reads.
namespace Vorl_runtimecore::Dromik::Documents {

using Common::for_each_element;
using Common::for_each_member;
using Common::JSON_parser;
using Common::JSON_token;

inline JSON_parser open_document(std::string_view text) {
    JSON_parser json = JSON_parser::borrowing(text);
    if (json.next_token() != JSON_token::start_object)
        throw std::runtime_error("Start object not found ");
    return json;
}

// Calls `read()` for the members of one name only.
template <class Read>
void with_member(JSON_parser& json, std::string_view wanted, Read read) {
    for_each_member(json, [&](std::string_view name) {
        if (name == wanted)
            read();
    });
}

// Appends what `read(json)` makes of each object of an array.
template <class List, class Read>
void append_objects(JSON_parser& json, List& list, Read read) {
    for_each_element(json, [&] {
        if (json.current_token() == JSON_token::start_object)
            list.insert(list.end(), read(json));
    });
}

inline void read_string(const JSON_parser& json, std::string& value) {
    if (json.current_token() == JSON_token::value_string)
        value = json.current_string_view();
}

inline void require_item(const std::string& value, const char* section_and_item) {
    if (value.empty())
        throw std::runtime_error(std::string("Required item is empty: ") + section_and_item);
}

} // namespace Vorl_runtimecore::Dromik::Documents
