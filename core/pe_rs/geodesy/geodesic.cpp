// The inverse and direct problems of the geodesic. Section and equation numbers are those of
// Karney, "Algorithms for geodesics", Journal of Geodesy 87, 2013.

#include "core/pe_rs/geodesy/geodesic_series.h"
#include "core/pe_rs/geodesy/lines.h"

#include <algorithm>
#include <utility>

namespace Pe_lines {
namespace {

struct Geodesic_solution {
    double distance;             // in semi-major axes
    pe_sin_cos_t alpha1, alpha2; // the forward azimuths at both ends
};

// The positive root of k⁴ + 2k³ + (1 - x² - y²)k² - 2y²k - y² (55), by Vermeille's method.
double astroid_root(double x, double y) {
    const double p = x * x, q = y * y, r = (p + q - 1) / 6;
    if (q == 0 && r <= 0)
        return 0;
    const double s = p * q / 4, r3 = r * r * r;
    const double discriminant = s * (s + 2 * r3);
    double u = r;
    if (discriminant >= 0) {
        const double t = std::cbrt(s + r3 + pe_sign(s + r3) * std::sqrt(discriminant));
        u += t + (t != 0 ? r * r / t : 0);
    } else {
        u += 2 * r * std::cos(std::atan2(std::sqrt(-discriminant), -(s + r3)) / 3);
    }
    const double v = std::sqrt(u * u + q);
    const double u_plus_v = u < 0 ? q / (v - u) : u + v;
    const double w = (u_plus_v - q) / (2 * v);
    return u_plus_v / (std::sqrt(u_plus_v + w * w) + w);
}

// The inverse problem in the canonical position (44): phi1 ≤ 0, |phi2| ≤ |phi1|, 0 < lam12 < π.
// There the longitude at which a geodesic from the first point reaches the second's latitude grows
// with its azimuth, so that a bracket keeps Newton's method safe.
class Inverse_problem {
public:
    Inverse_problem(double e2, double phi1, double phi2, double lam12)
        : b_over_a_(std::sqrt(1 - e2)), f_(e2 / (1 + b_over_a_)), n_(f_ / (2 - f_)),
          second_e2_(e2 / (1 - e2)), lam12_(lam12), lambda_(sin_cos(lam12)),
          beta1_(parametric_latitude(b_over_a_, phi1)),
          beta2_(parametric_latitude(b_over_a_, phi2)) {
        // cos²β2 - cos²β1, from whichever function tells the latitudes apart better.
        latitude_gap_ = beta1_.cos < -beta1_.sin
                            ? (beta2_.cos - beta1_.cos) * (beta2_.cos + beta1_.cos)
                            : (beta1_.sin - beta2_.sin) * (beta1_.sin + beta2_.sin);
        if (latitude_gap_ <= 0) {
            latitude_gap_ = 0;
            beta2_ = {std::copysign(beta1_.sin, beta2_.sin), beta1_.cos};
        }
        w1_ = std::sqrt(1 + second_e2_ * square(beta1_.sin));
        w2_ = std::sqrt(1 + second_e2_ * square(beta2_.sin));
    }

    Geodesic_solution solve() const {
        if (beta1_.sin == 0 && lam12_ <= b_over_a_ * PE_PI)
            return {lam12_, {1, 0}, {1, 0}};
        const pe_sin_cos_t rise = angle_difference(beta2_, beta1_);
        if (rise.cos >= 0 && rise.sin < 0.5 && beta2_.cos * lam12_ < 0.5)
            return solve_short_line();
        return refine(first_azimuth_of_long_line());
    }

private:
    // A geodesic from the first point as far as the second one's latitude.
    struct Trial {
        double miss; // its longitude there, less that of the second point
        double arc, epsilon;
        pe_sin_cos_t sigma1, sigma2, alpha2;
    };

    // The azimuth of the great circle over a longitude `omega` on the auxiliary sphere (49), times
    // the sine of its arc.
    pe_sin_cos_t spherical_azimuth(pe_sin_cos_t omega) const {
        const double bend = beta2_.cos * beta1_.sin * square(omega.sin) / (1 + std::abs(omega.cos));
        return {beta2_.cos * omega.sin, omega.cos >= 0 ? angle_difference(beta2_, beta1_).sin + bend
                                                       : angle_sum(beta2_, beta1_).sin - bend};
    }

