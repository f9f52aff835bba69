#pragma once

#include "runtime_qt/map/layers/layer_impl.h"

namespace VorlRuntimeQt {

// A layer of tiles whose brightness, contrast and gamma can be adjusted, each from -100 to 100;
// other values are ignored. They live in the core layer, and the next core layer takes them over.
// While there is none they cannot be set, and read as -1, 0 and 0.
class Adjustable_layer_impl : public Layer_impl {
public:
    using Layer_impl::Layer_impl;

    float brightness() const;
    void set_brightness(float value);
    float contrast() const;
    void set_contrast(float value);
    float gamma() const;
    void set_gamma(float value);

    void recycle() override;

protected:
    void create_native_layer() override;

private:
    struct Adjustments {
        float brightness;
        float contrast;
        float gamma;
    };

    std::optional<Adjustments> carried_over_;
};

} // namespace VorlRuntimeQt
