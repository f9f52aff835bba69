#pragma once

#include "core/common/exception.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cstddef>
#include <cstdint>
#include <cstring>
#include <span>
#include <utility>

namespace Vorl_runtimecore::Common {

// A Packed_array reads numbers that lie side by side in a record, at any alignment and in either
// byte order.
template <class T>
class Packed_array {
public:
    Packed_array() = default;
    Packed_array(const std::byte* bytes, bool big_endian)
        : bytes_(bytes), big_endian_(big_endian) {}

    explicit operator bool() const { return bytes_; }

    T operator[](std::int64_t index) const {
        std::array<std::byte, sizeof(T)> value;
        std::memcpy(&value, bytes_ + index * sizeof(T), sizeof(T));
        if (big_endian_) [[unlikely]]
            std::reverse(value.begin(), value.end());
        return std::bit_cast<T>(value);
    }

    void copy(std::int64_t first, std::int64_t count, T* out) const {
        if (!big_endian_ && count > 0)
            std::memcpy(out, bytes_ + first * sizeof(T), count * sizeof(T));
        for (std::int64_t i = 0; big_endian_ && i < count; ++i)
            out[i] = (*this)[first + i];
    }

private:
    const std::byte* bytes_ = nullptr;
    bool big_endian_ = false;
};

// A Byte_reader walks through bytes that nobody vouches for. It is little-endian until told
// otherwise. A read that would reach beyond the bytes, or has a negative count, calls `fail`, which
// must throw the exception by which the format's reader reports damage.
template <void (*fail)()>
class Basic_byte_reader {
public:
    explicit Basic_byte_reader(std::span<const std::byte> bytes)
        : next_(bytes.data()), end_(bytes.data() + bytes.size()) {}

    void set_big_endian(bool big_endian) { big_endian_ = big_endian; }
    std::int64_t remaining() const { return end_ - next_; }

    std::span<const std::byte> take_bytes(std::int64_t count) {
        if (count < 0 || count > remaining()) [[unlikely]]
            fail();
        return {std::exchange(next_, next_ + count), static_cast<std::size_t>(count)};
    }

    // `count` groups of `width` numbers.
    template <class T>
    Packed_array<T> take(std::int32_t count, int width = 1) {
        return {take_bytes(std::int64_t{count} * width * std::int64_t{sizeof(T)}).data(),
                big_endian_};
    }

    template <class T>
    T read() {
        return take<T>(1)[0];
    }

    std::int32_t read_count() {
        const auto count = read<std::int32_t>();
        if (count < 0)
            fail();
        return count;
    }

    // Passes the next byte if it has this value.
    bool skip_byte(std::uint8_t value) {
        const bool found = next_ != end_ && *next_ == std::byte{value};
        next_ += found;
        return found;
    }

protected:
    const std::byte* next_;
    const std::byte* end_;

private:
    bool big_endian_ = false;
};

[[noreturn]] inline void throw_unexpected_end() {
    throw Out_of_range_exception("The data ends unexpectedly", Library::common);
}

// This is the reader of formats that have no exception of their own.
using Byte_reader = Basic_byte_reader<throw_unexpected_end>;

} // namespace Vorl_runtimecore::Common
