#pragma once

#include "core/hal/graphics_hardware_resource.h"
#include "core/map_renderer/sequences/sequence.h"

#include <array>

namespace Vorl_runtimecore::HAL {
class Shader_program;
class Texture;
class Vertex_attributes;
} // namespace Vorl_runtimecore::HAL

namespace Vorl_runtimecore::Map_renderer {

class Display_properties;

// This is the set of programs that draw one kind of sequence: as it is, as its glow, and as its
// pick id. All put out colours multiplied by their alpha. It belongs to the render thread.
class Sequence_shaders {
public:
    // One drawing of a buffer's content.
    struct Pass {
        const Display_properties& display; // with the buffer's world origin

        // The content is moved east by that many worlds of that width.
        int worlds;
        double world_width;
    };

    // That of the format `none` has no programs.
    explicit Sequence_shaders(HAL::Vertex_attributes_format format) : format_(format) {}

    // False if a program cannot be built; that is not tried again before a teardown.
    bool init_graphics_hardware_resources(const HAL::Device_ptr& device);
    void teardown_programs();
    void reset_attributes_state(const HAL::Device_ptr& device);

    // With the vertex buffer bound, and the run's texture to unit 0.
    void activate_program(const HAL::Device_ptr& device, const Pass& pass,
                          const Sequence::Draw_state& state, HAL::Texture_sampling_mode sampling,
                          HAL::Shader_type type) const;
    void deactivate_program(const HAL::Device_ptr& device, HAL::Shader_type type) const;

private:
    struct Program {
        std::shared_ptr<HAL::Shader_program> program;
        std::shared_ptr<HAL::Vertex_attributes> attributes;
        int position_matrix = -1;
        int offset_matrix = -1;
        int texture_matrix = -1;
        int world_shift = -1;
        int stroke = -1;
        int highlight_color = -1;
    };

    bool setup_program_(const HAL::Device_ptr& device, HAL::Shader_type type);

    const HAL::Vertex_attributes_format format_;
    std::array<Program, 4> programs_; // by type
    bool programs_ready_ = false;
    bool programs_work_ = true;
};

// The shaders manager holds the set of each format.
class Shaders_manager {
public:
    const Sequence_shaders& get_shaders_for(HAL::Vertex_attributes_format format) const {
        return sets_.at(std::size_t(format));
    }

    // These three are for the render thread. The last says whether it has reset the attributes.
    bool init_graphics_hardware_resources(const HAL::Device_ptr& device);
    void release_graphics_hardware_resources();
    bool prepare(const HAL::Device_ptr& device);

    // From any thread: the next `prepare` drops what was cached for the buffers drawn so far.
    void reset_attributes_state() { reset_requested_ = true; }

private:
    using Format = HAL::Vertex_attributes_format;

    std::array<Sequence_shaders, 4> sets_{
        Sequence_shaders(Format::none), Sequence_shaders(Format::point),
        Sequence_shaders(Format::line), Sequence_shaders(Format::area)};
    std::atomic<bool> reset_requested_ = false;
};

} // namespace Vorl_runtimecore::Map_renderer
