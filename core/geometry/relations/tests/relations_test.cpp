/*
 * The relation predicates and matrix patterns are checked here against GEOS on random shapes, and
 * against worked cases for tolerance, curves, fill rules, empty operands and scale. Most tests
 * reduce a pair of geometries to a string of initials, so that one comparison covers the named
 * predicates together and shows which of them differ. The random shapes are built twice from the
 * same points, once as our geometry and once as a GEOS geometry, on a whole-number grid where both
 * can compute exactly. Acceleration is applied to some shapes midway, as it must not change an
 * answer.
 */
#include "core/geometry/indexes/straight_segments.h"
#include "core/geometry/model/envelope.h"
#include "core/geometry/model/multi_point.h"
#include "core/geometry/model/point.h"
#include "core/geometry/model/polygon.h"
#include "core/geometry/model/polyline.h"
#include "core/geometry/relations/rasterized_geometry_2d.h"
#include "core/geometry/relations/relation_operators.h"

#include <geos_c.h>
#include <gtest/gtest.h>

#include <random>

namespace Vorl_runtimecore::Geometry {
namespace {

using Vertices = std::vector<Point_2D>;

// Its tolerance is a millimetre.
const std::shared_ptr<Spatial_reference>& metres() {
    // Built on the first call and shared from then on.
    static const auto reference = Spatial_reference::create(32633);
    return reference;
}

template <class Paths>
Paths made_of(const std::vector<Vertices>& paths) {
    Paths geometry;
    for (const Vertices& path : paths)
        geometry.add_path(path);
    return geometry;
}

// The initials of the predicates that hold; 'x' is "crosses".
std::string predicates(const Geometry& a, const Geometry& b,
                       const std::shared_ptr<Spatial_reference>& reference = metres()) {
    // The order here fixes the order of letters in the expected strings and has to match
    // predicates_by_geos. Equal shapes contain each other and lie within each other, hence "cwe".
    const std::pair<char, std::shared_ptr<Operator_simple_relation>> operators[] = {
        {'c', Operator_contains::local()}, {'w', Operator_within::local()},
        {'e', Operator_equals::local()},   {'d', Operator_disjoint::local()},
        {'t', Operator_touches::local()},  {'x', Operator_crosses::local()},
        {'o', Operator_overlaps::local()}};
    std::string holding;
    for (const auto& [initial, predicate] : operators) {
        if (predicate->execute(a, b, reference, nullptr))
            holding += initial;
    }
    // Intersects has no letter of its own; it must hold exactly when the result is not "d" alone.
    EXPECT_EQ(Operator_intersects::local()->execute(a, b, reference, nullptr), holding != "d");
    return holding;
}

bool has_matrix(const Geometry& a, const Geometry& b, std::string_view pattern) {
    return Operator_relate::local()->execute(a, b, metres(), pattern, nullptr);
}

using Geos_ptr =
    std::unique_ptr<GEOSGeometry, decltype([](GEOSGeometry* g) { GEOSGeom_destroy(g); })>;

// Shapes on a small grid, so that they share vertices and edges all the time; each in our form and
// in that of GEOS.
class Grid_shapes {
public:
    // Both members describe the same point set; the peer is freed through GEOS when the shape
    // goes.
    struct Shape {
        std::shared_ptr<Geometry> ours;
        Geos_ptr peer;
    };

    explicit Grid_shapes(Point_2D origin) : origin_(origin) {}

    Shape next() {
        // The corner is chosen so that nodes stay within 0 to 6 of the origin: a reach of 4 leaves
        // 0 to 2 for the corner. Small reaches give small shapes that often fall inside others.
        reach_ = 1 + below_(6);
        corner_ = origin_ + Point_2D{1.0 * below_(7 - reach_), 1.0 * below_(7 - reach_)};
        // Polylines and polygons take three ninths each, the simpler kinds one ninth each.
        switch (below_(9)) {
        case 0: {
            const Point_2D point = node_();
            return {std::make_shared<Point>(point), read_("POINT" + text_({point}))};
        }
        case 1: {
            const Vertices points = walk_(1 + below_(4));
            return {std::make_shared<Multi_point>(points.data(), points.size()),
                    read_("MULTIPOINT" + text_(points))};
        }
        case 2:
            return envelope_();
        case 3:
        case 4:
        case 5:
            return polyline_();
        default:
            return polygon_();
        }
    }

private:
    int below_(int limit) { return static_cast<int>(random_() % limit); }
    Point_2D node_() {
        return corner_ + Point_2D{1.0 * below_(reach_ + 1), 1.0 * below_(reach_ + 1)};
    }

