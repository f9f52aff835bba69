#pragma once

#include "core/raster/bitmap.h"

#include <memory>

namespace Testing {

// An OpenGL context with a window-sized surface in memory, for tests and benchmarks of core
// libraries (link testing_gl). It works with or without a display.
//
// Declare it before the device and the GPU objects, so that it outlives them.
class GL_context {
public:
    // The language of the programs made while the context lives. `core` is GLSL in a core profile.
    enum class Programs { glsl, arb, core };

    // Current on this thread, with the whole surface as viewport, cleared to transparent. Throws
    // std::runtime_error if there is no OpenGL.
    GL_context(int width, int height, Programs programs = Programs::glsl);
    ~GL_context();
    GL_context(const GL_context&) = delete;
    GL_context& operator=(const GL_context&) = delete;

    // To hand it to a render thread: release it here, make it current there.
    void make_current();
    void release();

    // What has been drawn, the top row first. No frame buffer object may be bound.
    std::shared_ptr<Vorl_runtimecore::Raster::Bitmap> picture() const;

private:
    int width_;
    int height_;
    void* surface_ = nullptr;
    void* context_ = nullptr;
};

// The largest difference in any channel, for comparing with a tolerance.
int pixel_difference(Vorl_runtimecore::Raster::Pixel a, Vorl_runtimecore::Raster::Pixel b);

// That of any two corresponding pixels; 256 for pictures of different sizes.
int picture_difference(const Vorl_runtimecore::Raster::Bitmap& a,
                       const Vorl_runtimecore::Raster::Bitmap& b);

} // namespace Testing
