/*
 * Tests the graph built from several geometries and the ring repair that is run on an Edit_shape.
 * Small scenes with known areas check who owns each edge, face and point, and how chains turn back
 * into polygons. The repair is checked first on a table of rings, then on random rings, where a
 * winding number computed here on its own serves as the reference.
 */
#include "core/geometry/model/multi_point.h"
#include "core/geometry/model/polygon.h"
#include "core/geometry/model/polyline.h"
#include "core/geometry/topology/crack_and_cluster.h"
#include "core/geometry/topology/simplificator.h"
#include "core/geometry/topology/topo_graph.h"

#include <gtest/gtest.h>

#include <random>

namespace Vorl_runtimecore::Geometry {
namespace {
namespace graph_test {

using Rings = std::vector<std::vector<Point_2D>>;

template <class Kind = Polygon>
Kind make(const Rings& rings) {
    Kind geometry;
    for (const auto& ring : rings)
        geometry.add_path(ring);
    return geometry;
}

// Clockwise squares have positive area and act as exteriors; the other direction makes holes.
std::vector<Point_2D> square(double x, double y, double side, bool clockwise = true) {
    if (clockwise)
        return {{x, y}, {x, y + side}, {x + side, y + side}, {x + side, y}};
    return {{x, y}, {x + side, y}, {x + side, y + side}, {x, y + side}};
}

// Compares coordinates exactly, so it finds only points that came through the building of the
// graph unchanged. Gives -1 when there is none.
std::int64_t cluster_at(const Topo_graph& graph, Point_2D point) {
    for (auto cluster = graph.get_first_cluster(); cluster != -1;
         cluster = graph.get_next_cluster(cluster))
        if (graph.get_xy(cluster) == point)
            return cluster;
    return -1;
}

std::int64_t edge(const Topo_graph& graph, Point_2D from, Point_2D to) {
    return graph.get_half_edge_connector(cluster_at(graph, from), cluster_at(graph, to));
}

int winding_number(const Polygon& polygon, Point_2D point, std::int64_t only_ring = -1) {
    int sum = 0;
    for (std::int64_t ring = 0; ring < polygon.get_path_count(); ++ring) {
        if (only_ring != -1 && ring != only_ring)
            continue;
        const auto points = polygon.get_path_points(ring);
        for (std::size_t i = 0; i < points.size(); ++i) {
            const Point_2D a = points[i], b = points[(i + 1) % points.size()];
            // Counts the edges that pass to the left of the point at its height: up adds 1, down
            // subtracts 1, so a clockwise ring gives 1 inside. Treating a.y and b.y alike with <=
            // makes a vertex at the point's height count once for the two edges that meet there.
            if ((a.y <= point.y) != (b.y <= point.y) &&
                (Point_2D::orientation_robust(a, b, point) < 0) == (a.y < b.y))
                sum += a.y < b.y ? 1 : -1;
        }
    }
    return sum;
}

TEST(Topo_graph, KnowsWhoOwnsEdgesFacesAndPoints) {
    const auto shape = std::make_shared<Edit_shape>();
    shape->add_geometry(make({square(0, 0, 10), square(2, 2, 2, false)}));
    shape->add_geometry(make({square(10, 0, 10), square(6, 6, 1)}));
    shape->add_geometry(make<Polyline>({{{0, 0}, {1, 5}, {1, 8}}}));
    const Point_2D points[] = {{-1, 5}, {3, 3}, {5, 3}, {6.5, 6.5}, {25, 5}, {5, 10 - 1e-3}};
    shape->add_geometry(Multi_point(points, 6));
    Topo_graph graph;
    graph.set_edit_shape(shape, nullptr);

    // Going down the common side keeps the first square on the right, so this half-edge borders
    // face 1 and its twin face 2, while the edge itself belongs to both.
    const std::int64_t shared = edge(graph, {10, 10}, {10, 0});
    EXPECT_EQ(graph.get_half_edge_parentage(shared), 1 | 2);
    EXPECT_EQ(graph.get_half_edge_face_parentage(shared), 1);
    EXPECT_EQ(graph.get_half_edge_face_parentage(graph.get_half_edge_twin(shared)), 2);
    EXPECT_EQ(graph.get_half_edge_from_vertex(graph.get_half_edge_vertices(shared)[0]), shared);
    EXPECT_EQ(edge(graph, {0, 0}, {10, 10}), -1);
    EXPECT_TRUE(graph.does_half_edge_belong_to_a_polygon_interioir(edge(graph, {1, 5}, {1, 8}), 1));
    EXPECT_TRUE(graph.does_half_edge_belong_to_a_polygon_exterior(edge(graph, {1, 5}, {1, 8}), 2));

    // One mask for each point: outside, in the hole, in the first square, in the small square that
    // lies in the first, outside again, and just below the top edge.
    const std::int64_t faces[] = {0, 0, 1, 1 | 2, 0, 1};
    for (int i = 0; i < 6; ++i) {
        const std::int64_t cluster = cluster_at(graph, points[i]);
        EXPECT_EQ(graph.get_chain_parentage(graph.get_cluster_chain(cluster)), faces[i]) << i;
        EXPECT_EQ(graph.does_cluster_belong_to_a_polygon_interioir(cluster, 1), faces[i] & 1);
        // Exterior is true exactly when bit 1 of the face is not set, hence the NE.
        EXPECT_NE(graph.does_cluster_belong_to_a_polygon_exterior(cluster, 1), faces[i] & 1);
    }

    const std::int64_t rim = graph.get_half_edge_chain(shared);
    EXPECT_EQ(graph.get_chain_parent(graph.get_chain_parent(rim)), graph.get_first_chain());
    // Seen from outside, the two squares form one outline that runs the other way, so its area is
    // -200.
    EXPECT_EQ(graph.get_chain_area(graph.get_chain_parent(rim)), -200);
    EXPECT_EQ(graph.get_chain_area(rim), 100);
    // The line hanging into the face is walked along both sides, so its lengths sqrt(26) and 3
    // count twice, while its area is nothing. Removing the spike leaves the plain 40.
    EXPECT_DOUBLE_EQ(graph.get_chain_perimeter(rim), 40 + 2 * (std::sqrt(26) + 3));
    EXPECT_TRUE(graph.remove_spikes_());
    EXPECT_EQ(graph.get_chain_perimeter(rim), 40);
    EXPECT_FALSE(graph.remove_spikes_());
    // 100 less the hole of 4 and the small square of 1.
    EXPECT_EQ(graph.extract_polygon_from_chain_and_islands(rim, -1)->calculate_area_2D(), 95);
}

TEST(Topo_graph, WhatHangsOnABridgeIsARingOfItsOwn) {
    const auto shape = std::make_shared<Edit_shape>();
    shape->add_geometry(make({square(0, 0, 10), square(2, 2, 2, false)}));
    // The line ties the hole to the shell, so both are walked as one chain. Its edges have that
    // chain on both sides and must not end up in a ring.
    shape->add_geometry(make<Polyline>({{{0, 0}, {1, 1.5}, {2, 2}}}));
    Topo_graph graph;
    graph.set_edit_shape(shape, nullptr);
    const auto face = graph.extract_polygon_from_chain_and_islands(
        graph.get_half_edge_chain(edge(graph, {0, 0}, {0, 10})), -1);
    ASSERT_EQ(face->get_path_count(), 2);
    EXPECT_EQ(face->calculate_ring_area_2D(0), 100);
    EXPECT_EQ(face->calculate_ring_area_2D(1), -4);
}

TEST(Simplificator, RepairsRings) {
    struct Case {
        const char* name;
        Rings rings;
        bool ogc;
        bool changes;
        std::vector<double> areas;
        std::int64_t points;
    };
    // One ring that visits (2, 0) twice: a square of 16 with a triangle of 2 cut out. Normally it
    // stays one ring of area 14; with the OGC flag it is split into an exterior and a hole, with 5
    // and 3 points.
    const Rings pinched = {{{0, 0}, {0, 4}, {4, 4}, {4, 0}, {2, 0}, {3, 2}, {1, 2}, {2, 0}}};
    // The two edge cases differ in whether the common side is run in opposite or like directions.
    // Either way it disappears, leaving area 2 and 6 points, as the side's ends stay as vertices.
    // In "holes follow" the rings are put into a new order, each hole after its exterior, yet no
    // change is reported.
    const Case cases[] = {
        {"reversed", {square(0, 0, 2, false)}, false, true, {4}, 4},
        {"spike",
         {{{0, 0}, {0, 2}, {-1, 3}, {-2, 3}, {-1, 3}, {0, 2}, {2, 2}, {2, 0}}},
         false,
         true,
         {4},
         4},
        {"two vertices", {{{0, 0}, {1, 1}}}, false, true, {}, 0},
        {"touching", {square(0, 0, 1), square(1, 1, 1)}, false, false, {1, 1}, 8},
        {"eight", {{{0, 0}, {0, 2}, {1, 1}, {2, 0}, {2, 2}, {1, 1}}}, false, true, {1, 1}, 6},
        {"opposed edge", {square(0, 0, 1), square(1, 0, 1)}, false, true, {2}, 6},
        {"like edge", {square(0, 0, 1), square(1, 0, 1, false)}, false, true, {2}, 6},
        {"holes follow",
         {square(21, 1, 2, false), square(0, 0, 9), square(2, 2, 1), square(20, 0, 8),
          square(1, 1, 5, false)},
         false,
         false,
         {81, -25, 1, 64, -4},
         20},
        {"pinched", pinched, false, false, {14}, 8},
        {"pinched, OGC", pinched, true, true, {16, -2}, 8},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.name);
        Edit_shape shape;
        const std::int64_t handle = shape.add_geometry(make(c.rings));
        EXPECT_EQ(Simplificator::execute(shape, handle, -1, c.ogc), c.changes);
        const auto result = std::static_pointer_cast<Polygon>(shape.get_geometry(handle));
        std::vector<double> areas;
        for (auto path = shape.get_first_path(handle); path != -1;
             path = shape.get_next_path(path)) {
            // The number of areas so far is the index of the ring, which relies on paths in the
            // shape and rings in the polygon having the same order.
            areas.push_back(result->calculate_ring_area_2D(std::ssize(areas)));
            EXPECT_EQ(shape.is_exterior(path), areas.back() > 0);
        }
        EXPECT_EQ(areas, c.areas);
        EXPECT_EQ(result->get_point_count(), c.points);
    }
}

// On a coarse grid, rings share vertices and edges all the time.
TEST(Simplificator, KeepsTheParityOfTangledRingsAndSettlesAtOnce) {
    std::mt19937 random(1);
    std::uniform_real_distribution<double> anywhere(0, 6);
    for (int round = 0; round < 1500; ++round) {
        SCOPED_TRACE(round);
        Rings rings(1 + random() % 4);
        const unsigned side = 3 + random() % 5;
        for (auto& ring : rings)
            for (int i = 3 + random() % 8; i > 0; --i)
                ring.push_back({double(random() % side), double(random() % side)});
        const Polygon input = make(rings);
        Edit_shape shape;
        const std::int64_t handle = shape.add_geometry(input);
        // Random edges cross between their vertices. Cracking first turns the crossings into
        // shared vertices, which the repair then works with.
        Crack_and_cluster::execute(shape, 1e-9, nullptr);
        Simplificator::execute(shape, handle, -1, round % 2);
        const auto result = std::static_pointer_cast<Polygon>(shape.get_geometry(handle));
        for (int i = 0; i < 20; ++i) {
            const Point_2D point{anywhere(random), anywhere(random)};
            // Even-odd filling: a point wound twice is outside and one wound -1 times is inside,
            // since -1 & 1 is 1.
            ASSERT_EQ(winding_number(*result, point), winding_number(input, point) & 1);
            // Each hole lies in the exterior ring before it.
            for (std::int64_t ring = 0, sum = 0; ring < result->get_path_count(); ++ring) {
                // An exterior ring starts a new sum and its holes subtract from it. A point in a
                // hole gives 1 - 1 = 0; a hole placed after the wrong exterior would give -1.
                sum = (result->calculate_ring_area_2D(ring) > 0 ? 0 : sum) +
                      winding_number(*result, point, ring);
                ASSERT_TRUE(sum == 0 || sum == 1);
            }
        }
        // A second pass must find nothing to do and leave the geometry as it is.
        ASSERT_FALSE(Simplificator::execute(shape, handle, -1, round % 2));
        ASSERT_TRUE(shape.get_geometry(handle)->equals(*result));
    }
}

} // namespace graph_test
} // namespace
} // namespace Vorl_runtimecore::Geometry
