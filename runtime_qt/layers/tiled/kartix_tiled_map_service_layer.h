#pragma once

#include "runtime_qt/layers/tiled/tiled_map_service_layer.h"

namespace VorlRuntimeQt {

// Shows a cached map service. The URL is the service's root, whose description gives the tiling
// scheme. Until it has been read the layer has no default spatial reference and no resolution.
class KartixTiledMapServiceLayer : public TiledMapServiceLayer {
    Q_OBJECT

public:
    explicit KartixTiledMapServiceLayer(QObject* parent = nullptr);
    explicit KartixTiledMapServiceLayer(const QString& url, QObject* parent = nullptr);
    KartixTiledMapServiceLayer(const QString& url, UserCredentials* credentials,
                               QObject* parent = nullptr);
};

} // namespace VorlRuntimeQt
