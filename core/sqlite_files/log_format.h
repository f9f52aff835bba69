#pragma once

// From SQLite's description of the write-ahead log.

#include <cstddef>
#include <cstdint>

namespace Vorl_runtimecore::Sqlite_files {

constexpr int log_header_size = 32;
constexpr int frame_header_size = 24;

inline std::uint32_t read_number(const unsigned char* bytes) {
    return std::uint32_t(bytes[0]) << 24 | bytes[1] << 16 | bytes[2] << 8 | bytes[3];
}

inline void write_number(std::uint32_t number, unsigned char* bytes) {
    for (int i = 0; i < 4; ++i)
        bytes[i] = static_cast<unsigned char>(number >> (24 - 8 * i));
}

// Two sums, which go on from each part of a log to the next.
class Log_checksum {
public:
    // The header tells the order of the bytes that are summed up.
    explicit Log_checksum(const unsigned char* log_header)
        : is_big_endian_(read_number(log_header) & 1) {}

    void add(const unsigned char* bytes, std::size_t count) {
        for (std::size_t i = 0; i + 8 <= count; i += 8) {
            first_ += word_(bytes + i) + second_;
            second_ += word_(bytes + i + 4) + first_;
        }
    }
    bool is_at(const unsigned char* bytes) const {
        return first_ == read_number(bytes) && second_ == read_number(bytes + 4);
    }
    void read(const unsigned char* bytes) {
        first_ = read_number(bytes);
        second_ = read_number(bytes + 4);
    }
    void write(unsigned char* bytes) const {
        write_number(first_, bytes);
        write_number(second_, bytes + 4);
    }

private:
    std::uint32_t word_(const unsigned char* bytes) const {
        const std::uint32_t word = read_number(bytes);
        return is_big_endian_ ? word : __builtin_bswap32(word);
    }

    const bool is_big_endian_;
    std::uint32_t first_ = 0, second_ = 0;
};

} // namespace Vorl_runtimecore::Sqlite_files
