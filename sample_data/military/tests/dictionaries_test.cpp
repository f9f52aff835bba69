// Draws the built dictionaries through their rule engines. To look at the sheets, name a folder for
// the pictures in KARTIX_TEST_PICTURES.

#include "core/cim_rule_engine/control_points.h"
#include "core/cim_rule_engine_plugin/engines/military_rule_engine.h"
#include "core/cim_rule_engine_plugin/geometry/conversion_types.h"
#include "core/geometry/model/multi_point.h"
#include "core/geometry/model/point.h"
#include "core/geometry/references/spatial_reference.h"
#include "core/hal/image_argb_32.h"
#include "core/map_renderer/canvas/canvas_draw_helper.h"
#include "core/map_renderer/military/dictionary_adapter.h"
#include "core/map_renderer/symbols/sequence_factory.h"
#include "core/map_renderer/symbols/text_symbol.h"
#include "core/map_renderer/view/support.h"
#include "core/raster/codecs.h"
#include "core/raster/filters.h"
#include "core/sqlite_rs/handles/connection.h"
#include "testing/map/vector_scene.h"

#include <gtest/gtest.h>

#include <random>

namespace Vorl_runtimecore::Map_renderer {
namespace {

namespace Plugin = Cim_rule_engine_plugin;
using Bitmap_ptr = std::shared_ptr<Raster::Bitmap>;
using Geometry::Point_2D;

// A sheet holds symbols in cells, each with a caption. The map's units are its pixels.
class Military_sheet {
public:
    Military_sheet(int cell_width, int cell_height) : width_(cell_width), height_(cell_height) {}

    // The cell that the next add() will fill. Calls between two adds give the same point, so a
    // geometry of several points can be built around it first.
    Point_2D next_middle() const { return middle_of_(cells_.size()); }

    void add(std::string caption, Symbol_ptr symbol, std::shared_ptr<Geometry::Geometry> geometry) {
        cells_.push_back({std::move(caption), std::move(symbol), std::move(geometry)});
    }

    // Every cell shows something, and about the same on the canvas and on the GPU.
    void compare(const std::string& name, double blur, double tolerance) const {
        // Both sheets are drawn and kept before the first check, so the pictures exist for failing
        // symbols too.
        const Bitmap_ptr canvas = on_canvas_();
        const Bitmap_ptr gpu = on_gpu_();
        keep_(name + "_canvas.png", *canvas);
        keep_(name + "_gpu.png", *gpu);

        // Cutting out a cell is just a way to get a bitmap of the right size, as white then covers
        // it.
        const Bitmap_ptr blank = cell_of_(*canvas, 0, blur);
        blank->fill(Raster::Color::white());
        for (std::size_t cell = 0; cell < cells_.size(); ++cell) {
            const Bitmap_ptr expected = cell_of_(*canvas, cell, blur);
            // The difference from white tells how much a symbol paints, and the allowed error
            // grows with it: at a strength of 100 and a tolerance of 0.3, the two pictures may
            // differ by 30. The lower bound of 10 catches symbols that neither painter draws,
            // which would otherwise agree perfectly.
            const int strength = Testing::picture_difference(*expected, *blank);
            EXPECT_GT(strength, 10) << cells_[cell].caption;
            EXPECT_LE(Testing::picture_difference(*expected, *cell_of_(*gpu, cell, blur)),
                      strength * tolerance)
                << cells_[cell].caption;
        }
    }

private:
    struct Cell {
        std::string caption;
        Symbol_ptr symbol;
        std::shared_ptr<Geometry::Geometry> geometry;
    };

    static constexpr int columns = 10;
    static constexpr int caption_height = 14;
    static constexpr Point_2D top_left{1470000, 7080000};

    // World y grows upwards, so lower rows have smaller y. In cells of 170 by 130, cell 12 is in
    // column 2 and row 1, and its middle lies at (425, -188) from the top left. That is half a
    // caption above the true middle, because the caption takes the lowest 14 units.
    Point_2D middle_of_(std::size_t cell) const {
        return top_left + Point_2D{(double(cell % columns) + 0.5) * width_,
                                   -(double(cell / columns) + 0.5) * height_ + caption_height / 2};
    }
    int sheet_width_() const { return columns * width_; }
    // Rounds up to whole rows: 100 cells give 109 / 10 = 10 rows, and 101 cells give 11.
    int sheet_height_() const { return int(cells_.size() + columns - 1) / columns * height_; }

