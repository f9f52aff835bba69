#pragma once

#include "core/geometry/model/attribute_values.h"
#include "core/geometry/model/geometry.h"

#include <array>
#include <memory>
#include <span>
#include <vector>

namespace Vorl_runtimecore::Geometry {

class Point;
class Segment_buffer;

// The way from one vertex to another: a Line, a Cubic_bezier or an Elliptic_arc.
//
// A parameter t runs along it from 0 at the start to 1 at the end; on a curve it is not in
// proportion to the length. Values outside address the segment's extension. Where a function takes
// an `end`, 0 is the start vertex and 1 the end vertex. Both vertices carry every attribute of the
// description; up to three components each (z, m and an id) need no allocation.
class Segment : public Geometry {
public:
    Point_2D get_start_xy() const { return start_xy_; }
    Point_2D get_end_xy() const { return end_xy_; }
    Point_2D get_xy_(int end) const { return end ? end_xy_ : start_xy_; }

    // These move an end and nothing else: not the shape of a curve, nor the state flag.
    void set_start_xy(Point_2D point) { set_ends_xy(point, end_xy_); }
    void set_start_xy(double x, double y) { set_start_xy({x, y}); }
    void set_end_xy(Point_2D point) { set_ends_xy(start_xy_, point); }
    void set_end_xy(double x, double y) { set_end_xy({x, y}); }
    void set_start_xy_internal_(Point_2D point) { set_start_xy(point); }
    void set_end_xy_internal_(Point_2D point) { set_end_xy(point); }
    void set_ends_xy(Point_2D start, Point_2D end) {
        start_xy_ = start;
        end_xy_ = end;
        if (derives_data_from_ends_) [[unlikely]]
            drop_derived_data_();
    }

    void set_xy_(int end, Point_2D point) {
        end ? set_end_xy(point) : set_start_xy(point);
        touch_();
    }

    // Reading gives z = 0 where the segment has none, writing adds z.
    Point_3D get_xyz_(int end) const;
    Point_3D get_start_xyz() const { return get_xyz_(0); }
    void set_xyz_(int end, const Point_3D& point);
    void set_start_xyz(const Point_3D& point) { set_xyz_(0, point); }
    void set_start_xyz(double x, double y, double z) { set_xyz_(0, {x, y, z}); }

    // One component at one end. Reading an absent attribute gives its default, writing adds it. An
    // ordinate that the attribute lacks throws the out-of-range error.
    double get_attribute_as_dbl_(int end, Semantics semantics, int ordinate) const;
    int get_attribute_as_int_(int end, Semantics semantics, int ordinate) const {
        return convert_value<int>(get_attribute_as_dbl_(end, semantics, ordinate));
    }
    void set_attribute_(int end, Semantics semantics, int ordinate, double value);
    void set_start_attribute(Semantics semantics, int ordinate, double value) {
        set_attribute_(0, semantics, ordinate, value);
    }
    void set_end_attribute(Semantics semantics, int ordinate, double value) {
        set_attribute_(1, semantics, ordinate, value);
    }

    // All components of one end beyond x and y, in the description's order, for whoever builds many
    // segments. Valid until the description changes; writing leaves the state flag alone.
    std::span<const double> get_attributes_(int end) const { return attributes_.row(end); }
    std::span<double> get_attributes_(int end) { return attributes_.row(end); }

    // A whole vertex. Reading gives the point this description; writing adds the point's
    // attributes, keeps the others, and throws Empty_geometry_exception for an empty point.
    void get_(int end, Point& point) const;
    void query_start(Point& point) const { get_(0, point); }
    void query_end(Point& point) const { get_(1, point); }
    void set_(int end, const Point& point);
    void set_start(const Point& point) { set_(0, point); }
    void set_end(const Point& point) { set_(1, point); }

    virtual void query_coord_2D(double t, Point_2D& point) const = 0;
    Point_2D get_coord_2D(double t) const {
        Point_2D point;
        query_coord_2D(t, point);
        return point;
    }
    virtual double get_coord_x(double t) const { return get_coord_2D(t).x; }
    virtual double get_coord_y(double t) const { return get_coord_2D(t).y; }

    // The derivative by t, of any length.
    virtual Point_2D get_tangent_(double t) const = 0;

    // Attributes change evenly along the length. Interpolating a normal throws the not-implemented
    // error, here and in `cut`.
    virtual double get_attribute_as_dbl(double t, Semantics semantics, int ordinate) const;
    void query_coord(double t, Point& point) const;

    // The piece from `t0` to `t1`, of the same kind and description; reversed if t0 > t1. The
    // buffer may be the one that holds this segment.
    virtual void cut(double t0, double t1, Segment_buffer& piece) const = 0;
    std::shared_ptr<Segment> cut(double t0, double t1) const;

    void reverse();
    std::unique_ptr<Segment> get_reversed() const;

    // Reverses if need be, so that the start is the lower end, or the left one of two level ends.
    // Leaves the state flag alone.
    void orient_bottom_up_() {
        if (start_xy_.y > end_xy_.y || (start_xy_.y == end_xy_.y && start_xy_.x > end_xy_.x))
            turn_around_();
    }

    virtual bool is_curve() const = 0;

    // Whether the segment is no longer than the tolerance.
    virtual bool is_degenerate(double tolerance) const = 0;

    // True if it is known at no cost that x and y never turn back.
    virtual bool is_monotone_quick_and_dirty() const { return false; }

    virtual double calculate_upper_length_2D() const { return calculate_length_2D(); }
    virtual double calculate_lower_length_2D() const {
        return Point_2D::distance(start_xy_, end_xy_);
    }

