// How a Query is put to a table of a geodatabase.

#include "core/geodatabase/database/database.h"
#include "core/geodatabase/sql/clause_rewriter.h"
#include "core/map_renderer/feature_cache/feature_source.h"
#include "core/map_renderer/graphics/time_info.h"
#include "runtime_qt/core/exception.h"
#include "runtime_qt/gdb/tables/geodatabase_table_util.h"
#include "runtime_qt/geometry/engine_frame.h"
#include "runtime_qt/geometry/wrap_around_util.h"
#include "runtime_qt/services/feature_service/feature_layer_info.h"

#include <QRegularExpression>

namespace VorlRuntimeQt {

namespace {

using Core_gdb::Field_definition;
using Core_gdb::Query_filter;
using Core_gdb::Value_type;

// The comma goes before every item but the first: "a" and then "b" give "a,b". An empty first item
// would leave the list empty, and the next one would get no comma either.
void append_item(std::string& list, const std::string& item) {
    list.append(list.empty() ? "" : ",").append(item);
}

// A statistic without a name is called after what it does, such as sum(POP). The SQL alias, the
// sort key and the column of the result all take the name from here, which is how they find each
// other.
QString name_of_statistic(const OutStatistics& statistic) {
    const QString name = statistic.outStatisticFieldName();
    return name.isEmpty() ? OutStatistics::statisticsTypeToString(statistic.statisticsType()) +
                                '(' + statistic.onStatisticField() + ')'
                          : name;
}

class Filter_builder;
// Declared ahead because statistics_() calls it, while its body needs the finished class for
// field().
bool is_average_date(const Filter_builder& builder, const OutStatistics& statistic);

// A Filter_builder makes the SQL of one query. Only the where clause is taken as it comes: the
// geodatabase keeps that from changing anything.
class Filter_builder {
public:
    // The source and the query are kept by reference and must outlive the builder. The type of the
    // database is looked up once, as most of the SQL for dates depends on it.
    Filter_builder(const Core_cache::Data_source& source, const Query& query)
        : source_(source), query_(query), table_(source.describe()),
          oid_(Core_cache::quote_identifier(source.get_oid_field_name())),
          dates_are_text_(source.read_table()->open_database_()->get_database_type() ==
                          Core_gdb::Database_type::geopackage) {}

    // Looks at neither the statistics nor the output fields of the query, but keeps its order and
    // its limit.
    Query_filter ids() const {
        Query_filter filter = rows_();
        filter.set_subfields(oid_);
        return ordered_and_limited_(std::move(filter));
    }

    Query_filter whole() const {
        const QStringList fields = query_.outFields();
        // The order of these tests is the order of precedence: statistics go before ids, and ids
        // before distinct values.
        if (!query_.outStatistics().isEmpty())
            return ordered_and_limited_(statistics_());
        if (query_.isReturnIdsOnly())
            return ids();
        // Without named fields there is nothing to be distinct by, so the wish is ignored then.
        const bool distinct = query_.isReturnDistinctValues() && !fields.isEmpty();
        Query_filter filter = distinct ? rows_for_grouping_() : rows_();
        if (distinct)
            filter.set_distinct();
        // If no field is named, or "*" is among them, the subfields stay unset. Otherwise the
        // shape must be added by name, since a list holds only what it names.
        if (!fields.isEmpty() && !fields.contains("*")) {
            std::string list = columns_(fields);
            if (query_.isReturnGeometry() && !source_.get_geometry_field_name().empty())
                append_item(list, Core_cache::quote_identifier(source_.get_geometry_field_name()));
            filter.set_subfields(std::move(list));
        }
        return ordered_and_limited_(std::move(filter));
    }

    // Every field name that a query gives outside its where clause is looked up here. The SQL then
    // gets the name from the definition, not the text that was given, and an unknown name throws
    // before anything is run with it.
    const Field_definition& field(const QString& name) const {
        if (const Field_definition* found = table_->find_field(name.trimmed().toStdString()))
            return *found;
        throw Exception("The table has no field \"" + name + "\".");
    }

private:
    std::string column_(const QString& name) const {
        return Core_cache::quote_identifier(field(name).get_name());
    }

