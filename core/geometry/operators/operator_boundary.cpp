/*
 * Replaces each geometry by its boundary. The cursor form wraps its input and converts a geometry
 * when `map_` gets it, while the single form converts at once. Both go through one static
 * function, so they give the same results.
 */
#include "core/geometry/operators/operator_boundary.h"

#include "core/geometry/base/boundary.h"
#include "core/geometry/base/geometry_cursors.h"
#include "core/geometry/model/point.h"

namespace Vorl_runtimecore::Geometry {
namespace {

class Operator_boundary_cursor final : public Mapping_cursor {
public:
    Operator_boundary_cursor(std::shared_ptr<Geometry_cursor> input, Progress_tracker* tracker)
        : Mapping_cursor(std::move(input)), tracker_(tracker) {}

    static std::shared_ptr<Geometry> calculate_boundary(const Geometry& geometry,
                                                        Progress_tracker* tracker) {
        if (std::unique_ptr<Geometry> boundary = Boundary::calculate(geometry, tracker))
            return boundary;
        // Reached when `calculate` gives null. The point takes over the input's description, so
        // the caller gets an object with the same attributes and not a null.
        return std::make_shared<Point>(geometry.get_description());
    }

private:
    std::shared_ptr<Geometry> map_(const std::shared_ptr<Geometry>& geometry) override {
        return calculate_boundary(*geometry, &tracker_);
    }

    // The cursor has a tracker of its own, built from the caller's pointer, as `map_` runs after
    // `execute` has returned.
    Progress_tracker tracker_;
};

} // namespace

std::shared_ptr<Geometry_cursor>
Operator_boundary_local::execute(std::shared_ptr<Geometry_cursor> input,
                                 Progress_tracker* tracker) const {
    return std::make_shared<Operator_boundary_cursor>(std::move(input), tracker);
}

std::shared_ptr<Geometry>
Operator_boundary_local::execute(const std::shared_ptr<Geometry>& geometry,
                                 Progress_tracker* tracker) const {
    if (!geometry)
        throw_invalid_argument_exception();
    return Operator_boundary_cursor::calculate_boundary(*geometry, tracker);
}

} // namespace Vorl_runtimecore::Geometry
