/*
 * Draws a texture on a quad, either at the corners of a polygon on the map or on a pixel rectangle
 * of the viewport. Both renderers make their quad and uniform locations in initialize_, which
 * their draws call, so they can be created without a device. A draw then sets the blend function,
 * begins the quad, sets texture and uniforms, draws and ends it. The map variant uploads new
 * vertices each time, while the screen variant keeps a fixed square and moves it by a uniform.
 */
#include "core/hal/image_renderers.h"

#include "core/geometry/model/polygon.h"
#include "core/hal/device.h"
#include "core/hal/image_argb_32.h"
#include "core/hal/ogl/programs.h"

namespace Vorl_runtimecore::HAL {

void Image_renderer::print(std::ostream& out) const {
    // An empty Quad stands in until a draw has made the real one, so printing needs no device.
    const Quad quad = quad_.value_or(Quad{});
    print_(out, "Image_renderer", id(), {quad.layout.get(), quad.buffer.get(), quad.program.get()});
}

bool Image_renderer::initialize_(const Device_ptr& device) {
    // Once made, the quad is kept; after a failure it stays empty, and the next draw tries again.
    if (!quad_)
        quad_ = Quad::create(device, Programs::image_renderer, "image_renderer",
                             {"map_coord", "tex_coord"},
                             {{Shader_stage::vertex, "model_view_matrix", 1, matrix_location_},
                              {Shader_stage::fragment, "sampler2d", 0, sampler_location_},
                              {Shader_stage::fragment, "alpha", 0, alpha_location_}});
    return quad_.has_value();
}

void Image_renderer::draw(const Device_ptr& device, std::span<const float, 16> matrix,
                          const Geometry::Point_2D& origin, const std::shared_ptr<Texture>& texture,
                          const std::shared_ptr<const Geometry::Polygon>& polygon, float u_extent,
                          float v_extent, bool flip, float opacity) {
    // initialize_ comes last, so a call with nothing to draw makes no GPU objects.
    if (!polygon || polygon->is_empty() || !texture || !texture->is_valid() || !initialize_(device))
        return;
    // The origin is subtracted before the conversion to float, so that corners near it keep their
    // precision where map coordinates are large.
    const auto x = [&](int corner) { return float(polygon->get_xy(corner).x - origin.x); };
    const auto y = [&](int corner) { return float(polygon->get_xy(corner).y - origin.y); };
    const float v_0 = flip ? 0 : v_extent;
    const float v_1 = flip ? v_extent : 0;
    // Each vertex is x, y, u, v. The corners come in the order 0, 1, 3, 2, zigzagging across the
    // quad instead of following its outline. With `flip`, corner 0 gets v = 0 and corner 1 gets
    // v_extent.
    const float vertices[] = {x(0), y(0), 0,        v_0, x(1), y(1), 0,        v_1,
                              x(3), y(3), u_extent, v_0, x(2), y(2), u_extent, v_1};
    device->set_straight_alpha_blend_function();
    quad_->begin(device);
    quad_->set_vertices(device, vertices);
    quad_->set_texture(device, sampler_location_, texture, 0);
    quad_->program->set_uniform_matrix4f(device, Shader_stage::vertex, matrix_location_, matrix);
    quad_->program->set_uniform1f(device, Shader_stage::fragment, alpha_location_, opacity);
    quad_->draw(device);
    quad_->end(device);
}

std::shared_ptr<Screen_image_renderer>
Screen_image_renderer::create(std::shared_ptr<Image_ARGB_32> image) {
    const auto renderer = std::make_shared<Screen_image_renderer>();
    renderer->image_ = std::move(image);
    return renderer;
}

void Screen_image_renderer::print(std::ostream& out) const {
    const Quad quad = quad_.value_or(Quad{});
    print_(out, "Screen_image_renderer", id(),
           {texture_.get(), quad.buffer.get(), quad.program.get(), quad.layout.get()});
}

bool Screen_image_renderer::initialize_(const Device_ptr& device) {
    // Runs at the first draw that gets here, even one with a foreign texture. The image is let go
    // whatever the result, so its texture is attempted only once.
    if (image_) {
        texture_ = Texture::create(device, image_->bitmap(),
                                   {.usage = Texture_usage::filled_once,
                                    .flip_vertically = false,
                                    .width = image_->width(),
                                    .height = image_->height()});
        image_.reset();
    }
    if (!quad_)
        quad_ = Quad::create(device, Programs::screen_image_renderer, "screen_image_renderer",
                             {"screen_coord", "tex_coord"},
                             {{Shader_stage::vertex, "position_info", 1, position_location_},
                              {Shader_stage::fragment, "sampler2d", 0, sampler_location_},
                              {Shader_stage::fragment, "alpha", 0, alpha_location_}},
                             Quad::unit_square);
    return quad_.has_value();
}

void Screen_image_renderer::draw(const Device_ptr& device, const std::shared_ptr<Texture>& texture,
                                 float x, float y, float width, float height, float viewport_width,
                                 float viewport_height, float opacity) {
    if (!texture || !texture->is_valid() || !initialize_(device))
        return;
    device->set_straight_alpha_blend_function();
    quad_->begin(device);
    quad_->set_texture(device, sampler_location_, texture, 0);
    // Passes the rectangle's centre and size in clip coordinates, where the viewport spans -1 to
    // 1. With x = 100, width = 200 and a viewport 800 wide, the centre is 200 / 800 * 2 - 1 = -0.5
    // and the size 0.5, hence -0.75 to -0.25. The viewport's sides must not be 0.
    quad_->program->set_uniform4f(device, Shader_stage::vertex, position_location_,
                                  (width * 0.5f + x) / viewport_width * 2 - 1,
                                  (height * 0.5f + y) / viewport_height * 2 - 1,
                                  width / viewport_width * 2, height / viewport_height * 2);
    quad_->program->set_uniform1f(device, Shader_stage::fragment, alpha_location_, opacity);
    quad_->draw(device);
    quad_->end(device);
}

void Screen_image_renderer::draw(const Device_ptr& device, float x, float y, float width,
                                 float height, float viewport_width, float viewport_height,
                                 float opacity) {
    // Must come before texture_ is used, since it makes it. Without an image texture_ stays null,
    // and the other overload returns without drawing.
    if (initialize_(device))
        draw(device, texture_, x, y, width, height, viewport_width, viewport_height, opacity);
}

} // namespace Vorl_runtimecore::HAL
