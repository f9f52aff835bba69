#pragma once

#include "core/common/ascii.h"

#include <algorithm>
#include <string_view>

// The steps that the tokenizers of conditions and of texts share. Each moves `rest` behind what it
// has read.
namespace Vorl_runtimecore::Dromik::Scanning {

constexpr bool is_name_character(char c) {
    return Common::Ascii::is_alnum(c) || c == '_';
}

template <class Predicate>
std::string_view take_while(std::string_view& rest, Predicate belongs) {
    const std::string_view run(rest.begin(), std::ranges::find_if_not(rest, belongs));
    rest.remove_prefix(run.size());
    return run;
}

inline void skip_spaces(std::string_view& rest) {
    take_while(rest, [](char c) { return c == ' '; });
}

inline bool take(std::string_view& rest, std::string_view wanted) {
    const bool found = rest.starts_with(wanted);
    if (found)
        rest.remove_prefix(wanted.size());
    return found;
}

// A letter, then letters, digits and underscores. Empty if there is none.
inline std::string_view take_identifier(std::string_view& rest) {
    if (rest.empty() || !Common::Ascii::is_alpha(rest.front()))
        return {};
    return take_while(rest, is_name_character);
}

} // namespace Vorl_runtimecore::Dromik::Scanning
