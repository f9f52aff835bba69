#pragma once

// A geometry conversion type is the rule by which the control points of a tactical graphic become
// the geometry that it is drawn on, and back.

#include <map>
#include <optional>
#include <string_view>

namespace Vorl_runtimecore::Cim_rule_engine_plugin {

inline constexpr std::string_view c_MIL2525C = "mil2525c";
inline constexpr std::string_view c_APP6B = "app6b";

inline constexpr std::string_view c_gct_point = "GCT_Point";
inline constexpr std::string_view c_gct_polyline = "GCT_Polyline";
inline constexpr std::string_view c_gct_polygon = "GCT_Polygon";
inline constexpr std::string_view c_gct_indeterminate = "GCT_Indeterminate";
inline constexpr std::string_view c_gct_arrow = "GCT_Arrow";
inline constexpr std::string_view c_gct_arrow_with_offset = "GCT_ArrowWithOffset";
inline constexpr std::string_view c_gct_arrow_with_tail = "GCT_ArrowWithTail";
inline constexpr std::string_view c_gct_circle = "GCT_Circle";
inline constexpr std::string_view c_gct_circular = "GCT_Circular";
inline constexpr std::string_view c_gct_freehand_arrow = "GCT_FreehandArrow";
inline constexpr std::string_view c_gct_freehand_line = "GCT_FreehandLine";
inline constexpr std::string_view c_gct_freehand_reverse_arrow = "GCT_FreehandReverseArrow";
inline constexpr std::string_view c_gct_freehand_u = "GCT_FreehandU";
inline constexpr std::string_view c_gct_hook = "GCT_Hook";
inline constexpr std::string_view c_gct_horns = "GCT_Horns";
inline constexpr std::string_view c_gct_open_triangle = "GCT_OpenTriangle";
inline constexpr std::string_view c_gct_parallel_lines = "GCT_ParallelLines";
inline constexpr std::string_view c_gct_parallel_lines_mid_line = "GCT_ParallelLinesMidline";
inline constexpr std::string_view c_gct_parallel_lines_with_ticks = "GCT_ParallelLinesWithTicks";
inline constexpr std::string_view c_gct_rectangular = "GCT_Rectangular";
inline constexpr std::string_view c_gct_rectangular_1_pt = "GCT_Rectangular1Pt";
inline constexpr std::string_view c_gct_t = "GCT_T";
inline constexpr std::string_view c_gct_triple_arrow = "GCT_TripleArrow";
inline constexpr std::string_view c_gct_two_line = "GCT_TwoLine";
inline constexpr std::string_view c_gct_two_line_3_or_4_pt = "GCT_TwoLine3Or4Pt";
inline constexpr std::string_view c_gct_u_or_t_shape = "GCT_UOrTShape";

// The number that a derived geometry carries, by which symbols choose their effects.
std::optional<int> gct_number(std::string_view type);

// These tables give the types of one standard's graphics by characters 3 to 10 of their codes. A
// graphic that is not listed is a plain line or area.
struct Gct_tables {
    using Table = std::map<std::string_view, std::string_view>;

    // Empty for an unknown standard.
    static const Gct_tables& of(std::string_view standard);

    std::string_view line_type(std::string_view sic) const;
    std::string_view area_type(std::string_view sic) const;

    Table line_gct_table;
    Table area_gct_table;
    bool lists_only_present = false; // then another status has the type of the present graphic
};

} // namespace Vorl_runtimecore::Cim_rule_engine_plugin