    // How a field's values are compared. The times of GeoPackages are texts, and may have different
    // offsets from UTC.
    std::string collation_(const Field_definition& field) const {
        // Both collations begin with a space, so that callers can append them directly to an
        // expression. An empty result leaves the comparison to the database.
        if (field.get_type() == Value_type::string)
            return " collate " + std::string(Core_gdb::people_order);
        return field.get_type() == Value_type::date && dates_are_text_ ? " collate gdb_date" : "";
    }

    // Without what is none.
    std::string date_(const Field_definition& field) const {
        const std::string column = Core_cache::quote_identifier(field.get_name());
        if (!dates_are_text_)
            return column;
        // The width of the field tells days from times: a day is only checked, while a time is
        // also brought to UTC, so that texts with different offsets can be compared.
        const bool is_day = field.get_width() == Core_gdb::day_field_width;
        return (is_day ? "gdb_if_date(" : "gdb_utc_text(") + column + ')';
    }

    std::string columns_(const QStringList& names) const {
        std::string list;
        for (const QString& name : names)
            append_item(list, column_(name));
        return list;
    }

    // Joins the where clause, the ids and the area, all of which a row must meet. A text search
    // has to be turned into a where clause by for_the_pool() first, or this throws.
    Query_filter rows_() const {
        if (!query_.text().isEmpty())
            throw Exception("The table names no field in which a query's text is looked for. Use"
                            " `where`.");
        // The line feed ends a comment, which would swallow all that follows the clause.
        const QString given = query_.where().trimmed();
        // The parentheses hold the clause together when ids follow. Without them "A = 1 OR B = 2"
        // AND the ids would apply the ids to B = 2 alone.
        std::string where = given.isEmpty() ? "" : '(' + given.toStdString() + "\n)";
        // An empty list of ids means no restriction, not that no row is wanted.
        if (const QList<qint64> ids = query_.objectIds(); !ids.isEmpty())
            where += (where.empty() ? "" : " AND ") +
                     source_.get_row_id_where_clause(Geodatabase_table_util::core_ids(ids));
        Query_filter filter("", where);
        if (const Geometry area = area_(); !area.isEmpty()) {
            // The box around an area in two parts would span the world.
            const bool in_parts = query_.geometry().type() == GeometryType::Envelope &&
                                  area.type() != GeometryType::Envelope;
            // A box from 170 to 190 degrees becomes parts at 170 to 180 and -180 to -170, and the
            // box around both reaches from -180 to 180. So the parts themselves are intersected
            // instead. The reference passed is that of the area, which may have been projected.
            filter.set_search_geometry(
                Geodatabase_table_util::spatial_operator_from_spatial_relationship(
                    in_parts && by_box_() ? SpatialRelationshipIntersects
                                          : query_.spatialRelationship()),
                area.getImpl()->core(), area.spatialReference().core());
        }
        return filter;
    }

    // The relationships that compare boxes alone. rows_() and area_() both treat a query's
    // envelope differently for them.
    bool by_box_() const {
        const SpatialRelationship relationship = query_.spatialRelationship();
        return relationship == SpatialRelationshipEnvelopeIntersects ||
               relationship == SpatialRelationshipIndexIntersects;
    }

    // In two parts where it crosses the edge of the table's world. In a system that is turned
    // against its own, a box is no box, and no long side is straight.
    Geometry area_() const {
        const auto* shapes = dynamic_cast<const Core_cache::Feature_source*>(&source_);
        const Geometry& given = query_.geometry();
        const bool is_box = given.type() == GeometryType::Envelope;
        // Tables without shapes, and points and other geometries without sides, need no projected
        // outline. They keep their own reference.
        if (!shapes || given.isEmpty() ||
            !(is_box || given.type() == GeometryType::Polygon ||
              given.type() == GeometryType::Polyline))
            return Wrap_around_util::within_world(given);
        const SpatialReference own(shapes->get_spatial_reference());
        const auto is_on_earth = [](const SpatialReference& reference) {
            return reference.coordinateSystemType() != SpatialReferenceType::Local;
        };
        Geometry placed;
        // Projects only between two different systems that both lie on the earth. A local system
        // has no known place there, so nothing leads into it or out of it.
        if (is_on_earth(own) && is_on_earth(given.spatialReference()) &&
            !GeometryEngine::isSameSystem(given.spatialReference(), own))
            placed =
                is_box && (by_box_() || (own.isPannable() && given.spatialReference().isPannable()))
                    ? GeometryEngine::project(given, own)
                    : Engine_frame::projected_outline(given, own);
        // An empty result means that nothing was projected, or that it failed. The given geometry
        // is then used with its own reference.
        return Wrap_around_util::within_world(placed.isEmpty() ? given : placed);
    }

