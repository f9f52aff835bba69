#pragma once

#include "runtime_qml/services/qml_drawing_info.h"
#include "runtime_qml/services/qml_layer_source.h"
#include "runtime_qml/services/qml_time_options.h"
#include "runtime_qt/services/dynamic_layers/dynamic_layer_info.h"
#include "runtime_qt/services/dynamic_layers/layer_time_options.h"

// The QML type LayerInfo names one layer of a map service, and may give it another source or a
// filter.
//
// The objects that a QmlLayerInfo and its kinds are given are shared: their later changes count.
class QmlLayerInfo : public QmlJsonObject<VorlRuntimeQt::LayerInfo> {
    Q_OBJECT
    // The layer's number in its service, -1 for none.
    QML_PROPERTY(int, layerId, setLayerId, *m_object)
    // Which features are drawn, as an SQL condition. Empty for all.
    QML_PROPERTY(QString, definitionExpression, setDefinitionExpression, *m_object)
    // Where the features come from. Later changes of the source count. For the service's own layer,
    // call `resetToDefault` of a DynamicLayerInfo.
    Q_PROPERTY(
        QmlLayerSource* layerSource READ layerSource WRITE setLayerSource NOTIFY layerSourceChanged)
    Q_PROPERTY(QVariantMap json READ followedJson WRITE writeJson NOTIFY objectChanged)

public:
    using QmlJsonObject::QmlJsonObject;

    VorlRuntimeQt::LayerInfo* rtLayerInfo() const { return rtObject(); }

    QmlLayerSource* layerSource() const;
    void setLayerSource(QmlLayerSource* value);

signals:
    void layerSourceChanged();
};

// The QML type DynamicLayerInfo asks a map service to draw one of its layers otherwise than it
// would.
class QmlDynamicLayerInfo : public QmlLayerInfo {
    Q_OBJECT
    // How the layer follows the map's time. Later changes of the options count. Null for the
    // service's own way.
    Q_PROPERTY(
        QmlTimeOptions* timeOptions READ timeOptions WRITE setTimeOptions NOTIFY timeOptionsChanged)
    // How the layer is drawn. Later changes of it count. Null for the service's own way.
    Q_PROPERTY(
        QmlDrawingInfo* drawingInfo READ drawingInfo WRITE setDrawingInfo NOTIFY drawingInfoChanged)
    // Whether the layer is drawn. `json` doesn't hold this.
    QML_PROPERTY_OF(bool, visible, setVisible, *rtDynamicLayerInfo(), isVisible)

public:
    explicit QmlDynamicLayerInfo(QObject* parent = nullptr)
        : QmlLayerInfo(newOfKind<VorlRuntimeQt::DynamicLayerInfo>(), parent) {}
    QmlDynamicLayerInfo(VorlRuntimeQt::DynamicLayerInfo* info, QObject* parent)
        : QmlLayerInfo(info, parent) {}

    VorlRuntimeQt::DynamicLayerInfo* rtDynamicLayerInfo() const {
        return as<VorlRuntimeQt::DynamicLayerInfo>();
    }

    QmlTimeOptions* timeOptions() const;
    void setTimeOptions(QmlTimeOptions* value);
    QmlDrawingInfo* drawingInfo() const;
    void setDrawingInfo(QmlDrawingInfo* value);

    // Makes the service's layer of this id the source again.
    Q_INVOKABLE void resetToDefault();

signals:
    void timeOptionsChanged();
    void drawingInfoChanged();
};

// The QML type LayerTimeOptions gives one layer of a map service its time options.
class QmlLayerTimeOptions : public QmlLayerInfo {
    Q_OBJECT
    // Later changes of the options count. Null for the service's own way.
    Q_PROPERTY(
        QmlTimeOptions* timeOptions READ timeOptions WRITE setTimeOptions NOTIFY timeOptionsChanged)

public:
    explicit QmlLayerTimeOptions(QObject* parent = nullptr)
        : QmlLayerInfo(newOfKind<VorlRuntimeQt::LayerTimeOptions>(), parent) {}
    QmlLayerTimeOptions(VorlRuntimeQt::LayerTimeOptions* options, QObject* parent)
        : QmlLayerInfo(options, parent) {}

    VorlRuntimeQt::LayerTimeOptions* rtLayerTimeOptions() const {
        return as<VorlRuntimeQt::LayerTimeOptions>();
    }

    QmlTimeOptions* timeOptions() const;
    void setTimeOptions(QmlTimeOptions* value);

signals:
    void timeOptionsChanged();
};
