/*
 * Builds the polygon of the places within a distance of a geometry on the spheroid, or shrinks a
 * polygon by that distance. `buffer` settles the trivial cases, brings the input to the geographic
 * system and lets a short-lived Geodesic_bufferer build a band around points and path lines. For a
 * polygon, that band is then added to the interior or cut from it. Each path is first broken into
 * geodesic legs, which become outlines, or circles once the distance nears a quarter of the world.
 * One union merges the overlapping pieces. Circle centres and legs are in radians, distances in
 * metres.
 */
#include "core/geometry/geodesic/geodesic_bufferer.h"

#include "core/geometry/base/straightened.h"
#include "core/geometry/geodesic/geodetic_densify.h"
#include "core/geometry/model/internal_utils.h"
#include "core/geometry/model/multi_point.h"
#include "core/geometry/model/point.h"
#include "core/geometry/overlay/operator_difference.h"
#include "core/geometry/overlay/operator_union.h"
#include "core/geometry/projecting/projection_utils.h"
#include "core/geometry/topology/operator_simplify.h"
#include "core/pe_rs/geodesy/radii.h"

#include <algorithm>

namespace Vorl_runtimecore::Geometry {
namespace {

// The crossings of an outline with itself grow with the square of its legs.
constexpr std::size_t legs_per_outline = 8;

// Of the allowed deviation, what each approximation besides the chords of arcs may use.
constexpr double minor_deviation_share = 0.25;

// A five-hundredth of the distance, capped in steps and at least 1 cm: 200 m gives 0.4 m, 3 km is
// capped at 1 m, 12 km at 10 m, and 2 m is raised from 0.004 to 0.01 m.
double default_buffer_deviation(double abs_distance) {
    const double base = abs_distance > 50'000 ? 100 : abs_distance > 10'000 ? 10 : 1;
    return std::max(0.01, std::min(base, abs_distance / 500));
}

// Less than a millimetre off a pole, azimuths mean the same as everywhere else.
Point_2D off_the_poles(Point_2D point) {
    constexpr double limit = PE_HALF_PI - 1e-10;
    return {point.x, std::clamp(point.y, -limit, limit)};
}

} // namespace

std::shared_ptr<Geometry> Geodesic_bufferer::buffer(
    const std::shared_ptr<Geometry>& geometry, const std::shared_ptr<Spatial_reference>& reference,
    Geodetic_curve::Type curve, double distance, double max_deviation, Progress_tracker* tracker) {
    if (!geometry)
        throw_invalid_argument_exception("Geometry::Geodesic_bufferer::buffer");
    const auto nothing = std::make_shared<Polygon>(geometry->get_description());
    if (geometry->is_empty())
        return nothing;

    const Geodetic_context context(reference);
    const double abs_distance = std::abs(distance);
    // Written as a negation so that NaN, too, selects the default.
    if (!(max_deviation >= 0.001))
        max_deviation = default_buffer_deviation(abs_distance);
    const double minor_deviation = max_deviation * minor_deviation_share;

    std::shared_ptr<Geometry> input = Internal_utils::convert_geometry(geometry);
    const bool is_area = input->get_dimension() == 2;
    // This also catches a distance of zero, so the outlines below get a positive radius.
    if (abs_distance <= max_deviation / 2)
        return is_area ? input : nothing;
    if (distance < 0 && !is_area)
        return nothing;

    // Must happen in the input's own reference, where its edges have the shape to preserve.
    // Afterwards the points are so close that great elliptic arcs can join them.
    if (curve == Geodetic_curve::shape_preserving) {
        input = Geodetic_densify::densify(input, reference, curve, -1, minor_deviation, tracker);
        curve = Geodetic_curve::great_elliptic;
    }
    // Converts the deviation to units of the input. In degrees on an Earth-sized spheroid a unit
    // is about 111 km, so 0.25 m becomes roughly 2.2e-6.
    const double metres_per_unit = context.is_projected()
                                       ? reference->get_unit()->get_unit_to_base_factor()
                                       : context.semi_major * context.unit_factor;
    input = straighten_curves(input, std::max(reference->get_tolerance(Semantics::POSITION),
                                              minor_deviation / metres_per_unit));
    input = Projection_utils::clip_geometry_from_top_and_bottom(
        context.edges_to_gcs(input, tracker), context.gcs);
    // Tested again because clipping can remove what was not empty before.
    if (input->is_empty())
        return nothing;

    // No two places are further apart than the poles.
    std::shared_ptr<Geometry> result =
        abs_distance >= 2 * pe_q90(context.semi_major, context.e2)
            ? whole_world(context)
            : Geodesic_bufferer(context, curve, abs_distance, max_deviation, tracker)
                  .band_around_(*input);
    const auto simplify = Operator_simplify::local();
    // The band covers both sides of the boundary but not the deep interior, which comes from the
    // polygon itself. It is densified along the same curve as the band's legs, so that both follow
    // one boundary.
    if (is_area) {
        const std::shared_ptr<Geometry> bare = input->clone();
        bare->drop_all_attributes();
        const std::shared_ptr<Geometry> inside = simplify->execute(
            Geodetic_densify::densify(bare, context.gcs, curve, -1, minor_deviation, tracker),
            context.gcs, false, tracker);
        result = distance > 0
                     ? Operator_union::local()->execute(inside, result, context.gcs, tracker)
                     : Operator_difference::local()->execute(inside, result, context.gcs, tracker);
    }
    result = context.from_gcs(simplify->execute(result, context.gcs, false, tracker), tracker);
    result->merge_vertex_description(geometry->get_description());
    return result;
}

// The constructor of `outlines_` searches for its step sizes by trial, so they are found once and
// serve all pieces of this distance.
Geodesic_bufferer::Geodesic_bufferer(const Geodetic_context& context, Geodetic_curve::Type curve,
                                     double abs_distance, double max_deviation,
                                     Progress_tracker* tracker)
    : context_(context), curve_(curve), abs_distance_(abs_distance), max_deviation_(max_deviation),
      quarter_meridian_(pe_q90(context.semi_major, context.e2)), tracker_(tracker),
      outlines_(context, abs_distance, max_deviation) {}

// Polygons are treated like polylines here: only their boundary counts.
std::shared_ptr<Geometry> Geodesic_bufferer::band_around_(const Geometry& geometry) const {
    Pieces pieces;
    const double u = context_.unit_factor;
    switch (geometry.get_geometry_type()) {
    case Geometry::GEOMETRY_POINT:
        add_circle_(static_cast<const Point&>(geometry).get_xy() * u, pieces);
        break;
    case Geometry::GEOMETRY_MULTI_POINT:
        for (const Point_2D point : static_cast<const Multi_point&>(geometry).get_points())
            add_circle_(point * u, pieces);
        break;
    case Geometry::GEOMETRY_POLYLINE:
    case Geometry::GEOMETRY_POLYGON: {
        const auto& paths = static_cast<const Multi_path&>(geometry);
        // Empty paths must be skipped, since `add_path_` and `legs_of_` read the first point
        // unconditionally.
        for (std::int64_t path = 0; path < paths.get_path_count(); ++path)
            if (paths.get_path_size(path) > 0)
                add_path_(paths, path, pieces);
        break;
    }
    default:
        throw_Corrupted_geometry_exception();
    }
    // The cursor is only lent to the union, so the result is fetched by `next` while it is still
    // in scope.
    Simple_geometry_cursor cursor(std::move(pieces));
    return Operator_union::local()->execute(borrow_cursor(cursor), context_.gcs, tracker_)->next();
}

void Geodesic_bufferer::add_circle_(Point_2D center, Pieces& pieces) const {
    geometry_progress(tracker_);
    // The sum is finite only if neither coordinate is NaN or infinite; opposite infinities add up
    // to NaN.
    if (!std::isfinite(center.x + center.y))
        throw_invalid_argument_exception();
    const Buffer_outlines::Ring ring = outlines_.circle(center);
    // An empty ring means that the circle has closed around the antipode, so nothing is left
    // uncovered.
    pieces.push_back(
        ring.empty()
            ? whole_world(context_)
            : polygon_of_ring(context_, ring, max_deviation_ * minor_deviation_share, tracker_));
}

void Geodesic_bufferer::add_outline_(std::span<const Geodesic_leg> legs, Pieces& pieces) const {
    geometry_progress(tracker_);
    pieces.push_back(polygon_of_ring(context_, outlines_.around(legs),
                                     max_deviation_ * minor_deviation_share, tracker_));
}

void Geodesic_bufferer::add_path_(const Multi_path& paths, std::int64_t path,
                                  Pieces& pieces) const {
    const std::vector<Geodesic_leg> legs = legs_of_(paths, path);

    // The sides of a leg meet in a point when they are a quarter of the world away from it. By then
    // circles leave no gaps between them.
    if (legs.empty() || abs_distance_ > 0.99 * quarter_meridian_) {
        // The first point gets its circle here and each leg adds only those after its start, which
        // is the end of the leg before. Without legs, the path is as good as a point.
        add_circle_(paths.get_path_points(path).front() * context_.unit_factor, pieces);
        for (const Geodesic_leg& leg : legs) {
            const Geodetic_ray ray(context_, leg.start, leg.arc.forward_azimuth,
                                   Geodetic_curve::geodesic);
            // Past a quarter, a circle leaves out less than a hemisphere around the antipode, and
            // a place missed from both ends of a leg is missed from all points between, so the end
            // suffices. Nearer to a quarter, circles are spaced along the leg: 250 km with a
            // segment step of 100 km gives three, 83.3 km apart.
            const double steps = abs_distance_ > 1.01 * quarter_meridian_
                                     ? 1
                                     : std::ceil(leg.arc.distance / outlines_.get_segment_step());
            for (double step = 1; step <= steps; ++step)
                add_circle_(ray.at(leg.arc.distance * step / steps), pieces);
        }
        return;
    }

    // A leg that may reach a pole gets an outline of its own, because a ring of several legs
    // crosses itself and must then keep away from the poles. With 20 legs of which only legs[5] is
    // near a pole, the runs are 0-4, 5, 6-13 and 14-19. Each outline has round caps at both ends,
    // so neighbouring runs overlap at their shared vertex.
    for (std::size_t first = 0, end; first < legs.size(); first = end) {
        end = first + 1;
        if (!may_reach_pole_(legs[first]))
            while (end < legs.size() && end - first < legs_per_outline &&
                   !may_reach_pole_(legs[end]))
                ++end;
        add_outline_(std::span(legs).subspan(first, end - first), pieces);
    }
}

// Errs towards true. A leg comes at most half its length closer to the pole than its nearer end
// does. With that end at 60° on Earth, about 3,348 km from the pole, a leg of 200 km and a
// distance of 3,000 km need 3,100 km plus the deviation, so the answer is false.
bool Geodesic_bufferer::may_reach_pole_(const Geodesic_leg& leg) const {
    const double latitude = std::max(std::abs(leg.start.y), std::abs(leg.end.y));
    return quarter_meridian_ - pe_q(context_.semi_major, context_.e2, latitude) <=
           leg.arc.distance / 2 + abs_distance_ + 2 * max_deviation_;
}

std::vector<Geodesic_leg> Geodesic_bufferer::legs_of_(const Multi_path& paths,
                                                      std::int64_t path) const {
    const std::span<const Point_2D> points = paths.get_path_points(path);
    std::vector<Point_2D> stops{points.front() * context_.unit_factor};
    // The modulo closes rings: one with 4 points and 4 segments ends at points[0] again, while an
    // open path of 4 points stops at its third segment.
    for (std::int64_t i = 1; i <= paths.get_segment_count(path); ++i) {
        const Point_2D end = points[i % points.size()] * context_.unit_factor;
        if (!std::isfinite(end.x + end.y))
            throw_invalid_argument_exception();
        // `stops.back()` is passed by value, so it survives the growth of the vector. The end is
        // appended only afterwards, which keeps the stops in order along the path.
        add_stops_between_(stops.back(), end, stops);
        stops.push_back(end);
    }

    std::vector<Geodesic_leg> legs;
    Point_2D start = off_the_poles(stops.front());
    for (const Point_2D stop : std::span(stops).subspan(1)) {
        const Point_2D end = off_the_poles(stop);
        const Geodetic_arc arc = context_.measure(start, end, Geodetic_curve::geodesic);
        // After too short a step `start` stays put, so short steps add up instead of getting lost.
        // With a deviation of 1 m the limit is 6.25 cm: of straight steps of 3 cm, the third
        // completes a leg. Each leg thus starts exactly where the previous one ended, as
        // `Buffer_outlines::around` requires.
        if (arc.distance > max_deviation_ / 16) {
            legs.push_back({start, end, arc});
            start = end;
        }
    }
    return legs;
}

// Points of the curve, so close that the geodesics between them can stand in for it.
void Geodesic_bufferer::add_stops_between_(Point_2D start, Point_2D end,
                                           std::vector<Point_2D>& stops) const {
    // Here the geodesic between the ends is taken as it is, without stops.
    if (curve_ == Geodetic_curve::geodesic || pe_is_half_pi(start.y) || pe_is_half_pi(end.y))
        return;
    constexpr auto geodesic = Geodetic_curve::geodesic;
    const double limit = max_deviation_ * minor_deviation_share;
    const Geodetic_arc arc = context_.measure(start, end, curve_);
    const Geodetic_ray ray(context_, start, arc.forward_azimuth, curve_);

    // Takes itself as `self` in order to recurse. It adds only points strictly between the ends,
    // since the caller stores those.
    const auto bisect = [&](const auto& self, Point_2D from, Point_2D to, double along,
                            double length) -> void {
        if (length <= limit)
            return;
        const Geodetic_arc chord = context_.measure(from, to, geodesic);
        const auto strays = [&](double share) {
            // Compares points at the same share of both lengths, so a shift along the line counts
            // as well as one sideways.
            return context_.distance(
                       ray.at(along + length * share),
                       context_.move(from, chord.distance * share, chord.forward_azimuth, geodesic),
                       geodesic) > limit;
        };
        // The middle alone would not do: an S-shaped curve can cross its chord there and still
        // stray on either side.
        if (!strays(0.5) && !strays(0.25))
            return;
        const Point_2D middle = ray.at(along + length / 2);
        self(self, from, middle, along, length / 2);
        // Stored between the two recursive calls, so that the stops come out in order from start
        // to end.
        stops.push_back(middle);
        self(self, middle, to, along + length / 2, length / 2);
    };
    bisect(bisect, start, end, 0, arc.distance);
}

} // namespace Vorl_runtimecore::Geometry
