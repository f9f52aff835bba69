#pragma once

#include "core/geometry/model/envelope_2d.h"

#include <array>

namespace Vorl_runtimecore::Labeling {

// An extent is the view that labels are placed for. It never changes, so any threads may read it.
class Extent {
public:
    virtual ~Extent() = default;

    // Whether both show the same area, with the same side up.
    virtual bool equals(const Extent& other) const = 0;

    // A turned view holds the boxes that lie in the one around it, but only the points that it
    // shows.
    virtual bool contains(Geometry::Point_2D point) const = 0;
    virtual bool contains(const Geometry::Envelope_2D& box) const = 0;

    // The corners of what it shows, one after the other, in one copy of the world.
    virtual std::array<Geometry::Point_2D, 4> get_corners() const = 0;

    // Whether it has a place but no area.
    virtual bool is_zero() const = 0;

    // Whether its scale lies within those limits of a label class; a minimum scale of 0 is none.
    virtual bool is_visible(double min_scale, double max_scale) const = 0;

    // Despite the name: whether the two differ in more than their place.
    virtual bool is_change_simple_pan(const Extent& other) const = 0;

    // Whether this one is zoomed out from the other by much.
    virtual bool is_change_significant_scale(const Extent& other) const = 0;

    virtual double get_units_per_pixel() const = 0;
    virtual double get_scale() const = 0;

    // Not positive for a world that does not wrap around.
    virtual double get_wrap_around_width() const = 0;
    virtual double get_orientation_deg() const = 0;
};

} // namespace Vorl_runtimecore::Labeling
