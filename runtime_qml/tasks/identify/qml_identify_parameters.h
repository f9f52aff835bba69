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
    Q_PROPERTY(int mapWidth READ mapWidth WRITE setMapWidth NOTIFY mapWidthChanged)
    Q_PROPERTY(int mapHeight READ mapHeight WRITE setMapHeight NOTIFY mapHeightChanged)
    Q_PROPERTY(int DPI READ DPI WRITE setDPI NOTIFY DPIChanged)
    Q_PROPERTY(double tolerance READ tolerance WRITE setTolerance NOTIFY toleranceChanged)
    Q_PROPERTY(int geometryPrecision READ geometryPrecision WRITE setGeometryPrecision NOTIFY
                   geometryPrecisionChanged)
    Q_PROPERTY(bool returnGeometry READ returnGeometry WRITE setReturnGeometry NOTIFY
                   returnGeometryChanged)
    Q_PROPERTY(bool returnZ READ returnZ WRITE setReturnZ NOTIFY returnZChanged)
    Q_PROPERTY(bool returnM READ returnM WRITE setReturnM NOTIFY returnMChanged)
    Q_PROPERTY(QVariantMap layerDefinitions READ layerDefinitions WRITE setLayerDefinitions NOTIFY
                   layerDefinitionsChanged)
    Q_PROPERTY(
        QmlTimeExtent* timeExtent READ timeExtent WRITE setTimeExtent NOTIFY timeExtentChanged)
    Q_PROPERTY(QQmlListProperty<QmlLayerTimeOptions> layerTimeOptions READ layerTimeOptions NOTIFY
                   layerTimeOptionsChanged)
    Q_PROPERTY(
        QQmlListProperty<QmlLayerInfo> dynamicLayers READ dynamicLayers NOTIFY dynamicLayersChanged)
    Q_PROPERTY(QString geodatabaseVersion READ geodatabaseVersion WRITE setGeodatabaseVersion NOTIFY
                   geodatabaseVersionChanged)
    Q_PROPERTY(QVariantMap json READ json WRITE setJson)

public:
    using Value = VorlRuntimeQt::IdentifyParameters;
    using QmlValue::QmlValue;
    QmlIdentifyParameters(const QVariantMap& properties, QObject* parent) : QmlValue(parent) {
        setProperties(properties);
    }

    // Anything but such a wrapper gives the default parameters.
    static Value rtIdentifyParameters(const QVariant& argument);

    QmlGeometry* geometry() const { return QmlGeometryFactory::create(m_value.geometry()); }
    void setGeometry(QmlGeometry* geometry);
    QmlEnvelope* mapExtent() const { return newScriptObject<QmlEnvelope>(m_value.mapExtent()); }
    void setMapExtent(QmlEnvelope* extent);
    // In whole pixels.
    double tolerance() const { return m_value.tolerance(); }
    void setTolerance(double pixels);

    QmlEnums::LayerMode layerMode() const {
        return enumCast<QmlEnums::LayerMode>(m_value.layerMode());
    }
    void setLayerMode(QmlEnums::LayerMode mode);
    QList<int> layers() const { return m_value.layers(); }
    void setLayers(const QList<int>& ids);
    // Where clauses, each with the id of its layer, or a list of ids: {"Height > 20": 3}.
    QVariantMap layerDefinitions() const;
    void setLayerDefinitions(const QVariantMap& definitions);
    QQmlListProperty<QmlLayerInfo> dynamicLayers();

    QmlTimeExtent* timeExtent() const;
    void setTimeExtent(QmlTimeExtent* extent);
    QQmlListProperty<QmlLayerTimeOptions> layerTimeOptions();

    int mapWidth() const { return m_value.mapWidth(); }
    void setMapWidth(int value) {
        change(m_value, &Value::mapWidth, &Value::setMapWidth, value,
               &QmlIdentifyParameters::mapWidthChanged);
    }
    int mapHeight() const { return m_value.mapHeight(); }
    void setMapHeight(int value) {
        change(m_value, &Value::mapHeight, &Value::setMapHeight, value,
               &QmlIdentifyParameters::mapHeightChanged);
    }
    // Not sent: the service is told the screen's.
    int DPI() const { return m_value.DPI(); }
    void setDPI(int value) {
        change(m_value, &Value::DPI, &Value::setDPI, value, &QmlIdentifyParameters::DPIChanged);
    }
    bool returnGeometry() const { return m_value.isReturnGeometry(); }
    void setReturnGeometry(bool value) {
        change(m_value, &Value::isReturnGeometry, &Value::setReturnGeometry, value,
               &QmlIdentifyParameters::returnGeometryChanged);
    }
    bool returnZ() const { return m_value.isReturnZ(); }
    void setReturnZ(bool value) {
        change(m_value, &Value::isReturnZ, &Value::setReturnZ, value,
               &QmlIdentifyParameters::returnZChanged);
    }
    bool returnM() const { return m_value.isReturnM(); }
    void setReturnM(bool value) {
        change(m_value, &Value::isReturnM, &Value::setReturnM, value,
               &QmlIdentifyParameters::returnMChanged);
    }
    int geometryPrecision() const { return m_value.geometryPrecision(); }
    void setGeometryPrecision(int value) {
        change(m_value, &Value::geometryPrecision, &Value::setGeometryPrecision, value,
               &QmlIdentifyParameters::geometryPrecisionChanged);
    }
    QString geodatabaseVersion() const { return m_value.geodatabaseVersion(); }
    void setGeodatabaseVersion(const QString& value) {
        change(m_value, &Value::geodatabaseVersion, &Value::setGeodatabaseVersion, value,
               &QmlIdentifyParameters::geodatabaseVersionChanged);
    }

signals:
    void geometryChanged();
    void mapExtentChanged();
    void layerModeChanged();
    void layersChanged();
    void mapWidthChanged();
    void mapHeightChanged();
    void DPIChanged();
    void toleranceChanged();
    void geometryPrecisionChanged();
    void returnGeometryChanged();
    void returnZChanged();
    void returnMChanged();
    void layerDefinitionsChanged();
    void timeExtentChanged();
    void layerTimeOptionsChanged();
    void dynamicLayersChanged();
    void geodatabaseVersionChanged();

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
