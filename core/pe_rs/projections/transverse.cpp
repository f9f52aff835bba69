// Cylinders that touch along a meridian: the transverse Mercator, by series and exactly, and
// Cassini's projection.

#include "core/pe_rs/geodesy/elliptic.h"
#include "core/pe_rs/projections/spheres.h"

#include <complex>
#include <limits>

namespace Pe_projections {
namespace {

// The distance from the central meridian and the latitude of its foot there, on the transverse
// Mercator of the unit sphere, for a point that lies `lam` east of the meridian.
Plane on_transverse_sphere(Sin_cos lam, Sin_cos phi) {
    double east = phi.cos * lam.sin;
    if (pe_eq(std::abs(east), 1))
        east = std::copysign(1 - PE_EPS, east);
    return {std::atanh(east), std::atan2(phi.sin, phi.cos * lam.cos)};
}

// The offset from the central meridian and the latitude, for a point `across` east of the
// meridian's point at `foot` there.
Lon_lat from_transverse_sphere(double across, Sin_cos foot) {
    const double east = std::sinh(across);
    return {std::atan2(east, foot.cos), std::atan2(foot.sin, length(east, foot.cos))};
}

class Spherical_transverse_mercator {
public:
    Spherical_transverse_mercator(Spheroid spheroid, const double* parm)
        : meridian_(parm[PE_SLOT_CENTRAL_MERIDIAN]), phi0_(parm[PE_SLOT_LATITUDE_OF_ORIGIN]),
          radius_(spheroid.a * parm[PE_SLOT_SCALE_FACTOR]) {}

    Plane forward(Lon_lat p) const {
        const Plane q =
            on_transverse_sphere(sin_cos(meridian_.offset_of(p.lam)), sin_cos(off_pole(p.phi)));
        return {radius_ * q.x, radius_ * (q.y - phi0_)};
    }

    Lon_lat inverse(Plane p) const {
        const Lon_lat q = from_transverse_sphere(p.x / radius_, sin_cos(p.y / radius_ + phi0_));
        return {meridian_.longitude_at(q.lam), q.phi};
    }

private:
    Meridian meridian_;
    double phi0_, radius_;
};

// Krüger's series from the conformal sphere to the grid, in units of the rectifying radius, with
// the coefficients of Karney ("Transverse Mercator with an accuracy of a few nanometers", 2011). On
// Earth it is exact to a micrometre up to 50° from the central meridian. Numbers are northings with
// eastings as their imaginary parts.
class Krueger_series {
public:
    using Complex = std::complex<double>;

    explicit Krueger_series(Spheroid spheroid) {
        static constexpr double by_flattening[c_count][c_count] = {
            {1.0 / 2, -2.0 / 3, 5.0 / 16, 41.0 / 180, -127.0 / 288, 7891.0 / 37800},
            {0, 13.0 / 48, -3.0 / 5, 557.0 / 1440, 281.0 / 630, -1983433.0 / 1935360},
            {0, 0, 61.0 / 240, -103.0 / 140, 15061.0 / 26880, 167603.0 / 181440},
            {0, 0, 0, 49561.0 / 161280, -179.0 / 168, 6601661.0 / 7257600},
            {0, 0, 0, 0, 34729.0 / 80640, -3418889.0 / 1995840},
            {0, 0, 0, 0, 0, 212378941.0 / 319334400}};
        const double n = pe_third_flattening(spheroid.e2);
        for (int i = 0; i < c_count; ++i)
            terms_[i] = n * polynomial(by_flattening[i], n);
    }

    Complex to_grid(Complex sphere) const { return sphere + evaluate(sphere).correction; }

    // By Newton's method.
    Complex from_grid(Complex grid) const {
        Complex sphere = grid;
        for (int pass = 0; pass < 20; ++pass) {
            const auto [correction, slope] = evaluate(sphere);
            const Complex step = (sphere + correction - grid) / (1.0 + slope);
            sphere -= step;
            if (!(std::abs(step) > 1e-15))
                break;
        }
        return sphere;
    }

private:
    static constexpr int c_count = 6;

    struct Evaluation {
        Complex correction, slope;
    };

