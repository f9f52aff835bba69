/*
 * Converts the coordinates of one piece of a grid, a UTM zone or a polar cap, into map points, cut
 * to the area where that piece is valid. A zone goes by way of longitude and latitude and is cut
 * by a box in degrees; a cap is cut by a circle around the pole in its own plane. In both, range()
 * gives the grid coordinates worth visiting, trace() makes a line of short pieces, and to_map()
 * converts single points. Grid_util::missing_point marks a gap in a line or a point outside.
 */
#include "core/map_renderer/grids/grid_patch.h"

#include "core/map_renderer/grids/utm_math.h"
#include "core/map_renderer/view/view_math.h"

#include <algorithm>

namespace Vorl_runtimecore::Map_renderer {

using Geometry::Envelope_2D;
using Geometry::Point_2D;

namespace {

// Both ends are included: a length of 2500 with a step of 1000 gives 3 pieces and 4 points. The
// clamp comes before the conversion to int, so a very long line can't overflow it.
Grid_patch::Points evenly_between(Point_2D from, Point_2D to, double step) {
    constexpr double most_pieces = 256;
    const int pieces =
        int(std::clamp(std::ceil(Point_2D::distance(from, to) / step), 1.0, most_pieces));
    Grid_patch::Points points;
    for (int i = 0; i <= pieces; ++i)
        points.push_back(from + (to - from) * (double(i) / pieces));
    return points;
}

} // namespace

Zone_patch::Zone_patch(int zone, const Envelope_2D& box, const Envelope_2D& extent,
                       const Projection_cache& cache)
    : zone_(zone), box_(box), visible_box_(box), cache_(cache) {
    // An extent that merely touches the zone's edge leaves a box without area, which counts as
    // empty.
    if (!visible_box_.intersect(extent) || !has_area(visible_box_))
        visible_box_.set_empty();
}

bool Zone_patch::contains(Point_2D geographic) const {
    // The east and north edges are left out, so a point on the border of two zones belongs to one
    // of them: with boxes from 0 to 6 and from 6 to 12 degrees, longitude 6 is in the second.
    return box_.contains(geographic) && geographic.x < box_.xmax && geographic.y < box_.ymax;
}

// The extremes lie in the corners, on the central meridian and on the equator.
Envelope_2D Zone_patch::range() const {
    Envelope_2D range;
    if (visible_box_.is_empty())
        return range;
    // An axis outside the visible box is moved to the nearest edge, where it merely repeats other
    // samples.
    const Point_2D axes = visible_box_.snap_clip({central_meridian_of(zone_), 0});
    for (const double longitude : {visible_box_.xmin, axes.x, visible_box_.xmax})
        for (const double latitude : {visible_box_.ymin, axes.y, visible_box_.ymax})
            range.merge(LatLonToUTM(zone_, {longitude, latitude}));
    return range;
}

Grid_patch::Points Zone_patch::trace(Point_2D from, Point_2D to, double step) const {
    const Points whole = to_geographic(evenly_between(from, to, step));
    Points inside;
    for (std::size_t i = 1; i < whole.size(); ++i) {
        Point_2D a = whole[i - 1];
        Point_2D b = whole[i];
        if (!visible_box_.clip_line(a, b))
            continue;
        // Pieces that follow on share a point, which is not stored twice. A different start means
        // that the line left the box and came back, so a gap goes between.
        if (!inside.empty() && inside.back() != a)
            inside.push_back(Grid_util::missing_point);
        if (inside.empty() || inside.back() != a)
            inside.push_back(a);
        inside.push_back(b);
    }
    Grid_util::lines_from_wgs84(inside, cache_);
    return inside;
}

Grid_patch::Points Zone_patch::to_map(Points points) const {
    points = to_geographic(std::move(points));
    // Outside points are replaced, not removed, so that results keep the indices of the input. The
    // test uses the whole zone, not its visible part.
    for (Point_2D& point : points)
        if (!contains(point))
            point = Grid_util::missing_point;
    Grid_util::from_wgs84(points, cache_);
    return points;
}

Grid_patch::Points Zone_patch::to_geographic(Points points) const {
    for (Point_2D& point : points)
        point = UTMToLatLon(zone_, point);
    return points;
}

// The middle of what the zone has of the square's middle row.
Point_2D Zone_patch::square_label_point(Point_2D corner) const {
    const double y = corner.y + square_size / 2;
    const double latitude = UTMToLatLon(zone_, {corner.x + square_size / 2, y}).y;
    // The zone's edges are taken at the latitude of the middle row, since their eastings change
    // with it. If a square spans 100,000 to 200,000 and the zone starts at 170,000, the label goes
    // to 185,000.
    const double west = std::max(corner.x, LatLonToUTM(zone_, {box_.xmin, latitude}).x);
    const double east =
        std::min(corner.x + square_size, LatLonToUTM(zone_, {box_.xmax, latitude}).x);
    return west < east ? Point_2D{(west + east) / 2, y} : Grid_util::missing_point;
}

Envelope_2D Cap_patch::range() const {
    Envelope_2D whole;
    whole.set_coords(UPS_grid::c_ups_pole, 2 * cap_.radius(), 2 * cap_.radius());
    Points outline = Grid_util::outline_of(extent_, 2);
    cache_.project_from(cap_.spatial_reference(), outline);
    // Part of the extent's outline has no place in the cap's projection, so its bounds there are
    // unknown and the whole cap is taken.
    if (std::ranges::any_of(outline, &Point_2D::is_NAN))
        return whole;
    Envelope_2D range;
    range.set_from_points(outline);
    return range.intersect(whole) ? range : Envelope_2D{};
}

Grid_patch::Points Cap_patch::trace(Point_2D from, Point_2D to, double step) const {
    const double length = Point_2D::distance(from, to);
    // Written so that NaN is turned away as well as zero, before the division.
    if (!(length > 0))
        return {};
    const Point_2D along = (to - from) * (1 / length);
    const Point_2D to_pole = UPS_grid::c_ups_pole - from;
    // As `along` has length 1, this is the signed distance of the line from the pole. With a
    // radius of 5 and a distance of 3, half the chord is 4; if the pole lies 10 along the line,
    // the part from 6 to 14 is kept, cut to the line's own ends.
    const double aside = along.cross_product(to_pole);
    if (std::abs(aside) >= cap_.radius())
        return {};
    const double half_chord = std::sqrt(cap_.radius() * cap_.radius() - aside * aside);
    const double start = std::max(along.dot_product(to_pole) - half_chord, 0.0);
    const double end = std::min(along.dot_product(to_pole) + half_chord, length);
    if (start >= end)
        return {};
    Points points = evenly_between(from + along * start, from + along * end, step);
    cache_.project_to(cap_.spatial_reference(), points);
    return points;
}

Grid_patch::Points Cap_patch::to_map(Points points) const {
    // Tested before the projection, while the points are still in the cap's coordinates.
    for (Point_2D& point : points)
        if (!contains_(point))
            point = Grid_util::missing_point;
    cache_.project_to(cap_.spatial_reference(), points);
    return points;
}

Grid_patch::Points Cap_patch::to_geographic(Points points) const {
    cap_.to_wgs84(points);
    return points;
}

// The centre, or if that is outside, a quarter of a square nearer to the pole.
Point_2D Cap_patch::square_label_point(Point_2D corner) const {
    Point_2D point = corner + Point_2D{square_size / 2, square_size / 2};
    if (contains_(point))
        return point;
    // The point moves along the axis on which it is farther from the pole, or along both if they
    // are equal. Both tests use the offset from before the move, so the first step can't affect
    // the second.
    const Point_2D offset = point - UPS_grid::c_ups_pole;
    if (std::abs(offset.x) >= std::abs(offset.y))
        point.x -= std::copysign(square_size / 4, offset.x);
    if (std::abs(offset.y) >= std::abs(offset.x))
        point.y -= std::copysign(square_size / 4, offset.y);
    return point;
}

} // namespace Vorl_runtimecore::Map_renderer
