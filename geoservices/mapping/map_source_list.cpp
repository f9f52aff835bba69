/*
 * Builds the provider's list of maps, all within the constructor. The flags and the filter extent
 * are set first, because adding a source consults them; then come the built-in sources and those
 * of the parameters. addMapSource makes each entry a network source, a package or a folder to
 * search for packages. What is accepted ends in add, which refuses duplicates and maps outside the
 * filter. The list owns its sources, and the lookups hand out plain pointers to them.
 */
#include "geoservices/mapping/map_source_list.h"

#include "geoservices/utility.h"
#include "utility_qt/folder_walk.h"
#include "utility_qt/json_utility.h"
#include "utility_qt/secret_utility.h"

#include <QDebug>
#include <QDir>
#include <QGeoCircle>

namespace GeoServices {

MapSourceList::MapSourceList(const QVariantMap& parameters)
    : m_debug(parameters.value("Kartix.debug").toBool()) {
    // Logging categories are handed out as const, hence the cast. The change holds for the whole
    // process, not just for this list.
    if (m_debug)
        const_cast<QLoggingCategory&>(PACKAGES()).setEnabled(QtDebugMsg, true);
    const auto parameter = [&](const char* name, const QVariant& absent = {}) {
        return parameters.value(QString("Kartix.mapping.mapTypes.") + name, absent);
    };
    const QString mode = parameter("filter.mode", "any").toString().toLower();
    // Words are searched for, so "offline,online" allows both kinds, as "any" does. A mode with
    // none of the three words allows no source at all.
    m_offlineEnabled = mode.contains("offline") || mode.contains("any");
    m_onlineEnabled = mode.contains("online") || mode.contains("any");

    // The value is asked for by the type it holds. Without the parameter the last branch passes an
    // invalid shape, which setFilterExtent ignores, and nothing is filtered.
    const QVariant shape = parameter("filter.extent");
    if (shape.userType() == qMetaTypeId<QGeoRectangle>())
        setFilterExtent(shape.value<QGeoRectangle>());
    else if (shape.userType() == qMetaTypeId<QGeoCircle>())
        setFilterExtent(shape.value<QGeoCircle>());
    else
        setFilterExtent(shape.value<QGeoShape>());
    if (m_debug) {
        qDebug() << Q_FUNC_INFO << "filterExtent:" << m_filterExtent.toString()
                 << "valid:" << m_filterExtent.isValid() << "empty:" << m_filterExtent.isEmpty();
    }

    // These come first, so a source in the parameters with the same URL is the one refused as a
    // duplicate.
    if (parameter("append", true).toBool())
        addInternalMapSources();
    const QVariant sources = JsonUtility::unwrapped(parameter("mapSources"));
    const QVariantList entries = sources.toList();
    // toList answers with an empty list for anything that is no list, such as a single object. The
    // last test keeps a list that really is empty from being reported.
    if (entries.isEmpty() && !sources.isNull() && sources != QVariantList())
        qWarning() << "Kartix.mapping.mapTypes.mapSources is no list of objects with a url:"
                   << SecretUtility::masked({}, sources);
    addMapSources(entries);
}

MapSource* MapSourceList::mapSource(int mapId) const {
    const auto found = std::ranges::find(m_mapSources, mapId, &MapSource::mapId);
    return found == m_mapSources.end() ? nullptr : found->get();
}

MapSource* MapSourceList::mapSource(const QString& url) const {
    const auto found = std::ranges::find_if(m_mapSources, [&](const auto& source) {
        // As add looks for duplicates with this, URLs that differ only in case count as one
        // source.
        return source->entry().url.compare(url, Qt::CaseInsensitive) == 0;
    });
    return found == m_mapSources.end() ? nullptr : found->get();
}

void MapSourceList::setFilterExtent(const QGeoShape& shape) {
    // An unusable shape leaves the filter as it is.
    if (!shape.isValid() || shape.isEmpty())
        return;
    // A circle is widened to the rectangle around it, so a map that only touches a corner of that
    // still passes.
    if (shape.type() == QGeoShape::RectangleType || shape.type() == QGeoShape::CircleType)
        m_filterExtent = shape.boundingGeoRectangle();
    else
        qDebug() << Q_FUNC_INFO << "Unknown filter extent type:" << shape;
}

void MapSourceList::addInternalMapSources() {
    // If this cannot be read, the lookups below find nothing and no source is added.
    const QJsonObject configuration = Utility::readJsonObject(":/Kartix/config.json");
    if (configuration.isEmpty())
        qCritical() << Q_FUNC_INFO << "Empty configuration";
    addMapSources(configuration["mapping"]["mapTypes"]["mapSources"].toVariant().toList());
}

void MapSourceList::addMapSources(const QVariantList& entries) {
    for (const QVariant& entry : entries)
        addMapSource(entry.toMap());
}

void MapSourceList::addMapSource(const QVariantMap& fields) {
    if (!fields.contains("url")) {
        qWarning() << Q_FUNC_INFO << "No url:" << SecretUtility::masked({}, fields);
        return;
    }
    const auto entry = MapSourceEntry::fromMap(fields);
    // A URL without a scheme counts as local. Sources of a kind that is switched off are dropped
    // without a warning.
    if (!MapSource::isLocalSource(QUrl(entry.url))) {
        if (m_onlineEnabled)
            add(std::make_unique<NetworkMapSource>(entry));
        return;
    }
    if (!m_offlineEnabled)
        return;
    // Whatever is local but no package is tried as a folder. From its entry only the style reaches
    // the maps found there.
    if (!TilePackageMapSource::isTilePackage(entry.url))
        addLocalMapFolder(entry, fields.value("recursive").toBool());
    else if (MapSource::isResourceUrl(QUrl(entry.url)))
        qWarning() << Q_FUNC_INFO << "Resource packages not supported:" << entry.url;
    else
        addPackage(std::make_unique<TilePackageMapSource>(entry));
}

void MapSourceList::addLocalMapFolder(const MapSourceEntry& entry, bool recursive) {
    // Empty unless the URL has the file scheme; the warning then shows the URL instead.
    const QString path = QUrl(entry.url).toLocalFile();
    if (QFileInfo(path).isDir())
        addLocalMaps(entry.style, path, recursive);
    else
        qWarning() << Q_FUNC_INFO << "Not a folder:" << (path.isEmpty() ? entry.url : path);
}

void MapSourceList::addLocalMaps(QGeoMapType::MapStyle style, const QString& path, bool recursive) {
    if (!QFileInfo(path).isDir()) {
        qWarning() << Q_FUNC_INFO << "Non existent dir:" << path;
        return;
    }
    // AllDirs exempts folders from the name filter; with Dirs, only those called "*.tpk" would be
    // listed and the walk could not go deeper.
    FolderWalk walk(QDir(path, "*.tpk", QDir::Name | QDir::DirsLast,
                         QDir::AllDirs | QDir::Files | QDir::Readable | QDir::NoDotAndDotDot));
    while (walk.next()) {
        // A folder is only walked through or passed by, never added as a package, even if it holds
        // "v101".
        if (!walk.entry().isDir())
            addLocalMap(style, walk.entry().filePath());
        else if (!recursive)
            walk.passBy();
    }
}

void MapSourceList::addLocalMap(QGeoMapType::MapStyle style, const QString& path) {
    // Only style and URL are set, so name, texts and extent come from the side file or the
    // package.
    MapSourceEntry entry;
    entry.style = style;
    entry.url = QUrl::fromLocalFile(path).toString();
    if (!TilePackageMapSource::isTilePackage(entry.url)) {
        qWarning() << Q_FUNC_INFO << "Not a tile package:" << entry.url;
        return;
    }
    qCDebug(PACKAGES) << Q_FUNC_INFO << "filePath:" << path << "url:" << entry.url;
    // The package has to be opened before its extent is known. The test that follows also spares
    // the warning add would give for each map outside the filter.
    auto source = std::make_unique<TilePackageMapSource>(entry);
    if (source->intersects(m_filterExtent)) // a folder is expected to hold maps of elsewhere
        addPackage(std::move(source));
}

void MapSourceList::addPackage(std::unique_ptr<TilePackageMapSource> source) {
    // A package that could not be opened is turned away here too, as it has no spatial reference.
    if (const int wkid = source->package().description().wkid; !MapSource::isWebMercator(wkid))
        qWarning() << Q_FUNC_INFO << "Wkid not supported:" << wkid << source->entry().url;
    else
        add(std::move(source));
}

void MapSourceList::add(std::unique_ptr<MapSource> source) {
    const QString& url = source->entry().url;
    // The source that came first stays; the new one is destroyed on return.
    if (mapSource(url)) {
        qWarning() << Q_FUNC_INFO << "Duplicate source:" << SecretUtility::masked(url);
    } else if (!source->intersects(m_filterExtent)) {
        qWarning() << Q_FUNC_INFO << "Doesn't intersect filter:" << m_filterExtent;
    } else {
        if (m_debug)
            qDebug() << Q_FUNC_INFO << SecretUtility::masked(url);
        m_mapSources.push_back(std::move(source));
    }
}

} // namespace GeoServices