    // Both painters go through this loop, so they get the same drawings in the same order, each
    // symbol followed by its caption.
    template <class Draw>
    void for_each_drawing_(Draw draw) const {
        for (std::size_t cell = 0; cell < cells_.size(); ++cell) {
            draw(cells_[cell].symbol, cells_[cell].geometry);
            // This point lies 7 units above the lower edge of the cell, in the middle of the strip
            // that cell_of_() leaves out. Differences in how text is drawn in captions therefore
            // don't count.
            draw(Text_symbol::create(cells_[cell].caption, {"DejaVu Sans", 7.5}),
                 std::make_shared<Geometry::Point>(middle_of_(cell) - Point_2D{0, height_ / 2.0}));
        }
    }

    Bitmap_ptr on_canvas_() const {
        const auto bitmap = Raster::Bitmap::create(sheet_width_(), sheet_height_());
        bitmap->fill(Raster::Color::white());
        Canvas_draw_helper painter(*bitmap, true);
        // The vertical scale is negative because bitmap rows run downwards while world y runs
        // upwards.
        painter.set_device_scale(pixels_per_point(), -pixels_per_point());
        // One map unit is one pixel, so a point measures as many units as it does pixels.
        painter.set_geom_units_per_point(pixels_per_point());
        painter.set_world_anchor(top_left);
        for_each_drawing_([&](const Symbol_ptr& symbol, const auto& geometry) {
            Cim_symbol_list list;
            symbol->push_symbols(list, 0, Symbol::Internal_symbol_use_case::drawing);
            painter.draw_symbols(list, geometry);
        });
        painter.finish();
        return bitmap;
    }

    Bitmap_ptr on_gpu_() const {
        Testing::Vector_scene scene(sheet_width_(), sheet_height_(),
                                    Testing::GL_context::Programs::glsl);
        scene.background = Raster::Color::white();
        // The scene is placed by its centre, unlike the canvas, which is anchored at the top left.
        // For a sheet of 1700 by 1300 the centre is (850, -650) from that corner.
        scene.show(top_left + Point_2D{sheet_width_() / 2.0, sheet_height_() / -2.0}, 1);
        const auto factory =
            scene.buffer->create_sequence_factory(Sequence_factory_mode::all_sequences, -1, 1);
        // Symbols and captions are numbered in one run from 1, so no two drawings share a number.
        int number = 0;
        for_each_drawing_([&](const Symbol_ptr& symbol, const auto& geometry) {
            ++number;
            const auto sequences =
                factory->create(symbol, geometry, {0, number}, 0, number, {}, {});
            // ASSERT_TRUE returns from the lambda only. A drawing that fails is reported and left
            // out, and the rest of the sheet still appears.
            ASSERT_TRUE(sequences);
            sequences->add_to_buffer(scene.buffer);
        });
        return scene.draw();
    }

    // Blurring evens out small shifts between the painters. It happens after the cut, so
    // neighbouring cells and captions can't bleed into the result.
    Bitmap_ptr cell_of_(const Raster::Bitmap& sheet, std::size_t cell, double blur) const {
        const auto part = Raster::Bitmap::create(width_, height_ - caption_height);
        // The sheet is shifted left and up until the cell's corner meets that of the part: by 340
        // and 130 pixels for cell 12 in cells of 170 by 130.
        part->copy_from(sheet, -int(cell % columns) * width_, -int(cell / columns) * height_);
        EXPECT_TRUE(Raster::blur(*part, blur, Raster::Edge::wrap));
        return part;
    }

    // Without the environment variable nothing is written, and the test result is the same.
    static void keep_(const std::string& file, const Raster::Bitmap& sheet) {
        if (const char* folder = std::getenv("KARTIX_TEST_PICTURES")) {
            EXPECT_TRUE(Raster::encode_image_file(std::filesystem::path(folder) / file, sheet,
                                                  Raster::Encoder_type::png));
        }
    }

