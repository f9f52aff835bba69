/*
 * Serves the entries of an all-stored zip archive by name. Opening checks the archive and fills a
 * map from standardised names to entry numbers; lookups standardise the wanted name likewise and
 * go through that number to the archive, which hands out the file. The map and the archive are
 * filled and emptied together.
 */
#include "core/tile_storage/uncompressed_zip_reader.h"

#include "core/common/ascii.h"

#include <algorithm>

namespace Vorl_runtimecore::Tile_storage {

namespace {

std::string standardise_filename(std::string_view name) {
    std::string standard = Common::Ascii::to_lower(name);
    std::ranges::replace(standard, '\\', '/');
    return standard;
}

} // namespace

std::shared_ptr<Uncompressed_zip_reader> Uncompressed_zip_reader::create() {
    return std::make_shared<Uncompressed_zip_reader>();
}

bool Uncompressed_zip_reader::open(const std::string& path) {
    return archive_ || open(Stored_file::open(path));
}

bool Uncompressed_zip_reader::open(std::shared_ptr<const Stored_file> file) {
    if (archive_)
        return true;
    auto archive = Zip_archive::open(std::move(file));
    const auto is_stored = [](const auto& e) { return e.method == Zip_archive::method_stored; };
    // `archive` must be tested first, as the other two tests dereference it. An archive without
    // entries passes.
    if (!archive || archive->has_comment() || !std::ranges::all_of(archive->entries(), is_stored))
        return false;
    for (std::size_t i = 0; i < archive->entries().size(); ++i) {
        // Numbers rise, so assignment lets a later duplicate win: "A\b.png" at 0 and "a/B.PNG" at
        // 3 leave "a/b.png" with 3.
        if (const std::string& name = archive->entries()[i].name; !name.empty())
            entry_numbers_[standardise_filename(name)] = i;
    }
    archive_ = std::move(archive);
    return true;
}

// Both must go: a number left behind would make `open_file` dereference an empty `archive_`.
void Uncompressed_zip_reader::close() {
    archive_.reset();
    entry_numbers_.clear();
}

bool Uncompressed_zip_reader::file_exists(std::string_view name) const {
    return entry_numbers_.contains(standardise_filename(name));
}

std::vector<std::string> Uncompressed_zip_reader::filenames() const {
    std::vector<std::string> names;
    for (const auto& [name, number] : entry_numbers_)
        names.push_back(name);
    return names;
}

std::optional<std::string>
Uncompressed_zip_reader::find_folder_containing(std::string_view file_name) const {
    // The slash keeps "myconf.xml" from matching "conf.xml". "v101/p12/conf.xml" has 17 characters
    // and the ending 9, which leaves "v101/p12". The map's order decides, so "a/conf.xml" comes
    // before "conf.xml" in the root.
    const std::string ending = '/' + std::string(file_name);
    for (const auto& [name, number] : entry_numbers_) {
        if (name == file_name)
            return "";
        if (name.ends_with(ending))
            return name.substr(0, name.size() - ending.size());
    }
    return std::nullopt;
}

std::shared_ptr<const Stored_file> Uncompressed_zip_reader::open_file(std::string_view name) const {
    const auto found = entry_numbers_.find(standardise_filename(name));
    if (found == entry_numbers_.end())
        return nullptr;
    return archive_->open_entry(archive_->entries()[found->second]);
}

bool Uncompressed_zip_reader::read(Bytes& bytes, std::string_view name, std::int64_t offset,
                                   std::int64_t count) const {
    const auto file = open_file(name);
    if (!file || offset < 0)
        return false;
    auto read = file->read_bytes(offset, count == -1 ? file->length() - offset : count);
    // `bytes` keeps its old content when the read fails.
    if (read)
        bytes = std::move(*read);
    return read.has_value();
}

} // namespace Vorl_runtimecore::Tile_storage
