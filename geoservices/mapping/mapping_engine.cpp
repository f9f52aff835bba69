/*
 * Turns the provider's parameters into a working tile engine around one list of map sources. The
 * fetcher, the cache and the map look a source up in that list by the map id of a tile, and the
 * map types are made from its entries. The constructor sets up fetcher, cache, camera and types in
 * that order. The cache step gives the sources their ids and removes stale files before the cache
 * is installed, and the map types are built after that.
 */
#include "geoservices/mapping/mapping_engine.h"

#include "geoservices/mapping/map_ids.h"
#include "geoservices/mapping/tile_fetcher.h"
#include "utility_qt/secret_utility.h"

#include <QDebug>
#include <QDir>
#include <QPointer>
#include <QRegularExpression>

namespace GeoServices {

namespace {

// Each map type carries it as its plugin name. The pattern for tile files in assignMapIds() begins
// with the same word.
constexpr char providerName[] = "Ozmira";

class TileCache : public QGeoFileTileCache {
public:
    TileCache(const QString& folder, const MapSourceList& sources)
        : QGeoFileTileCache(folder), m_sources(sources) {}

    // If the source is unknown or may not keep its tiles, the areas asked for are replaced:
    // AllCaches (0xFF) becomes MemoryCache (0x02), so that the tile can be drawn but is not
    // written to the disk.
    void insert(const QGeoTileSpec& tile, const QByteArray& bytes, const QString& format,
                CacheAreas areas) override {
        const MapSource* source = m_sources.mapSource(tile.mapId());
        QGeoFileTileCache::insert(tile, bytes, format,
                                  source && source->mayKeepTiles() ? areas : MemoryCache);
    }

private:
    const MapSourceList& m_sources;
};

// Announces the copyright of the source on the screen, whenever that becomes another one.
class KartixGeoTiledMap : public QGeoTiledMap {
public:
    KartixGeoTiledMap(QGeoTiledMappingManagerEngine* engine, const MapSourceList& sources,
                      bool copyrightVisible)
        : QGeoTiledMap(engine, nullptr), m_engine(engine), m_sources(sources),
          m_copyrightVisible(copyrightVisible) {}

private:
    // Takes the map id of one visible tile as that of the whole screen. If the ids 4, 4 and 7 come
    // up in turn, and each has a source, it announces twice.
    void evaluateCopyrights(const QSet<QGeoTileSpec>& visibleTiles) override {
        // The engine is tested first, because m_sources refers to a list inside it and must not be
        // read once it is gone. The empty set is ruled out before begin() is read.
        if (!m_engine || !m_copyrightVisible || visibleTiles.isEmpty() ||
            visibleTiles.begin()->mapId() == m_lastMapId)
            return;
        // Noted even when no source has this id, so that the lookup is not repeated until another
        // id comes up.
        m_lastMapId = visibleTiles.begin()->mapId();
        MapSource* source = m_sources.mapSource(m_lastMapId);
        if (!source)
            return;
        // A picture goes before the text; the text is sent when the picture is null.
        if (const QImage image = source->copyrightImage(); !image.isNull())
            emit copyrightsChanged(image);
        else
            emit copyrightsChanged(source->entry().copyrightText);
    }

