#pragma once

#include "core/map_renderer/sequences/graphic_buffer.h"
#include "core/map_renderer/view/display_properties.h"
#include "core/raster/bitmap.h"

namespace Vorl_runtimecore::Map_renderer {

// This visitor draws a graphic buffer into the current target, once for each copy of the world in
// view. It sets the blend function for colours that are multiplied by their alpha.
class Sequence_draw_visitor : public Sequence_visitor {
public:
    // `margin` is how many pixels a symbol may reach beyond its geometry.
    static std::shared_ptr<Sequence_draw_visitor>
    create(HAL::Device_ptr device, const Display_properties_ptr& display, float margin) {
        return std::make_shared<Sequence_draw_visitor>(std::move(device), *display, margin);
    }
    Sequence_draw_visitor(HAL::Device_ptr device, const Display_properties& display, float margin)
        : device_(std::move(device)), display_(display), margin_(margin) {}

    Geometry::Point_2D world_origin() const final { return display_.world_origin(); }
    double units_per_pixel() const final { return display_.units_per_pixel(); }
    void visit(Vector_pipeline& pipeline, const Graphic_buffer::Content& content) override;

    // Whether upright markers and texts snap to the pixels: sharper at rest, jerky in motion.
    bool allow_nearest_sampling = false;

protected:
    // With the normal programs, and those of the glow before them; or with those for picking.
    void draw_(Vector_pipeline& pipeline, const Graphic_buffer::Content& content,
               const Display_properties& display, HAL::Shader_type type) const;

    const HAL::Device_ptr device_;
    const Display_properties display_;

private:
    const float margin_;
};

// This visitor finds the pick ids of what is drawn in an area of the screen. Of each pixel it sees
// only the topmost. Target, viewport and scissor test are afterwards as a frame has them.
class Sequence_pick_visitor final : public Sequence_draw_visitor {
public:
    static std::shared_ptr<Sequence_pick_visitor> create(HAL::Device_ptr device,
                                                         const Display_properties_ptr& display) {
        return std::make_shared<Sequence_pick_visitor>(std::move(device), *display);
    }
    Sequence_pick_visitor(HAL::Device_ptr device, const Display_properties& display);

    // The area's middle is in screen pixels, y downwards. `mask` is null, or holds a byte for each
    // pixel, the top row first; those of 0 do not count. Throws Invalid_argument_exception for an
    // empty area and for a mask of another size or format.
    void set_pick_parameters(Geometry::Point_2D screen_point, int width, int height,
                             std::shared_ptr<const Raster::Bitmap> mask);

    void visit(Vector_pipeline& pipeline, const Graphic_buffer::Content& content) override;

    // What the last visit has found and none before it, from the top left. Ids have 24 bits; those
    // with none or all of them set cannot be picked.
    std::vector<std::int64_t> picked_ids;

private:
    void pick_ids_(std::span<const std::uint8_t> pixels);

    std::shared_ptr<Display_properties> area_;
    std::shared_ptr<const Raster::Bitmap> mask_;
    std::unordered_set<std::uint32_t> seen_ids_;
};

} // namespace Vorl_runtimecore::Map_renderer
