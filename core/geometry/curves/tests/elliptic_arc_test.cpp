/*
 * Checks elliptic arcs against values worked out by hand: how centre, radius and signed sweep
 * follow from what an arc is built from, when it falls back to a straight segment, and what it
 * answers for length, area, closest point and axis crossings. Angles are in radians, and a
 * positive sweep runs counter-clockwise. The last test goes through Curve_segment_helper, which
 * reads an arc from a byte record and writes it back, so the same records serve as input and
 * output.
 */
#include "core/geometry/curves/elliptic_arc.h"

#include "core/geometry/curves/curve_segment_helper.h"
#include "core/geometry/model/byte_buffer.h"
#include "core/geometry/model/transformation_2d.h"

#include <gtest/gtest.h>

#include <numbers>

namespace Vorl_runtimecore::Geometry {
namespace {

constexpr double pi = std::numbers::pi;

// Packs the doubles 8 bytes apart and puts the flags straight after them: two values give 20 bytes
// with the flags at 16, five give 44 with the flags at 40.
Byte_buffer record_of(std::vector<double> values, std::int32_t flags) {
    Byte_buffer record(8 * std::ssize(values) + 4);
    for (int i = 0; i < std::ssize(values); ++i)
        record.write_double(8 * i, values[i]);
    record.write_int32(8 * std::ssize(values), flags);
    return record;
}

TEST(Elliptic_arc, is_built_as_described) {
    struct Case {
        Elliptic_arc arc;
        Point_2D center;
        double radius, sweep;
        bool major;
    };
    // From (1, 0) through (0, 1) to (0, -1) the arc runs counter-clockwise over three quarters,
    // hence 1.5 pi and major. Exactly half a turn counts as not major. Equal ends with a third
    // point at (4, 0) make a full circle around the midpoint (2, 0).
    const Case cases[] = {
        {{{0, 0}, -2, true}, {0, 0}, 2, 2 * pi, true},
        {{{0, 0}, {2, 0}, Point_2D{1, 1}}, {1, 0}, 1, -pi, false},
        {{{1, 0}, {0, -1}, Point_2D{0, 1}}, {0, 0}, 1, 1.5 * pi, true},
        {{{0, 0}, {0, 0}, Point_2D{4, 0}}, {2, 0}, 2, -2 * pi, true},
        {{{-3, 0}, {3, 0}, 1, 1, 0, false, true}, {0, 0}, 3, pi, false}, // grown to fit
        // The four arcs between two points.
        {{{1, 0}, {0, 1}, 1, 1, 0, false, true}, {0, 0}, 1, pi / 2, false},
        {{{1, 0}, {0, 1}, 1, 1, 0, true, false}, {0, 0}, 1, -1.5 * pi, true},
        {{{1, 0}, {0, 1}, 1, 1, 0, false, false}, {1, 1}, 1, -pi / 2, false},
        {{{1, 0}, {0, 1}, 1, 1, 0, true, true}, {1, 1}, 1, 1.5 * pi, true}};
    for (const Case& c : cases) {
        SCOPED_TRACE(&c - cases);
        EXPECT_LT(Point_2D::distance(c.arc.get_center(), c.center), 1e-15);
        EXPECT_DOUBLE_EQ(c.arc.get_semi_major_axis(), c.radius);
        EXPECT_DOUBLE_EQ(c.arc.get_sweep_angle(), c.sweep);
        EXPECT_EQ(c.arc.is_major(), c.major);
    }

    // Semi-axes 1 and 2 give m = 1 - 1/4 = 3/4 and a perimeter of 4 * 2 * E(m). The quarter cut
    // from it must work out its own major flag, as the whole ellipse is major.
    Elliptic_arc ellipse;
    ellipse.construct_ellipse(1, 2, {0, 0}, 0, true);
    EXPECT_NEAR(ellipse.calculate_length_2D(), 9.688448220547677, 1e-14); // 8 E(3/4)
    EXPECT_FALSE(static_cast<Elliptic_arc&>(*ellipse.cut(0, 0.25)).is_major());
}

TEST(Elliptic_arc, without_an_ellipse_is_straight) {
    Elliptic_arc flattened({0, 0}, {3, 7}, Point_2D{0, 5});
    // Maps (x, y) to (x, 4x/3), which squashes the plane onto a line: the end (3, 7) lands on (3,
    // 4) and the inner point (0, 5) on the start.
    flattened.apply_transformation(Transformation_2D{1, 0, 0, 4.0 / 3, 0, 0});
    const Elliptic_arc arcs[] = {{{0, 0}, {3, 4}, Point_2D{0.75, 1}},
                                 {{0, 0}, {3, 4}, 9, 0, 0, false, true},
                                 {{0, 0}, {3, 4}, 0, 1, 0, false, true},
                                 {{0, 0}, {3, 4}, quiet_nan, 1, 0, false, true},
                                 flattened};
    for (Elliptic_arc arc : arcs) {
        // A quarter turn, (x, y) to (-y, x), takes the chord's midpoint (1.5, 2) to (-2, 1.5).
        // Being straight has to survive a transformation, and the length stays 5.
        arc.apply_transformation(Transformation_2D{0, -1, 0, 1, 0, 0});
        EXPECT_TRUE(arc.is_degenerate_to_line());
        EXPECT_EQ(arc.get_coord_2D(0.5), (Point_2D{-2, 1.5}));
        EXPECT_EQ(arc.calculate_length_2D(), 5);
    }
}

TEST(Elliptic_arc, a_nearly_straight_one_keeps_its_area) {
    // The arc rises only 2^-16 over a chord of 100, so its radius is about 8e7. So flat a segment
    // has two thirds of chord times height as its area, and its length exceeds the chord by less
    // than 1e-11.
    const Elliptic_arc arc({5e5, 4e6}, {5e5 + 100, 4e6}, Point_2D{5e5 + 50, 4e6 + 0x1p-16});
    EXPECT_NEAR(arc.calculate_area_2D_helper_(), 2.0 / 3 * 100 * 0x1p-16, 1e-12);
    EXPECT_NEAR(arc.calculate_length_2D(), 100, 1e-10);
}

TEST(Elliptic_arc, stays_in_place_when_its_ends_are_rounded) {
    Elliptic_arc half;
    // Refitting the ellipse to the rounded ends alone would shift it by 50 * sqrt(1 - 0.999999^2),
    // about 0.07. The centre passed in has to hold it within 1e-4.
    half.construct_elliptic_arc({-99.9999, 0}, {99.9999, 0}, 100, 0.5, 0, false, true, {0, 0});
    EXPECT_LT(Point_2D::distance(half.get_coord_2D(0.5), {0, -50}), 1e-4);
}

TEST(Elliptic_arc, settles_ties_and_extends_beyond_the_nearer_end) {
    Elliptic_arc arc;
    arc.construct_circular_arc(1, {0, 0}, 0, pi);
    // In doubles the sine of pi is about 1e-16, not zero. Setting the end exactly lets the
    // crossings below be compared without a tolerance.
    arc.set_end_xy(-1, 0);
    // Both ends are equally far from (0, -5), and the tie goes to the start. Extended, the
    // circle's lowest point could be -0.5 or 1.5, and again the start's side wins. (-1, -1) is
    // nearer the end, so it gives 1.25 and not -0.75.
    EXPECT_EQ(arc.get_closest_coordinate({0, -5}, false), 0);
    EXPECT_EQ(arc.get_closest_coordinate({0, -5}, true), -0.5);
    EXPECT_DOUBLE_EQ(arc.get_closest_coordinate({-1, -1}, true), 1.25);

    std::vector<double> xs, ts;
    // Crossings come in ascending x, not in ascending parameter. At y = 1 the circle only touches
    // the line, which counts once.
    ASSERT_EQ(arc.intersection_with_axis_2D(true, 0, &xs, &ts), 2);
    EXPECT_EQ(std::tuple(xs[0], ts[0], xs[1], ts[1]), std::tuple(-1, 1, 1, 0));
    EXPECT_EQ(arc.intersection_with_axis_2D(true, 1, &xs, &ts), 1);
    EXPECT_DOUBLE_EQ(arc.cut(0, 0.5)->intersection_of_y_monotonic_with_axis_x(0.6, 0), 0.8);

    // From the centre of a full ellipse both ends of the minor axis are equally near, at 0.25 and
    // 0.75, and the smaller parameter is expected. The second arc is a lower half, so the
    // ellipse's nearest point, above the centre, is not on it.
    arc.construct_elliptic_arc(2, 0.5, {0, 0}, 0, 2 * pi, 0);
    EXPECT_DOUBLE_EQ(arc.get_closest_coordinate({0, 0}, false), 0.25);
    arc.construct_elliptic_arc(10, 0.1, {0, 0}, pi, pi, 0);
    EXPECT_DOUBLE_EQ(arc.get_closest_coordinate({0, 0.1}, false), 0.5);
}

TEST(Elliptic_arc, converts_to_its_equation_and_back) {
    const Elliptic_arc arc({0, 0}, {1, 1}, 5, 0.4, 0.3, false, true);
    E_coordinate a, b, c, f;
    Elliptic_arc::Helper::get_implicit_equation_coefficients_at_origin_(arc, a, b, c, f);
    Point_2D axes;
    double angle;
    Elliptic_arc::Helper::implicit_to_canonic_(a, b, c, f, axes, angle);
    EXPECT_LT(Point_2D::distance(axes, {5, 2}), 1e-14);
    // An axis has no direction, so its angle is settled only up to half a turn. The tangent is the
    // same for both choices.
    EXPECT_NEAR(std::tan(angle), std::tan(0.3), 1e-14);
}

TEST(Curve_segment_helper, reads_and_rewrites_each_kind_of_arc_record) {
    struct Case {
        std::vector<double> values;
        std::int32_t flags;
        Point_2D end; // the start is (1, 0)
        double radius, sweep;
        std::int32_t written_flags;
    };
    const Case cases[] = {{{0, 0}, 0x08, {0, 1}, 1, pi / 2, 0x98},
                          {{0, 0}, 0x00, {0, 1}, 1, -1.5 * pi, 0x80},
                          {{0, 0}, 0x08, {1, 0}, 1, 2 * pi, 0x08},
                          {{0, 0}, 0x08, {1, 1e-15}, 1, 2 * pi, 0x08}, // rounding parts its ends
                          {{0, 0}, 0x18, {1, 0}, 1, 0, 0x10},
                          {{1e15, 1e15}, 0x18, {0, 1}, 0, 0, 0xA0}, // nearly straight
                          {{-1, 0}, 0x80, {0, 1}, 1, -1.5 * pi, 0x80},
                          {{1e300, 2}, 0x40, {1, 0}, 0, 2, 0x58},
                          {{1, 2}, 0x40, {0, 1}, 0, 0, 0xA0},
                          {{quiet_nan, 0}, 0x00, {0, 1}, 0, 0, 0xA0},
                          {{0, 0, 0, 1, 0.5}, 0x1800, {0, 0.5}, 1, pi / 2, 0x1802},
                          {{0, 0, 0, 1, 0.5}, 0x0000, {1, 0}, 1, -2 * pi, 0x0002},
                          {{1, -2, 0, 1, 0.5}, 0x0280, {1, 0}, 0, -2, 0x108A},
                          {{0, 0, 0, 1, 0.5}, 0x0200, {0, 1}, 0, 0, 0x004A},
                          {{0, 0, quiet_nan, 1, 0.5}, 0x0000, {0, 1}, 0, 0, 0x004A}};
    Elliptic_arc arc;
    for (const Case& c : cases) {
        SCOPED_TRACE(&c - cases);
        // The number of values tells the two kinds of record apart: two for a circular arc, five
        // for an elliptic one.
        const auto read = c.values.size() == 2
                              ? Curve_segment_helper::construct_circular_arc_from_shape_data
                              : Curve_segment_helper::construct_elliptic_arc_from_shape_data;
        // With the lowest flag bit set, either reader has to refuse the record.
        EXPECT_FALSE(read(arc, {1, 0}, c.end, record_of(c.values, c.flags | 1), 0));

        Byte_buffer record = record_of(c.values, c.flags);
        // The second pass reads what the first one wrote over the record, so the written form must
        // give the same arc and then the same flags again.
        for (int pass = 0; pass < 2; ++pass) {
            ASSERT_TRUE(read(arc, {1, 0}, c.end, record, 0));
            EXPECT_EQ(arc.get_end_xy(), c.end);
            EXPECT_DOUBLE_EQ(arc.get_semi_major_axis(), c.radius);
            EXPECT_DOUBLE_EQ(arc.get_sweep_angle(), c.sweep);
            const int size = Curve_segment_helper::export_to_shape_data_size(arc);
            ASSERT_EQ(size, 8 * std::ssize(c.values) + 4);
            Curve_segment_helper::export_to_shape_data(arc, record, 0);
            EXPECT_EQ(record.read_int32(size - 4), c.written_flags);
        }
    }
}

} // namespace
} // namespace Vorl_runtimecore::Geometry
