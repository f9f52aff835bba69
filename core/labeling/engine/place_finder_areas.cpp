// Places in areas.

#include "core/labeling/engine/place_finder.h"

#include "core/labeling/layout/ring_anchor.h"

namespace Vorl_runtimecore::Labeling {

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
    const bool is_cut = !is_in_view(trial.footprint, view_.extent, true);
    const Point_2D middle = trial.render_position.feature_anchor;
    if (trial.is_kept_off && find_place_above_or_below_(label, position, trial))
        return true;
    const Points& ring = *trial.part;
    const std::vector<Vertices>& holes = label.family->feature_family.holes();
    if (!is_cut)
        return find_place_near_(label, position, ring, holes, middle, trial);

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
    constexpr double step = 0.125; // of the text's width
    const Point_2D former = label.former_place.value_or(middle);
    const bool was_near =
        view_.extent.contains(in_central_world(former, view_.wrap_width)) &&
        (rules_.is_view_moving || !view_.is_far_from(middle, former, box_of(area)));
    const auto [along, up] = view_.sides_of_text(label);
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
           (label.may_stick_out && area.points() == label.get_geometry().points() &&
            (find_within(0.75, 0.75) || find_within(0.5, 0.5) || find_within(0.25, 0.25)));
}

bool Place_finder::lies_within_(const Points& ring, const Trial& trial) const {
    return is_pnt_on_polygon(ring.points(),
                             view_.middle_of_text(trial.render_position, trial.footprint));
}

bool Place_finder::lies_on_other_land_(const Label_2D& label, const Trial& trial) const {
    const auto [along, up] = view_.sides_of_text(label);
    const Point_2D middle = trial.footprint.envelope.get_center();
    return std::ranges::any_of(features_, [&](const Feature_family& other) {
        return other.type() == Label_feature_type::feature_polygon &&
               &other != &label.family->feature_family &&
               std::ranges::any_of(other.geometry(), [&](const Points& ring) {
                   const Envelope_2D& box = box_of(ring);
                   const Point_2D way =
                       in_central_world(middle - box.get_center(), view_.wrap_width);
                   return trial.footprint.overlaps(box, view_.wrap_width) &&
                          !keeps_text_out(ring, box.get_center() + way, along, up);
               });
    });
}

bool Place_finder::stands_beside_namesake_(const Label_2D& label,
                                           const Footprint& footprint) const {
    const Point_2D centre = in_central_world(footprint.envelope.get_center(), view_.wrap_width);
    return obstacles_.has_label_like(label) &&
           obstacles_.any_label_near(
               centre, 2 * view_.text_length(label), [&](const Label_2D& other) {
                   return &other != &label && other.family->text() == label.family->text();
               });
}

} // namespace Vorl_runtimecore::Labeling
