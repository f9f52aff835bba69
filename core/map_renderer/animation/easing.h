#pragma once

#include "core/map_renderer/animation/animation.h"

namespace Vorl_runtimecore::Map_renderer {

// The value at time `t` of a change by `c` from `b` that takes the time `d`. NaN for a number that
// is no curve.
double tweened_value(Animation::Curve curve, double t, double b, double c, double d);

// The curves one by one. The exponential ones miss an end by a thousandth of the change.
double linear_tween(double t, double b, double c, double d);
double ease_in_quad(double t, double b, double c, double d);
double ease_out_quad(double t, double b, double c, double d);
double ease_in_out_quad(double t, double b, double c, double d);
double ease_in_cubic(double t, double b, double c, double d);
double ease_out_cubic(double t, double b, double c, double d);
double ease_in_out_cubic(double t, double b, double c, double d);
double ease_in_quart(double t, double b, double c, double d);
double ease_out_quart(double t, double b, double c, double d);
double ease_in_out_quart(double t, double b, double c, double d);
double ease_in_quint(double t, double b, double c, double d);
double ease_out_quint(double t, double b, double c, double d);
double ease_in_out_quint(double t, double b, double c, double d);
double ease_in_sine(double t, double b, double c, double d);
double ease_out_sine(double t, double b, double c, double d);
double ease_in_out_sine(double t, double b, double c, double d);
double ease_in_expo(double t, double b, double c, double d);
double ease_out_expo(double t, double b, double c, double d);
double ease_in_out_expo(double t, double b, double c, double d);
double ease_in_circ(double t, double b, double c, double d);
double ease_out_circ(double t, double b, double c, double d);
double ease_in_out_circ(double t, double b, double c, double d);

} // namespace Vorl_runtimecore::Map_renderer
