/*
 * Draws and picks the contents of one graphic buffer through the vector pipeline, without a map
 * around it. show() makes the display properties that to_screen(), draw() and pick() all use, and
 * the constructor calls it once so that they exist from the start. Whoever holds the scene fills
 * the buffer.
 */
#include "testing/map/vector_scene.h"

#include "core/map_renderer/view/view_math.h"

namespace Testing {

namespace HAL = Vorl_runtimecore::HAL;
namespace Renderer = Vorl_runtimecore::Map_renderer;

Vector_scene::Vector_scene(int width, int height, GL_context::Programs programs, Buffer_type type,
                           Update_mode mode)
    : context(width, height, programs),
      device(HAL::Device::create(Vorl_runtimecore::Common::Graphics_API::opengl, nullptr)),
      pipeline(Renderer::Vector_pipeline::create()), buffer(Buffer::create(pipeline, type, mode)),
      width_(width), height_(height) {
    show({width / 2.0, height / 2.0}, 1);
}

void Vector_scene::show(Point_2D center, double units_per_pixel, double rotation,
                        double world_width) {
    // The scale is in map units per inch at 96 pixels per inch, so half a unit per pixel gives 48.
    display = Renderer::Display_properties::create(1, center, units_per_pixel * 96, rotation,
                                                   width_, height_, 96);
    display->set_world_width(world_width);
    // The default width of -1 means a world that does not wrap.
    display->set_is_wrap_around(world_width > 0);
    display->set_world_origin({Renderer::normalize_x(center.x, world_width), center.y});
    // The buffer has to learn of each new origin, or it would disagree with the display about
    // where the world origin lies.
    buffer->on_world_origin_changed(display->world_origin());
}

Vector_scene::Point_2D Vector_scene::to_screen(Point_2D point) const {
    const Point_2D place = display->map_to_display(point);
    // Display coordinates count upwards from the bottom, while pictures have their top row first.
    return display->flip_y(place.x, place.y);
}

std::shared_ptr<Vorl_runtimecore::Raster::Bitmap>
Vector_scene::draw(Buffer::Allow_throttling throttling) {
    HAL::begin_scene(device);
    device->set_viewport(0, 0, width_, height_);
    // Colour channels from 0 to 255 become 0 to 1; the last two values clear depth and stencil.
    device->clear(HAL::clear_color, background.red / 255.0f, background.green / 255.0f,
                  background.blue / 255.0f, background.alpha / 255.0f, 0, 0);
    pipeline->prepare(device);
    const auto visitor = Renderer::Sequence_draw_visitor::create(device, display, 32);
    visitor->allow_nearest_sampling = true;
    buffer->visit_sequences(device, visitor, throttling);
    HAL::end_scene(device);
    return context.picture();
}

// Uses the display of the last show(). Picking changes nothing in the arguments of draw(), and the
// ids come back as the visitor gathered them.
std::vector<std::int64_t> Vector_scene::pick(Point_2D screen_point, int side) {
    const auto visitor = Renderer::Sequence_pick_visitor::create(device, display);
    visitor->set_pick_parameters(screen_point, side, side, nullptr);
    buffer->visit_sequences(device, visitor, Buffer::Allow_throttling::no);
    HAL::end_scene(device);
    return visitor->picked_ids;
}

} // namespace Testing
