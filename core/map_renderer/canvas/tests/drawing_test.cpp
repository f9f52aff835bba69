/*
 * Draws symbols into small bitmaps and checks the resulting pixels, against SVG renderings,
 * against a second drawing of the same thing, or against expected positions and colours. Most
 * tests go through Sheet: it turns a symbol into a list of internal symbols, hands that list and a
 * shape to a Canvas_draw_helper, and gives out the bitmap once the helper has finished. The bitmap
 * is then reduced to a count of differing pixels, a bounding box or single pixel values. The
 * swatch and picking tests bypass Sheet and question the symbols and Pick_helper directly. The SVG
 * comparison needs the rsvg-convert program on the path.
 */
#include "core/cim_rasterizer/model/symbol.h"
#include "core/common/pplx_extensions.h"
#include "core/hal/image_argb_32.h"
#include "core/map_renderer/canvas/canvas_draw_helper.h"
#include "core/map_renderer/canvas/pick_helper.h"
#include "core/map_renderer/canvas/tests/test_canvas.h"
#include "core/map_renderer/symbols/cim_symbol.h"
#include "core/map_renderer/symbols/picture_symbols.h"
#include "core/map_renderer/symbols/text_symbol.h"
#include "testing/temporary_folder.h"

#include <gtest/gtest.h>

#include <fstream>
#include <random>

namespace Vorl_runtimecore::Map_renderer {
namespace {

namespace Cim = Cim_rasterizer;
using Line_style = Simple_line_symbol_style;
using Marker_style = Simple_marker_symbol_style;
using Fill_style = Simple_fill_symbol_style;

constexpr Color_RGBA ink = Color_RGBA::black();
// Differs from the plain ink so that a fill or a glow can be told from an outline or a marker by
// its red channel.
constexpr Color_RGBA red_ink{255, 0, 0, 255};

// A picture with `scale` pixels to the point and to the map unit, its middle at `center`.
struct Sheet {
    // The helper is built on the bitmap, so the bitmap has to be declared, and thereby
    // constructed, before it.
    explicit Sheet(int size, double scale, Geometry::Point_2D center = {})
        : bitmap(Raster::Bitmap::create(size, size)), helper(*bitmap, true) {
        // The negative second factor makes y grow upwards on the map while rows grow downwards in
        // the bitmap: with size 200 and scale 2, the map point (12, 6) from the centre falls on
        // pixel position (124, 88).
        helper.set_device_scale(scale, -scale);
        helper.set_device_anchor(size / 2, size / 2);
        helper.set_world_anchor(center);
    }

    // Calls can be chained, and their order is the order in which the shapes reach the helper,
    // which several tests depend on. The angle goes to the symbol when it lists its parts, not to
    // the helper.
    Sheet& draw(const Symbol_ptr& symbol, const Shape_ptr& shape, float angle = 0) {
        Cim_symbol_list symbols;
        symbol->push_symbols(symbols, angle, Symbol::Internal_symbol_use_case::drawing);
        helper.draw_symbols(symbols, shape);
        return *this;
    }

    // Has to come after the last draw and before any pixel is read. The reference points into the
    // bitmap this Sheet shares, so with a temporary Sheet it may be used only within the same full
    // expression.
    const Raster::Bitmap& finish() {
        helper.finish();
        return *bitmap;
    }

