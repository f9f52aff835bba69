/*
 * Ties a layer to a map and lets go of it without pulling the map from under running work. Lockers
 * count the users of the binding; unbind_from_map_ unbinds at once when the count is 0, and
 * otherwise waits or leaves the job to complete_pending_unbind_. The state is guarded by
 * binding_mutex_, which is open while the hooks run; bound_ and unbinding_thread_ tell other
 * threads what is going on during that time.
 */
#include "core/map_renderer/layers/layer_2d.h"

#include "core/map_renderer/map/map.h"

namespace Vorl_runtimecore::Map_renderer {

Layer_2D::Map_binding_locker::Map_binding_locker(std::shared_ptr<Layer_2D> layer)
    : layer_(std::move(layer)) {
    if (!layer_)
        return;
    const std::lock_guard lock(layer_->binding_mutex_);
    // While another thread unbinds, the locker stays empty; the unbinding thread itself can still
    // get the map. The count rises only with a map, which the destructor relies on.
    if (!layer_->is_unbinding_elsewhere_())
        map_ = layer_->bound_map_.lock();
    if (map_)
        ++layer_->binding_lock_count_;
}

Layer_2D::Map_binding_locker::~Map_binding_locker() {
    if (map_)
        layer_->unlock_map_binding_();
}

Layer_2D::Layer_2D(std::shared_ptr<Spatial_reference_status_callback> callback, Type type) {
    set_up_(std::move(callback), type);
}

Layer_2D::Layer_2D(const Layer_2D* source) {
    const std::lock_guard lock(source->binding_mutex_);
    bound_map_ = source->bound_map_;
    bound_ = source->bound_;
}

std::shared_ptr<Map> Layer_2D::bound_map() const {
    const std::lock_guard lock(binding_mutex_);
    return bound_map_.lock();
}

bool Layer_2D::bind_to_map_(const std::shared_ptr<Map>& map) {
    if (!map)
        return false;
    std::unique_lock lock(binding_mutex_);
    while (bound_) {
        const bool is_unbinding = unbinding_thread_ != std::thread::id();
        if (is_unbinding && !is_unbinding_elsewhere_())
            return false;
        if (!is_unbinding && !bound_map_.expired()) {
            if (!unbind_pending_)
                return false;
            // Neither orders before the other when both share one owner, so this recognises the
            // same map. The layer never left it, so the bind hook doesn't run again.
            if (!bound_map_.owner_before(map) && !map.owner_before(bound_map_)) {
                unbind_pending_ = false;
                return true;
            }
        }
        // The other map's pulse may be this very thread's next job, so it cannot be waited for.
        if (is_unbinding || binding_lock_count_ > 0)
            binding_changed_.wait(lock);
        else
            unbind_now_(lock);
    }
    // Entered before the hook runs, so that bound_map() works inside it and a second bind
    // meanwhile is turned away.
    bound_map_ = map;
    bound_ = true;
    lock.unlock();

    bool accepted = false;
    try {
        accepted = on_bind_to_map_();
    } catch (...) {
        lock.lock();
        forget_map_();
        throw;
    }
    if (!accepted) {
        lock.lock();
        forget_map_();
    }
    return accepted;
}

void Layer_2D::unbind_from_map_(bool wait) {
    std::unique_lock lock(binding_mutex_);
    if (wait)
        binding_changed_.wait(lock, [this] {
            return !bound_ || (binding_lock_count_ == 0 && !is_unbinding_elsewhere_());
        });
    if (!bound_ || unbinding_thread_ != std::thread::id())
        return;
    if (binding_lock_count_ == 0) {
        unbind_now_(lock);
        return;
    }
    unbind_pending_ = true;
    // bound_map() takes the same mutex, which isn't recursive, so it must be free here.
    lock.unlock();
    if (const auto map = bound_map())
        map->defer_unbind_(shared_from_this());
}

bool Layer_2D::complete_pending_unbind_() {
    std::unique_lock lock(binding_mutex_);
    if (unbind_pending_ && binding_lock_count_ == 0)
        unbind_now_(lock);
    return unbind_pending_;
}

void Layer_2D::lock_map_binding_() {
    const std::lock_guard lock(binding_mutex_);
    ++binding_lock_count_;
}

void Layer_2D::unlock_map_binding_() {
    const std::lock_guard lock(binding_mutex_);
    if (binding_lock_count_ > 0 && --binding_lock_count_ == 0)
        binding_changed_.notify_all();
}

bool Layer_2D::is_unbinding_elsewhere_() const {
    return unbinding_thread_ != std::thread::id() &&
           unbinding_thread_ != std::this_thread::get_id();
}

void Layer_2D::unbind_now_(std::unique_lock<std::mutex>& lock) {
    const auto finish = [&] {
        // The status is reopened while bound_ still holds, so the next map can't bind and verify
        // before the old status and callback are gone.
        forget_verification_();
        lock.lock();
        forget_map_();
    };
    unbind_pending_ = false;
    unbinding_thread_ = std::this_thread::get_id();
    lock.unlock();
    try {
        on_unbind_from_map_();
    } catch (...) {
        finish();
        throw;
    }
    finish();
}

// Needs binding_mutex_ held. The notification wakes the binds and unbinds that wait, and they test
// the state afresh.
void Layer_2D::forget_map_() {
    bound_map_.reset();
    bound_ = false;
    unbind_pending_ = false;
    unbinding_thread_ = {};
    binding_changed_.notify_all();
}

} // namespace Vorl_runtimecore::Map_renderer
