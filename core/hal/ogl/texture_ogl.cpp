/*
 * Creates, fills, binds and updates OpenGL textures. The create functions check and prepare the
 * pixels, then pass init_ an upload step that it runs once the new name is bound. They return a
 * texture even when creation failed, so callers have to ask is_valid(). Changed sampling, wrap and
 * mipmap modes wait in the object until bind compares them with desc_ and sends the differences.
 * Calls that replace pixels clear old GL errors first, so that the error they read afterwards is
 * their own.
 */
#include "core/hal/ogl/texture_ogl.h"

#include "core/common/exception.h"
#include "core/common/report.h"
#include "core/hal/device.h"
#include "core/hal/left_objects.h"
#include "core/hal/ogl/gl_functions.h"

#include <algorithm>
#include <vector>

namespace Vorl_runtimecore::HAL {

namespace {

// A format without an OpenGL counterpart gives a default GL_pixel_format instead of an error.
GL_pixel_format gl_format_of(const Texture_desc& desc) {
    return format_to_gl_size_and_format(desc.pixel_format).value_or(GL_pixel_format{});
}

// Beyond any driver's limit, and small enough that no product of sizes overflows.
bool has_sane_size(const Texture_desc& desc) {
    return std::min(desc.width, desc.height) >= 0 && std::max(desc.width, desc.height) <= 1 << 20;
}

// The size has to pass has_sane_size first, as a negative width or height would become huge in the
// casts.
std::size_t byte_count_of(const Texture_desc& desc) {
    return std::size_t(desc.width) * std::size_t(desc.height) * gl_format_of(desc).bytes_per_pixel;
}

// Our rows have no padding. Those of the context's other users have OpenGL's default.
struct Unpadded_rows {
    // With an alignment of 4, GL would take a 15-byte row to be 16 bytes long and read each
    // following row from the wrong place.
    Unpadded_rows() { glPixelStorei(GL_UNPACK_ALIGNMENT, 1); }
    ~Unpadded_rows() { glPixelStorei(GL_UNPACK_ALIGNMENT, 4); }
};

// Fills the texture bound to GL_TEXTURE_2D. Null pixels only reserve storage with undefined
// contents.
void upload_pixels(const Texture_desc& desc, const void* pixels) {
    const GL_pixel_format gl = gl_format_of(desc);
    const Unpadded_rows unpadded;
    glTexImage2D(GL_TEXTURE_2D, 0, gl.internal_format, GLsizei(desc.width), GLsizei(desc.height), 0,
                 gl.format, gl.type, pixels);
    // Without pixels there is nothing to derive smaller levels from yet.
    if (pixels && desc.mipmap_mode == Texture_mipmap_mode::mipmapped)
        glGenerateMipmap(GL_TEXTURE_2D);
}

// Needs the texture bound already. A rectangle that reaches outside the texture is a GL error and
// gives false. Only level 0 is written, so smaller levels keep their old pixels until
// generate_mipmpaps is called.
bool replace_pixels(const Texture_desc& desc, int x, int y, Raster::Size size, const void* pixels) {
    const GL_pixel_format gl = gl_format_of(desc);
    const Unpadded_rows unpadded;
    clear_gl_errors();
    glTexSubImage2D(GL_TEXTURE_2D, 0, x, y, size.width, size.height, gl.format, gl.type, pixels);
    return get_gl_error() == 0;
}

struct Compressed_level {
    int width;
    int height;
    // Points into the caller's bytes, which have to outlive the level.
    std::span<const std::uint8_t> blocks;
};

// Nothing if the bytes end too soon.
std::optional<std::vector<Compressed_level>> split_levels(std::span<const std::uint8_t> bytes,
                                                          const Texture_desc& desc) {
    // Bytes for one block of 4 by 4 pixels.
    const std::size_t block_size = desc.pixel_format == Pixel_format::dxt1 ? 8 : 16;
    std::vector<Compressed_level> levels;
    int width = int(desc.width);
    int height = int(desc.height);
    for (std::int64_t level = 0; level < desc.mip_levels; ++level) {
        // Partly covered blocks count in full, hence the rounding up. A 10 by 6 dxt1 texture has 3
        // by 2 blocks, or 48 bytes; its next level, 5 by 3, has 2 by 1 blocks, or 16 bytes.
        const std::size_t size = block_size * ((width + 3) / 4) * ((height + 3) / 4);
        if (size > bytes.size())
            return std::nullopt;
        levels.push_back({width, height, bytes.first(size)});
        bytes = bytes.subspan(size);
        // Sizes halve rounding down but stop at 1, so a long, narrow texture keeps valid levels
        // after its short side has run out.
        width = std::max(1, width / 2);
        height = std::max(1, height / 2);
    }
    return levels;
}

void send_filters(GLenum target, Texture_sampling_mode sampling, Texture_mipmap_mode mipmap,
                  GLint mipmap_filter) {
    const GLint filter = sampling == Texture_sampling_mode::nearest ? GL_NEAREST : GL_LINEAR;
    glTexParameteri(target, GL_TEXTURE_MIN_FILTER,
                    mipmap == Texture_mipmap_mode::mipmapped ? mipmap_filter : filter);
    // Magnification has no mipmap filters in OpenGL, so `mipmap_filter` goes to the minification
    // filter alone.
    glTexParameteri(target, GL_TEXTURE_MAG_FILTER, filter);
}

void send_wrap_mode(GLenum target, Texture_wrap_mode mode) {
    const GLint wrap = mode == Texture_wrap_mode::repeat            ? GL_REPEAT
                       : mode == Texture_wrap_mode::mirrored_repeat ? GL_MIRRORED_REPEAT
                       : mode == Texture_wrap_mode::clamp_to_border ? GL_CLAMP_TO_BORDER
                                                                    : GL_CLAMP_TO_EDGE;
    glTexParameteri(target, GL_TEXTURE_WRAP_S, wrap);
    glTexParameteri(target, GL_TEXTURE_WRAP_T, wrap);
}

void select_texture_unit(const Device_ptr& device, unsigned unit) {
    Bind_helper& cache = device->get_bind_helper();
    // The helper remembers the active unit to spare a GL call. Each glActiveTexture has to be
    // recorded there, or a later call would be skipped wrongly.
    if (cache.active_texture_unit() == unit)
        return;
    glActiveTexture(GL_TEXTURE0 + unit);
    cache.set_active_texture_unit(unit);
}

} // namespace

// Null if either the flip or the conversion to argb_32 fails, so callers have to check.
std::shared_ptr<Raster::Bitmap> create_mirrored_bitmap(const Raster::Bitmap& bitmap) {
    auto mirrored = bitmap.flipped();
    if (mirrored && mirrored->format() != Raster::Bitmap::Format::argb_32)
        mirrored = mirrored->to_argb_32();
    if (!mirrored)
        Common::report("create_mirrored_bitmap_ FAILED to allocate memory");
    return mirrored;
}

// `upload` runs before this returns, so the lambdas passed in can safely refer to their callers'
// locals.
template <class Upload>
void Texture_ogl::init_(const Device_ptr& device, const Texture_desc& desc,
                        Texture_sampling_mode sampling, Upload upload) {
    desc_ = desc;
    // The wanted modes start equal to those in desc_, so the first bind has nothing to send unless
    // a setter was called in between.
    sampling_mode_ = desc.sampling_mode;
    wrap_mode_ = desc.wrap_mode;
    mipmap_mode_ = desc.mipmap_mode;

    select_texture_unit(device, 0);
    clear_gl_errors();
    glGenTextures(1, &texture_gl_);
    if (texture_gl_ == 0) {
        Common::report("Texture_ogl::init - error generating texture");
        return;
    }
    glBindTexture(target_(), texture_gl_);
    // Other kinds of texture get a name and parameters here, but no pixels.
    if (target_() == GL_TEXTURE_2D)
        upload();
    send_filters(target_(), sampling, desc.mipmap_mode,
                 sampling == Texture_sampling_mode::nearest ? GL_LINEAR_MIPMAP_NEAREST
                                                            : GL_LINEAR_MIPMAP_LINEAR);
    send_wrap_mode(target_(), desc.wrap_mode);
    if (get_gl_error() != 0) {
        Common::report("Texture_ogl::init_ - error initializing texture");
        // An error in any step since clear_gl_errors, the upload included, gives up the name and
        // leaves the texture invalid.
        set_texture_gl(0);
    }
}

std::shared_ptr<Texture> Texture::create() {
    // Has no GL name, and so isn't valid, until set_texture_gl gives it one.
    return std::make_shared<Texture_ogl>();
}

std::shared_ptr<Texture> Texture::create(const Device_ptr& device,
                                         const std::shared_ptr<const Raster::Bitmap>& bitmap,
                                         const Texture_desc& desc) {
    const auto texture = std::make_shared<Texture_ogl>();
    // The bitmap has to match the described size exactly; it isn't scaled or cropped.
    if (!bitmap || bitmap->is_empty() || bitmap->width() != desc.width ||
        bitmap->height() != desc.height)
        return texture;
    std::shared_ptr<const Raster::Bitmap> source = bitmap;
    // The mirrored copy is already argb_32, so conversion is needed only on the other path. A
    // bitmap that needs neither is uploaded without a copy.
    if (desc.flip_vertically)
        source = create_mirrored_bitmap(*bitmap);
    else if (bitmap->format() != Raster::Bitmap::Format::argb_32)
        source = bitmap->to_argb_32();
    if (source)
        texture->init_(device, desc, Texture_sampling_mode::linear,
                       [&] { upload_pixels(desc, source->bytes().data()); });
    return texture;
}

std::shared_ptr<Texture> Texture::create(const Device_ptr& device, const Texture_desc& desc) {
    // Only a zero width throws. Negative or oversized dimensions give back an invalid texture
    // instead.
    if (desc.width == 0)
        throw Common::Invalid_argument_exception("Texture_ogl::init texture width is zero.",
                                                 Common::Library::hal);
    const auto texture = std::make_shared<Texture_ogl>();
    if (has_sane_size(desc))
        texture->init_(device, desc, Texture_sampling_mode::linear,
                       [&] { upload_pixels(desc, nullptr); });
    return texture;
}

std::shared_ptr<Texture> Texture::create(const Device_ptr& device,
                                         std::span<const std::uint8_t> bytes,
                                         const Texture_desc& desc) {
    const auto texture = std::make_shared<Texture_ogl>();
    if (bytes.empty() || !has_sane_size(desc) || bytes.size() < byte_count_of(desc))
        return texture;
    // Declared outside the block because `bytes` may point into it until the upload is done.
    std::vector<std::uint8_t> flipped;
    if (desc.flip_vertically) {
        const std::size_t row_bytes = desc.width * gl_format_of(desc).bytes_per_pixel;
        flipped.resize(byte_count_of(desc));
        // Copies rows from the top to the bottom. With three rows of 8 bytes, those at 0, 8 and 16
        // go to 16, 8 and 0. The size check above keeps the reads in range, and surplus bytes are
        // left out.
        for (std::size_t start = 0; start < flipped.size(); start += row_bytes)
            std::copy_n(&bytes[start], row_bytes, &flipped[flipped.size() - start - row_bytes]);
        bytes = flipped;
    }
    texture->init_(device, desc, Texture_sampling_mode::nearest,
                   [&] { upload_pixels(desc, bytes.data()); });
    return texture;
}

std::shared_ptr<Texture> Texture::create_compressed(const Device_ptr& device,
                                                    std::span<const std::uint8_t> bytes,
                                                    const Texture_desc& desc) {
    const auto texture = std::make_shared<Texture_ogl>();
    // The size is checked first because split_levels narrows it to int and multiplies it.
    const auto levels = has_sane_size(desc) ? split_levels(bytes, desc) : std::nullopt;
    if (bytes.empty() || !levels)
        return texture;
    texture->init_(device, desc, Texture_sampling_mode::nearest, [&] {
        GLint number = 0;
        for (const Compressed_level& level : *levels)
            glCompressedTexImage2D(GL_TEXTURE_2D, number++, gl_format_of(desc).internal_format,
                                   level.width, level.height, 0, GLsizei(level.blocks.size()),
                                   level.blocks.data());
        if (desc.mipmap_mode == Texture_mipmap_mode::mipmapped)
            glGenerateMipmap(GL_TEXTURE_2D);
    });
    return texture;
}

void Texture_ogl::set_texture_gl(unsigned name) {
    // Passing the name already held must not delete it, as it stays in use. Passing 0 just
    // releases the old one.
    if (texture_gl_ != 0 && texture_gl_ != name)
        Left_objects::free_or_leave([old = texture_gl_] { glDeleteTextures(1, &old); });
    texture_gl_ = name;
}

unsigned Texture_ogl::target_() const {
    return desc_.texture_type == Texture_type::cube_map            ? GL_TEXTURE_CUBE_MAP
           : desc_.texture_type == Texture_type::three_dimensional ? GL_TEXTURE_3D
                                                                   : GL_TEXTURE_2D;
}

bool Texture_ogl::bind(const Device_ptr& device, unsigned unit) {
    select_texture_unit(device, unit);
    // Comes before the validity check, so an invalid texture binds name 0 and the unit doesn't
    // keep showing the texture bound before.
    glBindTexture(target_(), texture_gl_);
    if (!is_valid())
        return false;
    // Either change sends both filters, since the minification filter depends on the sampling mode
    // and the mipmap mode together.
    if (sampling_mode_ != desc_.sampling_mode || mipmap_mode_ != desc_.mipmap_mode) {
        send_filters(target_(), sampling_mode_, mipmap_mode_, GL_LINEAR_MIPMAP_LINEAR);
        // Records what was sent, so later binds skip this until a setter asks for something else.
        desc_.sampling_mode = sampling_mode_;
        desc_.mipmap_mode = mipmap_mode_;
    }
    if (wrap_mode_ != desc_.wrap_mode) {
        const bool border = wrap_mode_ == Texture_wrap_mode::clamp_to_border;
        send_wrap_mode(target_(), border ? Texture_wrap_mode::clamp_to_edge : wrap_mode_);
        desc_.wrap_mode = wrap_mode_;
    }
    return true;
}

bool Texture_ogl::load_sub_texture(const Device_ptr&,
                                   const std::shared_ptr<const Raster::Bitmap>& bitmap, int x,
                                   int y) {
    if (!bitmap || bitmap->is_empty() || !is_valid())
        return false;
    const auto mirrored = create_mirrored_bitmap(*bitmap);
    if (!mirrored)
        return false;
    glBindTexture(target_(), texture_gl_);
    if (target_() != GL_TEXTURE_2D ||
        replace_pixels(desc_, x, y, mirrored->size(), mirrored->bytes().data()))
        return true;
    Common::report("Texture_ogl::load_sub_texture - error updating texture");
    return false;
}

bool Texture_ogl::update_texture_data(const Device_ptr& device,
                                      std::span<const std::uint8_t> bytes) {
    if (!device || bytes.empty())
        throw Common::Null_value_exception("", Common::Library::hal);
    // The length has to be exact here, while create accepts surplus bytes. Bad arguments throw,
    // but a refusal by OpenGL is reported and returns false.
    if (!has_sane_size(desc_) || bytes.size() != byte_count_of(desc_))
        throw Common::Out_of_range_exception("input data buffer dimensions are out of range",
                                             Common::Library::hal);
    glBindTexture(target_(), texture_gl_);
    if (is_valid() && target_() == GL_TEXTURE_2D &&
        replace_pixels(desc_, 0, 0, {int(desc_.width), int(desc_.height)}, bytes.data()))
        return true;
    Common::report("Texture_ogl::update_texture_data - error updating texture");
    return false;
}

bool Texture_ogl::copy_from_frame_buffer(const Device_ptr& device, int x, int y, int width,
                                         int height, int to_x, int to_y) {
    // Binding also sends modes that are still waiting. GL then copies from the current read
    // framebuffer, and takes the destination before the source.
    if (!bind(device, 0) || target_() != GL_TEXTURE_2D)
        return false;
    clear_gl_errors();
    glCopyTexSubImage2D(GL_TEXTURE_2D, 0, to_x, to_y, x, y, width, height);
    return get_gl_error() == 0;
}

void Texture_ogl::generate_mipmpaps(const Device_ptr&) {
    // Looks at the mode last sent, not the one asked for, so after set_mipmap_mode the texture has
    // to be bound once before this call.
    if (desc_.mipmap_mode != Texture_mipmap_mode::mipmapped)
        throw Common::Internal_error_exception(
            "Texture_ogl::generate_mipmpaps ERROR, mimpap mode isn't enabled!",
            Common::Library::hal);
    if (!is_valid())
        throw Common::Internal_error_exception(
            "Texture_ogl::generate_mipmpaps ERROR, internal texture is not initialized!",
            Common::Library::hal);
    glBindTexture(target_(), texture_gl_);
    glGenerateMipmap(target_());
}

} // namespace Vorl_runtimecore::HAL
