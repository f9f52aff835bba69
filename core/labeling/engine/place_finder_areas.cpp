// Places in areas.

#include "core/labeling/engine/place_finder.h"

#include "core/labeling/layout/ring_anchor.h"

#include <map>

namespace Vorl_runtimecore::Labeling {

// is_close halves the margin for this one attempt and is cleared again, or later attempts would
// accept the smaller gap too. has_hardly_zoomed_since also ensures that label.position holds a
// value before it is dereferenced. The old place is refused if other labels would have to move for
// it.
bool Place_finder::fits_where_it_is_(const Label_2D& label, Trial& trial) const {
    if (!label.visible || !has_hardly_zoomed_since(label))
        return false;
    trial.is_close = true;
    const bool fits =
        can_place_at_position_(label, *label.position,
                               {.anchor = label.render_position.feature_anchor}, trial) &&
        !trial.needs_room;
    trial.is_close = false;
    return fits;
}

bool Place_finder::find_place_above_or_below_(const Label_2D& label, Label_position position,
                                              Trial& trial) const {
    constexpr int most_steps = 5;
    if (!is_polygon(position) && position != Label_position::point_center_center)
        return false;
    const double step = label.family->text_box().get_height() / 2;
    // Copied because the attempts overwrite the render position in the trial. With a text 12
    // pixels high, the rises are 6, -6, 12, -12 and so on to 30 and -30.
    const Point_2D anchor = trial.render_position.feature_anchor;
    for (int count = 1; count <= most_steps; ++count)
        for (const double rise : {count * step, -count * step})
            if (can_place_at_position_(label, position, {.anchor = anchor, .rise = rise}, trial) &&
                (!is_polygon(position) || lies_within_(*trial.part, trial)))
                return true;
    return false;
}

bool Place_finder::find_place_in_area_(const Label_2D& label, Label_position position,
                                       Trial& trial) const {
    // Both values describe the attempt that has just failed and must be read before
    // find_place_above_or_below_ replaces them.
    const bool is_cut = !is_in_view(trial.footprint, view_.extent, true);
    const Point_2D middle = trial.render_position.feature_anchor;
    if (trial.is_kept_off && find_place_above_or_below_(label, position, trial))
        return true;
    const Points& ring = *trial.part;
    const std::vector<Vertices>& holes = label.family->feature_family.holes();
    if (!is_cut)
        return find_place_near_(label, position, ring, holes, middle, trial);

    // Here the view cuts the text, so the search is confined to what the window leaves of the ring
    // and its holes, with a new middle for that part. As those points differ from the label's
    // geometry, find_place_near_ does not go on to the smaller boxes that let a text stick out.
    const auto window = view_.window_beside(ring);
    const Points seen(clip_ring(ring.points(), window));
    if (seen.points().empty())
        return false;
    const std::vector<Vertices> seen_holes = view_.clip_holes(holes, window);
    const auto [along, up] = view_.sides_of_text(label);
    return find_place_near_(label, position, seen, seen_holes,
                            anchor_for_text(seen, seen_holes, along, up), trial);
}

bool Place_finder::find_place_near_(const Label_2D& label, Label_position position,
                                    const Points& area, const std::vector<Vertices>& holes,
                                    Point_2D middle, Trial& trial) const {
    // In widths of the text. One that spans borders often has only a small gap among others.
    const double step = trial.spans_borders ? 0.05 : 0.125;
    const Point_2D former = label.former_place.value_or(middle);
    const bool was_near =
        view_.extent.contains(in_central_world(former, view_.wrap_width)) &&
        (rules_.is_view_moving || !view_.is_far_from(middle, former, box_of(area)));
    const auto [along, up] = view_.sides_of_text(label);
    // The factors shrink the box that has to fit into the area, not the text itself. Dividing the
    // step by the width keeps the places equally dense: half a box needs steps of 0.125 / 0.5 =
    // 0.25 of its width, which is still 0.125 of the text.
    const auto find_within = [&, along = along, up = up](double width, double height) {
        return std::ranges::any_of(
            places_for_text(area, holes, was_near ? former : middle, along * width, up * height,
                            step / width),
            [&](Point_2D place) {
                return can_place_at_position_(label, position, {.anchor = place}, trial) &&
                       (!trial.needs_room || precedence_.stage().moves_points_aside) &&
                       !stands_beside_namesake_(label, trial.footprint);
            });
    };
    return find_within(1, 1) ||
           (label.may_stick_out && !trial.keeps_within &&
            area.points() == label.get_geometry().points() &&
            (find_within(0.75, 0.75) || find_within(0.5, 0.5) || find_within(0.25, 0.25)));
}

// Tries small gaps before wide ones and, for one gap, the middles of the sides before their ends.
// To can_place_at_position_, such a text sticks out of a polygon, so it needs label.may_stick_out
// and a trial without keeps_within. trial.part still points to the label's own ring afterwards,
// but land_clearance is cleared, or later attempts would skip the test for neighbours.
bool Place_finder::find_place_beside_area(const Label_2D& label, Beside way, Trial& trial) const {
    const bool touches_land = way == Beside::over_coasts;
    const Points& ring = label.get_geometry();
    const Envelope_2D& text = label.family->text_box();
    if (!(text.get_width() > 0 && text.get_height() > 0) || !view_.is_wholly_in_view(ring) ||
        (touches_land && !is_hidden_among_others_(label)))
        return false;

    const auto [along, up] = view_.sides_of_text(label);
    // Turns an offset in pixels into map units along the text's own directions: 20 pixels of a
    // text 80 wide are a quarter of `along`. The early return above rules out a division by zero.
    const auto on_map = [&, along = along, up = up](Point_2D pixels) {
        return along * (pixels.x / text.get_width()) + up * (pixels.y / text.get_height());
    };
    const Envelope_2D area = view_.box_on_screen(ring);
    const Point_2D half{area.get_width() / 2, area.get_height() / 2};
    const Point_2D half_text{text.get_width() / 2, text.get_height() / 2};
    const Point_2D middle = box_of(ring).get_center() + on_map(area.get_center());

    // How many pixels the area reaches to that side of its middle, where a text so far along the
    // side stands. In a slanting one that is far less than in its whole box.
    std::map<std::array<double, 4>, double> reaches;
    // Results are kept because the same sides come up again for the next gap, which has no
    // influence on them. The ring is clipped to a strip as wide as the text, and its points are
    // projected on the vector of one pixel: if that is 2 units long, a point 60 units out gives 60
    // * 2 / 4 = 30 pixels. Where the strip misses the ring, half the box is used instead.
    const auto reach = [&](Point_2D side, Point_2D along_side) {
        const auto [known, is_new] =
            reaches.try_emplace({side.x, side.y, along_side.x, along_side.y});
        double& farthest = known->second;
        if (!is_new)
            return farthest;
        const double x = side.x == 0 ? half_text.x : half.x;
        const double y = side.y == 0 ? half_text.y : half.y;
        const Point_2D row = middle + on_map(along_side);
        const std::array strip{row + on_map({-x, -y}), row + on_map({x, -y}), row + on_map({x, y}),
                               row + on_map({-x, y})};
        const Point_2D pixel = on_map(side);
        farthest = -Geometry::positive_infinity;
        for (const Point_2D point : clip_ring(ring.points(), strip))
            farthest = std::max(farthest, (point - middle).dot_product(pixel) / pixel.sqr_length());
        if (!std::isfinite(farthest))
            farthest = side.x == 0 ? half.y : half.x;
        return farthest;
    };
    // How far the middles of the two lie apart along a side: `end` tells to which end of that the
    // text goes, 0 for neither.
    const auto shift = [&](double end, double half_side, double half_of_text) {
        // An `end` of 1 brings the text flush with the end of the side: half a side of 60 and half
        // a text of 20 give 40, so it spans 20 to 60. A longer text stays flush too, as 20 - 50 =
        // -30 puts it at -80 to 20. With in_sea_from_middle, the first text shifts by 20 and spans
        // 0 to 40.
        return end * (way == Beside::in_sea_from_middle ? half_of_text : half_side - half_of_text);
    };
    const auto fits = [&](double gap, Point_2D side, double end) {
        const bool is_at_corner = side.x != 0 && side.y != 0;
        const Point_2D along_side{side.x == 0 ? shift(end, half.x, half_text.x) : 0,
                                  side.y == 0 ? shift(end, half.y, half_text.y) : 0};
        const Point_2D edge = is_at_corner
                                  ? Point_2D{side.x * (half.x + gap), side.y * (half.y + gap)}
                                  : side * (reach(side, along_side) + gap);
        // Text and area are related by their middles, so half the text is added beyond the edge: a
        // reach of 30, a gap of 2 and half a text of 40 shift it by 72, and it begins at 32.
        const Text_place place{.anchor = middle,
                               .rise = along_side.y + edge.y + side.y * half_text.y,
                               .shift = along_side.x + edge.x + side.x * half_text.x};
        // A strip without height, from the middle to the edge, finds other land between the area
        // and its name. can_place_at_position_ must run before stands_near_its_area_, which reads
        // the new footprint.
        const Point_2D over_edge = on_map(edge);
        return !lies_on_other_land_(label, middle + over_edge / 2, over_edge, {}) &&
               can_place_at_position_(label, label.family->placement_position(), place, trial) &&
               stands_near_its_area_(label, trial);
    };
    const auto fits_on_any = [&](std::span<const Point_2D> sides, double gap, double end = 0) {
        return std::ranges::any_of(sides, [&](Point_2D side) { return fits(gap, side, end); });
    };
    constexpr std::array<Point_2D, 4> sides{{{1, 0}, {-1, 0}, {0, -1}, {0, 1}}};
    constexpr std::array<Point_2D, 4> corners{{{1, -1}, {1, 1}, {-1, -1}, {-1, 1}}};
    // For a text 12 pixels high, an area is tiny if its longer side is below 18 pixels, and large
    // if that is above 48.
    const bool is_tiny = std::max(half.x, half.y) < 1.5 * half_text.y;
    const bool is_large = std::max(half.x, half.y) > 4 * half_text.y;
    trial.part = &ring;
    const bool is_found = std::ranges::any_of(std::array{2, 6, 10}, [&](double gap) { // pixels
        // This picks the test in can_place_at_position_: with a value, the text keeps that far
        // from other land; without one, it may lie on neighbours within the limits of
        // strays_into_neighbours_.
        trial.land_clearance = touches_land ? std::nullopt : std::optional(2);
        if (way != Beside::in_sea_from_middle &&
            (fits_on_any(sides, gap) ||
             (is_large && (fits_on_any(sides, gap, 0.5) || fits_on_any(sides, gap, -0.5)))))
            return true;
        if (fits_on_any(sides, gap, 1) || fits_on_any(sides, gap, -1))
            return true;
        trial.land_clearance = 12; // or else readers would look there for what it names
        return is_tiny && way == Beside::in_sea && fits_on_any(corners, gap);
    });
    trial.land_clearance.reset();
    return is_found;
}

bool Place_finder::stands_near_its_area_(const Label_2D& label, const Trial& trial) const {
    constexpr double near = 14; // pixels
    const auto [along, up] = view_.sides_of_text(label, near);
    const Points& ring = label.get_geometry();
    const Point_2D corner =
        view_.beside(ring, trial.footprint.envelope.get_center()) - (along + up) / 2;
    return !clip_ring(ring.points(),
                      std::array{corner, corner + along, corner + along + up, corner + up})
                .empty();
}

bool Place_finder::is_hidden_among_others_(const Label_2D& label) const {
    constexpr double edge_of_symbol = 0.5;
    const Envelope_2D& text = label.family->text_box();
    const Envelope_2D area = view_.box_on_screen(label.get_geometry());
    const Envelope_2D& box = box_of(label.get_geometry());
    if (area.get_width() > text.get_width() || area.get_height() > 2 * text.get_height() ||
        !lies_on_other_land_(label, box.get_center(), {box.get_width(), 0}, {0, box.get_height()}))
        return false;
    Footprint footprint;
    footprint.rects = {Rect::of_box(box, {}, {1, 0}, 1)};
    footprint.normalize_for_wrap_around(view_.wrap_width);
    return obstacles_.overlaps_feature(label, footprint,
                                       [](const Feature_family&) { return edge_of_symbol; }) ||
           obstacles_.overlaps_marker(footprint,
                                      [](const Marker_in_layer&) { return edge_of_symbol; });
}

bool Place_finder::lies_within_(const Points& ring, const Trial& trial) const {
    // Only the middle of the text has to be inside, so its ends may still cross the border.
    return is_pnt_on_polygon(ring.points(),
                             view_.middle_of_text(trial.render_position, trial.footprint));
}

bool Place_finder::comes_close_to_other_land_(const Label_2D& label, const Trial& trial) const {
    if (!trial.land_clearance)
        return false;
    const auto [along, up] = view_.sides_of_text(label, *trial.land_clearance);
    return lies_on_other_land_(label, trial.footprint.envelope.get_center(), along, up);
}

bool Place_finder::lies_on_other_land_(const Label_2D& label, Point_2D middle, Point_2D along,
                                       Point_2D up) const {
    return lands_.any_around_text(label.family->feature_family, middle, along, up,
                                  [&](const Feature_family&, const Points& ring, Point_2D place) {
                                      return !keeps_text_out(ring, place, along, up);
                                  });
}

bool Place_finder::strays_into_neighbours_(const Label_2D& label, const Trial& trial) const {
    const Feature_family& own = label.family->feature_family;
    const Points& area = label.get_geometry();
    const auto [along, up] = view_.sides_of_text(label);
    const Point_2D middle = trial.footprint.envelope.get_center();
    const auto share_on = [&, along = along, up = up](const Points& ring) {
        return share_of_text_within(ring, view_.beside(ring, middle), along, up);
    };
    // An area that has the centroid of this one inside it, but not in a hole, is what this one is
    // a part of, and its share is ignored. With the centroid in a hole, it remains a neighbour.
    const auto surrounds_area = [&](const Feature_family& other, const Points& ring) {
        const Point_2D place = view_.beside(ring, get_centroid(area, own.holes()));
        return is_pnt_on_polygon(ring.points(), place) &&
               std::ranges::none_of(other.holes(), [&](const Vertices& hole) {
                   return is_pnt_on_polygon(hole, place);
               });
    };
    constexpr double most_beside = 0.25; // of a text in the sea
    constexpr double most_abroad = 0.95; // or else nobody would see the area below it
    const double own_share = share_on(area);
    const bool is_over_area =
        trial.spans_borders && is_pnt_on_polygon(area.points(), view_.beside(area, middle));
    double share_of_neighbours = 0;
    bool seems_to_name_other = false;
    lands_.any_around_text(
        own, middle, along, up, [&](const Feature_family& other, const Points& ring, Point_2D) {
            const double share =
                other.id.data_source_id == own.id.data_source_id ? share_on(ring) : 0;
            if (share == 0 || surrounds_area(other, ring))
                return false;
            // This limit matters only to a text that spans borders. With 0.3 on its own area, a
            // named neighbour holding 0.4 exceeds max(0.3, 0.25), but not max(0.3, 0.5), which
            // applies if the text's middle lies over its own area. The callback returns false
            // throughout so that the shares of all neighbours are added up.
            const double most = !other.is_named() ? 0 : is_over_area ? 0.5 : most_beside;
            share_of_neighbours += share;
            seems_to_name_other |= share > std::max(own_share, most);
            return false;
        });
    // Areas that overlap count the same part of the text twice, hence the cap: with 0.3 on its own
    // area and two neighbours of 0.5, 0.7 is abroad. A text that does not span borders passes with
    // 0.1 at home, 0.2 abroad and the rest in the sea, as 0.2 is below 0.25.
    const double share_abroad = std::min(share_of_neighbours, 1 - own_share);
    return trial.spans_borders ? seems_to_name_other || share_abroad > most_abroad
                               : share_abroad > std::max(own_share, most_beside);
}

bool Place_finder::stands_beside_namesake_(const Label_2D& label,
                                           const Footprint& footprint) const {
    const Point_2D centre = in_central_world(footprint.envelope.get_center(), view_.wrap_width);
    // The label may itself be among those placed and would match its own text, hence the
    // comparison of addresses. Asking has_label_like first spares the search around the text when
    // it says no.
    return obstacles_.has_label_like(label) &&
           obstacles_.any_label_near(
               centre, 2 * view_.text_length(label), [&](const Label_2D& other) {
                   return &other != &label && other.family->text() == label.family->text();
               });
}

} // namespace Vorl_runtimecore::Labeling
