/*
 * Converts geodetic latitude phi to the authalic, conformal and rectifying latitudes and to two
 * with a scaled tangent, and back. The first three have two paths, chosen by e2: below
 * PE_AUX_SERIES_LIMIT a series whose coefficients the constants functions expand beforehand,
 * otherwise a closed form, whose inverse is found by iteration. A constants struct must therefore
 * be filled for the same e2, and with the flag of the direction wanted, before a _wconst function
 * reads it. The short forms, such as pe_phi_to_beta, do both steps at each call.
 */
#include "core/pe_rs/geodesy/latitudes.h"

#include "core/pe_rs/geodesy/elliptic.h"
#include "core/pe_rs/geodesy/radii.h"

#include <algorithm>

namespace {

// Row k holds the coefficient of sin 2(k+1)x as a polynomial without constant term, lowest power
// first: in e2 for the conformal and authalic latitudes, in n for the rectifying one.
using Series_table = double[7][7];

// For e2 = 0.00669438 the first row sums to -0.0033566, so at 45°, where sin 2φ is 1, χ lies 0.19°
// below φ.
constexpr Series_table phi_to_chi_table = {
    {-1.0 / 2, -5.0 / 24, -3.0 / 32, -281.0 / 5760, -7.0 / 240, -23453.0 / 1209600,
     -15353.0 / 1105920},
    {0, 5.0 / 48, 7.0 / 80, 697.0 / 11520, 93.0 / 2240, 114533.0 / 3870720, 20309.0 / 921600},
    {0, 0, -13.0 / 480, -461.0 / 13440, -1693.0 / 53760, -152953.0 / 5806080,
     -2504623.0 / 116121600},
    {0, 0, 0, 1237.0 / 161280, 131.0 / 10080, 429799.0 / 29030400, 185783.0 / 12773376},
    {0, 0, 0, 0, -367.0 / 161280, -308531.0 / 63866880, -239351.0 / 36495360},
    {0, 0, 0, 0, 0, 444337.0 / 638668800, 421111.0 / 237219840},
    {0, 0, 0, 0, 0, 0, -0.0002173240893944019},
};

// The reverted series, not the forward one with its signs changed: row 1 begins with 7/48 against
// 5/48 there. The two tables must be changed together.
constexpr Series_table chi_to_phi_table = {
    {1.0 / 2, 5.0 / 24, 1.0 / 12, 13.0 / 360, 3.0 / 160, 1033.0 / 86400, 21443.0 / 2419200},
    {0, 7.0 / 48, 29.0 / 240, 811.0 / 11520, 81.0 / 2240, 445.0 / 24192, 1367.0 / 134400},
    {0, 0, 7.0 / 120, 81.0 / 1120, 3029.0 / 53760, 41261.0 / 1161216, 293723.0 / 14515200},
    {0, 0, 0, 4279.0 / 161280, 883.0 / 20160, 1246019.0 / 29030400, 10395563.0 / 319334400},
    {0, 0, 0, 0, 2087.0 / 161280, 340807.0 / 12773376, 251927.0 / 7983360},
    {0, 0, 0, 0, 0, 150419.0 / 22809600, 0.016307526867422702},
    {0, 0, 0, 0, 0, 0, 2396347.0 / 691891200},
};

constexpr Series_table phi_to_beta_table = {
    {-1.0 / 3, -31.0 / 180, -59.0 / 560, -42811.0 / 604800, -605399.0 / 11975040,
     -0.03771903131774164, -0.028103213345957733},
    {0, 17.0 / 360, 61.0 / 1260, 76969.0 / 1814400, 215431.0 / 5987520, 0.03039299050403961,
     0.025106317130422894},
    {0, 0, -383.0 / 45360, -3347.0 / 259200, -1751791.0 / 119750400, -0.01489322667318148,
     -0.014527660868321003},
    {0, 0, 0, 6007.0 / 3628800, 201293.0 / 59875200, 0.004659863128861145, 0.005820225528806878},
    {0, 0, 0, 0, -5839.0 / 17107200, -0.0008638920327908423, -0.0015590726488279858},
    {0, 0, 0, 0, 0, 7.268428032179134e-5, 0.0002517739959249549},
    {0, 0, 0, 0, 0, 0, -0.000018601548066063426},
};

constexpr Series_table beta_to_phi_table = {
    {1.0 / 3, 31.0 / 180, 517.0 / 5040, 120389.0 / 1814400, 1362253.0 / 29937600,
     0.032662094794535274, 0.023353554499824156},
    {0, 23.0 / 360, 251.0 / 3780, 102287.0 / 1814400, 450739.0 / 9979200, 0.035538758108471236,
     0.0285767683103097},
    {0, 0, 761.0 / 45360, 47561.0 / 1814400, 434501.0 / 14968800, 0.028071918829056176,
     0.025466293397593},
    {0, 0, 0, 0.005009093915343916, 625511.0 / 59875200, 0.01428374584765127, 0.01594339011978452},
    {0, 0, 0, 0, 48017.0 / 29937600, 0.0041840877223648385, 0.006955425443924856},
    {0, 0, 0, 0, 0, 0.0005366632882822808, 0.001649183676844336},
    {0, 0, 0, 0, 0, 0, 0.0001878436562308182},
};

// In n every other power drops out, hence the zeros between the terms.
constexpr Series_table phi_to_mu_table = {
    {-3.0 / 2, 0, 9.0 / 16, 0, -3.0 / 32, 0, 57.0 / 2048},
    {0, 15.0 / 16, 0, -15.0 / 32, 0, 135.0 / 2048, 0},
    {0, 0, -35.0 / 48, 0, 105.0 / 256, 0, -105.0 / 2048},
    {0, 0, 0, 315.0 / 512, 0, -189.0 / 512, 0},
    {0, 0, 0, 0, -693.0 / 1280, 0, 693.0 / 2048},
    {0, 0, 0, 0, 0, 1001.0 / 2048, 0},
    {0, 0, 0, 0, 0, 0, -6435.0 / 14336},
};

constexpr Series_table mu_to_phi_table = {
    {3.0 / 2, 0, -27.0 / 32, 0, 269.0 / 512, 0, -6607.0 / 24576},
    {0, 21.0 / 16, 0, -55.0 / 32, 0, 6759.0 / 4096, 0},
    {0, 0, 151.0 / 96, 0, -417.0 / 128, 0, 87963.0 / 20480},
    {0, 0, 0, 1097.0 / 512, 0, -15543.0 / 2560, 0},
    {0, 0, 0, 0, 8011.0 / 2560, 0, -69119.0 / 6144},
    {0, 0, 0, 0, 0, 293393.0 / 61440, 0},
    {0, 0, 0, 0, 0, 0, 6459601.0 / 860160},
};

// Turns the harmonics into sin 2x times a polynomial in cos 2x, by Chebyshev's polynomials of the
// second kind, so that a conversion needs one sine and one cosine.
void expand_series(const Series_table& table, double variable, double (&p)[7]) {
    double c[7];
    double power = 1;
    for (int k = 0; k < 7; ++k) {
        double sum = 0;
        // Entry j belongs to the power j + 1. Horner's scheme can stop at column k because the
        // columns before it are zero; the power k + 1 that is left over is multiplied in below.
        for (int j = 6; j >= k; --j)
            sum = sum * variable + table[k][j];
        power *= variable;
        c[k] = sum * power;
    }
    // For example, sin 6x is sin 2x (4 cos² 2x - 1), so c[2] enters p[2] with 4 and p[0] with -1.
    p[0] = c[0] - c[2] + c[4] - c[6];
    p[1] = 2 * c[1] - 4 * c[3] + 6 * c[5];
    p[2] = 4 * c[2] - 12 * c[4] + 24 * c[6];
    p[3] = 8 * c[3] - 32 * c[5];
    p[4] = 16 * c[4] - 80 * c[6];
    p[5] = 32 * c[5];
    p[6] = 64 * c[6];
}

// Fills the series that `flags` asks for; returns whether the closed-form fields are wanted too.
template <class Constants>
bool fill_series(Constants& constants, int flags, double e2, double variable,
                 const Series_table& forward, const Series_table& inverse) {
    // PE_AUX_ALL fills both series whatever e2 is, and has the caller add the closed-form fields.
    // Other values prepare just the path that e2 will take.
    const bool all = flags == PE_AUX_ALL;
    if (!all && !(e2 < PE_AUX_SERIES_LIMIT))
        return true;
    if (all || (flags & PE_AUX_FORWARD))
        expand_series(forward, variable, constants.fwd);
    if (all || (flags & PE_AUX_INVERSE))
        expand_series(inverse, variable, constants.inv);
    return all;
}

bool maps_to_itself(double e2, double latitude) {
    // Returning early also keeps the closed forms from dividing by an e of 0 and from taking a
    // tangent at a pole.
    return e2 < PE_EPS || latitude == 0 || pe_is_half_pi(latitude) || std::isnan(latitude);
}

// Snyder's q over 1 - e2.
double authalic_q(double e, double sin_phi) {
    // Needs e above 0. As e shrinks both terms fall to sin φ, so in the north the sum is at least
    // 2 sin φ, which gives the inverse its first guess.
    const double es = e * sin_phi;
    return sin_phi / (1 - es * es) + std::atanh(es) / e;
}

// tan(χ/2 + π/4) over tan(φ/2 + π/4).
double conformal_ratio(const pe_conformal_consts_t& constants, double phi) {
    // Below 1 in the north and above 1 in the south, which pulls χ towards the equator on both
    // sides.
    const double es = constants.e * std::sin(phi);
    return std::pow((1 - es) / (1 + es), constants.half_e);
}

double scale_tangent(double latitude, double factor) {
    // Folds the angle to its distance from the equator, 0 to π/2, and later takes the side from
    // the sine: before scaling, 2.5 becomes 0.64 and 4 becomes -0.86.
    double folded = std::abs(std::fmod(latitude, PE_PI));
    if (folded > PE_HALF_PI)
        folded = PE_PI - folded;
    if (!pe_is_half_pi(folded))
        folded = std::atan(std::tan(folded) * factor);
    return folded * pe_sign(std::sin(latitude));
}

} // namespace