    std::shared_ptr<Raster::Bitmap> bitmap;
    Canvas_draw_helper helper;
};

// The number of pixels in which some channel differs by more than `limit`.
int count_differences(const Raster::Bitmap& a, const Raster::Bitmap& b, int limit) {
    // Compares the four bytes of a pixel separately and counts the pixel once, by its worst
    // channel. The loop follows the size of the first bitmap, so the second must have at least as
    // many bytes.
    int count = 0;
    for (std::size_t i = 0; i < a.bytes().size(); i += 4) {
        int worst = 0;
        for (std::size_t k = i; k < i + 4; ++k)
            worst = std::max(worst, std::abs(a.bytes()[k] - b.bytes()[k]));
        count += worst > limit;
    }
    return count;
}

// Gives the bounds in pixel edges with y downwards, so a lone pixel at (3, 4) yields 3, 4, 4, 5.
// Pixels with an alpha of 100 or less are left out, which keeps faint antialiased fringes from
// widening the box. With nothing painted, the box stays as it was default-constructed.
Geometry::Envelope_2D painted_box(const Raster::Bitmap& bitmap) {
    Geometry::Envelope_2D box;
    for (int y = 0; y < bitmap.height(); ++y)
        for (int x = 0; x < bitmap.width(); ++x)
            if (bitmap.pixel(x, y) >> 24 > 100)
                box.merge({double(x), double(y), x + 1.0, y + 1.0});
    return box;
}

// Builds the symbol from a bare stroke layer because the cap and join are chosen freely here. The
// width of 8 makes the shape of the ends and corners cover many pixels at four pixels to the
// point.
Symbol_ptr stroke_with(Cim::Cap_type cap, Cim::Join_type join) {
    auto symbol = CIM_symbol::create(CIM_symbol::CIM_symbol_type::multi_part);
    symbol->append_symbol_part({"", Cim::Symbol::create(std::make_shared<Cim::Stroke_layer>(
                                        std::make_shared<Cim::Stroke>(8, ink, cap, join)))});
    return symbol;
}

// Uses a red body and a black outline, matching what svg_marker writes together with the black
// stroke inherited from the enclosing group.
Symbol_ptr outlined_marker(Marker_style style, double angle = 0, float xoffset = 0) {
    auto marker = Simple_marker_symbol::create(style, 30, red_ink);
    marker->set_outline(Simple_line_symbol::create(ink, 2));
    marker->set_angle(angle);
    marker->set_xoffset(xoffset);
    return marker;
}

std::string svg_marker(const std::string& shape) {
    return "<" + shape + R"( fill="red" stroke-width="2"/>)";
}

// Lines that lie 7.5 apart along the axes, across a square.
std::string svg_hatch(std::initializer_list<std::pair<int, int>> directions, double start) {
    // Each line is written as a start on one axis, a move back by 99 and a stroke of 198, so it
    // overshoots the square and the clip path trims it. With start 3.75 the lines inside a half
    // width of 25 lie at 3.75, 11.25 and 18.75 on both sides of the middle. Diagonals also step
    // 7.5 along the axis, so their perpendicular distance is only about 5.3.
    std::string lines;
    for (const auto& [dx, dy] : directions)
        for (int i = -12; i < 12; ++i) {
            // For a horizontal direction the step shifts y, otherwise x; a diagonal is therefore
            // shifted along the x axis.
            const std::string at = std::to_string(start + 7.5 * i);
            lines += "M" + (dy == 0 ? "0 " + at : at + " 0") + "m" + std::to_string(-99 * dx) +
                     " " + std::to_string(-99 * dy) + "l" + std::to_string(198 * dx) + " " +
                     std::to_string(198 * dy);
        }
    return R"(<clipPath id="c"><path d="M-25-25h50v50h-50z"/></clipPath>)"
           R"svg(<path clip-path="url(#c)" stroke-width="1" d=")svg" +
           lines + R"("/>)";
}

// Renders each case twice, by rsvg-convert and by the helper, at four pixels to the point, and
// accepts no pixel with a channel more than 64 apart.
TEST(Canvas_drawing, agrees_with_the_same_drawing_as_SVG) {
    struct Case {
        Symbol_ptr symbol;
        Shape_ptr shape;
        std::string svg; // in points, y upwards
    };
    // The periods are 8, 12, 16 and 4 points, which fit 6, 4, 3 and 12 times into 48. The group's
    // round caps add a point at both ends, so a dash of 4 looks 6 long, and a dash of 0.01 becomes
    // a dot two points across. Its gap of 3.99 keeps the period whole.
    const auto dashed = [](Line_style style, const char* dashes, int offset) {
        // 48 points hold whole periods of each style; the line begins in the middle of a dash.
        return Case{Simple_line_symbol::create(ink, 2, style), path_through({{-24, 3}, {24, 3}}),
                    R"(<path d="M-24 3H24" stroke-width="2" stroke-dasharray=")" +
                        std::string(dashes) + R"(" stroke-dashoffset=")" + std::to_string(offset) +
                        R"("/>)"};
    };
    // An empty style leaves the round cap and join inherited from the group in force; the other
    // cases override them with attributes on the path itself.
    const auto cornered = [](Cim::Cap_type cap, Cim::Join_type join, const std::string& style) {
        return Case{stroke_with(cap, join), path_through({{-20, -20}, {0, 15}, {18, -12}}),
                    R"(<path d="M-20-20L0 15 18-12" stroke-width="8" )" + style + "/>"};
    };
    // The square has to be the one that svg_hatch clips to, 25 to each side of the origin.
    const auto hatched = [](Fill_style style, std::string svg) {
        return Case{Simple_fill_symbol::create(ink, style), area_of({-25, -25, 25, 25}), svg};
    };
    const Shape_ptr origin = point_at(0, 0);
    // The marker paths show how size 30 is understood: the square and the cross span 30 both ways,
    // the diamond has diagonals of 30, and the triangle is 30 high with its centroid at the
    // origin, from -10 to 20. For the turned square the SVG rotates by -30 with y upwards, so a
    // positive marker angle turns clockwise; the translation stands outside the rotation, so the
    // marker's own angle leaves its offset unturned.
    const Case cases[] = {
        dashed(Line_style::Dash, "4 4", 2),
        {Simple_line_symbol::create(ink, 0.25), path_through({{-20, -20}, {25, 10}}),
         R"(<path d="M-20-20L25 10" stroke-width="0.25"/>)"},
        dashed(Line_style::DashDot, "4 4 0.01 3.99", 2),
        dashed(Line_style::DashDotDot, "4 4 0.01 3.99 0.01 3.99", 2),
        dashed(Line_style::Dot, "0.01 3.99", 0),
        cornered(Cim::Cap_type::round, Cim::Join_type::round, ""),
        cornered(Cim::Cap_type::butt, Cim::Join_type::miter,
                 R"(stroke-linecap="butt" stroke-linejoin="miter")"),
        cornered(Cim::Cap_type::square, Cim::Join_type::bevel,
                 R"(stroke-linecap="square" stroke-linejoin="bevel")"),
        hatched(Fill_style::Horizontal, svg_hatch({{1, 0}}, 3.75)),
        hatched(Fill_style::Vertical, svg_hatch({{0, 1}}, 3.75)),
        hatched(Fill_style::Cross, svg_hatch({{1, 0}, {0, 1}}, 3.75)),
        hatched(Fill_style::BackwardDiagonal, svg_hatch({{1, 1}}, 0)),
        hatched(Fill_style::ForwardDiagonal, svg_hatch({{1, -1}}, 0)),
        hatched(Fill_style::DiagonalCross, svg_hatch({{1, 1}, {1, -1}}, 0)),
        {outlined_marker(Marker_style::Square, 30, 5), origin,
         svg_marker(R"svg(path d="M-15-15h30v30h-30z" transform="translate(5) rotate(-30)")svg")},
        {outlined_marker(Marker_style::Diamond), origin,
         svg_marker(R"(path d="M-15 0L0 15 15 0 0-15z")")},
        {outlined_marker(Marker_style::Triangle), origin,
         svg_marker(R"(path d="M-17.32-10L0 20 17.32-10z")")},
        {outlined_marker(Marker_style::Cross), origin,
         svg_marker(R"(path d="M3 15V3H15V-3H3V-15H-3V-3H-15V3H-3V15z")")},
        {outlined_marker(Marker_style::Circle), origin, svg_marker(R"(circle r="14.97")")}};

