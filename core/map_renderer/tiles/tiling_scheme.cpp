/*
 * Converts between map coordinates and the rows and columns of a tile pyramid, and chooses the
 * level for a view. Levels are appended by `initialize` and `ensure_minimum_number_of_lods` or
 * copied from another scheme, and the choice of a level relies on the coarsest coming first.
 * Lookups go through `level_`, whose NaN lengths for an unknown level pass through the arithmetic
 * until `floor_to_tile_index` makes them 0. The functions at the end shift positions by whole
 * world widths.
 */
#include "core/map_renderer/tiles/tiling_scheme.h"

#include "core/map_renderer/view/view_math.h"

#include <algorithm>
#include <cmath>

namespace Vorl_runtimecore::Map_renderer {

using Geometry::Envelope_2D;
using Geometry::Point_2D;

namespace {

// With 256 pixels and tiles = 3.001, the point is 0.256 pixels into tile 3 and goes to 2 if the
// centre is below 3. At 2.999 it is 255.744 pixels into tile 2 and goes to 3 if the centre is
// above 2.
int index_inclined_towards(int center, double tiles, int tile_pixels) {
    double whole;
    const double pixels = std::modf(tiles, &whole) * tile_pixels;
    const int index = floor_to_tile_index(whole);
    if (pixels < 0.5 && index > center)
        return index - 1;
    return pixels > tile_pixels - 0.5 && index < center ? index + 1 : index;
}

} // namespace

bool Tiling_scheme::initialize(const Tile_grid& grid) {
    if (!grid.spatial_reference)
        return false;
    spatial_reference_ = grid.spatial_reference;
    constexpr std::size_t most_levels = 1000; // the store of a service's tiles has a table for each
    // NaN fails the comparison with 0, and infinity fails the second test.
    const auto is_usable = [](double value) { return value > 0 && std::isfinite(value); };
    // All checks come before the first level is appended, so a refused grid leaves the levels as
    // they were. Surplus scales are ignored.
    if (grid.resolutions.empty() || grid.resolutions.size() > most_levels ||
        grid.scales.size() < grid.resolutions.size() || grid.dpi < 1 || grid.tile_width < 1 ||
        grid.tile_height < 1 || !std::ranges::all_of(grid.resolutions, is_usable))
        return false;

    origin_ = grid.origin;
    extent_ = grid.full_extent;
    tile_width_ = grid.tile_width;
    tile_height_ = grid.tile_height;
    dpi_ = grid.dpi;
    for (std::size_t i = 0; i < grid.resolutions.size(); ++i) {
        const double resolution = grid.resolutions[i];
        levels_.push_back({lod_count(), grid.scales[i], resolution, tile_width_ * resolution,
                           tile_height_ * resolution});
    }
    initialized_ = true;
    return true;
}

bool Tiling_scheme::clone_other_tiling_scheme(const std::shared_ptr<const Tiling_scheme>& other) {
    if (!other)
        return false;
    // The assignment overwrites the flag as well, so it is saved here and put back.
    const bool initialized = initialized_;
    *this = *other;
    initialized_ = initialized;
    extent_.normalize();
    return true;
}

bool Tiling_scheme::ensure_minimum_number_of_lods(std::size_t count) {
    if (levels_.empty())
        return false;
    // Resolutions 4, 2, 1 and a count of 5 add 0.5 and 0.25. Size and resolution halve together,
    // so the tiles keep their size in pixels.
    while (levels_.size() < count) {
        const Level_of_detail last = levels_.back();
        levels_.push_back({lod_count(), last.scale / 2, last.resolution / 2,
                           last.tile_width_in_map_units / 2, last.tile_height_in_map_units / 2});
    }
    return true;
}

void Tiling_scheme::set_image_format(std::string format) {
    if (!format.empty())
        image_format_ = std::move(format);
}

void Tiling_scheme::set_packet_size(int size) {
    if (size >= 0)
        packet_size_ = size;
}

const Tiling_scheme::Level_of_detail& Tiling_scheme::level_(int level) const {
    using Geometry::quiet_nan;
    // The level of -1 marks this entry, and `tile_origin` tests for it. Being static, it can be
    // returned by reference.
    static constexpr Level_of_detail none{-1, quiet_nan, quiet_nan, quiet_nan, quiet_nan};
    return level >= 0 && level < lod_count() ? levels_[level] : none;
}

Point_2D Tiling_scheme::tile_origin(const Tile_key& key) const {
    if (level_(key.level).level < 0)
        return {0, 0};
    return query_tile_extent_without_wrap_around(key.level, key.row, key.world_column)
        .query_corner(0);
}

Envelope_2D Tiling_scheme::query_tile_extent_without_wrap_around(int level, int row,
                                                                 int column) const {
    const double width = tile_width_in_map_units(level), height = tile_height_in_map_units(level);
    // y falls as rows grow: with the origin at y = 1000 and a height of 256, row 1 reaches from
    // 488 to 744. Adding 1.0 rather than 1 keeps the largest int from overflowing.
    return {origin_.x + column * width, origin_.y - (row + 1.0) * height,
            origin_.x + (column + 1.0) * width, origin_.y - row * height};
}

double Tiling_scheme::columns_from_origin_(Point_2D point, int level) const {
    return (point.x - origin_.x) / tile_width_in_map_units(level);
}

double Tiling_scheme::rows_from_origin_(Point_2D point, int level) const {
    return (origin_.y - point.y) / tile_height_in_map_units(level);
}

int Tiling_scheme::coordinate_to_column(Point_2D point, int level) const {
    return floor_to_tile_index(columns_from_origin_(point, level));
}

int Tiling_scheme::coordinate_to_row(Point_2D point, int level) const {
    return floor_to_tile_index(rows_from_origin_(point, level));
}

int Tiling_scheme::coordinate_to_col_inclined_towards_center(Point_2D point, int level,
                                                             int center_column) const {
    return index_inclined_towards(center_column, columns_from_origin_(point, level), tile_width_);
}

int Tiling_scheme::coordinate_to_row_inclined_towards_center(Point_2D point, int level,
                                                             int center_row) const {
    return index_inclined_towards(center_row, rows_from_origin_(point, level), tile_height_);
}

int Tiling_scheme::nearest_level_(double wanted) const {
    int level = lod_count() - 1;
    // Walks from the finest level to the first that is coarser than wanted or equal within the
    // tolerance; level 0 stands if none is.
    while (level > 0 &&
           !(resolution(level) > wanted || std::abs(resolution(level) - wanted) < 1e-6))
        --level;
    // Measures how far the wanted value lies towards the next finer level. For resolutions 4, 2, 1
    // and 1.4 wanted, level 1 gives 0.6, so level 2 is nearer; 1.6 gives 0.4 and stays at level 1.
    const double way = (resolution(level) - wanted) / (resolution(level) - resolution(level + 1));
    return way > 0.5 ? level + 1 : level; // NaN behind the last level
}

int Tiling_scheme::lod_compute(double units_per_pixel, float dpi, double minimum_scale,
                               double maximum_scale, double inches_per_map_unit) const {
    if (levels_.empty())
        return -1;
    // Converts the view's resolution to that of a tile pixel: if `pixels_per_inch()` is 192 and
    // `dpi` 96, 1.5 units become 3 and a coarser level is chosen.
    int level = nearest_level_(units_per_pixel * (pixels_per_inch() / dpi));

    const double scale_per_resolution = dpi * inches_per_map_unit;
    const double level_scale = resolution(level) * scale_per_resolution;
    // The level is too detailed. The loop runs on to the last match, the finest level still
    // allowed: a limit of 1.5 with resolutions 4, 2, 1 gives level 1. If none matches, the level
    // stays. A limit of 0 is off.
    if (maximum_scale > 0 && maximum_scale > level_scale) {
        const double limit = maximum_scale / scale_per_resolution;
        for (const Level_of_detail& lod : levels_) {
            if (lod.resolution > limit || are_nearly_equal(lod.resolution, limit))
                level = lod.level;
        }
    }
    // The level is too coarse. Here the first match counts, the coarsest level allowed: a limit of
    // 3 with the same resolutions also gives level 1.
    if (minimum_scale > 0 && level_scale > minimum_scale) {
        const double limit = minimum_scale / scale_per_resolution;
        for (const Level_of_detail& lod : levels_) {
            if (lod.resolution < limit || are_nearly_equal(lod.resolution, limit))
                return lod.level;
        }
    }
    return level;
}

int Tiling_scheme::find_nearest_lod_by_scale(double scale) const {
    const auto distance = [&](const Level_of_detail& lod) {
        // Dropping the fraction creates ties, of which `min_element` takes the first. For scales
        // 4000, 2000, 1000 and 1000 wanted, the distances are 1, 0, 0 and the result is 1. Without
        // levels it is 0.
        return std::trunc(std::abs(std::log(lod.scale) - std::log(scale)));
    };
    return int(std::ranges::min_element(levels_, {}, distance) - levels_.begin());
}

int floor_to_tile_index(double value) {
    constexpr double limit = (1 << 30) - 2;
    // NaN and values out of range must be dealt with before the cast, which is undefined for them.
    return std::isnan(value) ? 0 : int(std::clamp(std::floor(value), -limit, limit));
}

int frame_offset_for_x(double x, double target_x, double world_width) {
    // Without the first test, a target that rounding puts a hair below `x` would give -1 instead
    // of 0.
    return are_nearly_equal(x, target_x) ? 0 : floor_to_tile_index((target_x - x) / world_width);
}

// Because the number is rounded down, the left edge ends at the target or less than one world
// width before it: -170 moves to 190 for a target of 200 and a width of 360.
int normalize_envelope_with_target(Envelope_2D& envelope, double target_x, double world_width) {
    const int offset = frame_offset_for_x(envelope.xmin, target_x, world_width);
    envelope.move(offset * world_width, 0);
    return offset;
}

void normalize_to_envelope(const Envelope_2D& target, double world_width, Envelope_2D& envelope) {
    normalize_envelope_with_target(envelope, target.xmin, world_width);
    // The envelope now starts at or before the target, so only the next position can meet it if
    // this one does not. At 190 to 195 it misses a target from 200 to 560, but at 550 to 555 it
    // meets it. If neither does, the first position stays.
    Envelope_2D next = envelope;
    next.move(world_width, 0);
    if (!envelope.is_intersecting(target) && next.is_intersecting(target))
        envelope = next;
}

} // namespace Vorl_runtimecore::Map_renderer
