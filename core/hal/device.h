#pragma once

#include "core/hal/bind_helper.h"
#include "core/hal/device_state.h"
#include "core/hal/graphics_hardware_resource.h"
#include "core/hal/left_objects.h"
#include "core/hal/rendering_device.h"

#include <cstdint>

namespace Vorl_runtimecore::HAL {

// The render thread's handle on the graphics context, and the first argument of every operation
// of a GPU object.
//
// Render states are only recorded by their setters; what has changed is sent with the next draw or
// clear. A frame lies between `begin_scene` and `end_scene`. Places are in pixels from the target's
// lower left corner.
class Device : public std::enable_shared_from_this<Device> {
    struct Private_key {};

public:
    // Throws Internal_error_exception for an interface that has no back end.
    static Device_ptr create(Common::Graphics_API api, void* context);

    Device(Private_key, std::unique_ptr<Rendering_device> back_end);

    void set_enable_blending(bool enable);
    void set_blend_function(Blend_factor source_color, Blend_factor destination_color,
                            Blend_factor source_alpha, Blend_factor destination_alpha);
    void set_blend_operation(Blend_operation operation);
    void set_color_mask(bool red, bool green, bool blue, bool alpha);
    void set_cull_mode(Cull_mode mode);
    void set_polygon_fill_mode(Polygon_mode mode);
    void set_enable_scissor_test(bool enable);
    bool is_scissor_test_enabled() const { return scissor_test_enabled_; }
    void set_scissor_rect(int x, int y, int width, int height);
    void set_enable_depth_test(bool enable);
    void set_depth_func(Compare_function function);
    void set_enable_depth_write(bool enable);
    void set_enable_stencil_test(bool enable);
    void set_stencil_func(Compare_function front, Compare_function back, int reference,
                          std::uint8_t mask);
    void set_stencil_write_mask(std::uint8_t mask);
    void set_stencil_operation(Stencil_operation front_stencil_fail,
                               Stencil_operation front_depth_fail, Stencil_operation front_pass,
                               Stencil_operation back_stencil_fail,
                               Stencil_operation back_depth_fail, Stencil_operation back_pass);

    // The blend function that lays colours not multiplied by their alpha over the target, as the
    // image programs of this library put them out.
    void set_straight_alpha_blend_function();

    // Takes effect at once.
    void set_viewport(int x, int y, unsigned width, unsigned height);

    // The size of the viewport.
    Raster::Size get_back_buffer_dimentions();

    // `flags` are Clear_flags.
    void clear(unsigned flags, float red, float green, float blue, float alpha, float depth,
               int stencil);

    // The draws throw Internal_error_exception when no program is active.
    void multi_draw_arrays(Primitive_type type, const int* firsts, const int* counts,
                           int range_count);

    // `indices` is null for the bound index buffer.
    void draw_elements(Primitive_type type, Index_data_type index_type, const void* indices,
                       unsigned first_index, unsigned index_count);

    // Unbinds the program and the vertex and index buffers, and forgets which states were sent.
    void unbind_objects();

    // Forgets all that is believed about the context, which others have drawn with, and puts it in
    // a known state: no scissor, depth or stencil test, no depth writes, no culling, nothing bound.
    // The frame buffer and the viewport stay.
    void reset_context();

    Bind_helper& get_bind_helper() { return bind_helper_; }

    // Objects of this context that others gave up.
    Left_objects& left_objects() { return left_objects_; }

    // The programs that draw tiles, which all who draw some share.
    std::weak_ptr<const void>& tile_programs() { return tile_programs_; }

private:
    void apply_states_();
    void send_states_();

    Device_state state_;
    bool scissor_test_enabled_ = false;
    std::unique_ptr<Rendering_device> back_end_;
    Left_objects left_objects_;
    std::weak_ptr<const void> tile_programs_;
    Bind_helper bind_helper_{*this};
};

// Each frame starts with one of these two; both reset the context.
void begin_scene(const Device_ptr& device);
void set_rendering_hints(const Device_ptr& device);

// Unbinds the device's objects, for the context's other users.
void end_scene(const Device_ptr& device);

// The word that vertices carry for a colour with red in the lowest byte.
constexpr std::uint32_t color_to_platform_color(std::uint32_t color) {
    return color;
}

// NaN stays.
constexpr float clamp(float x, float low, float high) {
    return x < low ? low : high < x ? high : x;
}

} // namespace Vorl_runtimecore::HAL
