/*
 * Checks projecting and folding on shapes for which the answer is known by other means: areas and
 * distances from GeographicLib, round trips, and figures worked out by hand. The `Projecting`
 * tests send shapes through the operator, mostly where maps are awkward, at poles, seams, outlines
 * and the antimeridian. The `Folding` tests cut shapes at the edge of a 360° world, put the parts
 * together again and read paths across the date line. Small helpers build the lines and boxes and
 * wrap the operator, so the tests share no state and may run in any order.
 */
#include "core/geometry/base/geometry_cursors.h"
#include "core/geometry/curves/elliptic_arc.h"
#include "core/geometry/model/envelope.h"
#include "core/geometry/model/multi_point.h"
#include "core/geometry/model/point.h"
#include "core/geometry/model/polygon.h"
#include "core/geometry/model/polyline.h"
#include "core/geometry/operators/operator_densify.h"
#include "core/geometry/projecting/operator_project.h"
#include "core/geometry/projecting/projection_utils.h"
#include "core/geometry/projecting/projector.h"
#include "core/geometry/references/tests/support.h"

#include <GeographicLib/Geodesic.hpp>
#include <GeographicLib/PolygonArea.hpp>
#include <GeographicLib/Rhumb.hpp>
#include <GeographicLib/UTMUPS.hpp>

#include <latch>
#include <map>
#include <numbers>
#include <random>
#include <thread>

namespace Vorl_runtimecore::Geometry::Reference_tests {
namespace {

using Pointer = std::shared_ptr<Geometry>;
using Points = std::vector<Point_2D>;

Pointer project(const Pointer& geometry, int input, int output) {
    return Operator_project::local()->execute(geometry, between(input, output), nullptr);
}

// Throws if the result is of a kind without paths, so a test cannot go on with a wrong type.
const Multi_path& paths_of(const Pointer& geometry) {
    return dynamic_cast<const Multi_path&>(*geometry);
}

Pointer line(const Points& points) {
    const auto polyline = std::make_shared<Polyline>();
    polyline->add_path(points);
    return polyline;
}

// Outer rings, then holes, with vertices `step` apart.
Pointer boxes(const std::vector<Envelope_2D>& outer, const std::vector<Envelope_2D>& holes,
              double step) {
    // The flag of `add_envelope` reverses a box, which makes it a hole. The `step` is in the unit
    // of the coordinates; one longer than the sides, such as 400 for a box of 360°, leaves just
    // the corners.
    const auto polygon = std::make_shared<Polygon>();
    for (const Envelope_2D& box : outer)
        polygon->add_envelope(box, false);
    for (const Envelope_2D& box : holes)
        polygon->add_envelope(box, true);
    return Operator_densify_by_length::local()->execute(polygon, step, nullptr);
}

// Of a polygon in degrees on WGS 84.
double geodesic_area(const Pointer& polygon) {
    double total = 0;
    for (std::int64_t ring = 0; ring < paths_of(polygon).get_path_count(); ++ring) {
        GeographicLib::PolygonArea outline(GeographicLib::Geodesic::WGS84());
        // Latitude comes first here. Rounding can push a vertex at the pole slightly past 90, for
        // which GeographicLib would give NaN, hence the clamp.
        for (const Point_2D point : paths_of(polygon).get_path_points(ring))
            outline.AddPoint(std::clamp(point.y, -90.0, 90.0), point.x);
        double length, area;
        // The two flags make clockwise rings count as positive and the others as negative, so
        // holes subtract themselves from the total.
        outline.Compute(true, true, length, area);
        total += area;
    }
    return total;
}

// On WGS 84, in metres.
std::shared_ptr<Spatial_reference> map_of(const std::string& projection,
                                          const std::map<std::string, double>& parameters) {
    std::string text = R"(PROJCS["Map",)" + sr(4326)->get_text() + R"(,PROJECTION[")" + projection +
                       R"("],PARAMETER["False_Easting",0],PARAMETER["False_Northing",0],)";
    // Each parameter brings its own trailing comma, so the list may be empty and the unit can
    // follow directly.
    for (const auto& [name, value] : parameters)
        text += R"(PARAMETER[")" + name + R"(",)" + std::to_string(value) + "],";
    return Spatial_reference::create(text + R"(UNIT["Meter",1]])");
}

// For systems that have no code, such as those from `map_of`.
Pointer project(const Pointer& geometry, const std::shared_ptr<Spatial_reference>& input,
                const std::shared_ptr<Spatial_reference>& output) {
    return Operator_project::local()->execute(
        geometry, Projection_transformation::create(input, output), nullptr);
}

} // namespace

TEST(Projecting, polygons_keep_their_area_there_and_back) {
    // Both the box and its hole reach over 180°, so the cut goes through both. In the next shape
    // the hole lies wholly beyond 180° and another ring wholly before it, so each hole must find
    // its ring again.
    const Pointer across = boxes({{170, 60, 192, 70}}, {{178, 62, 183, 64}}, 0.1);
    const Pointer far_hole =
        boxes({{170, 60, 192, 70}, {160, 60, 165, 65}}, {{185, 62, 188, 64}}, 0.1);
    // The cap and the belt span all longitudes. Their sides at ±180° are no borders on the globe
    // and must vanish on a polar map, then reappear on the way back.
    const Pointer cap = boxes({{-180, 75, 180, 90}}, {{20, 80, 40, 85}}, 0.1);
    const Pointer belt = boxes({{-180, 75, 180, 80}}, {}, 0.1);
    const Pointer southern_cap = boxes({{-180, -90, 180, -70}}, {{170, -80, 175, -75}}, 0.1);
    const struct {
        const char* name;
        Pointer polygon;
        std::vector<int> systems; // Mercators, UTM zones, polar stereographic and azimuthal
    } cases[] = {{"across", across, {3857, 3395, 3832, 32660, 32601, 3413, 3995, 3571, 3338}},
                 {"far hole", far_hole, {3857, 3832, 32660, 3413}},
                 {"cap", cap, {3413, 3995, 32661, 3571}},
                 {"belt", belt, {3857, 3832, 3413, 3995}},
                 {"southern cap", southern_cap, {3031, 32761}}};
    for (const auto& [name, polygon, systems] : cases) {
        for (const int wkid : systems) {
            SCOPED_TRACE(name + (" in " + std::to_string(wkid)));
            const Pointer there = project(polygon, 4326, wkid);
            const Pointer back = project(there, wkid, 4326);
            EXPECT_GT(there->calculate_area_2D(), 0);
            // The area on the ellipsoid must survive both ways to one part in 100,000, which shows
            // lost pieces and lost holes.
            EXPECT_NEAR(geodesic_area(back) / geodesic_area(polygon), 1, 1e-5);
            // A hole on the wrong side, or an edge across the map, shows only in the plane.
            EXPECT_NEAR(back->calculate_area_2D() / polygon->calculate_area_2D(), 1, 1e-4);
            // The input goes up to 192°, but the result has to be folded into the world from -180
            // to 180.
            EXPECT_TRUE(sr(4326)->get_pannable_extent().contains(back->get_envelope_2D()));
        }
    }
}

TEST(Projecting, a_ring_around_the_pole_is_closed_over_it) {
    const Pointer square = boxes({{-1e6, -1e6, 1e6, 1e6}}, {}, 1e4);
    // The corners are 1414 km from the pole, about 13° of latitude, hence 77. The top at 90 and
    // the full width appear only if the ring is closed over the pole.
    const Envelope_2D box = project(square, 3413, 4326)->get_envelope_2D();
    EXPECT_TRUE(box.equals({-180, 77, 180, 90}, 0.1)) << box;
    // These polar maps have other central meridians, so the square arrives turned. Back in its own
    // system it must again measure 2000 km by 2000 km, which is 4e12.
    for (const int wkid : {3995, 3571}) {
        const Pointer back = project(project(square, 3413, wkid), wkid, 3413);
        EXPECT_NEAR(back->calculate_area_2D() / 4e12, 1, 1e-6) << wkid;
    }
}