    // Off the map, 75° from the central meridian and more, the terms would grow without end. There
    // they stay as they are at its edge.
    Evaluation evaluate(Complex sphere) const {
        constexpr double edge = 2;
        const Complex twice{2 * sphere.real(), 2 * std::clamp(sphere.imag(), -edge, edge)};
        const Complex sine = std::sin(twice), cosine = std::cos(twice);
        Evaluation sum;
        Complex sine_here = sine, cosine_here = cosine;
        for (int i = 0; i < c_count; ++i) {
            sum.correction += terms_[i] * sine_here;
            sum.slope += 2.0 * (i + 1) * terms_[i] * cosine_here;
            const Complex next = sine_here * cosine + cosine_here * sine;
            cosine_here = cosine_here * cosine - sine_here * sine;
            sine_here = next;
        }
        return sum;
    }

    double terms_[c_count];
};

// Near the central meridian by Redfearn's series ("Transverse Mercator formulae", Empire Survey
// Review 9, 1948), as polynomials in cos 2φ. Within `c_reach` they are exact to some micrometres,
// and several times as fast as Krüger's, which takes the rest.
class Series_transverse_mercator {
public:
    Series_transverse_mercator(Spheroid spheroid, const double* parm)
        : meridian_(parm[PE_SLOT_CENTRAL_MERIDIAN]), spheroid_(spheroid), arc_(spheroid),
          conformal_(spheroid), krueger_(spheroid), k0_(parm[PE_SLOT_SCALE_FACTOR]),
          mu0_(arc_.rectifying.of(parm[PE_SLOT_LATITUDE_OF_ORIGIN])),
          eps_(spheroid.e2 / (1 - spheroid.e2)), x3_{in_eps({0, 1}, 24), in_eps({4, 2}, 24),
                                                     in_eps({0, 1}, 24)},
          x5_{in_eps({-48, -88, -51, -10}, 1920), in_eps({32, -32, -76, -26}, 1920),
              in_eps({96, 200, 78, -4}, 1920),    in_eps({0, 144, 180, 44}, 1920),
              in_eps({0, 0, 77, 46}, 1920),       in_eps({0, 0, 0, 14}, 1920)},
          y4_{in_eps({8, 9, 2}, 96), in_eps({12, 18, 6}, 96), in_eps({0, 9, 6}, 96),
              in_eps({0, 0, 2}, 96)},
          y6_{in_eps({16, -120, -235, -138, -26}, 11520),
              in_eps({480, 960, 420, -90, -60}, 11520),
              in_eps({480, 2280, 2670, 1020, 90}, 11520),
              in_eps({0, 1200, 3140, 2220, 440}, 11520),
              in_eps({0, 0, 1125, 1710, 570}, 11520),
              in_eps({0, 0, 0, 462, 324}, 11520),
              in_eps({0, 0, 0, 0, 70}, 11520)} {}

    Plane forward(Lon_lat p) const {
        const Lon_lat q{meridian_.offset_of(p.lam), off_pole(p.phi)};
        return std::abs(q.lam) <= c_reach ? evaluate(q).position : far_forward(q);
    }

    // The inverse in two stages. Each is one long chain of dependent steps, and the processor works
    // on several points at once only when it gets the same stage of them in a row.
    struct Estimate {
        Lon_lat point;
        bool is_near; // to the central meridian
    };

    Estimate estimate(Plane p) const {
        const auto foot = arc_.rectifying.geodetic_angle(p.y / (k0_ * arc_.radius) + mu0_);
        const double across = p.x / (spheroid_.a * k0_) * spheroid_.w(foot.sin);
        if (std::abs(across) > 1.1 * c_reach * std::abs(foot.cos))
            return {};
        const Lon_lat point = inverse_series(across, foot);
        return {point, std::abs(point.lam) <= c_reach};
    }

    std::optional<Lon_lat> refine(Plane p, Estimate start) const {
        if (std::isinf(p.x) || std::isinf(p.y))
            return std::nullopt;
        const Lon_lat q = start.is_near ? solve_near(p, start.point) : far_inverse(p);
        return Lon_lat{meridian_.longitude_at(q.lam), q.phi};
    }

private:
    static constexpr double c_reach = 3.5 * PE_RADIANS_PER_DEGREE;

    struct Evaluation {
        Plane position;
        Plane by_lam;  // the derivative
        double aspect; // the length of a step in longitude over that of the same in latitude
    };