    // The circle is a polygon that keeps within a third of a pixel.
    const float usual_density = pixels_per_inch();
    // Makes a point four pixels wide, in step with the scale of 4 in both the SVG group and the
    // Sheet below. The density is not tied to one drawing, so the previous value is kept and put
    // back after the loop.
    set_pixels_per_inch(4 * points_conversion_factor());
    const Testing::Temporary_folder folder;
    const std::string svg = folder.path() / "a.svg";
    const std::string png = folder.path() / "a.png";
    for (const Case& test : cases) {
        // The stream is a temporary that is closed at the end of this statement, so the file is
        // complete before the converter reads it. The group moves the origin to the middle of the
        // 256 pixels and flips y, just as Sheet does.
        std::ofstream(svg) << R"(<svg xmlns="http://www.w3.org/2000/svg" width="256" height="256">)"
                           << R"svg(<g transform="translate(128 128) scale(4 -4)" fill="none" )svg"
                           << R"(stroke="black" stroke-linecap="round" stroke-linejoin="round">)"
                           << test.svg << "</g></svg>";
        ASSERT_EQ(std::system(("rsvg-convert -o " + png + " " + svg).c_str()), 0);
        const auto expected = Raster::decode_image_file(png).bitmap;
        Sheet sheet(256, 4);
        // Only the beginning of the SVG goes into the message, since a hatch holds dozens of
        // lines.
        EXPECT_EQ(count_differences(sheet.draw(test.symbol, test.shape).finish(), *expected, 64), 0)
            << test.svg.substr(0, 150);
    }
    set_pixels_per_inch(usual_density);
}

// Paints one scene into a large picture and into a small window on it, then compares the shared
// region, which catches results that depend on clipping or on the position of the window.
TEST(Canvas_drawing, is_the_same_whichever_window_it_is_seen_through) {
    // Far from the origin, and with most of each shape far outside the picture.
    const Geometry::Point_2D center{1'470'000, 7'090'000};
    // A fixed seed gives the same polygon on each run. Six points in ten stay within 400 units of
    // the centre; the others are multiplied by 12,000 to 18,000, which can put them millions of
    // units away.
    std::mt19937 random(1);
    std::uniform_real_distribution<double> near(-400, 400);
    std::vector<Geometry::Point_2D> points;
    for (int i = 0; i < 90; ++i)
        points.push_back(center + Geometry::Point_2D{near(random), near(random)} *
                                      (i % 10 < 6 ? 1 : i % 10 * 2000.0));
    const auto hatch = Simple_fill_symbol::create(red_ink, Fill_style::DiagonalCross);
    hatch->set_outline(Simple_line_symbol::create(ink, 3, Line_style::DashDot));
    // The text is anchored 30 units right of the centre, at pixel 444 of the large picture. The
    // small window begins at 448, so its left edge runs close to the anchor of the text.
    const auto draw = [&](Sheet& sheet) -> const Raster::Bitmap& {
        return sheet.draw(hatch, path_through<Geometry::Polygon>(points))
            .draw(Text_symbol::create("Across the seam"), point_at(center.x + 30, center.y + 20))
            .finish();
    };

    // Paired with the release at the end of the test, after both pictures have been drawn.
    Common::pplx_extensions::initialize(); // the large one is painted in bands
    Sheet whole(768, 2, center);
    // At two pixels to the unit the shift of (64, 32) is 128 pixels right and 64 up, so the
    // window's middle is at (512, 320) of the large picture and its corner at (448, 256). Those
    // are the offsets used for the copy, and changing the sizes, the scale or the shift means
    // recomputing them.
    Sheet part(128, 2, center + Geometry::Point_2D{64, 32});
    const auto cut = Raster::Bitmap::create(128, 128);
    cut->copy_from(draw(whole), -448, -256);
    // A handful of pixels may differ, as antialiasing can round differently in the two windows.
    EXPECT_LT(count_differences(draw(part), *cut, 48), 10);
    // Guards against a hollow success: two blank pictures would agree as well, so the region must
    // contain a good amount of paint.
    EXPECT_GT(count_differences(*cut, *Raster::Bitmap::create(128, 128), 48), 1000);
    Common::pplx_extensions::release();
}

// Measures coverage instead of looking at single pixels: the summed alpha must match the geometric
// area, and its centroid must lie where the rectangle is, for thin areas and for equally thin
// holes.
TEST(Canvas_drawing, fills_areas_thinner_than_a_pixel_evenly) {
    using Ring = std::vector<Geometry::Point_2D>;
    struct Ink {
        double amount = 0;
        Geometry::Point_2D moment{};
    };
    // Sums the alpha as a fraction, so a fully painted pixel counts as one unit of area at this
    // scale of 1. The moment is the sum of positions weighted by that share; divided by the amount
    // it gives the centroid.
    const auto ink_of = [](const std::vector<Ring>& rings) {
        const auto area = std::make_shared<Geometry::Polygon>();
        for (const Ring& ring : rings)
            area->add_path(ring);
        Sheet sheet(128, 1);
        const Raster::Bitmap& drawn =
            sheet.draw(Simple_fill_symbol::create(ink, Fill_style::Solid), area).finish();
        Ink found;
        for (int y = 0; y < drawn.height(); ++y)
            for (int x = 0; x < drawn.width(); ++x) {
                const double share = (drawn.pixel(x, y) >> 24) / 255.0;
                found.amount += share;
                // Pixel x has its centre at x + 0.5 and the map origin is at 64, hence x - 63.5;
                // for y the sign is turned around.
                found.moment += Geometry::Point_2D{x - 63.5, 63.5 - y} * share;
            }
        return found;
    };
    // This ring runs clockwise with y upwards, while the thin one below runs counter-clockwise, so
    // together they describe a square with a hole.
    const Ring square{{-60, -60}, {-60, 60}, {60, 60}, {60, -60}};
    const Ink whole = ink_of({square});
    for (const double width : {0.3, 0.8})
        for (const double length : {0.8, 80.0})
            for (int degrees = 0; degrees < 360; degrees += 15) {
                SCOPED_TRACE(testing::Message() << width << ' ' << length << ' ' << degrees);
                const double angle = degrees * radians_per_degree;
                const Geometry::Point_2D along{std::cos(angle), std::sin(angle)};
                // Lies off the pixel centres and edges, so that upright rectangles do not coincide
                // with the grid.
                const Geometry::Point_2D middle{0.4, 0.3};
                const auto corner = [&](double x, double y) {
                    return middle + along * (x * length / 2) +
                           Geometry::Point_2D{along.y, -along.x} * (y * width / 2);
                };
                const Ring thin{corner(-1, -1), corner(-1, 1), corner(1, 1), corner(1, -1)};
                const Ink filled = ink_of({thin});
                const Ink holed = ink_of({square, thin});
                // The hole is measured as the paint that the whole square has and the pierced one
                // lacks, so the same two checks serve both. The tolerance is a tenth of the area
                // plus 0.02: for 0.3 by 0.8 that is 0.24 give or take 0.044.
                for (const Ink& found :
                     {filled, Ink{whole.amount - holed.amount, whole.moment - holed.moment}}) {
                    EXPECT_NEAR(found.amount, width * length, 0.1 * width * length + 0.02);
                    EXPECT_LT(Geometry::Point_2D::distance(found.moment / found.amount, middle), 1);
                }
            }
}

// Draws each marker once at two pixels to the point and once at one pixel with a reference ratio
// of 2, and expects the same box up to about a pixel.
TEST(Canvas_drawing, sizes_turns_and_shifts_markers_alike_with_and_without_a_reference_scale) {
    // The image is 10 by 20 but is shown 20 by 10, so a size taken from the image instead of the
    // symbol would show up in the box.
    const auto image = HAL::Image_ARGB_32::create(10, 20);
    image->fill(0, 0, 0, 255);
    const auto picture = Picture_marker_symbol::create(image);
    picture->set_width(20);
    picture->set_height(10);
    const auto square = Simple_marker_symbol::create(Marker_style::Square, 10, ink);
    // Block characters fill their cells, so the painted box has its centre where the text has its
    // own.
    const auto text = Text_symbol::create("\u2588\u2588", {"DejaVu Sans", 12});
    for (const std::shared_ptr<Marker_symbol>& marker :
         std::initializer_list<std::shared_ptr<Marker_symbol>>{picture, square, text}) {
        marker->set_offset(12, 6);
        for (const float angle : {0, 90}) {
            SCOPED_TRACE(marker->to_JSON() + " at " + std::to_string(angle));
            Sheet plain(200, 2);
            const auto box = painted_box(plain.draw(marker, point_at(0, 0), angle).finish());
            Sheet enlarged(200, 1);
            enlarged.helper.set_ref_scale_ratio(2);
            enlarged.draw(marker, point_at(0, 0), angle);
            EXPECT_TRUE(painted_box(enlarged.finish()).equals(box, 1.01)) << box;

            // A text turns about its offset, the others take it along.
            const bool is_carried = angle != 0 && marker != text;
            // Unturned, the offset (12, 6) becomes 24 pixels right and 12 up from (100, 100),
            // giving (124, 88). Carried along by a clockwise quarter turn it becomes (6, -12),
            // which gives (112, 124).
            EXPECT_NEAR(box.get_center().x, is_carried ? 112 : 124, 1);
            EXPECT_NEAR(box.get_center().y, is_carried ? 124 : 88, 1);
            if (marker == picture) {
                EXPECT_EQ(box.get_width(), angle == 0 ? 40 : 20);
            }
        }
    }
}

// Only wholly opaque and wholly empty pixels are allowed. The side is rounded to whole pixels, so
// 22.4 gives 22 by 22, or 484 opaque ones, and the fractional positions must not leave blended
// edges.
TEST(Canvas_drawing, shows_upright_pictures_sharp_wherever_they_stand) {
    const auto image = HAL::Image_ARGB_32::create(64, 64);
    image->fill(0, 0, 0, 255);
    const auto picture = Picture_marker_symbol::create(image);
    for (const double side : {14., 15., 22.4})
        for (const double place : {0., 0.3, 0.5}) {
            picture->set_width(float(side));
            picture->set_height(float(side));
            Sheet sheet(64, 1);
            const auto pixels = sheet.draw(picture, point_at(place, -place)).finish().pixels();
            const auto full = std::ranges::count(pixels, 0xFF000000);
            EXPECT_EQ(full, std::pow(std::round(side), 2)) << side << " at " << place;
            // Together the two counts must make up the whole picture; a single half-transparent
            // pixel breaks the sum.
            EXPECT_EQ(full + std::ranges::count(pixels, 0u), 64 * 64) << side << " at " << place;
        }
}

// The point lies at pixel (100, 100). The letters have straight feet, so on the baseline the box
// must end exactly there; the two pixels at the sides and the five at the top are space that
// belongs to the text but carries no paint.
TEST(Canvas_drawing, aligns_a_text_to_its_point) {
    using Info = Cim::Text_info;
    const auto box_of = [](Info::Horizontal_alignment across, Info::Vertical_alignment down) {
        Sheet sheet(200, 2);
        const auto text = Text_symbol::create("HH", {"DejaVu Sans", 12});
        text->set_horizontal_alignment(across);
        text->set_vertical_alignment(down);
        return painted_box(sheet.draw(text, point_at(0, 0)).finish());
    };
    const auto on_baseline =
        box_of(Info::Horizontal_alignment::left, Info::Vertical_alignment::baseline);
    EXPECT_NEAR(on_baseline.xmin, 102, 1);
    EXPECT_EQ(on_baseline.ymax, 100);
    const auto hanging = box_of(Info::Horizontal_alignment::right, Info::Vertical_alignment::top);
    EXPECT_NEAR(hanging.xmax, 98, 1);
    EXPECT_NEAR(hanging.ymin, 105, 1);
}

// Checks that the envelope a symbol announces holds everything it paints, including text placed
// beside a point, after the end of a line, or nested in a marker graphic.
TEST(Canvas_drawing, keeps_the_texts_of_a_CIM_symbol_whole_and_within_its_reach) {
    const std::string text = R"({"type":"CIMTextSymbol","text":"Long Meadow","height":12)";
    const std::pair<std::string, Shape_ptr> cases[] = {
        {text + R"(,"textPlacement":{"type":"point","method":"southeast","offset":9}})",
         point_at(0, 0)},
        {text +
             R"(,"textPlacement":{"type":"line","method":"straight","offset_along_method":"after_end"}})",
         path_through({{0, 0}, {0, 2}})},
        {R"({"type":"CIMPointSymbol","symbolLayers":[{"type":"CIMVectorMarker","offsetX":20,"markerGraphics":[
            {"type":"CIMMarkerGraphic","geometry":{"x":0,"y":0},"symbol":{"type":"CIMPointSymbol","symbolLayers":[{"type":"CIMSimpleMarker","size":4}]}},
            {"type":"CIMMarkerGraphic","geometry":{"x":9,"y":9},"symbol":)" +
             text + "}}]}]}",
         point_at(0, 0)}};
    for (const auto& [json, shape] : cases) {
        const auto symbol = CIM_symbol::create();
        symbol->from_JSON(json);
        const Geometry::Envelope_2D reach = symbol->get_inflate_envelope().get_inflated(3, 3);
        // The temporary Sheet lives until the end of this statement, long enough for painted_box
        // to read its bitmap.
        const Geometry::Envelope_2D box = painted_box(Sheet(300, 1).draw(symbol, shape).finish());
        // Takes the longer side because the text may run along either axis, and demands a length
        // that a clipped text would not reach.
        EXPECT_GT(std::max(box.get_width(), box.get_height()), 50);
        // Brings the box from pixels to units around the middle of the 300-pixel picture. Flipping
        // y swaps the bounds, so the lower one comes from ymax.
        EXPECT_TRUE(reach.contains(
            Geometry::Envelope_2D{box.xmin - 150, 150 - box.ymax, box.xmax - 150, 150 - box.ymin}))
            << json;
        // Keeps the check above meaningful, since an envelope of enormous size would contain any
        // drawing.
        EXPECT_LT(reach.get_width(), 250);
    }
}

// The middle pixel lies on the right-hand outline of the first area and inside the fill of the
// second. In plain order the second fill covers that outline; by levels, the outlines with index 5
// come after both fills.
TEST(Canvas_drawing, paints_by_levels_only_when_asked_to) {
    const auto road = Simple_fill_symbol::create(red_ink);
    road->set_outline(Simple_line_symbol::create(ink, 4));
    road->get_internal_symbol({})->get_layer(1)->index_ = 5;
    for (const bool by_levels : {false, true}) {
        Sheet sheet(40, 1);
        // Chosen before the first draw, so both areas are treated alike.
        sheet.helper.set_use_display_list(by_levels);
        sheet.draw(road, area_of({-10, -10, 0, 10})).draw(road, area_of({-15, -15, 15, 15}));
        EXPECT_EQ(sheet.finish().pixel(20, 20), (by_levels ? ink : red_ink).premultiplied());
    }
}

// Counts inked rows down one column. A line of width 1 that straddled two rows would count twice,
// so blurred lines push the total towards double.
TEST(Canvas_drawing, hatches_with_equally_sharp_lines_at_any_distance) {
    for (const double width : {0.7, 1.0, 2.0}) {
        for (int separation = 4; separation < 12; ++separation) {
            const auto symbol = CIM_symbol::create();
            symbol->from_JSON(R"({"type":"CIMPolygonSymbol","symbolLayers":[{"type":"CIMFill",
                "pattern":{"type":"CIMHatchPattern","separation":)" +
                              std::to_string(separation) +
                              R"(,"lineSymbol":{"type":"CIMLineSymbol","symbolLayers":[{
                "type":"CIMSolidStroke","color":[0,0,0,255],"width":)" +
                              std::to_string(width) + "}]}}}]}");
            Sheet sheet(100, 1);
            const auto& picture = sheet.draw(symbol, area_of({-60, -60, 60, 60})).finish();
            int inked = 0;
            for (int y = 0; y < 10 * separation && y < 100; ++y)
                inked += picture.pixel(50, y) != 0;
            // The integer division counts whole periods in the 100 rows: separation 4 gives 10
            // lines in 40 rows, separation 11 gives 9. Another line may begin in the rows left
            // over, which the tolerance of 2 allows for.
            const int lines = std::min(10, 100 / separation);
            EXPECT_NEAR(inked, lines * std::ceil(width), 2) << width << ' ' << separation;
        }
    }
}

