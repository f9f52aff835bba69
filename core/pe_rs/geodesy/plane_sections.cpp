// The great ellipse and the normal section: both are cuts of the spheroid with a plane.

#include "core/pe_rs/geodesy/latitudes.h"
#include "core/pe_rs/geodesy/line_parts.h"
#include "core/pe_rs/geodesy/lines.h"

namespace Pe_lines {
namespace {

struct Vector {
    Vector operator+(Vector v) const { return {x + v.x, y + v.y, z + v.z}; }
    Vector operator*(double factor) const { return {x * factor, y * factor, z * factor}; }
    double dot(Vector v) const { return x * v.x + y * v.y + z * v.z; }
    Vector cross(Vector v) const {
        return {y * v.z - z * v.y, z * v.x - x * v.z, x * v.y - y * v.x};
    }

    double x, y, z;
};

// What fixes the plane besides the heading: the line from the spheroid's centre to the start, or
// the surface normal at the start.
enum class Plane_through { centre, vertical };

// The cut that leaves a point on longitude 0 in a given azimuth; lengths in semi-major axes.
//
// Stretching the polar axis turns the spheroid into the unit sphere and the cut into a circle. The
// angle on that circle from its horizontal diameter is the parametric latitude of the true cut, an
// ellipse, whose arcs are then meridian arcs.
class Plane_section {
public:
    // Works in the stretched space, where z is divided by b/a: finds the plane's unit normal, the
    // circle it cuts from the unit sphere, and the shape of the true ellipse behind that circle.
    // `phi` and `azimuth` must lie within [-π, π], as exact_sin_cos demands.
    Plane_section(double e2, double phi, double azimuth, Plane_through plane)
        : e2_(e2), b_over_a_(std::sqrt(1 - e2)) {
        const pe_sin_cos_t latitude = exact_sin_cos(phi), heading = exact_sin_cos(azimuth);
        const Vector start = on_sphere({0, phi});
        // The unit vector of the heading at longitude 0, north · cos + east · sin, with its z
        // stretched like that of a point. Directions must be stretched too, or the plane would not
        // keep its heading on the true spheroid.
        const Vector ahead{-latitude.sin * heading.cos, heading.sin,
                           latitude.cos * heading.cos / b_over_a_};
        const Vector outwards = plane == Plane_through::centre
                                    ? start
                                    : Vector{latitude.cos, 0, latitude.sin / b_over_a_};
        // Position crossed with heading, in this order, makes the line run forwards for growing
        // angles; swapping them would reverse the sign of distances and azimuths.
        normal_ = outwards.cross(ahead);
        normal_ = normal_ * (1 / std::sqrt(normal_.dot(normal_)));

        const double offset = normal_.dot(start);
        // The sine of the plane's inclination to the equator: 1 for a meridian, 0 for the equator
        // itself. A horizontal plane has no distinct level direction, so the x axis serves below,
        // and the cut is a circle anyway.
        const double tilt = std::sqrt(normal_.x * normal_.x + normal_.y * normal_.y);
        centre_ = normal_ * offset;
        radius_ = std::sqrt(1 - offset * offset);
        level_ = tilt > 0 ? Vector{-normal_.y / tilt, normal_.x / tilt, 0} : Vector{1, 0, 0};
        steepest_ = normal_.cross(level_);
        // Undoing the stretch leaves `level_` at length 1 but shortens `steepest_` to √(1 - e2 ·
        // tilt²), and the two stay perpendicular, so they are the axes of the true ellipse. A
        // plane inclined by 30° has tilt 0.5 and a quarter of the spheroid's e2.
        cut_e2_ = e2 * tilt * tilt;
        cut_b_over_a_ = std::sqrt(1 - cut_e2_);
        pe_mu_rectifying_constants(&rectifying_, PE_AUX_FORWARD | PE_AUX_INVERSE, cut_e2_);
        rectifying_radius_ = pe_rect_r(radius_, cut_e2_);
        // Comes last because rectifying_angle reads the axes, the axis ratio and the constants set
        // above.
        start_mu_ = rectifying_angle(start);
    }

    pe_lam_phi_t position(double distance) const {
        // Distance is proportional to the rectifying angle, so walking is an addition; wrapping
        // lets the line run round the ellipse repeatedly.
        const double mu = pe_delta(start_mu_ + distance / rectifying_radius_);
        const double angle = pe_mu_to_phi_wconst(&rectifying_, cut_e2_, mu);
        // Turns the cut's geodetic angle into its parametric one, the angle on the circle; `scale`
        // then brings the vector to the circle's radius.
        const double along = std::cos(angle), across = cut_b_over_a_ * std::sin(angle);
        const double scale = radius_ / std::sqrt(along * along + across * across);
        const Vector p = centre_ + level_ * (along * scale) + steepest_ * (across * scale);
        // The z axis is still stretched, so the tangent of the latitude on the sphere is divided
        // by b/a to give the geodetic latitude. The longitude counts from the start.
        return {std::atan2(p.y, p.x),
                std::atan2(p.z, b_over_a_ * std::sqrt(p.x * p.x + p.y * p.y))};
    }

