#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <vector>

namespace Vorl_runtimecore::Geocoding {

// A Parser_input is a typed text as the parser reads it, with a flag on each character that a
// synonym has put there.
//
// Synonyms rewrite its end while it is read, so places in it are kept as positions, not pointers.
class Parser_input {
public:
    Parser_input() = default;
    Parser_input(std::wstring_view text, bool trim) { set(text, trim); }

    // A null character becomes a blank, because it would end the text for a pattern.
    void set(std::wstring_view text, bool trim);

    const std::wstring& text() const { return text_; }
    std::span<const std::uint8_t> flags() const { return flags_; }
    std::size_t size() const { return text_.size(); }

    // The null character from the end on.
    wchar_t at(std::size_t position) const { return position < size() ? text_[position] : 0; }

    void truncate(std::size_t size);
    void append(std::wstring_view text, bool flagged);
    void append(std::wstring_view text, std::span<const std::uint8_t> flags);

private:
    std::wstring text_;
    std::vector<std::uint8_t> flags_;
};

} // namespace Vorl_runtimecore::Geocoding
