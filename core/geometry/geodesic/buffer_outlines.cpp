#include "core/geometry/geodesic/buffer_outlines.h"

#include <algorithm>

namespace Vorl_runtimecore::Geometry {
namespace {

// Where the step sizes are tried out.
constexpr Point_2D trial_point{0, 10 * PE_RADIANS_PER_DEGREE};

// A chord cannot stray further than it is long, unless the spheroid is flatter than the geodesics'
// series can follow.
void check_chord(double length, double max_deviation) {
    if (!(length > max_deviation))
        throw_invalid_argument_exception("The spheroid is too flat for geodesic buffers.");
}

} // namespace

Buffer_outlines::Buffer_outlines(const Geodetic_spheroid& spheroid, double radius,
                                 double max_deviation)
    : spheroid_(spheroid), radius_(radius) {
    // Chords stray furthest from a circle that reaches an eighth around the world; from larger ones
    // less again.
    const double half_circumference = PE_PI * spheroid.semi_major;
    const double trial_radius =
        std::min({half_circumference / 4, radius, half_circumference - radius});
    min_corner_step_ = find_corner_step_(trial_radius, max_deviation);
    min_segment_step_ = find_segment_step_(trial_radius, max_deviation);
}

double Buffer_outlines::gap_to_chord_(Point_2D from, Point_2D middle, Point_2D to) const {
    constexpr auto curve = Geodetic_curve::geodesic;
    const Geodetic_arc chord = spheroid_.measure(from, to, curve);
    return spheroid_.distance(
        middle, spheroid_.move(from, chord.distance / 2, chord.forward_azimuth, curve), curve);
}

// In both searches the gap shrinks with the square of the step, which spares most of the trials.
double Buffer_outlines::find_corner_step_(double radius, double max_deviation) const {
    const auto at = [&](double azimuth) {
        return spheroid_.move(trial_point, radius, azimuth, Geodetic_curve::geodesic);
    };
    double step = PE_QUARTER_PI;
    for (double gap; (gap = gap_to_chord_(at(0), at(step / 2), at(step))) > max_deviation;) {
        check_chord(radius * step, max_deviation);
        step *= std::pow(0.9,
                         std::max(1.0, std::floor(std::log(max_deviation / gap) / std::log(0.81))));
    }
    return PE_TWO_PI / std::ceil(PE_TWO_PI / step);
}

double Buffer_outlines::find_segment_step_(double radius, double max_deviation) const {
    constexpr auto curve = Geodetic_curve::geodesic;
    const auto beside = [&](double distance) {
        const Point_2D point = spheroid_.move(trial_point, distance, PE_HALF_PI, curve);
        const double back = spheroid_.measure(trial_point, point, curve).back_azimuth;
        return spheroid_.move(point, radius, back + PE_HALF_PI, curve);
    };
    const Point_2D start = spheroid_.move(trial_point, radius, 0, curve);
    // 100 km on any planet. A damaged text may describe a larger or a smaller body.
    const double radius_of_body = spheroid_.semi_major;
    double step = std::min(std::max(100'000.0, radius_of_body / 10'000), radius_of_body / 6);
    for (double gap;
         (gap = gap_to_chord_(start, beside(step / 2), beside(step))) > max_deviation;) {
        check_chord(step, max_deviation);
        step *= 0.9 * std::sqrt(max_deviation / gap);
    }
    return step;
}

Point_2D Buffer_outlines::offset_(Point_2D point, double azimuth) const {
    return spheroid_.move(point, radius_, azimuth, Geodetic_curve::geodesic);
}

// Without both ends. All arcs take their azimuths from one grid, so that those around the same
// vertex coincide.
void Buffer_outlines::buffer_corner_(Point_2D center, double from, double to, Ring& ring) const {
    for (double step = std::floor(from / min_corner_step_ + 1e-6) + 1;
         step < to / min_corner_step_ - 1e-6; ++step)
        ring.push_back(offset_(center, step * min_corner_step_));
}

Buffer_outlines::Ring Buffer_outlines::circle(Point_2D center) const {
    Ring ring;
    buffer_corner_(center, -min_corner_step_, PE_TWO_PI, ring);

    // From half the shortest circumference on, some geodesics are no longer the shortest way.
    if (radius_ > PE_PI * spheroid_.semi_major * (1 - spheroid_.e2))
        std::erase_if(ring, [&](Point_2D point) {
            return spheroid_.distance(center, point, Geodetic_curve::geodesic) < radius_ - 1e-3;
        });
    if (ring.size() < 3)
        ring.clear();
    return ring;
}

void Buffer_outlines::buffer_left_side_(const Geodesic_leg& leg, double start_azimuth,
                                        Ring& ring) const {
    constexpr auto curve = Geodetic_curve::geodesic;
    ring.push_back(offset_(leg.start, start_azimuth));
    if (const double steps = std::ceil(leg.arc.distance / min_segment_step_); steps > 1) {
        const Geodetic_ray ray(spheroid_, leg.start, leg.arc.forward_azimuth, curve);
        for (double step = 1; step < steps; ++step) {
            const Point_2D point = ray.at(leg.arc.distance * step / steps);
            const double back = spheroid_.measure(point, leg.start, curve).forward_azimuth;
            ring.push_back(offset_(point, back + PE_HALF_PI));
        }
    }
    ring.push_back(offset_(leg.end, leg.arc.back_azimuth + PE_HALF_PI));
}

void Buffer_outlines::add_join_and_buffer_left_side_(const Geodesic_leg& previous,
                                                     const Geodesic_leg& leg, Ring& ring) const {
    // Clockwise, so that a positive turn has its outer corner on the left. Turning back has two.
    double turn = pe_delta(leg.arc.forward_azimuth - previous.arc.back_azimuth - PE_PI);
    if (turn < 1e-9 - PE_PI)
        turn += PE_TWO_PI;
    const double before = previous.arc.back_azimuth + PE_HALF_PI, after = before + turn;

    // One vertex serves both sides of a slight turn, unless the outline would step back to it.
    const auto steps_back = [&] {
        const Geodetic_arc to_last_but_one =
            spheroid_.measure(leg.start, ring[ring.size() - 2], Geodetic_curve::geodesic);
        return pe_delta(after - to_last_but_one.forward_azimuth) <= 0;
    };
    if (std::abs(turn) <= min_corner_step_ / 2 && (turn >= 0 || !steps_back())) {
        ring.pop_back();
        buffer_left_side_(leg, turn < 0 ? after : before + turn / 2, ring);
        return;
    }

    // Going in to the joint keeps the winding number positive where the two sides overlap.
    if (turn < 0)
        ring.push_back(leg.start);
    else
        buffer_corner_(leg.start, before, after, ring);
    buffer_left_side_(leg, after, ring);
}

Buffer_outlines::Ring Buffer_outlines::around(std::span<const Geodesic_leg> legs) const {
    Ring ring;
    const auto add_side_and_cap = [&](std::span<const Geodesic_leg> way) {
        buffer_left_side_(way.front(), way.front().arc.forward_azimuth - PE_HALF_PI, ring);
        for (std::size_t i = 1; i < way.size(); ++i)
            add_join_and_buffer_left_side_(way[i - 1], way[i], ring);
        const double left = way.back().arc.back_azimuth + PE_HALF_PI;
        buffer_corner_(way.back().end, left, left + PE_PI, ring);
    };

    std::vector<Geodesic_leg> way_back(legs.size());
    std::transform(legs.rbegin(), legs.rend(), way_back.begin(),
                   [](const Geodesic_leg& leg) { return leg.reversed(); });
    add_side_and_cap(legs);
    add_side_and_cap(way_back);
    return ring;
}

} // namespace Vorl_runtimecore::Geometry
