/*
 * Provides the layers and maps that the tests share. `Probe_layer` answers the map's calls with as
 * little as possible, counts them and offers hooks, while `Picture_layer` passes drawing on to
 * `Image_drawable` and opens some of its functions to tests. `bare_map` and `viewing_map` make
 * maps that run at once; a test calls `pulse` itself unless it asks for a pulse thread.
 */
#pragma once

#include "core/map_renderer/layers/image_drawable.h"
#include "core/map_renderer/layers/layer_2d.h"
#include "core/map_renderer/map/map.h"
#include "core/raster/bitmap.h"

#include <functional>

namespace Vorl_runtimecore::Map_renderer {

// Draws nothing, and counts what the map does with it.
class Probe_layer : public Layer_2D, public Drawable {
public:
    static std::shared_ptr<Probe_layer>
    create(std::shared_ptr<Spatial_reference_status_callback> callback = nullptr) {
        return std::make_shared<Probe_layer>(std::move(callback));
    }

    explicit Probe_layer(std::shared_ptr<Spatial_reference_status_callback> callback)
        : Layer_2D(std::move(callback), Type::unknown) {
        // No loading takes place: the layer is initialized from the start and without a spatial
        // reference of its own, which a test can still set.
        set_spatial_reference_(nullptr, nullptr);
        set_initialized_();
    }

    using Layer::set_full_extent_;
    using Layer::set_initialized_;

    bool supports_wrap_around() const override { return wraps; }
    std::optional<double> finest_resolution() const override { return finest; }

    bool check_spatial_reference(const Spatial_reference_ptr& of_map) override {
        return verify_spatial_reference(of_map);
    }
    bool render_properties_required() const override { return true; }
    bool prepare(Render_properties_ptr& out, const Display_properties_ptr& display) override {
        // Hands out properties only for a changed or steady view, so a test can tell by `frames`
        // which frames came with them.
        if (display->is_changed() || display->is_steady_view())
            out = std::make_shared<Render_properties>();
        // Before `take_dirty_`, so that a layer which the hook makes dirty is reported in the same
        // frame.
        if (on_prepare)
            on_prepare();
        return take_dirty_();
    }
    bool processing_() override { return busy; }
    void draw(const HAL::Device_ptr&, const Render_properties_ptr& properties,
              const Display_properties_ptr&) override {
        // Adds 1 with properties and 0 without, while `on_draw` runs in either case.
        frames += properties != nullptr;
        if (on_draw)
            on_draw();
    }
    void release_graphics_hardware_resources() override { ++releases; }
    bool init_graphics_hardware_resources_(const HAL::Device_ptr&) override { return true; }
    // The drawable's lock is the layer's own, so a task that holds it delays the unbinding as
    // `Map_binding_locker` does.
    void lock_drawable_to_map_binding_() override { lock_map_binding_(); }
    void unlock_drawable_to_map_binding_() override { unlock_map_binding_(); }

    bool wraps = true;
    bool busy = false;
    std::optional<double> finest;
    // Unlike the counters, the hooks are not atomic: set them before another thread can draw or
    // prepare the layer.
    std::function<void()> on_prepare;
    std::function<void()> on_draw;
    std::atomic<int> frames = 0; // that came with render properties
    std::atomic<int> releases = 0;
    std::atomic<int> binds = 0;
    std::atomic<int> unbinds = 0;
    std::atomic<int> notifications = 0;

private:
    // The count is at least 1 after the increment, so this returns true and the binding is
    // accepted.
    bool on_bind_to_map_() override { return ++binds; }
    void on_unbind_from_map_() override { ++unbinds; }
    void on_visibility_changed_() override { ++notifications; }
    void on_opacity_changed_() override { ++notifications; }
    // These two count even while the layer is hidden; the base class decides whether a change is
    // worth a call.
    void on_min_scale_changed_() override { ++notifications; }
    void on_max_scale_changed_() override { ++notifications; }
};

// Shows the image that it is given.
class Picture_layer : public Layer_2D, public Image_drawable {
public:
    Picture_layer() : Layer_2D(nullptr, Type::unknown) { set_initialized_(); }

    using Image_drawable::get_image_status_;
    using Image_drawable::initialize_image_container_;
    using Image_drawable::merge_image_;

    bool check_spatial_reference(const Spatial_reference_ptr&) override { return true; }
    bool prepare(Render_properties_ptr&, const Display_properties_ptr&) override {
        // In this order, as `||` would not take the dirty mark if `redraw_` came first and were
        // true, and one more frame would follow.
        return take_dirty_() || redraw_;
    }
    void draw(const HAL::Device_ptr& device, const Render_properties_ptr&,
              const Display_properties_ptr& display) override {
        // The effective opacity includes that of the groups above the layer.
        draw_(device, display, effective_opacity());
    }

private:
    void set_drawable_dirty_() override { set_dirty(); }
    // The image container belongs with the map it was drawn on, so it goes when the layer leaves
    // that map.
    void on_remove_from_map_(const std::shared_ptr<Map>& map) override {
        release_image_container_(map);
    }
};

inline std::shared_ptr<Raster::Bitmap> filled_bitmap(int width, int height, Raster::Color color) {
    auto bitmap = Raster::Bitmap::create(width, height);
    bitmap->fill(color);
    return bitmap;
}

// Running, 800 by 600 pixels, without OpenGL and without a spatial reference.
inline std::shared_ptr<Map>
bare_map(std::shared_ptr<Map::Spatial_reference_initialized_callback> ready = nullptr,
         std::shared_ptr<Map::Draw_request_callback> draw_request = nullptr,
         bool use_pulse_thread = false) {
    auto map = Map::create(std::move(ready), std::move(draw_request), 96, 72, true,
                           use_pulse_thread, {}, nullptr, {});
    map->set_size(800, 600);
    map->un_pause(nullptr);
    return map;
}

// The same in Web Mercator, showing the origin at 10 metres a pixel.
inline std::shared_ptr<Map> viewing_map() {
    auto map = bare_map();
    // Before the extent, whose numbers are metres in this reference. They span 8000 by 6000, which
    // on 800 by 600 pixels gives 10 both ways, so the extent fits without being widened.
    map->set_spatial_reference(Spatial_reference_factory::create(3857));
    map->set_extent({-4000, -3000, 4000, 3000});
    return map;
}

} // namespace Vorl_runtimecore::Map_renderer
