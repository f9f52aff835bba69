#pragma once

#include "core/hal/device.h"
#include "core/map_renderer/map/map.h"
#include "testing/gl/gl_context.h"

#include <chrono>
#include <functional>

namespace Testing {

// A running map that is pulsed and drawn by the test, into memory (link testing_map). It has 96
// pixels per inch and a black background, and no spatial reference yet.
//
// Layers that outlive it have released their GPU objects by then.
class Offscreen_map {
public:
    using Map = Vorl_runtimecore::Map_renderer::Map;
    using Bitmap = Vorl_runtimecore::Raster::Bitmap;

    Offscreen_map(int width, int height,
                  GL_context::Programs programs = GL_context::Programs::glsl);

    // With the context current.
    ~Offscreen_map();

    Map* operator->() const { return map.get(); }

    // Sets the spatial reference, and shows that map point in the middle.
    void show(int well_known_id, Vorl_runtimecore::Geometry::Point_2D center,
              double units_per_pixel);

    // One pulse, and the frame if it asks for one; returns whether it did.
    bool step();

    // Steps until `done`, or until no drawable asks for frames or has work in flight. Throws
    // std::runtime_error when time runs out.
    void step_until(const std::function<bool()>& done,
                    std::chrono::seconds limit = std::chrono::seconds(30));
    void settle();

    // Of the last frame, from the top left corner.
    std::shared_ptr<Bitmap> picture() const { return context.picture(); }
    Vorl_runtimecore::Raster::Pixel pixel(int x, int y) const { return picture()->pixel(x, y); }

    GL_context context;
    const Vorl_runtimecore::HAL::Device_ptr device;

private:
    struct Activity;
    const std::shared_ptr<Activity> activity_;

public:
    const std::shared_ptr<Map> map;
};

} // namespace Testing
