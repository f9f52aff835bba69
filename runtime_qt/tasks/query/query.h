#pragma once

#include "runtime_qt/core/qml_enums.h"
#include "runtime_qt/core/record.h"
#include "runtime_qt/geometry/geometry.h"
#include "runtime_qt/services/base/lent_objects.h"
#include "runtime_qt/services/dynamic_layers/dynamic_layer_info.h"
#include "runtime_qt/services/time/time_extent.h"

namespace VorlRuntimeQt {

using SpatialRelationship = QmlEnums::SpatialRelationship;
using enum QmlEnums::SpatialRelationship;

using StatisticsType = QmlEnums::StatisticsType;
using enum QmlEnums::StatisticsType;

using OrderByFields = QmlEnums::OrderByFields;
using enum QmlEnums::OrderByFields;

// This value asks for one statistic of a field.
class OutStatistics : public Json_record<OutStatistics> {
public:
    static const Record<OutStatistics>& record();

    OutStatistics() = default;
    OutStatistics(StatisticsType type, const QString& onField, const QString& outFieldName)
        : type_(type), onField_(onField), outFieldName_(outFieldName) {}

    // `statisticsType` is `type` by the name that it has in QML.
    StatisticsType statisticsType() const { return type_; }
    void setStatisticsType(StatisticsType type) { type_ = type; }
    StatisticsType type() const { return type_; }
    void setType(StatisticsType type) { type_ = type; }
    QString onStatisticField() const { return onField_; }
    void setOnStatisticField(const QString& name) { onField_ = name; }
    QString outStatisticFieldName() const { return outFieldName_; }
    void setOutStatisticFieldName(const QString& name) { outFieldName_ = name; }

    static QString statisticsTypeToString(StatisticsType type);
    static StatisticsType stringToStatisticsType(const QString& literal);

private:
    StatisticsType type_ = StatisticsTypeNoType;
    QString onField_;
    QString outFieldName_;
};

// A query says which features of a layer are wanted, and in which shape. It is a value: a copy has
// its own clones of the time extent and the dynamic layer info.
class Query {
public:
    using Order = QList<QPair<QString, OrderByFields>>;

    // These two leave out the spatial relationship, and whether geometry, ids, Z or M are returned.
    bool isEmpty() const;
    void clear();

    QString where() const { return where_; }
    void setWhere(const QString& where) { where_ = where; }
    // What the display field shall contain.
    QString text() const { return text_; }
    void setText(const QString& text) { text_ = text; }
    QList<qint64> objectIds() const { return objectIds_; }
    void setObjectIds(const QList<qint64>& ids) { objectIds_ = ids; }
    Geometry geometry() const { return geometry_; }
    void setGeometry(const Geometry& geometry) { geometry_ = geometry; }
    SpatialRelationship spatialRelationship() const { return relationship_; }
    void setSpatialRelationship(SpatialRelationship relationship) { relationship_ = relationship; }
    QString geodatabaseVersion() const { return version_; }
    void setGeodatabaseVersion(const QString& version) { version_ = version; }

    // Null for none. What is given stays the caller's.
    TimeExtent* timeExtent() const { return timeExtent_.get(); }
    void setTimeExtent(TimeExtent* extent) { timeExtent_.point_to(extent); }
    DynamicLayerInfo* dynamicLayerInfo() const { return layer_.get(); }
    void setDynamicLayerInfo(DynamicLayerInfo* info) { layer_.point_to(info); }

    QStringList outFields() const { return outFields_; }
    void setOutFields(const QStringList& names) { outFields_ = names; }
    Order orderByFields() const { return order_; }
    void setOrderByFields(const Order& order) { order_ = order; }
    QList<OutStatistics> outStatistics() const { return statistics_; }
    void setOutStatistics(const QList<OutStatistics>& statistics) { statistics_ = statistics; }
    QStringList groupByFieldsForStatistics() const { return groupBy_; }
    void setGroupByFieldsForStatistics(const QStringList& names) { groupBy_ = names; }

    bool isReturnGeometry() const { return returnGeometry_; }
    void setReturnGeometry(bool wanted) { returnGeometry_ = wanted; }
    bool isReturnZ() const { return returnZ_; }
    void setReturnZ(bool wanted) { returnZ_ = wanted; }
    bool isReturnM() const { return returnM_; }
    void setReturnM(bool wanted) { returnM_ = wanted; }
    bool isReturnIdsOnly() const { return idsOnly_; }
    void setReturnIdsOnly(bool only) { idsOnly_ = only; }
    bool isReturnCountOnly() const { return countOnly_; }
    void setReturnCountOnly(bool only) { countOnly_ = only; }
    bool isReturnDistinctValues() const { return distinct_; }
    void setReturnDistinctValues(bool distinct) { distinct_ = distinct; }

    SpatialReference outSpatialReference() const { return outReference_; }
    void setOutSpatialReference(const SpatialReference& reference) { outReference_ = reference; }
    // How far a returned geometry may be generalised, in the units of that reference.
    double maxAllowableOffset() const { return maxOffset_; }
    void setMaxAllowableOffset(double offset) { maxOffset_ = offset; }
    // The decimal places of returned coordinates; -1 for all.
    int geometryPrecision() const { return precision_; }
    void setGeometryPrecision(int places) { precision_ = places; }

    // How many features of the reply are kept; -1 for all. It is never sent.
    int maxFeatures() const { return maxFeatures_; }
    void setMaxFeatures(int count) { maxFeatures_ = count; }

    // The items of a "query" request, which are also the JSON.
    QVariantMap generateRequestParams() const;
    QVariantMap toVariantMap() const { return generateRequestParams(); }
    QString toJson() const;

    // Lists, geometry, references, time and layer stay where the JSON has none. A missing flag is
    // false.
    void fromJson(const QString& json);
    void fromVariantMap(const QVariantMap& json);

    // Whether a request may have an item of this name.
    static bool isRequestItem(const QString& name);

    static SpatialRelationship toSpatialRelationshipType(const QString& literal);
    static QString fromSpatialRelationshipType(SpatialRelationship relationship);
    static OrderByFields toOrderByFields(const QString& literal);
    static QString fromOrderByFields(OrderByFields order);

private:
    static const Record<Query>& record();

    QString where_;
    QString text_;
    QList<qint64> objectIds_;
    Geometry geometry_;
    SpatialRelationship relationship_ = SpatialRelationshipIntersects;
    QString version_;
    Linked_object<TimeExtent> timeExtent_;
    Linked_object<DynamicLayerInfo> layer_;
    QStringList outFields_;
    Order order_;
    QList<OutStatistics> statistics_;
    QStringList groupBy_;
    bool returnGeometry_ = true;
    bool returnZ_ = false;
    bool returnM_ = false;
    bool idsOnly_ = false;
    bool countOnly_ = false;
    bool distinct_ = false;
    SpatialReference outReference_;
    double maxOffset_ = 0;
    int precision_ = -1;
    int maxFeatures_ = -1;
};

} // namespace VorlRuntimeQt
