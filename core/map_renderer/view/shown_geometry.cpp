/*
 * Works out the pieces of a geometry that a map draws around the edges of its world. On a world
 * that repeats, the geometry is joined into one shape that may run on past the edge. Otherwise a
 * shape that reaches out is paired with a copy moved by one world width, and clipping leaves at
 * most two pieces, which `shown_geometry` merges into one.
 */
#include "core/map_renderer/view/shown_geometry.h"

#include "core/geometry/model/multi_path.h"
#include "core/geometry/model/transformation_2d.h"
#include "core/geometry/overlay/operator_clip.h"
#include "core/geometry/projecting/projection_utils.h"
#include "core/geometry/references/spatial_reference.h"

namespace Vorl_runtimecore::Map_renderer {

using Geometry_ptr = std::shared_ptr<Geometry::Geometry>;

std::vector<Geometry_ptr>
shown_at_each_edge(const Geometry_ptr& geometry,
                   const std::shared_ptr<Geometry::Spatial_reference>& reference,
                   double world_width) {
    using namespace Geometry::Projection_utils;
    if (world_width > 0)
        return {rejoin_at_edge(by_short_way(geometry, world_width), reference)};
    // Only multi-paths get past this point, so the casts in `shown_geometry` hold whenever there
    // are two pieces.
    if (!reference || !reference->is_pannable() ||
        !Geometry::Geometry::is_multi_path(geometry->get_geometry_type()))
        return {geometry};

    const Geometry_ptr joined = by_short_way(geometry, *reference);
    const Geometry::Envelope_2D world = reference->get_pannable_extent();
    const Geometry::Envelope_2D box = joined->get_envelope_2D();
    // Keeps a shape that merely touches the edge from being split: on a world 360 wide, it may
    // reach out by 3.6e-7.
    const double rounding = 1e-9 * world.get_width();
    const bool reaches_east = box.xmax > world.xmax + rounding;
    if ((!reaches_east && !(box.xmin < world.xmin - rounding)) ||
        box.get_width() >= world.get_width())
        return {joined};

    // Clips at the sides only, as the box takes its lower and upper bounds from the shape itself.
    const auto within_world = [&](const Geometry_ptr& shape) {
        return Geometry::Operator_clip::local()->execute(
            shape, {world.xmin, box.ymin, world.xmax, box.ymax}, reference, nullptr);
    };
    // Moved as a clone, since `joined` may be the caller's own geometry. On a world from -180 to
    // 180, a line from 170 to 190 is copied to -190 to -170, of which -180 to -170 remains.
    const Geometry_ptr opposite = joined->clone();
    opposite->apply_transformation(
        Geometry::Transformation_2D{.xd = reaches_east ? -world.get_width() : world.get_width()});
    std::vector<Geometry_ptr> shown{joined == geometry ? geometry : within_world(joined),
                                    within_world(opposite)};
    // If clipping leaves nothing at all, the geometry is returned as it came, so the result is
    // never empty and callers may take its front.
    std::erase_if(shown, [](const Geometry_ptr& shape) { return shape->is_empty(); });
    return shown.empty() ? std::vector{geometry} : shown;
}

Geometry_ptr shown_geometry(const Geometry_ptr& geometry,
                            const std::shared_ptr<Geometry::Spatial_reference>& reference,
                            double world_width) {
    const std::vector<Geometry_ptr> shown = shown_at_each_edge(geometry, reference, world_width);
    if (shown.size() == 1)
        return shown.front();
    // The piece may be the caller's geometry, so the other is added to a clone.
    const Geometry_ptr all = shown.front()->clone();
    static_cast<Geometry::Multi_path&>(*all).add(
        static_cast<const Geometry::Multi_path&>(*shown.back()), false);
    return all;
}

} // namespace Vorl_runtimecore::Map_renderer