    double in_eps(const double (&coefficients)[5], double divisor) const {
        return polynomial(coefficients, eps_) / divisor;
    }

    [[gnu::always_inline]] Evaluation evaluate(Lon_lat p) const {
        static constexpr double x7[] = {-30.0 / 5040, -59.0 / 5040, 60.0 / 5040, 90.0 / 5040};
        static constexpr double y8[] = {-148.0 / 40320, 63.0 / 40320, 840.0 / 40320, 630.0 / 40320};
        const Sin_cos phi = sin_cos(p.phi);
        const double c2 = (phi.cos - phi.sin) * (phi.cos + phi.sin);
        const double a3 = polynomial(x3_, c2), a5 = polynomial(x5_, c2), a7 = polynomial(x7, c2);
        const double b4 = polynomial(y4_, c2), b6 = polynomial(y6_, c2), b8 = polynomial(y8, c2);
        const double east = k0_ * spheroid_.a * phi.cos / spheroid_.w(phi.sin);
        const double north = east * phi.sin;
        const double l = p.lam, l2 = l * l;
        return {{east * l * polynomial({1.0, a3, a5, a7}, l2),
                 k0_ * arc_.radius * (arc_.rectifying.of(p.phi, phi) - mu0_) +
                     north * l2 * polynomial({0.5, b4, b6, b8}, l2)},
                {east * polynomial({1.0, 3 * a3, 5 * a5, 7 * a7}, l2),
                 north * l * polynomial({1.0, 4 * b4, 6 * b6, 8 * b8}, l2)},
                phi.cos * (1 + eps_ * phi.cos * phi.cos)};
    }

    // Redfearn's inverse series, as far as a first estimate needs it.
    Lon_lat inverse_series(double across, Rectifying::Angle foot) const {
        const double secant = 1 / foot.cos, t = foot.sin * secant, t2 = t * t;
        const double eta = eps_ * foot.cos * foot.cos, d2 = across * across;
        const double phi4 = 5 + 3 * t2 + eta * (1 - 4 * eta - 9 * t2);
        const double phi6 = 61 + t2 * (90 + 45 * t2) + eta * (46 - t2 * (252 + 90 * t2));
        const double phi8 = polynomial({1385.0, 3633.0, 4095.0, 1575.0}, t2);
        const double lam3 = 1 + 2 * t2 + eta;
        const double lam5 = 5 + t2 * (28 + 24 * t2) + eta * (6 + 8 * t2);
        const double lam7 = polynomial({61.0, 662.0, 1320.0, 720.0}, t2);
        const double lam[] = {1, lam3 * (-1.0 / 6), lam5 * (1.0 / 120), lam7 * (-1.0 / 5040)};
        const double phi[] = {0.5, phi4 * (-1.0 / 24), phi6 * (1.0 / 720), phi8 * (-1.0 / 40320)};
        return {across * secant * polynomial(lam, d2),
                foot.radians - t * (1 + eta) * d2 * polynomial(phi, d2)};
    }

    // Newton's method. The series is conformal enough here for the derivative by longitude to give
    // that by latitude; within a UTM zone one step is enough.
    Lon_lat solve_near(Plane target, Lon_lat p) const {
        for (int pass = 0; pass < 8; ++pass) {
            const auto [position, by_lam, aspect] = evaluate(p);
            const double dx = target.x - position.x, dy = target.y - position.y;
            const double scale = 1 / (square(by_lam.x) + square(by_lam.y));
            const double east = (dx * by_lam.x + dy * by_lam.y) * scale;
            const double north = (dy * by_lam.x - dx * by_lam.y) * scale * aspect;
            p = {p.lam + east, p.phi + north};
            if (!(std::abs(east * aspect) + std::abs(north) > 1e-10))
                break;
        }
        return p;
    }

    [[gnu::noinline]] Plane far_forward(Lon_lat p) const {
        const Plane q = on_transverse_sphere(sin_cos(p.lam), conformal_.sin_cos_of(p.phi));
        const auto grid = krueger_.to_grid({q.y, q.x});
        const double radius = k0_ * arc_.radius;
        return {radius * grid.imag(), radius * (grid.real() - mu0_)};
    }