// The path runs back two units beside itself and then crosses its own track, all at width 6, so
// its dashes overlap. Blending an overlap twice would raise the alpha of 128 to about 192.
TEST(Canvas_drawing, paints_crossing_dashes_of_a_translucent_line_once) {
    const std::string dashes =
        R"(,"effects":[{"type":"CIMGeometricEffectDashes","dashTemplate":[12,4]}])";
    const auto line_with = [](const std::string& symbol_effects, const std::string& layer_effects) {
        const auto symbol = CIM_symbol::create();
        symbol->from_JSON(R"({"type":"CIMLineSymbol")" + symbol_effects +
                          R"(,"symbolLayers":[{"type":"CIMSolidStroke","color":[255,0,0,128],)" +
                          R"("width":6)" + layer_effects + "}]}");
        return symbol;
    };
    const auto draw = [](const Symbol_ptr& symbol) {
        Sheet sheet(100, 1);
        sheet.draw(symbol, path_through({{-40, 0}, {40, 0}, {40, 2}, {-40, 2}, {0, -40}, {0, 40}}));
        sheet.finish();
        unsigned darkest = 0;
        for (const Raster::Pixel pixel : sheet.bitmap->pixels())
            darkest = std::max(darkest, pixel >> 24);
        EXPECT_EQ(darkest, 128u);
        // Returns the shared pointer, as the Sheet is gone when the caller compares the two
        // pictures.
        return sheet.bitmap;
    };
    draw(Simple_line_symbol::create({255, 0, 0, 128}, 6, Line_style::Dash));
    // Dashes given as an effect of the whole symbol and as an effect of its one layer must produce
    // identical bytes.
    EXPECT_EQ(count_differences(*draw(line_with(dashes, "")), *draw(line_with("", dashes)), 0), 0);
}

