/*
 * Splits the texts of house numbers into groups of digits, letters and punctuation with an
 * optional fraction at the end, and judges whether two such texts can bound a range. parse_range
 * does the splitting for one bound. validate_USPS_range compares two parsed bounds from their last
 * group backwards and scores the match. USPS_range_parse builds on both and reduces a pair of
 * texts to first and last values, with the unchanging groups around them as prefix and suffix.
 */
#include "core/geocoding/plugins/house_ranges.h"

#include "core/geocoding/base/wide_text.h"

#include <algorithm>

namespace Vorl_runtimecore::Geocoding {

namespace {

// Small enough that ten times this value plus a digit still fits in the 64 unsigned bits of
// take_digits.
constexpr std::int64_t max_house_number = 999'999'999'999'999'999;

constexpr std::wstring_view fraction_characters = L"¼½¾⅓⅔⅕⅖⅗⅘⅙⅚⅛⅜⅝⅞";
// Each entry belongs to the character at the same index above, so the two lists must change
// together.
constexpr Trailing_fraction fractions_of_characters[] = {{1, 4}, {1, 2}, {3, 4}, {1, 3}, {2, 3},
                                                         {1, 5}, {2, 5}, {3, 5}, {4, 5}, {1, 6},
                                                         {5, 6}, {1, 8}, {3, 8}, {5, 8}, {7, 8}};

// Cuts the leading digits off the text, and gives their value or `limit`, whichever is less.
std::int64_t take_digits(std::wstring_view& text, std::int64_t limit) {
    std::uint64_t value = 0;
    // Once the limit is reached the value stays there, but the remaining digits are still cut off.
    // Without any digits the value is 0.
    for (; !text.empty() && is_digit(text.front()); text.remove_prefix(1))
        value = std::min<std::uint64_t>(10 * value + digit_value(text.front()), limit);
    return static_cast<std::int64_t>(value);
}

// Reads a fraction and its letter, if they fill the upper-case text. A bare number is a fraction
// with the denominator 0.
bool process_fraction(std::wstring_view text, Trailing_fraction& out) {
    // "1/2A" gives 1, 2 and the letter A, and "12" gives 12 with the denominator untouched. On
    // failure out may be partly filled, so the caller must drop it.
    text = trim(text);
    if (text.empty())
        return false;
    if (const std::size_t row = fraction_characters.find(text.front()); row != text.npos) {
        out = fractions_of_characters[row];
        text.remove_prefix(1);
    } else {
        if (!is_digit(text.front()))
            return false;
        out.numerator = static_cast<std::uint32_t>(take_digits(text, INT32_MAX));
        if (!text.starts_with(L'/'))
            return text.empty();
        text.remove_prefix(1);
        out.denominator = static_cast<std::uint32_t>(take_digits(text, INT32_MAX));
    }
    if (text.size() == 1 && is_letter(text.front()))
        out.letter = text.front();
    // This relies on out arriving without a letter, since one set earlier would let leftover text
    // pass.
    return text.empty() || out.letter != 0;
}

std::optional<Range_type> range_type_of(wchar_t character) {
    if (is_letter(character))
        return Range_type::letter;
    if (is_digit(character))
        return Range_type::number;
    if (character == L'-' || character == L'.' || character == L'/')
        return Range_type::punctuation;
    return std::nullopt;
}

// Moves the groups at the start of the upper-case text into `groups`, and returns the rest.
std::wstring_view take_groups(std::wstring_view text, std::vector<Group_info>& groups) {
    // "12-3A" becomes "12", "-", "3" and "A". The text must not end in a space, because the
    // character after a space is read without a check.
    while (!text.empty()) {
        if (text.front() == L' ') {
            const std::wstring_view rest = trim(text);
            // The spaces stay with the group before them, so joining the groups gives back the
            // text as it was written.
            if (!groups.empty())
                groups.back().text += text.substr(0, text.size() - rest.size());
            text = rest;
            // A number after a space starts a fraction: "12 1/2" leaves the group "12 " and
            // returns "1/2".
            if (!groups.empty() && is_digit(text.front()))
                break;
        }
        const std::optional<Range_type> type = range_type_of(text.front());
        if (!type)
            break;
        // Digits and punctuation run together, but every letter is a group of its own. Punctuation
        // before the first group is dropped.
        if (!groups.empty() && groups.back().type == *type && *type != Range_type::letter)
            groups.back().text += text.front();
        else if (!groups.empty() || *type != Range_type::punctuation)
            groups.push_back({std::wstring(1, text.front()), *type});
        text.remove_prefix(1);
    }
    return text;
}

bool names_one_parity(Enum_parity parity) {
    return parity == Enum_parity::parity_odd || parity == Enum_parity::parity_even;
}

bool group_has_parity(const Group_info& group, Enum_parity parity) {
    // The last digit decides, and it has to be looked for before any spaces that take_groups left
    // in the group. The group must be a number.
    const bool is_odd = digit_value(trim(group.text).back()) % 2 == 1;
    return !names_one_parity(parity) || is_odd == (parity == Enum_parity::parity_odd);
}

// Bounds may differ in one group. With both parities they may also differ in two numbers around a
// separator, as from "10-01" to "12-99".
std::size_t count_fitting_pairs(const std::vector<Group_info>& from,
                                const std::vector<Group_info>& to, Enum_parity parity) {
    const std::size_t count = std::min(from.size(), to.size());
    std::size_t differences = 0;
    std::size_t last_difference = 0;
    bool has_letter = false;
    const auto may_differ = [&](std::size_t k) {
        // A letter may differ only as the first difference from the back, with no letter behind
        // it, and not where the numbers must be all odd or all even.
        if (from[k].type == Range_type::letter)
            return differences == 0 && !has_letter && !names_one_parity(parity);
        const bool pairs_up = differences == 1 && last_difference == k + 2 &&
                              from[k + 2].type == Range_type::number &&
                              from[k + 1].type == Range_type::punctuation &&
                              parity == Enum_parity::parity_both;
        return from[k].type == Range_type::number && (differences == 0 || pairs_up) &&
               group_has_parity(from[k], parity) && group_has_parity(to[k], parity);
    };
    // Goes from the last shared group to the first and returns how many fitted before the first
    // misfit. For "10-01" to "12-99" all 3 fit with both parities, while with one parity the first
    // group already breaks a rule.
    for (std::size_t k = count; k-- > 0;) {
        const bool differs = from[k].text != to[k].text;
        // The types are compared first, so may_differ can rely on both groups being of one type.
        if (from[k].type != to[k].type || (differs && !may_differ(k)))
            return count - 1 - k;
        if (differs) {
            ++differences;
            last_difference = k;
        }
        has_letter |= from[k].type == Range_type::letter;
    }
    return count;
}

std::int32_t house_of_group(const Group_info& group) {
    return static_cast<std::int32_t>(std::min<std::int64_t>(group.to_number(), INT32_MAX));
}

} // namespace

std::int64_t Group_info::to_number() const {
    std::wstring_view digits = text;
    // Letters and punctuation give their character code, so "A" is 65. Spaces after the digits are
    // ignored.
    return type == Range_type::number ? take_digits(digits, max_house_number) : text[0];
}

std::optional<Parsed_range_groups> Parsed_range_groups::parse_range(std::wstring_view text) {
    std::wstring upper = to_upper(trim(text.substr(0, max_length)));
    // A bound with two hyphens or two dots is refused as a whole.
    if (std::ranges::count(upper, L'-') > 1 || std::ranges::count(upper, L'.') > 1)
        return std::nullopt;
    // take_groups would drop a leading hyphen. As a zero it joins the digits after it, so "-5" is
    // read as "05".
    if (upper.starts_with(L'-'))
        upper[0] = L'0';

    Parsed_range_groups parsed;
    // With a slash as the second character, as in "1/2", the whole text is a fraction and there
    // are no groups.
    const bool is_only_fraction = upper.size() > 1 && upper[1] == L'/';
    const std::wstring_view rest = is_only_fraction ? upper : take_groups(upper, parsed.groups);
    // An empty text passes with no groups and no fraction, which is_no_range sorts out later.
    if (!rest.empty() && !process_fraction(rest, parsed.fraction))
        return std::nullopt;
    return parsed;
}

auto Parsed_range_groups::validate_USPS_range(const Parsed_range_groups& from,
                                              const Parsed_range_groups& to, Enum_parity parity,
                                              double penalty) -> Correspondence {
    const auto fewer = static_cast<double>(std::min(from.groups.size(), to.groups.size()));
    const auto more = static_cast<double>(std::max(from.groups.size(), to.groups.size()));
    double factor = 1;
    // One group against two gives 0.5 with a penalty of -1 or less. With a penalty of 0.3, two
    // extra groups give 1 - 2 * 0.3 = 0.4, and the factor does not drop below 0.
    if (fewer != more)
        factor = penalty <= -1 ? fewer / more : std::max(0.0, 1 - (more - fewer) * penalty);

    const bool fractions_differ = from.fraction.numerator != to.fraction.numerator ||
                                  from.fraction.denominator != to.fraction.denominator;
    const bool letters_differ = from.fraction.letter != to.fraction.letter;
    // Applies only if exactly one of fraction and letter differs. With 2 shared groups the factor
    // shrinks to two thirds.
    if (fractions_differ != letters_differ && names_one_parity(parity))
        factor *= fewer / (fewer + 1);

    const std::size_t count = count_fitting_pairs(from.groups, to.groups, parity);
    // With 3 shared groups of which 2 fit, the factor is multiplied by 7 / 8. The last value says
    // whether all shared groups fit.
    return {count, factor * (5 + double(count)) / (fewer + 5), double(count) == fewer};
}

bool Parsed_range_groups::is_no_range(const Parsed_range_groups& from,
                                      const Parsed_range_groups& to) {
    // A lone zero group counts, whatever fraction follows it. Letters cannot count, since their
    // codes are not 0.
    const auto is_zero = [](const Parsed_range_groups& bound) {
        return bound.groups.size() == 1 && bound.groups[0].to_number() == 0;
    };
    return (from.groups.empty() && to.groups.empty()) || (is_zero(from) && is_zero(to));
}

// Reverses to_number for letters and numbers, except that leading zeros are lost: "007" comes back
// as "7".
std::wstring group_text_of(std::int64_t value, Range_type type) {
    return type == Range_type::letter ? std::wstring(1, static_cast<wchar_t>(value))
                                      : std::to_wstring(value);
}

std::optional<House_range> House_range::USPS_range_parse(std::wstring_view from_text,
                                                         std::wstring_view to_text) {
    const auto from = Parsed_range_groups::parse_range(from_text);
    const auto to = Parsed_range_groups::parse_range(to_text);
    if (!from || !to || Parsed_range_groups::is_no_range(*from, *to))
        return std::nullopt;
    const std::size_t shared = std::min(from->groups.size(), to->groups.size());
    // Bounds with different numbers of groups skip the validation unless the second just adds a
    // letter. Only the count is used here, so the penalty of -1 has no effect.
    const std::size_t count =
        from->groups.size() != to->groups.size() && !to->adds_letter_to(*from)
            ? shared
            : Parsed_range_groups::validate_USPS_range(*from, *to, Enum_parity::parity_default, -1)
                  .count;

    // The row is read as far as its bounds are built alike. Of several groups that vary, the last
    // one counts.
    std::optional<std::size_t> first_varying, varying, last_number;
    std::size_t end = 0;
    for (; end < count && from->groups[end].type == to->groups[end].type; ++end) {
        const Group_info& group = from->groups[end];
        if (group.text != to->groups[end].text) {
            // Differing punctuation ends the part that is alike, so a varying group found earlier
            // still stands.
            if (group.type == Range_type::punctuation)
                break;
            varying = end;
            first_varying = first_varying.value_or(end);
        }
        if (group.type == Range_type::number)
            last_number = end;
    }
    // Nothing differs over the whole shared part, so the last number serves as a range of one
    // house, as for "12" to "12".
    if (!varying && end == shared)
        varying = first_varying = last_number;
    if (!varying)
        return std::nullopt;

    House_range range;
    // For a range of letters these are character codes, so "A" to "F" gives 65 and 70, and the
    // type tells how to read them.
    range.first = house_of_group(from->groups[*varying]);
    range.last = house_of_group(to->groups[*varying]);
    range.type = from->groups[*varying].type;
    for (std::size_t i = 0; i < end; ++i) {
        // "A10B" to "A20B" gives the prefix "A", the suffix "B" and the houses 10 to 20. A
        // differing group that is not the chosen one goes into neither.
        if (i != *varying && from->groups[i].text == to->groups[i].text)
            (i < *first_varying ? range.prefix : range.suffix) += from->groups[i].text;
    }
    if (range.first == 0 && range.last == 0)
        return std::nullopt;
    return range;
}

} // namespace Vorl_runtimecore::Geocoding
