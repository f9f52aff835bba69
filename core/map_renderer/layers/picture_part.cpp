/*
 * Prepares the pictures of layers for drawing and keeps their memory within one limit.
 * `coverage_of` and `reduce_if_plain` look at the pixels to save blending and memory,
 * `take_memory` books a picture's size in the room that all layers share and calls `scale_down`
 * when that is short, and `draw_picture_part` draws the resulting texture. The room is the only
 * state here.
 */
#include "core/map_renderer/layers/picture_part.h"

#include "core/hal/device.h"
#include "core/hal/image_argb_32.h"

#include <algorithm>
#include <cmath>

namespace Vorl_runtimecore::Map_renderer {

namespace {

// In millionths of what a layer takes that fills the view.
constexpr std::int64_t full_layer = 1'000'000;
constinit Common::Shared_room room_for_pictures(12 * full_layer);

} // namespace

Coverage coverage_of(const Raster::Bitmap& bitmap) {
    if (bitmap.pixels().empty())
        return Coverage::partial;
    // The alpha of `in_any` stays 0 only if every pixel is transparent, that of `in_all` stays 255
    // only if every pixel is opaque. Alphas of 0 and 255 together give 255 and 0, which is
    // partial, as is a single 128.
    Raster::Pixel in_any = 0, in_all = 0xFFFFFFFF;
    for (int y = 0; y < bitmap.height(); ++y) {
        for (const Raster::Pixel pixel : bitmap.row(y)) {
            in_any |= pixel;
            in_all &= pixel;
        }
        if (in_any >> 24 != 0 && in_all >> 24 != 255)
            return Coverage::partial;
    }
    return in_any >> 24 == 0 ? Coverage::none : Coverage::full;
}

void reduce_if_plain(std::shared_ptr<Raster::Bitmap>& picture) {
    if (picture->is_empty())
        return;
    const Raster::Pixel first = picture->pixels().front();
    for (int y = 0; y < picture->height(); ++y)
        if (!std::ranges::all_of(picture->row(y), [=](auto pixel) { return pixel == first; }))
            return;
    if (auto pixel = Raster::Bitmap::create(1, 1)) {
        pixel->pixels().front() = first;
        picture = std::move(pixel);
    }
}

void scale_down(std::shared_ptr<Raster::Bitmap>& picture, double most_pixels) {
    const auto [width, height] = picture->size();
    // The root, as both sides shrink by this share: 400 by 100 pixels with at most 10,000 allowed
    // give 0.5, so 200 by 50. A share of 1 or more leaves the picture alone.
    const double share = std::sqrt(most_pixels / (double(width) * height));
    const Raster::Size size{std::max(int(std::round(width * share)), 1),
                            std::max(int(std::round(height * share)), 1)};
    const auto smaller = HAL::Image_ARGB_32::create(picture);
    if (share < 1 && size != picture->size() && smaller->scale(size.width, size.height))
        picture = smaller->bitmap();
}

Common::Shared_room::Part take_memory(std::shared_ptr<Raster::Bitmap>& picture, double needed,
                                      double view_pixels) {
    constexpr double least_per_layer = 2'000'000; // small views have room for more layers
    constexpr double coarse = 64 * 64;

    const double per_layer = std::max(2 * view_pixels, least_per_layer); // with what lies around
    // Measures the picture anew at each call, so it follows what `scale_down` does. For a view of
    // 800 by 600, `per_layer` is 2,000,000, and a picture of 1000 by 1000 counts as 500,000, half
    // a layer.
    const auto size = [&] {
        return std::int64_t(double(picture->width()) * picture->height() / per_layer * full_layer);
    };
    if (auto part = room_for_pictures.take(size(), 6 * full_layer))
        return part;
    scale_down(picture, std::min(needed, per_layer)); // or it might never fit in
    auto part = room_for_pictures.take(size());
    if (!part)
        scale_down(picture, coarse);
    return part;
}

bool is_memory_short() {
    return room_for_pictures.left() < 3 * full_layer;
}

void draw_picture_part(const HAL::Device_ptr& device, HAL::Tex_quad_shader_program& program,
                       const std::shared_ptr<HAL::Texture>& texture, Coverage coverage,
                       float opacity, HAL::Texture_sampling_mode mode,
                       const Geometry::Envelope_2D& extent, const Geometry::Envelope_2D& part,
                       Geometry::Point_2D origin) {
    if (coverage == Coverage::none)
        return;
    // Only an opaque picture at full opacity can do without blending.
    device->set_enable_blending(coverage != Coverage::full || opacity < 1);
    Geometry::Envelope_2D box = extent;
    box.move(-origin.x, -origin.y);
    const double corners[] = {box.xmin, box.ymin, box.xmin, box.ymax,
                              box.xmax, box.ymin, box.xmax, box.ymax};
    if (part == extent) {
        program.draw_quad(device, texture, opacity, mode, corners);
        return;
    }
    // The corners stay those of the whole picture, and the part goes along as shares of it: 50 to
    // 100 in an extent from 0 to 200 becomes 0.25 to 0.5.
    const auto share_x = [&](double x) { return float((x - extent.xmin) / extent.get_width()); };
    const auto share_y = [&](double y) { return float((y - extent.ymin) / extent.get_height()); };
    program.draw_quad(
        device, texture, opacity, mode, corners,
        {share_x(part.xmin), share_y(part.ymin), share_x(part.xmax), share_y(part.ymax)});
}

} // namespace Vorl_runtimecore::Map_renderer
