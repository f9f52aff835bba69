#pragma once

// Control points as messages write them: "x0,y0;x1,y1".

#include "core/geometry/model/point_2d.h"

#include <charconv>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace Vorl_runtimecore::Cim_rule_engine {

// Commas and semicolons are interchangeable, and a run of them counts as one. What does not begin
// with a number reads as 0; a last number without a partner is dropped. A text with a coordinate
// that is not finite gives no points.
std::vector<Geometry::Point_2D> control_points_string_to_points(std::string_view text);

std::string control_points_to_string(std::span<const Geometry::Point_2D> points,
                                     std::chars_format format, int precision);

} // namespace Vorl_runtimecore::Cim_rule_engine