    // Starts from the sphere that fits at the mean latitude (48), which within a metre is exact.
    Geodesic_solution solve_short_line() const {
        const double sin2 = square(beta1_.sin + beta2_.sin), cos2 = square(beta1_.cos + beta2_.cos);
        const double radius = b_over_a_ * std::sqrt(1 + second_e2_ * sin2 / (sin2 + cos2));
        const pe_sin_cos_t omega = sin_cos(lam12_ / radius);
        const pe_sin_cos_t alpha1 = spherical_azimuth(omega);
        const double sin_arc = std::sqrt(square(alpha1.sin) + square(alpha1.cos));
        if (sin_arc > 3e-8)
            return refine(alpha1);
        const double north = angle_difference(beta2_, beta1_).sin -
                             beta1_.cos * beta2_.sin * 2 * square(std::sin(lam12_ / radius / 2));
        return {radius * sin_arc, alpha1, {beta1_.cos * omega.sin, north}};
    }

    pe_sin_cos_t first_azimuth_of_long_line() const {
        const pe_sin_cos_t alpha1 = spherical_azimuth(lambda_);
        const double cos_arc = beta1_.sin * beta2_.sin + beta1_.cos * beta2_.cos * lambda_.cos;
        const double antipodal_reach = 6 * n_ * PE_PI * square(beta1_.cos);
        if (n_ > 0.1 || cos_arc >= 0 ||
            square(alpha1.sin) + square(alpha1.cos) >= square(antipodal_reach))
            return alpha1;

        // Near the antipode the geodesics are straight lines with an astroid as their envelope.
        const double epsilon = expansion_parameter(second_e2_ * square(beta1_.sin));
        const double unit = f_ * beta1_.cos * lag_scale(n_, epsilon) * PE_PI;
        const double x = (lam12_ - PE_PI) / unit;
        const double y = angle_sum(beta2_, beta1_).sin / (unit * beta1_.cos);
        if (y > -200 * PE_EPS52 && x > -1 - 1.5e-5) {
            const double sine = std::min(1.0, -x);
            return {sine, -std::sqrt(1 - sine * sine)};
        }
        const double k = astroid_root(x, y);
        const pe_sin_cos_t shortfall = sin_cos(-unit * x * k / (1 + k));
        return spherical_azimuth({shortfall.sin, -shortfall.cos});
    }

    Trial shoot(pe_sin_cos_t alpha1) const {
        if (beta1_.sin == 0 && alpha1.cos == 0)
            alpha1.cos = -vanishing; // the equator itself has been ruled out
        const double sin_alpha0 = alpha1.sin * beta1_.cos;
        const double cos2_alpha0 = square(alpha1.cos) + square(alpha1.sin * beta1_.sin);
        const double north1 = alpha1.cos * beta1_.cos;
        const double north2 = std::sqrt(north1 * north1 + latitude_gap_);
        const double scale = 1 / std::sqrt(cos2_alpha0);

        Trial trial;
        trial.alpha2 = {sin_alpha0, north2};
        trial.sigma1 = {beta1_.sin * scale, north1 * scale};
        trial.sigma2 = {beta2_.sin * scale, north2 * scale};
        const pe_sin_cos_t arc = angle_difference(trial.sigma2, trial.sigma1);
        trial.arc = std::atan2(std::max(0.0, arc.sin), arc.cos);
        trial.epsilon = expansion_parameter(second_e2_ * cos2_alpha0);

        pe_sin_cos_t omega =
            angle_difference({sin_alpha0 * beta2_.sin, north2}, {sin_alpha0 * beta1_.sin, north1});
        omega.sin = std::max(0.0, omega.sin);
        const pe_sin_cos_t excess = angle_difference(omega, lambda_);
        double c[5];
        lag_series(n_, trial.epsilon, c);
        const double lag =
            f_ * sin_alpha0 * lag_scale(n_, trial.epsilon) *
            (trial.arc + (sine_series(c, trial.sigma2) - sine_series(c, trial.sigma1)));
        trial.miss = std::atan2(excess.sin, excess.cos) - lag;
        return trial;
    }

    // The derivative of the miss by the azimuth (46, 47).
    double slope(const Trial& trial) const {
        if (trial.alpha2.cos == 0)
            return -2 * b_over_a_ * w1_ / beta1_.sin;
        const pe_sin_cos_t s1 = trial.sigma1, s2 = trial.sigma2;
        const double reduced_length =
            w2_ * (s1.cos * s2.sin) - w1_ * (s1.sin * s2.cos) -
            s1.cos * s2.cos * reduced_length_integral(trial.epsilon, trial.arc, s1, s2);
        return reduced_length * b_over_a_ / trial.alpha2.cos;
    }

