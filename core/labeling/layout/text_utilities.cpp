/*
 * Splits text into characters and rows for the layout. Everything that walks through a text
 * decodes one character at a time with first_character(), whose overloads read UTF-8 and UTF-16,
 * and drops that many code units. The tables of code points decide which characters join the one
 * before, break a row or count as space.
 */
#include "core/labeling/layout/text_utilities.h"

#include "core/common/string_utils.h"

#include <algorithm>
#include <span>

namespace Vorl_runtimecore::Labeling {

namespace {

// Both ends belong to the range.
struct Code_range {
    char32_t first, last;
};

bool is_in_ranges(std::span<const Code_range> ranges, char32_t character) {
    return std::ranges::any_of(ranges, [=](const Code_range& range) {
        return range.first <= character && character <= range.last;
    });
}

struct Decoded_character {
    char32_t code_point;
    std::size_t length; // in code units, at least 1
};

Decoded_character first_character(std::string_view text) {
    char32_t code_point = 0;
    const std::size_t length = Common::read_C32_from_UTF8(text, code_point);
    // Broken or cut off input counts as one replacement character of one byte, so that the loops
    // always move on.
    if (length == 0 || length > text.size())
        return {0xFFFD, 1};
    return {code_point, length};
}

Decoded_character first_character(std::u16string_view text) {
    // The text must not be empty. A first half of a pair at the very end is returned as it is.
    if (text.size() < 2 || text[0] < 0xD800 || text[0] > 0xDBFF)
        return {text[0], 1};
    // Each half carries 10 bits: D83D and DE00 give 0x10000 + 0xF400 + 0x200 = 0x1F600.
    return {0x10000 + (char32_t(text[0] & 0x3FF) << 10) + (text[1] & 0x3FF), 2};
}

template <class View>
std::vector<std::uint16_t> number_graphemes(View text) {
    std::vector<std::uint16_t> ids;
    ids.reserve(text.size());
    for (std::uint16_t id = 0; !text.empty();) {
        const auto [code_point, length] = first_character(text);
        // The first character keeps 0 even if it is a mark. Each code unit gets an entry, so the
        // result can be indexed by position in the text.
        if (!ids.empty() && !is_combining_char(code_point))
            ++id;
        ids.insert(ids.end(), length, id);
        text.remove_prefix(length);
    }
    return ids;
}

std::uint16_t saturated_count(std::size_t count) {
    // A plain cast would turn 70000 into 4464.
    return std::uint16_t(std::min<std::size_t>(count, 0xFFFF));
}

} // namespace

char32_t to_uint32(const char* text) {
    char32_t code_point = 0;
    Common::String_utils::next_utf8(text, code_point);
    return code_point;
}

bool is_linebreak_char(char32_t character) {
    static constexpr Code_range breaks[] = {{10, 13}, {0x85, 0x85}, {0x2028, 0x2029}};
    return is_in_ranges(breaks, character);
}

bool is_whitespace_char(char32_t character) {
    // The no-break spaces 0xA0, 0x2007 and 0x202F are left out. 0x85 is not here either, though it
    // breaks a line.
    static constexpr Code_range spaces[] = {{9, 13},          {0x1C, 0x20},     {0x1680, 0x1680},
                                            {0x2000, 0x2006}, {0x2008, 0x200A}, {0x2028, 0x2029},
                                            {0x205F, 0x205F}, {0x3000, 0x3000}};
    return is_in_ranges(spaces, character);
}

bool is_combining_char(char32_t character) {
    static constexpr Code_range marks[] = {{0x0300, 0x036F}, {0x0483, 0x0489}, {0x0591, 0x05BD},
                                           {0x05BF, 0x05BF}, {0x05C1, 0x05C4}, {0x0610, 0x0615},
                                           {0x064B, 0x0658}, {0x0670, 0x0670}, {0x06D6, 0x06DC},
                                           {0x06DF, 0x06E4}, {0x06E7, 0x06E8}, {0x06EA, 0x06ED}};
    // The first comparison spares plain Latin text the search. It needs the lowest range to stay
    // first in the table.
    return character >= marks[0].first && is_in_ranges(marks, character);
}

std::vector<std::uint16_t> calc_grapheme_ids(const std::string& text) {
    return number_graphemes(std::string_view(text));
}

std::vector<std::uint16_t> calc_grapheme_ids(std::u16string_view text) {
    return number_graphemes(text);
}

Text_shape calc_text_shape(const std::string& text) {
    std::size_t longest = 0;
    std::size_t rows = 1;
    std::size_t row_length = 0;
    for (std::string_view rest = text; !rest.empty();) {
        const auto [code_point, length] = first_character(rest);
        // The code point is then '\r', itself a break, so dropping both units makes one row of the
        // pair.
        rest.remove_prefix(rest.starts_with("\r\n") ? 2 : length);
        if (is_linebreak_char(code_point)) {
            ++rows;
            row_length = 0;
        } else {
            // Marks count as characters of their own here, unlike in calc_grapheme_ids().
            longest = std::max(longest, ++row_length);
        }
    }
    return {saturated_count(longest), saturated_count(rows)};
}

std::vector<double> calc_row_widths(const Grapheme_metrics& graphemes) {
    std::vector<double> widths;
    std::size_t index = 0;
    // `index` runs on from row to row, so the ends must not decrease. An end equal to the one
    // before gives a width of 0, and one beyond the metrics makes at() throw.
    for (const std::size_t end : graphemes.row_ends) {
        double width = 0;
        for (; index < end; ++index)
            width += graphemes.metrics.at(index).advance;
        widths.push_back(width);
    }
    return widths;
}

} // namespace Vorl_runtimecore::Labeling
