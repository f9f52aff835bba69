/*
 * Computes eased values for 22 curves. Except for the linear one, a curve reduces time to the
 * fraction t / d, bends that with a shape function, then scales by the change `c` and adds the
 * start `b`. `tweened_value` picks the curve from a table by its number. `d` must not be 0, and
 * `t` is meant to lie between 0 and `d`, as nothing here clamps it.
 */
#include "core/map_renderer/animation/easing.h"

#include <numbers>

namespace Vorl_runtimecore::Map_renderer {

namespace {

// Each family is one function from 0..1 to 0..1 that starts slowly. Easing out is that function
// turned about the middle of the square, and easing in and out is half of each.
using Easing_shape = double (*)(double);

template <int Exponent>
double power_shape(double x) {
    // Starts at the first power, so the loop multiplies Exponent - 1 times: for 4, an `x` of 0.5
    // gives 0.0625.
    double result = x;
    for (int i = 1; i < Exponent; ++i)
        result *= x;
    return result;
}

// A quarter of a cosine wave: halfway, 1 - cos(45°) is about 0.29.
double sine_shape(double x) {
    return 1 - std::cos(x * std::numbers::pi / 2);
}

double expo_shape(double x) {
    // Exactly 1 at the end, but 2^-10, about 0.001, at the start instead of 0.
    return std::exp2(10 * (x - 1));
}

double circ_shape(double x) {
    // An arc of the unit circle: 0.6 gives 1 - 0.8 = 0.2. An `x` beyond 1 would take the root of a
    // negative number and give NaN.
    return 1 - std::sqrt(1 - x * x);
}

double eased_out(Easing_shape shape, double x) {
    // With the square as shape, 0.25 gives 1 - 0.75² = 0.4375, so most of the speed comes first.
    return 1 - shape(1 - x);
}

double eased_in_out(Easing_shape shape, double x) {
    // Both halves run the shape at double speed and half height. With the square, 0.25 gives 0.125
    // and 0.75 gives 0.875; at 0.5 the second branch gives 1 - 1 / 2, so the halves meet.
    return x < 0.5 ? shape(2 * x) / 2 : 1 - shape(2 - 2 * x) / 2;
}

} // namespace

double linear_tween(double t, double b, double c, double d) {
    return c * t / d + b;
}

double ease_in_quad(double t, double b, double c, double d) {
    return c * power_shape<2>(t / d) + b;
}
double ease_out_quad(double t, double b, double c, double d) {
    return c * eased_out(power_shape<2>, t / d) + b;
}
double ease_in_out_quad(double t, double b, double c, double d) {
    return c * eased_in_out(power_shape<2>, t / d) + b;
}

double ease_in_cubic(double t, double b, double c, double d) {
    return c * power_shape<3>(t / d) + b;
}
double ease_out_cubic(double t, double b, double c, double d) {
    return c * eased_out(power_shape<3>, t / d) + b;
}
double ease_in_out_cubic(double t, double b, double c, double d) {
    return c * eased_in_out(power_shape<3>, t / d) + b;
}

double ease_in_quart(double t, double b, double c, double d) {
    return c * power_shape<4>(t / d) + b;
}
double ease_out_quart(double t, double b, double c, double d) {
    return c * eased_out(power_shape<4>, t / d) + b;
}
double ease_in_out_quart(double t, double b, double c, double d) {
    return c * eased_in_out(power_shape<4>, t / d) + b;
}

double ease_in_quint(double t, double b, double c, double d) {
    return c * power_shape<5>(t / d) + b;
}
double ease_out_quint(double t, double b, double c, double d) {
    return c * eased_out(power_shape<5>, t / d) + b;
}
double ease_in_out_quint(double t, double b, double c, double d) {
    return c * eased_in_out(power_shape<5>, t / d) + b;
}

double ease_in_sine(double t, double b, double c, double d) {
    return c * sine_shape(t / d) + b;
}
double ease_out_sine(double t, double b, double c, double d) {
    return c * eased_out(sine_shape, t / d) + b;
}
double ease_in_out_sine(double t, double b, double c, double d) {
    return c * eased_in_out(sine_shape, t / d) + b;
}

double ease_in_expo(double t, double b, double c, double d) {
    return c * expo_shape(t / d) + b;
}
double ease_out_expo(double t, double b, double c, double d) {
    return c * eased_out(expo_shape, t / d) + b;
}
double ease_in_out_expo(double t, double b, double c, double d) {
    return c * eased_in_out(expo_shape, t / d) + b;
}

double ease_in_circ(double t, double b, double c, double d) {
    return c * circ_shape(t / d) + b;
}
double ease_out_circ(double t, double b, double c, double d) {
    return c * eased_out(circ_shape, t / d) + b;
}
double ease_in_out_circ(double t, double b, double c, double d) {
    return c * eased_in_out(circ_shape, t / d) + b;
}

double tweened_value(Animation::Curve curve, double t, double b, double c, double d) {
    // Indexed by the number of the curve, so the order here must match that of `Animation::Curve`.
    static constexpr double (*curves[])(double, double, double, double) = {
        linear_tween,     ease_in_quad,      ease_out_quad,     ease_in_out_quad, ease_in_cubic,
        ease_out_cubic,   ease_in_out_cubic, ease_in_quart,     ease_out_quart,   ease_in_out_quart,
        ease_in_quint,    ease_out_quint,    ease_in_out_quint, ease_in_sine,     ease_out_sine,
        ease_in_out_sine, ease_in_expo,      ease_out_expo,     ease_in_out_expo, ease_in_circ,
        ease_out_circ,    ease_in_out_circ};
    // A negative number turns into a huge index here, so the one comparison below catches both
    // ends.
    const auto index = static_cast<std::size_t>(curve);
    return index < std::size(curves) ? curves[index](t, b, c, d) : Geometry::quiet_nan;
}

} // namespace Vorl_runtimecore::Map_renderer
