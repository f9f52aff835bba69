#pragma once

#include "runtime_qt/core/qml_enums.h"
#include "runtime_qt/core/record.h"

namespace VorlRuntimeQt {

using QueryOption = QmlEnums::QueryOption;
using enum QmlEnums::QueryOption;

// A layer query says which features of one layer go into a new replica. Its JSON has only what its
// option uses, and never the layer's id.
class LayerQuery {
public:
    static LayerQuery createUsingFilter(int layerId, const QString& where, bool useGeometry);
    static LayerQuery createRelatedFeatures(int layerId);
    static LayerQuery createReturnAll(int layerId) { return {layerId, QueryOptionAll}; }
    static LayerQuery createReturnNone(int layerId) { return {layerId, QueryOptionNone}; }
    static QString queryOptionToString(QueryOption option);

    LayerQuery() = default;

    // These two concern only the layer id and the where clause.
    bool isEmpty() const { return layerId_ == -1 && where_.isEmpty(); }
    void clear();

    // The option does not count.
    bool operator==(const LayerQuery& other) const;

    void fromVariantMap(const QVariantMap& json) { record().read(*this, json); }
    void fromJson(const QString& json);
    QVariantMap toVariantMap() const;
    QString toJson() const { return JSON_helper::variant_map_to_JSON(toVariantMap()); }

    int layerId() const { return layerId_; }
    void setLayerId(int id) { layerId_ = id; }
    QueryOption queryOption() const { return option_; }
    void setQueryOption(QueryOption option) { option_ = option; }

    // For QueryOptionUseFilter. The geometry is the extent of the replica.
    QString where() const { return where_; }
    void setWhere(const QString& where) { where_ = where; }
    bool isUseGeometry() const { return useGeometry_; }
    void setUseGeometry(bool use) { useGeometry_ = use; }

    // For QueryOptionNone.
    bool isIncludeRelatedFeatures() const { return includeRelated_; }
    void setIncludeRelatedFeatures(bool include) { includeRelated_ = include; }

private:
    static const Record<LayerQuery>& record();

    LayerQuery(int layerId, QueryOption option) : layerId_(layerId), option_(option) {}

    int layerId_ = -1;
    QueryOption option_ = QueryOptionAll;
    QString where_;
    bool useGeometry_ = false;
    bool includeRelated_ = false;
};

} // namespace VorlRuntimeQt
