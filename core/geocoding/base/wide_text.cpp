/*
 * Classifies, converts and trims wide text for matching. ASCII characters mostly take a short path
 * through the common helpers, and the others go to ICU. Case is mapped one character to one
 * character, so a text keeps its length when its case changes: "ß" stays "ß" and does not become
 * "SS".
 */
#include "core/geocoding/base/wide_text.h"

#include "core/common/string_utils.h"

#include <algorithm>
#include <unicode/uchar.h>
#include <unicode/utf16.h>

namespace Vorl_runtimecore::Geocoding {

namespace {

bool is_ascii_character(wchar_t character) {
    // The lower bound matters where wchar_t is signed. Characters that pass fit into a char
    // without loss, which the casts below rely on.
    return character >= 0 && character < 128;
}

} // namespace

wchar_t to_upper(wchar_t character) {
    return is_ascii_character(character) ? Common::Ascii::to_upper(char(character))
                                         : u_toupper(character);
}

wchar_t to_lower(wchar_t character) {
    return is_ascii_character(character) ? Common::Ascii::to_lower(char(character))
                                         : u_tolower(character);
}

bool is_space(wchar_t character) {
    return is_ascii_character(character) ? Common::Ascii::is_space(char(character))
                                         : u_isUWhiteSpace(character) != 0;
}

bool equals_ignoring_case(std::wstring_view a, std::wstring_view b) {
    // Passing both ends makes texts of different lengths unequal and keeps the comparison from
    // running past the shorter one.
    return std::equal(a.begin(), a.end(), b.begin(), b.end(),
                      [](wchar_t x, wchar_t y) { return to_upper(x) == to_upper(y); });
}

bool is_digit(wchar_t character) {
    return is_ascii_character(character) ? Common::Ascii::is_digit(char(character))
                                         : u_isdigit(character) != 0;
}

bool is_letter(wchar_t character) {
    return character == L'_' || u_isalpha(character) != 0;
}

std::wstring to_upper(std::wstring_view text) {
    std::wstring upper(text);
    for (wchar_t& character : upper)
        character = to_upper(character);
    return upper;
}

int digit_value(wchar_t character) {
    // ICU answers -1 for a character without a digit value, so the check comes first. The
    // Arabic-Indic digit U+0663 gives 3, and "x" gives 0.
    return is_digit(character) ? u_charDigitValue(character) : 0;
}

// The result is a view into the caller's characters, which must outlive it. A text of nothing but
// white space ends up empty, and the emptiness test then stops the loop before front() is called.
std::wstring_view trim_left(std::wstring_view text) {
    while (!text.empty() && is_space(text.front()))
        text.remove_prefix(1);
    return text;
}

std::wstring_view trim(std::wstring_view text) {
    text = trim_left(text);
    while (!text.empty() && is_space(text.back()))
        text.remove_suffix(1);
    return text;
}

void remove_duplicates(std::wstring& characters) {
    // std::unique drops adjacent repeats alone, so the sort has to come first: "banana" becomes
    // "aaabnn" and then "abn".
    std::sort(characters.begin(), characters.end());
    characters.erase(std::unique(characters.begin(), characters.end()), characters.end());
}

std::wstring to_wide(std::string_view utf8) {
    std::wstring text;
    Common::String_utils::string_to_wstring(utf8, text);
    return text;
}

std::string to_utf8(std::wstring_view text) {
    std::string utf8;
    Common::String_utils::wstring_to_string(text, utf8);
    return utf8;
}

std::wstring from_utf16(std::u16string_view units) {
    std::wstring text;
    text.reserve(units.size());
    // U16_NEXT moves the index itself, by one unit or by two for a surrogate pair, so the loop has
    // no increment. The units D83D DE00 become the one character 1F600.
    for (std::size_t i = 0; i < units.size();) {
        UChar32 character = 0;
        U16_NEXT(units, i, units.size(), character);
        text += static_cast<wchar_t>(character);
    }
    return text;
}

} // namespace Vorl_runtimecore::Geocoding
