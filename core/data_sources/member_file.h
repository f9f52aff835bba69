#pragma once

#include "core/common/byte_reader.h"
#include "core/common/stream.h"

#include <optional>

namespace Vorl_runtimecore::Data_sources::Shape_file {

using Bytes = std::span<const std::byte>;

// The path of the file beside `path` that has the same stem and this extension, such as "dbf", in
// whatever letter case. Nothing if there is none.
std::optional<std::string> find_sibling(const std::string& path, std::string_view extension);

// The start of a small text file beside `path`, without white space around it; empty without one.
std::string read_sibling_text(const std::string& path, std::string_view extension);

template <class T>
T little_endian(Bytes bytes, std::size_t offset) {
    return Common::Packed_array<T>(bytes.subspan(offset, sizeof(T)).data(), false)[0];
}

template <class T>
T big_endian(Bytes bytes, std::size_t offset) {
    return Common::Packed_array<T>(bytes.subspan(offset, sizeof(T)).data(), true)[0];
}

// A Member_file is one of the files of a shapefile, read piece by piece.
class Member_file {
public:
    explicit Member_file(const std::string& path) : stream_(path, Common::File_stream::mode_read) {}

    // Negative if it could not be opened.
    std::int64_t size() const { return stream_.length(); }

    // Good until the next call; reading the same piece again costs nothing. Nothing unless the file
    // holds all of it.
    std::optional<Bytes> read(std::int64_t offset, std::int64_t count);

private:
    Common::File_stream stream_;
    std::vector<std::byte> window_;
    std::int64_t window_offset_ = 0;
};

} // namespace Vorl_runtimecore::Data_sources::Shape_file
