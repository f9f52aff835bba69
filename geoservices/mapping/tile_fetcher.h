#pragma once

#include "geoservices/mapping/map_source_list.h"
#include "geoservices/online/pending_request.h"

namespace GeoServices {

// Has the log say that tiles are missing for want of the network, once until all are there: Qt
// Location has no way to tell an application.
class MissingTiles {
public:
    void add(const QUrl& address, const QString& reason);
    void remove() { --m_count; }
    void noteArrival() { m_isReported &= m_count > 0; }

private:
    int m_count = 0;
    bool m_isReported = false;
};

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
    MissingTiles m_missing;
    QByteArray m_userAgent;
    QString m_token;
};

} // namespace GeoServices
