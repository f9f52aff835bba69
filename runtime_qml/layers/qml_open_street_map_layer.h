#pragma once

#include "runtime_qml/layers/qml_tiled_map_service_layer.h"
#include "runtime_qt/layers/tiled/open_street_map_layer.h"

// Shows the tiles of OpenStreetMap, or of servers like its own. Its servers, zoom range and
// attribution can be written only until it begins to initialize. OpenStreetMap's own servers, which
// a new layer uses, require that the application shows the attribution.
class QmlOpenStreetMapLayer : public QmlTiledMapServiceLayer {
    Q_OBJECT
    // The levels that follow from the zoom range.
    Q_PROPERTY(QmlTileInfo* tileInfo READ tileInfo NOTIFY tileInfoChanged)
    // Map units per pixel at each level, the coarsest first.
    Q_PROPERTY(QVariant resolutionList READ resolutionList NOTIFY tileInfoChanged)
    // The whole world, as far as its tiles go.
    Q_PROPERTY(QmlEnvelope* fullExtent READ fullExtent NOTIFY fullExtentChanged)
    // Always Web Mercator.
    Q_PROPERTY(QmlSpatialReference* defaultSpatialReference READ defaultSpatialReference NOTIFY
                   defaultSpatialReferenceChanged)
    Q_PROPERTY(QStringList tileServerUrls READ tileServerUrls WRITE setTileServerUrls NOTIFY
                   tileServerUrlsChanged)
    Q_PROPERTY(QString attributionText READ attributionText WRITE setAttributionText NOTIFY
                   attributionTextChanged)
    Q_PROPERTY(int minZoomLevel READ minZoomLevel WRITE setMinZoomLevel NOTIFY minZoomLevelChanged)
    Q_PROPERTY(int maxZoomLevel READ maxZoomLevel WRITE setMaxZoomLevel NOTIFY maxZoomLevelChanged)

public:
    explicit QmlOpenStreetMapLayer(QObject* parent = nullptr);
    QmlOpenStreetMapLayer(VorlRuntimeQt::OpenStreetMapLayer* layer, QObject* parent)
        : QmlTiledMapServiceLayer(layer, parent) {}

    // Each is the folder of its tiles, as in "https://tiles.example.org/streets", or says where the
    // zoom level, the column and the row go: "https://example.org/{z}/{x}/{y}.png?apikey=…". It may
    // begin with "file:".
    QStringList tileServerUrls() const { return rtStreetLayer()->tileServerUrls(); }
    void setTileServerUrls(const QStringList& urls);
    // Whom the tiles belong to, for the application to show.
    QString attributionText() const { return rtStreetLayer()->attributionText(); }
    void setAttributionText(const QString& text);
    // The coarsest level of tiles, from 0 to 23. It changes places with `maxZoomLevel` where that
    // would be the lower.
    int minZoomLevel() const { return rtStreetLayer()->minZoomLevel(); }
    void setMinZoomLevel(int level);
    // The finest level of tiles, from 0 to 23. 18 at first.
    int maxZoomLevel() const { return rtStreetLayer()->maxZoomLevel(); }
    void setMaxZoomLevel(int level);

    // Asks for all tiles anew.
    Q_INVOKABLE void refresh() { rtStreetLayer()->refresh(); }
    // Replaces "{KEY}" in the servers' URLs, for good.
    Q_INVOKABLE void setKey(const QString& key) { rtStreetLayer()->setKey(key); }

signals:
    void tileServerUrlsChanged();
    void attributionTextChanged();
    void minZoomLevelChanged();
    void maxZoomLevelChanged();

private:
    VorlRuntimeQt::OpenStreetMapLayer* rtStreetLayer() const {
        return static_cast<VorlRuntimeQt::OpenStreetMapLayer*>(rtLayer());
    }

    // Raises an error when it is too late.
    void configure(const QStringList& urls, int minLevel, int maxLevel, const QString& attribution);
};