    Geodesic_solution refine(pe_sin_cos_t guess) const {
        constexpr int newton_passes = 20, all_passes = newton_passes + 64;
        pe_sin_cos_t alpha1 = guess.sin > 0 ? normalized(guess.sin, guess.cos) : pe_sin_cos_t{1, 0};
        pe_sin_cos_t low{vanishing, 1}, high{vanishing, -1};
        double tolerance = PE_EPS52;
        for (int pass = 0;; ++pass) {
            const Trial trial = shoot(alpha1);
            if (!(std::abs(trial.miss) >= tolerance) || pass == all_passes)
                return {length(trial), alpha1, trial.alpha2};
            if (trial.miss > 0 && angle_difference(high, alpha1).sin > 0)
                high = alpha1;
            else if (trial.miss < 0 && angle_difference(alpha1, low).sin > 0)
                low = alpha1;

            // Where rounding keeps the miss from vanishing, a little more must do.
            tolerance = std::abs(trial.miss) <= 16 * PE_EPS52 ? 8 * PE_EPS52 : PE_EPS52;
            const double rate = slope(trial), step = -trial.miss / rate;
            pe_sin_cos_t next{0, 0};
            if (pass < newton_passes && rate > 0 && std::abs(step) < PE_PI)
                next = angle_sum(alpha1, small_sin_cos(step));
            if (!(next.sin > 0))
                next = {low.sin + high.sin, low.cos + high.cos};
            alpha1 = normalized(next.sin, next.cos);
        }
    }

    double length(const Trial& trial) const {
        double c[6];
        distance_series(trial.epsilon, c);
        return b_over_a_ * distance_scale(trial.epsilon) *
               (trial.arc + (sine_series(c, trial.sigma2) - sine_series(c, trial.sigma1)));
    }

    double b_over_a_, f_, n_, second_e2_;
    double lam12_;
    pe_sin_cos_t lambda_, beta1_, beta2_;
    double latitude_gap_;
    double w1_, w2_;
};

// Mirrors and reverses the problem into the canonical position, and the solution out of it.
Geodesic_solution solve_inverse(double e2, double phi1, double phi2, double lam12) {
    const bool symmetric = pe_eq(phi1, -phi2);
    if (symmetric)
        phi2 = -phi1;
    const bool reversed = std::abs(phi1) < std::abs(phi2);
    if (reversed)
        std::swap(phi1, phi2);
    const double north = phi1 < -PE_EPS ? 1 : -1; // on the equator this picks the northern route
    Geodesic_solution line =
        Inverse_problem(e2, north * phi1, north * phi2, std::abs(lam12)).solve();

    // Between opposite latitudes the two azimuths can change places.
    if (symmetric && !pe_is_tiny(phi1) && line.alpha1.cos < 0)
        std::swap(line.alpha1, line.alpha2);
    if (reversed)
        std::swap(line.alpha1, line.alpha2);
    for (pe_sin_cos_t* alpha : {&line.alpha1, &line.alpha2}) {
        alpha->sin *= pe_sign(lam12);
        alpha->cos *= reversed ? -north : north;
    }
    return line;
}

} // namespace
} // namespace Pe_lines

void pe_geodesic_distance(double a, double e2, double lam1, double phi1, double lam2, double phi2,
                          double* distance, double* az12, double* az21) {
    using namespace Pe_lines;
    const pe_lam_phi_t from = principal(lam1, phi1), to = principal(lam2, phi2);
    if (e2 < PE_EPS || share_a_meridian(from, to))
        return pe_great_elliptic_distance(a, e2, lam1, phi1, lam2, phi2, distance, az12, az21);
    if (const auto measure = degenerate_measure(a, e2, from, to))
        return store(*measure, distance, az12, az21);

    const Geodesic_solution line = solve_inverse(e2, from.phi, to.phi, pe_delta(to.lam - from.lam));
    store(distance, a * line.distance);
    if (az12)
        *az12 = std::atan2(line.alpha1.sin, line.alpha1.cos);
    if (az21)
        *az21 = std::atan2(-line.alpha2.sin, -line.alpha2.cos);
}

void pe_geodesic_coordinate(double a, double e2, double lam1, double phi1, double distance,
                            double azimuth, double* lam2, double* phi2) {
    if (e2 < PE_EPS || pe_is_half_pi(phi1) || Pe_lines::is_meridional(pe_delta(azimuth)))
        return pe_great_elliptic_coordinate(a, e2, lam1, phi1, distance, azimuth, lam2, phi2);
    Pe_lines::store(Pe_geodesic_line(a, e2, lam1, phi1, azimuth).position(distance), lam2, phi2);
}
