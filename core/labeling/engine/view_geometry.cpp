/*
 * Measures labels against the view: how long a text is on the map, how much of its line or area
 * can be seen, and where an area's name belongs. Text boxes come in pixels and are scaled by
 * units_per_pixel, while map_orientation turns them into the direction in which text runs. The
 * world repeats sideways, so places are either wrapped by wrap_width before they are compared with
 * the view, or the view's window is moved beside the path. For areas that window clips the ring
 * and its holes, and what remains gives the seen area or a second anchor, on which the corner
 * check builds.
 */
#include "core/labeling/engine/view_geometry.h"

#include "core/labeling/layout/ring_anchor.h"

namespace Vorl_runtimecore::Labeling {

double View_geometry::text_length(const Label_2D& label) const {
    return label.family->text_box().get_width() * units_per_pixel;
}

bool View_geometry::is_longer_than_piece(const Label_2D& label) const {
    return text_length(label) > length_of(label.get_geometry());
}

bool View_geometry::is_long_line(const Label_2D& label) const {
    constexpr double least = 4; // texts
    const Points& line = label.get_geometry();
    // The share of the line that four texts would fill, which is also the share that must be in
    // view. A text of 50 on a line of 400 gives 4 * 50 / 400 = 0.5, so half the line has to show.
    const double share = least * text_length(label) / length_of(line);
    // Written as !(share <= 1) so that a line of no length, where the division gives infinity or
    // NaN, is turned down as well.
    if (!is_line(label.family->placement_position()) || !(share <= 1))
        return false;
    double seen = 0;
    for (const auto& [from, to] : stretches_within(line, extent.get_corners(), wrap_width))
        seen += to - from;
    return seen >= share;
}

std::pair<Point_2D, Point_2D> View_geometry::sides_of_text(const Label_2D& label,
                                                           double margin) const {
    const Envelope_2D& box = label.family->text_box();
    const Point_2D rightwards = Point_2D{map_orientation.x, -map_orientation.y} * units_per_pixel;
    // The margin counts twice because it lies on both sides: a width of 100 pixels with a margin
    // of 5 becomes 110 before scaling.
    return {rightwards * (box.get_width() + 2 * margin),
            left_normal_of(rightwards) * (box.get_height() + 2 * margin)};
}

Envelope_2D View_geometry::box_on_screen(const Points& path) const {
    const Point_2D middle = box_of(path).get_center();
    const Point_2D rightwards{map_orientation.x, -map_orientation.y};
    const Point_2D upwards = left_normal_of(rightwards);
    Envelope_2D box;
    // Projects the points on the directions of the text, so the box is upright on the screen even
    // when the map is turned.
    for (const Point_2D point : path.points())
        box.merge(Point_2D{(point - middle).dot_product(rightwards),
                           (point - middle).dot_product(upwards)} /
                  units_per_pixel);
    return box;
}

double View_geometry::way_into_view(const Footprint& footprint) const {
    const Point_2D rightwards{map_orientation.x, -map_orientation.y};
    const auto corners = extent.get_corners();
    const Point_2D middle = (corners[0] + corners[2]) / 2;
    const auto pixels_from_middle = [&](Point_2D point) {
        return in_central_world(point - middle, wrap_width).dot_product(rightwards) /
               units_per_pixel;
    };
    double half_width = 0;
    // On a turned map the corner farthest to the right can be any of the four, so the largest
    // projection is taken.
    for (const Point_2D corner : corners)
        half_width = std::max(half_width, pixels_from_middle(corner));
    double way = 0;
    for (const Rect& rect : footprint.rects) {
        for (const Point_2D corner : rect.corners()) {
            const double place = pixels_from_middle(corner);
            // The signed overshoot, negative for a move to the left. With a half width of 400, a
            // corner at 430 gives 400 - 430 = -30. Corners between the sides give 0, and if both
            // sides are crossed the larger overshoot wins.
            if (const double least = std::clamp(place, -half_width, half_width) - place;
                std::abs(least) > std::abs(way))
                way = least;
        }
    }
    return way;
}

Point_2D View_geometry::middle_of_text(const Render_position& position,
                                       const Footprint& footprint) const {
    const Point_2D way = footprint.envelope.get_center() - position.feature_anchor;
    // Wraps the offset and not the place itself, which keeps the result beside the anchor even if
    // the footprint was laid out in another copy of the world.
    return position.feature_anchor + in_central_world(way, wrap_width);
}

bool View_geometry::lies_within_part(const Label_2D& label, const Render_position& position,
                                     const Footprint& footprint) const {
    const auto [along, up] = sides_of_text(label);
    return has_room_for_text(label.get_geometry(), label.family->feature_family.holes(),
                             middle_of_text(position, footprint), along, up);
}

bool View_geometry::lies_in_area(const Label_2D& label_of_point, const Feature_family& area) const {
    const Point_2D point = label_of_point.get_geometry().points().front();
    return std::ranges::any_of(area.geometry(), [&](const Points& ring) {
        const Point_2D place = beside(ring, point);
        // The box is the cheap test and spares most distant rings the walk along their edges.
        return box_of(ring).contains(place) && is_pnt_on_polygon(ring.points(), place);
    });
}

bool View_geometry::lies_at_edge(const Label_2D& label_of_point) const {
    const auto [along, up] = sides_of_text(label_of_point);
    const Point_2D point = label_of_point.get_geometry().points().front();
    return !std::ranges::all_of(
        std::array{along + up, along - up, up - along, along * -1 - up},
        [&](Point_2D way) { return extent.contains(in_central_world(point + way, wrap_width)); });
}

double View_geometry::seen_area_of(const Points& ring) const {
    // The result depends on the extent but is stored with the ring, so a filled cache holds only
    // for the view that filled it.
    std::optional<double>& seen_area = ring.cache().seen_area;
    if (!seen_area) {
        const auto window = window_beside(ring);
        Envelope_2D box;
        box.set_from_points(window);
        // Goes from cheap to costly: boxes apart give 0, a ring wholly in view needs no clipping,
        // and only the rest is clipped. The helper returns twice the signed area, hence the
        // halving and the absolute value.
        seen_area = !box.is_intersecting(box_of(ring)) ? 0
                    : is_wholly_in_view(ring)
                        ? std::abs(clockwise_area_2(ring.points())) / 2
                        : std::abs(clockwise_area_2(clip_ring(ring.points(), window))) / 2;
    }
    return *seen_area;
}

// Rings are compared one by one and not summed. A text of 100 by 20 pixels at 2 units per pixel
// needs a ring with more than 100 * 20 * 2 * 2 = 8000 square units in view.
bool View_geometry::is_larger_than_name(const Label_family& family, double times) const {
    const Envelope_2D& text = family.text_box();
    const double least =
        times * text.get_width() * text.get_height() * units_per_pixel * units_per_pixel;
    return std::ranges::any_of(family.feature_family.geometry(),
                               [&](const Points& ring) { return seen_area_of(ring) > least; });
}

View_geometry::Aim View_geometry::aim_in_area(const Label_2D& label) const {
    const Points& ring = label.get_geometry();
    const std::vector<Vertices>& holes = label.family->feature_family.holes();
    const auto [along, up] = sides_of_text(label);
    const Point_2D own = anchor_for_text(ring, holes, along, up);
    if (is_wholly_in_view(ring))
        return {own, box_of(ring)};
    const auto window = window_beside(ring);
    // Clipping can leave nothing, and then the area's own anchor and full box are used, as for a
    // ring wholly in view.
    const Points seen(clip_ring(ring.points(), window));
    if (seen.points().empty())
        return {own, box_of(ring)};
    const Point_2D middle = anchor_for_text(seen, clip_holes(holes, window), along, up);
    // The anchor of the whole ring is kept while it is near the middle of the seen part, so the
    // name does not move for small changes of the view.
    const bool is_far = is_far_from(middle, own, box_of(seen));
    return {is_far ? middle : own, box_of(seen), is_far};
}

bool View_geometry::lies_in_corner(const Label_2D& label) const {
    const Aim aim = aim_in_area(label);
    return is_far_from(aim.place, middle_of_text(label.render_position, label.footprint), aim.seen);
}

bool View_geometry::is_far_from(Point_2D middle, Point_2D place, const Envelope_2D& area) {
    constexpr double far = 0.25;
    const Point_2D way = place - middle;
    // Either direction suffices: in an area of 200 by 100, more than 50 sideways or more than 25
    // up or down is far.
    return std::abs(way.x) > far * area.get_width() || std::abs(way.y) > far * area.get_height();
}

std::array<Point_2D, 4> View_geometry::window_beside(const Points& path) const {
    std::array<Point_2D, 4> corners = extent.get_corners();
    // One shift is worked out from the two centres and applied to all corners, so the window keeps
    // its shape. In a world 360 wide, a view around 170 moves to -190 for a path around -175.
    const double way = box_of(path).get_center().x - (corners[0].x + corners[2].x) / 2;
    for (Point_2D& corner : corners)
        corner.x -= shift_to_central_world(way, wrap_width);
    return corners;
}

std::vector<Vertices> View_geometry::clip_holes(const std::vector<Vertices>& holes,
                                                std::span<const Point_2D> window) {
    std::vector<Vertices> seen;
    // Holes that the window cuts away entirely are dropped, so the result can be shorter than the
    // input and its indices do not match.
    for (const Vertices& hole : holes)
        if (Vertices part = clip_ring(hole, window); !part.empty())
            seen.push_back(std::move(part));
    return seen;
}

bool View_geometry::is_wholly_in_view(const Points& ring) const {
    const Envelope_2D& box = box_of(ring);
    return std::ranges::all_of(
        std::array<Point_2D, 4>{{{box.xmin, box.ymin},
                                 {box.xmin, box.ymax},
                                 {box.xmax, box.ymin},
                                 {box.xmax, box.ymax}}},
        [&](Point_2D corner) { return extent.contains(in_central_world(corner, wrap_width)); });
}

} // namespace Vorl_runtimecore::Labeling
