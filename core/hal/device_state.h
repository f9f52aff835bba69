#pragma once

#include "core/hal/graphics_abstraction.h"

#include <bitset>
#include <compare>
#include <cstdint>
#include <map>
#include <variant>

namespace Vorl_runtimecore::HAL {

namespace Render_state {

struct Blend_state_enabled {
    bool operator==(const Blend_state_enabled&) const = default;
    bool enabled;
};

struct Blend_function {
    bool operator==(const Blend_function&) const = default;
    Blend_factor source_color, destination_color, source_alpha, destination_alpha;
};

struct Color_mask {
    bool operator==(const Color_mask&) const = default;
    bool red, green, blue, alpha;
};

struct Scissor_test_enabled {
    bool operator==(const Scissor_test_enabled&) const = default;
    bool enabled;
};

struct Depth_test_enabled {
    bool operator==(const Depth_test_enabled&) const = default;
    bool enabled;
};

struct Depth_function {
    bool operator==(const Depth_function&) const = default;
    Compare_function function;
};

struct Depth_write_enabled {
    bool operator==(const Depth_write_enabled&) const = default;
    bool enabled;
};

struct Stencil_test_enabled {
    bool operator==(const Stencil_test_enabled&) const = default;
    bool enabled;
};

struct Stencil_function {
    bool operator==(const Stencil_function&) const = default;
    Compare_function front, back;
    int reference;
    std::uint8_t mask;
};

struct Stencil_write_mask {
    bool operator==(const Stencil_write_mask&) const = default;
    std::uint8_t mask;
};

struct Stencil_operation {
    struct Face {
        bool operator==(const Face&) const = default;
        HAL::Stencil_operation stencil_fail, depth_fail, pass;
    };

    bool operator==(const Stencil_operation&) const = default;
    Face front, back;
};

struct Scissor_rect {
    bool operator==(const Scissor_rect&) const = default;
    int x, y, width, height;
};

using HAL::Blend_operation;
using HAL::Cull_mode;
using Polygon_fill_mode = Polygon_mode;

// One state with its value. States are sent in this order.
using Record = std::variant<Blend_state_enabled, Blend_function, Color_mask, Blend_operation,
                            Cull_mode, Scissor_test_enabled, Polygon_fill_mode, Depth_test_enabled,
                            Depth_function, Depth_write_enabled, Stencil_test_enabled,
                            Stencil_function, Stencil_write_mask, Stencil_operation, Scissor_rect>;

struct Samplimg_state_key {
    auto operator<=>(const Samplimg_state_key&) const = default;
    Shader_stage stage;
    unsigned unit;
};

struct Sampler_state {
    bool operator==(const Sampler_state&) const = default;
    Texture_sampling_mode sampling_mode;
    Texture_wrap_mode wrap_mode;
    Texture_mipmap_mode mipmap_mode;
};

} // namespace Render_state

// The render states that are still to be sent. The first setting of a state is pending whatever its
// value; after that only a change is, and of several only the last.
class Device_state {
public:
    using Sampler_states = std::map<Render_state::Samplimg_state_key, Render_state::Sampler_state>;

    void set(const Render_state::Record& record);

    // For an interface whose samplers are apart from its textures; OpenGL's are not.
    void set_sampler_state(Render_state::Samplimg_state_key key, Render_state::Sampler_state state);

    // Calls `visitor` with the value of each pending state, in its own type.
    template <class Visitor>
    void visit_pending(const Visitor& visitor) const {
        for (std::size_t type = 0; pending_.any() && type < type_count; ++type)
            if (pending_[type])
                std::visit(visitor, last_values_[type]);
    }

    // What was pending has been sent.
    void clear_states();

    // What has been sent may no longer hold: the next setting of each state counts as its first.
    void clear_current_render_states();

private:
    static constexpr std::size_t type_count = std::variant_size_v<Render_state::Record>;

    Render_state::Record last_values_[type_count];
    std::bitset<type_count> known_;
    std::bitset<type_count> pending_;
    Sampler_states known_samplers_;
    Sampler_states pending_samplers_;
};

} // namespace Vorl_runtimecore::HAL
