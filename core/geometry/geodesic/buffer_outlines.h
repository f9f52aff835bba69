#pragma once

#include "core/geometry/geodesic/geodetic_context.h"

#include <vector>

namespace Vorl_runtimecore::Geometry {

// A stretch of a path that is a geodesic of some length, and neither starts nor ends on a pole.
struct Geodesic_leg {
    Geodesic_leg reversed() const {
        return {end, start, {arc.distance, arc.back_azimuth, arc.forward_azimuth}};
    }

    Point_2D start;
    Point_2D end;
    Geodetic_arc arc;
};

// Traces the places at one distance from points and legs, as clockwise rings on the spheroid whose
// edges are geodesics. Their longitudes are not continuous.
class Buffer_outlines {
public:
    using Ring = std::vector<Point_2D>;

    // `radius` is positive and falls short of the antipode.
    Buffer_outlines(const Geodetic_spheroid& spheroid, double radius, double max_deviation);

    // Empty where the circle has shrunk to nothing around the antipode.
    Ring circle(Point_2D center) const;

    // Around consecutive legs, for a radius below a quarter of the circumference. The ring crosses
    // itself unless there is only one; what it winds around is the buffer.
    Ring around(std::span<const Geodesic_leg> legs) const;

    // The longest piece of a leg whose sides may be drawn as one edge each.
    double get_segment_step() const { return min_segment_step_; }

private:
    double find_corner_step_(double radius, double max_deviation) const;
    double find_segment_step_(double radius, double max_deviation) const;
    double gap_to_chord_(Point_2D from, Point_2D middle, Point_2D to) const;

    Point_2D offset_(Point_2D point, double azimuth) const;
    void buffer_corner_(Point_2D center, double from, double to, Ring& ring) const;
    void buffer_left_side_(const Geodesic_leg& leg, double start_azimuth, Ring& ring) const;
    void add_join_and_buffer_left_side_(const Geodesic_leg& previous, const Geodesic_leg& leg,
                                        Ring& ring) const;

    Geodetic_spheroid spheroid_;
    double radius_;
    double min_corner_step_; // radians of azimuth, a whole number to the turn
    double min_segment_step_;
};

// The area that a clockwise ring winds around, as a polygon within the world of `context.gcs`. Its
// straight edges stay within `max_deviation` of the ring's geodesics. A ring that crosses itself
// must keep away from the poles.
std::shared_ptr<Geometry> polygon_of_ring(const Geodetic_context& context,
                                          std::span<const Point_2D> ring, double max_deviation,
                                          Progress_tracker* tracker);

// All of `context.gcs`.
std::shared_ptr<Geometry> whole_world(const Geodetic_context& context);

} // namespace Vorl_runtimecore::Geometry
