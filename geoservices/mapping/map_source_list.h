#pragma once

#include "geoservices/mapping/map_source.h"

#include <vector>

namespace GeoServices {

// The map sources that the provider's parameters ask for and its filters admit, in the order in
// which they are named. What is refused is logged.
class MapSourceList {
public:
    explicit MapSourceList(const QVariantMap& parameters);

    auto begin() const { return m_mapSources.begin(); }
    auto end() const { return m_mapSources.end(); }

    // Null when there is none. The case of a URL's letters does not count.
    MapSource* mapSource(int mapId) const;
    MapSource* mapSource(const QString& url) const;

private:
    void setFilterExtent(const QGeoShape& shape);
    void addInternalMapSources();
    void addMapSources(const QVariantList& entries);
    void addMapSource(const QVariantMap& entry);
    void addLocalMapFolder(const MapSourceEntry& entry, bool recursive);
    void addLocalMaps(QGeoMapType::MapStyle style, const QString& folder, bool recursive);
    void addLocalMap(QGeoMapType::MapStyle style, const QString& path);
    void addPackage(std::unique_ptr<TilePackageMapSource> source);
    void add(std::unique_ptr<MapSource> source);

    std::vector<std::unique_ptr<MapSource>> m_mapSources;
    bool m_debug;
    bool m_onlineEnabled;
    bool m_offlineEnabled;
    QGeoRectangle m_filterExtent;
};

} // namespace GeoServices