    [[gnu::noinline]] Lon_lat far_inverse(Plane p) const {
        const double radius = k0_ * arc_.radius;
        const auto sphere = krueger_.from_grid({p.y / radius + mu0_, p.x / radius});
        const Lon_lat q = from_transverse_sphere(sphere.imag(), sin_cos(sphere.real()));
        return {q.lam, conformal_.geodetic(q.phi)};
    }

    Meridian meridian_;
    Spheroid spheroid_;
    Meridian_arc arc_;
    Conformal conformal_;
    Krueger_series krueger_;
    double k0_, mu0_;
    double eps_; // the squared second eccentricity
    // The terms of x and y by power of the longitude, over their first ones' N cos φ and that times
    // sin φ.
    double x3_[3], x5_[6], y4_[4], y6_[7];
};

// The exact projection, through Thompson's coordinate u (Lee, "Conformal projections based on
// elliptic functions", 1976, chapter 54). It covers a quarter turn to each side, except for the
// neighbourhood of the singular points on the equator, from 82.6° on Earth.
class Exact_transverse_mercator {
public:
    Exact_transverse_mercator(Spheroid spheroid, const double* parm)
        : meridian_(parm[PE_SLOT_CENTRAL_MERIDIAN]), conformal_(spheroid),
          radius_(spheroid.a * parm[PE_SLOT_SCALE_FACTOR]), e2_(spheroid.e2), e_(std::sqrt(e2_)),
          max_re_(pe_ellint1(e2_)), max_im_(spheroid.is_sphere() ? 0 : pe_ellint1(1 - e2_)) {
        if (!spheroid.is_sphere()) {
            const Lon_lat origin{meridian_.longitude(), parm[PE_SLOT_LATITUDE_OF_ORIGIN]};
            y0_ = forward(origin).value_or(Plane{PE_NAN, PE_NAN}).y;
        }
    }

    std::optional<Plane> forward(Lon_lat p) const {
        const Complex target = std::polar(1.0, -meridian_.offset_of(p.lam)) *
                               half_tangent(conformal_.sin_cos_of(std::abs(off_pole(p.phi))));
        const Complex on_sphere = PE_HALF_PI - 2.0 * std::atan(target);
        const Complex start{on_sphere.real() * max_re_ / PE_HALF_PI, on_sphere.imag()};
        const auto u = solve(start, [&](Complex, const Jacobi& j) {
            const Complex factor = polar_over_cn(j);
            return (target - j.cn * factor) * j.dn / ((1 - e2_) * factor);
        });
        if (!u)
            return std::nullopt;
        const Complex z = radius_ * grid(*u, Jacobi(*u, e2_));
        return Plane{z.imag(), pe_sign(p.phi) * z.real() - y0_};
    }

    std::optional<Lon_lat> inverse(Plane p) const {
        const double north = (p.y + y0_) / radius_;
        const Complex target{std::abs(north), p.x / radius_};
        const auto u = solve(target, [&](Complex at, const Jacobi& j) {
            return (grid(at, j) - target) * j.dn * j.dn / (1 - e2_);
        });
        if (!u)
            return std::nullopt;
        const Jacobi j(*u, e2_);
        const Complex polar = j.cn * polar_over_cn(j);
        return Lon_lat{meridian_.longitude_at(-std::arg(polar)),
                       pe_sign(north) * conformal_.from_half_tangent(std::abs(polar))};
    }

private:
    using Complex = std::complex<double>;

    static Complex call(decltype(pe_zsn) function, Complex u, double m) {
        double re, im;
        function(u.real(), u.imag(), m, &re, &im);
        return {re, im};
    }

    struct Jacobi {
        Jacobi(Complex u, double m)
            : sn(call(pe_zsn, u, m)), cn(call(pe_zcn, u, m)), dn(call(pe_zdn, u, m)) {}
        Complex sn, cn, dn;
    };

    // exp(-ψ - iλ) over cn u. Unlike ψ + iλ itself that is regular at the pole.
    Complex polar_over_cn(const Jacobi& j) const {
        return std::exp(e_ * std::atanh(e_ * j.sn)) / (1.0 + j.sn);
    }

