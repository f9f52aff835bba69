/*
 * Measures on the spheroid how long lines and outlines are and how far apart points lie, in
 * metres. Both lengths turn their input into straight paths, walk the edges through for_each_edge
 * and add them up in a Kahan sum. Geodetic lengths take the vertices to geographic coordinates and
 * let the context measure the curve between them, while shape-preserving ones stay on the map and
 * bisect its segments there. Distances go over pairs of points and skip those that a chord already
 * rules out.
 */
#include "core/geometry/geodesic/operator_geodetic_length.h"

#include "core/geometry/curves/kahan_summator.h"
#include "core/geometry/geodesic/geodetic_context.h"
#include "core/geometry/model/multi_point.h"
#include "core/geometry/model/point.h"
#include "core/geometry/projecting/operator_project.h"
#include "core/geometry/projecting/projection_utils.h"

#include <algorithm>

namespace Vorl_runtimecore::Geometry {
namespace {

// Measures straight segments of the map by bisecting them until their arcs add up to no more.
class Shape_length_calculator {
public:
    // A place on the map with its position in space. Halving works on `xy` and arcs on `position`,
    // which is computed once for each stop and shared by the two pieces that meet there.
    struct Stop {
        Point_2D xy;
        Point_3D position;
    };

    Shape_length_calculator(const Geodetic_context& context, Progress_tracker* tracker)
        : context_(context), progress_(tracker, progress_interval) {}

    Stop stop(Point_2D xy) const { return {xy, get_3D_point(context_, context_.to_radians(xy))}; }

    // Starts with `settled` false, so the first halving alone does not settle a segment unless the
    // gain is zero or NaN.
    double length(const Stop& from, const Stop& to) {
        return bisect_(from, to, arc_(from, to), false, 0);
    }

private:
    // Bounds the recursion for a piece that gets no shorter by halving, as when positions jump
    // between its ends. One of 40 000 km that does shrink evenly is under 20 m after 21 halvings.
    static constexpr int max_depth_ = 38;

    double arc_(const Stop& from, const Stop& to) const {
        return distance_3D(context_.semi_major, from.position, to.position);
    }

    // A piece that has `settled` was halved once more all the same: the middle of an S-shaped one
    // lies on its arc.
    double bisect_(const Stop& from, const Stop& to, double whole, bool settled, int depth) {
        progress_.step();
        const Stop middle = stop((from.xy + to.xy) / 2);
        const double first = arc_(from, middle), second = arc_(middle, to), sum = first + second;
        const double gain = std::abs(sum - whole);
        // Written as a negation so that NaN ends the recursion too, which would otherwise branch
        // down to the full depth.
        if (depth == max_depth_ || !(gain > 0))
            return sum;
        // It takes two levels in a row to accept a piece. With 1000 m for both `sum` and `whole`,
        // a gain of up to 2000 * 1e-8 m = 0.02 mm settles it; below 20 m any gain does.
        const bool settles = sum < 20 || gain <= (sum + whole) * 1e-8;
        if (settled && settles)
            return sum;
        return bisect_(from, middle, first, settles, depth + 1) +
               bisect_(middle, to, second, settles, depth + 1);
    }

    const Geodetic_context& context_;
    Progress_counter progress_;
};

class GeodeticDistanceCalculator {
public:
    GeodeticDistanceCalculator(const Geodetic_context& context, Geodetic_curve::Type curve,
                               Progress_tracker* tracker)
        : context_(context), curve_(curve), progress_(tracker, progress_interval) {}

    // A chord is a lower bound of every curve over it, and rules out nearly all pairs cheaply.
    double calculate(const Geometry& first, const Geometry& second) {
        std::vector<Site> larger = sites_of_(first), smaller = sites_of_(second);
        // Distances are the same both ways, so the sides may be swapped. After that `smaller` is
        // empty if either side is, which happens when all its points lie outside the reference's
        // world.
        if (larger.size() < smaller.size())
            larger.swap(smaller);
        if (smaller.empty())
            return quiet_nan;

        // The box around the positions of the smaller set. The clamped point further down is the
        // box's nearest one to `p`, so if even that is no closer than `least`, no site in the box
        // can be, and one test saves the inner loop.
        Point_3D low = smaller.front().position, high = low;
        for (const auto& [radians, p] : smaller) {
            low = {std::min(low.x, p.x), std::min(low.y, p.y), std::min(low.z, p.z)};
            high = {std::max(high.x, p.x), std::max(high.y, p.y), std::max(high.z, p.z)};
        }

        double least = positive_infinity;
        for (const auto& [radians, p] : larger) {
            progress_.step();
            if (chord_3D(p, {std::clamp(p.x, low.x, high.x), std::clamp(p.y, low.y, high.y),
                             std::clamp(p.z, low.z, high.z)}) >= least)
                continue;
            for (const Site& other : smaller)
                if (chord_3D(p, other.position) < least)
                    least = std::min(least, context_.distance(radians, other.radians, curve_));
        }
        return least;
    }

private:
    struct Site {
        Point_2D radians;
        Point_3D position;
    };

