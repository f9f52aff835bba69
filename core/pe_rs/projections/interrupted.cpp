// The globe cut open: as a cube, and as Berghaus's star.

#include "core/pe_rs/projections/spheres.h"

namespace Pe_projections {
namespace {

// A polar face of the cube, in units of the axis. Parallels are squares around its centre, evenly
// divided by the meridians.
struct Cube_cap {
    Plane forward(Lon_lat p) const {
        const int sector = p.lam > PE_HALF_PI ? 3 : p.lam >= 0 ? 2 : p.lam >= -PE_HALF_PI ? 1 : 0;
        const double rho = PE_HALF_PI - pole * p.phi;
        const double east = (p.lam - middle(sector)) * rho / PE_QUARTER_PI;
        const Plane q = turned_left({east, -rho}, quarter_turns(sector - face));
        return {middle(face) + q.x, pole * (PE_HALF_PI + q.y)};
    }

    Lon_lat inverse(Plane p) const {
        const Plane q{p.x - middle(face), pole * p.y - PE_HALF_PI};
        const int turns = std::abs(q.x) > std::abs(q.y) ? (q.x > 0 ? 1 : 3) : (q.y > 0 ? 2 : 0);
        const auto [east, north] = turned_right(q, quarter_turns(turns));
        return {middle((face + turns) % 4) - east / north * PE_QUARTER_PI,
                pole * (PE_HALF_PI + north)};
    }

    // The middle meridian of one of the four equatorial faces, counted from the west.
    static double middle(int face) { return (face - 1.5) * PE_HALF_PI; }

    double pole; // 1 or -1
    int face;    // the one that it hangs on
};

// Four faces of plate carrée up to 45°, and two caps. Option is four times the northern cap's face
// plus the southern one's; 901 and 902 grow the northern or the southern cap over the whole globe.
class Cube {
public:
    Cube(Spheroid spheroid, const double* parm)
        : meridian_(parm[PE_SLOT_CENTRAL_MERIDIAN]), a_(spheroid.a) {
        const int option = choice(parm[PE_SLOT_OPTION]), layout = std::clamp(option, 0, 15);
        is_one_square_ = option == 901 || option == 902;
        north_ = {1, layout / 4};
        south_ = {-1, layout % 4};
        if (is_one_square_)
            north_ = south_ = option == 901 ? Cube_cap{1, 0} : Cube_cap{-1, 1};
    }

    Plane forward(Lon_lat p) const {
        Plane q{meridian_.offset_of(p.lam), p.phi};
        if (is_one_square_ || std::abs(p.phi) > PE_QUARTER_PI)
            q = (p.phi >= 0 ? north_ : south_).forward({q.x, p.phi});
        return {a_ * q.x, a_ * q.y};
    }

    std::optional<Lon_lat> inverse(Plane p) const {
        p = {p.x / a_, p.y / a_};
        if (!is_one_square_ && std::abs(snapped(p.y, PE_QUARTER_PI)) <= PE_QUARTER_PI)
            return Lon_lat{meridian_.longitude_at(p.x), p.y};
        const Cube_cap& cap = p.y > 0 ? north_ : south_;
        const double reach = is_one_square_ ? PE_PI - 2e-7 : PE_QUARTER_PI;
        if (!(std::abs(snapped(p.x - Cube_cap::middle(cap.face), reach)) <= reach))
            return std::nullopt;
        const Lon_lat q = cap.inverse(p);
        return Lon_lat{pe_is_half_pi(q.phi) ? PE_PI : meridian_.longitude_at(q.lam), q.phi};
    }

private:
    Meridian meridian_;
    double a_;
    bool is_one_square_;
    Cube_cap north_, south_;
};

// One hemisphere as an azimuthal equidistant disc, the other as five points whose meridians run
// straight to the tips. It works on the sphere of the rectifying latitudes.
class Berghaus_star {
public:
    Berghaus_star(Spheroid spheroid, const double* parm)
        : meridian_(parm[PE_SLOT_CENTRAL_MERIDIAN]),
          arc_(spheroid), centre_{exact_sin_cos(
                              arc_.rectifying.of(parm[PE_SLOT_LATITUDE_OF_ORIGIN]))},
          rotation_(exact_sin_cos(parm[PE_SLOT_XY_PLANE_ROTATION])) {}

