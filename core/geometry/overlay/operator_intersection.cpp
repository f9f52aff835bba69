/*
 * Intersects a stream of geometries with one fixed geometry, the intersector. `execute` checks the
 * arguments, takes the intersector from its cursor and returns a cursor that works lazily, one
 * input at a time. Each input first meets the quick cases, which answer from boxes, a relation
 * test or point tests; what these leave open is clipped to the common area and goes to the
 * topological overlay. With a dimension mask one input can give up to three results, which wait
 * until later calls fetch them. The acceleration methods at the end build search structures on a
 * geometry beforehand.
 */
#include "core/geometry/overlay/operator_intersection.h"

#include "core/geometry/base/geometry_cursors.h"
#include "core/geometry/base/straightened.h"
#include "core/geometry/model/envelope.h"
#include "core/geometry/model/internal_utils.h"
#include "core/geometry/model/multi_point.h"
#include "core/geometry/model/point.h"
#include "core/geometry/overlay/clipper.h"
#include "core/geometry/overlay/polyline_in_polygon.h"
#include "core/geometry/overlay/topological_operations.h"
#include "core/geometry/relations/operator_internal_relation_utils.h"

namespace Vorl_runtimecore::Geometry {
namespace {

bool are_both(Geometry_type type, const Geometry& a, const Geometry& b) {
    return a.get_geometry_type() == type && b.get_geometry_type() == type;
}

// Both operands must already be known to be points, since the casts are unchecked. The tolerance
// comes from the extent of the two together, so swapping them does not change it.
std::shared_ptr<Geometry> intersect_points_(const std::shared_ptr<Geometry>& a,
                                            const std::shared_ptr<Geometry>& b,
                                            const Spatial_reference* reference) {
    const double tolerance = Internal_utils::calculate_tolerance_from_geometry(
        reference, Internal_utils::get_merged_extent(*a, *b), false);
    return Topological_operations::intersection(std::static_pointer_cast<Point>(a),
                                                std::static_pointer_cast<Point>(b), tolerance);
}

class Operator_intersection_cursor final : public Geometry_cursor {
public:
    using Geometry_ptr = std::shared_ptr<Geometry>;

    Operator_intersection_cursor(std::shared_ptr<Geometry_cursor> input, Geometry_ptr intersector,
                                 std::shared_ptr<Spatial_reference> reference,
                                 Progress_tracker* tracker, int mask)
        : input_(std::move(input)), intersector_(std::move(intersector)),
          reference_(std::move(reference)), tracker_(tracker), mask_(mask) {}

    // Takes a new input only when no result of the last one is waiting, so `id_` stays the same
    // for all results of one input. A null intersector ends the sequence before any input is read.
    Geometry_ptr next() override {
        if (pending_.empty()) {
            const Geometry_ptr geometry = intersector_ ? input_->next() : nullptr;
            if (!geometry)
                return nullptr;
            id_ = input_->get_geometry_ID();
            if (mask_ == -1)
                return intersect(geometry);
            intersect_ex(geometry);
        }
        // `intersect_ex` has queued at least one result here, because `execute` admits only masks
        // with one of the three lowest bits set.
        Geometry_ptr result = std::move(pending_.back());
        pending_.pop_back();
        return result;
    }

    std::int64_t get_geometry_ID() const override { return id_; }

private:
    Geometry_ptr intersect(const Geometry_ptr& geometry) {
        if (Geometry_ptr result = _TryNativeImplementation(geometry))
            return result;
        const auto [a, b] = clip_to_common_box_(geometry);
        return Topological_operations::intersection(a, b, reference_, &tracker_);
    }

    void intersect_ex(const Geometry_ptr& geometry) {
        std::array<Geometry_ptr, 3> results;
        if (const Geometry_ptr result = _TryNativeImplementation(geometry)) {
            // A quick case gives a single geometry, filed under its own dimension; the other slots
            // stay null. With mask 4, a point inside a polygon lands in slot 0, which is not asked
            // for, so the caller gets one empty polygon.
            results[result->get_dimension()] = result;
        } else {
            const auto [a, b] = clip_to_common_box_(geometry);
            results = Topological_operations::intersection_ex(a, b, reference_, &tracker_);
        }
        constexpr Geometry_type types[] = {Geometry::GEOMETRY_MULTI_POINT,
                                           Geometry::GEOMETRY_POLYLINE, Geometry::GEOMETRY_POLYGON};
        // Runs from areas down to points because results are taken from the back. Mask 5 queues
        // the polygon, then the multi-point, and `next` returns the multi-point first. Each
        // requested dimension without a result gets an empty geometry, which keeps the number of
        // results per input constant.
        for (int dimension = 2; dimension >= 0; --dimension)
            if (mask_ & (1 << dimension))
                pending_.push_back(
                    results[dimension]
                        ? results[dimension]
                        : Geometry::create(types[dimension], geometry->get_description()));
    }

    // Needs a non-null intersector, which `next` has checked before any work starts.
    double tolerance_with_(const Geometry& geometry, bool conservative) const {
        return Internal_utils::calculate_tolerance_from_geometry(
            reference_, Internal_utils::get_merged_extent(geometry, *intersector_), conservative);
    }

