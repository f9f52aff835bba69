#pragma once

// The names that property sets, their settings and enumerated values have in JSON.

#include "core/cim_rasterizer/model/property_set.h"

#include <optional>
#include <span>
#include <string_view>

namespace Vorl_runtimecore::Cim_rasterizer {

struct Property_enum_def {
    std::string_view literal;
    std::int32_t value;
};

// This lists the literals of one enumeration. A value may have several, of which the first is
// written; what the table lacks is read and written as its default.
struct Literal_table {
    std::span<const Property_enum_def> literals;
    std::int32_t default_value;

    std::optional<std::int32_t> find_value(std::string_view literal) const;
    std::int32_t to_value(std::string_view literal) const;
    std::string_view to_literal(std::int32_t value) const;
};

// This describes one setting.
struct Property_def {
    // The three kinds of number differ only in what they measure.
    enum Kind : std::int32_t {
        boolean,
        integer,
        enumeration,
        number,
        distance,
        angle,
        string,
        number_list,
    };

    static constexpr std::int32_t not_kept = -1;

    std::int32_t id;
    std::string_view name;
    Kind type;
    const Literal_table* enum_def = nullptr;
};

// This describes one type of property set. Two names may share a type.
struct Property_set_def {
    Property_set_type type;
    std::string_view name;
    std::span<const Property_def> defs;
};

using Property_set_defs = std::span<const Property_set_def>;

// The first match, or null.
const Property_set_def* find_property_set_def(Property_set_type type, Property_set_defs defs);
const Property_set_def* find_property_set_def(std::string_view name, Property_set_defs defs);
const Property_def* find_property_in_set(std::int32_t index, std::span<const Property_def> defs);
const Property_def* find_property_in_set(std::string_view name, std::span<const Property_def> defs);

extern const Property_set_defs s_CIM_geometric_effects;
extern const Property_set_defs s_CIM_marker_placements;
extern const Property_set_defs s_alignments;
extern const Property_set_defs s_text_placements;

extern const Literal_table s_along_line_endings;
extern const Literal_table s_at_extremities_placement;
extern const Literal_table s_decorations_end_markers_adjustment;
extern const Literal_table s_on_line_relative_to;
extern const Literal_table s_polygon_center_method;
extern const Literal_table s_inside_polygon_grid_type;
extern const Literal_table s_clipping;
extern const Literal_table s_text_horizontal_alignment;
extern const Literal_table s_text_vertical_alignment;
extern const Literal_table s_tp_point_method;
extern const Literal_table s_tp_line_method;
extern const Literal_table s_tp_line_multipart_option;
extern const Literal_table s_tp_line_offset_along_method;
extern const Literal_table s_tp_line_offset_along_unit;
extern const Literal_table s_tp_line_constraint_offset;
extern const Literal_table s_tp_area_method;
extern const Literal_table s_tp_area_preferred_zone;
extern const Literal_table s_tp_area_multipart_option;
extern const Literal_table s_symbol_units;
extern const Literal_table s_dominant_size_axis_3D;
extern const Literal_table s_simple_marker_type;
extern const Literal_table s_caps;
extern const Literal_table s_joins;
extern const Literal_table s_stroke_alignments;
extern const Literal_table s_line_style_3D;
extern const Literal_table s_gradient_pattern_algorithm;
extern const Literal_table s_gradient_pattern_style;
extern const Literal_table s_gradient_pattern_method;
extern const Literal_table s_gradient_pattern_size_units;
extern const Literal_table s_gradient_pattern_type;
extern const Literal_table s_texture_filter;
extern const Literal_table s_tiled_pattern_wrap_mode;
extern const Literal_table s_text_case;
extern const Literal_table s_text_direction;

} // namespace Vorl_runtimecore::Cim_rasterizer
