/*
 * Turns the text of a placement setting into a Label_position by comparing it with a fixed table
 * of literals. The comparison is exact, so a difference in case or a stray blank makes a text
 * unknown. An unknown or empty text gives a default rather than an error, so a caller can't tell
 * it from the literal of that same position.
 */
#include "core/labeling/model/label_position.h"

#include <utility>

namespace Vorl_runtimecore::Labeling {

Label_position get_label_position(std::string_view literal) {
    using enum Label_position;
    // Each literal is paired with its enumerator by name, so the order of the rows is free, unlike
    // that of the enum. point_offset_angle and point_attribute_angle have no row: no text yields
    // them, and code that wants them must set them itself.
    static constexpr std::pair<std::string_view, Label_position> literals[] = {
        {"vorlServerPointLabelPlacementCenterRight", point_center_right},
        {"vorlServerPointLabelPlacementAboveRight", point_above_right},
        {"vorlServerPointLabelPlacementAboveCenter", point_above_center},
        {"vorlServerPointLabelPlacementAboveLeft", point_above_left},
        {"vorlServerPointLabelPlacementCenterLeft", point_center_left},
        {"vorlServerPointLabelPlacementBelowLeft", point_below_left},
        {"vorlServerPointLabelPlacementBelowCenter", point_below_center},
        {"vorlServerPointLabelPlacementBelowRight", point_below_right},
        {"vorlServerPointLabelPlacementCenterCenter", point_center_center},
        {"vorlServerLinePlacementAboveAfter", line_above_after},
        {"vorlServerLinePlacementAboveAlong", line_above_along},
        {"vorlServerLinePlacementAboveBefore", line_above_before},
        {"vorlServerLinePlacementAboveStart", line_above_start},
        {"vorlServerLinePlacementAboveEnd", line_above_end},
        {"vorlServerLinePlacementBelowAfter", line_below_after},
        {"vorlServerLinePlacementBelowAlong", line_below_along},
        {"vorlServerLinePlacementBelowBefore", line_below_before},
        {"vorlServerLinePlacementBelowStart", line_below_start},
        {"vorlServerLinePlacementBelowEnd", line_below_end},
        {"vorlServerLinePlacementCenterAfter", line_center_after},
        {"vorlServerLinePlacementCenterAlong", line_center_along},
        {"vorlServerLinePlacementCenterBefore", line_center_before},
        {"vorlServerLinePlacementCenterStart", line_center_start},
        {"vorlServerLinePlacementCenterEnd", line_center_end},
        {"vorlServerPolygonPlacementAlwaysHorizontal", polygon_always_horizontal},
    };
    for (const auto& [text, position] : literals) {
        if (text == literal)
            return position;
    }
    return point_above_right;
}

} // namespace Vorl_runtimecore::Labeling
