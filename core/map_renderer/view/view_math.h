#pragma once

// An example:
//
//     const double to = nearest_turn(10, 350); // -10, and not the long way round
//     constexpr double world_width = 40075016.7;
//     const int copy = world_index_of(30e6, world_width); // 1: the copy in the east
//     const double x = normalize_x(30e6, world_width);    // the same place in the first

#include "core/geometry/model/envelope_2d.h"

#include <memory>
#include <numbers>
#include <vector>

namespace Vorl_runtimecore::Geometry {
class Geometry;
}

namespace Vorl_runtimecore::Map_renderer {

inline constexpr double radians_per_degree = std::numbers::pi / 180;

// The same direction between -180 and 180 degrees; -180 becomes 180. For one from 0 up to 360
// there is `Angle_utils::convert_to_360_range`.
double within_half_turn(double degrees);

// The direction `to`, as the number of degrees that is nearest to `from`.
double nearest_turn(double from, double to);

// Equal within the rounding of a double.
inline bool are_nearly_equal(double a, double b) {
    return a == b || std::abs(a - b) < std::abs(a * Geometry::double_epsilon);
}

inline bool has_area(const Geometry::Envelope_2D& box) {
    return box.xmin < box.xmax && box.ymin < box.ymax;
}

// Two resolutions whose pictures are alike: a zoom in steps ends a little beside its target.
inline bool is_same_resolution(double a, double b) {
    return std::abs(a - b) <= 1e-9 * std::abs(a);
}

// Overlaps count twice.
inline double total_area(std::span<const Geometry::Envelope_2D> boxes) {
    double sum = 0;
    for (const Geometry::Envelope_2D& box : boxes)
        sum += has_area(box) ? box.get_width() * box.get_height() : 0;
    return sum;
}

// What is left of `whole` without `hole`: up to four boxes.
inline std::vector<Geometry::Envelope_2D> boxes_around(Geometry::Envelope_2D hole,
                                                       const Geometry::Envelope_2D& whole) {
    if (!hole.intersect(whole))
        return {whole};
    std::vector<Geometry::Envelope_2D> boxes = {{whole.xmin, whole.ymin, whole.xmax, hole.ymin},
                                                {whole.xmin, hole.ymax, whole.xmax, whole.ymax},
                                                {whole.xmin, hole.ymin, hole.xmin, hole.ymax},
                                                {hole.xmax, hole.ymin, whole.xmax, hole.ymax}};
    std::erase_if(boxes, [](const Geometry::Envelope_2D& box) { return !has_area(box); });
    return boxes;
}

// Where a symbol can stand and touch `area`, if it covers `reach` around its point.
inline Geometry::Envelope_2D places_reaching(const Geometry::Envelope_2D& area,
                                             const Geometry::Envelope_2D& reach) {
    return {area.xmin - reach.xmax, area.ymin - reach.ymax, area.xmax - reach.xmin,
            area.ymax - reach.ymin};
}

// The finest resolution at which all of `extent` shows in that many pixels.
inline double units_per_pixel_to_fit(const Geometry::Envelope_2D& extent, double width,
                                     double height) {
    return std::max(extent.get_width() / width, extent.get_height() / height);
}

// A world that wraps around is `world_width` wide, and its copy number 0 is centred on x = 0. A
// width that is not positive stands for a world that does not wrap.

// The number of the copy in which `x` lies.
int world_index_of(double x, double world_width);

// The same place in copy 0.
double normalize_x(double x, double world_width);

// The same place in the copy that is nearest to `to`.
double nearest_x(double x, double to, double world_width);

// The same places in copy 0: one box, or the western and then the eastern part of one that crosses
// the antimeridian.
std::vector<Geometry::Envelope_2D> normalize_envelope(const Geometry::Envelope_2D& envelope,
                                                      double world_width);

// Appends `geometry` if it reaches into `view`, and a moved clone for each other copy of the world
// that it touches, if that reaches into `view`. `margin` is how far a symbol sticks out around a
// point. Returns whether `out` holds anything.
bool normalize_geometry(std::vector<std::shared_ptr<Geometry::Geometry>>& out,
                        const std::shared_ptr<Geometry::Geometry>& geometry, double world_width,
                        const Geometry::Envelope_2D& view, const Geometry::Envelope_2D& margin);

} // namespace Vorl_runtimecore::Map_renderer
