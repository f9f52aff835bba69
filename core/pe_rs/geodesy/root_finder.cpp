#include "core/pe_rs/geodesy/root_finder.h"

#include "core/pe_rs/geodesy/angles.h"

namespace {

constexpr double root_tolerance = PE_HALF_PI * PE_EPS;

struct Sample {
    double x, f;
};

// The step from `best` by secant or inverse quadratic interpolation; or to the middle of the
// bracket, if that step would leave the bracket or shrink too slowly.
double brent_step(Sample previous, Sample best, Sample other, double last_step) {
    const double width = other.x - best.x;
    if (!(std::abs(last_step) >= root_tolerance && std::abs(previous.f) > std::abs(best.f)))
        return width / 2;
    const double s = best.f / previous.f;
    double p = width * s, q = 1 - s;
    if (!pe_eq(previous.x, other.x)) {
        const double t = previous.f / other.f, r = best.f / other.f;
        p = s * (width * t * (t - r) - (best.x - previous.x) * (r - 1));
        q = (t - 1) * (r - 1) * (s - 1);
    }
    if (p > 0)
        q = -q;
    else
        p = -p;
    const bool accepted =
        2 * p < 1.5 * width * q - std::abs(root_tolerance * q) && 2 * p < std::abs(last_step * q);
    return accepted ? p / q : width / 2;
}

} // namespace

double pe_zeroin(const double* data, pe_zeroin_fn f) {
    Sample previous{0, f(data, 0)};
    Sample best{PE_HALF_PI, f(data, PE_HALF_PI)};
    Sample other = previous; // the far end of the bracket
    double step = PE_HALF_PI;
    for (;;) {
        if (std::abs(best.f) > std::abs(other.f)) {
            previous = best;
            best = other;
            other = previous;
        }
        if (std::abs(other.x - best.x) / 2 <= root_tolerance || pe_is_tiny(best.f))
            return best.x;
        step = brent_step(previous, best, other, step);
        if (std::abs(step) < root_tolerance)
            step = pe_sign(step) * root_tolerance;
        previous = best;
        best = {best.x + step, f(data, best.x + step)};
        if ((best.f > 0 && other.f > 0) || (best.f < 0 && other.f < 0))
            other = previous;
    }
}