    Plane forward(Lon_lat p) const {
        const Plane q = north_polar_forward(
            centre_to_top({meridian_.offset_of(p.lam), arc_.rectifying.of(p.phi)}));
        return turned_left({arc_.radius * q.x, arc_.radius * q.y}, rotation_);
    }

    Lon_lat inverse(Plane p) const {
        const Lon_lat q = top_to_centre(
            north_polar_inverse(turned_right({p.x / arc_.radius, p.y / arc_.radius}, rotation_)));
        return {meridian_.longitude_at(q.lam), arc_.rectifying.geodetic(q.phi)};
    }

private:
    bool is_polar() const { return centre_.latitude.cos == 0; }

    // Exact, so that a pole keeps its longitude and with it its tip.
    Lon_lat between_poles(Lon_lat p) const {
        return centre_.latitude.sin > 0 ? p : Lon_lat{pe_delta(PE_PI - p.lam), -p.phi};
    }

    Lon_lat centre_to_top(Lon_lat p) const {
        if (is_polar())
            return between_poles(p);
        const Direction d = centre_.towards({p.lam, sin_cos(p.phi)});
        return {std::atan2(d.east, -d.north), std::atan2(d.up, length(d.east, d.north))};
    }

    Lon_lat top_to_centre(Lon_lat p) const {
        if (is_polar())
            return between_poles(p);
        const Sin_cos lam = sin_cos(p.lam), phi = sin_cos(p.phi);
        const Sphere_point q = centre_.point_at({phi.cos * lam.sin, -phi.cos * lam.cos, phi.sin});
        return {q.lam, q.phi()};
    }

    // The middle meridian of the point that holds a longitude.
    static double tip_of(double lam) {
        constexpr double fifth = 1.2566370614359172;
        const double away = std::abs(lam);
        return pe_sign(lam) * fifth *
               (away <= 0.6283185307179586   ? 0
                : away <= 1.8849555921538759 ? 1
                                             : 2);
    }

    // Where the line from the tip (0, -π) through `p` first comes within `radius` of the centre.
    static Plane along_meridian(Plane p, double radius) {
        const Plane way{p.x, p.y + PE_PI};
        const double b = PE_PI * way.y, c = (PE_PI - radius) * (PE_PI + radius);
        const double part = c / (b + std::sqrt(b * b - (square(way.x) + square(way.y)) * c));
        return {part * way.x, part * way.y - PE_PI};
    }

    static Plane north_polar_forward(Lon_lat p) {
        const double rho = PE_HALF_PI - p.phi;
        if (p.phi >= 0)
            return turned_left({0, -rho}, exact_sin_cos(p.lam));
        const double tip = tip_of(p.lam);
        const Plane on_rim = turned_left({0, -PE_HALF_PI}, sin_cos(p.lam - tip));
        return turned_left(along_meridian(on_rim, rho), sin_cos(tip));
    }

    // Far enough off a point the longitude is NaN.
    static Lon_lat north_polar_inverse(Plane p) {
        const double rho = length(p.x, p.y), phi = PE_HALF_PI - rho;
        const double lam = rho == 0 ? 0 : std::atan2(p.x, -p.y);
        if (!(phi < 0))
            return {lam, phi};
        const double tip = tip_of(lam);
        const Plane q = turned_right(p, sin_cos(tip));
        if (length(q.x, q.y + PE_PI) < 16 * PE_EPS)
            return {tip, phi};
        const Plane on_rim = along_meridian(q, PE_HALF_PI);
        return {tip + std::atan2(on_rim.x, -on_rim.y), phi};
    }

    Meridian meridian_;
    Meridian_arc arc_;
    Observer centre_;
    Sin_cos rotation_;
};

} // namespace
} // namespace Pe_projections

PE_DEFINE_PLAIN_PROJECTION(cube, Cube)
PE_DEFINE_PLAIN_PROJECTION(berghaus_star, Berghaus_star)
