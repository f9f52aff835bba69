#pragma once

namespace Vorl_runtimecore::Geometry {

// A sum of doubles whose error does not grow with the number of terms (Kahan, 1965).
struct Kahan_summator {
    double sum = 0;          // the result
    double compensation = 0; // what rounding has added to `sum` too much

    constexpr Kahan_summator() = default;
    constexpr explicit Kahan_summator(double start) : sum(start) {}

    constexpr void reset(double start = 0) {
        sum = start;
        compensation = 0;
    }

    constexpr void add(double x) {
        const double y = x - compensation;
        const double t = sum + y;
        compensation = (t - sum) - y;
        sum = t;
    }
    constexpr void add(const Kahan_summator& other) { add(other.sum - other.compensation); }
    constexpr void sub(const Kahan_summator& other) { add(-(other.sum - other.compensation)); }

    // The total becomes total * a + b.
    constexpr void scale_add(double a, double b) {
        sum *= a;
        compensation *= a;
        add(b);
    }
};

} // namespace Vorl_runtimecore::Geometry
