/*
 * Checks what operators share, namely the factory, cursors and accelerators, along with the
 * boundaries of geometries. Operator_boundary serves as the sample operator for instance identity,
 * use during program exit and cursor pipelines, and its results are then checked on their own
 * through Boundary and get_boundary.
 */
#include "core/geometry/base/boundary.h"
#include "core/geometry/base/geometry_cursors.h"
#include "core/geometry/model/envelope.h"
#include "core/geometry/model/multi_point.h"
#include "core/geometry/model/point.h"
#include "core/geometry/model/polygon.h"
#include "core/geometry/model/polyline.h"
#include "core/geometry/operators/operator_append_cursors.h"
#include "core/geometry/operators/operator_boundary.h"

#include <gtest/gtest.h>

namespace Vorl_runtimecore::Geometry {
namespace {

TEST(Operator_factory, HandsOutOneInstancePerType) {
    const auto& factory = Operator_factory_local::get_instance();
    EXPECT_EQ(Operator_boundary::local(), factory->get_operator(Operator_type{10109}));
    EXPECT_EQ(Operator_boundary::local()->get_engine(), factory);
    EXPECT_FALSE(factory->is_operator_supported(Operator_type{10105}));
    EXPECT_THROW(factory->get_operator(Operator_type{10105}), Common::Invalid_argument_exception);
}

TEST(Operator_factory, ServesThreadsThatOutlastTheStatics) {
    // This style starts the test binary anew for the child, so no static made by an earlier test
    // exists there yet.
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    const auto use_after_statics = [] {
        std::atexit([] { // runs after the destruction of what is made below
            Operator_boundary::local()->execute(std::make_shared<Line>(0, 0, 1, 1), nullptr);
        });
        // Exit handlers and static destructors run in reverse order of registration and
        // construction. The first use must therefore come after std::atexit, or the handler would
        // run while the operator's statics are still alive.
        Operator_boundary::local();
        std::exit(0);
    };
    EXPECT_EXIT(use_after_statics(), testing::ExitedWithCode(0), "");
}

TEST(Operator_factory, DeacceleratingLeavesCopiesAlone) {
    Polygon polygon;
    polygon.add_envelope(Envelope_2D{0, 0, 1, 1}, false);
    polygon.get_impl_()->build_quad_tree_accelerator_(Geometry_acceleration_degree::hot);
    // The copy is made after the tree is built, so both start out accelerated; dropping the tree
    // from one must not take it from the other.
    const Polygon copy = polygon;
    Operator::deaccelerate_geometry(polygon);
    EXPECT_FALSE(polygon.get_impl_()->get_accelerators_()->get_quad_tree());
    EXPECT_TRUE(copy.get_impl_()->get_accelerators_()->get_quad_tree());
}

TEST(Geometry_cursors, PassIdsThroughAPipeline) {
    const Simple_geometry_cursor::List list{std::make_shared<Point>(1, 2),
                                            std::make_shared<Envelope>(0, 0, 1, 1)};
    const auto both = Operator_append_cursors::local()->execute(
        std::make_shared<Simple_geometry_cursor>(list),
        std::make_shared<Simple_geometry_cursor>(std::make_shared<Line>(0, 0, 1, 1)), nullptr);
    const auto boundaries = Operator_boundary::local()->execute(both, nullptr);
    EXPECT_EQ(boundaries->get_geometry_ID(), -1);
    // IDs come from the source cursor, so they restart at 0 for the line from the second one. The
    // boundary's type depends on the input: a box gives a polyline and a line gives a multipoint.
    for (const auto& [type, id] : {std::pair{Geometry::GEOMETRY_POINT, 0},
                                   {Geometry::GEOMETRY_POLYLINE, 1},
                                   {Geometry::GEOMETRY_MULTI_POINT, 0}}) {
        EXPECT_EQ(boundaries->next()->get_geometry_type(), type);
        EXPECT_EQ(boundaries->get_geometry_ID(), id);
    }
    EXPECT_FALSE(boundaries->next());
    // Calling next after the end must keep returning null.
    EXPECT_FALSE(boundaries->next());
    EXPECT_EQ(both->get_geometry_ID(), -1);
}

TEST(Boundary, OfLinesIsWhereAnOddNumberOfPathsEnd) {
    Polyline line;
    // Each end gets its own z, which shows which of several coinciding ends survives in the
    // boundary.
    double z = 0;
    const auto add = [&](Point_2D from, Point_2D to) {
        line.start_path(Point_3D{from.x, from.y, z++});
        line.line_to(Point_3D{to.x, to.y, z++});
    };
    add({20, 0}, {10, 0});
    add({10, 0}, {20, 0});
    add({5, 5}, {5, 5});
    // So far (10, 0) and (20, 0) each end two paths, and the path of no length ends twice at (5,
    // 5), so all of them cancel out.
    EXPECT_FALSE(Boundary::has_non_empty_boundary(line, nullptr));
    add({0, -1}, {10, 0});
    EXPECT_TRUE(Boundary::has_non_empty_boundary(line, nullptr));
    // Now (10, 0) has three ends and (0, -1) has one. The z values 1 and 6 belong to the first end
    // seen at each place, and the points keep that order.
    EXPECT_EQ(static_cast<Multi_point&>(*line.get_boundary()).get_coordinates_3D(),
              (std::vector<Point_3D>{{10, 0, 1}, {0, -1, 6}}));
    EXPECT_TRUE(Line(1, 2, 1, 2).get_boundary()->is_empty());
}

TEST(Boundary, OfAnAreaIsItsRings) {
    const Envelope box(0, 0, 10, 10);
    Polygon polygon;
    polygon.add_envelope(box, false);
    // The rule is set on the polygon only, yet its boundary must still equal a ring on which none
    // was set.
    polygon.set_fill_rule(Fill_rule::winding);
    Polyline ring;
    ring.add_path(std::vector<Point_2D>{{0, 0}, {0, 10}, {10, 10}, {10, 0}});
    ring.close_path_with_line();
    EXPECT_TRUE(polygon.get_boundary()->equals(ring));
    EXPECT_TRUE(box.get_boundary()->equals(ring));
}

} // namespace
} // namespace Vorl_runtimecore::Geometry
