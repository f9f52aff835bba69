/*
 * Holds constant tables that translate between names and numbers, and the searches through them.
 * Literal tables turn the text of an enumeration into its value and back, with a default for what
 * they do not know. Property rows give the index, name and kind of the properties of a set, and
 * rows of kind enumeration point to their literal table. Lists of sets join such rows under a type
 * and a name. A lookup can thus go from set name to rows, from property name to index and kind,
 * and from text to value, or the other way round.
 */
#include "core/cim_rasterizer/model/property_defs.h"

#include "core/cim_rasterizer/model/property_indexes.h"

#include <algorithm>

namespace Vorl_runtimecore::Cim_rasterizer {

namespace {

// Compares `member` of the entries with the key from the front, so the first match wins. The
// result points to the entry itself, or is null if there is none. The argument has to be a span
// already, as Def cannot be deduced from an array.
template <class Def, class Key, class Member>
const Def* find_def(std::span<const Def> defs, Key key, Member member) {
    const auto found = std::ranges::find(defs, key, member);
    return found == defs.end() ? nullptr : &*found;
}

constexpr Property_enum_def along_line_endings_literals[] = {
    {"NoConstraint", 3}, {"WithMarkers", 0}, {"WithFullGap", 1}, {"WithHalfGap", 2}, {"Custom", 4}};
constexpr Property_enum_def at_extremities_placement_literals[] = {
    {"Both", 0}, {"JustBegin", 1}, {"JustEnd", 2}, {"None", 3}};
constexpr Property_enum_def decorations_end_markers_adjustment_literals[] = {{"Manual", 0},
                                                                             {"Automatic", 1}};
constexpr Property_enum_def on_line_relative_to_literals[] = {
    {"LineMiddle", 0}, {"LineBeginning", 1}, {"LineEnd", 2}};
// Two texts share each value here. to_literal takes the first row with the value, so
// "BoundingBoxCenter" is read as 0 but written as "PolygonCenter", and "LabelPoint" is read as 1
// but written as "FitInBounds". Swapping rows would change what is written.
constexpr Property_enum_def polygon_center_method_literals[] = {
    {"PolygonCenter", 0}, {"BoundingBoxCenter", 0}, {"FitInBounds", 1}, {"LabelPoint", 1}};
// These four texts are accepted but not told apart: each becomes 0, which to_literal turns back
// into "Fixed".
constexpr Property_enum_def inside_polygon_grid_type_literals[] = {
    {"Fixed", 0}, {"RandomNormal", 0}, {"RandomUniform", 0}, {"RandomFixedQuantity", 0}};
constexpr Property_enum_def clipping_literals[] = {{"ClipAtBoundary", 0},
                                                   {"DoNotTouchBoundary", 1},
                                                   {"DoNotClip", 2},
                                                   {"RemoveIfCenterOutsideBoundary", 3}};
constexpr Property_enum_def text_horizontal_alignment_literals[] = {
    {"Left", 0}, {"Center", 1}, {"Right", 2}, {"Justify", 3}};
constexpr Property_enum_def text_vertical_alignment_literals[] = {
    {"Top", 0}, {"Center", 1}, {"Baseline", 2}, {"Bottom", 3}};
// From here on the text placement literals are in lower case, and the comparison is exact: "North"
// is not found and becomes the default, "centered".
constexpr Property_enum_def tp_point_method_literals[] = {
    {"around", 0},    {"centered", 1}, {"north", 2},     {"northeast", 3}, {"east", 4},
    {"southeast", 5}, {"south", 6},    {"southwest", 7}, {"west", 8},      {"northwest", 9}};
constexpr Property_enum_def tp_line_method_literals[] = {
    {"horizontal", 0}, {"straight", 1}, {"curved", 2}, {"perpendicular", 3}};
constexpr Property_enum_def tp_line_multipart_option_literals[] = {
    {"one_per_feature", 0}, {"one_per_part", 1}, {"one_per_segment", 2}};
constexpr Property_enum_def tp_line_offset_along_method_literals[] = {
    {"best", 0}, {"before_start", 1}, {"from_start", 2}, {"from_end", 3}, {"after_end", 4}};
constexpr Property_enum_def tp_line_offset_along_unit_literals[] = {
    {"mm", 0}, {"in", 1}, {"pt", 2}, {"%", 3}};
constexpr Property_enum_def tp_line_constraint_offset_literals[] = {{"no_constraint", 0},
                                                                    {"above_line", 1},
                                                                    {"below_line", 2},
                                                                    {"left_of_line", 3},
                                                                    {"right_of_line", 4}};
constexpr Property_enum_def tp_area_method_literals[] = {{"horizontal", 0},
                                                         {"straight", 1},
                                                         {"curved", 2},
                                                         {"horizontal_around", 3},
                                                         {"curved_around", 4}};
// The zones run clockwise from the upper left, with the centre last.
constexpr Property_enum_def tp_area_preferred_zone_literals[] = {
    {"above_left", 0},   {"above_center", 1}, {"above_right", 2},
    {"center_right", 3}, {"below_right", 4},  {"below_center", 5},
    {"below_left", 6},   {"center_left", 7},  {"center", 8}};
constexpr Property_enum_def tp_area_multipart_option_literals[] = {{"one_per_feature", 0},
                                                                   {"one_per_part", 1}};
// Marker::relative_units has to agree with the value of "Relative", as the units of anchor points
// are tested against it.
constexpr Property_enum_def symbol_units_literals[] = {{"Points", 0}, {"Relative", 1}};
constexpr Property_enum_def dominant_size_axis_3D_literals[] = {{"Z", 0}, {"X", 1}, {"Y", 2}};
// The values have to match Simple_marker::circle and Simple_marker::square.
constexpr Property_enum_def simple_marker_type_literals[] = {{"Circle", 0}, {"Square", 1}};
constexpr Property_enum_def caps_literals[] = {
    {"Butt", 0}, {"Round", 1}, {"Square", 2}, {"HollowButt", 3}, {"HollowFlat", 4}};
constexpr Property_enum_def joins_literals[] = {{"Miter", 0}, {"Round", 1}, {"Bevel", 2}};
constexpr Property_enum_def stroke_alignments_literals[] = {
    {"Left", 0}, {"Light", 1}, {"Center", 2}};
constexpr Property_enum_def line_style_3D_literals[] = {{"Tube", 0}, {"Strip", 1}, {"Wall", 2}};
constexpr Property_enum_def gradient_pattern_algorithm_literals[] = {
    {"HSV", 0}, {"CIE Lab", 1}, {"LabLCh", 2}};
constexpr Property_enum_def gradient_pattern_style_literals[] = {
    {"Linear", 0}, {"Rectangle", 1}, {"Circular", 2}, {"Buffer", 3}};
constexpr Property_enum_def gradient_pattern_method_literals[] = {
    {"Linear", 0}, {"Rectangular", 1}, {"Circular", 2}, {"Buffered", 3}};
constexpr Property_enum_def gradient_pattern_size_units_literals[] = {{"Points", 0},
                                                                      {"Relative", 1}};
constexpr Property_enum_def gradient_pattern_type_literals[] = {{"Discrete", 0}, {"Continuous", 1}};
constexpr Property_enum_def texture_filter_literals[] = {{"Draft", 0}, {"Picture", 1}, {"Text", 2}};
constexpr Property_enum_def tiled_pattern_wrap_mode_literals[] = {
    {"Repeat", 0}, {"Clamp", 1}, {"Flip", 2}};
constexpr Property_enum_def text_case_literals[] = {
    {"Normal", 0}, {"LowerCase", 1}, {"Allcaps", 2}};
constexpr Property_enum_def text_direction_literals[] = {{"LTR", 0}, {"RTL", 1}};

} // namespace

// constinit makes the compiler reject a table that would need code at start-up, so static
// initialisers elsewhere can use these in whatever order they run. The number is the value for an
// unknown text and need not be 0: here it is 3, "NoConstraint".
constinit const Literal_table s_along_line_endings{along_line_endings_literals, 3};
constinit const Literal_table s_at_extremities_placement{at_extremities_placement_literals, 0};
constinit const Literal_table s_decorations_end_markers_adjustment{
    decorations_end_markers_adjustment_literals, 0};
constinit const Literal_table s_on_line_relative_to{on_line_relative_to_literals, 0};
constinit const Literal_table s_polygon_center_method{polygon_center_method_literals, 0};
constinit const Literal_table s_inside_polygon_grid_type{inside_polygon_grid_type_literals, 0};
constinit const Literal_table s_clipping{clipping_literals, 0};
constinit const Literal_table s_text_horizontal_alignment{text_horizontal_alignment_literals, 0};
constinit const Literal_table s_text_vertical_alignment{text_vertical_alignment_literals, 0};
// An unknown text becomes 1, "centered", and not the first row. The line method below likewise
// falls back to 1, "straight".
constinit const Literal_table s_tp_point_method{tp_point_method_literals, 1};
constinit const Literal_table s_tp_line_method{tp_line_method_literals, 1};
constinit const Literal_table s_tp_line_multipart_option{tp_line_multipart_option_literals, 0};
constinit const Literal_table s_tp_line_offset_along_method{tp_line_offset_along_method_literals,
                                                            0};
// With an unknown unit the offset counts as points, as 2 is "pt".
constinit const Literal_table s_tp_line_offset_along_unit{tp_line_offset_along_unit_literals, 2};
constinit const Literal_table s_tp_line_constraint_offset{tp_line_constraint_offset_literals, 0};
constinit const Literal_table s_tp_area_method{tp_area_method_literals, 0};
constinit const Literal_table s_tp_area_preferred_zone{tp_area_preferred_zone_literals, 2};
constinit const Literal_table s_tp_area_multipart_option{tp_area_multipart_option_literals, 0};
constinit const Literal_table s_symbol_units{symbol_units_literals, 0};
constinit const Literal_table s_dominant_size_axis_3D{dominant_size_axis_3D_literals, 0};
constinit const Literal_table s_simple_marker_type{simple_marker_type_literals, 0};
constinit const Literal_table s_caps{caps_literals, 0};
constinit const Literal_table s_joins{joins_literals, 0};
constinit const Literal_table s_stroke_alignments{stroke_alignments_literals, 0};
constinit const Literal_table s_line_style_3D{line_style_3D_literals, 0};
constinit const Literal_table s_gradient_pattern_algorithm{gradient_pattern_algorithm_literals, 0};
// The fallback is 3, "Buffer", whereas the method table below falls back to 0, "Linear".
constinit const Literal_table s_gradient_pattern_style{gradient_pattern_style_literals, 3};
constinit const Literal_table s_gradient_pattern_method{gradient_pattern_method_literals, 0};
// The default here is for unknown texts and not for new objects: a Gradient_pattern starts with 1,
// "Relative", while an unknown text gives 0, "Points".
constinit const Literal_table s_gradient_pattern_size_units{gradient_pattern_size_units_literals,
                                                            0};
constinit const Literal_table s_gradient_pattern_type{gradient_pattern_type_literals, 0};
constinit const Literal_table s_texture_filter{texture_filter_literals, 0};
constinit const Literal_table s_tiled_pattern_wrap_mode{tiled_pattern_wrap_mode_literals, 0};
constinit const Literal_table s_text_case{text_case_literals, 0};
constinit const Literal_table s_text_direction{text_direction_literals, 0};

namespace {

using namespace Properties;

// Rows are found by id or name and not by position, so they may be moved as long as neither
// repeats within the set. "controlPointPlacement" and "endings" share one literal table, so an
// unknown text gives 3 for either.
constexpr Property_def s_CIM_along_line[] = {
    {Along_line::angle_to_line, "angleToLine", Property_def::boolean},
    {Along_line::offset, "offset", Property_def::distance},
    {Along_line::control_point_placement, "controlPointPlacement", Property_def::enumeration,
     &s_along_line_endings},
    {Along_line::custom_ending_offset, "customEndingOffset", Property_def::distance},
    {Along_line::endings, "endings", Property_def::enumeration, &s_along_line_endings},
    {Along_line::offset_along_line, "offsetAlongLine", Property_def::distance},
    {Along_line::placement_template, "placementTemplate", Property_def::number_list},
};
// "offset" has the id not_kept here, although it has an index of its own in the set above. A name
// therefore has to be looked up in the rows of its own set.
constexpr Property_def s_CIM_at_extremities[] = {
    {At_extremities::offset_along_line, "offsetAlongLine", Property_def::distance},
    {At_extremities::placement, "extremityPlacement", Property_def::enumeration,
     &s_at_extremities_placement},
    {At_extremities::angle_to_line, "angleToLine", Property_def::boolean},
    {Property_def::not_kept, "offset", Property_def::distance},
};
// Two rows share the id not_kept. Their names tell them apart, but a search by that id would yield
// "endMarkersAdjustment", the first of them.
constexpr Property_def s_CIM_decorations[] = {
    {Decorations::begin_position, "beginPosition", Property_def::distance},
    {Decorations::end_position, "endPosition", Property_def::distance},
    {Decorations::flip_all, "flipAll", Property_def::boolean},
    {Decorations::flip_first, "flipFirst", Property_def::boolean},
    {Decorations::angle_to_line, "angleToLine", Property_def::boolean},
    {Decorations::offset, "offset", Property_def::distance},
    {Property_def::not_kept, "endMarkersAdjustment", Property_def::enumeration,
     &s_decorations_end_markers_adjustment},
    {Decorations::positions, "positionArray", Property_def::number_list},
    {Property_def::not_kept, "decorateSubPartsOfMultiPartGeom", Property_def::boolean},
    {Decorations::position_as_ratio, "positionAsRatio", Property_def::boolean},
};
constexpr Property_def s_CIM_on_line[] = {
    {On_line::start_point_offset, "startPointOffset", Property_def::distance},
    {On_line::relative_to, "relativeTo", Property_def::enumeration, &s_on_line_relative_to},
    {On_line::angle_to_line, "angleToLine", Property_def::boolean},
    {Property_def::not_kept, "offset", Property_def::distance},
};
// The first three rows are separate switches and not one enumeration, so several sorts of vertex
// can be chosen together.
constexpr Property_def s_CIM_on_vertices[] = {
    {On_vertices::control_points, "placeOnControlPoints", Property_def::boolean},
    {On_vertices::end_points, "placeOnEndPoints", Property_def::boolean},
    {On_vertices::regular_vertices, "placeOnRegularVertices", Property_def::boolean},
    {On_vertices::angle_to_line, "angleToLine", Property_def::boolean},
    {Property_def::not_kept, "offset", Property_def::distance},
};
// The grid type, the seed and the deviations are known by name but share not_kept. What has an
// index of its own describes a regular grid: steps, angle, row shift, offsets and clipping.
constexpr Property_def s_CIM_inside_polygon[] = {
    {Inside_polygon::step_x, "stepX", Property_def::distance},
    {Inside_polygon::step_y, "stepY", Property_def::distance},
    {Inside_polygon::grid_angle, "gridAngle", Property_def::angle},
    {Property_def::not_kept, "gridType", Property_def::enumeration, &s_inside_polygon_grid_type},
    {Inside_polygon::shift_odd_rows, "shiftOddRows", Property_def::boolean},
    {Inside_polygon::offset_x, "offsetX", Property_def::distance},
    {Inside_polygon::offset_y, "offsetY", Property_def::distance},
    {Property_def::not_kept, "seed", Property_def::integer},
    {Property_def::not_kept, "stdDeviationX", Property_def::distance},
    {Property_def::not_kept, "stdDeviationY", Property_def::distance},
    {Inside_polygon::clipping, "clipping", Property_def::enumeration, &s_clipping},
};
constexpr Property_def s_CIM_polygon_center[] = {
    {Polygon_center::method, "method", Property_def::enumeration, &s_polygon_center_method},
    {Polygon_center::offset_x, "offsetX", Property_def::distance},
    {Polygon_center::offset_y, "offsetY", Property_def::distance},
    {Polygon_center::clipping, "clipping", Property_def::enumeration, &s_clipping},
};
// Source and target use the same two literal tables, the horizontal one for x and the vertical one
// for y. Mixing them up would turn 2 from "Right" into "Baseline".
constexpr Property_def s_alignment[] = {
    {Anchor::source_layer, "srcLayer", Property_def::string},
    {Anchor::source_x, "srcAnchorX", Property_def::enumeration, &s_text_horizontal_alignment},
    {Anchor::source_y, "srcAnchorY", Property_def::enumeration, &s_text_vertical_alignment},
    {Anchor::target_x, "dstAnchorX", Property_def::enumeration, &s_text_horizontal_alignment},
    {Anchor::target_y, "dstAnchorY", Property_def::enumeration, &s_text_vertical_alignment},
};
constexpr Property_def s_tp_point[] = {
    {Text_on_point::method, "method", Property_def::enumeration, &s_tp_point_method},
    {Text_on_point::offset, "offset", Property_def::distance},
};
// "offset" is a distance, but "offset_along" is a plain number because "offset_along_unit" says
// how to read it: 50 may be millimetres, inches, points or percent.
constexpr Property_def s_tp_line[] = {
    {Text_on_line::method, "method", Property_def::enumeration, &s_tp_line_method},
    {Text_on_line::centered, "centered", Property_def::boolean},
    {Text_on_line::offset, "offset", Property_def::distance},
    {Text_on_line::multipart_option, "multipart_option", Property_def::enumeration,
     &s_tp_line_multipart_option},
    {Text_on_line::offset_along_method, "offset_along_method", Property_def::enumeration,
     &s_tp_line_offset_along_method},
    {Text_on_line::offset_along, "offset_along", Property_def::number},
    {Text_on_line::offset_along_unit, "offset_along_unit", Property_def::enumeration,
     &s_tp_line_offset_along_unit},
    {Text_on_line::constraint_offset, "constraint_offset", Property_def::enumeration,
     &s_tp_line_constraint_offset},
    {Text_on_line::use_line_direction, "use_line_direction", Property_def::boolean},
    {Text_on_line::repeat_label, "repeat_label", Property_def::boolean},
    {Text_on_line::min_repeat_interval, "min_repeat_interval", Property_def::number},
};
// The area methods have a literal table of their own, in which 3 is "horizontal_around" and not
// "perpendicular" as for lines. A value must not be carried from one set to another without its
// table.
constexpr Property_def s_tp_area[] = {
    {Text_on_area::method, "method", Property_def::enumeration, &s_tp_area_method},
    {Text_on_area::external_zone, "external_zone", Property_def::enumeration,
     &s_tp_area_preferred_zone},
    {Text_on_area::offset, "offset", Property_def::distance},
    {Text_on_area::multipart_option, "multipart_option", Property_def::enumeration,
     &s_tp_area_multipart_option},
    {Text_on_area::avoid_holes, "avoid_holes", Property_def::boolean},
    {Text_on_area::can_place_outside, "can_place_outside", Property_def::boolean},
};

// A set can be found only if it is listed here. Types and names have to be unique within a list,
// as a search stops at the first match.
constexpr Property_set_def marker_placement_defs[] = {
    {Property_set_type::along_line, "CIMPointSymbolPlacementAlongLineSameSize", s_CIM_along_line},
    {Property_set_type::at_extremities, "CIMPointSymbolPlacementAtExtremities",
     s_CIM_at_extremities},
    {Property_set_type::decorations, "CIMPointSymbolPlacementDecorations", s_CIM_decorations},
    {Property_set_type::on_line, "CIMPointSymbolPlacementOnLine", s_CIM_on_line},
    {Property_set_type::on_vertices, "CIMPointSymbolPlacementOnVertices", s_CIM_on_vertices},
    {Property_set_type::inside_polygon, "CIMFillPlacementInsidePolygon", s_CIM_inside_polygon},
    {Property_set_type::polygon_center, "CIMFillPlacementPolygonCenter", s_CIM_polygon_center},
};

constexpr Property_set_def alignment_defs[] = {
    {Property_set_type::alignment, "Anchor", s_alignment},
};

// The lists are separate: the type text_on_line is found here, but gives null when it is looked up
// among the marker placements.
constexpr Property_set_def text_placement_defs[] = {
    {Property_set_type::text_on_point, "point", s_tp_point},
    {Property_set_type::text_on_line, "line", s_tp_line},
    {Property_set_type::text_on_area, "area", s_tp_area},
};

} // namespace

// These are views of the arrays above, which have static lifetime, so the pointers that a search
// returns stay valid while the program runs.
constinit const Property_set_defs s_CIM_marker_placements = marker_placement_defs;
constinit const Property_set_defs s_alignments = alignment_defs;
constinit const Property_set_defs s_text_placements = text_placement_defs;

// Unlike to_value, this lets a caller tell an unknown text from one that really stands for the
// default value.
std::optional<std::int32_t> Literal_table::find_value(std::string_view literal) const {
    const auto* entry = find_def(literals, literal, &Property_enum_def::literal);
    return entry ? std::optional(entry->value) : std::nullopt;
}

// An unknown text is not reported: in s_caps both "Butt" and "butt" give 0, the first by a match
// and the second by the default.
std::int32_t Literal_table::to_value(std::string_view literal) const {
    return find_value(literal).value_or(default_value);
}

std::string_view Literal_table::to_literal(std::int32_t value) const {
    // The value itself is tried first and then the default, so an unknown number still gets a
    // valid text: 9 in s_joins finds nothing, and then 0 gives "Miter".
    for (const std::int32_t wanted : {value, default_value})
        if (const auto* entry = find_def(literals, wanted, &Property_enum_def::value))
            return entry->literal;
    // This is reached when not even the default has a row. The tables above each have one.
    return {};
}

// Null means that this list has no set of that type, so check the result before using its rows.
const Property_set_def* find_property_set_def(Property_set_type type, Property_set_defs defs) {
    return find_def(defs, type, &Property_set_def::type);
}

const Property_set_def* find_property_set_def(std::string_view name, Property_set_defs defs) {
    return find_def(defs, name, &Property_set_def::name);
}

// The rows must be those of the set that the index belongs to. For not_kept the result is merely
// the first row with that id.
const Property_def* find_property_in_set(std::int32_t index, std::span<const Property_def> defs) {
    return find_def(defs, index, &Property_def::id);
}

// This finds rows with the id not_kept as well, so a known name does not yet mean that the
// property has an index of its own.
const Property_def* find_property_in_set(std::string_view name,
                                         std::span<const Property_def> defs) {
    return find_def(defs, name, &Property_def::name);
}

} // namespace Vorl_runtimecore::Cim_rasterizer
