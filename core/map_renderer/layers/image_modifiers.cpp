/*
 * Keeps three adjustments as atomics, which setters change through modify_, and passes their
 * current values to a lazily made shader program whenever a caller asks for it to draw.
 */
#include "core/map_renderer/layers/image_modifiers.h"

#include "core/hal/tex_quad_shader_program.h"

#include <utility>

namespace Vorl_runtimecore::Map_renderer {

Image_modifiers::Program_ptr Image_modifiers::adjusted_program_(const HAL::Device_ptr& device) {
    std::unique_lock lock(program_mutex_);
    Program_ptr program = program_;
    lock.unlock();
    if (!program) {
        program = HAL::Tex_quad_shader_program::create();
        // A program that fails to initialise is never stored, so program_ stays null and the next
        // call tries again.
        if (!program->init(device))
            return nullptr;
        lock.lock();
        program_ = program;
        lock.unlock();
    }
    program->set_brightness(brightness_);
    program->set_contrast(contrast_);
    program->set_gamma(gamma_);
    return program;
}

Image_modifiers::Program_ptr Image_modifiers::release_program_() {
    const std::lock_guard lock(program_mutex_);
    return std::exchange(program_, nullptr);
}

void Image_modifiers::modify_(std::atomic<float>& field, float value) {
    if (field.exchange(value) != value)
        on_modified_();
}

} // namespace Vorl_runtimecore::Map_renderer
