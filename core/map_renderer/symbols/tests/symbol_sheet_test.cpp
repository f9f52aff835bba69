// Draws the sheet of all samples on the canvas and on the GPU, and compares them cell by cell. To
// look at it, name a folder for the pictures in KARTIX_TEST_PICTURES.

#include "core/geometry/model/point.h"
#include "core/geometry/model/polygon.h"
#include "core/geometry/model/polyline.h"
#include "core/map_renderer/canvas/canvas_draw_helper.h"
#include "core/map_renderer/symbols/sequence_factory.h"
#include "core/map_renderer/symbols/tests/symbol_samples.h"
#include "core/map_renderer/symbols/text_symbol.h"
#include "core/map_renderer/view/support.h"
#include "core/raster/codecs.h"
#include "core/raster/filters.h"
#include "testing/map/vector_scene.h"

#include <gtest/gtest.h>

namespace Vorl_runtimecore::Map_renderer {
namespace {

// The map's units are the pixels of ratio 1.
class Symbol_sheet : public testing::TestWithParam<int> {
protected:
    using Point_2D = Geometry::Point_2D;
    using Bitmap_ptr = std::shared_ptr<Raster::Bitmap>;

    // Sizes are in pixels of ratio 1, and cells run from left to right, then down.
    static constexpr int columns = 10;
    static constexpr int cell_width = 110;
    static constexpr int cell_height = 90;
    static constexpr Point_2D top_left{1470000, 7080000};

    // `ratio` and `samples` are initialized before this body runs, so the samples are read under
    // the earlier resolution and only the drawing sees the new one. The setting outlives the test,
    // so the destructor puts 96 back.
    Symbol_sheet() { set_pixels_per_inch(96.0f * float(ratio)); }
    ~Symbol_sheet() override { set_pixels_per_inch(96); }

    int width() const { return columns * cell_width * ratio; }
    // Rounds up to whole rows: 81 samples give (81 + 9) / 10 = 9 rows. The division has to come
    // before the multiplication.
    int height() const { return int(samples.size() + columns - 1) / columns * cell_height * ratio; }

    // Map y grows upwards, so lower rows have smaller y. The 5 lifts the middle to make room for
    // the caption: cell 12, in column 2 and row 1, lies at 275, -130 from the corner.
    static Point_2D middle_of(std::size_t cell) {
        return top_left + Point_2D{(double(cell % columns) + 0.5) * cell_width,
                                   -(double(cell / columns) + 0.5) * cell_height + 5};
    }

    std::shared_ptr<Geometry::Geometry> geometry_of(std::size_t cell) const {
        using enum Symbol_sample::Shape;
        const Symbol_sample::Shape shape = samples[cell].shape;
        if (shape == point)
            return std::make_shared<Geometry::Point>(middle_of(cell));
        std::shared_ptr<Geometry::Multi_path> path = std::make_shared<Geometry::Polyline>();
        if (shape == area) {
            path = std::make_shared<Geometry::Polygon>();
            path->add_path(
                std::vector<Point_2D>{{-45, -28}, {-45, 20}, {10, 32}, {45, 12}, {38, -28}});
            // Lies inside the first ring and runs the opposite way round, so it is a hole.
            path->add_path(std::vector<Point_2D>{{16, -22}, {32, -22}, {28, -8}});
        } else if (shape == bent_line) {
            path->add_path(std::vector<Point_2D>{{-42, -20}, {-18, 20}, {12, -12}, {42, -4}});
        } else {
            path->add_path(std::vector<Point_2D>{{-42, -10}, {42, 10}});
        }
        const Point_2D middle = middle_of(cell);
        path->apply_transformation(Geometry::Transformation_2D{.xd = middle.x, .yd = middle.y});
        return path;
    }

    // Calls `draw` with each symbol, its geometry and its number; captions come last.
    template <class Draw>
    void for_each_drawing(Draw draw) const {
        // Samples get the numbers 1 to n and captions n + 1 to 2n. `on_gpu` tells them apart by
        // this.
        int number = 0;
        for (std::size_t cell = 0; cell < samples.size(); ++cell)
            draw(samples[cell].symbol, geometry_of(cell), ++number);
        for (std::size_t cell = 0; cell < samples.size(); ++cell)
            draw(Text_symbol::create(samples[cell].name, {"DejaVu Sans", 7.5}),
                 std::make_shared<Geometry::Point>(middle_of(cell) + Point_2D{0, -42}), ++number);
    }

    Bitmap_ptr on_canvas() const {
        const auto bitmap = Raster::Bitmap::create(width(), height());
        bitmap->fill(Raster::Color::white());
        Canvas_draw_helper painter(*bitmap, true);
        // Bitmap rows run down while map y runs up, hence the minus. Map units do not grow with
        // the ratio, so the next line divides it out: at ratio 2, a point is 2.67 pixels but 1.33
        // units.
        painter.set_device_scale(pixels_per_point(), -pixels_per_point());
        painter.set_geom_units_per_point(pixels_per_point() / ratio);
        painter.set_world_anchor(top_left);
        for_each_drawing([&](const Symbol_ptr& symbol, const auto& geometry, int) {
            Cim_symbol_list list;
            symbol->push_symbols(list, 0, Symbol::Internal_symbol_use_case::drawing);
            painter.draw_symbols(list, geometry);
        });
        painter.finish();
        return bitmap;
    }