    // Northing + i easting, in units of the axis.
    Complex grid(Complex u, const Jacobi& j) const {
        return call(pe_ziellint2, u, e2_) - e2_ * j.sn * j.cn / j.dn;
    }

    // Newton's method, for the northern hemisphere. The functions are periodic, and a root outside
    // the first rectangle belongs to another sheet of the map.
    template <class Step>
    std::optional<Complex> solve(Complex u, Step step_at) const {
        constexpr double slack = 1e-12;
        for (int pass = 0; pass < 50 && std::isfinite(std::norm(u)); ++pass) {
            const Complex step = step_at(u, Jacobi(u, e2_));
            u -= step;
            if (std::abs(step) < 1e-9) {
                const bool inside = u.real() > -slack && u.real() < max_re_ + slack &&
                                    std::abs(u.imag()) <= max_im_;
                return inside ? std::optional(u) : std::nullopt;
            }
        }
        return std::nullopt;
    }

    Meridian meridian_;
    Conformal conformal_;
    double radius_, e2_, e_;
    double max_re_, max_im_;
    double y0_ = 0;
};

// Closed formulas on a sphere, `Ellipsoidal` on anything else.
template <class Spherical, class Ellipsoidal>
struct By_surface {
    By_surface(Spheroid spheroid, const double* parm)
        : is_sphere(spheroid.is_sphere()), spherical(spheroid, parm), ellipsoidal(spheroid, parm) {}

    bool is_sphere;
    Spherical spherical;
    Ellipsoidal ellipsoidal;
};

int inverse_points(const Series_transverse_mercator& projection, int n, double (*coord)[2]) {
    constexpr int block = 16;
    int count = 0;
    while (n > 0) {
        const int size = std::min(n, block);
        Series_transverse_mercator::Estimate estimates[block];
        for (int i = 0; i < size; ++i)
            estimates[i] = projection.estimate({coord[i][0], coord[i][1]});
        const auto* next = estimates;
        count += convert_points<Plane, Lon_lat>(
            size, coord, [&](Plane p) { return projection.refine(p, *next++); });
        coord += size;
        n -= size;
    }
    return count;
}

template <class Spherical, class Ellipsoidal>
int forward_points(const By_surface<Spherical, Ellipsoidal>& either, int n, double (*coord)[2]) {
    return either.is_sphere ? Pe_projections::forward_points(either.spherical, n, coord)
                            : Pe_projections::forward_points(either.ellipsoidal, n, coord);
}

template <class Spherical, class Ellipsoidal>
int inverse_points(const By_surface<Spherical, Ellipsoidal>& either, int n, double (*coord)[2]) {
    using Pe_projections::inverse_points;
    return either.is_sphere ? inverse_points(either.spherical, n, coord)
                            : inverse_points(either.ellipsoidal, n, coord);
}

class Spherical_cassini {
public:
    Spherical_cassini(Spheroid spheroid, const double* parm)
        : meridian_(parm[PE_SLOT_CENTRAL_MERIDIAN]), phi0_(parm[PE_SLOT_LATITUDE_OF_ORIGIN]),
          radius_(spheroid.a * parm[PE_SLOT_SCALE_FACTOR]) {}

    Plane forward(Lon_lat p) const {
        const Sin_cos lam = exact_sin_cos(meridian_.offset_of(p.lam));
        const Sin_cos phi = sin_cos(off_pole(p.phi));
        const double forwards = phi.cos * lam.cos;
        return {radius_ * std::atan2(phi.cos * lam.sin, length(forwards, phi.sin)),
                radius_ * (std::atan2(phi.sin, forwards) - phi0_)};
    }

    Lon_lat inverse(Plane p) const {
        const Sin_cos across = exact_sin_cos(p.x / radius_);
        const Sin_cos along = exact_sin_cos(p.y / radius_ + phi0_);
        const double forwards = across.cos * along.cos;
        return {meridian_.longitude_at(std::atan2(across.sin, forwards)),
                std::atan2(across.cos * along.sin, length(across.sin, forwards))};
    }

private:
    Meridian meridian_;
    double phi0_, radius_;
};

// Snyder, "Map projections: a working manual", 1987, chapter 13. The two series undo each other
// only to a millimetre within about 1° of the central meridian, and to 4 cm at 4°. A place must not
// move each time that it goes there and back, so the inverse is brought in line with the forward
// series.
class Series_cassini {
public:
    Series_cassini(Spheroid spheroid, const double* parm)
        : meridian_(parm[PE_SLOT_CENTRAL_MERIDIAN]), spheroid_(spheroid), arc_(spheroid),
          k0_(parm[PE_SLOT_SCALE_FACTOR]), y0_(arc_.to(parm[PE_SLOT_LATITUDE_OF_ORIGIN])) {}

