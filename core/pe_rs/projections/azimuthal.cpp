// Projections onto a plane around one centre, or two. Formulas: Snyder, "Map projections: a working
// manual", 1987, chapters 20 and 22 to 25.

#include "core/pe_rs/geodesy/lines.h"
#include "core/pe_rs/projections/spheres.h"

namespace Pe_projections {
namespace {

// The centre of a map, and the directions of the unit sphere as seen from there.
struct Centre {
    Centre(double lam0, double latitude)
        : meridian(lam0), phi0(latitude), observer{exact_sin_cos(latitude)} {}
    explicit Centre(const double* parm)
        : Centre(parm[PE_SLOT_LONGITUDE_OF_CENTER], parm[PE_SLOT_LATITUDE_OF_CENTER]) {}

    Direction towards(Lon_lat p) const {
        return observer.towards({meridian.offset_of(p.lam), sin_cos(p.phi)});
    }

    Lon_lat point_at(Direction d) const {
        if (d.east == 0 && d.north == 0 && d.up > 0)
            return position();
        const Sphere_point q = observer.point_at(d);
        return {meridian.longitude_at(q.lam), q.phi()};
    }

    Lon_lat position() const { return {meridian.longitude_at(0), phi0}; }
    // 1 or -1 at a pole, else 0.
    double pole() const { return observer.latitude.cos == 0 ? observer.latitude.sin : 0; }

    Meridian meridian;
    double phi0;
    Observer observer;
};

class Azimuthal_equidistant {
public:
    Azimuthal_equidistant(Spheroid spheroid, const double* parm)
        : Azimuthal_equidistant(
              spheroid, Centre(parm[PE_SLOT_CENTRAL_MERIDIAN], parm[PE_SLOT_LATITUDE_OF_ORIGIN])) {}
    Azimuthal_equidistant(Spheroid spheroid, Centre centre)
        : spheroid_(spheroid), centre_(centre), arc_(spheroid) {}

    Plane forward(Lon_lat p) const {
        const double offset = centre_.meridian.offset_of(p.lam);
        if (const double pole = centre_.pole()) {
            const double rho = arc_.radius * (PE_HALF_PI - pole * arc_.rectifying.of(p.phi));
            return {rho * pe_sin(offset), -pole * rho * pe_cos(offset)};
        }
        double distance, azimuth;
        pe_geodesic_distance(spheroid_.a, spheroid_.e2, 0, centre_.phi0, offset, p.phi, &distance,
                             &azimuth, nullptr);
        return {distance * pe_sin(azimuth), distance * pe_cos(azimuth)};
    }

    Lon_lat inverse(Plane p) const {
        const double rho = length(p.x, p.y);
        if (pe_is_tiny(rho))
            return centre_.position();
        Lon_lat q;
        if (const double pole = centre_.pole()) {
            const double from_pole = std::abs(pe_delta(rho / arc_.radius));
            q = {std::atan2(p.x, -pole * p.y),
                 pole * arc_.rectifying.geodetic(PE_HALF_PI - from_pole)};
        } else {
            pe_geodesic_coordinate(spheroid_.a, spheroid_.e2, 0, centre_.phi0, rho,
                                   std::atan2(p.x, p.y), &q.lam, &q.phi);
        }
        return {centre_.meridian.longitude_at(q.lam), q.phi};
    }

private:
    Spheroid spheroid_;
    Centre centre_;
    Meridian_arc arc_;
};

// True distances from two points on the sphere of the semi-major axis. The x axis runs from the
// first to the second, with the origin midway.
class Two_point_equidistant {
public:
    Two_point_equidistant(Spheroid spheroid, const double* parm)
        : a_(spheroid.a),
          first_(parm[PE_SLOT_LONGITUDE_OF_1ST_POINT], parm[PE_SLOT_LATITUDE_OF_1ST_POINT]),
          around_first_(Spheroid(a_, 0), first_) {
        const Direction d = first_.towards(
            {parm[PE_SLOT_LONGITUDE_OF_2ND_POINT], parm[PE_SLOT_LATITUDE_OF_2ND_POINT]});
        const double sine = length(d.east, d.north);
        base_ = std::atan2(sine, d.up);
        base_angle_ = {sine, d.up};
        half_base_ = sin_cos(base_ / 2);
        heading_ = {d.north / sine, d.east / sine};
    }

    bool idle() const { return pe_is_pi(base_); }

