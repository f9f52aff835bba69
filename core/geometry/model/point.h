#pragma once

// An example:
//
//     Point summit(7.658, 45.976, 4478); // x, y, z
//     summit.set_m(12.5);
//     if (!summit.is_empty()) // reading an empty point throws
//         std::cout << summit.get_z() << " metres\n";

#include "core/geometry/model/attribute_values.h"
#include "core/geometry/model/geometry.h"

namespace Vorl_runtimecore::Geometry {

// A single vertex with all its attributes; also how other geometries hand out and take in a vertex.
//
// Empty while x or y is NaN. Reading anything of an empty point throws the empty-geometry error,
// an ordinate that an attribute doesn't have the out-of-range error. An absent attribute reads as
// its default, and writing it adds it.
class Point final : public Geometry {
public:
    Point() = default;

    // Empty. Throws the invalid-argument error for a null description.
    explicit Point(const Vertex_description* description);

    explicit Point(Point_2D xy) { set_xy(xy); }
    Point(double x, double y) { set_xy(x, y); }
    Point(double x, double y, double z) { set_xyz({x, y, z}); }

    Point_2D get_xy() const {
        check_not_empty_();
        return xy_;
    }
    double get_x() const { return get_xy().x; }
    double get_y() const { return get_xy().y; }
    Point_3D get_xyz() const { return {get_x(), get_y(), getZ_impl()}; }
    double get_z() const { return get_xyz().z; }
    double get_m() const { return get_attribute_as_dbl(Semantics::M, 0); }
    int get_ID() const { return get_attribute_as_int(Semantics::ID, 0); }
    double get_attribute_as_dbl(Semantics semantics, int ordinate) const;
    int get_attribute_as_int(Semantics semantics, int ordinate) const {
        return convert_value<int>(get_attribute_as_dbl(semantics, ordinate));
    }

    // The x and y, and the z, of any point, even an empty one.
    Point_2D get_xy_unchecked() const { return xy_; }
    double getZ_impl() const {
        return get_description()->has_attribute(Semantics::Z) ? attributes_.row(0)[0] : 0.0;
    }

    void set_xy(Point_2D xy) {
        state_flag_.touch();
        xy_ = xy;
    }
    void set_xy(double x, double y) { set_xy({x, y}); }
    void set_x(double x) { set_xy(x, xy_.y); }
    void set_y(double y) { set_xy(xy_.x, y); }
    void set_xyz(const Point_3D& xyz);
    void set_z(double z) { set_attribute(Semantics::Z, 0, z); }
    void set_m(double m) { set_attribute(Semantics::M, 0, m); }
    void set_ID(int id) { set_attribute(Semantics::ID, 0, id); }
    void set_attribute(Semantics semantics, int ordinate, double value);
    void set_default_attribute_values();

    // The flattened vertex without x and y, for copying all attributes at once.
    std::span<const double> get_attribute_values() const { return attributes_.row(0); }
    std::span<double> edit_attribute_values() {
        state_flag_.touch();
        return attributes_.row(0);
    }

    // False for an empty point. The tolerance holds for each axis.
    bool is_equal_xy(Point_2D xy) const { return xy_ == xy; }
    bool is_equal_xy(double x, double y) const { return is_equal_xy({x, y}); }
    bool is_equal_xy(Point_2D xy, double tolerance) const {
        return std::abs(xy_.x - xy.x) <= tolerance && std::abs(xy_.y - xy.y) <= tolerance;
    }
    bool is_equal_xy(double x, double y, double tolerance) const {
        return is_equal_xy({x, y}, tolerance);
    }

    Geometry_type get_geometry_type() const override { return GEOMETRY_POINT; }
    const Vertex_description* get_description() const override { return attributes_.description(); }
    void assign_vertex_description(const Vertex_description* description) override;
    Envelope_1D query_interval(Semantics semantics, int ordinate) const override;
    void query_envelope(Envelope& envelope) const override;
    void query_envelope(Envelope_2D& box) const override;
    void query_envelope(Envelope_3D& box) const override;
    bool is_empty() const override { return xy_.is_NAN(); }
    void set_empty() override;
    void apply_transformation(const Transformation_2D& transformation) override;
    void apply_transformation(const Transformation_3D& transformation) override;
    std::unique_ptr<Geometry> create_instance() const override;
    void copy_to(Geometry& destination) const override;
    void swap(Geometry& other) override;
    double calculate_area_2D() const override { return 0; }
    double calculate_length_2D() const override { return 0; }
    std::unique_ptr<Geometry> get_boundary() const override { return nullptr; }
    bool equals(const Geometry& other) const override { return equals(other, 0); }
    bool equals(const Geometry& other, double tolerance) const override;
    std::int32_t get_hash_code() const override;
    std::int64_t estimate_memory_size() const override {
        return sizeof *this + attributes_.heap_size();
    }
    std::int32_t get_state_flag() const override { return state_flag_.read(); }
    void modify_state_flag() override { state_flag_.touch(); }

private:
    void check_not_empty_() const {
        if (is_empty())
            throw_Empty_geometry_exception();
    }

    Point_2D xy_{quiet_nan, quiet_nan};
    Attribute_values<1> attributes_;
    State_flag state_flag_;
};

} // namespace Vorl_runtimecore::Geometry
