#include "core/labeling/expressions/like_matcher.h"

namespace Vorl_runtimecore::Labeling {

namespace {

// `set` includes its closing bracket, which serves as the upper bound of a range that has no other.
bool like_set_contains(std::string_view set, signed char c) {
    for (std::size_t i = 0; i + 1 < set.size(); ++i) {
        const auto low = static_cast<signed char>(set[i]);
        if (set[i + 1] == '-')
            i += 2;
        if (low <= c && c <= static_cast<signed char>(set[i]))
            return true;
    }
    return false;
}

} // namespace

std::optional<std::size_t> Like_matcher::match_element_(std::size_t at, char c) const {
    if (at == pattern_.size())
        return std::nullopt;
    std::size_t last = at;
    bool matches = false;
    if (pattern_[at] == escape_) {
        matches = ++last < pattern_.size() && pattern_[last] == c;
    } else if (pattern_[at] == '[') {
        last = pattern_.find(']', at);
        matches = last != std::string_view::npos &&
                  like_set_contains(pattern_.substr(at + 1, last - at), c);
    } else {
        matches = pattern_[at] == '_' || pattern_[at] == c;
    }
    return matches ? std::optional(last + 1) : std::nullopt;
}

bool Like_matcher::attempt_match(std::string_view text) const {
    if (pattern_.empty() || text.empty())
        return pattern_.empty() && text.empty();

    // Only the latest "%" ever needs to take more: whatever an earlier one could take, so can it.
    std::size_t behind_wildcard = 0; // 0 until there is one
    std::size_t wildcard_took_until = 0;
    std::size_t in_pattern = 0;
    for (std::size_t in_text = 0; in_text < text.size();) {
        if (in_pattern < pattern_.size() && pattern_[in_pattern] == '%' && escape_ != '%') {
            behind_wildcard = ++in_pattern;
            wildcard_took_until = in_text;
        } else if (const auto next = match_element_(in_pattern, text[in_text])) {
            in_pattern = *next;
            ++in_text;
        } else if (behind_wildcard != 0) {
            in_pattern = behind_wildcard;
            in_text = ++wildcard_took_until;
        } else {
            return false;
        }
    }
    return pattern_.find_first_not_of('%', in_pattern) == std::string_view::npos;
}

} // namespace Vorl_runtimecore::Labeling
