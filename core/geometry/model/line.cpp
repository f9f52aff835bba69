/*
 * Finds where a straight segment meets points, axis-parallel lines and other segments, and also
 * transforms and cuts it. Positions are expressed as parameters from 0 at the start to 1 at the
 * end, with NaN for no meeting. The point test, intersection_, is the base: the line-line routines
 * first try the ends of each line against the other and look for a proper crossing when no end
 * touches. Rounding bounds sit beside the tolerance so that a tolerance of zero still works in the
 * intermediate tests.
 */
#include "core/geometry/model/line.h"

#include "core/geometry/model/segment_buffer.h"
#include "core/geometry/model/transformation_2d.h"
#include "core/geometry/model/transformation_3d.h"

namespace Vorl_runtimecore::Geometry {

namespace {

// The up to two points at which two lines meet, written to whichever outputs there are.
struct Line_meetings {
    // Each of the three outputs may be null; entries with the same index describe the same
    // meeting.
    Point_2D* points;
    double* a_parameters;
    double* b_parameters;
    int count = 0;

    void add(double on_a, double on_b, Point_2D point) {
        // There is room for two, so a further meeting is dropped.
        if (count == 2)
            return;
        if (points)
            points[count] = point;
        if (a_parameters)
            a_parameters[count] = on_a;
        if (b_parameters)
            b_parameters[count] = on_b;
        ++count;
    }

