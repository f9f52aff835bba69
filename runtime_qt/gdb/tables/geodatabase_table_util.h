#pragma once

#include "core/geodatabase/base/query_filter.h"
#include "core/geodatabase/base/row_value.h"
#include "core/geodatabase/definitions/field_definition.h"
#include "core/values/variant.h"
#include "runtime_qt/gdb/tables/core_source.h"
#include "runtime_qt/services/schema/field.h"
#include "runtime_qt/tasks/query/query.h"

#include <functional>
#include <optional>

namespace VorlRuntimeQt {

class FeatureLayerInfo;

// Geodatabase_table_util carries values and queries between Qt and the geodatabase. Any thread may
// use it. What is wrong with a value or a query is thrown, as an Exception or by the core.
struct Geodatabase_table_util {
    using Value_type = Core_gdb::Value_type;

    // Refuses what the field cannot hold unchanged. A date is a QDateTime, milliseconds since the
    // epoch or ISO 8601 text. Blobs, geometries and rasters can only be null.
    static Core_gdb::Row_value get_row_value(const Core_gdb::Field_definition& field,
                                             const QVariant& value);

    // A date is milliseconds since the epoch, and a GUID text. Blobs, geometries and rasters read
    // as null does.
    static QVariant row_value_to_variant(Value_type type, const Core_gdb::Bound_row_value& column);
    static Vorl_runtimecore::Values::Variant
    row_value_to_attribute(Value_type type, const Core_gdb::Bound_row_value& column);

    // As services name it, with one name for all integers and one for both floats.
    static QString type_to_string(Value_type type);

    static std::string guid_to_string(const Core_gdb::Guid& guid) {
        return Core_cache::guid_to_string(guid);
    }
    static Core_gdb::Guid string_to_guid(const std::string& text);

    // Null for the nil GUID.
    static QString guid_to_text(const Core_gdb::Guid& guid);

    static std::vector<std::int64_t> core_ids(const QList<qint64>& ids) {
        return {ids.begin(), ids.end()};
    }

    static Core_gdb::Spatial_operator
    spatial_operator_from_spatial_relationship(SpatialRelationship relationship);

    // All field names have to be the table's. For statistics and distinct values it looks up at
    // once which rows pass the spatial test, as that cannot be applied to their groups.
    static Core_gdb::Query_filter create_query_filter(const Core_cache::Data_source& source,
                                                      const Query& query);

    // The query without the objects that it points to, which belong to the caller's thread. Its
    // time extent becomes a condition, if the layer says in which fields its rows have their times.
    static Query for_the_pool(Query query, const FeatureLayerInfo& layer);

    // In the query's order.
    static QList<qint64> query_ids(const Query& query, const Data_source_ptr& source);

    // Aggregates are the statistics of each group, without those that are null.
    struct Aggregates {
        QList<QVariantMap> records;
        QList<std::pair<QString, Value_type>> columns;
    };
    static Aggregates query_aggregate(const Query& query, const Data_source_ptr& source);

    // The service's description of the table's layer, with its limits; for a table that came from
    // none, the one that a service would give.
    static QVariantMap describe_as_layer(const Core_cache::Data_source& source);
};

// Runs `work`, and gives what it throws as a text after `context`; nothing if it came to its end.
std::optional<QString> failure_of(const QString& context, const std::function<void()>& work);

// For an operation whose result cannot say why it failed: the same, and logs that text. Returns
// whether `work` came to its end.
bool logging_failure(const QString& context, const std::function<void()>& work);

} // namespace VorlRuntimeQt
