#pragma once

#include "core/hal/graphics_hardware_resource.h"

#include <memory>
#include <optional>
#include <vector>

namespace Vorl_runtimecore::HAL {

class Frame_buffer;
class Index_buffer;
class Shader_program;
class Vertex_buffer;

// Remembers what is bound on a device, so that binding it again costs nothing, and keeps it alive
// meanwhile. GPU objects call it; everybody else calls their `bind` or `activate`.
//
// Binding null does nothing. The `un_bind` operations only forget: the object has told OpenGL.
class Bind_helper {
public:
    explicit Bind_helper(Device& device) : device_(device) {}
    Bind_helper(const Bind_helper&) = delete;
    Bind_helper& operator=(const Bind_helper&) = delete;

    void bind_shader(const std::shared_ptr<Shader_program>& program);
    void un_bind_shader() { program_.reset(); }
    const std::shared_ptr<Shader_program>& current_program() const { return program_; }

    // The buffer that a stream's attributes are read from; `vertex_buffer` is null if there is
    // none.
    void bind_vertex_buffer(const std::shared_ptr<Vertex_buffer>& buffer, int stride,
                            unsigned stream);
    void un_bind_vertex_buffer(unsigned stream);
    std::shared_ptr<Vertex_buffer> vertex_buffer(unsigned stream) const;
    std::size_t vertex_buffer_count() const;

    // The buffer that OpenGL's next operation on vertex data refers to. Here `un_bind` does tell
    // OpenGL.
    void bind_named_vertex_buffer(const std::shared_ptr<Vertex_buffer>& buffer);
    void un_bind_named_vertex_buffer(const std::shared_ptr<Vertex_buffer>& buffer);

    void bind_index_buffer(const std::shared_ptr<Index_buffer>& buffer);
    void un_bind_index_buffer() { index_buffer_.reset(); }
    const std::shared_ptr<Index_buffer>& index_buffer() const { return index_buffer_; }

    void bind_frame_buffer(const std::shared_ptr<Frame_buffer>& buffer, unsigned width,
                           unsigned height);
    void un_bind_frame_buffer() { frame_buffer_.reset(); }

    void set_active_texture_unit(unsigned unit) { texture_unit_ = unit; }
    std::optional<unsigned> active_texture_unit() const { return texture_unit_; }

    // Unbinds the program, the index buffer and the streams' buffers.
    void unbind_objects();

    // For when somebody else has used the context.
    void forget_everything();

private:
    Device& device_;
    std::shared_ptr<Shader_program> program_;
    std::vector<std::shared_ptr<Vertex_buffer>> streams_;
    std::shared_ptr<Vertex_buffer> named_vertex_buffer_;
    std::shared_ptr<Index_buffer> index_buffer_;
    std::shared_ptr<Frame_buffer> frame_buffer_;
    std::optional<unsigned> texture_unit_;
};

} // namespace Vorl_runtimecore::HAL
