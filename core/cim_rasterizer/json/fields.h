/*
 * Describes the simple members of symbols, markers, patterns and texts as constant tables that
 * pair a JSON name with a pointer to member. Code that walks a table with an object at hand can
 * get at each member without knowing its name, as `fields_` in the exporter does. What needs a
 * conversion, a nested object or a condition isn't in the tables and is handled by the code around
 * them. Some types have two tables because such special fields come between them.
 */
#pragma once

// The plain fields of each kind of object, for both reading and writing, in the order of writing.

#include "core/cim_rasterizer/model/property_defs.h"
#include "core/cim_rasterizer/model/symbol.h"

namespace Vorl_runtimecore::Cim_rasterizer {

// This ties a JSON field to a member of `T`. An integer with literals is an enumeration.
template <class T>
struct Field {
    std::string_view name;
    // The type of the member selects the alternative, and by it the way the value is written. A
    // member of another type needs a new alternative here and a way to write it in the exporter.
    std::variant<double T::*, std::int32_t T::*, bool T::*, std::string T::*, Color_RGBA T::*,
                 Cap_type T::*, Join_type T::*, Color_substitutions T::*>
        member;
    // Must be set for caps and joins, as the exporter writes nothing for an enumeration without
    // it. A plain integer without it, such as `characterIndex`, is written as a number.
    const Literal_table* literals = nullptr;
};

// A view of a table, which doesn't own it. The tables are constants of the whole program, so the
// view can't outlive them.
template <class T>
using Fields = std::span<const Field<T>>;

// Width and pattern aren't here: the exporter writes them itself, before these fields.
inline constexpr Field<Stroke> stroke_style_fields[] = {
    {"capStyle", &Stroke::cap_, &s_caps},
    {"joinStyle", &Stroke::join_, &s_joins},
    {"miterLimit", &Stroke::miter_limit_},
    {"alignment", &Stroke::alignment_, &s_stroke_alignments},
    {"lineStyle3D", &Stroke::line_style_3D_, &s_line_style_3D},
    {"patternFollowsStroke", &Stroke::pattern_follows_stroke_},
};

// Kept apart from the next table because the exporter puts the direction of rotation and the
// anchor point between the two.
inline constexpr Field<Marker> marker_size_fields[] = {
    {"size", &Marker::size_},
    {"rotation", &Marker::rotation_},
};

// Only the units of the anchor are here. The point itself depends on them and is converted in
// `write_anchor_`.
inline constexpr Field<Marker> marker_fields[] = {
    {"anchorPointUnits", &Marker::anchor_point_units_, &s_symbol_units},
    {"scaleStrokesAndFills", &Marker::scale_strokes_and_fills_},
    {"angleX", &Marker::angle_x_},
    {"angleY", &Marker::angle_y_},
    {"offsetX", &Marker::offset_x_},
    {"offsetY", &Marker::offset_y_},
    {"offsetZ", &Marker::offset_z_},
    {"dominantSizeAxis3D", &Marker::dominant_size_axis_3D_, &s_dominant_size_axis_3D},
};

// Placed point symbols repeat these of their marker.
inline constexpr Field<Marker> placed_marker_fields[] = {
    {"size", &Marker::size_},
    {"rotation", &Marker::rotation_},
    {"angleX", &Marker::angle_x_},
    {"angleY", &Marker::angle_y_},
};

// Both colors are written even if they equal the defaults, as the exporter leaves out no color.
inline constexpr Field<Simple_marker> simple_marker_fields[] = {
    {"fillColor", &Simple_marker::fill_color_},
    {"outlineColor", &Simple_marker::outline_color_},
    {"outlineWidth", &Simple_marker::outline_width_},
    {"simpleMarkerType", &Simple_marker::simple_marker_type_, &s_simple_marker_type},
};

// The font comes first and the shape in a second table, since the fill symbol of the character is
// written between them.
inline constexpr Field<Character_marker> character_font_fields[] = {
    {"fontFamilyName", &Character_marker::font_family_name_},
    {"fontStyleName", &Character_marker::font_style_name_},
    {"characterIndex", &Character_marker::character_index_},
};

// The JSON name must stay misspelled, or files that hold this field would no longer match it. The
// member is spelled correctly.
inline constexpr Field<Character_marker> character_shape_fields[] = {
    {"scaleX", &Character_marker::scale_x_},
    {"depth3D", &Character_marker::depth_3D_},
    {"veritcalOrientation3D", &Character_marker::vertical_orientation_3D_}, // the format's spelling
};

// The url can be empty when the marker holds an image instead; the exporter then writes a `url` of
// its own ahead of this table.
inline constexpr Field<Picture_marker> picture_marker_fields[] = {
    {"url", &Picture_marker::url_},
    {"textureFilter", &Picture_marker::texture_filter_, &s_texture_filter},
    {"scaleX", &Picture_marker::scale_x_},
    {"invertBackfaceTexture", &Picture_marker::invert_backface_texture_},
    {"colorSubstitutions", &Picture_marker::color_substitutions_},
};

inline constexpr Field<Solid_pattern> solid_pattern_fields[] = {{"color", &Solid_pattern::color_}};

// The line symbol is a nested object, written ahead of these fields.
inline constexpr Field<Hatch_pattern> hatch_pattern_fields[] = {
    {"rotation", &Hatch_pattern::rotation_},
    {"separation", &Hatch_pattern::separation_},
    {"offsetX", &Hatch_pattern::offset_x_},
    {"offsetY", &Hatch_pattern::offset_y_},
};

// The color ramp is missing here because it is held as JSON text and is put into the output
// unchanged.
inline constexpr Field<Gradient_pattern> gradient_pattern_fields[] = {
    {"angle", &Gradient_pattern::angle_},
    {"gradientMethod", &Gradient_pattern::method_, &s_gradient_pattern_style},
    {"gradientSize", &Gradient_pattern::size_},
    {"gradientSizeUnits", &Gradient_pattern::size_units_, &s_gradient_pattern_size_units},
    {"gradientType", &Gradient_pattern::type_, &s_gradient_pattern_type},
    {"interval", &Gradient_pattern::interval_},
};

// The same literals serve both wrap directions, and the texture filter shares its literals with
// picture markers.
inline constexpr Field<Tiled_pattern> tiled_pattern_fields[] = {
    {"url", &Tiled_pattern::url_},
    {"rotation", &Tiled_pattern::rotation_},
    {"offsetX", &Tiled_pattern::offset_x_},
    {"offsetY", &Tiled_pattern::offset_y_},
    {"scaleX", &Tiled_pattern::scale_x_},
    {"height", &Tiled_pattern::height_},
    {"shearX", &Tiled_pattern::shear_x_},
    {"shearY", &Tiled_pattern::shear_y_},
    {"textureFilter", &Tiled_pattern::texture_filter_, &s_texture_filter},
    {"wrapX", &Tiled_pattern::wrap_x_, &s_tiled_pattern_wrap_mode},
    {"wrapY", &Tiled_pattern::wrap_y_, &s_tiled_pattern_wrap_mode},
    {"tintColor", &Tiled_pattern::tint_color_},
    {"textureColorMixRatio", &Tiled_pattern::texture_color_mix_ratio_},
    {"colorSubstitutions", &Tiled_pattern::color_substitutions_},
};

// Font, alignment, case and height are written separately, as they are converted or come from
// other structures of the layer.
inline constexpr Field<Text_layer> text_fields[] = {
    {"lineGap", &Text_layer::line_gap_},
    {"wordSpacing", &Text_layer::word_spacing_},
    {"letterSpacing", &Text_layer::letter_spacing_},
    {"xOffset", &Text_layer::x_offset_},
    {"yOffset", &Text_layer::y_offset_},
    {"angle", &Text_layer::angle_},
    {"text", &Text_layer::text_},
};

} // namespace Vorl_runtimecore::Cim_rasterizer
