/*
 * Computes functions and small matrices on values that carry an error bound. A function passes on
 * the error of its operand through the slope or by probing the ends of the interval, and `rounded`
 * adds the error of the operation itself. The matrix code is built from these operations, so its
 * zero tests respect the accumulated bound.
 */
#include "core/geometry/curves/e_coordinate.h"

#include "core/geometry/curves/polynomial_solver.h"

#include <algorithm>
#include <bit>
#include <limits>

namespace Vorl_runtimecore::Geometry {

namespace {

// A function that is monotone on [-1, 1], with the error that its values at the bounds show.
template <class Function>
E_coordinate apply_on_unit_range(const E_coordinate& x, Function function) {
    // Clamping keeps the probes inside the domain, since acos and asin give NaN beyond it. For
    // acos of 1 with error 0.02 the lower probe is 0.98, and the error becomes about 0.2.
    const double result = function(x.value);
    return {result, std::max(std::abs(function(std::max(-1.0, x.value - x.error)) - result),
                             std::abs(function(std::min(1.0, x.value + x.error)) - result))};
}

EPoint_2D eigen_vector_for(const EMatrix_2x2& m, const E_coordinate& lambda) {
    // Solves one row of (m - lambda) v = 0 and tests the result on the other, because a row of
    // zeros gives no direction. For a multiple of the identity both rows vanish and any vector
    // will do.
    const EPoint_2D from_first_row{m.m01, lambda - m.m00};
    if (!(from_first_row.x.is_zero() && from_first_row.y.is_zero()) &&
        (m.m10 * from_first_row.x + (m.m11 - lambda) * from_first_row.y).is_zero())
        return from_first_row;

    const EPoint_2D from_second_row{m.m11 - lambda, -m.m10};
    if (!(from_second_row.x.is_zero() && from_second_row.y.is_zero()) &&
        ((m.m00 - lambda) * from_second_row.x - m.m01 * m.m10).is_zero())
        return from_second_row;

    return {1.0, 0.0};
}

} // namespace

E_coordinate& E_coordinate::div(const E_coordinate& divisor) {
    const double quotient = value / divisor.value;
    const double magnitude = std::abs(divisor.value);
    double inherited = (std::abs(quotient) * divisor.error + error) / magnitude;
    if (divisor.error > 0.01 * magnitude) { // the first order no longer bounds 1 / (1 - r)
        // Dividing 1 by 2 with error 0.2 inherits 0.05; r is 0.1, and the factor 1.11 raises that
        // to 0.0555.
        const double r = divisor.error / magnitude;
        inherited *= r * (r + 1) + 1;
    }
    return *this = rounded(quotient, inherited);
}

E_coordinate& E_coordinate::sqr() {
    return *this = rounded(value * value, error * error + 2 * std::abs(value) * error);
}

E_coordinate& E_coordinate::sqrt() {
    constexpr double nan = std::numeric_limits<double>::quiet_NaN();
    if (value < 0)
        return *this = value < -error ? E_coordinate(nan, nan) : E_coordinate(0, std::sqrt(error));

    const double root = std::sqrt(value);
    if (value > 10 * error)
        return *this = rounded(root, 0.5 * error / root);
    // The root is steeper below the value, so the lower end is the farther one: 4 with error 3
    // gives 2 - 1 = 1.
    if (value > error)
        return *this = rounded(root, root - std::sqrt(value - error));
    return *this = rounded(root, std::max(std::sqrt(value + error) - root, root));
}

E_coordinate& E_coordinate::power(unsigned n) {
    E_coordinate result = 1.0;
    // Takes one binary digit of n per round, the highest first: for 5 it multiplies by the fourth
    // power and then by the first. For 0 the result is 1.
    for (; n > 0; n -= std::bit_floor(n)) {
        E_coordinate factor = *this;
        for (unsigned rest = n; rest > 1; rest /= 2)
            factor.sqr();
        result = result * factor;
    }
    return *this = result;
}

E_coordinate& E_coordinate::acos() {
    // The slope stays below 1.67 here but grows without limit towards 1 and -1.
    if (std::abs(value) < 0.8)
        return *this = {std::acos(value), error / std::sqrt(1 - value * value)};
    return *this = apply_on_unit_range(*this, [](double x) { return std::acos(x); });
}

E_coordinate& E_coordinate::asin() {
    return *this = apply_on_unit_range(*this, [](double x) { return std::asin(x); });
}

E_coordinate& E_coordinate::sin(E_coordinate x) {
    const double s = std::sin(x.value), c = std::cos(x.value);
    // The term with half the sine keeps the error above zero where the cosine vanishes.
    return *this = rounded(s, (0.5 * std::abs(s) * x.error + std::abs(c)) * x.error);
}

E_coordinate& E_coordinate::cos(E_coordinate x) {
    const double s = std::sin(x.value), c = std::cos(x.value);
    return *this = rounded(c, (0.5 * std::abs(c) * x.error + std::abs(s)) * x.error);
}

E_coordinate& E_coordinate::log(E_coordinate x) {
    const double r = x.error / x.value;
    return *this = rounded(std::log(x.value), (0.5 * r + 1) * r);
}

void EMatrix_2x2::mul(const EMatrix_2x2& right) {
    // Both rows are computed before the assignment, so `right` may be this matrix.
    const EPoint_2D top = EPoint_2D{m00, m01} * right, bottom = EPoint_2D{m10, m11} * right;
    *this = {top.x, top.y, bottom.x, bottom.y};
}

void EMatrix_2x2::mul_left(const EMatrix_2x2& left) {
    EMatrix_2x2 product = left;
    product.mul(*this);
    *this = product;
}

void EMatrix_2x2::invert() {
    const E_coordinate d = det();
    *this = {m11 / d, -m10 / d, -m01 / d, m00 / d};
}

int EMatrix_2x2::eigen_values(E_coordinate values[2]) const {
    Envelope_1D everywhere;
    everywhere.set_infinite();
    // The roots of the characteristic polynomial, from trace and determinant.
    return Polynomial_solver::quadratic_real_roots(1.0, -(m00 + m11), det(), everywhere, values);
}

int EMatrix_2x2::eigen_vectors(EPoint_2D vectors[2], E_coordinate values[2]) const {
    const int count = eigen_values(values);
    if (count <= 0)
        return count;
    // A double value also gets the same vector twice.
    if (count == 1)
        values[1] = values[0];
    vectors[0] = eigen_vector_for(*this, values[0]);
    vectors[1] = eigen_vector_for(*this, values[1]);
    return 2;
}

} // namespace Vorl_runtimecore::Geometry
