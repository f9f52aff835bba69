/*
 * Puts small parcels through a round trip: each is built in a national grid, projected to the
 * web's map, altered at one vertex and handed with its stored original to
 * `bring_back_edited_shape`. What was not touched must return exactly, arcs included, and what was
 * touched must land where it was put. A second test asks when the way back yields nothing, because
 * part of a shape has no place in the system in which it is stored.
 */
#include "core/geometry/curves/elliptic_arc.h"
#include "core/geometry/model/point.h"
#include "core/geometry/model/polygon.h"
#include "core/geometry/model/polyline.h"
#include "core/geometry/projecting/edited_shape.h"
#include "core/geometry/projecting/operator_project.h"
#include "core/geometry/references/tests/support.h"

#include <random>

namespace Vorl_runtimecore::Geometry::Reference_tests {
namespace {

constexpr int map = 3857;

// `place` is counted in the unit and along the axes of the grid itself, so it is metres for one
// entry, feet or degrees for another.
struct Grid {
    int wkid;
    Point_2D place;
};

// National grids: with a datum shift, in feet, counting southward and westward, around the date
// line, and in degrees.
const Grid grids[] = {{27700, {412000, 288000}},   {2056, {2683000, 1247000}},
                      {31467, {3500000, 5400000}}, {2263, {984000, 208000}},
                      {2053, {-85000, 2900000}},   {3460, {2050000, 3900000}},
                      {4277, {-1.9, 52.4}}};

std::shared_ptr<Geometry> taken_to(const std::shared_ptr<Geometry>& geometry, int from, int to) {
    return Operator_project::local()->execute(geometry, between(from, to), nullptr);
}

// The cast to a reference throws if the geometry has no paths, so a wrong result ends the test
// instead of being read as something else.
Multi_path& parts_of(const std::shared_ptr<Geometry>& geometry) {
    return dynamic_cast<Multi_path&>(*geometry);
}

// Projecting adds vertices, so an index in the stored shape says nothing about the projected one.
// The vertex is found again by its position; of several at equal distance the first counts.
// `point` must really be a `Point`, as that cast is unchecked.
std::int64_t vertex_nearest(const std::shared_ptr<Geometry>& paths,
                            const std::shared_ptr<Geometry>& point) {
    const std::span<const Point_2D> points = parts_of(paths).get_points();
    return std::ranges::min_element(points, {},
                                    [&](Point_2D vertex) {
                                        return Point_2D::distance(
                                            vertex, static_cast<Point&>(*point).get_xy());
                                    }) -
           points.begin();
}

// A parcel of some 40 m with a hole. Of each ring the first side, and of the outer one also the
// closing side, is an arc.
std::shared_ptr<Polygon> parcel(const Grid& grid, std::mt19937& random) {
    // A place within ±180 is taken for degrees, where 1e-5 is roughly a metre. Only 4277 with its
    // -1.9 qualifies; the -85000 of 2053 does not.
    const double metre = grid.place.x < 180 && grid.place.x > -180 ? 1e-5 : 1;
    std::uniform_real_distribution<double> jitter(-3 * metre, 3 * metre);
    const auto polygon = std::make_shared<Polygon>();
    // The sign of the size tells the hole from the outer ring. Centres stray by at most 3 from the
    // place, so the hole of half width 8 stays inside the ring of half width 20.
    for (const double size : {20 * metre, -8 * metre}) {
        const Point_2D center = grid.place + Point_2D{jitter(random), jitter(random)};
        std::vector<Point_2D> ring;
        for (const Point_2D corner : {Point_2D{-1, -1}, {-1, 1}, {0, 1.2}, {1, 1}, {1, -1}}) {
            // Mirroring the corners reverses their order around the centre: the outer ring runs
            // clockwise, the hole counterclockwise.
            const double x = size < 0 ? -corner.x : corner.x;
            ring.push_back(center + Point_2D{x, corner.y} * std::abs(size) +
                           Point_2D{jitter(random), jitter(random)} * 0.3);
        }
        polygon->add_path(ring);
        // `replace_segment` counts vertices through the whole polygon, so the start of the ring
        // just added turns positions in `ring` into such indices.
        const std::int64_t first = polygon->get_path_start(polygon->get_path_count() - 1);
        const auto bend = [&](std::int64_t from, std::int64_t to) {
            const Point_2D a = ring[from], b = ring[to];
            // The offset is the side's left normal, a tenth of its length: a side of 40 bulges by
            // 4. With these directions it points away from the parcel's area, out of the outer
            // ring and into the hole.
            const Point_2D middle = (a + b) / 2 + Point_2D{a.y - b.y, b.x - a.x} * 0.1;
            polygon->get_impl_()->replace_segment(first + from, Elliptic_arc(a, b, middle));
        };
        bend(0, 1);
        // Corner 4 back to corner 0 is the segment that closes the ring. With it the polygon has
        // three arcs, two outside and one in the hole.
        if (size > 0)
            bend(4, 0);
    }
    return polygon;
}

TEST(EditedShape, what_nobody_touched_comes_back_to_the_bit) {
    // A fixed seed gives the same parcels on each run, so a failing round can be repeated.
    std::mt19937 random(42);
    for (const Grid& grid : grids) {
        for (int round = 0; round < 20; ++round) {
            SCOPED_TRACE(std::to_string(grid.wkid) + " round " + std::to_string(round));
            const auto stored = parcel(grid, random);
            const auto bring_back = [&](const std::shared_ptr<Geometry>& edited) {
                return bring_back_edited_shape(edited, sr(map), stored, sr(grid.wkid));
            };
            const auto shown = taken_to(stored, grid.wkid, map);
            // The stored parcel has only 10 vertices. More than 20 here means that the arcs
            // arrived as chains of points, which the edit of vertex 1 below relies on.
            ASSERT_GT(parts_of(shown).get_point_count(), 20);
            // This compares pointers: an unedited shape gives back the stored object itself, not
            // an equal copy.
            EXPECT_EQ(bring_back(shown), stored);

            // The corner between two straight sides of the outer ring moves.
            const std::shared_ptr<Geometry> moved = shown->clone();
            const std::int64_t corner = vertex_nearest(
                moved, taken_to(std::make_shared<Point>(stored->get_xy(2)), grid.wkid, map));
            // The offset is in units of the web's map and far larger than the tolerance of 1e-6
            // used below, so a vertex left in place would be noticed.
            const Point_2D target = parts_of(moved).get_xy(corner) + Point_2D{0.37, -0.21};
            parts_of(moved).set_xy(corner, target);
            const auto result = std::static_pointer_cast<Polygon>(bring_back(moved));
            // The moved corner is copied from the result, so this comparison is about everything
            // else: the nine other vertices and all arcs must be equal. Where the corner went is
            // checked apart, by projecting it to the map again.
            const auto expected = std::make_shared<Polygon>(*stored);
            expected->set_xy(2, result->get_xy(2));
            EXPECT_TRUE(result->equals(*expected));
            const auto seen = taken_to(std::make_shared<Point>(result->get_xy(2)), grid.wkid, map);
            EXPECT_LT(Point_2D::distance(static_cast<Point&>(*seen).get_xy(), target), 1e-6);

            // A point of the first arc moves: that arc becomes lines, and all else stays.
            const std::shared_ptr<Geometry> bent = shown->clone();
            // Vertex 0 is the parcel's own corner and vertex 1 the first point along the arc that
            // starts there, so no stored corner moves.
            parts_of(bent).set_xy(1, parts_of(bent).get_xy(1) + Point_2D{0.1, 0.1});
            const auto lines = std::static_pointer_cast<Polygon>(bring_back(bent));
            // Two of the three arcs are left. Each stored vertex must still occur exactly once,
            // compared without tolerance, also the ends of the arc that was dissolved.
            EXPECT_EQ(lines->get_impl_()->get_arc_count(), 2);
            for (std::int64_t i = 0; i < stored->get_point_count(); ++i)
                EXPECT_TRUE(std::ranges::count(lines->get_points(), stored->get_xy(i)) == 1) << i;
        }
    }
}

TEST(EditedShape, is_not_brought_back_cut_off) {
    constexpr int new_zealand = 27200, wgs84 = 4326;
    // Without a stored shape there is nothing to fall back on. A null result and an empty one both
    // count as not brought back. `shape` receives the corners, so each call needs a new one.
    const auto brought_back = [](std::vector<Point_2D> corners, int grid, auto shape) {
        shape->add_path(corners);
        const auto result = bring_back_edited_shape(shape, sr(wgs84), nullptr, sr(grid));
        return result && !result->is_empty();
    };
    const auto line = [] { return std::make_shared<Polyline>(); };
    const auto area = [] { return std::make_shared<Polygon>(); };
    // The first place lies within the New Zealand grid, the second too far north for it. A line
    // between them could only be stored cut off, so it is refused as a whole.
    const Point_2D auckland{174.8, -36.9}, fiji{178.4, -18.1};
    EXPECT_TRUE(brought_back({auckland, {173, -41}}, new_zealand, line()));
    EXPECT_FALSE(brought_back({auckland, fiji}, new_zealand, line()));
    EXPECT_FALSE(brought_back({{174, -37}, {174, -15}, {179, -15}}, new_zealand, area()));
    // A line that a map of New Zealand shows in part. Its southern end moves, or all of it is drawn
    // anew.
    const auto stored = line();
    stored->add_path(std::vector{auckland, fiji});
    const auto moved = taken_to(stored, wgs84, new_zealand);
    // Vertex 0 is the end at Auckland, moved by 10 m each way. The part towards Fiji is not on
    // this map, so the edited line alone cannot tell what the whole should become.
    parts_of(moved).set_xy(0, parts_of(moved).get_xy(0) + Point_2D{10, 10});
    const auto redrawn = line();
    redrawn->add_path(std::vector<Point_2D>{{2600000, 6400000}, {2610000, 6400000}});
    const auto stored_from = [&](const std::shared_ptr<Geometry>& edited) {
        return bring_back_edited_shape(edited, sr(new_zealand), stored, sr(wgs84));
    };
    EXPECT_FALSE(stored_from(moved));
    // The new line has nothing in common with the old one and lies within the grid, so it replaces
    // it.
    EXPECT_TRUE(stored_from(redrawn));
    // The web's map ends before the poles, and what covers one ends there with it.
    const std::vector<Point_2D> antarctica{
        {-180, -90}, {-180, -70}, {0, -65}, {180, -70}, {180, -90}};
    EXPECT_TRUE(brought_back(antarctica, map, area()));
    // An area that covers the pole may end with the map, but a line that runs to the pole would
    // lose its end and is refused.
    EXPECT_FALSE(brought_back({{0, -70}, {0, -90}}, map, line()));
}

} // namespace
} // namespace Vorl_runtimecore::Geometry::Reference_tests
