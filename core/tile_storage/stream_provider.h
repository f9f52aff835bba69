#pragma once

#include "core/tile_storage/uncompressed_zip_reader.h"

namespace Vorl_runtimecore::Tile_storage {

// Opens the files below some root by their relative names, for any number of threads.
class Stream_provider {
public:
    virtual ~Stream_provider() = default;

    virtual bool file_exists(std::string_view name) const = 0;

    // Null when the file is missing or cannot be read.
    virtual std::shared_ptr<const Stored_file> open_file(std::string_view name) const = 0;

    // The whole of a small file; see Stored_file::read_all.
    std::optional<Bytes> read_file(std::string_view name) const;
};

// The files of a tile cache: those of a folder, or of the folder in a tile package that holds
// "conf.xml". Copies share the open package.
class Tile_cache_stream_provider final : public Stream_provider {
public:
    Tile_cache_stream_provider() = default;

    // A path that ends in ".tpk" is a package, which is opened: Internal_error_exception when it is
    // no readable archive, File_exception when it holds no cache. Any other path is a folder, and
    // is not looked at yet.
    explicit Tile_cache_stream_provider(const std::string& path);

    // A package in `file`, with the same exceptions.
    explicit Tile_cache_stream_provider(std::shared_ptr<const Stored_file> file);

    bool file_exists(std::string_view name) const override;
    std::shared_ptr<const Stored_file> open_file(std::string_view name) const override;

    // The provider of a subfolder.
    std::shared_ptr<Tile_cache_stream_provider> append_path(std::string_view name) const;

    // "mapserver.json" and "thumbnail.png", wherever a package holds them. A folder has neither.
    std::optional<Bytes> read_service_description() const;
    std::optional<Bytes> read_thumbnail() const;

private:
    void open_package_(std::shared_ptr<const Stored_file> file);
    std::optional<Bytes> read_from_anywhere_(std::string_view file_name) const;

    std::string folder_; // on the disk, or inside the package
    std::shared_ptr<const Uncompressed_zip_reader> package_;
};

} // namespace Vorl_runtimecore::Tile_storage
