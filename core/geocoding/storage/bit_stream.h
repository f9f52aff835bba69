#pragma once

#include "core/geocoding/base/input_stream.h"

#include <array>
#include <bit>
#include <cstring>

namespace Vorl_runtimecore::Geocoding {

// A Bit_stream reads an item of a locator's data bit by bit, the lowest bit of each byte first.
//
// It reads ahead, so the input's own position means nothing while it is in use. Reading or moving
// beyond the end throws Unsupported_file_format_exception.
class Bit_stream {
public:
    static constexpr unsigned max_peek = 56;

    // Starts at the input's current position.
    explicit Bit_stream(std::shared_ptr<Input_stream> input);

    bool read_bit() { return read_number(1) != 0; }
    std::uint16_t read_uint16() { return static_cast<std::uint16_t>(read_number(16)); }
    std::uint32_t read_uint32() { return static_cast<std::uint32_t>(read_number(32)); }
    std::uint64_t read_uint64() { return read_number(64); }
    double read_float64() { return std::bit_cast<double>(read_uint64()); }

    // Up to 64 bits as a number.
    std::uint64_t read_number(unsigned width) {
        if (width > max_peek) {
            const std::uint64_t low = read_number(32);
            return low | read_number(width - 32) << 32;
        }
        const std::uint64_t value = peek(width);
        skip_bits(width);
        return value;
    }

    // Fills whole bytes, the last with zeros above the bits that are left. Returns `count`.
    std::uint64_t read_bits(void* buffer, std::uint64_t count);

    // A number in groups of `width` bits, the lowest first; a bit behind each says if more follow.
    template <class Number = std::uint32_t>
    Number read_group_number(unsigned width) {
        return static_cast<Number>(read_groups_(width, 8 * sizeof(Number)));
    }

    // A 32-bit count, followed by that many 16-bit units of text.
    std::wstring read_text();

    // The next bits, `max_peek` at most, without passing them. Beyond the end they are zeros.
    std::uint64_t peek(unsigned width) {
        if (position_ / 8 - window_start_ >= window_size) [[unlikely]]
            fill_window_();
        std::uint64_t word;
        std::memcpy(&word, window_.data() + (position_ / 8 - window_start_), sizeof word);
        return word >> position_ % 8 & ((std::uint64_t{1} << width) - 1);
    }

    void skip_bits(std::uint64_t count) {
        require_bits(count);
        position_ += count;
    }

    // These count bytes. A byte that is partly read counts as read.
    void set_position(std::int64_t position);
    std::int64_t get_position() const { return static_cast<std::int64_t>((position_ + 7) / 8); }

    // These count bits from the start of the input, for resuming exactly.
    void set_bit_position(std::uint64_t position);
    std::uint64_t get_bit_position() const { return position_; }

    // Throws unless this many bits are left. Call it before allocating for a count that was read.
    void require_bits(std::uint64_t count) const {
        if (count > size_ - position_) [[unlikely]]
            throw_end_();
    }

    // Does the same for a count of coded values. These may take no bits at all, so it allows a
    // million of them, and more only where the whole input has a bit for each.
    void require_plausible(std::uint64_t count) const;

private:
    static constexpr std::uint64_t window_size = 512;
    static constexpr std::uint64_t no_window = std::uint64_t{1} << 63;

    [[noreturn]] static void throw_end_();
    void fill_window_();
    std::uint64_t read_groups_(unsigned width, unsigned number_width);

    std::shared_ptr<Input_stream> input_;
    std::uint64_t size_;     // in bits
    std::uint64_t position_; // in bits
    std::uint64_t window_start_ = no_window;
    std::array<std::byte, window_size + 8> window_{}; // a word can be loaded at each of its bytes
};

} // namespace Vorl_runtimecore::Geocoding
