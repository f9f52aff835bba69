#pragma once

#include "core/geometry/base/operator.h"
#include "core/geometry/geodesic/geodetic_curve.h"
#include "core/geometry/model/point_3d.h"
#include "core/geometry/references/projection_transformation.h"

namespace Vorl_runtimecore::Geometry {

// Moves geometries from one spatial reference to another, and z to its unit where both state one.
//
// What either system cannot show is cut away, so a result may be empty; so is that of a polygon
// which is or becomes thinner than a few tolerances. Paths are cut where they cross the edge of the
// output's world, rings around a pole are closed over it, and curves become lines. Straight
// segments stay straight: densify long ones first. Outer rings stay clockwise, also on a mirrored
// map, and the infinite sides of an envelope stand for the edges of the world.
//
// Throws the invalid-argument error for null arguments and for a transformation with one local side
// that is no identity, the internal error for a lone segment, and the IO error when the grid file
// of a datum shift is missing.
class Operator_project : public Operator_interface<Operator_project, Operator_type::project> {
public:
    using Operator_interface::Operator_interface;

    // For an identity, and for an empty geometry, the result is the input itself.
    virtual std::shared_ptr<Geometry_cursor>
    execute(std::shared_ptr<Geometry_cursor> input,
            const std::shared_ptr<Projection_transformation>& transformation,
            Progress_tracker* tracker) const = 0;
    virtual std::shared_ptr<Geometry>
    execute(const std::shared_ptr<Geometry>& geometry,
            const std::shared_ptr<Projection_transformation>& transformation,
            Progress_tracker* tracker) const = 0;

    // Writes the points that survive to the front of `output`, which may be `input`, and returns
    // their number. To pair points with their results, use
    // `Projection_utils::transform_points_in_place`. Local systems scale z like x and y.
    virtual std::size_t transform(const std::shared_ptr<Projection_transformation>& transformation,
                                  const Point_2D* input, std::size_t count,
                                  Point_2D* output) const = 0;
    virtual std::size_t transform(const std::shared_ptr<Projection_transformation>& transformation,
                                  const Point_3D* input, std::size_t count,
                                  Point_3D* output) const = 0;

    // Brings a geometry into the pannable extent: cuts off what lies beyond the poles, cuts paths
    // at the edges of the world and moves the pieces by whole worlds. Envelopes become polygons and
    // segments polylines. Throws the invalid-argument error unless the reference is pannable.
    virtual std::shared_ptr<Geometry>
    fold_into_360_range(const std::shared_ptr<Geometry>& geometry,
                        const std::shared_ptr<Spatial_reference>& reference) const = 0;

    // The same, with each cut where the `curve` between a segment's ends meets the edge.
    virtual std::shared_ptr<Geometry>
    fold_into_360_range_geodetic(const std::shared_ptr<Geometry>& geometry,
                                 const std::shared_ptr<Spatial_reference>& reference,
                                 Geodetic_curve::Type curve) const = 0;

    // The opposite of folding: moves vertices by whole worlds, so that no path jumps by more than
    // half a world and each starts near `center_x`, or for NaN near the first path. Leaves alone
    // the geometries of a reference that is not pannable.
    virtual std::shared_ptr<Geometry>
    normalize_geometry(const std::shared_ptr<Geometry>& geometry,
                       const std::shared_ptr<Spatial_reference>& reference,
                       double center_x) const = 0;
};

class Operator_project_local final : public Operator_project {
public:
    using Operator_project::Operator_project;

    std::shared_ptr<Geometry_cursor>
    execute(std::shared_ptr<Geometry_cursor> input,
            const std::shared_ptr<Projection_transformation>& transformation,
            Progress_tracker* tracker) const override;
    std::shared_ptr<Geometry>
    execute(const std::shared_ptr<Geometry>& geometry,
            const std::shared_ptr<Projection_transformation>& transformation,
            Progress_tracker* tracker) const override;
    std::size_t transform(const std::shared_ptr<Projection_transformation>& transformation,
                          const Point_2D* input, std::size_t count,
                          Point_2D* output) const override;
    std::size_t transform(const std::shared_ptr<Projection_transformation>& transformation,
                          const Point_3D* input, std::size_t count,
                          Point_3D* output) const override;
    std::shared_ptr<Geometry>
    fold_into_360_range(const std::shared_ptr<Geometry>& geometry,
                        const std::shared_ptr<Spatial_reference>& reference) const override;
    std::shared_ptr<Geometry>
    fold_into_360_range_geodetic(const std::shared_ptr<Geometry>& geometry,
                                 const std::shared_ptr<Spatial_reference>& reference,
                                 Geodetic_curve::Type curve) const override;
    std::shared_ptr<Geometry>
    normalize_geometry(const std::shared_ptr<Geometry>& geometry,
                       const std::shared_ptr<Spatial_reference>& reference,
                       double center_x) const override;
};

} // namespace Vorl_runtimecore::Geometry
