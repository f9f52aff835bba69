#pragma once

#include <optional>
#include <string_view>

namespace Vorl_runtimecore::Labeling {

// A like matcher tests texts against a pattern of the LIKE operator, byte for byte.
//
// "%" stands for any run of bytes, "_" for one byte, and "[a-cx]" for one of a set; a set that is
// empty or not closed matches nothing. The escape character makes the next byte stand for itself.
// The empty text matches only the empty pattern, not even "%".
class Like_matcher {
public:
    // The pattern must outlive the matcher.
    explicit Like_matcher(std::string_view pattern, std::optional<char> escape = {})
        : pattern_(pattern), escape_(escape) {}

    // Takes at worst the product of the two lengths.
    bool attempt_match(std::string_view text) const;

private:
    // The place behind the pattern's element at `at`, if that element matches `c`.
    std::optional<std::size_t> match_element_(std::size_t at, char c) const;

    std::string_view pattern_;
    std::optional<char> escape_;
};

inline bool attempt_like_match(std::string_view pattern, std::string_view text,
                               std::optional<char> escape = {}) {
    return Like_matcher(pattern, escape).attempt_match(text);
}

} // namespace Vorl_runtimecore::Labeling
