/*
 * Keeps the settings for placing a class of labels in one list, from which the class is declared
 * here and defined in the matching source file. Each row gives a type, a member name, a JSON key
 * and a default, so a setting is added or changed in a single row and both expansions follow.
 * Enumerations and nested groups come from the included header, and a nested group is given `{}`
 * as its default. Settings for points, lines and polygons stand side by side, whatever
 * `feature_type` says.
 */
#pragma once

#include "core/kartix_rest/trelin_nested_properties.h"

namespace Vorl_runtimecore::Kartix_rest::CIM {

// clang-format off
#define TRELIN_LABEL_PLACEMENT_PROPERTIES(X)                                                       \
    X(bool, align_label_to_line_direction, "alignLabelToLineDirection", false)                     \
    X(bool, allow_asymmetric_overrun, "allowAsymmetricOverrun", false)                             \
    X(bool, allow_straddle_stacking, "allowStraddleStacking", false)                               \
    X(bool, avoid_polygon_holes, "avoidPolygonHoles", true)                                        \
    X(bool, background_label, "backgroundLabel", false)                                            \
    X(bool, boundary_labeling_allow_holes, "boundaryLabelingAllowHoles", false)                    \
    X(bool, boundary_labeling_allow_single_sided, "boundaryLabelingAllowSingleSided", false)       \
    X(bool, boundary_labeling_single_sided_on_line, "boundaryLabelingSingleSidedOnLine", false)    \
    X(bool, can_abbreviate_label, "canAbbreviateLabel", false)                                     \
    X(bool, can_flip_stacked_street_label, "canFlipStackedStreetLabel", false)                     \
    X(bool, can_key_number_label, "canKeyNumberLabel", false)                                      \
    X(bool, can_overrun_feature, "canOverrunFeature", true)                                        \
    X(bool, can_place_label_on_top_of_feature, "canPlaceLabelOnTopOfFeature", false)               \
    X(bool, can_place_label_outside_polygon, "canPlaceLabelOutsidePolygon", true)                  \
    X(bool, can_reduce_font_size, "canReduceFontSize", false)                                      \
    X(bool, can_reduce_leading, "canReduceLeading", false)                                         \
    X(bool, can_remove_overlapping_label, "canRemoveOverlappingLabel", true)                       \
    X(bool, can_shift_point_label, "canShiftPointLabel", false)                                    \
    X(bool, can_stack_label, "canStackLabel", true)                                                \
    X(bool, can_truncate_label, "canTruncateLabel", false)                                         \
    X(Trelin_connection_type, connection_type, "connectionType",                                   \
      Trelin_connection_type::unambiguous)                                                         \
    X(Trelin_constrain_offset, constrain_offset, "constrainOffset",                                \
      Trelin_constrain_offset::no_constraint)                                                      \
    X(Trelin_contour_alignment_type, contour_alignment_type, "contourAlignmentType",               \
      Trelin_contour_alignment_type::page)                                                         \
    X(Trelin_contour_ladder_type, contour_ladder_type, "contourLadderType",                        \
      Trelin_contour_ladder_type::straight)                                                        \
    X(std::int32_t, contour_maximum_angle, "contourMaximumAngle", 90)                              \
    X(std::string, dictionary_name, "dictionaryName", "")                                          \
    X(bool, enable_connection, "enableConnection", true)                                           \
    X(bool, enable_point_placement_priorities, "enablePointPlacementPriorities", false)            \
    X(bool, enable_polygon_fixed_position, "enablePolygonFixedPosition", false)                    \
    X(bool, enable_secondary_offset, "enableSecondaryOffset", false)                               \
    X(Trelin_feature_type, feature_type, "featureType", Trelin_feature_type::line)                 \
    X(std::int32_t, feature_weight, "featureWeight", 100)                                          \
    X(double, font_height_reduction_limit, "fontHeightReductionLimit", 4)                          \
    X(double, font_height_reduction_step, "fontHeightReductionStep", 0.5)                          \
    X(double, font_width_reduction_limit, "fontWidthReductionLimit", 90)                           \
    X(double, font_width_reduction_step, "fontWidthReductionStep", 5)                              \
    X(bool, graticule_alignment, "graticuleAlignment", false)                                      \
    X(Trelin_graticule_alignment_type, graticule_alignment_type, "graticuleAlignmentType",         \
      Trelin_graticule_alignment_type::straight)                                                   \
    X(bool, is_label_buffer_hard_constraint, "isLabelBufferHardConstraint", false)                 \
    X(bool, is_minimum_size_based_on_area, "isMinimumSizeBasedOnArea", false)                      \
    X(bool, is_offset_from_feature_geometry, "isOffsetFromFeatureGeometry", false)                 \
    X(std::string, key_number_group_name, "keyNumberGroupName", "")                                \
    X(std::int32_t, label_buffer, "labelBuffer", 15)                                               \
    X(bool, label_largest_polygon, "labelLargestPolygon", true)                                    \
    X(std::int32_t, label_priority, "labelPriority", -1)                                           \
    X(Trelin_label_stacking_properties, label_stacking_properties, "labelStackingProperties", {})  \
    X(Trelin_line_feature_type, line_feature_type, "lineFeatureType",                              \
      Trelin_line_feature_type::general)                                                           \
    X(Trelin_line_placement_method, line_placement_method, "linePlacementMethod",                  \
      Trelin_line_placement_method::offset_curved_from_line)                                       \
    X(double, maximum_character_spacing, "maximumCharacterSpacing", 0)                             \
    X(double, maximum_label_overrun, "maximumLabelOverrun", 36)                                    \
    X(Trelin_unit, maximum_label_overrun_unit, "maximumLabelOverrunUnit", Trelin_unit::point)      \
    X(double, maximum_word_spacing, "maximumWordSpacing", 0)                                       \
    X(double, minimum_end_of_street_clearance, "minimumEndOfStreetClearance", 0)                   \
    X(Trelin_unit, minimum_feature_size_unit, "minimumFeatureSizeUnit", Trelin_unit::map)          \
    X(double, minimum_repetition_interval, "minimumRepetitionInterval", 0)                         \
    X(double, minimum_size_for_labeling, "minimumSizeForLabeling", 0)                              \
    X(Trelin_multi_part_option, multi_part_option, "multiPartOption",                              \
      Trelin_multi_part_option::one_label_per_part)                                                \
    X(bool, never_remove_label, "neverRemoveLabel", false)                                         \
    X(Trelin_offset_along_line_properties, offset_along_line_properties,                           \
      "offsetAlongLineProperties", {})                                                             \
    X(Trelin_external_zone_priorities, point_external_zone_priorities,                             \
      "pointExternalZonePriorities", {})                                                           \
    X(Trelin_point_placement_method, point_placement_method, "pointPlacementMethod",               \
      Trelin_point_placement_method::around_point)                                                 \
    X(Trelin_anchor_point_type, polygon_anchor_point_type, "polygonAnchorPointType",               \
      Trelin_anchor_point_type::geometric_center)                                                  \
    X(std::int32_t, polygon_boundary_weight, "polygonBoundaryWeight", 200)                         \
    X(Trelin_external_zone_priorities, polygon_external_zones, "polygonExternalZones", {})         \
    X(Trelin_polygon_feature_type, polygon_feature_type, "polygonFeatureType",                     \
      Trelin_polygon_feature_type::general)                                                        \
    X(Trelin_internal_zone_priorities, polygon_internal_zones, "polygonInternalZones", {})         \
    X(Trelin_polygon_placement_method, polygon_placement_method, "polygonPlacementMethod",         \
      Trelin_polygon_placement_method::curved_in_polygon)                                          \
    X(bool, prefer_horizontal_placement, "preferHorizontalPlacement", false)                       \
    X(bool, prefer_label_near_junction, "preferLabelNearJunction", false)                          \
    X(double, prefer_label_near_junction_clearance, "preferLabelNearJunctionClearance", 0)         \
    X(bool, prefer_label_near_map_border, "preferLabelNearMapBorder", false)                       \
    X(double, prefer_label_near_map_border_clearance, "preferLabelNearMapBorderClearance", 0)      \
    X(double, preferred_end_of_street_clearance, "preferredEndOfStreetClearance", 0)               \
    X(double, primary_offset, "primaryOffset", 1)                                                  \
    X(Trelin_unit, primary_offset_unit, "primaryOffsetUnit", Trelin_unit::point)                   \
    X(bool, remove_extra_line_breaks, "removeExtraLineBreaks", false)                              \
    X(bool, remove_extra_white_space, "removeExtraWhiteSpace", true)                               \
    X(bool, repeat_label, "repeatLabel", false)                                                    \
    X(Trelin_unit, repetition_interval_unit, "repetitionIntervalUnit", Trelin_unit::map)           \
    X(Trelin_rotation_properties, rotation_properties, "rotationProperties", {})                   \
    X(double, secondary_offset, "secondaryOffset", 100)                                            \
    X(double, secondary_offset_maximum, "secondaryOffsetMaximum", 0)                               \
    X(double, secondary_offset_minimum, "secondaryOffsetMinimum", 0)                               \
    X(bool, spread_characters, "spreadCharacters", false)                                          \
    X(bool, spread_words, "spreadWords", false)                                                    \
    X(Trelin_strategy_priorities, strategy_priorities, "strategyPriorities", {})                   \
    X(bool, thin_duplicate_labels, "thinDuplicateLabels", false)                                   \
    X(double, thinning_distance, "thinningDistance", 0)                                            \
    X(Trelin_unit, thinning_distance_unit, "thinningDistanceUnit", Trelin_unit::map)               \
    X(std::string, truncation_marker_character, "truncationMarkerCharacter", ".")                  \
    X(std::int32_t, truncation_minimum_length, "truncationMinimumLength", 1)                       \
    X(std::string, truncation_preferred_characters, "truncationPreferredCharacters", "aeiou")      \
    X(bool, use_exact_symbol_outline, "useExactSymbolOutline", false)
// clang-format on

// This holds all the settings by which a class of labels is placed.
class Trelin_label_placement_properties {
    // The preprocessor splits a row at each comma outside parentheses, and neither angle brackets
    // nor braces protect one, so a type like a map or a default like `{1, 2}` needs an alias or a
    // named constant. Rows are joined by backslashes before comments are removed, so a `//`
    // comment within the list would swallow all rows after it. Lengths and their units are
    // separate rows and must be changed together: `maximum_label_overrun` is 36 with the unit
    // `point`, which is half an inch, while the same 36 with `map` would be 36 map units.
    KARTIX_DECLARE_PROPERTIES(Trelin_label_placement_properties, TRELIN_LABEL_PLACEMENT_PROPERTIES);
};

} // namespace Vorl_runtimecore::Kartix_rest::CIM