    int width_;
    int height_;
    std::vector<Cell> cells_;
};

// Control points around (0, 0) in the form that a graphic's kind of conversion expects.
std::vector<Point_2D> sample_control_points(std::string_view type) {
    using namespace Plugin;
    // The number of points and their order matter, since each kind of conversion reads its points
    // by position. Coordinates are in map units, small enough for the cells of the sheet for lines
    // and areas.
    static const std::map<std::string_view, std::string_view> samples{
        {c_gct_polyline, "-50,-12; -22,0; 20,-4; 50,6"},
        {c_gct_polygon, "-60,-30; -66,20; 0,36; 64,22; 54,-32"},
        {c_gct_arrow, "65,12; -65,-12"},
        {c_gct_arrow_with_offset, "60,8; -20,8; -65,-18; 35,30"},
        {c_gct_arrow_with_tail, "55,0; -40,28; -40,-28"},
        {c_gct_circle, "0,0; -36,0"},
        {c_gct_circular, "0,0"},
        {c_gct_freehand_arrow, "-55,-22; 60,25; -10,15"},
        {c_gct_freehand_line, "-45,-25; 45,-25; 0,20"},
        {c_gct_freehand_reverse_arrow, "60,25; -55,-22; -10,15"},
        {c_gct_freehand_u, "-55,-25; 35,-25; 35,25; -55,25"},
        {c_gct_hook, "-60,-20; 35,-20; 35,25"},
        {c_gct_horns, "-40,26; -40,-26; 50,34; 50,-34"},
        {c_gct_open_triangle, "0,30; -50,-25; 50,-25"},
        {c_gct_parallel_lines, "-60,-18; 60,-10; 58,14"},
        {c_gct_parallel_lines_mid_line, "-42,-8; 42,8; 44,-2"},
        {c_gct_parallel_lines_with_ticks, "-55,14; 55,14; -55,-14; 55,-14"},
        {c_gct_rectangular, "-60,-6; 60,6"},
        {c_gct_rectangular_1_pt, "0,0"},
        {c_gct_t, "0,25; 0,-25; 50,25"},
        {c_gct_triple_arrow, "-45,-30; -45,30; 60,30"},
        {c_gct_two_line, "-50,0; 55,32; 55,-32"},
        {c_gct_two_line_3_or_4_pt, "0,-10; -72,10; 72,10"},
        {c_gct_u_or_t_shape, "40,30; 40,-30; -55,0"},
    };
    // at() throws for a kind that has no sample, so a kind newly used by a dictionary fails the
    // test until it gets one here.
    return Cim_rule_engine::control_points_string_to_points(samples.at(type));
}

class Built_dictionary : public testing::TestWithParam<const char*> {
protected:
    using Attributes = Values::Attribute_map;

    // The engines are registered before the adapter is created, under the names that the tests are
    // instantiated with. If the assertion fails, the body of the test doesn't run.
    void SetUp() override {
        Dictionary_adapter::register_rule_engine("mil2525c", Plugin::Mil2525c_rule_engine::create);
        Dictionary_adapter::register_rule_engine("app6b", Plugin::App6b_rule_engine::create);
        adapter = Dictionary_adapter::create(type, folder);
        ASSERT_TRUE(adapter);
    }

    // The keys of the items that meet an SQL condition.
    std::vector<std::string> keys_where(const std::string& condition) const {
        using Sqlite_rs::Connection;
        // The condition is pasted after an AND, so one with an OR needs parentheses. Ordering by
        // ID keeps the list stable, and the tests rely on that where they choose by random number
        // or by count.
        Connection file(folder + type + ".dat", Connection::Access::read_only);
        std::vector<std::string> keys;
        for (auto row = file.prepare("SELECT Key FROM ITEMS WHERE Key != '' AND " + condition +
                                     " ORDER BY ID");
             row.step();)
            keys.emplace_back(row[0].text());
        return keys;
    }

    std::shared_ptr<CIM_symbol> symbol_of(const Attributes& attributes) const {
        const auto symbol = CIM_symbol::create(CIM_symbol::CIM_symbol_type::multi_part);
        adapter->construct_cim_symbol(attributes, *symbol, 1);
        return symbol;
    }

