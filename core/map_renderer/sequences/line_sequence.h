#pragma once

#include "core/map_renderer/sequences/sequence.h"
#include "core/map_renderer/text/texture_mosaic.h"

namespace Vorl_runtimecore::Map_renderer {

// A line sequence holds a band along each segment of some paths, over which a line's tile repeats.
// It keeps its width on the screen, and ends flush with the paths.
class Line_sequence final : public Sequence {
public:
    // The colour only gives the base alpha.
    Line_sequence(std::shared_ptr<Texture_mosaic> atlas, const Setting& setting, Color_RGBA color);

    Sequence_type type() const override { return Sequence_type::line; }
    HAL::Vertex_attributes_format vertex_attributes_format() const override {
        return HAL::Vertex_attributes_format::line;
    }

    // `resolution` is in map units per pixel. Connectors fill the outside of each turn and fit best
    // at that resolution. Throw Invalid_argument_exception unless the geometry is an envelope or
    // has paths.
    void add_lines_with_connectors(const Texture_glyph& glyph, const Geometry::Geometry& geometry,
                                   Color_RGBA color, double resolution) {
        add_lines_(glyph, geometry, color, resolution, true);
    }
    void add_lines_without_connectors(const Texture_glyph& glyph,
                                      const Geometry::Geometry& geometry, Color_RGBA color,
                                      double resolution) {
        add_lines_(glyph, geometry, color, resolution, false);
    }

private:
    class Stroker;

    void add_lines_(const Texture_glyph& glyph, const Geometry::Geometry& geometry,
                    Color_RGBA color, double resolution, bool with_connectors);
};

// An alpha of 1 marks the gaps of a line's tile, so a line's own becomes 2.
constexpr Cim_rasterizer::Color_RGBA tweak_alpha(Cim_rasterizer::Color_RGBA color) {
    return color.alpha == 1 ? color.with_alpha(2) : color;
}

} // namespace Vorl_runtimecore::Map_renderer
