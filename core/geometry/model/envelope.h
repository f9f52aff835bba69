#pragma once

// An example:
//
//     Envelope area(0, 0, 10, 5);
//     area.merge(Point(12, 7, 300)); // now reaches to 12, 7, and has a range of z
//     area.inflate(1, 1);
//     const double width = area.get_box().get_width(); // 14

#include "core/geometry/model/attribute_values.h"
#include "core/geometry/model/geometry.h"

namespace Vorl_runtimecore::Geometry {

class Point;

// An axis-aligned rectangle as a geometry: a box, and the range of every other attribute.
//
// Reading a range of an empty envelope (`query_interval`, `query_envelope` in 3-D) throws the
// empty-geometry error, an ordinate that an attribute doesn't have the out-of-range error. An
// absent attribute reads as its default, and writing it adds it.
class Envelope final : public Geometry {
public:
    Envelope() = default;

    // All constructors order the ends of the box. A null description throws the invalid-argument
    // error.
    explicit Envelope(const Envelope_2D& box) : box_(box) { box_.normalize(); }
    Envelope(double xmin, double ymin, double xmax, double ymax)
        : Envelope(Envelope_2D{xmin, ymin, xmax, ymax}) {}
    explicit Envelope(const Vertex_description* description, const Envelope_2D& box = {});

    // Around the point, with its attributes.
    Envelope(const Point& center, double width, double height);

    const Envelope_2D& get_box() const { return box_; }

    void set_coords(double xmin, double ymin, double xmax, double ymax) {
        edit_box_().set_coords(xmin, ymin, xmax, ymax);
    }
    void set_envelope(const Envelope_2D& box) {
        set_coords(box.xmin, box.ymin, box.xmax, box.ymax);
    }

    // Adds z.
    void set_envelope(const Envelope_3D& box);

    // Orders `low` and `high`; takes an `interval` as it is.
    void set_interval(Semantics semantics, int ordinate, double low, double high);
    void set_interval(Semantics semantics, int ordinate, const Envelope_1D& interval);

    // One end of a range as it is stored: `end` 0 is the lower, 1 the upper.
    double get_attribute_as_dbl_impl_(int end, Semantics semantics, int ordinate) const;
    void set_attribute_as_dbl_impl_(int end, Semantics semantics, int ordinate, double value);

    // Corners count clockwise from the lower left. Throws the invalid-argument error when empty.
    void query_coordinates(Point_2D corners[4]) const;
    void query_corner(int index, Point_2D& corner) const { corner = box_.query_corner(index); }

    // Corners 0 and 2 get the lower ends of the attributes, 1 and 3 the upper ones. Throws the
    // out-of-range error for any other index.
    void query_corner_by_val(int index, Point& corner) const;

    // The middle of the box and of every range; empty for an empty envelope.
    void get_center(Point& center) const;

    // In x and y, the boundary included; false when either is empty.
    bool contains(const Point& point) const;
    bool contains(double x, double y) const { return box_.contains(x, y); }
    bool contains(Point_2D point) const { return box_.contains(point); }
    bool contains(const Envelope& other) const { return box_.contains(other.box_); }

    // These leave an empty envelope empty.
    void move(double dx, double dy) { edit_box_().move(dx, dy); }
    void center_at(double x, double y) { move(x - box_.get_center().x, y - box_.get_center().y); }
    void center_at(Point_2D center) { center_at(center.x, center.y); }
    void reaspect(double width, double height) { edit_box_().reaspect(width, height); }
    void inflate(double dx, double dy) { edit_box_().inflate(dx, dy); }

    void merge(Point_2D point) { edit_box_().merge(point); }

    // Throws the invalid-argument error for a box whose ends are out of order.
    void merge(const Envelope_2D& box);

    // These two also gain the other's attributes and widen their ranges.
    void merge(const Point& point);
    void merge(const Envelope& other);

    Geometry_type get_geometry_type() const override { return GEOMETRY_ENVELOPE; }
    const Vertex_description* get_description() const override { return attributes_.description(); }
    void assign_vertex_description(const Vertex_description* description) override;
    Envelope_1D query_interval(Semantics semantics, int ordinate) const override;
    void query_envelope(Envelope& envelope) const override { copy_to(envelope); }
    void query_envelope(Envelope_2D& box) const override { box = box_; }
    void query_envelope(Envelope_3D& box) const override;
    bool is_empty() const override { return box_.is_empty(); }
    void set_empty() override;
    void apply_transformation(const Transformation_2D& transformation) override;
    void apply_transformation(const Transformation_3D& transformation) override;
    std::unique_ptr<Geometry> create_instance() const override;
    void copy_to(Geometry& destination) const override;
    void swap(Geometry& other) override;
    double calculate_area_2D() const override;
    double calculate_length_2D() const override;

    // A polyline with the box as its one closed path.
    std::unique_ptr<Geometry> get_boundary() const override;
    bool equals(const Geometry& other) const override { return equals(other, 0); }
    bool equals(const Geometry& other, double tolerance) const override;
    std::int32_t get_hash_code() const override;
    std::int64_t estimate_memory_size() const override {
        return sizeof *this + attributes_.heap_size();
    }
    std::int32_t get_state_flag() const override { return state_flag_.read(); }
    void modify_state_flag() override { state_flag_.touch(); }

private:
    Envelope_2D& edit_box_() {
        state_flag_.touch();
        return box_;
    }

    // Merges a point or an envelope.
    void merge_ranges_of_(const Geometry& other);

    Envelope_2D box_;
    Attribute_values<2> attributes_;
    State_flag state_flag_;
};

} // namespace Vorl_runtimecore::Geometry
