#pragma once

#include "core/geocoding/storage/bit_stream.h"

#include <vector>

namespace Vorl_runtimecore::Geocoding {

// A String_array keeps its strings in one piece of UTF-16, and widens them when asked.
class String_array {
public:
    String_array() = default;

    // Splits `text` into `count` strings, each ended by a zero or a line feed. Throws
    // std::invalid_argument when there are fewer.
    String_array(std::u16string text, std::size_t count);

    std::size_t size() const { return ends_.size(); }
    std::wstring operator[](std::size_t index) const;

    // What the array counts as in the memory budget.
    std::size_t byte_count() const { return 2 * (ends_.size() + text_.size()); }

private:
    std::u16string text_;
    std::vector<std::uint32_t> ends_;
};

// These read a count and that many coded values, and replace `out`.
void deserialize_array(Bit_stream& stream, std::vector<std::uint32_t>& out);
void deserialize_array(Bit_stream& stream, std::vector<std::uint64_t>& out);

// Throws std::invalid_argument for a text that does not agree with its size or its count.
String_array deserialize_string_array(Bit_stream& stream);

} // namespace Vorl_runtimecore::Geocoding
