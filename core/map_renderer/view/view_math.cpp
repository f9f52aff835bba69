/*
 * Brings angles and x coordinates that repeat into one turn or one world. The world functions
 * number the copies by `world_index_of` and move by whole widths, so that a place never changes
 * except by its copy. `normalize_envelope` and `normalize_geometry` apply this to boxes and to
 * geometries that may touch several copies.
 */
#include "core/map_renderer/view/view_math.h"

#include "core/geometry/model/geometry.h"
#include "core/geometry/model/transformation_2d.h"

namespace Vorl_runtimecore::Map_renderer {

double within_half_turn(double degrees) {
    if (degrees > 180)
        return degrees - std::floor((180 + degrees) / 360) * 360;
    // The bound itself belongs here: -180 gives floor(-360 / -360) = 1 turn and becomes 180.
    if (degrees <= -180)
        return degrees + std::floor((degrees - 180) / -360) * 360;
    return degrees;
}

double nearest_turn(double from, double to) {
    // From 350 to 370, which converts to 10, the turn is -340; that is the long way, so it becomes
    // 20 and the result 370.
    const double turn = Geometry::Angle_utils::convert_to_360_range(to) - from;
    return from + (std::abs(turn) > 180 ? within_half_turn(turn) : turn);
}

int world_index_of(double x, double world_width) {
    // Written as a negation so that a NaN width also counts as no wrapping.
    if (!(world_width > 0))
        return 0;
    // An eastern edge belongs to the next copy: with a width of 360, 180 is in copy 1 and -180 in
    // copy 0.
    return Geometry::convert_value<int>(std::floor((x + world_width / 2) / world_width));
}

// Both edges stay as they are, so 180 and -180 remain distinct here, unlike in `world_index_of`.
double normalize_x(double x, double world_width) {
    const double half = world_width / 2;
    if (world_width > 0 && x > half)
        return x - std::floor((half + x) / world_width) * world_width;
    if (world_width > 0 && x < -half)
        return x + std::floor((x - half) / -world_width) * world_width;
    return x;
}

double nearest_x(double x, double to, double world_width) {
    // For -170 near 170 in a world of 360, the difference -340 lies in copy -1, so the result is
    // 190.
    const int worlds = world_index_of(x - to, world_width);
    return worlds == 0 ? x : x - worlds * world_width;
}

std::vector<Geometry::Envelope_2D> normalize_envelope(const Geometry::Envelope_2D& envelope,
                                                      double world_width) {
    if (!(world_width > 0) || envelope.is_empty())
        return {envelope};
    const double half = world_width / 2;
    if (envelope.get_width() >= world_width)
        return {{-half, envelope.ymin, half, envelope.ymax}};
    Geometry::Envelope_2D box = envelope;
    // With the west edge in copy 0 and less than a world of width, the box can cross just one
    // edge, so two parts suffice.
    box.move(world_index_of(box.xmin, world_width) * -world_width, 0);
    if (box.xmax > half)
        return {{-half, box.ymin, box.xmax - world_width, box.ymax},
                {box.xmin, box.ymin, half, box.ymax}};
    return {box};
}

bool normalize_geometry(std::vector<std::shared_ptr<Geometry::Geometry>>& out,
                        const std::shared_ptr<Geometry::Geometry>& geometry, double world_width,
                        const Geometry::Envelope_2D& view, const Geometry::Envelope_2D& margin) {
    Geometry::Envelope_2D reach = geometry->get_envelope_2D();
    // Held in 64 bits, so that adding or taking away `most_worlds` cannot overflow an index at the
    // limit of int.
    const std::int64_t middle = world_index_of(reach.get_center().x, world_width);
    if (has_area(margin))
        reach = {reach.xmin + margin.xmin, reach.ymin + margin.ymin, reach.xmax + margin.xmax,
                 reach.ymax + margin.ymax};
    if (reach.is_intersecting(view))
        out.push_back(geometry);

    // Only a damaged geometry or symbol spans more worlds than this to either side.
    constexpr std::int64_t most_worlds = 8;
    const std::int64_t first =
        std::max<std::int64_t>(world_index_of(reach.xmin, world_width), middle - most_worlds);
    const std::int64_t last =
        std::min<std::int64_t>(world_index_of(reach.xmax, world_width), middle + most_worlds);
    for (std::int64_t world = first; world <= last; ++world) {
        const double shift = static_cast<double>(world) * -world_width;
        Geometry::Envelope_2D moved = reach;
        moved.move(shift, 0);
        // World 0 is the unmoved geometry, which was dealt with above. A world that does not wrap
        // has no other index, so nothing is cloned for it.
        if (world == 0 || !moved.is_intersecting(view))
            continue;
        // The original belongs to the caller, so only a clone is moved.
        out.push_back(geometry->clone());
        out.back()->apply_transformation(Geometry::Transformation_2D{.xd = shift});
    }
    return !out.empty();
}

} // namespace Vorl_runtimecore::Map_renderer
