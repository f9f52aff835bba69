/*
 * Checks the small value types beneath the geometries: points, angles, boxes, transformations, a
 * byte buffer and the exception type. Inputs are mostly chosen so that the right answer can be
 * worked out by hand, and then pushed to where floating-point arithmetic goes wrong, such as
 * nearly collinear points, NaN coordinates or clipping at a corner. Results that must be exact are
 * compared directly; transformed positions get a small tolerance.
 */
#include "core/geometry/model/byte_buffer.h"
#include "core/geometry/model/geometry_exception.h"
#include "core/geometry/model/transformation_2d.h"
#include "core/geometry/model/transformation_3d.h"

#include <gtest/gtest.h>

#include <random>

namespace Vorl_runtimecore::Geometry {
namespace {

// Kettner et al., "Classroom examples of robustness problems", 2008: the line is y = x, so the
// exact answer is the sign of j - i. Powers of two scale the picture exactly.
TEST(Point_2D, orientation_is_exact) {
    // The orientation multiplies coordinate differences. At 2^900 such a product overflows, at
    // 2^-900 it becomes zero, and at 2^-520 it loses digits as a subnormal number, yet the sign
    // has to hold.
    for (const double scale : {1.0, 0x1p-300, 0x1p400, 0x1p-520, 0x1p-900, 0x1p900}) {
        for (int i = 0; i < 48; ++i) {
            for (int j = 0; j < 48; ++j) {
                // Between 0.5 and 1 doubles lie 2^-53 apart, so i and j move the point by single
                // representable steps and nothing is rounded.
                const Point_2D p = Point_2D{0.5 + i * 0x1p-53, 0.5 + j * 0x1p-53} * scale;
                const Point_2D a = Point_2D{12, 12} * scale, b = Point_2D{24, 24} * scale;
                const int expected = (j > i) - (j < i);
                ASSERT_EQ(Point_2D::orientation_robust(p, a, b), expected)
                    << scale << ' ' << i << ' ' << j;
                // Exchanging the first and last point reverses the turn, so the sign flips.
                ASSERT_EQ(Point_2D::orientation_robust(b, a, p), -expected);
            }
        }
    }
}

TEST(Point_2D, directions_sort_counter_clockwise_from_the_x_axis) {
    // Listed in the expected order, so comparing two indices gives the expected sign.
    const Point_2D directions[] = {{1, 0},  {1, 1},   {0, 1},  {-1, 1},
                                   {-1, 0}, {-1, -1}, {0, -1}, {1, -1}};
    for (int a = 0; a < 8; ++a) {
        for (int b = 0; b < 8; ++b)
            EXPECT_EQ(Point_2D::compare_vectors(directions[a], directions[b]), (a > b) - (a < b));
    }
    // The offset is positive to the right of the line: the point lies 2 below a line that runs
    // along the x axis.
    EXPECT_EQ((Point_2D{1, -2}.offset({0, 0}, {5, 0})), 2);
}

TEST(Angle_utils, stays_below_a_full_turn) {
    // For -1e-20 the usual step of adding 360 rounds to 360 itself, which is outside the range, so
    // 0 is expected.
    for (const auto& [angle, expected] :
         {std::pair{-30.0, 330.0}, {725, 5}, {-1000, 80}, {360, 0}, {-1e-20, 0}})
        EXPECT_EQ(Angle_utils::convert_to_360_range(angle), expected) << angle;
}

TEST(Envelope_2D, treats_nan_as_empty) {
    Envelope_2D box;
    // The corners may come in any order and are sorted. Intersecting with an empty box reports
    // false and leaves this one as it was.
    box.set_coords(5, 1, 2, 3);
    EXPECT_EQ(box, (Envelope_2D{2, 1, 5, 3}));
    EXPECT_FALSE(box.intersect({}));
    EXPECT_FALSE(box.is_empty());
    EXPECT_FALSE(box.is_intersecting({}));
    // Taking 2 off each side of a box 3 wide leaves less than nothing, which counts as empty.
    EXPECT_TRUE(box.get_inflated(-2, 0).is_empty());
    box.set_coords(1, quiet_nan, 2, 3);
    EXPECT_TRUE(box.equals({}));

    // A point with a NaN in either coordinate is skipped as a whole. If only the NaN were ignored,
    // (NaN, 0) would pull ymin down to 0.
    const Point_2D points[] = {{quiet_nan, 0},         {1, quiet_nan}, {3, 4},
                               {quiet_nan, quiet_nan}, {-1, 9},        {7, 5}};
    box.set_from_points(points);
    EXPECT_EQ(box, (Envelope_2D{-1, 4, 7, 9}));
}

TEST(Envelope_2D, measures_clockwise_along_its_boundary) {
    // The way starts at the lower left corner and covers the left side up to 1, the top up to 3,
    // the right side up to 4 and the bottom up to 6. Points off the boundary go to the nearest
    // place on it: (1, 0.25) to the bottom, (9, 9) to the corner at 3.
    const Envelope_2D box{0, 0, 2, 1};
    struct Case {
        Point_2D point;
        double way;
        int side;
    };
    for (const Case& c : {Case{{0, 0.5}, 0.5, 0},
                          {{1, 1}, 2, 1},
                          {{2, 0.5}, 3.5, 2},
                          {{1, 0}, 5, 3},
                          {{1, 0.25}, 5, 3},
                          {{9, 9}, 3, 2}}) {
        EXPECT_EQ(box.boundary_distance(c.point), c.way) << c.point;
        EXPECT_EQ(box.envelope_side(c.point), c.side) << c.point;
    }
}

TEST(Envelope_2D, clips_lines) {
    const Envelope_2D box{0, 0, 1, 1};
    struct Case {
        Point_2D from, to;
        int result;
        // A case that leaves these out expects its end points to stay unchanged.
        Point_2D clipped_from = from, clipped_to = to;
    };
    // The result tells which end was moved: 1 the first, 2 the second, 3 both. 4 means the line
    // was inside already, and 0 that it misses the box.
    for (Case c : {Case{{-1, 0.5}, {2, 0.5}, 3, {0, 0.5}, {1, 0.5}},
                   {{0.5, 3}, {0.5, 0.5}, 1, {0.5, 1}, {0.5, 0.5}},
                   {{0.5, 0.5}, {-1, -1}, 2, {0.5, 0.5}, {0, 0}},
                   {{0, 0}, {1, 1}, 4},
                   {{-2, 0}, {-1, 1}, 0}}) {
        EXPECT_EQ(box.clip_line(c.from, c.to), c.result);
        EXPECT_EQ(c.from, c.clipped_from);
        EXPECT_EQ(c.to, c.clipped_to);
    }

    std::mt19937 random(1);
    std::uniform_real_distribution reach(0.1, 9.0);
    const Envelope_2D odd{0.1, 0.3, 0.7, 0.9};
    for (int i = 0; i < 20000; ++i) { // through a corner, where rounding bites
        const Point_2D direction{reach(random), reach(random)};
        Point_2D from = odd.query_corner(i) - direction,
                 to = odd.query_corner(i) + direction * reach(random);
        const int result = odd.clip_line(from, to);
        // Both components of the direction are positive, so lines through the even corners cross
        // the inside and must not be reported as missing. At the odd corners they only touch, and
        // either answer is fine. Whatever is kept must lie in the box with no tolerance.
        ASSERT_TRUE(result == 0 ? i % 2 == 1 : odd.contains(from) && odd.contains(to)) << i;
    }
}

void expect_same_place(Point_2D actual, Point_2D expected) {
    EXPECT_LT(Point_2D::distance(actual, expected), 1e-12) << actual << " is not " << expected;
}

TEST(Transformation_2D, appends_steps_and_inverts) {
    Transformation_2D t;
    t.shift(1, 0);
    t.scale(2, 3);
    // The first two arguments are cosine and sine, so this is a quarter turn counter-clockwise
    // about (2, 1).
    t.rotate(0, 1, {2, 1});
    t.shear(1, 0);
    expect_same_place(t.transform(Point_2D{1, 1}), {3, 3}); // by (2,1), (4,3) and (0,3)

    // Three point pairs fix an affine map. Built from the images back to the sources, it must undo
    // t, so the two combined give the identity.
    const Point_2D from[] = {{0, 0}, {4, 1}, {-2, 5}};
    Point_2D to[3];
    t.transform(from, 3, to);
    Transformation_2D back;
    ASSERT_TRUE(back.set_from_two_triangles(to, from));
    back.mul_left(t);
    EXPECT_TRUE(back.is_identity(1e-12));
    t.invert();
    expect_same_place(t.transform(Point_2D{3, 3}), {1, 1});

    // The output starts one element into the input, so writing the first result would destroy the
    // second point before it is read; this overlap is refused.
    EXPECT_THROW(t.transform(to, 2, to + 1), Common::Out_of_range_exception);
    // Points on one line do not determine a map of the plane.
    const Point_2D collinear[] = {{0, 0}, {1, 1}, {2, 2}};
    EXPECT_FALSE(t.set_from_two_triangles(collinear, to));
}

TEST(Transformation_2D, maps_box_onto_box) {
    Transformation_2D t;
    // The factors are 2 in x and 4 in y, which takes (10, 5) to (100 + 20, 100 + 20). The
    // isotropic form uses the smaller factor, 2, for both and centres the result: a height of 20
    // in a space of 40 leaves 10 below.
    t.initialize_from_rect({0, 0, 10, 10}, {100, 100, 120, 140});
    expect_same_place(t.transform(Point_2D{10, 5}), {120, 120});
    EXPECT_FALSE(t.is_uniform(1e-9));
    t.initialize_from_rect_isotropic({0, 0, 10, 10}, {100, 100, 120, 140});
    expect_same_place(t.transform(Point_2D{0, 0}), {100, 110});
    t.rotate(0.7);
    // The overload for a single number transforms a length, which the rotation does not affect.
    EXPECT_NEAR(t.transform(1.0), 2, 1e-12);

    Transformation_2D scale, rest;
    t.extract_scale_transform(scale, rest);
    EXPECT_TRUE(rest.is_orthonormal(1e-12));
    // Combined in this order, the scale and the remainder must give the whole map again.
    scale.multiply(rest);
    expect_same_place(scale.transform(Point_2D{3, 4}), t.transform(Point_2D{3, 4}));
}

TEST(Transformation_3D, composes_with_its_inverse_to_the_identity) {
    const Transformation_3D t{2, 1, -3, 10, 0.5, 4, 1, -20, 7, -1, 2, 5};
    // The second group of numbers is where the y axis goes, (0.5, 4, 1), and the last number of
    // each group is the shift, (10, -20, 5).
    EXPECT_EQ(t.transform({0, 1, 0}), (Point_3D{10.5, -16, 6}));
    Transformation_3D both;
    both.invert(t);
    both.mul_left(t);
    const Point_3D back = both.transform({3, -4, 5});
    expect_same_place({back.x, back.y}, {3, -4});
    EXPECT_NEAR(back.z, 5, 1e-12);
}

TEST(Byte_buffer, reads_and_writes_in_either_order) {
    // Thirteen bytes just hold one unused byte, an int32 at offset 1 and a double at offset 5,
    // both at odd offsets.
    Byte_buffer buffer(13);
    buffer.set_byte_order(Byte_buffer::Byte_order::big_endian);
    buffer.write_int32(1, 0x01020304);
    buffer.write_double(5, -2.0);
    Byte_buffer moved = std::move(buffer);
    // The explicit length is needed because the text begins with a zero byte. The move takes the
    // byte order along with the bytes, or the double would not read back as -2.
    EXPECT_EQ(std::string_view(moved.data(), 6), std::string_view("\0\1\2\3\4\xC0", 6));
    EXPECT_EQ(moved.read_double(5), -2.0);
    moved.set_native_byte_order();
    // Takes the 04 that ends the integer and the C0 that begins the double; a little-endian
    // machine reads them as 0xC004.
    EXPECT_EQ(moved.read_int_16(4), static_cast<std::int16_t>(0xC004));

    EXPECT_THROW(Byte_buffer(-1), Common::Out_of_range_exception);
    EXPECT_THROW(Byte_buffer(8, nullptr), Common::Invalid_argument_exception);
}

TEST(Geometry_exception, carries_its_own_code_and_the_library) {
    try {
        throw_Empty_geometry_exception("detail");
    } catch (const Geometry_exception& error) {
        EXPECT_EQ(error.code(), 2002);
        EXPECT_EQ(error.source(), Common::Library::geometry);
        // The detail passed in comes back from message(), while what() gives the fixed text for
        // the code.
        EXPECT_EQ(error.message(), "detail");
        EXPECT_STREQ(error.what(), "Geometry is empty");
    }
}

} // namespace
} // namespace Vorl_runtimecore::Geometry
