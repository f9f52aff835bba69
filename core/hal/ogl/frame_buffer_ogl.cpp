/*
 * Directs drawing into an OpenGL framebuffer object instead of whatever was bound before, and
 * reads or copies its pixels back. Nothing is made with OpenGL until the first bind: bind_
 * remembers the current framebuffer, then reuses its own at an unchanged size or has init_ build
 * one from given textures, fresh textures or a renderbuffer. un_bind puts the remembered
 * framebuffer back. A failed init_ ends in delete_resources, so that a half-built buffer is not
 * kept. Copies to a texture and new attachments need the buffer to be bound.
 */
#include "core/common/exception.h"
#include "core/common/report.h"
#include "core/hal/device.h"
#include "core/hal/frame_buffer.h"
#include "core/hal/left_objects.h"
#include "core/hal/ogl/gl_functions.h"
#include "core/hal/ogl/texture_ogl.h"

#include <algorithm>

namespace Vorl_runtimecore::HAL {

namespace {

GLuint current_framebuffer() {
    GLint name = 0;
    glGetIntegerv(GL_FRAMEBUFFER_BINDING, &name);
    return name;
}

GLuint name_of(const std::shared_ptr<Texture>& texture) {
    return static_cast<const Texture_ogl&>(*texture).texture_gl();
}

bool frame_buffer_failure(const char* message) {
    Common::report("Frame_buffer_OGL::%s", message);
    return false;
}

// Takes one error flag from OpenGL, so an error left by earlier calls would be blamed on this
// step; init_ and the two attachment setters call clear_gl_errors first.
bool frame_buffer_step_succeeded(const char* operation, const char* step) {
    const unsigned error = get_gl_error();
    if (error != 0)
        Common::report("Frame_buffer_OGL::%s %s: gl error = %0x", operation, step, error);
    return error == 0;
}

// Attaches level 0 of the texture at each given point of the framebuffer that is bound now, so the
// caller must have bound its own. The pointer must not be null, and a valid texture stays bound to
// GL_TEXTURE_2D afterwards.
bool attach_texture(const std::shared_ptr<Texture>& texture, std::initializer_list<GLenum> points,
                    const char* operation) {
    if (texture->is_valid()) {
        glBindTexture(GL_TEXTURE_2D, name_of(texture));
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_S, GL_CLAMP_TO_EDGE);
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_T, GL_CLAMP_TO_EDGE);
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, GL_NEAREST);
        // The default minifying filter of OpenGL expects mipmaps, and renew_attachment fills only
        // level 0, which would leave the texture incomplete for sampling.
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_NEAREST);
    }
    for (const GLenum point : points)
        glFramebufferTexture2D(GL_FRAMEBUFFER, point, GL_TEXTURE_2D, name_of(texture), 0);
    return frame_buffer_step_succeeded(operation, "FrameBufferOGLTexture2D");
}

bool attach_color(const std::shared_ptr<Texture>& texture, const char* operation) {
    if (texture->is_valid())
        return attach_texture(texture, {GL_COLOR_ATTACHMENT0}, operation);
    Common::report("Frame_buffer_OGL::%s FAILED to create_ OpenGL texture is not initialized.",
                   operation);
    return false;
}

bool attach_depth_stencil(const std::shared_ptr<Texture>& texture, const char* operation) {
    return attach_texture(texture, {GL_DEPTH_ATTACHMENT, GL_STENCIL_ATTACHMENT}, operation);
}

// Gives the texture, which is made if null, new storage under a name that it alone owns.
bool renew_attachment(std::shared_ptr<Texture>& texture, Pixel_format format, unsigned width,
                      unsigned height) {
    if (!texture) {
        texture = Texture::create();
        texture->set_desc({.pixel_format = format,
                           .flip_vertically = false,
                           .render_target = format == Pixel_format::b8g8r8a8});
    }
    Texture_desc desc = texture->desc();
    desc.width = width;
    desc.height = height;
    texture->set_desc(desc);

    GLuint name = 0;
    glGenTextures(1, &name);
    static_cast<Texture_ogl&>(*texture).set_texture_gl(name);
    if (name == 0)
        return frame_buffer_failure("init_ FAILED to create_ TextutreName");
    // Dereferenced without a test, which holds because allocate_ passes only d24fs8 and b8g8r8a8,
    // and both have an entry.
    const GL_pixel_format gl = *format_to_gl_size_and_format(format);
    glBindTexture(GL_TEXTURE_2D, name);
    // Mesa's software renderer loses whole rows of a target whose pixels begin with blue.
    glTexImage2D(GL_TEXTURE_2D, 0, gl.internal_format, width, height, 0,
                 gl.format == GL_BGRA ? GL_RGBA : gl.format, gl.type, nullptr);
    return frame_buffer_step_succeeded("init_", "glTexImage2D");
}

