// Each predicate scans the boundaries first. A proper crossing settles it, and without any contact
// one vertex of each path does; only boundaries that touch need the intersection matrix.

#include "core/geometry/indexes/quad_tree.h"
#include "core/geometry/model/dynamic_array.h"
#include "core/geometry/model/polyline.h"
#include "core/geometry/overlay/clipper.h"
#include "core/geometry/relations/envelope_relations.h"
#include "core/geometry/relations/linear_paths.h"
#include "core/geometry/relations/pair_wise_intersector.h"
#include "core/geometry/relations/path_relations.h"
#include "core/geometry/relations/point_relations.h"
#include "core/geometry/relations/relational_operations_matrix.h"

namespace Vorl_runtimecore::Geometry {
namespace {

// Where the paths of `b` lie in a polygon whose rings they don't meet.
Point_places locate_paths(const Polygon& polygon, const Multi_path& b) {
    const Envelope_2D window = polygon.get_envelope_2D();
    Dynamic_array<Point_2D, 16> starts;
    std::int64_t path_count = b.get_path_count();
    const auto consider = [&](std::int64_t path) {
        const std::span<const Point_2D> points = b.get_path_points(path);
        if (points.empty())
            --path_count;
        else if (window.contains(points[0]))
            starts.add(points[0]);
    };

    const auto& accelerators = b.get_impl_()->get_accelerators_();
    const Quad_tree_impl* tree = accelerators ? accelerators->get_quad_tree_for_paths() : nullptr;
    if (tree) {
        path_count = tree->get_element_count();
        auto hits = tree->get_iterator(window, 0.0);
        for (std::int64_t hit = hits.next(); hit >= 0; hit = hits.next())
            consider(tree->get_element(hit));
    } else {
        for (std::int64_t path = 0; path < b.get_path_count(); ++path)
            consider(path);
    }
    Point_places places = locate_points(polygon, {starts.data(), starts.data() + starts.size()}, 0);
    places.exterior |= starts.size() < path_count;
    return places;
}

// For `contains`, `disjoint`, and `crosses` with a line or `overlaps` with an area.
bool relate_without_contact(const Polygon& a, const Multi_path& b, Relation relation) {
    const Point_places of_b = locate_paths(a, b);
    if (b.get_dimension() == 1)
        return of_b.imply(relation);
    if (relation != Relation::overlaps && !of_b.imply(relation))
        return false;
    const Point_places of_a = locate_paths(static_cast<const Polygon&>(b), a);
    if (relation != Relation::overlaps)
        return of_a.imply(Relation::disjoint);
    // A ring inside the other polygon has that polygon's interior on its outer side too.
    return (of_a.interior || of_b.interior) && (of_a.exterior || of_b.interior) &&
           (of_b.exterior || of_a.interior);
}

enum class Boundary_contact { none, touching, same_side, crossing };

// A line that leaves a ring where another ring touches it may well stay inside the polygon.
bool rings_meet_at(const Multi_path& area, const Pair_wise_intersector::Contact& crossing,
                   double tolerance) {
    if (area.get_dimension() < 2 || area.get_path_count() < 2)
        return false;
    const Point_2D along = crossing.red_to - crossing.red_from;
    const double reach = std::max(tolerance / crossing.red_length(), 1e-12);
    Polyline probe;
    probe.start_path(crossing.red_from + along * (crossing.on_red[0] - reach));
    probe.line_to(crossing.red_from + along * (crossing.on_red[0] + reach));
    int segments = 0;
    return Pair_wise_intersector::any_contact(*area.get_impl_(), *probe.get_impl_(), tolerance,
                                              [&](const auto&) { return ++segments > 1; });
}

// `same_side` is for simple polygons that run along each other the same way, so that their
// interiors meet; it counts as `touching` unless the caller would stop at it.
Boundary_contact scan_boundaries(const Polygon& a, const Multi_path& b, double tolerance,
                                 bool stop_at_same_side) {
    stop_at_same_side = stop_at_same_side && b.get_dimension() == 2 &&
                        a.get_impl_()->get_is_simple(0) > 0 && b.get_impl_()->get_is_simple(0) > 0;
    Boundary_contact found = Boundary_contact::none;
    const auto classify = [&](const Pair_wise_intersector::Contact& contact) {
        if (contact.is_proper_crossing() && !rings_meet_at(a, contact, tolerance) &&
            !rings_meet_at(b, contact, tolerance))
            found = Boundary_contact::crossing;
        else if (stop_at_same_side && contact.runs_same_way() && contact.length() > tolerance)
            found = Boundary_contact::same_side;
        else
            found = Boundary_contact::touching;
        return found != Boundary_contact::touching;
    };
    Pair_wise_intersector::any_contact(*a.get_impl_(), *b.get_impl_(), tolerance,
                                       std::ref(classify));
    return found;
}

// Leaves out what lies far from where both operands are. The pattern must not ask about the outside
// of an operand beyond whose envelope the other one reaches.
bool matches_where_both_are(const Multi_path& a, const Multi_path& b, double tolerance,
                            std::string_view pattern, Progress_tracker* tracker) {
    const double margin = 1000 * tolerance;
    Envelope_2D window = a.get_envelope_2D().get_inflated(margin, margin);
    window.intersect(b.get_envelope_2D().get_inflated(margin, margin));
    const auto clipped = [&](const Multi_path& geometry) {
        // The clipper only reads.
        std::shared_ptr<Geometry> borrowed(std::shared_ptr<void>(),
                                           const_cast<Multi_path*>(&geometry));
        return geometry.get_point_count() > 10 ? Clipper::clip(borrowed, window, tolerance, 0)
                                               : borrowed;
    };
    return Relational_operations_matrix::compute(*clipped(a), *clipped(b), tolerance, tracker)
        .matches(pattern);
}

bool reaches_beyond_envelope_of(const Geometry& a, const Geometry& b, double tolerance) {
    return !envelope_inf_contains_envelope_(b.get_envelope_2D(), a.get_envelope_2D(), tolerance);
}

bool polygon_contains_multi_path_(const Polygon& a, const Multi_path& b, double tolerance,
                                  Progress_tracker* tracker) {
    if (reaches_beyond_envelope_of(b, a, tolerance))
        return false;
    const Boundary_contact contact = scan_boundaries(a, b, tolerance, false);
    if (contact == Boundary_contact::none)
        return relate_without_contact(a, b, Relation::contains);
    return contact == Boundary_contact::touching &&
           matches_where_both_are(a, b, tolerance, "T*****F**", tracker);
}

bool polygon_touches_multi_path_(const Polygon& a, const Multi_path& b, double tolerance,
                                 Progress_tracker* tracker) {
    return scan_boundaries(a, b, tolerance, true) == Boundary_contact::touching &&
           matches_where_both_are(a, b, tolerance, "F********", tracker);
}

// Crosses for a line and overlaps for an area: the interiors meet, and neither lies in the other.
bool polygon_shares_part(const Polygon& a, const Multi_path& b, double tolerance, Relation relation,
                         Progress_tracker* tracker) {
    const bool a_leaves = b.get_dimension() == 1 || reaches_beyond_envelope_of(a, b, tolerance);
    const bool b_leaves = reaches_beyond_envelope_of(b, a, tolerance);
    const Boundary_contact contact = scan_boundaries(a, b, tolerance, a_leaves && b_leaves);
    if (contact == Boundary_contact::none)
        return relate_without_contact(a, b, relation);
    if (contact != Boundary_contact::touching)
        return true;
    const char pattern[] = {
        'T', '*', a_leaves ? '*' : 'T', '*', '*', '*', b_leaves ? '*' : 'T', '*', '*', 0};
    return matches_where_both_are(a, b, tolerance, pattern, tracker);
}

bool polygon_equals_polygon_(const Polygon& a, const Polygon& b, double tolerance) {
    const auto vertex_count =
        static_cast<double>(std::max(a.get_point_count(), b.get_point_count()));
    if (!(std::abs(a.calculate_length_2D() - b.calculate_length_2D()) <=
          vertex_count * 4 * tolerance))
        return false;
    // The direction tells a ring's inner side from its outer, not how somebody drew the polygon.
    if ((a.calculate_area_2D() < 0) != (b.calculate_area_2D() < 0)) {
        Polygon reversed = b;
        reversed.reverse_all_paths();
        return linear_path_equals_linear_path_(a, reversed, tolerance, true);
    }
    return linear_path_equals_linear_path_(a, b, tolerance, true);
}

} // namespace

bool polygon_disjoint_multi_path_(const Polygon& a, const Multi_path& b, double tolerance) {
    return !linear_path_intersects_linear_path_(a, b, tolerance) &&
           relate_without_contact(a, b, Relation::disjoint);
}

bool polygon_relate_multi_path_(const Polygon& a, const Multi_path& b, double tolerance,
                                Relation relation, Progress_tracker* tracker) {
    const bool is_area = b.get_dimension() == 2;
    switch (relation) {
    case Relation::contains:
        return polygon_contains_multi_path_(a, b, tolerance, tracker);
    case Relation::within:
        return is_area &&
               polygon_contains_multi_path_(static_cast<const Polygon&>(b), a, tolerance, tracker);
    case Relation::equals:
        return is_area && polygon_equals_polygon_(a, static_cast<const Polygon&>(b), tolerance);
    case Relation::disjoint:
        return polygon_disjoint_multi_path_(a, b, tolerance);
    case Relation::touches:
        return polygon_touches_multi_path_(a, b, tolerance, tracker);
    case Relation::crosses:
    case Relation::overlaps:
        return is_area == (relation == Relation::overlaps) &&
               polygon_shares_part(a, b, tolerance, relation, tracker);
    default:
        return false;
    }
}

} // namespace Vorl_runtimecore::Geometry
