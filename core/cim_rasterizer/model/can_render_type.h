#pragma once

#include "core/cim_rasterizer/model/symbol.h"
#include "core/geometry/model/geometry.h"

namespace Vorl_runtimecore::Cim_rasterizer {

// Whether all of it draws something on a point, a polyline or a polygon. A null marker placement
// takes anything, a null text placement only points.
bool can_render_type(const std::shared_ptr<Symbol>& symbol, Geometry::Geometry_type type);
bool can_render_type(const std::shared_ptr<Symbol_layer>& layer, Geometry::Geometry_type type);
bool can_render_type(const std::shared_ptr<Marker_placement>& placement,
                     Geometry::Geometry_type type);
bool can_render_type(const std::shared_ptr<Text_placement>& placement,
                     Geometry::Geometry_type type);

// The type that the effect makes of this one; GEOMETRY_UNKNOWN if it cannot take it.
Geometry::Geometry_type can_render_type(const std::shared_ptr<Geometric_effect>& effect,
                                        Geometry::Geometry_type type);

} // namespace Vorl_runtimecore::Cim_rasterizer
