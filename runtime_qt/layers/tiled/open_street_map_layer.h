#pragma once

#include "runtime_qt/layers/tiled/tiled_map_service_layer.h"

#include <QStringList>

namespace VorlRuntimeQt {

class Open_street_map_layer_impl;

// Shows the Web Mercator tiles that servers keep under <server>/<zoom>/<column>/<row>.png, or where
// their address has {z}, {x} and {y}, asking its servers in turn. Initializes at once, and has no
// URL of its own.
//
// Zoom levels run from 0 to 23; a minimum outside them becomes 0, a maximum 18. OpenStreetMap's own
// servers require that the application shows the attribution.
class OpenStreetMapLayer : public TiledMapServiceLayer {
    Q_OBJECT

public:
    // The public servers, up to zoom level 18.
    explicit OpenStreetMapLayer(QObject* parent = nullptr);
    OpenStreetMapLayer(const QStringList& tileServerUrls, int minZoomLevel, int maxZoomLevel,
                       const QString& attributionText, QObject* parent = nullptr);

    // Ignored once the layer is Initialized.
    void setTileServerUrls(const QStringList& urls, int minZoomLevel, int maxZoomLevel,
                           const QString& attributionText);
    QStringList tileServerUrls() const;
    int minZoomLevel() const;
    int maxZoomLevel() const;
    QString attributionText() const;

    // Replaces "{KEY}" in the servers' URLs, for good.
    void setKey(const QString& key);

    void refresh() { clearTiles(); }
    void setUrl(const QString&) override {}

private:
    Open_street_map_layer_impl* impl() const;
};

} // namespace VorlRuntimeQt
