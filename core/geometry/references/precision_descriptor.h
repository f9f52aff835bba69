#pragma once

#include "core/geometry/model/envelope_2d.h"
#include "core/geometry/model/vertex_description.h"

namespace Vorl_runtimecore::Geometry {

// The integer grids on which x and y, z and m are stored, and the tolerances they are compared
// with. A `false_` value is the origin of a grid, a scale its cells per unit.
struct Spatial_reference_precision_descriptor {
    enum Precision : int {
        integer_32 = 0,     // up to 2^31 - 3 cells above the origin
        integer_53 = 1,     // up to 2^53 - 2
        floating_point = 2, // no grid
    };

    double false_x = 0;
    double false_y = 0;
    double xy_scale = 1;
    double false_z = 0;
    double z_scale = 1;
    double false_m = 0;
    double m_scale = 1;
    double xy_tolerance = 100 * double_epsilon;
    double z_tolerance = 100 * double_epsilon;
    double m_tolerance = 100 * double_epsilon;
    Precision precision = floating_point;

    static constexpr double get_limit_float() { return std::numeric_limits<double>::max(); }

    // The largest cell number of the grid.
    double get_grid_maximum() const {
        return precision == integer_32 ? 2147483645.0 : 9007199254740990.0;
    }

    void set_grid_params(double x, double y, double scale) {
        false_x = x;
        false_y = y;
        xy_scale = scale;
    }
    void set_z_params(double origin, double scale) {
        false_z = origin;
        z_scale = scale;
    }
    void set_m_params(double origin, double scale) {
        false_m = origin;
        m_scale = scale;
    }
    void set_precision(Precision value) { precision = value; }

    // Throws the invalid-argument error for attributes other than position, z and m.
    void set_tolerance(Semantics semantics, double value);

    // The stored tolerance, but at least ten cells of the grid; 0 for other attributes.
    double get_tolerance(Semantics semantics) const;

    // The coordinates that the grid can hold. Throws the internal error for an unknown precision.
    Envelope_2D get_xy_grid_range() const;

    // Exact; a descriptor with a NaN equals none.
    bool operator==(const Spatial_reference_precision_descriptor&) const = default;
    bool equals(const Spatial_reference_precision_descriptor& other) const {
        return *this == other;
    }

    // No grid, and an xy tolerance no smaller than rounding within `extent` demands.
    void initialize_2D(const Envelope_2D& extent, double tolerance);

    // Lowers `xy_scale` where rounding would carry the far end of the grid beyond its last cell.
    void snap_precision_();
};

} // namespace Vorl_runtimecore::Geometry
