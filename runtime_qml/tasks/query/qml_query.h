#pragma once

#include "runtime_qml/base/part_link.h"
#include "runtime_qml/base/qml_value.h"
#include "runtime_qml/geometry/qml_geometry.h"
#include "runtime_qml/services/qml_layer_info.h"
#include "runtime_qml/services/qml_time_extent.h"
#include "runtime_qt/tasks/query/query.h"

// The QML type OutStatistics asks for one statistic of a field.
class QmlOutStatistics : public QmlValue<VorlRuntimeQt::OutStatistics> {
    Q_OBJECT
    // What to calculate. `Enums.StatisticsTypeNoType` at first.
    QML_PROPERTY(QmlEnums::StatisticsType, statisticsType, setStatisticsType, m_value)
    // The name of the field to calculate with.
    QML_PROPERTY(QString, onStatisticField, setOnStatisticField, m_value)
    // The name under which the answer has the result. Empty leaves it to the service.
    QML_PROPERTY(QString, outStatisticFieldName, setOutStatisticFieldName, m_value)
    Q_PROPERTY(QString statisticsTypeString READ statisticsTypeString NOTIFY statisticsTypeChanged)
    Q_PROPERTY(QVariantMap json READ followedJson WRITE writeJson NOTIFY objectChanged)

public:
    using QmlValue::QmlValue;

    // The `statisticsType` as services write it, such as "avg".
    QString statisticsTypeString() const;
};

// The QML type Query says which features of a layer are wanted, and in which shape. A call that
// takes its JSON takes a plain object with the names of these properties, `{ where: "Height > 5"
// }`, or with those of a service's request, such as `outSR: 4326` for `outSpatialReference`. The
// same holds for each of its `outStatistics`: `{ statisticsType: Enums.StatisticsTypeSum,
// onStatisticField: "Height" }`.
class QmlQuery : public QmlValue<VorlRuntimeQt::Query> {
    Q_OBJECT
    // What the field that names a feature best shall contain. Empty for anything. Tables that don't
    // come from a service have no such field, and refuse it: give them a `where`.
    QML_PROPERTY(QString, text, setText, m_value)
    // An SQL condition, such as "HEIGHT > 20". Empty for none. A table on the device takes the
    // times in it, as in "Seen >= timestamp '2024-02-29 08:00:00'", as UTC.
    QML_PROPERTY(QString, where, setWhere, m_value)
    // Whether the features come with their geometries. On at first. Those of a local table always
    // have theirs.
    QML_PROPERTY_OF(bool, returnGeometry, setReturnGeometry, m_value, isReturnGeometry)
    // Whether the geometries come with their heights. Off at first.
    QML_PROPERTY_OF(bool, returnZ, setReturnZ, m_value, isReturnZ)
    // Whether the geometries come with their measures. Off at first.
    QML_PROPERTY_OF(bool, returnM, setReturnM, m_value, isReturnM)
    // Whether a service's answer has the object ids alone. Off at first. For a table's, call
    // `queryIds`.
    QML_PROPERTY_OF(bool, returnIdsOnly, setReturnIdsOnly, m_value, isReturnIdsOnly)
    // Whether a service's answer only tells how many features there are. Off at first.
    QML_PROPERTY_OF(bool, returnCountOnly, setReturnCountOnly, m_value, isReturnCountOnly)
    // Whether features with the same values come once. Off at first.
    QML_PROPERTY_OF(bool, returnDistinctValues, setReturnDistinctValues, m_value,
                    isReturnDistinctValues)
    // How many features of the answer are kept. -1, as at first, for all.
    QML_PROPERTY(int, maxFeatures, setMaxFeatures, m_value)
    // How far the geometries may stray from the exact ones, in the units of their spatial
    // reference. 0, as at first, for exact ones. Queries of a local table ignore this and
    // `geometryPrecision`, as the next update would store the coarser shape.
    QML_PROPERTY(double, maxAllowableOffset, setMaxAllowableOffset, m_value)
    // The names of the attributes that the features come with. "*" stands for all. Empty leaves it
    // to the service; a local table then gives all.
    QML_PROPERTY(QStringList, outFields, setOutFields, m_value)
    // The decimal places of the coordinates. -1, as at first, for all.
    QML_PROPERTY(int, geometryPrecision, setGeometryPrecision, m_value)
    // The version of the service's database to query. Empty for the default one.
    QML_PROPERTY(QString, geodatabaseVersion, setGeodatabaseVersion, m_value)
    // The names of the fields whose values group the features for `outStatistics`: each group gets
    // its own.
    QML_PROPERTY(QStringList, groupByFieldsForStatistics, setGroupByFieldsForStatistics, m_value)
    // How a feature has to lie to the `geometry`. At first it has to intersect it, which finds all
    // that meets it; "touches" finds only what meets it at an edge or an end.
    QML_PROPERTY(QmlEnums::SpatialRelationship, spatialRelationship, setSpatialRelationship,
                 m_value)
    Q_PROPERTY(QString spatialRelationshipString READ spatialRelationshipString NOTIFY
                   spatialRelationshipChanged)
    Q_PROPERTY(QmlGeometry* geometry READ geometry WRITE setGeometry NOTIFY geometryChanged)
    Q_PROPERTY(QStringList objectIds READ objectIds WRITE setObjectIds NOTIFY objectIdsChanged)
    Q_PROPERTY(QmlSpatialReference* outSpatialReference READ outSpatialReference WRITE
                   setOutSpatialReference NOTIFY outSpatialReferenceChanged)
    Q_PROPERTY(QmlDynamicLayerInfo* dynamicLayerInfo READ dynamicLayerInfo WRITE setDynamicLayerInfo
                   NOTIFY dynamicLayerInfoChanged)
    Q_PROPERTY(
        QmlTimeExtent* timeExtent READ timeExtent WRITE setTimeExtent NOTIFY timeExtentChanged)
    Q_PROPERTY(QVariantList orderByFields READ orderByFields WRITE setOrderByFields NOTIFY
                   orderByFieldsChanged)
    Q_PROPERTY(QQmlListProperty<QmlOutStatistics> outStatistics READ outStatistics NOTIFY
                   outStatisticsChanged)
    Q_PROPERTY(QVariantMap json READ followedJson WRITE writeJson NOTIFY objectChanged)

public:
    using QmlValue::QmlValue;
    QmlQuery(const QVariantMap& properties, QObject* parent);

