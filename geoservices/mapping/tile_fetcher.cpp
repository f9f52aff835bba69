/*
 * Answers each tile request according to the kind of source behind its map id. A package's tile is
 * read from a local file, an online one is requested until it arrives, fails for good or is
 * aborted, and an unknown id gets a reply with an error. The image format is taken from the bytes
 * themselves. The online replies share the fetcher's connections and its count of missing tiles,
 * so that a failing network does not bring one warning per tile.
 */
#include "geoservices/mapping/tile_fetcher.h"

#include "geoservices/online/repeated_request.h"
#include "utility_qt/network_retry.h"
#include "utility_qt/network_utility.h"
#include "utility_qt/sent_secrets.h"

#include <QBuffer>
#include <QDebug>
#include <QPainter>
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

// While the network fails it asks again, until the tile has left the view: Qt Location gives up
// after 15 seconds.
class NetworkGeoTiledMapReply : public TileReply {
public:
    NetworkGeoTiledMapReply(Connections& connections, MissingTiles& missing,
                            std::function<QNetworkReply*()> ask, const QGeoTileSpec& tile)
        : TileReply(tile), m_missing(missing),
          m_request(
              connections, std::move(ask),
              [this](const QByteArray& bytes) {
                  // A lost answer is asked for again, even if some bytes came; the others settle
                  // the tile, for good or ill.
                  m_request.wasLost() ? miss(NetworkUtility::outOfOrderText) : accept(bytes);
              },
              [this](const QString& text) { m_request.wasLost() ? miss(text) : fail(text); },
              true) {
        connect(&m_retry, &NetworkRetry::due, &m_request, &RepeatedRequest::start);
        // Started last, because the callbacks use m_retry, which is built after m_request.
        m_request.start();
    }

    // The deletion comes later, so the request and the retry are stopped now; otherwise they could
    // still act in the meantime.
    void abort() override {
        settle();
        TileReply::abort();
    }

private:
    // The waiting is looked at before m_retry is settled, which ends it. Only a waiting reply has
    // a count in m_missing to take back.
    void settle() {
        m_request.stop();
        if (m_retry.isWaiting())
            m_missing.remove();
        m_retry.settle();
    }

    // Counted only when m_retry.miss() says so: settle() takes back one count, so a tile that is
    // missed three times must not add three.
    void miss(const QString& reason) {
        if (m_retry.miss(m_request.address()))
            m_missing.add(m_request.address(), reason);
    }

    void fail(const QString& reason) {
        settle();
        setError(CommunicationError, reason);
    }

