#pragma once

// From SQLite's description of the write-ahead log.

#include <cstdint>

namespace Vorl_runtimecore::Sqlite_files {

constexpr int log_header_size = 32;
constexpr int frame_header_size = 24;

inline std::uint32_t read_number(const unsigned char* bytes) {
    return std::uint32_t(bytes[0]) << 24 | bytes[1] << 16 | bytes[2] << 8 | bytes[3];
}

} // namespace Vorl_runtimecore::Sqlite_files