    // The argument of an operation: such a wrapper, or a plain object with the members of a query's
    // JSON, in which the geometry may be a Geometry, or with the names of this type's properties.
    // What a query does not have is logged. Throws where that cannot be read: without it the query
    // would find everything.
    static VorlRuntimeQt::Query rtQuery(const QVariant& argument);
    void setJson(const QVariantMap& json) override;

    // The `spatialRelationship` as services write it.
    QString spatialRelationshipString() const;
    // Where the features have to lie. Null for anywhere. Copied when it is read and when it is
    // written, so set it again after a change.
    QmlGeometry* geometry() const;
    void setGeometry(QmlGeometry* geometry);
    // The ids of the wanted features, as decimal texts. Empty for all.
    QStringList objectIds() const;
    void setObjectIds(const QStringList& ids);
    // In which the geometries come. Null leaves it to the service. Copied like `geometry`.
    QmlSpatialReference* outSpatialReference() const;
    void setOutSpatialReference(QmlSpatialReference* reference);

    // Other data for the layer, if its service supports that. It is shared: its later changes
    // count.
    QmlDynamicLayerInfo* dynamicLayerInfo() const;
    void setDynamicLayerInfo(QmlDynamicLayerInfo* value);
    // Only features of this time are found. Null for all. Only a layer that says in which fields
    // its rows have their times heeds it. It is shared: its later changes count.
    QmlTimeExtent* timeExtent() const;
    void setTimeExtent(QmlTimeExtent* value);

    // Each entry is an object with "fieldName" and "order", which is Enums.OrderByFieldsAscending
    // or Enums.OrderByFieldsDescending, or a text such as "Height DESC". It reads as an object.
    QVariantList orderByFields() const;
    void setOrderByFields(const QVariantList& entries);
    // Has the service calculate these, in place of giving the features. Each is copied, so set them
    // again after a change.
    QQmlListProperty<QmlOutStatistics> outStatistics();

signals:
    void objectIdsChanged();
    void geometryChanged();
    void outSpatialReferenceChanged();
    void dynamicLayerInfoChanged();
    void timeExtentChanged();
    void outStatisticsChanged();
    void orderByFieldsChanged();

private:
    int statisticCount() const { return m_value.outStatistics().size(); }
    QmlOutStatistics* statisticAt(int index) const;
    void appendStatistic(QmlOutStatistics* statistic);
    void replaceStatistic(int index, QmlOutStatistics* statistic);
    void clearStatistics();

    std::optional<PartLink<VorlRuntimeQt::LayerInfo>> m_layerLink;
    std::optional<PartLink<VorlRuntimeQt::TimeExtent>> m_timeLink;
};
