/*
 * Connects the simplify operators to the functions of `OperatorSimplifyLocalHelper`. The tests
 * call the helper and turn its level into a yes or no. Simplifying goes through a cursor that maps
 * input geometries one by one with a helper function. The overload for a single geometry wraps it
 * in a cursor, calls the virtual cursor overload and takes one result, so both ways share the same
 * work.
 */
#include "core/geometry/topology/operator_simplify.h"

#include "core/geometry/topology/operator_simplify_local_helper.h"

namespace Vorl_runtimecore::Geometry {
namespace {

// The helper function is a template argument, so both operators share this class and differ in
// that function alone.
template <auto Simplify>
class Simplifying_cursor final : public Mapping_cursor {
public:
    Simplifying_cursor(std::shared_ptr<Geometry_cursor> input,
                       std::shared_ptr<Spatial_reference> reference, bool force,
                       Progress_tracker* tracker)
        : Mapping_cursor(std::move(input)), reference_(std::move(reference)), tracker_(tracker),
          force_(force) {}

private:
    std::shared_ptr<Geometry> map_(const std::shared_ptr<Geometry>& geometry) override {
        geometry_progress(tracker_);
        // `tracker_` is a member built from the caller's pointer, so the helper gets a non-null
        // address even when the caller passed null.
        return Simplify(geometry, reference_, force_, &tracker_);
    }

    // Held as a shared pointer of its own because the cursor outlives the call that makes it.
    std::shared_ptr<Spatial_reference> reference_;
    Progress_tracker tracker_;
    bool force_;
};

using OperatorSimplifyCursor = Simplifying_cursor<&OperatorSimplifyLocalHelper::SimplifyAsFeature>;
using OperatorSimplifyOGCCursor = Simplifying_cursor<&OperatorSimplifyLocalHelper::simplify_OGC>;

} // namespace

std::shared_ptr<Geometry>
Operator_simplify::execute(const std::shared_ptr<Geometry>& geometry,
                           const std::shared_ptr<Spatial_reference>& reference, bool force,
                           Progress_tracker* tracker) const {
    if (!geometry)
        throw_invalid_argument_exception();
    Simple_geometry_cursor input(geometry);
    // The cursor is borrowed from the stack, which works because the one `next` is done before
    // `input` goes out of scope.
    return execute(borrow_cursor(input), reference, force, tracker)->next();
}

bool Operator_simplify_local::is_simple_as_feature(
    const Geometry& geometry, const std::shared_ptr<Spatial_reference>& reference, bool force,
    Non_simple_result* result, Progress_tracker* tracker) const {
    // Levels 1 and 2 both count as simple; 0 and -1 do not.
    return OperatorSimplifyLocalHelper::is_simple_as_feature(geometry, reference, force, result,
                                                             tracker) > 0;
}

bool Operator_simplify_local::is_simple_planar_DO_NOT_USE(
    const Geometry& geometry, const std::shared_ptr<Spatial_reference>& reference, bool force,
    Non_simple_result* result, Progress_tracker* tracker) const {
    return OperatorSimplifyLocalHelper::is_simple_planar(geometry, reference, force, result,
                                                         tracker) > 0;
}

std::shared_ptr<Geometry_cursor>
Operator_simplify_local::execute(std::shared_ptr<Geometry_cursor> input,
                                 const std::shared_ptr<Spatial_reference>& reference, bool force,
                                 Progress_tracker* tracker) const {
    // Making the cursor simplifies nothing yet; the work happens in `map_`.
    return std::make_shared<OperatorSimplifyCursor>(std::move(input), reference, force, tracker);
}

std::shared_ptr<Geometry>
Operator_simplify_OGC::execute(const std::shared_ptr<Geometry>& geometry,
                               const std::shared_ptr<Spatial_reference>& reference, bool force,
                               Progress_tracker* tracker) const {
    if (!geometry)
        throw_invalid_argument_exception();
    Simple_geometry_cursor input(geometry);
    return execute(borrow_cursor(input), reference, force, tracker)->next();
}

bool Operator_simplify_OGC_local::is_simple(const Geometry& geometry,
                                            const std::shared_ptr<Spatial_reference>& reference,
                                            bool force, Non_simple_result* result,
                                            Progress_tracker* tracker) const {
    return OperatorSimplifyLocalHelper::is_simple_OGC(geometry, reference, force, result, tracker) >
           0;
}

std::shared_ptr<Geometry_cursor>
Operator_simplify_OGC_local::execute(std::shared_ptr<Geometry_cursor> input,
                                     const std::shared_ptr<Spatial_reference>& reference,
                                     bool force, Progress_tracker* tracker) const {
    // `force` travels along, but `simplify_OGC` does not read it.
    return std::make_shared<OperatorSimplifyOGCCursor>(std::move(input), reference, force, tracker);
}

} // namespace Vorl_runtimecore::Geometry
