#include "core/geometry/curves/cubic_bezier_cache.h"
#include "core/geometry/curves/romberg_integrator.h"
#include "core/geometry/curves/root_finder.h"

#include <algorithm>
#include <complex>

namespace Vorl_runtimecore::Geometry {

namespace {

using Length_knots = std::vector<Cubic_bezier_cache::Knot>;

// The speed |B'(t)|, with B'(t) = a t^2 + b t + c.
class Cubic_bezier_len_integration {
public:
    explicit Cubic_bezier_len_integration(const Cubic_bezier& bezier)
        : a_(bezier.get_derivative_(3, 0) * 0.5), b_(bezier.get_derivative_(2, 0)),
          c_(bezier.get_derivative_(1, 0)) {}

    double operator()(double t) const { return ((a_ * t + b_) * t + c_).length(); }

    // The 16-point Gauss-Legendre rule.
    double integrate(double from, double to) const {
        static constexpr double nodes[] = {
            0.095012509837637440, 0.28160355077925891, 0.45801677765722739, 0.61787624440264375,
            0.75540440835500303,  0.86563120238783174, 0.94457502307323258, 0.98940093499164993};
        static constexpr double weights[] = {
            0.18945061045506850, 0.18260341504492359,  0.16915651939500254,  0.14959598881657673,
            0.12462897125553387, 0.095158511682492785, 0.062253523938647893, 0.027152459411754095};
        const double middle = (from + to) / 2, half = (to - from) / 2;
        double sum = 0;
        for (int i = 0; i < 8; ++i)
            sum += weights[i] *
                   ((*this)(middle - half * nodes[i]) + (*this)(middle + half * nodes[i]));
        return sum * half;
    }

    // Read as a complex number, B' has two zeros: the only places in the complex plane where the
    // speed is not analytic. Those that don't exist come out infinite or NaN.
    std::array<Point_2D, 2> get_singularities() const {
        const double scale = 1 / (a_.norm(1) + b_.norm(1) + c_.norm(1));
        const auto complex = [scale](Point_2D p) { return std::complex(p.x, p.y) * scale; };
        const auto quotient = [](std::complex<double> p, std::complex<double> q) {
            p *= std::conj(q);
            return Point_2D{p.real(), p.imag()} / std::norm(q);
        };
        const std::complex a = complex(a_), b = complex(b_), c = complex(c_);
        const std::complex root = std::sqrt(b * b - 4.0 * a * c);
        const std::complex q = -0.5 * ((std::conj(b) * root).real() < 0 ? b - root : b + root);
        return {quotient(q, a), quotient(c, q)};
    }

private:
    Point_2D a_, b_, c_;
};

// Halves the way from the last knot to `to` until the Gauss rule holds on each part. Its error
// falls as rho^-32 if no singularity lies in the ellipse about the part's ends whose semi-axes add
// up to rho half-widths (Trefethen, "Is Gauss quadrature better than Clenshaw-Curtis?", 2008), so
// no estimate is needed. A major axis of 1.45 widths makes rho 2.5 and the error some 1e-15.
void append_length_knots(const Cubic_bezier_len_integration& speed,
                         std::span<const Point_2D> singularities, double to, Length_knots& knots) {
    const auto [from, length] = knots.back();
    const auto is_too_near = [&, from = from](Point_2D z) {
        return Point_2D::distance(z, {from, 0}) + Point_2D::distance(z, {to, 0}) <
               1.45 * (to - from);
    };
    if (std::ranges::any_of(singularities, is_too_near)) {
        append_length_knots(speed, singularities, (from + to) / 2, knots);
        append_length_knots(speed, singularities, to, knots);
    } else if (to > from) {
        knots.push_back({to, length + speed.integrate(from, to)});
    }
}

Length_knots build_length_knots(const Cubic_bezier& bezier) {
    const Cubic_bezier_len_integration speed(bezier);
    std::array singularities = speed.get_singularities();

    // A singularity on the real axis is a cusp, and the speed is smooth on either side of it. One
    // that is 1e-8 away changes the length by the square of that.
    double cusps[2] = {0, 0};
    for (int i = 0; i < 2; ++i) {
        if (std::abs(singularities[i].y) < 1e-8 && std::isfinite(singularities[i].x)) {
            cusps[i] = std::clamp(singularities[i].x, 0.0, 1.0);
            singularities[i].set_NAN();
        }
    }

    Length_knots knots;
    knots.reserve(8);
    knots.push_back({0, 0});
    for (const double to : {std::min(cusps[0], cusps[1]), std::max(cusps[0], cusps[1]), 1.0})
        append_length_knots(speed, singularities, to, knots);
    return knots;
}

double length_up_to(const Cubic_bezier& bezier, const Length_knots& knots, double t) {
    const auto knot = std::ranges::upper_bound(knots, t, {}, &Cubic_bezier_cache::Knot::t) - 1;
    if (knot->t == t)
        return knot->length;
    return knot->length + Cubic_bezier_len_integration(bezier).integrate(knot->t, t);
}

// What is left of a length at a parameter between one knot and the next.
class Cubic_bezier_t_finder final : public Root_finder_function {
public:
    Cubic_bezier_t_finder(const Cubic_bezier& bezier, Cubic_bezier_cache::Knot knot, double length)
        : speed_(bezier), knot_(knot), length_(length) {}

