#pragma once

#include "core/geometry/base/operator.h"

#include <vector>

namespace Vorl_runtimecore::Geometry {

// A place on a geometry that is near a query point; empty by default.
class Proximity_2D_result {
public:
    Proximity_2D_result() = default;
    Proximity_2D_result(Point_2D coordinate, std::int64_t vertex_index, double distance)
        : coordinate_(coordinate), vertex_index_(vertex_index), distance_(distance) {}

    bool is_empty() const { return vertex_index_ < 0; }
    Point_2D get_coordinate() const { return coordinate_; }

    // The vertex, or the one that starts the coordinate's segment; 0 inside a polygon.
    std::int64_t get_vertex_index() const { return vertex_index_; }
    double get_distance() const { return distance_; }

    // Whether the query point lies to the right of the path; false unless that was asked for.
    bool is_right_side() const { return right_side_; }
    void set_right_side(bool right) { right_side_ = right; }

private:
    Point_2D coordinate_{quiet_nan, quiet_nan};
    std::int64_t vertex_index_ = -1;
    double distance_ = quiet_nan;
    bool right_side_ = false;
};

// What of a point, multipoint, polyline or polygon is nearest to a point, in the plane. An empty
// geometry has nothing. Other kinds throw the not-implemented error, a NaN query point the
// invalid-argument error.
class Operator_proximity_2D
    : public Operator_interface<Operator_proximity_2D, Operator_type::proximity_2D> {
public:
    using Operator_interface::Operator_interface;

    // On the first of equally near segments; empty for paths without any. With
    // `test_polygon_interior`, a point in a polygon is itself the nearest, and on the right side.
    virtual Proximity_2D_result get_nearest_coordinate(const Geometry& geometry, Point_2D point,
                                                       bool test_polygon_interior,
                                                       bool calculate_side) const = 0;

    // The first of equally near ones.
    virtual Proximity_2D_result get_nearest_vertex(const Geometry& geometry,
                                                   Point_2D point) const = 0;

    // The nearest of those within the radius, nearest first. A count of 0 throws the
    // invalid-argument error.
    virtual std::vector<Proximity_2D_result>
    get_nearest_vertices(const Geometry& geometry, Point_2D point, double search_radius,
                         std::uint32_t max_count) const = 0;
};

class Operator_proximity_2D_local final : public Operator_proximity_2D {
public:
    using Operator_proximity_2D::Operator_proximity_2D;

    Proximity_2D_result get_nearest_coordinate(const Geometry& geometry, Point_2D point,
                                               bool test_polygon_interior,
                                               bool calculate_side) const override;
    Proximity_2D_result get_nearest_vertex(const Geometry& geometry, Point_2D point) const override;
    std::vector<Proximity_2D_result> get_nearest_vertices(const Geometry& geometry, Point_2D point,
                                                          double search_radius,
                                                          std::uint32_t max_count) const override;
};

} // namespace Vorl_runtimecore::Geometry
