#pragma once

#include <atomic>

namespace Vorl_runtimecore::Map_renderer {

// The adjustments of a layer of pictures, each from -100 to 100; 0 changes nothing.
class Image_modifiers {
public:
    virtual ~Image_modifiers() = default;

    virtual void set_brightness(float value) = 0;
    virtual void set_contrast(float value) = 0;
    virtual void set_gamma(float value) = 0;

    float brightness() const { return brightness_; }
    float contrast() const { return contrast_; }
    float gamma() const { return gamma_; }

protected:
    std::atomic<float> brightness_ = 0;
    std::atomic<float> contrast_ = 0;
    std::atomic<float> gamma_ = 0;
};

} // namespace Vorl_runtimecore::Map_renderer
