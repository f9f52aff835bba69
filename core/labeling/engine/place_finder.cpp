/*
 * Chooses where a label goes by laying it out in one candidate place after another until one
 * passes, without changing the labels already placed. Control branches by the kind of position,
 * and can_place_at_position_ is the common test, which computes layout and footprint and checks
 * them against the view, other labels and symbols. The Trial carries the state: some fields limit
 * what is acceptable, others describe the latest attempt. Fallbacks read the latter, so the order
 * of attempts matters. After a success, the trial holds the accepted layout.
 */
#include "core/labeling/engine/place_finder.h"

namespace Vorl_runtimecore::Labeling {

namespace {

// The same place on the line's two other sides, the centre first.
std::array<Label_position, 2> other_sides_of(Label_position position) {
    // Relies on the enumerators for lines forming three runs of five, above, under and centred,
    // with the same order along the line in each. Offset 7 lies in the second run: 7 % 5 is 2, so
    // the candidates have offsets 2, 7 and 12.
    const int above = int(Label_position::line_above_after) +
                      (int(position) - int(Label_position::line_above_after)) % 5;
    const auto [over, under, centre] =
        std::array{Label_position(above), Label_position(above + 5), Label_position(above + 10)};
    if (is_centered(position))
        return {over, under};
    return {centre, is_above_line(position) ? under : over};
}

} // namespace

std::optional<Label_position> Place_finder::find_position(const Label_2D& label,
                                                          Trial& trial) const {
    if (moves_around_symbols(label))
        return find_place_around_(label, trial);
    const Label_position own = label.family->placement_position();
    const Label_position first = label.position.value_or(own);
    if (first != own && own <= Label_position::point_below_right &&
        can_place_at_position_(label, own, {}, trial))
        return own;
    const bool may_move = deconfliction_of(label) != Deconfliction::deconfliction_none;
    // The order of these three counts. find_place_in_area_ reads the footprint, the anchor and
    // is_kept_off that the attempt at the aim has left in the trial, so it cannot run first.
    // Staying where it was comes last, since that accepts a smaller margin.
    if (is_polygon(first)) {
        const View_geometry::Aim aim = view_.aim_in_area(label);
        if ((can_place_at_position_(label, first, {.anchor = aim.place}, trial) &&
             !(aim.is_shifted && stands_beside_namesake_(label, trial.footprint))) ||
            (may_move && find_place_in_area_(label, first, trial)) ||
            fits_where_it_is_(label, trial))
            return first;
        return std::nullopt;
    }
    // A text that winds and may move skips the default place, because find_place_along_ picks its
    // own candidates. One that may not move has no such second chance and tries it here.
    if (const auto fraction = former_fraction_(label, *trial.part);
        (fraction && can_place_at_position_(label, first, {fraction}, trial)) ||
        (!(trial.winds && may_move) && can_place_at_position_(label, first, {}, trial)))
        return first;
    if (!may_move)
        return std::nullopt;
    const bool tries_hard =
        deconfliction_of(label) == Deconfliction::deconfliction_with_alternatives;
    if (is_along_line(first))
        return find_place_along_(label, first, tries_hard, trial) ? std::optional(first)
                                                                  : std::nullopt;
    // Reads what the last attempt found: without alternatives, a label goes on only if a symbol
    // was in its way, not if the view or another label stopped it.
    if (!tries_hard && !trial.is_kept_off)
        return std::nullopt;

    if (first <= Label_position::point_below_right)
        return first_that_fits_(label, Offset_point_positions_generator(first), trial);
    if (!is_line(first))
        return trial.is_kept_off && find_place_above_or_below_(label, first, trial)
                   ? std::optional(first)
                   : std::nullopt;
    if (!tries_hard)
        return std::nullopt;
    const auto sides = other_sides_of(first);
    return first_that_fits_(label, Positions_array_based_generator(sides), trial);
}

Place_finder::Deconfliction Place_finder::deconfliction_of(const Label_2D& label) const {
    return std::min(rules_.deconfliction_type, label.family->label_class.get_deconfliction_type());
}

bool Place_finder::moves_around_symbols(const Label_2D& label) const {
    return label.family->placement_position() <= Label_position::point_below_right &&
           deconfliction_of(label) == Deconfliction::deconfliction_in_place;
}

bool Place_finder::has_hardly_zoomed_since(const Label_2D& label) const {
    return label.position && !is_point(*label.position) &&
           label.was_placed_near(view_.units_per_pixel);
}

bool Place_finder::is_cut(const Label_class& label_class, const Footprint& footprint) const {
    return avoids_edge_(label_class) && !is_in_view(footprint, view_.extent, true);
}

// needs_room, is_kept_off and is_aside describe this attempt alone, while meets_bends and
// meets_symbols add up over the attempts of a trial. Symbols are tested last, so is_kept_off after
// a failure means that nothing else was in the way, and the fallbacks in find_position rely on
// that.
bool Place_finder::can_place_at_position_(const Label_2D& label, Label_position position,
                                          const Text_place& place, Trial& trial) const {
    trial.needs_room = trial.is_kept_off = false;
    trial.is_aside = place.rise != 0 || place.shift != 0;
    const Label_family& family = *label.family;
    const Label_class& label_class = family.label_class;
    const Points& part = *trial.part;
    Layout_spec spec = calc_layout_spec(family, position, part, view_, place);
    spec.winds = trial.winds;
    // One that turns by a third of a circle comes last, even if its letters follow the line.
    constexpr double strongly_bent = 0.85;
    const bool has_to_wind =
        is_along_line(position) && !trial.winds &&
        straightness_at(part, spec.along_fraction, view_.text_length(label)) < strongly_bent;
    if (has_to_wind || !calc_layout(family, part, spec, view_, trial.render_position) ||
        !calc_footprint(family, view_, trial.render_position, trial.footprint)) {
        trial.meets_bends |= is_along_line(position);
        return false;
    }
    if (deconfliction_of(label) == Deconfliction::deconfliction_none)
        return is_in_view(trial.footprint, view_.extent, false);

    if (!is_in_view(trial.footprint, view_.extent, is_along_line(position) || is_polygon(position)))
        return false;
    const bool sticks_out = is_polygon(position) &&
                            !view_.lies_within_part(label, trial.render_position, trial.footprint);
    if (sticks_out && (!label.may_stick_out || trial.keeps_within))
        return false;
    const double share = trial.is_close || has_gone_there_(label, position) ? 0.5 : 1;
    add_margin_(label_class.get_num_label_buffer_pixels() * share, trial);
    // The callback returns true for a label that blocks this one, and needs_room is then false.
    // One that gives way sets needs_room and does not block, so a success with needs_room means
    // that all labels underneath would yield. With footprints in kept_clear, none counts as giving
    // way: a label that moves aside must not push others in turn.
    if (obstacles_.any_label_under(trial.with_margin,
                                   [&](const Label_2D& other) {
                                       trial.needs_room = trial.kept_clear.empty() &&
                                                          precedence_.gives_way(other, family);
                                       return !trial.needs_room;
                                   }) ||
        std::ranges::any_of(trial.kept_clear,
                            [&](const Footprint& other) {
                                return trial.with_margin.overlaps(other, view_.wrap_width);
                            }) ||
        obstacles_.overlaps_taken_area(trial.footprint) ||
        (sticks_out && (trial.land_clearance ? comes_close_to_other_land_(label, trial)
                                             : strays_into_neighbours_(label, trial))) ||
        (is_along_line(position) && stands_beside_itself_(label, trial.footprint)) ||
        (!is_point(position) && precedence_.stage().moves_points_aside &&
         cost_of_room_(label, trial) == impossible))
        return false;
    if (label_class.get_overlap_point_features() == Overlap::allow)
        return true;
    trial.is_kept_off = covers_symbol_(label, trial.footprint);
    trial.meets_symbols |= trial.is_kept_off;
    return !trial.is_kept_off;
}

std::optional<Label_position>
Place_finder::first_that_fits_(const Label_2D& label, Alternative_positions_generator&& generator,
                               Trial& trial) const {
    do {
        if (can_place_at_position_(label, generator.current(), {generator.get_offset()}, trial))
            return generator.current();
    } while (generator.next());
    return std::nullopt;
}

void Place_finder::add_margin_(double pixels, Trial& trial) const {
    trial.with_margin = trial.footprint;
    if (pixels == 0)
        return;
    for (Rect& rect : trial.with_margin.rects)
        rect.expand(pixels * view_.units_per_pixel);
    trial.with_margin.normalize_for_wrap_around(view_.wrap_width);
}

bool Place_finder::covers_symbol_(const Label_2D& label, const Footprint& footprint) const {
    const Label_family& family = *label.family;
    const int height = rules_.height_of(family.label_class);
    const bool may_cover = precedence_.stage().covers_symbols;
    constexpr double edge = 0.25;
    constexpr double half = 0;
    // A clearance is measured from the middle of a symbol, in widths of it: 0.5 ends at its edge,
    // 0.75 keeps a quarter of a width beyond, 0.25 lets the text hide a quarter and 0 a half. No
    // value lets it hide the whole symbol. Lower ranks matter more. A feature needs at least one
    // label family here, or front() is undefined.
    const auto clearance_of = [&](const Feature_family& other) -> std::optional<double> {
        const Label_family& its_name = *other.label_families.front();
        if (may_cover && precedence_.rank_of(family) == precedence_.rank_of(its_name))
            return edge;
        if (may_cover && precedence_.rank_of(family) < precedence_.rank_of(its_name))
            return other.is_named() ? std::optional(half) : std::nullopt;
        return rules_.height_of(its_name.label_class) <= height ? 0.5 : 0.75;
    };
    const auto clearance_of_marker = [&](const Marker_in_layer& other) -> std::optional<double> {
        const double own_width = family.feature_family.symbol_width();
        // While symbols may be covered, a name whose own symbol is 16 pixels wide stays off a
        // marker of 20, but may hide a quarter of one of 16 and all of one of 12. A marker of
        // greater height keeps its clearance whatever its width.
        if (!may_cover || other.height > height || other.marker->width_pixel > own_width)
            return 0.5;
        return other.marker->width_pixel == own_width ? std::optional(edge) : std::nullopt;
    };
    return obstacles_.overlaps_marker(footprint, clearance_of_marker) ||
           obstacles_.overlaps_feature(label, footprint, clearance_of);
}

} // namespace Vorl_runtimecore::Labeling
