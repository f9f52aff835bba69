/*
 * Follows one geodesic by way of an auxiliary sphere, on which it is a great circle. The
 * constructor works out the start and the series coefficients once, and the queries only read
 * them. position() turns a distance into an arc from the start, while after_longitude() and
 * at_equator() look for the arc of a crossing; point_at() then makes a longitude and latitude of
 * the arc that was found.
 */
#include "core/pe_rs/geodesy/geodesic_line.h"

#include "core/pe_rs/geodesy/geodesic_series.h"

#include <algorithm>

// b_over_a_ is computed from e2_, so e2_ must stay declared before it.
Pe_geodesic_line::Pe_geodesic_line(double a, double e2, double lam, double phi, double azimuth)
    : e2_(e2 < PE_EPS ? 0 : e2), b_over_a_(std::sqrt(1 - e2_)) {
    using namespace Pe_lines;
    const pe_lam_phi_t start = principal(lam, phi);
    azimuth = pe_delta(azimuth);
    const Departure departure(start, azimuth);
    origin_ = departure.origin;
    meridian_ = departure.meridian;

    beta1_ = parametric_latitude(b_over_a_, start.phi);
    alpha1_ = exact_sin_cos(azimuth);
    // Clairaut's relation, with the cosine as a sum of squares because 1 - sin² would cancel near
    // the equator. Starting due east at β1 = 60° gives 0.5 and 0.866, so the line goes no further
    // north than 60°.
    alpha0_ = {alpha1_.sin * beta1_.cos,
               std::sqrt(square(alpha1_.cos) + square(alpha1_.sin * beta1_.sin))};
    // Along the equator there is no node and normalized() would divide by zero, so the start
    // serves as one.
    sigma1_ =
        alpha0_.cos == 0 ? pe_sin_cos_t{0, 1} : normalized(beta1_.sin, beta1_.cos * alpha1_.cos);
    epsilon_ = expansion_parameter(square(alpha0_.cos) * (e2_ / (1 - e2_)));

    double to_distance[6];
    distance_series(epsilon_, to_distance);
    radius_ = a * b_over_a_ * distance_scale(epsilon_);
    tau_minus_sigma1_ = sine_series(to_distance, sigma1_);
    tau1_ = angle_sum(sigma1_, small_sin_cos(tau_minus_sigma1_));
    arc_series(epsilon_, arc_series_);

    // e2 is (1 - b/a)(1 + b/a), so this f is 1 - b/a without its cancellation.
    const double f = e2_ / (1 + b_over_a_), n = f / (2 - f);
    lag_factor_ = f * alpha0_.sin * lag_scale(n, epsilon_);
    lag_series(n, epsilon_, lag_series_);
    lag1_ = sine_series(lag_series_, sigma1_);
}

pe_lam_phi_t Pe_geodesic_line::position(double distance) const {
    using namespace Pe_lines;
    const double tau12 = distance / radius_;
    const pe_sin_cos_t tau = angle_sum(tau1_, sin_cos(tau12));
    const double sigma_minus_tau = sine_series(arc_series_, tau);
    // Kept as a plain number, since the lag in longitude goes on growing with whole turns that a
    // sine and cosine forget.
    double arc = tau12 + (sigma_minus_tau + tau_minus_sigma1_);
    pe_sin_cos_t sigma = angle_sum(tau, small_sin_cos(sigma_minus_tau));
    if (e2_ > 0.02) { // the reverted series falls behind the direct one: one Newton step
        const double step = tau12 - scaled_distance(arc, sigma);
        arc += step;
        sigma = angle_sum(sigma, small_sin_cos(step));
    }
    return point_at(arc, sigma);
}

Pe_geodesic_line::Crossing Pe_geodesic_line::after_longitude(double span) const {
    using namespace Pe_lines;
    // Newton's method on omega, the longitude on the auxiliary sphere. The true longitude grows
    // with it at a rate between b/a and 1, which brackets the root.
    double omega = span, arc = 0;
    for (int pass = 0; pass < 20; ++pass) {
        const pe_sin_cos_t turn = sin_cos(omega);
        // The absolute values, here and of the lag below, treat a westward line as its eastward
        // mirror image.
        arc = std::atan2(turn.sin * beta1_.cos,
                         turn.sin * beta1_.sin * alpha1_.cos + turn.cos * std::abs(alpha1_.sin));
        // omega can pass π, as when `span` is π, and the arc then belongs beyond half a turn.
        if (arc < 0)
            arc += PE_TWO_PI;
        const pe_sin_cos_t sigma = angle_sum(sigma1_, sin_cos(arc));
        const double rate = std::sqrt(1 - e2_ * (1 - square(alpha0_.cos * sigma.sin)));
        const double step = (omega - std::abs(longitude_lag(arc, sigma)) - span) / rate;
        if (!(std::abs(step) > PE_EPS52 * omega))
            break;
        omega = std::clamp(omega - step, span, span / b_over_a_);
    }
    return crossing_at(arc);
}

Pe_geodesic_line::Crossing Pe_geodesic_line::at_equator() const {
    // The arc to the nearer node: a sigma1 of -0.3 gives 0.3, one of 2.9 gives π - 2.9 = 0.24.
    return crossing_at(std::atan2(std::abs(sigma1_.sin), std::abs(sigma1_.cos)));
}

pe_lam_phi_t Pe_geodesic_line::point_at(double arc, pe_sin_cos_t sigma) const {
    using namespace Pe_lines;
    const double cos_beta = std::sqrt(square(alpha0_.sin) + square(alpha0_.cos * sigma.cos));
    const double phi = std::atan(alpha0_.cos * sigma.sin / (b_over_a_ * cos_beta));
    const pe_sin_cos_t omega = angle_difference({alpha0_.sin * sigma.sin, sigma.cos},
                                                {alpha0_.sin * sigma1_.sin, sigma1_.cos});
    const double lam = std::atan2(omega.sin, omega.cos) - longitude_lag(arc, sigma);
    return arrival(origin_ + lam, phi, meridian_);
}

double Pe_geodesic_line::longitude_lag(double arc, pe_sin_cos_t sigma) const {
    return lag_factor_ * (arc + (Pe_lines::sine_series(lag_series_, sigma) - lag1_));
}

double Pe_geodesic_line::scaled_distance(double arc, pe_sin_cos_t sigma) const {
    double to_distance[6];
    Pe_lines::distance_series(epsilon_, to_distance);
    return arc + (Pe_lines::sine_series(to_distance, sigma) - tau_minus_sigma1_);
}

Pe_geodesic_line::Crossing Pe_geodesic_line::crossing_at(double arc) const {
    const pe_sin_cos_t sigma = Pe_lines::angle_sum(sigma1_, Pe_lines::sin_cos(arc));
    // Negating both arguments of atan2 turns the forward azimuth round by π.
    return {point_at(arc, sigma), radius_ * std::abs(scaled_distance(arc, sigma)),
            std::atan2(-alpha0_.sin, -alpha0_.cos * sigma.cos)};
}
