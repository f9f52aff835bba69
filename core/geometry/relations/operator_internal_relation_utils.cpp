/*
 * Settles how two geometries relate from envelopes, vertices and rasters where that is cheap, and
 * answers undecided where it is not. QuickTest2D is the general entry: it finds pairs with
 * separate envelopes disjoint, converts segments, exchanges operands so that the higher type comes
 * first, and hands the pair to the test for its two types. Codes describe the first operand, so an
 * exchange must reverse both the relation asked for and the result. Undecided is zero, which lets
 * a test try its cheapest source first and go on while the code is zero. Nothing is kept between
 * calls.
 */
#include "core/geometry/relations/operator_internal_relation_utils.h"

#include "core/geometry/base/straightened.h"
#include "core/geometry/indexes/straight_segments.h"
#include "core/geometry/model/envelope.h"
#include "core/geometry/model/internal_utils.h"
#include "core/geometry/model/multi_point.h"
#include "core/geometry/model/point.h"
#include "core/geometry/model/polygon.h"
#include "core/geometry/model/polyline.h"
#include "core/geometry/relations/polygon_utils.h"
#include "core/geometry/relations/rasterized_geometry_2d.h"

namespace Vorl_runtimecore::Geometry {
namespace {

using Quick_tests = OperatorInternalRelationUtils;

// Every hit other than undecided and inside counts as disjoint, so a new hit type would need a
// case of its own here.
int quick_code_of(Rasterized_geometry_2D::Hit_type hit) {
    if (hit == Rasterized_geometry_2D::undecided)
        return Quick_tests::undecided;
    return hit == Rasterized_geometry_2D::inside ? Quick_tests::contains : Quick_tests::disjoint;
}

// Asks the raster of the first operand about the envelope of the second. The answer carries over
// whatever the shape in that envelope: if the box is inside, so is all it encloses, and if the box
// is clear, so is its content.
int quick_test_by_raster(const Geometry& a, const Geometry& b) {
    const Rasterized_geometry_2D* raster = raster_of(a);
    if (!raster)
        return Quick_tests::undecided;
    return quick_code_of(raster->query_envelope_in_geometry(b.get_envelope_2D()));
}

// Compares squared distances, which spares a root for each point; a distance of exactly the
// tolerance still counts as near. An empty span has no near point.
bool has_point_near(std::span<const Point_2D> points, Point_2D point, double tolerance) {
    return std::ranges::any_of(points, [&](Point_2D other) {
        return Point_2D::sqr_distance(point, other) <= tolerance * tolerance;
    });
}

// Only open paths have ends in this sense. The test for emptiness must come first, since front and
// back are undefined on an empty span.
bool has_open_end_near(const Polyline& polyline, Point_2D point, double tolerance) {
    for (std::int64_t path = 0; path < polyline.get_path_count(); ++path) {
        const std::span<const Point_2D> points = polyline.get_path_points(path);
        if (!points.empty() && !polyline.is_closed_path(path) &&
            has_point_near(std::array{points.front(), points.back()}, point, tolerance))
            return true;
    }
    return false;
}

// Replaces curves by straight pieces that may stray from them by the deviation, so the box grows
// by that much on top of the tolerance. Otherwise a curve that just reaches the box could be
// missed. Without curves the tolerance alone is used.
bool paths_come_near_box(const Multi_path& geometry, const Envelope_2D& box, double tolerance) {
    const double deviation = Straightened::practical_deviation(geometry, tolerance);
    const double reach = tolerance + (has_curves(geometry) ? deviation : 0);
    const Envelope_2D outer = box.get_inflated(reach, reach);
    return any_segment(
        Straightened(geometry, deviation).get_paths(),
        [&](std::int64_t, Point_2D from, Point_2D to) { return outer.clip_line(from, to) != 0; });
}

// What the envelope and the raster of a multipath say about a box.
int quick_test_without_vertices(const Multi_path& a, const Envelope_2D& b, double tolerance) {
    // The envelope is inflated before the test, so within means that the geometry keeps at least
    // the tolerance away from the sides of the box.
    if (b.contains(a.get_envelope_2D().get_inflated(tolerance, tolerance)))
        return Quick_tests::within;
    // Raises no_raster (-1) to undecided (0). The callers treat every nonzero code as final, so a
    // -1 let through here would end their test before any path is looked at.
    return std::max(Quick_tests::QuickTest2DMVEnvelopeRasterOnly(a, b, tolerance), 0);
}

// Contact alone refutes disjoint, so a caller asking for that gets a final answer. For other
// relations contact does not say which one holds, and the full predicate has to run.
int quick_code_of_contact(bool in_contact, int relation) {
    if (!in_contact)
        return Quick_tests::disjoint;
    return relation == Quick_tests::disjoint ? Quick_tests::intersects : Quick_tests::undecided;
}

// The default case casts to Polygon unchecked. That relies on QuickTest2D having converted
// segments before it comes here.
int quick_test_against_point(const Geometry& a, Point_2D b, double tolerance, int relation) {
    switch (a.get_geometry_type()) {
    case Geometry::GEOMETRY_POINT:
        return Quick_tests::QuickTest2DPointPoint(static_cast<const Point&>(a).get_xy(), b,
                                                  tolerance);
    case Geometry::GEOMETRY_ENVELOPE:
        return Quick_tests::QuickTest2DEnvelopePoint(a.get_envelope_2D(), b, tolerance);
    case Geometry::GEOMETRY_MULTI_POINT:
        return Quick_tests::QuickTest2DMultiPointPoint(static_cast<const Multi_point&>(a), b,
                                                       tolerance);
    case Geometry::GEOMETRY_POLYLINE:
        return Quick_tests::QuickTest2DPolylinePoint(static_cast<const Polyline&>(a), b, tolerance,
                                                     relation);
    default:
        return Quick_tests::QuickTest2DPolygonPoint(static_cast<const Polygon&>(a), b, tolerance);
    }
}

// Needs no case for a point: a point ranks below an envelope, so QuickTest2D has exchanged such a
// pair and sent it to the point tests.
int quick_test_against_box(const Geometry& a, const Envelope_2D& b, double tolerance,
                           int relation) {
    switch (a.get_geometry_type()) {
    case Geometry::GEOMETRY_ENVELOPE:
        return Quick_tests::QuickTest2DEnvelopeEnvelope(a.get_envelope_2D(), b, tolerance);
    case Geometry::GEOMETRY_MULTI_POINT:
        return Quick_tests::QuickTest2DMultiPointEnvelope(static_cast<const Multi_point&>(a), b,
                                                          tolerance, relation);
    case Geometry::GEOMETRY_POLYLINE:
        return Quick_tests::QuickTest2DPolylineEnvelope(static_cast<const Polyline&>(a), b,
                                                        tolerance, relation);
    default:
        return Quick_tests::QuickTest2DPolygonEnvelope(static_cast<const Polygon&>(a), b, tolerance,
                                                       relation);
    }
}

} // namespace

// Each step narrows what the later ones must handle, so their order matters. The casts at the end
// are unchecked and depend on segments being converted and the types being in order.
int OperatorInternalRelationUtils::QuickTest2D(const Geometry& a, const Geometry& b,
                                               double tolerance, int relation) {
    // One envelope is inflated by the tolerance, so boxes with a gap no wider than that along
    // either axis go on to the real tests.
    if (!a.get_envelope_2D()
             .get_inflated(tolerance, tolerance)
             .is_intersecting(b.get_envelope_2D()))
        return disjoint;
    const Geometry_type type_a = a.get_geometry_type(), type_b = b.get_geometry_type();
    // The second operand may still be a segment at this point; the inner call then converts it at
    // the next test.
    if (Geometry::is_segment(type_a))
        return QuickTest2D(*Internal_utils::convert_geometry(a.clone()), b, tolerance, relation);
    if (Geometry::is_segment(type_b))
        return QuickTest2D(a, *Internal_utils::convert_geometry(b.clone()), tolerance, relation);
    // Type numbers rise in the order point, envelope, multipoint, polyline, polygon.
    if (type_a < type_b)
        return ReverseResult(QuickTest2D(b, a, tolerance, ReverseResult(relation)));

    // The relation is reversed on the way in and the result on the way out. For a point asked to
    // be within (2) a polygon, the inner call looks for contains (1), and its contains comes back
    // as within.
    if (type_b == Geometry::GEOMETRY_POINT)
        return quick_test_against_point(a, static_cast<const Point&>(b).get_xy(), tolerance,
                                        relation);
    if (type_b == Geometry::GEOMETRY_ENVELOPE)
        return quick_test_against_box(a, b.get_envelope_2D(), tolerance, relation);
    // The second operand is now neither a point nor an envelope and ranks no higher than the
    // first, so it must be a multipoint as well.
    if (type_a == Geometry::GEOMETRY_MULTI_POINT)
        return QuickTest2DMultiPointMultiPoint(static_cast<const Multi_point&>(a),
                                               static_cast<const Multi_point&>(b), tolerance,
                                               relation);
    // What is left is a polyline or polygon against a multipoint, polyline or polygon. The
    // relation is not passed on, as a raster gives the same answer for each.
    return QuickTest2DMVMVRasterOnly(static_cast<const Multi_vertex_geometry&>(a),
                                     static_cast<const Multi_vertex_geometry&>(b), tolerance);
}

int OperatorInternalRelationUtils::QuickTest2D_Accelerated_DisjointOrContains(const Geometry& a,
                                                                              const Geometry& b,
                                                                              double) {
    const int code = quick_test_by_raster(a, b);
    // The second raster is asked with exchanged operands, so its contains has to be turned into
    // within; disjoint and undecided stay as they are under the reversal.
    return code != undecided ? code : ReverseResult(quick_test_by_raster(b, a));
}

int OperatorInternalRelationUtils::QuickTest2DMVMVRasterOnly(const Multi_vertex_geometry& a,
                                                             const Multi_vertex_geometry& b,
                                                             double) {
    // Consults one raster only: that of the first operand if it has one, even if its answer is
    // undecided, and else that of the second. With no raster on either side the result is
    // undecided, not no_raster.
    return raster_of(a) ? quick_test_by_raster(a, b) : ReverseResult(quick_test_by_raster(b, a));
}

int OperatorInternalRelationUtils::QuickTest2DMVPointRasterOnly(const Multi_vertex_geometry& a,
                                                                Point_2D b, double) {
    const Rasterized_geometry_2D* raster = raster_of(a);
    // Keeps a missing raster (-1) apart from an undecided one (0). Callers must therefore test for
    // a code above zero or clamp it, not just for nonzero.
    return raster ? quick_code_of(raster->query_point_in_geometry(b)) : no_raster;
}

int OperatorInternalRelationUtils::QuickTest2DMVEnvelopeRasterOnly(const Multi_vertex_geometry& a,
                                                                   const Envelope_2D& b, double) {
    const Rasterized_geometry_2D* raster = raster_of(a);
    return raster ? quick_code_of(raster->query_envelope_in_geometry(b)) : no_raster;
}

int OperatorInternalRelationUtils::QuickTest2DPointPoint(Point_2D a, Point_2D b, double tolerance) {
    return Point_2D::sqr_distance(a, b) <= tolerance * tolerance ? equals : disjoint;
}

int OperatorInternalRelationUtils::QuickTest2DEnvelopePoint(const Envelope_2D& a, Point_2D b,
                                                            double tolerance) {
    // Splits the plane into three zones. For a box from 0 to 10 on both axes and a tolerance of
    // 0.1, the inner box runs from 0.1 to 9.9 and the outer from -0.1 to 10.1: (5, 5) is
    // contained, (9.95, 5) touches and (10.2, 5) is disjoint.
    return QuickTest2DEnvelopePoint(a.get_inflated(tolerance, tolerance),
                                    a.get_inflated(-tolerance, -tolerance), b);
}

int OperatorInternalRelationUtils::QuickTest2DEnvelopePoint(const Envelope_2D& outer,
                                                            const Envelope_2D& inner, Point_2D b) {
    // The inner box has to be asked first, because the outer one holds its points too and would
    // report them as touching.
    if (inner.contains(b))
        return contains;
    return outer.contains(b) ? touches : disjoint;
}

int OperatorInternalRelationUtils::QuickTest2DMultiPointPoint(const Multi_point& a, Point_2D b,
                                                              double tolerance) {
    if (!has_point_near(a.get_points(), b, tolerance))
        return disjoint;
    // Goes by the number of stored points, so two coincident points near the given one make
    // contains, not equals.
    return a.get_point_count() == 1 ? equals : contains;
}

int OperatorInternalRelationUtils::QuickTest2DPolylinePoint(const Polyline& a, Point_2D b,
                                                            double tolerance, int relation) {
    // The relation is tested as bits, so within (2), crosses (16) and overlaps (32) stop here
    // before any vertex is read.
    if (!(relation & (contains | disjoint | touches | intersects)))
        return no_this_relation;
    // Only a positive code is final; both no_raster and undecided go on to the vertices.
    if (const int code = QuickTest2DMVPointRasterOnly(a, b, tolerance); code > 0)
        return code;
    // The open ends must be tried before the line test, which would find an end to be on the line
    // and lose the difference between touches and contains.
    if (has_open_end_near(a, b, tolerance))
        return touches;
    // Away from the open ends a point can't touch the polyline, so the search along its segments
    // is saved.
    if (relation == touches)
        return no_this_relation;
    Polygon_utils::Pi_p_result location;
    Polygon_utils::test_points_on_polyline_2D_(a, &b, 1, tolerance, &location);
    const bool is_on_line = location != Polygon_utils::pi_p_outside;
    // These two relations ask only for contact, so the answer is given in those terms. For others,
    // a point on the line and away from its ends is contained.
    if (relation == disjoint || relation == intersects)
        return is_on_line ? intersects : disjoint;
    return is_on_line ? contains : no_this_relation;
}

// The location relative to the border comes from the polygon test with the tolerance; what is
// neither outside nor inside lies on the border and touches.
int OperatorInternalRelationUtils::QuickTest2DPolygonPoint(const Polygon& a, Point_2D b,
                                                           double tolerance) {
    const auto location = Polygon_utils::is_point_in_polygon_2D(a, b, tolerance);
    if (location == Polygon_utils::pi_p_outside)
        return disjoint;
    return location == Polygon_utils::pi_p_inside ? contains : touches;
}

int OperatorInternalRelationUtils::QuickTest2DEnvelopeEnvelope(const Envelope_2D& a,
                                                               const Envelope_2D& b,
                                                               double tolerance) {
    // Each test adds its bit, so boxes that contain each other give 1 | 2 = 3, which is equals.
    // Exact containment goes first, so that a sliver within the other box is settled before the
    // shrunken boxes are compared.
    if (const int code = a.contains(b) * contains | b.contains(a) * within)
        return code;
    const Envelope_2D outer_a = a.get_inflated(tolerance, tolerance);
    const Envelope_2D outer_b = b.get_inflated(tolerance, tolerance);
    // Boxes that meet only in the band along their borders touch. With x from 0 to 10 and from 10
    // to 20, the same y range and a tolerance of 0.1, the shrunken boxes end at 9.9 and start at
    // 10.1, while the inflated ones meet.
    if (!a.get_inflated(-tolerance, -tolerance)
             .is_intersecting(b.get_inflated(-tolerance, -tolerance)))
        return outer_a.is_intersecting(outer_b) ? touches : disjoint;
    // Containment again, now up to the tolerance: x ranges 0 to 10 and 0.05 to 10.05 with equal y
    // ranges and a tolerance of 0.1 fit into each other's inflated box and so are equal. If
    // neither fits, the boxes overlap.
    const int code = outer_a.contains(b) * contains | outer_b.contains(a) * within;
    return code != undecided ? code : overlaps;
}

int OperatorInternalRelationUtils::QuickTest2DMultiPointEnvelope(const Multi_point& a,
                                                                 const Envelope_2D& b,
                                                                 double tolerance, int relation) {
    // Both boxes are made once here and shared by all points of the loop.
    const Envelope_2D outer = b.get_inflated(tolerance, tolerance);
    const Envelope_2D inner = b.get_inflated(-tolerance, -tolerance);
    int seen = 0;
    for (const Point_2D point : a.get_points()) {
        const int code = QuickTest2DEnvelopePoint(outer, inner, point);
        // A single point in or on the box refutes disjoint, so the remaining points need not be
        // read.
        if (code != disjoint && relation == disjoint)
            return intersects;
        seen |= code;
    }
    // Also the result for a multipoint without points, as nothing has been collected then.
    if ((seen & ~disjoint) == 0)
        return disjoint;
    // The codes collected have the box as first operand, so contains for every point means that
    // the multipoint is within. One point inside and one outside give 1 | 4 = 5, which is
    // overlaps.
    return seen == contains ? within : overlaps;
}

int OperatorInternalRelationUtils::QuickTest2DPolylineEnvelope(const Multi_path& a,
                                                               const Envelope_2D& b,
                                                               double tolerance, int relation) {
    if (const int code = quick_test_without_vertices(a, b, tolerance))
        return code;
    return quick_code_of_contact(paths_come_near_box(a, b, tolerance), relation);
}

// Unlike a polyline, a polygon can hold the box with all its rings far away, so a test of the
// paths alone would take such a box for disjoint.
int OperatorInternalRelationUtils::QuickTest2DPolygonEnvelope(const Polygon& a,
                                                              const Envelope_2D& b,
                                                              double tolerance, int relation) {
    if (const int code = quick_test_without_vertices(a, b, tolerance))
        return code;
    // Where no ring comes near, one corner speaks for the whole box.
    return quick_code_of_contact(QuickTest2DPolygonPoint(a, b.query_corner(0), tolerance) !=
                                         disjoint ||
                                     paths_come_near_box(a, b, tolerance),
                                 relation);
}

int OperatorInternalRelationUtils::QuickTest2DMultiPointMultiPoint(const Multi_point& a,
                                                                   const Multi_point& b,
                                                                   double tolerance, int relation) {
    // For within, the points of the first operand are sought in the second; for contains and
    // equals it is the other way round.
    const bool seek_a =
        relation == within || (relation == overlaps && a.get_point_count() < b.get_point_count());
    const bool asks_for_contact = relation == disjoint || relation == intersects;
    bool found_any = false;
    for (const Point_2D point : (seek_a ? a : b).get_points()) {
        if (has_point_near((seek_a ? b : a).get_points(), point, tolerance)) {
            if (asks_for_contact)
                return intersects;
            // Equals (3) serves as a mask here that matches contains, within and equals. One point
            // without a partner rules out a positive answer, and the full predicate is left to
            // decide.
            found_any = true;
        } else if (relation & equals) {
            return undecided;
        } else if (relation == overlaps && found_any) {
            return overlaps;
        }
    }
    if (asks_for_contact)
        return disjoint;
    // The loop has found each point of the second operand in the first. Equality needs the
    // converse too, which is the same search with the operands exchanged.
    if (relation == equals)
        return QuickTest2DMultiPointMultiPoint(b, a, tolerance, contains) == contains ? equals
                                                                                      : undecided;
    // Containment gets here only if no sought point was missed, which also holds if there was none
    // to seek.
    return relation == contains || relation == within ? relation : undecided;
}

// Like the four tests after it, gives undecided if neither operand has a raster, and never
// no_raster.
int OperatorInternalRelationUtils::QuickTest2DPolylineMultiPoint(const Polyline& a,
                                                                 const Multi_point& b,
                                                                 double tolerance) {
    return QuickTest2DMVMVRasterOnly(a, b, tolerance);
}

int OperatorInternalRelationUtils::QuickTest2DPolygonMultiPoint(const Polygon& a,
                                                                const Multi_point& b,
                                                                double tolerance) {
    return QuickTest2DMVMVRasterOnly(a, b, tolerance);
}

int OperatorInternalRelationUtils::QuickTest2DPolylinePolyline(const Polyline& a, const Polyline& b,
                                                               double tolerance) {
    return QuickTest2DMVMVRasterOnly(a, b, tolerance);
}

int OperatorInternalRelationUtils::QuickTest2DPolygonPolyline(const Polygon& a, const Polyline& b,
                                                              double tolerance) {
    return QuickTest2DMVMVRasterOnly(a, b, tolerance);
}

int OperatorInternalRelationUtils::QuickTest2DPolygonPolygon(const Polygon& a, const Polygon& b,
                                                             double tolerance) {
    return QuickTest2DMVMVRasterOnly(a, b, tolerance);
}

// From here on the overloads only take the coordinates out of the model objects, so that the rules
// for the tolerance stay in one place.
int OperatorInternalRelationUtils::QuickTest2DPointPoint(const Point& a, const Point& b,
                                                         double tolerance) {
    return QuickTest2DPointPoint(a.get_xy(), b.get_xy(), tolerance);
}

int OperatorInternalRelationUtils::QuickTest2DEnvelopePoint(const Envelope& a, const Point& b,
                                                            double tolerance) {
    return QuickTest2DEnvelopePoint(a.get_envelope_2D(), b.get_xy(), tolerance);
}

int OperatorInternalRelationUtils::QuickTest2DMultiPointPoint(const Multi_point& a, const Point& b,
                                                              double tolerance) {
    return QuickTest2DMultiPointPoint(a, b.get_xy(), tolerance);
}

// The relation shapes the answer: for the same point midway on the line, asking for contains gives
// contains and asking for intersects gives intersects.
int OperatorInternalRelationUtils::QuickTest2DPolylinePoint(const Polyline& a, const Point& b,
                                                            double tolerance, int relation) {
    return QuickTest2DPolylinePoint(a, b.get_xy(), tolerance, relation);
}

int OperatorInternalRelationUtils::QuickTest2DPolygonPoint(const Polygon& a, const Point& b,
                                                           double tolerance) {
    return QuickTest2DPolygonPoint(a, b.get_xy(), tolerance);
}

int OperatorInternalRelationUtils::QuickTest2DEnvelopeEnvelope(const Envelope& a, const Envelope& b,
                                                               double tolerance) {
    return QuickTest2DEnvelopeEnvelope(a.get_envelope_2D(), b.get_envelope_2D(), tolerance);
}

// The result is that of the multipoint to the box, so containment shows as within and never as
// contains.
int OperatorInternalRelationUtils::QuickTest2DMultiPointEnvelope(const Multi_point& a,
                                                                 const Envelope& b,
                                                                 double tolerance, int relation) {
    return QuickTest2DMultiPointEnvelope(a, b.get_envelope_2D(), tolerance, relation);
}

int OperatorInternalRelationUtils::QuickTest2DPolylineEnvelope(const Multi_path& a,
                                                               const Envelope& b, double tolerance,
                                                               int relation) {
    return QuickTest2DPolylineEnvelope(a, b.get_envelope_2D(), tolerance, relation);
}

// Contact is conclusive only when disjoint is asked for; with another relation it can come back as
// undecided.
int OperatorInternalRelationUtils::QuickTest2DPolygonEnvelope(const Polygon& a, const Envelope& b,
                                                              double tolerance, int relation) {
    return QuickTest2DPolygonEnvelope(a, b.get_envelope_2D(), tolerance, relation);
}

} // namespace Vorl_runtimecore::Geometry
