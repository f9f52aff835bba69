/*
 * Checks the UTM, MGRS and USNG grids against military references from the projection engine and
 * values from GeoConvert. Mgrs_reference turns a point of the map into its square, easting and
 * northing, and the helpers use it to judge the built lines and labels. One test runs these
 * helpers over all places and levels in the tables; the others look at single matters such as
 * spacing, rotation, the ends of zones, styles and panning. Level 0 is that of the zones, and
 * levels 1 to 4 go from 100 km down to 100 m.
 */
#include "core/common/exception.h"
#include "core/map_renderer/grids/tests/grid_scene.h"
#include "core/map_renderer/grids/utm_grid.h"
#include "core/map_renderer/grids/utm_math.h"
#include "core/map_renderer/view/view_math.h"

#include <gtest/gtest.h>

namespace Vorl_runtimecore::Map_renderer {

namespace {

using Geometry::Point_2D;
using Grid_type = Grid_layer::Grid_type;

// Writing and reading references must use the same mode, or the letters would not lead back to the
// same place.
constexpr auto automatic_letters = Geometry::Spatial_reference::Mgrs_conversion_mode::automatic;

// An MGRS reference to the metre, by the projection engine: it shares no code with the grids'
// lines.
struct Mgrs_reference {
    Mgrs_reference(const Grid_scene& scene, Point_2D map_point) {
        const std::string text = scene.wgs84->to_military_grid(automatic_letters, 5, false, false,
                                                               {scene.to_geographic(map_point)})[0];
        // The last ten characters are the digits, five for each coordinate: 33UUV8400035000 gives
        // 33UUV, 84,000 and 35,000. Counting from the end is needed because the front varies in
        // length; a polar reference has no zone number.
        square = text.substr(0, text.size() - 10);
        easting = std::stoi(text.substr(text.size() - 10, 5));
        northing = std::stoi(text.substr(text.size() - 5));
    }