    // The shorter way to a point of the cut; negative when that is backwards.
    double distance_to(pe_lam_phi_t point) const {
        return rectifying_radius_ * pe_delta(rectifying_angle(on_sphere(point)) - start_mu_);
    }

    // The direction of travel at a point of the cut, split into its east and north parts. Its
    // length is left alone, since atan2 needs just their ratio.
    double azimuth_at(pe_lam_phi_t point) const {
        const pe_sin_cos_t longitude = exact_sin_cos(point.lam),
                           latitude = exact_sin_cos(point.phi);
        // The circle's centre lies along the normal and drops out of the cross product, so this is
        // tangent to the circle even when the plane misses the spheroid's centre.
        const Vector ahead = normal_.cross(on_sphere(point));
        const double away_from_axis = ahead.x * longitude.cos + ahead.y * longitude.sin;
        return std::atan2(ahead.y * longitude.cos - ahead.x * longitude.sin,
                          b_over_a_ * ahead.z * latitude.cos - away_from_axis * latitude.sin);
    }

private:
    Vector on_sphere(pe_lam_phi_t point) const {
        const pe_sin_cos_t longitude = exact_sin_cos(point.lam),
                           latitude = exact_sin_cos(point.phi);
        // The prime vertical radius in semi-major axes. With it the result has length 1, because
        // cos²φ + (1 - e2) sin²φ is the very expression under the root.
        const double n = 1 / std::sqrt(1 - e2_ * latitude.sin * latitude.sin);
        return Vector{latitude.cos * longitude.cos, latitude.cos * longitude.sin,
                      b_over_a_ * latitude.sin} *
               n;
    }

    // The inverse of the steps in `position`: from the angle on the circle to the cut's geodetic
    // angle and on to the rectifying one. A point off the plane would be measured by its
    // projection.
    double rectifying_angle(Vector p) const {
        const double angle = std::atan2(p.dot(steepest_), cut_b_over_a_ * p.dot(level_));
        return pe_phi_to_mu_wconst(&rectifying_, cut_e2_, angle);
    }

