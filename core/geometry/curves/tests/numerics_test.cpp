/*
 * Checks the numeric helpers beneath the curve code against exact arithmetic, known roots and
 * reference values. MP_value serves as the exact yardstick for the error bounds of E_coordinate,
 * and has a test of its own. The other tests compare doubles, with tolerances close to rounding
 * error where an exact match cannot be asked for.
 */
#include "core/geometry/curves/kahan_summator.h"
#include "core/geometry/curves/math_utils.h"
#include "core/geometry/curves/mp_value.h"
#include "core/geometry/curves/polynomial_solver.h"
#include "core/geometry/curves/root_finder.h"

#include <gtest/gtest.h>

#include <random>

namespace Vorl_runtimecore::Geometry {
namespace {

TEST(E_coordinate, bounds_hold_the_exact_result) {
    // The fixed seed repeats the same 500 triples in each run. b lies within 1e-8 of a, so
    // numerator and denominator both lose most of their digits to cancellation.
    std::mt19937 random(1);
    std::uniform_real_distribution<double> any(-10, 10);
    for (int i = 0; i < 500; ++i) {
        const double a = any(random), b = a + any(random) * 1e-9, c = any(random);
        const E_coordinate result = (E_coordinate(a).power(3) - E_coordinate(b).sqr() * b) /
                                    (E_coordinate(c) * a - E_coordinate(c) * b);
        const MP_value x(a), y(b), z(c);
        MP_value miss = (x * x * x - y * y * y) / (z * x - z * y) - MP_value(result.value);
        // The bound must cover the true miss, yet stay below one percent of the value; a huge
        // bound would pass the first check and be useless.
        ASSERT_LE(miss.abs(), MP_value(result.error));
        ASSERT_LT(result.error, 0.01 * std::abs(result.value));
    }
    // A negative value whose error reaches zero may really be zero, so its root is 0. -1 with an
    // error of 0.5 is surely negative, so its root is not a number.
    EXPECT_EQ(E_coordinate(-1e-20, 1e-19).sqrt().value, 0);
    EXPECT_TRUE(std::isnan(E_coordinate(-1, 0.5).sqrt().value));

    EMatrix_2x2 matrix{1.0, 2.0, 3.0, 4.0};
    matrix.invert();
    // The determinant is 1 * 4 - 2 * 3 = -2, and 1.5 is -3 / -2, so the third initializer is the
    // one that lands in m01.
    EXPECT_EQ(matrix.m01.value, 1.5);
}

TEST(Kahan_summator, keeps_what_a_plain_sum_drops) {
    Kahan_summator sum(1);
    // Each 1e-16 is less than half the spacing of doubles at 1, so a plain sum would stay at 1.
    for (int i = 0; i < 10; ++i)
        sum.add(1e-16);
    EXPECT_EQ(sum.sum, 1.000000000000001);
}

TEST(MP_value, is_exact) {
    // The list reaches from the smallest subnormal double to infinity, each of which must survive
    // the round trip unchanged.
    for (const double x :
         {0.1, -12345678.0, 0x1p120, 4.9406564584124654e-324, 1.7e308, 0.0, positive_infinity})
        EXPECT_EQ(MP_value(x).convert_to_double_(), x);

    const MP_value huge(1e300), tiny(-1e-300), third = MP_value(1) / MP_value(3);
    // The two sizes lie 600 decimal places apart, and none of the digits between may be dropped.
    EXPECT_EQ((huge + tiny - huge).convert_to_double_(), -1e-300);
    EXPECT_EQ(third + third + third, MP_value(1));
    EXPECT_GT(third, MP_value(1.0 / 3));
    // Python: float(Fraction(0.1) * 3 - Fraction(0.3))
    EXPECT_EQ((MP_value(0.1) * MP_value(3) - MP_value(0.3)).convert_to_double_(), 0x1p-55);

    // The quotient is about 1 - 2^-39, too close to 1 for the limited precision to tell apart.
    MP_value near_one = MP_value(0x1p40 + 1) / MP_value(0x1p40 + 3);
    near_one.limit_precision(8);
    EXPECT_EQ(near_one, MP_value(1));
    // The tolerance scales with the root, so for 0 the result has to be exact.
    for (const double x : {2.0, 3.99, 1e-200, 7e201, 0.0})
        EXPECT_NEAR(MP_value::sqrt(MP_value(x), 1e-10).convert_to_double_(), std::sqrt(x),
                    1e-10 * std::sqrt(x));

    EXPECT_THROW(huge / MP_value(), Common::Out_of_range_exception);
    EXPECT_THROW(huge + MP_value(quiet_nan), Common::Out_of_range_exception);
    EXPECT_THROW(huge / MP_value(positive_infinity), Common::Out_of_range_exception);
    EXPECT_THROW(MP_value::sqrt(tiny, 1e-3), Common::Out_of_range_exception);
}

TEST(Polynomial_solver, finds_each_root_once) {
    struct Case {
        double a, b, c, d;
        std::vector<double> roots; // in [-2, 3]
    };
    // Roots come in ascending order and without repeats: x^3 - 3x + 2 has 1 twice but lists it
    // once, and its root -2 counts although it is the end of the interval. For x^2 + 2x - 3 the
    // root -3 falls outside. The leading 1e-20 puts a third root near -1e20 and must not spoil the
    // other two.
    const Case cases[] = {{1, -2, -1, 2, {-1, 1, 2}}, {1, 0, -1, 0, {-1, 0, 1}}, {1, 0, 0, 0, {0}},
                          {1, 0, -3, 2, {-2, 1}},     {0, 1, -2, 1, {1}},        {0, 1, 0, 1, {}},
                          {0, 1, 2, -3, {1}},         {0, 0, 2, -1, {0.5}},      {0, 0, 0, 1, {}},
                          {1e-20, 1, 0, -1, {-1, 1}}};
    double roots[3];
    for (const Case& c : cases) {
        SCOPED_TRACE(&c - cases);
        ASSERT_EQ(Root_finder::cubic_real_roots(c.a, c.b, c.c, c.d, {-2, 3}, roots),
                  std::ssize(c.roots));
        for (std::size_t i = 0; i < c.roots.size(); ++i)
            EXPECT_NEAR(roots[i], c.roots[i], 1e-14);
    }
    // With all coefficients zero every number is a root, which is told by -1 and not by a count.
    EXPECT_EQ(Root_finder::cubic_real_roots(0, 0, 0, 0, {-2, 3}, roots), -1);
}

TEST(Root_finder, reaches_a_multiple_root) {
    struct Fifth_power final : Root_finder_function {
        int get_max_derivative() const override { return 1; }
        // The curve is very flat here: 0.001 away from the root its value is already 1e-15, so a
        // small value alone does not show that the root is near.
        double get_value(int, double t) const override { return std::pow(t - 0.3, 5); }
    } function;
    double root;
    ASSERT_EQ(Root_finder::solve(&function, {0, 1}, 1, &root), 1);
    EXPECT_NEAR(root, 0.3, 1e-14);
}

TEST(Math_utils, elliptic_integrals_agree_with_the_standard_library) {
    for (const double m : {0.0, 1e-9, 0.5, 0.9, 0.97, 0.999999}) {
        for (double phi = -7; phi < 7; phi += 0.0625) {
            const double e = Math_utils::ellipticE(phi, m, quiet_nan);
            // The standard function takes the modulus, which is the square root of m.
            ASSERT_NEAR(e, double(std::ellint_2l(std::sqrt((long double)m), phi)), 2e-14) << m;
            // The slope of E is sqrt(1 - m sin^2 phi), down to 0.001 at pi / 2 for the largest m.
            // An error in e grows by its inverse, hence the wider tolerance.
            ASSERT_NEAR(Math_utils::inverse_ellipticE(e, m, quiet_nan), phi, 1e-12) << m;
        }
    }
    // An ellipse so thin that m rounds to 1.
    EXPECT_DOUBLE_EQ(Math_utils::ellipticE(2, 1, quiet_nan), 2 - std::sin(2));
    EXPECT_TRUE(std::isnan(Math_utils::ellipticE(1, quiet_nan, quiet_nan)));
}

TEST(Math_utils, special_functions_agree_with_mpmath) {
    EXPECT_NEAR(Math_utils_helper::rd(0, 2, 1), 1.7972103521033884, 1e-15);
    EXPECT_DOUBLE_EQ(Math_utils::dilogarithm(0.25), 0.2676526390827326);
    EXPECT_DOUBLE_EQ(Math_utils::dilogarithm(0.9), 1.2997147230049588);
    EXPECT_DOUBLE_EQ(Math_utils::dilogarithm(-7), -3.4001620444283866);
    // At e = 0 the quotient is 0 / 0, and its limit z is expected.
    EXPECT_EQ(Math_utils::dilogarithm_ez_over_e(2, 0), 2);
    EXPECT_DOUBLE_EQ(Math_utils::dilogarithm_ez_over_e(1, 0.05), 1.0127858492899204);
    EXPECT_DOUBLE_EQ(Math_utils::dilogarithm_ez_over_e(10, 0.09), 14.441274700055095);
    EXPECT_DOUBLE_EQ(Math_utils::atanh_u_over_u(0.25), 1.0216512475319814);
    EXPECT_DOUBLE_EQ(Math_utils::atanh_u_over_u(0.3), 1.0317320140103727);
}

} // namespace
} // namespace Vorl_runtimecore::Geometry
