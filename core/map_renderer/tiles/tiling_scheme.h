#pragma once

#include "core/geometry/model/envelope_2d.h"
#include "core/map_renderer/tiles/tile_key.h"
#include "core/map_renderer/view/support.h"

#include <string>

namespace Vorl_runtimecore::Map_renderer {

// What a service or a cache says about its tiles.
struct Tile_grid {
    Spatial_reference_ptr spatial_reference;
    Geometry::Point_2D origin{}; // the top left corner of row 0, column 0
    Geometry::Envelope_2D full_extent;

    // One of each for every level of detail, the coarsest first; map units per pixel.
    std::vector<double> scales;
    std::vector<double> resolutions;

    int dpi = 0;
    int tile_width = 0; // pixels
    int tile_height = 0;
};

// The geometry of a pyramid of tiles. Once it has been filled, any threads may read it.
//
// Levels are named by their index. For one that does not exist, lengths are NaN.
class Tiling_scheme {
public:
    struct Level_of_detail {
        int level;
        double scale;
        double resolution;
        double tile_width_in_map_units;
        double tile_height_in_map_units;
    };

    static std::shared_ptr<Tiling_scheme> create() { return std::make_shared<Tiling_scheme>(); }

    // Appends the grid's levels. False without spatial reference or levels, with over a thousand of
    // these or too few scales, and for a size, dpi or resolution that is not positive; the spatial
    // reference is kept even so.
    bool initialize(const Tile_grid& grid);
    bool is_initialized() const { return initialized_; }

    // Copies everything but `is_initialized`. False for null.
    bool clone_other_tiling_scheme(const std::shared_ptr<const Tiling_scheme>& other);

    // Appends levels that each halve the last. False without any.
    bool ensure_minimum_number_of_lods(std::size_t count);

    const Spatial_reference_ptr& spatial_reference() const { return spatial_reference_; }
    const Geometry::Point_2D& origin() const { return origin_; }
    const Geometry::Envelope_2D& extent() const { return extent_; }
    int tile_width_in_pixels() const { return tile_width_; }
    int tile_height_in_pixels() const { return tile_height_; }
    float dpi() const { return float(dpi_); }
    double tiling_width() const { return extent_.xmax - origin_.x; }

    // For information. An empty format and a negative size are ignored.
    void set_image_format(std::string format);
    const std::string& image_format() const { return image_format_; }
    void set_packet_size(int size);
    int packet_size() const { return packet_size_; }

    int lod_count() const { return int(levels_.size()); }
    double scale(int level) const { return level_(level).scale; }
    double resolution(int level) const { return level_(level).resolution; }
    double resolution_x(int level) const { return resolution(level); }
    double resolution_y(int level) const { return resolution(level); }
    double tile_width_in_map_units(int level) const {
        return level_(level).tile_width_in_map_units;
    }
    double tile_height_in_map_units(int level) const {
        return level_(level).tile_height_in_map_units;
    }

    // The range of views for which the tiles are of use.
    double maximum_map_units_per_pixel() const { return 4 * resolution(0); }
    double minimum_map_units_per_pixel() const { return 0.5 * resolution(lod_count() - 1); }

    // The lower left corner of the tile at its world column; (0, 0) for an unknown level.
    Geometry::Point_2D tile_origin(const Tile_key& key) const;

    Geometry::Envelope_2D query_tile_extent_without_wrap_around(int level, int row,
                                                                int column) const;
    Geometry::Envelope_2D query_tile_extent_without_wrap_around(const Tile_key& key) const {
        return query_tile_extent_without_wrap_around(key.level, key.row, key.column);
    }

    int coordinate_to_column(Geometry::Point_2D point, int level) const;
    int coordinate_to_row(Geometry::Point_2D point, int level) const;

    // A point within half a pixel of a tile's edge goes to the tile that is nearer to the centre.
    int coordinate_to_col_inclined_towards_center(Geometry::Point_2D point, int level,
                                                  int center_column) const;
    int coordinate_to_row_inclined_towards_center(Geometry::Point_2D point, int level,
                                                  int center_row) const;

    // The level nearest to a view's resolution when tiles are shown at `dpi`; where that level's
    // scale passes one of the limits, the first within it. -1 without levels.
    int lod_compute(double units_per_pixel, float dpi, double minimum_scale, double maximum_scale,
                    double inches_per_map_unit) const;

    // The coarsest of the levels that lie the fewest whole factors of e from `scale`.
    int find_nearest_lod_by_scale(double scale) const;

private:
    const Level_of_detail& level_(int level) const;
    int nearest_level_(double resolution) const;
    double columns_from_origin_(Geometry::Point_2D point, int level) const;
    double rows_from_origin_(Geometry::Point_2D point, int level) const;

    int tile_width_ = 0;
    int tile_height_ = 0;
    int dpi_ = 0;
    int packet_size_ = 0;
    std::string image_format_;
    Geometry::Point_2D origin_{Geometry::quiet_nan, Geometry::quiet_nan};
    Geometry::Envelope_2D extent_;
    std::vector<Level_of_detail> levels_;
    Spatial_reference_ptr spatial_reference_;
    bool initialized_ = false;
};

// The floor of a row or column number. It stops short of 2^30 either way, so that two can be added
// or subtracted; NaN gives 0.
int floor_to_tile_index(double value);

// The number of whole world widths from `x` to `target_x`, rounded down.
int frame_offset_for_x(double x, double target_x, double world_width);

// Moves the envelope by that number for its left edge, and returns it.
int normalize_envelope_with_target(Geometry::Envelope_2D& envelope, double target_x,
                                   double world_width);

// Moves the envelope by whole world widths so that it meets `target`, if any do that.
void normalize_to_envelope(const Geometry::Envelope_2D& target, double world_width,
                           Geometry::Envelope_2D& envelope);

} // namespace Vorl_runtimecore::Map_renderer
