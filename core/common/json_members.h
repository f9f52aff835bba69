#pragma once

#include "core/common/json_parser.h"

#include <string>

namespace Vorl_runtimecore::Common {

// For readers that take what they know of a document and pass over the rest. `json` stands at a
// value, and ends on that value's last token.

// Calls `read(name)` with the parser on each member's value. What it leaves unread is skipped, and
// so is a value that is no object.
template <class Read>
void for_each_member(JSON_parser& json, Read read) {
    if (json.current_token() != JSON_token::start_object)
        return json.skip_children();
    while (json.next_token() == JSON_token::field_name) {
        const std::string name = json.current_string();
        json.next_token();
        read(std::string_view(name));
        json.skip_children();
    }
}

// The same for the elements of an array, by `read()`.
template <class Read>
void for_each_element(JSON_parser& json, Read read) {
    if (json.current_token() != JSON_token::start_array)
        return json.skip_children();
    while (json.next_token() != JSON_token::end_array) {
        read();
        json.skip_children();
    }
}

} // namespace Vorl_runtimecore::Common
