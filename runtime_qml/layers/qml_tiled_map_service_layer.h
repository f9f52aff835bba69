#pragma once

#include "runtime_qml/layers/qml_layer.h"
#include "runtime_qml/services/qml_tile_info.h"
#include "runtime_qt/layers/tiled/tiled_map_service_layer.h"

// The QML type TiledMapServiceLayer: the base of the layers that fetch tiles, and by itself a layer
// whose tiles a script supplies. That describes the tiling scheme, the full extent and the default
// spatial reference before the layer is initialized, and answers `requestTile` with `setTile`. Its
// `brightness`, `contrast` and `gamma` go from -100 to 100. 0 changes nothing, and other numbers
// are ignored.
class QmlTiledMapServiceLayer : public QmlLayer {
    Q_OBJECT
    // The service's address. A layer that needs one waits for it, and another one starts it afresh.
    Q_PROPERTY(QString url READ url WRITE setUrl NOTIFY urlChanged)
    QML_PROPERTY(double, brightness, setBrightness, *rtTiledMapServiceLayer())
    QML_PROPERTY(double, contrast, setContrast, *rtTiledMapServiceLayer())
    QML_PROPERTY(double, gamma, setGamma, *rtTiledMapServiceLayer())
    Q_PROPERTY(QmlTileInfo* tileInfo READ tileInfo WRITE setTileInfo NOTIFY tileInfoChanged)
    // The area that the tiles cover. Copied like `tileInfo`.
    Q_PROPERTY(QmlEnvelope* fullExtent READ fullExtent WRITE setFullExtent NOTIFY fullExtentChanged)
    Q_PROPERTY(QmlEnvelope* initialExtent READ initialExtent WRITE setInitialExtent NOTIFY
                   initialExtentChanged)
    // The spatial reference of the tiles. Copied like `tileInfo`.
    Q_PROPERTY(QmlSpatialReference* defaultSpatialReference READ defaultSpatialReference WRITE
                   setDefaultSpatialReference NOTIFY defaultSpatialReferenceChanged)

public:
    explicit QmlTiledMapServiceLayer(QObject* parent = nullptr);
    QmlTiledMapServiceLayer(VorlRuntimeQt::TiledMapServiceLayer* layer, QObject* parent);

    VorlRuntimeQt::TiledMapServiceLayer* rtTiledMapServiceLayer() const {
        return static_cast<VorlRuntimeQt::TiledMapServiceLayer*>(rtLayer());
    }

    // A layer that needs one waits for it, and another one starts it afresh.
    void setUrl(const QString& text);

    // The tiling scheme. Copied when it is read and when it is written, so set it again after a
    // change. Null empties it.
    QmlTileInfo* tileInfo() const;
    void setTileInfo(QmlTileInfo* info);
    void setFullExtent(QmlEnvelope* extent);
    // What a map shows first that has its spatial reference from this layer, unless it is given an
    // `extent`. Copied like `tileInfo`.
    QmlEnvelope* initialExtent() const;
    void setInitialExtent(QmlEnvelope* extent);
    void setDefaultSpatialReference(QmlSpatialReference* reference);

    // Has all tiles asked for anew.
    Q_INVOKABLE void clearTiles() { rtTiledMapServiceLayer()->clearTiles(); }
    // Answers `requestTile`. The picture is a file or on a server; an empty URL leaves the tile
    // blank.
    Q_INVOKABLE void setTile(int level, int col, int row, const QUrl& url) {
        rtTiledMapServiceLayer()->setTile(level, col, row, url);
    }

signals:
    void tileInfoChanged();
    void fullExtentChanged();
    void initialExtentChanged();
    void defaultSpatialReferenceChanged();
    // The map wants a tile: answer with `setTile`. The level is a position in the list of the
    // `tileInfo`, from whose origin columns and rows count.
    void requestTile(int level, int col, int row);
    // The map doesn't need the tile any more. An answer is ignored.
    void cancelTile(int level, int col, int row);

protected:
    void connectSignals() override;

private:
    template <class Layer, class Getter, class Setter, class Value>
    void changeDescription(const QString& part, Layer* layer, Getter get, Setter set,
                           const Value& value, void (QmlTiledMapServiceLayer::*changed)());
};

// The QML type KartixTiledMapServiceLayer: a cached map service, which describes its own tiles. Its
// `tileInfo`, `fullExtent` and `defaultSpatialReference` are the service's, and known once the
// layer is initialized.
class QmlKartixTiledMapServiceLayer : public QmlTiledMapServiceLayer {
    Q_OBJECT
    Q_PROPERTY(QmlTileInfo* tileInfo READ tileInfo NOTIFY tileInfoChanged)
    Q_PROPERTY(QmlEnvelope* fullExtent READ fullExtent NOTIFY fullExtentChanged)
    Q_PROPERTY(QmlSpatialReference* defaultSpatialReference READ defaultSpatialReference NOTIFY
                   defaultSpatialReferenceChanged)

public:
    explicit QmlKartixTiledMapServiceLayer(QObject* parent = nullptr);
    QmlKartixTiledMapServiceLayer(VorlRuntimeQt::TiledMapServiceLayer* layer, QObject* parent)
        : QmlTiledMapServiceLayer(layer, parent) {}
    QmlKartixTiledMapServiceLayer(const QVariantMap& json, QObject* parent);
};
