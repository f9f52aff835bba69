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
    Q_PROPERTY(QmlEnums::StatisticsType statisticsType READ statisticsType WRITE setStatisticsType
                   NOTIFY statisticsTypeChanged)
    Q_PROPERTY(QString onStatisticField READ onStatisticField WRITE setOnStatisticField NOTIFY
                   onStatisticFieldChanged)
    Q_PROPERTY(QString outStatisticFieldName READ outStatisticFieldName WRITE
                   setOutStatisticFieldName NOTIFY outStatisticFieldNameChanged)
    Q_PROPERTY(QString statisticsTypeString READ statisticsTypeString NOTIFY statisticsTypeChanged)
    Q_PROPERTY(QVariantMap json READ json WRITE setJson)

public:
    using QmlValue::QmlValue;

    // What to calculate. `Enums.StatisticsTypeNoType` at first.
    QmlEnums::StatisticsType statisticsType() const {
        return enumCast<QmlEnums::StatisticsType>(m_value.statisticsType());
    }
    void setStatisticsType(QmlEnums::StatisticsType value);
    // The name of the field to calculate with.
    QString onStatisticField() const { return m_value.onStatisticField(); }
    void setOnStatisticField(const QString& value);
    // The name under which the answer has the result. Empty leaves it to the service.
    QString outStatisticFieldName() const { return m_value.outStatisticFieldName(); }
    void setOutStatisticFieldName(const QString& value);
    // The `statisticsType` as services write it, such as "avg".
    QString statisticsTypeString() const;

signals:
    void statisticsTypeChanged();
    void onStatisticFieldChanged();
    void outStatisticFieldNameChanged();
};

// The QML type Query says which features of a layer are wanted, and in which shape.
class QmlQuery : public QmlValue<VorlRuntimeQt::Query> {
    Q_OBJECT
    Q_PROPERTY(QString text READ text WRITE setText NOTIFY textChanged)
    Q_PROPERTY(QString where READ where WRITE setWhere NOTIFY whereChanged)
    Q_PROPERTY(bool returnGeometry READ returnGeometry WRITE setReturnGeometry NOTIFY
                   returnGeometryChanged)
    Q_PROPERTY(bool returnZ READ returnZ WRITE setReturnZ NOTIFY returnZChanged)
    Q_PROPERTY(bool returnM READ returnM WRITE setReturnM NOTIFY returnMChanged)
    Q_PROPERTY(
        bool returnIdsOnly READ returnIdsOnly WRITE setReturnIdsOnly NOTIFY returnIdsOnlyChanged)
    Q_PROPERTY(bool returnCountOnly READ returnCountOnly WRITE setReturnCountOnly NOTIFY
                   returnCountOnlyChanged)
    Q_PROPERTY(bool returnDistinctValues READ returnDistinctValues WRITE setReturnDistinctValues
                   NOTIFY returnDistinctValuesChanged)
    Q_PROPERTY(int maxFeatures READ maxFeatures WRITE setMaxFeatures NOTIFY maxFeaturesChanged)
    Q_PROPERTY(double maxAllowableOffset READ maxAllowableOffset WRITE setMaxAllowableOffset NOTIFY
                   maxAllowableOffsetChanged)
    Q_PROPERTY(QStringList outFields READ outFields WRITE setOutFields NOTIFY outFieldsChanged)
    Q_PROPERTY(int geometryPrecision READ geometryPrecision WRITE setGeometryPrecision NOTIFY
                   geometryPrecisionChanged)
    Q_PROPERTY(QString geodatabaseVersion READ geodatabaseVersion WRITE setGeodatabaseVersion NOTIFY
                   geodatabaseVersionChanged)
    Q_PROPERTY(QStringList groupByFieldsForStatistics READ groupByFieldsForStatistics WRITE
                   setGroupByFieldsForStatistics NOTIFY groupByFieldsForStatisticsChanged)
    Q_PROPERTY(QmlEnums::SpatialRelationship spatialRelationship READ spatialRelationship WRITE
                   setSpatialRelationship NOTIFY spatialRelationshipChanged)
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
    Q_PROPERTY(QVariantMap json READ json WRITE setJson)

public:
    using QmlValue::QmlValue;
    QmlQuery(const QVariantMap& properties, QObject* parent);

