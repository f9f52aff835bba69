/*
 * Projects WGS 84 points and lines onto the map and finds the places where their labels stand. A
 * line has its two ends projected and is then halved round by round until no piece bends too far;
 * on a pannable map the two ends are enough. Label axes go the other way, from the screen into map
 * coordinates, so that they can be intersected with projected lines. Points that cannot be shown
 * travel as NaN, which callers must expect.
 */
#include "core/map_renderer/grids/grid_util.h"

#include "core/geometry/references/spatial_reference.h"
#include "core/map_renderer/grids/grid_properties.h"
#include "core/map_renderer/view/geom_util.h"
#include "core/map_renderer/view/view_math.h"

#include <algorithm>

namespace Vorl_runtimecore::Map_renderer {

using Geometry::Angle_utils;

namespace Grid_util {

namespace {

struct Line_vertex {
    Point_2D geographic;
    Point_2D projected;
    bool is_settled = false; // the piece that ends here
};

// The cross product is the length of the piece times the distance of the middle from it, so the
// test compares distance over length with the tolerance. At 0.001, a piece 1000 units long bends
// once its middle is more than 1 unit off. Ends that coincide count as straight.
bool bends(Point_2D a, Point_2D middle, Point_2D b, double tolerance) {
    const double squared_length = Point_2D::sqr_distance(a, b);
    return squared_length > Geometry::double_epsilon &&
           std::abs((a - b).cross_product(a - middle)) > tolerance * squared_length;
}

// A datum shift can push an end that lies at the antimeridian over the edge of the map, and so to
// the other one. The line is to run over that `share` of the world.
void keep_off_other_edge(std::span<Point_2D> line, double share, double world_width) {
    // Whole worlds by which the line falls short of its share. Take a full parallel, share 1, in a
    // world 360 wide: if its start came out at 179.99 and its end is at 179.9, this is one world,
    // and the start, being farther out, moves to -180.01.
    const double shift = std::round(share - (line[1].x - line[0].x) / world_width) * world_width;
    if (std::abs(line[0].x) > std::abs(line[1].x))
        line[0].x -= shift;
    else
        line[1].x += shift;
}

// Halves each piece that bends, and returns whether there was one. All middles are projected in one
// call, which is several times faster than a call for each.
bool halve_bent_pieces(std::vector<Line_vertex>& line, double tolerance,
                       const Projection_cache& cache) {
    const auto middle_before = [&](std::size_t i) {
        return (line[i - 1].geographic + line[i].geographic) * 0.5;
    };
    // Only unsettled pieces have a middle here, and the loop below takes them in the same order
    // under the same condition. The two loops must change together, or middles would go to the
    // wrong pieces.
    std::vector<Point_2D> middles;
    for (std::size_t i = 1; i < line.size(); ++i)
        if (!line[i].is_settled)
            middles.push_back(middle_before(i));
    from_wgs84(middles, cache);

    bool has_halved = false;
    std::vector<Line_vertex> finer{line.front()};
    auto next_middle = middles.begin();
    for (std::size_t i = 1; i < line.size(); ++i) {
        if (!line[i].is_settled) {
            const Point_2D middle = *next_middle++;
            // The line ends at the last vertex kept. If this is the first piece, a lone vertex
            // remains, which the caller turns into an empty line.
            if (middle.is_NAN())
                break;
            line[i].is_settled =
                !bends(line[i - 1].projected, middle, line[i].projected, tolerance);
            if (!line[i].is_settled) {
                finer.push_back({middle_before(i), middle});
                has_halved = true;
            }
        }
        finer.push_back(line[i]);
    }
    line = std::move(finer);
    return has_halved;
}

} // namespace

Label_axis Label_axis::construct(Point_2D a, Point_2D b, double dx, double dy,
                                 const Display_properties& display) {
    constexpr int most_copies = 8;
    a = display.display_to_map(a + Point_2D{dx, dy});
    b = display.display_to_map(b + Point_2D{dx, dy});
    if (a.x > b.x)
        std::swap(a, b);
    const double width = display.is_wrap_around() ? display.world_width() : 0;
    const int first = world_index_of(a.x, width);
    const int last = world_index_of(b.x, width);
    const auto at = [&](double x) {
        return Point_2D{x, std::lerp(a.y, b.y, (x - a.x) / (b.x - a.x))};
    };
    Label_axis axis;
    // With a width of 360, an axis from x = 100 to 500 runs through copies 0 and 1. It is cut at
    // 180 and stored as 100 to 180 and, less one world, -180 to 140. Copies past the limit get no
    // segment.
    for (int copy = first; copy <= last && copy - first < most_copies; ++copy) {
        const Point_2D shift{copy * width, 0};
        axis.segments_.emplace_back((copy == first ? a : at(shift.x - width / 2)) - shift,
                                    (copy == last ? b : at(shift.x + width / 2)) - shift);
    }
    return axis;
}

std::optional<Point_2D> Label_axis::intersect(Point_2D p, Point_2D q, bool extend) const {
    for (const auto& [from, to] : segments_) {
        double t = 0;
        bool on_axis = false;
        bool on_line = false;
        if (Geom_util::intersect_infinite(from, to, p, q, t, on_axis, on_line) && on_axis &&
            (on_line || extend))
            return from + (to - from) * t;
    }
    return std::nullopt;
}

std::optional<Point_2D> Label_axis::intersect(const Label_axis& other) const {
    for (const auto& [from, to] : other.segments_)
        if (const auto crossing = intersect(from, to))
            return crossing;
    return std::nullopt;
}

Screen_axes construct_screen_axis_lines(int style, const Display_properties& display,
                                        double offset) {
    using namespace Grid_axes_label_style;
    const double width = display.width();
    const double height = display.height();
    Screen_axes axes;
    for (const auto& [bit, y] :
         {std::pair{bottom, offset}, {horizontal_centre, height / 2}, {top, height - offset}})
        if (style & bit)
            axes.horizontal.push_back(Label_axis::construct({0, 0}, {width, 0}, 0, y, display));
    for (const auto& [bit, x] :
         {std::pair{left, offset}, {vertical_centre, width / 2}, {right, width - offset}})
        if (style & bit)
            axes.vertical.push_back(Label_axis::construct({0, 0}, {0, height}, x, 0, display));

    // A half turn leaves the axes in their roles, so only the remainder by 180 counts: 270 degrees
    // gives 90 and swaps, 200 gives 20 and does not.
    const double turn = std::fmod(Angle_utils::convert_to_360_range(display.rotation()), 180);
    axes.swapped = turn > 45 && turn < 135;
    if (axes.swapped)
        std::swap(axes.horizontal, axes.vertical);
    return axes;
}

std::vector<Point_2D> crossings_of(std::span<const Point_2D> line,
                                   std::span<const Label_axis> axes) {
    std::vector<Point_2D> crossings;
    for (std::size_t i = 1; i < line.size() && crossings.size() < axes.size(); ++i)
        for (const Label_axis& axis : axes)
            if (const auto crossing = axis.intersect(line[i - 1], line[i]))
                crossings.push_back(*crossing);
    return crossings;
}

Point_2D from_wgs84(double longitude, double latitude, const Projection_cache& cache) {
    Point_2D point{longitude, latitude};
    from_wgs84({&point, 1}, cache);
    return point;
}

void from_wgs84(std::span<Point_2D> points, const Projection_cache& cache) {
    // A longitude of 180 becomes 179.9999999. NaN passes the clamp unchanged, since both
    // comparisons are false, so the separators between lines may be in the span.
    for (Point_2D& point : points)
        point.x = std::clamp(point.x, c_min_lon_degrees, c_max_lon_degrees);
    cache.project_to(c_wgs84_wkid, points);
}

void lines_from_wgs84(std::span<Point_2D> lines, const Projection_cache& cache) {
    from_wgs84(lines, cache);
    if (!cache.spatial_reference()->is_pannable())
        return;
    const double world = cache.spatial_reference()->get_pannable_extent().get_width();
    // Moves the point by whole worlds to within half a world of its neighbour. In a world 360
    // wide, -179 beside 179 gives round(-358 / 360) = -1 and becomes 181.
    const auto keep_beside = [world](Point_2D& point, Point_2D neighbour) {
        point.x -= std::round((point.x - neighbour.x) / world) * world;
    };
    for (auto first = lines.begin(); first != lines.end();) {
        const auto end = std::find_if(first, lines.end(), std::mem_fn(&Point_2D::is_NAN));
        // Going outwards from the middle, each point is compared with one already placed, so a
        // shift carries on to the line's end. Two separators in a row give an empty range, which
        // both loops pass over.
        const auto middle = first + (end - first) / 2; // an end may lie beyond the edge
        for (auto point = middle; point != first; --point)
            keep_beside(*(point - 1), *point);
        for (auto point = middle; point != end && point + 1 != end; ++point)
            keep_beside(*(point + 1), *point);
        first = end == lines.end() ? end : end + 1;
    }
}

std::vector<Point_2D> project_and_densify_line_from_wgs84(Point_2D from, Point_2D to,
                                                          const Projection_cache& cache,
                                                          double tolerance) {
    constexpr int most_halvings = 16; // rounding can make a line bend at every size

    std::vector<Point_2D> points{from, to};
    from_wgs84(points, cache);
    if (points[0].is_NAN() || points[1].is_NAN())
        return {};
    // The two ends stand for the whole line, and position_cylindrical_label relies on getting
    // exactly two points. The share is 1 for a parallel from -180 to 180 and 0 for a meridian.
    if (cache.spatial_reference()->is_pannable()) {
        keep_off_other_edge(points, (to - from).x / 360,
                            cache.spatial_reference()->get_pannable_extent().get_width());
        return points;
    }

    std::vector<Line_vertex> line{{from, points[0]}, {to, points[1]}};
    for (int i = 0; i < most_halvings && halve_bent_pieces(line, tolerance, cache);)
        ++i;
    points.clear();
    if (line.size() > 1)
        std::ranges::transform(line, std::back_inserter(points), &Line_vertex::projected);
    return points;
}

Point_2D position_cylindrical_label(const Display_properties& display,
                                    std::span<const Point_2D> line,
                                    const Geometry::Envelope_2D& clip, double fraction) {
    if (line.size() != 2)
        return missing_point;
    // The pull to the middle is 0 at each quarter turn and 1 halfway between. At 30 degrees it is
    // 30 / 45, so a fraction of 0.7 becomes about 0.57.
    const double turn = std::fmod(Angle_utils::convert_to_360_range(display.rotation()), 90);
    fraction = std::lerp(fraction, 0.5, std::min(turn, 90 - turn) / 45);

    Point_2D a = line[0];
    Point_2D b = line[1];
    if (!display.is_wrap_around())
        return clip.clip_line(a, b) ? a + (b - a) * fraction : missing_point;
    const Point_2D place =
        display.display_to_map({fraction * display.width(), fraction * display.height()});
    return std::abs(a.x - b.x) < std::abs(a.y - b.y) ? Point_2D{a.x, place.y}
                                                     : Point_2D{place.x, a.y};
}

std::vector<Point_2D> outline_of(const Geometry::Envelope_2D& box, int points_per_side) {
    std::vector<Point_2D> outline;
    // Each side leaves out its far corner, with which the next one begins, so there are 4 *
    // points_per_side points. The last side needs corner 4 to be corner 0 again.
    for (int side = 0; side < 4; ++side) {
        const Point_2D from = box.query_corner(side);
        const Point_2D along = box.query_corner(side + 1) - from;
        for (int i = 0; i < points_per_side; ++i)
            outline.push_back(from + along * (double(i) / points_per_side));
    }
    return outline;
}

} // namespace Grid_util

} // namespace Vorl_runtimecore::Map_renderer