class Frame_buffer_OGL final : public Frame_buffer {
public:
    Frame_buffer_OGL(Color_byte_order order, Usage usage, bool use_depth_stencil,
                     std::shared_ptr<Texture> color, std::shared_ptr<Texture> depth_stencil)
        : Frame_buffer(usage), order_(order), use_depth_stencil_(use_depth_stencil),
          has_given_textures_(color || depth_stencil) {
        color_texture_ = std::move(color);
        depth_stencil_texture_ = std::move(depth_stencil);
    }

    ~Frame_buffer_OGL() override { delete_resources(); }

    // Puts back the framebuffer that bind_ remembered. A buffer that is not bound is left alone
    // and still reports success, so a second call cannot disturb a target bound since.
    bool un_bind(const Device_ptr& device) override {
        if (bound_) {
            glBindFramebuffer(GL_FRAMEBUFFER, previous_framebuffer_gl_);
            bound_ = false;
            device->get_bind_helper().un_bind_frame_buffer();
        }
        return true;
    }

    // Delivers four bytes a pixel, top row first, although OpenGL reads the bottom row first; y
    // still counts from the bottom. The destination must hold width * height * 4 bytes. The buffer
    // need not be bound, as the former target is put back after the read.
    bool read_pixels(const Device_ptr&, int x, int y, int width, int height,
                     std::uint8_t* destination) override {
        // Negative values are refused before the subtractions, which then cannot overflow as x +
        // width could. With a buffer 100 wide, x = 10 and width = 95, the test 95 > 90 refuses the
        // read.
        if (!destination || usage_ >= Usage::render_to_texture || framebuffer_gl_ == 0 ||
            std::min({x, y, width, height}) < 0 || width > int(width_) - x ||
            height > int(height_) - y)
            return false;
        const GLuint target = current_framebuffer();
        clear_gl_errors();
        glBindFramebuffer(GL_FRAMEBUFFER, framebuffer_gl_);
        glReadPixels(x, y, width, height, order_ == Color_byte_order::bgra ? GL_BGRA : GL_RGBA,
                     GL_UNSIGNED_BYTE, destination);
        glBindFramebuffer(GL_FRAMEBUFFER, target);
        const auto row = [&](int index) { return destination + std::size_t(index) * width * 4; };
        // Swaps from the outside in: of five rows, 0 goes with 4 and 1 with 3, while row 2 stays.
        for (int i = 0; i < height / 2; ++i)
            std::swap_ranges(row(i), row(i + 1), row(height - 1 - i));
        return get_gl_error() == 0;
    }

    // Fills the colour texture from the framebuffer that was bound before this one, which has to
    // be current during the copy. This one is bound again afterwards because bound_ stays true
    // throughout. Without a colour texture, as with a renderbuffer, the result is false.
    bool read_from_display_buffer(const Device_ptr& device, int width, int height) override {
        if (!bound_ || !color_texture_)
            return false;
        glBindFramebuffer(GL_FRAMEBUFFER, previous_framebuffer_gl_);
        const bool copied =
            color_texture_->copy_from_frame_buffer(device, 0, 0, width, height, 0, 0);
        glBindFramebuffer(GL_FRAMEBUFFER, framebuffer_gl_);
        return copied;
    }