    // Level, upright and diagonal steps: they cross only where doubles are exact.
    Vertices walk_(int count) {
        Vertices points{node_()};
        // Candidates are drawn until one fits: steps of (0, 3) or (2, -2) are kept, (1, 2) and a
        // step of zero length are drawn again. With a reach of at least 1 a fitting node exists,
        // so the loop can end.
        while (std::ssize(points) < count) {
            const Point_2D point = node_(), step = point - points.back();
            if (step.sqr_length() > 0 &&
                (step.x * step.y == 0 || std::abs(step.x) == std::abs(step.y)))
                points.push_back(point);
        }
        return points;
    }

    // GEOS takes the end of a path for interior where it lies in the middle of another segment.
    static Vertices in_single_steps_(const Vertices& points) {
        Vertices steps{points[0]};
        // The first goal is the starting point itself and adds nothing. A diagonal from (0, 0) to
        // (3, 3) then gains (1, 1) and (2, 2), so wherever a path ends on it there is a vertex.
        // Only the text for GEOS is split like this.
        for (const Point_2D goal : points) {
            for (Point_2D way; (way = goal - steps.back()) != Point_2D{};)
                steps.push_back(steps.back() + way / way.norm(0));
        }
        return steps;
    }

    static std::string text_(const Vertices& points) {
        std::string text;
        // Grid coordinates are whole numbers, so the cast loses nothing. The comma in front of the
        // first point is cut off below, which needs at least one point.
        for (const Point_2D point : points)
            text += "," + std::to_string(int(point.x)) + " " + std::to_string(int(point.y));
        return "(" + text.substr(1) + ")";
    }
    static Geos_ptr read_(const std::string& text) {
        return Geos_ptr(GEOSGeomFromWKT(text.c_str()));
    }

    Shape envelope_() {
        const Envelope_2D box = Envelope_2D::from_corners(node_(), node_());
        const Point_2D low = box.query_corner(0), high = box.query_corner(2);
        std::string text =
            "POLYGON(" + text_({low, box.query_corner(1), high, box.query_corner(3), low}) + ")";
        // A box without width or height is no valid polygon for GEOS, so its peer becomes the
        // point or line that it collapses to.
        if (box.get_width() * box.get_height() == 0)
            text = low == high ? "POINT" + text_({low}) : "LINESTRING" + text_({low, high});
        return {std::make_shared<Envelope>(box), read_(text)};
    }

    Shape polyline_() {
        auto lines = std::make_shared<Polyline>();
        std::string text;
        for (int paths = 1 + below_(2); paths > 0; --paths) {
            // Seven times in eight the path has 2 to 4 vertices, otherwise up to 21.
            Vertices points = walk_(2 + below_(below_(8) ? 3 : 20));
            // A walk that returns to its start becomes a closed path: our form drops the repeated
            // vertex and closes with a segment, while the text for GEOS keeps it.
            const bool closes = points.size() > 2 && points.front() == points.back();
            text += "," + text_(in_single_steps_(points));
            lines->add_path(points.data(), points.size() - closes, true);
            if (closes)
                lines->close_path_with_line();
        }
        return {lines, read_("MULTILINESTRING(" + text.substr(1) + ")")};
    }

