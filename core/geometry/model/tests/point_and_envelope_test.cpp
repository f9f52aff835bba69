/*
 * Checks how points and envelopes carry optional attributes beside x and y. A bit mask picks the
 * vertex description, which says what attributes there are and where their components lie. Points
 * and envelopes are then changed, copied, merged and compared, with measured_point supplying
 * points that have both z and m. The cases favour the edges: empty geometry, NaN, negative zero
 * and swapping or copying onto itself.
 */
#include "core/geometry/model/envelope.h"
#include "core/geometry/model/point.h"
#include "core/geometry/model/transformation_3d.h"

#include <gtest/gtest.h>

namespace Vorl_runtimecore::Geometry {
namespace {

Point measured_point(double x, double y, double z, double m) {
    Point point(x, y, z);
    point.set_m(m);
    return point;
}

TEST(Vertex_description, lays_out_a_flattened_vertex) {
    // Bits 0, 2 and 6 pick position, m and the 2D texture coordinate, with 2 + 1 + 2 = 5
    // components. The texture is attribute 2 and starts after the first three.
    const auto* description = Vertex_description_designer::get_vertex_description(0b1000101);
    EXPECT_EQ(description->get_total_component_count(), 5);
    EXPECT_EQ(description->get_attribute_index(Semantics::Z), -1);
    EXPECT_EQ(description->get_semantics(2), Semantics::TEXTURE_2D);
    EXPECT_EQ(description->get_point_attribute_offset_(2), 3);
    EXPECT_TRUE(std::isnan(description->get_default_point_attributes_()[2]));
    const auto mapping = Vertex_description_designer::map_attributes(
        measured_point(0, 0, 0, 0).get_description(), description);
    EXPECT_EQ(mapping, (std::array{0, -1, 1, -1, -1, -1, -1, -1}));
    // 0 and 2 lack the position bit, 257 sets a ninth bit, and -1 sets every bit.
    for (const int mask : {0, 2, 257, -1})
        EXPECT_THROW(Vertex_description_designer::get_vertex_description(mask),
                     Common::Invalid_argument_exception);
}

TEST(Point, keeps_attributes_as_others_come_and_go) {
    Point point(1, 2);
    point.set_attribute(Semantics::NORMAL, 2, 0.5);
    point.set_ID(7);
    point.set_z(3);
    EXPECT_TRUE(std::isnan(point.get_m()));
    point.set_m(4);
    point.drop_attribute(Semantics::Z);
    const Point copy = point;
    // The dropped z reads as 0, while the attributes stored around it keep their values.
    EXPECT_EQ(copy.get_xyz(), (Point_3D{1, 2, 0}));
    EXPECT_EQ(copy.get_m(), 4);
    EXPECT_EQ(copy.get_ID(), 7);
    EXPECT_EQ(copy.get_attribute_as_dbl(Semantics::NORMAL, 2), 0.5);

    EXPECT_THROW(point.set_attribute(Semantics::NORMAL, 3, 0), Common::Out_of_range_exception);
    EXPECT_THROW(point.drop_attribute(Semantics::POSITION), Common::Invalid_argument_exception);
    point.swap(point);
    EXPECT_TRUE(point.equals(copy));
    point.set_empty();
    EXPECT_THROW(point.get_m(), Empty_geometry_exception);
    Envelope envelope;
    EXPECT_THROW(point.copy_to(envelope), Common::Invalid_argument_exception);
}

TEST(Point, equal_points_hash_equally) {
    const Point a = measured_point(0.0, 2, 3, quiet_nan),
                b = measured_point(-0.0, 2, 3, -quiet_nan);
    EXPECT_TRUE(a.equals(b));
    EXPECT_EQ(a.get_hash_code(), b.get_hash_code());
    // An m of NaN still counts as an attribute, so a point without m is different.
    EXPECT_FALSE(a.equals(Point(0, 2, 3)));
    // The z values differ by 0.5, and a difference equal to the tolerance is accepted.
    EXPECT_FALSE(a.equals(measured_point(0, 2, 3.5, quiet_nan), 0.4));
    EXPECT_TRUE(a.equals(measured_point(0, 2, 3.5, quiet_nan), 0.5));
}

TEST(Point, state_flag_counts_the_reads_that_follow_a_change) {
    Point point, other(1, 2);
    EXPECT_EQ(point.get_state_flag(), 0);
    EXPECT_EQ(other.get_state_flag(), 1);
    // Two changes with no read between them raise the flag once, from 0 to 1.
    point.set_xy(3, 4);
    point.set_x(5);
    EXPECT_EQ(point.get_state_flag(), 1);
    point.copy_to(point);
    EXPECT_EQ(point.get_state_flag(), 1);
    other.copy_to(point);
    EXPECT_EQ(point.get_state_flag(), 2);
    point.swap(other);
    EXPECT_EQ(point.get_state_flag(), 3);
    EXPECT_EQ(other.get_state_flag(), 2);
}

TEST(Envelope, gathers_the_ranges_of_attributes) {
    Envelope envelope;
    envelope.merge(measured_point(1, 1, 10, quiet_nan));
    // An empty point adds nothing to the ranges.
    envelope.merge(Point());
    envelope.merge(measured_point(3, 4, 2, 5));
    // This box is centred on (0, 0) with sides of 2, so it brings the -1 bounds to the union, and
    // its m of 7 widens the range from 5 alone.
    Envelope other(measured_point(0, 0, 6, 7), 2, 2);
    other.merge(envelope);
    EXPECT_EQ(other.get_box(), (Envelope_2D{-1, -1, 3, 4}));
    EXPECT_EQ(other.query_interval(Semantics::Z, 0), (Envelope_1D{2, 10}));
    EXPECT_EQ(other.query_interval(Semantics::M, 0), (Envelope_1D{5, 7}));

    Point point;
    // Corner 1 is at the least x and greatest y, and takes the upper ends of z and m.
    other.query_corner_by_val(1, point);
    EXPECT_TRUE(point.equals(measured_point(-1, 4, 10, 7)));
    other.get_center(point);
    EXPECT_TRUE(point.equals(measured_point(1, 1.5, 6, 6)));
    other.drop_attribute(Semantics::Z);
    EXPECT_EQ(other.query_interval(Semantics::M, 0), (Envelope_1D{5, 7}));
    EXPECT_TRUE(other.clone()->equals(other));

    EXPECT_THROW(other.merge(Envelope_2D{3, 0, 1, 1}), Common::Invalid_argument_exception);
    other.set_empty();
    EXPECT_THROW(other.query_interval(Semantics::M, 0), Empty_geometry_exception);
}

TEST(Envelope, gains_z_from_a_transformation_in_space) {
    Envelope envelope(5, 6, 1, 2);
    Transformation_3D tilt;
    // With this, z' = z - x. The envelope has no z, which counts as 0, so x from 1 to 5 gives z
    // from -5 to -1.
    tilt.zx = -1;
    envelope.apply_transformation(tilt);
    Envelope_3D box;
    envelope.query_envelope(box);
    EXPECT_EQ(box, (Envelope_3D{1, 2, -5, 5, 6, -1}));
}

} // namespace
} // namespace Vorl_runtimecore::Geometry