    std::string square;
    // Metres within the square, from 0 to 99,999.
    int easting, northing;
};

// The distance to the nearest multiple on either side: with an interval of 1000, both 5 and 995
// are 5 metres off. The coordinate must not be negative.
int metres_off_line(int coordinate, int interval) {
    return std::min(coordinate % interval, interval - coordinate % interval);
}

// Most of these places have a complication in view: an irregular zone, a change of hemisphere, the
// antimeridian, a pole, the rim of a cap, or a map whose projection or datum is not that of the
// grid.
const struct {
    const char* name;
    int wkid;
    Point_2D centre;
    double rotation;
} mgrs_places[] = {
    {"zone edge", 3857, {12, 53.5}, 0},
    {"Norway", 3857, {3, 56}, 30},
    {"Svalbard", 4326, {9, 78}, 0},
    {"equator", 4326, {36, 0}, 0},
    {"antimeridian", 3857, {180, -17.5}, 0},
    {"antimeridian inside the map", 3832, {180, -17.5}, 0},
    {"edge of that map", 3832, {-30, 40}, 0},
    {"antimeridian west of the map's edge", 4284, {180, 66.9}, 0},
    {"antimeridian east of the map's edge", 4720, {180, -16.8}, 0},
    {"a map in the next zone", 32633, {12, 52}, 0},
    {"another datum", 27700, {0, 52}, 0},
    {"north pole", 3413, {0, 90}, 0},
    {"rim of the northern cap", 32661, {180, 84}, 0},
    {"south pole", 3031, {0, -90}, 45},
    {"rim of the southern cap", 3031, {-66, -80}, 0},
};

// Ordered from coarse to fine, as the levels of the layer are: the first entry belongs to level 1.
const struct {
    int interval;
    double scale;
} mgrs_levels[] = {{100'000, 2'000'000}, {10'000, 300'000}, {1000, 30'000}, {100, 4000}};

// The south-west one of the square around a place, unless it lies in another zone.
std::optional<Point_2D> corner_of_square(const Grid_scene& scene, Point_2D place, int interval) {
    // Adding 100,000 and dropping the first digit keeps the leading zeros: 4321 at an interval of
    // 1000 becomes 4000, then 104000, then "04000". Without them the reference would be read with
    // another precision.
    const auto digits = [&](int metres) {
        return std::to_string(100'000 + metres / interval * interval).substr(1);
    };
    const Mgrs_reference at(scene, place);
    try {
        const Point_2D corner = scene.to_map(scene.wgs84->from_military_grid(
            {at.square + digits(at.easting) + digits(at.northing)}, automatic_letters)[0]);
        // The corner is read back because it may lie beyond the edge of the zone. The engine then
        // answers in the neighbour's coordinates, which are not round there, and the corner is
        // dropped. One metre is allowed because references are cut to whole metres, so that 84,000
        // may come back as 83,999.
        const Mgrs_reference again(scene, corner);
        if (metres_off_line(again.easting, interval) <= 1 &&
            metres_off_line(again.northing, interval) <= 1)
            return corner;
    } catch (const Common::Exception&) { // too far outside its cell to be read
    }
    return std::nullopt;
}

// No line lies where the notation has none, and none is missing at a corner of a square in view.
void expect_true_mgrs_lines(const Grid_scene& scene, const Grid_sequences& built, int interval) {
    // The scale refers to 96 pixels per inch: at 1:30,000 a pixel is about 7.9 m.
    const double metres_per_pixel = scene.display->scale() * 0.0254 / 96;
    for (const Grid_sequences::Line& line : built.lines())
        for (std::size_t i = 1; i < line.points.size(); ++i) {
            const Point_2D a = line.points[i - 1], b = line.points[i];
            if (Point_2D::distance(a, b) < 3 * scene.display->units_per_pixel())
                continue; // it may end on the edge of a zone
            // The middle of a segment is tested, as its ends may lie on the edge of a zone, where
            // the reference can belong to either side.
            const Mgrs_reference at(scene, (a + b) * 0.5);
            // Three degrees east is the central meridian of zone 31, thus its easting 500,000, and
            // in band V also the beginning of zone 32. A point on this line may be read in 32V,
            // where its easting is not round.
            const bool is_on_edge_of_31V = std::abs(scene.to_geographic(a).x - 3) < 1e-6;
            // It is enough that one coordinate is round, as a line keeps either its easting or its
            // northing. The tolerance is a metre for the cut digits and half a pixel for the
            // drawing, about 5 m at 1:30,000.
            ASSERT_TRUE(is_on_edge_of_31V || std::min(metres_off_line(at.easting, interval),
                                                      metres_off_line(at.northing, interval)) <=
                                                 1 + metres_per_pixel / 2)
                << at.square << ' ' << at.easting << ' ' << at.northing;
        }

    // Samples 11 by 11 places across the window. Several may share a corner, which is then tested
    // again.
    int corners = 0;
    for (double x = 5; x < 800; x += 79)
        for (double y = 5; y < 600; y += 59) {
            Point_2D place = scene.display->display_to_map({x, y});
            // On a map that wraps, the place may be in another copy of the world, whereas the
            // lines are compared in one.
            place.x = normalize_x(place.x, scene.display->world_width());
            const auto corner = corner_of_square(scene, place, interval);
            // Corners out of view need no line, and those next to the antimeridian may have theirs
            // on the other edge of the map.
            if (!corner || !scene.display->visible_bounds().contains(*corner) ||
                std::abs(scene.to_geographic(*corner).x) > Grid_util::c_max_lon_degrees)
                continue;
            ++corners;
            ASSERT_LT(scene.pixels_to_line(built, *corner), 1) << x << ' ' << y;
        }
    // If all corners were skipped, the loop would pass without having tested a line.
    EXPECT_GT(corners, 0);
}

void expect_true_mgrs_labels(const Grid_scene& scene, const Grid_sequences& built, int interval) {
    EXPECT_FALSE(built.labels().empty());
    for (const auto& [point, text, placement, color] : built.labels()) {
        const Mgrs_reference at(scene, point);
        if (interval == 100'000) {
            // Of 33UUV the label shows only UV.
            EXPECT_EQ(text, at.square.substr(at.square.size() - 2));
        } else if (text.back() == 'e' || text.back() == 'n') {
            const int coordinate = text.back() == 'e' ? at.easting : at.northing;
            // The finest level writes five digits and a letter, as in 84000e; the coarser ones
            // write whole kilometres, as in 84e.
            EXPECT_EQ(text.size(), interval == 100 ? 6u : 3u);
            // The 20 makes up for a point that falls just short of its line: 83,999 becomes 84,019
            // and then 84,000. The remainder takes 99,999 across the edge of the square to 0, for
            // which the label is 00.
            EXPECT_EQ(std::stoi(text) * (interval == 100 ? 1 : 1000),
                      (coordinate + 20) % 100'000 / 100 * 100);
        } else if (metres_off_line(at.easting, 100'000) > 1 &&
                   metres_off_line(at.northing, 100'000) > 1) {
            // On an edge of a 100 km square the reference could name either neighbour, so the
            // designation is compared only away from it.
            EXPECT_EQ(text, at.square);
        }
    }
}

} // namespace

// By GeoConvert, zones 32 and 33 meet at 51.9° north in 32UQC and 33UTT, each 6 km wide there.
TEST(Military_grids, a_sliver_of_a_square_gets_its_letters_once_they_fit) {
    const auto has_slivers = [](const Grid_sequences& built) {
        const auto texts = Grid_scene::texts_of(built);
        // The large squares beside the slivers must have their letters at both scales; only the
        // answer for the slivers may change.
        EXPECT_TRUE(texts.contains("PC") && texts.contains("UT"));
        return texts.contains("QC") && texts.contains("TT");
    };
    // At this latitude a pixel covers about 326 m of ground at 1:2,000,000, so 6 km are some 18
    // pixels. At 1:1,050,000 they are about 35, which is enough for two letters.
    Grid_scene scene(Grid_type::mgrs, {3857, {12, 51.9}, 2'000'000});
    EXPECT_FALSE(has_slivers(scene.build(1)));
    scene.display->set_scale(1'050'000);
    EXPECT_TRUE(has_slivers(scene.build(1)));
}

TEST(Military_grids, the_letters_of_squares_keep_apart) {
    for (const auto& [name, wkid, centre, rotation] : mgrs_places) {
        Grid_scene scene(Grid_type::mgrs, {wkid, centre, 4'900'000});
        const Grid_sequences built = scene.build(1);
        for (const Grid_sequences::Label& a : built.labels())
            for (const Grid_sequences::Label& b : built.labels()) {
                // Being apart in one direction is enough: letters side by side need more than 20
                // pixels, letters above each other more than 11.
                const Point_2D apart = (a.point - b.point) / scene.display->units_per_pixel();
                ASSERT_TRUE(&a == &b || std::abs(apart.x) > 20 || std::abs(apart.y) > 11)
                    << name << ": " << a.text << ' ' << b.text;
            }
    }
}

TEST(Military_grids, numbers_and_designations_keep_apart) {
    constexpr double halo_and_free_space = 6;
    for (const double rotation : {0, 30, 90})
        for (const auto& [level, scale] : {std::pair{4, 3000.},
                                           {4, 5500.},
                                           {4, 7800.},
                                           {4, 9900.},
                                           {3, 60'000.},
                                           {3, 95'000.},
                                           {2, 700'000.}}) {
            SCOPED_TRACE(testing::Message() << scale << ", turned by " << rotation);
            Grid_scene scene(Grid_type::mgrs, {3857, {13.26, 53.56}, scale, rotation});
            const Grid_sequences built = scene.build(level);
            auto areas = Grid_sequences::areas_of(built.labels(), 1, *scene.display);
            // Each area loses six pixels at every side first, so only the writing itself must not
            // overlap, while the margins may.
            for (Labeling::Rect& area : areas)
                area.expand(-halo_and_free_space * scene.display->units_per_pixel());
            std::set<char> kinds; // by the last letter
            for (std::size_t i = 0; i < areas.size(); ++i) {
                // Labels outside the view take part in the overlap test but do not count as proof
                // that a kind is shown.
                if (scene.display->visible_bounds().contains(built.labels()[i].point))
                    kinds.insert(built.labels()[i].text.back());
                for (std::size_t k = 0; k < i; ++k)
                    ASSERT_FALSE(areas[i].overlaps(areas[k]))
                        << built.labels()[i].text << ' ' << built.labels()[k].text;
            }
            // Eastings end in e and northings in n, so a third kind can only come from a
            // designation, which ends in the letter of its square.
            EXPECT_TRUE(kinds.contains('e') && kinds.contains('n') && kinds.size() > 2);
        }
}

TEST(Military_grids, a_number_runs_along_its_line_however_the_map_is_turned) {
    for (const auto& [type, level] : {std::pair{Grid_type::mgrs, 4}, {Grid_type::lat_lon, 1}}) {
        Grid_scene scene(type, {3857, {13.26, 53.56}, 4000});
        // Sets the geographic labels beside the intersections, so that they follow their lines as
        // those of MGRS do here.
        scene.layer->apply_grid_properties(
            {{Grid_property_tag::lat_lon_label_style, int(Grid_axes_label_style::intersections)}});
        for (const double rotation : {0, 50, 90, 130, 180, 270, 355}) {
            // The turn is about the middle of the window.
            scene.display->set_orientation(rotation, 400, 300);
            const Grid_sequences built = scene.build(level);
            std::set<char> kinds;
            for (const auto& [point, text, placement, color] : built.labels()) {
                if (text.back() != 'e' && text.back() != 'n')
                    continue;
                // An angle that is aligned to the screen lacks the map's rotation, which is added
                // so that both sorts compare alike.
                const double on_map = placement.angle + (placement.screen_aligned ? rotation : 0);
                // Eastings are compared with 90 degrees and northings with 0. The remainder by 180
                // accepts both directions along a line.
                const double off_line = std::remainder(on_map - (text.back() == 'e' ? 90 : 0), 180);
                EXPECT_LT(std::abs(off_line), 0.1) << text << " at " << rotation;
                // On the screen a text may run at -45 to 135 degrees, that is within 90 of 45.
                // With the map turned by 180, an easting at 90 on the map would be at -90 on the
                // screen and fail; it has to be at 270, which gives 90.
                const double from_level = std::remainder(on_map - rotation - 45, 360);
                EXPECT_LE(std::abs(from_level), 90.1) << text << " is upside down at " << rotation;
                kinds.insert(text.back());
            }
            EXPECT_EQ(kinds.size(), 2u) << rotation;
        }
    }
}

// At the scale where one level ends and the next begins, both have the same nodes.
TEST(Military_grids, no_two_levels_label_the_same_scale) {
    // The limit belongs to the finer level: at exactly 1:1,000,000 level 2 has labels and level 1
    // has none.
    for (const auto& [level, scale] : {std::pair{1, 1e6}, {2, 1e5}, {3, 1e4}}) {
        Grid_scene scene(Grid_type::mgrs, {3857, {13.26, 53.56}, scale});
        EXPECT_TRUE(scene.build(level).labels().empty()) << scale;
        EXPECT_FALSE(scene.build(level + 1).labels().empty()) << scale;
    }
}

// The view is 13.5 km high by the map's metres, and half of that on the ground.
TEST(Military_grids, a_view_far_north_has_eastings_and_northings_wherever_it_lies) {
    Grid_scene scene(Grid_type::mgrs, {3857, {27, 60}, 85'000});
    // Twelve small steps to the north-east shift the window against the squares, so that success
    // does not hang on one lucky position.
    for (int step = 0; step < 12; ++step) {
        scene.display->set_map_anchor(scene.to_map({27 + step * 0.02, 60 + step * 0.01}));
        scene.layer->set_style(3, scene.layer->style(3)); // so that all is built anew
        const Grid_sequences built = scene.build(3);
        // The designation of zone 35, band V, must stand within the window itself; labels are also
        // built beyond its edges.
        EXPECT_TRUE(std::ranges::any_of(built.labels(), [&](const Grid_sequences::Label& label) {
            return label.text.starts_with("35V") &&
                   scene.display->visible_bounds().contains(label.point);
        })) << step;
    }
}

TEST(Military_grids, lines_and_labels_agree_with_the_notation) {
    for (const auto& [name, wkid, centre, rotation] : mgrs_places)
        for (int level = 1; const auto& [interval, scale] : mgrs_levels) {
            SCOPED_TRACE(std::string(name) + ", every " + std::to_string(interval));
            Grid_scene scene(Grid_type::mgrs, {wkid, centre, scale, rotation});
            // Level starts at 1 again for each place and keeps pace with the intervals.
            const Grid_sequences built = scene.build(level++);
            expect_true_mgrs_lines(scene, built, interval);
            expect_true_mgrs_labels(scene, built, interval);
        }
}

// From GeoConvert -m -p -5.
TEST(Military_grids, squares_have_their_letters) {
    // Several pairs lie on two sides of an irregular edge or of the antimeridian: 2.5 and 3.5
    // degrees east in band V, for example, belong to zones 31 and 32 and have letters from
    // different series.
    const std::tuple<int, Point_2D, std::string> cases[] = {
        {3857, {3.5, 60.5}, "JN"},  {3857, {2.5, 60.5}, "DH"},    {3857, {8.5, 79.5}, "FJ"},
        {3857, {33.5, 79.5}, "CJ"}, {3857, {179.7, -17.5}, "YF"}, {3857, {-179.7, -17.5}, "BA"},
        {3857, {36.8, -0.4}, "BV"}, {3413, {40, 88}, "BF"},       {3031, {-100, -86}, "TM"}};
    // Exactly once: a square cut by the edge of a zone or of the map must not be named twice.
    for (const auto& [wkid, place, letters] : cases)
        EXPECT_EQ(Grid_scene::texts_of(Grid_scene(Grid_type::mgrs, {wkid, place, 3e6}).build(1))
                      .count(letters),
                  1u)
            << letters;
}

// From GeoConvert -n of 33UUV8400035000.
TEST(Military_grids, the_series_are_right_to_a_millimetre) {
    const Point_2D geographic{13.249050368, 53.551058173};
    // The functions count eastings from the central meridian, without the usual 500,000, so this
    // one is -116,000.
    const Point_2D utm{384'000 - 500'000, 5'935'000};
    EXPECT_LT(Point_2D::distance(LatLonToUTM(33, geographic), utm), 1e-3);
    // A hundred-millionth of a degree is about a millimetre on the ground.
    EXPECT_LT(Point_2D::distance(UTMToLatLon(33, utm), geographic), 1e-8);
}

TEST(Military_grids, the_whole_world_has_each_cell_and_each_side_once) {
    // Sixty zones of twenty bands make 1200 cells. Band X lacks zones 32, 34 and 36, which leaves
    // 1197.
    for (const auto& [type, cells] : {std::pair{Grid_type::utm, 1197u}, {Grid_type::usng, 123u}}) {
        Grid_scene scene(type, {4326, {0, 0}, 2e8});
        Grid_style style = scene.layer->style(0);
        // At 1:200,000,000 the names would otherwise be hidden by the style's limit.
        style.label_min_scale = 0;
        scene.layer->set_style(0, style);
        const Grid_sequences built = scene.build(0);
        const auto texts = Grid_scene::texts_of(built);
        EXPECT_EQ(std::set(texts.begin(), texts.end()).size(), cells);
        EXPECT_EQ(texts.count("05Q"), 1u);
        EXPECT_TRUE(built.lines_complete);

        // Two neighbours share each side, and a side drawn for both would have the same middle
        // twice. Middles are compared to a hundredth of a degree.
        std::set<std::pair<long, long>> middles;
        for (const Grid_sequences::Line& line : built.lines()) {
            const Point_2D middle = (line.points.front() + line.points.back()) * 0.5;
            EXPECT_TRUE(
                middles.emplace(std::lround(middle.x * 100), std::lround(middle.y * 100)).second)
                << middle.x << ' ' << middle.y;
        }
    }
}

TEST(Military_grids, zones_end_where_they_should) {
    // The flag tells whether a line passes within a pixel. In band V the edge moves from 6 to 3
    // degrees east, but at 66 north it is back at 6. Around Svalbard edges are at 9, 21 and 33
    // instead of every six degrees. Bands end at 72 and 84 north and 80 south but not at 80 north,
    // as band X is 12 degrees high. The last case is the line between the halves of the cap.
    const std::tuple<int, Point_2D, bool> cases[] = {
        {3857, {3, 60}, true},   {3857, {6, 60}, false},  {3857, {6, 66}, true},
        {3857, {9, 78}, true},   {3857, {12, 78}, false}, {3857, {21, 78}, true},
        {3857, {33, 78}, true},  {3857, {42, 78}, true},  {3857, {7, 72}, true},
        {3857, {20, 84}, true},  {3857, {20, -80}, true}, {3857, {20, 80}, false},
        {32633, {12, 52}, true}, {3413, {100, 84}, true}, {3413, {0, 88}, true}};
    for (const auto& [wkid, place, has_line] : cases) {
        Grid_scene scene(Grid_type::utm, {wkid, place, 10'000});
        EXPECT_EQ(scene.pixels_to_line(scene.build(0), scene.to_map(place)) < 1, has_line)
            << place.x << ' ' << place.y;
    }
}

TEST(Military_grids, the_halves_of_a_cap_have_their_letters) {
    for (const auto& [wkid, pole, letters] : {std::tuple{3413, 90., "YZ"}, {3031, -90., "AB"}}) {
        Grid_scene scene(Grid_type::utm, {wkid, {0, pole}, 3e6});
        std::string found;
        for (const Grid_sequences built = scene.build(0); const auto& label : built.labels())
            if (label.text.size() == 1)
                found += label.text + Mgrs_reference(scene, label.point).square[0];
        EXPECT_EQ(found, std::string(2, letters[0]) + std::string(2, letters[1]));
    }
}

TEST(Military_grids, usng_ends_with_the_united_states) {
    EXPECT_FALSE(Grid_scene(Grid_type::usng, {3857, {-77, 38.9}, 30'000}).build(3).lines().empty());
    // The second place lies in the Pacific between California and Hawaii, where a single box
    // around both would include it.
    for (const Point_2D abroad : {Point_2D{13, 53}, {-140, 35}})
        EXPECT_TRUE(Grid_scene(Grid_type::usng, {3857, abroad, 30'000}).build(3).lines().empty());
}

TEST(Military_grids, a_line_of_a_coarser_level_follows_its_style) {
    Grid_scene scene(Grid_type::mgrs, {3857, {15, 53}, 300'000});
    // Starts from 0, so a level that was not built again after a change of style would fail the
    // test as well.
    const auto widest = [&] {
        int width = 0;
        for (const Grid_sequences built = scene.build(2); const auto& line : built.lines())
            width = std::max(width, line.width);
        return width;
    };
    EXPECT_EQ(widest(), 2);
    scene.layer->set_style(1, {.line_width = 7});
    EXPECT_EQ(widest(), 7);
    // A coarser level that hides its lines no longer lends them its style.
    scene.layer->set_style(1, {.line_width = 7, .lines_visible = false});
    EXPECT_EQ(widest(), 2);
}

TEST(Military_grids, labels_on_the_screens_axes_follow_a_pan) {
    using namespace Grid_axes_label_style;
    Grid_scene scene(Grid_type::mgrs, {3857, {13.26, 53.56}, 30'000});
    scene.layer->apply_grid_properties({{Grid_property_tag::mgrs_label_style, int(left | top)},
                                        {Grid_property_tag::mgrs_label_offset, 15.f}});
    // The first build brings the lines. The pan of 30 by 10 pixels stays within them, so the
    // second build must return labels alone, at their new places.
    scene.build(3);
    scene.display->set_map_anchor(scene.display->display_to_map({430, 310}));
    const Grid_sequences built = scene.build(3);
    EXPECT_TRUE(built.lines().empty());
    // One designation stands in each corner of the window.
    EXPECT_EQ(Grid_scene::texts_of(built).count("33UUV"), 4u);
    EXPECT_GT(built.labels().size(), 9u);
    for (const auto& label : built.labels()) {
        const Point_2D pixel = scene.display->map_to_display(label.point);
        const Mgrs_reference at(scene, label.point);
        if (label.text.back() == 'e') {
            // The offset of 15 points is 20 pixels at 96 per inch. Pixel rows count upwards here,
            // so 580 of 600 is 20 below the top edge.
            EXPECT_NEAR(pixel.y, 580, 0.01);
            EXPECT_NEAR(at.easting, std::stoi(label.text) * 1000, 1);
        } else if (label.text.back() == 'n') {
            EXPECT_NEAR(pixel.x, 20, 0.01);
            EXPECT_NEAR(at.northing, std::stoi(label.text) * 1000, 1);
        }
    }
}

} // namespace Vorl_runtimecore::Map_renderer
