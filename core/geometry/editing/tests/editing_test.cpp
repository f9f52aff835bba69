#include "core/geometry/base/geometry_cursors.h"
#include "core/geometry/curves/cubic_bezier.h"
#include "core/geometry/editing/cutter.h"
#include "core/geometry/editing/operator_auto_complete.h"
#include "core/geometry/editing/operator_cut.h"
#include "core/geometry/editing/operator_extend.h"
#include "core/geometry/editing/operator_reshape.h"
#include "core/geometry/model/point.h"
#include "core/geometry/model/polygon.h"

#include <gmock/gmock.h>

#include <random>

namespace Vorl_runtimecore::Geometry {

namespace {

using Points = std::vector<Point_2D>;
using testing::ElementsAre;

template <class Paths = Polyline>
Paths paths(std::initializer_list<Points> list) {
    Paths made;
    for (const Points& path : list)
        made.add_path(path);
    return made;
}

Polyline line(const Points& points) {
    return paths({points});
}

Points square(double low, double high) {
    return {{low, low}, {low, high}, {high, high}, {high, low}};
}

std::vector<double> areas(const std::shared_ptr<Geometry_cursor>& cursor) {
    std::vector<double> all;
    while (const auto geometry = cursor->next())
        all.push_back(geometry->calculate_area_2D());
    return all;
}

const Multi_path& as_paths(const std::shared_ptr<Geometry>& geometry) {
    return dynamic_cast<const Multi_path&>(*geometry);
}

TEST(Cutter, tells_the_side_of_each_piece) {
    const Points east = {{2, 0}, {5, 0}, {12, 0}};
    const struct {
        Points cuttee, cutter;
        const char *sides, *sides_with_touches; // Left, Right, Along, undecided, uncut
    } cases[] = {
        {{{3, 1}, {3, -1}, {7, -1}, {7, 1}}, east, "LRL", "LRL"},
        {{{3, 1}, {9, 1}}, east, "-", "-"},
        {{{3, 1}, {4, 0}, {5, 1}}, east, "-", "LL"},
        {{{12, 1}, {12, -1}}, east, "-", "LR"},
        {{{4, 0}, {4, -3}}, east, "R", "R"},
        {{{0, 5}, {5, 0}, {10, 0}}, east, "LA", "LA"},
        {{{3, 0}, {6, 0}, {6, 4}}, east, "A?", "A?"},
        {{{3, 0}, {9, 0}}, {{0, 0}, {5, 0}, {9, 4}}, "AR", "AR"},
        {{{3, 1}, {3, -1}, {0, -1}, {0, 2}, {7, 2}, {7, -1}}, east, "L?R", "L?R"},
    };
    for (const auto& [cuttee, cutter, sides, sides_with_touches] : cases) {
        for (const bool touches : {false, true}) {
            std::string found;
            for (const auto& piece :
                 Cutter::cut_polyline(touches, line(cuttee), line(cutter), 1e-9))
                found += "LRA?-"[piece.side];
            EXPECT_EQ(found, touches ? sides_with_touches : sides);
        }
    }
}

// On a small grid, where lines keep running along and through each other's vertices.
TEST(Cutter, loses_no_length_and_no_measure) {
    std::mt19937 random(7);
    const auto scribble = [&](int count) {
        Points points;
        while (std::ssize(points) < count) {
            const Point_2D point{double(random() % 5), double(random() % 5)};
            if (points.empty() || point != points.back())
                points.push_back(point);
        }
        return line(points);
    };
    for (int round = 0; round < 2000; ++round) {
        Polyline cuttee = scribble(6);
        cuttee.set_attribute(Semantics::M, 0, 0, 0);
        cuttee.set_attribute(Semantics::M, 5, 0, cuttee.calculate_length_2D());
        cuttee.interpolate_attributes(0, 0, 0, 5);
        Polyline cutter = scribble(4);
        cutter.add_attribute(Semantics::Z);
        double length = 0;
        for (const auto& [piece, side] : Cutter::cut_polyline(round % 2, cuttee, cutter, 1e-9)) {
            ASSERT_EQ(piece->get_description(), cuttee.get_description());
            ASSERT_NEAR(piece->get_attribute_as_dbl(Semantics::M, 0, 0), length, 1e-6) << round;
            ASSERT_GT(piece->calculate_length_2D(), 0);
            length += piece->calculate_length_2D();
        }
        ASSERT_NEAR(length, cuttee.calculate_length_2D(), 1e-6) << round;
    }
}

TEST(Operator_cut, sorts_a_polygon_into_left_right_and_the_rest) {
    const Points hole = {{1, 1}, {2, 1}, {2, 2}, {1, 2}};
    const auto parcels = paths<Polygon>({square(0, 10), hole, square(20, 22)});
    const auto cut = [&](const Points& cutter) {
        return areas(
            Operator_cut::local()->execute(false, parcels, line(cutter), nullptr, nullptr));
    };
    EXPECT_THAT(cut({{3, -1}, {3, 11}}), ElementsAre(29, 70, 4));
    EXPECT_THAT(cut({{3, -1}, {3, 11}, {6, 11}, {6, -1}}), ElementsAre(69, 30, 4));
    EXPECT_THAT(cut({{3, -1}, {3, 11}, {11, 11}, {11, -1}, {6, -1}, {6, 12}}),
                ElementsAre(29, 40, 30, 4));
    EXPECT_THAT(cut({{3, -1}, {3, 5}}), ElementsAre());
}

TEST(Operator_cut, takes_the_heights_of_the_cutter_within_a_polygon) {
    Polygon parcel = paths<Polygon>({square(0, 10)});
    parcel.add_attribute(Semantics::Z);
    Polyline cutter = line({{3, -1}, {5, 5}, {3, 11}});
    cutter.set_attribute(Semantics::Z, 1, 0, 7);
    cutter.set_attribute(Semantics::M, 1, 0, 1);
    const auto pieces = Operator_cut::local()->execute(false, parcel, cutter, nullptr, nullptr);
    for (int side = 0; side < 2; ++side) {
        const auto piece = pieces->next();
        EXPECT_FALSE(piece->has_attribute(Semantics::M));
        const Multi_path& ring = as_paths(piece);
        for (std::int64_t i = 0; i < ring.get_point_count(); ++i)
            EXPECT_EQ(ring.get_xyz(i).z, ring.get_xy(i) == Point_2D(5, 5) ? 7 : 0);
    }
}

TEST(Editing, sketches_without_heights_get_those_of_the_polygons) {
    const auto parcel = std::make_shared<Polygon>(paths<Polygon>({square(0, 10)}));
    for (int i = 0; i < 4; ++i)
        parcel->set_attribute(Semantics::Z, i, 0, 100);
    const auto over = [](const std::shared_ptr<Geometry>& geometry) {
        return std::make_shared<Simple_geometry_cursor>(geometry);
    };
    const auto sketch =
        std::make_shared<Polyline>(line({{5, -1}, {5, 5}, {11, 5}, {11, 11}, {5, 11}, {5, 9}}));
    const std::shared_ptr<Geometry_cursor> results[] = {
        Operator_cut::local()->execute(false, *parcel, *sketch, nullptr, nullptr),
        Operator_auto_complete::local()->execute(over(parcel), over(sketch), nullptr, nullptr)};
    for (const auto& pieces : results) {
        int count = 0;
        while (const auto piece = pieces->next()) {
            const Multi_path& rings = as_paths(piece);
            for (std::int64_t i = 0; i < rings.get_point_count(); ++i, ++count)
                EXPECT_NEAR(rings.get_xyz(i).z, 100, 1e-9);
        }
        EXPECT_GT(count, 4);
    }
}

TEST(Operator_extend, reaches_the_nearest_line_from_free_ends) {
    Polyline lines = paths({{{0, 0}, {2, 0}}, {{0, 1}, {2, 1}}, {{2, 1}, {2, 3}}});
    lines.set_attribute(Semantics::Z, 1, 0, 10);
    const Polyline walls = paths({{{9, -5}, {9, 5}}, {{4, -5}, {4, 5}}, {{-2, -5}, {-2, 0}}});
    const auto extend = [&](int flags) {
        return Operator_extend::local()->execute(lines, walls, nullptr, flags, nullptr);
    };

    const auto added = extend(0);
    EXPECT_EQ(as_paths(added).get_coordinates_2D(),
              Points({{-2, 0}, {0, 0}, {2, 0}, {4, 0}, {0, 1}, {2, 1}, {2, 1}, {2, 3}}));
    EXPECT_EQ(as_paths(added).get_xyz(0).z, -10);
    EXPECT_EQ(as_paths(added).get_xyz(3).z, 20);

    const auto moved = extend(Operator_extend::move_end_vertex |
                              Operator_extend::copy_end_attributes | Operator_extend::skip_start);
    EXPECT_EQ(as_paths(moved).get_xy(1), Point_2D(4, 0));
    EXPECT_EQ(as_paths(moved).get_xyz(1).z, 10);
    EXPECT_FALSE(Operator_extend::local()->execute(static_cast<Polyline&>(*added), walls, nullptr,
                                                   0, nullptr));
}

TEST(Operator_reshape, keeps_the_direction_and_heights_of_a_line) {
    Polyline road = line({{0, 0}, {10, 0}});
    road.set_attribute(Semantics::Z, 1, 0, 100);
    const auto reshape = [&](const Multi_path& target, const Points& sketch) {
        return Operator_reshape::local()->execute(target, line(sketch), nullptr, nullptr);
    };
    const auto detour = reshape(road, {{8, -1}, {8, 2}, {2, 2}, {2, -1}});
    EXPECT_EQ(as_paths(detour).get_coordinates_2D(),
              Points({{0, 0}, {2, 0}, {2, 2}, {8, 2}, {8, 0}, {10, 0}}));
    EXPECT_NEAR(as_paths(detour).get_xyz(2).z, 32, 1e-9);
    EXPECT_FALSE(reshape(road, {{5, -1}, {5, 0}, {6, 1}}));

    const auto joined = reshape(paths({{{0, 0}, {9, 0}}, {{0, 4}, {9, 4}}}), {{5, 5}, {5, -1}});
    EXPECT_EQ(as_paths(joined).get_coordinates_2D(), Points({{0, 0}, {5, 0}, {5, 4}, {9, 4}}));
}

TEST(Operator_reshape, leaves_a_curve_alone_whose_control_points_alone_come_near) {
    Polyline road = line({{0, 0}, {10, 0}});
    road.add_segment(Cubic_bezier({10, 0}, {6, 9}, {20, 9}, {20, 0}), false);
    const auto detour = Operator_reshape::local()->execute(
        road, line({{2, -1}, {2, 2}, {8, 2}, {8, -1}}), nullptr, nullptr);
    ASSERT_TRUE(detour);
    EXPECT_TRUE(as_paths(detour).has_non_linear_segments());
    EXPECT_NEAR(detour->calculate_length_2D(), road.calculate_length_2D() + 4, 1e-9);
}

TEST(Operator_reshape, keeps_the_larger_side_of_a_ring) {
    const auto parcels = paths<Polygon>({square(-4, -2), square(0, 10)});
    const std::pair<Points, double> cases[] = {
        {{{3, -1}, {3, 11}}, 70},
        {{{3, 11}, {3, -1}}, 70},
        {{{9, 2}, {12, 2}, {12, 4}, {9, 4}}, 104},
        {{{-3, -3}, {-3, 3}, {11, 3}}, 70}, // starts in the other ring
    };
    for (const auto& [sketch, area] : cases) {
        const auto result =
            Operator_reshape::local()->execute(parcels, line(sketch), nullptr, nullptr);
        ASSERT_TRUE(result);
        EXPECT_DOUBLE_EQ(result->calculate_area_2D(), area + 4);
    }
}

TEST(Operator_auto_complete, fills_the_gap_that_two_lines_close_against_polygons) {
    const auto over = [](auto... geometries) {
        return std::make_shared<Simple_geometry_cursor>(
            Simple_geometry_cursor::List{std::shared_ptr(geometries.clone())...});
    };
    const auto cursor = Operator_auto_complete::local()->execute(
        over(paths<Polygon>({square(0, 10)}), paths<Polygon>({square(1, 3)})),
        over(line({{5, 2}, {15, 2}}), Point(1, 1), line({{14, 0}, {14, 5}, {5, 5}})), nullptr,
        nullptr);
    EXPECT_THAT(areas(cursor), ElementsAre(12));
}

} // namespace

} // namespace Vorl_runtimecore::Geometry
