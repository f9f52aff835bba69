/*
 * Routes the public binds of both buffer kinds through the device's Bind_helper, which calls the
 * private bind_ only when the binding changes.
 */
#include "core/hal/buffers.h"

#include "core/hal/device.h"

namespace Vorl_runtimecore::HAL {

bool Vertex_buffer::bind(const Device_ptr& device, int stride, unsigned stream) {
    device->get_bind_helper().bind_vertex_buffer(shared_from_this(), stride, stream);
    return true;
}

bool Index_buffer::bind(const Device_ptr& device) {
    device->get_bind_helper().bind_index_buffer(shared_from_this());
    return true;
}

} // namespace Vorl_runtimecore::HAL