    QPointer<QObject> m_engine; // owns the sources, and may go first
    const MapSourceList& m_sources;
    bool m_copyrightVisible;
    int m_lastMapId = -1;
};

// The names are relative to the folder. A file that cannot be removed is logged, and the rest are
// still tried.
void removeFiles(const QDir& folder, const QStringList& names) {
    for (const QString& name : names) {
        if (!QFile::remove(folder.filePath(name)))
            qWarning() << Q_FUNC_INFO << "Error removing:" << folder.filePath(name);
    }
}

// A folder that does not exist is no error, and nothing is announced then. The folder itself is
// kept.
void clearFolder(const QString& path, const char* announcement) {
    const QDir folder(path);
    if (!folder.exists())
        return;
    qDebug() << Q_FUNC_INFO << announcement << path;
    removeFiles(folder, folder.entryList(QDir::Files, QDir::NoSort));
}

} // namespace

KartixGeoTiledMappingManagerEngine::KartixGeoTiledMappingManagerEngine(
    const QVariantMap& parameters)
    : m_debug(parameters.value("Kartix.debug").toBool()),
      m_copyrightVisible(parameters.value("Kartix.mapping.copyrightVisible", true).toBool()),
      m_mapSources(parameters) {
    // Masked, since the parameters can include the token.
    if (m_debug)
        qDebug() << Q_FUNC_INFO << "parameters:" << SecretUtility::masked({}, parameters);
    initializeTileFetcher(parameters);
    initializeTileCache(parameters);
    // The camera is settled first, as an argument, because each map type is built with it.
    initializeMapTypes(parameters, initializeCameraCapabilities(parameters));
}

// The map gets no parent, so whoever asks for it has to delete it.
QGeoMap* KartixGeoTiledMappingManagerEngine::createMap() {
    return new KartixGeoTiledMap(this, m_mapSources, m_copyrightVisible);
}

void KartixGeoTiledMappingManagerEngine::initializeTileFetcher(const QVariantMap& parameters) {
    setTileSize({256, 256});
    auto* fetcher = new KartixGeoTileFetcher(m_mapSources, this);
    fetcher->setUserAgent(Service::userAgent(parameters, UserAgent::locationTiles));
    fetcher->setToken(parameters.value("Kartix.token").toString());
    setTileFetcher(fetcher);
    if (m_debug)
        qDebug() << Q_FUNC_INFO << "tileSize:" << tileSize();
}

void KartixGeoTiledMappingManagerEngine::initializeTileCache(const QVariantMap& parameters) {
    // Adds the common prefix: "clear" is read from Kartix.mapping.cache.clear. A parameter that is
    // not given reads as empty, false or 0.
    const auto parameter = [&](const char* name) {
        return parameters.value(QString("Kartix.mapping.cache.") + name);
    };
    const QString base = QDir(QAbstractGeoTileCache::baseCacheDirectory()).filePath("QtLocation");
    QString path = parameter("path").toString();
    if (path.isEmpty())
        path = base + "/Kartix";
    if (parameter("clearAll").toBool())
        clearFolder(base, "Clearing all tile caches:");
    if (parameter("clear").toBool())
        clearFolder(path, "Clearing tile cache:");
    // Comes after the clearing and before the cache is installed, so that the cache starts on a
    // folder without stale tiles.
    assignMapIds(path);

    // The limits come first: installing a cache trims it to them.
    auto* cache = new TileCache(path, m_mapSources);
    // A limit that is missing, not a number, zero or negative is passed over, and Qt Location's
    // default stays.
    for (const auto& [name, setLimit] :
         {std::pair{"maxDiskUsage", &QAbstractGeoTileCache::setMaxDiskUsage},
          {"maxMemoryUsage", &QAbstractGeoTileCache::setMaxMemoryUsage},
          {"minTextureUsage", &QAbstractGeoTileCache::setMinTextureUsage},
          {"maxTextureUsage", &QAbstractGeoTileCache::setExtraTextureUsage}}) {
        if (const int bytes = parameter(name).toInt(); bytes > 0)
            (cache->*setLimit)(bytes);
    }
    setTileCache(cache);
    if (m_debug) {
        qDebug() << Q_FUNC_INFO << "\n\tcachePath:" << path << "\n\tcacheHint:" << int(cacheHint())
                 << "\n\tmaxDiskUsage (Kb):" << cache->maxDiskUsage() / 1024
                 << "\n\tmaxMemoryUsage (Kb):" << cache->maxMemoryUsage() / 1024
                 << "\n\tminTextureUsage (Kb):" << cache->minTextureUsage() / 1024
                 << "\n\tmaxTextureUsage (Kb):" << cache->maxTextureUsage() / 1024;
    }
}

// Gives each source its id, removes the cached tiles that may no longer be shown, and then stores
// the ids. Only a local list of pointers is reordered, so the map types keep their order.
void KartixGeoTiledMappingManagerEngine::assignMapIds(const QString& cachePath) {
    MapIds ids(cachePath);
    std::vector<MapSource*> sources;
    for (const auto& source : m_mapSources)
        sources.push_back(source.get());
    // Each group keeps its order: sources with the ids 0, 7, 0, 3 are served as 7, 3, 0, 0.
    // Otherwise a source without a wish could take the 7 first.
    std::ranges::stable_partition(sources, [](MapSource* source) { return source->mapId() > 0; });
    for (MapSource* source : sources) { // those that ask for an id choose first
        source->setMapId(ids.assign(source->entry().url, source->mapId()));
        if (m_debug)
            qDebug() << Q_FUNC_INFO << source->mapId()
                     << SecretUtility::masked(source->entry().url);
    }

    // Tiles under an id that was lost, or has passed to another source, would show in the wrong
    // map, and others to the wrong user. They go before the new ids are written, so that a crash in
    // between changes nothing.
    QSet<int> shown = ids.trusted();
    for (const MapSource* source : sources) {
        // Files that such a source left in an earlier run are removed as well.
        if (!source->mayKeepTiles())
            shown.remove(source->mapId());
    }
    const QDir folder(cachePath);
    // The first number is the map id: Ozmira_1-12-5-17-10.png gives 12. Files with names of
    // another form are left alone.
    const QRegularExpression tileFile(R"(^Ozmira\w*-(\d+)-\d+-\d+-\d+)");
    QStringList stale;
    for (const QString& name : folder.entryList(QDir::Files, QDir::NoSort)) {
        const auto match = tileFile.match(name);
        if (match.hasMatch() && !shown.contains(match.captured(1).toInt()))
            stale.append(name);
    }
    removeFiles(folder, stale);
    // A failure is only logged; the sources keep their ids for this run.
    if (!ids.save())
        qWarning() << Q_FUNC_INFO << "Cannot keep the map ids in" << cachePath;
}

// Spans the levels of the sources: ranges of 3 to 17 and 5 to 20 give 3 to 20. The parameters can
// replace either end.
QGeoCameraCapabilities
KartixGeoTiledMappingManagerEngine::initializeCameraCapabilities(const QVariantMap& parameters) {
    // With these start values the maximum stays below the minimum when no source has a usable
    // range, which the test after the loop detects.
    double minimum = qInf();
    double maximum = -1;
    for (const auto& source : m_mapSources) {
        if (source->minimumZoomLevel() <= source->maximumZoomLevel()) {
            minimum = std::min(minimum, source->minimumZoomLevel());
            maximum = std::max(maximum, source->maximumZoomLevel());
        }
    }
    if (maximum < minimum) {
        minimum = 0;
        maximum = 19;
    }
    constexpr double deepest = 30; // Qt Location counts a level's tiles in an int
    minimum = qBound(0.0, parameters.value("Kartix.mapping.minimumZoomLevel", minimum).toDouble(),
                     deepest);
    // The lower bound is the minimum just settled: if that is 5, a maximum of 2 becomes 5 and one
    // of 40 becomes 30.
    maximum = qBound(
        minimum, parameters.value("Kartix.mapping.maximumZoomLevel", maximum).toDouble(), deepest);

    QGeoCameraCapabilities camera;
    camera.setMinimumZoomLevel(minimum);
    camera.setMaximumZoomLevel(maximum);
    setCameraCapabilities(camera);
    if (m_debug) {
        qDebug() << Q_FUNC_INFO << "\n\tminimumZoomLevel:" << camera.minimumZoomLevel()
                 << "\n\tmaximumZoomLevel:" << camera.maximumZoomLevel()
                 << "\n\tsupportsTilting:" << camera.supportsTilting()
                 << "\n\tminimumTilt:" << camera.minimumTilt()
                 << "\n\tmaximumTilt:" << camera.maximumTilt()
                 << "\n\tsupportsBearing:" << camera.supportsBearing()
                 << "\n\tsupportsRolling:" << camera.supportsRolling();
    }
    return camera;
}

// All types get the same camera: Qt Location looks a type's up by its position, not by its id.
void KartixGeoTiledMappingManagerEngine::initializeMapTypes(const QVariantMap& parameters,
                                                            const QGeoCameraCapabilities& camera) {
    QList<QGeoMapType> types;
    for (const auto& source : m_mapSources) {
        const MapSourceEntry& entry = source->entry();
        types.append(QGeoMapType(entry.style, entry.name, entry.description, entry.mobile,
                                 entry.night, entry.mapId, providerName, camera));
    }
    // Otherwise the types keep the order of the sources. The sort ignores case and is stable, so
    // names that differ only in case keep that order too.
    if (parameters.value("Kartix.mapping.mapTypes.sort").toBool()) {
        std::stable_sort(types.begin(), types.end(), [](const auto& a, const auto& b) {
            return a.name().toLower() < b.name().toLower();
        });
    }
    setSupportedMapTypes(types);
}

} // namespace GeoServices
