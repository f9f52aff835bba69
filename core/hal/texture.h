#pragma once

#include "core/hal/graphics_abstraction.h"
#include "core/hal/graphics_hardware_resource.h"
#include "core/raster/bitmap.h"

#include <cstdint>
#include <span>

namespace Vorl_runtimecore::HAL {

struct Texture_desc {
    Texture_type texture_type = Texture_type::two_dimensional; // the others get no pixels
    Pixel_format pixel_format = Pixel_format::b8g8r8a8;
    Texture_usage usage = Texture_usage::updated;
    Texture_wrap_mode wrap_mode = Texture_wrap_mode::clamp_to_edge;
    Texture_mipmap_mode mipmap_mode = Texture_mipmap_mode::none;

    // Whatever this says, a texture made from bytes starts with the nearest texel and any other
    // with linear sampling. Asking for a mode other than this one changes that.
    Texture_sampling_mode sampling_mode = Texture_sampling_mode::linear;

    // Whether coordinate t = 0 is the picture's last row, not its first.
    bool flip_vertically = true;

    // Whether a frame buffer may draw into it.
    bool render_target = false;

    std::int64_t width = 0;
    std::int64_t height = 0;
    std::int64_t mip_levels = 0; // that compressed data holds
    std::int64_t array_size = 1;
};

// A picture on the GPU, of any size that the driver takes.
//
// The factories never return null. A texture is not valid if its pixels are missing, too few or of
// another size than described, or if OpenGL refuses it. Making one replaces what is bound to unit
// 0.
class Texture : public Graphics_hardware_resource, public Id_generator<Texture> {
public:
    static std::shared_ptr<Texture> create(const Device_ptr& device,
                                           const std::shared_ptr<const Raster::Bitmap>& bitmap,
                                           const Texture_desc& desc);

    // With undefined pixels. Throws Invalid_argument_exception for a width of 0.
    static std::shared_ptr<Texture> create(const Device_ptr& device, const Texture_desc& desc);

    // From rows without padding.
    static std::shared_ptr<Texture>
    create(const Device_ptr& device, std::span<const std::uint8_t> bytes, const Texture_desc& desc);

    // From the S3TC blocks of all levels, the largest first.
    static std::shared_ptr<Texture> create_compressed(const Device_ptr& device,
                                                      std::span<const std::uint8_t> bytes,
                                                      const Texture_desc& desc);

    // Without anything on the GPU yet.
    static std::shared_ptr<Texture> create();

    void print(std::ostream& out) const override { print_(out, "Texture", id()); }

    virtual bool is_valid() const = 0;

    // The description's modes are those last sent. Setting it changes nothing on the GPU.
    const Texture_desc& desc() const { return desc_; }
    void set_desc(const Texture_desc& desc) { desc_ = desc; }

    // These take effect at the next `bind`; set so, clamping to the border clamps to the edge.
    virtual void set_sampling_mode(Texture_sampling_mode mode) = 0;
    virtual void set_wrap_mode(Texture_wrap_mode mode) = 0;
    virtual void set_mipmap_mode(Texture_mipmap_mode mode) = 0;

    virtual bool bind(const Device_ptr& device, unsigned unit) = 0;

    // The remaining operations leave the texture bound to the active unit.

    // Writes the bitmap, always upside down, from texel (x, y) on. False if it is empty or does not
    // fit.
    virtual bool load_sub_texture(const Device_ptr& device,
                                  const std::shared_ptr<const Raster::Bitmap>& bitmap, int x,
                                  int y) = 0;

    // Replaces all pixels, never upside down; false if OpenGL refuses. Throws Null_value_exception
    // without device or bytes, and Out_of_range_exception unless their number is exactly right.
    virtual bool update_texture_data(const Device_ptr& device,
                                     std::span<const std::uint8_t> bytes) = 0;

    // Copies a region of the current target to texel (to_x, to_y) on, using unit 0. False if it
    // does not fit.
    virtual bool copy_from_frame_buffer(const Device_ptr& device, int x, int y, int width,
                                        int height, int to_x, int to_y) = 0;

    // Throws Internal_error_exception unless the texture is valid and mipmapped.
    virtual void generate_mipmpaps(const Device_ptr& device) = 0;

protected:
    Texture_desc desc_;
};

// A 32-bit copy, upside down; null for an empty bitmap and without memory.
std::shared_ptr<Raster::Bitmap> create_mirrored_bitmap(const Raster::Bitmap& bitmap);

} // namespace Vorl_runtimecore::HAL
