/*
 * Decides how a polyline or polygon relates to another path or to a box. Arcs are first replaced
 * by straight lines, and disjointness is settled on those lines before any other relation is
 * considered. The rest goes to a routine chosen by the dimension of the operands, and a relation
 * that cannot hold for that pair comes out false. A box is judged by envelopes where they suffice;
 * otherwise the point, line or ring that matches its dimension takes its place.
 */
#include "core/geometry/relations/path_relations.h"

#include "core/geometry/indexes/straight_segments.h"
#include "core/geometry/overlay/topological_operations.h"
#include "core/geometry/relations/envelope_relations.h"
#include "core/geometry/relations/linear_paths.h"
#include "core/geometry/relations/point_relations.h"
#include "core/geometry/relations/polygon_utils.h"

namespace Vorl_runtimecore::Geometry {
namespace {

// For lines that meet in points only: `touches` if each is an end of one of them, else `crosses`.
Relation relation_of_meeting_points(const Multi_path& a, const Multi_path& b, double tolerance) {
    std::vector<Point_2D> meetings;
    // Anything but a meeting in points alone gives unknown, which equals neither relation the
    // caller compares it with, so both touches and crosses come out false.
    if (linear_path_intersects_linear_path_max_dim_(a, b, tolerance, &meetings) != 0)
        return Relation::unknown;
    std::vector<Point_2D> ends;
    for (const Multi_path* lines : {&a, &b}) {
        const std::unique_ptr<Geometry> boundary = lines->get_boundary();
        std::ranges::copy(Point_set(*boundary).get(), std::back_inserter(ends));
    }
    // One meeting away from all the ends is enough for crosses. A line from (0,0) to (10,0) and
    // one from (5,0) to (5,5) meet at (5,0), an end of the second, so they touch; start the second
    // at (5,-5) and they cross.
    return locate_points(ends, meetings, tolerance).exterior ? Relation::crosses
                                                             : Relation::touches;
}

bool polyline_relate_polyline_(const Multi_path& a, const Multi_path& b, double tolerance,
                               Relation relation) {
    // Disjoint never arrives here, because relate_paths answers it beforehand.
    switch (relation) {
    case Relation::contains:
        return linear_path_within_linear_path_(b, a, tolerance, false);
    case Relation::within:
        return linear_path_within_linear_path_(a, b, tolerance, false);
    case Relation::equals:
        return linear_path_equals_linear_path_(a, b, tolerance, false);
    case Relation::touches:
    case Relation::crosses:
        return relation_of_meeting_points(a, b, tolerance) == relation;
    case Relation::overlaps:
        return linear_path_overlaps_linear_path_(a, b, tolerance);
    default:
        return false;
    }
}

bool paths_disjoint_envelope(const Multi_path& a, const Envelope_2D& b, double tolerance) {
    // The envelope test catches a path that lies wholly inside the box, whether or not it comes
    // near the box's sides.
    if (envelope_inf_contains_envelope_(b, a.get_envelope_2D(), tolerance) ||
        linear_path_intersects_envelope_(a, b, tolerance))
        return false;
    // No ring comes near, so one point speaks for the whole box.
    return a.get_dimension() == 1 || !Polygon_utils::is_point_in_polygon_2D(
                                         static_cast<const Polygon&>(a), b.query_corner(0), 0);
}

// For a box with an area.
bool polyline_relate_envelope_(const Multi_path& a, const Envelope_2D& b, double tolerance,
                               Relation relation) {
    const bool enters = any_segment(*a.get_impl_(), [&](std::int64_t, Point_2D from, Point_2D to) {
        return segment_enters_envelope(from, to, b, tolerance);
    });
    // With no segment going in, only touches is left, and it still needs the path to come within
    // the tolerance.
    if (!enters)
        return relation == Relation::touches && !paths_disjoint_envelope(a, b, tolerance);
    // For the box (0,0) to (10,10), a line from (2,2) to (8,8) stays and is within; one from (2,2)
    // to (20,8) crosses.
    const bool stays = envelope_inf_contains_envelope_(b, a.get_envelope_2D(), tolerance);
    return relation == (stays ? Relation::within : Relation::crosses);
}

// A box reaches as far as the tolerance along each axis, so further at its corners than the point,
// line or ring that stands in for it. What comes near only there touches it.
bool meets_only_a_corner(const Multi_path& a, const Envelope_2D& b, double tolerance) {
    if (paths_disjoint_envelope(a, b, tolerance))
        return false;
    // A box shrunk to a point is compared by its centre, since it has no line or ring to offer.
    if (envelope_dimension(b, tolerance) == 0)
        return relate_to_points(a, std::array{b.get_center()}, tolerance, Relation::disjoint);
    return relate_paths(a, static_cast<const Multi_path&>(*envelope_by_dimension(b, tolerance)),
                        tolerance, Relation::disjoint, nullptr);
}

} // namespace

// What follows an arc as closely as a stored shape does must not be parted from it by the lines
// that stand in for the arc here, so these stay within a quarter of the tolerance.
Plain_paths::Plain_paths(const Multi_path& geometry, double tolerance, Progress_tracker* tracker)
    : lines_(geometry, tolerance / 4) {
    const Multi_path_impl& paths = *geometry.get_impl_();
    // Other geometries skip this pass, so unwound_ stays null and get() hands out lines_.
    if (paths.is_polygon() && paths.get_fill_rule() == Fill_rule::winding &&
        paths.get_is_simple(0) <= 0) {
        // Sharing with an empty owner makes a pointer that counts and deletes nothing; lines_
        // remains owned by this object and outlives the call.
        const std::shared_ptr<const Geometry> borrowed(std::shared_ptr<void>(), &lines_.get());
        unwound_ =
            Topological_operations::planar_simplify(borrowed, tolerance, true, false, tracker);
    }
}

bool relate_paths(const Multi_path& a, const Multi_path& b, double tolerance, Relation relation,
                  Progress_tracker* tracker) {
    // Disjointness needs only the straightened lines, so the costlier simplification in
    // Plain_paths is left out.
    if (relation == Relation::disjoint) {
        const Straightened straight_a(a, tolerance / 4), straight_b(b, tolerance / 4);
        const auto& lines_a = static_cast<const Multi_path&>(straight_a.get());
        const auto& lines_b = static_cast<const Multi_path&>(straight_b.get());
        if (a.get_dimension() == 1)
            return !linear_path_intersects_linear_path_(lines_a, lines_b, tolerance);
        return polygon_disjoint_multi_path_(static_cast<const Polygon&>(lines_a), lines_b,
                                            tolerance);
    }
    const Plain_paths plain_a(a, tolerance, tracker), plain_b(b, tolerance, tracker);
    if (a.get_dimension() == 1)
        return polyline_relate_polyline_(plain_a.get(), plain_b.get(), tolerance, relation);
    return polygon_relate_multi_path_(static_cast<const Polygon&>(plain_a.get()), plain_b.get(),
                                      tolerance, relation, tracker);
}

bool relate_paths_to_envelope(const Multi_path& a, const Envelope_2D& b, double tolerance,
                              Relation relation, Progress_tracker* tracker) {
    // The temporary lives until the whole return expression is done, so the nested call can borrow
    // its lines.
    if (has_curves(a))
        return relate_paths_to_envelope(
            static_cast<const Multi_path&>(Straightened(a, tolerance).get()), b, tolerance,
            relation, tracker);
    if (relation == Relation::disjoint)
        return paths_disjoint_envelope(a, b, tolerance);
    const int dimension = envelope_dimension(b, tolerance);
    if (a.get_dimension() == 1 && dimension == 2)
        return polyline_relate_envelope_(a, b, tolerance, relation);

    const bool stays = envelope_inf_contains_envelope_(b, a.get_envelope_2D(), tolerance);
    // A polyline with a two-dimensional box has already returned, so what this excludes is a
    // polyline held by a box that is only a point.
    const bool is_within = stays && (a.get_dimension() == 2 || dimension == 1);
    if (relation == Relation::within)
        return is_within;
    if (relation == Relation::touches && !is_within && meets_only_a_corner(a, b, tolerance))
        return true;
    if (dimension == 0) {
        if (relation == Relation::equals)
            return envelope_equals_envelope_(a.get_envelope_2D(), b, tolerance);
        return relate_to_points(a, std::array{b.get_center()}, tolerance, relation);
    }
    // Within has been answered above; a path that stays inside the box can now only contain or
    // equal it.
    if (stays && relation != Relation::contains && relation != Relation::equals)
        return false;
    // If the box still has an area here, `a` must be a polygon, which keeps the rule that
    // relate_paths sets for its operands.
    return relate_paths(a, static_cast<const Multi_path&>(*envelope_by_dimension(b, tolerance)),
                        tolerance, relation, tracker);
}

} // namespace Vorl_runtimecore::Geometry
