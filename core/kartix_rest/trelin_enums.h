/*
 * Gives the label placement settings their closed sets of choices and pairs each set with an
 * overload of `get_literals`. The argument serves to pick the overload by its type. No enumerator
 * is given a number, so each set counts from 0 and a value's number is the index of its name in
 * the span: `Trelin_unit::inch` is 2 and goes with the third name. Adding, removing or moving an
 * enumerator therefore needs the same change in its names. Spans and string views own nothing, so
 * the names must outlive their use.
 */
#pragma once

// The enumerations of label placement properties. `get_literals` gives the names that the values of
// its argument's type have in JSON, in their order.

#include <cstdint>
#include <span>
#include <string_view>

namespace Vorl_runtimecore::Kartix_rest::CIM {

enum class Trelin_unit : std::int32_t { map, mm, inch, point, percentage };
std::span<const std::string_view> get_literals(Trelin_unit);

// `choose_best` comes first, so a value-initialized alignment, being 0, means the same as the
// default in the stacking list.
enum class Trelin_stacking_alignment : std::int32_t {
    choose_best,
    constrain_left_or_right,
    constrain_left,
    constrain_right,
    constrain_center
};
std::span<const std::string_view> get_literals(Trelin_stacking_alignment);

enum class Trelin_offset_along_line_method : std::int32_t {
    best_position_along_line,
    before_start_of_line,
    along_line_from_start,
    along_line_from_end,
    after_end_of_line
};
std::span<const std::string_view> get_literals(Trelin_offset_along_line_method);

enum class Trelin_label_anchor_point : std::int32_t {
    center_of_label,
    nearest_side_of_label,
    furthest_side_of_label
};
std::span<const std::string_view> get_literals(Trelin_label_anchor_point);

enum class Trelin_label_rotation_type : std::int32_t { geographic, arithmetic, radians, qz7 };
std::span<const std::string_view> get_literals(Trelin_label_rotation_type);

enum class Trelin_rotation_alignment_type : std::int32_t { straight, horizontal, perpendicular };
std::span<const std::string_view> get_literals(Trelin_rotation_alignment_type);

enum class Trelin_connection_type : std::int32_t { minimize_labels, unambiguous };
std::span<const std::string_view> get_literals(Trelin_connection_type);

enum class Trelin_constrain_offset : std::int32_t {
    no_constraint,
    above_line,
    below_line,
    left_of_line,
    right_of_line
};
std::span<const std::string_view> get_literals(Trelin_constrain_offset);

enum class Trelin_contour_alignment_type : std::int32_t { uphill, page };
std::span<const std::string_view> get_literals(Trelin_contour_alignment_type);

// `none` is a choice of its own and has the number 0, but the placement list defaults to
// `straight`, so a value-initialized variable differs from the default setting.
enum class Trelin_contour_ladder_type : std::int32_t { none, straight, curved };
std::span<const std::string_view> get_literals(Trelin_contour_ladder_type);

enum class Trelin_feature_type : std::int32_t { point, line, polygon };
std::span<const std::string_view> get_literals(Trelin_feature_type);

enum class Trelin_graticule_alignment_type : std::int32_t {
    straight,
    straight_no_flip,
    curved,
    curved_no_flip
};
std::span<const std::string_view> get_literals(Trelin_graticule_alignment_type);

// `general` and `river` also occur in `Trelin_polygon_feature_type` with other neighbours: `river`
// is 4 here and 2 there. Both enumerations are scoped, so the two can't be mixed without a cast.
enum class Trelin_line_feature_type : std::int32_t {
    general,
    street,
    street_address_range,
    contour,
    river
};
std::span<const std::string_view> get_literals(Trelin_line_feature_type);

// The four centred methods come first and the four offset ones follow in the same order, so
// matching methods lie 4 apart: `centered_curved_on_line` is 2 and `offset_curved_from_line` is 6.
enum class Trelin_line_placement_method : std::int32_t {
    centered_horizontal_on_line,
    centered_straight_on_line,
    centered_curved_on_line,
    centered_perpendicular_on_line,
    offset_horizontal_from_line,
    offset_straight_from_line,
    offset_curved_from_line,
    offset_perpendicular_from_line
};
std::span<const std::string_view> get_literals(Trelin_line_placement_method);

enum class Trelin_multi_part_option : std::int32_t {
    one_label_per_feature,
    one_label_per_part,
    one_label_per_segment
};
std::span<const std::string_view> get_literals(Trelin_multi_part_option);

// After the two methods without a direction, the compass directions run clockwise from north, from
// 2 for `north_of_point` to 9 for `north_west_of_point`.
enum class Trelin_point_placement_method : std::int32_t {
    around_point,
    centered_on_point,
    north_of_point,
    north_east_of_point,
    east_of_point,
    south_east_of_point,
    south_of_point,
    south_west_of_point,
    west_of_point,
    north_west_of_point
};
std::span<const std::string_view> get_literals(Trelin_point_placement_method);

enum class Trelin_anchor_point_type : std::int32_t {
    geometric_center,
    eroded_center,
    perimeter,
    unclipped_geometric_center
};
std::span<const std::string_view> get_literals(Trelin_anchor_point_type);

enum class Trelin_polygon_feature_type : std::int32_t { general, land_parcel, river, boundary };
std::span<const std::string_view> get_literals(Trelin_polygon_feature_type);

enum class Trelin_polygon_placement_method : std::int32_t {
    horizontal_in_polygon,
    straight_in_polygon,
    curved_in_polygon,
    horizontal_around_polygon,
    repeat_along_boundary,
    curved_around_polygon
};
std::span<const std::string_view> get_literals(Trelin_polygon_placement_method);

} // namespace Vorl_runtimecore::Kartix_rest::CIM
