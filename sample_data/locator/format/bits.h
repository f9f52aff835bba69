#pragma once

#include <bit>
#include <cstdint>
#include <stdexcept>
#include <string>
#include <string_view>
#include <utility>

namespace Sample_data::Locator {

// Bits are a piece of a locator's file under construction. The least significant bit of a number
// comes first, and so does that of a byte.
class Bits {
public:
    void add(std::uint64_t value, int width = 1) {
        while (width > 0) {
            if (free_ == 0) {
                bytes_.push_back(0);
                free_ = 8;
            }
            const int taken = width < free_ ? width : free_;
            bytes_.back() = char(bytes_.back() | (value & ((1u << taken) - 1)) << (8 - free_));
            value >>= taken;
            width -= taken;
            free_ -= taken;
        }
    }

    // These throw std::length_error for a number that does not fit.
    void add_u8(std::uint64_t value) { add_checked(value, 8); }
    void add_u16(std::uint64_t value) { add_checked(value, 16); }
    void add_u32(std::uint64_t value) { add_checked(value, 32); }
    void add_u64(std::uint64_t value) { add(value, 64); }
    void add_i32(std::int32_t value) { add(std::uint32_t(value), 32); }
    void add_f32(float value) { add(std::bit_cast<std::uint32_t>(value), 32); }
    void add_f64(double value) { add(std::bit_cast<std::uint64_t>(value), 64); }

    // Adds groups of `width` bits, each followed by a bit that says whether another comes.
    void add_groups(std::uint64_t value, int width = 5) {
        do {
            add(value, width);
            value >>= width;
            add(value != 0);
        } while (value != 0);
    }

    // Begins a new byte.
    void add_bytes(std::string_view bytes) {
        bytes_.append(bytes);
        free_ = 0;
    }

    std::size_t size() const { return bytes_.size(); }
    const std::string& bytes() const { return bytes_; }

private:
    void add_checked(std::uint64_t value, int width) {
        if (value >> width)
            throw std::length_error("The locator is too large for its files.");
        add(value, width);
    }

    std::string bytes_;
    int free_ = 0; // in the last byte
};

} // namespace Sample_data::Locator
