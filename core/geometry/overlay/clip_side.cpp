/*
 * Finds where a curve crosses the line of a clip side, and tells whether a piece cut there belongs
 * to the kept half.
 */
#include "core/geometry/overlay/clip_side.h"

namespace Vorl_runtimecore::Geometry {

Clip_side::Crossings Clip_side::find_crossings(const Segment& curve) const {
    Crossings crossings;
    const Envelope_2D box = curve.get_envelope_2D();
    // A curve whose box does not reach across the line cannot cross it, so the costlier
    // intersection is skipped.
    if (check_segment_intersection_({box.xmin, box.ymin}, {box.xmax, box.ymax}) != Place::crossing)
        return crossings;

    double coordinates[3], parameters[3];
    const int count =
        curve.intersection_with_axis_2D_impl_(horizontal_, value_, coordinates, parameters);
    for (int i = 0; i < count; ++i) {
        const double t = parameters[i];
        const auto place = std::ranges::lower_bound(crossings, t, {}, &Crossing::t);
        // Written so that a NaN parameter is dropped too, along with the ends and repeated values.
        if (!(t > 0 && t < 1) || (place != crossings.end() && place->t == t))
            continue;
        const std::int64_t index = place - crossings.begin();
        crossings.add({t, at(coordinates[i])});
        // The new crossing was appended last; rotating it into its slot keeps the list sorted for
        // the next search.
        std::rotate(crossings.begin() + index, crossings.end() - 1, crossings.end());
    }
    return crossings;
}

// The bounds would reach over the line by rounding, and a single sample might touch it.
bool Clip_side::holds(const Segment& curve) const {
    double sum = 0;
    for (const double t : {0.25, 0.5, 0.75})
        sum += depth(curve.get_coord_2D(t));
    return sum >= 0;
}

} // namespace Vorl_runtimecore::Geometry
