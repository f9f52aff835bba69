/*
 * Decides a named predicate by tests of rising cost. Envelopes that lie apart settle it first,
 * then the raster of either operand, and only what is still open reaches the exact predicates.
 * Before those run, segments are converted and the operands are put in order of rank, with the
 * relation conversed on a swap, so each exact predicate needs to handle just one order of operand
 * kinds.
 */
#include "core/geometry/relations/relational_operations.h"

#include "core/geometry/base/straightened.h"
#include "core/geometry/model/internal_utils.h"
#include "core/geometry/relations/envelope_relations.h"
#include "core/geometry/relations/path_relations.h"
#include "core/geometry/relations/point_relations.h"
#include "core/geometry/relations/rasterized_geometry_2d.h"

namespace Vorl_runtimecore::Geometry {
namespace {

// Uses the raster of `a` alone and answers in the sense "`a` relation `b`", so a caller that
// exchanges the operands must converse the result.
Relation relation_by_raster_of(const Geometry& a, const Geometry& b, bool extended) {
    const Rasterized_geometry_2D* raster = raster_of(a);
    if (!raster)
        return Relation::unknown;
    const Envelope_2D box = b.get_envelope_2D();
    // A point's envelope is the point itself, so its lower corner serves as the coordinates.
    const auto hit = b.get_geometry_type() == Geometry::GEOMETRY_POINT
                         ? raster->query_point_in_geometry(box.xmin, box.ymin)
                         : raster->query_envelope_in_geometry(box);
    if (hit != Rasterized_geometry_2D::undecided)
        return hit == Rasterized_geometry_2D::inside ? Relation::contains : Relation::disjoint;
    const auto is_inside = [raster](Point_2D vertex) {
        return raster->query_point_in_geometry(vertex) == Rasterized_geometry_2D::inside;
    };
    // One vertex well inside an area proves that the two meet, though not that all of `b` is
    // inside. That is enough to refute `disjoint` but settles no other predicate, hence the flag.
    if (extended && a.get_dimension() == 2 && b.get_impl_() &&
        std::ranges::any_of(b.get_impl_()->get_points(), is_inside))
        return Relation::intersects;
    return Relation::unknown;
}

// The predicates take the operand of the higher rank first.
int operand_rank(const Geometry& geometry) {
    switch (geometry.get_geometry_type()) {
    case Geometry::GEOMETRY_POINT:
        return 0;
    case Geometry::GEOMETRY_ENVELOPE:
        return 1;
    case Geometry::GEOMETRY_MULTI_POINT:
        return 2;
    case Geometry::GEOMETRY_POLYGON:
        return 4;
    default:
        return 3;
    }
}

// For operands in that order, neither of them a segment, whose envelopes meet.
bool relate_ranked(const Geometry& a, const Geometry& b, double tolerance, Relation relation,
                   Progress_tracker* tracker) {
    if (a.get_geometry_type() == Geometry::GEOMETRY_ENVELOPE) {
        // Rank 1 comes first here, so `b` can only be another envelope or a point. The point
        // predicate wants the point first, so "envelope contains point" is asked as "point within
        // envelope".
        const Envelope_2D box_a = a.get_envelope_2D(), box_b = b.get_envelope_2D();
        if (b.get_geometry_type() == Geometry::GEOMETRY_ENVELOPE)
            return envelope_relate_envelope_(box_a, box_b, tolerance, relation);
        return point_relate_envelope_({box_b.xmin, box_b.ymin}, box_a, tolerance,
                                      Relational_operations::converse(relation));
    }
    if (b.get_dimension() == 0)
        return relate_to_points(a, Point_set(b).get(), tolerance, relation);
    // Points as `b` are dealt with above and a single point ranks below an envelope, so `a` must
    // be a multipoint and `b` an envelope.
    if (a.get_dimension() == 0)
        return multi_point_relate_envelope_(static_cast<const Multi_point&>(a), b.get_envelope_2D(),
                                            tolerance, relation);
    if (b.get_geometry_type() == Geometry::GEOMETRY_ENVELOPE)
        return relate_paths_to_envelope(static_cast<const Multi_path&>(a), b.get_envelope_2D(),
                                        tolerance, relation, tracker);
    return relate_paths(static_cast<const Multi_path&>(a), static_cast<const Multi_path&>(b),
                        tolerance, relation, tracker);
}

bool relate_nearby(const Geometry& a, const Geometry& b, double tolerance, Relation relation,
                   Progress_tracker* tracker) {
    // Only a test for `disjoint` asks for the extended answer: `intersects` then differs from the
    // relation and gives false. For `contains`, say, it would wrongly end the search.
    const Relation shown = Relational_operations::try_rasterized_contains_or_disjoint_(
        a, b, relation == Relation::disjoint);
    if (shown != Relation::unknown)
        return shown == relation;

    // The converted copy is a temporary that lives until the nested call has returned.
    if (Geometry::is_segment(a.get_geometry_type()))
        return relate_nearby(*Internal_utils::convert_geometry(a.clone()), b, tolerance, relation,
                             tracker);
    if (Geometry::is_segment(b.get_geometry_type()))
        return relate_nearby(a, *Internal_utils::convert_geometry(b.clone()), tolerance, relation,
                             tracker);
    tolerance =
        Straightened::practical_deviation(a, Straightened::practical_deviation(b, tolerance));
    // "Point within polygon" has ranks 0 and 4, so it becomes "polygon contains point". Symmetric
    // relations pass through `converse` unchanged.
    if (operand_rank(a) < operand_rank(b))
        return relate_ranked(b, a, tolerance, Relational_operations::converse(relation), tracker);
    return relate_ranked(a, b, tolerance, relation, tracker);
}

} // namespace

bool Relational_operations::relate(const Geometry& a, const Geometry& b,
                                   const std::shared_ptr<Spatial_reference>& reference,
                                   Relation relation, Progress_tracker* tracker) {
    const Envelope_2D box_a = a.get_envelope_2D(), box_b = b.get_envelope_2D();
    // Taking the tolerance from the merged envelope makes it independent of the order of the
    // operands.
    Envelope_2D both = box_a;
    both.merge(box_b);
    const double tolerance =
        Internal_utils::calculate_tolerance_from_geometry(reference, both, false);
    if (envelope_disjoint_envelope_(box_a, box_b, tolerance))
        return relation == disjoint;
    return relate_nearby(a, b, tolerance, relation, tracker);
}

Relation Relational_operations::try_rasterized_contains_or_disjoint_(const Geometry& a,
                                                                     const Geometry& b,
                                                                     bool extended) {
    const Relation shown = relation_by_raster_of(a, b, extended);
    // If the raster of `b` shows that it contains `a`, the answer is `within`; `unknown`,
    // `disjoint` and `intersects` stay as they are.
    return shown != unknown ? shown : converse(relation_by_raster_of(b, a, extended));
}

} // namespace Vorl_runtimecore::Geometry
