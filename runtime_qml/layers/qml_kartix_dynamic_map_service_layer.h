#pragma once

#include "runtime_qml/layers/qml_dynamic_layer.h"
#include "runtime_qml/services/qml_layer_info.h"
#include "runtime_qml/services/qml_map_service_info.h"
#include "runtime_qt/layers/dynamic/kartix_dynamic_map_service_layer.h"

// The QML type KartixDynamicMapServiceLayer shows a map service. What it tells about the service is
// known once it is initialized. The elements of its lists stand for the layer's own objects: change
// them, then call `refresh`.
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

    QQmlListProperty<QmlMapServiceLayerInfo> layers();
    Q_INVOKABLE QmlMapServiceLayerInfo* subLayerById(int layerId) const;
    Q_INVOKABLE QmlMapServiceLayerInfo* subLayerByName(const QString& layerName) const;

    // These two lists are in the order of the layers' ids.
    bool dynamicLayersSupported() const { return rt()->isDynamicLayersSupported(); }
    QQmlListProperty<QmlDynamicLayerInfo> dynamicLayerInfos();
    QQmlListProperty<QmlLayerTimeOptions> layerTimeOptions();

    bool isTimeAware() const { return rt()->isTimeAware(); }
    QmlTimeInfo* timeInfo() const;
    QmlTimeExtent* timeExtent() const;
    // It is shared: its later changes count from the next picture on.
    QmlTimeExtent* timeInterval() const;
    void setTimeInterval(QmlTimeExtent* interval);

signals:
    void serviceChanged();
    void timeIntervalChanged();

private:
    Runtime* rt() const { return static_cast<Runtime*>(rtLayer()); }
    auto rtSubLayers() const { return rt()->layers(); }
    auto rtDynamicLayerInfos() const { return rt()->dynamicLayerInfos().infos(); }
    auto rtLayerTimeOptions() const { return rt()->layerTimeOptionsCollection().infos(); }
};
