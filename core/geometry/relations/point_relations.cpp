/*
 * Sorts points into the interior, boundary and exterior of a geometry and reads the predicates off
 * the result. The three flags tell whether some point fell in each place, not how many did. Points
 * are matched with other points by distance, while polygons and polylines are first tested through
 * Polygon_utils. Lines and polygons need one such pass, but two sets of points may have to be
 * located in each other both ways.
 */
#include "core/geometry/relations/point_relations.h"

#include "core/geometry/indexes/envelope_2d_intersector.h"
#include "core/geometry/model/dynamic_array.h"
#include "core/geometry/model/point.h"
#include "core/geometry/model/polygon.h"
#include "core/geometry/model/polyline.h"
#include "core/geometry/relations/polygon_utils.h"

namespace Vorl_runtimecore::Geometry {
namespace {

// Each once, so that two heaps of equal points don't pair up one by one.
std::vector<Point_2D> distinct_positions(std::span<const Point_2D> points) {
    std::vector<Point_2D> distinct;
    // A NaN has to go before the sort, which needs a consistent order, and the sort has to come
    // before unique, which drops only neighbouring duplicates.
    std::ranges::remove_copy_if(points, std::back_inserter(distinct), &Point_2D::is_NAN);
    std::ranges::sort(distinct, [](Point_2D a, Point_2D b) { return a.compare(b) < 0; });
    distinct.erase(std::unique(distinct.begin(), distinct.end()), distinct.end());
    return distinct;
}

Point_places match_many_points(std::span<const Point_2D> targets, std::span<const Point_2D> points,
                               double tolerance) {
    Envelope_2D_intersector_impl pairs;
    pairs.set_tolerance(tolerance);
    pairs.start_red_construction();
    for (const Point_2D point : points)
        pairs.add_red_envelope(0, Envelope_2D::from_corners(point, point));
    pairs.end_red_construction();
    pairs.start_blue_construction();
    for (const Point_2D target : targets)
        pairs.add_blue_envelope(0, Envelope_2D::from_corners(target, target));
    pairs.end_blue_construction();

    // One flag for each point, as a point can pair with several targets and must be counted once.
    std::vector<bool> is_matched(points.size());
    while (pairs.next()) {
        const std::int64_t point = pairs.get_handle_a();
        // The boxes pair up by distance along each axis, which lets in too much at the corners.
        // With a tolerance of 1, an offset of (0.8, 0.8) passes there, but its squared length of
        // 1.28 fails here.
        if (Point_2D::sqr_distance(points[point], targets[pairs.get_handle_b()]) <=
            tolerance * tolerance)
            is_matched[point] = true;
    }
    const auto matched = std::count(is_matched.begin(), is_matched.end(), true);
    // Without any points both flags stay false.
    return {.interior = matched > 0, .exterior = matched < std::ssize(points)};
}

using Point_locations = Dynamic_array<Polygon_utils::Pi_p_result, 16>;

Point_places locate_points_in_polygon(const Polygon& polygon, std::span<const Point_2D> points,
                                      double tolerance) {
    Point_locations locations;
    locations.resize(std::ssize(points));
    Polygon_utils::test_points_in_polygon_2D(polygon, points.data(), std::ssize(points), tolerance,
                                             locations.data());
    Point_places places;
    for (const auto location : locations) {
        places.interior |= location == Polygon_utils::pi_p_inside;
        places.boundary |= location == Polygon_utils::pi_p_boundary;
        places.exterior |= location == Polygon_utils::pi_p_outside;
    }
    return places;
}

Point_places locate_points_on_polyline(const Polyline& polyline, std::span<const Point_2D> points,
                                       double tolerance) {
    Point_locations locations;
    locations.resize(std::ssize(points));
    Polygon_utils::test_points_on_polyline_2D_(polyline, points.data(), std::ssize(points),
                                               tolerance, locations.data());
    std::vector<Point_2D> on_line;
    for (std::int64_t i = 0; i < std::ssize(points); ++i) {
        if (locations[i] != Polygon_utils::pi_p_outside)
            on_line.push_back(points[i]);
    }
    // For a line from (0,0) to (10,0) and the points (0,0), (5,0) and (5,3), two are on the line,
    // so the third sets exterior. Of those two, (0,0) matches an end and sets boundary, and (5,0)
    // sets interior.
    Point_places places{.exterior = on_line.size() < points.size()};
    if (!on_line.empty()) {
        // The targets are now the line's ends, so the flags change meaning: a match is on the
        // line's boundary, and a miss is in its interior. If the boundary has no points,
        // everything on the line is interior.
        const Point_places at_ends = locate_points(*polyline.get_boundary(), on_line, tolerance);
        places.boundary = at_ends.interior;
        places.interior = at_ends.exterior;
    }
    return places;
}

bool relate_point_sets(std::span<const Point_2D> a, std::span<const Point_2D> b, double tolerance,
                       Relation relation) {
    const Point_places of_b = locate_points(a, b, tolerance);
    // Kept as a lambda so that the second pass runs only for the relations that need it.
    const auto a_reaches_out = [&] { return locate_points(b, a, tolerance).exterior; };
    switch (relation) {
    case Relation::contains:
    case Relation::disjoint:
        return of_b.imply(relation);
    case Relation::within:
        return !a_reaches_out();
    case Relation::equals:
        return !of_b.exterior && !a_reaches_out();
    // Each set must have a point that the other lacks, besides a shared one: {1, 2} and {2, 3}
    // overlap, while {1, 2} and {2} don't.
    case Relation::overlaps:
        return of_b.interior && of_b.exterior && a_reaches_out();
    default:
        return false;
    }
}

} // namespace

Point_set::Point_set(const Geometry& geometry) {
    if (geometry.get_geometry_type() == Geometry::GEOMETRY_MULTI_POINT) {
        points_ = geometry.get_impl_()->get_points();
    } else if (geometry.get_geometry_type() == Geometry::GEOMETRY_POINT && !geometry.is_empty()) {
        single_ = static_cast<const Point&>(geometry).get_xy();
        // The view points at a member of this same object, so it is good only while the object
        // lives and stays in place. An empty point takes neither branch and adds nothing.
        points_ = {&single_, 1};
    }
}

bool Point_places::imply(Relation relation) const {
    switch (relation) {
    case Relation::contains:
        // Points on the boundary do no harm, but they aren't enough: one inside and one on the
        // boundary are contained, while one on the boundary alone only touches.
        return interior && !exterior;
    case Relation::disjoint:
        return !interior && !boundary;
    case Relation::touches:
        return boundary && !interior;
    case Relation::crosses:
        return interior && exterior;
    default:
        return false;
    }
}

Point_places locate_points(std::span<const Point_2D> targets, std::span<const Point_2D> points,
                           double tolerance) {
    // The plain loop costs the product of both sizes at worst, which stays modest while either set
    // is small. So 64 targets against 100,000 points are looped over, and 65 against 65 go to the
    // intersector.
    if (std::min(targets.size(), points.size()) > 64)
        return match_many_points(distinct_positions(targets), distinct_positions(points),
                                 tolerance);
    Point_places places;
    for (const Point_2D point : points) {
        const bool is_matched = std::ranges::any_of(targets, [&](Point_2D target) {
            return Point_2D::sqr_distance(point, target) <= tolerance * tolerance;
        });
        (is_matched ? places.interior : places.exterior) = true;
        // Once both flags are set no further point can change the outcome; boundary is never set
        // for point targets.
        if (places.interior && places.exterior)
            break;
    }
    return places;
}

Point_places locate_points(const Geometry& geometry, std::span<const Point_2D> points,
                           double tolerance) {
    switch (geometry.get_geometry_type()) {
    case Geometry::GEOMETRY_POLYGON:
        return locate_points_in_polygon(static_cast<const Polygon&>(geometry), points, tolerance);
    case Geometry::GEOMETRY_POLYLINE:
        return locate_points_on_polyline(static_cast<const Polyline&>(geometry), points, tolerance);
    default:
        return locate_points(Point_set(geometry).get(), points, tolerance);
    }
}

bool relate_to_points(const Geometry& geometry, std::span<const Point_2D> points, double tolerance,
                      Relation relation) {
    // Within, equals and overlaps can hold between two sets of points, but imply has no case for
    // them, so these sets are compared separately.
    if (geometry.get_dimension() == 0)
        return relate_point_sets(Point_set(geometry).get(), points, tolerance, relation);
    return locate_points(geometry, points, tolerance).imply(relation);
}

} // namespace Vorl_runtimecore::Geometry