    // The arrays are swapped together to keep the entries matched. Without parameters on a there
    // is nothing to compare, and the order stays as found.
    void order_along_a() {
        if (count < 2 || !a_parameters || !(a_parameters[0] > a_parameters[1]))
            return;
        std::swap(a_parameters[0], a_parameters[1]);
        if (b_parameters)
            std::swap(b_parameters[0], b_parameters[1]);
        if (points)
            std::swap(points[0], points[1]);
    }
};

// The sums of the magnitudes of a product's two terms, on which its rounding error depends.
double dot_terms(Point_2D a, Point_2D b) {
    return std::abs(a.x * b.x) + std::abs(a.y * b.y);
}

double cross_terms(Point_2D a, Point_2D b) {
    return std::abs(a.x * b.y) + std::abs(a.y * b.x);
}

} // namespace

double Line::intersection_(Point_2D point, double tolerance, bool exclude_exact_ends) const {
    // Ends come first so that a nearby point gives exactly 0 or 1, values that callers compare
    // with ==. If both ends are within the tolerance, the start wins.
    for (const int end : {0, 1}) {
        const double distance = Point_2D::distance(point, get_xy_(end));
        if (distance == 0)
            return exclude_exact_ends ? quiet_nan : end;
        if (distance <= tolerance)
            return end;
    }

    const double length = calculate_length_2D();
    // Written as a negation so that a NaN length is rejected too, before the division.
    if (!(length > 0))
        return quiet_nan;
    const double inverse_length = 1 / length;
    const Point_2D unit = direction_() * inverse_length, offset = point - start_xy_;

    const double along = offset.dot_product(unit);
    // The larger of the tolerance and the rounding error of the dot product, so that a zero
    // tolerance does not reject points through noise.
    const double along_bound = std::max(dot_terms(offset, unit) * 8 * double_epsilon, tolerance);
    if (along < -along_bound || along > length + along_bound)
        return quiet_nan;
    if (std::abs(unit.cross_product(offset)) >
        std::max(cross_terms(offset, unit) * 8 * double_epsilon, tolerance))
        return quiet_nan;

    // The bound above lets the position overshoot slightly, so it is clamped, and the distance is
    // then checked again against the point really on the segment.
    const double t = std::clamp(along * inverse_length, 0.0, 1.0);
    const Point_2D foot = at_(t);
    if (Point_2D::distance(foot, point) > tolerance)
        return quiet_nan;
    // The foot may be near an end although the point is not. On (0,0)-(10,0) with tolerance 0.1,
    // the point (0.08,0.08) is 0.113 from the start, but its foot (0.08,0) is only 0.08 away, so
    // the result is 0.
    const int nearer_end = t >= 0.5;
    return Point_2D::distance(foot, get_xy_(nearer_end)) <= tolerance ? nearer_end : t;
}

int Line::intersect_(Point_2D point, std::vector<double>* parameters, double tolerance) const {
    // The vector is not resized; its first element is overwritten on a hit, so it must already
    // have one.
    if (parameters && parameters->empty())
        throw_out_of_range_exception();
    const double t = intersection_(point, tolerance, false);
    if (std::isnan(t))
        return 0;
    if (parameters)
        parameters->front() = t;
    return 1;
}

int Line::intersection_with_axis_2D_impl_(bool horizontal, double value, double* coordinates,
                                          double* parameters) const {
    const double from = horizontal ? start_xy_.y : start_xy_.x;
    const double to = horizontal ? end_xy_.y : end_xy_.x;
    // A segment parallel to the axis has no single crossing: -1 says it lies on the axis line, and
    // the outputs stay untouched.
    if (to - from == 0)
        return to == value ? -1 : 0;
    // For (0,0)-(4,2) and the horizontal line at 1, t is (1 - 0) / 2 = 0.5 and the coordinate is x
    // = 2.
    const double t = (value - from) / (to - from);
    if (!(t >= 0 && t <= 1))
        return 0;
    if (coordinates)
        *coordinates = horizontal ? get_coord_x_(t) : get_coord_y_(t);
    if (parameters)
        *parameters = t;
    return 1;
}

bool Line::projection_intersect_helper_(const Line& other, Point_2D direction,
                                        bool from_start) const {
    const auto lies_ahead = [&](Point_2D point) {
        const Point_2D offset = point - get_xy_(!from_start);
        // Being ahead must exceed the rounding error, so lines that merely touch count as
        // overlapping.
        return offset.dot_product(direction) > dot_terms(offset, direction) * (3 * double_epsilon);
    };
    return !(lies_ahead(other.end_xy_) && lies_ahead(other.start_xy_));
}

bool Line::projection_intersect_(const Line& other) const {
    // The other line misses this one if it lies wholly beyond the end or, looking backwards,
    // wholly before the start.
    return projection_intersect_helper_(other, direction_(), false) &&
           projection_intersect_helper_(other, -direction_(), true);
}

bool Line::is_intersecting_helper_(const Line& a, const Line& b) {
    // A positive product puts both ends of one line strictly on the same side of the other, which
    // rules out contact.
    if (a.side_(b.start_xy_) * a.side_(b.end_xy_) > 0 ||
        b.side_(a.start_xy_) * b.side_(a.end_xy_) > 0)
        return false;
    const double a_square = a.direction_().sqr_length(), b_square = b.direction_().sqr_length();
    if (a_square == 0 && b_square == 0) // two points have neither sides nor a direction
        return a.start_xy_ == b.start_xy_;
    // Collinear lines pass the side tests, so their projections must overlap too: (0,0)-(1,0) and
    // (2,0)-(3,0) are separated here. The longer line supplies the direction, since the other may
    // have no length.
    return a_square > b_square ? a.projection_intersect_(b) : b.projection_intersect_(a);
}

std::pair<double, double> Line::intersect_helper_1_(const Line& a, const Line& b,
                                                    double tolerance) {
    constexpr std::pair none{quiet_nan, quiet_nan};
    const Point_2D offset = b.start_xy_ - a.start_xy_;
    const double determinant = b.direction_().cross_product(a.direction_());
    if (determinant == 0)
        return none;
    // Error bounds for numerator and determinant are carried through the division below, so nearly
    // parallel lines get a wider margin around 0 and 1.
    const double determinant_error =
        cross_terms(a.direction_(), b.direction_()) * (4 * double_epsilon);

    // The parameter on one line follows from the other's direction. NaN if it is clearly outside.
    const auto parameter = [&](Point_2D other_direction) {
        // For (0,0)-(2,2) and (0,2)-(2,0), the determinant is 8 and both numerators are 4, so each
        // parameter is 0.5.
        const double numerator = other_direction.cross_product(offset);
        const double t = numerator / determinant;
        const double error =
            std::abs(t) * double_epsilon +
            (cross_terms(other_direction, offset) * (4 * double_epsilon) * std::abs(determinant) +
             std::abs(numerator) * determinant_error) /
                (determinant * determinant);
        return t < -error || t > 1 + error ? quiet_nan : std::clamp(t, 0.0, 1.0);
    };
    double on_a = parameter(b.direction_());
    if (std::isnan(on_a))
        return none;
    double on_b = parameter(a.direction_());
    if (std::isnan(on_b))
        return none;

    const Point_2D p = a.at_(on_a), q = b.at_(on_b);
    if (Point_2D::distance(p, q) <= tolerance)
        return {on_a, on_b};
    // Rounding or clamping can pull the two points apart. One retry projects their midpoint onto
    // both lines before giving up.
    on_a = a.get_closest_coordinate((p + q) * 0.5, false);
    on_b = b.get_closest_coordinate((p + q) * 0.5, false);
    return Point_2D::distance(a.at_(on_a), b.at_(on_b)) <= tolerance ? std::pair{on_a, on_b} : none;
}

int Line::is_intersecting_line_line_(const Line& a, const Line& b, double tolerance,
                                     bool exclude_exact_ends) {
    // Counts the ends of a that equal some end of b.
    const int shared_ends = (a.start_xy_ == b.start_xy_ || a.start_xy_ == b.end_xy_) +
                            (a.end_xy_ == b.start_xy_ || a.end_xy_ == b.end_xy_);
    if (shared_ends > 0 && !exclude_exact_ends)
        return 1;
    if (shared_ends == 2)
        return 2;
    // The flag is true here so that exactly equal ends do not pass as contact; they were dealt
    // with above.
    if (b.is_intersecting_point_(a.start_xy_, tolerance, true) ||
        b.is_intersecting_point_(a.end_xy_, tolerance, true) ||
        a.is_intersecting_point_(b.start_xy_, tolerance, true) ||
        a.is_intersecting_point_(b.end_xy_, tolerance, true))
        return 4;
    // Lines that share an end would always pass the exact test, so it is skipped for them.
    return shared_ends == 0 && is_intersecting_helper_(a, b) ? 4 : 0;
}

int Line::intersect_line_line_exact_(const Line& a, const Line& b, Point_2D* points,
                                     double* a_parameters, double* b_parameters) {
    Line_meetings meetings{points, a_parameters, b_parameters};
    // Two equal zero-length lines fill both places here. The loop would otherwise pair a's start
    // with both ends of b and never report a's end.
    if (a.start_xy_ == a.end_xy_ && b.start_xy_ == b.end_xy_ && a.start_xy_ == b.start_xy_) {
        meetings.add(0, 1, a.end_xy_);
        meetings.add(1, 1, a.end_xy_);
    }
    for (const int a_end : {0, 1}) {
        for (const int b_end : {0, 1}) {
            if (a.get_xy_(a_end) == b.get_xy_(b_end))
                meetings.add(a_end, b_end, a.get_xy_(a_end));
        }
    }
    return meetings.count;
}

int Line::intersect_line_line_(const Line& a, const Line& b, Point_2D* points, double* a_parameters,
                               double* b_parameters, double tolerance) {
    Line_meetings meetings{points, a_parameters, b_parameters};

    const double b_ends_on_a[2] = {a.intersection_(b.start_xy_, tolerance, false),
                                   a.intersection_(b.end_xy_, tolerance, false)};
    for (const int end : {0, 1}) {
        if (!std::isnan(b_ends_on_a[end]))
            meetings.add(b_ends_on_a[end], end, b.get_xy_(end));
    }
    for (int end = 0; end < 2 && meetings.count < 2; ++end) {
        const double on_b = b.intersection_(a.get_xy_(end), tolerance, false);
        // The same contact may already have been found from b's side. If a's end touches b's
        // start, b_ends_on_a[0] is 1 and on_b is 0, and adding it again would count it twice.
        const bool known =
            (on_b == 0 && b_ends_on_a[0] == end) || (on_b == 1 && b_ends_on_a[1] == end);
        if (!std::isnan(on_b) && !known)
            meetings.add(end, on_b, a.get_xy_(end));
    }

    if (meetings.count == 0) {
        const auto [on_a, on_b] = intersect_helper_1_(a, b, tolerance);
        if (!std::isnan(on_a))
            meetings.add(on_a, on_b, a.at_(on_a));
    }
    // Meetings were collected in b's order. For a = (0,0)-(10,0) and b = (7,0)-(3,0) they arrive
    // as 0.7, 0.3 and leave as 0.3, 0.7, with b's parameters 1, 0.
    meetings.order_along_a();
    return meetings.count;
}

bool Line::intersect_infinite_lines(const Line& a, const Line& b, double* a_parameter,
                                    double* b_parameter) {
    const double determinant = b.direction_().cross_product(a.direction_());
    // Zero also covers a line without length. The outputs are then left unwritten.
    if (determinant == 0)
        return false;
    const Point_2D offset = b.start_xy_ - a.start_xy_;
    // Not clamped: a value outside 0 to 1 means the lines meet on an extension.
    if (a_parameter)
        *a_parameter = b.direction_().cross_product(offset) * (1 / determinant);
    if (b_parameter)
        *b_parameter = a.direction_().cross_product(offset) * (1 / determinant);
    return true;
}

void Line::apply_transformation(const Transformation_2D& transformation) {
    set_ends_xy(transformation.transform(start_xy_), transformation.transform(end_xy_));
}

void Line::apply_transformation(const Transformation_3D& transformation) {
    for (const int end : {0, 1})
        set_xyz_(end, transformation.transform(get_xyz_(end)));
}

std::unique_ptr<Geometry> Line::create_instance() const {
    // The description carries over, the coordinates do not.
    return std::make_unique<Line>(get_description());
}

void Line::cut(double t0, double t1, Segment_buffer& piece) const {
    // The new line belongs to the buffer, so the reference must not outlive it.
    Line& line = *piece.create_line();
    cut_attributes_(t0, t1, line);
    line.set_ends_xy(at_(t0), at_(t1));
}

} // namespace Vorl_runtimecore::Geometry
