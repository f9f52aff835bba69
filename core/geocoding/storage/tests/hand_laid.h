#pragma once

#include "core/geocoding/storage/bit_stream.h"

#include <initializer_list>
#include <string_view>
#include <vector>

namespace Vorl_runtimecore::Geocoding {

// Bits lays out test input field by field, the lowest bit first.
class Bits {
public:
    Bits& put(std::uint64_t value, unsigned width) {
        for (unsigned i = 0; i < width; ++i, ++count_) {
            bytes.resize(count_ / 8 + 1);
            bytes.back() |= static_cast<char>((value >> i & 1) << count_ % 8);
        }
        return *this;
    }
    Bits& words(std::initializer_list<std::uint32_t> values) {
        for (const std::uint32_t value : values)
            put(value, 32);
        return *this;
    }
    Bits& reals(std::initializer_list<double> values) {
        for (const double value : values)
            put(std::bit_cast<std::uint64_t>(value), 64);
        return *this;
    }
    Bits& text(std::string_view characters, unsigned width = 8) {
        for (const char character : characters)
            put(character, width);
        return *this;
    }

    // A number of one group, and a string of "0" and "1" in the order of reading.
    Bits& group(unsigned value, unsigned width = 5) { return put(value, width).put(0, 1); }
    Bits& flags(std::string_view digits) { return text(digits, 1); }

    Bits& at(std::size_t byte) {
        bytes.resize(byte);
        count_ = 8 * byte;
        return *this;
    }

    // Starts a sequence that needs no real code: its base is 0, and its two leaves are the even and
    // the odd symbol of the full length, whose leading bit falls off the 32-bit value.
    Bits& raw_sequence(bool version_0) {
        flags("001").group(0).flags("01");
        version_0 ? words({2, 8}) : group(2).group(8);
        return put(1, 2).put(2, 2).put(128, 8).put(129, 8);
    }
    Bits& raw_values(const std::vector<std::uint32_t>& values) {
        for (const std::uint32_t value : values)
            put(value, 32);
        return *this;
    }
    Bits& array(const std::vector<std::uint32_t>& values) {
        return group(values.size(), 7).raw_sequence(true).raw_values(values);
    }

    // A storage of one block, which takes 48 bytes before the block begins.
    Bits& storage_head(std::uint32_t size) {
        const std::size_t base = bytes.size();
        return at(base).words({12, size, size}).array({48}).at(base + 48);
    }
    Bits& storage(const std::vector<std::uint32_t>& values) {
        return storage_head(values.size()).array(values);
    }

    // These read `bytes`, which must outlive them.
    std::shared_ptr<Input_stream> file() const {
        return std::make_shared<Plain_file>(std::make_unique<Common::Memory_stream>(
            static_cast<const void*>(bytes.data()), std::ssize(bytes)));
    }
    std::shared_ptr<Bit_stream> stream() const { return std::make_shared<Bit_stream>(file()); }

    std::string bytes;

private:
    std::size_t count_ = 0;
};

} // namespace Vorl_runtimecore::Geocoding