    // For statements that group rows or make them distinct. An area is settled beforehand by a
    // query of its own, so the grouping statement carries only ids and no search geometry. That
    // query runs while the filter is still being built.
    Query_filter rows_for_grouping_() const {
        Query_filter filter = rows_();
        if (query_.geometry().isEmpty())
            return filter;
        filter.set_subfields(oid_);
        std::vector<std::int64_t> ids;
        for (auto rows = source_.query(filter); rows.next();)
            ids.push_back(rows.get_id());
        // The where clause is not repeated, because the ids come from rows that have already met
        // it.
        return {"", source_.get_row_id_where_clause(ids)};
    }

    // The columns must be the group fields first and then the statistics, each in the query's
    // order, since query_aggregate() reads them by position.
    Query_filter statistics_() const {
        Query_filter filter = rows_for_grouping_();
        std::string list = columns_(query_.groupByFieldsForStatistics());
        filter.set_group_by(list);
        for (const OutStatistics& statistic : query_.outStatistics()) {
            const QString function =
                OutStatistics::statisticsTypeToString(statistic.statisticsType());
            if (function.isEmpty())
                throw Exception("A statistic has no type.");
            const QString on = statistic.onStatisticField();
            const std::string value =
                is_average_date(*this, statistic)
                    ? average_date_(field(on))
                    : function.toStdString() + '(' +
                          (on == "*" ? "*" : counted_(field(on), statistic.statisticsType())) + ')';
            append_item(list, value + ' ' + alias_of_(statistic));
        }
        filter.set_subfields(std::move(list));
        return filter;
    }

    // GeoPackages have texts for dates, of which there is no average.
    std::string average_date_(const Field_definition& field) const {
        // Dates are averaged as day numbers: 1 and 3 March give 2 March. A field of days gets a
        // text again, while one of times keeps the number.
        const std::string average = "avg(gdb_julian_day(" + date_(field) + "))";
        return field.get_width() == Core_gdb::day_field_width ? "gdb_day_text(" + average + ')'
                                                              : average;
    }

    // Used for the select list and for the order alike, so that a sort key names the very column
    // that was selected.
    static std::string alias_of_(const OutStatistics& statistic) {
        return Vorl_runtimecore::Sqlite_rs::quote_bare_name(
            name_of_statistic(statistic).toStdString());
    }

    // An alias carries no collation, so the order by a date's minimum or maximum has to name it
    // again. "*" is tested first, as there is no such field.
    std::string date_order_(const OutStatistics& statistic) const {
        const QString on = statistic.onStatisticField();
        const bool is_date = on != "*" && field(on).get_type() == Value_type::date;
        return is_date ? collation_(field(on)) : "";
    }

    // Other programs let people type any text into a GeoPackage's date, which reads as null, and
    // among its numbers. SQLite would add up the digits that a text begins with, 3 for "3,5".
    std::string counted_(const Field_definition& field, StatisticsType statistic) const {
        const std::string column = Core_cache::quote_identifier(field.get_name());
        const Value_type type = field.get_type();
        // With the collation inside the function, min and max pick the earliest and latest time
        // rather than the first and last text.
        if (type == Value_type::date)
            return date_(field) + collation_(field);
        // This rests on the order of Value_type, in which the types up to float64 are numbers
        // except null and guid. A type inserted there would count as a number too.
        const bool is_for_numbers =
            type != Value_type::null && type <= Value_type::float64 && type != Value_type::guid;
        const bool may_be_text = type == Value_type::string || type == Value_type::null;
        const bool calculates = statistic != StatisticsTypeCount &&
                                statistic != StatisticsTypeMin && statistic != StatisticsTypeMax;
        // The sum of a string field takes gdb_if_number of the column, but its minimum takes the
        // column as it is, since texts can be counted and compared. In a GeoPackage a number field
        // is wrapped for every statistic, even a count.
        return (is_for_numbers && dates_are_text_) || (may_be_text && calculates)
                   ? "gdb_if_number(" + column + ')'
                   : column;
    }

