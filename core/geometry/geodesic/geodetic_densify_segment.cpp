/*
 * Turns one segment into a list of vertices, each with its share of the length, in two ways. For a
 * curve between two points in radians, the ends are put in a fixed order, the curve is measured
 * once, and the code then runs along a pole, crosses one, or follows the curve in equal steps that
 * it refines where the straight line strays. For a segment of the map, the segment itself is
 * bisected and the pieces are judged by the great ellipses between their ends. Both append
 * vertices in path order to a result that is cleared first, so nothing is sorted afterwards.
 */
#include "core/geometry/geodesic/geodetic_densify.h"

#include "core/pe_rs/geodesy/radii.h"

#include <algorithm>

namespace Vorl_runtimecore::Geometry {
namespace {

// Halving the longest segment on Earth this often leaves less than a tenth of a millimetre.
constexpr int max_densify_depth = 38;

// Densifies one curve from its start, where `t` is the share of its length.
class Curve_densifier {
public:
    // Steps are equal shares of the length: 2500 m with a limit of 1000 m gives ceil(2.5) = 3
    // steps of about 833 m. The count is checked while it is still a double, because a tiny limit
    // can give a number that does not fit the integer.
    Curve_densifier(const Geodetic_spheroid& spheroid, Geodetic_curve::Type curve, Point_2D start,
                    Point_2D end, Densify_limits limits, Densification& result)
        : spheroid_(spheroid), curve_(curve), start_(start), end_(end), limits_(limits),
          result_(result), arc_(spheroid.measure(start, end, curve)) {
        if (limits.max_segment_length > 0 && arc_.distance > limits.max_segment_length) {
            const double steps = std::ceil(arc_.distance / limits.max_segment_length);
            Geodetic_densify::check_vertex_count(steps);
            steps_ = static_cast<std::int64_t>(steps);
        }
    }

    // Both ends are stored as given, so rounding on the way cannot move them. A pole adds its
    // corner vertices even when no limit applies. The loxodrome is kept out of the crossing, since
    // a line of constant bearing between opposite meridians goes around the pole and not over it.
    // The pole branches ignore the deviation, because a meridian is already a straight line in
    // longitude and latitude.
    void run(double tolerance) {
        result_.add(start_, 0);
        if (pe_is_half_pi(start_.y) || pe_is_half_pi(end_.y))
            touch_pole_();
        else if (curve_ != Geodetic_curve::loxodrome &&
                 std::abs(std::abs(start_.x - end_.x) - PE_PI) <= tolerance)
            cross_pole_();
        else if (steps_ > 1 || limits_.max_deviation > 0)
            follow_curve_();
        result_.add(end_, 1);
    }

private:
    double step_share_(std::int64_t step) const { return double(step) / steps_; }

    // Every curve to a pole is a meridian; from one pole to the other, that of the start.
    void touch_pole_() {
        // Both ends lie on the same pole, so the line between them has no length and needs no
        // vertices.
        if (Geodetic_densify::check_for_within_pole(start_, end_))
            return;
        // A pole has no longitude of its own, so that of the other end counts. From (10, 90) to
        // (50, 30) degrees the meridian is 50: the extra vertex (50, 90) gets share 0, as running
        // along the pole covers no ground, and the rest goes down that meridian. With the pole at
        // the end, the extra vertex comes last with share 1.
        const double meridian = pe_is_half_pi(end_.y) ? start_.x : end_.x;
        if (meridian != start_.x)
            result_.add({meridian, start_.y}, 0);
        // Only the latitude of the ray is used, so it may start at longitude 0. The geodesic
        // serves for each curve type, since they all coincide on a meridian.
        const Geodetic_ray ray(spheroid_, {0, start_.y}, end_.y > start_.y ? 0 : PE_PI,
                               Geodetic_curve::geodesic);
        for (std::int64_t step = 1; step < steps_; ++step)
            result_.add({meridian, ray.at(step_share_(step) * arc_.distance).y}, step_share_(step));
        if (meridian != end_.x)
            result_.add({meridian, end_.y}, 1);
    }

