/*
 * Looks after what vector drawing shares: shaders, atlases, a frame buffer for picking, the
 * selection size and an icon for errors. The GPU side follows gpu_state_: prepare() moves it from
 * not_made to made or failed, release_renderer_resources() returns it to not_made, and
 * realloc_graphics_hardware_resources() does so only after a failure. Drawing can go ahead only
 * when prepare() returns true.
 */
#include "core/map_renderer/sequences/vector_pipeline.h"

#include "core/common/report.h"
#include "core/hal/frame_buffer.h"
#include "core/hal/image_argb_32.h"
#include "core/map_renderer/view/support.h"
#include "core/raster/canvas.h"

namespace Vorl_runtimecore::Map_renderer {

// Converts the stored pixels back to points and cuts off the fraction, so a size may not come back
// as it was set. With 96 pixels and 72 points to the inch, 17 points are stored as 22 pixels and
// read back as 16.
int Vector_pipeline::selection_size() {
    return int(float(s_selection_size_in_pixels) *
               (points_conversion_factor() / pixels_per_inch()));
}

void Vector_pipeline::set_selection_size(int points) {
    const float pixels = float(points) * (pixels_per_inch() / points_conversion_factor());
    // Written as a negation so that NaN is refused too. The former size then stays in force.
    if (!(pixels >= 4))
        return;
    // Limited before the cast, so a huge value can't overflow int. An odd size then goes up by
    // one, 21 to 22, and the result stays even and within 4 to 256.
    const int whole = int(std::min(pixels, 256.0f));
    s_selection_size_in_pixels = whole + whole % 2;
}

namespace {

std::shared_ptr<HAL::Image_ARGB_32> draw_error_icon() {
    const auto icon = HAL::Image_ARGB_32::create(32, 32);
    Raster::Canvas canvas(icon->bitmap());
    canvas.draw_rect({2, 2, 30, 30}, {.color = {110, 110, 110, 255}});
    // Covers all but a rim one pixel wide of the grey below, which leaves a border.
    canvas.draw_rect({3, 3, 29, 29}, {.color = Raster::Color::white()});
    Raster::Path cross;
    // The two passes give the diagonals (9, 9) to (23, 23) and (9, 23) to (23, 9).
    for (const double y : {9.0, 23.0}) {
        cross.move_to({9, y});
        cross.line_to({23, 32 - y});
    }
    canvas.draw_path(cross, {.color = {210, 40, 40, 255},
                             .style = Raster::Paint::Style::stroke,
                             .anti_alias = true,
                             .stroke_width = 4,
                             .cap = Raster::Paint::Cap::round});
    return icon;
}

} // namespace

std::shared_ptr<HAL::Image_ARGB_32> Vector_pipeline::error_icon() {
    // Drawn on the first call; the language makes this initialisation happen once even if threads
    // race. All callers share the one image.
    static const std::shared_ptr<HAL::Image_ARGB_32> icon = draw_error_icon();
    return icon;
}

std::shared_ptr<Resource_request_manager> Vector_pipeline::resource_request_manager() const {
    // The copy is made under the lock, so the caller's manager lives on even if another thread
    // replaces it right after.
    const std::lock_guard lock(mutex_);
    return resource_request_manager_;
}

void Vector_pipeline::set_resource_request_manager(
    std::shared_ptr<Resource_request_manager> manager) {
    const std::lock_guard lock(mutex_);
    resource_request_manager_ = std::move(manager);
}

bool Vector_pipeline::prepare(const HAL::Device_ptr& device) {
    // Nothing is built until there is an atlas to draw from. After a failure the state is no
    // longer not_made, so later frames return false without trying or reporting again.
    if (gpu_state_ == GPU_state::not_made && textures_manager_.atlas_count() > 0) {
        const bool works = shaders_manager_.init_graphics_hardware_resources(device);
        if (!works) {
            Common::report("Shaders_manager::init_graphics_hardware_resources FAILED");
            // Frees whatever was created before the failure, so a later attempt starts from
            // nothing.
            shaders_manager_.release_graphics_hardware_resources();
        }
        gpu_state_ = works ? GPU_state::made : GPU_state::failed;
    }
    if (gpu_state_ != GPU_state::made)
        return false;
    shaders_manager_.prepare(device);
    return textures_manager_.prepare(device);
}

void Vector_pipeline::release_renderer_resources(const HAL::Device_ptr&) {
    frame_buffer_.reset();
    textures_manager_.release_graphics_hardware_resources();
    shaders_manager_.release_graphics_hardware_resources();
    // Makes the next prepare() build everything again.
    gpu_state_ = GPU_state::not_made;
}

void Vector_pipeline::realloc_graphics_hardware_resources(const HAL::Device_ptr&) {
    auto failed = GPU_state::failed;
    // Allocates nothing itself, but lets prepare() try again after a failure. The exchange leaves
    // made as it is, so working resources are not built twice.
    gpu_state_.compare_exchange_strong(failed, GPU_state::not_made);
}

// Created on first use. The reference is to the member, which release_renderer_resources() resets,
// so copy the pointer to keep the buffer longer.
const std::shared_ptr<HAL::Frame_buffer>& Vector_pipeline::pick_frame_buffer() {
    using HAL::Frame_buffer;
    if (!frame_buffer_)
        frame_buffer_ = Frame_buffer::create(Frame_buffer::Color_byte_order::rgba,
                                             Frame_buffer::Usage::read_pixel_data,
                                             Frame_buffer::Use_depth_stencil_buffer::no);
    return frame_buffer_;
}

} // namespace Vorl_runtimecore::Map_renderer
