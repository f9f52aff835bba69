/*
 * Turns an anchor, a scale and a rotation into a pair of opposite transformations between pixels
 * and map units. `update_transform` applies the limits, checks the result and only then stores it,
 * so a refused view leaves the former one whole. The conversions of arrays refuse to run until one
 * update has succeeded.
 */
#include "core/map_renderer/view/world_transform.h"

#include "core/map_renderer/view/view_math.h"

namespace Vorl_runtimecore::Map_renderer {

bool World_transform::update_transform(Geometry::Point_2D anchor, Geometry::Point_2D display_anchor,
                                       double scale, double rotation, bool clamp) {
    if (clamp && has_area(maximum_extent_)) {
        if (!wrap_around_)
            anchor.x = std::clamp(anchor.x, maximum_extent_.xmin, maximum_extent_.xmax);
        anchor.y = std::clamp(anchor.y, maximum_extent_.ymin, maximum_extent_.ymax);
    }
    // A NaN passes both comparisons and is caught by the check of the resolution below.
    if (minimum_scale_ > 0 && scale > minimum_scale_)
        scale = minimum_scale_;
    else if (maximum_scale_ > 0 && scale < maximum_scale_)
        scale = maximum_scale_;

    // Every later view derives from this one, so a NaN would stay for good.
    const double resolution = scale / (inches_per_map_unit_ * pixels_per_inch_);
    // The negation catches NaN, and `isnormal` infinity and values too small to invert well. One
    // sum tests all the other inputs, as a NaN or an infinity in any of them carries through.
    if (!(resolution > 0) || !std::isnormal(resolution) ||
        !std::isfinite(anchor.x + anchor.y + display_anchor.x + display_anchor.y + rotation))
        return false;

    map_anchor_ = anchor;
    display_anchor_ = display_anchor;
    scale_ = scale;
    rotation_ = rotation;
    units_per_pixel_ = resolution;

    // The order matters: the scaling and the turn must happen about the display anchor. For (380,
    // 300) with anchors (400, 300) and (5, 5), resolution 10 and rotation 90, the steps give (-20,
    // 0), (-200, 0), (0, 200) and (5, 205).
    display_to_map_.set_shift(-display_anchor.x, -display_anchor.y);
    display_to_map_.scale(resolution, resolution);
    display_to_map_.rotate(rotation * -radians_per_degree);
    display_to_map_.shift(anchor.x, anchor.y);
    map_to_display_ = display_to_map_;
    map_to_display_.invert();
    valid_ = true;
    return true;
}

bool World_transform::map_to_display(const Geometry::Point_2D* in, Geometry::Point_2D* out,
                                     int count) const {
    if (!in || !out || !valid_)
        return false;
    map_to_display_.transform(in, count, out);
    return true;
}

bool World_transform::display_to_map(const Geometry::Point_2D* in, Geometry::Point_2D* out,
                                     int count) const {
    if (!in || !out || !valid_)
        return false;
    display_to_map_.transform(in, count, out);
    return true;
}

} // namespace Vorl_runtimecore::Map_renderer