    void cross_pole_() {
        // The share at which the pole is reached is the meridian length from the start to the pole
        // over the whole length. On a sphere, from latitude 60 over the north pole to latitude 70
        // on the other side, that is 30 / (30 + 20) = 0.6. In the south `side` flips the sign of
        // the length from the equator.
        const double side = std::cos(arc_.forward_azimuth) > 0 ? 1 : -1;
        const double pole_share = (pe_q90(spheroid_.semi_major, spheroid_.e2) -
                                   side * pe_q(spheroid_.semi_major, spheroid_.e2, start_.y)) /
                                  arc_.distance;
        const Geodetic_ray ray(spheroid_, start_, arc_.forward_azimuth, curve_);
        const auto add_step = [&](std::int64_t step, double meridian) {
            const double latitude = ray.at(step_share_(step) * arc_.distance).y;
            // A step that lands on the pole is dropped, because the two pole vertices already
            // stand for it. The ray's longitude is not used; the caller passes the meridian of the
            // side it is on.
            if (!pe_is_half_pi(latitude))
                result_.add({meridian, latitude}, step_share_(step));
        };

        std::int64_t step = 1;
        for (; step < steps_ && step_share_(step) < pole_share; ++step)
            add_step(step, start_.x);
        // Two vertices with the same share make the drawn line run along the pole from one
        // meridian to the other instead of cutting across the map.
        result_.add({start_.x, side * PE_HALF_PI}, pole_share);
        result_.add({end_.x, side * PE_HALF_PI}, pole_share);
        for (; step < steps_; ++step)
            add_step(step, end_.x);
    }

    void follow_curve_() {
        const Geodetic_ray ray(spheroid_, start_, arc_.forward_azimuth, curve_);
        Point_2D previous = start_;
        for (std::int64_t step = 1; step <= steps_; ++step) {
            // The last step ends at `end_` itself, which is used here to refine the final piece
            // but is added by `run`. Refining comes before adding `point`, which keeps the shares
            // ascending.
            const Point_2D point = step < steps_ ? point_at_(ray, step_share_(step)) : end_;
            if (limits_.max_deviation > 0)
                refine_(ray, previous, step_share_(step - 1), point, step_share_(step), 0);
            if (step < steps_)
                result_.add(point, step_share_(step));
            previous = point;
        }
    }

    Point_2D point_at_(const Geodetic_ray& ray, double t) const {
        // The longitude is taken relative to the middle of the two ends, so that it runs on with
        // both of them where the curve passes the 180 degree meridian.
        const Point_2D point = ray.at(t * arc_.distance);
        return {continue_longitude(point.x, (start_.x + end_.x) / 2), point.y};
    }

    // Adds the vertices that are needed between two that have been chosen.
    void refine_(const Geodetic_ray& ray, Point_2D from, double t_from, Point_2D to, double t_to,
                 int depth) {
        // A piece no longer than the permitted deviation cannot stray further than that, as each
        // of its points is within half its length of an end. The depth bounds the recursion in any
        // case.
        if (depth == max_densify_depth || (t_to - t_from) * arc_.distance <= limits_.max_deviation)
            return;
        const auto strays = [&](double share) {
            // The foot of the perpendicular is found in the plane of longitude and latitude; the
            // gap to it is then measured on the ground. For a chord from (0, 0) to (0.2, 0) and a
            // probe at (0.1, 0.01), `along` is 0.02 / 0.04 = 0.5 and the foot (0.1, 0). Equal ends
            // would divide by zero, so the gap is then taken from that point.
            const Point_2D probe = point_at_(ray, std::lerp(t_from, t_to, share));
            const Point_2D chord = to - from;
            const double along =
                from == to ? 0 : (probe - from).dot_product(chord) / chord.sqr_length();
            return spheroid_.distance(probe, from + chord * along, Geodetic_curve::great_elliptic) >
                   limits_.max_deviation;
        };
        // The middle of an S-shaped piece lies on its chord.
        if (!strays(0.5) && !strays(0.3) && !strays(0.7))
            return;

        // Checked before each new vertex, so that a tiny deviation ends in the error and not in
        // endless growth.
        Geodetic_densify::check_vertex_count(result_.points.size());
        const double t_middle = (t_from + t_to) / 2;
        const Point_2D middle = point_at_(ray, t_middle);
        refine_(ray, from, t_from, middle, t_middle, depth + 1);
        result_.add(middle, t_middle);
        refine_(ray, middle, t_middle, to, t_to, depth + 1);
    }

