#pragma once

#include "core/hal/graphics_hardware_resource.h"

#include <atomic>
#include <mutex>

namespace Vorl_runtimecore::HAL {
class Tex_quad_shader_program;
}

namespace Vorl_runtimecore::Map_renderer {

// The adjustments of a layer of pictures, each from -100 to 100, where 0 changes nothing, and the
// program that draws with them. Any thread may change them.
class Image_modifiers {
public:
    virtual ~Image_modifiers() = default;

    void set_brightness(float value) { modify_(brightness_, value); }
    void set_contrast(float value) { modify_(contrast_, value); }
    void set_gamma(float value) { modify_(gamma_, value); }

    float brightness() const { return brightness_; }
    float contrast() const { return contrast_; }
    float gamma() const { return gamma_; }

protected:
    using Program_ptr = std::shared_ptr<HAL::Tex_quad_shader_program>;

    // Made at the first call and set to the adjustments by each. For the render thread; null if the
    // GPU refuses it.
    Program_ptr adjusted_program_(const HAL::Device_ptr& device);

    // Lets go of the program, which is to end on the render thread.
    Program_ptr release_program_();

    // An adjustment has changed.
    virtual void on_modified_() = 0;

private:
    void modify_(std::atomic<float>& field, float value);

    std::atomic<float> brightness_ = 0;
    std::atomic<float> contrast_ = 0;
    std::atomic<float> gamma_ = 0;

    std::mutex program_mutex_; // not held while the GPU makes it
    Program_ptr program_;
};

} // namespace Vorl_runtimecore::Map_renderer
