/*
 * Places a picture at one of eight spots along the edges of the view and draws it there as a
 * texture. The settings are atomics in points, which draw reads and turns into pixels for each
 * frame, so a new size or margin needs no new texture. The first visible draw makes the texture,
 * which stays until it is released. One mutex covers both, so a release waits for a draw that is
 * using the texture.
 */
#include "core/map_renderer/map/map_screen_overlay.h"

#include "core/hal/image_argb_32.h"
#include "core/map_renderer/view/support.h"

namespace Vorl_runtimecore::Map_renderer {

namespace {

// The lower left corner of an overlay that leaves `room` free in the view.
Geometry::Point_2D corner_for(Map_screen_overlay::Placement placement, Geometry::Point_2D room,
                              Geometry::Point_2D margin) {
    // For a view of 800 by 600 pixels, an overlay of 200 by 100 and margins of 50, room is (600,
    // 500), middle (300, 250) and far (550, 450).
    const Geometry::Point_2D middle = room * 0.5;
    const Geometry::Point_2D far = room - margin;
    // In the order of the enumerators of Placement, whose value is the index. A value past the
    // last one gives a default point instead of a read beyond the array.
    const Geometry::Point_2D corners[] = {
        margin, {margin.x, middle.y}, {margin.x, far.y}, {middle.x, far.y},
        far,    {far.x, middle.y},    {far.x, margin.y}, {middle.x, margin.y}};
    const auto index = static_cast<std::size_t>(placement);
    return index < std::size(corners) ? corners[index] : Geometry::Point_2D{};
}

} // namespace

std::shared_ptr<HAL::Texture> create_texture(const HAL::Device_ptr& device,
                                             const std::shared_ptr<HAL::Image_ARGB_32>& image) {
    if (!image || !image->has_data())
        return nullptr;
    auto texture = HAL::Texture::create(
        device, image->bitmap(),
        {.flip_vertically = false, .width = image->width(), .height = image->height()});
    return texture->is_valid() ? texture : nullptr;
}

std::shared_ptr<Map_screen_overlay>
Map_screen_overlay::create(std::shared_ptr<HAL::Image_ARGB_32> image, Placement placement,
                           int z_value) {
    return std::make_shared<Map_screen_overlay>(Private_key{}, std::move(image), placement,
                                                z_value);
}

Map_screen_overlay::Map_screen_overlay(Private_key, std::shared_ptr<HAL::Image_ARGB_32> image,
                                       Placement placement, int z_value)
    : image_(std::move(image)), placement_(placement), z_value_(z_value) {
    if (image_ && image_->has_data()) {
        // From pixels at 96 per inch to points at 72 per inch: 200 pixels become 150 points.
        // Without image data both lengths stay 0.
        width_ = image_->width() * 72 / 96;
        height_ = image_->height() * 72 / 96;
    }
}

void Map_screen_overlay::draw(const HAL::Device_ptr& device, const Display_properties& display,
                              HAL::Screen_image_renderer& renderer, float opacity) {
    dirty_ = false; // first, so that a change made from here on gets its own frame
    if (!visible_)
        return;
    const double to_pixels = pixels_per_inch() / points_conversion_factor();
    const Geometry::Point_2D size{width_ * to_pixels, height_ * to_pixels};
    const Geometry::Point_2D corner =
        corner_for(placement_, {display.width() - size.x, display.height() - size.y},
                   {horizontal_margins_ * to_pixels, vertical_margins_ * to_pixels});

    const std::lock_guard lock(texture_mutex_);
    // A failed attempt leaves this null, so the next visible draw tries again.
    if (!texture_)
        texture_ = create_texture(device, image_);
    if (texture_)
        renderer.draw(device, texture_, corner.x, corner.y, size.x, size.y, display.width(),
                      display.height(), opacity);
}

std::shared_ptr<HAL::Texture> Map_screen_overlay::release_graphics_hardware_resources() {
    const std::lock_guard lock(texture_mutex_);
    return std::move(texture_);
}

} // namespace Vorl_runtimecore::Map_renderer
