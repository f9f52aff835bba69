/*
 * Checks the geodesy functions against independent references: GeographicLib for latitudes,
 * meridian lengths, geocentric coordinates and elliptic integrals, the standard library for
 * complex numbers, and known values, identities or a numerical sum elsewhere. GeographicLib's
 * geodetic classes work in degrees and the pe_ functions in radians, so the factor `degree` joins
 * the two sides. The tests share constants but no mutable state, so they can run in any order.
 * Tolerances are absolute, and in metres wherever lengths are compared.
 */
#include "core/pe_rs/geodesy/complex.h"
#include "core/pe_rs/geodesy/elliptic.h"
#include "core/pe_rs/geodesy/latitudes.h"
#include "core/pe_rs/geodesy/radii.h"
#include "core/pe_rs/geodesy/root_finder.h"
#include "core/pe_rs/geodesy/tests/spheroids.h"
#include "core/pe_rs/geodesy/vectors.h"

#include <GeographicLib/Ellipsoid.hpp>
#include <GeographicLib/EllipticFunction.hpp>
#include <GeographicLib/Geocentric.hpp>
#include <gtest/gtest.h>

#include <complex>

namespace Mathematics_tests {

using namespace Test_spheroids;

TEST(Angles, ReductionKeepsBothEndsAndQuadrantsAreExact) {
    EXPECT_EQ(pe_delta(PE_PI), PE_PI);
    EXPECT_EQ(pe_delta(-PE_PI), -PE_PI);
    // One turn comes off: 1.5π - 2π = -π/2. In the next line -7 gains a turn and becomes about
    // -0.717.
    EXPECT_EQ(pe_delta(1.5 * PE_PI), -PE_HALF_PI);
    EXPECT_EQ(pe_delta(-7), PE_TWO_PI - 7);
    // The result must lie within half a turn of 3 rather than of 0: -3 + 2π is about 3.283, which
    // is beyond π.
    EXPECT_NEAR(pe_delta_center(-3, 3), PE_TWO_PI - 3, 1e-15);
    EXPECT_TRUE(pe_eq(0, 1e-15));
    // The gap is only 1e-14 of the operands and must still count as a difference.
    EXPECT_FALSE(pe_eq(1e6, 1e6 + 1e-8));
    // The double nearest to π/2 has a cosine of about 6e-17, so a plain library call would miss
    // the exact zero expected here.
    EXPECT_EQ(pe_cos(PE_HALF_PI), 0);
    EXPECT_EQ(pe_sin(-PE_PI), 0);
    EXPECT_EQ(pe_tan_eps(PE_QUARTER_PI, PE_EPS53), 1);
    EXPECT_EQ(pe_tan_eps(-PE_HALF_PI, PE_EPS), -PE_INFINITY);
}

TEST(Spheroid_mathematics, AgreesWithGeographicLibOnBothSidesOfTheSeriesLimit) {
    // The flattenings run from 0 to 0.1, where e2 reaches 0.19, so that both ways of computing the
    // auxiliary latitudes are exercised.
    for (const Spheroid s : {earth, Spheroid{6e6, 1 / 290.1}, mars, sphere, Spheroid{6e6, 0.1}}) {
        const GeographicLib::Ellipsoid peer(s.a, s.f);
        const double e2 = s.e2();
        EXPECT_NEAR(pe_q90(s.a, e2), peer.QuarterMeridian(), 1e-8);
        // The latitudes run from north to south and the width is a negative full turn, yet the
        // area must come out positive and equal to the whole surface.
        EXPECT_NEAR(pe_lune_surface_area(s.a, e2, PE_HALF_PI, -PE_HALF_PI, -PE_TWO_PI) /
                        peer.Area(),
                    1, 1e-14);
        // A step of 2.5 is exact in binary, so the 73 latitudes include both poles and the equator
        // without rounding.
        for (double lat = -90; lat <= 90; lat += 2.5) {
            const double phi = lat * degree;
            const struct {
                double (*to)(double, double), (*from)(double, double);
                double expected;
            } kinds[] = {{pe_phi_to_chi, pe_chi_to_phi, peer.ConformalLatitude(lat)},
                         {pe_phi_to_beta, pe_beta_to_phi, peer.AuthalicLatitude(lat)},
                         {pe_phi_to_mu, pe_mu_to_phi, peer.RectifyingLatitude(lat)},
                         {pe_phi_to_eta, pe_eta_to_phi, peer.ParametricLatitude(lat)},
                         {pe_phi_to_phig, pe_phig_to_phi, peer.GeocentricLatitude(lat)}};
            // Below the limit the results must be right to about the last digit; above it twenty
            // times that error is allowed.
            const double tolerance = e2 < PE_AUX_SERIES_LIMIT ? 1e-15 : 2e-14;
            for (const auto& kind : kinds) {
                // On failure the index of the latitude kind is printed, from 0 for conformal to 4
                // for geocentric, followed by the latitude in degrees.
                EXPECT_NEAR(kind.to(e2, phi), kind.expected * degree, tolerance)
                    << &kind - kinds << ' ' << lat;
                EXPECT_NEAR(kind.from(e2, kind.expected * degree), phi, tolerance)
                    << &kind - kinds << ' ' << lat;
                // NaN has to come through both directions as NaN; a hang or an ordinary number
                // would be an error.
                EXPECT_TRUE(std::isnan(kind.to(e2, PE_NAN)) && std::isnan(kind.from(e2, PE_NAN)));
            }
            EXPECT_NEAR(pe_q(s.a, e2, phi), peer.MeridianDistance(lat), 2e-8);
        }
    }
}

TEST(Spheroid_mathematics, GeocentricCoordinatesThereAndBack) {
    const GeographicLib::Geocentric peer(earth.a, earth.f);
    for (double lat = -90; lat <= 90; lat += 7.5) {
        for (const double height : {-1e4, 0.0, 9e3, 2e7}) {
            double x, y, z, px, py, pz, phi, lam, h;
            pe_curv_to_cart(earth.a, earth.e2(), lat * degree, 2, height, &x, &y, &z);
            // The peer takes degrees, so the longitude of 2 radians is converted to about 114.6°.
            peer.Forward(lat, 2 / degree, height, px, py, pz);
            EXPECT_LT(std::hypot(x - px, y - py, z - pz), 2e-8);
            // The inverse starts from the peer's coordinates, not from those of pe_curv_to_cart,
            // so errors in the two directions can't cancel.
            pe_cart_to_curv(earth.a, earth.e2(), px, py, pz, &phi, &lam, &h);
            EXPECT_NEAR(phi, lat * degree, 1e-15);
            // At a pole x and y vanish and the longitude is lost; 0 is expected in its place.
            EXPECT_NEAR(lam, std::abs(lat) == 90 ? 0 : 2, 1e-15);
            EXPECT_NEAR(h, height, 2e-8);
        }
    }
}

TEST(Elliptic, CarlsonsPublishedValuesAndTheEdgesOfTheDomain) {
    EXPECT_NEAR(pe_rf(1, 2, 0), 1.3110287771461, 1e-13);
    EXPECT_NEAR(pe_rj(2, 3, 4, 5), 0.14297579667157, 1e-13);
    EXPECT_NEAR(pe_rd(0, 2, 1), 1.7972103521034, 1e-13);
    // With a first argument of 0 the value is π / (2·√y), and √0.25 = 0.5 makes that π.
    EXPECT_NEAR(pe_rc(0, 0.25), PE_PI, 1e-14);
    EXPECT_EQ(pe_ellint1(1), PE_INFINITY);
    // For m = 1 the integrand is |cos|, which contributes 1 for each quarter turn, so three
    // quarters give 3.
    EXPECT_NEAR(pe_iellint2amp(3 * PE_HALF_PI, 1), 3, 1e-15);
    // The amplitude -2 lies beyond -π/2, where the integrand for m = 1 has a pole, so the integral
    // diverges downwards.
    EXPECT_EQ(pe_iellint3amp(0.5, -2, 1), -PE_INFINITY);
    // These arguments have no finite real value. In pe_iellint3amp(4, 0.6, 0.5), for example, 1 -
    // 4·sin² reaches zero at π/6, about 0.524, before the amplitude 0.6.
    for (const double undefined :
         {pe_rf(0, 0, 1), pe_rj(0, 0.5, 1, -1), pe_ellint2(1.5), pe_iellint1amp(2, 1),
          pe_iellint3amp(0.5, PE_NAN, 0.5), pe_iellint3amp(4, 0.6, 0.5), pe_sn(1, PE_NAN)})
        EXPECT_TRUE(std::isnan(undefined));
}

TEST(Elliptic, AgreesWithGeographicLibOverSeveralPeriods) {
    for (const double m : {-0.7, 0.0067, 0.5, 0.99}) {
        // The peer takes the parameter m, the square of the modulus, and then the characteristic,
        // which is the 0.3 passed to pe_iellint3 below.
        const GeographicLib::EllipticFunction peer(m, 0.3);
        // The range goes past a full turn on both sides, so the continuation over several quarter
        // periods is checked as well as the first one.
        for (double phi = -7; phi < 7; phi += 0.37) {
            const double u = peer.F(phi);
            EXPECT_NEAR(pe_iellint1amp(phi, m), u, 1e-13);
            // pe_iellint1amp turns an amplitude into u and pe_iellint1 turns u back. The functions
            // without "amp" take u, which is why u and not phi is passed to them below.
            EXPECT_NEAR(pe_iellint1(u, m), phi, 1e-13);
            EXPECT_NEAR(pe_iellint2(u, m), peer.E(phi), 1e-13);
            EXPECT_NEAR(pe_iellint3(0.3, u, m), peer.Pi(phi), 1e-12);
            EXPECT_NEAR(pe_dn(u, m), pe_w(m, phi), 1e-13);
        }
        // At the quarter period the sine of the amplitude is 1, which leaves √(1 - m): 0.1 for m =
        // 0.99.
        EXPECT_NEAR(pe_dn(peer.K(), m), std::sqrt(1 - m), 1e-14);
    }
}

TEST(Elliptic, ThirdKindBeyondTheUsualRangeIsItsIntegral) {
    // The pairs take n to 1 and above and m to 1 and above. Up to 0.5 both factors of the
    // integrand stay positive, even for n = 3, where 1 - 3·sin²(0.5) is about 0.31.
    for (const auto& [n, m] :
         {std::pair{1.0, 0.4}, {3.0, 0.4}, {3.0, 1.0}, {0.5, 2.0}, {3.0, 2.0}}) {
        double sum = 0;
        // Midpoint rule: 5000 strips of width 1e-4 cover 0 to 0.5. The integral is odd in its
        // amplitude, hence the minus sign when it is compared at -0.5.
        for (int i = 0; i < 5000; ++i) {
            const double theta = (i + 0.5) * 1e-4;
            sum += 1e-4 / ((1 - n * std::pow(std::sin(theta), 2)) * pe_w(m, theta));
        }
        EXPECT_NEAR(pe_iellint3amp(n, -0.5, m), -sum, 1e-7) << n << ' ' << m;
    }
}

using Complex = std::complex<double>;

TEST(Elliptic, ComplexFunctionsObeyTheirDifferentialEquations) {
    const double m = 0.3;
    const auto at = [m](auto function, Complex u) {
        double re, im;
        function(u.real(), u.imag(), m, &re, &im);
        return Complex(re, im);
    };
    // The step has length 1e-5 and is parallel to neither axis, so real and imaginary parts both
    // take part. An analytic function has the same slope in every direction.
    const Complex u(0.7, -0.9), h(6e-6, 8e-6);
    const auto slope = [&](auto function) {
        // The central difference has an error of order |h|², about 1e-10, which stays below the
        // tolerance of 1e-9.
        return (at(function, u + h) - at(function, u - h)) / (2.0 * h);
    };
    EXPECT_LT(std::abs(slope(pe_zsn) - at(pe_zcn, u) * at(pe_zdn, u)), 1e-9);
    EXPECT_LT(std::abs(slope(pe_ziellint2) - at(pe_zdn, u) * at(pe_zdn, u)), 1e-9);
    const pe_dcomp_t epsilon = pe_dcomp_iellint2({u.real(), u.imag()}, m);
    EXPECT_LT(std::abs(Complex(epsilon.re, epsilon.im) - at(pe_ziellint2, u)), 1e-14);
}

TEST(Complex_numbers, AgreeWithTheStandardLibraryInEveryQuadrant) {
    // One point lies in each quadrant, so a wrong sign or branch in the logarithm, root or inverse
    // functions shows up.
    for (const Complex z : {Complex(0.3, 0.2), {-1.4, 0.7}, {-0.2, -2.5}, {3, -0.1}}) {
        const std::pair<pe_dcomp_t (*)(pe_dcomp_t), Complex> cases[] = {
            {pe_dcomp_inv, 1.0 / z},   {pe_dcomp_exp, exp(z)},   {pe_dcomp_log, log(z)},
            {pe_dcomp_sqrt, sqrt(z)},  {pe_dcomp_sin, sin(z)},   {pe_dcomp_cos, cos(z)},
            {pe_dcomp_tan, tan(z)},    {pe_dcomp_asin, asin(z)}, {pe_dcomp_atan, atan(z)},
            {pe_dcomp_sinh, sinh(z)},  {pe_dcomp_cosh, cosh(z)}, {pe_dcomp_tanh, tanh(z)},
            {pe_dcomp_atanh, atanh(z)}};
        for (const auto& c : cases) {
            const pe_dcomp_t w = c.first({z.real(), z.imag()});
            EXPECT_LT(std::abs(Complex(w.re, w.im) - c.second), 1e-14) << &c - cases << z;
        }
    }
    // Squaring these parts would overflow to infinity, and in the next line squaring 1e-300 would
    // underflow to zero, so both functions must scale.
    EXPECT_DOUBLE_EQ(pe_zabs(3e200, 4e200), 5e200);
    EXPECT_DOUBLE_EQ(pe_dcomp_inv({0, 1e-300}).im, -1e300);
}

TEST(Root_finder, FindsTheRootOrTheBetterEnd) {
    // For phi = 0.7 the right side π·sin(phi) is about 2.0239, and x = 0.5613 gives 1.1226 +
    // 0.9012, the same.
    const auto mollweide = [](const double* phi, double x) {
        return 2 * x + std::sin(2 * x) - PE_PI * std::sin(*phi);
    };
    const double phi = 0.7;
    EXPECT_NEAR(pe_zeroin(&phi, mollweide), 0.5613137374720102, 1e-15);
    // Without a change of sign the end with the smaller absolute value is returned: x + 1 is least
    // at 0, and x - 5 is closest to zero at π/2.
    EXPECT_EQ(pe_zeroin(nullptr, [](const double*, double x) { return x + 1; }), 0);
    EXPECT_EQ(pe_zeroin(nullptr, [](const double*, double x) { return x - 5; }), PE_HALF_PI);
    // With NaN no comparison holds, yet the search must end and give a number.
    EXPECT_TRUE(std::isfinite(pe_zeroin(&PE_NAN, mollweide)));
}

TEST(Vectors, TurnsTrianglesPlanesAndBoxes) {
    const struct {
        double x2, y2, x3, y3;
        int direction, position;
    } turns[] = {{1, 0, 0, 1, 1, 0},  {0, 1, 1, 0, -1, 0}, {1, 0, 2, 0, 0, 4}, {2, 0, 1, 0, 0, 3},
                 {-1, 0, 1, 0, 0, 5}, {1, 0, 0, 0, 0, 6},  {0, 0, 1, 0, 0, 4}};
    for (const auto& t : turns) {
        int direction, position;
        // Point 1 is the origin throughout, so the table holds only points 2 and 3.
        pe_is_ccw(&direction, &position, 0, 0, t.x2, t.y2, t.x3, t.y3);
        EXPECT_EQ(std::pair(direction, position), std::pair(t.direction, t.position));
    }
    // The first triangle runs clockwise and the second counter-clockwise. (1, 1) lies on the
    // slanted edge and counts as inside, while 1.01 is just past it.
    EXPECT_TRUE(pe_is_point_in_triangle(0, 0, 0, 2, 2, 0, 1, 1));
    EXPECT_FALSE(pe_is_point_in_triangle(0, 0, 2, 0, 0, 2, 1, 1.01));
    EXPECT_TRUE(pe_is_point_in_triangle(0, 0, 1, 1, 2, 2, 1.5, 1.5));
    EXPECT_FALSE(pe_is_point_in_triangle(0, 0, 1, 1, 2, 2, 3, 3));

    const double x[] = {1, 0, 0}, y[] = {0, 1, 0}, z[] = {0, 0, 1};
    double plane[4];
    // The cross product gives the normal (-1, -1, -1) and so a constant of 1. Asking for the
    // outward normal below flips it, and normalising makes each component 1/√3.
    pe_plane_equation_coefficients(x, z, y, plane, false, 0);
    EXPECT_EQ(plane[3], 1);
    pe_plane_equation_coefficients(x, z, y, plane, true, 1);
    EXPECT_DOUBLE_EQ(plane[0], 1 / std::sqrt(3));

    // Each axis skips its own NaN, so the other coordinate of the same point still counts: 7 and
    // -2 both reach the box.
    const double points[][2] = {{1, 5}, {PE_NAN, 7}, {-2, PE_NAN}};
    double low[2], high[2];
    pe_xyminmax_from_coordarray(points, 3, low, high);
    EXPECT_EQ((std::array{low[0], low[1], high[0], high[1]}), (std::array{-2.0, 5.0, 1.0, 7.0}));
}

} // namespace Mathematics_tests
