#pragma once

#include "core/hal/graphics_hardware_resource.h"
#include "core/map_renderer/view/display_properties.h"
#include "core/map_renderer/view/support.h"

#include <atomic>
#include <chrono>

namespace Vorl_runtimecore::Map_renderer {

class Map;

// Something that the map prepares with every pulse and draws in every frame: a layer, or a
// companion of layers.
//
// `prepare` and `draw` may run at the same time, each between a lock and an unlock of the binding,
// and only while `check_spatial_reference` is true. The map's mutex is not held around them.
class Drawable {
public:
    using Clock = std::chrono::steady_clock;

    // What `prepare` hands to the `draw` of the same snapshot.
    class Render_properties {
    public:
        virtual ~Render_properties() = default;
    };
    using Render_properties_ptr = std::shared_ptr<Render_properties>;

    virtual ~Drawable() = default;

    // Whether `prepare` is to be called again, with a steady view, if it gave no render properties
    // and a frame is drawn all the same.
    virtual bool render_properties_required() const { return false; }

    // On the pulse and on the render thread. A layer answers with `verify_spatial_reference`.
    virtual bool check_spatial_reference(const Spatial_reference_ptr& map_spatial_reference) = 0;

    // On the pulse, which is usually the GUI thread: never block. `render_properties` starts out
    // null, but for an Image_succession. Returns whether a new frame is needed.
    virtual bool prepare(Render_properties_ptr& render_properties,
                         const Display_properties_ptr& display) = 0;

    // Whether work is still in flight; asked after `prepare`.
    virtual bool processing_() { return false; }

    // The same, but only for what was asked for by then: a drawable that changes with each frame is
    // never done with the rest.
    virtual bool is_behind_(Clock::time_point) { return processing_(); }

    // After `prepare`: whether a frame of that view would be emptier than the last one, and more is
    // under way. Then the map keeps the last one for a while.
    virtual bool lacks_picture(const Render_properties_ptr&, const Display_properties&) {
        return false;
    }

    // After `prepare`: whether something has arrived that the next `draw` takes in, even if that is
    // one of an earlier view.
    virtual bool has_arrivals() const { return false; }

    // On the render thread, with blending on and the display's viewport, which must be left so.
    // The drawable sets its own blend function. While another hides it, the scissor test is on and
    // lets nothing pass.
    virtual void draw(const HAL::Device_ptr& device, const Render_properties_ptr& render_properties,
                      const Display_properties_ptr& display) = 0;

    // On the render thread: whether `draw` would paint every pixel of the view opaquely, so that
    // nothing need be drawn below. When in doubt, false.
    virtual bool hides_view(const Render_properties_ptr&, const Display_properties&) {
        return false;
    }

    // Between frames, when the context goes away. A later `draw` makes what it needs again.
    virtual void release_graphics_hardware_resources() = 0;

    // For `draw` to call; false on failure.
    virtual bool init_graphics_hardware_resources_(const HAL::Device_ptr& device) = 0;

    // In pairs, on any thread. Locking may happen under the map's mutex, so it must be quick;
    // unlocking never does.
    virtual void lock_drawable_to_map_binding_() = 0;
    virtual void unlock_drawable_to_map_binding_() = 0;

    // On entering and leaving a list of the map; these count as a lock and an unlock.
    virtual void bind_drawable_to_map_(const std::shared_ptr<Map>&) {
        lock_drawable_to_map_binding_();
    }
    virtual void unbind_drawable_from_map_() { unlock_drawable_to_map_binding_(); }

protected:
    // Set by a `draw` that needs another frame though nothing changes; `prepare` then returns true.
    std::atomic<bool> redraw_ = false;
};

// Locks a drawable's binding for a scope.
class [[nodiscard]] Drawable_locker {
public:
    explicit Drawable_locker(Drawable& drawable) : drawable_(drawable) {
        drawable_.lock_drawable_to_map_binding_();
    }
    Drawable_locker(const Drawable_locker&) = delete;
    Drawable_locker& operator=(const Drawable_locker&) = delete;
    ~Drawable_locker() { drawable_.unlock_drawable_to_map_binding_(); }

private:
    Drawable& drawable_;
};

} // namespace Vorl_runtimecore::Map_renderer
