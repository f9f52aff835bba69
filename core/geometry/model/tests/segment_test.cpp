/*
 * Checks lines, Bézier curves and elliptic arcs, first through what they share and then through
 * the geometry of lines. The shared tests run over one segment of each kind, all with the same
 * attributes, and follow those through cutting, reversing, copying and swapping. Segment_buffer is
 * tested as a holder that can be copied and moved in memory. The line tests compare intersections
 * with a table worked out by hand, and distances with an independent orientation test on random
 * input.
 */
#include "core/geometry/model/envelope.h"
#include "core/geometry/model/point.h"
#include "core/geometry/model/segment_buffer.h"
#include "core/geometry/model/transformation_3d.h"

#include <gtest/gtest.h>

#include <random>

namespace Vorl_runtimecore::Geometry {
namespace {

// One segment of each kind with z from 10 to 20, m from 5 to none, and ids 1 and 2.
std::vector<std::unique_ptr<Segment>> segments_with_attributes() {
    std::vector<std::unique_ptr<Segment>> segments;
    segments.push_back(std::make_unique<Line>(0, 0, 4, 4));
    segments.emplace_back(new Cubic_bezier({0, 0}, {0, 0.1}, {1, 5}, {4, 4}));
    segments.emplace_back(new Elliptic_arc({0, 0}, {4, 4}, 9, 0.4, 0.3, true, false));
    for (auto& segment : segments) {
        for (const int end : {0, 1}) {
            segment->set_attribute_(end, Semantics::ID, 0, 1 + end);
            segment->set_attribute_(end, Semantics::Z, 0, 10 + 10 * end);
        }
        // Only the start gets an m, so the end keeps NaN and shows how a missing value spreads.
        segment->set_start_attribute(Semantics::M, 0, 5);
    }
    return segments;
}

TEST(Segment, attributes_follow_the_length_through_cuts_and_reversal) {
    for (const auto& segment : segments_with_attributes()) {
        SCOPED_TRACE(segment->get_geometry_type());
        // On a curve the parameter does not grow evenly with length, so the point at three
        // quarters of the length has to be looked up.
        const double t = segment->length_to_t(segment->calculate_length_2D() * 0.75);

        Segment_buffer buffer; // cut in place
        segment->copy_to(*buffer.create(segment->get_geometry_type()));
        // The buffer is both the source and the destination of the cut. Going from t down to 0
        // also reverses the piece, which must match a forward cut that is reversed afterwards.
        buffer.get()->cut(t, 0, buffer);
        const std::shared_ptr<Segment> piece = buffer.release_segment();
        // Releasing hands the segment over, so a second call finds nothing.
        EXPECT_EQ(buffer.release_segment(), nullptr);
        EXPECT_TRUE(piece->equals(*segment->cut(0, t)->get_reversed(), 1e-12));

        Point start, end;
        piece->query_start(start);
        piece->query_end(end);
        EXPECT_EQ(start.get_xy(), segment->get_coord_2D(t));
        // z follows the length: 10 + 0.75 * 10 = 17.5. The id is not blended but comes from the
        // nearer end, and m is NaN because one of the two values it lies between is.
        EXPECT_NEAR(start.get_z(), 17.5, 1e-12);
        EXPECT_EQ(start.get_ID(), 2);
        EXPECT_TRUE(std::isnan(start.get_m()));
        EXPECT_EQ(end.get_xyz(), (Point_3D{0, 0, 10}));
        EXPECT_EQ(end.get_ID(), 1);
        EXPECT_EQ(end.get_m(), 5); // though the other vertex has none
    }
}

TEST(Segment, copies_compare_and_hash_alike) {
    for (const auto& segment : segments_with_attributes()) {
        segment->set_end_attribute(Semantics::TEXTURE_3D, 2, 0.5); // more than is held in place
        const auto copy = segment->clone();
        EXPECT_TRUE(copy->equals(*segment));
        // Negative zero equals zero, so it must not change the hash.
        segment->set_start_xy(-0.0, 0);
        EXPECT_EQ(copy->get_hash_code(), segment->get_hash_code());

        const auto other = segment->create_instance();
        other->drop_all_attributes();
        // The flag is read just before the swap, so that the swap is the only change it can count.
        const int state = other->get_state_flag();
        other->swap(*copy);
        EXPECT_EQ(other->get_state_flag(), state + 1);
        EXPECT_TRUE(other->equals(*segment));
        // The swap exchanges the attributes too, and the other segment had dropped its own.
        EXPECT_FALSE(copy->has_attribute(Semantics::Z));

        other->drop_attribute(Semantics::M);
        // Both segments must have the same set of attributes, and no tolerance makes up for a
        // missing one.
        EXPECT_FALSE(other->equals(*segment, 100));
        Envelope envelope;
        other->query_envelope(envelope);
        EXPECT_EQ(envelope.query_interval(Semantics::Z, 0), (Envelope_1D{10, 20}));
        // Only the end was given this component. The start holds the default 0, which opens the
        // range.
        EXPECT_EQ(envelope.query_interval(Semantics::TEXTURE_3D, 2), (Envelope_1D{0, 0.5}));
    }
}

TEST(Segment, refuses_what_it_cannot_do) {
    Line line(0, 0, 1, 1);
    Cubic_bezier bezier;
    std::vector<double> none;
    EXPECT_THROW(Line{nullptr}, Common::Invalid_argument_exception);
    EXPECT_THROW(line.copy_to(bezier), Common::Invalid_argument_exception);
    EXPECT_THROW(line.swap(bezier), Common::Invalid_argument_exception);
    EXPECT_THROW(line.set_start(Point()), Empty_geometry_exception);
    // z has a single component, so ordinal 1 is out of range.
    EXPECT_THROW(line.set_start_attribute(Semantics::Z, 1, 0), Common::Out_of_range_exception);
    EXPECT_THROW(line.intersect_({0, 0}, &none, 0), Common::Out_of_range_exception);
    EXPECT_THROW(line.distance(bezier, false), Common::Internal_error_exception);
    EXPECT_THROW(bezier.apply_transformation(Transformation_3D()),
                 Common::Not_implemented_exception);
    EXPECT_THROW(Segment_buffer().create(Geometry::GEOMETRY_POINT),
                 Common::Invalid_argument_exception);
    // A line with z, m and an id can be cut, so it is the normal that makes the cut fail here.
    line.add_attribute(Semantics::NORMAL);
    EXPECT_THROW(line.cut(0, 0.5), Common::Not_implemented_exception);
}

TEST(Segment_buffer, copies_point_into_themselves_and_make_curves_only_on_demand) {
    const std::int64_t curves = st_total_curve_count;
    std::vector<Segment_buffer> buffers(1);
    buffers[0].create_line()->set_end_xy(3, 4);
    // Growing the vector moves the first buffer to other storage. Its pointer has to follow to the
    // segment now held there, or it would still point into the old memory.
    buffers.resize(100);
    EXPECT_EQ(buffers[0].get()->calculate_length_2D(), 5);
    EXPECT_EQ(st_total_curve_count, curves);

    buffers[1].create_elliptic_arc()->construct_circle(1, {0, 0}, true);
    // The arc is copied and its source then overwritten with an empty buffer, so the copy must own
    // a curve of its own.
    buffers[0] = buffers[1];
    buffers[1] = buffers[2];
    EXPECT_EQ(buffers[0].get()->get_start_xy(), (Point_2D{0, 1}));
    EXPECT_EQ(buffers[1].get(), nullptr);
    // The curve count must return to its starting value, which shows that the copied and
    // overwritten arcs were freed.
    buffers.clear();
    EXPECT_EQ(st_total_curve_count, curves);
}

TEST(Line, meets_other_lines) {
    // The two codes are the results with shared end points counted and left out. The parameters
    // run from 0 to 1 along the tested line and along the other one, pair by pair.
    struct Case {
        Line other;
        int code, code_without_ends;
        std::vector<double> here, there;
    };
    const Line line(0, 0, 8, 0);
    // Take the overlapping case: the lines share x from 4 to 8. That is 4/8 = 0.5 and 8/8 = 1
    // here, and (12 - 4)/8 = 1 and (12 - 8)/8 = 0.5 on the other, which runs backwards. In the
    // snapping case the touching point is about 0.007 from (8, 0), within the tolerance of 0.01,
    // so the parameter is 1 and not 0.999.
    const Case cases[] = {
        {{2, -1, 2, 3}, 4, 4, {0.25}, {0.25}},      // crossing
        {{8, 0, 9, 5}, 1, 0, {1}, {0}},             // the next of a path
        {{8, 0, 0, 0}, 1, 2, {0, 1}, {1, 0}},       // the same backwards
        {{12, 0, 4, 0}, 4, 4, {0.5, 1}, {1, 0.5}},  // overlapping
        {{8, 0, 4, 0}, 1, 4, {0.5, 1}, {1, 0}},     // folding back
        {{4, 0.005, 4, 3}, 4, 4, {0.5}, {0}},       // touching within the tolerance
        {{7.995, 0.005, 7.995, 3}, 4, 4, {1}, {0}}, // snapping to the end
        {{0, 1, 8, 1}, 0, 0, {}, {}},               // parallel
        {{9, 0, 12, 0}, 0, 0, {}, {}},              // in line but apart
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(&c - cases);
        EXPECT_EQ(line.is_intersecting_(c.other, 0.01, false), c.code);
        EXPECT_EQ(line.is_intersecting_(c.other, 0.01, true), c.code_without_ends);
        std::vector<double> here, there;
        const int count = line.intersect_(c.other, nullptr, &here, &there, 0.01);
        // Only the first count entries are results, so the rest is cut off before comparing.
        here.resize(count);
        there.resize(count);
        EXPECT_EQ(here, c.here);
        EXPECT_EQ(there, c.there);
    }
    // Neither line has a length, so there is no direction to work with, and the points are simply
    // apart.
    EXPECT_EQ(Line(1, 1, 1, 1).is_intersecting_(Line(5, 5, 5, 5), 0.01, false), 0);

    double here[2], there[2];
    // The lines overlap from x = 4 to 8, yet the exact form reports just the end point they share.
    ASSERT_EQ(Line::intersect_line_line_exact_(line, {8, 0, 4, 0}, nullptr, here, there), 1);
    EXPECT_EQ(std::pair(here[0], there[0]), std::pair(1.0, 0.0));
    // Parameters may leave the range 0 to 1 here: x = 16 is twice the length of 8, and y = 0 lies
    // one length before the start at y = 1.
    ASSERT_TRUE(Line::intersect_infinite_lines(line, {16, 1, 16, 2}, here, there));
    EXPECT_EQ(std::pair(here[0], there[0]), std::pair(2.0, -1.0));
}

TEST(Line, distance_is_reached_at_the_parameters_it_names) {
    // The fixed seed gives the same lines on every run.
    std::mt19937 random(1);
    const auto point = [&] {
        std::uniform_real_distribution<double> offset(0, 100);
        // The large offsets leave few digits for the fraction: near 4e6 neighbouring doubles are
        // about 5e-10 apart, so the 1e-8 allowed below is only some twenty steps.
        return Point_2D{5e5 + offset(random), 4e6 + offset(random)};
    };
    for (int i = 0; i < 2000; ++i) {
        const Line a(point(), point()), b(point(), point());
        // True when the ends of q are not on the same side of the line through p. Two segments
        // cross when this holds both ways.
        const auto straddles = [](const Line& p, const Line& q) {
            return Point_2D::orientation_robust(p.get_start_xy(), p.get_end_xy(),
                                                q.get_start_xy()) !=
                   Point_2D::orientation_robust(p.get_start_xy(), p.get_end_xy(), q.get_end_xy());
        };
        double on_a = -1, on_b = -1;
        const double distance = a.distance(b, false, &on_a, &on_b);
        // Crossing lines must give exactly 0, not just a small distance, and lines that are apart
        // must never give 0.
        ASSERT_EQ(distance == 0, straddles(a, b) && straddles(b, a));
        ASSERT_NEAR(Point_2D::distance(a.get_coord_2D(on_a), b.get_coord_2D(on_b)), distance, 1e-8);
    }
}

} // namespace
} // namespace Vorl_runtimecore::Geometry