    // Members are initialised in the order of declaration, and the folder is built from the type,
    // so the type must stay first.
    const std::string type = GetParam();
    const std::string folder = SYMBOLS_FOLDER + type + '/';
    std::shared_ptr<Dictionary_adapter> adapter;
};

TEST_P(Built_dictionary, every_key_is_found_and_draws_something) {
    const std::vector<std::string> keys = keys_where("true");
    EXPECT_GT(keys.size(), 4500u);
    for (const std::string& key : keys) {
        const Attributes attributes{{"sic", key}};
        const auto symbol = symbol_of(attributes);
        // These are assertions because the next line reads part 0, which a symbol without parts
        // lacks. A plain key must give exactly one part, named by the key and the dictionary, as
        // in "SFGPUCI---_mil2525c".
        ASSERT_EQ(symbol->parts().size(), 1u) << key;
        ASSERT_EQ(symbol->parts()[0].id, key + '_' + type);

        constexpr int side = 24;
        const auto image = adapter->get_symbol_image(attributes, side, side);
        ASSERT_TRUE(image) << key;
        int painted = 0;
        // Anything but fully zero counts as painted, and more than 4 of the 576 pixels must be.
        for (int y = 0; y < side; ++y)
            for (int x = 0; x < side; ++x)
                painted += image->bitmap()->pixel(x, y) != 0;
        EXPECT_GT(painted, 4) << key;
    }
}

TEST_P(Built_dictionary, has_every_modifier_that_the_engine_asks_for) {
    // One line and one area stand for all others here. front() needs a match, so both conditions
    // must find at least one key.
    const std::string line = keys_where("CLASS = 2 AND Key LIKE 'G%'").front();
    const std::string area = keys_where("CLASS = 3 AND Key LIKE 'G%'").front();
    // Many codes draw the same modifier, and the set counts it once.
    std::set<std::string> drawn;
    const auto collect = [&](const std::string& code) {
        const auto symbol = symbol_of({{"sic", code + "---"}});
        // Part 0 is the symbol itself, as the test above shows for plain keys. The modifiers
        // follow it.
        for (std::size_t i = 1; i < symbol->parts().size(); ++i)
            drawn.insert(symbol->parts()[i].id);
    };
    // All letters are tried, whether or not they mean something at that place. Those without a
    // modifier simply add nothing to the set.
    for (char letter = 'A'; letter <= 'Z'; ++letter) {
        for (const std::string& key : {std::string("SFGPUCI---"), line, area})
            collect(key + '-' + letter);
        // The letter goes into the second and fourth places at once, which tries all values of
        // both with 26 codes instead of 676. The code has 4 + 6 + 2 characters, and collect() adds
        // three to make 15.
        for (const std::string rest : {"MO", "NS", "NL", "D-", "H-"})
            collect(std::string{'S', letter, 'G', letter} + "UCI---" + rest);
        if (letter >= 'O' && letter <= 'Y')
            collect(std::string("SFGPUCI---M") + letter);
    }
    // The count is exact, so a modifier that goes missing and one that appears unexpectedly both
    // fail.
    EXPECT_EQ(drawn.size(), 72u);
}

TEST_P(Built_dictionary, random_points_with_modifiers_and_labels_look_alike_on_canvas_and_gpu) {
    const std::vector<std::string> keys = keys_where("CLASS = 1 AND LENGTH(Key) = 10");
    // The seed is fixed, and the standard defines the numbers that mt19937 gives. Taking
    // remainders instead of using a distribution, whose results vary between libraries, keeps the
    // sheet the same everywhere.
    std::mt19937 random(2525);
    const auto one_of = [&](std::string_view letters) {
        return letters[random() % letters.size()];
    };

    Military_sheet sheet(170, 130);
    for (int cell = 0; cell < 100; ++cell) {
        // The query takes keys of 10 characters only, so the code has 15 and the replacements
        // below hit its places 11 and 12.
        std::string code = keys[random() % keys.size()] + "-----";
        // This is a view into the code, not a copy. It sees later changes to those three
        // characters, and it would dangle if a step made the code longer, so all edits keep the
        // length.
        const std::string_view branch = std::string_view(code).substr(2, 3);
        // Three of the ten choices for the first letter are dashes, so some symbols go without
        // that modifier. The braces evaluate from left to right, which keeps the order of the
        // random draws fixed.
        if (branch == "GPU" || branch.starts_with('F') || code[0] == 'O')
            code.replace(10, 2, {one_of("-ABCDEFG--"), one_of("ABCDEFGHIJKLMN")});
        else if (branch == "GPE")
            code.replace(10, 2, {'M', one_of("OPQRSTUVWXY")});
        else if (branch == "GPI" || (code[0] == 'S' && code[2] == 'S' && cell % 2))
            code.replace(10, 2, branch == "GPI" ? "H-" : "NL");
        if (code[0] == 'S' && cell % 5 == 0)
            code[3] = one_of("CDXF");
        if (code[0] != 'G' && code[1] == 'F' && cell % 3 == 0)
            code[1] = 'D';

        Attributes attributes{{"sic", code}, {"uniqueDesignation", "A1"}, {"higherFormation", 22}};
        // Most cells carry two labels, which leaves the shape of the symbol easy to compare. Every
        // fourth one gets the full set around it.
        if (cell % 4 == 0)
            attributes.insert({{"dtg", "0930Z"},
                               {"altitudeDepth", "FL90"},
                               {"type", "T7"},
                               {"speed", "30"},
                               {"reinforcedReduced", "(+)"},
                               {"staffComments", "NOTE"},
                               {"additionalInformation", "MORE"},
                               {"evaluationRating", "B2"}});
        if (branch == "GPE")
            attributes["quantity"] = 12;
        // The arguments are evaluated before add() runs, so next_middle() still means this
        // symbol's own cell.
        sheet.add(code, symbol_of(attributes),
                  std::make_shared<Geometry::Point>(sheet.next_middle()));
    }
    sheet.compare(type + "_points", 2, 0.3);
}

TEST_P(Built_dictionary, lines_and_areas_look_alike_on_canvas_and_gpu) {
    const auto map = Geometry::Spatial_reference::create(3857);
    const Plugin::Gct_tables& conversions = Plugin::Gct_tables::of(type);

    Military_sheet sheet(180, 110);
    std::size_t count = 0;
    for (std::string code : keys_where("CLASS != 1 AND Key LIKE 'GF%'")) {
        // The count rises on the next line, so both lines see the same value. Code 0 gets "-I--X"
        // and F, code 1 gets "----X" and H, code 3 N and code 6 U; code 7 begins again.
        code += count % 7 == 0 ? "-I--X" : "----X";
        code[1] = "FHFNFHU"[count++ % 7];
        // The table's keys leave out the first two characters and have A in place of the fourth.
        // For "GFGPGLB---" the key tried is "GAGLB---". If it is there, the code gets the A too,
        // so that later look-ups meet that entry.
        if (conversions.line_gct_table.contains(std::string{code[2], 'A'} + code.substr(4, 6)))
            code[3] = 'A';
        const Attributes attributes{{"sic", code},   {"uniqueDesignation", "A1"},
                                    {"_wkid", 3857}, {"Radius", 36},
                                    {"width", 56},   {"length", 110}};
        // The adapter decides whether the code is a line or an area, and this chooses the table
        // that names its kind of conversion. The attributes hold a copy of the code, so they are
        // made after its last change.
        const bool is_area = adapter->symbol_attributes_to_geometry_type(attributes) ==
                             Geometry::Geometry::GEOMETRY_POLYGON;

        const auto points = std::make_shared<Geometry::Multi_point>();
        // The samples lie around (0, 0) and are moved to the cell. Its middle stays put during the
        // loop, because add() comes later.
        for (const Point_2D point : sample_control_points(is_area ? conversions.area_type(code)
                                                                  : conversions.line_type(code)))
            points->add(sheet.next_middle() + point);
        const auto geometry =
            adapter->get_derived_geometry_from_control_points(attributes, points, map);
        ASSERT_TRUE(geometry) << code;
        sheet.add(code, symbol_of(attributes), geometry);
    }
    // Guards against a query that matches little or nothing, with which the loop would pass
    // without testing much.
    EXPECT_GT(count, 200u);

    // Patterns along lines and in areas start elsewhere on the GPU.
    sheet.compare(type + "_graphics", 6, 0.5);
}

// The names become part of the test names, where only letters, digits and underscores are allowed.
INSTANTIATE_TEST_SUITE_P(standards, Built_dictionary, testing::Values("mil2525c", "app6b"),
                         [](const auto& info) { return std::string(info.param); });

} // namespace
} // namespace Vorl_runtimecore::Map_renderer
