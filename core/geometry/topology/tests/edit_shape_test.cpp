/*
 * Checks that an edit shape returns the geometries put into it and keeps its vertex lists, counts
 * and attributes right while it is edited. Most tests add a geometry, keep the handle, change the
 * shape through it and compare the coordinates read back with a list written by hand. The order of
 * points in those lists matters, since it shows how the paths are linked. The last test compares
 * three ways of sorting vertices with a standard sort.
 */
#include "core/geometry/topology/edit_shape.h"

#include "core/geometry/model/multi_point.h"
#include "core/geometry/model/point.h"
#include "core/geometry/model/polygon.h"
#include "core/geometry/model/polyline.h"

#include <gtest/gtest.h>

#include <random>

namespace Vorl_runtimecore::Geometry {
namespace edit_shape_test {

using Points = std::vector<Point_2D>;

template <class Kind>
Kind make(const std::vector<Points>& paths) {
    Kind geometry;
    for (const Points& path : paths)
        geometry.add_path(path);
    return geometry;
}

Points points_of(const Edit_shape& shape, std::int64_t geometry) {
    const auto result = shape.get_geometry(geometry);
    return static_cast<const Multi_vertex_geometry&>(*result).get_coordinates_2D();
}

TEST(EditShape, GivesBackWhatWasAdded) {
    Polygon polygon = make<Polygon>({{{0, 0}, {0, 9}, {9, 9}}, {{1, 5}, {2, 5}, {1, 6}}});
    Polyline polyline = make<Polyline>({{{0, 0}, {1, 1}}, {{7, 7}}, {{2, 2}, {3, 4}, {5, 1}}});
    polyline.close_path_with_line();
    // Both geometries have six points: 3 + 3 in the polygon and 2 + 1 + 3 in the polyline.
    for (int i = 0; i < 6; ++i) {
        polygon.set_attribute(Semantics::M, i, 0, i + 0.5);
        polyline.set_attribute(Semantics::Z, i, 0, -i);
        polyline.set_attribute(Semantics::ID, i, 0, i);
    }
    Edit_shape shape;
    const auto first = shape.add_geometry(polygon), second = shape.add_geometry(polyline);
    EXPECT_THROW(shape.add_geometry(Point(1, 2)), Common::Invalid_argument_exception);

    // The shape keeps one set of attributes for its geometries, so each comes back with those of
    // the other added. Merging in both directions gives the two expected values the full set.
    polygon.merge_vertex_description(polyline.get_description());
    polyline.merge_vertex_description(polygon.get_description());
    // A path of a single point is not given back.
    polyline.remove_path(1);
    EXPECT_TRUE(shape.get_geometry(first)->equals(polygon));
    EXPECT_TRUE(shape.get_geometry(second)->equals(polyline));
}

TEST(EditShape, EditsKeepListsAndCounts) {
    Edit_shape shape;
    const auto a = shape.add_geometry(make<Polygon>({{{0, 0}, {0, 1}, {1, 1}, {1, 0}}}));
    const auto b = shape.add_geometry(make<Polygon>({{{5, 5}, {6, 5}, {6, 6}}}));
    const auto ring = shape.get_first_path(a);
    EXPECT_EQ(shape.get_ring_area(ring), 1);

    const double parameters[] = {0, 0.25, 0.75, 1, 1.5};
    // The last vertex is (1, 0), and its segment closes the ring to (0, 0). Just 0.25 and 0.75 lie
    // strictly inside it, hence two new vertices, at (0.75, 0) and (0.25, 0).
    EXPECT_EQ(shape.split_segment(shape.get_last_vertex(ring), parameters, 5), 2);
    const int index = shape.create_user_index();
    shape.set_user_index(0, index, 42);
    shape.set_weight(0, 3);
    // Vertex 0 is the corner (0, 0), which is missing from the list below. A vertex added
    // afterwards must not inherit its user index 42 or its weight 3.
    shape.remove_vertex(0, false);
    const auto reused = shape.add_point(shape.get_first_path(b), Point_2D{5, 6});
    EXPECT_EQ(shape.get_user_index(reused, index), -1);
    EXPECT_EQ(shape.get_weight(reused), 1);

    shape.move_path(b, shape.get_first_path(b), ring);
    // The moved ring goes in front of the path named in the call. It has 4 + 2 - 1 = 5 vertices,
    // and the other path has 3 + 1 = 4.
    EXPECT_EQ(
        points_of(shape, b),
        (Points{{0, 1}, {1, 1}, {1, 0}, {0.75, 0}, {0.25, 0}, {5, 5}, {6, 5}, {6, 6}, {5, 6}}));
    EXPECT_EQ(shape.get_point_count(b), 9);
    EXPECT_EQ(shape.get_path_count(a), 0);
    EXPECT_TRUE(shape.ring_parentage_check_internal_(1, 3));
    EXPECT_FALSE(shape.ring_parentage_check_internal_(1, 5));
    // Geometry `b` holds both paths by now, so removing it empties the shape.
    shape.remove_geometry(b);
    EXPECT_EQ(shape.get_total_point_count(), 0);
    EXPECT_EQ(shape.query_vertex_iterator().next(), -1);
}

TEST(EditShape, FiltersClosePoints) {
    const struct {
        std::vector<double> before, after;
        int result;
    } cases[] = {
        {{0, 0.001, 5, 9.999, 10}, {0, 5, 10}, 1},
        {{0, 0.001, 5, 5.0005, 10}, {0, 5.0005, 10}, 1},
        {{0, 0, 0, 10}, {0, 10}, -1},
        {{0, 0.001, 0.002, 0.003, 0.004, 0.005, 5, 10}, {0, 5, 10}, 1},
        {{0, 0.001}, {}, 1},
        {{0, 5, 0}, {0, 5, 0}, 0},
    };
    const auto on_axis = [](const std::vector<double>& xs) {
        Points points;
        for (const double x : xs)
            points.push_back({x, 0});
        return points;
    };
    for (const auto& [before, after, result] : cases) {
        Edit_shape shape;
        const auto geometry = shape.add_geometry(make<Polyline>({on_axis(before)}));
        EXPECT_EQ(shape.filter_close_points(0.01, true), result);
        EXPECT_EQ(points_of(shape, geometry), on_axis(after));
    }

    Edit_shape shape;
    // The first ring repeats its start, which is a duplicate across the closing segment. The
    // second has two distinct points left, too few for a ring, and goes entirely.
    const auto rings = shape.add_geometry(
        make<Polygon>({{{0, 0}, {0, 1}, {1, 1}, {0, 0}}, {{5, 5}, {6, 6}, {6, 6}}}));
    EXPECT_TRUE(shape.has_degenerate_segments(0));
    EXPECT_EQ(shape.filter_close_points(0.01, true), 1);
    EXPECT_EQ(points_of(shape, rings), (Points{{0, 0}, {0, 1}, {1, 1}}));
}

TEST(EditShape, LeavesOutWhatIsFarFromABox) {
    Points outline; // of a strip 40 wide
    for (double x = 0; x <= 40; ++x)
        outline.push_back({x, 1});
    for (double x = 40; x >= 0; --x)
        outline.push_back({x, 0});
    Polygon polygon = make<Polygon>({outline});
    Polyline polyline = make<Polyline>({outline});
    polygon.get_impl_()->build_quad_tree_accelerator_(Geometry_acceleration_degree::mild);
    polyline.get_impl_()->build_quad_tree_accelerator_(Geometry_acceleration_degree::mild);

    const Envelope_2D box{9.5, 0.5, 10.5, 2};
    Edit_shape shape;
    // The bottom side at y = 0 lies below the box, but the polygon keeps its part there, without
    // which it would not enclose the area in the box. The polyline encloses nothing and drops it.
    EXPECT_EQ(points_of(shape, shape.add_geometry(polygon, box)),
              (Points{{9, 1}, {10, 1}, {11, 1}, {11, 0}, {10, 0}, {9, 0}}));
    EXPECT_EQ(points_of(shape, shape.add_geometry(polyline, box)),
              (Points{{9, 1}, {10, 1}, {11, 1}}));
    EXPECT_EQ(
        points_of(shape, shape.add_geometry(Multi_point(outline.data(), std::ssize(outline)), box)),
        (Points{{10, 1}}));
}

TEST(EditShape, InterpolatesPastTheStartOfARing) {
    Polygon ring = make<Polygon>({{{0, 0}, {0, 1}, {3, 1}, {3, 0}, {2, 0}}});
    for (int i = 0; i < 5; ++i) {
        ring.set_attribute(Semantics::Z, i, 0, i == 2 ? 70.0 : 0.0);
        ring.set_attribute(Semantics::ID, i, 0, 100.0 * i);
    }
    Edit_shape shape;
    const auto geometry = shape.add_geometry(ring);
    const auto path = shape.get_first_path(geometry);
    // The range starts at vertex 3 and ends at vertex 2, so it runs forward past the start of the
    // ring: 3, 4, 0, 1, 2.
    const auto from = shape.get_prev_vertex(shape.get_last_vertex(path));
    shape.interpolate_attributes_for_closed_path(path, from, shape.get_prev_vertex(from));

    const auto result = std::static_pointer_cast<Polygon>(shape.get_geometry(geometry));
    // The steps along the range are 1, 2, 1 and 3 long, 7 in all, and z rises from 0 to 70: 10 at
    // vertex 4, 30 at vertex 0, 40 at vertex 1. The ID switches from 300 to 200 past the middle,
    // between 3/7 and 4/7.
    const double heights[] = {30, 40, 70, 0, 10}, ids[] = {300, 200, 200, 300, 300};
    for (int i = 0; i < 5; ++i) {
        EXPECT_NEAR(result->get_xyz(i).z, heights[i], 1e-12) << i;
        EXPECT_EQ(result->get_attribute_as_dbl(Semantics::ID, i, 0), ids[i]) << i;
    }
}

TEST(EditShape, AllSortsAgree) {
    std::mt19937 random(1);
    std::vector<Points> paths(5, Points(40));
    Points expected;
    for (Points& path : paths) {
        // There are 200 points on 81 grid positions, so duplicates are certain. Their order is
        // open, which is why coordinates are compared and not handles.
        for (Point_2D& point : path)
            expected.push_back(point = {double(random() % 9), double(random() % 9)});
    }
    std::ranges::sort(expected, [](Point_2D a, Point_2D b) { return a.compare(b) < 0; });
    Edit_shape shape;
    shape.add_geometry(make<Polygon>(paths));

    std::vector<std::int64_t> vertices;
    const auto expect_sorted = [&] {
        Points points;
        for (const std::int64_t vertex : vertices)
            points.push_back(shape.get_xy(vertex));
        EXPECT_EQ(points, expected);
        // Shuffling keeps the next sort from being handed a list that is already in order.
        std::ranges::shuffle(vertices, random);
    };
    // This one fills the empty list from the shape; the two after it sort the list they are given.
    shape.sort_vertices_simple_by_y_heap_merge(vertices, nullptr);
    expect_sorted();
    shape.sort_vertices_simple_by_y_(vertices);
    expect_sorted();
    // Despite its name, this is held to the same order as the other two.
    shape.sort_vertices_simple_by_x_(vertices);
    expect_sorted();
}

} // namespace edit_shape_test
} // namespace Vorl_runtimecore::Geometry