TEST(Projecting, a_sector_with_its_corner_at_the_pole_reaches_it_along_both_meridians) {
    // The sectors include one across 180°, one wider than that with its middle there, and one of
    // three quarters of a turn, for which the short way between its meridians would be wrong.
    for (const auto& [west, east] :
         {std::pair(30, 60), {-90, 0}, {170, 190}, {100, 260}, {0, 270}}) {
        for (const int side : {1, -1}) { // polar maps of either hemisphere
            const auto sector = std::make_shared<Polygon>();
            const int map = side > 0 ? 3995 : 3031;
            Points points{{0, 0}, {0, 0}}; // as a map shows an edge along the pole
            for (int x = west; x <= east; ++x) {
                // `remainder` brings longitudes beyond 180 back, 190 to -170. The outer edge lies
                // on the 70th parallel of the hemisphere in question.
                const auto edge = std::make_shared<Point>(std::remainder(x, 360), side * 70);
                points.push_back(static_cast<Point&>(*project(edge, 4326, map)).get_xy());
            }
            sector->add_path(points);
            // Counting eastward goes round the pole in opposite senses on the two polar maps, so
            // the ring is turned where needed to be an outer one.
            if (sector->calculate_area_2D() < 0)
                sector->reverse_all_paths();
            // From 70° to the pole it is 20°, so the sector from 30 to 60 measures 600 square
            // degrees. It does so only as a full rectangle; with a single vertex at the pole it
            // would taper and lose area.
            EXPECT_NEAR(project(sector, map, 4326)->calculate_area_2D(), 20 * (east - west), 1e-6)
                << west << ' ' << side;
        }
    }
}

// Its outline passes the pole on either side, and meets it but for rounding; the map's seam at 180°
// runs through some of the corners.
TEST(Projecting, an_area_beside_a_pole_keeps_its_size) {
    constexpr double size = 1e6;
    for (const int map : {3031, 3413}) {
        // How far the long side stays from the pole, in metres: 10 km past it, right through it,
        // off by about as much as rounding does to coordinates of 1e6, and 10 km short of it.
        for (const double gap : {-1e4, 0.0, 1e-9, 1e4}) {
            for (const int turn : {0, 17, 90, 180, 270}) {
                const double cosine = std::cos(turn * std::numbers::pi / 180);
                const double sine = std::sin(turn * std::numbers::pi / 180);
                const auto outline = std::make_shared<Polygon>();
                // Clockwise, starting at the side next to the pole, so the area is positive.
                // Turning the corners about the pole afterwards changes neither the gap nor the
                // size.
                Points corners{{gap, -size}, {gap, size}, {size, size}, {size, -size}};
                for (Point_2D& at : corners)
                    at = {cosine * at.x - sine * at.y, sine * at.x + cosine * at.y};
                outline->add_path(corners);
                // Steps of 20 km, so the straight sides are followed closely in degrees, where
                // they are curves.
                const Pointer area =
                    Operator_densify_by_length::local()->execute(outline, size / 50, nullptr);
                const Pointer back = project(project(area, map, 4326), 4326, map);
                // One percent allows for the bending of edges, yet a side that goes the wrong way
                // around the pole would be far beyond it.
                EXPECT_NEAR(back->calculate_area_2D() / area->calculate_area_2D(), 1, 0.01)
                    << map << ", " << gap << " m, turned by " << turn;
            }
        }
    }
}

TEST(Projecting, a_zone_around_a_pole_keeps_its_hole) {
    const Envelope_2D outside{-3e6, -3e6, 3e6, 3e6};
    // The centres are up to 500 km from the pole and the hole reaches 1000 km to each side, so the
    // pole is always inside the hole and both rings go around it.
    for (const int map : {3031, 3995})
        for (const Point_2D center : Points{{0, 0}, {3e5, 0}, {-3e5, -4e5}}) {
            const Envelope_2D inside{center.x - 1e6, center.y - 1e6, center.x + 1e6,
                                     center.y + 1e6};
            const auto area = [&](const Pointer& polygon) {
                return geodesic_area(project(polygon, map, 4326));
            };
            const double zone = area(boxes({outside}, {inside}, 1e5));
            // Zone, full square and hole are projected separately. The zone must be the difference
            // of the other two, which fails if the hole is dropped or closed over the pole the
            // wrong way.
            EXPECT_NEAR(zone, area(boxes({outside}, {}, 1e5)) - area(boxes({inside}, {}, 1e5)),
                        zone * 1e-6)
                << map << " " << center;
        }
}

TEST(Projecting, a_line_along_the_seam_of_a_map_is_kept) {
    // Each longitude lies opposite the central meridian of its map: 3832 is centred on 150, so its
    // seam is at -30, and 5070 on -96, so it is at 84. 540 is 180 plus one turn.
    const std::pair<int, double> seams[] = {{3857, 180}, {3857, -180}, {3857, 540},
                                            {3832, -30}, {54009, 180}, {5070, 84}};
    for (const auto& [wkid, x] : seams) {
        const Pointer back = project(project(line({{x, -60}, {x, 60}}), 4326, wkid), wkid, 4326);
        // From -60 to 60 it is 120° of latitude. A line on the seam belongs to both edges of the
        // map and must come back once, neither dropped nor doubled.
        EXPECT_NEAR(back->calculate_length_2D(), 120, 1e-3) << wkid << ' ' << x;
    }
    // The second value is a hair beyond the edge, as rounded coordinates often are, and must be
    // treated like the first. 1000 km northward from the equator are nearly 9°.
    for (const double x : {20037508.342789244, -20037508.3428})
        EXPECT_GT(project(line({{x, 0}, {x, 1e6}}), 3857, 4326)->calculate_length_2D(), 8.9) << x;
}

// The half widths are those of Web Mercator and of the global EASE-Grid 2.0.
TEST(Projecting, a_cut_at_the_edge_of_a_map_leaves_no_gap_and_can_be_undone) {
    // All three cross 180° and are 0.002° wide. The line is given in both directions, as the order
    // of its parts must not matter.
    const Pointer shapes[] = {boxes({{179.999, -16.79, 180.001, -16.789}}, {}, 1),
                              line({{179.999, -16.79}, {180.001, -16.789}}),
                              line({{180.001, -16.789}, {179.999, -16.79}})};
    for (const auto& [map, half] : {std::pair{3857, 20037508.3428},
                                    {3395, 20037508.3428},
                                    {4087, 20037508.3428},
                                    {6933, 17367530.4452}}) {
        for (const Pointer& shape : shapes) {
            const Pointer cut = project(shape, 4326, map);
            // One part ends at the right edge and the other begins at the left one. Both must
            // reach the edge itself to within a millimetre, else a gap would open at the seam.
            EXPECT_EQ(paths_of(cut).get_path_count(), 2) << map;
            EXPECT_NEAR(cut->get_envelope_2D().xmin, -half, 1e-3) << map;
            EXPECT_NEAR(cut->get_envelope_2D().xmax, half, 1e-3) << map;
            const Pointer whole = Projection_utils::rejoin_at_edge(cut, sr(map));
            EXPECT_EQ(paths_of(whole).get_path_count(), 1) << map;
            // Joined again, the shape is as wide as it was, 0.002° of the half width for 180°:
            // about 222.6 m on 3857.
            EXPECT_NEAR(whole->get_envelope_2D().get_width(), half * 0.002 / 180, 1e-3) << map;
        }
    }
    // The ring measures 4 square degrees and its hole 1, which leaves 3 after folding and
    // rejoining. The step of 9 is longer than any side and adds no vertices.
    const Pointer ring = boxes({{179, 0, 181, 2}}, {{179.5, 0.5, 180.5, 1.5}}, 9);
    const Pointer halves = Operator_project::local()->fold_into_360_range(ring, sr(4326));
    const Pointer whole = Projection_utils::rejoin_at_edge(halves, sr(4326));
    EXPECT_NEAR(whole->get_envelope_2D().get_width(), 2, 1e-9);
    EXPECT_NEAR(whole->calculate_area_2D(), 3, 1e-9);
    // Both pieces touch the edge, but one between 0° and 1° and the other between 2° and 3°. They
    // have no stretch in common, so the very same object is returned.
    const Pointer apart = boxes({{-180, 0, -179, 1}, {179, 2, 180, 3}}, {}, 1);
    EXPECT_EQ(Projection_utils::rejoin_at_edge(apart, sr(4326)), apart);
}

