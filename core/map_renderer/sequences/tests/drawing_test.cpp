/*
 * Draws lines, areas and markers into small offscreen pictures and checks the pixels, and also the
 * ids that picking gives back. A typical test fills a scene's buffer through Sequence_maker, sets
 * the view with show, and compares what draw returns with a reference: distances from
 * distance_to_path, a canvas picture in difference_from_canvas, or a second picture of the same
 * shapes made in another way. The limits leave room for anti-aliasing, and in several tests a
 * count of covered pixels keeps an empty picture from passing. The last test runs a layer in a
 * whole map instead.
 */
#include "core/map_renderer/layers/tests/test_layers.h"
#include "core/map_renderer/sequences/tests/test_sequences.h"
#include "core/map_renderer/view/support.h"
#include "core/raster/canvas.h"
#include "testing/map/offscreen_map.h"

#include <gmock/gmock.h>

namespace Vorl_runtimecore::Map_renderer {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

// The width of the Web Mercator world in metres, 2 pi times 6378137. The antimeridian lies at half
// of it.
constexpr double mercator_world = 40075016.68557849;

// Projects the point onto each segment and clamps to its ends. From (0, 0) to (10, 0), the point
// (5, 3) has t = 0.5 and distance 3, while (13, 4) has t = 1.3, clamped to 1, and distance 5. A
// segment of no length gives NaN, which std::min passes over as its second argument. With fewer
// than two points the result is infinite.
double distance_to_path(Point_2D point, const std::vector<Point_2D>& path) {
    double nearest = INFINITY;
    for (std::size_t i = 1; i < path.size(); ++i) {
        const Point_2D step = path[i] - path[i - 1];
        const double t = (point - path[i - 1]).dot_product(step) / step.sqr_length();
        nearest = std::min(nearest,
                           Point_2D::distance(point, path[i - 1] + step * std::clamp(t, 0.0, 1.0)));
    }
    return nearest;
}

// By how many pixels the edges of a red line lie off where they belong; joins, which are not quite
// round, are left out.
double worst_edge_error(Vector_scene& scene, std::vector<Point_2D> path, double width) {
    // The path is a copy, so it can be turned into screen pixels here, where the line's width is
    // given too.
    for (Point_2D& point : path)
        point = scene.to_screen(point);
    const auto picture = scene.draw();
    double worst = 0;
    int covered = 0;
    for (int y = 0; y < picture->height(); ++y)
        for (int x = 0; x < picture->width(); ++x) {
            const Point_2D middle{x + 0.5, y + 0.5};
            // Leaves out what is closer than one width to a point of the path, and with that the
            // caps as well as the joins.
            const auto is_near = [&](Point_2D p) { return Point_2D::distance(p, middle) < width; };
            // The coverage expected of a smooth edge falls from 1 to 0 over one pixel. For a width
            // of 4 it is 1 at a distance of 1.5, 0.5 at 2 and 0 at 2.5.
            const double expected =
                std::clamp(width / 2 + 0.5 - distance_to_path(middle, path), 0.0, 1.0);
            covered += expected > 0;
            if (std::ranges::none_of(path, is_near))
                worst = std::max(worst,
                                 std::abs((picture->pixel(x, y) >> 16 & 255) / 255.0 - expected));
        }
    // Counts what the path should cover, not what was drawn: a path that misses the view would
    // otherwise pass with no error at all.
    EXPECT_GT(covered, 300);
    return worst;
}

TEST(Sequence_drawing, lines_keep_their_place_at_the_scale_of_a_street) {
    // In units per pixel, so the picture is 6 units wide and shows both bends of the path. Near
    // 16832542.3 neighbouring floats are 2 units apart, which is 40 pixels here, so a position
    // rounded to float would be far off.
    constexpr double resolution = 0.05;
    // The last centre, at -3 * seam + 0.3, is beside the antimeridian again, a whole world further
    // west than -seam.
    const double seam = mercator_world / 2;
    const struct {
        const char* name;
        Point_2D centre;
        double world_width;
    } views[] = {{"far from the origin", {16832542.3, -4011198.7}, -1},
                 {"east of the antimeridian", {seam + 0.4, -1900000.2}, mercator_world},
                 {"west of it", {seam - 0.4, -1900000.2}, mercator_world},
                 {"in another copy of the world", {-3 * seam + 0.3, 7000000.1}, mercator_world}};
    for (const Programs programs : {Programs::glsl, Programs::arb}) {
        Vector_scene scene(120, 120, programs);
        for (const auto& [name, centre, world_width] : views)
            for (const double rotation : {0.0, 37.0}) {
                // The line begins thousands of kilometres away.
                const std::vector<Point_2D> path{
                    centre + Point_2D{-6e6, -3e6}, centre + Point_2D{-1.3, 0.7},
                    centre + Point_2D{1.1, -1.2}, centre + Point_2D{900, 1500}};
                // The scene is used for several views, and the line of the one before must not
                // show in this one.
                scene.buffer->clear_buffer();
                Sequence_maker{scene.buffer, world_width}.line(path, 4, resolution);
                scene.show(centre, resolution, rotation, world_width);
                EXPECT_LT(worst_edge_error(scene, path, 4), 0.2) << name << ", turned " << rotation;
            }
    }
}

TEST(Sequence_drawing, a_track_that_jumps_around_the_world_does_not_fill_the_memory) {
    Vector_scene scene(40, 40);
    std::vector<Point_2D> track;
    // Every step crosses 2e7 units, or 2e8 pixels at this resolution. The limit below allows about
    // 500 vertices for each point, so their number must not grow with the length in pixels.
    for (int i = 0; i < 1000; ++i)
        track.push_back({i % 2 * 2e7, double(i)});
    const auto line = Sequence_maker{scene.buffer}.line(track, 2, 0.1);
    EXPECT_LT(line->vertex_list().vertices().size(), 500'000);
}

TEST(Sequence_drawing, joins_leave_no_gap_and_cover_nothing_twice) {
    Vector_scene scene(200, 120);
    // The repeated point makes a segment that has no direction of its own, between two that do.
    const std::vector<Point_2D> path{{10, 10},  {60, 20},  {60, 20}, {70, 90},
                                     {130, 90}, {130, 30}, {190, 20}};
    Sequence_maker{scene.buffer}.line(path, 12)->apply_alpha(128);
    const auto picture = scene.draw();
    // Checks the part from {60, 20} to {130, 30} with its bends, up to 4 pixels from the middle of
    // a line that reaches 6, so smooth edges stay out of it. A gap would show as 0, and a place
    // covered twice as about 192.
    for (int y = 0; y < 120; ++y)
        for (int x = 16; x < 184; ++x)
            if (distance_to_path({x + 0.5, 119.5 - y}, {path.begin() + 2, path.end() - 1}) < 4) {
                ASSERT_NEAR(picture->pixel(x, y) >> 16 & 255, 128, 2) << x << ", " << y;
            }
}

// The specks that overlapping bands would leave, and the notches of edges that came first.
TEST(Sequence_drawing,
     a_translucent_line_tints_each_pixel_once_wherever_it_folds_or_crosses_itself) {
    std::vector<Point_2D> path;
    for (int i = 0; i <= 400; ++i) { // steps of half a pixel, bends tighter than the line is wide
        const double t = i / 400.0;
        path.push_back({30 + 140 * t + 4 * std::sin(90 * t), 60 + 25 * std::sin(14 * t)});
    }
    path.insert(path.end(), {{100, 100}, {100, 20}}); // across what has been drawn
    for (const Programs programs : {Programs::glsl, Programs::arb})
        for (const double zoom : {1.0, 0.6, 2.0}) {
            Vector_scene scene(200, 120, programs);
            const Sequence_maker make{scene.buffer};
            make.line(path, 16, 1, Simple_line_symbol_style::Solid, 1, {}, red.with_alpha(128));
            make.line({{20, 110}, {180, 110}, {180, 10}}, 8, 1, Simple_line_symbol_style::Solid, 2,
                      {}, red.with_alpha(128));
            // The lines were made for a resolution of 1 and are not made again for the other
            // zooms.
            scene.show({100, 60}, 1 / zoom);
            const auto picture = scene.draw();
            int wrong = 0;
            for (int y = 0; y < 120; ++y)
                for (int x = 0; x < 200; ++x) {
                    // Rows count downwards and display coordinates upwards, so the middle of row 0
                    // is at 119.5.
                    const Point_2D place = scene.display->display_to_map({x + 0.5, 119.5 - y});
                    // Widths are in pixels at any zoom, so the distance is scaled and the half
                    // width of 8 is not. At a zoom of 2, a place 3 units away is 6 pixels off and
                    // lies 2 inside.
                    const double inside = 8 - distance_to_path(place, path) * zoom;
                    const double other =
                        4 - distance_to_path(place, {{20, 110}, {180, 110}, {180, 10}}) * zoom;
                    const int shown = picture->pixel(x, y) >> 16 & 255;
                    // Pixels within 1 of either edge are skipped. One line leaves 128, and both
                    // leave 128 + 128 * 127 / 255, about 192; a line that tinted itself twice
                    // would show 192 where 128 is due.
                    if (std::abs(inside) > 1 && std::abs(other) > 1)
                        wrong += std::abs(shown - (inside > 0 && other > 0   ? 192
                                                   : inside > 0 || other > 0 ? 128
                                                                             : 0)) > 3;
                }
            EXPECT_EQ(wrong, 0) << "at a zoom of " << zoom;
        }
}

TEST(Sequence_drawing, a_translucent_line_has_no_specks_in_its_bends) {
    std::vector<Point_2D> path;
    for (int i = 0; i < 150; ++i)
        path.push_back({20 + i * 5.0, 20 + 12 * std::sin(i * 1.9)});
    Vector_scene scene(800, 40);
    const Sequence_maker make{scene.buffer};
    make.line(path, 8, 1, Simple_line_symbol_style::Solid, 1, {}, red.with_alpha(128));
    scene.show({400, 20}, 1);
    const auto picture = scene.draw();
    const auto shown = [&](int x, int y) { return int(picture->pixel(x, y) >> 16 & 255); };
    int specks = 0;
    // A speck is darker than all four neighbours by more than 25: among pixels of 128, one of 100
    // counts and one of 103 does not. The loops keep one pixel from the border, as neighbours are
    // read.
    for (int y = 1; y < 39; ++y)
        for (int x = 1; x < 799; ++x)
            specks += shown(x, y) + 25 < std::min({shown(x - 1, y), shown(x + 1, y),
                                                   shown(x, y - 1), shown(x, y + 1)});
    EXPECT_EQ(specks, 0);
}

TEST(Sequence_drawing, the_dashes_of_a_translucent_line_have_no_holes) {
    std::vector<Point_2D> path;
    for (int i = 0; i < 110; ++i)
        path.push_back({20 + i * 7.0, 30 + 12 * std::sin(i / 4.0) + (i * 37 % 14)});
    for (const Programs programs : {Programs::glsl, Programs::arb}) {
        Vector_scene scene(800, 70, programs);
        const auto style = Simple_line_symbol_style::Dot;
        Sequence_maker{scene.buffer}.line(
            path, 12, 1, style, 1, {.dashes = dashes_of_line(12, style)}, red.with_alpha(128));
        scene.show({400, 35}, 1);
        const auto picture = scene.draw();
        const auto shown = [&](int x, int y) { return int(picture->pixel(x, y) >> 16 & 255); };
        int holes = 0;
        int covered = 0;
        for (int y = 1; y < 69; ++y)
            for (int x = 1; x < 799; ++x) {
                covered += shown(x, y) > 120;
                // A hole is darker than its surroundings on both sides, up or left and down or
                // right. The two diagonal neighbours must also add up to more than 240, which at
                // 128 each means that both are almost wholly covered, so a plain edge with one
                // side open does not count.
                holes += shown(x, y) + 25 < std::min(std::max(shown(x - 1, y), shown(x, y - 1)),
                                                     std::max(shown(x + 1, y), shown(x, y + 1))) &&
                         shown(x - 1, y - 1) + shown(x + 1, y + 1) > 240;
            }
        EXPECT_EQ(holes, 0);
        EXPECT_GT(covered, 2000);
    }
}

TEST(Sequence_drawing, shapes_are_cut_at_every_seam_of_the_world) {
    Vector_scene scene(360, 60);
    // One pixel per unit and a picture of 360, so exactly one world is in view and the four worlds
    // of each shape lie on top of each other.
    scene.show({100, 0}, 1, 0, 360);
    const Sequence_maker make{scene.buffer, 360};
    make.area(Geometry::Envelope(-540, 0, 900, 20), {0, 255, 0, 51}); // four worlds wide
    make.line({{900, -15}, {-540, -15}}, 4)->apply_alpha(51);
    const auto picture = scene.draw();
    for (int x = 0; x < 360; ++x) {
        // An alpha of 51 is 0.2, so four layers leave 0.8 to the fourth of the background and show
        // 0.59 * 255, about 151. A seam covered twice or not at all would differ by far more than
        // 2.
        ASSERT_NEAR(picture->pixel(x, 20) >> 8 & 255, 255 * (1 - std::pow(0.8, 4)), 2) << x;
        // The line ends at 900 and -540, which are both 180 in a world of 360. The view begins at
        // -80, so the ends are in column 260.
        if (std::abs(x + 0.5 - 260) > 3) { // but for the line's caps
            ASSERT_NEAR(picture->pixel(x, 45) >> 16 & 255, 255 * (1 - std::pow(0.8, 4)), 2) << x;
        }
    }
}

// How many pixels' worth of red differs from what a canvas draws, with the origin in the middle.
double difference_from_canvas(const Raster::Bitmap& picture,
                              const std::vector<std::vector<Point_2D>>& paths, Raster::Paint pen,
                              double scale = 1) {
    const auto canvas = Raster::Bitmap::create(picture.width(), picture.height());
    canvas->fill(Raster::Color::black());
    const double x = picture.width() / 2.0, y = picture.height() / 2.0;
    Raster::Path shape;
    for (const std::vector<Point_2D>& path : paths) {
        // The canvas has y downwards, so it is subtracted. A path needs at least one point, and
        // two equal ones with round caps make a dot.
        shape.move_to({x + path[0].x * scale, y - path[0].y * scale});
        for (const Point_2D point : std::span(path).subspan(1))
            shape.line_to({x + point.x * scale, y - point.y * scale});
    }
    // Set here for each caller, who gives width, cap and join.
    pen.color = red;
    pen.style = Raster::Paint::Style::stroke;
    pen.anti_alias = true;
    Raster::Canvas(*canvas).draw_path(shape, pen);
    // A sum rather than a maximum, so that many slight differences at the edges and a few wrong
    // pixels are held to the same limit.
    double sum = 0;
    for (std::size_t i = 0; i < canvas->pixels().size(); ++i)
        sum += Testing::pixel_difference(canvas->pixels()[i], picture.pixels()[i]) / 255.0;
    return sum;
}

TEST(Sequence_drawing, lines_look_as_on_a_canvas_at_once_at_any_scale) {
    using namespace Cim_rasterizer;
    using Raster::Paint;
    const std::vector<Point_2D> path{{-40, -30}, {-10, 35}, {5, -25}, {30, -20}, {40, 30}};
    for (const auto& [cap, painted_cap] : {std::pair(Cap_type::butt, Paint::Cap::butt),
                                           {Cap_type::round, Paint::Cap::round},
                                           {Cap_type::square, Paint::Cap::square}})
        for (const auto& [join, painted_join] : {std::pair(Join_type::miter, Paint::Join::miter),
                                                 {Join_type::round, Paint::Join::round},
                                                 {Join_type::bevel, Paint::Join::bevel}})
            for (const float width : {1.0f, 2.7f, 10.0f}) {
                Vector_scene scene(120, 120);
                Sequence_maker{scene.buffer}.line(path, width, 1, Simple_line_symbol_style::Solid,
                                                  1, {.cap = cap, .join = join});
                const Paint pen{.stroke_width = width, .cap = painted_cap, .join = painted_join};
                // The line is made once and shown at three scales. The canvas scales the path
                // alone and keeps the pen's width, as a line's width in pixels must stay.
                for (const double resolution : {1.0, 0.7, 3.0}) {
                    scene.show({0, 0}, resolution);
                    EXPECT_LT(difference_from_canvas(*scene.draw(), {path}, pen, 1 / resolution),
                              25)
                        << "cap " << int(cap) << ", join " << int(join) << ", " << width
                        << " pixels, at " << resolution;
                }
            }
}

// What a receiver notes every second, with the rounding of its coordinates.
TEST(Sequence_drawing, a_dense_track_takes_few_triangles_and_looks_the_same) {
    std::vector<Point_2D> track, path;
    // The points are 0.003 units apart in x but rounded to 0.02, so many fall together and the
    // others form small stairs. The reference path keeps each hundredth point, unrounded.
    for (int i = 0; i <= 30'000; ++i) {
        const double t = i / 30'000.0;
        const Point_2D place{-45 + 90 * t, 30 * std::sin(12 * t)};
        track.push_back({std::round(place.x * 50) / 50, std::round(place.y * 50) / 50});
        if (i % 100 == 0)
            path.push_back(place);
    }
    // The turn at {-50, -40} lies on one straight line with its neighbours. Were it dropped for
    // that, the stretch from -50 to -20 would be lost.
    track.insert(track.end(), {{50, -40}, {-50, -40}, {-20, -40}}); // and back
    path.insert(path.end(), {{50, -40}, {-50, -40}, {-20, -40}});
    const auto draw = [](const std::vector<Point_2D>& points) {
        Vector_scene scene(120, 120);
        const auto line = Sequence_maker{scene.buffer}.line(points, 6);
        // Less than a tenth of a vertex for each of the track's 30,000 points.
        EXPECT_LT(line->vertex_list().vertices().size(), 3000);
        scene.show({0, 0}, 1);
        return scene.draw();
    };
    EXPECT_LT(Testing::picture_difference(*draw(track), *draw(path)), 40);
}

// A dash is as long as two widths, and a line begins and ends in the middle of one.
TEST(Sequence_drawing, dashes_have_round_ends_and_bend_with_the_line) {
    using enum Simple_line_symbol_style;
    std::vector<std::vector<Point_2D>> dots;
    // Dots are 8 apart, two widths. The corner at {-48, -38} ends the first row and begins the
    // second, so it is listed twice, which changes nothing within one opaque stroke.
    for (int i = 0; i <= 6; ++i) {
        dots.push_back({{-48, 10.0 - 8 * i}, {-48, 10.0 - 8 * i}});
        dots.push_back({{-48.0 + 8 * i, -38}, {-48.0 + 8 * i, -38}});
    }
    // The line is 96 long: a half dash of 4 at either end, and between them gaps of 8 and dashes
    // of 8. The fourth piece bends, with 4 before the corner and 4 after it.
    const std::pair<Simple_line_symbol_style, std::vector<std::vector<Point_2D>>> cases[] = {
        {Dash,
         {{{-48, 10}, {-48, 6}},
          {{-48, -2}, {-48, -10}},
          {{-48, -18}, {-48, -26}},
          {{-48, -34}, {-48, -38}, {-44, -38}},
          {{-36, -38}, {-28, -38}},
          {{-20, -38}, {-12, -38}},
          {{-4, -38}, {0, -38}}}},
        {Dot, dots}};
    for (const auto& [style, pieces] : cases) {
        Vector_scene scene(120, 120);
        scene.show({0, 0}, 1);
        Sequence_maker{scene.buffer}.line(
            {{-48, 10}, {-48, -38}, {0, -38}}, 4, 1, style, 1,
            {.dashes = dashes_of_line(4, style), .fits_whole_tiles = true});
        EXPECT_LT(difference_from_canvas(*scene.draw(), pieces,
                                         {.stroke_width = 4,
                                          .cap = Raster::Paint::Cap::round,
                                          .join = Raster::Paint::Join::round}),
                  20)
            << int(style);
    }
}

// Only what lies between the ends of two dashes gives way to the line's length.
TEST(Sequence_drawing, dots_are_round_however_short_the_line) {
    struct Line {
        float width;
        double length;
        int side; // of the picture
        // Larger for the widest line, whose dots have a much longer edge on which to differ.
        double most_difference;
    };
    for (const auto [width, length, side, most_difference] :
         {Line{8, 11, 120, 12}, Line{8, 21, 120, 12}, Line{8, 27, 120, 12}, Line{8, 52, 120, 12},
          Line{160, 240, 420, 500}}) {
        constexpr auto style = Simple_line_symbol_style::Dot;
        Vector_scene scene(side, side);
        scene.show({0, 0}, 1);
        Sequence_maker{scene.buffer}.line(
            {{-length / 2, 0}, {length / 2, 0}}, width, 1, style, 1,
            {.dashes = dashes_of_line(width, style), .fits_whole_tiles = true});
        // Dots are ideally two widths apart, and the line holds at least one gap. For a width of
        // 8, a length of 11 gives one gap of 11, 27 gives two of 13.5, and 52 gives three of about
        // 17.3.
        const double gap_count = std::max(std::round(length / (2 * width)), 1.0);
        std::vector<std::vector<Point_2D>> dots;
        for (int i = 0; i <= gap_count; ++i) {
            const Point_2D middle{length * (i / gap_count - 0.5), 0};
            dots.push_back({middle, middle});
        }
        EXPECT_LT(difference_from_canvas(*scene.draw(), dots,
                                         {.stroke_width = width, .cap = Raster::Paint::Cap::round}),
                  most_difference)
            << length;
    }
}

TEST(Sequence_drawing, dashes_look_the_same_in_a_zoom_as_when_they_are_made_anew) {
    constexpr auto style = Simple_line_symbol_style::Dash;
    // The view stays at one unit per pixel; what changes is the resolution for which the dashes
    // are made, as if the map had been zoomed since.
    const auto draw = [](double resolution) {
        Vector_scene scene(240, 120);
        scene.show({0, 0}, 1);
        Sequence_maker{scene.buffer}.line(
            {{-100, -40}, {-60, 40}, {-20, -40}, {20, 40}, {60, 40}, {60, -40}, {100, -30}}, 8,
            resolution, style, 1, {.dashes = dashes_of_line(8, style)});
        return scene.draw();
    };
    const auto anew = draw(1);
    for (const double resolution : {0.7, 0.8, 0.9, 1.1, 1.3, 1.6}) {
        const auto zoomed = draw(resolution);
        int differing = 0;
        // Counts pixels that differ strongly instead of adding up differences, so a slight shift
        // along smooth edges does not matter.
        for (std::size_t i = 0; i < anew->pixels().size(); ++i)
            differing += Testing::pixel_difference(anew->pixels()[i], zoomed->pixels()[i]) > 100;
        EXPECT_LT(differing, 30) << "made for " << resolution;
    }
}

TEST(Sequence_drawing, dashes_and_hatches_keep_their_size_at_any_scale) {
    Vector_scene scene(160, 80);
    const Sequence_maker make{scene.buffer};
    make.line({{-1000, 0}, {1000, 0}}, 4, 1, Simple_line_symbol_style::Dash);
    make.area(Geometry::Envelope(-1000, 5, 1000, 1000), green, 1,
              Simple_fill_symbol_style::Vertical);
    for (const double resolution : {1.0, 0.25, 3.0}) {
        scene.show({0, 0}, resolution);
        const auto picture = scene.draw();
        // Counts where a channel rises to 128 or more from left to right. Column 0 is compared
        // with column 159: as the periods of 16 and 10 both divide 160, the number does not depend
        // on where the pattern begins.
        const auto count_starts = [&](int y, int shift) {
            int starts = 0;
            for (int x = 0; x < 160; ++x)
                starts += (picture->pixel(x, y) >> shift & 128) &&
                          !(picture->pixel((x + 159) % 160, y) >> shift & 128);
            return starts;
        };
        // A dash and its gap take two widths each, 16 pixels for a width of 4, so 160 pixels hold
        // ten. The hatch repeats after 10 pixels, which gives sixteen.
        EXPECT_EQ(count_starts(40, 16), 10) << resolution;
        EXPECT_EQ(count_starts(5, 8), 16) << resolution;
    }
}

// As if there were no border, here also on the seam of a wrapped world.
TEST(Sequence_drawing, a_hatch_runs_on_from_one_area_to_the_next) {
    const double border = mercator_world / 2;
    const Point_2D centre{border + 3.4, 5e6};
    const auto area = [&](double west, double east) {
        return Geometry::Envelope(border + west, 5e6 - 20, border + east, 5e6 + 30);
    };
    for (const Programs programs : {Programs::glsl, Programs::arb})
        for (const double rotation : {0.0, 37.0}) {
            const auto draw = [&](const std::vector<Geometry::Envelope>& areas) {
                Vector_scene scene(160, 120, programs);
                for (const Geometry::Envelope& shape : areas)
                    Sequence_maker{scene.buffer, mercator_world}.area(
                        shape, green, 1, Simple_fill_symbol_style::BackwardDiagonal);
                scene.show(centre, 1, rotation, mercator_world);
                return scene.draw();
            };
            const auto whole = draw({area(-50, 57)});
            // The same ground cut at the seam itself and again 23 units east of it. A pattern that
            // began anew in each area would break at these cuts.
            const auto parts = draw({area(-50, 0), area(0, 23), area(23, 57)});
            int differing = 0, covered = 0;
            for (std::size_t i = 0; i < whole->pixels().size(); ++i) {
                differing += Testing::pixel_difference(whole->pixels()[i], parts->pixels()[i]) > 64;
                covered += (whole->pixels()[i] >> 8 & 255) > 128;
            }
            EXPECT_LT(differing, 10) << "turned " << rotation;
            // Two empty pictures would be alike, so some of the hatch must be there.
            EXPECT_GT(covered, 500);
        }
}

TEST(Sequence_drawing, hatches_are_as_wide_at_any_pixels_per_inch) {
    Vector_scene scene(10, 10);
    const Sequence_maker make{scene.buffer};
    for (const float ratio : {1.0f, 1.25f, 1.5f, 1.75f, 2.5f, 3.0f}) {
        set_pixels_per_inch(96 * ratio);
        const auto glyph = make.textures().get_fill_glyph(Simple_fill_symbol_style::Horizontal);
        // Leaves room for rounding to whole pixels: at a ratio of 1.25 the exact height is 12.5,
        // and 12 or 13 come out as 9.6 or 10.4.
        EXPECT_NEAR(glyph->nominal_size.y / ratio, 10, 0.5) << ratio;
    }
    // The setting outlives the test. The checks above use EXPECT, so a failed one still leads
    // here.
    set_pixels_per_inch(96);
}

TEST(Sequence_drawing, both_languages_and_all_buffers_draw_the_same) {
    const auto draw = [](Programs programs, HAL::Buffer_type type) {
        Vector_scene scene(100, 100, programs, type);
        const Sequence_maker make{scene.buffer};
        make.area(Geometry::Envelope(10, 10, 90, 60), {0, 200, 90, 200}, 1,
                  Simple_fill_symbol_style::DiagonalCross);
        make.line({{5, 5}, {40, 80}, {95, 30}}, 3, 1, Simple_line_symbol_style::DashDot)
            ->set_halo_active(true);
        make.squares({{50, 50}}, 9, red)->set_halo_active(true);
        make.squares({{70, 70}}, 9, {0, 0, 255, 100})->rotate(30, {});
        scene.show({50, 50}, 1, 20);
        return scene.draw();
    };
    const auto reference = draw(Programs::glsl, HAL::Buffer_type::indices_32);
    EXPECT_EQ(reference->pixel(50, 50), red.premultiplied());
    // Six pixels from the middle is beyond the 4.5 that a square of 9 reaches along its axes, so
    // the blue here is not the red marker's own.
    EXPECT_GT(reference->pixel(56, 50) & 255, 100u); // the glow
    for (const Programs programs : {Programs::glsl, Programs::arb})
        for (const auto type : {HAL::Buffer_type::vertices_only, HAL::Buffer_type::indices_16})
            EXPECT_LE(Testing::picture_difference(*reference, *draw(programs, type)), 1);
}

TEST(Sequence_picking, finds_what_is_drawn_wherever_the_view_is_anchored) {
    for (const Programs programs : {Programs::glsl, Programs::arb}) {
        Vector_scene scene(200, 200, programs);
        // The world spans -1800 to 1800, and the view's centre is on its seam. The marker at -1795
        // is therefore also at 1805, on the far side from the one at 1770.
        const Sequence_maker make{scene.buffer, 3600};
        make.area(Geometry::Envelope(1750, -90, 1850, -50), green, 0x030201,
                  Simple_fill_symbol_style::Null);
        make.line({{1700, 50}, {1900, 50}}, 2, 1, Simple_line_symbol_style::Dot, 2);
        make.squares({{-1795, 0}}, 20, red, 3);
        const auto hidden = make.squares({{1770, 0}}, 20, red, 4);
        scene.show({1800, 0}, 1, 25, 3600);
        // Moves the anchor off the middle and sets limits to the map, neither of which may shift
        // the area that is picked.
        scene.display->set_display_anchor(100, 170); // as when navigating
        scene.display->set_maximum_extent({-1800, -70, 1800, 130});
        const auto pick = [&](Point_2D at, int side = 1) {
            return scene.pick(scene.to_screen(at), side);
        };

        // The area has no visible fill and can be picked all the same. Its id has three different
        // bytes, so swapped colour channels would give another number.
        EXPECT_THAT(pick({1820, -85}), ElementsAre(0x030201));
        for (int x = 1796; x < 1804; ++x) // between the dots too
            EXPECT_THAT(pick({double(x), 50}), ElementsAre(2));
        EXPECT_THAT(pick({1800, 54}), IsEmpty());
        EXPECT_THAT(pick({1797, 0}), ElementsAre(3)); // it reaches across the antimeridian
        // Reaches 15.5 pixels each way. From 1787 it is 7 to the edge of marker 4 and 8 to that of
        // marker 3, so both are found; their order depends on the turned view and is left open.
        EXPECT_THAT(pick({1787, 0}, 31), testing::UnorderedElementsAre(3, 4));
        hidden->set_visible(false);
        EXPECT_THAT(pick({1770, 0}), IsEmpty());
    }
}

// Picks the top left quarter of the view in each frame, as a hidden layer would.
class Buffer_layer : public Probe_layer {
public:
    explicit Buffer_layer(std::shared_ptr<Graphic_buffer> buffer)
        : Probe_layer(nullptr), buffer_(std::move(buffer)) {}

    bool prepare(Render_properties_ptr&, const Display_properties_ptr&) override { return true; }
    void release_graphics_hardware_resources() override { buffer_->release_renderer_resources(); }

    void draw(const HAL::Device_ptr& device, const Render_properties_ptr&,
              const Display_properties_ptr& display) override {
        const auto mask = Raster::Bitmap::create(40, 40, Raster::Bitmap::Format::alpha_8);
        // Sets the first 20 bytes in each of the first 20 rows of 40.
        for (int y = 0; y < 20; ++y)
            std::ranges::fill(mask->bytes().subspan(y * 40, 20), 1);
        const auto picker = Sequence_pick_visitor::create(device, display);
        picker->set_pick_parameters({20, 20}, 40, 40, mask);
        // An empty scissor rectangle would hide everything, so ids are found only if the picker
        // lifts the test. Afterwards it must be on again, and is turned off here for the real
        // drawing.
        device->set_enable_scissor_test(true);
        device->set_scissor_rect(0, 0, 0, 0);
        buffer_->visit_sequences(device, picker, Graphic_buffer::Allow_throttling::no);
        EXPECT_TRUE(device->is_scissor_test_enabled());
        device->set_enable_scissor_test(false);
        picked = picker->picked_ids;
        // Draws to the map after the pick in the same frame, which works only if the picker has
        // put back the target and viewport.
        buffer_->visit_sequences(device, Sequence_draw_visitor::create(device, display, 0),
                                 Graphic_buffer::Allow_throttling::yes);
    }

    std::vector<std::int64_t> picked;

private:
    const std::shared_ptr<Graphic_buffer> buffer_;
};

TEST(Vector_pipeline, serves_a_map_before_and_after_its_resources_were_released) {
    Testing::Offscreen_map map(40, 40);
    map.show(3857, {1e6, 1e6}, 1);
    const Sequence_maker make{Graphic_buffer::create(map->vector_pipeline(), {}, {})};
    // In a view of 40 by 40 around 1e6 these are at (10, 10) and (10, 30). The mask covers the
    // first alone, so 7 is picked and 8 is not, though both are drawn.
    make.squares({{1e6 - 10, 1e6 + 10}}, 8, red, 7);
    make.squares({{1e6 - 10, 1e6 - 10}}, 8, green, 8);
    const auto layer = std::make_shared<Buffer_layer>(make.buffer);
    map->add_layer(layer);
    for (int round = 0; round < 2; ++round) {
        // Emptied so that the wait below ends with a pick from this round and not with the result
        // of the last.
        layer->picked.clear();
        map.step_until([&] { return !layer->picked.empty(); });
        EXPECT_THAT(layer->picked, ElementsAre(7));
        EXPECT_EQ(map.pixel(10, 10), red.premultiplied());
        EXPECT_EQ(map.pixel(10, 30), green.premultiplied());
        // The second round thus has to draw and pick with what is made after the pause.
        map->pause(map.device, true);
        map->un_pause(map.device);
    }
}

} // namespace
} // namespace Vorl_runtimecore::Map_renderer
