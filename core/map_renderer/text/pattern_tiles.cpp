#include "core/map_renderer/text/pattern_tiles.h"

#include "core/map_renderer/view/support.h"
#include "core/raster/bitmap.h"

#include <array>

namespace Vorl_runtimecore::Map_renderer {

namespace {

// In units of the line's width, from the middle of one dash to that of the next.
struct Line_pattern {
    double period;
    std::vector<Line_dash> dashes;
};

Line_pattern pattern_of(Simple_line_symbol_style style) {
    const Line_style row = line_style_of(style);
    const double first_middle = row.dashes.empty() ? 0 : row.dashes.front().dash / 2;
    Line_pattern pattern{0, {}};
    for (const auto [dash, space] : row.dashes) {
        const double start = pattern.period - first_middle;
        pattern.dashes.push_back({start, start + dash});
        pattern.period += dash + space;
    }
    return pattern;
}

double pattern_unit(double width) {
    return dash_unit_of(width, pixels_per_coarse_pixel());
}

constexpr float widest_line = 1024;  // the tile of a wider one may take gigabytes
constexpr double most_rows = 4096;   // no GPU need hold more, with the glow
constexpr int most_texels = 1 << 22; // a longer period has less detail

// So close to each other that nobody sees the ends of dashes to be out of round. A path shorter
// than one and a half periods has one, which may be much shorter; if it is far too short, it has no
// gaps.
constexpr std::array stretches{0.0,  0.12, 0.17, 0.24, 0.33, 0.42, 0.5,  0.56, 0.63, 0.69, 0.75,
                               0.81, 0.87, 0.93, 1.0,  1.07, 1.14, 1.22, 1.31, 1.4,  1.48};
constexpr double shortest_with_gaps = 0.1;

// `beyond_at` gets a tile's number and a place along its period. It says how far beyond the end of
// the nearest dash that place is, in pixels: below 0 within one.
template <class Beyond_at>
Glyph_image create_tiles(double period, double width, int halo_size, int count,
                         Cim_rasterizer::Cap_type cap, Beyond_at beyond_at) {
    using Cim_rasterizer::Cap_type;
    using Geometry::convert_value;

    // Thin lines need more texels than pixels, or they would blur. Those of wide ones are as large
    // as it takes for all tiles to fit, each with an empty row on either side.
    const double height = std::ceil(width) + 2 * halo_size;
    const double room = std::floor(most_rows / (2 * count));
    const int density = std::clamp(int(std::min(32 / width, room / (height + 2))), 1, 4);
    const double stretch = std::max(height / (room - 2), 1.0);
    const int rows = convert_value<int>((height / stretch + 2) * density + 0.5);
    const double narrowing = std::max(stretch / stretches.back(), 1.0); // paths widen them again
    const int columns = std::min(convert_value<int>(period * density / narrowing + 0.5),
                                 most_texels / std::max(rows * count, 1));
    const auto bitmap = Raster::Bitmap::create(std::max(columns, 2), rows * count);
    if (!bitmap)
        return {};
    const Raster::Point middle{0, rows * 0.5};
    const double radius = width / 2;
    const double reach = cap == Cap_type::square ? radius : 0;
    std::vector<double> beyond(bitmap->width());
    for (int row = 0; row < bitmap->height(); ++row) {
        if (row % rows == 0)
            for (int column = 0; column < bitmap->width(); ++column)
                beyond[column] = beyond_at(row / rows, (column + 0.5) / bitmap->width() * period);
        const double y = std::abs(row % rows + 0.5 - middle.y) * stretch / density;
        if (y >= radius + 0.5 * stretch)
            continue;
        const unsigned least = y <= radius ? 1 : 0;
        for (int column = 0; column < bitmap->width(); ++column) {
            const double past = std::max(beyond[column], 0.0);
            const double depth = cap == Cap_type::round
                                     ? radius - std::sqrt(past * past + y * y)
                                     : std::min(reach - beyond[column], radius - y);
            const double covered = std::clamp(depth / stretch + 0.5, 0.0, 1.0);
            bitmap->row(row)[column] = std::max(unsigned(covered * 255 + 0.5), least) * 0x01010101;
        }
    }
    return {bitmap, middle, Geometry::Point_2D{period, width}, density, count, {stretch, stretch}};
}

// Of a tile that stands for 7.5 points. The lines are a point wide, as on a canvas.
unsigned hatch_alpha(Hatch_lines hatch, int x, int y, int side) {
    if (hatch == Hatch_lines())
        return 0;
    const double right = x + 0.5 - side / 2.0, up = side / 2.0 - (y + 0.5); // from the middle
    const double distance = std::abs(std::remainder(hatch.across * right + hatch.up * up, side)) /
                            std::hypot(hatch.across, hatch.up);
    return unsigned(255 * std::clamp(side / 15.0 + 0.5 - distance, 0.0, 1.0) + 0.5);
}

} // namespace

Stretched_tile Stretched_tile::nearest_to(double stretch, int tile_count) {
    if (tile_count == 1)
        return {0, 1};
    if (stretch < shortest_with_gaps)
        return {0, 0};
    const auto nearest =
        std::min_element(stretches.begin() + 1, stretches.end(), [=](double a, double b) {
            return std::abs(a - stretch) < std::abs(b - stretch);
        });
    return {int(nearest - stretches.begin()), *nearest};
}

Glyph_image create_line_image(float width, Simple_line_symbol_style style, int halo_size) {
    if (width > widest_line)
        return {};
    if (!(width > 0))
        style = Simple_line_symbol_style::Null;
    if (const std::vector<Line_dash> dashes = dashes_of_line(width, style); !dashes.empty())
        return create_dashed_image(width, pattern_of(style).period * pattern_unit(width), dashes,
                                   simple_line_cap, halo_size);
    const bool is_null = style == Simple_line_symbol_style::Null;
    return create_tiles(2, std::max(double(width), 1.0), halo_size, 1, simple_line_cap,
                        [=](int, double) { return is_null ? INFINITY : -INFINITY; });
}

Glyph_image create_dashed_image(double width, double period, std::span<const Line_dash> dashes,
                                Cim_rasterizer::Cap_type cap, int halo_size) {
    if (!(width <= widest_line && period > 0) || dashes.empty())
        return {};
    const int tile_count = cap == Cim_rasterizer::Cap_type::butt ? 1 : int(stretches.size());
    const double start = dashes.front().from;
    const auto beyond_at = [&](int tile, double x) -> double {
        const double stretch = tile_count > 1 ? stretches[std::size_t(tile)] : 1;
        if (stretch == 0)
            return -INFINITY;
        const auto beyond = [&](const Line_dash& dash) {
            const double from_middle =
                std::abs(std::remainder(x - (dash.from + dash.to) / 2, period));
            return (from_middle - (dash.to - dash.from) / 2) * stretch;
        };
        const double place = x - std::floor((x - start) / period) * period;
        const auto next = std::ranges::upper_bound(dashes, place, {}, &Line_dash::from);
        return std::min(beyond(next == dashes.begin() ? dashes.back() : *std::prev(next)),
                        beyond(next == dashes.end() ? dashes.front() : *next));
    };
    return create_tiles(period, std::max(width, 1.0), halo_size, tile_count, cap, beyond_at);
}

std::vector<Line_dash> dashes_of_line(float width, Simple_line_symbol_style style) {
    std::vector<Line_dash> dashes = pattern_of(style).dashes;
    for (Line_dash& dash : dashes)
        dash = {dash.from * pattern_unit(width), dash.to * pattern_unit(width)};
    return dashes;
}

Glyph_image create_fill_image(Simple_fill_symbol_style style, int hatch_side) {
    using enum Simple_fill_symbol_style;
    const Fill_style row = fill_style_of(style);
    if (row.name.empty())
        return {};
    const int side = style == Null ? 2 : style == Solid ? 16 : hatch_side;
    const auto bitmap = Raster::Bitmap::create(side, side);
    for (int y = 0; bitmap && y < side; ++y)
        for (int x = 0; x < side; ++x) {
            unsigned alpha = style == Solid ? 255 : 0;
            for (const Hatch_lines& hatch : row.hatch)
                alpha = std::max(alpha, hatch_alpha(hatch, x, y, side));
            bitmap->row(y)[x] = alpha * 0x01010101;
        }
    return {bitmap};
}

} // namespace Vorl_runtimecore::Map_renderer