// Else the cut is a border there, which a fence would follow.
TEST(Projecting, a_cut_is_joined_where_the_map_goes_on_across_it) {
    struct Case {
        int from, to;
        double cut_at, latitude;
    };
    // The target maps show the meridian `cut_at` in their inside. The 135 of 3413 is the one
    // opposite its central meridian, -45.
    for (const auto& [from, to, cut_at, latitude] : {Case{4326, 32601, 180, 52},
                                                     {3857, 32601, 180, 52},
                                                     {4720, 3460, 180, -17},
                                                     {4326, 3460, 180, -17},
                                                     {4326, 3832, 180, 52},
                                                     {4326, 32661, 180, 85},
                                                     {4269, 32661, 180, 85},
                                                     {3857, 3413, 180, 75},
                                                     {3857, 3413, 135, 75},
                                                     {4267, 3413, 135, 75},
                                                     {4326, 3031, 180, -75},
                                                     {4326, 5936, 180, 70}}) {
        SCOPED_TRACE(testing::Message() << from << " to " << to << " at " << cut_at);
        // A plot 0.02° wide with a hole, both around `middle`. It is folded first, which splits it
        // at 180°, then taken into `from` and only from there into `to`.
        const auto plot_at = [&](double middle) {
            const Pointer plot = boxes(
                {{middle - 0.01, latitude, middle + 0.01, latitude + 0.01}},
                {{middle - 0.005, latitude + 0.003, middle + 0.005, latitude + 0.006}}, 0.005);
            const Pointer cut = Operator_project::local()->fold_into_360_range(plot, sr(4326));
            return project(project(cut, 4326, from), from, to);
        };
        // The same plot half a degree to the west serves as the measure, since it does not touch
        // the meridian and the map's scale hardly differs there.
        const Pointer joined = plot_at(cut_at), other = plot_at(cut_at - 0.5);
        // One outer ring and one hole. Parts left unjoined would raise the count, and a border
        // left along the cut would show in the length, though hardly in the area.
        EXPECT_EQ(paths_of(joined).get_path_count(), 2);
        EXPECT_NEAR(joined->calculate_length_2D() / other->calculate_length_2D(), 1, 1e-3);
        EXPECT_NEAR(joined->calculate_area_2D() / other->calculate_area_2D(), 1, 1e-3);
    }
}

TEST(Projecting, a_box_around_the_globe_keeps_its_area_where_parallels_bend) {
    for (const int wkid : {3413, 5070}) {
        for (const Envelope_2D box : {Envelope_2D{-180, 60, 180, 90}, {-180, 20, 180, 60}}) {
            // A step of 400 leaves the box with its four corners, a step of 1 gives it a vertex
            // per degree. Both must cover the same area, so the operator has to follow the bent
            // parallels by itself.
            EXPECT_NEAR(project(boxes({box}, {}, 400), 4326, wkid)->calculate_area_2D() /
                            project(boxes({box}, {}, 1), 4326, wkid)->calculate_area_2D(),
                        1, 1e-3)
                << wkid << ' ' << box.ymin;
        }
    }
}

// The tower in Amersfoort, as the Dutch cadastre gives it in both systems.
TEST(Projecting, the_usual_datum_shift_finds_the_origin_of_the_Dutch_grid) {
    const Pointer tower = project(std::make_shared<Point>(5.38720621, 52.15517440), 4326, 28992);
    // The envelope of a point has no size, so its centre is the point. The result has to be within
    // a metre of the official coordinates.
    EXPECT_LT(Point_2D::distance(tower->get_envelope_2D().get_center(), {155'000, 463'000}), 1);
}

TEST(Projecting, points_on_the_curved_outline_of_a_map_come_back) {
    for (double latitude = -79.9; latitude < 80; latitude += 3.3) {
        const auto rim = project(std::make_shared<Point>(180, latitude), 4326, 54009);
        const Point_2D back = project(rim, 54009, 4326)->get_envelope_2D().get_center();
        // The rim at 180° is also the rim at -180°, and either answer is right, so only the amount
        // of the longitude counts.
        EXPECT_LT(Point_2D::distance({std::abs(back.x), back.y}, {180, latitude}), 1e-7)
            << latitude;
        // The map is centred on its origin, so the factor moves the point straight outwards, by at
        // most some 1.8 km. There is no place on the globe there, and the result is empty.
        const Point_2D beyond = 1.0001 * rim->get_envelope_2D().get_center();
        EXPECT_TRUE(project(std::make_shared<Point>(beyond), 54009, 4326)->is_empty()) << latitude;
    }
}

TEST(Projecting, a_view_of_the_globe_shows_each_piece_once) {
    const auto globe = Spatial_reference::create(
        R"(PROJCS["Globe",)" + sr(4326)->get_text() +
        R"(,PROJECTION["Orthographic"],PARAMETER["False_Easting",0],PARAMETER["False_Northing",0],
        PARAMETER["Longitude_Of_Center",-75],PARAMETER["Latitude_Of_Center",40],UNIT["Meter",1]])");
    // The way to the map drops what is on the far side. The way back gives degrees again, so the
    // measured area is that of the visible part alone.
    const auto visible_area = [&](const Pointer& polygon) {
        const auto& projecting = *Operator_project::local();
        const Pointer seen = projecting.execute(polygon, globe->get_GCS_to_SR_transform(), nullptr);
        return geodesic_area(projecting.execute(seen, globe->get_SR_to_GCS_transform(), nullptr));
    };
    // Beyond the pole, opposite the centre at 40° N, the horizon lies at 50° N. A sector from 60°
    // up is therefore in full view, though its longitudes are those of the far side.
    const Pointer sector = boxes({{70, 60, 110, 90}}, {}, 0.5);
    EXPECT_NEAR(visible_area(sector) / geodesic_area(sector), 1, 1e-3);
    const Pointer at_the_rim = boxes({{30, 30, 70, 60}}, {}, 0.5);
    // This box is crossed by the horizon, so only a range is asked for, 0.45 to 0.95 of the whole:
    // neither all nor nothing, and not twice.
    EXPECT_NEAR(visible_area(at_the_rim) / geodesic_area(at_the_rim), 0.7, 0.25);
}

TEST(Projecting, the_whole_world_fills_each_kind_of_map) {
    const Pointer world = std::make_shared<Envelope>(-180, -90, 180, 90);
    // World maps, single zones, polar maps and national grids: each must be filled up to 2 percent
    // of its width, whether it shows the whole globe or a part.
    for (const int wkid : {3857, 3832, 32633, 3413, 3031, 3571, 5070, 2154, 27700, 2056}) {
        const Envelope_2D domain = sr(wkid)->get_full_world_extent();
        const Envelope_2D box = project(world, 4326, wkid)->get_envelope_2D();
        EXPECT_TRUE(box.equals(domain, 0.02 * domain.get_width())) << wkid << box << domain;
    }
    for (const int wkid : {3857, 3832}) {
        const Pointer map = std::make_shared<Envelope>(sr(wkid)->get_full_world_extent());
        const Envelope_2D box = project(map, wkid, 4326)->get_envelope_2D();
        // A Mercator map would need endless height for the poles, so the full extents of these two
        // end at 89° on both sides.
        EXPECT_TRUE(box.equals({-180, -89, 180, 89}, 1e-6)) << wkid << box;
    }
}

TEST(Projecting, a_whole_map_and_its_tiles_cover_the_globe_once) {
    // The latitude of origin chooses the pole in the middle of the star; 90 is the north pole.
    const auto star = [](double latitude) {
        return map_of("Berghaus_Star", {{"Central_Meridian", -16},
                                        {"Latitude_Of_Origin", latitude},
                                        {"XY_Plane_Rotation", 0}});
    };
    const std::shared_ptr<Spatial_reference> maps[] = {
        map_of("Aitoff", {{"Central_Meridian", 30}}),
        map_of("Hammer_Aitoff", {{"Central_Meridian", -100}}),
        map_of("Robinson", {{"Central_Meridian", 150}}),
        map_of("Cube", {{"Central_Meridian", 0}, {"Option", 1}}),
        map_of("Cube", {{"Central_Meridian", -100}, {"Option", 6}}),
        map_of("Lambert_Azimuthal_Equal_Area",
               {{"Central_Meridian", 20}, {"Latitude_Of_Origin", 90}}),
        star(90),
        star(0)};
    for (const auto& map : maps) {
        SCOPED_TRACE(map->get_text());
        // Widened past the outline on all sides, so the tiles also cover empty plane and the
        // outline itself must do the cutting.
        Envelope_2D all = map->get_full_world_extent();
        all.inflate(1e5, 2e5);
        // One tile, then 4, then 25. The more there are, the more of them have a pole, an edge of
        // the map or an interruption on their border or inside.
        for (const int count : {1, 2, 5}) {
            const Point_2D size{all.get_width() / count, all.get_height() / count};
            double area = 0;
            for (int i = 0; i < count * count; ++i) {
                // The remainder gives the column and the quotient the row, counted from the lower
                // left: with 5 per side, tile 7 is in column 2 of row 1.
                const Point_2D low{all.xmin + i % count * size.x, all.ymin + i / count * size.y};
                const Pointer tile = boxes({Envelope_2D::from_corners(low, low + size)}, {}, 1e5);
                area += project(tile, map, sr(4326))->calculate_area_2D();
            }
            // The world measures 360 by 180 square degrees. A tile turned inside out or a piece
            // counted twice raises the sum, a lost one lowers it; half a percent is allowed.
            EXPECT_NEAR(area / (360 * 180), 1, 0.005) << count;
        }
        // With another datum and central meridian on the far side.
        for (const int wkid : {4230, 3832}) {
            // The step of 1e9 leaves one box with four corners, so all the detail of the outline
            // has to come from the projecting.
            const Pointer world = project(boxes({all}, {}, 1e9), map, sr(wkid));
            const Envelope_2D target = sr(wkid)->get_pannable_extent();
            EXPECT_NEAR(world->calculate_area_2D() / target.get_width() / target.get_height(), 1,
                        0.005)
                << wkid;
        }
    }
}

