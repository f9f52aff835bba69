// What holds for every curve, checked against dense samples of seeded random ones.

#include "core/geometry/curves/curve_segment_helper.h"
#include "core/geometry/model/attribute_stream.h"
#include "core/geometry/model/byte_buffer.h"
#include "core/geometry/model/segment_buffer.h"
#include "core/geometry/model/transformation_2d.h"

#include <gtest/gtest.h>

#include <random>

namespace Vorl_runtimecore::Geometry {
namespace {

// Sample i lies at t = i / 1000, so a curve has 1001 samples, both ends included.
constexpr int sample_count = 1000;

// The parameter is where the curves lie: at the origin, or at projected coordinates.
class Curve_properties : public testing::TestWithParam<Point_2D> {
protected:
    double any(double low, double high) {
        return std::uniform_real_distribution(low, high)(random_);
    }
    bool coin() { return random_() & 1; }
    Point_2D any_point() { return GetParam() + Point_2D{any(-10, 10), any(-10, 10)}; }
    // The error allowed for rounding, which grows with the distance from the origin; at the origin
    // it is just 1e-12.
    double noise() const { return 1e-12 + 16 * double_epsilon * GetParam().norm(1); }

    // Kinds 0 to 3 are Béziers, the others arcs. The four points are drawn even for kinds that use
    // fewer of them.
    std::unique_ptr<Segment> any_curve(int kind) {
        const Point_2D a = any_point(), b = any_point(), c = any_point(), d = any_point();
        auto arc = std::make_unique<Elliptic_arc>();
        switch (kind) {
        case 0:
            return std::make_unique<Cubic_bezier>(a, b, c, d);
        case 1: // at rest at its start
            return std::make_unique<Cubic_bezier>(a, a, c, d);
        case 2: // a parabola, whose cubic term is rounding noise
            // Raises a parabola with the middle control point `b` to a cubic. The cubic term d - 3
            // * third + 3 * second - a cancels out except for rounding.
            return std::make_unique<Cubic_bezier>(a, a + (b - a) * (2.0 / 3),
                                                  d + (b - d) * (2.0 / 3), d);
        case 3: // straight, at an uneven pace
            // The position is a + t^3 (d - a), so at t = 0.5 only an eighth of the way is done.
            return std::make_unique<Cubic_bezier>(a, a, a, d);
        case 4:
            // The middle point is a fifth of the way along the chord and half the chord's length
            // to its side, so the three points aren't in line. For a = (0, 0) and b = (10, 0) it
            // is (2, -5).
            arc->construct_circular_arc(a, a + (b - a) * 0.2 + Point_2D{b.y - a.y, a.x - b.x} * 0.5,
                                        b);
            break;
        case 5:
            arc->construct_elliptic_arc(a, b, any(3, 9), any(0.3, 1), any(-4, 4), coin(), coin());
            break;
        case 6:
            arc->construct_elliptic_arc(any(1, 9), any(0.05, 1), a, any(-9, 9), any(-6, 6),
                                        coin() ? 0 : any(-4, 4));
            break;
        case 7:
            arc->construct_ellipse(any(1, 9), coin() ? 1 : any(0.1, 1), a, any(-4, 4), coin());
            break;
        default:
            arc->construct_circle(any(1, 9), a, coin());
            // The two cut parameters are drawn separately, so the first may be the greater. This
            // kind is always reversed, and returns before the coin toss below.
            return arc->cut(any(0, 1), any(0, 1))->get_reversed();
        }
        if (coin())
            arc->reverse();
        return arc;
    }

    // Runs 50 curves of each of the nine kinds and stops after the first curve that fails, whose
    // number and kind the trace reports.
    template <class Check>
    void for_random_curves(Check check) {
        for (int i = 0; i < 450 && !HasFailure(); ++i) {
            SCOPED_TRACE("curve " + std::to_string(i) + " of kind " + std::to_string(i % 9));
            check(*any_curve(i % 9));
        }
    }

    static std::vector<Point_2D> samples_of(const Segment& curve) {
        std::vector<Point_2D> samples;
        for (int i = 0; i <= sample_count; ++i)
            samples.push_back(curve.get_coord_2D(double(i) / sample_count));
        return samples;
    }

