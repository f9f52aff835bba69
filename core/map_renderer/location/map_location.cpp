// The parts of a map that are made of graphics.

#include "core/map_renderer/graphics/graphics_layer.h"
#include "core/map_renderer/location/location_display.h"
#include "core/map_renderer/map/map.h"

namespace Vorl_runtimecore::Map_renderer {

namespace {

// What changes in this layer shows with the very next frame.
class Prompt_graphics_layer final : public Graphics_layer {
public:
    Prompt_graphics_layer()
        : Graphics_layer(Private_key{}, nullptr, Graphic_buffer_update_mode::immediate) {
        asynchronous_updates_ = false;
        markers_count_from_north_ = false; // Location_display turns them
    }
};

} // namespace

// Binding calls back into the map, so `mutex_` cannot be held meanwhile.
std::shared_ptr<Graphics_layer>
Map::own_graphics_layer_(std::shared_ptr<Layer_2D>& place,
                         const std::function<std::shared_ptr<Graphics_layer>()>& make) {
    std::unique_lock lock(mutex_);
    if (!place) {
        lock.unlock();
        const std::shared_ptr<Graphics_layer> layer = make();
        layer->initialize(nullptr, nullptr, nullptr);
        bind_layer_(layer);
        lock.lock();
        if (!place)
            place = layer;
    }
    return std::static_pointer_cast<Graphics_layer>(place);
}

std::shared_ptr<Graphics_layer> Map::GPS_layer() {
    return own_graphics_layer_(GPS_layer_,
                               [] { return std::make_shared<Prompt_graphics_layer>(); });
}

std::shared_ptr<Graphics_layer> Map::sketch_layer() {
    return own_graphics_layer_(sketch_layer_, [] { return Graphics_layer::create(nullptr); });
}

std::shared_ptr<Location_display> Map::location_display() {
    std::call_once(location_display_made_, [this] {
        auto display = Location_display::create(shared_from_this());
        const std::lock_guard lock(mutex_);
        location_display_ = std::move(display);
    });
    return location_display_;
}

void Map::pulse_location_display_() {
    std::unique_lock lock(mutex_);
    const std::shared_ptr<Location_display> display = location_display_;
    lock.unlock();
    if (display)
        display->pulse();
}

} // namespace Vorl_runtimecore::Map_renderer
