#pragma once

#include "core/geometry/model/segment.h"

#include <utility>

namespace Vorl_runtimecore::Geometry {

// The straight segment, and the tolerant predicates on which the topology builds.
//
// Tolerances are distances, widened by what rounding can do. No predicate allocates or throws.
class Line final : public Segment {
public:
    Line() = default;
    explicit Line(const Vertex_description* description) : Segment(description) {}
    Line(Point_2D start, Point_2D end) : Segment(start, end) {}
    Line(double x0, double y0, double x1, double y1) : Segment({x0, y0}, {x1, y1}) {}

    // Interpolates from the nearer end, so that 0 and 1 give the ends exactly.
    template <class T>
    static T interpolate(T start, T end, double t) {
        return t <= 0.5 ? start + (end - start) * t : end - (end - start) * (1 - t);
    }
    static void query_coord_2D_(double t, Point_2D start, Point_2D end, Point_2D& point) {
        point = interpolate(start, end, t);
    }
    void query_coord_2D_(double t, Point_2D& point) const { point = at_(t); }
    double get_coord_x_(double t) const { return interpolate(start_xy_.x, end_xy_.x, t); }
    double get_coord_y_(double t) const { return interpolate(start_xy_.y, end_xy_.y, t); }

    // -1 for a point to the left, 1 for one to the right, 0 where rounding cannot tell.
    int side_(Point_2D point) const {
        const double left = (point.y - start_xy_.y) * (end_xy_.x - start_xy_.x);
        const double right = (point.x - start_xy_.x) * (end_xy_.y - start_xy_.y);
        const double bound = (std::abs(left) + std::abs(right)) * (4 * double_epsilon);
        return (left - right < -bound) - (left - right > bound);
    }
    int side_(double x, double y) const { return side_({x, y}); }

    // The parameter of a point within the tolerance, exactly 0 or 1 near an end; else NaN. With the
    // flag, also NaN for a point that is exactly an end.
    double intersection_(Point_2D point, double tolerance, bool exclude_exact_ends) const;

    // False only if all of `other` lies ahead, along `direction`, of this line's start or end.
    bool projection_intersect_helper_(const Line& other, Point_2D direction, bool from_start) const;

    // Whether the projection of `other` on this line overlaps it.
    bool projection_intersect_(const Line& other) const;

    // Whether two lines have a point in common, without any tolerance.
    static bool is_intersecting_helper_(const Line& a, const Line& b);

    // The parameters on `a` and on `b` of their crossing; NaNs if there is none or they are
    // parallel.
    static std::pair<double, double> intersect_helper_1_(const Line& a, const Line& b,
                                                         double tolerance);

    // 0 for no contact, 4 for an intersection. Ends that are exactly equal give 1, or, with the
    // flag, do not count, unless both pairs are equal: that gives 2.
    static int is_intersecting_line_line_(const Line& a, const Line& b, double tolerance,
                                          bool exclude_exact_ends);

    // The number of points at which two lines meet, at most 2: the ends that lie within the
    // tolerance of the other line, or else the crossing. Each output is null or has room for two;
    // if `a_parameters` is given, all are ordered along `a`.
    static int intersect_line_line_(const Line& a, const Line& b, Point_2D* points,
                                    double* a_parameters, double* b_parameters, double tolerance);

    // The same for ends that are exactly equal.
    static int intersect_line_line_exact_(const Line& a, const Line& b, Point_2D* points,
                                          double* a_parameters, double* b_parameters);

    // Where the extensions cross; false if they are parallel. Either output may be null.
    static bool intersect_infinite_lines(const Line& a, const Line& b, double* a_parameter,
                                         double* b_parameter);

    Geometry_type get_geometry_type() const override { return GEOMETRY_LINE; }
    using Segment::query_envelope;
    void query_envelope(Envelope_2D& box) const override {
        box.set_coords(start_xy_.x, start_xy_.y, end_xy_.x, end_xy_.y);
    }
    void apply_transformation(const Transformation_2D& transformation) override;
    void apply_transformation(const Transformation_3D& transformation) override;
    std::unique_ptr<Geometry> create_instance() const override;
    double calculate_length_2D() const override { return Point_2D::distance(start_xy_, end_xy_); }

    void query_coord_2D(double t, Point_2D& point) const override { point = at_(t); }
    double get_coord_x(double t) const override { return get_coord_x_(t); }
    double get_coord_y(double t) const override { return get_coord_y_(t); }
    Point_2D get_tangent_(double) const override { return direction_(); }
    using Segment::cut;
    void cut(double t0, double t1, Segment_buffer& piece) const override;
    bool is_curve() const override { return false; }
    bool is_degenerate(double tolerance) const override {
        return tolerance >= calculate_length_2D();
    }
    bool is_monotone_quick_and_dirty() const override { return true; }
    double t_to_length(double t) const override { return calculate_length_2D() * t; }
    double length_to_t(double length) const override { return length / calculate_length_2D(); }
    double calculate_area_2D_helper_() const override {
        return 0.5 * (end_xy_.x - start_xy_.x) * (end_xy_.y - start_xy_.y);
    }

    // 0.5 if the line has no length.
    double get_closest_coordinate(Point_2D point, bool extrapolate) const override {
        const double square = direction_().sqr_length();
        if (square == 0)
            return 0.5;
        const double t = (point - start_xy_).dot_product(direction_()) / square;
        return extrapolate ? t : std::clamp(t, 0.0, 1.0);
    }
    bool is_intersecting_point_(Point_2D point, double tolerance,
                                bool exclude_exact_ends) const override {
        return !std::isnan(intersection_(point, tolerance, exclude_exact_ends));
    }
    using Segment::intersect_;
    int intersect_(Point_2D point, std::vector<double>* parameters,
                   double tolerance) const override;
    int intersection_with_axis_2D_impl_(bool horizontal, double value, double* coordinates,
                                        double* parameters) const override;
    double intersection_of_y_monotonic_with_axis_x(double y, double x_parallel) const override {
        const double rise = end_xy_.y - start_xy_.y;
        if (rise == 0)
            return y == end_xy_.y ? x_parallel : quiet_nan;
        return get_coord_x_((y - start_xy_.y) / rise);
    }
    int get_y_monotonic_parts_impl_(Segment_buffer*, int) const override { return 0; }

    void copy_to_impl_(Segment&) const override {}
    void swap_impl_(Segment&) override {}
    void reverse_impl_() override {}
    bool equals_impl_(const Segment&) const override { return true; }
    bool equals_impl_(const Segment&, double) const override { return true; }
    std::int32_t get_hash_code_impl_() const override { return 962078803; }
    std::int64_t estimate_memory_size_impl_() const override { return 0; }

private:
    Point_2D direction_() const { return end_xy_ - start_xy_; }
    Point_2D at_(double t) const { return interpolate(start_xy_, end_xy_, t); }
    double length_fraction_(double t) const override { return t; }
};

} // namespace Vorl_runtimecore::Geometry
