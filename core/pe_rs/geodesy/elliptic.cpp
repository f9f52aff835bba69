/*
 * Evaluates elliptic integrals of all three kinds and Jacobi's functions, for real and complex
 * arguments. An incomplete integral splits its amplitude into whole half turns, counted by the
 * complete integral, and a rest whose sine and cosine go to Carlson's forms; these bring their
 * arguments together until a short series is enough. The way back from argument to amplitude runs
 * through the arithmetic-geometric mean, and a parameter above 1 is first replaced by its
 * reciprocal. Complex values are put together from real ones at m and 1 - m. Nothing is kept
 * between calls, and failure travels through the results as NaN.
 */
#include "core/pe_rs/geodesy/elliptic.h"

#include "core/pe_rs/geodesy/complex.h"
#include "core/pe_rs/geodesy/radii.h"

#include <algorithm>

namespace {

// Each duplication takes the root of the arguments' ratio until they are near, then quarters their
// spread: 20 suffice for any doubles in the domain, and outside it none do.
constexpr int max_duplications = 40;

// The series that follow leave out terms from the sixth order on, about (1e-4)^6 = 1e-24 and so
// below double precision. NaN fails these comparisons, so bad arguments run out the passes and end
// as NaN.
bool duplication_is_done(double dx, double dy, double dz) {
    return std::abs(dx) < 1e-4 && std::abs(dy) < 1e-4 && std::abs(dz) < 1e-4;
}

// An amplitude within ±π/2, as Carlson's forms of the incomplete integrals take it.
struct Principal_amplitude {
    // w2 is 1 - m·s², written as a sum so that nothing cancels near s = 1 when m ≤ 1. For m > 1
    // rounding can take it just below zero at the singular amplitude, hence the clamp.
    Principal_amplitude(double sine, double cosine, double m)
        : s(sine), c2(cosine * cosine), w2(std::max(c2 + (1 - m) * s * s, 0.0)) {}

    double first_kind() const { return s * pe_rf(c2, w2, 1); }

    double second_kind(double m) const {
        // At m = 1 the integrand is cos φ, whose integral is s. The general form would fail at s =
        // ±1, where c2 and w2 are both zero and both Carlson integrals diverge.
        return m == 1 ? s : first_kind() - m / 3 * s * s * s * pe_rd(c2, w2, 1);
    }

    // The last argument, 1 - n·s², must stay positive; pe_iellint3amp sends amplitudes at or past
    // its zero elsewhere.
    double third_kind(double n) const {
        return first_kind() + n / 3 * s * s * s * pe_rj(c2, w2, 1, 1 - n * s * s);
    }