    // The argument of an operation: such a wrapper, or a plain object with the members of a query's
    // JSON, in which the geometry may be a Geometry, or with the names of this type's properties.
    // What a query does not have is logged. Throws where that cannot be read: without it the query
    // would find everything.
    static VorlRuntimeQt::Query rtQuery(const QVariant& argument);
    void setJson(const QVariantMap& json) override;

    // What the field that names a feature best shall contain. Empty for anything.
    QString text() const { return m_value.text(); }
    void setText(const QString& value);
    // An SQL condition, such as "HEIGHT > 20". Empty for none.
    QString where() const { return m_value.where(); }
    void setWhere(const QString& value);
    // Whether the features come with their geometries. On at first.
    bool returnGeometry() const { return m_value.isReturnGeometry(); }
    void setReturnGeometry(bool value);
    // Whether the geometries come with their heights. Off at first.
    bool returnZ() const { return m_value.isReturnZ(); }
    void setReturnZ(bool value);
    // Whether the geometries come with their measures. Off at first.
    bool returnM() const { return m_value.isReturnM(); }
    void setReturnM(bool value);
    // Whether the answer has the object ids alone. Off at first.
    bool returnIdsOnly() const { return m_value.isReturnIdsOnly(); }
    void setReturnIdsOnly(bool value);
    // Whether the answer only tells how many features there are. Off at first.
    bool returnCountOnly() const { return m_value.isReturnCountOnly(); }
    void setReturnCountOnly(bool value);
    // Whether features with the same values come once. Off at first.
    bool returnDistinctValues() const { return m_value.isReturnDistinctValues(); }
    void setReturnDistinctValues(bool value);
    // How many features of the answer are kept. -1, as at first, for all.
    int maxFeatures() const { return m_value.maxFeatures(); }
    void setMaxFeatures(int value);
    // How far the geometries may stray from the exact ones, in the units of their spatial
    // reference. 0, as at first, for exact ones. Queries of a local table ignore this and
    // `geometryPrecision`, as the next update would store the coarser shape.
    double maxAllowableOffset() const { return m_value.maxAllowableOffset(); }
    void setMaxAllowableOffset(double value);
    // The names of the attributes that the features come with. "*" stands for all. Empty leaves it
    // to the service; a local table then gives all.
    QStringList outFields() const { return m_value.outFields(); }
    void setOutFields(const QStringList& value);
    // The decimal places of the coordinates. -1, as at first, for all.
    int geometryPrecision() const { return m_value.geometryPrecision(); }
    void setGeometryPrecision(int value);
    // The version of the service's database to query. Empty for the default one.
    QString geodatabaseVersion() const { return m_value.geodatabaseVersion(); }
    void setGeodatabaseVersion(const QString& value);
    // The names of the fields whose values group the features for `outStatistics`: each group gets
    // its own.
    QStringList groupByFieldsForStatistics() const { return m_value.groupByFieldsForStatistics(); }
    void setGroupByFieldsForStatistics(const QStringList& value);
    // How a feature has to lie to the `geometry`. At first it has to intersect it.
    QmlEnums::SpatialRelationship spatialRelationship() const {
        return enumCast<QmlEnums::SpatialRelationship>(m_value.spatialRelationship());
    }
    void setSpatialRelationship(QmlEnums::SpatialRelationship value);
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

    // Each entry is an object with "fieldName" and "order": Enums.OrderByFieldsAscending or
    // Enums.OrderByFieldsDescending.
    QVariantList orderByFields() const;
    void setOrderByFields(const QVariantList& entries);
    // Has the service calculate these, in place of giving the features. Each is copied, so set them
    // again after a change.
    QQmlListProperty<QmlOutStatistics> outStatistics();

signals:
    void textChanged();
    void whereChanged();
    void returnGeometryChanged();
    void returnZChanged();
    void returnMChanged();
    void returnIdsOnlyChanged();
    void returnCountOnlyChanged();
    void returnDistinctValuesChanged();
    void maxFeaturesChanged();
    void maxAllowableOffsetChanged();
    void objectIdsChanged();
    void outFieldsChanged();
    void geometryChanged();
    void geometryPrecisionChanged();
    void outSpatialReferenceChanged();
    void spatialRelationshipChanged();
    void dynamicLayerInfoChanged();
    void timeExtentChanged();
    void geodatabaseVersionChanged();
    void outStatisticsChanged();
    void groupByFieldsForStatisticsChanged();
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
