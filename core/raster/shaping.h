#pragma once

#include "core/raster/font.h"

#include <cstddef>
#include <cstdint>
#include <string_view>
#include <vector>

// From a line of text to placed glyphs: cut it into runs of one direction and one script, and shape
// each. Places in a text count UTF-16 code units. Any threads may call at once.
namespace Vorl_runtimecore::Raster {

// The four letters of an ISO 15924 code, the first in the highest byte: 0x4C61746E is "Latn".
using Script = std::uint32_t;

struct Script_run {
    bool operator==(const Script_run&) const = default;

    std::size_t start;
    std::size_t length;
    Script script;
};

// In the text's order. Blanks, digits, punctuation and marks belong to the run that they follow, or
// to the first; a closing bracket has the script of its opening one.
std::vector<Script_run> script_runs(std::u16string_view text);

struct Direction_run {
    bool operator==(const Direction_run&) const = default;

    std::size_t start;
    std::size_t length;
    bool right_to_left;
};

// As they appear from left to right (Unicode Standard Annex 9), in a paragraph whose direction is
// that of its first strong character. Throws Internal_error_exception if the analysis fails.
std::vector<Direction_run> direction_runs(std::u16string_view text);

// Whether the character that begins there is written in one stroke with the letter before it, as in
// Arabic, or under one bar, as in Devanagari.
bool joins_letter_before(std::u16string_view text, std::size_t start);

// Glyphs as they appear from left to right.
struct Shaped_text {
    std::vector<Glyph_id> glyphs;

    // x and y of each glyph, in pixels from the run's left end on the baseline, y downwards; then
    // those of the pen behind the last.
    std::vector<float> positions;

    // For each glyph, where the characters that it shows begin in the text.
    std::vector<std::size_t> char_indices;
};

// Applies the font's ligatures, contextual forms, kerning and mark placement. What it lacks comes
// from other installed fonts; what they lack, too, becomes glyph 0. Throws Null_ptr_exception for a
// font without a typeface.
Shaped_text shape(const Font& font, std::u16string_view text, Script script, bool right_to_left);

} // namespace Vorl_runtimecore::Raster