    Plane forward(Lon_lat p) const {
        if (pe_is_tiny(base_))
            return around_first_.forward(p);
        const Direction d = first_.towards(p);
        const auto [ahead, left] = turned_right({d.east, d.north}, heading_);
        const auto [past_second, above_second] = turned_left({ahead, d.up}, base_angle_);
        const double d1 = std::atan2(length(ahead, left), d.up);
        const double d2 = std::atan2(length(past_second, left), above_second);
        return {a_ * (d1 - d2) * (d1 + d2) / (2 * base_), a_ * height(d1, d2, left)};
    }

    Lon_lat inverse(Plane p) const {
        if (pe_is_tiny(base_))
            return around_first_.inverse(p);
        const double x = p.x / a_, y = p.y / a_;
        const double d1 = length(x + base_ / 2, y), d2 = length(x - base_ / 2, y);
        const Sin_cos mean = sin_cos((d1 + d2) / 2), excess = sin_cos(x * base_ / (d1 + d2));
        // The point in the axes of the midpoint.
        const double along = mean.sin * excess.sin / half_base_.sin;
        const double above = mean.cos * excess.cos / half_base_.cos;
        // 1 - along² - above², in factors that vanish with y instead of cancelling.
        const double left2 = square(y * base_ / base_angle_.sin) * shrinkage(d1, d2);
        const double left = std::copysign(std::sqrt(std::max(left2, 0.0)), y);
        const auto [ahead, up] = turned_right({along, above}, half_base_);
        const auto [east, north] = turned_left({ahead, left}, heading_);
        return first_.point_at({east, north, up});
    }

private:
    // Heron's formula has the sines of its four factors on the sphere, and there gives half the
    // volume that the three points span. This is the spherical product over the plane one.
    double shrinkage(double d1, double d2) const {
        const double s = (d1 + d2 + base_) / 2;
        double product = 1;
        for (const double factor : {s, s - d1, s - d2, s - base_})
            product *= factor == 0 ? 1 : std::sin(factor) / factor;
        return product;
    }

    // The height of the plane triangle over its base. From its sides alone it would be 10 cm off
    // near the base's line; only on the far side of the globe are they the better way.
    double height(double d1, double d2, double left) const {
        const double s = (d1 + d2 + base_) / 2;
        if (PE_PI - s > 1e-4)
            return left * base_angle_.sin / (base_ * std::sqrt(shrinkage(d1, d2)));
        return pe_sign(left) * 2 * std::sqrt(std::abs(s * (s - d1) * (s - d2) * (s - base_))) /
               base_;
    }

    double a_;
    Centre first_;
    Azimuthal_equidistant around_first_; // for two points that coincide
    double base_;                        // the arc between the points
    Sin_cos base_angle_, half_base_;
    Sin_cos heading_; // of the second point from the first, counter-clockwise from east
};

class Lambert_azimuthal {
public:
    Lambert_azimuthal(Spheroid spheroid, const double* parm)
        : centre_(parm[PE_SLOT_CENTRAL_MERIDIAN], parm[PE_SLOT_LATITUDE_OF_ORIGIN]),
          authalic_(spheroid), observer_{exact_sin_cos(authalic_.of(centre_.phi0))} {
        const double radius = authalic_radius(spheroid);
        // Stretched along one axis and squeezed along the other, to be conformal at the centre.
        width_ = observer_.latitude.cos == 0
                     ? radius
                     : spheroid.a * spheroid.parallel(centre_.phi0) / observer_.latitude.cos;
        height_ = radius * radius / width_;
    }

    // The antipode of an oblique centre would be the whole rim: it is NaN, but counts.
    Plane forward(Lon_lat p) const {
        const double offset = centre_.meridian.offset_of(p.lam);
        if (const double pole = centre_.pole()) {
            const double rho =
                2 * width_ * std::sin(PE_QUARTER_PI - pole * authalic_.of(p.phi) / 2);
            return {rho * std::sin(offset), -pole * rho * std::cos(offset)};
        }
        const Direction d = observer_.towards({offset, authalic_.sin_cos_of(p.phi)});
        const double k = pe_is_tiny(1 + d.up) ? PE_NAN : std::sqrt(2 / (1 + d.up));
        return {width_ * k * d.east, height_ * k * d.north};
    }

