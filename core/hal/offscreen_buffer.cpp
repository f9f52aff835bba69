/*
 * Redirects drawing into a texture and later draws that texture over the viewport with one
 * opacity. `bind` makes the quad when first needed, and works out which part of the texture is in
 * use; `draw` relies on both. `un_bind` has to come between them, since OpenGL leaves sampling a
 * texture that is also the target undefined.
 */
#include "core/hal/offscreen_buffer.h"

#include "core/hal/device.h"
#include "core/hal/ogl/programs.h"

namespace Vorl_runtimecore::HAL {

std::shared_ptr<Offscreen_buffer> Offscreen_buffer::create(Raster::Color background) {
    // The constructor is private, which rules out `make_shared`.
    return std::shared_ptr<Offscreen_buffer>(new Offscreen_buffer(background));
}

void Offscreen_buffer::print(std::ostream& out) const {
    const Quad quad = quad_.value_or(Quad{});
    print_(out, "Offscreen_buffer", id(),
           {quad_ ? frame_buffer_.get() : nullptr, quad.layout.get(), quad.buffer.get(),
            quad.program.get()});
}

bool Offscreen_buffer::bind(const Device_ptr& device, int width, int height, bool copy_display) {
    // Made before the target is switched, so that a failure here leaves nothing to undo.
    if (!quad_)
        quad_ = Quad::create(device, Programs::offscreen_buffer, "offscreen_buffer",
                             {"a_coord", "a_texCoord"},
                             {{Shader_stage::fragment, "u_texture", 0, texture_location_},
                              {Shader_stage::fragment, "u_alpha", 0, alpha_location_}});
    if (!quad_ || !frame_buffer_->bind(device, power_of_two_for(width), power_of_two_for(height)))
        return false;
    if (copy_display && !frame_buffer_->read_from_display_buffer(device, width, height)) {
        un_bind(device);
        return false;
    }
    // A width of 800 in a texture of 1024 gives 0.78125. Read after the frame buffer's `bind`,
    // which is given the size.
    u_ = float(width) / float(frame_buffer_->width());
    v_ = float(height) / float(frame_buffer_->height());
    device->set_viewport(0, 0, width, height);
    // Skipped for a copy, which it would wipe out.
    if (!copy_display)
        device->clear(clear_color, background_color_.red / 255.0f, background_color_.green / 255.0f,
                      background_color_.blue / 255.0f, 0, 0, 0);
    return true;
}

bool Offscreen_buffer::un_bind(const Device_ptr& device) {
    return frame_buffer_->un_bind(device);
}

void Offscreen_buffer::draw(const Device_ptr& device, Texture_sampling_mode mode, float opacity) {
    const auto& texture = frame_buffer_->texture();
    if (!quad_ || !texture)
        return;
    // Position and texture place of each corner: left top, left bottom, right top, right bottom.
    const float vertices[] = {-1, 1, 0, v_, -1, -1, 0, 0, 1, 1, u_, v_, 1, -1, u_, 0};
    texture->set_sampling_mode(mode);
    quad_->begin(device);
    quad_->set_vertices(device, vertices);
    quad_->set_texture(device, texture_location_, texture, 0);
    quad_->program->set_uniform1f(device, Shader_stage::fragment, alpha_location_, opacity);
    quad_->draw(device);
    quad_->end(device);
}

} // namespace Vorl_runtimecore::HAL
