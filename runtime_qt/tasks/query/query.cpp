#include "runtime_qt/tasks/query/query.h"

#include "runtime_qt/services/base/service_json.h"
#include "runtime_qt/tasks/request_values.h"

namespace VorlRuntimeQt {

namespace {

const Literals<SpatialRelationship>& spatial_relationship_literals() {
    static const Literals<SpatialRelationship> literals{
        SpatialRelationshipIntersects,
        {
            {SpatialRelationshipContains, "vorlSpatialRelContains"},
            {SpatialRelationshipCrosses, "vorlSpatialRelCrosses"},
            {SpatialRelationshipEnvelopeIntersects, "vorlSpatialRelEnvelopeIntersects"},
            {SpatialRelationshipIndexIntersects, "vorlSpatialRelIndexIntersects"},
            {SpatialRelationshipIntersects, "vorlSpatialRelIntersects"},
            {SpatialRelationshipOverlaps, "vorlSpatialRelOverlaps"},
            {SpatialRelationshipTouches, "vorlSpatialRelTouches"},
            {SpatialRelationshipWithin, "vorlSpatialRelWithin"},
        }};
    return literals;
}

const Literals<StatisticsType>& statistics_type_literals() {
    static const Literals<StatisticsType> literals{StatisticsTypeNoType,
                                                   {
                                                       {StatisticsTypeCount, "count"},
                                                       {StatisticsTypeSum, "sum"},
                                                       {StatisticsTypeMin, "min"},
                                                       {StatisticsTypeMax, "max"},
                                                       {StatisticsTypeAverage, "avg"},
                                                       {StatisticsTypeStandardDeviation, "stddev"},
                                                       {StatisticsTypeVariance, "var"},
                                                   }};
    return literals;
}

// "NAME ASC,POP DESC". What is not a name, a blank and a direction is skipped.
struct Query_order_codec {
    static Query::Order read(const QVariant& json) {
        Query::Order order;
        for (const QString& entry : Request_values::Names::read(json)) {
            if (const QStringList words = entry.trimmed().split(' '); words.size() == 2)
                order.append({words[0], Query::toOrderByFields(words[1])});
        }
        return order;
    }
    static QVariant write(const Query::Order& order) {
        QStringList entries;
        for (const auto& [name, direction] : order) {
            if (!name.isEmpty())
                entries.append(name + ' ' + Query::fromOrderByFields(direction));
        }
        return Request_values::Names::write(entries);
    }
};

// One time is an instant; of more, the first two count.
TimeExtent* read_query_time(const QList<qint64>& times) {
    return new TimeExtent(TimeExtent::Core{times[0], times.value(1, times[0])});
}

} // namespace

const Record<OutStatistics>& OutStatistics::record() {
    using Row = Record<OutStatistics>::Row;
    static const Record<OutStatistics> rows{
        Row("statisticType", &OutStatistics::type_, statistics_type_literals()),
        Row("onStatisticField", &OutStatistics::onField_).omits_empty(),
        Row("outStatisticFieldName", &OutStatistics::outFieldName_).omits_empty(),
    };
    return rows;
}

QString OutStatistics::statisticsTypeToString(StatisticsType type) {
    return statistics_type_literals().text(type);
}

StatisticsType OutStatistics::stringToStatisticsType(const QString& literal) {
    return statistics_type_literals().value(literal);
}

const Record<Query>& Query::record() {
    using namespace Request_values;
    using Row = Record<Query>::Row;
    static const Record<Query> rows{
        Row("where", &Query::where_).omits_empty(),
        Row("text", &Query::text_).omits_empty(),
        Row("objectIds", &Query::objectIds_, Ids()).keeps(),
        Row("gdbVersion", &Query::version_).omits_empty(),
        Row("outFields", &Query::outFields_, Names()).keeps(),
        Row("orderByFields", &Query::order_, Query_order_codec()).keeps(),
        Row("outStatistics", &Query::statistics_).keeps().omits_empty(),
        Row("groupByFieldsForStatistics", &Query::groupBy_, Names()).keeps(),
        Row("returnGeometry", &Query::returnGeometry_).missing_is(true),
        Row("returnZ", &Query::returnZ_),
        Row("returnM", &Query::returnM_),
        Row("returnIdsOnly", &Query::idsOnly_),
        Row("returnCountOnly", &Query::countOnly_),
        Row("returnDistinctValues", &Query::distinct_),
        Row("outSR", &Query::outReference_, Reference()).keeps_if_empty(),
        Row("maxAllowableOffset", &Query::maxOffset_).omits_if([](const QVariant& offset) {
            return !(offset.toDouble() > 0);
        }),
        Row("geometryPrecision", &Query::precision_).missing_is(-1).omits(-1),
    };
    return rows;
}

bool Query::isEmpty() const {
    Query cleared = *this;
    cleared.clear();
    return record().equal(*this, cleared) && geometry_.isEmpty() && maxFeatures_ == -1 &&
           !timeExtent() && !dynamicLayerInfo();
}

void Query::clear() {
    Query cleared;
    cleared.relationship_ = relationship_;
    cleared.returnGeometry_ = returnGeometry_;
    cleared.idsOnly_ = idsOnly_;
    cleared.returnZ_ = returnZ_;
    cleared.returnM_ = returnM_;
    *this = std::move(cleared);
}

QVariantMap Query::generateRequestParams() const {
    QVariantMap items = record().write(*this);
    if (!geometry_.isNull()) {
        items["geometry"] = Request_values::Shape::write(geometry_);
        items["geometryType"] = Request_values::Shape::type_of(geometry_);
        items["spatialRel"] = fromSpatialRelationshipType(relationship_);
        if (!geometry_.spatialReference().isEmpty())
            items["inSR"] = Request_values::Reference::write(geometry_.spatialReference());
    }
    if (timeExtent())
        items["time"] = timeExtent()->toString();
    if (dynamicLayerInfo())
        items["layer"] = dynamicLayerInfo()->toVariantMap();
    return items;
}

QString Query::toJson() const {
    return JSON_helper::variant_map_to_JSON(generateRequestParams());
}

void Query::fromJson(const QString& json) {
    fromVariantMap(Service_json::parse(json));
}

void Query::fromVariantMap(const QVariantMap& json) {
    record().read(*this, json);
    statistics_.removeAll(OutStatistics());

    if (const QVariant shape = json["geometry"];
        !shape.toMap().isEmpty() || !shape.toString().isEmpty()) {
        geometry_ = Request_values::Shape::read(shape);
        geometry_.setSpatialReference(Request_values::Reference::read(json["inSR"]));
        relationship_ = toSpatialRelationshipType(json["spatialRel"].toString());
    }
    if (const QList<qint64> times = Request_values::Ids::read(json["time"]); !times.isEmpty())
        timeExtent_.own(read_query_time(times));
    if (const QVariantMap layer = json["layer"].toMap(); !layer.isEmpty()) {
        layer_.own(new DynamicLayerInfo);
        dynamicLayerInfo()->fromVariantMap(layer);
    }
}

bool Query::isRequestItem(const QString& name) {
    static const QStringList others{"geometry", "geometryType", "inSR", "spatialRel",
                                    "time",     "layer",        "f"};
    return record().has(name) || others.contains(name);
}

SpatialRelationship Query::toSpatialRelationshipType(const QString& literal) {
    return spatial_relationship_literals().value(literal);
}

QString Query::fromSpatialRelationshipType(SpatialRelationship relationship) {
    return spatial_relationship_literals().text(relationship);
}

OrderByFields Query::toOrderByFields(const QString& literal) {
    return literal == "DESC" ? OrderByFieldsDescending : OrderByFieldsAscending;
}

QString Query::fromOrderByFields(OrderByFields order) {
    return order == OrderByFieldsDescending ? "DESC" : "ASC";
}

} // namespace VorlRuntimeQt