    Bitmap_ptr on_gpu(Testing::GL_context::Programs programs, bool selected = false) const {
        Testing::Vector_scene scene(width(), height(), programs);
        scene.background = Raster::Color::white();
        // Width and height are in device pixels, so they are divided by the ratio to find the
        // centre in map units: 2200 pixels at ratio 2 put it 550 units from the left.
        scene.show(top_left + Point_2D{width() / 2.0, height() / -2.0} / ratio, 1.0 / ratio);
        const auto factory = scene.buffer->create_sequence_factory(
            Sequence_factory_mode::all_sequences, -1, 1.0 / ratio);
        for_each_drawing([&](const Symbol_ptr& symbol, const auto& geometry, int number) {
            const auto sequences = factory->create(symbol, geometry, {0, number}, 0, number, {},
                                                   Line_connector_mode(selected));
            // Leaves only the lambda, so one symbol without sequences fails the test but the
            // others are still drawn.
            ASSERT_TRUE(sequences) << number;
            // Captions have numbers above the sample count and get no halo.
            sequences->set_halo_active(selected && number <= std::ssize(samples));
            sequences->add_to_buffer(scene.buffer);
        });
        return scene.draw();
    }

    // Without its caption, and blurred over some pixels of ratio 1.
    Bitmap_ptr cell_of(const Raster::Bitmap& sheet, std::size_t cell, double blur) const {
        // The middle lies 40 below the cell's top and the caption's point 42 below that, at 82.
        // Keeping 90 - 14 = 76 rows cuts it off.
        const auto part = Raster::Bitmap::create(cell_width * ratio, (cell_height - 14) * ratio);
        // The negative offsets slide the sheet so that this cell's corner lands at 0, 0.
        part->copy_from(sheet, -int(cell % columns) * cell_width * ratio,
                        -int(cell / columns) * cell_height * ratio);
        EXPECT_TRUE(Raster::blur(*part, blur * ratio, Raster::Edge::wrap));
        return part;
    }

    // The largest difference in the middle of an area, with the second picture moved to fit best.
    int difference_at_best_shift(const Raster::Bitmap& a, const Raster::Bitmap& b) const {
        int best = 255;
        for (int dy = -12 * ratio; dy <= 12 * ratio; ++dy)
            for (int dx = -8 * ratio; dx <= 8 * ratio; ++dx) {
                // `worst` only grows, so a shift is given up once it reaches `best`; the minimum
                // stays the same.
                int worst = 0;
                // At ratio 1 the window, even moved by 8 and 12, covers x from -37 to 11 and y
                // from -22 to 16 around the middle. That stays inside the area and clear of its
                // hole, so only the pattern counts. Changing the polygon or the range of shifts
                // can break this.
                for (int y = 36 * ratio; y < 50 * ratio && worst < best; ++y)
                    for (int x = 26 * ratio; x < 58 * ratio; ++x)
                        worst = std::max(worst, Testing::pixel_difference(a.pixel(x, y),
                                                                          b.pixel(x + dx, y + dy)));
                best = std::min(best, worst);
            }
        return best;
    }

    void keep(const char* name, const Raster::Bitmap& sheet) const {
        if (const char* folder = std::getenv("KARTIX_TEST_PICTURES")) {
            const std::string file = name + ("@" + std::to_string(ratio)) + ".png";
            EXPECT_TRUE(Raster::encode_image_file(std::filesystem::path(folder) / file, sheet,
                                                  Raster::Encoder_type::png));
        }
    }

    const int ratio = GetParam();
    const std::vector<Symbol_sample> samples = symbol_samples();
};

// First the two shader languages must agree almost exactly, with and without selection. Then each
// cell of the GLSL sheet is held against the canvas.
TEST_P(Symbol_sheet, the_gpu_draws_what_the_canvas_does_in_both_languages) {
    using enum Testing::GL_context::Programs;
    using enum Symbol_sample::Likeness;
    const Bitmap_ptr canvas = on_canvas();
    const Bitmap_ptr gpu = on_gpu(glsl);
    const Bitmap_ptr selected = on_gpu(glsl, true);
    keep("canvas", *canvas);
    keep("gpu", *gpu);
    keep("selected", *selected);
    EXPECT_LE(Testing::picture_difference(*gpu, *on_gpu(arb)), 1);
    EXPECT_LE(Testing::picture_difference(*selected, *on_gpu(arb, true)), 1);

    // Taken from the sheet only for its size, then painted white.
    const auto blank = cell_of(*canvas, 0, 1);
    blank->fill(Raster::Color::white());
    for (std::size_t cell = 0; cell < samples.size(); ++cell) {
        SCOPED_TRACE(samples[cell].name);
        const auto likeness = samples[cell].likeness;
        // The less exact the likeness, the wider the blur, which evens out small differences in
        // ends, joins and tiling.
        const double blur = likeness == loose ? 8 : likeness == tiled ? 5 : 1.5;
        const Bitmap_ptr expected = cell_of(*canvas, cell, blur);
        const Bitmap_ptr drawn = cell_of(*gpu, cell, blur);
        // How far the sample stands out from white. It scales the limit, so a pale sample is
        // judged more strictly: a strength of 100 allows 30, or 60 when tiled. The check for more
        // than 20 keeps two empty cells from passing as equal.
        const int strength = Testing::picture_difference(*expected, *blank);
        const int difference = likeness == shifted ? difference_at_best_shift(*expected, *drawn)
                                                   : Testing::picture_difference(*expected, *drawn);
        EXPECT_GT(strength, 20);
        EXPECT_LE(difference, strength * (likeness == tiled ? 0.6 : 0.3));
        if (ratio == 1 && samples[cell].name == "turned 30") { // no softer than on the canvas
            EXPECT_LE(
                Testing::picture_difference(*cell_of(*canvas, cell, 0), *cell_of(*gpu, cell, 0)),
                45);
        }
    }
}

INSTANTIATE_TEST_SUITE_P(pixel_ratio, Symbol_sheet, testing::Values(1, 2));

} // namespace
} // namespace Vorl_runtimecore::Map_renderer
