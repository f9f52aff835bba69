/*
 * Gives a test an OpenGL context with a device and a frame already begun, together with helpers
 * that make textures from a few pixels and read the result back. A test draws in units of pixels
 * and asks for single pixels afterwards; calling begin again gives it a clean black frame.
 */
#pragma once

#include "core/hal/device.h"
#include "core/hal/image_argb_32.h"
#include "core/hal/texture.h"
#include "testing/gl/gl_context.h"

#include <gmock/gmock.h>

namespace Vorl_runtimecore::HAL {

using Language = Testing::GL_context::Programs;

// The bytes are alpha, red, green and blue from the highest down.
inline constexpr Raster::Pixel red = 0xFFFF0000, green = 0xFF00FF00, blue = 0xFF0000FF,
                               white = 0xFFFFFFFF, black = 0xFF000000;

// The height follows from the count, 144 pixels of width 12 making 12 rows. The count must be a
// multiple of the width, or more would be copied than the bitmap holds.
inline std::shared_ptr<Raster::Bitmap> bitmap_of(int width, std::vector<Raster::Pixel> pixels) {
    const auto bitmap = Raster::Bitmap::create(width, int(pixels.size()) / width);
    std::ranges::copy(pixels, bitmap->pixels().begin());
    return bitmap;
}

// Leaves room for the rounding of blended 8 bit channels, such as 63.75 to 63 or 64.
MATCHER_P(Looks_like, expected, "") {
    *result_listener << std::hex << arg << " against " << expected;
    return Testing::pixel_difference(arg, expected) <= 2;
}

// A frame of 64 by 32 pixels, begun as the map begins one, on black.
struct Scene {
    // From pixels, y upwards, to clip coordinates.
    static constexpr float projection[16] = {2.0f / 64, 0, 0, 0, 0,  2.0f / 32, 0, 0,
                                             0,         0, 1, 0, -1, -1,        0, 1};

    explicit Scene(Language language = Language::glsl) : context(64, 32, language) { begin(); }

    void begin() {
        begin_scene(device);
        device->set_enable_blending(true);
        device->set_straight_alpha_blend_function();
        device->clear(clear_color, 0, 0, 0, 1, 0, 0);
    }

    // The first row of pixels is at t = 0.
    std::shared_ptr<Texture> texture(int width, std::vector<Raster::Pixel> pixels) const {
        const auto bitmap = bitmap_of(width, std::move(pixels));
        return Texture::create(
            device, bitmap, {.flip_vertically = false, .width = width, .height = bitmap->height()});
    }

    // From the top left corner.
    Raster::Pixel pixel(int x, int y) const { return context.picture()->pixel(x, y); }

    // Declared before the device, which needs a current context when it is created and until it is
    // destroyed.
    Testing::GL_context context;
    Device_ptr device = Device::create(Common::Graphics_API::opengl, nullptr);
};

} // namespace Vorl_runtimecore::HAL
