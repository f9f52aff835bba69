#pragma once

#include "geoservices/mapping/map_source_list.h"
#include "geoservices/online/pending_request.h"

namespace GeoServices {

// Answers Qt Location's questions for tiles, from a package or from the network.
class KartixGeoTileFetcher : public QGeoTileFetcher {
public:
    KartixGeoTileFetcher(const MapSourceList& sources, QGeoMappingManagerEngine* engine)
        : QGeoTileFetcher(engine), m_sources(sources) {}

    void setUserAgent(const QByteArray& userAgent) { m_userAgent = userAgent; }
    void setToken(const QString& token) { m_token = token; }

private:
    QGeoTiledMapReply* getTileImage(const QGeoTileSpec& tile) override;

    const MapSourceList& m_sources;
    Connections m_connections;
    QByteArray m_userAgent = "Ozmira Application";
    QString m_token;
};

} // namespace GeoServices
