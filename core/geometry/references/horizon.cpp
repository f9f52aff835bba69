/*
 * Sorts the edges of a polygon into horizontal strips once, so that each later question about a
 * box looks only at the strips it reaches. The constructor and `locate` choose strips by the same
 * function, which is why an edge that meets the box is found. An outline that is not a polygon
 * leaves the strips empty, and its box alone decides.
 */
#include "core/geometry/references/horizon.h"

#include "core/geometry/model/polygon.h"

namespace Vorl_runtimecore::Geometry {

Horizon::Horizon(std::shared_ptr<Geometry> outline, bool inclusive)
    : outline_(std::move(outline)), box_(outline_->get_envelope_2D()), inclusive_(inclusive) {
    if (outline_->get_geometry_type() != Geometry::GEOMETRY_POLYGON)
        return;
    const auto& polygon = static_cast<const Polygon&>(*outline_);
    // At least one strip, since having none means that the outline is a box. A polygon of 100
    // points gets 25.
    bands_.resize(std::clamp<std::int64_t>(polygon.get_point_count() / 4, 1, 256));
    for (std::int64_t ring = 0; ring < polygon.get_path_count(); ++ring) {
        const std::span<const Point_2D> points = polygon.get_path_points(ring);
        for (std::size_t i = 0; i < points.size(); ++i) {
            const Edge edge{points[i], points[(i + 1) % points.size()]};
            const auto [low, high] = std::minmax(edge.from.y, edge.to.y);
            for (std::size_t band = band_of_(low); band <= band_of_(high); ++band)
                bands_[band].push_back(edge);
        }
    }
}

// Heights outside the box go to the first or last strip. With 5 strips over heights 0 to 10, 7
// gives 3.5 and so strip 3, and 10 gives 5, cut to 4. A box without height yields NaN or an
// infinity, which the comparisons also turn into a valid strip.
std::size_t Horizon::band_of_(double y) const {
    const double position = (y - box_.ymin) / box_.get_height() * bands_.size();
    return position > 0 ? static_cast<std::size_t>(std::min(position, bands_.size() - 1.0)) : 0;
}

Horizon::Location Horizon::locate(const Envelope_2D& box) const {
    if (!box_.is_intersecting(box))
        return Location::outside;
    if (is_box())
        return box_.contains(box) ? Location::inside : Location::on_outline;

    const std::size_t first = band_of_(box.ymin), last = band_of_(box.ymax);
    for (std::size_t band = first; band <= last; ++band) {
        for (Edge edge : bands_[band]) {
            if (box.is_intersecting(Envelope_2D::from_corners(edge.from, edge.to)) &&
                box.clip_line(edge.from, edge.to) != 0)
                return Location::on_outline;
        }
    }

    // No edge meets the box, so it lies where any of its corners does.
    bool inside = false;
    // Counts the edges to the right of the lower left corner; an odd number means inside. One
    // strip is enough, as it holds every edge that crosses this height, once each. The uneven
    // comparison counts a vertex shared by two edges once and skips level edges, which would
    // divide by zero.
    for (const auto& [from, to] : bands_[first]) {
        if ((from.y > box.ymin) != (to.y > box.ymin))
            inside ^= box.xmin < from.x + (box.ymin - from.y) / (to.y - from.y) * (to.x - from.x);
    }
    return inside ? Location::inside : Location::outside;
}

} // namespace Vorl_runtimecore::Geometry