    // The arrival is noted before the format is checked, since even an unusable picture shows that
    // the server answers.
    void accept(const QByteArray& bytes) {
        settle();
        m_missing.noteArrival();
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

    MissingTiles& m_missing;
    RepeatedRequest m_request;
    NetworkRetry m_retry;
};

// For a tile below the package's last level: its part of the tile above it, enlarged. Another
// source may let the map go deeper than this one does.
QByteArray enlargedTile(TilePackageMapSource& source, const QGeoTileSpec& tile) {
    const int last = qRound(source.maximumZoomLevel());
    // Goes up level by level until a stored tile can be read. If the tile is not below the last
    // level, the loop does not run and the result is empty.
    for (int zoom = last; zoom < tile.zoom() && zoom >= source.minimumZoomLevel(); --zoom) {
        // The limit keeps 1 << steps within an int.
        const int steps = std::min(tile.zoom() - zoom, 30);
        const QByteArray stored =
            source.package().readTile(zoom, tile.y() >> steps, tile.x() >> steps);
        const QImage above =
            MapSource::imageFormat(stored).isEmpty() ? QImage() : QImage::fromData(stored);
        if (above.isNull())
            continue;
        // For a tile at zoom 16, x 21, y 10 and a stored one at zoom 14, steps is 2 and the stored
        // tile is x 5, y 2. Of its 4 by 4 parts, column 1 and row 2 are wanted: with 256 pixels a
        // side, the 64-pixel square at (64, 128).
        const int parts = 1 << steps;
        const QSizeF size = QSizeF(above.size()) / parts;
        const QRectF part({tile.x() % parts * size.width(), tile.y() % parts * size.height()},
                          size);
        QImage picture(above.size(), QImage::Format_ARGB32_Premultiplied);
        // A new QImage holds arbitrary pixels, which would show through the transparent parts of
        // the tile.
        picture.fill(Qt::transparent);
        QPainter painter(&picture);
        painter.setRenderHint(QPainter::SmoothPixmapTransform);
        painter.drawImage(picture.rect(), above, part);
        painter.end();
        QByteArray bytes;
        QBuffer buffer(&bytes);
        picture.save(&buffer, "PNG");
        return bytes;
    }
    return {};
}

// Reads its tile on the next turn of the event loop.
class TilePackageGeoTiledMapReply : public TileReply {
public:
    TilePackageGeoTiledMapReply(TilePackageMapSource& source, const QGeoTileSpec& tile)
        : TileReply(tile), m_source(source) {
        // The reply is the timer's context, so one that is deleted before its turn reads nothing.
        QTimer::singleShot(0, this, [this] { tileReady(); });
    }

private:
    // Tries the tile itself, then an enlarged one, then a substitute picture. Only a package that
    // does not open ends in an error.
    void tileReady() {
        TilePackage& package = m_source.package();
        if (!package.open(m_source.path())) {
            setError(UnknownError, QString("Error opening: %1").arg(m_source.path()));
            return;
        }
        const QGeoTileSpec tile = tileSpec();
        QByteArray bytes = package.readTile(tile.zoom(), tile.y(), tile.x());
        if (bytes.isEmpty())
            bytes = enlargedTile(m_source, tile);
        if (bytes.isEmpty()) {
            qWarning() << Q_FUNC_INFO << "Empty tile:" << tile;
            bytes = TilePackage::nullTile();
        } else if (MapSource::imageFormat(bytes).isEmpty()) {
            qWarning() << Q_FUNC_INFO
                       << "Unrecognized tile format:" << QString::fromLocal8Bit(bytes.left(4))
                       << bytes.size();
            bytes = TilePackage::errorTile();
        }
        // Determined after any substitution, so that it fits the bytes that are sent.
        setMapImageFormat(MapSource::imageFormat(bytes));
        setMapImageData(bytes);
        setCached(true);
        setFinished(true);
    }

    TilePackageMapSource& m_source;
};

} // namespace

void MissingTiles::add(const QUrl& address, const QString& reason) {
    ++m_count;
    // Later misses are still counted, but not logged while the flag stays set.
    if (std::exchange(m_isReported, true))
        return;
    // Path and query are dropped because they may contain the token.
    const QString server = address.toString(QUrl::RemoveUserInfo | QUrl::RemovePath |
                                            QUrl::RemoveQuery | QUrl::RemoveFragment);
    qWarning("The map lacks tiles of %s, and goes on asking for them: %s", qUtf8Printable(server),
             qUtf8Printable(reason));
}

// The replies are this object's children, so that none outlives the sources.
QGeoTiledMapReply* KartixGeoTileFetcher::getTileImage(const QGeoTileSpec& tile) {
    // Null for an unknown id; both casts then give null, and the last branch answers.
    MapSource* source = m_sources.mapSource(tile.mapId());
    QGeoTiledMapReply* reply = nullptr;
    if (auto* package = dynamic_cast<TilePackageMapSource*>(source)) {
        reply = new TilePackageGeoTiledMapReply(*package, tile);
    } else if (const auto* online = dynamic_cast<NetworkMapSource*>(source)) {
        SentSecrets::note(m_token); // a template may put it anywhere
        // The address is copied into the function, so that each repetition asks for the same one
        // after this call has returned.
        const auto ask = [this, url = online->url(tile, m_token), userAgent = m_userAgent] {
            return m_connections.get(url, userAgent, StalledAnswer::failureAfter);
        };
        reply = new NetworkGeoTiledMapReply(m_connections, m_missing, ask, tile);
    } else {
        reply = new QGeoTiledMapReply(
            QGeoTiledMapReply::UnknownError,
            QString("%1: Unknown mapId %2").arg(tile.plugin()).arg(tile.mapId()));
    }
    reply->setParent(this);
    return reply;
}

} // namespace GeoServices
