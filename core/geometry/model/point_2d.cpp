/*
 * Works out norms, the signed distance from a line and the exact turn of three points.
 * orientation_robust comes here only when its rounding bound leaves the sign open. The determinant
 * is then summed without rounding, or through MP_value when a coordinate is too large or too small
 * for that.
 */
#include "core/geometry/model/point_2d.h"

#include "core/geometry/curves/mp_value.h"

#include <algorithm>
#include <array>
#include <ostream>

namespace Vorl_runtimecore::Geometry {
namespace {

// A sum of up to twelve doubles without rounding: terms that do not overlap, smallest first.
class Exact_sum {
public:
    // The fma yields the rounding error of the product, so the two terms added equal a * b
    // exactly. Six products therefore need at most the twelve places.
    void add_product(double a, double b) {
        const double product = a * b;
        add_(std::fma(a, b, -product));
        add_(product);
    }

    // The terms do not overlap, so the last and largest outweighs the rest together.
    int sign() const { return count_ == 0 ? 0 : terms_[count_ - 1] > 0 ? 1 : -1; }

private:
    void add_(double carry) {
        if (carry == 0)
            return;
        int kept = 0;
        // Writing in place works because kept never passes i. Adding 1 to {2^-60} gives the sum 1
        // and the error 2^-60, and both are stored.
        for (int i = 0; i < count_; ++i) {
            const double sum = carry + terms_[i];
            const double taken = sum - carry;
            const double error = (carry - (sum - taken)) + (terms_[i] - taken);
            if (error != 0)
                terms_[kept++] = error;
            carry = sum;
        }
        if (carry != 0)
            terms_[kept++] = carry;
        count_ = kept;
    }

    std::array<double, 12> terms_;
    int count_ = 0;
};

} // namespace

double Point_2D::norm(int p) const {
    if (p < 0 || is_NAN())
        return quiet_nan;
    switch (p) {
    case 0:
        return std::max(std::abs(x), std::abs(y));
    case 1:
        return std::abs(x) + std::abs(y);
    case 2:
        return length();
    default:
        return std::pow(std::pow(std::abs(x), p) + std::pow(std::abs(y), p), 1.0 / p);
    }
}

// For the line (0, 0) to (2, 0) and the point (1, -3), the cross product 6 over the base 2 gives
// 3, to the right.
double Point_2D::offset(Point_2D from, Point_2D to) const {
    const double base = distance(from, to);
    return base == 0 ? distance(*this, from) : (*this - from).cross_product(to - from) / base;
}

int Point_2D::orientation_exact_(Point_2D p0, Point_2D p1, Point_2D p2) {
    // Shared vertices and lines along an axis are the common collinear cases.
    if (p1 == p2 || ((p0.x == p1.x || p0.y == p2.y) && (p0.y == p1.y || p0.x == p2.x)))
        return 0;
    bool moderate = true; // so that no product or its rounding error leaves the range of doubles
    for (const double value : {p0.x, p0.y, p1.x, p1.y, p2.x, p2.y}) {
        if (!std::isfinite(value))
            return 0;
        moderate &= value == 0 || (std::abs(value) > 0x1p-450 && std::abs(value) < 0x1p500);
    }
    if (!moderate) {
        const auto minus = [](double a, double b) { return MP_value(a) - MP_value(b); };
        return (minus(p1.x, p0.x) * minus(p2.y, p0.y) - minus(p1.y, p0.y) * minus(p2.x, p0.x))
            .sign();
    }
    // Multiplies the coordinates themselves, because their differences could already be rounded.
    Exact_sum determinant;
    determinant.add_product(p0.x, p1.y);
    determinant.add_product(-p0.y, p1.x);
    determinant.add_product(p1.x, p2.y);
    determinant.add_product(-p1.y, p2.x);
    determinant.add_product(p2.x, p0.y);
    determinant.add_product(-p2.y, p0.x);
    return determinant.sign();
}

std::ostream& operator<<(std::ostream& stream, const Point_2D& point) {
    return stream << '[' << point.x << ',' << point.y << ']';
}

} // namespace Vorl_runtimecore::Geometry
