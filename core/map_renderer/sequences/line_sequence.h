#pragma once

#include "core/cim_rasterizer/model/types.h"
#include "core/map_renderer/sequences/sequence.h"
#include "core/map_renderer/text/pattern_tiles.h"

namespace Vorl_runtimecore::Map_renderer {

// How a line lies about its path.
struct Line_shape {
    // In pixels. If it is 0, the line is as wide as its tile and ends flush.
    double width = 0;

    Cim_rasterizer::Cap_type cap = Cim_rasterizer::Cap_type::round;
    Cim_rasterizer::Join_type join = Cim_rasterizer::Join_type::round;
    bool has_glow = false;           // needs room for the glow of selection
    std::vector<Line_dash> dashes{}; // of its tile; none for a solid line
    bool fits_whole_tiles = false;   // the tile stretches, so that a path ends where a tile does

    // The line is the soft edge of an area that lies just below it and is `soft_edge_inset`
    // smaller: from there it fades out until as far beyond the path.
    bool is_soft_edge = false;
};

// A line sequence holds a band along each segment of some paths, over which a line's tile repeats,
// with joins and caps. All of it keeps its size on the screen.
class Line_sequence final : public Sequence {
public:
    // The colour only gives the base alpha.
    Line_sequence(std::shared_ptr<Texture_mosaic> atlas, const Setting& setting, Color_RGBA color);

    Sequence_type type() const override { return Sequence_type::line; }
    HAL::Vertex_attributes_format vertex_attributes_format() const override {
        return HAL::Vertex_attributes_format::line;
    }

    // `resolution` is in map units per pixel. At that one the inner sides of turns meet best, and
    // tiles fit. Throws Invalid_argument_exception unless the geometry is an envelope or has paths.
    void add_lines_with_connectors(const Texture_glyph& glyph, const Geometry::Geometry& geometry,
                                   Color_RGBA color, double resolution, const Line_shape& shape);

private:
    // A place along the line is a distance on the map, which the tile's coordinate holds, and some
    // pixels. These stay as they are in a zoom, so they come apart: in steps of a 512th of a tile,
    // each of which adds 2 to the other coordinate.
    static double fold_in(double tiles, double v) {
        return v + 2 * std::round(std::clamp(tiles, -4.0, 4.0) * 512);
    }

    class Stroker;
};

// An alpha of 1 marks the gaps of a line's tile, so a line's own becomes 2.
constexpr Cim_rasterizer::Color_RGBA tweak_alpha(Cim_rasterizer::Color_RGBA color) {
    return color.alpha == 1 ? color.with_alpha(2) : color;
}

} // namespace Vorl_runtimecore::Map_renderer