    const Geodetic_spheroid& spheroid_;
    Geodetic_curve::Type curve_;
    Point_2D start_, end_;
    Densify_limits limits_;
    Densification& result_;
    Geodetic_arc arc_;
    std::int64_t steps_ = 1;
};

// Bisects one segment of the map until the great ellipses between its vertices are within limits.
class Shape_densifier {
public:
    Shape_densifier(const Geodetic_context& context, const Segment& segment, Densify_limits limits,
                    Densification& result)
        : context_(context), segment_(segment), limits_(limits), result_(result),
          tolerance_(context.input_sr->get_tolerance(Semantics::POSITION)) {}

    void run() {
        const Stop start = stop_(segment_.get_start_xy(), 0), end = stop_(segment_.get_end_xy(), 1);
        // A first estimate that refuses hopeless limits at once. `bisect_` counts again, since the
        // segment can be longer than its ends are apart.
        if (limits_.max_segment_length > 0)
            Geodetic_densify::check_vertex_count(distance_(start.radians, end.radians) /
                                                 limits_.max_segment_length);
        result_.add(start.xy, 0);
        bisect_(start, end, 0);
        // Until here the scalars hold metres from the start: 0, 300, 500 become 0, 0.6, 1. Without
        // any length they stay 0, which avoids 0 / 0.
        if (length_ > 0)
            for (double& scalar : result_.scalars)
                scalar /= length_;
    }

private:
    // A place on the segment: `xy` goes into the result, `radians` is for measuring, and `t` is
    // the segment's own parameter, by which pieces are halved.
    struct Stop {
        Point_2D xy;
        Point_2D radians;
        double t;
    };

    static constexpr Geodetic_curve::Type ellipse_ = Geodetic_curve::great_elliptic;

    Stop stop_(Point_2D xy, double t) const { return {xy, context_.to_radians(xy), t}; }
    Stop stop_between_(const Stop& from, const Stop& to, double share) const {
        const double t = (1 - share) * from.t + share * to.t;
        return stop_(segment_.get_coord_2D(t), t);
    }
    double distance_(Point_2D a, Point_2D b) const { return context_.distance(a, b, ellipse_); }

    // Adds `to` but not `from`, which the caller or the piece before has added. The first half is
    // finished before the second, so `length_` is the length up to `to` when it is stored.
    void bisect_(const Stop& from, const Stop& to, int depth) {
        const Geodetic_arc arc = context_.measure(from.radians, to.radians, ellipse_);
        if (depth < max_densify_depth && needs_split_(from, to, arc)) {
            const Stop middle = stop_between_(from, to, 0.5);
            bisect_(from, middle, depth + 1);
            bisect_(middle, to, depth + 1);
            return;
        }
        Geodetic_densify::check_vertex_count(result_.points.size());
        length_ += arc.distance;
        result_.add(to.xy, length_);
    }

