/*
 * Keeps the group's list of layers and the core group's list in the same order, and derives the
 * group's status from those of its layers. A layer comes in through can_take_, then the core
 * group, then adopt_, which connects its signals; remove undoes all of that. initialize notes in
 * awaited_ which layers must still finish, and the two slots for completion and error strike them
 * off and end the group's own initialization. Questions about the network are answered by asking
 * the layers.
 */
#include "runtime_qt/map/layers/group_layer_impl.h"

#include "core/common/exception.h"
#include "core/map_renderer/layers/group_layer_2d.h"
#include "runtime_qt/map/map.h"

#include <QPointer>

namespace VorlRuntimeQt {

Group_layer_base_impl::Group_layer_base_impl(QObject* parent) : Layer_impl(parent) {
    // core_group_() dereferences the core layer without a check, so it has to exist from the
    // start.
    Group_layer_base_impl::create_native_layer();
}

Group_layer_base_impl::~Group_layer_base_impl() {
    // With nothing awaited, the removals below cannot complete the initialization and send signals
    // from a group that is being destroyed.
    awaited_.clear();
    remove_all_layers();
}

void Group_layer_base_impl::create_native_layer() {
    // The base method returns at once without a core layer, so this one is set first.
    set_core_layer(Core_map::Group_layer_2D::create());
    Layer_impl::create_native_layer();
}

Core_map::Group_layer& Group_layer_base_impl::core_group_() const {
    return dynamic_cast<Core_map::Group_layer&>(*core_layer());
}

bool Group_layer_base_impl::can_take_(const Layer* layer) const {
    Layer_impl* const impl = layer ? layer->getImpl() : nullptr;
    if (!impl || std::ranges::count(layers_, layer) > 0)
        return false;
    // A layer that still has no core layer after this is refused, for the core group has nothing
    // to hold.
    impl->provide_core_layer();
    if (!impl->core_layer())
        return false;

    // One that contains this group is on its map, and the core group's to refuse.
    return !impl->is_on_a_map() || (map() && impl->map() == map());
}

// The core group goes first: if it throws, layers_ has not been touched and both lists still
// agree.
int Group_layer_base_impl::add(Layer* layer) {
    if (!can_take_(layer))
        return -1;
    try {
        core_group_().add_layer(layer->getImpl()->core_layer());
    } catch (const Vorl_runtimecore::Common::Exception&) {
        return -1;
    }
    const int index = layers_.size();
    adopt_(layer, index);
    return index;
}

// Unlike add, this lets the core's exception through. It is thrown before adopt_, so the group is
// unchanged.
bool Group_layer_base_impl::add_layer_at(Layer* layer, int index) {
    if (!can_take_(layer))
        return false;
    core_group_().insert_layer(layer->getImpl()->core_layer(), index);
    adopt_(layer, index);
    return true;
}

// Expects that the core group has taken the layer at this index already.
void Group_layer_base_impl::adopt_(Layer* layer, int index) {
    layers_.insert(index, layer);
    layer->getImpl()->set_group(this);
    layer->setMap(map());
    if (TimeExtent* const interval = map() ? map()->timeInterval() : nullptr)
        layer->getImpl()->on_map_time_interval(interval);
    connect(layer, &Layer::layerCreateComplete, this,
            [this, layer] { on_layer_create_complete_internal(layer); });
    connect(layer->getImpl(), &Layer_impl::waiting_for_network_changed, this,
            &Layer_impl::waiting_for_network_changed);
    connect(layer, &Layer::layerCreateError, this,
            [this, layer] { on_layer_create_error_internal(layer); });
    // The layer can still be used at this signal, so remove can reach its implementation. If it
    // has left the group before, indexOf gives -1 and remove does nothing.
    connect(layer, &Layer::aboutToBeDestroyed, this,
            [this, layer] { remove(layers_.indexOf(layer)); });
}

void Group_layer_base_impl::remove(int index) {
    if (index < 0 || index >= layers_.size())
        return;
    // Out of the list first, so that the completion check at the end no longer counts it among the
    // group's layers.
    Layer* layer = layers_.takeAt(index);
    core_group_().remove_layer(index);
    // adopt_ connects to the layer and to its implementation, so both have to be cut.
    disconnect(layer, nullptr, this, nullptr);
    disconnect(layer->getImpl(), nullptr, this, nullptr);
    if (layer->getImpl()->group() == this)
        layer->getImpl()->set_group(nullptr);
    if (layer->map() == map())
        layer->setMap(nullptr);
    on_layer_create_complete_internal(layer); // it is no longer waited for
}

void Group_layer_base_impl::remove_all_layers() {
    while (!layers_.isEmpty())
        remove(layers_.size() - 1);
}

void Group_layer_base_impl::set_map(Map* map) {
    Layer_impl::set_map(map);
    for (Layer* layer : qAsConst(layers_))
        layer->setMap(map);
}

// A group without a map still counts as on one if a layer in it does, through nested groups too.
bool Group_layer_base_impl::is_on_a_map() const {
    return map() || std::ranges::any_of(layers_, &Layer_impl::is_on_a_map, &Layer::getImpl);
}

// The base method sets Uninitialized, so the former status is put back afterwards.
void Group_layer_base_impl::recycle() {
    const LayerStatus former = status();
    Layer_impl::recycle();
    if (former != LayerStatus::Errored)
        set_status(former);
}

void Group_layer_base_impl::initialize() {
    // The set must be complete before any layer starts, since one may finish inside its own
    // initialize and would otherwise end the group too early. With one layer Initialized, one
    // Uninitialized and one Errored, two are awaited.
    awaited_.clear();
    for (Layer* layer : qAsConst(layers_))
        if (layer->status() == LayerStatus::Errored ||
            layer->status() == LayerStatus::Uninitialized)
            awaited_.insert(layer);
    if (!awaited_.isEmpty())
        set_status(LayerStatus::Initializing);

    for_each_layer_([](Layer& layer) { layer.initialize(); });
}

template <class Work>
void Group_layer_base_impl::for_each_layer_(Work work) {
    // Works on a copy of guarded pointers: a slot may delete a layer or alter layers_ during the
    // loop, and a deleted one reads as null.
    const QList<QPointer<Layer>> layers(layers_.begin(), layers_.end());
    for (Layer* layer : layers)
        if (layer)
            work(*layer);
}

void Group_layer_base_impl::on_map_time_interval(TimeExtent* interval) {
    for_each_layer_([&](Layer& layer) { layer.getImpl()->on_map_time_interval(interval); });
}

bool Group_layer_base_impl::is_fetching() const {
    return std::ranges::any_of(layers_, &Layer_impl::is_fetching, &Layer::getImpl);
}

bool Group_layer_base_impl::is_waiting_for_network() const {
    return std::ranges::any_of(layers_, &Layer_impl::is_waiting_for_network, &Layer::getImpl);
}

bool Group_layer_base_impl::is_service_silent() const {
    return std::ranges::any_of(layers_, &Layer_impl::is_service_silent, &Layer::getImpl);
}

void Group_layer_base_impl::retry_now() {
    for_each_layer_([](Layer& layer) { layer.getImpl()->retry_now(); });
}

// Two ways lead to completion: the last awaited layer is done while the group is Initializing, or
// an Errored group finds all its layers ready. If A fails and B completes, the group stays Errored
// until A succeeds on a later attempt.
void Group_layer_base_impl::on_layer_create_complete_internal(Layer* layer) {
    const bool was_awaited = awaited_.remove(layer);
    const bool has_recovered = status() == LayerStatus::Errored && layers_.contains(layer) &&
                               std::ranges::all_of(layers_, &Layer::isReady);
    if (awaited_.isEmpty() &&
        ((was_awaited && status() == LayerStatus::Initializing) || has_recovered))
        complete_initialization();
}

// An error from a layer that is not awaited, such as one that was told to begin twice, leaves the
// group's status alone.
void Group_layer_base_impl::on_layer_create_error_internal(Layer* layer) {
    if (awaited_.remove(layer))
        fail_initialization(
            QStringLiteral("One or more layers failed to initialize in the GroupLayer."));
}

SpatialReference Group_layer_base_impl::default_spatial_reference() const {
    return SpatialReference(core_layer()->spatial_reference());
}

// Compares the layers by their effective limit and then reads it from the winner: 1000 and 5000
// give 5000.
double Group_layer_base_impl::max_scale() const {
    const auto children = core_group_().layers();
    const auto limit = &Core_map::Layer::effective_maximum_scale;
    return children.empty() ? 0 : std::invoke(limit, std::ranges::max(children, {}, limit));
}

double Group_layer_base_impl::min_scale() const {
    const auto children = core_group_().layers();
    const auto limit = &Core_map::Layer::effective_minimum_scale;
    return children.empty() ? 0 : std::invoke(limit, std::ranges::min(children, {}, limit));
}

// A group has its core layer from the start, so the limit reaches it at once, without the base
// class's wait for readiness.
void Group_layer_base_impl::set_max_scale(const double& scale) {
    set_max_scale_override(scale);
    core_layer()->set_maximum_scale(scale);
}

void Group_layer_base_impl::set_min_scale(const double& scale) {
    set_min_scale_override(scale);
    core_layer()->set_minimum_scale(scale);
}

} // namespace VorlRuntimeQt
