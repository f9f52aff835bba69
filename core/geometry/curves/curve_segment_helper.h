#pragma once

#include "core/geometry/curves/cubic_bezier.h"
#include "core/geometry/curves/elliptic_arc.h"

namespace Vorl_runtimecore::Geometry {

class Attribute_stream_of_dbl;
class Byte_buffer;

// Moves the shapes of curves to and from the two places that store them without their ends: the
// parameter stream of a multipath and the curve records of a shape buffer.
struct Curve_segment_helper {
    // The doubles that a curve takes in the parameter stream. A path's segment flags have 2 in
    // their low three bits for a Bézier and 4 for an arc; others take none.
    static constexpr int size_in_buffer(int segment_flags) {
        return (segment_flags & 7) == 2 ? 4 : (segment_flags & 7) == 4 ? 10 : 0;
    }
    static constexpr int size_in_buffer_(const Cubic_bezier*) { return 4; }
    static constexpr int size_in_buffer_(const Elliptic_arc*) { return 10; }

    // These three throw the internal error for a line. The stream must hold the whole range.
    // Writing returns the position behind the curve; reading leaves the curve's ends alone.
    static int size_in_buffer(const Segment& curve);
    static std::int64_t write_in_buffer(Attribute_stream_of_dbl& stream, std::int64_t position,
                                        const Segment& curve);
    static void read_from_buffer(const Attribute_stream_of_dbl& stream, std::int64_t position,
                                 Segment& curve);

    static std::int64_t write_in_buffer_(Attribute_stream_of_dbl& stream, std::int64_t position,
                                         const Cubic_bezier& bezier);
    static std::int64_t write_in_buffer_(Attribute_stream_of_dbl& stream, std::int64_t position,
                                         const Elliptic_arc& arc);
    static void read_from_buffer_(const Attribute_stream_of_dbl& stream, std::int64_t position,
                                  Cubic_bezier& bezier);
    static void read_from_buffer_(const Attribute_stream_of_dbl& stream, std::int64_t position,
                                  Elliptic_arc& arc);

    // The type codes that stand before the records of a shape buffer.
    enum Record_type : std::int32_t {
        no_record = 0,
        circular_arc_record = 1,
        cubic_bezier_record = 4,
        elliptic_arc_record = 5,
    };

    // In bytes; 0 for an unknown code.
    static constexpr int get_record_size(std::int32_t type) {
        switch (type) {
        case circular_arc_record:
            return 20;
        case cubic_bezier_record:
            return 32;
        case elliptic_arc_record:
            return 44;
        default:
            return 0;
        }
    }

    // An arc is written as elliptic if it was read so, or if it is no circle.
    static Record_type get_record_type(const Segment& segment);
    static int export_to_shape_data_size(const Segment& segment) {
        return get_record_size(get_record_type(segment));
    }

    // The caller sees to it that the buffer holds the whole record. Writes nothing for a line.
    static void export_to_shape_data(const Segment& segment, Byte_buffer& buffer,
                                     std::int64_t offset);
    static void export_to_shape_data_(const Cubic_bezier& bezier, Byte_buffer& buffer,
                                      std::int64_t offset);
    static void export_to_shape_data_(const Elliptic_arc& arc, Byte_buffer& buffer,
                                      std::int64_t offset);

    // False if the record is marked empty: the segment stays a line, and the curve is of no use.
    static bool construct_cubic_bezier_from_shape_data(Cubic_bezier& bezier, Point_2D start,
                                                       Point_2D end, const Byte_buffer& buffer,
                                                       std::int64_t offset);
    static bool construct_circular_arc_from_shape_data(Elliptic_arc& arc, Point_2D start,
                                                       Point_2D end, const Byte_buffer& buffer,
                                                       std::int64_t offset);
    static bool construct_elliptic_arc_from_shape_data(Elliptic_arc& arc, Point_2D start,
                                                       Point_2D end, const Byte_buffer& buffer,
                                                       std::int64_t offset);

    // Brings the start angle into (-pi, pi] and sets the sweep and the flags: from `end_angle`, or,
    // if that is NaN, from the present sweep. Closes an arc that sweeps nearly nothing or nearly a
    // full turn. Angles that are not finite count as 0.
    static void arcimpl_NormalizeAngles(Elliptic_arc& arc, double end_angle, bool counterclockwise,
                                        bool minor);
};

} // namespace Vorl_runtimecore::Geometry