void pe_beta_authalic_constants(pe_authalic_consts_t* constants, int flags, double e2) {
    if (!fill_series(*constants, flags, e2, e2, phi_to_beta_table, beta_to_phi_table))
        return;
    constants->e = std::sqrt(e2);
    constants->two_e = 2 * constants->e;
    // The value at the pole. It lacks the factor 1 - e2 just as the numerator does later, so the
    // factor cancels in their ratio.
    constants->qp_ratio = authalic_q(constants->e, 1);
    constants->half_one_minus_e2 = (1 - e2) * 0.5;
}

void pe_chi_conformal_constants(pe_conformal_consts_t* constants, int flags, double e2) {
    if (!fill_series(*constants, flags, e2, e2, phi_to_chi_table, chi_to_phi_table))
        return;
    constants->e = std::sqrt(e2);
    constants->half_e = constants->e * 0.5;
}

void pe_mu_rectifying_constants(pe_rectifying_consts_t* constants, int flags, double e2) {
    // The series run in n, but fill_series still chooses the path by e2, as the conversions do.
    const double n = pe_third_flattening(e2);
    if (!fill_series(*constants, flags, e2, n, phi_to_mu_table, mu_to_phi_table))
        return;
    constants->half_e2 = 0.5 * e2;
    constants->complete_e = pe_ellint2(e2);
    constants->one_minus_e2 = 1 - e2;
}

