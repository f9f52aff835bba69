/*
 * Projects lists of points between the map's reference and others, reusing one transformation per
 * foreign reference for both directions. A call finds or creates the transformation, projects the
 * whole list, and then undoes the folding at the edge of the world if the output reference is
 * pannable. The list succeeds or fails as a whole, since a control point has its meaning from its
 * position in the list.
 */
#include "core/cim_rule_engine_plugin/geometry/projection_cache.h"

#include "core/geometry/projecting/operator_project.h"

namespace Vorl_runtimecore::Cim_rule_engine_plugin {

namespace {

// Zero stands for a reference that does not wrap around.
double world_width_of(const Spatial_reference_ptr& reference) {
    return reference->is_pannable() ? reference->get_pannable_extent().get_width() : 0;
}

// Projecting folds each point into the one world. This moves them by whole worlds until each step
// is as long as it was.
void unfold(Points& moved, const Points& original, double original_world, double world) {
    // The first point stays, and each later one is compared with its already moved predecessor, so
    // shifts carry on along the list. With worlds of 360, steps from 179 to 181 that came out as
    // 179 and -179 give round(0.006 + 0.994) = 1, and -179 becomes 181. If the original has no
    // world, the shorter way round is taken.
    for (std::size_t i = 1; i < moved.size(); ++i) {
        const double worlds =
            original_world > 0 ? (original[i].x - original[i - 1].x) / original_world : 0;
        moved[i].x += world * std::round(worlds - (moved[i].x - moved[i - 1].x) / world);
    }
}

Points projected_points(const std::shared_ptr<Geometry::Projection_transformation>& transformation,
                        Points points) {
    if (points.empty() || transformation->is_identity())
        return points;
    Points moved(points.size());
    if (Geometry::Operator_project::local()->transform(transformation, points.data(), points.size(),
                                                       moved.data()) != points.size())
        return {};
    // Both widths come from the transformation itself, so this also holds for an inverse one.
    if (const double world = world_width_of(transformation->get_output_SR()); world > 0)
        unfold(moved, points, world_width_of(transformation->get_input_SR()), world);
    return moved;
}

} // namespace

Projection_cache::Transformation_ptr
Projection_cache::get_or_create_transformation_(const Spatial_reference_ptr& source) {
    constexpr std::size_t most_kept = 64; // messages choose the sources
    // The target is fixed, so the source alone identifies an entry. Comparing pointers first saves
    // the full comparison when the same object comes again.
    for (const Transformation_ptr& known : transformations_)
        if (known->get_input_SR() == source || known->get_input_SR()->equals(*source))
            return known;
    if (transformations_.size() == most_kept)
        transformations_.erase(transformations_.begin());
    return transformations_.emplace_back(
        Geometry::Projection_transformation::create(source, target_));
}

Points Projection_cache::project_to(const Spatial_reference_ptr& source, Points points) {
    if (source == target_)
        return points;
    return projected_points(get_or_create_transformation_(source), std::move(points));
}

Points Projection_cache::project_from(const Spatial_reference_ptr& wanted, Points points) {
    if (wanted == target_)
        return points;
    // The entry is stored as wanted to target, hence the inverse here.
    return projected_points(get_or_create_transformation_(wanted)->get_inverse(),
                            std::move(points));
}

} // namespace Vorl_runtimecore::Cim_rule_engine_plugin