    std::string order_key_(const QString& name) const {
        // The name of a statistic, in any letter case, goes before a field of the same name. What
        // is neither throws in field().
        for (const OutStatistics& statistic : query_.outStatistics()) {
            if (name_of_statistic(statistic).compare(name, Qt::CaseInsensitive) == 0)
                return alias_of_(statistic) + date_order_(statistic);
        }
        const Field_definition& key = field(name);
        const bool is_date_text = key.get_type() == Value_type::date && dates_are_text_;
        const std::string column = column_(name);
        // A date text that cannot be read would be null. Falling back on the stored text gives
        // such rows a place by what they hold instead of leaving them all equal.
        return (is_date_text ? "coalesce(" + date_(key) + ", " + column + ')' : column) +
               collation_(key);
    }

    // Comes last, on the finished filter. As rows_for_grouping_() does not pass through here, a
    // limit of 10 keeps ten groups and does not cut the rows that are counted in them.
    Query_filter ordered_and_limited_(Query_filter filter) const {
        std::string order;
        for (const auto& [name, direction] : query_.orderByFields()) {
            // An entry without a name is skipped, as field() would throw for it.
            if (!name.isEmpty())
                append_item(order, order_key_(name) + ' ' +
                                       Query::fromOrderByFields(direction).toLower().toStdString());
        }
        filter.set_order_by(std::move(order));
        filter.set_limit(query_.maxFeatures());
        return filter;
    }

