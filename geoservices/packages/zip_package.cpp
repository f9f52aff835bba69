/*
 * Finds zip entries through a hash that the constructor fills once, from normalised name to place
 * in the archive's entry list; queries must normalise with the same entryKey() or they miss.
 */
#include "geoservices/packages/zip_package.h"

#include <QFile>

namespace GeoServices {

namespace {

// Maps\Site.JSON and maps/site.json give the same key.
QString entryKey(std::string_view name) {
    return QString::fromUtf8(name.data(), int(name.size())).toLower().replace('\\', '/');
}

} // namespace

std::shared_ptr<ZipPackage> ZipPackage::open(const QString& path) {
    auto archive = Storage::Zip_archive::open(
        Storage::Stored_file::open(QFile::encodeName(path).toStdString()));
    return archive ? std::make_shared<ZipPackage>(std::move(*archive)) : nullptr;
}

ZipPackage::ZipPackage(Storage::Zip_archive archive) : m_archive(std::move(archive)) {
    // When two names share a key, the later entry wins.
    for (std::size_t i = 0; i < m_archive.entries().size(); ++i)
        m_entryNumbers[entryKey(m_archive.entries()[i].name)] = i;
}

bool ZipPackage::file_exists(std::string_view name) const {
    return m_entryNumbers.contains(entryKey(name));
}

std::shared_ptr<const Storage::Stored_file> ZipPackage::open_file(std::string_view name) const {
    const auto found = m_entryNumbers.constFind(entryKey(name));
    if (found == m_entryNumbers.constEnd())
        return nullptr;
    return m_archive.open_entry(m_archive.entries()[*found]);
}

std::optional<QString> ZipPackage::folderContaining(const QString& fileName) const {
    for (const Storage::Zip_archive::Entry& entry : m_archive.entries()) {
        // The key is lower case, so fileName must be too: for conf.xml, A/B/Conf.xml gives a/b/.
        const QString name = entryKey(entry.name);
        if (name.section('/', -1) == fileName)
            return name.chopped(fileName.size());
    }
    return std::nullopt;
}

} // namespace GeoServices
