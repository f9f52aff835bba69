#pragma once

#include "core/labeling/model/graphemes.h"

#include <string>
#include <string_view>

namespace Vorl_runtimecore::Labeling {

// The code point that starts a UTF-8 text.
char32_t to_uint32(const char* text);

bool is_linebreak_char(char32_t character);

// No-break spaces do not count.
bool is_whitespace_char(char32_t character);

// The Latin, Cyrillic, Hebrew and Arabic marks. Shaping joins those of other scripts.
bool is_combining_char(char32_t character);

// For each code unit, the number of its grapheme, from 0.
std::vector<std::uint16_t> calc_grapheme_ids(const std::string& text);
std::vector<std::uint16_t> calc_grapheme_ids(std::u16string_view text);

struct Text_shape {
    bool operator==(const Text_shape&) const = default;

    std::uint16_t longest_row = 0; // in code points
    std::uint16_t row_count = 1;
};

// A carriage return and a line feed are one break.
Text_shape calc_text_shape(const std::string& text);

// The sum of the advances of each row.
std::vector<double> calc_row_widths(const Grapheme_metrics& graphemes);

} // namespace Vorl_runtimecore::Labeling
