#pragma once

#include "core/tile_storage/zip_archive.h"

#include <map>
#include <string_view>

namespace Vorl_runtimecore::Tile_storage {

// A tile package as the map reads it: a zip archive without a comment whose entries are all stored.
//
// Names ignore letter case and take '\' for '/'; of entries with one name the last counts. Between
// `open` and `close` any number of threads may use the reader.
class Uncompressed_zip_reader {
public:
    static std::shared_ptr<Uncompressed_zip_reader> create();

    // True at once when the reader is open already.
    bool open(const std::string& path);
    bool open(std::shared_ptr<const Stored_file> file);

    // The files that were handed out stay readable.
    void close();

    bool file_exists(std::string_view name) const;

    // Sorted, in lower case and with '/'.
    std::vector<std::string> filenames() const;

    // The folder of the first entry with this file name, in the same form; "" is the archive's
    // root.
    std::optional<std::string> find_folder_containing(std::string_view file_name) const;

    // Null when there is no such entry or it is damaged.
    std::shared_ptr<const Stored_file> open_file(std::string_view name) const;

    // `count` bytes of an entry from `offset`; -1 means up to its end.
    bool read(Bytes& bytes, std::string_view name, std::int64_t offset = 0,
              std::int64_t count = -1) const;

private:
    std::optional<Zip_archive> archive_;
    std::map<std::string, std::size_t> entry_numbers_;
};

} // namespace Vorl_runtimecore::Tile_storage
