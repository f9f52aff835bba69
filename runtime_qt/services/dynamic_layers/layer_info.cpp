/*
 * Copies a layer info and converts its id, source and filter to and from JSON.
 */
#include "runtime_qt/services/dynamic_layers/layer_info.h"

namespace VorlRuntimeQt {

// The source is cloned, so a change to the copy's source leaves the original's alone.
LayerInfo::LayerInfo(const LayerInfo& other, QObject* parent)
    : Json_object(parent), layerId_(other.layerId_), source_(cloneAsChild(other.layerSource())),
      expression_(other.expression_) {}

void LayerInfo::fromVariantMap(const QVariantMap& json) {
    // A missing id reads as 0, not as the -1 of a new info.
    layerId_ = json["id"].toInt();
    expression_ = json["definitionExpression"].toString();
    if (const QVariantMap source = json["source"].toMap(); !source.isEmpty())
        source_ = LayerSource::create(source, Qt::CaseInsensitive, this);
}

QVariantMap LayerInfo::toVariantMap() const {
    QVariantMap json{{"id", layerId_}};
    if (source_)
        json["source"] = source_->toVariantMap();
    if (!expression_.isEmpty())
        json["definitionExpression"] = expression_;
    return json;
}

} // namespace VorlRuntimeQt
