#pragma once

#include "core/geometry/curves/curve_segment.h"
#include "core/geometry/curves/e_coordinate.h"

namespace Vorl_runtimecore::Geometry {

// A piece of an ellipse or a circle; the whole of it when the ends coincide and the arc is major.
//
// Its points are center + R (a cos θ, b sin θ), where R turns by the rotation and the parametric
// angle θ is start angle + t * sweep angle. Angles are in radians, counter-clockwise positive. An
// arc without a centre is the straight way between its ends and answers like a Line.
class Elliptic_arc final : public Curve_segment {
public:
    struct Helper;

    enum Flag : int {
        counterclockwise_flag = 1,
        major_flag = 2,
        elliptic_record_flag = 4, // read from a shape's elliptic record, and written back as one
    };

    // All that an arc stores beside its ends.
    struct Shape {
        int arc_flags = 0;
        double semi_major_axis = 0;
        double axis_ratio = 1; // minor over major, in (0, 1]
        double rotation = 0;   // of the major axis
        Point_2D center{};     // NaN for a straight arc
        double sweep_angle = 0;
        double start_angle = 0;
        Point_2D middle_point{}; // half way, or the interior point that the arc was built through
    };

    Elliptic_arc() = default;
    explicit Elliptic_arc(const Vertex_description* description) : Curve_segment(description) {}
    Elliptic_arc(Point_2D start, Point_2D end, Point_2D interior) {
        construct_circular_arc(start, end, interior);
    }
    Elliptic_arc(Point_2D center, double radius, bool counterclockwise) {
        construct_circle(radius, center, counterclockwise);
    }
    Elliptic_arc(Point_2D start, Point_2D end, double semi_major, double ratio, double rotation,
                 bool major, bool counterclockwise) {
        construct_elliptic_arc(start, end, semi_major, ratio, rotation, major, counterclockwise);
    }
    Elliptic_arc(const Elliptic_arc& other);
    Elliptic_arc& operator=(const Elliptic_arc& other);

    // The construct functions replace the geometry and keep the attributes. They return whether the
    // axes had to be scaled to fit the ends, or the arc became straight, as it does for a ratio of
    // 0 and for numbers that are not finite. A ratio above 1 exchanges the axes' lengths.

    // One of the four arcs between two points, as in SVG. A centre that fits either end is kept.
    bool construct_elliptic_arc(Point_2D start, Point_2D end, double semi_major, double ratio,
                                double rotation, bool major, bool counterclockwise,
                                Point_2D center = {quiet_nan, quiet_nan});
    bool construct_elliptic_arc(double semi_major, double ratio, Point_2D center,
                                double start_angle, double sweep_angle, double rotation);

    // Straight for collinear points. If the ends are equal, the clockwise circle whose diameter
    // reaches to `interior`.
    bool construct_circular_arc(Point_2D start, Point_2D end, Point_2D interior);
    bool construct_circular_arc(double radius, Point_2D center, double start_angle,
                                double sweep_angle) {
        return construct_elliptic_arc(radius, 1, center, start_angle, sweep_angle, 0);
    }

    // These start and end at the parametric angle pi / 2.
    bool construct_circle(double radius, Point_2D center, bool counterclockwise) {
        return construct_ellipse(radius, 1, center, 0, counterclockwise);
    }
    bool construct_ellipse(double semi_major, double ratio, Point_2D center, double rotation,
                           bool counterclockwise);

    const Shape& get_shape() const { return shape_; }

    // Takes stored values as they are; they must fit the ends.
    void set_shape(const Shape& shape);

    double get_semi_major_axis() const { return shape_.semi_major_axis; }
    double get_semi_minor_axis() const { return shape_.semi_major_axis * shape_.axis_ratio; }
    double get_axis_ratio() const { return shape_.axis_ratio; }
    Point_2D get_center() const { return shape_.center; }
    double get_start_angle() const { return shape_.start_angle; }
    double get_sweep_angle() const { return shape_.sweep_angle; }
    bool is_major() const { return shape_.arc_flags & major_flag; }
    bool is_clockwise() const { return !(shape_.arc_flags & counterclockwise_flag); }
    bool is_circular() const { return shape_.axis_ratio == 1; }
    bool is_degenerate_to_line() const { return shape_.center.is_NAN(); }

    void query_coord_2D_(double t, Point_2D& point) const { query_coord_2D(t, point); }
    double get_coord_x_(double t) const { return get_coord_2D(t).x; }
    double get_coord_y_(double t) const { return get_coord_2D(t).y; }

    Geometry_type get_geometry_type() const override { return GEOMETRY_ELLIPTIC_ARC; }
    using Segment::query_envelope;
    void query_envelope(Envelope_2D& box) const override;
    using Segment::query_loose_envelope;
    void query_loose_envelope(Envelope_2D& box) const override;