// The line at y = 0.5 runs through the middle of row 49. Each fall from more than half opaque to
// under a quarter counts as a gap, so a dash must come out dark even at width 0.25, where plain
// coverage would give only a quarter of full alpha.
TEST(Canvas_drawing, the_dashes_of_lines_thinner_than_a_pixel_stay_apart) {
    for (const float width : {0.25f, 0.5f, 0.75f}) {
        Sheet sheet(100, 1);
        sheet.draw(Simple_line_symbol::create(ink, width, Line_style::Dash),
                   path_through({{-40, 0.5}, {40, 0.5}}));
        sheet.finish();
        int gaps = 0;
        for (int x = 11; x < 90; ++x)
            gaps +=
                sheet.bitmap->pixel(x - 1, 49) >> 24 > 128 && sheet.bitmap->pixel(x, 49) >> 24 < 64;
        EXPECT_GE(gaps, 10) << width;
    }
}

// Probes three places: the middle of the line, three pixels below it where only the glow reaches,
// and a point on the null outline of the fill. That outline stays invisible in both rounds, since
// the fill is drawn before the selection is switched on.
TEST(Canvas_drawing, shows_a_null_line_only_when_selected_and_glows_around_that) {
    const auto line = Simple_line_symbol::create(ink, 4, Line_style::Null);
    const auto fill = Simple_fill_symbol::create();
    fill->set_outline(line);
    for (const bool selected : {false, true}) {
        Sheet sheet(60, 1);
        sheet.helper.set_highlight(red_ink, 6);
        sheet.draw(fill, area_of({-20, -20, 20, 20}));
        sheet.helper.set_selected(selected, false);
        const auto& picture = sheet.draw(line, path_through({{-15, 0}, {15, 0}})).finish();
        EXPECT_EQ(picture.pixel(30, 30), selected ? red_ink.premultiplied() : 0);
        EXPECT_EQ(picture.pixel(30, 33) >> 24 > 100, selected);
        EXPECT_EQ(picture.pixel(30, 50), 0u);
    }
}