double pe_phi_to_beta_wconst(const pe_authalic_consts_t* constants, double e2, double phi) {
    if (maps_to_itself(e2, phi))
        return phi;
    if (e2 < PE_AUX_SERIES_LIMIT)
        return pe_aux_series(constants->fwd, phi);
    const double ratio = authalic_q(constants->e, std::sin(phi)) / constants->qp_ratio;
    // Rounding near a pole can push the ratio past 1, where asin gives NaN.
    return std::asin(std::clamp(ratio, -1.0, 1.0));
}

double pe_beta_to_phi_wconst(const pe_authalic_consts_t* constants, double e2, double beta) {
    if (maps_to_itself(e2, beta))
        return beta;
    if (e2 < PE_AUX_SERIES_LIMIT)
        return pe_aux_series(constants->inv, beta);

    // Newton's method on sin φ: unlike that by φ, the derivative does not vanish at the poles, and
    // since q is convex the steps approach the root from above without oscillating.
    const double target = constants->qp_ratio * std::abs(std::sin(beta));
    // The root is at most target / 2, since q is at least twice the sine. With e2 = 0.5 and β =
    // 30° the target is 1.623, the guess 0.812 and the next value 0.697.
    double sine = std::min(1.0, target * 0.5);
    for (int pass = 0; pass < 500; ++pass) {
        const double w2 = 1 - e2 * sine * sine;
        // The derivative of authalic_q by the sine is 2 / w2², so this divides by it.
        const double step = (authalic_q(constants->e, sine) - target) * w2 * w2 * 0.5;
        sine -= step;
        // Steps stay positive until rounding takes over, so one that is negative, tiny or NaN ends
        // the search.
        if (!(step > PE_EPS))
            break;
    }
    return std::copysign(std::asin(std::min(sine, 1.0)), std::sin(beta));
}

double pe_phi_to_chi_wconst(const pe_conformal_consts_t* constants, double e2, double phi) {
    if (maps_to_itself(e2, phi))
        return phi;
    if (e2 < PE_AUX_SERIES_LIMIT)
        return pe_aux_series(constants->fwd, phi);
    const double t = std::tan(phi / 2 + PE_QUARTER_PI);
    return 2 * std::atan(t * conformal_ratio(*constants, phi)) - PE_HALF_PI;
}

