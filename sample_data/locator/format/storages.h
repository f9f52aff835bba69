#pragma once

#include "sample_data/locator/format/bits.h"
#include "sample_data/locator/format/encoding.h"

#include <span>
#include <vector>

// Compressed storages: long arrays in blocks, each of which can be decoded by itself.
namespace Sample_data::Locator {

using Words = std::vector<std::uint32_t>;

std::string encode_storage(std::span<const std::uint32_t> values, const Encoding& encoding);
std::string encode_storage(std::span<const std::uint64_t> values, const Encoding& encoding);

// Throws std::invalid_argument for a text with a line feed or a zero, which would end it.
std::string encode_storage(std::span<const std::string> texts, const Encoding& encoding);

// Throws std::invalid_argument for a text that is not UTF-8 or holds a zero.
std::u16string to_utf16(std::string_view text);

// Adds a count of 32 bits and that many UTF-16 units.
void add_utf16(Bits& bits, std::string_view text);

} // namespace Sample_data::Locator
