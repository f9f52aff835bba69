/*
 * Gives the rasterizer's code short names for geometry types, enums with fixed 32-bit storage, an
 * angle conversion and a copy helper that accepts null. The classes are only declared, so whoever
 * calls their members, or `clone_of` on them, must include their own headers.
 */
#pragma once

#include "core/cim_rasterizer/model/color.h"
#include "core/geometry/model/transformation_2d.h"

#include <memory>
#include <numbers>

namespace Vorl_runtimecore::Geometry {
class Geometry;
class Geometry_cursor;
class Multi_path;
class Polyline;
} // namespace Vorl_runtimecore::Geometry

namespace Vorl_runtimecore::HAL {
class Image_ARGB_32;
}

namespace Vorl_runtimecore::Cim_rasterizer {

using Geometry::Envelope_2D;
using Geometry::Geometry_cursor;
using Geometry::Multi_path;
using Geometry::Point_2D;
using Geometry::Transformation_2D;
using Geometry_ptr = std::shared_ptr<Geometry::Geometry>;

class Marker;
class Marker_placement;
class Pattern;
class Symbol;

// A file may hold any number for these, also one that has no name here.
enum class Cap_type : std::int32_t { butt, round, square, hollow_butt, hollow_flat };
enum class Join_type : std::int32_t { miter, round, bevel };
enum class Text_direction : std::int32_t { left_to_right, right_to_left };
// With `unset` at -1, `left` is 0 and `justify` is 3.
enum class Text_horizontal_alignment : std::int32_t { unset = -1, left, center, right, justify };
enum class Text_vertical_alignment : std::int32_t { unset = -1, top, center, baseline, bottom };

constexpr double to_radians(double degrees) {
    return degrees * (std::numbers::pi / 180);
}

// A deep copy; null stays null.
template <class T>
std::shared_ptr<T> clone_of(const std::shared_ptr<T>& source) {
    if (!source)
        return nullptr;
    // The inner shared_ptr takes its type from the smart pointer that `clone` returns. The cast
    // back to T is not checked, so `clone` must return an object that is a T.
    return std::static_pointer_cast<T>(std::shared_ptr(source->clone()));
}

} // namespace Vorl_runtimecore::Cim_rasterizer
