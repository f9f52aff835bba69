#pragma once

#include "core/geometry/model/byte_buffer.h"
#include "core/geometry/model/geometry_exception.h"

namespace Vorl_runtimecore::Geometry {

// How every binary reader reports bytes that make no sense.
[[noreturn]] inline void throw_corrupted_shape() {
    throw_invalid_argument_exception("c_corrupted_shape");
}

// Numbers side by side in a record, at any alignment and in either byte order.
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

// Walks through bytes that nobody vouches for. Whatever would reach beyond them, or has a negative
// count, calls `throw_corrupted_shape`. Little-endian until told otherwise.
class Byte_reader {
public:
    explicit Byte_reader(std::span<const std::byte> bytes)
        : next_(bytes.data()), end_(bytes.data() + bytes.size()) {}

    void set_big_endian(bool big_endian) { big_endian_ = big_endian; }
    std::int64_t remaining() const { return end_ - next_; }

    std::span<const std::byte> take_bytes(std::int64_t count) {
        if (count < 0 || count > remaining()) [[unlikely]]
            throw_corrupted_shape();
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
            throw_corrupted_shape();
        return count;
    }

    // An integer in the code of `VLInt64`.
    std::int64_t read_VLInt() {
        constexpr std::uint64_t continuation_bits = 0x8080808080808080;
        std::uint64_t word = continuation_bits;
        if (remaining() >= 8) [[likely]]
            std::memcpy(&word, next_, 8);
        const std::uint64_t last_bytes = ~word & continuation_bits;
        if (last_bytes == 0) [[unlikely]]
            return read_VLInt_bytewise_();

        // Lengths vary at random from one code to the next, so this takes no branch on them: it
        // cuts the word behind the code and closes the gaps between its groups of seven bits.
        next_ += std::countr_zero(last_bytes) / 8 + 1;
        word &= last_bytes ^ (last_bytes - 1);
        word = (word & 0x007F007F007F007F) | (word & 0x7F007F007F007F00) >> 1;
        word = (word & 0x00003FFF00003FFF) | (word & 0x3FFF00003FFF0000) >> 2;
        word = (word & 0x000000000FFFFFFF) | (word & 0x0FFFFFFF00000000) >> 4;
        return with_sign_((word & 0x3F) | (word >> 7 << 6), word);
    }

    // Passes the next byte if it has this value.
    bool skip_byte(std::uint8_t value) {
        const bool found = next_ != end_ && *next_ == std::byte{value};
        next_ += found;
        return found;
    }

private:
    static std::int64_t with_sign_(std::uint64_t magnitude, std::uint64_t first_byte) {
        const std::uint64_t negative = first_byte >> 6 & 1;
        return static_cast<std::int64_t>((magnitude ^ (0 - negative)) + negative);
    }

    std::int64_t read_VLInt_bytewise_() {
        const auto first = read<std::uint8_t>();
        std::uint64_t magnitude = first & 0x3F;
        std::uint8_t byte = first;
        for (int shift = 6; byte & 0x80; shift += 7) {
            if (shift > 62)
                throw_corrupted_shape();
            byte = read<std::uint8_t>();
            magnitude |= std::uint64_t{byte & 0x7Fu} << shift;
        }
        return with_sign_(magnitude, first);
    }

    const std::byte* next_;
    const std::byte* end_;
    bool big_endian_ = false;
};

// Fills a buffer from front to back, in its byte order. The caller has seen to its size.
class Byte_writer {
public:
    Byte_writer(Byte_buffer& buffer, std::int64_t offset) : buffer_(buffer), offset_(offset) {}

    Byte_buffer& buffer() const { return buffer_; }

    // Leaves room for that many bytes and returns where it begins.
    std::int64_t advance(std::int64_t count) { return std::exchange(offset_, offset_ + count); }

    void add_byte(std::int8_t value) { buffer_.write_byte(advance(1), value); }
    void add_int32(std::int64_t value) {
        buffer_.write_int32(advance(4), static_cast<std::int32_t>(value));
    }
    void add_double(double value) { buffer_.write_double(advance(8), value); }

private:
    Byte_buffer& buffer_;
    std::int64_t offset_;
};

} // namespace Vorl_runtimecore::Geometry
