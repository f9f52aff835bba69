#pragma once

#include "core/hal/shader_program.h"

// The programs that draw images. Each takes texels multiplied by their alpha and puts out colours
// that are not.
namespace Vorl_runtimecore::HAL::Programs {

extern const Program_sources offscreen_buffer;
extern const Program_sources image_renderer;
extern const Program_sources screen_image_renderer;
extern const Program_sources tex_quad;
extern const Program_sources tex_quad_advanced;
extern const Program_sources tex_quad_sharpened;
extern const Program_sources magnifier;

// The exception: its colours stay multiplied by alpha.
extern const Program_sources tex_quad_premultiplied;

} // namespace Vorl_runtimecore::HAL::Programs
