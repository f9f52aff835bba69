/*
 * Converts curves to and from two layouts: runs of doubles in a stream, which keep the shape of an
 * arc as it is, and byte records, which hold flags that decide what the doubles beside them mean.
 * The entries for a plain Segment find out the kind of curve and hand over to a typed overload.
 * Neither layout holds the ends, so a reader needs them beforehand: the stream readers take them
 * from the curve, the record readers as arguments. Arcs rebuilt from angles pass through
 * arcimpl_NormalizeAngles, which makes sweep, flags and closure agree.
 */
#include "core/geometry/curves/curve_segment_helper.h"

#include "core/geometry/curves/arc_angles.h"
#include "core/geometry/model/attribute_stream.h"
#include "core/geometry/model/byte_buffer.h"

namespace Vorl_runtimecore::Geometry {

namespace {

// Two doubles and these flags. The doubles are the centre unless a flag says otherwise.
namespace Circular_record {
enum : std::int32_t {
    empty = 0x01,
    counterclockwise = 0x08,
    minor = 0x10,
    line = 0x20,
    point = 0x40,    // the radius is 0, and the doubles are start angle and sweep
    interior = 0x80, // the doubles are a point on the arc
};
}

// The centre, the rotation, the semi-major axis, the axis ratio and these flags.
namespace Elliptic_record {
enum : std::int32_t {
    empty = 0x0001,
    always_written = 0x0002,
    degenerate = 0x0008, // written with `line` and `point`, never read
    line = 0x0040,
    point = 0x0080,     // start angle and sweep stand in place of the centre
    also_line = 0x0600, // either bit, unless it is a point
    counterclockwise = 0x0800,
    minor = 0x1000,
};
}

// A pair takes 16 bytes, so what follows it in a record starts at offset 16.
Point_2D read_record_pair(const Byte_buffer& buffer, std::int64_t offset) {
    return {buffer.read_double(offset), buffer.read_double(offset + 8)};
}

void write_record_pair(Byte_buffer& buffer, std::int64_t offset, Point_2D pair) {
    buffer.write_double(offset, pair.x);
    buffer.write_double(offset + 8, pair.y);
}

// The ends are not touched here and must be set before. The NaN centre leaves nothing to bend
// around, and the middle point is what write_circular_record later stores for a straight arc.
void make_straight_arc(Elliptic_arc& arc, Point_2D middle) {
    arc.set_shape({.center = {quiet_nan, quiet_nan}, .middle_point = middle});
}

void make_point_arc(Elliptic_arc& arc, Elliptic_arc::Shape shape, bool counterclockwise,
                    bool minor) {
    // All of the arc falls on its start, so the ends must be set before. The NaN end angle below
    // makes arcimpl_NormalizeAngles keep the sweep that the shape already has, which is why the
    // shape is set before that call.
    shape.center = shape.middle_point = arc.get_start_xy();
    arc.set_shape(shape);
    Curve_segment_helper::arcimpl_NormalizeAngles(arc, quiet_nan, counterclockwise, minor);
}

void make_arc_around(Elliptic_arc& arc, Point_2D center, bool counterclockwise, bool minor) {
    const Point_2D from = arc.get_start_xy() - center, to = arc.get_end_xy() - center;
    // The ends need not be equally far from the centre, so the mean serves as radius: distances of
    // 4.9 and 5.1 give 5. A centre with an infinite or NaN coordinate gives no finite radius, and
    // the arc becomes its chord.
    const double radius = (from.length() + to.length()) / 2;
    if (!std::isfinite(radius)) {
        make_straight_arc(arc, (arc.get_start_xy() + arc.get_end_xy()) * 0.5);
        return;
    }
    // The ends are the shape's vertices, not what the angles make of them.
    const Point_2D start = arc.get_start_xy(), end = arc.get_end_xy();
    // The start angle is only input for the normalizing call, which derives the sweep from it and
    // the angle of the end. That call may move the end onto the start, so both ends are saved
    // above and put back after the construction.
    arc.set_shape({.start_angle = std::atan2(from.y, from.x)});
    Curve_segment_helper::arcimpl_NormalizeAngles(arc, std::atan2(to.y, to.x), counterclockwise,
                                                  minor);
    arc.construct_circular_arc(radius, center, arc.get_start_angle(), arc.get_sweep_angle());
    arc.set_ends_xy(start, end);
    if (start != end && arc.get_sweep_angle() == 0) // the centre is too far away to bend it
        make_straight_arc(arc, (start + end) * 0.5);
}

void write_circular_record(const Elliptic_arc& arc, Byte_buffer& buffer, std::int64_t offset) {
    const Elliptic_arc::Shape& shape = arc.get_shape();
    const bool point = shape.semi_major_axis == 0;
    Point_2D pair = shape.middle_point;
    std::int32_t flags = (arc.is_clockwise() ? 0 : Circular_record::counterclockwise) |
                         (arc.is_major() ? 0 : Circular_record::minor) |
                         (point ? Circular_record::point : 0);
    // Two distinct ends and a point between them fix a circular arc, direction included. With
    // coinciding ends or a full turn they do not, so the centre is stored and the flags give the
    // direction. A line replaces all flags, since it has neither a direction of turn nor a minor
    // side.
    if (arc.is_degenerate_to_line())
        flags = Circular_record::interior | Circular_record::line;
    else if (arc.get_start_xy() != arc.get_end_xy() &&
             std::abs(shape.sweep_angle) < Arc_angles::full_turn)
        flags |= Circular_record::interior;
    else
        pair = point ? Point_2D{shape.start_angle, shape.sweep_angle} : shape.center;
    write_record_pair(buffer, offset, pair);
    buffer.write_int32(offset + 16, flags);
}

void write_elliptic_record(const Elliptic_arc& arc, Byte_buffer& buffer, std::int64_t offset) {
    const Elliptic_arc::Shape& shape = arc.get_shape();
    const bool straight = arc.is_degenerate_to_line();
    const bool point = !straight && shape.semi_major_axis == 0;
    std::int32_t flags = Elliptic_record::always_written;
    if (straight)
        flags |= Elliptic_record::degenerate | Elliptic_record::line;
    else
        flags |= (arc.is_clockwise() ? 0 : Elliptic_record::counterclockwise) |
                 (arc.is_major() ? 0 : Elliptic_record::minor) |
                 (point ? Elliptic_record::degenerate | Elliptic_record::point : 0);
    // The fields lie at 0, 16, 24, 32 and 40 and fill the 44 bytes that get_record_size states.
    // For a straight arc the start angle and the sweep take the places of rotation and axis ratio;
    // the reader ignores them when the ends are distinct.
    write_record_pair(buffer, offset,
                      point ? Point_2D{shape.start_angle, shape.sweep_angle} : shape.center);
    buffer.write_double(offset + 16, straight ? shape.start_angle : shape.rotation);
    buffer.write_double(offset + 24, shape.semi_major_axis);
    buffer.write_double(offset + 32, straight ? shape.sweep_angle : shape.axis_ratio);
    buffer.write_int32(offset + 40, flags);
}

// Raises the internal error for a line, so the entries that accept lines ask is_curve first. The
// callers cast any curve that is no Bézier to Elliptic_arc, so a third kind of curve would need a
// branch in each of them.
bool is_bezier_curve(const Segment& curve) {
    if (!curve.is_curve())
        throw_internal_error_exception();
    return curve.get_geometry_type() == Geometry::GEOMETRY_CUBIC_BEZIER;
}

} // namespace

// The type of the pointer alone selects the overload. Its count must equal the length of the array
// in the typed reader and writer, or neighbouring curves in the stream would overlap.
int Curve_segment_helper::size_in_buffer(const Segment& curve) {
    return is_bezier_curve(curve) ? size_in_buffer_(static_cast<const Cubic_bezier*>(&curve))
                                  : size_in_buffer_(static_cast<const Elliptic_arc*>(&curve));
}

std::int64_t Curve_segment_helper::write_in_buffer(Attribute_stream_of_dbl& stream,
                                                   std::int64_t position, const Segment& curve) {
    if (is_bezier_curve(curve))
        return write_in_buffer_(stream, position, static_cast<const Cubic_bezier&>(curve));
    return write_in_buffer_(stream, position, static_cast<const Elliptic_arc&>(curve));
}

void Curve_segment_helper::read_from_buffer(const Attribute_stream_of_dbl& stream,
                                            std::int64_t position, Segment& curve) {
    if (is_bezier_curve(curve))
        read_from_buffer_(stream, position, static_cast<Cubic_bezier&>(curve));
    else
        read_from_buffer_(stream, position, static_cast<Elliptic_arc&>(curve));
}

std::int64_t Curve_segment_helper::write_in_buffer_(Attribute_stream_of_dbl& stream,
                                                    std::int64_t position,
                                                    const Cubic_bezier& bezier) {
    const Point_2D first = bezier.get_control_point_1(), second = bezier.get_control_point_2();
    const double values[] = {first.x, first.y, second.x, second.y};
    stream.write_range(position, std::ssize(values), values);
    // The result is where the next curve may begin: a Bézier written at 20 returns 24, and an arc
    // written there returns 30.
    return position + std::ssize(values);
}

void Curve_segment_helper::read_from_buffer_(const Attribute_stream_of_dbl& stream,
                                             std::int64_t position, Cubic_bezier& bezier) {
    double v[4];
    stream.read_range(position, std::ssize(v), v);
    // The stream has only the control points. The ends are read back from the curve itself, so
    // they must be right before the call.
    bezier.construct(bezier.get_start_xy(), {v[0], v[1]}, {v[2], v[3]}, bezier.get_end_xy());
}

std::int64_t Curve_segment_helper::write_in_buffer_(Attribute_stream_of_dbl& stream,
                                                    std::int64_t position,
                                                    const Elliptic_arc& arc) {
    const Elliptic_arc::Shape& s = arc.get_shape();
    // The order is that of the fields of Elliptic_arc::Shape, with the sweep before the start
    // angle, because the reader fills the shape by position. Two doubles exchanged on one side
    // only would still compile and give another arc. The flags travel as a double, which holds any
    // 32-bit integer exactly.
    const double values[] = {double(s.arc_flags), s.semi_major_axis, s.axis_ratio,  s.rotation,
                             s.center.x,          s.center.y,        s.sweep_angle, s.start_angle,
                             s.middle_point.x,    s.middle_point.y};
    stream.write_range(position, std::ssize(values), values);
    return position + std::ssize(values);
}

void Curve_segment_helper::read_from_buffer_(const Attribute_stream_of_dbl& stream,
                                             std::int64_t position, Elliptic_arc& arc) {
    double v[10];
    stream.read_range(position, std::ssize(v), v);
    arc.set_shape(
        {convert_value<int>(v[0]), v[1], v[2], v[3], {v[4], v[5]}, v[6], v[7], {v[8], v[9]}});
}

Curve_segment_helper::Record_type Curve_segment_helper::get_record_type(const Segment& segment) {
    if (!segment.is_curve())
        return no_record;
    if (is_bezier_curve(segment))
        return cubic_bezier_record;
    const auto& arc = static_cast<const Elliptic_arc&>(segment);
    // The flag remembers that the arc came from an elliptic record, so a circle read from one is
    // written as one again and takes 44 bytes, not 20. Without the flag, circles and straight arcs
    // take the circular record.
    const bool elliptic = (arc.get_shape().arc_flags & Elliptic_arc::elliptic_record_flag) ||
                          !(arc.is_circular() || arc.is_degenerate_to_line());
    return elliptic ? elliptic_arc_record : circular_arc_record;
}

void Curve_segment_helper::export_to_shape_data(const Segment& segment, Byte_buffer& buffer,
                                                std::int64_t offset) {
    if (!segment.is_curve())
        return;
    if (is_bezier_curve(segment))
        export_to_shape_data_(static_cast<const Cubic_bezier&>(segment), buffer, offset);
    else
        export_to_shape_data_(static_cast<const Elliptic_arc&>(segment), buffer, offset);
}

void Curve_segment_helper::export_to_shape_data_(const Cubic_bezier& bezier, Byte_buffer& buffer,
                                                 std::int64_t offset) {
    write_record_pair(buffer, offset, bezier.get_control_point_1());
    write_record_pair(buffer, offset + 16, bezier.get_control_point_2());
}

void Curve_segment_helper::export_to_shape_data_(const Elliptic_arc& arc, Byte_buffer& buffer,
                                                 std::int64_t offset) {
    // Asking get_record_type again keeps the bytes written in step with the size that
    // export_to_shape_data_size gives for the same arc.
    if (get_record_type(arc) == elliptic_arc_record)
        write_elliptic_record(arc, buffer, offset);
    else
        write_circular_record(arc, buffer, offset);
}

bool Curve_segment_helper::construct_cubic_bezier_from_shape_data(Cubic_bezier& bezier,
                                                                  Point_2D start, Point_2D end,
                                                                  const Byte_buffer& buffer,
                                                                  std::int64_t offset) {
    // A Bézier record has no flags and so cannot be marked empty; the result is true for any
    // content.
    bezier.construct(start, read_record_pair(buffer, offset), read_record_pair(buffer, offset + 16),
                     end);
    return true;
}

bool Curve_segment_helper::construct_circular_arc_from_shape_data(Elliptic_arc& arc, Point_2D start,
                                                                  Point_2D end,
                                                                  const Byte_buffer& buffer,
                                                                  std::int64_t offset) {
    const Point_2D pair = read_record_pair(buffer, offset);
    const std::int32_t flags = buffer.read_int32(offset + 16);
    // The ends go in first, because make_straight_arc leaves them alone and the other helpers read
    // them from the arc.
    arc.set_ends_xy(start, end);
    if (flags & Circular_record::empty) {
        make_straight_arc(arc, pair);
        return false;
    }

    const bool line = flags & Circular_record::line, point = flags & Circular_record::point;
    const bool interior = flags & Circular_record::interior;
    const bool counterclockwise = flags & Circular_record::counterclockwise;
    const bool minor = flags & Circular_record::minor;
    // Distinct ends rule out a point, so both flags then lead to a straight arc, through the
    // stored point if there is one and else through the midpoint: (0, 0) and (4, 2) give (2, 1).
    // With coinciding ends the line flag is tested first, since the pair holds angles only in a
    // point record.
    if ((line || point) && start != end)
        make_straight_arc(arc, interior ? pair : (start + end) * 0.5);
    else if (line)
        make_point_arc(arc, {}, counterclockwise, minor);
    else if (point)
        make_point_arc(arc, {.sweep_angle = pair.y, .start_angle = pair.x}, counterclockwise,
                       minor);
    else if (interior)
        arc.construct_circular_arc(start, end, pair);
    else
        make_arc_around(arc, pair, counterclockwise, minor);
    return true;
}

bool Curve_segment_helper::construct_elliptic_arc_from_shape_data(Elliptic_arc& arc, Point_2D start,
                                                                  Point_2D end,
                                                                  const Byte_buffer& buffer,
                                                                  std::int64_t offset) {
    const Point_2D pair = read_record_pair(buffer, offset);
    const double rotation = buffer.read_double(offset + 16);
    const double semi_major = buffer.read_double(offset + 24);
    const double ratio = buffer.read_double(offset + 32);
    const std::int32_t flags = buffer.read_int32(offset + 40);
    arc.set_ends_xy(start, end);
    if (flags & Elliptic_record::empty)
        return false;

    const bool counterclockwise = flags & Elliptic_record::counterclockwise;
    const bool minor = flags & Elliptic_record::minor;
    // The pair is the centre only if none of these bits is set. Otherwise distinct ends give the
    // chord, and coinciding ends give a point that keeps ratio and rotation where they are usable:
    // a ratio of 0, 1.5 or NaN becomes 1, and a rotation that is not finite becomes 0.
    if (!(flags & (Elliptic_record::line | Elliptic_record::also_line | Elliptic_record::point)))
        arc.construct_elliptic_arc(start, end, semi_major, ratio, rotation, !minor,
                                   counterclockwise, pair);
    else if (start != end)
        make_straight_arc(arc, (start + end) * 0.5);
    else
        make_point_arc(arc,
                       {.axis_ratio = ratio > 0 && ratio <= 1 ? ratio : 1,
                        .rotation = std::isfinite(rotation) ? rotation : 0,
                        .sweep_angle = pair.y,
                        .start_angle = pair.x},
                       counterclockwise, minor);

    // The mark comes last, because the calls above set the shape anew. get_record_type looks at it
    // when the arc is exported.
    Elliptic_arc::Shape shape = arc.get_shape();
    shape.arc_flags |= Elliptic_arc::elliptic_record_flag;
    arc.set_shape(shape);
    return true;
}

void Curve_segment_helper::arcimpl_NormalizeAngles(Elliptic_arc& arc, double end_angle,
                                                   bool counterclockwise, bool minor) {
    constexpr double turn = Arc_angles::full_turn, nearly_nothing = Arc_angles::closing_tolerance;
    Elliptic_arc::Shape shape = arc.get_shape();
    shape.start_angle = Arc_angles::principal(shape.start_angle);

    double sweep = std::isfinite(shape.sweep_angle) ? shape.sweep_angle : 0;
    if (!std::isnan(end_angle)) {
        // Both angles lie within one turn, so adding a single turn is enough to give the
        // difference the sign of the direction. From 90 degrees to 0 the difference is -90:
        // clockwise keeps it, and counterclockwise adds 360 and sweeps 270.
        sweep = Arc_angles::principal(end_angle) - shape.start_angle;
        if (counterclockwise ? sweep < 0 : sweep > 0)
            sweep += counterclockwise ? turn : -turn;
        // Equal angles can mean no arc or a whole turn, and only `minor` tells which. Without it a
        // sweep near 0 becomes a full turn; with it a sweep near a full turn becomes 0. When the
        // sweep is taken from the shape, `minor` has no effect.
        if (std::abs(sweep) < nearly_nothing && !minor)
            sweep = counterclockwise ? turn : -turn;
        else if (std::abs(sweep) > turn - nearly_nothing && minor)
            sweep = 0;
    }

    // This also covers a sweep that came with the shape: 7 radians exceed a full turn and become
    // exactly one, with the sign kept. Closing overwrites the end of the arc with its start, so a
    // caller that needs the old end must save it.
    const bool whole = std::abs(sweep) > turn - nearly_nothing;
    if (whole || std::abs(sweep) < nearly_nothing) {
        arc.set_end_xy(arc.get_start_xy());
        sweep = whole ? std::copysign(turn, sweep) : 0;
    }
    // The sign of the sweep outranks the argument, which decides only for a sweep of 0.
    if (sweep != 0)
        counterclockwise = sweep > 0;

    shape.sweep_angle = sweep;
    // Only the elliptic record flag survives; the others are derived from the sweep. Exactly half
    // a turn does not count as major.
    shape.arc_flags = (shape.arc_flags & Elliptic_arc::elliptic_record_flag) |
                      (counterclockwise ? Elliptic_arc::counterclockwise_flag : 0) |
                      (std::abs(sweep) > Arc_angles::half_turn ? Elliptic_arc::major_flag : 0);
    arc.set_shape(shape);
}

} // namespace Vorl_runtimecore::Geometry
