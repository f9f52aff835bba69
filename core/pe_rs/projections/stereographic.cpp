// Stereographic projections. Formulas: Snyder, "Map projections: a working manual", 1987, chapter
// 21. No point is refused: the antipode of the centre lies very far away, or at no finite place.

#include "core/pe_rs/projections/spheres.h"

namespace Pe_projections {
namespace {

class Stereographic {
public:
    Stereographic(Spheroid spheroid, const double* parm)
        : Stereographic(spheroid, parm[PE_SLOT_CENTRAL_MERIDIAN], parm[PE_SLOT_LATITUDE_OF_ORIGIN],
                        parm[PE_SLOT_SCALE_FACTOR]) {}

    Stereographic(Spheroid spheroid, double lam0, double phi0, double scale)
        : meridian_(lam0), conformal_(spheroid), phi0_(phi0),
          pole_(pe_is_half_pi(phi0) ? pe_sign(phi0) : 0), centre_{conformal_.sin_cos_of(phi0)},
          diameter_(2 * spheroid.a * scale / stretch(spheroid, phi0)) {}

    Plane forward(Lon_lat p) const {
        const double offset = meridian_.offset_of(p.lam);
        if (pole_ != 0) {
            const double phi = pole_ * p.phi;
            const double rho =
                phi == PE_HALF_PI ? 0 : diameter_ * half_tangent(conformal_.sin_cos_of(phi));
            const Sin_cos lam = sin_cos(offset);
            return {rho * lam.sin, -pole_ * rho * lam.cos};
        }
        const Direction d = centre_.towards({offset, conformal_.sin_cos_of(p.phi)});
        const double k = diameter_ / (1 + d.up);
        return {k * d.east, k * d.north};
    }

    Lon_lat inverse(Plane p) const {
        const double rho = length(p.x, p.y), t = rho / std::abs(diameter_);
        if (pe_is_tiny(rho))
            return {meridian_.longitude_at(0), phi0_};
        const double u = p.x / diameter_, v = p.y / diameter_;
        if (pole_ != 0)
            return {meridian_.longitude_at(std::atan2(u, -pole_ * v)),
                    pole_ * conformal_.from_half_tangent(t)};
        const double k = 2 / (1 + t * t);
        const Sphere_point q = centre_.point_at({k * u, k * v, k - 1});
        return {meridian_.longitude_at(q.lam), conformal_.geodetic(q.latitude)};
    }

    // By how much lengths at a latitude grow on the conformal sphere of radius a: cos χ over the
    // parallel's radius, in a form that holds at the poles too.
    static double stretch(Spheroid spheroid, double phi) {
        const double e = std::sqrt(spheroid.e2), sine = std::sin(phi);
        const double excess = e * std::atanh(e * sine);
        return spheroid.w(sine) / (std::cosh(excess) - sine * std::sinh(excess));
    }

private:
    Meridian meridian_;
    Conformal conformal_;
    double phi0_;
    double pole_; // 1 or -1 in the polar aspects, else 0
    Observer centre_;
    double diameter_;
};

// Centred on the pole of the given sign, and true to scale along the standard parallel.
template <int Pole>
struct Polar_stereographic : Stereographic {
    Polar_stereographic(Spheroid spheroid, const double* parm)
        : Stereographic(spheroid, parm[PE_SLOT_CENTRAL_MERIDIAN], Pole * PE_HALF_PI,
                        scale_at_pole(spheroid, Pole * parm[PE_SLOT_STANDARD_PARALLEL_1])) {}

    static double scale_at_pole(Spheroid spheroid, double parallel) {
        return (1 + std::sin(Conformal(spheroid).of(parallel))) / 2 *
               stretch(spheroid, PE_HALF_PI) / stretch(spheroid, parallel);
    }
};

// The spherical projection of Gauss's sphere around the origin.
class Double_stereographic {
public:
    Double_stereographic(Spheroid spheroid, const double* parm)
        : meridian_(parm[PE_SLOT_CENTRAL_MERIDIAN]),
          gauss_(spheroid, parm[PE_SLOT_LATITUDE_OF_ORIGIN]),
          plane_(Spheroid(gauss_.radius, 0), 0, Sphere_point{0, gauss_.centre}.phi(),
                 parm[PE_SLOT_SCALE_FACTOR]),
          seam_(PE_TWO_PI / gauss_.ratio - PE_PI) {}

    Plane forward(Lon_lat p) const {
        double offset = meridian_.offset_of(p.lam);
        if (std::abs(offset) > seam_)
            offset = std::copysign((std::abs(offset) + seam_) / 2, offset);
        const Sphere_point q{snapped(gauss_.ratio * offset, PE_PI), gauss_.latitude_of(p.phi)};
        return plane_.forward({q.lam, q.phi()});
    }

    Lon_lat inverse(Plane p) const {
        const Lon_lat q = plane_.inverse(p);
        double offset = q.lam / gauss_.ratio;
        if (std::abs(offset) > seam_)
            offset = std::copysign(2 * std::abs(offset) - seam_, offset);
        return {meridian_.longitude_at(offset), gauss_.geodetic(exact_sin_cos(q.phi))};
    }

private:
    Meridian meridian_;
    Gauss_sphere gauss_;
    Stereographic plane_;
    // Longitudes grow on Gauss's sphere. Those beyond this one are squeezed to half, so that the
    // two sides meet instead of overlapping.
    double seam_;
};

using Stereographic_auxs = On_auxiliary_sphere<Stereographic, PE_SLOT_LATITUDE_OF_ORIGIN>;

} // namespace
} // namespace Pe_projections

PE_DEFINE_PROJECTION(stereographic, Stereographic)
PE_DEFINE_PROJECTION(stereographic_auxs, Stereographic_auxs)
PE_DEFINE_PROJECTION(stereographic_np, Polar_stereographic<1>)
PE_DEFINE_PROJECTION(stereographic_sp, Polar_stereographic<-1>)
PE_DEFINE_PROJECTION(double_stereographic, Double_stereographic)
