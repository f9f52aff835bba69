#pragma once

// Areas on the spheroid, in square metres: 0 for points and lines. Polygons are simplified first.
// A null or local reference throws the invalid-argument error.

#include "core/geometry/base/operator.h"
#include "core/geometry/geodesic/geodetic_curve.h"

namespace Vorl_runtimecore::Geometry {

// Each edge is the curve between its ends. Which way around the world it takes is that of
// `Projection_utils::by_short_way`. A geographic ring that does not close so encloses a pole,
// unless its edges are loxodromes. An envelope is as wide as the map shows it.
class Operator_geodetic_area
    : public Operator_interface<Operator_geodetic_area, Operator_type::geodetic_area> {
public:
    using Operator_interface::Operator_interface;

    virtual double execute(const Geometry& geometry,
                           const std::shared_ptr<Spatial_reference>& reference,
                           Geodetic_curve::Type curve, Progress_tracker* tracker) const = 0;
};

class Operator_geodetic_area_local final : public Operator_geodetic_area {
public:
    using Operator_geodetic_area::Operator_geodetic_area;

    double execute(const Geometry& geometry, const std::shared_ptr<Spatial_reference>& reference,
                   Geodetic_curve::Type curve, Progress_tracker* tracker) const override;
};

// Each edge runs as the map shows it.
class Operator_shape_preserving_area
    : public Operator_interface<Operator_shape_preserving_area,
                                Operator_type::shape_preserving_area> {
public:
    using Operator_interface::Operator_interface;

    virtual double execute(const Geometry& geometry,
                           const std::shared_ptr<Spatial_reference>& reference,
                           Progress_tracker* tracker) const = 0;
};

class Operator_shape_preserving_area_local final : public Operator_shape_preserving_area {
public:
    using Operator_shape_preserving_area::Operator_shape_preserving_area;

    double execute(const Geometry& geometry, const std::shared_ptr<Spatial_reference>& reference,
                   Progress_tracker* tracker) const override;
};

} // namespace Vorl_runtimecore::Geometry
