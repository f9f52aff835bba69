/*
 * Reads counted arrays of numbers or strings from a bit stream. A number array is a count, the
 * set-up of one Numlen_decompressor and the coded values; a string array is a count, a compression
 * flag, a byte size and the text, plain or built from back references. Each read moves the same
 * stream on, so the order of the reads is the format itself. Counts and sizes pass
 * require_plausible before memory is taken for them.
 */
#include "core/geocoding/storage/serialized_arrays.h"

#include "core/geocoding/base/wide_text.h"
#include "core/geocoding/storage/number_codec.h"

#include <stdexcept>

namespace Vorl_runtimecore::Geocoding {

namespace {

[[noreturn]] void throw_invalid_array() {
    throw std::invalid_argument("Invalid array format");
}

template <class Value>
std::vector<Value> read_coded_values(Bit_stream& stream, unsigned count_width,
                                     Compressor_version version) {
    const std::uint32_t count = stream.read_group_number(count_width);
    stream.require_plausible(count);
    Numlen_decompressor<Value> sequence(stream, version);
    std::vector<Value> values(count);
    for (Value& value : values)
        value = sequence.process(stream).value;
    return values;
}

// Fills `text` from literal bytes and references to earlier ones, and returns how far it got.
std::size_t expand_text(Bit_stream& stream, char* text, std::size_t capacity) {
    // Both sequences are set up from the stream ahead of the text, distances first, so these two
    // declarations must keep their order.
    Numlen_decompressor<std::uint32_t> distances(stream, Compressor_version::v0);
    Numlen_decompressor<std::uint32_t> lengths(stream, Compressor_version::v0);
    for (std::size_t size = 0;;) {
        if (!stream.read_bit()) {
            if (size == capacity)
                throw_invalid_array();
            text[size++] = static_cast<char>(stream.read_number(8));
            continue;
        }
        const std::size_t distance = distances.process(stream).value;
        // A distance of zero ends the text, and no length follows it. A text that fills its
        // capacity still needs this mark.
        if (distance == 0)
            return size;
        const std::size_t length = lengths.process(stream).value;
        if (distance > size || length > capacity - size)
            throw_invalid_array();
        // Copies byte by byte, because a reference may reach into what it is writing: after "ab",
        // distance 2 and length 4 give "ababab". A block copy would read bytes not yet written.
        for (const std::size_t end = size + length; size < end; ++size) // may overlap itself
            text[size] = text[size - distance];
    }
}

} // namespace

String_array::String_array(std::u16string text, std::size_t count) : text_(std::move(text)) {
    for (std::size_t i = 0; i < text_.size() && ends_.size() < count; ++i) {
        if (text_[i] == u'\0' || text_[i] == u'\n')
            ends_.push_back(static_cast<std::uint32_t>(i));
    }
    if (ends_.size() < count)
        throw_invalid_array();
}

std::wstring String_array::operator[](std::size_t index) const {
    // For "ab", zero, "c", zero, the ends are 2 and 4, so string 1 starts at 3 and has length 1.
    // The index must be below size().
    const std::size_t start = index == 0 ? 0 : ends_[index - 1] + 1;
    return from_utf16(std::u16string_view(text_).substr(start, ends_[index] - start));
}

void deserialize_array(Bit_stream& stream, std::vector<std::uint32_t>& out) {
    out = read_coded_values<std::uint32_t>(stream, 7, Compressor_version::v0);
}

void deserialize_array(Bit_stream& stream, std::vector<std::uint64_t>& out) {
    out = read_coded_values<std::uint64_t>(stream, 15, Compressor_version::v1);
}

String_array deserialize_string_array(Bit_stream& stream) {
    const std::uint32_t count = stream.read_group_number(7);
    if (count == 0)
        return {};
    const bool is_compressed = stream.read_bit();
    const std::uint64_t size = stream.read_group_number(is_compressed ? 5 : 7);
    stream.require_plausible(size);

    // An odd size is rounded up to whole units: 5 bytes take 3, and the spare byte stays zero.
    std::u16string text((size + 1) / 2, u'\0');
    if (is_compressed)
        text.resize((expand_text(stream, reinterpret_cast<char*>(text.data()), size) + 1) / 2);
    else
        stream.read_bits(text.data(), 8 * size);
    return {std::move(text), count};
}

} // namespace Vorl_runtimecore::Geocoding
