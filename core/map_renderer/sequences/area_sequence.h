#pragma once

#include "core/map_renderer/sequences/sequence.h"
#include "core/map_renderer/text/texture_mosaic.h"

namespace Vorl_runtimecore::Geometry {
class Multi_path;
}

namespace Vorl_runtimecore::Map_renderer {

// An area sequence holds the triangles of a polygon, over which a tile repeats that keeps its size
// on the screen. It starts out aligned with the screen.
class Area_sequence final : public Sequence {
public:
    // The colour only gives the base alpha.
    Area_sequence(std::shared_ptr<Texture_mosaic> atlas, const Setting& setting, Color_RGBA color);

    Sequence_type type() const override { return Sequence_type::area; }
    HAL::Vertex_attributes_format vertex_attributes_format() const override {
        return HAL::Vertex_attributes_format::area;
    }
    bool nearest_optimizable() const override;

    // Fills by the even-odd rule; the scales stretch the tile. Throws Invalid_argument_exception
    // unless the geometry is an envelope or has paths, and Internal_error_exception if it cannot be
    // cut into triangles.
    void add_fill(const Geometry::Geometry& geometry, const Texture_glyph& glyph, Color_RGBA color,
                  double scale_x = 1, double scale_y = 1);

    // To be called before, for a fill without a pattern: it leaves room at the rings for a line
    // that is their soft edge.
    void leave_room_for_soft_edge();

private:
    bool has_soft_edge_ = false;
};

// Whether the rings run counter-clockwise, against the rule, and the area lies on their left.
bool lies_left_of_rings(const Geometry::Multi_path& paths);

} // namespace Vorl_runtimecore::Map_renderer
