/*
 * Gives tests an OpenGL context that needs no window or display server, drawing to an off-screen
 * EGL surface, and compares the pictures drawn there. The display is opened once and shared by all
 * contexts, while each GL_context owns its surface and context. Drawing and picture() act on
 * whichever context is current in the thread; the constructor makes the new one current.
 */
#include "testing/gl/gl_context.h"

#include "core/common/support.h"

#include <EGL/egl.h>
#include <EGL/eglext.h>
#include <GL/gl.h>

#include <cstdlib>
#include <stdexcept>
#include <string>

namespace Testing {

namespace {

namespace Raster = Vorl_runtimecore::Raster;

// eglGetError() tells only of the latest EGL call in this thread, so the check must directly
// follow the call it is about.
void require_egl(bool succeeded, const std::string& step) {
    if (!succeeded)
        throw std::runtime_error("No OpenGL: " + step + " failed with EGL error " +
                                 std::to_string(eglGetError()));
}

// Never terminated: the globals of an unloaded driver would count as leaks.
EGLDisplay egl_display() {
    // If the initialization throws, the static stays unset and the next call tries again.
    static const EGLDisplay display = [] {
        const EGLDisplay opened =
            eglGetPlatformDisplay(EGL_PLATFORM_SURFACELESS_MESA, nullptr, nullptr);
        require_egl(eglInitialize(opened, nullptr, nullptr), "eglInitialize");
        return opened;
    }();
    return display;
}

EGLConfig egl_config() {
    const EGLint wanted[] = {EGL_SURFACE_TYPE,
                             EGL_PBUFFER_BIT,
                             EGL_RENDERABLE_TYPE,
                             EGL_OPENGL_BIT,
                             EGL_RED_SIZE,
                             8,
                             EGL_ALPHA_SIZE,
                             8,
                             EGL_DEPTH_SIZE,
                             24,
                             EGL_STENCIL_SIZE,
                             8,
                             EGL_NONE};
    EGLConfig config = nullptr;
    EGLint count = 0;
    // EGL also reports success when no configuration matches, hence the look at the count.
    require_egl(eglChooseConfig(egl_display(), wanted, &config, 1, &count) && count == 1,
                "eglChooseConfig");
    return config;
}

} // namespace

GL_context::GL_context(int width, int height, Programs programs) : width_(width), height_(height) {
    const EGLConfig config = egl_config();
    const EGLint size[] = {EGL_WIDTH, width, EGL_HEIGHT, height, EGL_NONE};
    surface_ = eglCreatePbufferSurface(egl_display(), config, size);
    // The API has to be bound before eglCreateContext(), which makes a context for the bound one;
    // EGL starts out with OpenGL ES.
    require_egl(surface_ && eglBindAPI(EGL_OPENGL_API), "eglCreatePbufferSurface");
    const EGLint core_profile[] = {EGL_CONTEXT_MAJOR_VERSION,
                                   3,
                                   EGL_CONTEXT_MINOR_VERSION,
                                   3,
                                   EGL_CONTEXT_OPENGL_PROFILE_MASK,
                                   EGL_CONTEXT_OPENGL_CORE_PROFILE_BIT,
                                   EGL_NONE};
    // Without attributes the driver chooses the version, and the older functions that a core
    // profile leaves out can be available.
    context_ = eglCreateContext(egl_display(), config, EGL_NO_CONTEXT,
                                programs == Programs::core ? core_profile : nullptr);
    require_egl(context_, "eglCreateContext");
    make_current();
    // A new surface has undefined contents, so pictures would otherwise differ by chance.
    glClear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT | GL_STENCIL_BUFFER_BIT);
    // This switch is global, not part of the context: the context made last decides, and
    // destroying one turns it off.
    Vorl_runtimecore::Common::set_force_OpenGL_ARB(programs == Programs::arb);
}

GL_context::~GL_context() {
    Vorl_runtimecore::Common::set_force_OpenGL_ARB(false);
    // EGL puts off destroying a context while it is current, so it is released first.
    if (eglGetCurrentContext() == context_)
        release();
    eglDestroyContext(egl_display(), context_);
    eglDestroySurface(egl_display(), surface_);
}

void GL_context::make_current() {
    require_egl(eglBindAPI(EGL_OPENGL_API) &&
                    eglMakeCurrent(egl_display(), surface_, surface_, context_),
                "eglMakeCurrent");
}

void GL_context::release() {
    eglMakeCurrent(egl_display(), EGL_NO_SURFACE, EGL_NO_SURFACE, EGL_NO_CONTEXT);
}

std::shared_ptr<Raster::Bitmap> GL_context::picture() const {
    const auto bitmap = Raster::Bitmap::create(width_, height_);
    // OpenGL delivers the bottom row first, which is why the bitmap is flipped. Pixels of four
    // bytes leave no padding between rows.
    glReadPixels(0, 0, width_, height_, GL_BGRA, GL_UNSIGNED_BYTE, bitmap->bytes().data());
    return bitmap->flipped();
}

// The largest difference in any one channel, not a sum: 0xFF102030 and 0xFF102533 differ by 5 and
// 3, which gives 5.
int pixel_difference(Raster::Pixel a, Raster::Pixel b) {
    int largest = 0;
    for (const int shift : {0, 8, 16, 24})
        largest = std::max(largest, std::abs(int(a >> shift & 0xFF) - int(b >> shift & 0xFF)));
    return largest;
}

int picture_difference(const Raster::Bitmap& a, const Raster::Bitmap& b) {
    // Beyond the 255 that two channels can differ by, so pictures of unequal size fail any
    // tolerance.
    if (a.size() != b.size())
        return 256;
    int largest = 0;
    for (std::size_t i = 0; i < a.pixels().size(); ++i)
        largest = std::max(largest, pixel_difference(a.pixels()[i], b.pixels()[i]));
    return largest;
}

} // namespace Testing
