#include "runtime_qt/services/map_service/map_service_layer_info.h"

#include "runtime_qt/geometry/geometry_engine.h"
#include "runtime_qt/services/base/service_json.h"

#include <climits>
#include <utility>

namespace VorlRuntimeQt {

namespace {

int whole_scale(double scale) {
    return scale > INT_MIN && scale < INT_MAX + 1.0 ? int(scale) : INT_MIN;
}

} // namespace

MapServiceLayerInfo::MapServiceLayerInfo(const QString& name, int layerId, bool visible,
                                         double minScale, double maxScale,
                                         GeometryType geometryType, QObject* parent)
    : Object(parent), values_{layerId, name, whole_scale(minScale), whole_scale(maxScale),
                              visible, {},   geometryType} {}

MapServiceLayerInfo::MapServiceLayerInfo(const MapServiceLayerInfo& other, QObject* parent)
    : Object(parent), values_(other.values_) {
    setParentLayer(other.parentLayer_);
    for (const MapServiceLayerInfo* child : other.children_)
        addLayer(child->clone());
}

MapServiceLayerInfo* MapServiceLayerInfo::clone(QObject* parent) const {
    return new MapServiceLayerInfo(*this, parent);
}

void MapServiceLayerInfo::setName(const QString& name) {
    emit propertyChanged("name", std::exchange(values_.name, name), name);
}

void MapServiceLayerInfo::setVisible(bool visible) {
    emit propertyChanged("visible", std::exchange(values_.visible, visible), visible);
}

void MapServiceLayerInfo::setMinScale(double scale) {
    const double old = std::exchange(values_.minScale, whole_scale(scale));
    emit propertyChanged("minScale", old, values_.minScale);
}

void MapServiceLayerInfo::setMaxScale(double scale) {
    const double old = std::exchange(values_.maxScale, whole_scale(scale));
    emit propertyChanged("maxScale", old, values_.maxScale);
}

void MapServiceLayerInfo::addLayer(MapServiceLayerInfo* child) {
    if (!child)
        return;
    child->setParent(this);
    children_.append(child);
}

void MapServiceLayerInfo::setParentLayer(const MapServiceLayerInfo* parent) {
    parentLayer_ = parent ? parent->clone(this) : nullptr;
}

int MapServiceLayerInfo::childLayerIndex(const MapServiceLayerInfo* layer) const {
    return layer ? subLayerIds().indexOf(layer->layerId()) : -1;
}

QList<int> MapServiceLayerInfo::subLayerIds() const {
    QList<int> ids;
    for (const MapServiceLayerInfo* child : children_)
        ids.append(child->layerId());
    return ids;
}

QHash<int, MapServiceLayerInfo*> MapServiceLayerInfo::subLayerInfosHashById() const {
    QHash<int, MapServiceLayerInfo*> by_id;
    for (MapServiceLayerInfo* child : children_)
        by_id[child->layerId()] = child;
    return by_id;
}

QHash<QString, MapServiceLayerInfo*> MapServiceLayerInfo::subLayerInfosHashByName() const {
    QHash<QString, MapServiceLayerInfo*> by_name;
    for (MapServiceLayerInfo* child : children_)
        by_name[child->name()] = child;
    return by_name;
}

QString MapServiceLayerInfo::toString() const {
    QString ids;
    for (const int id : subLayerIds())
        ids += QString("{%1}").arg(id);
    return QString("MapServiceLayerInfo [layerId=%1, url=%2, layerName=%3, isVisible=%4, "
                   "minScale=%5, maxScale=%6, geometryType=%7, subLayerIds=%8]")
        .arg(QString::number(values_.id), values_.url, values_.name,
             Service_json::flag(values_.visible), QString::number(values_.minScale),
             QString::number(values_.maxScale),
             GeometryEngine::toStringfromGeometryType(values_.geometryType), ids);
}

} // namespace VorlRuntimeQt
