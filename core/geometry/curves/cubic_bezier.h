#pragma once

#include "core/geometry/curves/curve_segment.h"
#include "core/geometry/curves/e_coordinate.h"
#include "core/geometry/model/dynamic_array.h"

namespace Vorl_runtimecore::Geometry {

struct Cubic_bezier_cache;

// The cubic Bézier curve B(t) from a start P0 past two control points P1 and P2 to an end P3.
//
// Beyond its ends it goes on straight along the tangents, one unit of length for each unit of t.
// Lengths are good to 2^-44 of the control polygon's. What they need is
// computed once and shared by all curves of equal geometry; several threads may read one curve.
class Cubic_bezier final : public Curve_segment {
public:
    struct Helper;

    Cubic_bezier() { derives_data_from_ends_ = true; }
    explicit Cubic_bezier(const Vertex_description* description);
    Cubic_bezier(Point_2D start, Point_2D control_1, Point_2D control_2, Point_2D end);
    explicit Cubic_bezier(const Point_2D points[4])
        : Cubic_bezier(points[0], points[1], points[2], points[3]) {}
    Cubic_bezier(const Cubic_bezier& other);
    Cubic_bezier& operator=(const Cubic_bezier& other);

    // Replaces the geometry and keeps the attributes.
    void construct(Point_2D start, Point_2D control_1, Point_2D control_2, Point_2D end);
    void construct(const Point_2D points[4]) {
        construct(points[0], points[1], points[2], points[3]);
    }

    Point_2D get_control_point_1() const { return control_1_; }
    Point_2D get_control_point_2() const { return control_2_; }
    std::array<Point_2D, 4> get_points() const {
        return {start_xy_, control_1_, control_2_, end_xy_};
    }

    // Whether the control polygon is, but for rounding, no longer than the chord.
    bool is_degenerate_to_line() const;

    // Without `extrapolate` the polynomial serves outside [0, 1] too.
    void query_coord_2D_(double t, Point_2D& point, bool extrapolate) const;
    double get_coord_x_(double t) const { return get_coord_2D(t).x; }
    double get_coord_y_(double t) const { return get_coord_2D(t).y; }

    // The polynomial's derivative of any order; order 0 is the point.
    Point_2D get_derivative_(int order, double t) const;

    // False if the speed |B'| is stationary nowhere. `t` becomes the parameter of the least speed,
    // or -2 unless that is such a place.
    bool find_min_deriv_(double& t) const;

    // The length of the control polygon.
    double calculate_upper_length_2D_() const;

    // These set only the geometry of the outputs. Either half may be null. Throw the
    // invalid-argument error for a half that is this curve, or a cut outside [0, 1], as `cut` does.
    void split_bezier_ignore_attributes(double t, Cubic_bezier* left, Cubic_bezier* right) const;
    void cut_bezier_ignore_attributes(double t0, double t1, Cubic_bezier& piece) const;

    Geometry_type get_geometry_type() const override { return GEOMETRY_CUBIC_BEZIER; }
    using Segment::query_envelope;
    void query_envelope(Envelope_2D& box) const override;
    void query_loose_envelope(Envelope_2D& box) const override;
    void query_loose_envelope(Envelope_3D& box) const override;
    using Curve_segment::apply_transformation;
    void apply_transformation(const Transformation_2D& transformation) override;
    std::unique_ptr<Geometry> create_instance() const override;
    double calculate_length_2D() const override;

    void query_coord_2D(double t, Point_2D& point) const override {
        query_coord_2D_(t, point, true);
    }
    Point_2D get_tangent_(double t) const override;
    using Segment::cut;
    void cut(double t0, double t1, Segment_buffer& piece) const override;
    bool is_degenerate(double tolerance) const override {
        return calculate_upper_length_2D_() <= tolerance;
    }
    double calculate_upper_length_2D() const override { return calculate_upper_length_2D_(); }
    double t_to_length(double t) const override;
    double length_to_t(double length) const override;
    double calculate_area_2D_helper_() const override;
    double get_closest_coordinate(Point_2D point, bool extrapolate) const override;

    // Looks at each of the up to five monotone pieces; a vector that is too short grows.
    int intersect_(Point_2D point, std::vector<double>* parameters,
                   double tolerance) const override;
    using Segment::intersect_;
    int intersection_with_axis_2D_impl_(bool horizontal, double value, double* coordinates,
                                        double* parameters) const override;