    // Points beyond the rim lie on it.
    Lon_lat inverse(Plane p) const {
        if (pe_is_tiny(length(p.x, p.y)))
            return centre_.position();
        const double u = p.x / width_, v = p.y / height_;
        const double chord2 = std::min(u * u + v * v, 4.0), k = std::sqrt(1 - chord2 / 4);
        Sphere_point q = observer_.point_at({k * u, k * v, 1 - chord2 / 2});
        if (const double pole = centre_.pole())
            q.lam = std::atan2(u, -pole * v);
        return {centre_.meridian.longitude_at(q.lam), authalic_.geodetic(q.latitude)};
    }

private:
    Centre centre_;
    Authalic authalic_;
    Observer observer_; // on the authalic sphere
    double width_, height_;
};

class Orthographic {
public:
    Orthographic(Spheroid spheroid, const double* parm) : a_(spheroid.a), centre_(parm) {}

    std::optional<Plane> forward(Lon_lat p) const {
        const Direction d = centre_.towards(p);
        if (!(d.up >= -PE_EPS)) // the horizon itself is visible, whichever way it was rounded
            return std::nullopt;
        return Plane{a_ * d.east, a_ * d.north};
    }

    std::optional<Lon_lat> inverse(Plane p) const {
        const double u = p.x / a_, v = p.y / a_, rho = snapped(length(u, v), 1);
        if (!(rho <= 1))
            return std::nullopt;
        return centre_.point_at({u, v, cosine_of(rho)});
    }

private:
    double a_;
    Centre centre_;
};

class Gnomonic {
public:
    Gnomonic(Spheroid spheroid, const double* parm) : a_(spheroid.a), centre_(parm) {}

    std::optional<Plane> forward(Lon_lat p) const {
        const Direction d = centre_.towards(p);
        if (!(d.up > PE_EPS))
            return std::nullopt;
        return Plane{a_ * d.east / d.up, a_ * d.north / d.up};
    }

    std::optional<Lon_lat> inverse(Plane p) const {
        const double distance = std::hypot(p.x, p.y, a_);
        if (!std::isfinite(distance))
            return std::nullopt;
        return centre_.point_at({p.x / distance, p.y / distance, a_ / distance});
    }

private:
    double a_;
    Centre centre_;
};

// The spheroid in space, in the axes of the plane that touches it at a centre.
class Tangent_plane {
public:
    Tangent_plane(Spheroid spheroid, const double* parm)
        : spheroid_(spheroid), centre_(parm), eps_(spheroid.e2 / (1 - spheroid.e2)),
          normal_(spheroid.a / spheroid.w(centre_.observer.latitude.sin)) {}

    struct Located {
        Direction offset; // from the centre, in metres
        double tilt;      // the cosine of the angle between the two verticals
    };

    Located locate(Lon_lat p) const {
        const Sin_cos phi = sin_cos(p.phi), at = centre_.observer.latitude;
        const Direction d = centre_.observer.towards({centre_.meridian.offset_of(p.lam), phi});
        // A vertical of length N ends on the axis, e² N sin φ beyond the equator's plane.
        const double n = spheroid_.a / spheroid_.w(phi.sin);
        const double along_axis = spheroid_.e2 * (normal_ * at.sin - n * phi.sin);
        return {{n * d.east, n * d.north + along_axis * at.cos,
                 n * d.up - normal_ + along_axis * at.sin},
                d.up};
    }

    // Where the line through a point of the plane along `down`, a unit vector or nearly, enters the
    // spheroid. A line that misses it by 10 nm still touches it.
    std::optional<Lon_lat> intersect(Plane p, Direction down) const {
        const Sin_cos at = centre_.observer.latitude;
        const double start_z = p.y * at.cos, down_z = down.north * at.cos + down.up * at.sin;
        const double a =
            square(down.east) + square(down.north) + square(down.up) + eps_ * square(down_z);
        const double b =
            -(p.x * down.east + p.y * down.north + normal_ * down.up + eps_ * start_z * down_z);
        const double c = p.x * p.x + p.y * p.y + eps_ * start_z * start_z;
        const double discriminant = b * b - a * c;
        if (!(discriminant >= -PE_EPS * square(normal_) && b >= 0))
            return std::nullopt;
        const double t = c / (b + std::sqrt(std::max(discriminant, 0.0)));
        // The gradient of the spheroid's equation is the vertical there.
        const double lean = eps_ * (start_z + t * down_z);
        return centre_.point_at({p.x + t * down.east, p.y + t * down.north + lean * at.cos,
                                 normal_ + t * down.up + lean * at.sin});
    }

