#pragma once

#include "core/cim_rasterizer/effects/cursors.h"

namespace Vorl_runtimecore::Cim_rasterizer {

using Geometric_effect_operator = std::shared_ptr<Geometry_cursor>(const Operator_input&);
using Marker_placement_operator = std::shared_ptr<Transformation_cursor>(const Operator_input&);
using Text_placement_operator = std::vector<Text_transformation_cursor::Label>(
    const Geometry::Geometry& geometry, const Property_set& properties,
    const Envelope_2D& symbol_envelope);

// The operators that `execute` of an effect or a placement chooses from by its type. They keep no
// state, and any thread may call them.
namespace Carto_operator {

Geometric_effect_operator add_control_points, arrow, cut_curve, dash, jog, offset_curve, reverse,
    rotate, tapered_polygon, wave;

Marker_placement_operator along_line, at_extremities, decorations, inside_polygon, on_line,
    on_point, on_vertices, polygon_center;

// Not for empty geometries.
Text_placement_operator text_on_point, text_on_line, text_on_area;

} // namespace Carto_operator

} // namespace Vorl_runtimecore::Cim_rasterizer
