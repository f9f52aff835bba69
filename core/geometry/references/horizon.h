#pragma once

#include "core/geometry/model/geometry.h"

#include <vector>

namespace Vorl_runtimecore::Geometry {

// The outline of the region that a projection can show, or of the one that it cannot.
//
// Almost all geometries lie well inside or outside it. `locate` tells so from the few edges at
// their height, which spares them the general clipping.
class Horizon {
public:
    enum class Location { inside, outside, on_outline };

    // `outline` is an envelope or a polygon of lines, and must not change any more.
    Horizon(std::shared_ptr<Geometry> outline, bool inclusive);

    const std::shared_ptr<Geometry>& get_outline() const { return outline_; }
    const Envelope_2D& get_box() const { return box_; }
    bool is_box() const { return bands_.empty(); }

    // Whether the projection can show what lies inside.
    bool is_inclusive() const { return inclusive_; }

    // Of a box that is not empty. One that touches the outline of a polygon counts as on it.
    Location locate(const Envelope_2D& box) const;

    // Whether the point lies inside, or within the tolerance of the outline along each axis.
    bool covers(Point_2D point, double tolerance) const {
        return locate({point.x - tolerance, point.y - tolerance, point.x + tolerance,
                       point.y + tolerance}) != Location::outside;
    }

private:
    struct Edge {
        Point_2D from;
        Point_2D to;
    };

    std::size_t band_of_(double y) const;

    std::shared_ptr<Geometry> outline_;
    Envelope_2D box_;
    bool inclusive_;

    // The polygon's edges that reach into each of the horizontal strips of `box_`.
    std::vector<std::vector<Edge>> bands_;
};

} // namespace Vorl_runtimecore::Geometry