    Plane forward(Lon_lat p) const {
        const double latitude = off_pole(p.phi);
        const Sin_cos phi = sin_cos(latitude);
        const double n = spheroid_.a / spheroid_.w(phi.sin), t = phi.sin / phi.cos, t2 = t * t;
        const double eta = spheroid_.e2 * phi.cos * phi.cos / (1 - spheroid_.e2);
        const double d = meridian_.offset_of(p.lam) * phi.cos, d2 = d * d;
        return {k0_ * n * d * polynomial({1.0, -t2 / 6, -(8 - t2 + 8 * eta) * t2 / 120}, d2),
                k0_ *
                    (arc_.to(latitude) - y0_ + n * t * d2 * (0.5 + (5 - t2 + 6 * eta) * d2 / 24))};
    }

    Lon_lat inverse(Plane p) const {
        const double latitude = arc_.latitude_at(p.y / k0_ + y0_);
        const Sin_cos foot = sin_cos(latitude);
        const double w = spheroid_.w(foot.sin), t = foot.sin / foot.cos, t2 = t * t;
        const double d = p.x * w / (k0_ * spheroid_.a), d2 = d * d;
        if (pe_is_half_pi(latitude) && std::abs(d) < 1e-12) // the series would magnify rounding
            return {meridian_.longitude_at(0), std::copysign(PE_HALF_PI, latitude)};
        const double offset = d * polynomial({1.0, -t2 / 3, (1 + 3 * t2) * t2 / 15}, d2) / foot.cos;
        const double south = t * w * w / (1 - spheroid_.e2) * d2 * (0.5 - (1 + 3 * t2) * d2 / 24);
        return refined({meridian_.longitude_at(offset), latitude - south}, p);
    }

private:
    // Newton's steps towards the place that `forward` shows at `p`, while each at least halves the
    // distance. Far from the central meridian the series lead nowhere, and the estimate stays.
    Lon_lat refined(Lon_lat estimate, Plane p) const {
        double miss = std::numeric_limits<double>::infinity();
        for (Lon_lat next = estimate; miss > 1e-15 * spheroid_.a;) {
            const Plane shown = forward(next);
            const double dx = (p.x - shown.x) / k0_, dy = (p.y - shown.y) / k0_;
            const double next_miss = length(dx, dy);
            if (!(next_miss < miss / 2))
                break;
            estimate = next;
            miss = next_miss;

            // dx = n (cos φ dλ - turn dφ) and dy = m dφ + n turn cos φ dλ
            const Sin_cos phi = sin_cos(next.phi);
            const double w = spheroid_.w(phi.sin), n = spheroid_.a / w;
            const double m = n * (1 - spheroid_.e2) / (w * w);
            const double offset = meridian_.offset_of(next.lam), turn = offset * phi.sin;
            const double dphi = (dy - turn * dx) / (m + n * turn * turn);
            next = {meridian_.longitude_at(offset + (dx / n + turn * dphi) / phi.cos),
                    next.phi + dphi};
        }
        return estimate;
    }

    Meridian meridian_;
    Spheroid spheroid_;
    Meridian_arc arc_;
    double k0_, y0_;
};

using Gauss_kruger = By_surface<Spherical_transverse_mercator, Series_transverse_mercator>;
using Complex_transverse_mercator =
    By_surface<Spherical_transverse_mercator, Exact_transverse_mercator>;
using Cassini = By_surface<Spherical_cassini, Series_cassini>;

} // namespace
} // namespace Pe_projections

PE_DEFINE_PROJECTION(gauss_kruger, Gauss_kruger)
PE_DEFINE_PROJECTION(transverse_mercator, Gauss_kruger)
PE_DEFINE_PROJECTION(tm_complex, Complex_transverse_mercator)
PE_DEFINE_PROJECTION(cassini, Cassini)
