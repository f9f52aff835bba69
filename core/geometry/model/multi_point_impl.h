/*
 * Keeps a multipoint's vertices in the attribute streams of its base class and adds what is
 * specific to separate points. The overloads of add come down to three routes: appending one
 * position, adding an array or range, and inserting a Point at an index. Area and length are zero
 * and the boundary is null, as separate points neither enclose nor span anything.
 */
#pragma once

#include "core/geometry/model/multi_vertex_geometry_impl.h"

namespace Vorl_runtimecore::Geometry {

// The storage of a `Multi_point`, which describes the operations.
class Multi_point_impl final : public Multi_vertex_geometry_impl {
public:
    explicit Multi_point_impl(const Vertex_description* description = nullptr)
        : Multi_vertex_geometry_impl(description) {}
    // Delegating first gives the base the default 2D description; the end of -1 then takes in all
    // `count` points.
    Multi_point_impl(const Point_2D* points, std::int64_t count) : Multi_point_impl() {
        add_points(points, count, 0, -1);
    }

    void add(Point_2D point) { append_vertex_(point); }
    void add(double x, double y) { append_vertex_({x, y}); }
    // A single 3D point is passed as a range of one, so that Z is added to the description before
    // the point is stored.
    void add(const Point_3D& point) { add_points(&point, 1, 0, 1); }
    void add(double x, double y, double z) { add(Point_3D{x, y, z}); }
    void add(const Point& point) { insert_point(-1, point); }
    void add(const Multi_vertex_geometry_impl& source, std::int64_t first, std::int64_t end);
    void add_points(const Point_2D* points, std::int64_t count, std::int64_t first,
                    std::int64_t end);
    void add_points(const Point_3D* points, std::int64_t count, std::int64_t first,
                    std::int64_t end);
    void insert_point(std::int64_t index, Point_2D point);
    void insert_point(std::int64_t index, const Point& point);
    void remove_point(std::int64_t index);

    // New points have default values.
    void resize(std::int64_t count) { resize_impl_(count); }

    // Reserves in coarse steps, for callers that do so again and again.
    void reserve_rounded(std::int64_t count);

    Geometry_type get_geometry_type() const override { return GEOMETRY_MULTI_POINT; }
    void apply_transformation(const Transformation_2D& transformation) override;
    void apply_transformation(const Transformation_3D& transformation) override;
    std::unique_ptr<Geometry> create_instance() const override;
    double calculate_area_2D() const override { return 0; }
    double calculate_length_2D() const override { return 0; }
    std::unique_ptr<Geometry> get_boundary() const override { return nullptr; }

private:
    // XORed into the hash that the base class computes from the description and the vertices.
    std::int32_t get_hash_code_impl_() const override { return 534326; }
    std::int64_t insertion_index_(std::int64_t index) const;
};

} // namespace Vorl_runtimecore::Geometry
