#pragma once

#include "core/common/byte_reader.h"
#include "core/geometry/model/byte_buffer.h"
#include "core/geometry/model/geometry_exception.h"

namespace Vorl_runtimecore::Geometry {

// How every binary reader reports bytes that make no sense.
[[noreturn]] inline void throw_corrupted_shape() {
    throw_invalid_argument_exception("c_corrupted_shape");
}

using Common::Packed_array;

// A Shape_reader reads the bytes of a stored geometry, and calls `throw_corrupted_shape` where they
// end too early.
class Shape_reader : public Common::Basic_byte_reader<throw_corrupted_shape> {
public:
    using Basic_byte_reader::Basic_byte_reader;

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
