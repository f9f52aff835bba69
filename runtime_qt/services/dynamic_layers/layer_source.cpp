/*
 * Builds layer sources from JSON and writes them back. LayerSource::create picks the class by the
 * type text, and the new object then reads the rest from the same JSON. Both classes write the
 * type text that create looks for, so their output can be read again.
 */
#include "runtime_qt/services/dynamic_layers/layer_source.h"

#include "runtime_qt/core/exception.h"
#include "runtime_qt/services/dynamic_layers/data_source.h"

namespace VorlRuntimeQt {

LayerSource* LayerSource::create(const QVariantMap& json, Qt::CaseSensitivity typeCase,
                                 QObject* parent) {
    // A missing type reads as an empty text, which matches neither name, so the result is null.
    const QString type = json["type"].toString();
    LayerSource* source = nullptr;
    if (type.compare("mapLayer", typeCase) == 0)
        source = new LayerMapSource(parent);
    else if (type.compare("dataLayer", typeCase) == 0)
        source = new LayerDataSource(parent);
    if (source)
        source->fromVariantMap(json);
    return source;
}

LayerMapSource* LayerMapSource::clone(QObject* parent) const {
    auto* const copy = new LayerMapSource(layerId_, parent);
    copy->versionName_ = versionName_;
    return copy;
}

void LayerMapSource::fromVariantMap(const QVariantMap& json) {
    // Missing keys reset the fields: the id becomes 0 and the version name empty.
    layerId_ = json["mapLayerId"].toInt();
    versionName_ = json["gdbVersion"].toString();
}

QVariantMap LayerMapSource::toVariantMap() const {
    QVariantMap json{{"type", "mapLayer"}, {"mapLayerId", layerId_}};
    if (!versionName_.isEmpty())
        json["gdbVersion"] = versionName_;
    return json;
}

LayerDataSource* LayerDataSource::clone(QObject* parent) const {
    auto* const copy = new LayerDataSource(parent);
    // The copy is made first so that the cloned data source can be its child.
    copy->dataSource_ = copy->cloneAsChild(dataSource());
    return copy;
}

bool LayerDataSource::includes(const QObject* part) const {
    return part == this || (dataSource_ && dataSource()->includes(part));
}

DataSource* LayerDataSource::dataSource() const {
    // The header only declares DataSource, so the pointer is held as Json_object. The cast is
    // valid because the pointer is set from DataSource objects.
    return static_cast<DataSource*>(dataSource_.data());
}

void LayerDataSource::setDataSource(DataSource* source) {
    // The check comes before the assignment, so a refused source leaves the old one in place. In a
    // cycle, calls that descend through the parts, such as includes, could go round without end.
    if (source && source->includes(this))
        throw Exception("A layer source cannot be a part of its own data source.");
    dataSource_ = source;
}

void LayerDataSource::fromVariantMap(const QVariantMap& json) {
    const QVariantMap described = json["dataSource"].toMap();
    if (DataSource* const source = DataSource::create(described, this))
        dataSource_ = source;
    else if (dataSource_ && !described.isEmpty())
        dataSource_->fromVariantMap(described);
}

QVariantMap LayerDataSource::toVariantMap() const {
    QVariantMap json{{"type", "dataLayer"}};
    if (dataSource_)
        json["dataSource"] = dataSource_->toVariantMap();
    return json;
}

} // namespace VorlRuntimeQt
