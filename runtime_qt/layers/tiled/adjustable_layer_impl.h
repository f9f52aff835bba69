#pragma once

#include "runtime_qt/map/layers/layer_impl.h"

namespace VorlRuntimeQt {

// A layer of tiles whose brightness, contrast and gamma can be adjusted, each from -100 to 100;
// other values are ignored. They live in the core layer. While there is none, this keeps them for
// the next.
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
        float brightness = 0;
        float contrast = 0;
        float gamma = 0;
    };

    Adjustments carried_over_;
};

} // namespace VorlRuntimeQt
