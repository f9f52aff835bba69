#pragma once

#include "runtime_qml/layers/qml_dynamic_layer.h"
#include "runtime_qml/services/qml_layer_info.h"
#include "runtime_qml/services/qml_map_service_info.h"
#include "runtime_qt/layers/dynamic/kartix_dynamic_map_service_layer.h"

// The QML type KartixDynamicMapServiceLayer shows a map service. What it tells about the service is
// known once it is initialized. The elements of its lists stand for the layer's own objects: change
// them, then call `refresh`, but for `visible` of `layers`, which shows by itself.
class QmlKartixDynamicMapServiceLayer : public QmlDynamicLayer {
    Q_OBJECT
    Q_PROPERTY(bool dynamicLayersSupported READ dynamicLayersSupported NOTIFY serviceChanged)
    Q_PROPERTY(bool isTimeAware READ isTimeAware NOTIFY serviceChanged)
    Q_PROPERTY(QQmlListProperty<QmlMapServiceLayerInfo> layers READ layers NOTIFY serviceChanged)
    Q_PROPERTY(QQmlListProperty<QmlDynamicLayerInfo> dynamicLayerInfos READ dynamicLayerInfos NOTIFY
                   serviceChanged)
    Q_PROPERTY(QQmlListProperty<QmlLayerTimeOptions> layerTimeOptions READ layerTimeOptions NOTIFY
                   serviceChanged)
    Q_PROPERTY(QmlTimeInfo* timeInfo READ timeInfo NOTIFY serviceChanged)
    Q_PROPERTY(QmlTimeExtent* timeExtent READ timeExtent NOTIFY serviceChanged)
    Q_PROPERTY(QmlTimeExtent* timeInterval READ timeInterval WRITE setTimeInterval NOTIFY
                   timeIntervalChanged)

public:
    using Runtime = VorlRuntimeQt::KartixDynamicMapServiceLayer;

    QmlKartixDynamicMapServiceLayer(Runtime* layer, QObject* parent);
    explicit QmlKartixDynamicMapServiceLayer(QObject* parent = nullptr)
        : QmlKartixDynamicMapServiceLayer(new Runtime, parent) {
        ownRtLayer();
    }
    QmlKartixDynamicMapServiceLayer(const QVariantMap& json, QObject* parent)
        : QmlKartixDynamicMapServiceLayer(parent) {
        initializeProperties(json);
    }

    // The service's own layers. Their `visible` decides which of them are drawn.
    QQmlListProperty<QmlMapServiceLayerInfo> layers();
    // One of the `layers`. Null for an unknown id.
    Q_INVOKABLE QmlMapServiceLayerInfo* subLayerById(int layerId) const;
    // One of the `layers`. Null for an unknown name.
    Q_INVOKABLE QmlMapServiceLayerInfo* subLayerByName(const QString& layerName) const;

    // Whether the service draws its layers as `dynamicLayerInfos` says.
    bool dynamicLayersSupported() const { return rt()->isDynamicLayersSupported(); }
    // How the service shall draw each of its layers, in the order of their ids. Empty where the
    // service doesn't support that.
    QQmlListProperty<QmlDynamicLayerInfo> dynamicLayerInfos();
    // How each of the service's layers heeds the time, in the order of their ids.
    QQmlListProperty<QmlLayerTimeOptions> layerTimeOptions();

    // Whether the service knows the times of its features.
    bool isTimeAware() const { return rt()->isTimeAware(); }
    // How the service deals with time. Null if it doesn't.
    QmlTimeInfo* timeInfo() const;
    // From when to when the service has features. Null if it doesn't know of time.
    QmlTimeExtent* timeExtent() const;
    // Only features of this time are shown. Null for all. It is shared: its later changes count
    // from the next picture on. A map with an interval sets it too.
    QmlTimeExtent* timeInterval() const;
    void setTimeInterval(QmlTimeExtent* interval);

signals:
    // What the layer tells about the service has changed, as when it is initialized.
    void serviceChanged();
    void timeIntervalChanged();

private:
    Runtime* rt() const { return static_cast<Runtime*>(rtLayer()); }
    auto rtSubLayers() const { return rt()->layers(); }
    auto rtDynamicLayerInfos() const { return rt()->dynamicLayerInfos().infos(); }
    auto rtLayerTimeOptions() const { return rt()->layerTimeOptionsCollection().infos(); }
};
