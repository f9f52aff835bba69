#pragma once

#include "core/map_renderer/layers/layer.h"

#include <condition_variable>
#include <thread>

namespace Vorl_runtimecore::Map_renderer {

class Map;

// A layer that can be put on a map, on one at a time. Always held by a shared pointer.
//
// Whoever works with the layer's map locks the binding. A layer that is removed meanwhile stays
// bound until the last lock is gone and the map pulses next; so `on_unbind_from_map_` never runs on
// a task or the render thread, and may wait for the layer's tasks.
class Layer_2D : public virtual Layer, public std::enable_shared_from_this<Layer_2D> {
public:
    // Keeps the layer on its map, and the map alive, for a scope.
    class Map_binding_locker {
    public:
        explicit Map_binding_locker(std::shared_ptr<Layer_2D> layer);
        Map_binding_locker(const Map_binding_locker&) = delete;
        Map_binding_locker& operator=(const Map_binding_locker&) = delete;
        ~Map_binding_locker();

        // False, and null, for a layer that is on no map.
        bool locked() const { return map_ != nullptr; }
        const std::shared_ptr<Map>& map() const { return map_; }

    private:
        std::shared_ptr<Layer_2D> layer_;
        std::shared_ptr<Map> map_;
    };

    // Called with the map's mutex held.
    virtual bool supports_wrap_around() const { return true; }

    // Null while on no map. Valid in the two binding hooks too, unless the map is being destroyed.
    std::shared_ptr<Map> bound_map() const;

    // False for null, for a layer that is on a map already, and if it refuses. An unbind that is
    // pending is called off by the same map; another map waits for the locks to go.
    bool bind_to_map_(const std::shared_ptr<Map>& map);

    // While there are locks, either waits for them or leaves the unbind pending.
    void unbind_from_map_(bool wait);

    // For the map's pulse: completes a pending unbind if no lock is left. Returns whether it is
    // still pending.
    bool complete_pending_unbind_();

    // In pairs. A layer that is a Drawable locks and unlocks its drawable with these.
    void lock_map_binding_();
    void unlock_map_binding_();

    // The map gives up its GPU resources, or may use them again. No lock of the map's state is
    // held.
    virtual void on_map_pause_() {}
    virtual void on_map_unpause_() {}

protected:
    // `callback` may be null.
    Layer_2D(std::shared_ptr<Spatial_reference_status_callback> callback, Type type);

    // For snapshots; refers to the same map. The most derived class copies the Layer.
    explicit Layer_2D(const Layer_2D* source);

    // These two run with no lock held. False refuses the map.
    virtual bool on_bind_to_map_() { return true; }
    virtual void on_unbind_from_map_() {}

private:
    bool is_unbinding_elsewhere_() const;
    void unbind_now_(std::unique_lock<std::mutex>& lock);
    void forget_map_();

    mutable std::mutex binding_mutex_;
    std::condition_variable binding_changed_;
    std::weak_ptr<Map> bound_map_;
    bool bound_ = false; // stays when the map dies without unbinding
    bool unbind_pending_ = false;
    int binding_lock_count_ = 0;
    std::thread::id unbinding_thread_; // that runs `on_unbind_from_map_`
};

} // namespace Vorl_runtimecore::Map_renderer