// The drawing order matters here: a marker, the selected square, an area and another marker. The
// glow must cover the first marker and also the area, although the area is drawn later, but must
// not touch the last marker.
TEST(Canvas_drawing, lays_the_glow_of_a_selection_below_later_symbols_and_on_areas) {
    const auto square = [](Color_RGBA color) {
        return Simple_marker_symbol::create(Marker_style::Square, 10, color);
    };
    Sheet sheet(80, 1);
    sheet.helper.set_highlight(red_ink, 6);
    sheet.draw(square(ink), point_at(-13, 0));
    sheet.helper.set_selected(true, false);
    sheet.draw(square(Color_RGBA::white()), point_at(0, 0));
    sheet.helper.set_selected(false, false);
    sheet.draw(Simple_fill_symbol::create(ink), area_of({-5, 5, 5, 20}));
    const auto& picture = sheet.draw(square(ink), point_at(13, 0)).finish();
    // The selected square ends 5 pixels from the middle, so the probes at 10 on either side are
    // within the glow's reach of 6. The red channel reveals the glow, because the markers
    // themselves are black.
    EXPECT_GT(picture.pixel(40 - 10, 40) >> 16 & 0xff, 50u); // on the earlier marker
    EXPECT_EQ(picture.pixel(40 + 10, 40), ink.premultiplied());
    EXPECT_GT(picture.pixel(40, 40 - 7) >> 16 & 0xff, 50u); // on the area
}

