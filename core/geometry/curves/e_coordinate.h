#pragma once

#include <cmath>

namespace Vorl_runtimecore::Geometry {

// A double with a bound on its distance from the exact result, which arithmetic carries along.
//
// A sign or a tangency is decided only where the value is farther from zero than its bound. Nothing
// throws: what is undefined yields infinities or NaN.
struct E_coordinate {
    double value = 0;
    double error = 0; // absolute; a plain double enters as exact

    constexpr E_coordinate() = default;
    constexpr E_coordinate(double value, double error = 0) : value(value), error(error) {}

    // The relative error of one rounded operation.
    static constexpr double eps_coordinate() { return 0x1p-52; }

    // The result of one rounded operation on operands that together contribute `inherited`.
    static E_coordinate rounded(double value, double inherited) {
        return {value, inherited + eps_coordinate() * std::abs(value)};
    }

    // Whether the exact result may be zero.
    bool is_zero() const { return std::abs(value) <= error; }

    // These replace the value by the function of it.
    E_coordinate& div(const E_coordinate& divisor);
    E_coordinate& sqr();
    E_coordinate& sqrt(); // 0 for a negative value that may be zero, NaN for any other
    E_coordinate& power(unsigned n);
    E_coordinate& acos();
    E_coordinate& asin();

    // These replace the value by the function of `x`.
    E_coordinate& sin(E_coordinate x);
    E_coordinate& cos(E_coordinate x);
    E_coordinate& log(E_coordinate x);

    friend E_coordinate operator-(const E_coordinate& a) { return {-a.value, a.error}; }
    friend E_coordinate operator+(const E_coordinate& a, const E_coordinate& b) {
        return rounded(a.value + b.value, a.error + b.error);
    }
    friend E_coordinate operator-(const E_coordinate& a, const E_coordinate& b) {
        return rounded(a.value - b.value, a.error + b.error);
    }
    friend E_coordinate operator*(const E_coordinate& a, const E_coordinate& b) {
        return rounded(a.value * b.value, std::abs(b.value) * a.error +
                                              std::abs(a.value) * b.error + a.error * b.error);
    }
    friend E_coordinate operator/(E_coordinate a, const E_coordinate& b) { return a.div(b); }
};

struct EPoint_2D {
    E_coordinate x, y;

    // Rotates by minus the angle that has this cosine and sine.
    void rotate_reverse(const E_coordinate& cosine, const E_coordinate& sine) {
        *this = {x * cosine + y * sine, -x * sine + y * cosine};
    }
};

struct EMatrix_2x2 {
    E_coordinate m00, m01, m10, m11; // row by row

    void mul(const EMatrix_2x2& right);     // this * right
    void mul_left(const EMatrix_2x2& left); // left * this
    E_coordinate det() const { return m00 * m11 - m01 * m10; }
    void transpose() { *this = {m00, m10, m01, m11}; }

    // Becomes the *transpose* of its inverse, which is what maps normals and quadratic forms.
    void invert();

    // The number of distinct real eigenvalues, which are stored in ascending order.
    int eigen_values(E_coordinate values[2]) const;

    // 2 or 0: the real eigenvalues, a double one twice, each with a vector of any length.
    int eigen_vectors(EPoint_2D vectors[2], E_coordinate values[2]) const;
};

inline EPoint_2D operator*(const EPoint_2D& row, const EMatrix_2x2& m) {
    return {row.x * m.m00 + row.y * m.m10, row.x * m.m01 + row.y * m.m11};
}

inline EPoint_2D operator*(const EMatrix_2x2& m, const EPoint_2D& column) {
    return {m.m00 * column.x + m.m01 * column.y, m.m10 * column.x + m.m11 * column.y};
}

} // namespace Vorl_runtimecore::Geometry
