#pragma once

#include "runtime_qt/core/object.h"
#include "runtime_qt/services/map_service/tile_info.h"

namespace VorlRuntimeQt {

// An application's source of tiles for a TiledMapServiceLayer. It may live in a thread of its own.
class TileHandler : public Object {
    Q_OBJECT

public:
    explicit TileHandler(QObject* parent = nullptr) : TileHandler(TileInfo(), parent) {}
    explicit TileHandler(const TileInfo& info, QObject* parent = nullptr)
        : Object(parent), tileInfo_(info) {
        connect(this, &TileHandler::requestTile, this, &TileHandler::onRequestTile);
    }

    // The layer takes it in place of its own.
    TileInfo tileInfo() const { return tileInfo_; }
    void setTileInfo(const TileInfo& info) { tileInfo_ = info; }

signals:
    void requestTile(int lod, int col, int row);
    // The answer: an encoded image, or nothing for a blank tile.
    void setTile(int lod, int col, int row, const QByteArray& data);

protected slots:
    // An override emits `setTile`, at once or later.
    virtual void onRequestTile(int /*lod*/, int /*col*/, int /*row*/) {}

private:
    TileInfo tileInfo_;
};

} // namespace VorlRuntimeQt