    // The order matters: members are initialised as declared, and w2 is computed from c2.
    double s, c2, w2;
};

// An integral with period π in its integrand: whole periods by `complete`, the rest by `principal`.
template <class Principal, class Complete>
double over_any_amplitude(double phi, double m, Principal principal, Complete complete) {
    // For φ = 4 this gives one period and a rest of 0.858, so the result is 2·complete +
    // principal(0.858). Within ±π/2 `complete` isn't called: it may be infinite, and zero times
    // infinity would be NaN.
    const double periods = std::abs(phi) <= PE_HALF_PI ? 0 : std::round(phi / PE_PI);
    const double rest = phi - periods * PE_PI;
    const double part = principal(Principal_amplitude(std::sin(rest), std::cos(rest), m));
    return periods == 0 ? part : 2 * periods * complete() + part;
}

// Brings φ to within ±π/2 by multiples of π: 2 becomes 2 - π = -1.142. std::fmod keeps the sign,
// so the correction goes against it.
double fold_by_half_turns(double phi) {
    const double rest = std::fmod(phi, PE_PI);
    return std::abs(rest) > PE_HALF_PI ? rest - std::copysign(PE_PI, rest) : rest;
}

// Π(n; φ|m) at an amplitude that has reached the singular one, `limit`.
double third_kind_at_singularity(double phi, double limit) {
    return pe_eq_eps(std::abs(phi), limit, PE_EPS53) ? pe_sign(phi) * PE_INFINITY : PE_NAN;
}

// Past the singular amplitude Π(n; φ|m) exists only around the multiples of `period`.
double third_kind_past_singularity(double n, double phi, double m, double limit, double period) {
    // With n = 4, m = 2 and period π the limit is asin(0.5) = 0.524; φ = 3 folds to -0.142, inside
    // it. The call below then gets an amplitude short of the limit and can't come back here.
    double rest = std::fmod(phi, period);
    if (std::abs(rest) > limit)
        rest -= std::copysign(period, rest);
    return std::abs(rest) < limit ? pe_iellint3amp(n, rest, m)
                                  : third_kind_at_singularity(rest, limit);
}

// Π(n; φ|m) for n ≥ 1 and m < 1 (Abramowitz and Stegun 17.7.24 and 17.7.8).
double third_kind_hyperbolic(double n, double phi, double m) {
    const double sine = std::sin(phi);
    if (n == 1 && pe_eq_eps(sine * sine, 1, PE_EPS53))
        return pe_sign(sine) * PE_INFINITY;
    // The integrand has its pole at sin²φ = 1/n, and past that there is no value. The test is the
    // same before and after folding, since half turns leave sin² alone.
    if (sine * sine > 1 / n)
        return PE_NAN;
    phi = fold_by_half_turns(phi);
    const double t = pe_tan_eps(phi, PE_EPS53);
    const double w = pe_w(m, phi);
    // At n = 1 the general form would divide by p = 0, so F and E give the value directly; 1 - m
    // isn't zero because m < 1.
    if (n == 1)
        return pe_iellint1amp(phi, m) - (pe_iellint2amp(phi, m) - t * w) / (1 - m);
    const double p = std::sqrt((n - 1) * (1 - m / n));
    // The atanh argument reaches 1 at sin²φ = 1/n, which makes the result infinite there. The
    // remaining integral has characteristic m/n < 1, so the recursion doesn't return to this
    // function.
    return std::atanh(t * p / w) / p + (pe_iellint1amp(phi, m) - pe_iellint3amp(m / n, phi, m));
}

// am(u|m) for m < 1, by the descending Landen transformation (Abramowitz and Stegun 16.4).
double landen_amplitude(double u, double m) {
    constexpr int size = 50;
    double a[size], b[size], c[size];
    a[0] = 1;
    b[0] = std::sqrt(1 - m);
    const int steps = pe_agm(a, b, c, size);
    // Starts from φ_N = 2^N·a_N·u and halves back down to φ_0. With m = 0 one step is taken: φ =
    // 2u, c[1] = 0, and the loop gives u. c[0] is not set by pe_agm, and the loop stops before
    // reading it.
    double phi = std::ldexp(a[steps] * u, steps);
    for (int j = steps; j > 0; --j)
        phi = (phi + std::asin(c[j] / a[j] * std::sin(phi))) / 2;
    return phi;
}

// The real functions from which those of x + iy are put together (Abramowitz and Stegun 16.21).
struct Complex_jacobi {
    Complex_jacobi(double real, double imaginary, double parameter)
        : m(parameter), x(pe_jacobi(real, m)), y(pe_jacobi(imaginary, 1 - m)),
          divisor(y.cn * y.cn + m * x.sn * x.sn * y.sn * y.sn) {}

    // What the epsilon function of x + iy has beyond E(x|m) + i(y - E(y|1 - m)).
    pe_dcomp_t epsilon_coupling() const {
        // Both parts carry y.sn, which is zero at y = 0, so on the real axis the coupling vanishes
        // and E(x|m) is left.
        return {m * x.sn * x.cn * x.dn * y.sn * y.sn / divisor,
                x.dn * x.dn * y.sn * y.cn * y.dn / divisor};
    }

    // Initialised in this order: x and y need m, and the divisor needs all three.
    double m;
    pe_jacobi_t x, y;
    double divisor;
};

} // namespace

int pe_agm(double* a, double* b, double* c, int count) {
    for (int i = 0; i + 1 < count; ++i) {
        a[i + 1] = (a[i] + b[i]) * 0.5;
        b[i + 1] = std::sqrt(a[i] * b[i]);
        c[i + 1] = (a[i] - b[i]) * 0.5;
        // The mean converges quadratically: once the half difference is this small, the next one
        // is of the order of its square.
        if (std::abs(c[i + 1]) < PE_EPS)
            return i + 1;
    }
    return count - 1;
}

