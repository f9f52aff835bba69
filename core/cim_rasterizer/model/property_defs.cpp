#include "core/cim_rasterizer/model/property_defs.h"

#include <algorithm>

namespace Vorl_runtimecore::Cim_rasterizer {

namespace {

template <class Def, class Key, class Member>
const Def* find_def(std::span<const Def> defs, Key key, Member member) {
    const auto found = std::ranges::find(defs, key, member);
    return found == defs.end() ? nullptr : &*found;
}

constexpr Property_enum_def arrow_type_literals[] = {
    {"OpenEnded", 0}, {"Block", 1}, {"Crossed", 2}};
constexpr Property_enum_def dashes_endings_literals[] = {{"NoConstraint", 0}, {"HalfPattern", 1},
                                                         {"HalfGap", 3},      {"FullPattern", 2},
                                                         {"FullGap", 4},      {"Custom", 5}};
constexpr Property_enum_def donut_method_literals[] = {
    {"Mitered", 0}, {"Bevelled", 1}, {"Rounded", 2}, {"TrueBuffer", 3}};
constexpr Property_enum_def enclosing_polygon_method_literals[] = {
    {"ClosePath", 0}, {"ConvexHull", 1}, {"RectangularBox", 2}};
constexpr Property_enum_def offset_method_literals[] = {{"Miter", 0}, {"Round", 2}, {"Bevel", 1}};
constexpr Property_enum_def offset_curve_method_literals[] = {
    {"Mitered", 0}, {"Bevelled", 1}, {"Rounded", 2}, {"Square", 3}};
constexpr Property_enum_def offset_curve_option_literals[] = {{"Fast", 0}, {"Accurate", 1}};
constexpr Property_enum_def wave_waveform_literals[] = {
    {"Sinus", 0}, {"Square", 1}, {"Triangle", 2}, {"Random", 3}};
constexpr Property_enum_def along_line_endings_literals[] = {
    {"NoConstraint", 3}, {"WithMarkers", 0}, {"WithFullGap", 1}, {"WithHalfGap", 2}, {"Custom", 4}};
constexpr Property_enum_def at_extremities_placement_literals[] = {
    {"Both", 0}, {"JustBegin", 1}, {"JustEnd", 2}, {"None", 3}};
constexpr Property_enum_def decorations_end_markers_adjustment_literals[] = {{"Manual", 0},
                                                                             {"Automatic", 1}};
constexpr Property_enum_def on_line_relative_to_literals[] = {
    {"LineMiddle", 0}, {"LineBeginning", 1}, {"LineEnd", 2}};
constexpr Property_enum_def polygon_center_method_literals[] = {
    {"PolygonCenter", 0}, {"BoundingBoxCenter", 0}, {"FitInBounds", 1}, {"LabelPoint", 1}};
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
constexpr Property_enum_def tp_area_preferred_zone_literals[] = {
    {"above_left", 0},   {"above_center", 1}, {"above_right", 2},
    {"center_right", 3}, {"below_right", 4},  {"below_center", 5},
    {"below_left", 6},   {"center_left", 7},  {"center", 8}};
constexpr Property_enum_def tp_area_multipart_option_literals[] = {{"one_per_feature", 0},
                                                                   {"one_per_part", 1}};
constexpr Property_enum_def symbol_units_literals[] = {{"Points", 0}, {"Relative", 1}};
constexpr Property_enum_def dominant_size_axis_3D_literals[] = {{"Z", 0}, {"X", 1}, {"Y", 2}};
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

constinit const Literal_table s_arrow_type{arrow_type_literals, 0};
constinit const Literal_table s_dashes_endings{dashes_endings_literals, 0};
constinit const Literal_table s_donut_method{donut_method_literals, 0};
constinit const Literal_table s_enclosing_polygon_method{enclosing_polygon_method_literals, 0};
constinit const Literal_table s_offset_method{offset_method_literals, 0};
constinit const Literal_table s_offset_curve_method{offset_curve_method_literals, 0};
constinit const Literal_table s_offset_curve_option{offset_curve_option_literals, 0};
constinit const Literal_table s_wave_waveform{wave_waveform_literals, 0};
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
constinit const Literal_table s_tp_point_method{tp_point_method_literals, 1};
constinit const Literal_table s_tp_line_method{tp_line_method_literals, 1};
constinit const Literal_table s_tp_line_multipart_option{tp_line_multipart_option_literals, 0};
constinit const Literal_table s_tp_line_offset_along_method{tp_line_offset_along_method_literals,
                                                            0};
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
constinit const Literal_table s_gradient_pattern_style{gradient_pattern_style_literals, 3};
constinit const Literal_table s_gradient_pattern_method{gradient_pattern_method_literals, 0};
constinit const Literal_table s_gradient_pattern_size_units{gradient_pattern_size_units_literals,
                                                            0};
constinit const Literal_table s_gradient_pattern_type{gradient_pattern_type_literals, 0};
constinit const Literal_table s_texture_filter{texture_filter_literals, 0};
constinit const Literal_table s_tiled_pattern_wrap_mode{tiled_pattern_wrap_mode_literals, 0};
constinit const Literal_table s_text_case{text_case_literals, 0};
constinit const Literal_table s_text_direction{text_direction_literals, 0};

namespace {

constexpr Property_def s_CIM_add_control_points[] = {
    {0, "angleTolerance", Property_def::angle},
};
constexpr Property_def s_CIM_arrow[] = {
    {0, "geometricEffectArrowType", Property_def::enumeration, &s_arrow_type},
    {1, "width", Property_def::distance},
};
constexpr Property_def s_CIM_buffer[] = {
    {0, "size", Property_def::distance},
};
constexpr Property_def s_CIM_cut[] = {
    {0, "beginCut", Property_def::distance},
    {1, "endCut", Property_def::distance},
    {2, "invert", Property_def::boolean},
};
constexpr Property_def s_CIM_dashes[] = {
    {3, "customEndingOffset", Property_def::distance},
    {0, "dashTemplate", Property_def::number_list},
    {1, "lineDashEnding", Property_def::enumeration, &s_dashes_endings},
    {2, "offsetAlongLine", Property_def::distance},
    {Property_def::not_kept, "controlPointEnding", Property_def::enumeration, &s_dashes_endings},
};
constexpr Property_def s_CIM_donut[] = {
    {0, "width", Property_def::distance},
    {2, "method", Property_def::enumeration, &s_donut_method},
    {1, "simplifyGeometries", Property_def::boolean},
};
constexpr Property_def s_CIM_enclosing_polygon[] = {
    {0, "method", Property_def::enumeration, &s_enclosing_polygon_method},
};
constexpr Property_def s_CIM_jog[] = {
    {0, "length", Property_def::distance},
    {2, "position", Property_def::number},
    {1, "angle", Property_def::angle},
};
constexpr Property_def s_CIM_move[] = {
    {0, "xOffset", Property_def::distance},
    {1, "yOffset", Property_def::distance},
};
constexpr Property_def s_CIM_offset[] = {
    {1, "joinStyle", Property_def::enumeration, &s_offset_method},
    {0, "offset", Property_def::distance},
};
constexpr Property_def s_CIM_offset_curve[] = {
    {4, "count", Property_def::integer},
    {1, "method", Property_def::enumeration, &s_offset_curve_method},
    {0, "offset", Property_def::distance},
    {3, "option", Property_def::enumeration, &s_offset_curve_option},
};
constexpr Property_def s_CIM_reverse[] = {
    {0, "reverse", Property_def::boolean},
};
constexpr Property_def s_CIM_rotate[] = {
    {0, "angle", Property_def::angle},
};
constexpr Property_def s_CIM_tapered_polygon[] = {
    {0, "fromWidth", Property_def::distance},
    {1, "toWidth", Property_def::distance},
    {2, "length", Property_def::distance},
};
constexpr Property_def s_CIM_wave[] = {
    {1, "amplitude", Property_def::distance},
    {0, "period", Property_def::distance},
    {3, "seed", Property_def::integer},
    {2, "waveform", Property_def::enumeration, &s_wave_waveform},
};
constexpr Property_def s_CIM_along_line[] = {
    {3, "angleToLine", Property_def::boolean},
    {6, "offset", Property_def::distance},
    {2, "controlPointPlacement", Property_def::enumeration, &s_along_line_endings},
    {5, "customEndingOffset", Property_def::distance},
    {1, "endings", Property_def::enumeration, &s_along_line_endings},
    {4, "offsetAlongLine", Property_def::distance},
    {0, "placementTemplate", Property_def::number_list},
};
constexpr Property_def s_CIM_at_extremities[] = {
    {1, "offsetAlongLine", Property_def::distance},
    {0, "extremityPlacement", Property_def::enumeration, &s_at_extremities_placement},
    {2, "angleToLine", Property_def::boolean},
    {Property_def::not_kept, "offset", Property_def::distance},
};
constexpr Property_def s_CIM_decorations[] = {
    {1, "beginPosition", Property_def::distance},
    {2, "endPosition", Property_def::distance},
    {3, "flipAll", Property_def::boolean},
    {4, "flipFirst", Property_def::boolean},
    {5, "angleToLine", Property_def::boolean},
    {6, "offset", Property_def::distance},
    {Property_def::not_kept, "endMarkersAdjustment", Property_def::enumeration,
     &s_decorations_end_markers_adjustment},
    {7, "positionArray", Property_def::number_list},
    {Property_def::not_kept, "decorateSubPartsOfMultiPartGeom", Property_def::boolean},
    {9, "positionAsRatio", Property_def::boolean},
};
constexpr Property_def s_CIM_on_line[] = {
    {0, "startPointOffset", Property_def::distance},
    {1, "relativeTo", Property_def::enumeration, &s_on_line_relative_to},
    {2, "angleToLine", Property_def::boolean},
    {Property_def::not_kept, "offset", Property_def::distance},
};
constexpr Property_def s_CIM_on_vertices[] = {
    {1, "placeOnControlPoints", Property_def::boolean},
    {0, "placeOnEndPoints", Property_def::boolean},
    {2, "placeOnRegularVertices", Property_def::boolean},
    {3, "angleToLine", Property_def::boolean},
    {Property_def::not_kept, "offset", Property_def::distance},
};
constexpr Property_def s_CIM_inside_polygon[] = {
    {0, "stepX", Property_def::distance},
    {1, "stepY", Property_def::distance},
    {2, "gridAngle", Property_def::angle},
    {Property_def::not_kept, "gridType", Property_def::enumeration, &s_inside_polygon_grid_type},
    {3, "shiftOddRows", Property_def::boolean},
    {4, "offsetX", Property_def::distance},
    {5, "offsetY", Property_def::distance},
    {Property_def::not_kept, "seed", Property_def::integer},
    {Property_def::not_kept, "stdDeviationX", Property_def::distance},
    {Property_def::not_kept, "stdDeviationY", Property_def::distance},
    {6, "clipping", Property_def::enumeration, &s_clipping},
};
constexpr Property_def s_CIM_polygon_center[] = {
    {2, "method", Property_def::enumeration, &s_polygon_center_method},
    {0, "offsetX", Property_def::distance},
    {1, "offsetY", Property_def::distance},
    {3, "clipping", Property_def::enumeration, &s_clipping},
};
constexpr Property_def s_alignment[] = {
    {0, "srcLayer", Property_def::string},
    {1, "srcAnchorX", Property_def::enumeration, &s_text_horizontal_alignment},
    {2, "srcAnchorY", Property_def::enumeration, &s_text_vertical_alignment},
    {3, "dstAnchorX", Property_def::enumeration, &s_text_horizontal_alignment},
    {4, "dstAnchorY", Property_def::enumeration, &s_text_vertical_alignment},
};
constexpr Property_def s_tp_point[] = {
    {0, "method", Property_def::enumeration, &s_tp_point_method},
    {1, "offset", Property_def::distance},
};
constexpr Property_def s_tp_line[] = {
    {0, "method", Property_def::enumeration, &s_tp_line_method},
    {1, "centered", Property_def::boolean},
    {2, "offset", Property_def::distance},
    {3, "multipart_option", Property_def::enumeration, &s_tp_line_multipart_option},
    {4, "offset_along_method", Property_def::enumeration, &s_tp_line_offset_along_method},
    {5, "offset_along", Property_def::number},
    {6, "offset_along_unit", Property_def::enumeration, &s_tp_line_offset_along_unit},
    {7, "constraint_offset", Property_def::enumeration, &s_tp_line_constraint_offset},
    {8, "use_line_direction", Property_def::boolean},
    {9, "repeat_label", Property_def::boolean},
    {10, "min_repeat_interval", Property_def::number},
};
constexpr Property_def s_tp_area[] = {
    {0, "method", Property_def::enumeration, &s_tp_area_method},
    {1, "external_zone", Property_def::enumeration, &s_tp_area_preferred_zone},
    {2, "offset", Property_def::distance},
    {3, "multipart_option", Property_def::enumeration, &s_tp_area_multipart_option},
    {4, "avoid_holes", Property_def::boolean},
    {5, "can_place_outside", Property_def::boolean},
};

constexpr Property_set_def effect_defs[] = {
    {Property_set_type::add_control_points, "CIMGeometricEffectAddControlPoints",
     s_CIM_add_control_points},
    {Property_set_type::arrow, "CIMGeometricEffectArrow", s_CIM_arrow},
    {Property_set_type::buffer, "CIMGeometricEffectBuffer", s_CIM_buffer},
    {Property_set_type::cut_curve, "CIMGeometricEffectCutCurve", s_CIM_cut},
    {Property_set_type::dashes, "CIMGeometricEffectDashes", s_CIM_dashes},
    {Property_set_type::donut, "CIMGeometricEffectDonut", s_CIM_donut},
    {Property_set_type::enclosing_polygon, "CIMGeometricEffectEnclosingPolygon",
     s_CIM_enclosing_polygon},
    {Property_set_type::jog, "CIMGeometricEffectJog", s_CIM_jog},
    {Property_set_type::move, "CIMGeometricEffectMove", s_CIM_move},
    {Property_set_type::offset, "CIMGeometricEffectOffset", s_CIM_offset},
    {Property_set_type::offset, "CIMGeometricEffectOffsetCurve", s_CIM_offset_curve},
    {Property_set_type::reverse, "CIMGeometricEffectReverse", s_CIM_reverse},
    {Property_set_type::rotate, "CIMGeometricEffectRotate", s_CIM_rotate},
    {Property_set_type::tapered_polygon, "CIMGeometricEffectTaperedPolygon", s_CIM_tapered_polygon},
    {Property_set_type::wave, "CIMGeometricEffectWave", s_CIM_wave},
};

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

constexpr Property_set_def text_placement_defs[] = {
    {Property_set_type::text_on_point, "point", s_tp_point},
    {Property_set_type::text_on_line, "line", s_tp_line},
    {Property_set_type::text_on_area, "area", s_tp_area},
};

} // namespace

constinit const Property_set_defs s_CIM_geometric_effects = effect_defs;
constinit const Property_set_defs s_CIM_marker_placements = marker_placement_defs;
constinit const Property_set_defs s_alignments = alignment_defs;
constinit const Property_set_defs s_text_placements = text_placement_defs;

std::optional<std::int32_t> Literal_table::find_value(std::string_view literal) const {
    const auto* entry = find_def(literals, literal, &Property_enum_def::literal);
    return entry ? std::optional(entry->value) : std::nullopt;
}

std::int32_t Literal_table::to_value(std::string_view literal) const {
    return find_value(literal).value_or(default_value);
}

std::string_view Literal_table::to_literal(std::int32_t value) const {
    for (const std::int32_t wanted : {value, default_value})
        if (const auto* entry = find_def(literals, wanted, &Property_enum_def::value))
            return entry->literal;
    return {};
}

const Property_set_def* find_property_set_def(Property_set_type type, Property_set_defs defs) {
    return find_def(defs, type, &Property_set_def::type);
}

const Property_set_def* find_property_set_def(std::string_view name, Property_set_defs defs) {
    return find_def(defs, name, &Property_set_def::name);
}

const Property_def* find_property_in_set(std::int32_t index, std::span<const Property_def> defs) {
    return find_def(defs, index, &Property_def::id);
}

const Property_def* find_property_in_set(std::string_view name,
                                         std::span<const Property_def> defs) {
    return find_def(defs, name, &Property_def::name);
}

} // namespace Vorl_runtimecore::Cim_rasterizer
