#pragma once

#include <string>
#include <string_view>

namespace Vorl_runtimecore::Geocoding {

// Letter case and white space are Unicode's, one character at a time, whatever the process locale.
wchar_t to_upper(wchar_t character);
wchar_t to_lower(wchar_t character);
bool is_space(wchar_t character);
bool equals_ignoring_case(std::wstring_view a, std::wstring_view b);

// These two leave out what is not valid in the encoding they read.
std::wstring to_wide(std::string_view utf8);
std::string to_utf8(std::wstring_view text);

// Joins surrogate pairs. An unpaired surrogate stays as it is.
std::wstring from_utf16(std::u16string_view units);

} // namespace Vorl_runtimecore::Geocoding