    const Core_cache::Data_source& source_;
    const Query& query_;
    // Shared, because field() hands out references into the definition. They hold only as long as
    // the builder does.
    const std::shared_ptr<const Core_gdb::Table_definition> table_;
    const std::string oid_;
    const bool dates_are_text_;
};

// The type is tested first so that a count of "*" never asks field() for a field that does not
// exist.
bool is_average_date(const Filter_builder& builder, const OutStatistics& statistic) {
    return statistic.statisticsType() == StatisticsTypeAverage &&
           builder.field(statistic.onStatisticField()).get_type() == Value_type::date;
}

// SQLite knows no type for an expression, and would show a date as it is stored.
Value_type type_of_statistic(const Filter_builder& builder, const OutStatistics& statistic) {
    const QString function = OutStatistics::statisticsTypeToString(statistic.statisticsType());
    // Must come before the lookup of the field, since a count may be of "*".
    if (function == "count")
        return Value_type::int64;
    const Value_type type = builder.field(statistic.onStatisticField()).get_type();
    if (is_average_date(builder, statistic))
        return type;
    // Relies on the order of Value_type again, in which the whole numbers come first. Object ids
    // are whole too, but are named apart.
    const bool whole = type <= Value_type::int64 || type == Value_type::object_id;
    // The minimum of an int16 field is an int64, and that of a float32, string or date field keeps
    // the field's type. Below, the sum of whole numbers stays whole, while their average, like the
    // other statistics, is a float64.
    if (function == "min" || function == "max")
        return whole ? Value_type::int64 : type;
    return function == "sum" && whole ? Value_type::int64 : Value_type::float64;
}

} // namespace

Core_gdb::Spatial_operator Geodatabase_table_util::spatial_operator_from_spatial_relationship(
    SpatialRelationship relationship) {
    // With no default label, a compiler can warn of a relationship that is added to the
    // enumeration but not handled here.
    switch (relationship) {
        using enum Core_gdb::Spatial_operator;
    case SpatialRelationshipContains:
        return contains;
    case SpatialRelationshipCrosses:
        return crosses;
    case SpatialRelationshipEnvelopeIntersects:
        return envelope_intersects;
    case SpatialRelationshipIndexIntersects:
        return index_intersects;
    case SpatialRelationshipIntersects:
        return intersects;
    case SpatialRelationshipOverlaps:
        return overlaps;
    case SpatialRelationshipTouches:
        return touches;
    case SpatialRelationshipWithin:
        return within;
    }
    return Core_gdb::Spatial_operator::intersects; // a number that is none
}

// May already query the source, if an area has to be settled for statistics or distinct values,
// and throws for fields that the table lacks.
Query_filter Geodatabase_table_util::create_query_filter(const Core_cache::Data_source& source,
                                                         const Query& query) {
    return Filter_builder(source, query).whole();
}

// Moves what only the layer's description can explain, the text and the time, into the where
// clause of a copy. Filter_builder looks at no time extent, and it refuses a text.
Query Geodatabase_table_util::for_the_pool(Query query, const FeatureLayerInfo& layer) {
    // Each call wraps the clause so far, so two conditions give "((A\n) AND B\n) AND C". The line
    // feed ends a comment in the given clause before it can hide the parenthesis.
    const auto narrow = [&query](const QString& condition) {
        const QString given = query.where().trimmed();
        query.setWhere(given.isEmpty() ? condition : '(' + given + "\n) AND " + condition);
    };
    // Without a display field the text stays in the query, and rows_() then throws instead of
    // returning unfiltered rows.
    if (!query.text().isEmpty() && !layer.displayField().isEmpty()) {
        const std::string field = Core_cache::quote_identifier(layer.displayField().toStdString());
        // Quotes are doubled for the SQL literal, and the wildcards of LIKE get a backslash. So
        // "50%" becomes LIKE '%50\%%' ESCAPE '\' and finds a real percent sign.
        const QString text =
            query.text().replace('\'', "''").replace(QRegularExpression(R"(([\\%_]))"), R"(\\1)");
        narrow(QString::fromStdString(field) + " LIKE '%" + text + "%' ESCAPE '\\'");
        query.setText({});
    }
    const TimeExtent* const extent = query.timeExtent();
    // Both are needed. For a layer without time info the extent is dropped below, and all times
    // are returned.
    if (const TimeInfo* const time = layer.timeInfo(); time && extent) {
        const Core_renderer::Time_info fields{time->startTimeField().toStdString(),
                                              time->endTimeField().toStdString()};
        const QString during = QString::fromStdString(fields.get_time_extent_where(extent->core()));
        if (!during.isEmpty())
            narrow(during);
    }
    // Must come after the condition is made, because the extent is read through a pointer that was
    // got from the query.
    query.setTimeExtent(nullptr);
    query.setDynamicLayerInfo(nullptr);
    return query;
}

QList<qint64> Geodatabase_table_util::query_ids(const Query& query, const Data_source_ptr& source) {
    QList<qint64> ids;
    for (auto rows = source->query(Filter_builder(*source, query).ids()); rows.next();)
        ids.append(rows.get_id());
    return ids;
}

// The query must have statistics. Without them whole() selects plain rows, whose columns do not
// match those listed here.
Geodatabase_table_util::Aggregates
Geodatabase_table_util::query_aggregate(const Query& query, const Data_source_ptr& source) {
    const Filter_builder builder(*source, query);
    Aggregates result;
    // Builds the columns in the same order as statistics_() does, group fields first. If one
    // changes, so must the other, or values end up under the wrong names.
    for (const QString& name : query.groupByFieldsForStatistics()) {
        const Field_definition& field = builder.field(name);
        result.columns.append({QString::fromStdString(field.get_name()), field.get_type()});
    }
    for (const OutStatistics& statistic : query.outStatistics())
        result.columns.append(
            {name_of_statistic(statistic), type_of_statistic(builder, statistic)});

    for (auto rows = source->query(builder.whole()); rows.next();) {
        QVariantMap record;
        for (int i = 0; i < result.columns.size(); ++i) {
            const auto& [name, type] = result.columns[i];
            // A value that has no valid variant leaves its key out of the record, so readers must
            // expect keys to be absent. The columns list them all the same.
            if (const QVariant value = row_value_to_variant(type, rows[i]); value.isValid())
                record.insert(name, value);
        }
        result.records.append(record);
    }
    return result;
}

} // namespace VorlRuntimeQt
