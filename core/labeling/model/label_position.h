#pragma once

#include <string_view>

namespace Vorl_runtimecore::Labeling {

// Where a label goes, seen from its feature. The first eight go round a point counter-clockwise in
// steps of 45 degrees. The functions below rely on the order.
enum class Label_position {
    point_center_right,
    point_above_right,
    point_above_center,
    point_above_left,
    point_center_left,
    point_below_left,
    point_below_center,
    point_below_right,
    point_center_center,
    point_offset_angle,    // in the direction of the class's offset angle
    point_attribute_angle, // in the direction of the feature's own
    line_above_after,
    line_above_along,
    line_above_before,
    line_above_start,
    line_above_end,
    line_below_after,
    line_below_along,
    line_below_before,
    line_below_start,
    line_below_end,
    line_center_after,
    line_center_along,
    line_center_before,
    line_center_start,
    line_center_end,
    polygon_always_horizontal,
};

enum class Label_feature_type { feature_none, feature_point, feature_line, feature_polygon };

// The position of a "labelPlacement" literal; `point_above_right` for any other text.
Label_position get_label_position(std::string_view literal);

constexpr bool is_point(Label_position position) {
    using enum Label_position;
    return position >= point_center_right && position <= point_attribute_angle;
}

constexpr bool is_horizontal_point(Label_position position) {
    return is_point(position);
}

constexpr bool is_fixed_position(Label_position position) {
    using enum Label_position;
    return position == point_offset_angle || position == point_attribute_angle;
}

constexpr bool is_above_line(Label_position position) {
    using enum Label_position;
    return position >= line_above_after && position <= line_above_end;
}

constexpr bool is_below_line(Label_position position) {
    using enum Label_position;
    return position >= line_below_after && position <= line_below_end;
}

// Whether the label lies on a line; false for the middle of a point.
constexpr bool is_centered(Label_position position) {
    using enum Label_position;
    return position >= line_center_after && position <= line_center_end;
}

// On, above or below a line, whatever its direction there.
constexpr bool is_line(Label_position position) {
    return is_above_line(position) || is_below_line(position) || is_centered(position);
}

// Of those, the ones that follow the line's bends.
constexpr bool is_along_line(Label_position position) {
    using enum Label_position;
    return position == line_above_along || position == line_below_along ||
           position == line_center_along;
}

constexpr bool is_polygon(Label_position position) {
    return position == Label_position::polygon_always_horizontal;
}

// Whether the label may reach beyond the edge of the view.
constexpr bool overlap_extent_allowed(Label_position position) {
    return !is_along_line(position);
}

constexpr Label_feature_type get_feature_type(Label_position position) {
    using enum Label_feature_type;
    if (is_point(position))
        return feature_point;
    if (is_line(position))
        return feature_line;
    return is_polygon(position) ? feature_polygon : feature_none;
}

} // namespace Vorl_runtimecore::Labeling