    // Between a parameter and the length from the start.
    virtual double t_to_length(double t) const = 0;
    virtual double length_to_t(double length) const = 0;

    // The integral of (y - start y) dx. A ring's area is the sum over its segments of this and
    // (start y - the ring's first y) * (end x - start x).
    virtual double calculate_area_2D_helper_() const = 0;

    // The parameter of the point nearest to `point`; within [0, 1] unless `extrapolate`.
    virtual double get_closest_coordinate(Point_2D point, bool extrapolate) const = 0;

    // Whether `point` lies within the tolerance. The flag rules out a point that is exactly an end;
    // a curve never counts its exact end point, flag or not.
    virtual bool is_intersecting_point_(Point_2D point, double tolerance,
                                        bool exclude_exact_ends) const = 0;

    // How often the segment passes within the tolerance of `point`. The parameters overwrite the
    // first elements of the vector, if given; an empty one throws the out-of-range error.
    virtual int intersect_(Point_2D point, std::vector<double>* parameters,
                           double tolerance) const = 0;

    // The number of crossings with the line y = value (`horizontal`) or x = value, or -1 if the
    // segment lies on it. Each crossing's other coordinate and parameter go to the outputs that are
    // given: vectors are sized to 9, arrays need room for 3. The crossings of an arc are ordered by
    // that coordinate, those of a Bézier by parameter.
    int intersection_with_axis_2D(bool horizontal, double value, std::vector<double>* coordinates,
                                  std::vector<double>* parameters) const;
    virtual int intersection_with_axis_2D_impl_(bool horizontal, double value, double* coordinates,
                                                double* parameters) const = 0;

    // For a segment that is monotone in y, its x at this y. A level segment answers `x_parallel` at
    // its own y and NaN elsewhere.
    virtual double intersection_of_y_monotonic_with_axis_x(double y, double x_parallel) const = 0;

    // The number of parts, monotone in y, written to the buffers, of which the vector gets 3; 0 if
    // the segment is not split. No kind splits: densify curves before sweeping over them.
    int get_y_monotonic_parts(std::vector<Segment_buffer>& parts) const;
    virtual int get_y_monotonic_parts_impl_(Segment_buffer* parts, int capacity) const = 0;

    // Line::is_intersecting_line_line_ and Line::intersect_line_line_; vectors grow to 2 elements.
    // Throw the internal error for a curve.
    int is_intersecting_(const Segment& other, double tolerance, bool exclude_exact_ends) const;
    int intersect_(const Segment& other, std::vector<Point_2D>* points,
                   std::vector<double>* parameters, std::vector<double>* other_parameters,
                   double tolerance) const;

    // The least distance from an end of either segment to the other, and where it is reached; 0 if
    // they cross. The test for that needs two lines, else it throws the internal error.
    double distance(const Segment& other, bool skip_intersection_test, double* t = nullptr,
                    double* other_t = nullptr) const;

    int get_dimension() const final { return 1; }
    const Vertex_description* get_description() const final { return attributes_.description(); }
    void assign_vertex_description(const Vertex_description* description) final {
        if (description != get_description())
            assign_vertex_description_impl_(description);
    }
    Envelope_1D query_interval(Semantics semantics, int ordinate) const override;
    using Geometry::query_envelope;
    void query_envelope(Envelope& envelope) const final;
    void query_envelope(Envelope_3D& box) const final;
    bool is_empty() const final { return false; }
    void set_empty() final {}
    void copy_to(Geometry& destination) const final;
    void swap(Geometry& other) final;
    double calculate_area_2D() const final { return 0; }
    std::unique_ptr<Geometry> get_boundary() const final;
    bool equals(const Geometry& other) const final;
    bool equals(const Geometry& other, double tolerance) const final;
    std::int32_t get_hash_code() const final;
    std::int64_t estimate_memory_size() const final;
    std::int32_t get_state_flag() const final { return state_flag_.read(); }
    void modify_state_flag() final { touch_(); }
    void touch_() { state_flag_.touch(); }

    // The share of a kind's own data in the operations above; `other` is of the same kind.
    virtual void copy_to_impl_(Segment& other) const = 0;
    virtual void swap_impl_(Segment& other) = 0;
    virtual void reverse_impl_() = 0;
    virtual bool equals_impl_(const Segment& other) const = 0;
    virtual bool equals_impl_(const Segment& other, double tolerance) const = 0;
    virtual std::int32_t get_hash_code_impl_() const = 0;
    virtual std::int64_t estimate_memory_size_impl_() const = 0;

protected:
    Segment() = default;
    Segment(Point_2D start, Point_2D end) : start_xy_(start), end_xy_(end) {}
    explicit Segment(const Vertex_description* description); // throws for null
    Segment(const Segment&) = default;
    Segment& operator=(const Segment&) = default;

    // The share of the length that lies before `t`, by which attributes are interpolated.
    virtual double length_fraction_(double t) const = 0;

    // Gives `piece`, which may be this segment, this description and the attributes at two
    // parameters. Changes nothing if it throws.
    void cut_attributes_(double t0, double t1, Segment& piece) const;

    // Called whenever an end moves, for the kinds that set `derives_data_from_ends_`.
    virtual void drop_derived_data_() {}

    Point_2D start_xy_{};
    Point_2D end_xy_{};
    bool derives_data_from_ends_ = false;

private:
    double interpolate_attribute_(double fraction, Semantics semantics, int ordinate) const;
    void interpolate_attributes_(double t, std::span<double> values) const;
    void assign_vertex_description_impl_(const Vertex_description* description);
    void turn_around_();

    State_flag state_flag_;
    Attribute_values<2> attributes_;
};

} // namespace Vorl_runtimecore::Geometry