TEST(Projecting, a_polygon_cut_to_the_map_keeps_its_heights) {
    const auto map = map_of("Hammer_Aitoff", {{"Central_Meridian", 30}});
    const auto wedge = std::make_shared<Polygon>();
    // The tip is at the middle of the map and the other corners lie far outside its outline, so
    // cutting gives the wedge new vertices and must not lose the heights of the old one.
    wedge->start_path(Point_3D{0, 0, 7});
    wedge->line_to(Point_3D{3e7, 1e7, 7});
    wedge->line_to(Point_3D{3e7, -1e7, 7});
    const auto vertices = paths_of(project(wedge, map, sr(4326))).get_coordinates_3D();
    // The middle of this map is longitude 30 on the equator, so the tip is found again by that
    // place, whatever index it now has.
    const auto tip =
        std::ranges::find_if(vertices, [](Point_3D p) { return std::hypot(p.x - 30, p.y) < 1e-9; });
    // Without a match the iterator could not be read, so the test has to stop here.
    ASSERT_NE(tip, vertices.end());
    EXPECT_EQ(tip->z, 7);
}

TEST(Projecting, outer_rings_stay_clockwise_on_a_mirrored_map) {
    const Pointer bohemia = boxes({{13, 49, 16, 51}}, {{14, 49.5, 15, 50}}, 0.1);
    // On one of the two the axes count southward and westward. There the plain area would change
    // its sign if the rings were not put right.
    for (const int wkid : {2065, 5514}) { // southing and westing; easting and northing
        const Pointer there = project(bohemia, 4326, wkid);
        EXPECT_NEAR(there->calculate_area_2D() / geodesic_area(bohemia), 1, 1e-3) << wkid;
        // 3 by 2 degrees less the hole of 1 by 0.5 gives 5.5, positive if the outer ring is
        // clockwise again.
        EXPECT_NEAR(project(there, wkid, 4326)->calculate_area_2D(), 5.5, 1e-6) << wkid;
    }
}

TEST(Projecting, endless_envelopes_end_with_the_world) {
    // For the two larger values even the width of the box overflows to infinity, so its centre or
    // size cannot be relied on in the working.
    for (const double far : {positive_infinity, std::numeric_limits<double>::max(), 1e30}) {
        SCOPED_TRACE(far);
        const auto image = [](Envelope_2D box, int input, int output) {
            return project(std::make_shared<Envelope>(box), input, output)->get_envelope_2D();
        };
        const Envelope_2D plane{-far, -far, far, far};
        EXPECT_TRUE(image(plane, 4326, 3857).equals(sr(3857)->get_pannable_extent(), 2));
        EXPECT_TRUE(image(plane, 3857, 4326).equals({-180, -89, 180, 89}, 1e-6));
        // Only the sides that are too far are cut. Those at 0 stay where they are.
        EXPECT_TRUE(image({0, 0, far, far}, 3857, 4326).equals({0, 0, 180, 89}, 1e-6));
        // The finite sides must not suffer from the endless one: longitude 20 is at 2226389.8 m.
        EXPECT_NEAR(image({10, 0, 20, far}, 4326, 3857).xmax, 2226389.8, 0.1);
        EXPECT_TRUE(image(plane, 32633, 4326).contains(Envelope_2D{0, -80, 30, 80}));
        // A box that lies wholly at the far corner meets nothing of the world.
        EXPECT_TRUE(image({far, far, far, far}, 4326, 3857).is_empty());
    }
}

// References, transformations, horizons and the shape's own caches all come into being meanwhile.
TEST(Projecting, eight_threads_agree) {
    const Pointer shape = boxes({{-30, 20, 60, 88}}, {{10, 45, 12, 47}}, 2);
    constexpr int systems[] = {25832, 31467, 3035, 23030, 3575, 2056, 28992, 3034, 4230, 3395};
    // Each thread writes to a vector of its own, so the results need no lock. What is shared is
    // the shape and whatever the library keeps.
    std::array<std::vector<double>, 8> results;
    std::latch start(results.size());
    const auto work = [&](std::vector<double>& result) {
        // All threads wait for the last one, so that they ask for the same things for the first
        // time at the same moment.
        start.arrive_and_wait();
        for (const int wkid : systems) {
            const auto reference = sr(wkid);
            // A second reference made from the text of the first is a new object with the same
            // definition, so its own preparation runs under competition too.
            const auto by_text = Spatial_reference::create(reference->get_text());
            const Pointer there = project(shape, sr(4326), reference);
            result.push_back(project(there, by_text, sr(4326))->calculate_area_2D());
            result.push_back(project(there, reference, reference->get_GCS())->calculate_area_2D());
            result.push_back(reference->get_full_world_extent().get_width());
        }
    };
    {
        // The threads are joined at the end of this block, so the results are complete before they
        // are read below.
        std::vector<std::jthread> threads;
        for (std::vector<double>& result : results)
            threads.emplace_back(work, std::ref(result));
    }
    // Without this, eight threads that all fail alike and find no area would agree as well.
    EXPECT_GT(std::ranges::min(results[0]), 0);
    for (const std::vector<double>& result : results)
        EXPECT_EQ(result, results[0]);
}

TEST(Projecting, points_keep_their_attributes_and_order_unless_they_are_out_of_sight) {
    // The second point is much too far from zone 60, and the third has no place at all. Only the
    // first and the last can be projected.
    const Points input = {{178, 10}, {0, 10}, {quiet_nan, 0}, {-179, 50}};
    Points expected;
    for (const Point_2D point : {input[0], input[3]}) {
        int zone;
        bool north;
        Point_2D& xy = expected.emplace_back();
        // The zone is prescribed, since -179 would by itself belong to zone 1.
        GeographicLib::UTMUPS::Forward(point.y, point.x, zone, north, xy.x, xy.y, 60);
    }
    const auto way = between(4326, 32660);
    const auto near = [](Point_2D a, Point_2D b) { return Point_2D::distance(a, b) < 1e-3; };

    Points paired(4);
    // This variant keeps each point at its index and marks the failed ones with NaN. The returned
    // count tells how many succeeded.
    EXPECT_EQ(Projection_utils::transform_points_in_place(way, input.data(), 4, paired.data()), 2u);
    EXPECT_TRUE(near(paired[0], expected[0]) && paired[1].is_NAN() && paired[2].is_NAN() &&
                near(paired[3], expected[1]));

    Point_3D spatial[] = {{178, 10, 1}, {0, 10, 2}, {-179, 50, 3}};
    const auto multipoint = std::make_shared<Multi_point>();
    multipoint->add_points(spatial, 3);
    const auto result = std::dynamic_pointer_cast<Multi_point>(project(multipoint, 4326, 32660));
    // This one moves the good points together instead: the third comes to index 1, with its height
    // of 3, and what lies behind the returned count is not part of the result. The multipoint must
    // hold the same two points in the same order.
    ASSERT_EQ(Operator_project::local()->transform(way, spatial, 3, spatial), 2u);
    EXPECT_TRUE(near({spatial[1].x, spatial[1].y}, expected[1]));
    EXPECT_EQ(spatial[1].z, 3);
    EXPECT_EQ(result->get_coordinates_3D(), std::vector(spatial, spatial + 2));
    EXPECT_TRUE(project(std::make_shared<Point>(0, 10), 4326, 32660)->is_empty());

    // The first point is far outside the map and is dropped, so the second one takes its place.
    // `indices` tells where each remaining point stood in the input, here 1.
    Points back = {{1e9, 0}, expected[1]};
    std::size_t indices[2];
    ASSERT_EQ(Projector(way->get_inverse(), nullptr)
                  .project_array_2D(back.data(), 2, back.data(), indices),
              1u);
    EXPECT_EQ(indices[0], 1u);
    EXPECT_LT(Point_2D::distance(back[0], input[3]), 1e-8);
}