double pe_rf(double x, double y, double z) {
    for (int pass = 0; pass < max_duplications; ++pass) {
        const double mean = (x + y + z) / 3;
        const double dx = (mean - x) / mean, dy = (mean - y) / mean, dz = (mean - z) / mean;
        if (duplication_is_done(dx, dy, dz)) {
            // dx + dy + dz = 0 by the choice of mean, so two symmetric functions carry the whole
            // series. The root gives the scale: for (4, 4, 4) the deviations vanish and the result
            // is 1/√4 = 0.5.
            const double e2 = dx * dy - dz * dz, e3 = dx * dy * dz;
            return (1 + (e2 / 24 - 0.1 - 3.0 / 44 * e3) * e2 + e3 / 14) / std::sqrt(mean);
        }
        const double ry = std::sqrt(y), rz = std::sqrt(z);
        const double lambda = std::sqrt(x) * (ry + rz) + ry * rz;
        x = (x + lambda) * 0.25;
        y = (y + lambda) * 0.25;
        z = (z + lambda) * 0.25;
    }
    return PE_NAN;
}

double pe_rd(double x, double y, double z) {
    double sum = 0, weight = 1;
    for (int pass = 0; pass < max_duplications; ++pass) {
        // z counts three times because R_D(x, y, z) is R_J with z also as its fourth argument.
        const double mean = (x + y + 3 * z) * 0.2;
        const double dx = (mean - x) / mean, dy = (mean - y) / mean, dz = (mean - z) / mean;
        if (duplication_is_done(dx, dy, dz)) {
            const double ea = dx * dy, eb = dz * dz;
            const double ec = ea - eb, ed = ea - 6 * eb, ef = ed + 2 * ec;
            const double s1 = ed * (-3.0 / 14 + 9.0 / 88 * ed - 9.0 / 52 * dz * ef);
            const double s2 = dz * (ef / 6 + dz * (-9.0 / 22 * ec + dz * (3.0 / 26) * ea));
            return 3 * sum + weight * (1 + s1 + s2) / (mean * std::sqrt(mean));
        }
        const double ry = std::sqrt(y), rz = std::sqrt(z);
        const double lambda = std::sqrt(x) * (ry + rz) + ry * rz;
        // Each duplication splits off a term, weighted by a power of 1/4. It needs the old z and
        // the old weight, so it comes before the updates.
        sum += weight / (rz * (z + lambda));
        weight *= 0.25;
        x = (x + lambda) * 0.25;
        y = (y + lambda) * 0.25;
        z = (z + lambda) * 0.25;
    }
    return PE_NAN;
}

double pe_rc(double x, double y) {
    for (int pass = 0; pass < max_duplications; ++pass) {
        const double mean = (x + 2 * y) / 3;
        // R_C(x, y) is R_F(x, y, y), so y counts twice in the mean and x deviates by -2s. The
        // bound 5e-5 on s thus keeps x within 1e-4.
        const double s = (y - mean) / mean;
        if (std::abs(s) < 5e-5)
            return (1 + s * s * (0.3 + s * (1.0 / 7 + s * (0.375 + s * (9.0 / 22))))) /
                   std::sqrt(mean);
        const double lambda = 2 * std::sqrt(x) * std::sqrt(y) + y;
        x = (x + lambda) * 0.25;
        y = (y + lambda) * 0.25;
    }
    return PE_NAN;
}

