/*
 * Decides how points, multipoints and boxes relate, within a tolerance. A box counts by its
 * dimension: as a point when both sides are within the tolerance, as its diagonal when one is
 * longer, and as an area when both are. Containment has its own test, with the operands exchanged
 * for `within`. For `touches`, `crosses` and `overlaps`, two boxes are classified once and the
 * result is compared with the relation asked for.
 */
#include "core/geometry/relations/envelope_relations.h"

#include "core/geometry/model/point.h"
#include "core/geometry/model/polygon.h"
#include "core/geometry/model/polyline.h"
#include "core/geometry/relations/point_relations.h"

namespace Vorl_runtimecore::Geometry {
namespace {

// For a point near the box: whether it keeps clear of the ends of each side that has a length.
bool point_within_envelope_(Point_2D point, const Envelope_2D& box, double tolerance) {
    // A side within the tolerance sets no condition, so the caller must have checked that the
    // point is near. With tolerance 0.1 and a box 10 wide and 0.05 high, x = 3 passes at any y,
    // while x = 0.05 fails.
    const auto is_clear = [tolerance](double value, double low, double high) {
        return high - low <= tolerance || (value > low + tolerance && value < high - tolerance);
    };
    return is_clear(point.x, box.xmin, box.xmax) && is_clear(point.y, box.ymin, box.ymax);
}

bool point_touches_envelope_(Point_2D point, const Envelope_2D& box, double tolerance) {
    // A box that counts as a point has no boundary here: a point near it is within it and never
    // touches it.
    return box.get_inflated(tolerance, tolerance).contains(point) &&
           !point_within_envelope_(point, box, tolerance);
}

bool diagonal_enters_envelope(const Envelope_2D& flat, const Envelope_2D& box, double tolerance) {
    return segment_enters_envelope(flat.query_corner(0), flat.query_corner(2), box, tolerance);
}

bool envelope_contains_envelope_(const Envelope_2D& a, const Envelope_2D& b, double tolerance) {
    if (!envelope_inf_contains_envelope_(a, b, tolerance))
        return false;
    const int dimension_a = envelope_dimension(a, tolerance),
              dimension_b = envelope_dimension(b, tolerance);
    if (dimension_a == 0)
        return point_within_envelope_(a.get_center(), b, tolerance);
    if (dimension_b == 0)
        return point_within_envelope_(b.get_center(), a, tolerance);
    // What is left beyond equal or lower dimension is a line near an area. It must enter the area:
    // from (2, 0) to (8, 0) it only runs along the edge of a box from (0, 0) to (10, 10), which
    // does not contain it.
    return dimension_a <= dimension_b || diagonal_enters_envelope(b, a, tolerance);
}

// How two boxes of dimension 1 meet: `touches`, `crosses`, `overlaps`, or `unknown` for any other
// way.
Relation relation_of_diagonals(const Envelope_2D& a, const Envelope_2D& b, double tolerance) {
    double on_a[2], on_b[2];
    const int count = Line::intersect_line_line_({a.query_corner(0), a.query_corner(2)},
                                                 {b.query_corner(0), b.query_corner(2)}, nullptr,
                                                 on_a, on_b, tolerance);
    // A single common point is a crossing only if it is inside both diagonals; at an end of either
    // they touch.
    if (count == 1)
        return on_a[0] > 0 && on_a[0] < 1 && on_b[0] > 0 && on_b[0] < 1 ? Relation::crosses
                                                                        : Relation::touches;
    if (count == 0) // the boxes are near each other, though their diagonals are not
        return Relation::touches;
    // Both must keep a part of their own. On one line, 0 to 10 and 6 to 16 share 0.4 of each and
    // overlap; if one is covered whole, the answer is `unknown`.
    if (on_a[1] - on_a[0] < 1 && std::abs(on_b[1] - on_b[0]) < 1)
        return Relation::overlaps;
    return Relation::unknown;
}

// The same for any two boxes that are not disjoint.
Relation partial_relation_of_envelopes(const Envelope_2D& a, const Envelope_2D& b,
                                       double tolerance) {
    const int dimension_a = envelope_dimension(a, tolerance),
              dimension_b = envelope_dimension(b, tolerance);
    // The three relations read the same both ways, so exchanging the boxes leaves fewer cases:
    // from here on `a` has the lower or an equal dimension.
    if (dimension_a > dimension_b)
        return partial_relation_of_envelopes(b, a, tolerance);
    if (dimension_a == 0)
        return envelope_contains_envelope_(a, b, tolerance) ||
                       envelope_contains_envelope_(b, a, tolerance)
                   ? Relation::unknown
                   : Relation::touches;

    Relation relation;
    // `a` has dimension 1 as well here, since 0 has returned above.
    if (dimension_b == 1) {
        relation = relation_of_diagonals(a, b, tolerance);
    } else if (dimension_a == 1) {
        relation =
            diagonal_enters_envelope(a, b, tolerance) ? Relation::crosses : Relation::touches;
    } else {
        Envelope_2D common = a;
        // The common part must be longer than the tolerance both ways. With tolerance 0.1, x
        // ranges 0 to 10 and 9.95 to 20 share only 0.05, so the boxes touch.
        const bool shares_area = common.intersect(b) && envelope_dimension(common, tolerance) == 2;
        relation = shares_area ? Relation::overlaps : Relation::touches;
    }
    const bool is_nested = envelope_inf_contains_envelope_(a, b, tolerance) ||
                           envelope_inf_contains_envelope_(b, a, tolerance);
    // A box inside the other neither crosses nor overlaps it. `touches` stands, because a line
    // along an edge also lies in the inflated box.
    return is_nested && relation != Relation::touches ? Relation::unknown : relation;
}

} // namespace

bool segment_enters_envelope(Point_2D from, Point_2D to, const Envelope_2D& box, double tolerance) {
    // The box without a margin of one tolerance on each side. If a side is shorter than two
    // tolerances nothing remains, and no segment enters.
    const Envelope_2D core = box.get_inflated(-tolerance, -tolerance);
    const int clipped = core.is_empty() ? 0 : core.clip_line(from, to);
    if (clipped == 0)
        return false;
    return envelope_dimension(Envelope_2D::from_corners(from, to), tolerance) > 0 ||
           (clipped == 4 && point_within_envelope_(from, box, tolerance) &&
            point_within_envelope_(to, box, tolerance));
}

bool point_relate_envelope_(Point_2D a, const Envelope_2D& b, double tolerance, Relation relation) {
    switch (relation) {
    // A point can contain only a box that is itself no more than a point, which makes this the
    // same test as `equals`.
    case Relation::contains:
    case Relation::equals:
        return envelope_equals_envelope_(Envelope_2D::from_corners(a, a), b, tolerance);
    case Relation::within:
        return point_within_envelope_(a, b, tolerance);
    case Relation::touches:
        return point_touches_envelope_(a, b, tolerance);
    default:
        return false;
    }
}

bool multi_point_relate_envelope_(const Multi_point& a, const Envelope_2D& b, double tolerance,
                                  Relation relation) {
    // For a box that counts as a point, `within` needs all points near it and `contains` needs
    // one. The call with `disjoint` skips this block, so it recurses only once.
    if (envelope_dimension(b, tolerance) == 0 && relation != Relation::disjoint) {
        if (relation == Relation::within || relation == Relation::equals)
            return envelope_equals_envelope_(a.get_envelope_2D(), b, tolerance);
        return relation == Relation::contains &&
               !multi_point_relate_envelope_(a, b, tolerance, Relation::disjoint);
    }
    const Envelope_2D reach = b.get_inflated(tolerance, tolerance);
    Point_places places;
    for (const Point_2D point : a.get_points()) {
        if (!reach.contains(point))
            places.exterior = true;
        else if (relation == Relation::disjoint)
            return false;
        else
            (point_within_envelope_(point, b, tolerance) ? places.interior : places.boundary) =
                true;
    }
    // `places` tells where the points lie in the box, so the relation is turned round to be asked
    // from the box's side.
    return places.imply(Relational_operations::converse(relation));
}

bool envelope_relate_envelope_(const Envelope_2D& a, const Envelope_2D& b, double tolerance,
                               Relation relation) {
    switch (relation) {
    case Relation::contains:
        return envelope_contains_envelope_(a, b, tolerance);
    case Relation::within:
        return envelope_contains_envelope_(b, a, tolerance);
    case Relation::equals:
        return envelope_equals_envelope_(a, b, tolerance);
    case Relation::touches:
    case Relation::crosses:
    case Relation::overlaps:
        // `unknown` equals none of the three, so nested boxes give false.
        return partial_relation_of_envelopes(a, b, tolerance) == relation;
    default:
        return false;
    }
}

std::shared_ptr<Geometry> envelope_by_dimension(const Envelope_2D& box, double tolerance) {
    // An empty box is sent to the polygon branch before its centre or corners are used.
    const int dimension = box.is_empty() ? 2 : envelope_dimension(box, tolerance);
    if (dimension == 0)
        return std::make_shared<Point>(box.get_center());
    if (dimension == 1) {
        auto diagonal = std::make_shared<Polyline>();
        // The diagonal keeps the extent of the box: 10 by 0.05 from the origin becomes a line from
        // (0, 0) to (10, 0.05).
        diagonal->add_path(std::array{box.query_corner(0), box.query_corner(2)});
        return diagonal;
    }
    auto polygon = std::make_shared<Polygon>();
    polygon->add_envelope(box, false);
    return polygon;
}

} // namespace Vorl_runtimecore::Geometry
