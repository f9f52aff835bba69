#pragma once

#include "runtime_qt/map/layers/layer.h"

namespace VorlRuntimeQt {

class Kartix_local_tiled_layer_impl;

// Shows a tile package, or a folder with a tile cache, from the device. `initialize` has succeeded
// or failed by the time it returns.
class KartixLocalTiledLayer : public Layer {
    Q_OBJECT

public:
    explicit KartixLocalTiledLayer(QObject* parent = nullptr);
    explicit KartixLocalTiledLayer(const QString& path, QObject* parent = nullptr);
    // Owns `impl`.
    KartixLocalTiledLayer(Kartix_local_tiled_layer_impl* impl, QObject* parent);

    // A new path counts from the next initialisation on.
    QString path() const;
    void setPath(const QString& path);
    // False once another package has taken the place of the one that was read.
    bool isCurrent() const;

    // From -100 to 100; other values are ignored.
    virtual float brightness() const;
    virtual void setBrightness(const float& value);
    virtual float contrast() const;
    virtual void setContrast(const float& value);
    virtual float gamma() const;
    virtual void setGamma(const float& value);

private:
    Kartix_local_tiled_layer_impl* impl() const;
};

} // namespace VorlRuntimeQt
