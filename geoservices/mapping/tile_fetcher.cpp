#include "geoservices/mapping/tile_fetcher.h"

#include "geoservices/online/pending_request.h"

#include <QDebug>
#include <QTimer>

namespace GeoServices {

namespace {

// The base would finish an aborted reply, without a picture. The fetcher hears of that late, and
// could take it for the answer to a new request for the same tile, which then stays blank.
class TileReply : public QGeoTiledMapReply {
public:
    explicit TileReply(const QGeoTileSpec& tile) : QGeoTiledMapReply(tile) {}

    void abort() override { deleteLater(); }
};

class NetworkGeoTiledMapReply : public TileReply {
public:
    NetworkGeoTiledMapReply(QNetworkReply* reply, const QGeoTileSpec& tile)
        : TileReply(tile),
          m_request(
              reply, [this](const QByteArray& bytes) { accept(bytes); },
              [this](const QString& text) { setError(CommunicationError, text); }) {}

    void abort() override {
        m_request.abort();
        TileReply::abort();
    }

private:
    void accept(const QByteArray& bytes) {
        const QString format = MapSource::imageFormat(bytes);
        if (format.isEmpty()) {
            qWarning() << Q_FUNC_INFO << "Unrecognized tile format" << bytes.left(4);
            setError(ParseError, "Unrecognized tile format");
            return;
        }
        setMapImageFormat(format);
        setMapImageData(bytes);
        setFinished(true);
    }

    PendingRequest m_request;
};

// Reads its tile on the next turn of the event loop.
class TilePackageGeoTiledMapReply : public TileReply {
public:
    TilePackageGeoTiledMapReply(TilePackageMapSource& source, const QGeoTileSpec& tile)
        : TileReply(tile), m_source(source) {
        QTimer::singleShot(0, this, [this] { tileReady(); });
    }

private:
    void tileReady() {
        TilePackage& package = m_source.package();
        if (!package.open(m_source.path())) {
            setError(UnknownError, QString("Error opening: %1").arg(m_source.path()));
            return;
        }
        const QGeoTileSpec tile = tileSpec();
        QByteArray bytes = package.readTile(tile.zoom(), tile.y(), tile.x());
        if (bytes.isEmpty()) {
            qWarning() << Q_FUNC_INFO << "Empty tile:" << tile;
            bytes = TilePackage::nullTile();
        } else if (MapSource::imageFormat(bytes).isEmpty()) {
            qWarning() << Q_FUNC_INFO
                       << "Unrecognized tile format:" << QString::fromLocal8Bit(bytes.left(4))
                       << bytes.size();
            bytes = TilePackage::errorTile();
        }
        setMapImageFormat(MapSource::imageFormat(bytes));
        setMapImageData(bytes);
        setCached(true);
        setFinished(true);
    }

    TilePackageMapSource& m_source;
};

} // namespace

// The replies are this object's children, so that none outlives the sources.
QGeoTiledMapReply* KartixGeoTileFetcher::getTileImage(const QGeoTileSpec& tile) {
    MapSource* source = m_sources.mapSource(tile.mapId());
    QGeoTiledMapReply* reply = nullptr;
    if (auto* package = dynamic_cast<TilePackageMapSource*>(source)) {
        reply = new TilePackageGeoTiledMapReply(*package, tile);
    } else if (const auto* online = dynamic_cast<NetworkMapSource*>(source)) {
        reply = new NetworkGeoTiledMapReply(
            PendingRequest::get(m_networkManager, online->url(tile, m_token), m_userAgent), tile);
    } else {
        reply = new QGeoTiledMapReply(
            QGeoTiledMapReply::UnknownError,
            QString("%1: Unknown mapId %2").arg(tile.plugin()).arg(tile.mapId()));
    }
    reply->setParent(this);
    return reply;
}

} // namespace GeoServices
