/*
 * Draws an enlarged copy of part of the frame as a textured quad, together with a mask and an
 * overlay. The setters store values under the mutex; `draw` takes one copy of them and works from
 * that, so the lock is not held during OpenGL work. The revision links the two sides: a new factor
 * or new images raise it, and `init_` makes the textures again when it differs from the one they
 * were made for. The frame buffer is then copied into the capture texture and drawn back at the
 * loupe's size.
 */
#include "core/hal/magnifier.h"

#include "core/common/report.h"
#include "core/hal/device.h"
#include "core/hal/image_argb_32.h"
#include "core/hal/ogl/programs.h"

#include <cmath>
#include <utility>

namespace Vorl_runtimecore::HAL {

namespace {

// Along one axis: the middle of a region of that size near `position`, inside the window.
float source_middle(float position, float size, float window) {
    // In a window of 800 with a size of 100, position 20 gives 50, 300 stays 300 and 790 gives
    // 749.
    if (size / 2 > position)
        return size / 2;
    return position < window - size / 2 ? position : window - size / 2 - 1;
}

std::shared_ptr<Texture> loupe_texture(const Device_ptr& device,
                                       const std::shared_ptr<Raster::Bitmap>& bitmap) {
    const Raster::Size size = bitmap ? bitmap->size() : Raster::Size{};
    return Texture::create(
        device, bitmap,
        {.usage = Texture_usage::filled_once, .width = size.width, .height = size.height});
}

} // namespace

void Magnifier::print(std::ostream& out) const {
    const Quad quad = resources_.quad.value_or(Quad{});
    print_(out, "Magnifier", id(),
           {resources_.capture.get(), resources_.mask.get(), resources_.overlay.get(),
            quad.layout.get(), quad.buffer.get(), quad.program.get()});
}

bool Magnifier::initialize(float factor, std::shared_ptr<Image_ARGB_32> mask,
                           std::shared_ptr<Image_ARGB_32> overlay) {
    if (factor == 0 || !mask || !overlay)
        return false;
    const std::lock_guard lock(mutex_);
    settings_.factor = factor;
    settings_.mask = std::move(mask);
    settings_.overlay = std::move(overlay);
    // Resources start at revision -1 and settings at 0, so the first draw makes the textures in
    // any case.
    ++settings_.revision;
    return true;
}

template <class Value>
bool Magnifier::change_(Value& setting, Value value) {
    // `exchange` stores the value and returns the old one, so setting the same value again does
    // not mark the loupe dirty.
    const bool is_new = std::exchange(setting, value) != value;
    if (is_new)
        dirty_ = true;
    return is_new;
}

void Magnifier::set_visible(bool visible) {
    const std::lock_guard lock(mutex_);
    change_(settings_.visible, visible);
}

void Magnifier::set_factor(float factor) {
    const std::lock_guard lock(mutex_);
    // The capture texture's size is derived from the factor, so it no longer fits.
    if (change_(settings_.factor, factor))
        ++settings_.revision;
}

void Magnifier::set_position(float x, float y) {
    // One lock for both, so that a draw cannot get the new x with the old y.
    const std::lock_guard lock(mutex_);
    change_(settings_.x, x);
    change_(settings_.y, y);
}

void Magnifier::set_offset_x(float offset) {
    const std::lock_guard lock(mutex_);
    change_(settings_.offset_x, offset);
}

void Magnifier::set_offset_y(float offset) {
    const std::lock_guard lock(mutex_);
    change_(settings_.offset_y, offset);
}

bool Magnifier::is_visible() const {
    const std::lock_guard lock(mutex_);
    return settings_.visible;
}

Magnifier::Settings Magnifier::take_settings_() {
    const std::lock_guard lock(mutex_);
    // Cleared under the same lock as the copy is made: a later change sets it again and is left
    // for the next draw.
    dirty_ = false;
    return settings_;
}

bool Magnifier::init_(const Device_ptr& device, const Settings& settings, Raster::Size source) {
    Resources& r = resources_;
    if (r.revision != settings.revision) {
        r.capture = loupe_texture(device, Raster::Bitmap::create(power_of_two_for(source.width),
                                                                 power_of_two_for(source.height)));
        r.mask = loupe_texture(device, settings.mask->bitmap());
        r.overlay = loupe_texture(device, settings.overlay->bitmap());
        if (!r.capture->is_valid() || !r.mask->is_valid() || !r.overlay->is_valid())
            return false;
        // Stored last, so that after a failure the next draw tries again.
        r.revision = settings.revision;
    }
    if (!r.quad)
        r.quad =
            Quad::create(device, Programs::magnifier, "magnifier",
                         {"a_coord", "a_texCoord", "a_overley_texCoord"},
                         {{Shader_stage::fragment, "u_texture", 0, r.capture_location},
                          {Shader_stage::fragment, "u_mask_texture", 1, r.mask_location},
                          {Shader_stage::fragment, "u_overly_texture", 2, r.overlay_location}});
    return r.quad.has_value();
}

void Magnifier::draw(const Device_ptr& device, int viewport_width, int viewport_height) {
    const Settings settings = take_settings_();
    // `!(factor > 0)` also turns away NaN. The overlay is null until `initialize` has succeeded,
    // and the mask is set along with it, so one test does for both.
    if (!settings.visible || !(settings.factor > 0) || !settings.overlay)
        return;
    const auto loupe_width = float(settings.overlay->width());
    const auto loupe_height = float(settings.overlay->height());
    const float source_width = 1 / settings.factor * loupe_width;
    const float source_height = 1 / settings.factor * loupe_height;
    // Tested before the conversion to int, which is undefined for values out of its range; a tiny
    // factor can even make a side infinite.
    const auto is_possible = [](float side) {
        return side > 0 && side <= Raster::Bitmap::max_side;
    };
    if (!is_possible(source_width) || !is_possible(source_height))
        return;
    // Rounded up to take in the last part of a pixel: an overlay of 200 and a factor of 3 give
    // 66.7, so 67 pixels are copied, while `u` below still ends at 66.7.
    const Raster::Size source{int(std::ceil(source_width)), int(std::ceil(source_height))};
    if (!init_(device, settings, source))
        return;
    const Resources& r = resources_;

    const auto window_width = float(viewport_width);
    const auto window_height = float(viewport_height);
    const float x = source_middle(settings.x, source_width, window_width);
    // OpenGL counts y from the bottom: in a window 600 high, 100 becomes 500.
    const float y = source_middle(window_height - settings.y, source_height, window_height);
    if (!r.capture->copy_from_frame_buffer(device, int(x - source_width / 2),
                                           int(y - source_height / 2), source.width, source.height,
                                           0, 0)) {
        Common::report("Magnifier_ogl::copy_from_frame_buffer, error reading from frame buffer");
        return;
    }

    // From pixels to OpenGL's range of -1 to 1: for a window of 800, x = 400, no offset and a
    // loupe of 200, left is 2 * 300 / 800 - 1 = -0.25 and right is 0.25. `offset_y` is subtracted
    // because y points up here.
    const float left = 2 * (x + settings.offset_x - loupe_width / 2) / window_width - 1;
    const float right = 2 * (x + settings.offset_x + loupe_width / 2) / window_width - 1;
    const float top = 2 * (y - settings.offset_y + loupe_height / 2) / window_height - 1;
    const float bottom = 2 * (y - settings.offset_y - loupe_height / 2) / window_height - 1;
    const float u = source_width / float(r.capture->desc().width);
    const float v = source_height / float(r.capture->desc().height);
    // For each corner: its position, its place in the capture, and its place in mask and overlay,
    // which are used whole.
    const float vertices[] = {left,  top, 0, v, 0, 1, left,  bottom, 0, 0, 0, 0,
                              right, top, u, v, 1, 1, right, bottom, u, 0, 1, 0};
    device->set_straight_alpha_blend_function();
    r.quad->begin(device);
    r.quad->set_vertices(device, vertices);
    r.quad->set_texture(device, r.capture_location, r.capture, 0);
    r.quad->set_texture(device, r.mask_location, r.mask, 1);
    r.quad->set_texture(device, r.overlay_location, r.overlay, 2);
    r.quad->draw(device);
    r.quad->end(device);
}

} // namespace Vorl_runtimecore::HAL
