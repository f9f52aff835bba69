/*
 * Cuts a polyline or a polygon along a polyline and returns the parts in a fixed order: left,
 * right, then each undecided piece, then what was not cut. Polylines are split by Cutter, while
 * polygons go through the topological operations on a cracked shape. Both ways collect their
 * pieces in Sorted_pieces, and an empty list means that the cutter had no effect. All the work is
 * done in execute, so the cursor merely hands out finished geometries.
 */
#include "core/geometry/editing/operator_cut.h"

#include "core/geometry/base/geometry_cursors.h"
#include "core/geometry/editing/cutter.h"
#include "core/geometry/model/internal_utils.h"
#include "core/geometry/model/polygon.h"
#include "core/geometry/overlay/missing_heights.h"
#include "core/geometry/overlay/topological_operations.h"
#include "core/geometry/topology/edit_shape.h"

namespace Vorl_runtimecore::Geometry {

namespace {

// All results come from one input, so all have its id.
class Operator_cut_cursor final : public Geometry_cursor {
public:
    explicit Operator_cut_cursor(Simple_geometry_cursor::List results)
        : results_(std::move(results)) {}

    std::shared_ptr<Geometry> next() override { return results_.next(); }
    std::int64_t get_geometry_ID() const override { return 0; }

private:
    Simple_geometry_cursor results_;
};

// Collects the pieces by side. Left and right are each one geometry with any number of paths,
// whereas undecided pieces stay separate.
template <class Paths>
struct Sorted_pieces {
    explicit Sorted_pieces(const Paths& cuttee)
        : left(std::make_shared<Paths>(cuttee.get_description())),
          right(std::make_shared<Paths>(cuttee.get_description())) {}

    bool has_sides() const { return !left->is_empty() || !right->is_empty(); }

    // Left and right keep the first two places even if one is empty, so a result's position tells
    // its side. The uncut rest is added only if there is any.
    Simple_geometry_cursor::List in_order(const std::shared_ptr<Geometry>& uncut) const {
        Simple_geometry_cursor::List results = {left, right};
        results.insert(results.end(), undecided.begin(), undecided.end());
        if (!uncut->is_empty())
            results.push_back(uncut);
        return results;
    }

    std::shared_ptr<Paths> left;
    std::shared_ptr<Paths> right;
    Simple_geometry_cursor::List undecided;
};

Simple_geometry_cursor::List polyline_cuts(bool cut_at_touches, const Polyline& cuttee,
                                           const Polyline& cutter, double tolerance) {
    Sorted_pieces pieces(cuttee);
    const auto uncut = std::make_shared<Polyline>(cuttee.get_description());
    // Pieces that run along the cutter go to the right, as they fall through to the last choice.
    for (const auto& [piece, side] :
         Cutter::cut_polyline(cut_at_touches, cuttee, cutter, tolerance)) {
        if (side == Cutter::undecided)
            pieces.undecided.push_back(piece);
        else
            (side == Cutter::left    ? pieces.left
             : side == Cutter::uncut ? uncut
                                     : pieces.right)
                ->add(*piece, false);
    }
    // If only uncut paths came back, the answer is an empty list and not the unchanged cuttee.
    if (!pieces.has_sides() && pieces.undecided.empty())
        return {};
    return pieces.in_order(uncut);
}

Simple_geometry_cursor::List polygon_cuts(const Polygon& cuttee, const Polyline& cutter,
                                          double tolerance) {
    // These are the values that the cut stores under side_index for each piece; other values count
    // as undecided.
    constexpr int on_the_right = 1;
    constexpr int on_the_left = 2;
    // The copy serves twice: as the operand to be cut and as the source from which the pieces get
    // their missing heights.
    const std::array<std::shared_ptr<Geometry>, 1> whole_area{cuttee.clone()};
    const auto blade = mark_missing_heights(std::make_shared<Polyline>(cutter), whole_area);
    // Gives the blade the same attributes as the cuttee, so the two agree in the shared shape.
    blade->assign_vertex_description(cuttee.get_description());

    const auto shape = std::make_shared<Edit_shape>();
    const int side_index = shape->create_geometry_user_index();
    const auto cuttee_handle = shape->add_geometry(
        *Topological_operations::prepare_operand(whole_area[0], tolerance, nullptr));
    const auto cutter_handle =
        shape->add_geometry(*Topological_operations::prepare_operand(blade, tolerance, nullptr));
    Topological_operations operations;
    // The cut works on segments that meet at vertices only, so both operands must be in the shape
    // before this call.
    operations.set_edit_shape_crack_and_cluster(shape, tolerance, nullptr);

    Sorted_pieces pieces(cuttee);
    Polygon all_pieces;
    for (const auto handle : operations.cut(side_index, cuttee_handle, cutter_handle)) {
        const auto piece = std::static_pointer_cast<Polygon>(shape->get_geometry(handle));
        fill_missing_heights(*piece, whole_area);
        const auto side = shape->get_geometry_user_index(handle, side_index);
        if (side == on_the_left || side == on_the_right)
            (side == on_the_left ? pieces.left : pieces.right)->add(*piece, false);
        else
            pieces.undecided.push_back(piece);
        // Undecided pieces are included, as they too must be missing from the uncut rest computed
        // below.
        all_pieces.add(*piece, false);
    }
    // Unlike for polylines, undecided pieces alone do not count as a cut here.
    if (!pieces.has_sides())
        return {};

    // The whole and its pieces come from one cracked shape, and need no cracking again.
    const auto rest = std::make_shared<Edit_shape>();
    const auto whole = rest->add_geometry(*shape->get_geometry(cuttee_handle));
    const auto taken = rest->add_geometry(all_pieces);
    Topological_operations subtraction;
    subtraction.set_edit_shape(rest, nullptr);
    // What remains of the whole after all pieces are taken away, such as a separate part that the
    // cutter never reached, becomes the uncut entry.
    return pieces.in_order(rest->get_geometry(subtraction.difference(whole, taken)));
}

} // namespace

std::shared_ptr<Geometry_cursor>
Operator_cut_local::execute(bool cut_at_touches, const Geometry& cuttee, const Polyline& cutter,
                            const std::shared_ptr<Spatial_reference>& reference,
                            Progress_tracker*) const {
    Simple_geometry_cursor::List results;
    // An empty operand leads to a cursor without results, as does a cuttee that is neither
    // polyline nor polygon.
    if (!cuttee.is_empty() && !cutter.is_empty()) {
        const double tolerance = Internal_utils::calculate_tolerance_from_geometry(
            reference, Internal_utils::get_merged_extent(cuttee, cutter), true);
        // Only polylines heed cut_at_touches; the polygon cut does not receive it.
        if (const auto* lines = dynamic_cast<const Polyline*>(&cuttee))
            results = polyline_cuts(cut_at_touches, *lines, cutter, tolerance);
        else if (const auto* area = dynamic_cast<const Polygon*>(&cuttee))
            results = polygon_cuts(*area, cutter, tolerance);
    }
    return std::make_shared<Operator_cut_cursor>(std::move(results));
}

} // namespace Vorl_runtimecore::Geometry
