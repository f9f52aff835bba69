#pragma once

// The ways onto a sphere that the projections share. Most of their time goes into sines and arc
// tangents, so latitudes travel as sine and cosine wherever the next step needs just those.

#include "core/pe_rs/geodesy/latitudes.h"
#include "core/pe_rs/geodesy/radii.h"
#include "core/pe_rs/projections/projection_class.h"

namespace Pe_projections {

// One of the auxiliary latitudes of geodesy/latitudes.h, on one spheroid.
template <class Record, auto Fill, auto From_geodetic, auto To_geodetic>
class Auxiliary_latitude {
public:
    explicit Auxiliary_latitude(Spheroid spheroid) : e2_(spheroid.e2) {
        if (e2_ != 0)
            Fill(&record_, PE_AUX_ALL, e2_);
    }

    double of(double phi) const { return From_geodetic(&record_, e2_, phi); }
    double geodetic(double latitude) const { return To_geodetic(&record_, e2_, latitude); }

    // The same for callers that have the sine and cosine of the argument at hand.
    double of(double phi, Sin_cos known) const {
        return has_series() ? phi + offset(record_.fwd, known) : of(phi);
    }
    double geodetic(double latitude, Sin_cos known) const {
        if (e2_ == 0)
            return latitude;
        return has_series() ? latitude + offset(record_.inv, known) : geodetic(latitude);
    }
    double geodetic(Sin_cos latitude) const {
        return geodetic(std::atan2(latitude.sin, latitude.cos), latitude);
    }

    [[gnu::always_inline]] Sin_cos sin_cos_of(double phi) const {
        if (!has_series())
            return sin_cos(of(phi));
        const Sin_cos start = sin_cos(phi);
        return e2_ == 0 ? start : advanced(start, offset(record_.fwd, start));
    }

    struct Angle : Sin_cos {
        double radians;
    };
    [[gnu::always_inline]] Angle geodetic_angle(double latitude) const {
        if (!has_series()) {
            const double phi = geodetic(latitude);
            return {sin_cos(phi), phi};
        }
        const Sin_cos start = sin_cos(latitude);
        const double step = offset(record_.inv, start);
        return {advanced(start, step), latitude + step};
    }

private:
    bool has_series() const { return e2_ < PE_AUX_SERIES_LIMIT; }

    static double offset(const double (&series)[7], Sin_cos x) {
        return 2 * x.sin * x.cos * polynomial(series, (x.cos - x.sin) * (x.cos + x.sin));
    }

    // Within the series' range a step is below 0.004, where these terms are exact to rounding.
    static Sin_cos advanced(Sin_cos x, double step) {
        const double step2 = step * step;
        const double sine = step * (1 - step2 * (1.0 / 6 - step2 * (1.0 / 120)));
        const double versine = step2 * (0.5 - step2 * (1.0 / 24));
        return {x.sin + (x.cos * sine - x.sin * versine), x.cos - (x.sin * sine + x.cos * versine)};
    }

    double e2_;
    Record record_ = {};
};

using Authalic = Auxiliary_latitude<pe_authalic_consts_t, pe_beta_authalic_constants,
                                    pe_phi_to_beta_wconst, pe_beta_to_phi_wconst>;
using Rectifying = Auxiliary_latitude<pe_rectifying_consts_t, pe_mu_rectifying_constants,
                                      pe_phi_to_mu_wconst, pe_mu_to_phi_wconst>;

inline double authalic_radius(Spheroid spheroid) {
    return spheroid.is_sphere() ? spheroid.a : pe_auth_r(spheroid.a, spheroid.e2);
}

// The geodetic latitude for the sine of an authalic one; a pole beyond ±1.
inline double from_authalic_sine(const Authalic& authalic, double sine) {
    if (pe_is_tiny(sine))
        return 0;
    if (std::abs(sine) > 1 || pe_eq(std::abs(sine), 1))
        return std::copysign(PE_HALF_PI, sine);
    return authalic.geodetic(std::asin(sine), {sine, cosine_of(sine)});
}

// tan(π/4 - x/2) of a latitude x: the distance from the north pole on a stereographic map.
inline double half_tangent(Sin_cos x) {
    return x.sin >= 0 ? x.cos / (1 + x.sin) : (1 - x.sin) / x.cos;
}

class Conformal : public Auxiliary_latitude<pe_conformal_consts_t, pe_chi_conformal_constants,
                                            pe_phi_to_chi_wconst, pe_chi_to_phi_wconst> {
public:
    using Auxiliary_latitude::Auxiliary_latitude;

    // ln tan(π/4 + χ/2); about ±33.5 at the poles.
    double isometric(double phi) const {
        if (pe_is_half_pi(phi))
            return std::log(std::tan(PE_QUARTER_PI + off_pole(phi) / 2));
        const Sin_cos chi = sin_cos_of(phi);
        return std::copysign(std::log((1 + std::abs(chi.sin)) / chi.cos), chi.sin);
    }

    double from_isometric(double psi) const {
        return std::copysign(northern(std::exp(-std::abs(psi))), psi);
    }
    double from_half_tangent(double t) const { return t <= 1 ? northern(t) : -northern(1 / t); }

private:
    double northern(double t) const {
        const double scale = 1 / (1 + t * t);
        return geodetic(PE_HALF_PI - 2 * std::atan(t), {(1 - t * t) * scale, 2 * t * scale});
    }
};

// Distances from the equator along a meridian.
struct Meridian_arc {
    explicit Meridian_arc(Spheroid spheroid)
        : radius(spheroid.is_sphere() ? spheroid.a : pe_rect_r(spheroid.a, spheroid.e2)),
          rectifying(spheroid) {}