    // A union of half cells, with holes and islands that touch.
    Shape polygon_() {
        // The chance in percent, 0, 15 or 30, that a half cell is left out. The first is kept
        // regardless, so the polygon is never empty.
        const int gaps = below_(3) * 15;
        std::string text;
        for (int cell = 0; cell < reach_ * reach_; ++cell) {
            const Point_2D low = corner_ + Point_2D{1.0 * (cell % reach_), 1.0 * (cell / reach_)};
            const Envelope_2D box = Envelope_2D::from_corners(low, low + Point_2D{1, 1});
            // The start at corner 0 or 1 picks the diagonal that splits the cell. From 0 the
            // halves are corners 0, 1, 2 and 2, 3, 0; from 1 the indexes run up to 5, so
            // query_corner has to count round past 3.
            for (int first = below_(2), half = 0; half < 2; ++half, first += 2) {
                const auto at = [&](int i) { return box.query_corner(first + i); };
                if (text.empty() || below_(100) >= gaps)
                    text += ",POLYGON(" + text_({at(0), at(1), at(2), at(0)}) + ")";
            }
        }
        // The union dissolves the edges between neighbouring halves and leaves shells and holes.
        // It doesn't take over its input, which the temporary frees at the end of the statement.
        Geos_ptr peer(GEOSUnaryUnion(read_("GEOMETRYCOLLECTION(" + text.substr(1) + ")").get()));
        GEOSNormalize(peer.get()); // shells clockwise
        auto polygon = std::make_shared<Polygon>();
        // A single polygon counts as one geometry, so this loop serves both results of the union.
        // The parts and rings belong to the peer and must not be destroyed here.
        for (int i = 0; i < GEOSGetNumGeometries(peer.get()); ++i) {
            const GEOSGeometry* part = GEOSGetGeometryN(peer.get(), i);
            // Index -1 stands for the shell, so that it is added before its holes.
            for (int hole = -1; hole < GEOSGetNumInteriorRings(part); ++hole) {
                const GEOSGeometry* ring =
                    hole < 0 ? GEOSGetExteriorRing(part) : GEOSGetInteriorRingN(part, hole);
                Vertices points(GEOSGeomGetNumPoints(ring));
                // The coordinates are written straight into the points, which relies on Point_2D
                // being two adjacent doubles, x then y.
                GEOSCoordSeq_copyToBuffer(GEOSGeom_getCoordSeq(ring), &points[0].x, false, false);
                // GEOS repeats the first point at the end of a ring; our paths leave it out.
                polygon->add_path(points.data(), points.size() - 1, true);
            }
        }
        // About half of the polygons are marked as simple beforehand, so that both marked and
        // unmarked ones are compared.
        if (below_(2))
            polygon->get_impl_()->set_is_simple(1, 0.01, false);
        return {polygon, std::move(peer)};
    }

