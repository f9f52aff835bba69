#pragma once

#include "core/geometry/model/numbers.h"

#include <algorithm>
#include <ostream>

namespace Vorl_runtimecore::Geometry {

// A closed interval; empty when `vmin` is NaN, as it is by default. An aggregate: `{a, b}` stores
// the ends as given, `set_coords` orders them.
struct Envelope_1D {
    double vmin = quiet_nan;
    double vmax = quiet_nan;

    // Empty intervals are unequal, like NaN.
    friend constexpr bool operator==(const Envelope_1D&, const Envelope_1D&) = default;

    bool is_empty() const { return std::isnan(vmin); }
    void set_empty() { *this = {}; }
    void set_infinite() { *this = {-positive_infinity, positive_infinity}; }

    void set_coords(double a, double b) {
        *this = {a, b};
        normalize();
    }

    // Orders the ends; a NaN in either leaves the interval empty.
    void normalize() {
        if (vmin > vmax)
            std::swap(vmin, vmax);
        else if (std::isnan(vmax))
            set_empty();
    }

    double get_width() const { return vmax - vmin; }
    double get_center() const { return (vmin + vmax) * 0.5; }

    void merge(double value) {
        if (is_empty())
            vmin = vmax = value;
        else
            merge_ne(value);
    }

    // For an interval known not to be empty. Ignores NaN.
    void merge_ne(double value) {
        vmin = std::min(vmin, value);
        vmax = std::max(vmax, value);
    }

    void merge(const Envelope_1D& other) {
        if (other.is_empty())
            return;
        merge(other.vmin);
        merge(other.vmax);
    }

    bool contains(double value) const { return value >= vmin && value <= vmax; }

    // Keeps the common part, which is empty when either interval is.
    void intersect(const Envelope_1D& other) {
        *this = {std::max(vmin, other.vmin), std::min(vmax, other.vmax)};
        if (other.is_empty() || !(vmin <= vmax))
            set_empty();
    }

    // A negative amount shrinks, possibly to nothing.
    void inflate(double amount) {
        *this = {vmin - amount, vmax + amount};
        if (vmin > vmax)
            set_empty();
    }

    // A hundred rounding errors of values of this size.
    double calculate_tolerance_from_envelope() const {
        return (is_empty() ? 1.0 : std::abs(vmax) + std::abs(vmin) + 1.0) * double_epsilon * 100;
    }

    // The nearest value within a non-empty interval.
    double snap_clip(double value) const { return value < vmin ? vmin : std::min(value, vmax); }
};

inline std::ostream& operator<<(std::ostream& stream, const Envelope_1D& interval) {
    return stream << '[' << interval.vmin << ',' << interval.vmax << ']';
}

} // namespace Vorl_runtimecore::Geometry