    // How far a point at `height` above the centre is from the middle, in units of the axis.
    double distance_from_middle(double height) const {
        const Sin_cos at = centre_.observer.latitude;
        return length((normal_ + height) * at.cos,
                      (normal_ * (1 - spheroid_.e2) + height) * at.sin) /
               spheroid_.a;
    }

private:
    Spheroid spheroid_;
    Centre centre_;
    double eps_;    // the squared second eccentricity
    double normal_; // the radius of curvature across the meridian at the centre
};

// The view straight down from a height, on the tangent plane.
class Vertical_perspective {
public:
    Vertical_perspective(Spheroid spheroid, const double* parm)
        : plane_(spheroid, parm), height_(parm[PE_SLOT_HEIGHT]),
          horizon_(1 / plane_.distance_from_middle(height_)), is_sphere_(spheroid.is_sphere()) {}

    std::optional<Plane> forward(Lon_lat p) const {
        const auto [offset, tilt] = plane_.locate(p);
        if (!(is_above_ground() && tilt >= horizon_))
            return std::nullopt;
        const double k = height_ / (height_ - offset.up);
        return Plane{k * offset.east, k * offset.north};
    }

    // Off the disc a point is NaN; on an ellipsoid it still counts.
    std::optional<Lon_lat> inverse(Plane p) const {
        if (!is_above_ground())
            return std::nullopt;
        const double distance = length(length(p.x, p.y), height_);
        const auto result =
            plane_.intersect(p, {p.x / distance, p.y / distance, -height_ / distance});
        return is_sphere_ ? result : result.value_or(Lon_lat{PE_NAN, PE_NAN});
    }

private:
    bool is_above_ground() const { return height_ > PE_EPS; }

    Tangent_plane plane_;
    double height_;
    double horizon_; // the least tilt that counts as visible, as on a sphere
    bool is_sphere_;
};

// The spheroid itself seen from infinitely far above the centre, turned and scaled. Its far side is
// projected too; the inverse gives the near one.
class Local {
public:
    Local(Spheroid spheroid, const double* parm)
        : plane_(spheroid, parm), azimuth_(sin_cos(parm[PE_SLOT_AZIMUTH])),
          k0_(parm[PE_SLOT_SCALE_FACTOR]) {}

    Plane forward(Lon_lat p) const {
        const Direction offset = plane_.locate(p).offset;
        return turned_left({k0_ * offset.east, k0_ * offset.north}, azimuth_);
    }

    std::optional<Lon_lat> inverse(Plane p) const {
        return plane_.intersect(turned_right({p.x / k0_, p.y / k0_}, azimuth_), {0, 0, -1});
    }

private:
    Tangent_plane plane_;
    Sin_cos azimuth_;
    double k0_;
};

using Azimuthal_equidistant_auxs =
    On_auxiliary_sphere<Azimuthal_equidistant, PE_SLOT_LATITUDE_OF_ORIGIN>;
using Lambert_azimuthal_auxs = On_auxiliary_sphere<Lambert_azimuthal, PE_SLOT_LATITUDE_OF_ORIGIN>;
using Orthographic_auxs = On_auxiliary_sphere<Orthographic, PE_SLOT_LATITUDE_OF_CENTER>;
using Gnomonic_auxs = On_auxiliary_sphere<Gnomonic, PE_SLOT_LATITUDE_OF_CENTER>;

} // namespace
} // namespace Pe_projections

PE_DEFINE_PROJECTION(azimuthal_equidistant, Azimuthal_equidistant)
PE_DEFINE_PROJECTION(azimuthal_equidistant_auxs, Azimuthal_equidistant_auxs)
PE_DEFINE_PLAIN_PROJECTION(two_point_equidistant, Two_point_equidistant)
PE_DEFINE_PROJECTION(lambert_azimuthal_eqarea, Lambert_azimuthal)
PE_DEFINE_PROJECTION(lambert_azimuthal_eqarea_auxs, Lambert_azimuthal_auxs)
PE_DEFINE_PROJECTION(orthographic, Orthographic)
PE_DEFINE_PROJECTION(orthographic_auxs, Orthographic_auxs)
PE_DEFINE_PROJECTION(gnomonic, Gnomonic)
PE_DEFINE_PROJECTION(gnomonic_auxs, Gnomonic_auxs)
PE_DEFINE_PROJECTION(vertical_ns_perspective, Vertical_perspective)
PE_DEFINE_PROJECTION(local, Local)
