#pragma once

#include <bit>
#include <cstdint>
#include <stdexcept>
#include <string>
#include <utility>
#include <vector>

namespace Sample_data::Network {

// Bytes are a piece of an index file under construction. Numbers are little-endian.
struct Bytes : std::string {
    template <class Number>
    void add(Number value) {
        static_assert(std::endian::native == std::endian::little);
        append(reinterpret_cast<const char*>(&value), sizeof value);
    }

    template <class Integer>
    void add_int32(Integer value) {
        if (!std::in_range<std::int32_t>(value))
            throw std::length_error("The network is too large for an index.");
        add(std::int32_t(value));
    }

    // One to four bytes, the most significant first; the leading ones of the first count the rest.
    void add_varint(std::uint32_t value) {
        if (value >> 29)
            throw std::length_error("The network is too large for an index.");
        constexpr std::uint32_t marks[] = {0, 0x8000, 0xC00000, 0xE0000000};
        const int more = (value >> 7 != 0) + (value >> 14 != 0) + (value >> 21 != 0);
        for (int byte = more; byte >= 0; --byte)
            push_back(char((value | marks[more]) >> 8 * byte));
    }
};

// A Bit_writer appends bits, the least significant of each byte first. It begins a new byte.
class Bit_writer {
public:
    explicit Bit_writer(Bytes& bytes) : bytes_(bytes) {}

    void add(unsigned value, int width = 1) {
        for (int bit = 0; bit < width; ++bit, --free_) {
            if (free_ == 0) {
                bytes_.push_back(0);
                free_ = 8;
            }
            bytes_.back() = char(bytes_.back() | (value >> bit & 1) << (8 - free_));
        }
    }

    int get_free_bits() const { return free_; }

private:
    Bytes& bytes_;
    int free_ = 0;
};

} // namespace Sample_data::Network
