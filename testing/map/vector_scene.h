#pragma once

#include "core/hal/device.h"
#include "core/map_renderer/sequences/sequence_visitors.h"
#include "core/map_renderer/sequences/vector_pipeline.h"
#include "testing/gl/gl_context.h"

namespace Testing {

// A vector scene draws and picks one graphic buffer without a map (link testing_map). At first it
// shows one map unit a pixel, with the origin in the lower left corner.
class Vector_scene {
public:
    using Point_2D = Vorl_runtimecore::Geometry::Point_2D;
    using Buffer = Vorl_runtimecore::Map_renderer::Graphic_buffer;
    using Buffer_type = Vorl_runtimecore::HAL::Buffer_type;
    using Update_mode = Vorl_runtimecore::Map_renderer::Graphic_buffer_update_mode;

    Vector_scene(int width, int height, GL_context::Programs programs = GL_context::Programs::glsl,
                 Buffer_type type = Buffer_type::indices_32,
                 Update_mode mode = Update_mode::immediate);

    // With `center` in the middle, and the world origin there. A world with a width wraps.
    void show(Point_2D center, double units_per_pixel, double rotation = 0,
              double world_width = -1);

    // Where a map point is drawn, from the top left corner.
    Point_2D to_screen(Point_2D point) const;

    // A frame of the map at rest.
    std::shared_ptr<Vorl_runtimecore::Raster::Bitmap>
    draw(Buffer::Allow_throttling throttling = Buffer::Allow_throttling::no);

    // Within a square around a screen point.
    std::vector<std::int64_t> pick(Point_2D screen_point, int side = 1);

    GL_context context;
    const Vorl_runtimecore::HAL::Device_ptr device;
    const std::shared_ptr<Vorl_runtimecore::Map_renderer::Vector_pipeline> pipeline;
    const std::shared_ptr<Buffer> buffer;
    std::shared_ptr<Vorl_runtimecore::Map_renderer::Display_properties> display;
    Vorl_runtimecore::Raster::Color background = Vorl_runtimecore::Raster::Color::black();

private:
    const int width_;
    const int height_;
};

} // namespace Testing
