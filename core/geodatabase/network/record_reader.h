#pragma once

#include "core/geodatabase/network/file_sections.h"

namespace Vorl_runtimecore::Geodatabase::Memory_mapped_network_index {

// A Record_reader walks through the bytes of adjacency, turn and edge chain records, and throws
// Transportation_network_corrupt_exception at their end.
class Record_reader {
public:
    Record_reader(Bytes bytes, const char* operation)
        : next_(bytes.data()), end_(bytes.data() + bytes.size()), operation_(operation) {}

    bool at_end() const { return next_ == end_; }

    const std::uint8_t* take(std::int64_t count) {
        if (count > end_ - next_) [[unlikely]]
            throw_corrupt_index(operation_);
        next_ += count;
        return next_ - count;
    }

    std::uint8_t read_byte() { return *take(1); }

    // One to four bytes, the highest first; the leading ones of the first say how many follow.
    [[gnu::always_inline]] std::int32_t read_varint() {
        const std::int32_t first = read_byte();
        if (first < 0x80)
            return first;
        if (first < 0xC0)
            return (first & 0x3F) << 8 | read_byte();
        const std::uint8_t* two = take(2);
        const std::int32_t value = (first & 0x1F) << 16 | two[0] << 8 | two[1];
        return first < 0xE0 ? value : value << 8 | read_byte();
    }

private:
    const std::uint8_t* next_;
    const std::uint8_t* end_;
    const char* operation_;
};

// A list of ids stores its largest as it is, and each other one as its distance from that.
constexpr std::int32_t from_max_delta(std::int32_t stored, std::int32_t largest) {
    return stored < largest ? largest - stored : largest;
}

} // namespace Vorl_runtimecore::Geodatabase::Memory_mapped_network_index
