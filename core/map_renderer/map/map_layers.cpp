/*
 * Changes the map's layer list and keeps the drawables made from it in step. A layer is bound
 * before it enters the list and unbound after it has left, both without mutex_. Changes to the
 * list run under mutex_ and collect what falls out of use in locals that outlive the lock.
 * remove_layer also replaces the snapshot under draw_mutex_, taken after mutex_, and raises its
 * generation, so that hand_over_ drops a frame begun before. Unbinds that have to wait queue under
 * disposer_mutex_.
 */
#include "core/common/exception.h"
#include "core/map_renderer/layers/layer_2d.h"
#include "core/map_renderer/map/layer_manager.h"

#include <utility>

namespace Vorl_runtimecore::Map_renderer {

// Lists of drawables and snapshots are declared before the lock, so that they die without it.

std::vector<Layer_ptr> Map::layers() const {
    const std::lock_guard lock(mutex_);
    return layer_manager_->layers();
}

// In drawing order: no name may hide where one is.
std::vector<std::shared_ptr<Layer_2D>> Map::own_layers_() const {
    // Reads the members without a lock, so the caller has to hold mutex_. Unset layers are
    // dropped, and callers can use each entry unchecked.
    std::vector layers{grid_layer_, label_layer_, GPS_layer_, sketch_layer_};
    std::erase(layers, nullptr);
    return layers;
}

void Map::bind_layer_(const Layer_ptr& layer) {
    auto* layer_2d = dynamic_cast<Layer_2D*>(layer.get());
    if (!layer_2d)
        throw Common::Invalid_argument_exception("Layer type can not be added to a 2D map",
                                                 Common::Library::map_renderer);
    if (pixels_per_inch() > Layer::finest_canvas && layer->layer_type() == Layer::Type::canvas &&
        !(layer->render_pixels_per_inch() > 0))
        layer->set_render_pixels_per_inch(Layer::finest_canvas);
    if (!layer_2d->bind_to_map_(shared_from_this()))
        throw Common::Internal_error_exception("Unable to bind layer to map.",
                                               Common::Library::map_renderer);
}

// settle_wrap_around_ would leave an active state alone while a new layer is still loading. Going
// back to requested makes it wait for that layer; off and unavailable stay as they are.
void Map::recheck_wrap_around_() {
    if (wrap_around_ == Wrap_around_state::active)
        wrap_around_ = Wrap_around_state::requested;
}

int Map::add_layer(const Layer_ptr& layer) {
    const auto count = static_cast<int>(layers().size());
    // With three layers, success gives index 3 and a null layer gives 2, the last index in use; on
    // an empty map a null layer gives -1.
    return insert_layer(layer, count) ? count : count - 1;
}

bool Map::insert_layer(const Layer_ptr& layer, int index) {
    if (!layer || index < 0 || index > std::ssize(layers()))
        return false;
    bind_layer_(layer);

    Drawable_list outdated;
    const std::lock_guard lock(mutex_);
    // The first check ran without the lock, and the list may have shrunk since: index 3 with only
    // two layers left becomes 2, the end.
    index = std::min(index, static_cast<int>(layer_manager_->layers().size()));
    outdated = layer_manager_->insert_layer(layer, index);
    recheck_wrap_around_();
    return true;
}

void Map::remove_layer(int index) {
    const auto self = weak_from_this().lock(); // lest it die under its own mutex
    Layer_ptr layer;
    {
        std::shared_ptr<Layer_manager> snapshot;
        Drawable_list outdated;
        const std::lock_guard lock(mutex_);
        // at() throws for a bad index before anything has changed. The layer has to leave the list
        // before prune_snapshot_ runs, which keeps whatever the list still holds.
        layer = layer_manager_->layers().at(index);
        outdated = layer_manager_->remove_layer(index);
        snapshot = prune_snapshot_();
    }
    dynamic_cast<Layer_2D&>(*layer).unbind_from_map_(false);
}

bool Map::move_layer(int from, int to) {
    if (from == to)
        return true;
    Drawable_list outdated;
    const std::lock_guard lock(mutex_);
    if (std::min(from, to) < 0 || std::max(from, to) >= std::ssize(layer_manager_->layers()))
        return false;
    Layer_ptr layer = layer_manager_->layers()[from];
    outdated = layer_manager_->remove_layer(from);
    // The target counts in the list without the moved layer: in A, B, C a move from 0 to 2 leaves
    // B, C and puts A at index 2, the end.
    const Drawable_list none = layer_manager_->insert_layer(std::move(layer), to);
    return true;
}

void Map::set_grid(const std::shared_ptr<Layer_2D>& grid) {
    std::unique_lock lock(mutex_);
    if (grid == grid_layer_)
        return;
    lock.unlock();
    if (grid)
        bind_layer_(grid);

    lock.lock();
    // Another call may have changed the grid while the lock was open, so the one to unbind is
    // whatever is replaced here.
    const auto former = std::exchange(grid_layer_, grid);
    redraw_requested_ = true;
    lock.unlock();
    if (former)
        former->unbind_from_map_(false);
}

std::shared_ptr<Layer_2D> Map::grid() const {
    const std::lock_guard lock(mutex_);
    return grid_layer_;
}

void Map::for_all_layers_(const Layer_visitor& visit) const {
    std::unique_lock lock(mutex_);
    std::vector<Layer_ptr> all = layer_manager_->layers();
    std::ranges::copy(own_layers_(), std::back_inserter(all));
    lock.unlock();
    // The copy keeps the layers alive, and visitors run without mutex_, so they may call methods
    // of the map that take it.
    std::ranges::for_each(all, visit);
}

Layer_ptr Map::find_layer_by_id(int id) const {
    const auto found = find_layers_by_ids({id});
    return found.empty() ? nullptr : found.begin()->second;
}

std::unordered_map<int, Layer_ptr> Map::find_layers_by_ids(const std::set<int>& ids) const {
    std::unordered_map<int, Layer_ptr> found;
    for_all_layers_([&](const Layer_ptr& top) {
        for_layer_and_descendants(top, [&](const Layer_ptr& layer) {
            if (ids.contains(layer->id()))
                found.emplace(layer->id(), layer);
        });
    });
    return found;
}

void Map::clear_drawables() {
    Drawable_list outdated;
    const std::lock_guard lock(mutex_);
    outdated = layer_manager_->clear_drawables();
}

void Map::drop_departed_drawables() {
    const auto self = weak_from_this().lock(); // lest it die under its own mutex
    std::shared_ptr<Layer_manager> snapshot;
    Drawable_list outdated;
    const std::lock_guard lock(mutex_);
    outdated = layer_manager_->clear_drawables();
    snapshot = prune_snapshot_();
}

void Map::clear_drawables_and_snapshot() {
    std::shared_ptr<Layer_manager> snapshot;
    Drawable_list outdated;
    const std::lock_guard lock(mutex_);
    outdated = layer_manager_->clear_drawables();
    snapshot = take_snapshot_();
}

std::shared_ptr<Map::Layer_manager> Map::take_snapshot_() {
    const std::lock_guard lock(draw_mutex_);
    ++snapshot_generation_;
    return std::move(snapshot_);
}

// A frame may be due before the next pulse; it shows the layers that have stayed. Returns the
// former snapshot.
std::shared_ptr<Map::Layer_manager> Map::prune_snapshot_() {
    std::set<const Layer*> staying;
    const auto keep = [&](const Layer_ptr& layer) { staying.insert(layer.get()); };
    layer_manager_->for_each_layer(keep, true);
    std::ranges::for_each(own_layers_(), keep);

    const std::lock_guard lock(draw_mutex_);
    // The generation rises even without a snapshot, as a pulse may be preparing the first one from
    // the old list.
    ++snapshot_generation_;
    if (!snapshot_)
        return nullptr;
    auto pruned = Layer_manager::create();
    pruned->display_properties = snapshot_->display_properties;
    pruned->drawables = snapshot_->drawables_of(staying, weak_from_this().lock());
    return std::exchange(snapshot_, std::move(pruned));
}

void Map::defer_unbind_(std::shared_ptr<Layer_2D> layer) {
    const std::lock_guard lock(disposer_mutex_);
    deferred_unbinds_.push_back(std::move(layer));
}

void Map::complete_deferred_unbinds_() {
    std::unique_lock lock(disposer_mutex_);
    // Layers are called without the lock, so that defer_unbind_ can queue more meanwhile; those
    // wait for the next pulse.
    const auto waiting = deferred_unbinds_;
    lock.unlock();
    for (const auto& layer : waiting) {
        if (layer->bound_map().get() == this && layer->complete_pending_unbind_())
            continue;
        const std::lock_guard erasing(disposer_mutex_);
        deferred_unbinds_.erase(std::ranges::find(deferred_unbinds_, layer));
    }
}

} // namespace Vorl_runtimecore::Map_renderer
