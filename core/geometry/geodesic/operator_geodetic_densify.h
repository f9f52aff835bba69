#pragma once

// The operators take limits in metres, turn envelopes into polygons and segments into polylines,
// return points and empty geometries themselves, and cut off what lies outside the reference's
// world. A segment gets the same vertices in either direction, with interpolated attributes.
//
// They throw the invalid-argument error for a null or local reference, without a positive limit,
// and for limits that ask for more than `Operator_densify::max_vertex_count` vertices.

#include "core/geometry/base/operator.h"
#include "core/geometry/geodesic/geodetic_curve.h"

namespace Vorl_runtimecore::Geometry {

// Replaces each segment by points of the geodetic curve between its ends, which takes the short way
// around the world. The result is cut where it crosses the edge of the world.
class Operator_geodetic_densify_by_length
    : public Operator_interface<Operator_geodetic_densify_by_length,
                                Operator_type::geodetic_densify_by_length> {
public:
    using Operator_interface::Operator_interface;

    virtual std::shared_ptr<Geometry_cursor>
    execute(std::shared_ptr<Geometry_cursor> input, double max_segment_length,
            const std::shared_ptr<Spatial_reference>& reference, Geodetic_curve::Type curve,
            Progress_tracker* tracker) const = 0;
    std::shared_ptr<Geometry> execute(const std::shared_ptr<Geometry>& geometry,
                                      double max_segment_length,
                                      const std::shared_ptr<Spatial_reference>& reference,
                                      Geodetic_curve::Type curve, Progress_tracker* tracker) const;
};

class Operator_geodetic_densify_by_length_local final : public Operator_geodetic_densify_by_length {
public:
    using Operator_geodetic_densify_by_length::execute;
    using Operator_geodetic_densify_by_length::Operator_geodetic_densify_by_length;

    std::shared_ptr<Geometry_cursor> execute(std::shared_ptr<Geometry_cursor> input,
                                             double max_segment_length,
                                             const std::shared_ptr<Spatial_reference>& reference,
                                             Geodetic_curve::Type curve,
                                             Progress_tracker* tracker) const override;
};

// Puts vertices on the segments as the map shows them, until the great ellipses between them are
// short enough and close enough to those. A positive `reserved` throws the not-implemented error.
class Operator_shape_preserving_densify
    : public Operator_interface<Operator_shape_preserving_densify,
                                Operator_type::shape_preserving_densify> {
public:
    using Operator_interface::Operator_interface;

    virtual std::shared_ptr<Geometry_cursor>
    execute(std::shared_ptr<Geometry_cursor> input,
            const std::shared_ptr<Spatial_reference>& reference, double max_segment_length,
            double max_deviation, double reserved, Progress_tracker* tracker) const = 0;
    std::shared_ptr<Geometry> execute(const std::shared_ptr<Geometry>& geometry,
                                      const std::shared_ptr<Spatial_reference>& reference,
                                      double max_segment_length, double max_deviation,
                                      double reserved, Progress_tracker* tracker) const;
};

class Operator_shape_preserving_densify_local final : public Operator_shape_preserving_densify {
public:
    using Operator_shape_preserving_densify::execute;
    using Operator_shape_preserving_densify::Operator_shape_preserving_densify;

    std::shared_ptr<Geometry_cursor> execute(std::shared_ptr<Geometry_cursor> input,
                                             const std::shared_ptr<Spatial_reference>& reference,
                                             double max_segment_length, double max_deviation,
                                             double reserved,
                                             Progress_tracker* tracker) const override;
};

} // namespace Vorl_runtimecore::Geometry
