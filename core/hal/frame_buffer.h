#pragma once

#include "core/hal/graphics_hardware_resource.h"
#include "core/hal/texture.h"

#include <cstdint>
#include <mutex>
#include <span>
#include <vector>

namespace Vorl_runtimecore::HAL {

// A target to draw into in place of the display. Its storage is made by the first `bind`, and anew
// by one at another size. Places are in pixels from its lower left corner.
class Frame_buffer : public Graphics_hardware_resource,
                     public Id_generator<Frame_buffer>,
                     public std::enable_shared_from_this<Frame_buffer> {
public:
    enum class Usage {
        read_pixel_data,   // read back, whole into `bits` or in parts
        read_regions,      // read back in parts only
        render_to_texture, // sampled by later draws, never read back
    };

    // Of the bytes of a pixel that is read back.
    enum class Color_byte_order { bgra, rgba };

    enum class Use_depth_stencil_buffer { yes, no };

    static std::shared_ptr<Frame_buffer> create(Color_byte_order order, Usage usage,
                                                Use_depth_stencil_buffer use_depth_stencil);

    // Draws into the given textures, of which one may be null. A bind at a second size gives them
    // new storage. Throws Invalid_argument_exception for one that is no render target, and for a
    // depth and stencil texture that is not d24fs8.
    static std::shared_ptr<Frame_buffer> create(Color_byte_order order, Usage usage,
                                                std::shared_ptr<Texture> color,
                                                std::shared_ptr<Texture> depth_stencil);

    void print(std::ostream& out) const override {
        print_(out, "Frame_buffer", id(), {color_texture_.get(), depth_stencil_texture_.get()});
    }

    // Leaves the viewport alone. While it is bound, binding it again changes nothing, not even the
    // size. On failure, which an empty size is, the target stays what it was.
    bool bind(const Device_ptr& device, unsigned width, unsigned height);

    // Returns to the target that was bound before.
    virtual bool un_bind(const Device_ptr& device) = 0;

    bool is_bound() const { return bound_; }
    unsigned width() const { return width_; }
    unsigned height() const { return height_; }

    // Null where there is none.
    const std::shared_ptr<Texture>& texture() const { return color_texture_; }
    const std::shared_ptr<Texture>& depth_texture() const { return depth_stencil_texture_; }

    // Reads everything into `bits`. Throws Internal_error_exception unless the usage is
    // read_pixel_data.
    bool read_pixels(const Device_ptr& device);

    // Four bytes a pixel, the top row first; empty without storage and for other usages.
    std::span<const std::uint8_t> bits() const { return bits_; }

    // Reads a region, the top row first, into width * height * 4 bytes. False unless it lies in the
    // buffer.
    virtual bool read_pixels(const Device_ptr& device, int x, int y, int width, int height,
                             std::uint8_t* destination) = 0;

    // Copies the lower left corner of the target that was bound before into the colour texture.
    // False unless bound.
    virtual bool read_from_display_buffer(const Device_ptr& device, int width, int height) = 0;

    // False without a target or a colour texture. Throws Internal_error_exception unless bound, and
    // Invalid_argument_exception for a region that is empty or leaves either texture.
    virtual bool copy_to_texture(const Device_ptr& device, int x, int y, int width, int height,
                                 int target_x, int target_y,
                                 const std::shared_ptr<Texture>& target) = 0;

    // False for a texture that is null or of the wrong format. Throw Internal_error_exception
    // unless bound.
    virtual bool set_color_attachment(const Device_ptr& device,
                                      const std::shared_ptr<Texture>& texture) = 0;
    virtual bool set_depth_stencil_attachment(const Device_ptr& device,
                                              const std::shared_ptr<Texture>& texture) = 0;

    // Gives up the storage until the next bind. A texture keeps its own while others hold it.
    void release_renderer_resources();

protected:
    explicit Frame_buffer(Usage usage) : usage_(usage) {}

    const Usage usage_;
    unsigned width_ = 0;
    unsigned height_ = 0;
    bool bound_ = false;
    std::vector<std::uint8_t> bits_;
    std::shared_ptr<Texture> color_texture_;
    std::shared_ptr<Texture> depth_stencil_texture_;

private:
    friend class Bind_helper;

    virtual void bind_(const Device_ptr& device, unsigned width, unsigned height) = 0;
    virtual void delete_resources() = 0;

    std::mutex mutex_;
};

} // namespace Vorl_runtimecore::HAL
