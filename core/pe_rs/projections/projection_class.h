#pragma once

// How a projection is written: as a class of plain values, from which the registry's functions are
// made. For this folder's sources only.
//
//   Projection(Spheroid, const double* parm);  computes all that does not depend on the point
//   Plane forward(Lon_lat) const;              radians to metres, without false origin
//   Lon_lat inverse(Plane) const;
//   bool possible() const;                     optional: false makes the constants fail
//   bool idle() const;                         optional: true leaves all points as they are
//
// A direction that refuses points returns std::optional; they become NaN and are not counted. The
// object itself is the double array of the projection's constants record.

#include "core/pe_rs/geodesy/angles.h"
#include "core/pe_rs/projections/parameter_list.h"
#include "core/pe_rs/projections/projection_functions.h"
#include "core/pe_rs/support/memory.h"

#include <algorithm>
#include <optional>
#include <type_traits>

namespace Pe_projections {

struct Lon_lat {
    double lam, phi;
};

struct Plane {
    double x, y;
};

struct Spheroid {
    explicit Spheroid(const double* pair) : Spheroid(pair[0], pair[1]) {}
    Spheroid(double axis, double squared_eccentricity)
        : a(axis), e2(squared_eccentricity < PE_EPS ? 0 : squared_eccentricity) {}

    bool is_sphere() const { return e2 == 0; }
    // sqrt(1 - e2 sin²φ).
    double w(double sin_phi) const { return std::sqrt(1 - e2 * sin_phi * sin_phi); }
    // The radius of a parallel, in units of `a`.
    double parallel(double phi) const { return std::cos(phi) / w(std::sin(phi)); }

    double a, e2;
};

struct Sin_cos {
    double sin, cos;
};

// Lowest power first. Estrin's scheme, whose steps do not all wait for each other as Horner's do.
template <class Number = double, std::size_t Size>
[[gnu::always_inline]] inline Number
polynomial(const std::type_identity_t<Number> (&coefficients)[Size], Number x) {
    if constexpr (Size == 1) {
        return coefficients[0];
    } else {
        Number pairs[(Size + 1) / 2];
#pragma GCC unroll 8
        for (std::size_t i = 0; i < Size; i += 2)
            pairs[i / 2] =
                i + 1 < Size ? coefficients[i] + coefficients[i + 1] * x : coefficients[i];
        return polynomial(pairs, x * x);
    }
}

inline Sin_cos quarter_turns(int count) {
    static constexpr Sin_cos turns[] = {{0, 1}, {1, 0}, {0, -1}, {-1, 0}};
    return turns[count & 3];
}

// To about one unit in the last place, by Taylor's series around the nearest quarter turn. The C
// library branches on the size of the angle, and for scattered points that costs more than all
// else in most projections.
[[gnu::always_inline]] inline Sin_cos sin_cos(double angle) {
    if (!(std::abs(angle) < 3.9)) [[unlikely]]
        return {std::sin(angle), std::cos(angle)};
    constexpr double sine_terms[] = {
        -1 / 6.0,        1 / 120.0,        -1 / 5040.0,          1 / 362880.0,
        -1 / 39916800.0, 1 / 6227020800.0, -1 / 1307674368000.0, 1 / 355687428096000.0};
    constexpr double cosine_terms[] = {
        -1 / 2.0,       1 / 24.0,        -1 / 720.0,         1 / 40320.0,
        -1 / 3628800.0, 1 / 479001600.0, -1 / 87178291200.0, 1 / 20922789888000.0};
    constexpr double half_pi_rest = 6.123233995736766e-17;
    const int turns = static_cast<int>(angle * (1 / PE_HALF_PI) + 4.5) - 4;
    const double x = (angle - turns * PE_HALF_PI) - turns * half_pi_rest;
    const double x2 = x * x;
    const double sine = x + x * x2 * polynomial(sine_terms, x2);
    const double cosine = 1 + x2 * polynomial(cosine_terms, x2);
    const Sin_cos turn = quarter_turns(turns);
    return {sine * turn.cos + cosine * turn.sin, cosine * turn.cos - sine * turn.sin};
}

// Exact at the multiples of a right angle.
inline Sin_cos exact_sin_cos(double angle) {
    return {pe_sin(angle), pe_cos(angle)};
}

inline Plane turned_left(Plane p, Sin_cos angle) {
    return {p.x * angle.cos - p.y * angle.sin, p.x * angle.sin + p.y * angle.cos};
}

inline Plane turned_right(Plane p, Sin_cos angle) {
    return turned_left(p, {-angle.sin, angle.cos});
}

inline double square(double x) {
    return x * x;
}

inline double length(double x, double y) {
    return std::sqrt(x * x + y * y);
}

// For what is a sine or a cosine but for rounding, or off the map. NaN stays NaN.
inline double within_one(double x) {
    return std::clamp(x, -1.0, 1.0);
}

// sqrt(1 - x²).
inline double cosine_of(double sine) {
    return std::sqrt((1 - sine) * (1 + sine));
}

// Takes back what rounding alone has put beyond ±limit.
inline double snapped(double x, double limit) {
    return std::abs(x) > limit && pe_eq(std::abs(x), limit) && std::isfinite(x)
               ? std::copysign(limit, x)
               : x;
}

// Moves a pole by 35 nm, for formulas that are infinite there.
inline double off_pole(double phi) {
    return pe_is_half_pi(phi) ? std::copysign(1.570796326794891, phi) : phi;
}

// The whole number in a parameter that selects a variant; it may have come a little short.
inline int choice(double value) {
    return std::isnan(value) ? 0 : static_cast<int>(std::clamp(value + 0.001, -1e9, 1e9));
}

// The meridian from which a projection counts longitudes.
class Meridian {
public:
    explicit Meridian(double lam) : lam_(lam) {}

