/*
 * Checks the layout of labels from the bottom up: how footprints overlap, how lines are joined,
 * simplified and searched for a place, where the anchor of a ring goes, and at last how whole
 * texts lie on points, lines and polygons. The last part goes through Trial_layout, which builds a
 * feature and its label family, runs the layout and then the footprint, and keeps the results for
 * the test to look at. Its view has one map unit per pixel, and each letter is a block of 10 by
 * 10, so the expected numbers follow from the geometry alone.
 */
#include "core/labeling/layout/label_text_layout.h"
#include "core/labeling/layout/ring_anchor.h"
#include "core/labeling/layout/tests/label_doubles.h"

#include <gmock/gmock.h>

#include <random>

namespace Vorl_runtimecore::Labeling {
namespace {

using enum Label_position;

// The rectangle has to be there before the normalizing, which sets the envelope from it and shifts
// it by the wrap width where needed.
Footprint footprint_of(Envelope_2D box, Point_2D direction = {1, 0}, double wrap_width = 0) {
    Footprint result{{Rect::of_box(box, {0, 0}, direction, 1)}, {}};
    result.normalize_for_wrap_around(wrap_width);
    return result;
}

TEST(Footprint, overlaps_by_its_rectangles_and_across_the_antimeridian) {
    // The turned square ends at x + y = 1.41 on its diagonal side. A box from (0.8, 0.8) starts at
    // 1.6 and is clear of it though the envelopes overlap, while one from (0.6, 0.6) starts at 1.2
    // and is not.
    const Footprint diamond = footprint_of({-1, -1, 1, 1}, Point_2D{1, 1}.get_unit_vector());
    EXPECT_FALSE(diamond.overlaps(footprint_of({0.8, 0.8, 3, 3}), 0));
    EXPECT_TRUE(diamond.overlaps(footprint_of({0.6, 0.6, 3, 3}), 0));

    // Two bars form an L. The box lies in the corner between them, so it is within the common
    // envelope but touches neither bar. The second call renews the envelope after the bar was
    // added.
    Footprint corner = footprint_of({0, 0, 10, 1});
    corner.rects.push_back(footprint_of({9, 0, 10, 10}).rects[0]);
    corner.normalize_for_wrap_around(0);
    EXPECT_FALSE(corner.overlaps(footprint_of({2, 4, 6, 8}), 0));

    // The box from 175 to 185 is kept as -185 to -175, so it meets the one at 178 only if the wrap
    // width of 360 is taken into account. The circle around 174 reaches 176 and so passes the edge
    // at 175.
    const Footprint across = footprint_of({175, 0, 185, 1}, {1, 0}, 360);
    const Footprint east = footprint_of({178, 0, 179, 1}, {1, 0}, 360);
    EXPECT_EQ(across.envelope.xmin, -185);
    EXPECT_TRUE(across.overlaps(east, 360) && east.overlaps(across, 360));
    EXPECT_TRUE(across.overlaps_circle({174, 0.5}, 2, 360));
    EXPECT_FALSE(across.overlaps(east, 0));
    EXPECT_LT(normalize_angle(1e20), 2 * std::numbers::pi);
}

TEST(Label_paths, join_at_plain_meetings_but_not_at_junctions) {
    const Point_2D a{0, 0}, b{1, 0}, c{2, 0}, d{3, 0}, e{2, 1};
    // The repeated a-b must not count as a third path at b, or else b would be a junction. At c
    // three paths do meet, so a-b-c, c-d and c-e remain.
    std::vector paths{Points({a, b}), Points({c, b}), Points({a, b}), Points({c, d}),
                      Points({c, e})};
    connect_paths(paths);
    ASSERT_EQ(paths.size(), 3u);
    EXPECT_EQ(paths[0].points(), (Vertices{a, b, c}));
}

TEST(Label_paths, simplify_within_the_tolerance_and_keep_rings_open_wide) {
    EXPECT_EQ(simplify({{0, 0}, {5, 0.4}, {10, 0}, {10, 5}}, 0.5),
              (Vertices{{0, 0}, {10, 0}, {10, 5}}));
    // The tolerance is far greater than the ring, yet enough vertices have to stay for it to have
    // an area.
    EXPECT_NE(clockwise_area_2(simplify({{0, 0}, {0, 1}, {9, 1}, {9, 0}, {0, 0}}, 100)), 0);
}

TEST(Label_paths, have_texts_in_the_middle_unless_a_long_segment_has_room) {
    const auto fraction = [](const Vertices& path, double text_length) {
        return fraction_for_text(Points(path), text_length, {1, 0});
    };
    // The same line is cut into ever more pieces, which must not move the text, even one of 500 on
    // a line of about 330. The arc's pieces are 99.5 long if there are 3 and 59.9 if there are 5,
    // so a text of 60 has room in a single one of them or just not.
    for (const int pieces : {1, 3, 5, 30, 31}) {
        Vertices line, arc;
        for (int i = 0; i <= pieces; ++i) {
            line.push_back({20 + i * 330.0 / pieces, 190 + 12.0 * i / pieces});
            const double angle = double(i) / pieces;
            arc.push_back({300 * std::cos(angle), 300 * std::sin(angle)});
        }
        for (const double text_length : {80, 320, 500})
            EXPECT_NEAR(fraction(line, text_length), 0.5, 0.001) << pieces;
        EXPECT_NEAR(fraction(arc, 60), 0.5, 0.001) << pieces;
    }
    // The middle of the whole line is at 45, but the second segment has room for the text, whose
    // centre goes to the middle of that segment: 20 + 35 = 55 of 90.
    EXPECT_NEAR(fraction({{0, 0}, {0, 20}, {70, 20}}, 40), 55 / 90.0, 0.001);
}

TEST(Label_paths, tell_holes_by_how_rings_lie_in_each_other) {
    const auto square = [](double x, double y, double side, bool is_clockwise) {
        Vertices ring{{x, y}, {x, y + side}, {x + side, y + side}, {x + side, y}, {x, y}};
        if (!is_clockwise)
            std::ranges::reverse(ring);
        return Points(ring);
    };
    // Each bit gives the direction of one ring, so the 64 rounds try every combination. The answer
    // must depend on the nesting alone: the lake lies in one ring and is a hole, the islet lies in
    // two and is not.
    for (int directions = 0; directions < 64; ++directions) {
        const auto ring = [&](int i, double x, double y, double side) {
            return square(1.3e7 + x, 7e6 + y, side, directions >> i & 1);
        };
        const std::vector rings{
            ring(0, 4, 4, 2),   // an islet in the lake
            ring(1, 0, 0, 10),  // the land
            ring(2, 2, 2, 6),   // its lake
            ring(3, 10, 0, 10), // more land, with a common border
            ring(4, 10, 1, 2),  // a lake at that border
            ring(5, 5, 20, 3),  // an island
        };
        EXPECT_EQ(find_holes(rings), (std::vector{false, false, true, false, true, false}))
            << directions;
    }
}

// Far from the origin, where single precision has steps of a metre.
TEST(Ring_anchor, lies_well_inside_hollow_shapes) {
    const auto moved = [](Vertices ring) {
        for (Point_2D& point : ring)
            point += {1.3e7, 7e6};
        return ring;
    };
    const Vertices square = moved({{0, 0}, {0, 6}, {6, 6}, {6, 0}, {0, 0}});
    // The hole leaves a strip 1 wide on the left and one 2 wide on the right, so the anchor
    // belongs near the middle of the right one, at 5.
    const Vertices hole = moved({{1, 1}, {4, 1}, {4, 5}, {1, 5}, {1, 1}});
    // The left arm is 2 wide, the right one 0.5 and the base 0.5, so the left arm is the place to
    // go.
    const Vertices horseshoe =
        moved({{0, 0}, {0, 6}, {2, 6}, {2, 0.5}, {5.5, 0.5}, {5.5, 6}, {6, 6}, {6, 0}, {0, 0}});
    EXPECT_EQ(get_centroid(Points(square), {}), (Point_2D{1.3e7 + 3, 7e6 + 3}));
    EXPECT_NEAR(get_centroid(Points(square), {hole}).x, 1.3e7 + 5, 0.5);
    EXPECT_NEAR(get_centroid(Points(horseshoe), {}).x, 1.3e7 + 1, 0.5);
    // All vertices lie on one line, so there is no area to find a centroid from.
    const Vertices flat = moved({{0, 0}, {1, 1}, {2, 2}, {0, 0}});
    EXPECT_EQ(get_centroid(Points(flat), {}), flat[0]);

    // The fixed seed gives the same stars in each run, so a round that fails can be repeated.
    std::mt19937 random(1);
    std::uniform_real_distribution radius(1.0, 30.0);
    for (int round = 0; round < 200; ++round) {
        Vertices star;
        // 24 steps of 0.26 stay just below a full turn, so the outline does not cross itself. No
        // edge comes nearer to the origin than about 0.98, and the corners of the core are 0.85
        // away, so the core lies within each star.
        for (int i = 0; i < 24; ++i)
            star.push_back(Point_2D{std::sin(i * 0.26), std::cos(i * 0.26)} * radius(random));
        star.push_back(star.front());
        const Vertices core{{-0.6, -0.6}, {0.6, -0.6}, {0.6, 0.6}, {-0.6, 0.6}, {-0.6, -0.6}};
        const Point_2D anchor = get_centroid(Points(star), {core});
        EXPECT_TRUE(is_pnt_on_polygon(star, anchor) && !is_pnt_on_polygon(core, anchor)) << round;
    }
}

TEST(Ring_anchor, moves_aside_for_a_text_that_would_cross_the_outline) {
    const Points ring({{0, 0}, {0, 6}, {6, 6}, {24, 0}, {0, 0}}); // 15.3 wide at the text's top
    const std::vector<Vertices> hole{{{14, 2}, {15, 2}, {15, 3}, {14, 3}, {14, 2}}};
    const auto place_for = [&](double width, const std::vector<Vertices>& holes) {
        return anchor_for_text(ring, holes, {width, 0}, {0, 1}).x;
    };
    // The centroid is (8.4, 2.4). A text 13 wide reaches from 1.9 to 14.9 there and stays. One of
    // 15 would end at 15.9, past the edge at 15.3, and moves to the middle of the free stretch,
    // 7.65. One of 16 fits nowhere in that row and stays at the centroid.
    EXPECT_NEAR(place_for(13, {}), 8.4, 1e-9);
    EXPECT_NEAR(place_for(15, {}), 7.65, 1e-9);
    EXPECT_NEAR(place_for(16, {}), 8.4, 1e-9);
    // The hole cuts the row off at 14, so the middle of what is left is 7. The ring is the same as
    // before, and its cached centroid is still the one found without a hole.
    EXPECT_NEAR(place_for(13, hole), 7, 1e-9);
}

TEST(Ring_anchor, goes_above_or_below_a_hole_where_its_sides_are_too_narrow) {
    const Points wall({{0, 0}, {0, 20}, {20, 20}, {20, 0}, {0, 0}});
    // The yard leaves 6 on the left, 3 on the right, 3 below and 4 above. A text 12 wide fits
    // beside it nowhere, so it goes above, halfway between 16 and 20.
    const std::vector<Vertices> yard{{{6, 3}, {17, 3}, {17, 16}, {6, 16}, {6, 3}}};
    for (const double height : {2, 5}) // letters take less than that
        EXPECT_EQ(anchor_for_text(wall, yard, {12, 0}, {0, height}), (Point_2D{10, 18}));
    // Neither a text too high for the strip nor one wider than the whole wall finds a place, so
    // both fall back to the centroid.
    EXPECT_EQ(anchor_for_text(wall, yard, {12, 0}, {0, 6}), get_centroid(wall, yard));
    EXPECT_LT(get_centroid(wall, yard).x, 6);
    EXPECT_EQ(anchor_for_text(wall, yard, {30, 0}, {0, 2}), get_centroid(wall, yard));
}

// Lays a text out on a feature whose symbol is 10 pixels wide.
struct Trial_layout {
    Trial_layout(Label_position position, Vertices points, const char* text = "Main",
                 double degrees = 0,
                 Block_symbol::Alignment rows = Block_symbol::Alignment::center) {
        const auto label_class = block_class(position);
        label_class->set_label_symbol(std::make_shared<Block_symbol>(rows));
        // Straight down. It matters to point_offset_angle, whose text is expected below the dot.
        label_class->set_offset_angle(-std::numbers::pi / 2);
        Feature_data_2D_ record;
        record.add_geometry(std::move(points));
        // Half of this width is the distance of 5 that the tests expect between the feature's
        // centre line and a text beside it.
        record.set_width_pixel(10);
        Feature_family feature({});
        feature.take_geometry(record, *label_class);
        Label_family& family = feature.get_or_create_label_family(*label_class);
        family.set_text(text);
        const Layout_view view(Box_view({}, 1, degrees));
        const Points& part = feature.geometry().front();
        // The footprint is worked out from `drawn`, so it is skipped if the layout finds no place.
        fits = calc_layout(family, part, calc_layout_spec(family, position, part, view), view,
                           drawn) &&
               calc_footprint(family, view, drawn, footprint);
    }

