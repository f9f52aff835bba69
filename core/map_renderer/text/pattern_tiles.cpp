#include "core/map_renderer/text/pattern_tiles.h"

#include "core/map_renderer/view/support.h"
#include "core/raster/bitmap.h"

namespace Vorl_runtimecore::Map_renderer {

namespace {

// In units of the line's width, from the middle of one dash to that of the next.
struct Line_pattern {
    double period;
    std::vector<Line_dash> dashes;
};

Line_pattern pattern_of(Simple_line_symbol_style style) {
    using enum Simple_line_symbol_style;
    switch (style) {
    case dash:
        return {4, {{-1, 1}}};
    case dash_dot:
        return {6, {{-1, 1}, {3, 3}}};
    case dash_dot_dot:
        return {8, {{-1, 1}, {3, 3}, {5, 5}}};
    case dot:
        return {2, {{0, 0}}};
    default:
        return {0, {}};
    }
}

// The dashes of the thinnest lines would run together. Those are a pixel wide at a ratio of 1, and
// look alike at every other one.
double pattern_unit(double width) {
    constexpr double rounding = 0.1; // of widths
    const double thinnest = pixels_per_inch() / 96.0;
    return width > thinnest + rounding ? width : 2 * thinnest;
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

Glyph_image create_line_image(float width, Simple_line_symbol_style style, int halo_size) {
    using Geometry::convert_value;
    constexpr float widest_line = 1024; // the tile of a wider one may take gigabytes
    if (width > widest_line)
        return {};
    if (!(width > 0))
        style = Simple_line_symbol_style::null;
    const double drawn_width = std::max(double(width), 1.0);
    const double period = pattern_of(style).period * pattern_unit(width);
    const std::vector<Line_dash> dashes = dashes_of_line(width, style);

    // Thin lines need more texels than pixels, or they would blur.
    const int density = std::clamp(int(32 / drawn_width), 1, 4);
    const auto bitmap = Raster::Bitmap::create(
        period > 0 ? convert_value<int>(period * density + 0.5) : 2,
        convert_value<int>((std::ceil(drawn_width) + 2 * halo_size + 2) * density));
    if (!bitmap)
        return {};
    const Raster::Point middle{0, bitmap->height() * 0.5};

    const auto alpha_at = [&](double x, double y) {
        double distance = dashes.empty() ? y : INFINITY;
        for (const auto& [from, to] : dashes) {
            const double from_middle = std::abs(std::remainder(x - (from + to) / 2, period));
            distance =
                std::min(distance, std::hypot(std::max(from_middle - (to - from) / 2, 0.0), y));
        }
        const double covered = style == Simple_line_symbol_style::null
                                   ? 0
                                   : std::clamp(drawn_width / 2 + 0.5 - distance, 0.0, 1.0);
        return std::max(unsigned(covered * 255 + 0.5), y <= drawn_width / 2 ? 1u : 0u);
    };
    for (int row = 0; row < bitmap->height(); ++row)
        for (int column = 0; column < bitmap->width(); ++column)
            bitmap->row(row)[column] = alpha_at((column + 0.5) / bitmap->width() * period,
                                                std::abs(row + 0.5 - middle.y) / density) *
                                       0x01010101;
    return {bitmap, middle, Geometry::Point_2D{period > 0 ? period : 2, drawn_width}, density};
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
    const int side = style == null ? 2 : style == solid ? 16 : hatch_side;
    const auto bitmap = Raster::Bitmap::create(side, side);
    for (int y = 0; bitmap && y < side; ++y)
        for (int x = 0; x < side; ++x) {
            unsigned alpha = style == solid ? 255 : 0;
            for (const Hatch_lines& hatch : row.hatch)
                alpha = std::max(alpha, hatch_alpha(hatch, x, y, side));
            bitmap->row(y)[x] = alpha * 0x01010101;
        }
    return {bitmap};
}

} // namespace Vorl_runtimecore::Map_renderer
