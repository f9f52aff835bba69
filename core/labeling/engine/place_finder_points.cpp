// Places around points.

#include "core/labeling/engine/place_finder.h"

namespace Vorl_runtimecore::Labeling {

namespace {

// The other places around a point, the nearest first. Of two that are as near, the one on the side
// of `point_above_right` comes first, as people look for a name there.
std::array<Label_position, 7> other_places_around(Label_position position) {
    // The casts below need the eight positions around a point to have the values 0 to 7 in
    // circular order. From 2 with clockwise first, the places are 1, 3, 0, 4, 7, 5 and 6.
    const bool is_clockwise_first = position >= Label_position::point_above_right &&
                                    position <= Label_position::point_below_left;
    std::array<Label_position, 7> places;
    for (int i = 0; i < std::ssize(places); ++i) {
        const int steps = i / 2 + 1;
        const bool is_clockwise = (i % 2 == 0) == is_clockwise_first;
        // Adding 8 - steps instead of subtracting steps keeps the sum from going below zero, where
        // % would give a negative result.
        places[i] = Label_position((int(position) + (is_clockwise ? 8 - steps : steps)) % 8);
    }
    return places;
}

} // namespace

// Tries the family's own position first and looks at others only if the label is kept off it.
// Callers read the trial afterwards, so each way out with a position must leave the layout of just
// that position in it.
std::optional<Label_position> Place_finder::find_place_around_(const Label_2D& label,
                                                               Trial& trial) const {
    const Label_class& label_class = label.family->label_class;
    const Label_position own = label.family->placement_position();
    const auto fits_at = [&](Label_position position) {
        if (!can_place_at_position_(label, position, {}, trial))
            return false;
        if (!(position == Label_position::point_above_center ||
              position == Label_position::point_below_center) ||
            !is_cut(label_class, trial.footprint))
            return true;
        // One above or below its point needs no other place if the view's side cuts only its end.
        constexpr double edge = 1;
        const double way = view_.way_into_view(trial.footprint);
        // The shift goes one unit further than needed, in the same direction: 12 becomes 13, and
        // -12 becomes -13. If the shifted text does not fit, the unshifted one is laid out again,
        // as the failed try has changed the trial.
        return (std::abs(way) + edge < label.family->text_box().get_width() / 2 &&
                can_place_at_position_(label, position, {.shift = way + std::copysign(edge, way)},
                                       trial)) ||
               can_place_at_position_(label, position, {}, trial);
    };
    const bool fits_own = fits_at(own);
    if (fits_own && !is_cut(label_class, trial.footprint) &&
        !(precedence_.stage().moves_points_aside && trial.needs_room))
        return own;
    // Once set, this stays set here. Placement_pass reads it to tell a label that should wait for
    // a later stage from one that has no place.
    trial.is_kept_off = trial.is_kept_off || may_leave_place_(label, trial);
    if (!trial.is_kept_off)
        return fits_own ? std::optional(own) : std::nullopt;
    if (precedence_.stage().left_out == Stage::Left_out::waits)
        return std::nullopt;

    std::optional<Label_position> best;
    // Only a cost below this is recorded, so a place that is impossible to clear never becomes the
    // best. Among equal costs the first tried wins.
    int least_cost = impossible;
    const auto is_good_at = [&](Label_position position) {
        if (!fits_at(position))
            return false;
        const int cost = cost_of_room_(label, trial) +
                         2 * int(is_cut(label_class, trial.footprint)) + int(trial.is_aside) +
                         int(obstacles_.crowds_feature(label, trial.with_margin));
        if (cost < least_cost) {
            least_cost = cost;
            best = position;
        }
        return cost == 0;
    };
    // The result does not matter, as own gets here only if it is cut or needs room, and so does
    // not end the search.
    if (fits_own)
        is_good_at(own);
    // The label's present position comes before the others, so that it does not jump to one that
    // is no better.
    if ((label.position && *label.position != own && is_good_at(*label.position)) ||
        std::ranges::any_of(other_places_around(own), is_good_at))
        return best;
    // The trial holds the last place tried, which need not be the best, so that one is laid out
    // again.
    return best && fits_at(*best) ? best : std::nullopt;
}

bool Place_finder::may_leave_place_(const Label_2D& label, const Trial& trial) const {
    const Label_class& label_class = label.family->label_class;
    const bool is_near_view =
        is_in_view(trial.footprint, view_.extent, false) ||
        (avoids_edge_(label_class) && view_.extent.contains(in_central_world(
                                          trial.render_position.feature_anchor, view_.wrap_width)));
    // A label leaves its place only while no other of its family is placed. One with a given
    // position must also cover a symbol that it may not overlap.
    return is_near_view && std::ranges::none_of(label.family->labels, &Label_2D::is_placed) &&
           (!label_class.has_given_position() ||
            (label_class.get_overlap_point_features() != Overlap::allow &&
             covers_symbol_(label, trial.footprint)));
}

bool Place_finder::has_gone_there_(const Label_2D& label, Label_position position) const {
    return is_point(position) && position != label.family->placement_position() && label.visible &&
           label.position == position && label.was_placed_near(view_.units_per_pixel);
}

bool Place_finder::avoids_edge_(const Label_class& label_class) const {
    return !rules_.is_view_moving && !label_class.has_given_position();
}

// Tells what it costs to clear the labels under the trial: nothing if none is in the way, 1 if all
// can move aside, and otherwise the cost of displacing one, or impossible.
int Place_finder::cost_of_room_(const Label_2D& label, const Trial& trial) const {
    constexpr std::size_t most_moves = 3;
    if (!trial.needs_room)
        return 0;
    if (!precedence_.stage().moves_points_aside)
        return cost_of_label;
    std::vector<Label_2D*> others;
    std::vector<std::pair<bool, bool>> states;
    obstacles_.any_label_under(trial.with_margin, [&](Label_2D& other) {
        others.push_back(&other);
        // While the cost is worked out, these labels are marked as still looking for a place. The
        // old flags are kept in the same order as the labels.
        states.emplace_back(std::exchange(other.pending_commit, false),
                            std::exchange(other.need_review, true));
        return false;
    });
    int cost = 1;
    std::vector<Footprint> kept_clear{trial.footprint};
    for (const Label_2D* other : others) {
        // With four or more in the way no moves are tried, and each must be one that may be
        // displaced.
        if (others.size() <= most_moves && can_move_aside_(*other, kept_clear))
            continue;
        cost = precedence_.is_displaced(*other, *label.family) ? cost_of_label : impossible;
        if (cost == impossible)
            break;
    }
    // This must run on each way out after the flags are changed, so the loop above breaks instead
    // of returning.
    for (std::size_t i = 0; i < others.size(); ++i)
        std::tie(others[i]->pending_commit, others[i]->need_review) = states[i];
    return cost;
}

bool Place_finder::can_move_aside_(const Label_2D& label,
                                   std::vector<Footprint>& kept_clear) const {
    if (label.spans_pieces)
        return false;
    // A trial of its own leaves the caller's layout untouched.
    Trial trial;
    trial.part = &label.get_geometry();
    trial.is_close = moves_around_symbols(label);
    trial.winds = label.winds;
    trial.kept_clear = kept_clear;
    trial.keeps_within = true;
    if (!find_position(label, trial) || is_cut(label.family->label_class, trial.footprint))
        return false;
    // The next label to move must keep clear of this new place too, or two could be promised the
    // same room.
    kept_clear.push_back(trial.footprint);
    return true;
}

} // namespace Vorl_runtimecore::Labeling
