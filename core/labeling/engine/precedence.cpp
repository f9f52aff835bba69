/*
 * Decides which of two labels comes first, and whether one that has been placed may lose its place
 * to another. A newcomer gets through on either of two grounds, displacement or moving aside, and
 * both depend on the stage that was entered last. What comes first has the smaller rank, so values
 * of which more is better go into it negated.
 */
#include "core/labeling/engine/precedence.h"

#include "core/labeling/model/label_symbol_interface.h"

namespace Vorl_runtimecore::Labeling {

namespace {

// Whether it is the name of a point, and its class leaves open where it goes and when.
bool may_go_elsewhere(const Label_family& family) {
    const Label_class& its_class = family.label_class;
    return is_point(family.placement_position()) && !its_class.has_given_position() &&
           its_class.get_label_priority_level() == Label_class::Priority_level::priority_automatic;
}

bool is_written_larger(const Label_family& family, const Label_family& other) {
    // Letters of size 15 pass against 10, since 15 is at least 12, and those of size 11 do not.
    constexpr double clearly = 1.2;
    const auto size_of = [](const Label_family& any) {
        return any.label_class.get_label_symbol()->get_text_size();
    };
    return size_of(family) >= clearly * size_of(other);
}

} // namespace

Precedence::Rank Precedence::rank_of(const Label_family& family) const {
    const Label_class& its_class = family.label_class;
    const bool is_of_point = is_point(family.placement_position());
    // Lines and areas end in zeros and points in negative sizes, so at equal priority and height a
    // point comes first.
    return {family.label_priority(), -rules_.height_of(its_class),
            is_of_point ? -its_class.get_label_symbol()->get_text_size() : 0,
            is_of_point ? -family.feature_family.symbol_width() : 0};
}

bool Precedence::gives_way(const Label_2D& other, const Label_family& family) const {
    return is_displaced(other, family) || may_be_moved_aside_(other, family);
}

bool Precedence::is_displaced(const Label_2D& other, const Label_family& family) const {
    using enum Stage::Displaced;
    const Stage::Displaced displaced = stage_->displaced;
    if (rules_.is_view_moving && other.holds_place)
        return false;
    if (displaced == smaller_points)
        return may_go_elsewhere(*other.family) && is_written_larger(family, *other.family);
    if (displaced == own_points)
        return may_go_elsewhere(*other.family) && !view_.lies_at_edge(other) &&
               view_.lies_in_area(other, family.feature_family);
    const bool is_higher =
        rules_.height_of(family.label_class) > rules_.height_of(other.family->label_class);
    // What holds its place yields here to a higher layer alone. Equal ranks displace nobody, or
    // two equals could push each other out in turn.
    if (displaced == none || (!is_higher && (displaced == lower_layers || other.holds_place)) ||
        rank_of(family) >= rank_of(*other.family))
        return false;
    // A point that has found no other place comes before an area.
    return !(other.outranks_points && may_go_elsewhere(family) &&
             (displaced != lower_ranks_and_areas || is_written_larger(*other.family, family)));
}

// An equal rank is enough for a point's name here, unlike for displacement.
bool Precedence::may_be_moved_aside_(const Label_2D& other, const Label_family& family) const {
    return stage_->moves_points_aside &&
           (may_go_elsewhere(*other.family) || (is_polygon(family.placement_position()) &&
                                                is_polygon(other.family->placement_position()))) &&
           (!is_point(family.placement_position()) || rank_of(family) <= rank_of(*other.family)) &&
           !(rules_.is_view_moving && other.holds_place);
}

} // namespace Vorl_runtimecore::Labeling
