#pragma once

#include "core/map_renderer/layers/drawable.h"
#include "core/map_renderer/tiles/tiling_scheme.h"

namespace Vorl_runtimecore::Map_renderer {

// Which tiles one frame shows, and where. It never changes once it is made.
//
// When the world wraps around, each repetition has `world_column_count` columns of its own. The
// edge of the world need not be an edge of tiles: then those on both sides of it overlap.
class Tile_render_properties final : public Drawable::Render_properties {
public:
    // For a view at `level`, or at a coarser one if that would take thousands of tiles, with a
    // margin of one tile. Null if the scheme has no such level.
    static std::shared_ptr<Tile_render_properties>
    create(const std::shared_ptr<const Tiling_scheme>& scheme, const Display_properties& display,
           int level);

    // Of a coarser level, of which so few tiles fill the view of `frame` and as much around it that
    // they are there long before its own. Null if there is none.
    static std::shared_ptr<Tile_render_properties>
    create_coarse(const Tile_render_properties& frame);

    // For `extent`, as far as it has data. A world that does not wrap has the width 0.
    Tile_render_properties(std::shared_ptr<const Tiling_scheme> scheme,
                           const Geometry::Envelope_2D& extent, int level, double world_width);

    bool wrap_around() const { return world_width_ > 0; }
    double world_width() const { return world_width_; }

    bool contains(const Tile_key& key) const {
        return key.level == level && key.row >= row_min && key.row <= row_max &&
               key.column >= column_min && key.column <= column_max;
    }

    // Whether the frame contains the tile, or one for which it stands in.
    bool is_tile_key_valid(const Tile_key& key) const;

    // All that the frame needs: in rings from the centre outwards, each from its top left corner.
    std::vector<Tile_key> keys_from_center() const;

    bool has_same_tiles_as(const Tile_render_properties& other) const;

    // These two take keys of any level.
    Geometry::Envelope_2D tile_extent(const Tile_key& key) const;

    // The tiles of the next coarser level that cover this one, in the same repetition of the world.
    // None at level 0, and for a tile that reaches beyond the data.
    std::vector<Tile_key> coarser_keys(const Tile_key& key) const;

    Geometry::Envelope_2D envelope;
    Geometry::Envelope_2D view; // without the margin
    int level;
    int column_min = 0; // all four included
    int column_max = -1;
    int row_min = 0;
    int row_max = -1;
    double units_per_pixel = 0; // of the view
    bool too_coarse = false;    // the view is too far out for any tiles

private:
    struct World_columns {
        int first = 0;
        int count = 1;
    };

    World_columns world_columns_(int of_level) const;
    int column_at_(double x) const;
    int repetition_of_(const Tile_key& key) const;
    Tile_key key_at_(int row, int column) const;
    bool has_data_(const Tile_key& key) const;

    std::shared_ptr<const Tiling_scheme> scheme_;
    double world_width_;
};

using Tile_frame_ptr = std::shared_ptr<const Tile_render_properties>;

} // namespace Vorl_runtimecore::Map_renderer