    static double gap(Point_2D a, Point_2D b) { return Point_2D::distance(a, b); }

private:
    // Each test gets a new fixture and so starts from the same seed. Values that a check draws for
    // itself come from the same sequence, so adding or removing a draw changes the curves that
    // follow.
    std::mt19937 random_{7};
};

TEST_P(Curve_properties, measures_match_the_samples) {
    for_random_curves([&](const Segment& curve) {
        const std::vector<Point_2D> p = samples_of(curve);
        double length = 0, area = 0;
        for (int i = 1; i <= sample_count; ++i) {
            length += gap(p[i], p[i - 1]);
            // Trapezoids under the polyline, with y taken from the start point. Otherwise the
            // products would be huge at projected coordinates and their rounding would swamp the
            // area.
            area += (p[i].x - p[i - 1].x) * ((p[i].y - p[0].y) + (p[i - 1].y - p[0].y)) / 2;
        }
        // The polyline cuts corners and comes out slightly short, hence a tolerance relative to
        // the length, or to its square for an area.
        EXPECT_NEAR(curve.calculate_length_2D(), length, 1e-5 * length);
        EXPECT_NEAR(curve.calculate_area_2D_helper_(), area, 1e-5 * length * length);
        // The two samples are 0.002 apart in t, so the factor 500 turns their difference into a
        // derivative. The tangent is therefore compared with its magnitude and not as a unit
        // vector.
        EXPECT_LT(gap(curve.get_tangent_(0.5), (p[501] - p[499]) * 500), 1e-4 * length);

        Envelope_2D box, loose;
        box.set_from_points(p);
        curve.query_loose_envelope(loose);
        EXPECT_TRUE(curve.get_envelope_2D().equals(box, 1e-5 * length));
        // The loose envelope need not fit tightly, but it must hold all the samples.
        EXPECT_TRUE(loose.get_inflated(noise(), noise()).contains(box));

        const double t = any(0, 1), part = curve.t_to_length(t);
        EXPECT_NEAR(curve.length_to_t(part), t, 1e-11);
        EXPECT_NEAR(curve.cut(0, t)->calculate_length_2D(), part, noise());
        // Cutting must map the parameter linearly: after a cut at t = 0.2, the middle of the rest
        // is the old t = 0.6.
        EXPECT_LT(gap(curve.cut(t, 1)->get_coord_2D(0.5), curve.get_coord_2D((t + 1) / 2)),
                  noise());
    });
}

TEST_P(Curve_properties, no_sample_is_nearer_than_the_closest_point) {
    for_random_curves([&](const Segment& curve) {
        const std::vector<Point_2D> samples = samples_of(curve);
        for (int i = 0; i < 4; ++i) {
            const Point_2D point = any_point();
            double nearest = positive_infinity;
            // The samples lie on the curve, so the true closest point can't be farther away than
            // the nearest of them.
            for (const Point_2D sample : samples)
                nearest = std::min(nearest, gap(sample, point));
            const double t = curve.get_closest_coordinate(point, false);
            EXPECT_TRUE(t >= 0 && t <= 1) << t;
            EXPECT_LE(gap(curve.get_coord_2D(t), point), nearest + noise());
            // Letting the curve go on past its ends widens the choice, so the result must not get
            // worse.
            EXPECT_LE(gap(curve.get_coord_2D(curve.get_closest_coordinate(point, true)), point),
                      nearest + noise());
            EXPECT_TRUE(curve.is_intersecting_point_(curve.get_coord_2D(any(0, 1)), noise(), true));
        }
    });
}

TEST_P(Curve_properties, every_crossing_of_an_axis_is_found) {
    for_random_curves([&](const Segment& curve) {
        const std::vector<Point_2D> p = samples_of(curve);
        for (const bool horizontal : {true, false}) {
            // Pointers to members let the same checks serve both axes: `level` is the coordinate
            // that is fixed, `along` the one in which crossings differ.
            const auto level = horizontal ? &Point_2D::y : &Point_2D::x;
            const auto along = horizontal ? &Point_2D::x : &Point_2D::y;
            // Takes the level from a point on the curve, so at least one crossing is known to
            // exist. The parameters 0 and 1 put it right at an end, where rounding could push it
            // out of range.
            for (const double known : {any(0.01, 0.99), 0.0, 1.0}) {
                const Point_2D point = curve.get_coord_2D(known);
                const double value = point.*level;
                std::vector<double> xs, ts;
                const int count = curve.intersection_with_axis_2D(horizontal, value, &xs, &ts);
                bool found = false;
                for (int i = 0; i < count; ++i) {
                    EXPECT_TRUE(ts[i] >= 0 && ts[i] <= 1);
                    EXPECT_NEAR(curve.get_coord_2D(ts[i]).*level, value, noise());
                    EXPECT_NEAR(curve.get_coord_2D(ts[i]).*along, xs[i], noise());
                    // Where the curve runs nearly along the axis, a tiny change of level moves the
                    // crossing much further, so this match is far looser than the checks above.
                    found |= std::abs(xs[i] - point.*along) < 1e4 * noise();
                }
                EXPECT_TRUE(found) << known;

                int sign_changes = 0;
                for (int i = 1; i <= sample_count; ++i)
                    sign_changes += (p[i].*level - value) * (p[i - 1].*level - value) < 0;
                // Only a lower bound: two crossings between neighbouring samples leave no change
                // of sign, and a sample exactly on the level gives a product of 0.
                EXPECT_GE(count, sign_changes);
            }
        }
    });
}

TEST_P(Curve_properties, a_transformed_curve_passes_through_the_transformed_points) {
    for_random_curves([&](const Segment& curve) {
        const double c = std::cos(0.7), s = std::sin(0.7);
        // A scaling with a shift, two mirrorings, a half turn, a rotation, a mirroring about a
        // slanted line, a scaling uneven by only 1e-9, and a random affine map.
        const Transformation_2D maps[] = {
            {2, 0, 5, 0, 2, -3},       {-1, 0, 0, 0, 1, 0},
            {1, 0, 0, 0, -1, 0},       {-1, 0, 0, 0, -1, 0},
            {c, -s, 0, s, c, 0},       {c, s, 0, s, -c, 0},
            {1 + 1e-9, 0, 0, 0, 1, 0}, {any(-1, 1), any(-1, 1), 7, any(-1, 1), any(-1, 1), 1}};
        for (const Transformation_2D& map : maps) {
            // Cutting from 0 to 1 gives a copy that can be changed, as `curve` is const.
            const auto image = curve.cut(0, 1);
            image->apply_transformation(map);
            // Points are compared at equal t, so the image must keep the parameter as well as the
            // shape.
            for (const double t : {0.0, 0.3, 0.9, 1.0})
                EXPECT_LT(gap(image->get_coord_2D(t), map.transform(curve.get_coord_2D(t))),
                          noise());
            if (const auto* arc = dynamic_cast<const Elliptic_arc*>(image.get())) {
                // A mirroring turns the arc's direction round, and the flag and the sign of the
                // sweep have to change together.
                EXPECT_EQ(arc->is_clockwise(), arc->get_sweep_angle() < 0);
                if (map.is_uniform(1e-15)) {
                    // A uniform map must neither make a circle an ellipse nor an ellipse a circle.
                    // The cast holds because the image, a cut of `curve`, is an arc.
                    EXPECT_EQ(arc->is_circular(),
                              static_cast<const Elliptic_arc&>(curve).is_circular());
                }
            }
        }
    });
}

TEST_P(Curve_properties, stream_and_shape_record_give_the_curve_back) {
    using Helper = Curve_segment_helper;
    // One buffer serves every curve, so anything left over from an earlier one of another kind
    // would spoil the comparison.
    Segment_buffer reused;
    for_random_curves([&](const Segment& curve) {
        const Point_2D start = curve.get_start_xy(), end = curve.get_end_xy();
        Attribute_stream_of_dbl stream(12);
        // Starts at index 2 to show that offsets are respected; the return value is the index just
        // past the curve's data.
        EXPECT_EQ(Helper::write_in_buffer(stream, 2, curve), 2 + Helper::size_in_buffer(curve));
        Segment& read = *reused.create(curve.get_geometry_type());
        // The ends are handed over separately, before the rest is read.
        read.set_ends_xy(start, end);
        Helper::read_from_buffer(stream, 2, read);
        // The stream must give back the curve exactly, down to an identical length.
        EXPECT_TRUE(read.equals(curve));
        EXPECT_EQ(read.calculate_length_2D(), curve.calculate_length_2D());

        // The record starts at byte 3, so it must be written and read relative to its offset.
        Byte_buffer record(3 + Helper::export_to_shape_data_size(curve));
        Helper::export_to_shape_data(curve, record, 3);
        if (const auto type = Helper::get_record_type(curve); type == Helper::cubic_bezier_record)
            Helper::construct_cubic_bezier_from_shape_data(*reused.create_cubic_bezier(), start,
                                                           end, record, 3);
        else if (type == Helper::circular_arc_record)
            Helper::construct_circular_arc_from_shape_data(*reused.create_elliptic_arc(), start,
                                                           end, record, 3);
        else
            Helper::construct_elliptic_arc_from_shape_data(*reused.create_elliptic_arc(), start,
                                                           end, record, 3);
        for (const double t : {0.0, 0.3, 0.9, 1.0})
            EXPECT_LT(gap(read.get_coord_2D(t), curve.get_coord_2D(t)), 10 * noise());
    });
}

// Runs each test at the origin and again far from it. Near 4e6 neighbouring doubles are about
// 5e-10 apart, so a method that loses digits there fails only in the second run.
INSTANTIATE_TEST_SUITE_P(Anywhere, Curve_properties,
                         testing::Values(Point_2D{0, 0}, Point_2D{5e5, 4e6}));

} // namespace
} // namespace Vorl_runtimecore::Geometry