TEST(Projecting, without_clipping_a_wrapped_map_folds_back_into_the_world) {
    const double width = sr(3857)->get_pannable_extent().get_width();
    // From 270° to 360°, while the map ends at half its width, which is 180°. With the usual
    // clipping nothing remains.
    const Pointer beyond = line({{width * 0.75, 0}, {width, 0}});
    EXPECT_TRUE(project(beyond, 3857, 4326)->is_empty());

    // Unclipped, the longitudes are brought back by one turn: 270 becomes -90 and 360 becomes 0.
    const Projection_transformation::Extended_params params{.clip_input_to_horizon = false};
    const auto way = Projection_transformation::create_ex(sr(3857), sr(4326), nullptr, &params);
    EXPECT_TRUE(Operator_project::local()
                    ->execute(beyond, way, nullptr)
                    ->equals(*line({{-90, 0}, {0, 0}}), 1e-9));
}

TEST(Projecting, thin_shapes) {
    // An envelope without height, from 10° to 20° along the 50th parallel. Its image has to be
    // followed along the curve; the two ends alone would lie at equal northings and give no
    // height.
    const Envelope_2D parallel =
        project(std::make_shared<Envelope>(10, 50, 20, 50), 4326, 32633)->get_envelope_2D();
    EXPECT_GT(parallel.get_height(), 10'000); // the parallel sags
    const Envelope_2D spot =
        project(std::make_shared<Envelope>(15, 0, 15, 0), 4326, 32633)->get_envelope_2D();
    // Where the central meridian meets the equator the zone has its false origin. A box that is a
    // single point stays one.
    EXPECT_TRUE(spot.equals({500000, 0, 500000, 0}, 1e-6));

    // 1000 km long, 1 cm high and without vertices between its corners. About 1000 steps on each
    // long side give the 2002 vertices, so the thinness must not lead to finer steps.
    const Pointer strip = project(boxes({{0, 5e6, 1e6, 5e6 + 0.01}}, {}, 1e9), 32633, 4326);
    EXPECT_NEAR(paths_of(strip).get_point_count(), 2002, 4);
    // At 3 mm the two long sides are taken for one and nothing is left of the area.
    EXPECT_TRUE(project(boxes({{0, 5e6, 1e6, 5e6 + 0.003}}, {}, 1e9), 32633, 4326)->is_empty());
}

TEST(Projecting, curves_keep_their_shape) {
    const auto circle = std::make_shared<Polygon>();
    // Two half circles: the first from west to east by the north, the second back by the south.
    // Only the first one starts a path.
    for (const double side : {1, -1}) {
        const Point_2D center{5e5, 5e6}, east{1000 * side, 0}, north{0, 1000 * side};
        const Elliptic_arc half(center - east, center + east, center + north);
        circle->add_segment(half, side > 0);
    }
    const double area = std::abs(geodesic_area(project(circle, 32633, 4326)));
    // On the central meridian the zone shortens lengths by 0.9996, so the true area times its
    // square is that of a circle of 1 km on the map. Chords too coarse would make it smaller.
    EXPECT_NEAR(area * 0.9996 * 0.9996 / (std::numbers::pi * 1e6), 1, 1e-5);
}

TEST(Projecting, local_systems_only_scale) {
    // 9002 is the foot of 0.3048 m, so 10 and 20 become 3.048 and 6.096. The height of 30 is left
    // alone, as these systems say nothing about it.
    const auto feet = Spatial_reference::create_local(Unit::create(9002));
    const auto& projecting = *Operator_project::local();
    const Pointer point = std::make_shared<Point>(10, 20, 30);
    const auto to_metres =
        Projection_transformation::create(feet, Spatial_reference::create_local());
    const auto cursor =
        projecting.execute(std::make_shared<Simple_geometry_cursor>(point), to_metres, nullptr);
    EXPECT_TRUE(cursor->next()->equals(Point(3.048, 6.096, 30), 1e-12));
    // After its only geometry the cursor returns null.
    EXPECT_FALSE(cursor->next());

    // Both sides count in the same feet, so the point itself is returned and not a copy.
    EXPECT_EQ(projecting.execute(point, Projection_transformation::create(feet, sr(2222)), nullptr),
              point);
    // A local system has no place on the globe, so there is no way from it to degrees.
    EXPECT_THROW(
        projecting.execute(point, Projection_transformation::create(feet, sr(4326)), nullptr),
        Invalid_argument_exception);
}

// 18 m are 59.055 US survey feet of 1200/3937 m. EPSG:6360 has its heights in those, EPSG:5703 in
// metres, and EPSG:5715 counts depths.
TEST(Projecting, heights_change_their_unit_and_direction_and_count_in_metres_where_none_is_stated) {
    const auto feet = Spatial_reference::create(2913, 6360);
    const auto metres = Spatial_reference::create(2913, 5703);
    const auto depths = Spatial_reference::create(2913, 5715);
    // A system defined by text alone, with depths in feet of 0.3048 m: 18 m up are -18 / 0.3048 =
    // -59.05512.
    const auto foreign_depths = Spatial_reference::create(
        R"(COMPD_CS["river",)" + sr(2913)->get_text() + R"(,VERT_CS["river depth",VERT_DATUM[)" +
        R"("gauge",2005],UNIT["foot",0.3048],AXIS["Depth",DOWN]]])");
    // The last number is what a height of 18 becomes. Without a vertical system it counts as
    // metres upward, so from depths to 2913 alone it is -18, and from feet to 4326 it is 18 · 1200
    // / 3937 = 5.48641.
    const std::tuple<std::shared_ptr<Spatial_reference>, std::shared_ptr<Spatial_reference>, double>
        cases[] = {{sr(4326), depths, -18},
                   {depths, feet, -59.055},
                   {depths, depths, 18},
                   {depths, sr(2913), -18},
                   {metres, foreign_depths, -59.05512},
                   {sr(4326), feet, 59.055},
                   {sr(3857), feet, 59.055},
                   {feet, sr(4326), 5.48641},
                   {metres, feet, 59.055},
                   {sr(2913), feet, 59.055},
                   {feet, sr(2913), 5.48641},
                   {sr(4326), sr(2913), 18},
                   {sr(4269), feet, 59.055},
                   {feet, feet, 18}};
    for (const auto& [from, to, height] : cases) {
        Point_2D place{-122.6765, 45.5231};
        // The same place is first taken into the system from which the case starts, so that its
        // horizontal part is valid there.
        Operator_project::local()->transform(Projection_transformation::create(sr(4326), from),
                                             &place, 1, &place);
        const auto walk = std::make_shared<Polyline>();
        walk->start_path(Point(place.x, place.y, 18));
        // A vertex without a height must neither get one nor spoil the interval of the others.
        walk->line_to(Point(place.x, place.y + 0.01, quiet_nan));
        const Pointer points[] = {std::make_shared<Point>(place.x, place.y, 18), walk};
        for (const Pointer& shape : points) {
            const Pointer moved = project(shape, from, to);
            EXPECT_NEAR(moved->query_interval(Semantics::Z, 0).vmin, height, 1e-5);
            // The input must not be altered, as its owner may go on using it.
            EXPECT_EQ(shape->query_interval(Semantics::Z, 0).vmin, 18);
            if (from->equal_horizontal(*to)) {
                // If only the heights differ, the horizontal coordinates must come through
                // untouched, compared to the bit.
                EXPECT_EQ(moved->get_envelope_2D(), shape->get_envelope_2D());
            }
            EXPECT_FALSE(moved->get_envelope_2D().is_empty());
        }
    }
}

TEST(Projecting, convergence_is_that_of_GeographicLib) {
    int zone;
    bool north;
    Point_2D xy;
    double degrees, scale;
    GeographicLib::UTMUPS::Forward(60, 17.5, zone, north, xy.x, xy.y, degrees, scale);
    // GeographicLib gives degrees and the opposite sign, so both are converted before the
    // comparison.
    EXPECT_NEAR(sr(32633)->convergence_angle(xy), -degrees * std::numbers::pi / 180, 1e-6);
    EXPECT_TRUE(std::isnan(sr(32633)->convergence_angle({1e9, 0})));
    // All meridians meet at the pole and no direction is north, so 0 is the agreed answer. Half a
    // metre beside it the angle is a full quarter turn.
    EXPECT_EQ(sr(3995)->convergence_angle({0, 0}), 0); // the pole
    EXPECT_NEAR(sr(3995)->convergence_angle({0.5, 0}), -std::numbers::pi / 2, 1e-6);
}

TEST(Projecting, vertices_go_one_for_one_only_inside_a_pannable_world) {
    // Gives the number of vertices taken over. 0 means that the method declined, and the caller
    // has to go the long way with clipping.
    const auto unproject = [](int wkid, const Points& points) {
        Polyline result;
        Projection_utils::project_multi_path_vertices_PCS_to_GCS(
            sr(wkid)->get_SR_to_GCS_transform(), paths_of(line(points)), result, nullptr);
        return result.get_point_count();
    };
    EXPECT_EQ(unproject(3857, {{0, 0}, {1e7, 1e6}}), 2);
    // 3e7 is beyond the edge at about 2e7. Declining applies to the whole path, so the good first
    // vertex is not kept either.
    EXPECT_EQ(unproject(3857, {{0, 0}, {3e7, 1e6}}), 0);
    EXPECT_EQ(unproject(3832, {{0, 0}, {1e7, 1e6}}), 0); // across the antimeridian
    // A single zone does not repeat itself around the globe, so it is declined even for points
    // well inside.
    EXPECT_EQ(unproject(32633, {{0, 0}, {1e5, 1e6}}), 0);
}

TEST(Folding, keeps_lengths_and_ends_for_any_span) {
    const auto fold = [](const Pointer& geometry) {
        return Operator_project::local()->fold_into_360_range(geometry, sr(4326));
    };
    // From a single crossing up to more than 340 turns, for which the line falls into that many
    // parts and one more.
    for (const double end : {190.0, 700.0, 3777.0, 123456.0}) {
        const Pointer original = line({{170, 0}, {end, 50}});
        const Pointer folded = fold(original);
        EXPECT_NEAR(folded->calculate_length_2D(), original->calculate_length_2D(), 1e-6);
        EXPECT_TRUE(sr(4326)->get_pannable_extent().contains(folded->get_envelope_2D()));
    }
    // More than one turn wide, so all longitudes are covered, and cut at the pole: 360 by 10
    // degrees.
    EXPECT_DOUBLE_EQ(fold(std::make_shared<Envelope>(-1000, 80, 2000, 95))->calculate_area_2D(),
                     3600);
    // The two edges are the same meridian, and for a single point the left one is chosen.
    EXPECT_TRUE(fold(std::make_shared<Point>(180, 5))->equals(Point(-180, 5)));

    const Pointer beyond = line({{200, 0}, {210, 0}});
    EXPECT_TRUE(fold(beyond)->equals(*line({{-160, 0}, {-150, 0}})));
    // Folding makes a new geometry; the line that was given keeps its coordinates.
    EXPECT_EQ(beyond->get_envelope_2D().xmin, 200);

    // At 1e20 neighbouring doubles are 16384 apart, so the position within a turn of 360 is lost.
    // The answer is empty in each of the three ways, and there must be no walk over all those
    // turns.
    const Pointer far = line({{1e20, 0}, {2e20, 1}});
    EXPECT_TRUE(fold(far)->is_empty());
    EXPECT_TRUE(project(far, 4326, 3857)->is_empty());
    EXPECT_TRUE(Operator_project::local()
                    ->fold_into_360_range_geodetic(far, sr(4326), Geodetic_curve::geodesic)
                    ->is_empty());
}

TEST(Folding, geodetic_cuts_lie_on_the_curve) {
    // How many metres longer the way over `via` is than the direct one. It is 0 if `via` lies on
    // the curve, whichever of the two kinds that is.
    const auto detour = [](Geodetic_curve::Type curve, Point_2D from, Point_2D via, Point_2D to) {
        const auto distance = [&](Point_2D a, Point_2D b) {
            double metres, azimuth;
            if (curve == Geodetic_curve::geodesic)
                GeographicLib::Geodesic::WGS84().Inverse(a.y, a.x, b.y, b.x, metres);
            else
                GeographicLib::Rhumb::WGS84().Inverse(a.y, a.x, b.y, b.x, metres, azimuth);
            return metres;
        };
        return std::abs(distance(from, via) + distance(via, to) - distance(from, to));
    };
    const Point_2D from{150, -20}, to{215, 60};
    for (const int wkid : {4326, 3395}) {
        Points ends = {from, to};
        if (wkid != 4326) {
            Projection_utils::PE_geog_to_proj(*sr(wkid), ends.data(), 2);
            // Projecting brings longitude 215 into the map's own world, at its left side. One
            // width more puts it to the right of `from` again, so that the line crosses the edge.
            ends[1].x += sr(wkid)->get_pannable_extent().get_width();
        }
        const auto in_degrees = [&](Point_2D point) {
            if (wkid != 4326)
                Projection_utils::PE_proj_to_geog_center(*sr(wkid), 0, &point, 1);
            return point;
        };
        for (const auto curve : {Geodetic_curve::geodesic, Geodetic_curve::loxodrome}) {
            const Pointer folded = Operator_project::local()->fold_into_360_range_geodetic(
                line(ends), sr(wkid), curve);
            // Two parts of two vertices each, so vertex 1 is where the first part meets the edge.
            // A cut on the straight line of the map would be off the curve.
            ASSERT_EQ(paths_of(folded).get_point_count(), 4);
            EXPECT_LT(detour(curve, from, in_degrees(paths_of(folded).get_xy(1)), to), 1e-4);

            // The same crossing point is expected here as a vertex within an undivided path, hence
            // three.
            const auto split = Projection_utils::insert_geodetic_points(
                std::static_pointer_cast<Multi_path>(line(ends)), sr(wkid), curve, false, 0);
            ASSERT_EQ(split->get_point_count(), 3);
            EXPECT_LT(detour(curve, from, in_degrees(split->get_xy(1)), to), 1e-4);
        }
    }
}

TEST(Folding, normalizing_joins_paths_up_again) {
    const auto normalize = [](const Pointer& geometry, double center) {
        return Operator_project::local()->normalize_geometry(geometry, sr(4326), center);
    };
    // Read plainly this runs 340° westward. Normalized it takes the short way, and a given centre
    // decides in which turn it lies: around -500 both ends are 720 less, -550 and -530.
    const Pointer torn = line({{170, 0}, {-170, 1}});
    EXPECT_TRUE(normalize(torn, quiet_nan)->equals(*line({{170, 0}, {190, 1}})));
    EXPECT_TRUE(normalize(torn, -500)->equals(*line({{-550, 0}, {-530, 1}})));
    EXPECT_TRUE(normalize(std::make_shared<Point>(350, 0), 0)->equals(Point(-10, 0)));
    // -170 less two turns is -890, the only copy that falls between -900 and -880.
    EXPECT_EQ(InverseNormalizeX(-170, -900, -880, {-180, 180}), -890);
}

TEST(Folding, paths_across_the_date_line_are_read_by_the_short_way) {
    struct Case {
        const char* what;
        bool is_ring;
        Points given;
        Points read; // empty: as it is given
    };
    // 180 and -180 are one place, so a step between them is no movement: the vertex takes the side
    // of the one before it. For rings compare the fishing zone with the extent of a map. The first
    // runs counterclockwise as given and clockwise once -158 is read as 202; the second is
    // clockwise as it stands and stays.
    const Case cases[] = {
        {"eastward", false, {{179.9, 0}, {-179.9, 0}}, {{179.9, 0}, {180.1, 0}}},
        {"westward", false, {{-179.9, 0}, {179.9, 1}}, {{-179.9, 0}, {-180.1, 1}}},
        {"there and back",
         false,
         {{179.9, 0}, {-179.9, 0}, {-179.8, 0}, {179.9, 0}, {179.8, 0}},
         {{179.9, 0}, {180.1, 0}, {180.2, 0}, {179.9, 0}, {179.8, 0}}},
        {"a place on either side",
         false,
         {{179.9, 0}, {180, 0}, {-180, 0}, {-179.9, 0}},
         {{179.9, 0}, {180, 0}, {180, 0}, {180.1, 0}}},
        {"ends there",
         false,
         {{-179.9, 0}, {-180, 0}, {180, 0}},
         {{-179.9, 0}, {-180, 0}, {-180, 0}}},
        {"waits there",
         false,
         {{180, 0}, {-180, 0}, {180, 0}, {180, 0}, {-180, 0}, {-179.9, 0}},
         {{180, 0}, {180, 0}, {180, 0}, {180, 0}, {180, 0}, {180.1, 0}}},
        {"along it", false, {{180, 0}, {-180, 1}, {-180, 2}}, {{180, 0}, {180, 1}, {180, 2}}},
        {"a vertex moved to the other side",
         false,
         {{179.9, 0}, {180, 0}, {-179.99, 1}, {180.02, 0}, {-179.99, 0}},
         {{179.9, 0}, {180, 0}, {180.01, 1}, {180.02, 0}, {180.01, 0}}},
        {"a parallel", false, {{-180, 40}, {180, 40}}, {}},
        {"a parallel in few digits", false, {{-179.99999, 40}, {179.99999, 40}}, {}},
        {"a few steps beside the line",
         false,
         {{179.99998, 0}, {179.99999, 0}, {-179.99999, 0}, {-179.99998, 0}},
         {{179.99998, 0}, {179.99999, 0}, {180.00001, 0}, {180.00002, 0}}},
        {"frame of a map", false, {{-180, 0}, {-180, 9}, {180, 9}, {180, 0}, {-180, 0}}, {}},
        {"many degrees by short steps", false, {{-170, 0}, {-50, 0}, {70, 0}, {170, 0}}, {}},

        {"plot",
         true,
         {{179.9, 0}, {179.9, 1}, {-179.9, 1}, {-179.9, 0}},
         {{179.9, 0}, {179.9, 1}, {180.1, 1}, {180.1, 0}}},
        {"fishing zone",
         true,
         {{172, 51}, {172, 54}, {-158, 54}, {-158, 51}},
         {{172, 51}, {172, 54}, {202, 54}, {202, 51}}},
        {"extent of a map", true, {{-170, -60}, {-170, 60}, {170, 60}, {170, -60}}, {}},
        {"all but an ocean", true, {{-125, -40}, {-125, 60}, {130, 60}, {130, -40}}, {}},
        {"plot with corners on both sides",
         true,
         {{179.9, 0},
          {179.9, 1},
          {180, 1},
          {-180, 1},
          {-179.9, 1},
          {-179.9, 0},
          {-180, 0},
          {180, 0}},
         {{179.9, 0}, {179.9, 1}, {180, 1}, {180, 1}, {180.1, 1}, {180.1, 0}, {180, 0}, {180, 0}}},
        {"plot that ends there",
         true,
         {{179.9, 0}, {179.9, 1}, {180, 1}, {-180, 0}},
         {{179.9, 0}, {179.9, 1}, {180, 1}, {180, 0}}},
        {"half an ocean with corners on both sides",
         true,
         {{140, -60},
          {140, 60},
          {180, 60},
          {-180, 60},
          {-120, 60},
          {-120, -60},
          {-180, -60},
          {180, -60}},
         {{140, -60},
          {140, 60},
          {180, 60},
          {180, 60},
          {240, 60},
          {240, -60},
          {180, -60},
          {180, -60}}},
        {"a corner moved to the other side",
         true,
         {{180.01, 0}, {180.01, 1}, {180.02, 1}, {-179.995, 0}},
         {{180.01, 0}, {180.01, 1}, {180.02, 1}, {180.005, 0}}},
        {"more than the world", true, {{-182, 0}, {-182, 9}, {182, 9}, {182, 0}}, {}},
        {"world", true, {{-180, -90}, {-180, 90}, {180, 90}, {180, -90}}, {}},
        {"belt", true, {{-180, 0}, {-180, 9}, {180, 9}, {180, 0}}, {}},
        {"belt in few digits",
         true,
         {{-179.99999, 0}, {-179.99999, 9}, {179.99999, 9}, {179.99999, 0}},
         {}},
        {"tree pit",
         true,
         {{179.99999, 0}, {179.99999, 2e-5}, {-179.99999, 2e-5}, {-179.99999, 0}},
         {{179.99999, 0}, {179.99999, 2e-5}, {180.00001, 2e-5}, {180.00001, 0}}},
        {"belt with a bay at its end",
         true,
         {{-180, -9}, {-180, 9}, {180, 9}, {180, 4}, {175, 4}, {175, -4}, {180, -4}, {180, -9}},
         {}},
        {"land around a pole",
         true,
         {{-180, -90}, {-180, -78}, {0, -70}, {180, -78}, {180, -90}},
         {}},
        {"the same without the pole", true, {{-180, -78}, {0, -70}, {180, -78}}, {}},
        {"land cut at the line", true, {{100, 60}, {100, 70}, {180, 70}, {180, 60}}, {}},
    };
    for (const Case& test : cases) {
        SCOPED_TRACE(test.what);
        // One branch is converted by hand, as pointers to a polygon and to a polyline have no
        // common type that the operator could find.
        const std::shared_ptr<Multi_path> given =
            test.is_ring ? std::shared_ptr<Multi_path>(std::make_shared<Polygon>())
                         : std::make_shared<Polyline>();
        given->add_path(test.given);
        const Pointer read = Projection_utils::by_short_way(given, *sr(4326));
        if (test.read.empty()) {
            // If nothing has to be read differently, the same object comes back.
            EXPECT_EQ(read, given);
            continue;
        }
        const auto points = paths_of(read).get_points();
        ASSERT_EQ(points.size(), test.read.size());
        for (std::size_t i = 0; i < points.size(); ++i)
            EXPECT_LT(Point_2D::distance(points[i], test.read[i]), 1e-9) << i << ' ' << points[i].x;
    }

    // What lies in a plot stays in it, wherever its own coordinates begin.
    const auto plot = std::make_shared<Polygon>();
    // The outer ring is read as 179 to 181. The hole starts at -179.8 and would by itself stay
    // there, but it lies in that ring and has to move with it to 180.2.
    for (const Points& ring : {Points{{179, 0}, {179, 9}, {-179, 9}, {-179, 0}},
                               Points{{-179.8, 4}, {-179.6, 4}, {-179.6, 5}, {-179.8, 5}}, // a hole
                               Points{{-178, 0}, {-178, 1}, {-177, 1}, {-177, 0}}}) // elsewhere
        plot->add_path(ring);
    const Pointer whole = Projection_utils::by_short_way(plot, *sr(4326));
    EXPECT_NEAR(paths_of(whole).get_path_points(1)[0].x, 180.2, 1e-9);
    // The third ring does not cross the line and lies outside the first, so it keeps its place.
    EXPECT_EQ(paths_of(whole).get_path_points(2)[0].x, -178);
}

// So a track that is read again can be carried on at its end.
TEST(Folding, a_line_is_cut_in_the_order_in_which_it_runs) {
    for (const int wkid : {4326, 3857}) {
        // One degree in the unit of the map, so the same numbers serve both systems.
        const double unit = wkid == 4326 ? 1 : 20037508.342789244 / 180;
        const auto track = std::make_shared<Polyline>();
        double m = 0;
        // `m` is both the second coordinate and a count of the vertices, so the order is visible
        // in the result. Only the first vertex, at 0, starts the path.
        for (const double x : {181.0, 179.0, 180.0, 180.0, 182.0})
            m == 0 ? track->start_path(x * unit, m++) : track->line_to(x * unit, m++);
        const Pointer cut = Operator_project::local()->fold_into_360_range(track, sr(wkid));
        // The line from 181 to 179 is cut at 180, halfway, hence 0.5. The two vertices at 180 stay
        // with the part that reaches them, and the step on to 182 begins again at -180 with the
        // same 3.
        const std::vector<Points> parts = {{{-179, 0}, {-180, 0.5}},
                                           {{180, 0.5}, {179, 1}, {180, 2}, {180, 3}},
                                           {{-180, 3}, {-178, 4}}};
        ASSERT_EQ(paths_of(cut).get_path_count(), std::ssize(parts));
        for (std::size_t part = 0; part < parts.size(); ++part) {
            const auto points = paths_of(cut).get_path_points(std::int64_t(part));
            ASSERT_EQ(points.size(), parts[part].size());
            for (std::size_t i = 0; i < points.size(); ++i) {
                EXPECT_NEAR(points[i].x / unit, parts[part][i].x, 1e-9);
                EXPECT_NEAR(points[i].y, parts[part][i].y, 1e-9);
            }
        }
        const Pointer whole = Projection_utils::rejoin_at_edge(cut, sr(wkid));
        EXPECT_EQ(paths_of(whole).get_path_count(), 1);
        // Rejoined, the track continues from 179 up to 182, as it was before the cut.
        EXPECT_NEAR(whole->get_envelope_2D().xmax / unit, 182, 1e-6);
        EXPECT_NEAR(whole->calculate_length_2D(), track->calculate_length_2D(), 1e-6);
    }
}

TEST(Folding, only_what_the_edge_has_cut_is_joined) {
    const auto tracks = std::make_shared<Polyline>();
    // The first two parts meet at the edge and become one path up to 190. The third begins where
    // the second ends, but inside the world, where no cut was made, so it stays by itself.
    for (const Points& part :
         {Points{{170, 0}, {180, 0}}, {{-180, 0}, {-170, 0}}, {{-170, 0}, {-160, 5}}})
        tracks->add_path(part);
    const Pointer whole = Projection_utils::rejoin_at_edge(tracks, sr(4326));
    ASSERT_EQ(paths_of(whole).get_path_count(), 2);
    EXPECT_EQ(paths_of(whole).get_path_points(0).back(), (Point_2D{190, 0}));

    // What goes round the world stays as long as it is.
    for (const bool are_rings : {false, true}) {
        std::shared_ptr<Multi_path> given = std::make_shared<Polyline>();
        if (are_rings)
            given = std::make_shared<Polygon>();
        // A belt around the world and two pieces that touch the edge at unequal heights, 0 to 5
        // and -1 to 4. As lines, only the upper side of each is used.
        for (const Points& part : {Points{{-180, 40}, {-180, 42}, {180, 42}, {180, 40}},
                                   Points{{170, 0}, {170, 5}, {180, 5}, {180, 0}},
                                   Points{{-180, -1}, {-180, 4}, {-170, 4}, {-170, -1}}})
            given->add_path(are_rings ? part : Points{part[1], part[2]});
        EXPECT_NEAR(Projection_utils::rejoin_at_edge(given, sr(4326))->calculate_length_2D(),
                    are_rings ? 2 * 362 + 2 * 15 + 2 * 15 : 360 + 20, 1e-6);
    }
}

// Jagged islands, most of them with a lake, which the line cuts in up to a dozen parts each.
TEST(Folding, a_country_on_both_sides_is_put_together_as_it_was) {
    // The fixed seed makes a failing trial repeatable.
    std::mt19937 random(3);
    const auto between = [&](double low, double high) {
        return std::uniform_real_distribution(low, high)(random);
    };
    for (int trial = 0; trial < 200; ++trial) {
        const auto country = std::make_shared<Polygon>();
        country->add_attribute(Semantics::Z);
        const int islands = 1 + trial % 4;
        for (int island = 0; island < islands; ++island) {
            // The first island has its middle within 1° of the line and radii above 1.2°, so the
            // line always cuts it. The others may lie to either side. A spacing of 8° keeps
            // islands with radii up to 3° apart.
            const Point_2D middle{island == 0 ? 180 + between(-1, 1) : between(150, 210),
                                  island * 8.0};
            std::vector<double> radii(30);
            std::ranges::generate(radii, [&] { return between(1.2, 3); });
            for (const double share : {1.0, -0.5}) { // the lake runs the other way round
                for (std::size_t i = 0; i < radii.size(); ++i) {
                    // The sign of `share` sets the direction, clockwise for the island and
                    // counterclockwise for the lake. The lake's radius of at most 0.5 keeps it
                    // inside.
                    const double angle = -std::copysign(double(i), share) * 2 * M_PI / 30;
                    const double radius = share > 0 ? radii[i] : between(0.1, 0.5);
                    // The height is that of the island's middle, 0, 8, 16 or 24, and so tells
                    // later to which island a vertex belongs.
                    const Point_3D at{middle.x + radius * std::cos(angle),
                                      middle.y + radius * std::sin(angle), middle.y};
                    i == 0 ? country->start_path(at) : country->line_to(at);
                }
            }
        }
        const Pointer cut = Operator_project::local()->fold_into_360_range(country, sr(4326));
        const Pointer whole = Projection_utils::rejoin_at_edge(cut, sr(4326));
        SCOPED_TRACE(trial);
        // As many rings as before means that all parts of each ring found each other and none was
        // joined to a neighbour.
        EXPECT_EQ(paths_of(whole).get_path_count(), country->get_path_count());
        EXPECT_NEAR(whole->calculate_area_2D(), country->calculate_area_2D(), 1e-7);
        EXPECT_NEAR(whole->calculate_length_2D(), country->calculate_length_2D(), 1e-7);
        // The islands must also return to where they were, not just to a place one turn away.
        EXPECT_NEAR(whole->get_envelope_2D().xmin, country->get_envelope_2D().xmin, 1e-7);
        EXPECT_NEAR(whole->get_envelope_2D().xmax, country->get_envelope_2D().xmax, 1e-7);
        for (std::int64_t i = 0; i < paths_of(whole).get_point_count(); ++i)
            ASSERT_NEAR(paths_of(whole).get_attribute_as_dbl(Semantics::Z, i, 0),
                        8 * std::round(paths_of(whole).get_xy(i).y / 8), 1e-9);
    }
}

// Else the corners of the cut stay behind on 180° when another moves over it.
TEST(Folding, a_shape_in_one_piece_has_its_own_corners_only) {
    for (const int wkid : {4326, 3857}) {
        const double unit = wkid == 4326 ? 1 : 20037508.342789244 / 180;
        const auto shape = [&](std::shared_ptr<Multi_path> paths, const Points& corners) {
            // The path is started at each corner equal to the first, so the corners have to differ
            // from it.
            for (const Point_2D at : corners)
                at == corners[0] ? paths->start_path(at.x * unit, at.y * unit)
                                 : paths->line_to(at.x * unit, at.y * unit);
            return paths;
        };
        // The second corner lies on 180° itself and belongs to the shape. The ring is cut a second
        // time at (180, 0), on its last side, and that corner is the cut's own.
        const Points bends_at_edge{{179, 0}, {180, 3}, {182, 2}, {181, 0}};
        for (const auto& given : {shape(std::make_shared<Polygon>(), bends_at_edge),
                                  shape(std::make_shared<Polyline>(), bends_at_edge)}) {
            const Pointer cut = Operator_project::local()->fold_into_360_range(given, sr(wkid));
            EXPECT_EQ(paths_of(cut).get_path_count(), 2);
            const Pointer whole = Projection_utils::in_one_piece(cut, sr(wkid));
            EXPECT_EQ(paths_of(whole).get_path_count(), 1);
            // Four corners, as given: the one at (180, 3) is kept although the cut passes through
            // it, and none is added.
            EXPECT_EQ(paths_of(whole).get_point_count(), 4);
            EXPECT_NEAR(whole->calculate_length_2D(), given->calculate_length_2D(), 1e-3);
        }
    }
}

// The ring reaches beyond the world's edge as it comes, and its hole lies there.
TEST(Folding, a_hole_beyond_the_edge_of_the_world_returns_to_its_ring) {
    const auto shape = std::make_shared<Polygon>();
    // The second box is at 182 to 186 if counted on from the first, and so lies inside it.
    for (const Envelope_2D box : {Envelope_2D{170, 0, 190, 10}, Envelope_2D{-178, 4, -174, 6}}) {
        shape->start_path(box.xmin, box.ymin);
        const bool is_hole = box.ymin > 0;
        // The outer box goes up first and the hole to the right first, which gives them opposite
        // directions.
        shape->line_to(is_hole ? box.xmax : box.xmin, is_hole ? box.ymin : box.ymax);
        shape->line_to(box.xmax, box.ymax);
        shape->line_to(is_hole ? box.xmin : box.xmax, is_hole ? box.ymax : box.ymin);
        shape->close_path_with_line();
    }
    const auto placed = Projection_utils::geo_normalize(shape, sr(4326), 0, 0, 0);
    // The envelope is that of the outer ring alone, so the hole has moved into it. Left at -178,
    // it would stretch the envelope across the world.
    EXPECT_EQ(placed->get_envelope_2D(), (Envelope_2D{170, 0, 190, 10}));
}

TEST(Projecting, a_damaged_text_does_not_make_endless_work) {
    const std::string text = sr(32633)->get_text();
    // A radius of 1e12 m or a scale of 1e9 makes the map so large that steps of a usual length
    // would yield vertices without end.
    for (const std::string& damaged :
         {replaced(text, "6378137.0", "1e12"), replaced(text, "0.9996", "1e9")}) {
        const Pointer map = Operator_project::local()->execute(
            boxes({{-60, -60, 90, 60}}, {}, 10),
            Projection_transformation::create(sr(4326), Spatial_reference::create(damaged)),
            nullptr);
        // What the map looks like is of no interest here. The shape only has to be finished with a
        // bounded number of vertices.
        EXPECT_LT(paths_of(map).get_point_count(), 1'000'000);
    }
}

} // namespace Vorl_runtimecore::Geometry::Reference_tests
