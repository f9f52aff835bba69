#pragma once

#include "runtime_qml/base/part_link.h"
#include "runtime_qml/base/qml_value.h"
#include "runtime_qml/geometry/qml_envelope.h"
#include "runtime_qml/services/qml_layer_info.h"
#include "runtime_qml/services/qml_time_extent.h"
#include "runtime_qt/tasks/identify/identify_parameters.h"

#include <QQmlListProperty>

// The QML type IdentifyParameters says where to identify features, and what the map looks like. It
// copies geometries, and shares the other objects that it is given.
class QmlIdentifyParameters : public QmlValue<VorlRuntimeQt::IdentifyParameters> {
    Q_OBJECT
    Q_PROPERTY(QmlGeometry* geometry READ geometry WRITE setGeometry NOTIFY geometryChanged)
    Q_PROPERTY(QmlEnvelope* mapExtent READ mapExtent WRITE setMapExtent NOTIFY mapExtentChanged)
    Q_PROPERTY(
        QmlEnums::LayerMode layerMode READ layerMode WRITE setLayerMode NOTIFY layerModeChanged)
    Q_PROPERTY(QList<int> layers READ layers WRITE setLayers NOTIFY layersChanged)
    // The width of the map item, in pixels.
    QML_PROPERTY(int, mapWidth, setMapWidth, m_value)
    // The height of the map item, in pixels.
    QML_PROPERTY(int, mapHeight, setMapHeight, m_value)
    // Not sent: the service is told the screen's.
    QML_PROPERTY(int, DPI, setDPI, m_value)
    Q_PROPERTY(double tolerance READ tolerance WRITE setTolerance NOTIFY toleranceChanged)
    // The decimal places of the coordinates. -1, as at first, for all.
    QML_PROPERTY(int, geometryPrecision, setGeometryPrecision, m_value)
    // Whether the features come with their geometries. On at first.
    QML_PROPERTY_OF(bool, returnGeometry, setReturnGeometry, m_value, isReturnGeometry)
    // Whether the geometries come with their heights. Off at first.
    QML_PROPERTY_OF(bool, returnZ, setReturnZ, m_value, isReturnZ)
    // Whether the geometries come with their measures. Off at first.
    QML_PROPERTY_OF(bool, returnM, setReturnM, m_value, isReturnM)
    Q_PROPERTY(QVariantMap layerDefinitions READ layerDefinitions WRITE setLayerDefinitions NOTIFY
                   layerDefinitionsChanged)
    Q_PROPERTY(
        QmlTimeExtent* timeExtent READ timeExtent WRITE setTimeExtent NOTIFY timeExtentChanged)
    Q_PROPERTY(QQmlListProperty<QmlLayerTimeOptions> layerTimeOptions READ layerTimeOptions NOTIFY
                   layerTimeOptionsChanged)
    Q_PROPERTY(
        QQmlListProperty<QmlLayerInfo> dynamicLayers READ dynamicLayers NOTIFY dynamicLayersChanged)
    // The version of the service's database to look in. Empty for the default one.
    QML_PROPERTY(QString, geodatabaseVersion, setGeodatabaseVersion, m_value)
    Q_PROPERTY(QVariantMap json READ followedJson WRITE writeJson NOTIFY objectChanged)

public:
    using Value = VorlRuntimeQt::IdentifyParameters;
    using QmlValue::QmlValue;
    QmlIdentifyParameters(const QVariantMap& properties, QObject* parent) : QmlValue(parent) {
        setProperties(properties);
    }

    // Anything but such a wrapper gives the default parameters.
    static Value rtIdentifyParameters(const QVariant& argument);

    // Where to look. Copied when it is read and when it is written, so set it again after a change.
    QmlGeometry* geometry() const {
        return writablePart(this, "geometry", QmlGeometryFactory::create(m_value.geometry()));
    }
    void setGeometry(QmlGeometry* geometry);
    // What the map shows, such as `Map.extent`. Copied like `geometry`.
    QmlEnvelope* mapExtent() const {
        return writablePart(this, "mapExtent", newScriptObject<QmlEnvelope>(m_value.mapExtent()));
    }
    void setMapExtent(QmlEnvelope* extent);
    // How far from the geometry a feature may lie, in whole pixels. 5 at first.
    double tolerance() const { return m_value.tolerance(); }
    void setTolerance(double pixels);

    // Whether to look in all layers, as at first, in those that show, or for the topmost one that
    // has something there.
    QmlEnums::LayerMode layerMode() const { return m_value.layerMode(); }
    void setLayerMode(QmlEnums::LayerMode mode);
    // The ids of the layers to look in. Empty for all.
    QList<int> layers() const { return m_value.layers(); }
    void setLayers(const QList<int>& ids);
    // Where clauses, each with the id of its layer, or a list of ids: {"Height > 20": 3}.
    QVariantMap layerDefinitions() const;
    void setLayerDefinitions(const QVariantMap& definitions);
    // Other data or symbols for the service's layers, if it supports that.
    QQmlListProperty<QmlLayerInfo> dynamicLayers();

    // Only features of this time are found. Null for all. It is shared: its later changes count.
    QmlTimeExtent* timeExtent() const;
    void setTimeExtent(QmlTimeExtent* extent);
    // How single layers heed the time.
    QQmlListProperty<QmlLayerTimeOptions> layerTimeOptions();

signals:
    void geometryChanged();
    void mapExtentChanged();
    void layerModeChanged();
    void layersChanged();
    void toleranceChanged();
    void layerDefinitionsChanged();
    void timeExtentChanged();
    void layerTimeOptionsChanged();
    void dynamicLayersChanged();

private:
    int dynamicLayerCount() const { return m_value.dynamicLayers().size(); }
    QmlLayerInfo* dynamicLayerAt(int index) const;
    void appendDynamicLayer(QmlLayerInfo* layer);
    void clearDynamicLayers();

    int timeOptionsCount() const { return m_value.layerTimeOptions().size(); }
    QmlLayerTimeOptions* timeOptionsAt(int index) const;
    void appendTimeOptions(QmlLayerTimeOptions* options);
    void clearTimeOptions();

    // These keep alive what the value points to.
    std::optional<PartLink<VorlRuntimeQt::TimeExtent>> m_time;
    std::vector<QmlLayerInfo::Held> m_dynamicLayers;
    std::vector<QmlLayerInfo::Held> m_timeOptions;
};