double pe_chi_to_phi_wconst(const pe_conformal_consts_t* constants, double e2, double chi) {
    if (maps_to_itself(e2, chi))
        return chi;
    if (e2 < PE_AUX_SERIES_LIMIT)
        return pe_aux_series(constants->inv, chi);
    const double t = std::tan(chi / 2 + PE_QUARTER_PI);
    double phi = chi;
    for (int pass = 0; pass <= 30000; ++pass) {
        const double previous = phi;
        // φ also stands inside the ratio, so each pass inserts the previous value. The error
        // shrinks by a factor of about e2 or better: 0.5 halves it, while values near 1 need many
        // passes.
        phi = 2 * std::atan(t / conformal_ratio(*constants, phi)) - PE_HALF_PI;
        if (pe_eq(phi, previous) || std::isnan(phi))
            break;
    }
    return phi;
}

double pe_phi_to_mu_wconst(const pe_rectifying_consts_t* constants, double e2, double phi) {
    if (maps_to_itself(e2, phi))
        return phi;
    if (e2 < PE_AUX_SERIES_LIMIT)
        return pe_aux_series(constants->fwd, phi);
    // The meridian arc from the equator for a semi-major axis of 1; dividing it by its length to
    // the pole makes μ reach π/2 there.
    const double arc =
        pe_iellint2amp(phi, e2) - constants->half_e2 * std::sin(2 * phi) / pe_w(e2, phi);
    return arc / constants->complete_e * PE_HALF_PI;
}

double pe_mu_to_phi_wconst(const pe_rectifying_consts_t* constants, double e2, double mu) {
    if (maps_to_itself(e2, mu))
        return mu;
    if (e2 < PE_AUX_SERIES_LIMIT)
        return pe_aux_series(constants->inv, mu);
    const double radius = constants->complete_e / PE_HALF_PI;
    double phi = mu;
    for (int pass = 0; pass < 50; ++pass) {
        // pe_m is the slope of the meridian arc, so radius / pe_m is the inverse slope of μ. The
        // forward function reads the closed-form fields, so they must be filled here too.
        const double step =
            (pe_phi_to_mu_wconst(constants, e2, phi) - mu) * radius / pe_m(1, e2, phi);
        phi -= step;
        if (!(std::abs(step) > 1e-12)) // the next step would be its square
            break;
    }
    return phi;
}

// Asks for one direction only and passes the same e2 twice, because both calls choose their path
// by it. The five functions after it work alike.
double pe_phi_to_beta(double e2, double phi) {
    pe_authalic_consts_t constants;
    pe_beta_authalic_constants(&constants, PE_AUX_FORWARD, e2);
    return pe_phi_to_beta_wconst(&constants, e2, phi);
}

double pe_beta_to_phi(double e2, double beta) {
    pe_authalic_consts_t constants;
    pe_beta_authalic_constants(&constants, PE_AUX_INVERSE, e2);
    return pe_beta_to_phi_wconst(&constants, e2, beta);
}

double pe_phi_to_chi(double e2, double phi) {
    pe_conformal_consts_t constants;
    pe_chi_conformal_constants(&constants, PE_AUX_FORWARD, e2);
    return pe_phi_to_chi_wconst(&constants, e2, phi);
}

double pe_chi_to_phi(double e2, double chi) {
    pe_conformal_consts_t constants;
    pe_chi_conformal_constants(&constants, PE_AUX_INVERSE, e2);
    return pe_chi_to_phi_wconst(&constants, e2, chi);
}

double pe_phi_to_mu(double e2, double phi) {
    pe_rectifying_consts_t constants;
    pe_mu_rectifying_constants(&constants, PE_AUX_FORWARD, e2);
    return pe_phi_to_mu_wconst(&constants, e2, phi);
}

double pe_mu_to_phi(double e2, double mu) {
    pe_rectifying_consts_t constants;
    pe_mu_rectifying_constants(&constants, PE_AUX_INVERSE, e2);
    return pe_mu_to_phi_wconst(&constants, e2, mu);
}

// The factor is b/a, the ratio of the axes: with e2 = 0.00669438, 45° becomes 44.904°.
double pe_phi_to_eta(double e2, double phi) {
    return scale_tangent(phi, std::sqrt(1 - e2));
}

double pe_eta_to_phi(double e2, double eta) {
    return scale_tangent(eta, 1 / std::sqrt(1 - e2));
}

// Scales the tangent by 1 - e2, so that 45° becomes 44.808° for e2 = 0.00669438. With atan2 the
// poles need no case of their own, and angles beyond ±π/2 keep their quadrant instead of being
// folded.
double pe_phi_to_phig(double e2, double phi) {
    return std::atan2((1 - e2) * std::sin(phi), std::cos(phi));
}

double pe_phig_to_phi(double e2, double phig) {
    return std::atan2(std::sin(phig), (1 - e2) * std::cos(phig));
}