    double to(double phi) const { return radius * rectifying.of(phi); }
    double latitude_at(double distance) const { return rectifying.geodetic(distance / radius); }

    double radius;
    Rectifying rectifying;
};

// Gauss's conformal sphere, which fits the spheroid best around one latitude. Longitudes and
// isometric latitudes on it are `ratio` times the spheroid's, the latter plus `shift`.
struct Gauss_sphere {
    Gauss_sphere(Spheroid spheroid, double phi0) : conformal(spheroid) {
        const Sin_cos at = exact_sin_cos(phi0);
        const double e = std::sqrt(spheroid.e2), b = std::sqrt(1 - spheroid.e2);
        const double w = spheroid.w(at.sin);
        ratio = length(1, e * at.cos * at.cos / b);
        radius = spheroid.a * b / (w * w);
        centre = {at.sin / ratio, at.cos * w / (b * ratio)};
        shift = at.cos == 0
                    ? at.sin * e * std::atanh(e)
                    : std::asinh(centre.sin / centre.cos) - ratio * conformal.isometric(phi0);
    }

    Sin_cos latitude_of(double phi) const {
        if (pe_is_half_pi(phi))
            return {pe_sign(phi), 0};
        const double psi = ratio * conformal.isometric(phi) + shift;
        return {std::tanh(psi), 1 / std::cosh(psi)};
    }

    double geodetic(Sin_cos latitude) const {
        return conformal.from_isometric((std::asinh(latitude.sin / latitude.cos) - shift) / ratio);
    }

    Conformal conformal;
    double ratio, shift, radius;
    Sin_cos centre; // the latitude of best fit, on the sphere
};

// A point of the unit sphere in the axes of an observer on it.
struct Direction {
    double east, north, up;
};

struct Sphere_point {
    double lam; // from the observer's meridian
    Sin_cos latitude;

    double phi() const { return std::atan2(latitude.sin, latitude.cos); }
};

// Turns the sphere so that an observer at `latitude` on longitude 0 is on top, and back. With
// vectors no arc sine is needed, which would lose half its digits at the poles, or all.
struct Observer {
    Direction towards(Sphere_point p) const {
        const Sin_cos lam = sin_cos(p.lam);
        const double forwards = p.latitude.cos * lam.cos;
        return {p.latitude.cos * lam.sin, latitude.cos * p.latitude.sin - latitude.sin * forwards,
                latitude.sin * p.latitude.sin + latitude.cos * forwards};
    }

    Sphere_point point_at(Direction d) const {
        const double forwards = d.up * latitude.cos - d.north * latitude.sin;
        return {std::atan2(d.east, forwards),
                {d.up * latitude.sin + d.north * latitude.cos, length(d.east, forwards)}};
    }

    Sin_cos latitude;
};

// A spherical projection on the sphere that Auxiliary_Sphere_Type chooses: that of the semi-major
// axis, 1 of the semi-minor axis, 2 of equal area, 3 the same with authalic latitudes. These then
// replace the parameters in `Latitude_slots` too.
template <class Base, int... Latitude_slots>
class On_auxiliary_sphere {
public:
    On_auxiliary_sphere(Spheroid spheroid, const double* parm)
        : On_auxiliary_sphere(spheroid, parm, choice(parm[PE_SLOT_AUXILIARY_SPHERE_TYPE])) {}

    auto forward(Lon_lat p) const {
        return base_.forward({p.lam, is_authalic_ ? authalic_.of(p.phi) : p.phi});
    }

    std::optional<Lon_lat> inverse(Plane p) const {
        std::optional<Lon_lat> result = base_.inverse(p);
        if (result && is_authalic_)
            result->phi = authalic_.geodetic(result->phi);
        return result;
    }

private:
    On_auxiliary_sphere(Spheroid spheroid, const double* parm, int type)
        : is_authalic_(type == 3), authalic_(is_authalic_ ? spheroid : Spheroid(spheroid.a, 0)),
          base_(make_base(spheroid, parm, type)) {}

    Base make_base(Spheroid spheroid, const double* parm, int type) const {
        double values[PE_PARM_MAX];
        std::copy_n(parm, PE_PARM_MAX, values);
        ((values[Latitude_slots] = authalic_.of(values[Latitude_slots])), ...);
        const double radius = type == 1                ? spheroid.a * std::sqrt(1 - spheroid.e2)
                              : type == 2 || type == 3 ? authalic_radius(spheroid)
                                                       : spheroid.a;
        return Base(Spheroid(radius, 0), values);
    }

    bool is_authalic_;
    Authalic authalic_;
    Base base_;
};

} // namespace Pe_projections
