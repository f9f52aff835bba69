#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace Vorl_runtimecore::Geocoding {

enum class Range_type : std::uint8_t { punctuation, letter, number };
enum class Enum_parity { parity_default, parity_odd, parity_even, parity_both };

// A Group_info is one letter, run of digits or run of separators in a house number.
struct Group_info {
    // The value of the digits, which saturates below 10^18, or else the first character's code.
    std::int64_t to_number() const;

    std::wstring text; // in upper case, with the spaces behind it
    Range_type type = Range_type::punctuation;
};

// A Trailing_fraction is the "1/2A" of "12 1/2A". Without one, all is 0.
struct Trailing_fraction {
    std::uint32_t numerator = 0;
    std::uint32_t denominator = 0;
    wchar_t letter = 0;
};

// A Parsed_range_groups is a house number, or a bound of a range of them, taken apart.
struct Parsed_range_groups {
    // Only this much of a text is read as a house number.
    static constexpr std::size_t max_length = 63;

    // This says how well two bounds correspond.
    struct Correspondence {
        std::size_t count = 0; // of the pairs of groups that fit, from the last backwards
        double score = 0;      // from 0 to 1
        bool complete = false; // all pairs fit
    };

    // There is no result for a second hyphen or dot, or for a rest that is no fraction.
    static std::optional<Parsed_range_groups> parse_range(std::wstring_view text);

    // `penalty` is taken off for each group that one bound lacks. With -1, the ratio of the counts
    // is used in its place.
    static Correspondence validate_USPS_range(const Parsed_range_groups& from,
                                              const Parsed_range_groups& to, Enum_parity parity,
                                              double penalty);

    // Ranges without groups, and the one from 0 to 0, stand for a street side without houses.
    static bool is_no_range(const Parsed_range_groups& from, const Parsed_range_groups& to);

    // Whether this has the other's number of groups and then one letter, as "12A" has to "10".
    bool adds_letter_to(const Parsed_range_groups& other) const {
        return groups.size() == other.groups.size() + 1 && groups.back().type == Range_type::letter;
    }

    Trailing_fraction fraction;
    std::vector<Group_info> groups;
};

// The text of a group's value: a number's digits, or the letter with that code.
std::wstring group_text_of(std::int64_t value, Range_type type);

// A House_range is a row of house numbers that differ in one number or one letter.
struct House_range {
    // There is no result for bounds that are no such row. For equal bounds, the last number varies.
    static std::optional<House_range> USPS_range_parse(std::wstring_view from,
                                                       std::wstring_view to);

    std::wstring text_of(std::int32_t house) const {
        return prefix + group_text_of(house, type) + suffix;
    }

    std::int32_t first = 0;
    std::int32_t last = 0;
    Range_type type = Range_type::number;
    std::wstring prefix;
    std::wstring suffix;
};

} // namespace Vorl_runtimecore::Geocoding
