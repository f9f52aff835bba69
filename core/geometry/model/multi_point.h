#pragma once

#include "core/geometry/model/multi_point_impl.h"
#include "core/geometry/model/multi_vertex_geometry.h"

namespace Vorl_runtimecore::Geometry {

// A set of points. It gains the attributes of what is added; those that a new point does not bring
// have their defaults. Empty points and bad ranges throw the invalid-argument error.
class Multi_point final : public Multi_vertex_geometry {
public:
    Multi_point() : Multi_point(nullptr) {}
    explicit Multi_point(const Vertex_description* description)
        : Multi_vertex_geometry(std::make_unique<Multi_point_impl>(description)) {}
    Multi_point(const Point_2D* points, std::int64_t count)
        : Multi_vertex_geometry(std::make_unique<Multi_point_impl>(points, count)) {}

    void add(Point_2D point) { get_impl_()->add(point); }
    void add(double x, double y) { get_impl_()->add(x, y); }
    void add(const Point_3D& point) { get_impl_()->add(point); }
    void add(double x, double y, double z) { get_impl_()->add(x, y, z); }
    void add(const Point& point) { get_impl_()->add(point); }

    // Append [first, end) of a geometry's vertices or of an array of `count` points; a negative end
    // means all the rest.
    void add(const Multi_vertex_geometry& source, std::int64_t first, std::int64_t end) {
        get_impl_()->add(*source.get_impl_(), first, end);
    }
    void add_points(const Point_2D* points, std::int64_t count, std::int64_t first = 0,
                    std::int64_t end = -1) {
        get_impl_()->add_points(points, count, first, end);
    }
    void add_points(const Point_3D* points, std::int64_t count, std::int64_t first = 0,
                    std::int64_t end = -1) {
        get_impl_()->add_points(points, count, first, end);
    }

    // A negative index appends.
    void insert_point(std::int64_t index, Point_2D point) {
        get_impl_()->insert_point(index, point);
    }
    void insert_point(std::int64_t index, const Point& point) {
        get_impl_()->insert_point(index, point);
    }
    void remove_point(std::int64_t index) { get_impl_()->remove_point(index); }

    Geometry_type get_geometry_type() const override { return GEOMETRY_MULTI_POINT; }
    Multi_point_impl* get_impl_() override { return static_cast<Multi_point_impl*>(impl_.get()); }
    const Multi_point_impl* get_impl_() const override {
        return static_cast<const Multi_point_impl*>(impl_.get());
    }
};

} // namespace Vorl_runtimecore::Geometry
