#pragma once

#include "runtime_qml/base/qml_value.h"
#include "runtime_qml/geometry/qml_spatial_reference.h"
#include "runtime_qml/services/qml_layer_info.h"
#include "runtime_qt/tasks/identify/find_parameters.h"

#include <QQmlListProperty>

// The QML type FindParameters says what text to look for. It shares the dynamic layers that it is
// given. Its JSON holds the items of the request, and is empty without a `searchText`.
class QmlFindParameters : public QmlValue<VorlRuntimeQt::FindParameters> {
    Q_OBJECT
    QML_PROPERTY(QString, searchText, setSearchText, m_value)
    // Whether the text may be a part of a value, as at first, or must be the whole.
    QML_PROPERTY_OF(bool, containsSearchText, setContainsSearchText, m_value, isContainsSearchText)
    // The names of the attributes to search. Empty for all.
    QML_PROPERTY(QStringList, searchFields, setSearchFields, m_value)
    Q_PROPERTY(QmlSpatialReference* outputSpatialRef READ outputSpatialRef WRITE setOutputSpatialRef
                   NOTIFY outputSpatialRefChanged)
    Q_PROPERTY(QVariantMap layerDefinitions READ layerDefinitions WRITE setLayerDefinitions NOTIFY
                   layerDefinitionsChanged)
    // The ids of the layers to search.
    QML_PROPERTY(QList<int>, layerIds, setLayerIds, m_value)
    // Whether the features come with their geometries. On at first.
    QML_PROPERTY_OF(bool, returnGeometry, setReturnGeometry, m_value, isReturnGeometry)
    // How far the geometries may stray from the exact ones, in the units of their spatial
    // reference. NaN, as at first, for exact ones.
    QML_PROPERTY(double, maxAllowableOffset, setMaxAllowableOffset, m_value)
    // The decimal places of the coordinates. -1, as at first, for all.
    QML_PROPERTY(int, geometryPrecision, setGeometryPrecision, m_value)
    Q_PROPERTY(
        QQmlListProperty<QmlLayerInfo> dynamicLayers READ dynamicLayers NOTIFY dynamicLayersChanged)
    // Whether the geometries come with their heights. Off at first.
    QML_PROPERTY_OF(bool, returnZ, setReturnZ, m_value, isReturnZ)
    // Whether the geometries come with their measures. Off at first.
    QML_PROPERTY_OF(bool, returnM, setReturnM, m_value, isReturnM)
    // The version of the service's database to search. Empty for the default one.
    QML_PROPERTY(QString, geodatabaseVersion, setGeodatabaseVersion, m_value)
    Q_PROPERTY(QVariantMap json READ followedJson NOTIFY objectChanged)

public:
    using Value = VorlRuntimeQt::FindParameters;
    using QmlValue::QmlValue;
    QmlFindParameters(const QVariantMap& properties, QObject* parent) : QmlValue(parent) {
        setProperties(properties);
    }

    QVariantMap json() const override { return m_value.generateRequestParams(); }

    // In which the geometries come. Copied when it is read and when it is written, so set it again
    // after a change. Null leaves it to the service.
    QmlSpatialReference* outputSpatialRef() const {
        return writablePart(this, "outputSpatialRef",
                            newScriptObject<QmlSpatialReference>(m_value.outputSpatialRef()));
    }
    void setOutputSpatialRef(QmlSpatialReference* reference);
    // Where clauses, each with the id of its layer, or a list of ids: {"Height > 20": 3}.
    QVariantMap layerDefinitions() const;
    void setLayerDefinitions(const QVariantMap& definitions);
    // Other data or symbols for the service's layers, if it supports that.
    QQmlListProperty<QmlLayerInfo> dynamicLayers();

signals:
    void outputSpatialRefChanged();
    void layerDefinitionsChanged();
    void dynamicLayersChanged();

private:
    int dynamicLayersCount() const { return m_value.dynamicLayers().size(); }
    QmlLayerInfo* dynamicLayersAt(int index) const;
    void dynamicLayersAppend(QmlLayerInfo* layer);
    void dynamicLayersClear();

    std::vector<QmlLayerInfo::Held> m_dynamicLayers; // keeps alive what the value points to
};
