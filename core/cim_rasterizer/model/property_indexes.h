/*
 * Gives each setting its address. A `Property_set` holds values under plain integers, and its
 * `type_` decides which namespace of `Properties` says what those integers mean. The unscoped
 * enumerations are indexes and convert silently to the `std::int32_t` that the getters and setters
 * take. The scoped ones are values, which go in through `set_as_enum` and come back through
 * `get_as_enum` by a cast without a range check. The same index recurs with another meaning from
 * type to type, so code must know the type before it reads a setting.
 */
#pragma once

// The types of `Property_set`, the indexes of the settings in each, and their enumerated values.

#include <cstdint>

namespace Vorl_runtimecore::Cim_rasterizer {

enum class Property_set_type : std::int32_t {
    // The constructor's default, so a set from `create_instance` has this type until `copy_to` or
    // the caller gives it another.
    unknown = -1,

    // Geometric effects.
    add_control_points = 10,
    arrow = 11,
    buffer = 12,
    cut_curve = 13,
    dashes = 14,
    donut = 15,
    enclosing_polygon = 16,
    jog = 18,
    move = 19,
    offset = 20,
    reverse = 24,
    rotate = 25,
    tapered_polygon = 30,
    wave = 31,

    // Marker placements.
    along_line = 100,
    at_extremities = 101,
    decorations = 102,
    inside_polygon = 103,
    on_line = 104,
    on_point = 105,
    on_vertices = 106,
    polygon_center = 107,

    // Text placements.
    text_on_point = 200,
    text_on_line = 201,
    text_on_area = 202,

    alignment = 300,
};

namespace Properties {

// clang-format off
namespace Add_control_points { enum : std::int32_t { angle_tolerance }; }
namespace Arrow {
enum : std::int32_t { type, width };
// The first enumerator is 0, which is also what `get_as_enum` gives for a setting that was never
// set: an arrow without a type reads as `open_ended`. Putting another value first changes that
// default.
enum class Type { open_ended, block, crossed };
}
namespace Buffer { enum : std::int32_t { size }; }
namespace Cut_curve { enum : std::int32_t { begin_cut, end_cut, invert }; }
namespace Dashes {
enum : std::int32_t { dash_template, ending, offset_along_line, custom_ending_offset };
enum class Ending { no_constraint, half_pattern, full_pattern, half_gap, full_gap, custom };
}
namespace Donut { enum : std::int32_t { width, simplify_geometries, method }; }
namespace Enclosing_polygon { enum : std::int32_t { method }; }
namespace Jog { enum : std::int32_t { length, angle, position }; }
namespace Move { enum : std::int32_t { x_offset, y_offset }; }
namespace Offset {
// Index 2 is left out: without the `= 3`, `option` would become 2 and `count` would move from 4 to
// 3.
enum : std::int32_t { offset, method, option = 3, count };
enum class Method { mitered, bevelled, rounded, square };
}
namespace Reverse { enum : std::int32_t { reverse }; }
namespace Rotate { enum : std::int32_t { angle }; }
namespace Tapered_polygon { enum : std::int32_t { from_width, to_width, length }; }
namespace Wave {
enum : std::int32_t { period, amplitude, waveform, seed };
enum class Waveform { sinus, square, triangle, random };
}

namespace Along_line {
enum : std::int32_t { placement_template, endings, control_point_placement, angle_to_line,
                      offset_along_line, custom_ending_offset, offset };
// The order differs from that of `Dashes::Ending`: `no_constraint` is 3 here but 0 there, so a
// stored number cannot be carried from one to the other.
enum class Endings { with_markers, with_full_gap, with_half_gap, no_constraint, custom };
}
namespace At_extremities {
enum : std::int32_t { placement, offset_along_line, angle_to_line };
enum class Placement { both, just_begin, just_end, none };
}
namespace Decorations {
// Counting starts at 1 and leaves out 8, so `offset` is 6 and `positions` is 7.
enum : std::int32_t { begin_position = 1, end_position, flip_all, flip_first, angle_to_line, offset,
                      positions, position_as_ratio = 9 };
}
namespace Inside_polygon {
enum : std::int32_t { step_x, step_y, grid_angle, shift_odd_rows, offset_x, offset_y, clipping };
}
namespace On_line {
enum : std::int32_t { start_point_offset, relative_to, angle_to_line };
enum class Relative_to { middle, beginning, end };
}
namespace On_point { enum : std::int32_t { x_offset, y_offset }; }
namespace On_vertices {
enum : std::int32_t { end_points, control_points, regular_vertices, angle_to_line };
}
namespace Polygon_center { enum : std::int32_t { offset_x, offset_y, method, clipping }; }

namespace Anchor { enum : std::int32_t { source_layer, source_x, source_y, target_x, target_y }; }

namespace Text_on_point {
enum : std::int32_t { method, offset };
// The compass directions run clockwise from `north` at 2 to `northwest` at 9.
enum class Method { around, centered, north, northeast, east, southeast, south, southwest, west,
                    northwest };
}
namespace Text_on_line {
enum : std::int32_t { method, centered, offset, multipart_option, offset_along_method, offset_along,
                      offset_along_unit, constraint_offset, use_line_direction, repeat_label,
                      min_repeat_interval };
enum class Method { horizontal, straight, curved, perpendicular };
enum class Along { best, before_start, from_start, from_end, after_end };
enum class Unit { millimeters, inches, points, percent };
enum class Constraint { none, above_line, below_line, left_of_line, right_of_line };
}
namespace Text_on_area {
enum : std::int32_t { method, external_zone, offset, multipart_option, avoid_holes,
                      can_place_outside };
// The first three values match `Text_on_line::Method`, but 3 is `horizontal_around` here and
// `perpendicular` there.
enum class Method { horizontal, straight, curved, horizontal_around, curved_around };
// Runs clockwise from `above_left` at 0 to `center_left` at 7, with `center` last at 8.
enum class Zone { above_left, above_center, above_right, center_right, below_right, below_center,
                  below_left, center_left, center };
}
// clang-format on

} // namespace Properties

} // namespace Vorl_runtimecore::Cim_rasterizer
