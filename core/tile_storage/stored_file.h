#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <vector>

namespace Vorl_runtimecore::Tile_storage {

using Bytes = std::vector<std::uint8_t>;

// A read-only file of a tile cache: on the disk, inside an archive or in memory.
//
// Unlike a stream it has no position, so any number of threads may read at once, and a read at any
// place is one system call. Offsets may come straight from damaged files: they are all checked.
class Stored_file {
public:
    using Buffer = std::span<std::uint8_t>;

    // Null unless `path` is a regular file that can be read.
    static std::shared_ptr<const Stored_file> open(const std::string& path);

    static std::shared_ptr<const Stored_file> in_memory(Bytes bytes);

    // `length` bytes of `file` from `start`; null unless they all lie inside it.
    static std::shared_ptr<const Stored_file> window(std::shared_ptr<const Stored_file> file,
                                                     std::int64_t start, std::int64_t length);

    Stored_file(const Stored_file&) = delete;
    Stored_file& operator=(const Stored_file&) = delete;
    virtual ~Stored_file() = default;

    std::int64_t length() const { return length_; }

    bool holds(std::int64_t offset, std::int64_t count) const {
        return offset >= 0 && count >= 0 && offset <= length_ && count <= length_ - offset;
    }

    // Fills `first` from `offset` and `second` with what follows. False unless both were filled.
    [[nodiscard]] bool read(std::int64_t offset, Buffer first, Buffer second = {}) const;

    // Nothing when the range does not lie inside the file, which is checked before allocating.
    std::optional<Bytes> read_bytes(std::int64_t offset, std::int64_t count) const;

    // For the small files that describe a cache: nothing beyond 64 MiB.
    std::optional<Bytes> read_all() const;

protected:
    explicit Stored_file(std::int64_t length) : length_(length) {}

    // The range lies inside the file.
    virtual bool read_(std::int64_t offset, Buffer first, Buffer second) const = 0;

private:
    std::int64_t length_;
};

// The unsigned little-endian number in `width` bytes, at most 8, from `offset`.
inline std::uint64_t little_endian(std::span<const std::uint8_t> bytes, std::size_t offset,
                                   std::size_t width) {
    std::uint64_t value = 0;
    for (std::size_t i = 0; i < width; ++i)
        value |= std::uint64_t{bytes[offset + i]} << (8 * i);
    return value;
}

} // namespace Vorl_runtimecore::Tile_storage