    // The overlay need not see what lies outside either box.
    std::pair<Geometry_ptr, Geometry_ptr> clip_to_common_box_(const Geometry_ptr& geometry) {
        // In x, with a tolerance of 0.001, an intersector from 0 to 10 and an input from 8 to 20,
        // the box runs from 8 to 10.002 and, after the last inflation, from 7.9 to 10.102. That
        // margin keeps the edges made by clipping away from the area the operands share. The quick
        // cases must have run before, as they sort out operands whose boxes do not meet.
        const double tolerance = tolerance_with_(*geometry, true);
        Envelope_2D box =
            intersector_->get_envelope_2D().get_inflated(2 * tolerance, 2 * tolerance);
        box.intersect(geometry->get_envelope_2D());
        box.inflate(100 * tolerance, 100 * tolerance);
        const auto clip = [&](const Geometry_ptr& operand) {
            if (operand->get_dimension() == 0)
                return Clipper::clip(operand, box, 0, 0);
            return Clipper::clip(
                Topological_operations::prepare_operand(operand, tolerance, &tracker_), box, 0, 0);
        };
        return {clip(geometry), clip(intersector_)};
    }

    // The cases that need no overlay; null for the others.
    Geometry_ptr _TryNativeImplementation(const Geometry_ptr& geometry) {
        // Only for masks, where the result is filed by dimension.
        if (mask_ != -1 && are_both(Geometry::GEOMETRY_POINT, *geometry, *intersector_))
            return Topological_operations::normalize_input_geometry_(
                intersect_points_(geometry, intersector_, reference_.get()));

        using Quick = OperatorInternalRelationUtils;
        const double tolerance = tolerance_with_(*geometry, false);
        const Envelope_2D reach =
            intersector_->get_envelope_2D().get_inflated(2 * tolerance, 2 * tolerance);
        // The box test is the cheap one and spares distant inputs the relation test. The relation
        // reads from the intersector to the input: `within` means that the intersector lies in the
        // input.
        const int relation = reach.is_intersecting(geometry->get_envelope_2D())
                                 ? Quick::QuickTest2D_Accelerated_DisjointOrContains(
                                       *intersector_, *geometry, tolerance)
                                 : Quick::disjoint;
        if (relation == Quick::disjoint)
            return empty_result_(geometry);
        // Whichever operand lies inside the other is the whole answer. It is handed out as the
        // same object, not as a copy, so a change to the result would also change the operand.
        if (relation & Quick::within)
            return intersector_;
        if (relation & Quick::contains)
            return geometry;

        // Other masks also ask for points or lines, which this single box could not supply. The
        // result starts as a copy of the input and only its box is replaced: 0 to 10 and 8 to 20
        // give 8 to 10, with no tolerance added.
        if ((mask_ == -1 || mask_ == 4) &&
            are_both(Geometry::GEOMETRY_ENVELOPE, *geometry, *intersector_)) {
            Envelope_2D box = geometry->get_envelope_2D();
            box.intersect(intersector_->get_envelope_2D());
            auto result = std::make_shared<Envelope>(static_cast<const Envelope&>(*geometry));
            result->set_envelope(box);
            return result;
        }
        const bool is_lower = geometry->get_dimension() < intersector_->get_dimension();
        const Geometry_ptr& lower = is_lower ? geometry : intersector_;
        const Geometry_ptr& higher = is_lower ? intersector_ : geometry;
        // Needs no test of the mask: points met with anything give only points, so the slots for
        // lines and areas are rightly empty.
        if (lower->get_dimension() == 0 && higher->get_dimension() > 0)
            return points_within_(
                lower, higher,
                Internal_utils::calculate_tolerance_from_geometry(reference_, *geometry, false));
        // A line can also meet an area in single points. A mask that asks for those besides the
        // lines, such as 3, has to go to the overlay, which fills each dimension separately.
        if ((mask_ == -1 || mask_ == 2) &&
            lower->get_geometry_type() == Geometry::GEOMETRY_POLYLINE &&
            higher->get_geometry_type() == Geometry::GEOMETRY_POLYGON)
            return _TryFastIntersectPolylinePolygon(lower, higher);
        return nullptr;
    }

    // Of the kind of the operand with the lower dimension.
    Geometry_ptr empty_result_(const Geometry_ptr& geometry) {
        // With equal dimensions the input decides, except that a single point counts as lower than
        // a multi-point. A polygon against a polyline thus gives an empty polyline.
        const bool like_intersector =
            geometry->get_dimension() > intersector_->get_dimension() ||
            (geometry->get_geometry_type() == Geometry::GEOMETRY_MULTI_POINT &&
             intersector_->get_geometry_type() == Geometry::GEOMETRY_POINT);
        if (!like_intersector)
            return geometry->is_empty() ? geometry : empty_like_(*geometry);
        // Made once and then returned for every such input, so these results all share one object.
        if (!empty_intersector_)
            empty_intersector_ = empty_like_(*intersector_);
        return empty_intersector_;
    }