    bool needs_split_(const Stop& from, const Stop& to, const Geodetic_arc& arc) const {
        // Comes before the limits: pieces within the tolerance of the reference are kept whole
        // even if a limit is exceeded, as closer vertices could not be told apart.
        if (segment_.t_to_length(to.t) - segment_.t_to_length(from.t) <= tolerance_)
            return false;
        if (is_too_long_(from, to, arc.distance))
            return true;

        static constexpr double line_probes[] = {0.5, 0.25, 0.75};
        static constexpr double curve_probes[] = {0.5, 1 / 3.0, 2 / 3.0, 1 / 6.0, 5 / 6.0};
        if (!segment_.is_curve())
            return std::ranges::any_of(line_probes,
                                       [&](double share) { return strays_(from, to, arc, share); });
        return std::ranges::any_of(curve_probes, [&](double share) {
            // A curve can come back close to its start, so its ends may be near each other
            // although it is long. The distance to each probe reveals that.
            const Stop probe = stop_between_(from, to, share);
            return is_too_long_(from, probe, distance_(from.radians, probe.radians)) ||
                   strays_(from, to, arc, share);
        });
    }

    // Beyond half a turn the great ellipse takes the other way around.
    bool is_too_long_(const Stop& from, const Stop& to, double distance) const {
        // A map line from longitude -170 to 170 degrees along the equator spans 340 degrees, while
        // the ellipse between its ends covers 20, so the distance alone would not show that it is
        // too long.
        return limits_.max_segment_length > 0 && (distance > limits_.max_segment_length ||
                                                  std::abs(to.radians.x - from.radians.x) > PE_PI);
    }

    bool strays_(const Stop& from, const Stop& to, const Geodetic_arc& arc, double share) const {
        const double limit = limits_.max_deviation;
        if (!(limit > 0))
            return false;
        const Point_2D probe = stop_between_(from, to, share).radians;
        // For a line the probe is on the chord already. For a curve, the chord point at the same
        // share is a third place, and the gaps between arc, chord and curve must all be within the
        // limit.
        const Point_2D on_chord =
            segment_.is_curve() ? context_.to_radians(from.xy + (to.xy - from.xy) * share) : probe;
        const double along = distance_(from.radians, on_chord);
        // The chord point is further away than the arc is long, so the arc has no point to compare
        // it with.
        if (along > arc.distance)
            return true;
        const Point_2D on_arc = context_.move(from.radians, along, arc.forward_azimuth, ellipse_);
        return distance_(on_arc, probe) > limit ||
               (segment_.is_curve() &&
                (distance_(on_arc, on_chord) > limit || distance_(on_chord, probe) > limit));
    }

    const Geodetic_context& context_;
    const Segment& segment_;
    Densify_limits limits_;
    Densification& result_;
    double tolerance_;
    double length_ = 0;
};

} // namespace

void Geodetic_densify::geodetic_densify_segment(const Geodetic_spheroid& spheroid,
                                                Geodetic_curve::Type curve, Point_2D start,
                                                Point_2D end, Densify_limits limits,
                                                double tolerance, Densification& result) {
    result.clear();
    // The work starts from the lesser end whichever way the segment runs, so neighbours that share
    // an edge in opposite directions get equal points. For swapped ends the list is turned around
    // and the shares are mirrored: 0, 0.25, 1 becomes 0, 0.75, 1.
    if (start.compare(end) <= 0) {
        Curve_densifier(spheroid, curve, start, end, limits, result).run(tolerance);
        return;
    }
    Curve_densifier(spheroid, curve, end, start, limits, result).run(tolerance);
    std::ranges::reverse(result.points);
    std::ranges::reverse(result.scalars);
    for (double& scalar : result.scalars)
        scalar = 1 - scalar;
}

void Geodetic_densify::shape_preserving_densify_segment_(const Geodetic_context& context,
                                                         const Segment& segment,
                                                         Densify_limits limits,
                                                         Densification& result) {
    result.clear();
    Shape_densifier(context, segment, limits, result).run();
}

} // namespace Vorl_runtimecore::Geometry
