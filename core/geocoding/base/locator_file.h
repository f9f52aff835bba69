#pragma once

#include <map>
#include <string>
#include <string_view>

namespace Vorl_runtimecore::Geocoding {

// This orders keys by their length, and then without regard to ASCII case.
struct less_case_cmp {
    using is_transparent = void;
    bool operator()(std::string_view a, std::string_view b) const;
};

// The keys and values of a ".loc" file. Pairs with equal keys keep the order of the file.
using Locator_property_map = std::multimap<std::string, std::string, less_case_cmp>;

// The value of the key's first occurrence, or null. The map's own `find` may give any occurrence.
const std::string* find_property(const Locator_property_map& properties, std::string_view key);

// These read the first occurrence of a key. An absent one gives the empty text or false, or, when
// it is required, throws Unsupported_file_format_exception.
namespace Prop {

std::string get_property_string(const Locator_property_map& properties, std::string_view key,
                                bool required = false);

// True for "true", in any case, "1" and "-1".
bool get_property_bool(const Locator_property_map& properties, std::string_view key,
                       bool required = false);

} // namespace Prop

// Reads lines of the form `key = value`, where the value may stand in double quotes. A line that
// begins with ";" is a comment. No text is malformed.
Locator_property_map parse_locator_file(std::string_view text);

// Throws File_not_found_exception when the file cannot be opened.
Locator_property_map read_locator_file(const std::string& path);

} // namespace Vorl_runtimecore::Geocoding
