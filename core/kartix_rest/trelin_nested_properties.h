/*
 * Describes the groups of settings that are nested in the label placement properties, each as a
 * list of rows and a class declared from that list. The lists are macros, so the matching source
 * file can expand them again for the definitions and both stay in step. The groups don't depend on
 * each other, except that the stacking properties hold a vector of separators, so the separator
 * class has to be declared before them.
 */
#pragma once

#include "core/kartix_rest/json_properties.h"
#include "core/kartix_rest/trelin_enums.h"

namespace Vorl_runtimecore::Kartix_rest::CIM {

// clang-format off
#define TRELIN_EXTERNAL_ZONE_PRIORITIES(X)                                                         \
    X(std::int32_t, above_left, "aboveLeft", 4)                                                    \
    X(std::int32_t, above_center, "aboveCenter", 2)                                                \
    X(std::int32_t, above_right, "aboveRight", 1)                                                  \
    X(std::int32_t, center_right, "centerRight", 3)                                                \
    X(std::int32_t, below_right, "belowRight", 5)                                                  \
    X(std::int32_t, below_center, "belowCenter", 7)                                                \
    X(std::int32_t, below_left, "belowLeft", 8)                                                    \
    X(std::int32_t, center_left, "centerLeft", 6)
// clang-format on

// This ranks the eight places around a feature.
class Trelin_external_zone_priorities {
    // The rows run clockwise from above left, but the defaults don't follow that order. They use
    // each number from 1 to 8 once: above right is 1, above center 2, center right 3, above left
    // 4, and so on to below left with 8. A changed default should keep the numbers distinct if the
    // places are still to have a full order.
    KARTIX_DECLARE_PROPERTIES(Trelin_external_zone_priorities, TRELIN_EXTERNAL_ZONE_PRIORITIES);
};

// clang-format off
#define TRELIN_INTERNAL_ZONE_PRIORITIES(X)                                                         \
    X(std::int32_t, above_left, "aboveLeft", 0)                                                    \
    X(std::int32_t, above_center, "aboveCenter", 0)                                                \
    X(std::int32_t, above_right, "aboveRight", 0)                                                  \
    X(std::int32_t, center_right, "centerRight", 0)                                                \
    X(std::int32_t, below_right, "belowRight", 0)                                                  \
    X(std::int32_t, below_center, "belowCenter", 0)                                                \
    X(std::int32_t, below_left, "belowLeft", 0)                                                    \
    X(std::int32_t, center_left, "centerLeft", 0)                                                  \
    X(std::int32_t, center, "center", 1)
// clang-format on

// This ranks the nine places within a polygon.
class Trelin_internal_zone_priorities {
    // Here equal numbers are normal: the eight outer places all default to 0 and only `center` has
    // 1. Code that reads these values can't take them for distinct ranks as in the default of the
    // external zones, nor take 0 for a missing value. The JSON keys of the outer places are the
    // same as in the external list, which does no harm as each list belongs to its own class.
    KARTIX_DECLARE_PROPERTIES(Trelin_internal_zone_priorities, TRELIN_INTERNAL_ZONE_PRIORITIES);
};

// clang-format off
#define TRELIN_STRATEGY_PRIORITIES(X)                                                              \
    X(std::int32_t, stacking, "stacking", 1)                                                       \
    X(std::int32_t, overrun, "overrun", 2)                                                         \
    X(std::int32_t, font_compression, "fontCompression", 3)                                        \
    X(std::int32_t, font_reduction, "fontReduction", 4)                                            \
    X(std::int32_t, abbreviation, "abbreviation", 5)
// clang-format on

// This ranks the ways to make a label fit.
class Trelin_strategy_priorities {
    // The defaults number the ways from 1 to 5 in the order of the rows. A rank doesn't switch its
    // way on, as that is left to flags in the placement list: by default `can_stack_label` and
    // `can_overrun_feature` are true, while `can_reduce_font_size` and `can_abbreviate_label` are
    // false.
    KARTIX_DECLARE_PROPERTIES(Trelin_strategy_priorities, TRELIN_STRATEGY_PRIORITIES);
};

// clang-format off
#define TRELIN_STACKING_SEPARATOR(X)                                                               \
    X(std::string, separator, "separator", "")                                                     \
    X(bool, visible, "visible", false)                                                             \
    X(bool, split_forced, "splitForced", false)                                                    \
    X(bool, split_after, "splitAfter", true)
// clang-format on

// This is a text at which a label may be broken into lines.
class Trelin_stacking_separator {
    // The flags belong to one separator and not to the whole label, so one list can hold a visible
    // hyphen next to a space that is not visible. An entry that sets only its text has
    // `split_after` on and the other two flags off.
    KARTIX_DECLARE_PROPERTIES(Trelin_stacking_separator, TRELIN_STACKING_SEPARATOR);
};

// clang-format off
#define TRELIN_LABEL_STACKING_PROPERTIES(X)                                                        \
    X(Trelin_stacking_alignment, stack_alignment, "stackAlignment",                                \
      Trelin_stacking_alignment::choose_best)                                                      \
    X(std::int32_t, maximum_number_of_lines, "maximumNumberOfLines", 3)                            \
    X(std::int32_t, minimum_number_of_chars_per_line, "minimumNumberOfCharsPerLine", 3)            \
    X(std::int32_t, maximum_number_of_chars_per_line, "maximumNumberOfCharsPerLine", 24)           \
    X(std::vector<Trelin_stacking_separator>, separators, "separators", {})
// clang-format on

// This says how a label is broken into lines.
class Trelin_label_stacking_properties {
    // The three limits are separate numbers, and the list doesn't tie them to each other, so
    // whoever changes one must keep the smallest line length at or below the largest. With the
    // defaults a line has 3 to 24 characters, and three full lines hold 72. `separators` starts as
    // an empty vector, so a reader must expect a label class that names none.
    KARTIX_DECLARE_PROPERTIES(Trelin_label_stacking_properties, TRELIN_LABEL_STACKING_PROPERTIES);
};

// clang-format off
#define TRELIN_OFFSET_ALONG_LINE_PROPERTIES(X)                                                     \
    X(Trelin_offset_along_line_method, placement_method, "placementMethod",                        \
      Trelin_offset_along_line_method::best_position_along_line)                                   \
    X(Trelin_label_anchor_point, label_anchor_point, "labelAnchorPoint",                           \
      Trelin_label_anchor_point::center_of_label)                                                  \
    X(double, distance, "distance", 0)                                                             \
    X(double, tolerance, "tolerance", 0)                                                           \
    X(Trelin_unit, distance_unit, "distanceUnit", Trelin_unit::percentage)                         \
    X(bool, use_line_direction, "useLineDirection", true)
// clang-format on

// This says where along a line a label goes.
class Trelin_offset_along_line_properties {
    // `distance` means nothing without `distance_unit`: 50 is a share under the default
    // `percentage` but a length under `mm`. This default differs from the units in the placement
    // list, which are `point` or `map`, so a distance can't be copied from there without its unit.
    KARTIX_DECLARE_PROPERTIES(Trelin_offset_along_line_properties,
                              TRELIN_OFFSET_ALONG_LINE_PROPERTIES);
};

// clang-format off
#define TRELIN_ROTATION_PROPERTIES(X)                                                              \
    X(bool, enable, "enable", false)                                                               \
    X(Trelin_label_rotation_type, rotation_type, "rotationType",                                   \
      Trelin_label_rotation_type::arithmetic)                                                      \
    X(std::string, rotation_field, "rotationField", "")                                            \
    X(bool, perpendicular_to_angle, "perpendicularToAngle", false)                                 \
    X(bool, align_label_to_angle, "alignLabelToAngle", false)                                      \
    X(Trelin_rotation_alignment_type, alignment_type, "alignmentType",                             \
      Trelin_rotation_alignment_type::straight)                                                    \
    X(std::int32_t, additional_angle, "additionalAngle", 0)
// clang-format on

// This says how a field of the feature turns its label.
class Trelin_rotation_properties {
    // `enable` is false by default, so the other values can be filled in without the group being
    // switched on. `additional_angle` is an integer, so it can't hold a fraction such as 22.5,
    // unlike the distances and offsets of the other lists, which are doubles.
    KARTIX_DECLARE_PROPERTIES(Trelin_rotation_properties, TRELIN_ROTATION_PROPERTIES);
};

} // namespace Vorl_runtimecore::Kartix_rest::CIM
