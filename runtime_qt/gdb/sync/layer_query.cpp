/*
 * Builds layer queries and converts them to and from JSON through one table that ties each key to
 * a field. Writing starts from the whole table and then takes out the keys that the query's option
 * has no use for.
 */
#include "runtime_qt/gdb/sync/layer_query.h"

#include "runtime_qt/services/base/service_json.h"

namespace VorlRuntimeQt {
namespace {

const Literals<QueryOption> query_options{
    QueryOptionAll,
    {{QueryOptionUseFilter, "useFilter"}, {QueryOptionNone, "none"}, {QueryOptionAll, "all"}}};

} // namespace

LayerQuery LayerQuery::createUsingFilter(int layerId, const QString& where, bool useGeometry) {
    LayerQuery query(layerId, QueryOptionUseFilter);
    query.where_ = where;
    query.useGeometry_ = useGeometry;
    return query;
}

LayerQuery LayerQuery::createRelatedFeatures(int layerId) {
    LayerQuery query(layerId, QueryOptionNone);
    query.includeRelated_ = true;
    return query;
}

QString LayerQuery::queryOptionToString(QueryOption option) {
    return query_options.text(option);
}

const Record<LayerQuery>& LayerQuery::record() {
    using Row = Record<LayerQuery>::Row;
    // The layer id has no row, so reading JSON leaves the id as it was.
    static const Record<LayerQuery> rows{
        Row("queryOption", &LayerQuery::option_, query_options),
        Row("includeRelated", &LayerQuery::includeRelated_).keeps(),
        Row("useGeometry", &LayerQuery::useGeometry_).keeps(),
        Row("where", &LayerQuery::where_),
    };
    return rows;
}

// The option and both flags stay, so a cleared query passes isEmpty() and can still differ from a
// new one.
void LayerQuery::clear() {
    layerId_ = -1;
    where_.clear();
}

bool LayerQuery::operator==(const LayerQuery& other) const {
    return layerId_ == other.layerId_ && where_ == other.where_ &&
           useGeometry_ == other.useGeometry_ && includeRelated_ == other.includeRelated_;
}

void LayerQuery::fromJson(const QString& json) {
    fromVariantMap(Service_json::parse(json));
}

QVariantMap LayerQuery::toVariantMap() const {
    QVariantMap json = record().write(*this);
    // For QueryOptionAll both tests below hold, and of the four keys at most queryOption is left.
    if (option_ != QueryOptionNone)
        json.remove("includeRelated");
    if (option_ != QueryOptionUseFilter) {
        json.remove("useGeometry");
        json.remove("where");
    }
    return json;
}

} // namespace VorlRuntimeQt
