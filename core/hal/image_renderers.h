#pragma once

#include "core/geometry/model/point_2d.h"
#include "core/hal/quad.h"

namespace Vorl_runtimecore::Geometry {
class Polygon;
}

// Each draws one texture, whose texels are multiplied by their alpha, and sets the blend function
// for that. Its GPU objects are made by its first draw; if that fails, or without a valid texture,
// nothing is drawn.
namespace Vorl_runtimecore::HAL {

class Image_ARGB_32;

// Draws onto four corners in map coordinates.
class Image_renderer : public Graphics_hardware_resource, public Id_generator<Image_renderer> {
public:
    static std::shared_ptr<Image_renderer> create() { return std::make_shared<Image_renderer>(); }

    void print(std::ostream& out) const override;

    // `matrix` takes places relative to `origin` to clip coordinates. The polygon's first four
    // vertices, which it must have unless it is null or empty, get the texture coordinates (0, v),
    // (0, 0), (u, 0), (u, v) of the extents; `flip` exchanges 0 and v.
    void draw(const Device_ptr& device, std::span<const float, 16> matrix,
              const Geometry::Point_2D& origin, const std::shared_ptr<Texture>& texture,
              const std::shared_ptr<const Geometry::Polygon>& polygon, float u_extent,
              float v_extent, bool flip, float opacity);

private:
    bool initialize_(const Device_ptr& device);

    std::optional<Quad> quad_;
    int matrix_location_ = -1;
    int sampler_location_ = -1;
    int alpha_location_ = -1;
};

// Draws onto a rectangle whose lower left corner lies (x, y) pixels from that of the viewport, with
// the texture's first row at the top.
class Screen_image_renderer : public Graphics_hardware_resource,
                              public Id_generator<Screen_image_renderer> {
public:
    // The image, if any, is held until its texture has been made.
    static std::shared_ptr<Screen_image_renderer>
    create(std::shared_ptr<Image_ARGB_32> image = nullptr);

    void print(std::ostream& out) const override;

    void draw(const Device_ptr& device, const std::shared_ptr<Texture>& texture, float x, float y,
              float width, float height, float viewport_width, float viewport_height,
              float opacity);

    // The renderer's own image, upright.
    void draw(const Device_ptr& device, float x, float y, float width, float height,
              float viewport_width, float viewport_height, float opacity);

private:
    bool initialize_(const Device_ptr& device);

    std::shared_ptr<Image_ARGB_32> image_;
    std::shared_ptr<Texture> texture_;
    std::optional<Quad> quad_;
    int position_location_ = -1;
    int sampler_location_ = -1;
    int alpha_location_ = -1;
};

} // namespace Vorl_runtimecore::HAL
