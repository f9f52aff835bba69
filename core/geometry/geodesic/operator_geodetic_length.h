#pragma once

// Lengths on the spheroid, in metres. A null or local reference throws the invalid-argument error.

#include "core/geometry/base/operator.h"
#include "core/geometry/geodesic/geodetic_curve.h"

namespace Vorl_runtimecore::Geometry {

// Of a line or of the outline of an area, each segment being the curve between its ends.
class Operator_geodetic_length
    : public Operator_interface<Operator_geodetic_length, Operator_type::geodetic_length> {
public:
    using Operator_interface::Operator_interface;

    virtual double execute(const Geometry& geometry,
                           const std::shared_ptr<Spatial_reference>& reference,
                           Geodetic_curve::Type curve, Progress_tracker* tracker) const = 0;
};

class Operator_geodetic_length_local final : public Operator_geodetic_length {
public:
    using Operator_geodetic_length::Operator_geodetic_length;

    double execute(const Geometry& geometry, const std::shared_ptr<Spatial_reference>& reference,
                   Geodetic_curve::Type curve, Progress_tracker* tracker) const override;
};

// The same with each segment as the map shows it, to about one part in 10^8.
class Operator_shape_preserving_length
    : public Operator_interface<Operator_shape_preserving_length,
                                Operator_type::shape_preserving_length> {
public:
    using Operator_interface::Operator_interface;

    virtual double execute(const Geometry& geometry,
                           const std::shared_ptr<Spatial_reference>& reference,
                           Progress_tracker* tracker) const = 0;
};

class Operator_shape_preserving_length_local final : public Operator_shape_preserving_length {
public:
    using Operator_shape_preserving_length::Operator_shape_preserving_length;

    double execute(const Geometry& geometry, const std::shared_ptr<Spatial_reference>& reference,
                   Progress_tracker* tracker) const override;
};

// The least distance between two points or multipoints; 0 if one is empty, NaN if one is of another
// kind or outside the reference's world. Two of other kinds throw the invalid-argument error.
class Operator_geodetic_distance
    : public Operator_interface<Operator_geodetic_distance, Operator_type::geodetic_distance> {
public:
    using Operator_interface::Operator_interface;

    virtual double execute(const Geometry& first, const Geometry& second,
                           const std::shared_ptr<Spatial_reference>& reference,
                           Geodetic_curve::Type curve, Progress_tracker* tracker) const = 0;
};

class Operator_geodetic_distance_local final : public Operator_geodetic_distance {
public:
    using Operator_geodetic_distance::Operator_geodetic_distance;

    double execute(const Geometry& first, const Geometry& second,
                   const std::shared_ptr<Spatial_reference>& reference, Geodetic_curve::Type curve,
                   Progress_tracker* tracker) const override;
};

} // namespace Vorl_runtimecore::Geometry
