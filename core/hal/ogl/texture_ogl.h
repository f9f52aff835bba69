#pragma once

#include "core/hal/texture.h"

namespace Vorl_runtimecore::HAL {

// The one owner of a texture's OpenGL name.
class Texture_ogl final : public Texture {
public:
    ~Texture_ogl() override { set_texture_gl(0); }

    unsigned texture_gl() const { return texture_gl_; }

    // Takes `name` over and deletes the one before.
    void set_texture_gl(unsigned name);

    bool is_valid() const override { return texture_gl_ != 0; }
    void set_sampling_mode(Texture_sampling_mode mode) override { sampling_mode_ = mode; }
    void set_wrap_mode(Texture_wrap_mode mode) override { wrap_mode_ = mode; }
    void set_mipmap_mode(Texture_mipmap_mode mode) override { mipmap_mode_ = mode; }
    bool bind(const Device_ptr& device, unsigned unit) override;
    bool load_sub_texture(const Device_ptr& device,
                          const std::shared_ptr<const Raster::Bitmap>& bitmap, int x,
                          int y) override;
    bool update_texture_data(const Device_ptr& device,
                             std::span<const std::uint8_t> bytes) override;
    bool copy_from_frame_buffer(const Device_ptr& device, int x, int y, int width, int height,
                                int to_x, int to_y) override;
    void generate_mipmpaps(const Device_ptr& device) override;

private:
    friend class Texture;

    // Makes the name, lets `upload` fill it, and sets its parameters.
    template <class Upload>
    void init_(const Device_ptr& device, const Texture_desc& desc, Texture_sampling_mode sampling,
               Upload upload);

    unsigned target_() const;

    unsigned texture_gl_ = 0;

    // Asked for, and sent by the next bind.
    Texture_sampling_mode sampling_mode_ = desc_.sampling_mode;
    Texture_wrap_mode wrap_mode_ = desc_.wrap_mode;
    Texture_mipmap_mode mipmap_mode_ = desc_.mipmap_mode;
};

} // namespace Vorl_runtimecore::HAL
