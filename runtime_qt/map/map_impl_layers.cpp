#include "core/common/exception.h"
#include "core/map_renderer/animation/map_animator.h"
#include "core/map_renderer/map/map.h"
#include "core/map_renderer/tiles/tile_drawing_layer.h"
#include "runtime_qt/core/failure_texts.h"
#include "runtime_qt/geometry/geometry_engine.h"
#include "runtime_qt/map/layers/group_layer.h"
#include "runtime_qt/map/layers/layer_impl.h"
#include "runtime_qt/map/map_impl.h"
#include "runtime_qt/services/time/time_extent.h"
#include "utility_qt/server_reach.h"

namespace VorlRuntimeQt {

// The application's slots run in the middle of these operations, and may add, remove or delete
// layers: hence the guarded pointers, and the lists that are read anew after each such call.

namespace {

QList<QPointer<Layer>> guarded_layers(const QList<Layer*>& layers) {
    return {layers.begin(), layers.end()};
}

// What has come once is there, whatever is being drawn anew.
int progress_when(bool drawn, const Layer& layer) {
    const Layer_impl& impl = *layer.getImpl();
    if (!impl.tells_progress() && (!impl.is_ready() || impl.is_fetching()))
        return 0;
    return drawn && !impl.tells_progress() ? 100 : layer.progress();
}

// Also the layers within groups.
void add_those_to_tell(bool drawn, const QList<Layer*>& layers, QList<QPointer<Layer>>& changed) {
    for (Layer* const layer : layers) {
        if (progress_when(drawn, *layer) != layer->progress())
            changed.append(layer);
        if (const auto* const group = qobject_cast<GroupLayerBase*>(layer))
            add_those_to_tell(drawn, group->getLayers(), changed);
    }
}

int mean_progress(const QList<Layer*>& layers) {
    int sum = 0;
    for (const Layer* layer : layers)
        sum += layer->progress();
    return sum / std::max(1, layers.size());
}

bool has_layer_name(const Layer& layer, const QString& name) {
    return layer.name().compare(name, Qt::CaseInsensitive) == 0;
}

} // namespace

bool Map_impl::layer_check_(const Layer* layer) const {
    return is_initialized() && layer && layer->layerType() != LayerType::NoType &&
           !layer->getImpl()->is_on_a_map();
}

bool Map_impl::insert_layer(Layer* layer, int index) {
    return index >= 0 && index <= layers_.size() && layer_check_(layer) &&
           internal_add_layer_(layer, index);
}

bool Map_impl::internal_add_layer_(Layer* layer, int index) {
    const Busy_scope busy(*this);
    const QPointer<Layer> alive(layer);
    Layer_impl* impl = layer->getImpl();
    impl->set_map(map_);
    if (!layer->isReady() && layer->status() != LayerStatus::Errored &&
        layer->status() != LayerStatus::Initializing)
        layer->initialize();
    if (!alive)
        return false;
    if (TimeExtent* interval = time_interval())
        impl->on_map_time_interval(interval);

    if (index < 0 || index > layers_.size())
        index = layers_.size();
    if (!is_initialized() || !insert_core_layer_(*impl, index)) {
        impl->set_map(nullptr);
        return false;
    }
    layers_.insert(index, layer);

    connect(impl, &Layer_impl::layer_progress, this, &Map_impl::on_layer_stream_progress);
    if (layer->isReady())
        on_layer_initialize_complete(layer);
    else
        connect(impl, &Layer_impl::layer_create_complete, this, [this, alive] {
            if (alive)
                on_layer_initialize_complete(alive);
        });
    return true;
}

bool Map_impl::insert_core_layer_(const Layer_impl& layer, int index) {
    try {
        return core_->insert_layer(layer.core_layer(), index);
    } catch (const Vorl_runtimecore::Common::Exception&) {
        qWarning("The map cannot take the layer: %s",
                 qUtf8Printable(message_of_current_exception()));
        return false;
    }
}

bool Map_impl::set_layers(const QList<Layer*>& layers) {
    const Busy_scope busy(*this);
    const auto wanted = guarded_layers(layers);
    remove_all();
    bool all_added = true;
    for (Layer* layer : wanted)
        all_added &= add_layer(layer);
    return all_added;
}

bool Map_impl::move_layer(int from, int to) {
    if (!core_->move_layer(from, to))
        return false;
    if (from != to)
        layers_.move(from, to);
    return true;
}

void Map_impl::remove_layer(int index) {
    if (index < 0 || index >= layers_.size())
        return;
    Layer_impl* impl = layers_.takeAt(index)->getImpl();
    core_->remove_layer(index);
    disconnect(impl, nullptr, this, nullptr);
    if (layers_.isEmpty())
        resolution_list_.clear();
    impl->recycle();
}

void Map_impl::remove_layer(const QString& name) {
    while (Layer* found = layer(name))
        remove_layer(found);
}

void Map_impl::remove_all() {
    while (!layers_.isEmpty())
        remove_layer(layers_.size() - 1);
}

Layer* Map_impl::layer(const QString& name) const {
    const auto found = std::ranges::find_if(
        layers_, [&](const Layer* layer) { return has_layer_name(*layer, name); });
    return found == layers_.end() ? nullptr : *found;
}

QStringList Map_impl::layer_names() const {
    QStringList names;
    for (const Layer* layer : layers_)
        if (const QString name = layer->name(); !name.isEmpty())
            names.append(name);
    return names;
}

void Map_impl::on_layer_initialize_complete(Layer* layer) {
    const Busy_scope busy(*this);
    disconnect(layer->getImpl(), &Layer_impl::layer_create_complete, this, nullptr);
    resolution_list_.addFromLayer(layer);

    const SpatialReference own = spatial_reference();
    const auto tiled = layer->getImpl()->core_layer_as<Core_map::Tile_drawing_layer>();
    if (tiled && !own.isEmpty() &&
        !GeometryEngine::isSameSystem(layer->getImpl()->default_spatial_reference(), own))
        emit layer_add_error(
            layer, QStringLiteral("Tiled layer has different spatial reference from the map."));
    on_spatial_reference_initialized();
}

void Map_impl::on_layer_stream_progress() {
    if (!layers_.isEmpty())
        emit layer_progress(mean_progress(layers_));
}

// Whether an animation leads to another view, for which nothing has been asked yet.
bool Map_impl::is_under_way_() const {
    const auto view = core_->display_properties();
    const auto end = view ? core_->map_animator()->destination_of(*view) : nullptr;
    constexpr double least_zoom = 1e-3;
    return end && ((end->map_anchor() - view->map_anchor()).length() > view->units_per_pixel() ||
                   std::abs(end->units_per_pixel() / view->units_per_pixel() - 1) > least_zoom);
}

// What nobody answers does not count, nor does asking again for what a view lacks that was drawn
// already: it shows all that there is. But where one tile is missing, the others may be on their
// way, unless there is no network at all.
bool Map_impl::is_drawn_() const {
    const bool is_all_there = progress_ == 100 || ServerReach::isOffline();
    const auto is_held_up = [is_all_there](const Layer* layer) {
        const Layer_impl& impl = *layer->getImpl();
        return impl.is_service_silent() || (is_all_there && impl.is_waiting_for_network());
    };
    const auto is_fetching = [&](const Layer* layer) {
        return layer->getImpl()->is_fetching() && !is_held_up(layer);
    };
    return !core_->is_drawing() && !is_reading_pictures_ && !is_under_way_() &&
           std::ranges::none_of(layers_, is_fetching) &&
           (!core_->is_busy() || std::ranges::any_of(layers_, is_held_up));
}

// The application may have changed a map at rest in this very turn, of which only a pulse tells.
int Map_impl::progress() {
    if (progress_ < 100 || busy_depth_ > 0)
        return progress_;
    const Busy_scope busy(*this);
    try {
        pulse_core_();
    } catch (const std::exception&) {
        return progress_; // the timer's next pulse fails as well, and tells why
    }
    if (!is_drawn_())
        set_progress_(99); // so that it is reported when it is 100 again
    return progress_;
}

void Map_impl::set_progress_(int progress) {
    if (progress < 100 && progress_ == 100)
        undrawn_age_.start();
    progress_ = progress;
}

void Map_impl::report_progress_() {
    const bool drawn = ready_ && !core_->is_drawing();
    QList<QPointer<Layer>> changed;
    add_those_to_tell(drawn, layers_, changed);
    for (const QPointer<Layer>& layer : changed)
        if (layer)
            emit layer->getImpl()->layer_progress(progress_when(drawn, *layer));

    const int progress = is_drawn_() ? 100 : std::min(99, mean_progress(layers_));
    const bool is_whole_again = progress == 100 && progress_ < 100;
    set_progress_(progress);
    // While a graphic moves, each frame is drawn anew, and a sign that the map is busy would
    // flicker. Yet each time that it is whole again is told, for whoever waits to take a picture.
    constexpr int brief_ms = 250;
    const bool is_brief = told_progress_ == 100 && undrawn_age_.elapsed() < brief_ms;
    if (!is_whole_again && (progress == told_progress_ || is_brief))
        return;
    told_progress_ = progress;
    emit progress_changed();
    if (progress == 100)
        refresh(); // a picture that was asked for is taken with the next frame
}

TimeExtent* Map_impl::time_interval() const {
    return qobject_cast<TimeExtent*>(time_interval_);
}

void Map_impl::set_time_interval(TimeExtent* interval) {
    time_interval_ = interval;
    core_->set_time_extent(interval ? interval->core() : Vorl_runtimecore::Values::Time_extent());
    for (const Layer* layer : guarded_layers(layers_))
        if (layer)
            layer->getImpl()->on_map_time_interval(interval);
}

} // namespace VorlRuntimeQt
