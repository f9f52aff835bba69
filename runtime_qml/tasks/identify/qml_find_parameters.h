#pragma once

#include "runtime_qml/base/qml_value.h"
#include "runtime_qml/geometry/qml_spatial_reference.h"
#include "runtime_qml/services/qml_layer_info.h"
#include "runtime_qt/tasks/identify/find_parameters.h"

#include <QQmlListProperty>

// The QML type FindParameters says what text to look for. It shares the dynamic layers that it is
// given. Its JSON holds the items of the request.
class QmlFindParameters : public QmlValue<VorlRuntimeQt::FindParameters> {
    Q_OBJECT
    Q_PROPERTY(QString searchText READ searchText WRITE setSearchText NOTIFY searchTextChanged)
    Q_PROPERTY(bool containsSearchText READ containsSearchText WRITE setContainsSearchText NOTIFY
                   containsSearchTextChanged)
    Q_PROPERTY(
        QStringList searchFields READ searchFields WRITE setSearchFields NOTIFY searchFieldsChanged)
    Q_PROPERTY(QmlSpatialReference* outputSpatialRef READ outputSpatialRef WRITE setOutputSpatialRef
                   NOTIFY outputSpatialRefChanged)
    Q_PROPERTY(QVariantMap layerDefinitions READ layerDefinitions WRITE setLayerDefinitions NOTIFY
                   layerDefinitionsChanged)
    Q_PROPERTY(QList<int> layerIds READ layerIds WRITE setLayerIds NOTIFY layerIdsChanged)
    Q_PROPERTY(bool returnGeometry READ returnGeometry WRITE setReturnGeometry NOTIFY
                   returnGeometryChanged)
    Q_PROPERTY(double maxAllowableOffset READ maxAllowableOffset WRITE setMaxAllowableOffset NOTIFY
                   maxAllowableOffsetChanged)
    Q_PROPERTY(int geometryPrecision READ geometryPrecision WRITE setGeometryPrecision NOTIFY
                   geometryPrecisionChanged)
    Q_PROPERTY(
        QQmlListProperty<QmlLayerInfo> dynamicLayers READ dynamicLayers NOTIFY dynamicLayersChanged)
    Q_PROPERTY(bool returnZ READ returnZ WRITE setReturnZ NOTIFY returnZChanged)
    Q_PROPERTY(bool returnM READ returnM WRITE setReturnM NOTIFY returnMChanged)
    Q_PROPERTY(QString geodatabaseVersion READ geodatabaseVersion WRITE setGeodatabaseVersion NOTIFY
                   geodatabaseVersionChanged)
    Q_PROPERTY(QVariantMap json READ json)

public:
    using Value = VorlRuntimeQt::FindParameters;
    using QmlValue::QmlValue;
    QmlFindParameters(const QVariantMap& properties, QObject* parent) : QmlValue(parent) {
        setProperties(properties);
    }

    QVariantMap json() const override { return m_value.generateRequestParams(); }

    QmlSpatialReference* outputSpatialRef() const {
        return newScriptObject<QmlSpatialReference>(m_value.outputSpatialRef());
    }
    void setOutputSpatialRef(QmlSpatialReference* reference);
    // Where clauses, each with the id of its layer, or a list of ids: {"Height > 20": 3}.
    QVariantMap layerDefinitions() const;
    void setLayerDefinitions(const QVariantMap& definitions);
    QQmlListProperty<QmlLayerInfo> dynamicLayers();

    QString searchText() const { return m_value.searchText(); }
    void setSearchText(const QString& value) {
        change(m_value, &Value::searchText, &Value::setSearchText, value,
               &QmlFindParameters::searchTextChanged);
    }
    bool containsSearchText() const { return m_value.isContainsSearchText(); }
    void setContainsSearchText(bool value) {
        change(m_value, &Value::isContainsSearchText, &Value::setContainsSearchText, value,
               &QmlFindParameters::containsSearchTextChanged);
    }
    QStringList searchFields() const { return m_value.searchFields(); }
    void setSearchFields(const QStringList& value) {
        change(m_value, &Value::searchFields, &Value::setSearchFields, value,
               &QmlFindParameters::searchFieldsChanged);
    }
    QList<int> layerIds() const { return m_value.layerIds(); }
    void setLayerIds(const QList<int>& value) {
        change(m_value, &Value::layerIds, &Value::setLayerIds, value,
               &QmlFindParameters::layerIdsChanged);
    }
    double maxAllowableOffset() const { return m_value.maxAllowableOffset(); }
    void setMaxAllowableOffset(double value) {
        change(m_value, &Value::maxAllowableOffset, &Value::setMaxAllowableOffset, value,
               &QmlFindParameters::maxAllowableOffsetChanged);
    }
    bool returnGeometry() const { return m_value.isReturnGeometry(); }
    void setReturnGeometry(bool value) {
        change(m_value, &Value::isReturnGeometry, &Value::setReturnGeometry, value,
               &QmlFindParameters::returnGeometryChanged);
    }
    bool returnZ() const { return m_value.isReturnZ(); }
    void setReturnZ(bool value) {
        change(m_value, &Value::isReturnZ, &Value::setReturnZ, value,
               &QmlFindParameters::returnZChanged);
    }
    bool returnM() const { return m_value.isReturnM(); }
    void setReturnM(bool value) {
        change(m_value, &Value::isReturnM, &Value::setReturnM, value,
               &QmlFindParameters::returnMChanged);
    }
    int geometryPrecision() const { return m_value.geometryPrecision(); }
    void setGeometryPrecision(int value) {
        change(m_value, &Value::geometryPrecision, &Value::setGeometryPrecision, value,
               &QmlFindParameters::geometryPrecisionChanged);
    }
    QString geodatabaseVersion() const { return m_value.geodatabaseVersion(); }
    void setGeodatabaseVersion(const QString& value) {
        change(m_value, &Value::geodatabaseVersion, &Value::setGeodatabaseVersion, value,
               &QmlFindParameters::geodatabaseVersionChanged);
    }

signals:
    void searchTextChanged();
    void containsSearchTextChanged();
    void searchFieldsChanged();
    void outputSpatialRefChanged();
    void layerDefinitionsChanged();
    void layerIdsChanged();
    void returnGeometryChanged();
    void maxAllowableOffsetChanged();
    void geometryPrecisionChanged();
    void dynamicLayersChanged();
    void returnZChanged();
    void returnMChanged();
    void geodatabaseVersionChanged();

private:
    int dynamicLayersCount() const { return m_value.dynamicLayers().size(); }
    QmlLayerInfo* dynamicLayersAt(int index) const;
    void dynamicLayersAppend(QmlLayerInfo* layer);
    void dynamicLayersClear();

    std::vector<QmlLayerInfo::Held> m_dynamicLayers; // keeps alive what the value points to
};