    static Geometry_ptr empty_like_(const Geometry& geometry) {
        if (Geometry::is_segment(geometry.get_geometry_type())) // which is never empty
            return std::make_shared<Polyline>(geometry.get_description());
        return geometry.create_instance();
    }

    // `points` must have dimension 0; what is not a single point is cast to a multi-point
    // unchecked. An envelope is fully described by its box, so clipping is enough for it.
    static Geometry_ptr points_within_(const Geometry_ptr& points, const Geometry_ptr& other,
                                       double tolerance) {
        if (other->get_geometry_type() == Geometry::GEOMETRY_ENVELOPE)
            return Clipper::clip(points, other->get_envelope_2D(), tolerance, 0);
        if (points->get_geometry_type() == Geometry::GEOMETRY_POINT)
            return Topological_operations::intersection(std::static_pointer_cast<Point>(points),
                                                        other, tolerance);
        return Topological_operations::intersection(std::static_pointer_cast<Multi_point>(points),
                                                    other, tolerance);
    }

    // This gives the attributes of the line only; the overlay, those of both.
    Geometry_ptr _TryFastIntersectPolylinePolygon(const Geometry_ptr& polyline,
                                                  const Geometry_ptr& polygon) {
        if (!polyline->get_description()->has_attributes_from(polygon->get_description()))
            return nullptr;
        const double tolerance =
            Internal_utils::calculate_tolerance_from_geometry(reference_, *polygon, false);
        return try_fast_intersect_polyline_polygon(
            std::static_pointer_cast<Polyline>(straighten_curves(polyline, tolerance)),
            std::static_pointer_cast<Polygon>(straighten_curves(polygon, tolerance)), tolerance);
    }

    std::shared_ptr<Geometry_cursor> input_;
    Geometry_ptr intersector_;
    // Stays null until an empty result of the intersector's kind is first needed.
    Geometry_ptr empty_intersector_;
    std::shared_ptr<Spatial_reference> reference_;
    Progress_tracker tracker_;
    int mask_;
    std::int64_t id_ = -1;
    std::vector<Geometry_ptr> pending_; // the next one last
};

} // namespace

std::shared_ptr<Geometry> Operator_intersection::execute(
    const std::shared_ptr<Geometry>& geometry, const std::shared_ptr<Geometry>& intersector,
    const std::shared_ptr<Spatial_reference>& reference, Progress_tracker* tracker) const {
    // Two points need no cursors. The null checks come first because the type test reads both
    // operands.
    if (geometry && intersector && are_both(Geometry::GEOMETRY_POINT, *geometry, *intersector))
        return intersect_points_(geometry, intersector, reference.get());
    Simple_geometry_cursor first(geometry), second(intersector);
    // The borrowed cursors live in this call, so the result is fetched before it returns. A mask
    // of -1 gives one result per input, hence the single `next`.
    return execute(borrow_cursor(first), borrow_cursor(second), reference, tracker, -1)->next();
}

std::shared_ptr<Geometry_cursor>
Operator_intersection_local::execute(std::shared_ptr<Geometry_cursor> input,
                                     std::shared_ptr<Geometry_cursor> intersector,
                                     const std::shared_ptr<Spatial_reference>& reference,
                                     Progress_tracker* tracker, int dimension_mask) const {
    // Mask 0 must be refused as well: it would queue nothing, and the cursor would then read from
    // an empty queue.
    if (dimension_mask != -1 && (dimension_mask < 1 || dimension_mask > 7))
        throw_invalid_argument_exception("bad dimension mask");
    if (!input)
        throw_invalid_argument_exception();
    // The intersector is fetched here, when the cursor is made, and not at the first `next`. Any
    // further geometries in its cursor are left unread.
    return std::make_shared<Operator_intersection_cursor>(
        std::move(input), intersector ? intersector->next() : nullptr, reference, tracker,
        dimension_mask);
}

bool Operator_intersection_local::can_accelerate_geometry(const Geometry& geometry) const {
    return Geometry_accelerators::can_use_rasterized_geometry(geometry) ||
           Geometry_accelerators::can_use_quad_tree(geometry);
}

bool Operator_intersection_local::accelerate_geometry(
    Geometry& geometry, const std::shared_ptr<Spatial_reference>& reference,
    Geometry_acceleration_degree degree) const {
    bool built = false;
    if (Geometry_accelerators::can_use_rasterized_geometry(geometry)) {
        const double tolerance =
            Internal_utils::calculate_tolerance_from_geometry(reference, geometry, false);
        built = geometry.get_impl_()->build_rasterized_geometry_accelerator_(tolerance, degree);
    }
    // The quad tree is built only for polygons and not at the mild degree, so
    // `can_accelerate_geometry` can be true where nothing gets built. The `|=` keeps a success of
    // the rasterized step; the return value is true if either was built.
    if (geometry.get_geometry_type() == Geometry::GEOMETRY_POLYGON &&
        degree != Geometry_acceleration_degree::mild &&
        Geometry_accelerators::can_use_quad_tree(geometry))
        built |= geometry.get_impl_()->build_quad_tree_accelerator_(degree);
    return built;
}

} // namespace Vorl_runtimecore::Geometry
