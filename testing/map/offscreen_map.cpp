/*
 * Runs a map on an OpenGL surface in memory, with the test in place of a render loop. Each step
 * pulses the map and draws a frame if the pulse asks for one, and the waiting methods are loops of
 * such steps. The map reports the start and end of drawing work to Activity, whose flag tells
 * settle() when to stop.
 */
#include "testing/map/offscreen_map.h"

#include "core/map_renderer/animation/map_animator.h"

#include <stdexcept>

namespace Testing {

namespace Core = Vorl_runtimecore;

struct Offscreen_map::Activity : Map::Track_drawing_callback {
    void drawing_started() override { busy = true; }
    void drawing_finished() override { busy = false; }

    bool busy = false;
};

// The members are made in the order of their declaration: the context has to be current before the
// device is created.
Offscreen_map::Offscreen_map(int width, int height, GL_context::Programs programs)
    : context(width, height, programs),
      device(Core::HAL::Device::create(Core::Common::Graphics_API::opengl, nullptr)),
      activity_(std::make_shared<Activity>()),
      map(Map::create(nullptr, nullptr, 96, 72, true, false,
                      Core::HAL::Frame_buffer::Color_byte_order::rgba, activity_, {})) {
    map->set_size(width, height);
    map->set_background(Core::Raster::Color::black(), {}, 0, 1, true);
    map->un_pause(device);
}

Offscreen_map::~Offscreen_map() {
    // Must come while the context and device still live; the members go afterwards, the map first
    // and the context last.
    map->pause(device, true);
}

void Offscreen_map::show(int well_known_id, Core::Geometry::Point_2D center,
                         double units_per_pixel) {
    map->set_map_anchor(center.x, center.y);
    map->set_units_per_pixel(units_per_pixel);
    map->set_spatial_reference(
        Core::Map_renderer::Spatial_reference_factory::create(well_known_id));
}

bool Offscreen_map::step() {
    if (!map->pulse())
        return false;
    map->draw(device);
    return true;
}

void Offscreen_map::step_until(const std::function<bool()>& done, std::chrono::seconds limit) {
    const auto deadline = std::chrono::steady_clock::now() + limit;
    // Steps at least once, even if `done` holds already. It is asked before the clock, so success
    // in the last step still counts.
    for (step(); !done(); step()) {
        if (std::chrono::steady_clock::now() > deadline)
            throw std::runtime_error("The map did not get there in time");
        std::this_thread::sleep_for(std::chrono::milliseconds(2));
    }
}

void Offscreen_map::settle() {
    const auto& animator = *map->map_animator();
    step_until([&] {
        return !activity_->busy && !animator.is_zooming() && !animator.is_panning() &&
               !animator.is_rotating();
    });
}

} // namespace Testing
