/*
 * Tells how far a map's y axis is from true north and whether the map is mirrored. `turn_to_north`
 * rounds what `direction_of_north` gets from the reference's convergence angle, once
 * `has_north_up` has ruled out the references that need no turn. `is_mirror_image` projects a
 * place and its neighbours instead, and compares the directions in which they lie.
 */
#include "core/map_renderer/view/north.h"

#include "core/geometry/projecting/operator_project.h"
#include "core/geometry/references/spatial_reference.h"

#include <numbers>

namespace Vorl_runtimecore::Map_renderer {

double direction_of_north(const Spatial_reference_ptr& reference, Geometry::Point_2D place) {
    if (!reference || reference->get_coordinate_system_type() == Geometry::Spatial_reference::local)
        return 0;
    const double angle = reference->convergence_angle(place);
    return std::isfinite(angle) ? angle * 180 / std::numbers::pi : 0;
}

float turn_to_north(const Spatial_reference_ptr& reference, Geometry::Point_2D place) {
    constexpr double steps_per_degree = 4;
    if (has_north_up(reference))
        return 0;
    // Rounds to quarters of a degree: 10.3 becomes 41.2 steps, then 41, and so 10.25.
    return float(std::round(direction_of_north(reference, place) * steps_per_degree) /
                 steps_per_degree);
}

bool has_north_up(const Spatial_reference_ptr& reference) {
    return !reference ||
           reference->get_coordinate_system_type() != Geometry::Spatial_reference::projected ||
           reference->is_pannable();
}

bool is_mirror_image(const Spatial_reference_ptr& reference, Geometry::Point_2D place) {
    if (!reference ||
        reference->get_coordinate_system_type() != Geometry::Spatial_reference::projected)
        return false;
    const auto project = Geometry::Operator_project::local();
    // From here on `place` is in geographic coordinates, so the steps below lead along the
    // meridian and the parallel.
    if (project->transform(reference->get_SR_to_GCS_transform(), &place, 1, &place) == 0)
        return false;
    constexpr double step = 1e-3;
    Geometry::Point_2D points[] = {
        place, {place.x, place.y + step}, {place.x + step, place.y}, {place.x - step, place.y}};
    // All four points are needed; if one fails to project, the map counts as not mirrored.
    if (project->transform(reference->get_GCS_to_SR_transform(), points, 4, points) < 4)
        return false;
    const auto [here, north, east, west] = points;
    const auto is_mirrored = [&](Geometry::Point_2D eastward) {
        // The cross product of east and north is negative where north lies clockwise from east.
        // With x counting south and y west, north is (-1, 0) and east (0, -1), which gives -1:
        // mirrored.
        return eastward.x * (north.y - here.y) - eastward.y * (north.x - here.x) < 0;
    };
    // One of the steps may lead across the map's edge.
    return is_mirrored(east - here) && is_mirrored(here - west);
}

} // namespace Vorl_runtimecore::Map_renderer
