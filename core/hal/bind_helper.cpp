/*
 * Skips binds that would change nothing: an object is compared with the one remembered for its
 * slot, and only a different one is told to bind itself and then stored. The stored shared
 * pointers keep bound objects alive. unbind_objects has the objects undo their bindings, while
 * forget_everything just drops the record.
 */
#include "core/hal/bind_helper.h"

#include "core/hal/buffers.h"
#include "core/hal/device.h"
#include "core/hal/frame_buffer.h"
#include "core/hal/shader_program.h"

#include <algorithm>
#include <utility>

namespace Vorl_runtimecore::HAL {

void Bind_helper::bind_shader(const std::shared_ptr<Shader_program>& program) {
    if (!program || program == program_)
        return;
    program->activate_(device_.shared_from_this());
    // Stored only after activation, so if that throws the former program stays on record.
    program_ = program;
}

void Bind_helper::bind_vertex_buffer(const std::shared_ptr<Vertex_buffer>& buffer, int stride,
                                     unsigned stream) {
    if (!buffer)
        return;
    // Stream 2 on an empty vector makes three slots, of which 0 and 1 stay null.
    if (stream >= streams_.size())
        streams_.resize(std::size_t{stream} + 1);
    if (streams_[stream] == buffer)
        return;
    buffer->bind_(device_.shared_from_this(), stride, stream);
    streams_[stream] = buffer;
}

void Bind_helper::un_bind_vertex_buffer(unsigned stream) {
    if (stream < streams_.size())
        streams_[stream].reset();
}

std::shared_ptr<Vertex_buffer> Bind_helper::vertex_buffer(unsigned stream) const {
    return stream < streams_.size() ? streams_[stream] : nullptr;
}

std::size_t Bind_helper::vertex_buffer_count() const {
    // Slots skipped or unbound are null and do not count: A, null, B gives 2.
    return streams_.size() - std::count(streams_.begin(), streams_.end(), nullptr);
}

void Bind_helper::bind_named_vertex_buffer(const std::shared_ptr<Vertex_buffer>& buffer) {
    if (!buffer || buffer == named_vertex_buffer_)
        return;
    buffer->bind_named_buffer_(device_.shared_from_this());
    named_vertex_buffer_ = buffer;
}

void Bind_helper::un_bind_named_vertex_buffer(const std::shared_ptr<Vertex_buffer>& buffer) {
    if (!buffer)
        return;
    buffer->un_bind_named_buffer_(device_.shared_from_this());
    // Comes last because unbind_objects passes this very member as the argument, which is null
    // from here on.
    named_vertex_buffer_.reset();
}

void Bind_helper::bind_index_buffer(const std::shared_ptr<Index_buffer>& buffer) {
    if (!buffer || buffer == index_buffer_)
        return;
    buffer->bind_(device_.shared_from_this());
    index_buffer_ = buffer;
}

void Bind_helper::bind_frame_buffer(const std::shared_ptr<Frame_buffer>& buffer, unsigned width,
                                    unsigned height) {
    // A frame buffer can stop being bound without this cache knowing, so it is asked as well.
    if (!buffer || (buffer == frame_buffer_ && buffer->is_bound()))
        return;
    buffer->bind_(device_.shared_from_this(), width, height);
    if (buffer->is_bound())
        frame_buffer_ = buffer;
}

void Bind_helper::unbind_objects() {
    // Each is held here while it takes itself out of the cache, which may be its last owner.
    const Device_ptr device = device_.shared_from_this();
    if (const auto program = program_)
        program->deactivate(device);
    if (const auto buffer = index_buffer_)
        buffer->unbind(device);
    for (auto& stream : streams_)
        if (const auto buffer = std::exchange(stream, nullptr))
            buffer->unbind(device);
    un_bind_named_vertex_buffer(named_vertex_buffer_);
}

void Bind_helper::forget_everything() {
    program_.reset();
    streams_.clear();
    named_vertex_buffer_.reset();
    index_buffer_.reset();
    frame_buffer_.reset();
    texture_unit_.reset();
}

} // namespace Vorl_runtimecore::HAL
