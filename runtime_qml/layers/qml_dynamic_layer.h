#pragma once

#include "runtime_qml/layers/qml_layer.h"
#include "runtime_qt/layers/dynamic/kartix_image_service_layer.h"
#include "runtime_qt/layers/wms/wms_dynamic_map_service_layer.h"

// The QML type DynamicLayer: the base of the layers whose picture a server draws for each view. Its
// `brightness`, `contrast` and `gamma` go from -100 to 100. 0, as at first, changes nothing, and
// other numbers are ignored.
class QmlDynamicLayer : public QmlLayer {
    Q_OBJECT
    // The service's address. A layer without one waits for it, and another one starts it afresh.
    Q_PROPERTY(QString url READ url WRITE setUrl NOTIFY urlChanged)
    QML_PROPERTY(double, brightness, setBrightness, *rtDynamicLayer())
    QML_PROPERTY(double, contrast, setContrast, *rtDynamicLayer())
    QML_PROPERTY(double, gamma, setGamma, *rtDynamicLayer())

public:
    VorlRuntimeQt::DynamicLayer* rtDynamicLayer() const {
        return static_cast<VorlRuntimeQt::DynamicLayer*>(rtLayer());
    }

    // A layer without one waits for it, and another one starts it afresh.
    void setUrl(const QString& url);

    // Asks the server for a new picture of the present view.
    Q_INVOKABLE void refresh() { rtDynamicLayer()->refresh(); }

signals:
    void urlChanged();

protected:
    QmlDynamicLayer(VorlRuntimeQt::DynamicLayer* layer, QObject* parent);

    void initializeProperties(const QVariantMap& properties) override;
};

// Shows the pictures of an image service.
class QmlKartixImageServiceLayer : public QmlDynamicLayer {
    Q_OBJECT

public:
    QmlKartixImageServiceLayer(VorlRuntimeQt::KartixImageServiceLayer* layer, QObject* parent)
        : QmlDynamicLayer(layer, parent) {}
    explicit QmlKartixImageServiceLayer(QObject* parent = nullptr)
        : QmlKartixImageServiceLayer(new VorlRuntimeQt::KartixImageServiceLayer, parent) {
        ownRtLayer();
    }
    QmlKartixImageServiceLayer(const QVariantMap& json, QObject* parent)
        : QmlKartixImageServiceLayer(parent) {
        initializeProperties(json);
    }
};

// Shows the pictures of a Web Map Service.
class QmlWmsDynamicMapServiceLayer : public QmlDynamicLayer {
    Q_OBJECT
    // The names of the server's layers that are shown, the lowest first. An empty list means all,
    // which some servers refuse if they have many.
    QML_PROPERTY(QStringList, layerNames, setLayerNames, *rtWmsLayer())

public:
    QmlWmsDynamicMapServiceLayer(VorlRuntimeQt::WmsDynamicMapServiceLayer* layer, QObject* parent)
        : QmlDynamicLayer(layer, parent) {}
    explicit QmlWmsDynamicMapServiceLayer(QObject* parent = nullptr)
        : QmlWmsDynamicMapServiceLayer(new VorlRuntimeQt::WmsDynamicMapServiceLayer, parent) {
        ownRtLayer();
    }
    QmlWmsDynamicMapServiceLayer(const QVariantMap& json, QObject* parent)
        : QmlWmsDynamicMapServiceLayer(parent) {
        initializeProperties(json);
    }

private:
    VorlRuntimeQt::WmsDynamicMapServiceLayer* rtWmsLayer() const {
        return static_cast<VorlRuntimeQt::WmsDynamicMapServiceLayer*>(rtLayer());
    }
};
