#pragma once

#include <chrono>
#include <string>
#include <string_view>

// Texts in UTF-8 as people read, sort and search them.
namespace Vorl_runtimecore::Common::Unicode {

// The letter case of Unicode itself, which is the same in every country, but for the dot that it
// adds to the small letter of "İ".
std::string to_upper(std::string_view text);
std::string to_lower(std::string_view text);

// Takes the first character from a text that is not empty; U+FFFD for bytes that are none.
char32_t take_character(std::string_view& text);

// Letters as people see them: with their marks, whatever number of characters and bytes they take.
std::size_t count_letters(std::string_view text);

// The text if it has no more characters than that, else as many of them and "…".
std::string shortened(std::string_view text, std::size_t most);

// These two ignore letter case for everybody: in Turkish, "i" has the capital "İ", and "I" the
// small letter "ı", so these four are alike.
bool equals_ignoring_case(std::string_view a, std::string_view b);

// SQL's LIKE: "%" stands for any run of characters and "_" for one. The character behind an
// `escape` stands for itself; 0 is none. A letter and its mark are one, also where a text has them
// as two characters.
bool is_like(std::string_view text, std::string_view pattern, char32_t escape = 0);

// These two go by the user's language. The first is less than 0 if `a` comes before `b`.
int compare_for_people(std::string_view a, std::string_view b);
std::string short_date(std::chrono::sys_days day);

} // namespace Vorl_runtimecore::Common::Unicode
