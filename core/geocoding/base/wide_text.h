#pragma once

#include <string>
#include <string_view>

namespace Vorl_runtimecore::Geocoding {

// Letter case and white space are Unicode's, one character at a time, whatever the process locale.
wchar_t to_upper(wchar_t character);
wchar_t to_lower(wchar_t character);
bool is_space(wchar_t character);
bool is_digit(wchar_t character);
bool is_letter(wchar_t character); // the underscore counts as one
bool equals_ignoring_case(std::wstring_view a, std::wstring_view b);
std::wstring to_upper(std::wstring_view text);

// From 0 to 9 for the digits of any script, and 0 for everything else.
int digit_value(wchar_t character);

// These leave out the white space at both ends, and at the start.
std::wstring_view trim(std::wstring_view text);
std::wstring_view trim_left(std::wstring_view text);

// Sorts the characters and removes repeats.
void remove_duplicates(std::wstring& characters);

// These two leave out what is not valid in the encoding they read.
std::wstring to_wide(std::string_view utf8);
std::string to_utf8(std::wstring_view text);

// Joins surrogate pairs. An unpaired surrogate stays as it is.
std::wstring from_utf16(std::u16string_view units);

} // namespace Vorl_runtimecore::Geocoding
