#pragma once

#include "core/map_renderer/layers/layer.h"

namespace Vorl_runtimecore::Map_renderer {

// This is the side of a layer whose items can carry labels. It knows whether labels are wanted,
// which takes both the application's word and a map, and what they inherit from the layer.
//
// The layer reports every change of itself to `on_label_source_change_`. For any threads.
class Labelable : public virtual Layer {
public:
    enum class Source_change_type : std::int32_t {
        bound = 0,
        unbound = 1,
        visibility = 2,
        opacity = 3,
        scale_range = 4,
        rows = 5,
    };

    struct Scale_range {
        double minimum_scale;
        double maximum_scale;
    };

    // Off at first. It stays as it is when the layer leaves its map.
    bool labels_enabled() const { return labels_enabled_; }
    void set_labels_enabled(bool enabled) { labels_enabled_ = enabled; }

    bool labels_active() const { return labels_enabled_ && labels_bound_; }

    void on_label_source_change_(Source_change_type change) {
        if (change == Source_change_type::bound || change == Source_change_type::unbound)
            labels_bound_ = change == Source_change_type::bound;
    }

    bool query_visibility_() const { return effective_visible(); }
    float query_opacity_() const { return effective_opacity(); }
    Scale_range query_scale_range_() const {
        return {effective_minimum_scale(), effective_maximum_scale()};
    }

protected:
    Labelable() = default;

private:
    std::atomic<bool> labels_enabled_ = false;
    std::atomic<bool> labels_bound_ = false;
};

} // namespace Vorl_runtimecore::Map_renderer