    std::mt19937 random_{7};
    Point_2D origin_;
    Point_2D corner_{};
    int reach_ = 0;
};

std::string predicates_by_geos(const GEOSGeometry* a, const GEOSGeometry* b) {
    const std::pair<char, decltype(&GEOSContains)> functions[] = {
        {'c', GEOSContains}, {'w', GEOSWithin},  {'e', GEOSEquals},  {'d', GEOSDisjoint},
        {'t', GEOSTouches},  {'x', GEOSCrosses}, {'o', GEOSOverlaps}};
    std::string holding;
    for (const auto& [initial, function] : functions) {
        // GEOS returns 2 on an exception, so the result can't be taken as a plain truth value.
        if (function(a, b) == 1)
            holding += initial;
    }
    return holding;
}

std::string taken_from_geos(char* text) {
    // The text is allocated by GEOS and has to be released by it, after the copy is made.
    const std::string copy = text;
    GEOSFree(text);
    return copy;
}

TEST(Relations, AgreeWithGeosOnSharedVerticesAndEdges) {
    initGEOS(nullptr, nullptr);
    const char* const named_patterns[] = {"T*F**FFF*", "FF*FF****", "F**T*****", "FT*******",
                                          "F***T****", "T*****T**", "0********", "T*****FF*",
                                          "1*T***T**", "T*T***T**"};
    for (const Point_2D origin : {Point_2D{0, 0}, Point_2D{500000, 4000000}}) {
        // The generator starts from the same seed for either origin, so the second round repeats
        // the shapes of the first, moved far from zero and with a reference.
        Grid_shapes shapes(origin);
        const auto reference = origin.x > 0 ? metres() : nullptr;
        std::vector<Grid_shapes::Shape> all(60);
        for (std::size_t i = 0; i < all.size(); ++i) {
            all[i] = shapes.next();
            // Accelerating every other shape makes the pairs cover both, one and neither operand
            // accelerated.
            if (i % 2)
                Accelerate_helper::accelerate_geometry(*all[i].ours, reference,
                                                       Geometry_acceleration_degree::medium);
        }
        for (const auto& a : all) {
            for (const auto& b : all) {
                const auto both = [&] {
                    return taken_from_geos(GEOSGeomToWKT(a.peer.get())) + "\n" +
                           taken_from_geos(GEOSGeomToWKT(b.peer.get()));
                };
                // The matrix has no wildcards, so using it as the pattern below demands that all
                // nine entries agree.
                const std::string matrix = taken_from_geos(GEOSRelate(a.peer.get(), b.peer.get()));
                ASSERT_EQ(predicates(*a.ours, *b.ours, reference),
                          predicates_by_geos(a.peer.get(), b.peer.get()))
                    << both();
                ASSERT_TRUE(
                    Operator_relate::local()->execute(*a.ours, *b.ours, reference, matrix, nullptr))
                    << matrix << both();
                // The distance between the two indexes picks the pattern. Adding the size keeps it
                // positive: a at 3 and b at 5 give 58, and so pattern 8.
                const char* pattern =
                    named_patterns[(&a - &b + all.size()) % std::size(named_patterns)];
                ASSERT_EQ(has_matrix(*a.ours, *b.ours, pattern),
                          GEOSRelatePatternMatch(matrix.c_str(), pattern))
                    << pattern << both();
            }
        }
    }
    // The shapes live inside the loop, so the last GEOS geometry is gone before the library is
    // shut down.
    finishGEOS();
}

TEST(Relations, LookAtEveryPathAndAtSegmentsThemselves) {
    const auto holed =
        made_of<Polygon>({{{0, 0}, {0, 10}, {10, 10}, {10, 0}}, {{4, 4}, {6, 4}, {6, 6}, {4, 6}}});
    // The first path alone would be contained; the second lies in the hole, and the two together
    // cross.
    EXPECT_EQ(predicates(holed, made_of<Polyline>({{{1, 1}, {2, 2}}, {{4.5, 5}, {5.5, 5}}})), "x");
    EXPECT_EQ(predicates(holed, Envelope(3, 3, 7, 7)), "o");
    EXPECT_EQ(predicates(holed, Envelope(4.5, 4.5, 5, 5)), "d");
    // The line touches the box at (10, 5). Its last segment has an envelope that overlaps the box,
    // but it runs along x + y = 23 and so misses the corner (10, 10).
    EXPECT_EQ(predicates(made_of<Polyline>({{{10, 5}, {15, 5}, {15, 8}, {8, 15}}}),
                         Envelope(0, 0, 10, 10)),
              "t");
    // The box is flat and acts as a line from 0 to 3. The gap between 1 and 2 keeps the two from
    // being equal.
    EXPECT_EQ(
        predicates(made_of<Polyline>({{{0, 0}, {1, 0}}, {{2, 0}, {3, 0}}}), Envelope(0, 0, 3, 0)),
        "w");

    // The rings meet in the single point (2, 2). A line through that point stays in the polygon,
    // while the line at x = 1 leaves it at y = 2.
    const auto touching =
        made_of<Polygon>({{{0, 0}, {0, 2}, {4, 2}, {4, 0}}, {{2, 2}, {1, 4}, {3, 4}}});
    EXPECT_EQ(predicates(touching, made_of<Polyline>({{{2, 1}, {2, 3}}})), "c");
    EXPECT_EQ(predicates(touching, made_of<Polyline>({{{1, 1}, {1, 3}}})), "x");

    auto loop = made_of<Polyline>({{{0, 0}, {0, 10}, {10, 10}}});
    loop.close_path_with_line();
    // A closed path has no boundary, so the middle row is empty. The line starts on the loop,
    // giving the 0 in the first row, and its other end is outside, giving the 0 in the last.
    EXPECT_TRUE(has_matrix(loop, Line(0, 0, -5, 0), "F01FFF102"));
}

TEST(Relations, CloseGapsBelowTheTolerance) {
    const auto square = made_of<Polygon>({{{0, 0}, {0, 10}, {10, 10}, {10, 0}}});
    // A triangle whose upright side faces the square's edge at x = 10. Half a millimetre of gap or
    // overlap counts as touching; five millimetres are a real gap or a real overlap.
    const auto beside = [](double x) { return made_of<Polygon>({{{x, 1}, {x, 9}, {20, 5}}}); };
    EXPECT_EQ(predicates(square, beside(10.0005)), "t");
    EXPECT_EQ(predicates(square, beside(9.9995)), "t");
    EXPECT_EQ(predicates(square, beside(10.005)), "d");
    EXPECT_EQ(predicates(square, beside(9.995)), "o");
    // The extra vertex bulges by half the tolerance, and neither it nor the different starting
    // point makes the shapes unequal.
    EXPECT_EQ(
        predicates(square, made_of<Polygon>({{{0, 10}, {5, 10.0005}, {10, 10}, {10, 0}, {0, 0}}})),
        "cwe");
    EXPECT_EQ(predicates(square, made_of<Polygon>({{{0, 0}, {10, 0}, {10, 10}, {0, 10}}})), "cwe");
    EXPECT_EQ(predicates(square, Multi_point(Vertices{{5, 5}, {10.0005, 5}}.data(), 2)), "c");
    // The distance counts, not the separate coordinates: 0.0007 on both axes is 0.00099 away,
    // 0.0008 is 0.00113.
    EXPECT_EQ(predicates(Point(0, 0), Point(0.0007, 0.0007)), "cwe");
    EXPECT_EQ(predicates(Point(0, 0), Point(0.0008, 0.0008)), "d");
    EXPECT_EQ(predicates(Line(0, 0, 10, 0), Line(0.0005, 0.0005, 10, -0.0005)), "cwe");
    // The box is thinner than the tolerance and acts as a line, and the point meets the end of it.
    EXPECT_EQ(predicates(Envelope(0, 0, 10, 0.0005), Point(10.0005, 0)), "t");

    // Stretches of 0.6 mm add up to a line that is shared.
    Vertices fine{{5, 1}};
    // No stretch alone exceeds the tolerance, but the nineteen together cover 11.4 mm. The lines
    // must therefore overlap instead of merely crossing.
    for (int i = 0; i < 20; ++i)
        fine.push_back({5 + i * 0.0006, 0});
    fine.push_back({6, -1});
    EXPECT_EQ(predicates(made_of<Polyline>({fine}), Line(0, 0, 10, 0)), "o");
    EXPECT_EQ(predicates(Line(0, 0, 10, 0), made_of<Polyline>({fine})), "o");
}

TEST(Relations, LeaveNoPairWithoutAPredicate) {
    std::mt19937 random(1);
    // Noise of up to two millimetres around a small grid puts many gaps close to the tolerance,
    // some below and some above it.
    std::uniform_real_distribution<double> noise(-0.002, 0.002);
    const auto node = [&] {
        return Point_2D{random() % 3 + noise(random), random() % 3 + noise(random)};
    };
    const auto shape = [&](int kind) -> std::unique_ptr<Geometry> {
        const Vertices points{node(), node(), node()};
        if (kind == 0)
            return std::make_unique<Envelope>(Envelope_2D::from_corners(points[0], points[1]));
        if (kind == 1)
            return std::make_unique<Multi_point>(points.data(), 3);
        return kind == 2 ? made_of<Polyline>({points}).clone() : made_of<Polygon>({points}).clone();
    };
    for (int round = 0; round < 40000; ++round) {
        // The two remainders run through all sixteen pairs of kinds: round 6 sets a polyline
        // against a multipoint.
        const auto a = shape(round % 4), b = shape(round / 4 % 4);
        // Shapes that are not disjoint have to satisfy at least one other named predicate, even
        // where the tolerance blurs their contact.
        ASSERT_NE(predicates(*a, *b), "") << round;
    }
}

TEST(Relations, ScaleToManyVertices) {
    Vertices wave, shifted;
    for (int i = 0; i < 5000; ++i) {
        wave.push_back({i % 2 * 1.0, i * 1.0});
        // The shift by 2 keeps odd and even in step, so vertex i here is vertex i + 2 of the wave,
        // and the two share edges as well as points.
        shifted.push_back({i % 2 * 1.0, i + 2.0});
    }
    const Multi_point points(wave.data(), 5000);
    EXPECT_EQ(predicates(made_of<Polyline>({wave}), made_of<Polyline>({shifted})), "o");
    EXPECT_EQ(predicates(made_of<Polyline>({wave}), points), "c");
    EXPECT_EQ(predicates(points, Multi_point(shifted.data(), 5000)), "o");
    // Leaving off the last two points removes those at y = 5000 and 5001, the ones beyond the
    // wave.
    EXPECT_EQ(predicates(points, Multi_point(shifted.data(), 4998)), "c");
    // Two corners on the left turn the wave into one side of a polygon, so that the points are its
    // vertices and meet just the boundary.
    wave.push_back({-5, 4999});
    wave.push_back({-5, 0});
    EXPECT_EQ(predicates(made_of<Polygon>({wave}), points), "t");
}

TEST(Relations, FollowCurvesAndFillRules) {
    const Elliptic_arc upper({-5, 0}, {5, 0}, {0, 5});
    Polygon disc;
    disc.add_segment(upper, true);
    disc.add_segment(Elliptic_arc({5, 0}, {-5, 0}, {0, -5}), false);
    // Both squares turn the same way, so the part they share, from 2 to 6, is filled under the
    // winding rule.
    auto wound =
        made_of<Polygon>({{{0, 0}, {0, 6}, {6, 6}, {6, 0}}, {{2, 2}, {2, 8}, {8, 8}, {8, 2}}});
    wound.set_fill_rule(Fill_rule::winding);
    // The first pass runs on plain polygons; the loop at the end accelerates them for the second,
    // which must give the same results.
    for (int pass = 0; pass < 2; ++pass) {
        EXPECT_EQ(predicates(disc, Envelope(-3, -3, 3, 3)), "c");
        // The nearest corner, (4, 4), is 5.66 from the centre and so outside the circle, although
        // the envelopes overlap.
        EXPECT_EQ(predicates(disc, Envelope(4, 4, 6, 6)), "d");
        EXPECT_EQ(predicates(disc, upper), "t");
        EXPECT_EQ(predicates(disc, Point(3, 4)), "t");
        EXPECT_EQ(predicates(upper, Point(3, 4), nullptr), "c");
        // The line starts at the centre, leaves through (0, 5) and ends outside. One end in each
        // part gives the 0 in the first and last rows, and the crossing gives the 0 in the middle
        // one.
        EXPECT_TRUE(has_matrix(disc, Line(0, 0, 0, 9), "1020F1102"));
        // Neither square holds this line alone: it starts in the first, ends in the second and
        // passes through the overlap.
        EXPECT_EQ(predicates(wound, Line(1, 3, 7, 3)), "c");
        EXPECT_TRUE(has_matrix(wound, Envelope(1, 3, 7, 4), "212FF1FF2"));
        for (Polygon* polygon : {&disc, &wound})
            Operator_relate::local()->accelerate_geometry(*polygon, metres(),
                                                          Geometry_acceleration_degree::hot);
    }
}

TEST(Relations, TreatEmptyOperandsAndBadPatterns) {
    const Envelope box(0, 0, 1, 1);
    EXPECT_EQ(predicates(Polygon(), box), "d");
    EXPECT_EQ(predicates(Point(), Point()), "d");
    // An empty operand fills its own rows or columns with F, and the other geometry shows up whole
    // in its exterior: area 2 and outline 1 for the box, length 1 and end points 0 for the line.
    EXPECT_TRUE(has_matrix(Polygon(), box, "FFFFFF212"));
    EXPECT_TRUE(has_matrix(Line(0, 0, 1, 1), Envelope(), "FF1FF0FF2"));
    // The patterns have eight characters, a lower-case letter, a digit above 2 and ten characters.
    for (const char* pattern : {"T*******", "t********", "3********", "**********"})
        EXPECT_THROW(has_matrix(box, box, pattern), Common::Invalid_call_exception);
}

TEST(Acceleration, BuildsWhatDegreeAndSizeCallFor) {
    using enum Geometry_acceleration_degree;
    const auto op = Operator_contains::local();
    Envelope box(0, 0, 1, 1);
    // An envelope has nothing to build, and the call says so by returning false.
    EXPECT_FALSE(op->accelerate_geometry(box, metres(), hot));

    Polyline line;
    for (int i = 1; i < 19; ++i)
        line.line_to(i, i % 2);
    EXPECT_TRUE(op->accelerate_geometry(line, metres(), medium));
    // This line is still too short for a segment tree at medium degree; one vertex more brings it.
    EXPECT_FALSE(segment_tree_of(*line.get_impl_()));
    line.line_to(20, 0);
    // Changing the line has dropped its raster, which would no longer fit the new shape.
    EXPECT_FALSE(raster_of(line));
    op->accelerate_geometry(line, metres(), medium);
    EXPECT_TRUE(segment_tree_of(*line.get_impl_()));

    // The copy holds on to the present raster for comparison: a mild request leaves it in place, a
    // hot one replaces it.
    const Polyline keeps_the_raster = line;
    op->accelerate_geometry(line, nullptr, mild);
    EXPECT_EQ(raster_of(line), raster_of(keeps_the_raster));
    op->accelerate_geometry(line, metres(), hot);
    EXPECT_NE(raster_of(line), raster_of(keeps_the_raster));
}

} // namespace
} // namespace Vorl_runtimecore::Geometry
