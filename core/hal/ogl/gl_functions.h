/*
 * Declares, from one list, the OpenGL functions that are fetched from the driver at run time, and
 * describes how pixel formats map to OpenGL. Each list entry becomes a null pointer here and a
 * lookup in load_GL_functions, so a new function needs one new line and the two cannot drift
 * apart. The pointers carry plain OpenGL names, so calls look ordinary, but none may be made until
 * loading has run. Functions outside the list, such as glBindTexture, come straight from the GL
 * headers.
 */
#pragma once

#include "core/hal/capabilities.h"
#include "core/hal/graphics_abstraction.h"

#include <GL/gl.h>
#include <GL/glext.h>

#include <optional>

// The entry points that load_GL_functions looks up: type, name, and the ending of the name that the
// driver is asked for.
#define KARTIX_GL_FUNCTIONS(X)                                                                     \
    X(PFNGLBLENDFUNCSEPARATEPROC, glBlendFuncSeparate, "")                                         \
    X(PFNGLSTENCILFUNCSEPARATEPROC, glStencilFuncSeparate, "")                                     \
    X(PFNGLSTENCILOPSEPARATEPROC, glStencilOpSeparate, "")                                         \
    X(PFNGLCREATESHADERPROC, glCreateShader, "")                                                   \
    X(PFNGLDELETESHADERPROC, glDeleteShader, "")                                                   \
    X(PFNGLCREATEPROGRAMPROC, glCreateProgram, "")                                                 \
    X(PFNGLDELETEPROGRAMPROC, glDeleteProgram, "")                                                 \
    X(PFNGLGETSHADERIVPROC, glGetShaderiv, "")                                                     \
    X(PFNGLATTACHSHADERPROC, glAttachShader, "")                                                   \
    X(PFNGLGETSHADERINFOLOGPROC, glGetShaderInfoLog, "")                                           \
    X(PFNGLGETPROGRAMINFOLOGPROC, glGetProgramInfoLog, "")                                         \
    X(PFNGLGETPROGRAMIVPROC, glGetProgramiv, "")                                                   \
    X(PFNGLUSEPROGRAMPROC, glUseProgram, "")                                                       \
    X(PFNGLSHADERSOURCEPROC, glShaderSource, "")                                                   \
    X(PFNGLCOMPILESHADERPROC, glCompileShader, "")                                                 \
    X(PFNGLLINKPROGRAMPROC, glLinkProgram, "")                                                     \
    X(PFNGLGETUNIFORMLOCATIONPROC, glGetUniformLocation, "")                                       \
    X(PFNGLUNIFORM1IVPROC, glUniform1iv, "")                                                       \
    X(PFNGLUNIFORM2IVPROC, glUniform2iv, "")                                                       \
    X(PFNGLUNIFORM3IVPROC, glUniform3iv, "")                                                       \
    X(PFNGLUNIFORM4IVPROC, glUniform4iv, "")                                                       \
    X(PFNGLUNIFORM1FVPROC, glUniform1fv, "")                                                       \
    X(PFNGLUNIFORM2FVPROC, glUniform2fv, "")                                                       \
    X(PFNGLUNIFORM3FVPROC, glUniform3fv, "")                                                       \
    X(PFNGLUNIFORM4FVPROC, glUniform4fv, "")                                                       \
    X(PFNGLUNIFORMMATRIX4FVPROC, glUniformMatrix4fv, "")                                           \
    X(PFNGLGETATTRIBLOCATIONPROC, glGetAttribLocation, "")                                         \
    X(PFNGLENABLEVERTEXATTRIBARRAYPROC, glEnableVertexAttribArray, "")                             \
    X(PFNGLDISABLEVERTEXATTRIBARRAYPROC, glDisableVertexAttribArray, "")                           \
    X(PFNGLVERTEXATTRIBPOINTERPROC, glVertexAttribPointer, "")                                     \
    X(PFNGLGENPROGRAMSARBPROC, glGenPrograms, "ARB")                                               \
    X(PFNGLBINDPROGRAMARBPROC, glBindProgram, "ARB")                                               \
    X(PFNGLPROGRAMSTRINGARBPROC, glProgramString, "ARB")                                           \
    X(PFNGLDELETEPROGRAMSARBPROC, glDeletePrograms, "ARB")                                         \
    X(PFNGLPROGRAMLOCALPARAMETER4FVARBPROC, glProgramLocalParameter4fv, "ARB")                     \
    X(PFNGLGETPROGRAMIVARBPROC, glGetProgramivARB, "")                                             \
    X(PFNGLGENFRAMEBUFFERSPROC, glGenFramebuffers, "")                                             \
    X(PFNGLDELETEFRAMEBUFFERSPROC, glDeleteFramebuffers, "")                                       \
    X(PFNGLBINDFRAMEBUFFERPROC, glBindFramebuffer, "")                                             \
    X(PFNGLFRAMEBUFFERTEXTURE2DPROC, glFramebufferTexture2D, "")                                   \
    X(PFNGLFRAMEBUFFERRENDERBUFFERPROC, glFramebufferRenderbuffer, "")                             \
    X(PFNGLCHECKFRAMEBUFFERSTATUSPROC, glCheckFramebufferStatus, "")                               \
    X(PFNGLGENRENDERBUFFERSPROC, glGenRenderbuffers, "")                                           \
    X(PFNGLDELETERENDERBUFFERSPROC, glDeleteRenderbuffers, "")                                     \
    X(PFNGLBINDRENDERBUFFERPROC, glBindRenderbuffer, "")                                           \
    X(PFNGLRENDERBUFFERSTORAGEPROC, glRenderbufferStorage, "")                                     \
    X(PFNGLGENERATEMIPMAPPROC, glGenerateMipmap, "")                                               \
    X(PFNGLGENBUFFERSPROC, glGenBuffers, "")                                                       \
    X(PFNGLDELETEBUFFERSPROC, glDeleteBuffers, "")                                                 \
    X(PFNGLBINDBUFFERPROC, glBindBuffer, "")                                                       \
    X(PFNGLBUFFERDATAPROC, glBufferData, "")                                                       \
    X(PFNGLBUFFERSUBDATAPROC, glBufferSubData, "")                                                 \
    X(PFNGLMAPBUFFERPROC, glMapBuffer, "")                                                         \
    X(PFNGLUNMAPBUFFERPROC, glUnmapBuffer, "")                                                     \
    X(PFNGLGENVERTEXARRAYSPROC, glGenVertexArrays, "")                                             \
    X(PFNGLDELETEVERTEXARRAYSPROC, glDeleteVertexArrays, "")                                       \
    X(PFNGLBINDVERTEXARRAYPROC, glBindVertexArray, "")                                             \
    X(PFNGLMULTIDRAWARRAYSEXTPROC, glMultiDrawArraysEXT, "")                                       \
    X(PFNGLCOMPRESSEDTEXIMAGE2DPROC, glCompressedTexImage2D, "")                                   \
    X(PFNGLGETSTRINGIPROC, glGetStringi, "")

