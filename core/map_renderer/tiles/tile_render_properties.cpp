/*
 * Works out which rows and columns of tiles cover a view and lists them as keys. `create` settles
 * the level and adds the margin, the constructor clips the extent to the data and derives the
 * index range, and `keys_from_center` turns that range into keys, leaving out those that
 * `has_data_` rejects. In a wrapping world a key's column is its world column plus the repetition
 * times the number of columns of its level. `key_at_`, `repetition_of_` and `column_at_` all rest
 * on this and must change together.
 */
#include "core/map_renderer/tiles/tile_render_properties.h"

#include "core/map_renderer/view/view_math.h"

#include <algorithm>

namespace Vorl_runtimecore::Map_renderer {

using Geometry::Envelope_2D;

std::shared_ptr<Tile_render_properties>
Tile_render_properties::create(const std::shared_ptr<const Tiling_scheme>& scheme,
                               const Display_properties& display, int level) {
    // Several times what the largest screens take. A grid with a great step between two levels, or
    // with an absurd dpi, would ask for millions.
    constexpr double max_tile_count = 4096;

    if (level < 0 || level >= scheme->lod_count())
        return nullptr;
    const Envelope_2D view = display.visible_bounds();
    const double world_width = display.is_wrap_around() ? display.world_width() : 0;
    // Goes one level coarser as long as the estimate is too high. Level 0 is accepted whatever its
    // estimate, which ends the loop, but is then marked too coarse and yields no keys.
    for (;; --level) {
        const double width = scheme->tile_width_in_map_units(level);
        const double height = scheme->tile_height_in_map_units(level);
        const auto frame = std::make_shared<Tile_render_properties>(
            scheme, view.get_inflated(width, height), level, world_width);
        // Each repetition of the world has a column of its own, however wide the tiles are.
        const double step = world_width > 0 ? std::min(width, world_width) : width;
        // One is added because a span can touch one tile more than it is wide: 1024 units over
        // tiles of 256 can meet 5 columns.
        const double columns = frame->envelope.get_width() / step + 1;
        const double rows = frame->envelope.get_height() / height + 1;
        const bool too_many = columns * rows > max_tile_count;
        if (too_many && level > 0)
            continue;
        // The constructor has set this to the inflated extent; the frame must carry the view
        // without its margin.
        frame->view = view;
        frame->units_per_pixel = display.units_per_pixel();
        frame->too_coarse =
            too_many || display.units_per_pixel() > scheme->maximum_map_units_per_pixel();
        return frame;
    }
}

std::shared_ptr<Tile_render_properties>
Tile_render_properties::create_coarse(const Tile_render_properties& frame) {
    constexpr std::size_t few = 4;

    if (frame.too_coarse)
        return nullptr;
    const Envelope_2D around =
        frame.view.get_inflated(frame.view.get_width() / 2, frame.view.get_height() / 2);
    // The first level with at most four keys wins. Level 0 is taken even with more, so a frame
    // above level 0 gets a result.
    for (int level = frame.level - 1; level >= 0; --level) {
        const auto coarse = std::make_shared<Tile_render_properties>(frame.scheme_, around, level,
                                                                     frame.world_width_);
        coarse->units_per_pixel = frame.units_per_pixel;
        if (level == 0 || coarse->keys_from_center().size() <= few)
            return coarse;
    }
    // Reached only if the loop did not run, because the frame is already at level 0.
    return nullptr;
}

Tile_render_properties::Tile_render_properties(std::shared_ptr<const Tiling_scheme> scheme,
                                               const Envelope_2D& extent, int level,
                                               double world_width)
    : envelope(extent), view(extent), level(level), scheme_(std::move(scheme)),
      world_width_(world_width) {
    if (Envelope_2D data = scheme_->extent(); !data.is_empty()) {
        if (wrap_around()) { // the data comes again in each repetition; see has_data_
            data.xmin = envelope.xmin;
            data.xmax = envelope.xmax;
        }
        // An empty envelope leaves the ranges at their defaults of 0 to -1, in which `contains`
        // and the loops over rows and columns find nothing.
        if (!envelope.intersect(data))
            envelope.set_empty();
    }
    if (envelope.is_empty())
        return;

    // Half a pixel inwards, so that an edge on the boundary of a tile does not pull in the next.
    const double half_pixel = scheme_->resolution(level) / 2;
    // With tiles of 256 units from x = 0 and a resolution of 1, an envelope from 256 to 512 gives
    // 256.5 and 511.5, both in column 1. Without the half pixel, 512 would add column 2.
    column_min = column_at_(envelope.xmin + half_pixel);
    if (!wrap_around())
        column_min = std::max(column_min, 0);
    // An envelope narrower than a pixel would swap the two ends; the lower bound keeps at least
    // one column.
    column_max = std::max(column_at_(envelope.xmax - half_pixel), column_min);
    // Rows count downwards, so the top edge gives the lowest row.
    row_min = std::max(scheme_->coordinate_to_row({0, envelope.ymax - half_pixel}, level), 0);
    row_max = std::max(scheme_->coordinate_to_row({0, envelope.ymin + half_pixel}, level), row_min);
}

// Takes the world as centred on x = 0. At a width of 360, a resolution of 1, tiles of 100 units
// and an origin at -180, the edges -179.5 and 179.5 fall into columns 0 and 3, so count is 4.
// Those tiles span 400 units, hence the overlap between repetitions.
Tile_render_properties::World_columns Tile_render_properties::world_columns_(int of_level) const {
    const double edge = (world_width_ - scheme_->resolution(of_level)) / 2;
    const int first = std::max(scheme_->coordinate_to_column({-edge, 0}, of_level), 0);
    const int last = std::max(scheme_->coordinate_to_column({edge, 0}, of_level), first);
    return {first, last - first + 1};
}

int Tile_render_properties::column_at_(double x) const {
    if (!wrap_around())
        return scheme_->coordinate_to_column({x, 0}, level);
    const auto [first, count] = world_columns_(level);
    const double repetition = world_index_of(x, world_width_);
    const int column = scheme_->coordinate_to_column({x - repetition * world_width_, 0}, level);
    // The clamp keeps rounding at the world's edge from reaching a column of the neighbouring
    // repetition. With four columns, world column 0 of repetition 1 becomes column 4. The sum is a
    // double, so it cannot overflow before it is limited.
    return floor_to_tile_index(std::clamp(column, first, first + count - 1) + repetition * count);
}

// The difference is a multiple of the count for keys made by `key_at_`, so the division is exact:
// with four columns, column -3 has world column 1 and lies in repetition -1.
int Tile_render_properties::repetition_of_(const Tile_key& key) const {
    return wrap_around() ? (key.column - key.world_column) / world_columns_(key.level).count : 0;
}

Tile_key Tile_render_properties::key_at_(int row, int column) const {
    if (!wrap_around())
        return {level, row, column, column};
    const auto [first, count] = world_columns_(level);
    // The remainder in C++ takes the sign of the dividend; adding the count and reducing again
    // brings column -3 of four to 1 instead of -3.
    return {level, row, column, first + ((column - first) % count + count) % count};
}

Envelope_2D Tile_render_properties::tile_extent(const Tile_key& key) const {
    auto extent =
        scheme_->query_tile_extent_without_wrap_around(key.level, key.row, key.world_column);
    extent.move(repetition_of_(key) * world_width_, 0);
    return extent;
}

bool Tile_render_properties::has_data_(const Tile_key& key) const {
    const Envelope_2D& data = scheme_->extent();
    // The constructor does not clip x in a wrapping world, so gaps between the repeated data are
    // found here, tile by tile. Data as wide as the world, to within a millionth, has no gaps.
    if (wrap_around() && !data.is_empty() && data.get_width() < world_width_ * (1 - 1e-6)) {
        const Envelope_2D tile =
            scheme_->query_tile_extent_without_wrap_around(key.level, key.row, key.world_column);
        const double half_pixel = scheme_->resolution(level) / 2;
        if (tile.xmax < data.xmin + half_pixel || tile.xmin > data.xmax - half_pixel)
            return false;
    }
    // Clamping leaves row 0 in the range even if the envelope lies wholly above it; this test
    // removes such tiles.
    return tile_extent(key).is_intersecting(envelope);
}

bool Tile_render_properties::is_tile_key_valid(const Tile_key& key) const {
    return contains(key) ||
           key.any_sub_key([this](const Tile_key& sub_key) { return contains(sub_key); });
}

std::vector<Tile_key> Tile_render_properties::keys_from_center() const {
    std::vector<Tile_key> keys;
    for (int row = row_min; row <= row_max && !too_coarse; ++row) {
        for (int column = column_min; column <= column_max; ++column) {
            if (Tile_key key = key_at_(row, column); has_data_(key))
                keys.push_back(std::move(key));
        }
    }
    // The innermost ring is one or two tiles wide and high.
    const auto from_middle = [](std::int64_t index, int first, int last) {
        // For indices 3 to 6 the distances are 1, 0, 0, 1, and for 3 to 5 they are 1, 0, 1.
        return std::abs(2 * index - first - last) / 2;
    };
    // The larger of the two distances makes the rings rectangular, and the stable sort keeps the
    // order by row and column within each.
    std::ranges::stable_sort(keys, {}, [&](const Tile_key& key) {
        return std::max(from_middle(key.row, row_min, row_max),
                        from_middle(key.column, column_min, column_max));
    });
    return keys;
}

// Envelope and view are left out, so a small pan within the same tiles compares as equal.
bool Tile_render_properties::has_same_tiles_as(const Tile_render_properties& other) const {
    const auto numbers = [](const Tile_render_properties& f) {
        return std::tie(f.level, f.column_min, f.column_max, f.row_min, f.row_max, f.too_coarse,
                        f.world_width_);
    };
    return numbers(*this) == numbers(other);
}

std::vector<Tile_key> Tile_render_properties::coarser_keys(const Tile_key& key) const {
    const Envelope_2D tile =
        scheme_->query_tile_extent_without_wrap_around(key.level, key.row, key.world_column);
    // A thousandth of a pixel of tolerance, so that a tile flush with the edge of the data is not
    // refused for rounding.
    const double rounding = scheme_->resolution(key.level) * 1e-3;
    if (key.level < 1 || !scheme_->extent().get_inflated(rounding, rounding).contains(tile))
        return {};

    const int coarser = key.level - 1;
    // The corners are moved slightly inwards, or an edge shared with a neighbouring coarser tile
    // would bring that one in too.
    const double dx = scheme_->tile_width_in_map_units(coarser) * 1e-4;
    const double dy = scheme_->tile_height_in_map_units(coarser) * 1e-4;
    // The count differs between levels. With 8 columns here and 4 at the coarser level, column 9
    // is in repetition 1, so the shift is 4 and not 8. The factor 1.0 makes the product a double,
    // which cannot overflow an int.
    const double shift =
        wrap_around() ? 1.0 * repetition_of_(key) * world_columns_(coarser).count : 0;
    std::vector<Tile_key> keys;
    // Four corners are enough as long as the coarser tiles are no smaller than this one. Where
    // each level halves the last on the same grid, all four usually give one key.
    for (const double y : {tile.ymax - dy, tile.ymin + dy}) {
        for (const double x : {tile.xmin + dx, tile.xmax - dx}) {
            const int column = scheme_->coordinate_to_column({x, y}, coarser);
            const Tile_key corner{coarser, scheme_->coordinate_to_row({x, y}, coarser),
                                  floor_to_tile_index(column + shift), column};
            if (std::ranges::find(keys, corner) == keys.end())
                keys.push_back(corner);
        }
    }
    return keys;
}

} // namespace Vorl_runtimecore::Map_renderer
