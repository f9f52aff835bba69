#include "core/map_renderer/text/pattern_tiles.h"

#include "core/raster/canvas.h"

namespace Vorl_runtimecore::Map_renderer {

namespace {

// In units of the line's width, but at least 2 pixels.
struct Line_pattern {
    double period;
    bool has_dash; // from 0.5 to 2.5
    std::vector<double> dots;
};

Line_pattern pattern_of(Simple_line_symbol_style style) {
    using enum Simple_line_symbol_style;
    switch (style) {
    case dash:
        return {4, true, {}};
    case dash_dot:
        return {6, true, {4.5}};
    case dash_dot_dot:
        return {8, true, {4.5, 6.5}};
    case dot:
        return {2, false, {0.5}};
    default:
        return {0, false, {}};
    }
}

// Of a tile that is 10 times `ratio` pixels wide.
unsigned hatch_alpha(Simple_fill_symbol_style style, int x, int y, int ratio) {
    const int side = 10 * ratio;
    const auto straight = [=](int place) { return place / (2 * ratio) == 2 ? 255u : 0u; };
    const auto diagonal = [=](int sum) {
        const int distance = std::min(sum % side, side - sum % side);
        return unsigned(std::clamp(224 * ratio + 128 - 256 * distance, 0, 255));
    };
    using enum Simple_fill_symbol_style;
    switch (style) {
    case backward_diagonal:
        return diagonal(x + y + 1);
    case forward_diagonal:
        return diagonal(x - y + side);
    case diagonal_cross:
        return std::max(diagonal(x + y + 1), diagonal(x - y + side));
    case horizontal:
        return straight(y);
    case vertical:
        return straight(x);
    case cross:
        return std::max(straight(x), straight(y));
    case solid:
        return 255;
    case null:
        break;
    }
    return 0;
}

} // namespace

Glyph_image create_line_image(float width, Simple_line_symbol_style style, int halo_size) {
    using Geometry::convert_value;
    constexpr float widest_line = 1024; // the tile of a wider one may take gigabytes
    if (width > widest_line)
        return {};
    if (!(width > 0))
        style = Simple_line_symbol_style::null;
    const double rows = width > 0 ? std::ceil(width) : 1;
    const double unit = std::max(rows, 2.0);
    const Line_pattern pattern = pattern_of(style);
    const double length = pattern.period > 0 ? pattern.period * unit : 2;
    const auto bitmap = Raster::Bitmap::create(convert_value<int>(length),
                                               convert_value<int>(rows + 2 * halo_size + 2));
    if (!bitmap)
        return {};
    const double y = bitmap->height() * 0.5;

    Raster::Canvas canvas(*bitmap);
    Raster::Paint paint{.color = Raster::Color::white(), .anti_alias = true};
    if (style == Simple_line_symbol_style::solid) {
        canvas.draw_rect({0, y - width / 2, length, y + width / 2}, paint);
        return {bitmap, {0, y}};
    }
    for (int row = halo_size + 1; row < bitmap->height() - halo_size - 1; ++row)
        std::ranges::fill(bitmap->row(row), 0x01010101);

    Raster::Path path;
    const auto add_piece = [&](double from, double to) {
        path.move_to({from * unit, y});
        path.line_to({to * unit, y});
    };
    if (pattern.has_dash)
        add_piece(0.5, 2.5);
    for (const double dot : pattern.dots)
        add_piece(dot, dot + (rows >= 2 ? 0.1 : 0.5));
    paint.style = Raster::Paint::Style::stroke;
    paint.cap = Raster::Paint::Cap::round;
    paint.stroke_width = width;
    canvas.draw_path(path, paint);
    return {bitmap, {0, y}};
}

Glyph_image create_fill_image(Simple_fill_symbol_style style, int ratio) {
    using enum Simple_fill_symbol_style;
    if (style < backward_diagonal || style > vertical)
        return {};
    const int side = style == null ? 2 : style == solid ? 16 : 10 * ratio;
    const auto bitmap = Raster::Bitmap::create(side, side);
    for (int y = 0; bitmap && y < side; ++y)
        for (int x = 0; x < side; ++x)
            bitmap->row(y)[x] = hatch_alpha(style, x, y, ratio) * 0x01010101;
    return {bitmap};
}

} // namespace Vorl_runtimecore::Map_renderer