    // A missing texture is a plain false, while an unbound buffer or a rectangle outside either
    // texture throws. The source is not passed on: the target copies from the framebuffer that is
    // bound.
    bool copy_to_texture(const Device_ptr& device, int x, int y, int width, int height,
                         int target_x, int target_y,
                         const std::shared_ptr<Texture>& target) override {
        if (!target || !color_texture_)
            return false;
        const std::string operation = "Frame_buffer_OGL::copy_to_texture() - ";
        if (!bound_)
            throw Common::Internal_error_exception(
                operation, "a buffer must be bound in order to copy it onto a target texture.",
                Common::Library::hal);
        if (width <= 0 || height <= 0 || std::min({x, y, target_x, target_y}) < 0)
            throw Common::Invalid_argument_exception(operation, "bad size or offsets.",
                                                     Common::Library::hal);
        const Texture_desc& from = color_texture_->desc();
        const Texture_desc& to = target->desc();
        if (width > from.width - x || height > from.height - y || width > to.width - target_x ||
            height > to.height - target_y)
            throw Common::Invalid_argument_exception(
                operation,
                "bad dimensions, the current input values will "
                "attempt to read or copy out of bounds.",
                Common::Library::hal);
        return target->copy_from_frame_buffer(device, x, y, width, height, target_x, target_y) ||
               frame_buffer_failure("copy_to_texture, error copying from frame buffer.");
    }

    // Works only while bound, because attaching changes the current framebuffer. The texture is
    // kept only once it is attached, so a failure leaves color_texture_ as it was. A later change
    // of size gives this same texture object new storage.
    bool set_color_attachment(const Device_ptr&, const std::shared_ptr<Texture>& texture) override {
        if (!texture)
            return false;
        require_bound_("");
        if (texture->desc().pixel_format != Pixel_format::b8g8r8a8)
            return frame_buffer_failure("set_color_attachment FAILED bad color attachment pixel "
                                        "format, must be Pixel_format::b8g8r8a8.");
        clear_gl_errors();
        if (!attach_color(texture, "set_color_attachment"))
            return false;
        color_texture_ = texture;
        return true;
    }

    bool set_depth_stencil_attachment(const Device_ptr&,
                                      const std::shared_ptr<Texture>& texture) override {
        if (!texture)
            return false;
        require_bound_("Frame_buffer_OGL::set_depth_stencil_attachment ");
        if (texture->desc().pixel_format != Pixel_format::d24fs8)
            return frame_buffer_failure(
                "set_depth_stencil_attachment bad pixel format for the depth stencil attachment "
                "texture. Must be Pixel_format::d24fs8.");
        clear_gl_errors();
        if (!attach_depth_stencil(texture, "set_depth_stencil_attachment"))
            return false;
        depth_stencil_texture_ = texture;
        // From now on a change of size must renew the depth texture too, which allocate_ does only
        // with this flag set.
        use_depth_stencil_ = true;
        return true;
    }

private:
    void require_bound_(const char* prefix) const {
        if (!bound_)
            throw Common::Internal_error_exception(
                prefix, "frame buffer is not initialized or bound.", Common::Library::hal);
    }

    // Returns nothing, so bound_ is the sign of success: a zero size or a failed init_ empties the
    // buffer and leaves it false.
    void bind_(const Device_ptr&, unsigned width, unsigned height) override {
        // Binding again while already bound must not record the buffer's own name, or un_bind
        // would return to it. With 0 current and 5 as its own name, 0 is stored; at the next bind
        // 5 is current and 0 remains.
        if (const GLuint current = current_framebuffer();
            current != framebuffer_gl_ || current == 0)
            previous_framebuffer_gl_ = current;
        if (framebuffer_gl_ != 0 && width == width_ && height == height_) {
            glBindFramebuffer(GL_FRAMEBUFFER, framebuffer_gl_);
        } else if (width == 0 || height == 0 || !init_(width, height)) {
            return delete_resources();
        }
        bound_ = true;
    }

    bool init_(unsigned width, unsigned height) {
        // Given textures are used as they are only while width_ is 0, at the first bind or after
        // delete_resources. On a later change of size allocate_ gives them new storage, since the
        // old one no longer fits.
        const bool use_given = has_given_textures_ && width_ == 0;
        delete_objects_();
        clear_gl_errors();
        glGenFramebuffers(1, &framebuffer_gl_);
        if (framebuffer_gl_ == 0)
            return frame_buffer_failure("init_ FAILED to create_ FramebufferName");
        glBindFramebuffer(GL_FRAMEBUFFER, framebuffer_gl_);
        // The order matters: allocate_ attaches the renderbuffer to the framebuffer bound above,
        // and textures must have storage before they are attached and the whole is checked.
        if (!frame_buffer_step_succeeded("init_", "glBindFramebuffer") ||
            (!use_given && !allocate_(width, height)) ||
            (color_texture_ && !attach_color(color_texture_, "init_")) ||
            (depth_stencil_texture_ && !attach_depth_stencil(depth_stencil_texture_, "init_")) ||
            glCheckFramebufferStatus(GL_FRAMEBUFFER) != GL_FRAMEBUFFER_COMPLETE)
            return false;
        if (usage_ == Usage::read_pixel_data)
            bits_.assign(std::size_t{width} * height * 4, 0);
        width_ = width;
        height_ = height;
        return true;
    }