    // If this is false, `drawn` and `footprint` hold no usable result.
    bool fits;
    Render_position drawn;
    Footprint footprint;
};

TEST(Ring_anchor, tells_how_much_of_a_text_lies_in_a_ring) {
    Vertices shore{{0, 0}, {0, 10}, {2, 10}, {2, 2}, {8, 2}, {8, 10}, {10, 10}, {10, 0}};
    // The second round takes the ring in the other direction, which must not change the shares or
    // their sign.
    for (int way = 0; way < 2; ++way) {
        const auto share_at = [&](Point_2D place) {
            return share_of_text_within(Points(shore), place, {10, 0}, {0, 2});
        };
        // The text covers x from 0 to 10 and y from 5 to 7. The arms hold 2 on either side of the
        // bay, so 4 of 10 lie within.
        EXPECT_NEAR(share_at({5, 6}), 0.4, 1e-9) << "on both arms of a bay";
        EXPECT_NEAR(share_at({5, 1}), 1, 1e-9);
        EXPECT_NEAR(share_at({10, 1}), 0.5, 1e-9);
        EXPECT_EQ(share_at({5, 20}), 0);
        std::ranges::reverse(shore);
    }
}

TEST(Label_text_layout, covers_the_side_that_the_position_names) {
    const Vertices dot{{0, 0}};
    const Vertices east{{0, 0}, {10, 0}, {110, 0}};
    const Vertices west{{110, 0}, {10, 0}, {0, 0}};
    // The symbol is a circle of radius 5, and a text at its upper right starts where the diagonal
    // leaves it, at 3.54 in both directions.
    const double c = 5 / std::numbers::sqrt2;
    const struct {
        Label_position position;
        Vertices points;
        double degrees;
        Envelope_2D covered;
    } cases[] = {
        {point_above_right, dot, 0, {c, c, c + 40, c + 10}},
        {point_center_left, dot, 0, {-45, -5, -5, 5}},
        {point_offset_angle, dot, 0, {-20, -15, 20, -5}},
        {point_center_right, dot, 90, {-5, -45, 5, -5}},
        {polygon_always_horizontal, {{0, 0}, {0, 2}, {2, 2}, {2, 0}}, 0, {-19, -4, 21, 6}},
        {line_center_along, east, 0, {40, -5, 80, 5}},
        {line_above_along, west, 0, {40, 5, 80, 15}},
        {line_above_along, east, 180, {40, -15, 80, -5}},
        {line_below_start, east, 0, {0, -15, 40, -5}},
        {line_center_before, east, 0, {-40, -5, 0, 5}},
        {line_center_after, west, 0, {-40, -5, 0, 5}},
        {line_above_end, west, 0, {0, 5, 40, 15}},
    };
    for (const auto& [position, points, degrees, covered] : cases) {
        // A single row has nothing to be aligned with, so both alignments must give the same box.
        for (const auto rows : {Block_symbol::Alignment::center, Block_symbol::Alignment::right}) {
            const Trial_layout trial(position, points, "Main", degrees, rows);
            EXPECT_TRUE(trial.fits && trial.footprint.envelope.equals(covered, 1e-9))
                << int(position) << ' ' << degrees << ' ' << trial.footprint.envelope;
        }
    }
}

TEST(Label_text_layout, reads_from_left_to_right_however_the_line_and_the_map_turn) {
    for (int line = 0; line < 360; line += 20) {
        for (int map = 0; map < 360; map += 45) {
            const auto unit_at = [](double degrees) {
                const double angle = degrees * std::numbers::pi / 180;
                return Point_2D{std::cos(angle), std::sin(angle)};
            };
            const Trial_layout trial(line_center_along, {{0, 0}, unit_at(line) * 99}, "Main", map);
            const auto& letters = trial.drawn.grapheme_positions;
            // Screen right is at minus the map's turn. The limit lets a text lean slightly past
            // the vertical: a line at 140 degrees on a map turned by 315 is at 95 on the screen,
            // where the cosine is -0.087.
            EXPECT_GT(letters[0].direction.dot_product(unit_at(-map)), -0.09);
            // Three advances of 10 lie between the first letter and the fourth.
            EXPECT_NEAR((letters[3].point - letters[0].point).dot_product(letters[0].direction), 30,
                        1e-9);
        }
    }
}

TEST(Label_text_layout, reads_upwards_near_the_vertical_whichever_way_the_line_runs) {
    const auto unit_at = [](double degrees) {
        const double angle = degrees * std::numbers::pi / 180;
        return Point_2D{std::cos(angle), std::sin(angle)};
    };
    for (const double map : {0, 30, 180}) {
        for (const double lean : {-4, 0, 4}) {
            for (const double way : {0, 180}) {
                // 90 - map points up on the screen. A text read downwards would give about -1
                // here, so the lean of 4 degrees to either side must not flip it.
                const Trial_layout trial(
                    line_center_along, {{0, 0}, unit_at(90 - map + lean + way) * 99}, "Main", map);
                EXPECT_GT(
                    trial.drawn.grapheme_positions[0].direction.dot_product(unit_at(90 - map)), 0.9)
                    << map << ' ' << lean << ' ' << way;
            }
        }
    }
}

// Each letter turns by that many degrees at most against the one before.
double greatest_turn(const Trial_layout& trial) {
    const auto& letters = trial.drawn.grapheme_positions;
    double greatest = 0;
    for (std::size_t i = 1; i < letters.size(); ++i)
        greatest = std::max(
            greatest,
            std::acos(std::min(1.0, letters[i].direction.dot_product(letters[i - 1].direction))));
    return greatest * 180 / std::numbers::pi;
}

TEST(Label_text_layout, smooths_corners_and_steps_and_refuses_sharp_bends) {
    const struct {
        const char* line;
        Vertices points;
        bool fits;
        double turn;
    } cases[] = {
        {"a vertex a little aside", {{0, 0}, {45, 0}, {50, 1.5}, {55, 0}, {100, 0}}, true, 0},
        {"a step aside", {{0, 0}, {50, 0}, {50, 4}, {100, 4}}, true, 12},
        {"a gentle corner", {{0, 0}, {50, 0}, {100, 30}}, true, 18},
        {"a right angle", {{0, 0}, {50, 0}, {50, 50}}, false, 0},
        {"out and back", {{0, 0}, {50, 0}, {0, 1}}, false, 0},
    };
    for (const auto& [line, points, fits, turn] : cases) {
        const Trial_layout trial(line_center_along, points, "Tower Road");
        ASSERT_EQ(trial.fits, fits) << line;
        const auto& letters = trial.drawn.grapheme_positions;
        if (!fits)
            continue;
        EXPECT_LE(greatest_turn(trial), turn + 1e-9) << line;
        // Rounding a corner off shortens the way a little, so the letters may be up to 1 nearer or
        // farther than their advance.
        for (std::size_t i = 1; i < letters.size(); ++i)
            EXPECT_NEAR(Point_2D::distance(letters[i].point, letters[i - 1].point), 10, 1) << line;
    }
}

TEST(Label_text_layout, keeps_clear_of_its_line_in_bends) {
    const Vertices lines[] = {{{0, 0}, {50, 0}, {100, -25}},
                              {{0, 0}, {50, 0}, {100, 25}},
                              {{100, -25}, {50, 0}, {0, 0}},
                              {{0, 0}, {48, 0}, {50, 2}, {52, 0}, {100, 0}},
                              {{0, 0}, {48, 0}, {50, -2}, {52, 0}, {100, 0}}};
    for (const Vertices& line : lines) {
        for (const Label_position position : {line_above_along, line_below_along}) {
            const Trial_layout trial(position, line, "Tower Rd");
            ASSERT_TRUE(trial.fits);
            // The symbol reaches 5 to each side of the line. The circle is slightly smaller, so a
            // text that just touches the symbol passes.
            for (const Point_2D corner : line)
                EXPECT_FALSE(trial.footprint.overlaps_circle(corner, 4.5, 0))
                    << int(position) << ' ' << corner;
        }
    }
}

TEST(Label_text_layout, takes_a_straight_stretch_and_sticks_out_of_none_that_bends) {
    // The longest segment is shorter than the text, but the first half has no bend.
    const Vertices crooked{{0, 0}, {30, 0}, {60, 0}, {90, 0}, {120, 0}, {160, 40}, {120, 80}};
    const Trial_layout trial(line_center_along, crooked, "Tower Rd");
    ASSERT_TRUE(trial.fits);
    // The first 120 run straight along the x axis and hold the text of 80, so all letters share
    // one direction.
    EXPECT_EQ(greatest_turn(trial), 0);

    const Vertices bent{{0, 0}, {20, 0}, {40, 15}};
    // Both lines are shorter than the text, which therefore has to stick out at the ends. Only the
    // nearly straight one allows that.
    EXPECT_TRUE(Trial_layout(line_center_along, {{0, 0}, {20, 0}, {40, 1}}, "Tower Rd").fits);
    EXPECT_FALSE(Trial_layout(line_center_along, bent, "Tower Rd").fits);
    // A line without length has no direction for the letters.
    EXPECT_FALSE(Trial_layout(line_center_along, {{3, 3}, {3, 3}}).fits);
    // The corner at 25 falls into the gap after "Am", so no letter sits on the bend. On the screen
    // the first stretch is 60 degrees off the reading direction and the second 150.
    EXPECT_FALSE(Trial_layout(line_above_start, {{0, 0}, {25, 0}, {25, -99}}, "Am   Tor", -60).fits)
        << "The second word would stand on its head.";
}

} // namespace
} // namespace Vorl_runtimecore::Labeling
