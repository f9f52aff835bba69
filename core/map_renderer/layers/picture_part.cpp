#include "core/map_renderer/layers/picture_part.h"

#include "core/hal/device.h"

namespace Vorl_runtimecore::Map_renderer {

Coverage coverage_of(const Raster::Bitmap& bitmap) {
    if (bitmap.pixels().empty())
        return Coverage::partial;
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

void draw_picture_part(const HAL::Device_ptr& device, HAL::Tex_quad_shader_program& program,
                       const std::shared_ptr<HAL::Texture>& texture, Coverage coverage,
                       float opacity, HAL::Texture_sampling_mode mode,
                       const Geometry::Envelope_2D& extent, const Geometry::Envelope_2D& part,
                       Geometry::Point_2D origin) {
    if (coverage == Coverage::none)
        return;
    device->set_enable_blending(coverage != Coverage::full || opacity < 1);
    Geometry::Envelope_2D box = extent;
    box.move(-origin.x, -origin.y);
    const double corners[] = {box.xmin, box.ymin, box.xmin, box.ymax,
                              box.xmax, box.ymin, box.xmax, box.ymax};
    if (part == extent) {
        program.draw_quad(device, texture, opacity, mode, corners);
        return;
    }
    const auto share_x = [&](double x) { return float((x - extent.xmin) / extent.get_width()); };
    const auto share_y = [&](double y) { return float((y - extent.ymin) / extent.get_height()); };
    program.draw_quad(
        device, texture, opacity, mode, corners,
        {share_x(part.xmin), share_y(part.ymin), share_x(part.xmax), share_y(part.ymax)});
}

} // namespace Vorl_runtimecore::Map_renderer