    double offset_of(double lam) const { return pe_delta(lam - lam_); }
    // A point on the edge of the map keeps its side.
    double longitude_at(double offset) const { return pe_delta(snapped(offset, PE_PI) + lam_); }
    double longitude() const { return lam_; }

private:
    double lam_;
};

template <class Projection>
bool is_possible(const Projection& projection) {
    if constexpr (requires { projection.possible(); })
        return projection.possible();
    else
        return true;
}

template <class Projection>
int store_constants(pe_constants_t* constants, const double* sph, const double* parm) {
    static_assert(std::is_trivially_copyable_v<Projection>);
    constexpr int doubles = sizeof(Projection) / sizeof(double);
    const Projection projection(Spheroid(sph), parm);
    if (!constants || !is_possible(projection))
        return -1;
    Pe_unique_ptr<int> counts(static_cast<int*>(pe_allocate_rtn(2 * sizeof(int))));
    Projection* stored = counts ? pe_new<Projection>(projection) : nullptr;
    if (!stored)
        return -1;
    counts.get()[0] = 2;
    counts.get()[1] = doubles;
    pe_constants_ivals_set(constants, counts.release());
    pe_constants_dvals_set(constants, reinterpret_cast<double*>(stored));
    return doubles;
}

// Runs `work` on the projection that `dvals` holds, or else on one made for the occasion.
template <class Projection, class Work>
int with_projection(const double* sph, const double* parm, const double* dvals, Work work) {
    std::optional<Projection> own;
    const Projection& projection =
        dvals ? *reinterpret_cast<const Projection*>(dvals) : own.emplace(Spheroid(sph), parm);
    if constexpr (requires { projection.idle(); }) {
        if (projection.idle())
            return 0;
    }
    return is_possible(projection) ? work(projection) : 0;
}

// Returns the number of points for which `convert` had a result.
template <class From, class To, class Convert>
int convert_points(int n, double (*coord)[2], Convert convert) {
    int count = 0;
    for (int i = 0; i < n; ++i) {
        const std::optional<To> result = convert(From{coord[i][0], coord[i][1]});
        const auto [first, second] = result.value_or(To{PE_NAN, PE_NAN});
        coord[i][0] = first;
        coord[i][1] = second;
        count += result.has_value();
    }
    return count;
}

template <class Projection>
int forward_points(const Projection& projection, int n, double (*coord)[2]) {
    return convert_points<Lon_lat, Plane>(n, coord,
                                          [&](Lon_lat p) { return projection.forward(p); });
}

template <class Projection>
int inverse_points(const Projection& projection, int n, double (*coord)[2]) {
    return convert_points<Plane, Lon_lat>(n, coord, [&](Plane p) { return projection.inverse(p); });
}

} // namespace Pe_projections

// Defines the functions that projection_functions.h declares for `stem`, by a class of
// Pe_projections; the second form with the constants function.
#define PE_DEFINE_PLAIN_PROJECTION(stem, Class)                                                    \
    int pe_prj_##stem##_fwd(const double* sph, const double* parm, int n, double(*coord)[2],       \
                            const int*, const double* dvals) {                                     \
        using namespace Pe_projections;                                                            \
        return with_projection<Class>(sph, parm, dvals,                                            \
                                      [=](const auto& p) { return forward_points(p, n, coord); }); \
    }                                                                                              \
    int pe_prj_##stem##_inv(const double* sph, const double* parm, int n, double(*coord)[2],       \
                            const int*, const double* dvals) {                                     \
        using namespace Pe_projections;                                                            \
        return with_projection<Class>(sph, parm, dvals,                                            \
                                      [=](const auto& p) { return inverse_points(p, n, coord); }); \
    }

#define PE_DEFINE_PROJECTION(stem, Class)                                                          \
    PE_DEFINE_PLAIN_PROJECTION(stem, Class)                                                        \
    int pe_prj_##stem##_constants(pe_constants_t* constants, const double* sph,                    \
                                  const double* parm) {                                            \
        using namespace Pe_projections;                                                            \
        return store_constants<Class>(constants, sph, parm);                                       \
    }
