#pragma once

#include "sample_data/locator/description.h"

#include <set>
#include <span>

// What the locators of an extract know about the ways in which people write names.
namespace Sample_data::Locator {

// Returns the abbreviations of those words, such as "Straße" or "Avenue", that end a word in one of
// the names. They are recognised inside compound words too.
Synonyms abbreviations_for(std::span<const std::string> names);

// Returns the abbreviations as they are to be recognised in what people type: "st" in "st georg",
// but neither in "post" nor in "steinstr".
Synonyms as_typed(Synonyms abbreviations);

// Returns the table by which searches forgive a wrong, missing or surplus letter, and a second one
// from a name's seventh letter on. Digits must be right.
Table search_table_for(std::span<const std::string> names);

// Returns the table by which `likeness` takes "ae" for "ä" and "ss" for "ß", and finds little wrong
// with a name that lacks its accents.
Table likeness_table(std::span<const std::string> names);

// Returns the name as it is written without quotation marks and the like, hyphens, accents or
// umlauts, or abbreviated, with each combination of these, and all that with two swapped letters
// near its beginning. A search thus has its allowance of errors left for real ones.
std::vector<std::string> other_spellings(const std::string& name, const Synonyms& abbreviations);

// Returns what stands there while a name is being typed, with or without its accents, from its
// fourth letter on.
std::vector<std::string> beginnings_of(const std::string& name);

// Returns the words that many of the names have, such as "straße".
std::set<std::string> common_words_of(std::span<const std::string> names);

// Returns what stands there while a name is being typed without its first words, as in "marx-pl"
// for "Karl-Marx-Platz", from the fifth letter on. None begins with a common word.
std::vector<std::string> later_beginnings_of(const std::string& name,
                                             const std::set<std::string>& common_words);

// Returns the names, and the words that many of them have, in lower case.
std::set<std::string> taken_names_of(std::span<const std::string> names);

// Returns a name without its first words, such as "utkiek" for "Am Utkiek", unless that is short or
// taken. A search word by word forgives no missing letter, but one among other spellings does.
std::vector<std::string> without_first_words(const std::string& name,
                                             const std::set<std::string>& taken_names);

// Returns the longer words of a name, also with two swapped letters. A search word by word forgives
// no missing letter, as in "apoteke", but one among other spellings does.
std::vector<std::string> words_of(const std::string& name);

// Makes a text without blanks and punctuation.
Value bare(Value text);

// Makes a text with blanks in the place of what separates its parts.
Value spaced(Value text);

// Makes 1 if two texts begin with the same number, and 0 if with different ones.
Value has_same_number(Value text, Value other);

// Makes the score, from 0 to 1, of the input against a field, whatever their punctuation.
Value likeness(const std::string& field_name);

// Makes so many first letters of a text, without blanks and punctuation.
Value first_letters(Value text, std::size_t length);

// Makes the score of so many first letters of the input against those of a field.
Value likeness_of_beginnings(const std::string& field_name, std::size_t length);

// Tells whether the input has no more letters than that.
Value has_at_most(std::size_t length);

// Tells whether the input is shorter than any beginning, or as short as the shortest one while the
// field's name begins in another way, even with a letter more. With a wrong letter, as in "qwer"
// for "quer", almost any nonsense begins some name.
Value is_no_beginning(const std::string& field_name);

// Unlike "OpOr" and "OpAnd", these look at the second value only where the first does not decide.
Value either(const Value& a, const Value& b);
Value both(const Value& a, const Value& b);

Value greater_of(const Value& a, const Value& b);

// Returns how many words `likeness_of_best_word` finds in a text.
std::string count_of_words(const std::string& text);

// Makes the score of a text of one word against the word of a field that is most like it, if that
// is at least 0.8, and otherwise nothing of use. Another field has the count of its words.
Value likeness_of_best_word(Value text, const std::string& field_name,
                            const std::string& count_name);

// Makes the score of the input against a field, whatever the order of their words.
Value likeness_of_words(const std::string& field_name);

} // namespace Sample_data::Locator
