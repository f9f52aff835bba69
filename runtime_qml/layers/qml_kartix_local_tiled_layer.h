#pragma once

#include "runtime_qml/layers/qml_layer.h"
#include "runtime_qt/layers/tiled/kartix_local_tiled_layer.h"

// The QML type KartixLocalTiledLayer: a tile package, or a folder with a tile cache. Its
// `brightness`, `contrast` and `gamma` go from -100 to 100. 0 changes nothing, and other numbers
// are ignored.
class QmlKartixLocalTiledLayer : public QmlLayer {
    Q_OBJECT
    Q_PROPERTY(QString path READ path WRITE setPath NOTIFY pathChanged)
    // Where the tiles came from. The layer only keeps it for the application.
    Q_PROPERTY(QString url READ serviceUrl WRITE setServiceUrl NOTIFY urlChanged)
    QML_PROPERTY(double, brightness, setBrightness, *rtLocalLayer())
    QML_PROPERTY(double, contrast, setContrast, *rtLocalLayer())
    QML_PROPERTY(double, gamma, setGamma, *rtLocalLayer())

public:
    explicit QmlKartixLocalTiledLayer(QObject* parent = nullptr);
    QmlKartixLocalTiledLayer(VorlRuntimeQt::KartixLocalTiledLayer* layer, QObject* parent)
        : QmlLayer(layer, parent) {}
    // The JSON carries no path.
    QmlKartixLocalTiledLayer(const QVariantMap& json, QObject* parent);

    // The file of the package, or the folder of the cache. May begin with a path variable. Writing
    // opens the tiles, also in the place of others, and the same path again those of a new package.
    QString path() const { return rtLocalLayer()->path(); }
    void setPath(const QString& path);

    // Where the tiles came from; only kept for the application.
    QString serviceUrl() const { return rtLayer()->property("serviceUrl").toString(); }
    void setServiceUrl(const QString& url);

signals:
    void pathChanged();

private:
    VorlRuntimeQt::KartixLocalTiledLayer* rtLocalLayer() const {
        return static_cast<VorlRuntimeQt::KartixLocalTiledLayer*>(rtLayer());
    }
};
