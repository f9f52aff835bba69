/*
 * Looks up OpenGL entry points and answers what the current context can do, from its version and
 * extension strings. load_GL_functions must run before a pointer from the list is called, and the
 * queries need a current context, without which the version reads as 0 and the extension list as
 * empty. Versions are compared as 100 * major + minor. The rest serves the OpenGL classes with
 * error checks and a table from pixel formats to those of OpenGL.
 */
#include "core/hal/ogl/gl_functions.h"

#include "core/common/exception.h"
#include "core/common/support.h"

#include <algorithm>
#include <charconv>
#include <mutex>

// From <GL/glx.h>, which would bring the macros of X11 along.
extern "C" void (*glXGetProcAddressARB(const GLubyte* name))();

namespace Vorl_runtimecore::HAL {

namespace {

template <class Pointer>
void look_up(Pointer& pointer, const char* name) {
    pointer =
        reinterpret_cast<Pointer>(glXGetProcAddressARB(reinterpret_cast<const GLubyte*>(name)));
}

// Without a current context glGetString gives null, from which a string_view must not be made.
std::string_view gl_string(GLenum name) {
    const GLubyte* text = glGetString(name);
    return text ? reinterpret_cast<const char*>(text) : "";
}

// Of a core profile the whole list cannot be asked.
std::string gl_extensions() {
    if (!is_core_profile())
        return std::string(gl_string(GL_EXTENSIONS));
    GLint count = 0;
    glGetIntegerv(GL_NUM_EXTENSIONS, &count);
    std::string names;
    for (GLint i = 0; i < count; ++i)
        if (const GLubyte* name = glGetStringi(GL_EXTENSIONS, i))
            names.append(reinterpret_cast<const char*>(name)).append(" ");
    return names;
}

// "4.6.0" gives 406 and "2.1 Mesa" gives 201, as whatever follows the minor number is ignored.
// Text that begins with a letter, or is empty, leaves both numbers at 0.
int parse_gl_version(std::string_view text) {
    const char* end = text.data() + text.size();
    int major = 0;
    int minor = 0;
    const char* dot = std::from_chars(text.data(), end, major).ptr;
    if (dot != end && *dot == '.')
        std::from_chars(dot + 1, end, minor);
    return 100 * major + minor;
}

} // namespace

void load_GL_functions() {
    static std::once_flag once;
    std::call_once(once, [] {
// The ending is joined to the name as text, so glGenPrograms is asked for as glGenProgramsARB. A
// pointer that is not null does not prove support, since GLX may return one for a function that
// the driver lacks.
#define KARTIX_GL_LOOK_UP(Type, name, ending) look_up(name, #name ending);
        KARTIX_GL_FUNCTIONS(KARTIX_GL_LOOK_UP)
#undef KARTIX_GL_LOOK_UP
    });
}

void load_GL_extension_functions() {
    static std::once_flag once;
    std::call_once(once, [] { look_up(glXCreateContextAttribsARB, "glXCreateContextAttribsARB"); });
}

int get_opengl_version() {
    return parse_gl_version(gl_string(GL_VERSION));
}

bool is_core_profile() {
    // The profile mask can be asked only from OpenGL 3.2 on; before that the query would raise an
    // error.
    if (get_opengl_version() < 302)
        return false;
    GLint profile = 0;
    glGetIntegerv(GL_CONTEXT_PROFILE_MASK, &profile);
    return profile & GL_CONTEXT_CORE_PROFILE_BIT;
}

bool is_glsl_supported() {
    if (Common::is_OpenGL_ARB())
        return false;
    const int version = get_opengl_version();
    // Version 2.0 (200) still falls back to ARB programs; 2.1 (201) is the first to use GLSL.
    if (version > 0 && version <= 200) // a missing context says nothing about the next one
        Common::set_force_OpenGL_ARB(true);
    return version > 200;
}

void verify_opengl_support() {
    if (!is_core_profile()) // which has all that the map needs built in
        verify_opengl_support(gl_string(GL_VERSION), gl_string(GL_EXTENSIONS));
}

// An empty version counts as 0 and is refused like 1.2. Names are searched for as parts of the
// list, so they do without their "GL_". From 2.1 on, where is_glsl_supported can choose GLSL, the
// fragment shader extension is required too.
void verify_opengl_support(std::string_view version, std::string_view extensions) {
    const int number = parse_gl_version(version);
    if (number <= 102)
        throw Common::Internal_error_exception(
            "OpenGL does not support the minimum version required!", Common::Library::hal);
    const auto lacks = [&](std::string_view name) { return extensions.find(name) == name.npos; };
    const auto required = {"ARB_shader_objects",       "ARB_shading_language_100",
                           "ARB_vertex_shader",        "ARB_vertex_program",
                           "ARB_vertex_buffer_object", "EXT_multi_draw_arrays",
                           "ARB_framebuffer_object"};
    if (std::ranges::any_of(required, lacks) || (number >= 201 && lacks("ARB_fragment_shader")))
        throw Common::Internal_error_exception("Required OpenGL extension is not available!",
                                               Common::Library::hal);
}

bool check_if_gl_extension_is_supported(std::string_view name) {
    return gl_extensions().find(name) != std::string::npos;
}

bool non_power_of_two_textures_are_supported(const Device_ptr&) {
    return check_if_gl_extension_is_supported("GL_ARB_texture_non_power_of_two");
}

bool map_buffer_is_supported(const Device_ptr&) {
    return true; // by ARB_vertex_buffer_object, which is required
}

bool supports_vertex_array_objects() {
    // The first call settles the answer for the whole run, so a context must be current by then,
    // or false would stay.
    static const bool supported = check_if_gl_extension_is_supported("ARB_vertex_array_object");
    return supported;
}

unsigned get_gl_error() {
    return glGetError();
}

void clear_gl_errors() {
    // There is a flag for each kind of error, but a lost context reports one for ever.
    for (int kinds = 8; kinds > 0 && glGetError() != GL_NO_ERROR;)
        --kinds;
}

std::optional<GL_pixel_format> format_to_gl_size_and_format(Pixel_format format) {
    switch (format) {
    case Pixel_format::b8g8r8a8:
        return GL_pixel_format{};
    case Pixel_format::d24fs8:
        return GL_pixel_format{GL_DEPTH24_STENCIL8, GL_DEPTH_STENCIL, GL_UNSIGNED_INT_24_8};
    case Pixel_format::r16:
        // One channel of two bytes, hence the only entry that replaces the default of 4 bytes a
        // pixel.
        return GL_pixel_format{GL_R16, GL_RED, GL_SHORT, 2};
    case Pixel_format::dxt1:
        return GL_pixel_format{GL_COMPRESSED_RGBA_S3TC_DXT1_EXT};
    case Pixel_format::dxt3:
        return GL_pixel_format{GL_COMPRESSED_RGBA_S3TC_DXT3_EXT};
    case Pixel_format::dxt5:
        return GL_pixel_format{GL_COMPRESSED_RGBA_S3TC_DXT5_EXT};
    }
    return std::nullopt;
}

} // namespace Vorl_runtimecore::HAL