    int get_max_derivative() const override { return 1; }
    double get_value(int order, double t) const override {
        return order == 0 ? length_ - (knot_.length + speed_.integrate(knot_.t, t)) : 0;
    }

private:
    Cubic_bezier_len_integration speed_;
    Cubic_bezier_cache::Knot knot_;
    double length_;
};

} // namespace

Cubic_bezier_cache::Cubic_bezier_cache(const Cubic_bezier& bezier)
    : knots(build_length_knots(bezier)) {
    Cubic_bezier::Helper::build_bezier_special_points_(bezier, special_points);
}

double Cubic_bezier::calculate_length_2D() const {
    return Helper::calculate_sub_length(*this, 0.0, 1.0);
}

double Cubic_bezier::t_to_length(double t) const {
    return Helper::calculate_sub_length(*this, t, true);
}

double Cubic_bezier::length_to_t(double length) const {
    return Helper::calculate_t_from_length(*this, length, true);
}

double Cubic_bezier::Helper::calculate_sub_length(const Cubic_bezier& bezier, double t0,
                                                  double t1) {
    if (!(t0 >= 0 && t1 <= 1))
        return quiet_nan;
    if (t0 > t1)
        throw_invalid_argument_exception("calculate_sub_length");
    if (t0 == t1 || bezier.is_degenerate(0))
        return 0;
    const Length_knots& knots = bezier.get_cache_().knots;
    return length_up_to(bezier, knots, t1) - length_up_to(bezier, knots, t0);
}

double Cubic_bezier::Helper::calculate_sub_length(const Cubic_bezier& bezier, double t,
                                                  bool extrapolate) {
    if (t < 0)
        return extrapolate ? t : quiet_nan;
    if (t > 1 && extrapolate)
        return (t - 1) + bezier.calculate_length_2D();
    return calculate_sub_length(bezier, 0.0, t);
}

double Cubic_bezier::Helper::calculate_t_from_length(const Cubic_bezier& bezier, double length,
                                                     bool extrapolate) {
    const double whole = bezier.calculate_length_2D();
    if (!extrapolate && (length < 0 || length > whole))
        throw_invalid_argument_exception("calculate_t_from_length");
    if (length <= 0)
        return length;
    if (length >= whole)
        return length - whole + 1;

    const Length_knots& knots = bezier.get_cache_().knots;
    const auto next = std::ranges::upper_bound(knots.begin() + 1, knots.end() - 1, length, {},
                                               &Cubic_bezier_cache::Knot::length);
    const Cubic_bezier_t_finder finder(bezier, next[-1], length);
    double t;
    if (Root_finder::solve(&finder, {next[-1].t, next->t}, 1, &t) != 1)
        throw_internal_error_exception();
    return t;
}

double Cubic_bezier::Helper::calculate_sub_length_internal_(const Cubic_bezier& bezier, double t0,
                                                            double t1, double relative_tolerance,
                                                            double absolute_tolerance) {
    return Romberg_integrator<Cubic_bezier_len_integration, 5>::integrate_by_romberg_impl_(
        t0, t1, Cubic_bezier_len_integration(bezier), relative_tolerance, absolute_tolerance);
}

double Cubic_bezier::Helper::taylor_bezier_length(const Cubic_bezier& bezier, double length_at_t0,
                                                  double t0, double t1, int terms) {
    // The series of the squared speed ends with the fourth power; that of the speed is its root.
    const Point_2D u = bezier.get_derivative_(1, t0), v = bezier.get_derivative_(2, t0),
                   w = bezier.get_derivative_(3, t0) * 0.5;
    const double square[9] = {u.sqr_length(), 2 * u.dot_product(v),
                              v.sqr_length() + 2 * u.dot_product(w), 2 * v.dot_product(w),
                              w.sqr_length()};
    terms = std::min(terms, 9);
    double speed[9] = {u.length()};
    for (int k = 1; k < terms; ++k) {
        double rest = square[k];
        for (int i = 1; i < k; ++i)
            rest -= speed[i] * speed[k - i];
        speed[k] = rest / (2 * speed[0]);
    }

    double sum = 0;
    for (int k = terms; k >= 1; --k)
        sum = (sum + speed[k - 1] / k) * (t1 - t0);
    return length_at_t0 + sum;
}

} // namespace Vorl_runtimecore::Geometry
