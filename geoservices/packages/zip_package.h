#pragma once

#include "core/tile_storage/stream_provider.h"

#include <QHash>
#include <QString>

namespace GeoServices {

namespace Storage = Vorl_runtimecore::Tile_storage;

// The files of a zip archive by name, whatever the case of its letters. Unlike the map's own
// reader it takes deflated entries too.
class ZipPackage final : public Storage::Stream_provider {
public:
    // Null for what is no readable archive.
    static std::shared_ptr<ZipPackage> open(const QString& path);
    explicit ZipPackage(Storage::Zip_archive archive);

    bool file_exists(std::string_view name) const override;
    std::shared_ptr<const Storage::Stored_file> open_file(std::string_view name) const override;

    // With a closing slash, or empty for the root; nothing when no entry has that file name.
    std::optional<QString> folderContaining(const QString& fileName) const;

private:
    Storage::Zip_archive m_archive;
    QHash<QString, std::size_t> m_entryNumbers;
};

} // namespace GeoServices
