#pragma once

#include "core/tile_storage/tile_reader.h"
#include "geoservices/packages/zip_package.h"

#include <QFileInfo>
#include <QGeoRectangle>
#include <QVariantMap>

namespace GeoServices {

// A tile package, as an archive or unpacked into a folder: what it says about itself, and its
// tiles. Failures are logged.
class TilePackage {
public:
    struct Description {
        QString title; // the file's name, when the package has none
        QString description;
        QString copyrightText;
        QString author;
        QString comments;
        QGeoRectangle extent;

        int wkid = -1;
        QString wkt;
        int tileCols = -1; // pixels
        int tileRows = -1;
        int minLevel = 9999; // above maxLevel when there are no levels
        int maxLevel = -1;
        QString tileFormat;
        QString storageFormat;
        int packetSize = 0;
    };

    // True at once for the path that is open. A failure leaves the package closed.
    bool open(const QString& path);
    void close() { *this = {}; }

    const Description& description() const { return m_description; }

    // The encoded image; the null tile where the package has none, empty where it cannot be read.
    QByteArray readTile(int level, int row, int column);
    QByteArray thumbnailData() const { return readFile("vorlinfo/thumbnail/thumbnail.png"); }

    // A file beside a package that bears its base name.
    static QVariantMap readSideFile(const QFileInfo& package, const QString& suffix);

    // PNG pictures: plain grey, and grey with a question mark.
    static const QByteArray& nullTile();
    static const QByteArray& errorTile();

private:
    QByteArray readFile(const QString& name) const;
    bool readItemInfo();
    bool readConfiguration(const QString& cacheFolder);
    void readMetaData();

    QString m_path;
    Description m_description;
    std::shared_ptr<const Storage::Stream_provider> m_files;
    std::unique_ptr<Storage::Tile_reader> m_tiles;
};

} // namespace GeoServices
