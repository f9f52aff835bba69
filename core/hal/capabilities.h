#pragma once

#include "core/hal/graphics_hardware_resource.h"

#include <string_view>

// What the current OpenGL context can do. For the thread that holds it.
namespace Vorl_runtimecore::HAL {

// Looks up the entry points beyond OpenGL 1.3, once in a process. Device::create does so too.
void load_GL_functions();

// Looks up the entry point that makes GLX contexts with attributes, once in a process.
void load_GL_extension_functions();

// 100 times the major version plus the minor one: 201 for "2.1 Mesa". 0 without a context.
int get_opengl_version();

// Whether the context lacks the older parts of OpenGL, such as ARB assembly and GLSL before 1.40.
bool is_core_profile();

// Whether programs are GLSL. If not they are ARB assembly: when that is forced, and from the first
// call under OpenGL 2.0 or older on, which forces it for the process.
bool is_glsl_supported();

// Throws Internal_error_exception unless version and extensions suffice for the map.
void verify_opengl_support();
inline void verify_open_gl_support() {
    verify_opengl_support();
}

// The same judgement of a context's GL_VERSION and GL_EXTENSIONS.
void verify_opengl_support(std::string_view version, std::string_view extensions);

// Whether `name` is part of the name of one of the context's extensions.
bool check_if_gl_extension_is_supported(std::string_view name);

bool non_power_of_two_textures_are_supported(const Device_ptr& device);
bool map_buffer_is_supported(const Device_ptr& device);

// An error since the last call of either, or 0. Asking may stall the driver: do so around
// allocations and uploads only.
unsigned get_gl_error();
void clear_gl_errors();

} // namespace Vorl_runtimecore::HAL