// Inside this test Geometry names the class, not the namespace, which is why the expected boxes
// are written with Cim::Envelope_2D.
TEST(Legend_swatch, fits_the_symbol_into_the_picture) {
    using Geometry::Geometry;
    const auto marker = Simple_marker_symbol::create(Marker_style::Square, 12, ink);
    marker->set_offset(30, -9);
    // The marker's offset must not move it in the swatch: 12 points become 16 pixels, and the box
    // from (12, 2) to (28, 18) is centred in 40 by 20.
    EXPECT_EQ(painted_box(*marker->get_legend_swatch(Geometry::GEOMETRY_POINT, 40, 20, {}, 0)),
              (Cim::Envelope_2D{12, 2, 28, 18}));

    // A square as large as the picture reaches out of it once it is turned.
    const auto image = HAL::Image_ARGB_32::create(24, 24);
    image->fill(0, 0, 0, 255);
    const auto turned = Picture_marker_symbol::create(image);
    turned->set_angle(30);
    const auto swatch = turned->get_legend_swatch(Geometry::GEOMETRY_POINT, 24, 24, {}, 0);
    // Turned by 30 degrees, a square of 24 would span about 33 pixels, so it has to be shrunk to
    // fit. Cropping it would fill the box too, which is what the count along the edges tells
    // apart.
    EXPECT_TRUE(painted_box(*swatch).equals({0, 0, 24, 24}, 2));
    int on_edges = 0; // only its corners touch them
    for (int i = 0; i < 24; ++i)
        for (const std::uint32_t pixel :
             {swatch->pixel(i, 0), swatch->pixel(i, 23), swatch->pixel(0, i), swatch->pixel(23, i)})
            on_edges += pixel >> 24 > 100;
    EXPECT_LE(on_edges, 12);

    const auto fill = Simple_fill_symbol::create(red_ink);
    fill->set_outline(Simple_line_symbol::create(ink, 2));
    // The outline counts towards the size, and a margin of one pixel remains on all four sides.
    EXPECT_EQ(painted_box(*fill->get_legend_swatch(Geometry::GEOMETRY_ENVELOPE, 40, 20, {}, 144)),
              (Cim::Envelope_2D{1, 1, 39, 19}));
    EXPECT_THROW(fill->get_legend_swatch(Geometry::GEOMETRY_UNKNOWN, 9, 9, {}, 0),
                 Common::Invalid_argument_exception);
}

