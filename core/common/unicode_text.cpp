/*
 * Wraps ICU for UTF-8 texts: letter case, counting, shortening, pattern matching and ordering.
 * What walks a text by characters cuts them off the front of a string_view with `take_character`;
 * `take_folded` adds case folding, and `matches` and `equals_ignoring_case` compare its results.
 * When ICU fails or has no object to give, the functions here fall back to a plainer answer and do
 * not throw. The ICU objects are made on first use and kept: one per process where they are only
 * used as const, one per thread where using them changes their state.
 */
#include "core/common/unicode_text.h"

#include "core/common/ascii.h"

#include <algorithm>
#include <memory>
#include <unicode/brkiter.h>
#include <unicode/casemap.h>
#include <unicode/coll.h>
#include <unicode/datefmt.h>
#include <unicode/normalizer2.h>
#include <unicode/uchar.h>
#include <unicode/utf8.h>

namespace Vorl_runtimecore::Common::Unicode {

namespace {

icu::StringPiece piece(std::string_view text) {
    return {text.data(), std::int32_t(text.size())};
}

// `convert` writes its output into the sink and reports through the error code. On failure the
// output so far is dropped and the input comes back unchanged, so a caller never gets half a text.
std::string converted(std::string_view text, const auto& convert) {
    std::string result;
    icu::StringByteSink<std::string> sink(&result, std::int32_t(text.size()));
    UErrorCode error = U_ZERO_ERROR;
    convert(sink, error);
    return U_SUCCESS(error) ? result : std::string(text);
}

bool is_ascii(std::string_view text) {
    return std::ranges::all_of(text, [](char c) { return (c & 0x80) == 0; });
}

// The text must not be empty. ICU's default folding leaves "İ" and "ı" as they are, so both are
// mapped to "i" by hand; "I" gets there as ASCII, which makes the four letters equal.
char32_t take_folded(std::string_view& text) {
    // A byte without its top bit is a whole character in UTF-8, so it needs no decoding.
    if ((text.front() & 0x80) == 0) {
        const char letter = Ascii::to_lower(text.front());
        text.remove_prefix(1);
        return char32_t(letter);
    }
    const char32_t letter = take_character(text);
    return letter == U'İ' || letter == U'ı'
               ? U'i'
               : char32_t(u_foldCase(UChar32(letter), U_FOLD_CASE_DEFAULT));
}

// Without a language, ICU's order is that of bytes.
icu::Locale language() {
    const icu::Locale& own = icu::Locale::getDefault();
    return std::string_view(own.getVariant()) == "POSIX" ? icu::Locale::getRoot() : own;
}

const icu::Normalizer2* composer() {
    UErrorCode error = U_ZERO_ERROR;
    // The error code matters only in the first call, which makes the pointer; a null from then on
    // stays null.
    static const icu::Normalizer2* const composer = icu::Normalizer2::getNFCInstance(error);
    return composer;
}

// Without a composer a text counts as composed, so `is_like` compares it as it stands.
bool is_composed(std::string_view text) {
    UErrorCode error = U_ZERO_ERROR;
    return is_ascii(text) || !composer() || composer()->isNormalizedUTF8(piece(text), error) != 0;
}

// Some programs write a letter and its mark as two characters.
std::string composed(std::string_view text) {
    return converted(text, [&](icu::ByteSink& sink, UErrorCode& error) {
        if (composer())
            composer()->normalizeUTF8(0, piece(text), sink, nullptr, error);
        else
            error = U_MISSING_RESOURCE_ERROR;
    });
}

// Each pattern element but "%" takes one character. On a mismatch the latest "%" takes one more
// and matching resumes behind it. For "abcb" and "%b", the "b" first meets "a", then matches the
// first "b" with "cb" left over, so the "%" grows until the last "b" ends both, and the result is
// true.
bool matches(std::string_view text, std::string_view pattern, char32_t escape) {
    // Only the latest "%" ever needs to take more: whatever an earlier one could take, so can it.
    bool has_wildcard = false;
    std::string_view behind_wildcard, taken_until;
    while (!text.empty() || !pattern.empty()) {
        std::string_view rest = pattern, others = text;
        const char32_t element = rest.empty() ? 0 : take_character(rest);
        // An escape at the very end has nothing to protect and is read like any other element.
        const bool escaped = element == escape && escape != 0 && !rest.empty();
        if (element == '%' && !escaped) {
            has_wildcard = true;
            behind_wildcard = pattern = rest;
            taken_until = text;
            continue;
        }
        // Only "%" can match nothing, and it was handled above. Letting an earlier one take more
        // would leave even less text, so there is no point in going back.
        if (text.empty())
            return false;
        if (!pattern.empty()) {
            std::string_view wanted = escaped ? rest : pattern;
            const char32_t letter = take_folded(wanted);
            // `take_folded` has to be the left operand: it also moves `others` on, which "_" needs
            // as well.
            if (take_folded(others) == letter || (element == '_' && !escaped)) {
                text = others;
                pattern = wanted;
                continue;
            }
        }
        if (!has_wildcard || taken_until.empty())
            return false;
        // Steps by a whole character, so that matching never resumes inside a UTF-8 sequence.
        take_character(taken_until);
        text = taken_until;
        pattern = behind_wildcard;
    }
    return true;
}

} // namespace

std::string to_upper(std::string_view text) {
    if (is_ascii(text))
        return Ascii::to_upper(text);
    return converted(text, [&](icu::ByteSink& sink, UErrorCode& error) {
        icu::CaseMap::utf8ToUpper("", 0, piece(text), sink, nullptr, error);
    });
}

std::string to_lower(std::string_view text) {
    if (is_ascii(text))
        return Ascii::to_lower(text);
    // Unicode lowers "İ" to "i" and a separate combining dot. Replacing it first leaves a plain
    // "i", so the result has no stray mark.
    std::string undotted(text);
    constexpr std::string_view dotted = "İ";
    for (std::size_t at = 0; (at = undotted.find(dotted, at)) != undotted.npos;)
        undotted.replace(at, dotted.size(), "i");
    return converted(undotted, [&](icu::ByteSink& sink, UErrorCode& error) {
        icu::CaseMap::utf8ToLower("", 0, piece(undotted), sink, nullptr, error);
    });
}

char32_t take_character(std::string_view& text) {
    std::int32_t length = 0;
    UChar32 character = 0;
    // The cap lets the size fit ICU's 32-bit index however long the text is, and a sequence cut
    // off at the end is not read past it. At least one byte is taken even from malformed input, so
    // the loops that call this come to an end.
    const auto size = std::int32_t(std::min<std::size_t>(text.size(), U8_MAX_LENGTH));
    U8_NEXT_OR_FFFD(text.data(), length, size, character);
    text.remove_prefix(std::size_t(length));
    return char32_t(character);
}

std::size_t count_letters(std::string_view text) {
    if (is_ascii(text))
        return text.size();
    // A break iterator holds its text and position, so threads cannot share one. Each call sets a
    // new text before it moves the iterator.
    thread_local const std::unique_ptr<icu::BreakIterator> letters = [] {
        UErrorCode error = U_ZERO_ERROR;
        return std::unique_ptr<icu::BreakIterator>(
            icu::BreakIterator::createCharacterInstance(icu::Locale::getRoot(), error));
    }();
    const icu::UnicodeString characters = icu::UnicodeString::fromUTF8(piece(text));
    // Without an iterator, code points are counted, so a separate mark then counts as a letter of
    // its own.
    if (!letters)
        return std::size_t(characters.countChar32());
    letters->setText(characters);
    std::size_t count = 0;
    // The iterator starts at 0, and each `next` gives the boundary behind one letter: "e" with a
    // combining accent is one step.
    while (letters->next() != icu::BreakIterator::DONE)
        ++count;
    return count;
}

std::string shortened(std::string_view text, std::size_t most) {
    // A text has no more characters than bytes, so one of at most `most` bytes is returned whole
    // without a walk. "ééé" with a limit of 3 has 6 bytes and is walked, but nothing is left over
    // and it stays whole; "abc" with 2 leaves "c" and gives "ab…".
    std::string_view rest = text.size() > most ? text : std::string_view();
    for (; most > 0 && !rest.empty(); --most)
        take_character(rest);
    std::string start(text.substr(0, text.size() - rest.size()));
    return rest.empty() ? start : start + "…";
}

// Folds one character at a time, so the texts may differ in bytes, but "ß" does not equal "ss".
bool equals_ignoring_case(std::string_view a, std::string_view b) {
    while (!a.empty() && !b.empty()) {
        if (take_folded(a) != take_folded(b))
            return false;
    }
    return a.empty() && b.empty();
}

bool is_like(std::string_view text, std::string_view pattern, char32_t escape) {
    // Texts that are composed already, ASCII among them, are matched without a copy.
    if (is_composed(text) && is_composed(pattern))
        return matches(text, pattern, escape);
    return matches(composed(text), composed(pattern), escape);
}

int compare_for_people(std::string_view a, std::string_view b) {
    // Made once, so a later change of ICU's default locale does not affect the order. If it could
    // not be made, bytes are compared.
    static const icu::Collator* const collator = [] {
        UErrorCode error = U_ZERO_ERROR;
        return icu::Collator::createInstance(language(), error);
    }();
    UErrorCode error = U_ZERO_ERROR;
    return collator ? int(collator->compareUTF8(piece(a), piece(b), error)) : a.compare(b);
}

std::string short_date(std::chrono::sys_days day) {
    thread_local const std::unique_ptr<icu::DateFormat> format = [] {
        std::unique_ptr<icu::DateFormat> made(
            icu::DateFormat::createDateInstance(icu::DateFormat::kShort, language()));
        // A `sys_days` is midnight in UTC. In a zone west of Greenwich the format would show the
        // day before: 2 March would read as 1 March. The format owns the zone that it adopts,
        // hence the clone.
        if (made)
            made->adoptTimeZone(icu::TimeZone::getGMT()->clone());
        return made;
    }();
    if (!format)
        return {};
    icu::UnicodeString text;
    std::string utf8;
    // UDate counts milliseconds from 1970, so the day after 1 January 1970 is 86,400,000.
    const std::chrono::milliseconds since_epoch = day.time_since_epoch();
    return format->format(UDate(since_epoch.count()), text).toUTF8String(utf8);
}

} // namespace Vorl_runtimecore::Common::Unicode