    void copy_to_impl_(Segment& other) const override;
    void swap_impl_(Segment& other) override;
    void reverse_impl_() override;
    bool equals_impl_(const Segment& other) const override;
    bool equals_impl_(const Segment& other, double tolerance) const override;
    std::int32_t get_hash_code_impl_() const override;
    std::int64_t estimate_memory_size_impl_() const override;

private:
    void drop_derived_data_() override;
    const Cubic_bezier_cache& get_cache_() const;

    // The unit vector along which the curve leaves its start or reaches its end.
    Point_2D end_direction_(int end) const;

    Point_2D control_1_{};
    Point_2D control_2_{};

    // Readers set the pointer at most once, under a lock, and then raise the flag.
    mutable std::shared_ptr<const Cubic_bezier_cache> cache_;
    mutable std::atomic<bool> has_cache_ = false;
};

// The numerics behind Cubic_bezier.
struct Cubic_bezier::Helper {
    // x(t) or y(t) as c[0] + c[1] t + c[2] t^2 + c[3] t^3.
    static void get_polynomial_coefs_x(const Cubic_bezier& bezier, E_coordinate c[4]);
    static void get_polynomial_coefs_y(const Cubic_bezier& bezier, E_coordinate c[4]);

    // Appends 0, the parameters at which x or y turns back in ascending order, and 1.
    using Special_points = Dynamic_array<double, 6>;
    static void build_bezier_special_points_(const Cubic_bezier& bezier, Special_points& out);

    // Takes them from the cached data if there are any, and doesn't build those.
    static Special_points get_special_points(const Cubic_bezier& bezier);

    // The data derived from the geometry; without building it may be null.
    static std::shared_ptr<const Cubic_bezier_cache> build_bezier_cache(const Cubic_bezier& bezier);
    static std::shared_ptr<const Cubic_bezier_cache>
    get_bezier_cache_no_build(const Cubic_bezier& bezier);
    static std::int64_t estimate_cached_data_size(const Cubic_bezier& bezier);

    // Does nothing if the curve has its data already.
    static void set_cached_values(const Cubic_bezier& bezier,
                                  std::shared_ptr<const Cubic_bezier_cache> cache);
    static void reset_cached_values(Cubic_bezier& bezier);
    static void swap_cached_values(Cubic_bezier& a, Cubic_bezier& b);

    // NaN if t0 < 0 or t1 > 1; throws the invalid-argument error if t0 > t1.
    static double calculate_sub_length(const Cubic_bezier& bezier, double t0, double t1);

    // From the start; outside [0, 1] it is NaN unless `extrapolate`.
    static double calculate_sub_length(const Cubic_bezier& bezier, double t, bool extrapolate);

    // Unless `extrapolate`, a length beyond the ends throws the invalid-argument error.
    static double calculate_t_from_length(const Cubic_bezier& bezier, double length,
                                          bool extrapolate);

    // One Romberg integration of the speed, to tolerances of the caller's and without any cache.
    static double calculate_sub_length_internal_(const Cubic_bezier& bezier, double t0, double t1,
                                                 double relative_tolerance,
                                                 double absolute_tolerance);
    static double length_tolerance(double size) { return size * 0x1p-44; }
    static double length_tolerance(const Cubic_bezier& bezier) {
        return length_tolerance(bezier.calculate_upper_length_2D_());
    }

    // The length at `t1` from the one at `t0`, by up to nine terms of the Taylor series.
    static double taylor_bezier_length(const Cubic_bezier& bezier, double length_at_t0, double t0,
                                       double t1, int terms);

    // The point nearest to `point` between two parameters.
    static void calculate_closest_on_monotone(const Cubic_bezier& bezier, Point_2D point, double t0,
                                              double t1, double& t, double& distance,
                                              Point_2D& closest);

    static bool is_line_(const Cubic_bezier& bezier) { return bezier.is_degenerate_to_line(); }
    static bool find_min_deriv_(const Cubic_bezier& bezier, double& t) {
        return bezier.find_min_deriv_(t);
    }
};

} // namespace Vorl_runtimecore::Geometry
