/*
 * Reads, writes and clones the data sources of dynamic layers. DataSource::create picks the class
 * by the "type" member and lets the new object read the same map; withType puts that member back
 * on writing, so the result can be read again. Tables, rasters and queries leave both directions
 * to a record that pairs JSON names with fields. A join holds two layer sources instead and
 * recurses into them, which is why its setters refuse a source that contains the join: a cycle
 * would make cloning and writing endless.
 */
#include "runtime_qt/services/dynamic_layers/data_source.h"

#include "runtime_qt/core/exception.h"
#include "runtime_qt/services/base/service_json.h"

namespace VorlRuntimeQt {

namespace {

// An unlisted text reads as DataSourceTypeNoType, for which new_data_source has no class and
// returns null. A new type needs an entry here and a case there.
const Literals<DataSourceType>& data_source_literals() {
    static const Literals<DataSourceType> literals{DataSourceTypeNoType,
                                                   {{DataSourceTypeJoinTable, "joinTable"},
                                                    {DataSourceTypeQueryTable, "queryTable"},
                                                    {DataSourceTypeRaster, "raster"},
                                                    {DataSourceTypeTable, "table"}},
                                                   Qt::CaseInsensitive};
    return literals;
}

const Literals<JoinTableDataSourceJoinType>& join_type_literals() {
    static const Literals<JoinTableDataSourceJoinType> literals{
        JoinTableDataSourceJoinTypeLeftInner,
        {{JoinTableDataSourceJoinTypeLeftInner, "vorlLeftInnerJoin"},
         {JoinTableDataSourceJoinTypeLeftOuter, "vorlLeftOuterJoin"}}};
    return literals;
}

DataSource* new_data_source(DataSourceType type, QObject* parent) {
    switch (type) {
    case DataSourceTypeJoinTable:
        return new JoinTableDataSource(parent);
    case DataSourceTypeQueryTable:
        return new QueryTableDataSource(parent);
    case DataSourceTypeRaster:
        return new RasterDataSource(parent);
    case DataSourceTypeTable:
        return new TableDataSource(parent);
    default:
        return nullptr;
    }
}

// Writes a reference with id 4326 as the number 4326, one without an id as an object, and an empty
// one as an invalid variant. Reading takes the number as well as the object.
struct Bare_reference_codec {
    static SpatialReference read(const QVariant& json) {
        return Service_json::read_reference(json);
    }
    static QVariant write(const SpatialReference& reference) {
        return reference.wkid() == 0 ? Service_json::write_reference(reference) : reference.wkid();
    }
};

} // namespace

DataSource* DataSource::create(const QVariantMap& json, QObject* parent) {
    DataSource* const source =
        new_data_source(data_source_literals().value(json["type"].toString()), parent);
    if (source)
        source->fromVariantMap(json);
    return source;
}

// The type comes from the virtual dataSourceType(), so this one method serves every subclass. The
// map is taken by value, and the caller's own stays unchanged.
QVariantMap DataSource::withType(QVariantMap json) const {
    json["type"] = data_source_literals().text(dataSourceType());
    return json;
}

// A field of Values needs a row here to be read and written; clone copies the whole struct and
// needs no change.
const Record<TableDataSource::Values>& TableDataSource::Values::record() {
    static const Record<Values> rows{{"workspaceId", &Values::workspaceId},
                                     {"dataSourceName", &Values::name},
                                     {"version", &Values::version}};
    return rows;
}

TableDataSource* TableDataSource::clone(QObject* parent) const {
    auto* const copy = new TableDataSource(parent);
    copy->values_ = values_;
    return copy;
}

const Record<RasterDataSource::Values>& RasterDataSource::Values::record() {
    static const Record<Values> rows{{"workspaceId", &Values::workspaceId},
                                     {"dataSourceName", &Values::name}};
    return rows;
}

RasterDataSource* RasterDataSource::clone(QObject* parent) const {
    auto* const copy = new RasterDataSource(parent);
    copy->values_ = values_;
    return copy;
}

const Record<QueryTableDataSource::Values>& QueryTableDataSource::Values::record() {
    using Row = Record<Values>::Row;
    // The last row keeps the current reference when the JSON has none, so reading a partial
    // description does not clear it.
    static const Record<Values> rows{
        Row("workspaceId", &Values::workspaceId),
        Row("query", &Values::query),
        Row("oidFields", &Values::oidFields),
        Row("geometryType", &Values::geometryType, Service_json::Geometry_type_codec()),
        Row("spatialReference", &Values::reference, Bare_reference_codec()).keeps_if_empty(),
    };
    return rows;
}

QueryTableDataSource* QueryTableDataSource::clone(QObject* parent) const {
    auto* const copy = new QueryTableDataSource(parent);
    copy->values_ = values_;
    return copy;
}

// The sides are cloned as children of the copy, even where the originals belong to a caller, so
// the two joins share no parts and can be changed or deleted separately.
JoinTableDataSource* JoinTableDataSource::clone(QObject* parent) const {
    auto* const copy = new JoinTableDataSource(parent);
    copy->joinType_ = joinType_;
    copy->leftKey_ = leftKey_;
    copy->rightKey_ = rightKey_;
    copy->left_ = copy->cloneAsChild(leftTableSource());
    copy->right_ = copy->cloneAsChild(rightTableSource());
    return copy;
}

bool JoinTableDataSource::includes(const QObject* part) const {
    return part == this || (left_ && left_->includes(part)) || (right_ && right_->includes(part));
}

// Asks the source whether it contains this join, not the reverse. The setters assign only after
// this returns, so a refused source leaves the old side in place. Null passes and clears the side.
LayerSource* JoinTableDataSource::checkedSide(LayerSource* source) const {
    if (source && source->includes(this))
        throw Exception("A join cannot be a part of one of its own table sources.");
    return source;
}

void JoinTableDataSource::fromVariantMap(const QVariantMap& json) {
    // The join becomes the parent of a source that it reads. When none can be made, the side keeps
    // its present source.
    const auto read_side = [&](const char* key, QPointer<LayerSource>& side) {
        if (auto* const source = LayerSource::create(json[key].toMap(), Qt::CaseSensitive, this))
            side = source;
    };
    read_side("leftTableSource", left_);
    read_side("rightTableSource", right_);
    // Unlike the sides, the keys are overwritten even when the JSON lacks them, and are then
    // empty.
    leftKey_ = json["leftTableKey"].toString();
    rightKey_ = json["rightTableKey"].toString();
    // With find, an unknown text can be told from a known one: a left outer join stays so, where a
    // default would make it left inner.
    joinType_ = join_type_literals().find(json["joinType"].toString()).value_or(joinType_);
}

QVariantMap JoinTableDataSource::toVariantMap() const {
    QVariantMap json{{"leftTableKey", Service_json::text(leftKey_)},
                     {"rightTableKey", Service_json::text(rightKey_)},
                     {"joinType", join_type_literals().text(joinType_)}};
    // A side that was never set, or whose source has since been deleted, is null here and is left
    // out of the JSON.
    if (left_)
        json["leftTableSource"] = left_->toVariantMap();
    if (right_)
        json["rightTableSource"] = right_->toVariantMap();
    return withType(json);
}

} // namespace VorlRuntimeQt
