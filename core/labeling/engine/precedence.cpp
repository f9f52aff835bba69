#include "core/labeling/engine/precedence.h"

namespace Vorl_runtimecore::Labeling {

namespace {

// Whether it is the name of a point, and its class leaves open where it goes and when.
bool may_go_elsewhere(const Label_family& family) {
    const Label_class& its_class = family.label_class;
    return is_point(family.placement_position()) && !its_class.has_given_position() &&
           its_class.get_label_priority_level() == Label_class::Priority_level::priority_automatic;
}

} // namespace

Precedence::Rank Precedence::rank_of(const Label_family& family) const {
    return {family.label_priority(), -rules_.height_of(family.label_class)};
}

bool Precedence::gives_way(const Label_2D& other, const Label_family& family) const {
    return is_displaced(other, family) || may_be_moved_aside_(other, family);
}

bool Precedence::is_displaced(const Label_2D& other, const Label_family& family) const {
    using enum Stage::Displaced;
    const Stage::Displaced displaced = stage_->displaced;
    if (displaced == none || rank_of(family) >= rank_of(*other.family))
        return false;
    // A point that has found no other place comes before an area.
    if (displaced != lower_ranks_and_areas && other.outranks_points && may_go_elsewhere(family))
        return false;
    return rules_.height_of(family.label_class) > rules_.height_of(other.family->label_class) ||
           (displaced != lower_layers && !other.holds_place);
}

bool Precedence::may_be_moved_aside_(const Label_2D& other, const Label_family& family) const {
    return stage_->moves_points_aside && may_go_elsewhere(*other.family) &&
           (is_polygon(family.placement_position()) || rank_of(family) <= rank_of(*other.family)) &&
           !(rules_.is_view_moving && other.holds_place);
}

} // namespace Vorl_runtimecore::Labeling