double pe_rj(double x, double y, double z, double p) {
    double sum = 0, weight = 1;
    for (int pass = 0; pass < max_duplications; ++pass) {
        const double mean = (x + y + z + 2 * p) * 0.2;
        const double dx = (mean - x) / mean, dy = (mean - y) / mean, dz = (mean - z) / mean;
        if (duplication_is_done(dx, dy, dz)) {
            // dp needs no test of its own: dx + dy + dz + 2dp = 0, so it stays below 1.5e-4 when
            // the others pass.
            const double dp = (mean - p) / mean;
            const double ea = dx * (dy + dz) + dy * dz, eb = dx * dy * dz, ec = dp * dp;
            const double e2 = ea - 3 * ec, e3 = eb + 2 * dp * (ea - ec);
            const double s1 = 1 + e2 * (-3.0 / 14 + 9.0 / 88 * e2 - 9.0 / 52 * e3);
            const double s2 = eb * (1.0 / 6 + dp * (-6.0 / 22 + dp * (3.0 / 26)));
            const double s3 = dp * ea * (1.0 / 3 - dp * (3.0 / 22)) - dp * ec / 3;
            return 3 * sum + weight * (s1 + s2 + s3) / (mean * std::sqrt(mean));
        }
        const double rx = std::sqrt(x), ry = std::sqrt(y), rz = std::sqrt(z);
        const double lambda = rx * (ry + rz) + ry * rz;
        const double alpha = p * (rx + ry + rz) + rx * ry * rz;
        // As in pe_rd, the split-off term uses the values before the update, but with p apart from
        // z it takes an R_C instead of a plain quotient.
        sum += weight * pe_rc(alpha * alpha, p * (p + lambda) * (p + lambda));
        weight *= 0.25;
        x = (x + lambda) * 0.25;
        y = (y + lambda) * 0.25;
        z = (z + lambda) * 0.25;
        p = (p + lambda) * 0.25;
    }
    return PE_NAN;
}

double pe_ellint1(double m) {
    if (m < 1)
        return pe_rf(0, 1 - m, 1);
    return pe_eq_eps(m, 1, PE_EPS52) ? PE_INFINITY : PE_NAN;
}

double pe_ellint2(double m) {
    if (m < 1)
        return pe_rf(0, 1 - m, 1) - m / 3 * pe_rd(0, 1 - m, 1);
    return pe_eq_eps(m, 1, PE_EPS52) ? 1 : PE_NAN;
}

double pe_ellint3(double n, double m) {
    if (n == 0)
        return pe_ellint1(m);
    if (n == 1 || m == 1)
        return PE_INFINITY;
    if (n > 1 || m > 1)
        return PE_NAN;
    return pe_rf(0, 1 - m, 1) + n / 3 * pe_rj(0, 1 - m, 1, 1 - n);
}

double pe_iellint1amp(double phi, double m) {
    if (m > 1)
        return phi == 0 ? 0 : PE_NAN;
    if (m == 1) {
        const bool inside =
            std::abs(phi) <= PE_HALF_PI || pe_eq_eps(std::abs(phi), PE_HALF_PI, PE_EPS52);
        // atanh(sin φ) is the closed form at m = 1 and grows to a signed infinity at ±π/2; the
        // integral diverges beyond.
        return inside ? std::atanh(std::sin(phi)) : PE_NAN;
    }
    return over_any_amplitude(
        phi, m, [](const Principal_amplitude& rest) { return rest.first_kind(); },
        [m] { return pe_ellint1(m); });
}

double pe_iellint2amp(double phi, double m) {
    if (m > 1)
        return phi == 0 ? 0 : PE_NAN;
    // This holds at m = 1 too, where a half turn adds 2: φ = π gives one period, rest 0 and the
    // value 2.
    return over_any_amplitude(
        phi, m, [m](const Principal_amplitude& rest) { return rest.second_kind(m); },
        [m] { return pe_ellint2(m); });
}

double pe_iellint3amp(double n, double phi, double m) {
    if (n == 0)
        return pe_iellint1amp(phi, m);
    const double size = std::abs(phi);
    if (n < 1 && pe_eq_eps(m, 1, PE_EPS53) &&
        (size > PE_HALF_PI || pe_eq_eps(size, PE_HALF_PI, PE_EPS53)))
        return pe_sign(phi) * PE_INFINITY;
    if (n >= 1 && m < 1)
        return third_kind_hyperbolic(n, phi, m);
    if (m >= 1) {
        // The nearest amplitude at which the integrand breaks down, through its characteristic or
        // its root, whichever has the larger parameter.
        const double limit = std::asin(std::sqrt(1 / std::max(n, m)));
        if (m > 1 && n <= 1 && size > limit)
            return PE_NAN;
        if (m == 1 && n >= 1 && size >= limit)
            return third_kind_past_singularity(n, phi, m, limit, PE_TWO_PI);
        if (n > 1 && size >= limit)
            return pe_eq_eps(n, m, PE_EPS53) ? third_kind_at_singularity(phi, limit)
                                             : third_kind_past_singularity(n, phi, m, limit, PE_PI);
    }
    // What is left lies short of a singularity, or has both n and m below 1; for finite φ the
    // complete integral is needed only in the latter case.
    return over_any_amplitude(
        phi, m, [n](const Principal_amplitude& rest) { return rest.third_kind(n); },
        [n, m] { return pe_ellint3(n, m); });
}

