/*
 * Resolves relative names against one root, which is either a folder on disk or a folder inside an
 * open zip package, and opens what it finds there. package_ decides between the two: while it is
 * null, names go to the file system. Both ways to a package end in open_package_, which sets
 * folder_ and package_ only once its two checks have passed.
 */
#include "core/tile_storage/stream_provider.h"

#include "core/common/ascii.h"
#include "core/common/exception.h"
#include "core/common/stream.h"

namespace Vorl_runtimecore::Tile_storage {

using Common::File_stream;

std::optional<Bytes> Stream_provider::read_file(std::string_view name) const {
    const auto file = open_file(name);
    return file ? file->read_all() : std::nullopt;
}

Tile_cache_stream_provider::Tile_cache_stream_provider(const std::string& path) {
    constexpr std::string_view extension = ".tpk";
    // A path of nothing but ".tpk" has no base name and counts as a folder.
    if (path.size() > extension.size() && Common::Ascii::ends_with_ignoring_case(path, extension))
        open_package_(Stored_file::open(path));
    else
        folder_ = path;
}

Tile_cache_stream_provider::Tile_cache_stream_provider(std::shared_ptr<const Stored_file> file) {
    open_package_(std::move(file));
}

void Tile_cache_stream_provider::open_package_(std::shared_ptr<const Stored_file> file) {
    const auto package = Uncompressed_zip_reader::create();
    if (!package->open(std::move(file))) {
        throw Common::Internal_error_exception(
            "Failed to open file. May not be a valid tile package.", Common::Library::map_renderer);
    }
    // The optional is tested, not the string, because the configuration may lie at the root of the
    // archive.
    const auto folder = package->find_folder_containing("conf.xml");
    if (!folder) {
        throw Common::File_exception("File is not a valid tile package",
                                     Common::Library::map_renderer);
    }
    folder_ = *folder;
    package_ = package;
}

bool Tile_cache_stream_provider::file_exists(std::string_view name) const {
    const std::string path = File_stream::combine_path(folder_, name);
    return package_ ? package_->file_exists(path) : Stored_file::open(path) != nullptr;
}

std::shared_ptr<const Stored_file>
Tile_cache_stream_provider::open_file(std::string_view name) const {
    const std::string path = File_stream::combine_path(folder_, name);
    return package_ ? package_->open_file(path) : Stored_file::open(path);
}

std::shared_ptr<Tile_cache_stream_provider>
Tile_cache_stream_provider::append_path(std::string_view name) const {
    // The copy shares the open archive, so nothing is read again. Whether the subfolder exists
    // shows only when a file is asked for.
    auto provider = std::make_shared<Tile_cache_stream_provider>(*this);
    provider->folder_ = File_stream::combine_path(folder_, name);
    return provider;
}

std::optional<Bytes> Tile_cache_stream_provider::read_service_description() const {
    return read_from_anywhere_("mapserver.json");
}

std::optional<Bytes> Tile_cache_stream_provider::read_thumbnail() const {
    return read_from_anywhere_("thumbnail.png");
}

std::optional<Bytes>
Tile_cache_stream_provider::read_from_anywhere_(std::string_view file_name) const {
    // The search covers the whole archive and ignores folder_, so providers made by append_path
    // give the same answer. Without a package the function returns before package_ is
    // dereferenced.
    const auto folder = package_ ? package_->find_folder_containing(file_name) : std::nullopt;
    if (!folder)
        return std::nullopt;
    const auto file = package_->open_file(File_stream::combine_path(*folder, file_name));
    return file ? file->read_all() : std::nullopt;
}

} // namespace Vorl_runtimecore::Tile_storage
