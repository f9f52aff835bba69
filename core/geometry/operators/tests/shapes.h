/*
 * Supplies the geometry tests with short builders for fixed shapes, a vertex comparison and a
 * seeded source of random shapes. Builders take plain point lists and pass through paths_of,
 * except for dots and the curved disc. Random_shapes draws from a single engine, so a seed stands
 * for a whole sequence of shapes, and adding or reordering draws changes everything that follows.
 */
#pragma once

#include "core/geometry/model/envelope.h"
#include "core/geometry/model/multi_point.h"
#include "core/geometry/model/point.h"
#include "core/geometry/model/polygon.h"
#include "core/geometry/model/polyline.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <numbers>
#include <random>

namespace Vorl_runtimecore::Geometry::Test_shapes {

using Points = std::vector<Point_2D>;

template <class Kind>
std::shared_ptr<Kind> paths_of(const std::vector<Points>& paths) {
    const auto geometry = std::make_shared<Kind>();
    for (const Points& path : paths)
        geometry->add_path(path);
    return geometry;
}
inline std::shared_ptr<Polyline> line(const Points& points) {
    return paths_of<Polyline>({points});
}
inline std::shared_ptr<Polygon> ring(const Points& points) {
    return paths_of<Polygon>({points});
}
inline std::shared_ptr<Multi_point> dots(const Points& points) {
    return std::make_shared<Multi_point>(points.data(), std::ssize(points));
}
inline Points square(double x, double y, double side) {
    // Clockwise from the lower left corner, so edges 0 to 3 are left, top, right and bottom. Tests
    // rely on this order for indices and for the offset direction.
    return {{x, y}, {x, y + side}, {x + side, y + side}, {x + side, y}};
}

// Two arcs, clockwise from the top.
inline std::shared_ptr<Polygon> disc(Point_2D centre, double radius) {
    const Point_2D up{0, radius}, right{radius, 0};
    const auto polygon = std::make_shared<Polygon>();
    // The true flag starts a new path and false continues it. Segment 0 is the right half and
    // segment 1 the left.
    polygon->add_segment(Elliptic_arc(centre + up, centre - up, centre + right), true);
    polygon->add_segment(Elliptic_arc(centre - up, centre + up, centre - right), false);
    return polygon;
}

inline void expect_vertices(const std::shared_ptr<Geometry>& geometry, const Points& expected,
                            double tolerance = 1e-9) {
    const Points actual =
        dynamic_cast<const Multi_vertex_geometry&>(*geometry).get_coordinates_2D();
    // Count and order must match too: the same ring started at another vertex fails. A geometry
    // without a vertex list, such as an Envelope, already throws in the cast above.
    EXPECT_TRUE(std::ranges::equal(actual, expected, [&](Point_2D a, Point_2D b) {
        return Point_2D::distance(a, b) <= tolerance;
    })) << testing::PrintToString(actual);
}

// GEOMETRY_RANDOM_CASES in the environment asks for a longer run.
inline int case_count(int usual) {
    const char* wanted = std::getenv("GEOMETRY_RANDOM_CASES");
    // Text that does not start with a number counts as 0, which runs no cases.
    return wanted ? std::atoi(wanted) : usual;
}

struct Random_shapes {
    explicit Random_shapes(int seed) : engine(seed) {}

    double uniform(double low, double high) {
        return std::uniform_real_distribution(low, high)(engine);
    }
    // Gives 0 to count - 1; count must be positive, as the remainder by zero is undefined.
    int below(int count) { return static_cast<int>(engine() % count); }
    Point_2D in(const Envelope_2D& box) {
        return {uniform(box.xmin, box.xmax), uniform(box.ymin, box.ymax)};
    }

    // Steps of about 1 that turn by up to `turn`.
    Points walk(Point_2D at, int count, double turn) {
        Points points;
        // The range 0 to 7 covers a full turn of about 6.28. The first point is the given place
        // itself, which lets callers put a lead in front of it.
        for (double heading = uniform(0, 7); std::ssize(points) < count;) {
            points.push_back(at);
            heading += uniform(-turn, turn);
            at += uniform(0.2, 2) * Point_2D{std::cos(heading), std::sin(heading)};
        }
        return points;
    }

    // Steps along a grid, with repeated vertices, reversals and overlaps.
    Points grid_walk(Point_2D at, int count) {
        Points points;
        for (at = {std::round(at.x), std::round(at.y)}; std::ssize(points) < count;) {
            points.push_back(at);
            // Each coordinate changes by -2 to 2 in whole steps; a step of (0, 0) gives a repeated
            // vertex.
            at += Point_2D{below(5) - 2.0, below(5) - 2.0};
        }
        return points;
    }

    // A simple clockwise ring.
    Points star(Point_2D centre, int count, double inner, double outer) {
        Points points;
        for (int i = 0; i < count; ++i) {
            // The jitter stays below half a step, so neighbouring angles differ by at most 1.45
            // steps. With three points that is 174 degrees, still under 180, so the centre stays
            // inside and the ring cannot cross itself.
            const double angle = -2 * std::numbers::pi * (i + uniform(0, 0.45)) / count;
            points.push_back(centre +
                             uniform(inner, outer) * Point_2D{std::cos(angle), std::sin(angle)});
        }
        return points;
    }

    // A multipoint, polyline or polygon within some 30 units of a place.
    std::shared_ptr<Multi_vertex_geometry> any(Point_2D place, int dimension) {
        // Gives 1 to 11 paths, and just one whenever either draw is 0.
        std::vector<Points> paths(1 + below(3) * below(6));
        const int style = below(3);
        for (Points& path : paths) {
            const Point_2D start = place + in({-15, -15, 15, 15});
            // With more than three paths each has 3 to 10 points, otherwise 3 to 62, which bounds
            // the work for callers that try all pairs.
            const int count = 3 + below(paths.size() > 3 ? 8 : 60);
            // Grid walks are kept to points and lines. Polygons are walks that may cross
            // themselves in style 1, and stars otherwise.
            if (style == 0 && dimension < 2)
                path = grid_walk(start, count);
            else if (style == 1 || dimension < 2)
                path = walk(start, count, uniform(0.05, 3));
            else
                path = star(start, count, uniform(1, 12), 12);
        }
        if (dimension == 0)
            return dots(paths[0]);
        if (dimension == 2)
            return paths_of<Polygon>(paths);
        const auto lines = paths_of<Polyline>(paths);
        if (below(4) == 0)
            lines->close_path_with_line();
        return lines;
    }

    std::mt19937_64 engine;
};

} // namespace Vorl_runtimecore::Geometry::Test_shapes
