/*
 * Records render states and passes draws and clears to the back end. Setters only write into
 * state_; a draw first lets the current program apply its own states, then sends what is pending
 * and empties the pending set, while a clear needs no program. The viewport goes straight to the
 * back end. Bindings are kept by the Bind_helper, and resetting or unbinding drops its record
 * together with that of the states sent, so that the two agree.
 */
#include "core/hal/device.h"

#include "core/common/exception.h"
#include "core/hal/shader_program.h"

namespace Vorl_runtimecore::HAL {

Device_ptr Device::create(Common::Graphics_API api, void* context) {
    auto back_end = Rendering_device::create(api, context);
    if (!back_end)
        throw Common::Internal_error_exception(
            "Device::create ERROR, error creating rendering device.", Common::Library::hal);
    // The device must be owned by a shared_ptr, since drawing and binding call shared_from_this.
    // make_shared needs a public constructor, so the private key type marks it as meant for
    // create.
    return std::make_shared<Device>(Private_key{}, std::move(back_end));
}

Device::Device(Private_key, std::unique_ptr<Rendering_device> back_end)
    : back_end_(std::move(back_end)) {}

void Device::set_enable_blending(bool enable) {
    // state_ tells states apart by the type of the argument, so plain bools are wrapped in a type
    // of their own; enums such as Cull_mode stand for themselves.
    state_.set(Render_state::Blend_state_enabled{enable});
}

void Device::set_blend_function(Blend_factor source_color, Blend_factor destination_color,
                                Blend_factor source_alpha, Blend_factor destination_alpha) {
    state_.set(Render_state::Blend_function{source_color, destination_color, source_alpha,
                                            destination_alpha});
}

void Device::set_straight_alpha_blend_function() {
    // Alpha has a source factor of one so that coverage adds up: with additive blending, 0.5 over
    // 0.5 gives 0.5 + 0.5 * 0.5 = 0.75, where source_alpha would give 0.5.
    set_blend_function(Blend_factor::source_alpha, Blend_factor::one_minus_source_alpha,
                       Blend_factor::one, Blend_factor::one_minus_source_alpha);
}

void Device::set_blend_operation(Blend_operation operation) {
    state_.set(operation);
}

void Device::set_color_mask(bool red, bool green, bool blue, bool alpha) {
    state_.set(Render_state::Color_mask{red, green, blue, alpha});
}

void Device::set_cull_mode(Cull_mode mode) {
    state_.set(mode);
}

void Device::set_polygon_fill_mode(Polygon_mode mode) {
    state_.set(mode);
}

void Device::set_enable_scissor_test(bool enable) {
    // Kept apart from state_, whose pending changes are cleared after each send, so that the
    // getter can still answer.
    scissor_test_enabled_ = enable;
    state_.set(Render_state::Scissor_test_enabled{enable});
}

void Device::set_scissor_rect(int x, int y, int width, int height) {
    state_.set(Render_state::Scissor_rect{x, y, width, height});
}

void Device::set_enable_depth_test(bool enable) {
    state_.set(Render_state::Depth_test_enabled{enable});
}

void Device::set_depth_func(Compare_function function) {
    state_.set(Render_state::Depth_function{function});
}

void Device::set_enable_depth_write(bool enable) {
    state_.set(Render_state::Depth_write_enabled{enable});
}

void Device::set_enable_stencil_test(bool enable) {
    state_.set(Render_state::Stencil_test_enabled{enable});
}

void Device::set_stencil_func(Compare_function front, Compare_function back, int reference,
                              std::uint8_t mask) {
    state_.set(Render_state::Stencil_function{front, back, reference, mask});
}

void Device::set_stencil_write_mask(std::uint8_t mask) {
    state_.set(Render_state::Stencil_write_mask{mask});
}

void Device::set_stencil_operation(Stencil_operation front_stencil_fail,
                                   Stencil_operation front_depth_fail, Stencil_operation front_pass,
                                   Stencil_operation back_stencil_fail,
                                   Stencil_operation back_depth_fail, Stencil_operation back_pass) {
    state_.set(Render_state::Stencil_operation{{front_stencil_fail, front_depth_fail, front_pass},
                                               {back_stencil_fail, back_depth_fail, back_pass}});
}

void Device::set_viewport(int x, int y, unsigned width, unsigned height) {
    back_end_->set_viewport(x, y, width, height);
}

Raster::Size Device::get_back_buffer_dimentions() {
    return back_end_->get_back_buffer_dimentions();
}

void Device::clear(unsigned flags, float red, float green, float blue, float alpha, float depth,
                   int stencil) {
    // In OpenGL the scissor test and the write masks also limit a clear, so pending changes have
    // to go out first.
    send_states_();
    back_end_->clear(flags, red, green, blue, alpha, depth, stencil);
}

void Device::multi_draw_arrays(Primitive_type type, const int* firsts, const int* counts,
                               int range_count) {
    apply_states_();
    back_end_->multi_draw_arrays(type, firsts, counts, range_count);
}

void Device::draw_elements(Primitive_type type, Index_data_type index_type, const void* indices,
                           unsigned first_index, unsigned index_count) {
    apply_states_();
    back_end_->draw_elements(type, index_type, indices, first_index, index_count);
}

void Device::unbind_objects() {
    bind_helper_.unbind_objects();
    // With the record gone, states set later are sent even if they equal the earlier ones, which
    // another user of the context may have changed.
    state_.clear_current_render_states();
}

void Device::reset_context() {
    // The objects are not asked to unbind, because the remembered bindings may no longer be those
    // of the context.
    bind_helper_.forget_everything();
    state_.clear_current_render_states();
    back_end_->reset_context();
    // Matches the back end's reset, which turns the scissor test off; the setter would record a
    // needless change.
    scissor_test_enabled_ = false;
}

void Device::apply_states_() {
    const auto& program = bind_helper_.current_program();
    if (!program)
        throw Common::Internal_error_exception(
            "Device::apply_states ERROR, Current shader programe is null!", Common::Library::hal);
    // Runs before the send so that states the program records still go out with this draw.
    program->apply_shader_states_(shared_from_this());
    send_states_();
}

void Device::send_states_() {
    back_end_->apply_states(state_);
    // Only after the send, so that the next draw or clear passes on just what was recorded since.
    state_.clear_states();
}

void begin_scene(const Device_ptr& device) {
    device->reset_context();
}

void set_rendering_hints(const Device_ptr& device) {
    device->reset_context();
}

void end_scene(const Device_ptr& device) {
    // At the end of a frame the remembered bindings are still current, so the objects are really
    // unbound rather than just forgotten.
    device->unbind_objects();
}

} // namespace Vorl_runtimecore::HAL
