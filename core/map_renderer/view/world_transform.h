#pragma once

#include "core/geometry/model/transformation_2d.h"

namespace Vorl_runtimecore::Map_renderer {

// The transformations between the map coordinates and the display coordinates of one view. Display
// coordinates are pixels from the lower left corner, y upwards.
//
// Scales are denominators, so the minimum scale is the larger number: the limit of zooming out.
class World_transform {
public:
    World_transform(double pixels_per_inch, double inches_per_map_unit)
        : pixels_per_inch_(pixels_per_inch), inches_per_map_unit_(inches_per_map_unit) {}

    // Shows `anchor` at `display_anchor`, the map turned counter-clockwise by `rotation` degrees.
    // The scale is kept within its limits, and with `clamp` the anchor within the maximum extent.
    // False, and no change, if that leaves a value that is not finite or no positive resolution.
    bool update_transform(Geometry::Point_2D anchor, Geometry::Point_2D display_anchor,
                          double scale, double rotation, bool clamp);

    // Whether `update_transform` has succeeded once.
    bool is_valid() const { return valid_; }

    // False, with nothing written, for a null array and unless valid.
    bool map_to_display(const Geometry::Point_2D* in, Geometry::Point_2D* out, int count) const;
    bool display_to_map(const Geometry::Point_2D* in, Geometry::Point_2D* out, int count) const;

    // The identity unless valid.
    Geometry::Point_2D map_to_display(Geometry::Point_2D point) const {
        return map_to_display_.transform(point);
    }
    Geometry::Point_2D display_to_map(Geometry::Point_2D point) const {
        return display_to_map_.transform(point);
    }
    const Geometry::Transformation_2D& map_to_display_transformation() const {
        return map_to_display_;
    }
    const Geometry::Transformation_2D& display_to_map_transformation() const {
        return display_to_map_;
    }

    Geometry::Point_2D map_anchor() const { return map_anchor_; }
    Geometry::Point_2D display_anchor() const { return display_anchor_; }
    double pixels_per_inch() const { return pixels_per_inch_; }
    double inches_per_map_unit() const { return inches_per_map_unit_; }
    double rotation() const { return rotation_; }
    double scale() const { return scale_; }
    double units_per_pixel() const { return units_per_pixel_; }

    // A limit that is not positive, or an extent without area, is none.
    double minimum_scale() const { return minimum_scale_; }
    double maximum_scale() const { return maximum_scale_; }
    const Geometry::Envelope_2D& maximum_extent() const { return maximum_extent_; }

    // Whether the world repeats from east to west; then the anchor's x has no limit.
    bool is_wrap_around() const { return wrap_around_; }

protected:
    // These hold from the next `update_transform` on.
    Geometry::Envelope_2D maximum_extent_;
    double minimum_scale_ = 0;
    double maximum_scale_ = 0;
    bool wrap_around_ = false;

private:
    Geometry::Transformation_2D map_to_display_;
    Geometry::Transformation_2D display_to_map_;
    Geometry::Point_2D map_anchor_{};
    Geometry::Point_2D display_anchor_{};
    double pixels_per_inch_;
    double inches_per_map_unit_;
    double rotation_ = 0;
    double scale_ = 0;
    double units_per_pixel_ = 0;
    bool valid_ = false;
};

} // namespace Vorl_runtimecore::Map_renderer
