/*
 * Reads map tiles and their description from a package, which is either an archive or a folder
 * with the same files. open() picks the source of files, then reads the item information, the
 * configuration and the descriptive texts, in that order, and creates the tile reader in between,
 * as it needs the packet size. After that readTile() serves single tiles. m_files and m_path
 * together tell which package is open.
 */
#include "geoservices/packages/tile_package.h"

#include "core/tile_storage/cache_description.h"
#include "geoservices/utility.h"
#include "utility_qt/file_utility.h"

#include <QDebug>
#include <QDir>

namespace GeoServices {

namespace {

constexpr int maxPacketSize = 512;

// The files of a folder among other files.
class Subfolder final : public Storage::Stream_provider {
public:
    // The prefix is put directly before each name, so it must end with a slash.
    Subfolder(std::shared_ptr<const Stream_provider> files, const QString& prefix)
        : m_files(std::move(files)), m_prefix(prefix.toStdString()) {}

    bool file_exists(std::string_view name) const override {
        return m_files->file_exists(m_prefix + std::string(name));
    }
    std::shared_ptr<const Storage::Stored_file> open_file(std::string_view name) const override {
        return m_files->open_file(m_prefix + std::string(name));
    }

private:
    std::shared_ptr<const Stream_provider> m_files;
    std::string m_prefix;
};

// Copies the bytes, so the result does not depend on the source staying alive.
QByteArray toByteArray(const Storage::Bytes& bytes) {
    return {reinterpret_cast<const char*>(bytes.data()), int(bytes.size())};
}

// The first element down a path of names; null where it ends early.
QDomElement elementAt(const QDomNode& start, const QString& path) {
    // The child of a null node is null again, so a missing step needs no check of its own.
    QDomNode node = start;
    for (const QString& name : path.split('/'))
        node = node.firstChildElement(name);
    return node.toElement();
}

void fillIfEmpty(QString& text, const QVariant& fallback) {
    if (text.isEmpty())
        text = fallback.toString();
}

} // namespace

bool TilePackage::open(const QString& path) {
    // Opening the same path again reads nothing, so changes to the package on disk go unnoticed
    // until it is closed.
    if (m_files && path == m_path)
        return true;
    close();
    if (FileUtility::isRefusedToRead(path))
        return false;

    // Holds for folders, and for archives in which no conf.xml is found.
    QString cacheFolder = "v101/Layers/";
    if (const QFileInfo file(path); file.isDir()) {
        // The slash keeps a folder named like a package from being taken for an archive.
        m_files = std::make_shared<Storage::Tile_cache_stream_provider>(
            QFile::encodeName(path + '/').toStdString());
    } else if (!file.isFile()) {
        qWarning() << Q_FUNC_INFO << "Not a file:" << path;
        return false;
    } else if (const auto zip = ZipPackage::open(path)) {
        m_files = zip;
        cacheFolder = zip->folderContaining("conf.xml").value_or(cacheFolder);
    } else {
        qWarning() << Q_FUNC_INFO << "Unable to open package:" << path;
        return false;
    }
    // Set before the reading starts, as the methods below use it for their messages and for
    // finding the side file.
    m_path = path;

    const bool hasItemInfo = readItemInfo();
    // Without item information the configuration is not tried, and the flag picks the matching
    // message.
    if (!hasItemInfo || !readConfiguration(cacheFolder)) {
        qWarning() << Q_FUNC_INFO
                   << (hasItemInfo ? "Unable to read configuration" : "Unable to read iteminfo")
                   << path;
        // m_files and m_path are set by now, so without this the next open() of the same path
        // would take the package for an open one.
        close();
        return false;
    }
    m_tiles = std::make_unique<Storage::Tile_reader>(
        std::make_shared<Subfolder>(m_files, cacheFolder + "_alllayers/"),
        m_description.packetSize);
    // Its texts are optional, so nothing that is absent there makes open() fail.
    readMetaData();
    qCDebug(PACKAGES) << Q_FUNC_INFO << "storageFormat:" << m_description.storageFormat
                      << "tileFormat:" << m_description.tileFormat
                      << "packetSize:" << m_description.packetSize;
    return true;
}

// A closed package, a missing file and an empty one all give an empty array; callers cannot tell
// them apart.
QByteArray TilePackage::readFile(const QString& name) const {
    const auto bytes = m_files ? m_files->read_file(name.toStdString()) : std::nullopt;
    return bytes ? toByteArray(*bytes) : QByteArray();
}

// Looks beside the package, not in it. baseName() ends at the first dot, so "town.v2.zip" with the
// suffix ".iteminfo" leads to "town.iteminfo".
QVariantMap TilePackage::readSideFile(const QFileInfo& package, const QString& suffix) {
    return Utility::readJson(package.dir().filePath(package.baseName() + suffix));
}

bool TilePackage::readItemInfo() {
    const QDomDocument document = Utility::parseXml(readFile("vorlinfo/iteminfo.xml"));
    if (document.isNull()) {
        qCDebug(PACKAGES) << Q_FUNC_INFO << "Null XML content:" << m_path;
        return false;
    }
    const QDomElement extent = elementAt(document, "VORL_ItemInformation/extent");
    const auto bound = [&](const char* name) { return elementAt(extent, name).text().toDouble(); };
    // The corners are top left and bottom right, each with its latitude first. A bound that is
    // missing or not a number counts as 0.
    m_description.extent = QGeoRectangle(QGeoCoordinate(bound("ymax"), bound("xmin")),
                                         QGeoCoordinate(bound("ymin"), bound("xmax")));
    return true;
}

bool TilePackage::readConfiguration(const QString& cacheFolder) {
    const QByteArray bytes = readFile(cacheFolder + "conf.xml");
    // A configuration that is too long is not parsed; the null document makes it fail like an
    // unreadable one.
    const QDomDocument document =
        bytes.size() <= Storage::longest_description ? Utility::parseXml(bytes) : QDomDocument();
    if (document.isNull()) {
        qCDebug(PACKAGES) << Q_FUNC_INFO << "Null XML content:" << m_path;
        return false;
    }
    const QDomElement cache = elementAt(document, "CacheInfo");
    const auto text = [&](const char* path) { return elementAt(cache, path).text(); };
    Description& package = m_description;
    package.wkid = text("TileCacheInfo/SpatialReference/WKID").toInt();
    package.wkt = text("TileCacheInfo/SpatialReference/WKT");
    package.tileCols = text("TileCacheInfo/TileCols").toInt();
    package.tileRows = text("TileCacheInfo/TileRows").toInt();
    // The levels may come in any order, as minLevel can only fall and maxLevel only rise from the
    // values they start with. A level without a readable LevelID counts as 0.
    for (QDomElement level = elementAt(cache, "TileCacheInfo/LODInfos/LODInfo"); !level.isNull();
         level = level.nextSiblingElement("LODInfo")) {
        const int id = elementAt(level, "LevelID").text().toInt();
        package.minLevel = std::min(package.minLevel, id);
        package.maxLevel = std::max(package.maxLevel, id);
    }
    package.tileFormat = text("TileImageInfo/CacheTileFormat");
    package.storageFormat = text("CacheStorageInfo/StorageFormat");
    package.packetSize = text("CacheStorageInfo/PacketSize").toInt();
    // A missing or unreadable packet size has become 0 and is refused here, before a tile reader
    // is made with it. 1 and 512 pass, 513 does not.
    return package.packetSize >= 1 && package.packetSize <= maxPacketSize;
}

// Needs m_files and m_path. The side file goes first, the texts inside the package only fill what
// it leaves empty; author and comments come from the package alone.
void TilePackage::readMetaData() {
    const QFileInfo file(m_path);
    const QVariantMap item = readSideFile(file, ".iteminfo");
    const QVariantMap contents =
        Utility::parseJson(readFile("servicedescriptions/mapserver/mapserver.json"))
            .value("contents")
            .toMap();
    const QVariantMap document = contents.value("documentInfo").toMap();

    Description& package = m_description;
    package.title = item.value("title").toString();
    package.description = item.value("description").toString();
    package.copyrightText = item.value("accessInformation").toString();
    package.author = document.value("Author").toString();
    package.comments = document.value("Comments").toString();
    fillIfEmpty(package.title, document.value("Title"));
    // The last resort, so a package without any title is shown by its file name. It has to follow
    // the other fallback, which would otherwise never apply.
    fillIfEmpty(package.title, file.fileName());
    fillIfEmpty(package.description, contents.value("description"));
    fillIfEmpty(package.copyrightText, contents.value("copyrightText"));
    qCDebug(PACKAGES) << Q_FUNC_INFO << "title:" << package.title
                      << "\ndescription:" << package.description
                      << "\ncopyrightText:" << package.copyrightText;
}

// Has three outcomes: the bytes of the tile, the null tile where the package leaves the tile out
// on purpose, or an empty array with a logged error. A package that is not open ends in the last
// one.
QByteArray TilePackage::readTile(int level, int row, int column) {
    Storage::Bytes bytes;
    if (m_tiles && m_tiles->get_tile(bytes, level, row, column))
        return toByteArray(bytes);
    if (m_tiles && m_tiles->is_left_out(level, row, column))
        return nullTile();
    // Only chooses the message: a damaged bundle is named in it, otherwise the log has just the
    // package.
    if (const auto bundle = m_tiles ? m_tiles->damaged_bundle_of(level, row, column) : std::nullopt)
        qCritical() << Q_FUNC_INFO << "Error getting length: Level" << level << "Row" << row
                    << "Col" << column << "in" << m_path + '/' + QString::fromStdString(*bundle);
    else
        qCritical() << Q_FUNC_INFO << "Error opening bundle: Level" << level << "Row" << row
                    << "Col" << column << "in" << m_path;
    return {};
}

// Read at the first call and kept until the program ends, so the reference stays valid.
const QByteArray& TilePackage::nullTile() {
    static const QByteArray bytes = Utility::readFile(":/Kartix/NullTile.png");
    return bytes;
}

// Kept like the null tile. readTile() does not return it: a failure there is an empty array, and
// the caller chooses what to show.
const QByteArray& TilePackage::errorTile() {
    static const QByteArray bytes = Utility::readFile(":/Kartix/ErrorTile.png");
    return bytes;
}

} // namespace GeoServices
