#pragma once

#include "core/map_renderer/view/display_properties.h"
#include "core/map_renderer/view/projection_cache.h"

#include <optional>

namespace Vorl_runtimecore::Map_renderer {

// These are the helpers that all grids share. Geographic points are WGS 84 longitudes and latitudes
// in degrees; a projection cache must know their transformation. A point that the map's projection
// cannot show is NaN.
namespace Grid_util {

using Geometry::Point_2D;

inline constexpr int c_wgs84_wkid = 4326;

// Longitudes are kept a centimetre off the antimeridian, which could come out on either edge of a
// map.
inline constexpr double c_max_lon_degrees = 179.9999999;
inline constexpr double c_min_lon_degrees = -c_max_lon_degrees;

inline constexpr Point_2D missing_point{Geometry::quiet_nan, Geometry::quiet_nan};

// A label axis is a straight line across the view, in map coordinates. On a map that wraps it has a
// segment for each copy of the world that it runs through, moved into copy 0.
class Label_axis {
public:
    // From a + (dx, dy) to b + (dx, dy), in display coordinates.
    static Label_axis construct(Point_2D a, Point_2D b, double dx, double dy,
                                const Display_properties& display);

    // Where the segment from p to q crosses it; with `extend`, the line through them.
    std::optional<Point_2D> intersect(Point_2D p, Point_2D q, bool extend = false) const;
    std::optional<Point_2D> intersect(const Label_axis& other) const;

private:
    std::vector<std::pair<Point_2D, Point_2D>> segments_;
};

// The horizontal axes label the lines that run north and south, the vertical ones the others. On a
// map that is turned by about a quarter they are the other edges of the screen, and `swapped`.
struct Screen_axes {
    std::vector<Label_axis> horizontal;
    std::vector<Label_axis> vertical;
    bool swapped = false;
};

// The axes that a Grid_axes_label_style asks for, `offset` pixels inside the edges.
Screen_axes construct_screen_axis_lines(int style, const Display_properties& display,
                                        double offset);

// Where a line meets the axes, from its start, and no more places than there are axes.
std::vector<Point_2D> crossings_of(std::span<const Point_2D> line,
                                   std::span<const Label_axis> axes);

Point_2D from_wgs84(double longitude, double latitude, const Projection_cache& cache);
void from_wgs84(std::span<Point_2D> points, const Projection_cache& cache);

// Lines much shorter than the world, with a missing point between them. Where a datum shift takes a
// part over the edge of the map, and so to the other edge, the line goes on beyond the first.
void lines_from_wgs84(std::span<Point_2D> lines, const Projection_cache& cache);

// The line that is straight in longitude and latitude, on the map. Pieces are halved until they
// bend by no more than `tolerance` times their length. Empty if an end cannot be shown; a piece
// whose middle cannot be shown ends the line.
std::vector<Point_2D> project_and_densify_line_from_wgs84(Point_2D from, Point_2D to,
                                                          const Projection_cache& cache,
                                                          double tolerance = 0.001);

// A place for the label of a straight line of two points: `fraction` of the way across the view or,
// unless the map wraps, along what lies inside `clip`. It nears the middle as the map turns by 45
// degrees. NaN if there is none.
Point_2D position_cylindrical_label(const Display_properties& display,
                                    std::span<const Point_2D> line,
                                    const Geometry::Envelope_2D& clip, double fraction);

// Points around a box, clockwise, that many on each side.
std::vector<Point_2D> outline_of(const Geometry::Envelope_2D& box, int points_per_side);

} // namespace Grid_util

} // namespace Vorl_runtimecore::Map_renderer
