/*
 * Compiles and runs the grammar's small pattern language, and compares and splits texts. The
 * Regexp constructor turns a pattern into a list of elements, which refer to their character
 * classes by index, and match walks that list once from left to right. Malformed patterns fail
 * while they are compiled, so match can rely on the order of the elements.
 */
#include "core/geocoding/grammar/patterns.h"

#include "core/common/ascii.h"
#include "core/geocoding/base/wide_text.h"

#include <algorithm>
#include <stdexcept>

namespace Vorl_runtimecore::Geocoding {

namespace {

wchar_t unescaped_in_pattern(wchar_t character) {
    return character == L't' ? L'\t' : character;
}

} // namespace

void Charset::initialize(std::wstring_view description, bool literal) {
    inverted_ = !literal && description.starts_with(L'^');
    if (inverted_)
        description.remove_prefix(1);
    const auto is_range = [&](std::size_t i) {
        return !literal && i > 0 && description[i] == L'-';
    };

    // The first pass finds the span of characters that need a bit. For "b-e" it runs from b to e,
    // which gives four bits with the base at b.
    wchar_t lowest = WCHAR_MAX;
    wchar_t highest = WCHAR_MIN;
    for (std::size_t i = 0; i < description.size(); ++i) {
        if (!is_range(i)) {
            lowest = std::min(lowest, description[i]);
            highest = std::max(highest, description[i]);
        } else if (i >= 3 && description[i - 2] == L'-') {
            throw std::invalid_argument("Invalid characters range [a-d-z]");
        }
    }
    if (description.empty() || lowest < 0 || highest > 0x10000)
        throw std::invalid_argument("Invalid parameters");

    base_ = lowest;
    bits_.assign(highest - lowest + 1, false);
    for (std::size_t i = 0; i < description.size(); ++i) {
        if (!is_range(i)) {
            bits_[description[i] - base_] = true;
            continue;
        }
        // A range needs a character on each side, and a second hyphen is none.
        if (i + 1 == description.size() || is_range(i + 1) ||
            description[i - 1] > description[i + 1])
            throw std::invalid_argument(
                "beginning of the characters range should not be greater then the end");
        // The upper end is left out, since its own turn in the loop sets its bit: for "b-e" this
        // fills bits 0 to 2, and e sets bit 3.
        std::fill(bits_.begin() + (description[i - 1] - base_),
                  bits_.begin() + (description[i + 1] - base_), true);
    }
}

Regexp::Regexp(std::wstring_view pattern) {
    for (std::size_t i = 0; i < pattern.size(); ++i) {
        const bool is_last = i + 1 == pattern.size();
        switch (pattern[i]) {
        case L'$':
            if (!is_last)
                throw std::invalid_argument(
                    "Invalid regular expression: $ symbol can not be followed by any chracter");
            elements_.push_back({Kind::end_of_text});
            break;
        case L'\'':
            if (is_last)
                throw std::invalid_argument(
                    "Invalid regular expression: escape character at the end of the string");
            elements_.push_back({Kind::literal, std::size_t(unescaped_in_pattern(pattern[++i]))});
            break;
        case L'+':
            if (i == 0)
                throw std::invalid_argument(
                    "Invalid regular expression: + symbol cannot start regular expression");
            // A second plus adds nothing, and match counts on finding the repeated element
            // directly before the repeat.
            if (elements_.back().kind != Kind::repeat)
                elements_.push_back({Kind::repeat});
            break;
        case L'.':
            elements_.push_back({Kind::any});
            break;
        case L'[':
            i = compile_set_(pattern, i + 1);
            break;
        default:
            elements_.push_back({Kind::literal, std::size_t(pattern[i])});
        }
    }
}

// Copies the class up to the first unescaped closing bracket, so "[\]a]" gives the set of "]" and
// "a". The constructor resumes at the returned place, and its loop steps over the bracket.
std::size_t Regexp::compile_set_(std::wstring_view pattern, std::size_t first) {
    std::wstring description;
    std::size_t i = first;
    for (; i < pattern.size() && pattern[i] != L']'; ++i) {
        if (pattern[i] != L'\\')
            description += pattern[i];
        else if (++i < pattern.size())
            description += unescaped_in_pattern(pattern[i]);
        else
            throw std::invalid_argument("Invalid regular expression");
    }
    if (i == pattern.size())
        throw std::invalid_argument("Regular expression range is not closed");
    elements_.push_back({Kind::set, sets_.size()});
    sets_.emplace_back().initialize(description, false);
    return i;
}

bool Regexp::accepts_(const Element& element, wchar_t character) const {
    // The terminator must fail here, because "any" and an inverted set would accept it and let
    // match run past the end of the text.
    if (character == 0)
        return false;
    if (element.kind == Kind::set)
        return sets_[element.value].contains(character);
    return element.kind == Kind::any || element.value == std::size_t(character);
}

bool Regexp::match(const wchar_t** position) const {
    const wchar_t* text = *position;
    for (std::size_t i = 0; i < elements_.size(); ++i) {
        if (elements_[i].kind == Kind::repeat) {
            // The element before has already matched once, so this takes all further occurrences.
            // "a+" moves two places into "aab", while "a+a" never matches "aaa", because nothing
            // is given back.
            while (accepts_(elements_[i - 1], *text))
                ++text;
        } else if (elements_[i].kind == Kind::end_of_text ? *text != 0
                                                          : !accepts_(elements_[i], *text++)) {
            return false;
        }
    }
    *position = text;
    return true;
}

// The shorter text counts as padded with zeros, so a proper prefix comes first: "a" against "AB"
// gives 0 - 66 at the second character.
int gc_stricmp(std::wstring_view a, std::wstring_view b) {
    for (std::size_t i = 0; i < std::max(a.size(), b.size()); ++i) {
        const wchar_t x = i < a.size() ? to_upper(a[i]) : 0;
        const wchar_t y = i < b.size() ? to_upper(b[i]) : 0;
        if (x != y)
            return x - y;
    }
    return 0;
}

// Brackets stay in the pieces: "a, (b, c), d" gives "a", "(b, c)" and "d" for a comma and round
// brackets. Pieces found before a failure remain in `tokens`.
bool tokenize(std::string_view text, std::vector<std::string>& tokens, char separator, char open,
              char close) {
    std::size_t start = 0;
    const auto end_token = [&](std::size_t end) {
        const std::string_view token = Common::Ascii::trim(text.substr(start, end - start));
        if (!token.empty())
            tokens.emplace_back(token);
        start = end + 1;
    };
    std::size_t depth = 0;
    for (std::size_t i = 0; i < text.size(); ++i) {
        if (text[i] == separator && depth == 0) {
            end_token(i);
        } else if (text[i] == close && (open != close || depth > 0)) {
            // With the same character for both brackets, such as a quote, the first one opens,
            // since only a depth above 0 leads here, and the next one closes.
            if (depth-- == 0)
                return false;
        } else if (text[i] == open) {
            ++depth;
        }
    }
    end_token(text.size());
    return depth == 0;
}

} // namespace Vorl_runtimecore::Geocoding
