#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace Vorl_runtimecore::Geocoding {

// A Charset is a set of characters up to U+10000, or the complement of one. It starts out empty.
class Charset {
public:
    // With `literal`, each character of the description is a member. Otherwise a leading "^"
    // inverts the set and "a-z" is a range; a leading hyphen is a member. Throws
    // std::invalid_argument, also for an empty description.
    void initialize(std::wstring_view description, bool literal);

    bool contains(wchar_t character) const {
        const auto index = static_cast<std::size_t>(character) - static_cast<std::size_t>(base_);
        return (index < bits_.size() && bits_[index]) != inverted_;
    }

private:
    std::vector<bool> bits_;
    wchar_t base_ = 0;
    bool inverted_ = false;
};

// A Regexp is a pattern in the locator's own language, which never backtracks.
//
// "." is any character, "[...]" a Charset, "+" repeats the element before it, "$" is the end of the
// text, and an apostrophe escapes the next character; in a class, a backslash does.
class Regexp {
public:
    // Throws std::invalid_argument.
    explicit Regexp(std::wstring_view pattern);

    // Tries the pattern at the start of a zero-terminated text, and on success moves `*position`
    // behind the match.
    bool match(const wchar_t** position) const;

private:
    enum class Kind { end_of_text, any, repeat, literal, set };
    struct Element {
        Kind kind;
        std::size_t value = 0; // the character, or the index of the set
    };

    // Returns the place of the closing bracket.
    std::size_t compile_set_(std::wstring_view pattern, std::size_t first);
    bool accepts_(const Element& element, wchar_t character) const;

    std::vector<Element> elements_;
    std::vector<Charset> sets_;
};

// The difference of the first upper-cased characters that differ, or 0. Narrow texts are compared
// by `Common::Ascii::compare_ignoring_case`.
int gc_stricmp(std::wstring_view a, std::wstring_view b);

// Appends the trimmed pieces of `text` between the separators that stand outside all brackets, but
// no empty ones. False when the brackets do not balance.
bool tokenize(std::string_view text, std::vector<std::string>& tokens, char separator, char open,
              char close);

} // namespace Vorl_runtimecore::Geocoding