namespace Vorl_runtimecore::HAL {

// The ending plays no part here and matters only for the lookup: the variable is called
// glGenPrograms although the driver is asked for glGenProgramsARB. Being inline, each variable
// exists once in the program however many sources include this header, so one loading serves them
// all. Static variables would leave a null copy in every source but the one that loads.
#define KARTIX_GL_POINTER(Type, name, ending) inline Type name = nullptr;
// Expanded inside the namespace, where these names hide functions of the same name that the GL
// headers may declare globally, and do not clash with symbols of the OpenGL library. A name may
// occur only once in the list: glGetProgramivARB keeps its ending in the name because
// glGetProgramiv is already the entry for another function.
KARTIX_GL_FUNCTIONS(KARTIX_GL_POINTER)
#undef KARTIX_GL_POINTER

// Untyped, because its type needs the headers of X11, whose macros break other code.
inline void (*glXCreateContextAttribsARB)() = nullptr;

// Asked of the first context only.
bool supports_vertex_array_objects();

// How pixels of a format are kept by OpenGL and handed to it.
struct GL_pixel_format {
    // The form in which OpenGL stores the pixels, a signed GLint because glTexImage2D takes it so.
    // Its place matters, since format_to_gl_size_and_format fills the fields by position: a
    // compressed format names this one alone and takes the defaults for the rest.
    GLint internal_format = GL_RGBA;
    // The channels in the order in which they are handed over, which may differ from how they are
    // stored. With GL_UNSIGNED_BYTE the default reads blue, green, red, alpha from memory.
    // renew_attachment may put GL_RGBA in its place, because it allocates without handing over any
    // pixels.
    GLenum format = GL_BGRA;
    // Together with format this fixes the size of a pixel, so it must agree with bytes_per_pixel.
    // Four channels of one byte make 4, and GL_UNSIGNED_INT_24_8 packs 24 bits of depth and 8 of
    // stencil into 4 as well. One GL_SHORT makes 2, so 16 pixels of r16 take 32 bytes, not 64.
    GLenum type = GL_UNSIGNED_BYTE;

    // As handed over in `format` and `type`, hence 4 also where OpenGL compresses them.
    unsigned bytes_per_pixel = 4;
};

// Nothing for an unknown format.
std::optional<GL_pixel_format> format_to_gl_size_and_format(Pixel_format format);

} // namespace Vorl_runtimecore::HAL
