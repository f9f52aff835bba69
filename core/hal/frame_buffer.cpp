/*
 * Binds through the device's Bind_helper, reads the whole buffer into `bits_` and releases the
 * storage under a mutex.
 */
#include "core/hal/frame_buffer.h"

#include "core/common/exception.h"
#include "core/hal/device.h"

namespace Vorl_runtimecore::HAL {

bool Frame_buffer::bind(const Device_ptr& device, unsigned width, unsigned height) {
    // Needs a buffer that a shared pointer already owns. The outcome is read from `bound_`
    // afterwards.
    device->get_bind_helper().bind_frame_buffer(shared_from_this(), width, height);
    return bound_;
}

bool Frame_buffer::read_pixels(const Device_ptr& device) {
    if (usage_ != Usage::read_pixel_data)
        throw Common::Internal_error_exception("Frame buffer mode isn't' Usage::read_pixel_data.",
                                               Common::Library::hal);
    return !bits_.empty() && read_pixels(device, 0, 0, int(width_), int(height_), bits_.data());
}

void Frame_buffer::release_renderer_resources() {
    const std::lock_guard lock(mutex_);
    delete_resources();
}

} // namespace Vorl_runtimecore::HAL