double pe_iellint1(double u, double m) {
    // √(1 - m) can't start the mean for m > 1 and is zero at m = 1, so the amplitude comes from sn
    // there and stays within ±π/2. For m < 1 it grows with u without bound.
    return m >= 1 ? std::asin(pe_sn(u, m)) : landen_amplitude(u, m);
}

double pe_iellint2(double u, double m) {
    return pe_iellint2amp(pe_iellint1(u, m), m);
}

double pe_iellint3(double n, double u, double m) {
    return pe_iellint3amp(n, pe_iellint1(u, m), m);
}

pe_jacobi_t pe_jacobi(double u, double m) {
    if (m == 0)
        return {pe_sin_eps(u, PE_EPS52), pe_cos_eps(u, PE_EPS52), 1};
    if (m == 1)
        return {std::tanh(u), 1 / std::cosh(u), 1 / std::cosh(u)};
    // Jacobi's real transformation: sn(u|4) = sn(2u|1/4) / 2, while cn and dn change places. As
    // 1/m < 1, the recursion goes one level deep.
    if (m > 1) {
        const double modulus = std::sqrt(m);
        const pe_jacobi_t reciprocal = pe_jacobi(modulus * u, 1 / m);
        return {reciprocal.sn / modulus, reciprocal.dn, reciprocal.cn};
    }
    const double phi = landen_amplitude(u, m);
    const double sn = std::sin(phi), cn = std::cos(phi);
    // 1 - m·sn² as a sum of terms that aren't negative for m < 1, so the root exists even after
    // rounding.
    return {sn, cn, std::sqrt(cn * cn + (1 - m) * sn * sn)};
}

void pe_zsn(double x, double y, double m, double* re, double* im) {
    const Complex_jacobi f(x, y, m);
    *re = f.x.sn * f.y.dn / f.divisor;
    *im = f.x.cn * f.x.dn * f.y.sn * f.y.cn / f.divisor;
}

void pe_zcn(double x, double y, double m, double* re, double* im) {
    const Complex_jacobi f(x, y, m);
    *re = f.x.cn * f.y.cn / f.divisor;
    *im = -f.x.sn * f.x.dn * f.y.sn * f.y.dn / f.divisor;
}

void pe_zdn(double x, double y, double m, double* re, double* im) {
    const Complex_jacobi f(x, y, m);
    *re = f.x.dn * f.y.cn * f.y.dn / f.divisor;
    *im = -m * f.x.sn * f.x.cn * f.y.sn / f.divisor;
}

void pe_ziellint2(double x, double y, double m, double* re, double* im) {
    const pe_dcomp_t coupling = Complex_jacobi(x, y, m).epsilon_coupling();
    *re = pe_iellint2(x, m) + coupling.re;
    *im = y - pe_iellint2(y, 1 - m) + coupling.im;
}

pe_dcomp_t pe_dcomp_sn(pe_dcomp_t z, double m) {
    pe_dcomp_t result;
    pe_zsn(z.re, z.im, m, &result.re, &result.im);
    return result;
}

// Takes sn and cn in place of the amplitude that pe_ziellint2 works out. The cosine enters only
// squared, so this holds for amplitudes within ±π/2: |z.re| ≤ K(m) and |z.im| ≤ K(1 - m).
pe_dcomp_t pe_dcomp_iellint2(pe_dcomp_t z, double m) {
    const Complex_jacobi f(z.re, z.im, m);
    const pe_dcomp_t coupling = f.epsilon_coupling();
    return {Principal_amplitude(f.x.sn, f.x.cn, m).second_kind(m) + coupling.re,
            z.im - Principal_amplitude(f.y.sn, f.y.cn, 1 - m).second_kind(1 - m) + coupling.im};
}
