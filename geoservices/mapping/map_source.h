#pragma once

#include "geoservices/mapping/qt_location.h"
#include "geoservices/packages/tile_package.h"

#include <QUrl>

namespace GeoServices {

// What an application, or the built-in configuration, says about a map.
struct MapSourceEntry {
    static MapSourceEntry fromMap(const QVariantMap& entry);

    QGeoMapType::MapStyle style = QGeoMapType::CustomMap;
    QString name;
    QString description;
    bool mobile = true;
    bool night = false;
    int mapId = 0; // below 1: not given
    QString url;   // identifies the source
    QString copyrightText;
    QString copyrightImageUrl;
    QGeoRectangle extent; // invalid: everywhere
};

// One tiled map that the provider can show.
class MapSource {
public:
    virtual ~MapSource() = default;

    const MapSourceEntry& entry() const { return m_entry; }
    int mapId() const { return m_entry.mapId; }
    void setMapId(int id) { m_entry.mapId = id; }
    bool isLocal() const { return isLocalSource(QUrl(m_entry.url)); }
    // Whether its tiles may stay on the disk. Those of a package are there already, and it may be
    // replaced. Those that a token or an account has opened aren't for the next user, who may have
    // none.
    bool mayKeepTiles() const;

    // The minimum lies above the maximum when there are no levels.
    virtual double minimumZoomLevel() const { return 0; }
    virtual double maximumZoomLevel() const { return 19; }

    // Null when there is none or it cannot be read.
    QImage copyrightImage();

    // True too when either extent is invalid or empty.
    bool intersects(const QGeoRectangle& filter) const;

    // A style by its name, in any case, or by its number; CustomMap for anything else.
    static QGeoMapType::MapStyle mapStyle(const QString& text);

    static bool isResourceUrl(const QUrl& url) { return url.scheme() == "qrc"; }
    static bool isLocalSource(const QUrl& url) {
        return url.isLocalFile() || isResourceUrl(url) || url.scheme().isEmpty();
    }
    static QString toLocalFile(const QUrl& url);

    // "png", "jpg", "gif" or empty.
    static QString imageFormat(const QByteArray& bytes);
    static bool isWebMercator(int wkid) { return wkid == 3857 || wkid == 102100 || wkid == 102113; }

protected:
    explicit MapSource(MapSourceEntry entry) : m_entry(std::move(entry)) {}

    MapSourceEntry m_entry;

private:
    QImage m_copyrightImage;
};

// A tile service, or a URL with ${z}, ${x}, ${y} and perhaps ${token} in it.
class NetworkMapSource final : public MapSource {
public:
    explicit NetworkMapSource(MapSourceEntry entry);

    QUrl url(const QGeoTileSpec& tile, const QString& token) const;
};

// A tile package. What the entry leaves open comes from a ".maptype" file beside the package, or
// else from the package itself.
class TilePackageMapSource final : public MapSource {
public:
    explicit TilePackageMapSource(MapSourceEntry entry);

    // A ".tpk" file, or a folder that holds "v101".
    static bool isTilePackage(const QString& url);

    const QString& path() const { return m_path; }
    TilePackage& package() { return m_package; }
    double minimumZoomLevel() const override { return m_package.description().minLevel; }
    double maximumZoomLevel() const override { return m_package.description().maxLevel; }

private:
    QString m_path;
    TilePackage m_package;
};

} // namespace GeoServices