    bool allocate_(unsigned width, unsigned height) {
        if (use_depth_stencil_ &&
            !renew_attachment(depth_stencil_texture_, Pixel_format::d24fs8, width, height))
            return false;
        // A texture from set_color_attachment keeps even a buffer for reading pixels on textures;
        // only one that has none gets the renderbuffer, which cannot be sampled.
        if (usage_ >= Usage::render_to_texture || color_texture_)
            return renew_attachment(color_texture_, Pixel_format::b8g8r8a8, width, height);
        glGenRenderbuffers(1, &renderbuffer_gl_);
        glBindRenderbuffer(GL_RENDERBUFFER, renderbuffer_gl_);
        glRenderbufferStorage(GL_RENDERBUFFER, GL_RGBA8, width, height);
        glFramebufferRenderbuffer(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_RENDERBUFFER,
                                  renderbuffer_gl_);
        return frame_buffer_step_succeeded("init_", "glFramebufferRenderbuffer");
    }

    // The jobs capture names by value and nothing of the buffer itself, so they do not depend on
    // its lifetime. Setting the names to 0 makes a second call do nothing, as when the destructor
    // follows delete_resources.
    void delete_objects_() {
        if (framebuffer_gl_ != 0) {
            Left_objects::free_or_leave(
                [name = framebuffer_gl_, previous = previous_framebuffer_gl_] {
                    if (current_framebuffer() == name) // or the target would become the window
                        glBindFramebuffer(GL_FRAMEBUFFER, previous);
                    glDeleteFramebuffers(1, &name);
                });
        }
        if (renderbuffer_gl_ != 0)
            Left_objects::free_or_leave(
                [name = renderbuffer_gl_] { glDeleteRenderbuffers(1, &name); });
        framebuffer_gl_ = renderbuffer_gl_ = 0;
    }

    void delete_resources() override {
        delete_objects_();
        // Textures given at creation are kept, and with width_ back at 0 the next init_ attaches
        // them again as they are.
        if (!has_given_textures_) {
            color_texture_.reset();
            depth_stencil_texture_.reset();
        }
        bits_ = std::vector<std::uint8_t>();
        width_ = height_ = 0;
        bound_ = false;
    }

    const Color_byte_order order_;
    bool use_depth_stencil_;
    const bool has_given_textures_;
    GLuint previous_framebuffer_gl_ = 0;
    GLuint framebuffer_gl_ = 0;
    GLuint renderbuffer_gl_ = 0;
};

} // namespace

std::shared_ptr<Frame_buffer> Frame_buffer::create(Color_byte_order order, Usage usage,
                                                   Use_depth_stencil_buffer use_depth_stencil) {
    return std::make_shared<Frame_buffer_OGL>(
        order, usage, use_depth_stencil == Use_depth_stencil_buffer::yes, nullptr, nullptr);
}

// Either texture may be null; with both null the buffer makes its own, as after the other overload
// without depth and stencil. Unsuitable textures throw before any buffer exists.
std::shared_ptr<Frame_buffer> Frame_buffer::create(Color_byte_order order, Usage usage,
                                                   std::shared_ptr<Texture> color,
                                                   std::shared_ptr<Texture> depth_stencil) {
    const auto require = [](bool holds, const char* message) {
        if (!holds)
            throw Common::Invalid_argument_exception(message, Common::Library::hal);
    };
    if (color)
        require(color->desc().render_target, "color attachment texture must be a render target.");
    if (depth_stencil) {
        require(depth_stencil->desc().pixel_format == Pixel_format::d24fs8,
                "bad depth/stencil attachment pixel format, must be Pixel_format::d24fs8.");
        require(depth_stencil->desc().render_target,
                "depth/stencil attachment texture must be a render target.");
    }
    const bool use_depth_stencil = depth_stencil != nullptr;
    return std::make_shared<Frame_buffer_OGL>(order, usage, use_depth_stencil, std::move(color),
                                              std::move(depth_stencil));
}

} // namespace Vorl_runtimecore::HAL
