/*
 * Forwards the public operations of a group to its implementation object, which keeps the list of
 * layers in step with the core group. Work done here is small: removal and search by name go
 * through that list, while the id and the extent are read from the core group. The cast in group()
 * leads to the implementation in both cases.
 */
#include "runtime_qt/map/layers/group_layer.h"

#include "runtime_qt/map/layers/group_layer_impl.h"

namespace VorlRuntimeQt {

GroupLayerBase::GroupLayerBase(QObject* parent)
    : GroupLayerBase(new Group_layer_base_impl, parent) {}

GroupLayerBase::GroupLayerBase(Group_layer_base_impl* impl, QObject* parent)
    : Layer(impl, parent) {}

// The cast holds because the constructors take nothing but a Group_layer_base_impl.
Group_layer_base_impl& GroupLayerBase::group() const {
    return static_cast<Group_layer_base_impl&>(*getImpl());
}

int GroupLayerBase::add(Layer* layer) {
    return group().add(layer);
}

void GroupLayerBase::addAll(const QList<Layer*>& layers) {
    for (Layer* layer : layers)
        add(layer);
}

bool GroupLayerBase::addLayerAt(Layer* layer, int index) {
    return group().add_layer_at(layer, index);
}

void GroupLayerBase::remove(int index) {
    group().remove(index);
}

// Looks the name up afresh after each removal, since the indexes shift. With a, b, a it removes
// index 0, then index 1, and leaves b.
void GroupLayerBase::remove(const QString& name) {
    while (Layer* layer = getLayer(name))
        remove(getLayers().indexOf(layer));
}

void GroupLayerBase::removeAllLayers() {
    group().remove_all_layers();
}

QList<Layer*> GroupLayerBase::getLayers() const {
    return group().layers();
}

// Gives the lowest layer of that name, as the list runs from the bottom up.
Layer* GroupLayerBase::getLayer(const QString& name) const {
    const QList<Layer*>& layers = group().layers();
    const auto found = std::ranges::find(layers, name, &Layer::name);
    return found == layers.end() ? nullptr : *found;
}

int GroupLayerBase::groupLayerId() const {
    return group().core_layer()->id();
}

// A core group without an extent gives an empty envelope.
Envelope GroupLayerBase::fullExtent() const {
    const auto box = group().core_layer()->full_extent();
    return box ? Envelope(*box, defaultSpatialReference()) : Envelope();
}

void GroupLayerBase::init(bool visible, const QList<int>& ids, const QString& name, float opacity) {
    group().init(visible, ids, name, opacity);
}

void GroupLayerBase::initializeNativeLayer() {
    group().initialize_native_layer();
}

GroupLayer::GroupLayer(QObject* parent) : GroupLayer(new Group_layer_impl, parent) {}

GroupLayer::GroupLayer(Group_layer_impl* impl, QObject* parent) : GroupLayerBase(impl, parent) {}

} // namespace VorlRuntimeQt
