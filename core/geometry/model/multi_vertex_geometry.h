#pragma once

#include "core/geometry/model/multi_vertex_geometry_impl.h"

namespace Vorl_runtimecore::Geometry {

// A geometry with any number of vertices: a multipoint, polyline or polygon. It owns one storage
// object and forwards to it. One that was moved from may only be assigned to or destroyed.
//
// A vertex index or ordinate that does not exist throws the out-of-range error. Arrays handed to a
// geometry must not lie in its own storage.
class Multi_vertex_geometry : public Geometry {
public:
    std::int64_t get_point_count() const { return impl_->get_point_count(); }
    void reserve(std::int64_t point_count) { impl_->reserve(point_count); }

    // All positions, valid until the geometry changes: the fast way to read.
    std::span<const Point_2D> get_points() const { return impl_->get_points(); }

    Point_2D get_xy(std::int64_t vertex) const {
        if (vertex < 0 || vertex >= get_point_count()) [[unlikely]]
            throw_out_of_range_exception();
        return impl_->get_xy(vertex);
    }
    void set_xy(std::int64_t vertex, Point_2D point) { impl_->set_xy(vertex, point); }
    void set_xy(std::int64_t vertex, double x, double y) { impl_->set_xy(vertex, x, y); }

    // Reading an absent attribute gives its default; writing adds it.
    Point_3D get_xyz(std::int64_t vertex) const { return impl_->get_xyz(vertex); }
    void set_xyz(std::int64_t vertex, const Point_3D& point) { impl_->set_xyz(vertex, point); }
    double get_attribute_as_dbl(Semantics semantics, std::int64_t vertex, int ordinate) const {
        return impl_->get_attribute_as_dbl(semantics, vertex, ordinate);
    }
    int get_attribute_as_int(Semantics semantics, std::int64_t vertex, int ordinate) const {
        return impl_->get_attribute_as_int(semantics, vertex, ordinate);
    }
    void set_attribute(Semantics semantics, std::int64_t vertex, int ordinate, double value) {
        impl_->set_attribute(semantics, vertex, ordinate, value);
    }

    // The point also gets this description.
    void get_point_by_val(std::int64_t vertex, Point& point) const {
        impl_->get_point_by_val(vertex, point);
    }

    // Attributes that the point lacks keep their values. Throws the invalid-argument error for an
    // empty point.
    void set_point_by_val(std::int64_t vertex, const Point& point) {
        impl_->set_point_by_val(vertex, point);
    }

    // Copies at most `capacity` vertices of [start, end), a negative end meaning all, and returns
    // the index behind the last one. Throws the invalid-argument error for a bad start.
    std::int64_t query_coordinates(Point_2D* out, std::int64_t capacity, std::int64_t start = 0,
                                   std::int64_t end = -1) const {
        return impl_->query_coordinates(out, capacity, start, end);
    }
    std::int64_t query_coordinates(Point_3D* out, std::int64_t capacity, std::int64_t start = 0,
                                   std::int64_t end = -1) const {
        return impl_->query_coordinates(out, capacity, start, end);
    }
    std::vector<Point_2D> get_coordinates_2D() const;
    std::vector<Point_3D> get_coordinates_3D() const;

    // The stream itself, which may be longer than the vertices need. Call `notify_modified` after
    // writing into it. Throws the empty-geometry error, or the invalid-argument error for an absent
    // attribute.
    std::shared_ptr<Attribute_stream_base> get_attribute_stream_ref(Semantics semantics) {
        return impl_->get_attribute_stream_ref(semantics);
    }
    std::shared_ptr<const Attribute_stream_base>
    get_attribute_stream_ref(Semantics semantics) const {
        return impl_->get_attribute_stream_ref(semantics);
    }
    void notify_modified() {
        impl_->notify_modified(Multi_vertex_geometry_impl::coordinates_changed);
    }

    const Vertex_description* get_description() const final { return impl_->get_description(); }
    void assign_vertex_description(const Vertex_description* description) final {
        impl_->assign_vertex_description(description);
    }
    Envelope_1D query_interval(Semantics semantics, int ordinate) const final {
        return impl_->query_interval(semantics, ordinate);
    }
    void query_envelope(Envelope& envelope) const final { impl_->query_envelope(envelope); }
    void query_envelope(Envelope_2D& box) const final { impl_->query_envelope(box); }
    void query_envelope(Envelope_3D& box) const final { impl_->query_envelope(box); }
    void query_loose_envelope(Envelope_2D& box) const final { impl_->query_loose_envelope(box); }
    void query_loose_envelope(Envelope_3D& box) const final { impl_->query_loose_envelope(box); }
    bool is_empty() const final { return impl_->is_empty(); }
    void set_empty() final { impl_->set_empty(); }
    void apply_transformation(const Transformation_2D& transformation) final {
        impl_->apply_transformation(transformation);
    }

    // Throws the invalid-call error when there are curves.
    void apply_transformation(const Transformation_3D& transformation) final {
        impl_->apply_transformation(transformation);
    }
    double calculate_area_2D() const final { return impl_->calculate_area_2D(); }
    double calculate_length_2D() const final { return impl_->calculate_length_2D(); }
    std::unique_ptr<Geometry> get_boundary() const final { return impl_->get_boundary(); }
    std::int32_t get_hash_code() const final { return impl_->get_hash_code(); }
    void modify_state_flag() final { impl_->modify_state_flag(); }

    std::unique_ptr<Geometry> create_instance() const final;
    void copy_to(Geometry& destination) const final;
    void swap(Geometry& other) final;
    bool equals(const Geometry& other) const final;
    bool equals(const Geometry& other, double tolerance) const final;
    std::int64_t estimate_memory_size() const final;
    std::int32_t get_state_flag() const final;

    Multi_vertex_geometry_impl* get_impl_() override { return impl_.get(); }
    const Multi_vertex_geometry_impl* get_impl_() const override { return impl_.get(); }

protected:
    using Storage = std::unique_ptr<Multi_vertex_geometry_impl>;

    explicit Multi_vertex_geometry(Storage storage) : impl_(std::move(storage)) {}
    Multi_vertex_geometry(const Multi_vertex_geometry& other);
    Multi_vertex_geometry(Multi_vertex_geometry&& other) noexcept;
    Multi_vertex_geometry& operator=(const Multi_vertex_geometry& other);
    Multi_vertex_geometry& operator=(Multi_vertex_geometry&& other) noexcept;

    Storage impl_;

private:
    Storage exchange_storage_(Storage storage) noexcept;
    bool is_same_kind_(const Geometry& other) const;

    // Added to the storage's state flag, so that ours counts on when the storage is exchanged.
    std::uint32_t state_offset_ = 0;
};

} // namespace Vorl_runtimecore::Geometry