    std::vector<Site> sites_of_(const Geometry& geometry) const {
        std::shared_ptr<Geometry> points = borrow_geometry(geometry);
        if (geometry.get_geometry_type() == Geometry::GEOMETRY_POINT) {
            const Point_2D xy = static_cast<const Point&>(geometry).get_xy();
            points = std::make_shared<Multi_point>(&xy, 1);
        }
        if (context_.input_sr->is_pannable())
            points = Operator_project::local()->fold_into_360_range(points, context_.input_sr);
        points = context_.to_gcs(points, nullptr);

        std::vector<Site> sites;
        for (const Point_2D point : static_cast<const Multi_point&>(*points).get_points()) {
            const Point_2D radians = point * context_.unit_factor;
            sites.push_back({radians, get_3D_point(context_, radians)});
        }
        return sites;
    }

    const Geodetic_context& context_;
    Geodetic_curve::Type curve_;
    Progress_counter progress_;
};

// Longitudes may jump, since only the ends of segments count.
std::shared_ptr<Multi_path> vertices_to_gcs(const Geodetic_context& context,
                                            std::shared_ptr<Multi_path> paths,
                                            Progress_tracker* tracker) {
    if (!context.is_projected())
        return paths;
    if (!context.input_sr->is_pannable()) {
        const std::shared_ptr<Multi_path> vertices = context.bare_vertices_to_gcs(*paths);
        return vertices ? vertices : as_paths(context.to_gcs(paths, tracker));
    }

    // The loop and the projection below write in place, so they work on a copy and not on paths
    // that others may hold.
    paths = as_paths(context.clip_to_world(paths, tracker)->clone());
    // An x outside the world moves to the same place inside it: for a range from -20 to 20, 25
    // becomes -15. One exactly on either edge stays there.
    const Envelope_2D world = context.input_sr->get_pannable_extent();
    for (std::int64_t i = 0; i < paths->get_point_count(); ++i)
        if (const Point_2D point = paths->get_xy(i); point.x < world.xmin || point.x > world.xmax)
            paths->set_xy(i, Projection_utils::normalize_x(point.x, {world.xmin, world.xmax}),
                          point.y);
    Projection_utils::PE_proj_to_geog_center(*context.input_sr, 0, *paths);
    return paths;
}

} // namespace

double Operator_geodetic_length_local::execute(const Geometry& geometry,
                                               const std::shared_ptr<Spatial_reference>& reference,
                                               Geodetic_curve::Type curve,
                                               Progress_tracker* tracker) const {
    if (curve == Geodetic_curve::shape_preserving)
        return Operator_shape_preserving_length::local()->execute(geometry, reference, tracker);
    // Made before the early return, so a null or local reference throws even for an empty
    // geometry.
    const Geodetic_context context(reference);
    if (geometry.is_empty() || geometry.get_dimension() == 0)
        return 0;

    // An outline has no edges where the edge of the world has cut its area. As lines, or clipping
    // would add such edges.
    std::shared_ptr<Geometry> lines = borrow_geometry(geometry);
    if (geometry.get_dimension() == 2) {
        lines = Projection_utils::rejoin_at_edge(lines, reference);
        // Geographic paths are not clipped in vertices_to_gcs, so there the polygon itself will
        // do.
        if (context.is_projected())
            lines = lines->get_boundary();
    }
    Kahan_summator length;
    for_each_edge(
        *vertices_to_gcs(context, context.straight_paths(*lines), tracker),
        [&](Point_2D point) { return point * context.unit_factor; },
        [&](Point_2D from, Point_2D to) { length.add(context.distance(from, to, curve)); });
    return length.sum;
}

double
Operator_shape_preserving_length_local::execute(const Geometry& geometry,
                                                const std::shared_ptr<Spatial_reference>& reference,
                                                Progress_tracker* tracker) const {
    const Geodetic_context context(reference);
    if (geometry.is_empty() || geometry.get_dimension() == 0)
        return 0;

    Shape_length_calculator calculator(context, tracker);
    Kahan_summator length;
    // Clipped on the map but not unprojected, because the bisection needs the map's straight
    // segments.
    for_each_edge(
        *context.clip_shape_to_world(context.straight_paths(geometry), tracker),
        [&](Point_2D point) { return calculator.stop(point); },
        [&](const auto& from, const auto& to) { length.add(calculator.length(from, to)); });
    return length.sum;
}

double
Operator_geodetic_distance_local::execute(const Geometry& first, const Geometry& second,
                                          const std::shared_ptr<Spatial_reference>& reference,
                                          Geodetic_curve::Type curve,
                                          Progress_tracker* tracker) const {
    const Geodetic_context context(reference);
    const bool first_is_points = Geometry::is_point(first.get_geometry_type());
    const bool second_is_points = Geometry::is_point(second.get_geometry_type());
    if (!first_is_points && !second_is_points)
        throw_invalid_argument_exception(
            "geodetic_distance: Only point and multipoints are presently supported.");
    // The order matters: two empty lines have already thrown, while a point and an empty line give
    // 0 here and not the NaN below.
    if (first.is_empty() || second.is_empty())
        return 0;
    if (!first_is_points || !second_is_points)
        return quiet_nan;
    return GeodeticDistanceCalculator(context, curve, tracker).calculate(first, second);
}

} // namespace Vorl_runtimecore::Geometry