// Around a point of the screen, 200 pixels square.
Raster::Path diamond_around(double x, double y) {
    // A diamond is used as the pick area because it differs from its bounding box: points near the
    // corners of the box lie outside it.
    Raster::Path path;
    path.move_to({x - 10, y});
    for (const Raster::Point corner : {Raster::Point{x, y - 10}, {x + 10, y}, {x, y + 10}})
        path.line_to(corner);
    path.close();
    return path;
}

// First checks the pick area against lines and areas on a wrapping map, then checks where a
// marker's offset leads under the different graphics modes.
TEST(Pick_helper, hits_what_would_be_drawn_in_the_area_and_nothing_else) {
    using Mode = Pick_helper::Dynamic_graphics_mode;
    const auto display = Display_properties::create(1, {180, 0}, 96, 0, 200, 200, 96);
    display->set_world_width(360);
    // With a world 360 wide, the line at -175 is also seen at 185, five units right of the centre
    // at 180, and so within the diamond.
    display->set_is_wrap_around(true);
    Pick_helper picker(diamond_around(100, 100), display, 1, true, Mode::none);
    const auto faint = Simple_line_symbol::create({}, 1, Line_style::Dot);
    EXPECT_TRUE(picker.test(path_through({{175, 0}, {175, 1}}), faint, 0));
    EXPECT_FALSE(picker.test(path_through({{171, 7}, {173, 9}}), faint, 0)); // in its box only
    EXPECT_TRUE(picker.test(path_through({{-175, -1e7}, {-175, 1e7}}), faint, 0));
    EXPECT_TRUE(picker.test(area_of({100, -50, 180, 50}), Simple_fill_symbol::create(), 0));

    // On a map turned by a quarter, a marker of the screen still stands 40 pixels to the right.
    const auto turned = Display_properties::create(1, {0, 0}, 96, 90, 200, 200, 96);
    const auto marker = Simple_marker_symbol::create();
    marker->set_xoffset(30);
    // The point is at pixel (100, 100) and the offset of 30 points is 40 pixels at 96 to the inch.
    // The probes tell its direction: right when it stays with the screen, down when the symbol's
    // angle turns it, up when the map's rotation carries it.
    const auto hits = [&](double x, double y, Mode mode, float angle) {
        return Pick_helper(diamond_around(x, y), turned, 1, true, mode)
            .test(point_at(0, 0), marker, angle);
    };
    EXPECT_TRUE(hits(140, 100, Mode::screen_offsets, 90));
    EXPECT_TRUE(hits(100, 140, Mode::turned_offsets, 90));
    EXPECT_TRUE(hits(100, 60, Mode::none, 0));
    EXPECT_FALSE(hits(140, 100, Mode::none, 0));
    EXPECT_TRUE(hits(140, 100, Mode::canvas, 0));

    // So does a symbol of parts, which may also be drawn at another size.
    const auto parts = CIM_symbol::create(CIM_symbol::CIM_symbol_type::multi_part);
    parts->append_symbol_part(
        {.id = "half",
         .symbol = marker->get_internal_symbol(Symbol::Internal_symbol_use_case::drawing),
         .size_scale = 0.5});
    // A part scaled by 0.5 has its offset halved as well, from 40 pixels to 20, so it is found at
    // 120 and no longer at 140. The probe at (100, 80) makes sure that the map's rotation does not
    // turn it upwards.
    const auto hits_parts = [&](double x, double y) {
        return Pick_helper(diamond_around(x, y), turned, 1, true, Mode::screen_offsets)
            .test(point_at(0, 0), parts, 0);
    };
    EXPECT_TRUE(hits_parts(120, 100));
    EXPECT_FALSE(hits_parts(140, 100));
    EXPECT_FALSE(hits_parts(100, 80));
}

} // namespace
} // namespace Vorl_runtimecore::Map_renderer
