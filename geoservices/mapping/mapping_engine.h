#pragma once

#include "geoservices/mapping/map_source_list.h"

namespace GeoServices {

// Offers Qt Location the map sources as map types, and sets up the fetching and caching of their
// tiles. Complete once constructed; a source that cannot be used is logged and left out.
class KartixGeoTiledMappingManagerEngine : public QGeoTiledMappingManagerEngine {
public:
    explicit KartixGeoTiledMappingManagerEngine(const QVariantMap& parameters);

    QGeoMap* createMap() override;

private:
    void initializeTileFetcher(const QVariantMap& parameters);
    void initializeTileCache(const QVariantMap& parameters);
    void assignMapIds(const QString& cachePath);
    QGeoCameraCapabilities initializeCameraCapabilities(const QVariantMap& parameters);
    void initializeMapTypes(const QVariantMap& parameters, const QGeoCameraCapabilities& camera);

    bool m_debug;
    bool m_copyrightVisible;
    MapSourceList m_mapSources;
};

} // namespace GeoServices
