#pragma once

#include "core/tile_storage/stored_file.h"

namespace Vorl_runtimecore::Tile_storage {

// The directory of a zip archive, zip64 included, and its entries as files that can be read at any
// place. Checksums are not verified. Any number of threads may use one.
class Zip_archive {
public:
    static constexpr int method_stored = 0;
    static constexpr int method_deflated = 8;

    struct Entry {
        std::string name; // as written
        int method = method_stored;
        bool encrypted = false;
        std::int64_t size = 0;
        std::int64_t compressed_size = 0;
        std::int64_t local_header_offset = 0;
    };

    // Nothing for a null file, one that is no archive, and a damaged directory.
    static std::optional<Zip_archive> open(std::shared_ptr<const Stored_file> file);

    // In the order of the directory.
    const std::vector<Entry>& entries() const { return entries_; }

    bool has_comment() const { return has_comment_; }

    // Null when the entry is damaged, encrypted, or neither stored nor deflated. The file keeps the
    // archive's file open. A stored entry is as fast as a file of its own; a deflated one inflates
    // up to the place wanted, from its start when that lies behind the last read.
    std::shared_ptr<const Stored_file> open_entry(const Entry& entry) const;

private:
    Zip_archive() = default;

    std::shared_ptr<const Stored_file> file_;
    std::vector<Entry> entries_;
    bool has_comment_ = false;
};

} // namespace Vorl_runtimecore::Tile_storage