    double e2_, b_over_a_;
    Vector normal_; // the line runs counter-clockwise around it
    Vector centre_, level_, steepest_;
    double radius_;
    double cut_e2_, cut_b_over_a_;
    pe_rectifying_consts_t rectifying_;
    double rectifying_radius_, start_mu_;
};

// Expects points that share_a_meridian accepts and degenerate_measure has not answered, so two
// opposite poles don't get here.
Measure along_meridian(double a, double e2, pe_lam_phi_t from, pe_lam_phi_t to) {
    const bool from_pole = pe_is_half_pi(from.phi), to_pole = pe_is_half_pi(to.phi);
    const double q1 = pe_q(a, e2, from.phi), q2 = pe_q(a, e2, to.phi);
    if (!from_pole && !to_pole && std::abs(pe_delta(to.lam - from.lam)) > PE_HALF_PI) {
        // On opposite meridians the way leads over the nearer pole, and both azimuths point at it.
        // Latitudes 80° and 70° on a sphere give 180° - 150° = 30°, the sum of 10° and 20° to the
        // pole.
        const double polewards = from.phi + to.phi > 0 ? 0 : PE_PI;
        return {2 * pe_q90(a, e2) - std::abs(q1 + q2), polewards, polewards};
    }
    const double azimuth = to.phi > from.phi ? 0 : PE_PI;
    return {std::abs(q2 - q1), from_pole ? pole_azimuth(from.phi, to.lam) : azimuth,
            to_pole ? pole_azimuth(to.phi, from.lam) : PE_PI - azimuth};
}

// The azimuth at latitude `phi1` of the plane that also holds `to`.
double section_azimuth(double e2, double phi1, pe_lam_phi_t to, Plane_through plane) {
    const double sin1 = std::sin(phi1), sin2 = std::sin(to.phi), cos2 = std::cos(to.phi);
    const double cos1 = std::cos(phi1), half = std::sin(to.lam / 2);
    // `rise + bend` equals cos φ1 sin φ2 - sin φ1 cos φ2 cos λ. Writing 1 - cos λ as 2 sin²(λ/2)
    // keeps the digits that nearby points would lose in the subtraction. With e2 = 0 both formulas
    // below become the great circle's.
    const double rise = std::sin(to.phi - phi1), bend = sin1 * cos2 * 2 * half * half;
    const double east = cos2 * std::sin(to.lam);
    const double w1_squared = 1 - e2 * sin1 * sin1;
    if (plane == Plane_through::centre)
        return std::atan2(east * w1_squared, (1 - e2) * (rise + bend));

    // sin φ2 - (W2/W1) sin φ1, written so that short lines lose no digits.
    const double w1 = std::sqrt(w1_squared), w2 = std::sqrt(1 - e2 * sin2 * sin2);
    const double sine_gap = 2 * std::cos((to.phi + phi1) / 2) * std::sin((to.phi - phi1) / 2);
    const double gap = sine_gap * (1 + e2 * sin1 * (sin1 + sin2) / (w1 * (w1 + w2)));
    return std::atan2(east, rise + bend - e2 * cos1 * gap);
}

Measure measure_section(double a, double e2, pe_lam_phi_t from, pe_lam_phi_t to,
                        Plane_through plane) {
    // Points that fix no plane must be answered first, and meridians next; the general case then
    // has a longitude difference clear of 0 and π.
    if (const auto measure = degenerate_measure(a, e2, from, to))
        return *measure;
    if (share_a_meridian(from, to))
        return along_meridian(a, e2, from, to);

    // Plane_section starts on longitude 0, so the second point is turned by the first one's
    // longitude; azimuths don't change by that.
    to.lam = pe_delta(to.lam - from.lam);
    const double azimuth = section_azimuth(e2, from.phi, to, plane);
    const Plane_section section(e2, from.phi, azimuth, plane);
    // In semi-major axes, so the limit of -1 below is one `a`: a slightly negative value from
    // rounding doesn't turn the line round. Going backwards, `onwards` already points from the
    // second point to the first.
    const double distance = section.distance_to(to), onwards = section.azimuth_at(to);
    // The plane of a normal section misses the centre: near the antipode the other way round can
    // be the shorter one.
    if (distance < -1 && plane == Plane_through::vertical)
        return {-a * distance, opposite(azimuth), onwards};
    return {a * std::abs(distance), azimuth, opposite(onwards)};
}

pe_lam_phi_t walk_section(double a, double e2, double lam, double phi, double distance,
                          double azimuth, Plane_through plane) {
    if (pe_is_tiny(distance))
        return {lam, phi};
    azimuth = distance < 0 ? opposite(pe_delta(azimuth)) : pe_delta(azimuth);
    const pe_lam_phi_t start = principal(lam, phi);
    // At a pole the section starts on longitude 0 and the azimuth alone picks the meridian: 150°
    // from the north pole follows the meridian 30°. Adding the given longitude there would turn
    // the line.
    const Departure departure(start, azimuth);
    const pe_lam_phi_t end =
        Plane_section(e2, start.phi, azimuth, plane).position(std::abs(distance) / a);
    return arrival(departure.origin + end.lam, end.phi, departure.meridian);
}

} // namespace
} // namespace Pe_lines

void pe_great_elliptic_distance(double a, double e2, double lam1, double phi1, double lam2,
                                double phi2, double* distance, double* az12, double* az21) {
    using namespace Pe_lines;
    // On a sphere the vertical passes through the centre, so both kinds of section are the great
    // circle and hand over to its functions.
    if (e2 < PE_EPS)
        return pe_great_circle_distance(a, lam1, phi1, lam2, phi2, distance, az12, az21);
    store(
        measure_section(a, e2, principal(lam1, phi1), principal(lam2, phi2), Plane_through::centre),
        distance, az12, az21);
}

void pe_great_elliptic_coordinate(double a, double e2, double lam1, double phi1, double distance,
                                  double azimuth, double* lam2, double* phi2) {
    using namespace Pe_lines;
    if (e2 < PE_EPS)
        return pe_great_circle_coordinate(a, lam1, phi1, distance, azimuth, lam2, phi2);
    store(walk_section(a, e2, lam1, phi1, distance, azimuth, Plane_through::centre), lam2, phi2);
}

void pe_normal_section_distance(double a, double e2, double lam1, double phi1, double lam2,
                                double phi2, double* distance, double* az12, double* az21) {
    using namespace Pe_lines;
    if (e2 < PE_EPS)
        return pe_great_circle_distance(a, lam1, phi1, lam2, phi2, distance, az12, az21);
    store(measure_section(a, e2, principal(lam1, phi1), principal(lam2, phi2),
                          Plane_through::vertical),
          distance, az12, az21);
}

void pe_normal_section_coordinate(double a, double e2, double lam1, double phi1, double distance,
                                  double azimuth, double* lam2, double* phi2) {
    using namespace Pe_lines;
    if (e2 < PE_EPS)
        return pe_great_circle_coordinate(a, lam1, phi1, distance, azimuth, lam2, phi2);
    store(walk_section(a, e2, lam1, phi1, distance, azimuth, Plane_through::vertical), lam2, phi2);
}
