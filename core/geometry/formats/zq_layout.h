#pragma once

// What the reader and the writer of compressed shapes agree on.

#include "core/geometry/references/precision_descriptor.h"

#include <compare>

namespace Vorl_runtimecore::Geometry::ZQ {

inline constexpr std::uint8_t signature = 0x64;
inline constexpr int min_items_for_bounds = 11;

// Type codes; z adds 2 and m adds 1.
enum Type_code : int {
    point_code = 4,
    multi_point_code = 8,
    old_polyline_code = 12,
    old_polygon_code = 16,
    polyline_code = 20,
    polygon_code = 24,
    end_of_codes = 28,
};

enum Kind : int {
    point_kind = 1,
    old_line_kind = 2,
    line_kind = 4,
    area_kind = 8,
    multi_bit = 0x40
};
enum Flags : int { z_flag = 1, m_flag = 2, curves_flag = 8 };

// As z or m it is NaN, and between two paths the separator of m. As x it marks no position.
inline constexpr std::int64_t reserved_cell = -1;

// In place of all z or all m values.
inline constexpr std::uint8_t no_values = 0x42;

// Sums and differences of cells wrap round, so that any two have a difference.
constexpr std::int64_t add(std::int64_t a, std::int64_t b) {
    return static_cast<std::int64_t>(std::uint64_t(a) + std::uint64_t(b));
}
constexpr std::int64_t subtract(std::int64_t a, std::int64_t b) {
    return static_cast<std::int64_t>(std::uint64_t(a) - std::uint64_t(b));
}

struct Int_point {
    std::int64_t x = 0;
    std::int64_t y = 0;

    auto operator<=>(const Int_point&) const = default;
};

inline constexpr Int_point separator{reserved_cell, 0};
inline constexpr Int_point NaN_point{reserved_cell, reserved_cell};

struct Axis {
    double origin;
    double scale;

    // Stored files depend on the last bit: this must stay a division.
    double value(std::int64_t cell) const { return static_cast<double>(cell) / scale + origin; }

    // Ready to be cut toward zero, which then rounds halves away from it.
    double unrounded_cell(double value) const {
        const double cells = (value - origin) * scale;
        return cells + std::copysign(0.5, cells);
    }
};

struct Grid {
    explicit Grid(const Spatial_reference_precision_descriptor& grid)
        : x{grid.false_x, grid.xy_scale}, y{grid.false_y, grid.xy_scale},
          z{grid.false_z, grid.z_scale}, m{grid.false_m, grid.m_scale} {}

    std::int64_t z_separator() const {
        return convert_value<std::int64_t>(z.unrounded_cell(-100000));
    }

    Axis x, y, z, m;
};

} // namespace Vorl_runtimecore::Geometry::ZQ
