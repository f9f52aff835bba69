/*
 * Edits the parser's text and its flags together, so that both keep the same length and each
 * position has its flag.
 */
#include "core/geocoding/grammar/parser_input.h"

#include "core/geocoding/base/wide_text.h"

#include <algorithm>

namespace Vorl_runtimecore::Geocoding {

void Parser_input::set(std::wstring_view text, bool trim) {
    text_ = text;
    std::ranges::replace(text_, L'\0', L' ');
    if (trim)
        text_ = std::wstring(Geocoding::trim(text_));
    flags_.assign(text_.size(), 0);
}

void Parser_input::truncate(std::size_t size) {
    text_.resize(std::min(size, text_.size()));
    flags_.resize(text_.size());
}

void Parser_input::append(std::wstring_view text, bool flagged) {
    text_ += text;
    // Only the new entries get the value; the flags before them stay.
    flags_.resize(text_.size(), flagged);
}

void Parser_input::append(std::wstring_view text, std::span<const std::uint8_t> flags) {
    text_ += text;
    // The caller must pass as many flags as characters.
    flags_.insert(flags_.end(), flags.begin(), flags.end());
}

} // namespace Vorl_runtimecore::Geocoding
