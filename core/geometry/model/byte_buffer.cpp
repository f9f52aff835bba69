/*
 * Builds buffers that own zeroed memory or borrow a caller's, rejecting a negative size before
 * allocating or forming a span.
 */
#include "core/geometry/model/byte_buffer.h"

#include "core/geometry/model/geometry_exception.h"

namespace Vorl_runtimecore::Geometry {
namespace {

std::size_t checked_buffer_size(std::int64_t size) {
    if (size < 0)
        throw_out_of_range_exception("size out of range");
    return static_cast<std::size_t>(size);
}

} // namespace

Byte_buffer::Byte_buffer(std::int64_t size)
    : owned_(std::make_unique<char[]>(checked_buffer_size(size))), bytes_(owned_.get(), size) {}

Byte_buffer::Byte_buffer(std::int64_t size, char* data) {
    // Null is accepted with size 0. `owned_` stays null here, so the buffer doesn't free borrowed
    // memory.
    if (checked_buffer_size(size) > 0 && !data)
        throw_invalid_argument_exception("NULL argument");
    bytes_ = std::span(data, size);
}

} // namespace Vorl_runtimecore::Geometry