    // Every point keeps its parameter. A singular transformation leaves a straight arc.
    void apply_transformation(const Transformation_2D& transformation) override;
    using Curve_segment::apply_transformation;
    std::unique_ptr<Geometry> create_instance() const override;
    double calculate_length_2D() const override;

    void query_coord_2D(double t, Point_2D& point) const override;
    Point_2D get_tangent_(double t) const override;
    using Segment::cut;
    void cut(double t0, double t1, Segment_buffer& piece) const override;
    bool is_degenerate(double tolerance) const override {
        return tolerance >= calculate_length_2D();
    }

    // Unless the arc is straight, the length is positive before the start too.
    double t_to_length(double t) const override;
    double length_to_t(double length) const override;
    double calculate_area_2D_helper_() const override;
    double get_closest_coordinate(Point_2D point, bool extrapolate) const override;
    using Segment::intersect_;
    int intersect_(Point_2D point, std::vector<double>* parameters,
                   double tolerance) const override;
    int intersection_with_axis_2D_impl_(bool horizontal, double value, double* coordinates,
                                        double* parameters) const override;

    void copy_to_impl_(Segment& other) const override;
    void swap_impl_(Segment& other) override;
    void reverse_impl_() override;
    bool equals_impl_(const Segment& other) const override;
    bool equals_impl_(const Segment& other, double tolerance) const override;
    std::int32_t get_hash_code_impl_() const override;
    std::int64_t estimate_memory_size_impl_() const override { return 112; }

private:
    void begin_construction_(Point_2D start, Point_2D end, double semi_major, double ratio,
                             double rotation, bool major, bool counterclockwise);
    void become_straight_();
    bool find_center_();
    bool close_around_center_();
    bool is_on_ellipse_(Point_2D point) const;
    double distance_to_ellipse_(Point_2D point) const; // towards the centre

    // A vector in the frame in which the ellipse is the unit circle, where `start_radius` is too.
    Point_2D to_unit_circle_(Point_2D vector) const;
    void set_angles_from_(Point_2D start_radius);
    void set_angles_(double start_angle, double sweep_angle);
    void set_flag_(Flag flag, bool on) {
        shape_.arc_flags = on ? shape_.arc_flags | flag : shape_.arc_flags & ~flag;
    }
    void mirror_and_scale_(double x_factor, double y_factor);
    void transform_axes_(const Transformation_2D& transformation);

    Shape shape_;
    double cos_rotation_ = 1;
    double sin_rotation_ = 0;

    // E(m) of the axis ratio, NaN until a length is asked for. Readers that race store the same.
    mutable std::atomic<double> complete_e_ = quiet_nan;
};

// What the elliptic integrals need to know of an ellipse's shape.
struct Ellipse_cached_value {
    double eccentricity_squared; // their parameter m
    double complete_e;
};

// The numerics behind Elliptic_arc; but for the lengths, they are not for straight arcs.
struct Elliptic_arc::Helper {
    // The canonic system has its origin in the centre and its x axis along the major axis.
    static Point_2D convert_to_canonic_coordinate_system(const Elliptic_arc& arc, Point_2D point);
    static Point_2D convert_from_canonic_coordinate_system(const Elliptic_arc& arc, Point_2D point);
    static Point_2D get_coord_by_parametric_angle_(const Elliptic_arc& arc, double angle);

    // The parameter of any angle: in [0, 1] if the angle lies on the arc, a few roundings beyond
    // its ends included, else beyond the nearer end.
    static double parametric_angle_to_t_(const Elliptic_arc& arc, double angle);
    static double normalize_parametric_angle_(const Elliptic_arc& arc, double angle) {
        return arc.get_start_angle() + parametric_angle_to_t_(arc, angle) * arc.get_sweep_angle();
    }
    static bool parametric_angle_inside_(const Elliptic_arc& arc, double angle) {
        const double t = parametric_angle_to_t_(arc, angle);
        return t >= 0 && t <= 1;
    }

    static Ellipse_cached_value build_arc_cache(const Elliptic_arc& arc);

    // E(start angle + pi / 2 | m), from which lengths are counted.
    static double calculate_arc_startE(const Elliptic_arc& arc);

    // From the start to `t`, by the elliptic integral.
    static double calculate_sub_length(const Elliptic_arc& arc, double t);
    static double calculate_length(const Elliptic_arc& arc, double t1, double t2);
    static double calculate_t_from_length(const Elliptic_arc& arc, double length);

    // Between an ellipse about the origin and its equation a x^2 + b x y + c y^2 + f = 0. `axes`
    // are the semi-axes, the larger first, and `angle` is the direction of that one.
    static void get_implicit_equation_coefficients_at_origin_(const Elliptic_arc& arc,
                                                              E_coordinate& a, E_coordinate& b,
                                                              E_coordinate& c, E_coordinate& f);
    static void implicit_to_canonic_(const E_coordinate& a, const E_coordinate& b,
                                     const E_coordinate& c, const E_coordinate& f, Point_2D& axes,
                                     double& angle);
};

} // namespace Vorl_runtimecore::Geometry
