#pragma once

#include "runtime_qt/map/layers/layer.h"
#include "runtime_qt/services/map_service/tile_info.h"

class QIODevice;
class QUrl;

namespace VorlRuntimeQt {

class TileHandler;
class Tiled_map_service_layer_impl;

// A pyramid of tiles. Base of the layers that fetch theirs from a server, and by itself a layer
// whose tiles the application supplies: through a TileHandler, or by answering `requestTile` with
// `setTile`. Such a layer needs its tile info, default spatial reference and full extent before it
// is initialized.
//
// A level is a position in the tile info's list. Tiles are kept on the disk until the layer leaves
// its map.
class TiledMapServiceLayer : public Layer {
    Q_OBJECT

public:
    explicit TiledMapServiceLayer(QObject* parent = nullptr);
    explicit TiledMapServiceLayer(const QString& url, QObject* parent = nullptr);
    TiledMapServiceLayer(const QString& url, UserCredentials* credentials,
                         QObject* parent = nullptr);
    // Owns `impl`.
    TiledMapServiceLayer(Tiled_map_service_layer_impl* impl, QObject* parent);

    // Ignored unless the layer is Uninitialized.
    virtual void setUrl(const QString& url);

    // The handler's, if there is one. Setting is ignored unless Uninitialized or Errored.
    TileInfo tileInfo() const;
    void setTileInfo(const TileInfo& info);

    // The handler stays the caller's. Throws Exception once the layer is Initialized.
    TileHandler* tileHandler() const;
    void setTileHandler(TileHandler* handler);

    // Has all tiles asked for anew.
    void clearTiles();

    // From -100 to 100; other values are ignored.
    virtual float brightness() const;
    virtual void setBrightness(const float& value);
    virtual float contrast() const;
    virtual void setContrast(const float& value);
    virtual float gamma() const;
    virtual void setGamma(const float& value);

    // Answers to `requestTile`, with an encoded image; ignored unless the tile is still wanted. No
    // bytes, or an empty URL, make it blank. Where a device, a file or an HTTP server gives no
    // image, a coarser tile fills in.
    void setTile(int level, int col, int row, const QByteArray& data);
    void setTile(int level, int col, int row, QIODevice* device);
    void setTile(int level, int col, int row, const QUrl& url);

signals:
    void requestTile(int level, int col, int row);
    void cancelTile(int level, int col, int row);

private:
    Tiled_map_service_layer_impl* impl() const;
};

} // namespace VorlRuntimeQt
