// Conformal projections of Gauss's sphere in oblique aspects, and two national grids with formulas
// of their own. Sources: EPSG Guidance Note 7-2, and Snyder, "Map projections: a working manual",
// 1987, chapter 9.

#include "core/pe_rs/projections/spheres.h"

#include <complex>

namespace Pe_projections {
namespace {

// Hotine's oblique Mercator before it is turned into a grid: y runs along the central line from the
// natural origin, where that crosses the equator of the sphere, and x across it.
//
// The usual formulas take arc sines of values that are 1 for an azimuth of 90°, which costs
// centimetres; these take arc tangents.
class Hotine {
public:
    // The centre's y starts as NaN and becomes a number only in set_azimuth_at_centre, so a
    // derived constructor that ends without that call marks the projection as impossible.
    bool possible() const { return !std::isnan(centre_y_); }

    // A point on the sphere is taken as the vector (cos λ, sin λ, tan φ), its direction divided by
    // cos φ. Turning the last two parts by gamma0 makes the central line the circle where `across`
    // is 0. The arc tangent then gives the way along the line, and the inverse hyperbolic sine the
    // stretched distance from it. With gamma0 and λ both 0, x is 0 and y is the radius times the
    // latitude on the sphere.
    Plane forward(Lon_lat p) const {
        // At a pole the tangent is infinite, so the limits of the formulas below are used:
        // `across` over `along` tends to minus the tangent of gamma0, and the longitude drops out.
        if (pe_is_half_pi(p.phi))
            return {-pe_sign(p.phi) * radius_ * std::asinh(gamma0_.sin / gamma0_.cos),
                    radius_ * p.phi};
        const Sin_cos lam = sin_cos(ratio_ * origin_.offset_of(p.lam));
        const auto [across, along] = turned_left({lam.sin, tangent_on_sphere(p.phi)}, gamma0_);
        return {radius_ * std::asinh(across / length(along, lam.cos)),
                radius_ * std::atan2(along, lam.cos)};
    }

    // Runs forward backwards: the sine and cosine of y and the hyperbolic sine of x give the
    // turned vector up to a common factor, and turning it right restores east and north. The shift
    // and then the ratio are taken off the isometric latitude, in the opposite order to
    // isometric_on_sphere.
    Lon_lat inverse(Plane p) const {
        const Sin_cos u = sin_cos(p.y / radius_);
        const auto [east, north] = turned_right({std::sinh(p.x / radius_), u.sin}, gamma0_);
        const double psi = std::asinh(north / length(east, u.cos));
        return {origin_.longitude_at(std::atan2(east, u.cos) / ratio_),
                conformal_.from_isometric((psi - shift_) / ratio_)};
    }

    // The azimuths of the central line, and the centre's place on it.
    Sin_cos azimuth_at_origin() const { return gamma0_; }
    Sin_cos azimuth_at_centre() const { return alpha_; }
    double centre_y() const { return centre_y_; }

protected:
    // The derived constructors still have to set origin_ and gamma0_ and to call
    // set_azimuth_at_centre.
    Hotine(Spheroid spheroid, const double* parm)
        : Hotine(Gauss_sphere(spheroid, near_pole(parm[PE_SLOT_LATITUDE_OF_CENTER])),
                 parm[PE_SLOT_SCALE_FACTOR]) {}

    // Isometric latitude is infinite at a pole, so a pole is replaced by a latitude 2e-7 radians
    // short of it in the same hemisphere, about 1.3 metres on a globe the size of the earth.
    static double near_pole(double phi) {
        return pe_is_half_pi(phi) ? std::copysign(PE_HALF_PI - 2e-7, phi) : phi;
    }

    double isometric_on_sphere(double phi) const {
        return ratio_ * conformal_.isometric(phi) + shift_;
    }
    // The hyperbolic sine of an isometric latitude is the tangent of the latitude itself.
    double tangent_on_sphere(double phi) const { return std::sinh(isometric_on_sphere(phi)); }

    // The way along the line from the natural origin to the centre is the arc whose tangent is tan
    // φ / cos α. With atan2 this also holds for an azimuth of 90°: the second argument is then 0,
    // and a northern centre lies a quarter turn from the origin, at y = π/2 radii.
    void set_azimuth_at_centre(Sin_cos alpha) {
        alpha_ = alpha;
        centre_y_ = radius_ * std::atan2(centre_.sin, centre_.cos * alpha.cos);
    }

    // The horizons read the first five doubles from the constants, in this order.
    double ratio_, shift_; // of Gauss's sphere
    Meridian origin_{0};
    Sin_cos gamma0_{}, alpha_{};
    double centre_y_ = PE_NAN;
    Sin_cos centre_; // the centre's latitude on the sphere
    // Already includes the scale factor, so forward and inverse do not apply it again.
    double radius_;
    Conformal conformal_;
    [[maybe_unused]] double padding_ = 0; // callers know this record as one of 29 doubles

private:
    Hotine(const Gauss_sphere& sphere, double scale)
        : ratio_(sphere.ratio), shift_(sphere.shift), centre_(sphere.centre),
          radius_(sphere.radius * scale), conformal_(sphere.conformal) {}
};

// The line is given by the centre and its azimuth there, and is followed back to the equator of
// the sphere to find the natural origin.
struct Hotine_by_azimuth : Hotine {
    Hotine_by_azimuth(Spheroid spheroid, const double* parm) : Hotine(spheroid, parm) {
        double lam = parm[PE_SLOT_LONGITUDE_OF_CENTER], azimuth = pe_delta(parm[PE_SLOT_AZIMUTH]);
        // At a pole the line becomes a meridian. An azimuth of 30° at the north pole gives a
        // longitude of 210° and an azimuth of 0, so the natural origin comes to lie at -150°.
        if (const double phi = parm[PE_SLOT_LATITUDE_OF_CENTER]; pe_is_half_pi(phi)) {
            lam = phi > 0 ? azimuth + PE_PI : azimuth; // the azimuth names a meridian there
            azimuth = 0;
        }
        // A line has two directions, so the azimuth is folded to lie above -90° and up to 90°:
        // 135° becomes -45°, and -90° becomes 90°. Its cosine is then not negative, which keeps
        // the centre within a quarter turn of the natural origin, on the side of its own
        // hemisphere.
        if (pe_is_half_pi(azimuth))
            azimuth = PE_HALF_PI;
        else if (std::abs(azimuth) > PE_HALF_PI)
            azimuth -= std::copysign(PE_PI, azimuth);

        set_azimuth_at_centre(exact_sin_cos(azimuth));
        // Along a great circle the sine of the azimuth times the cosine of the latitude is
        // constant, and at the equator that cosine is 1. The second part equals √(1 - sin²α
        // cos²φ), but as a length it loses no digits when the sine is close to 1.
        gamma0_ = {alpha_.sin * centre_.cos, length(centre_.sin, alpha_.cos * centre_.cos)};
        // From the equator to the centre the longitude on the sphere changes by the arc whose
        // tangent is sin φ tan α; dividing by the ratio makes it a difference on the spheroid. An
        // azimuth of 0 leaves the origin on the centre's meridian.
        origin_ =
            Meridian(pe_delta(lam - std::atan2(centre_.sin * alpha_.sin, alpha_.cos) / ratio_));
    }
};

// Impossible when the points coincide, or their line does not reach the latitude of the centre.
struct Hotine_by_two_points : Hotine {
    Hotine_by_two_points(Spheroid spheroid, const double* parm) : Hotine(spheroid, parm) {
        double lam1 = parm[PE_SLOT_LONGITUDE_OF_1ST_POINT],
               lam2 = parm[PE_SLOT_LONGITUDE_OF_2ND_POINT];
        const double phi1 = parm[PE_SLOT_LATITUDE_OF_1ST_POINT];
        const double phi2 = parm[PE_SLOT_LATITUDE_OF_2ND_POINT];
        // A pole has no longitude of its own and takes that of the other point, so the line
        // becomes a meridian. The same pole given twice then counts as coinciding points.
        if (pe_is_half_pi(phi1))
            lam1 = lam2;
        if (pe_is_half_pi(phi2))
            lam2 = lam1;
        if (pe_eq(lam1, lam2) && pe_eq(phi1, phi2))
            return;
        // Joins the points the shorter way round: for 170° and -170° the second becomes 190°, so
        // that their mean is 180° and not 0°.
        if (std::abs(lam1 - lam2) > PE_PI)
            lam2 += std::copysign(PE_TWO_PI, lam1 - lam2);

        const double psi1 = isometric_on_sphere(near_pole(phi1));
        const double psi2 = isometric_on_sphere(near_pole(phi2));
        if (psi1 == 0 && psi2 == 0) { // along the equator, where no point is the crossing
            origin_ = Meridian(pe_delta((lam1 + lam2) / 2));
            gamma0_ = {pe_sign(lam2 - lam1), 0};
        } else {
            // On a great circle sinh ψ is proportional to the sine of the longitude counted from
            // the crossing, and the law of tangents turns the ratio of two such sines into this
            // product. The arc is the distance of the middle longitude from the crossing. At equal
            // latitudes the divisor is 0, the tangent infinite, and the crossing a quarter turn of
            // the sphere from the middle.
            const double tangent = std::tan(ratio_ * (lam1 - lam2) / 2) *
                                   std::tanh((psi1 + psi2) / 2) / std::tanh((psi1 - psi2) / 2);
            origin_ = Meridian(pe_delta((lam1 + lam2) / 2 - std::atan(tangent) / ratio_));
            // A point on the equator is the natural origin and tells nothing of the direction.
            const auto [lam, psi] =
                std::abs(psi1) >= std::abs(psi2) ? Lon_lat{lam1, psi1} : Lon_lat{lam2, psi2};
            gamma0_ = exact_sin_cos(
                std::atan(std::sin(ratio_ * origin_.offset_of(lam)) / std::sinh(psi)));
        }
        // The sine of the azimuth at the centre is sin γ0 / cos φ. Beyond 1 the line turns back
        // before it gets to that latitude: sin γ0 = 0.8 and a centre at 60° on the sphere give
        // 1.6, and the centre's y stays NaN.
        if (const double sine = snapped(gamma0_.sin / centre_.cos, 1); std::abs(sine) <= 1)
            set_azimuth_at_centre({sine, cosine_of(sine)});
    }
};

enum class Grid_origin { natural, centre };
enum class Grid_angle { azimuth, plane_rotation };

// A Hotine projection turned and shifted into a grid. Made for each call, since all grids share the
// constants of the projection beneath.
template <Grid_origin Origin, Grid_angle Angle>
class Rectified {
public:
    // The azimuth at the centre is the turning angle for either origin, unless the plane rotation
    // replaces it.
    Rectified(const Hotine& base, const double* parm)
        : base_(base), y0_(Origin == Grid_origin::centre ? base.centre_y() : 0),
          angle_(base.azimuth_at_centre()) {
        if constexpr (Angle == Grid_angle::plane_rotation) {
            // Two full turns stand for the azimuth at the natural origin.
            const double rotation = parm[PE_SLOT_XY_PLANE_ROTATION];
            angle_ = pe_eq(std::abs(rotation), 2 * PE_TWO_PI) ? base.azimuth_at_origin()
                                                              : exact_sin_cos(rotation);
        }
    }

    // The shift comes before the turn because it runs along the central line, not along an axis of
    // the grid. The inverse has to undo the two in the opposite order.
    Plane forward(Lon_lat p) const {
        const Plane q = base_.forward(p);
        return turned_right({q.x, q.y - y0_}, angle_);
    }

    Lon_lat inverse(Plane p) const {
        const Plane q = turned_left(p, angle_);
        return base_.inverse({q.x, q.y + y0_});
    }

private:
    // Not owned: the base has to outlive this object, which it does when both are used within one
    // callback of the macro below.
    const Hotine& base_;
    double y0_;
    Sin_cos angle_;
};

// Lambert's cone around an oblique pole. Unless the axes are scaled or turned, x points south from
// the apex and y west.
class Krovak {
public:
    // The pole's initialiser reads n_, so n_ must stay declared before it. The azimuth is the
    // oblique pole's distance from the geographic one: with a positive n_, 30° puts it at latitude
    // 60° on Gauss's sphere.
    Krovak(Spheroid spheroid, const double* parm)
        : meridian_(parm[PE_SLOT_LONGITUDE_OF_CENTER]),
          gauss_(spheroid, parm[PE_SLOT_LATITUDE_OF_CENTER]),
          n_(std::sin(parm[PE_SLOT_PSEUDO_STANDARD_PARALLEL_1])),
          pole_{sin_cos(PE_HALF_PI - pe_sign(n_) * parm[PE_SLOT_AZIMUTH])},
          rotation_(sin_cos(parm[PE_SLOT_XY_PLANE_ROTATION])), x_scale_(parm[PE_SLOT_X_SCALE]),
          y_scale_(parm[PE_SLOT_Y_SCALE]) {
        const Sin_cos parallel = sin_cos(parm[PE_SLOT_PSEUDO_STANDARD_PARALLEL_1]);
        // Chosen so that the pseudo standard parallel gets the radius R k cot φ, that of a cone
        // touching the sphere there. A negative n_ makes this value negative, and the radii in
        // forward with it.
        equator_ = gauss_.radius * parm[PE_SLOT_SCALE_FACTOR] * parallel.cos /
                   (n_ * std::pow(half_tangent(parallel), n_));
    }

    // At a cone constant of 0 the cone has become a cylinder, and the divisions by n_ have no
    // finite result.
    bool idle() const { return pe_is_tiny(n_); }

    // Longitudes grow on Gauss's sphere; those that would overlap are refused.
    std::optional<Plane> forward(Lon_lat p) const {
        // With a ratio of 1.0006, for example, the limit is about 179.89° on either side of the
        // meridian.
        const double offset = meridian_.offset_of(p.lam);
        if (std::abs(offset) > PE_PI / gauss_.ratio + 1e-12)
            return std::nullopt;
        const Direction d = pole_.towards({gauss_.ratio * offset, gauss_.latitude_of(p.phi)});
        // Seen from the oblique pole, `up` is the sine of the oblique latitude and the length of
        // the horizontal part its cosine.
        const double rho = radius({d.up, length(d.east, d.north)});
        // The bearing is counted from south, so a point due south of the oblique pole lies on the
        // x axis before any rotation.
        const Sin_cos theta = sin_cos(n_ * std::atan2(d.east, -d.north));
        return turned_left({rho * theta.cos * x_scale_, -rho * theta.sin * y_scale_}, rotation_);
    }

    Lon_lat inverse(Plane p) const {
        const Plane q = turned_right(p, rotation_);
        // With a negative n_ the radius in forward was negative, so both axes change sign before
        // the angle is taken.
        const double south = pe_sign(n_) * q.x / x_scale_, east = -pe_sign(n_) * q.y / y_scale_;
        const Sin_cos lam = sin_cos(std::atan2(east, south) / n_);
        // Solves the power law for the distance from the oblique pole: a radius equal to that of
        // the oblique equator gives 2 atan(1) = 90°.
        const Sin_cos from_pole =
            sin_cos(2 * std::atan(std::pow(length(south, east) / std::abs(equator_), 1 / n_)));
        const Sphere_point point =
            pole_.point_at({from_pole.sin * lam.sin, -from_pole.sin * lam.cos, from_pole.cos});
        return {meridian_.longitude_at(point.lam / gauss_.ratio), gauss_.geodetic(point.latitude)};
    }

private:
    double radius(Sin_cos oblique_latitude) const {
        // The pole at the apex gets radius 0. The opposite one would be infinitely far away, so
        // the cosine of a latitude just off the pole stands in for its own and keeps the radius
        // finite.
        if (oblique_latitude.cos < 2.5 * PE_EPS) {
            if (oblique_latitude.sin * n_ > 0)
                return 0;
            oblique_latitude.cos = std::cos(off_pole(PE_HALF_PI));
        }
        return equator_ * std::pow(half_tangent(oblique_latitude), n_);
    }

    Meridian meridian_;
    Gauss_sphere gauss_;
    double n_; // the cone constant
    Observer pole_;
    Sin_cos rotation_;
    double x_scale_, y_scale_;
    double equator_; // the radius of the oblique equator
};

// The transverse Mercator h of Gauss's sphere, bent towards the azimuth by h + g h³.
class Laborde {
public:
    Laborde(Spheroid spheroid, const double* parm)
        : meridian_(parm[PE_SLOT_LONGITUDE_OF_CENTER]),
          gauss_(spheroid, parm[PE_SLOT_LATITUDE_OF_CENTER]), centre_{gauss_.centre},
          radius_(gauss_.radius * parm[PE_SLOT_SCALE_FACTOR]) {
        const Sin_cos azimuth = sin_cos(parm[PE_SLOT_AZIMUTH]);
        // An azimuth of 0 makes this 0 and leaves the plain transverse Mercator; 90° gives 1/6.
        g_ = Complex(azimuth.sin, azimuth.cos) * azimuth.sin / 6.0;
        if (gauss_.centre.cos == 0) // a polar grid is defined on the plain conformal latitude
            gauss_.shift = 0;
    }

    Plane forward(Lon_lat p) const {
        const Direction d =
            centre_.towards({gauss_.ratio * meridian_.offset_of(p.lam), gauss_.latitude_of(p.phi)});
        // The cosine of the angular distance from the plane of the central meridian. Where it is
        // tiny, the division below is by exactly 0 and gives an infinite h, not a large number
        // made of rounding errors.
        const double rest = length(d.north, d.up);
        const Complex h{std::atan2(d.north, d.up),
                        std::asinh(d.east / (pe_is_tiny(rest) ? 0 : rest))};
        const Complex z = h + g_ * h * h * h;
        return {radius_ * z.imag(), radius_ * z.real()};
    }

    // Solves h + g h³ = z by Newton's method, starting from z. The tolerance is squared because
    // std::norm is a squared length, and the test uses the remainder from before the correction,
    // so the last correction still counts. Input that does not settle within 20 passes, NaN
    // included, gives no point.
    std::optional<Lon_lat> inverse(Plane p) const {
        const Complex z{p.y / radius_, p.x / radius_};
        Complex h = z;
        for (int pass = 0; pass < 20; ++pass) {
            const Complex bend = g_ * h * h, rest = z - h - bend * h;
            h += rest / (1.0 + 3.0 * bend);
            if (std::norm(rest) <= square(PE_EPS) * (1 + std::norm(z)))
                return from_mercator(h);
        }
        return std::nullopt;
    }

private:
    using Complex = std::complex<double>;

    Lon_lat from_mercator(Complex h) const {
        const Sin_cos along = sin_cos(h.real());
        // This vector has the length cosh(h.imag()), not 1.
        const Sphere_point q = centre_.point_at({std::sinh(h.imag()), along.sin, along.cos});
        // At a pole any longitude would do, so the central meridian is taken.
        return {meridian_.longitude_at(pe_is_tiny(q.latitude.cos) ? 0 : q.lam / gauss_.ratio),
                gauss_.geodetic(q.latitude)};
    }

    Meridian meridian_;
    Gauss_sphere gauss_;
    Observer centre_;
    double radius_;
    Complex g_;
};

// Reilly's fixed polynomials ("A conformal mapping projection with minimum scale error", Survey
// Review 22, 1973), which mean something only around New Zealand.
class New_zealand_map_grid {
public:
    New_zealand_map_grid(Spheroid spheroid, const double* parm)
        : meridian_(parm[PE_SLOT_LONGITUDE_OF_ORIGIN]), phi0_(parm[PE_SLOT_LATITUDE_OF_ORIGIN]),
          a_(spheroid.a) {}

    // The latitude's difference from the origin becomes one in isometric latitude and is joined
    // with the longitude in one complex number. A polynomial of a complex variable keeps angles,
    // which makes the grid conformal. The factors before the polynomials supply the first power,
    // so the origin itself maps to 0.
    Plane forward(Lon_lat p) const {
        const double rise = (p.phi - phi0_) / series_unit;
        const Complex zeta{rise * polynomial(to_isometric, rise), meridian_.offset_of(p.lam)};
        const Complex z = zeta * polynomial(to_grid, zeta);
        return {a_ * z.imag(), a_ * z.real()};
    }

    // The grid's definition prescribes two of Newton's steps.
    Lon_lat inverse(Plane p) const {
        const Complex z{p.y / a_, p.x / a_};
        // Only a first guess; the loop corrects it against to_grid, the series that forward uses.
        Complex zeta = z * polynomial(from_grid, z);
        for (int pass = 0; pass < 2; ++pass) {
            Complex slope = 0;
            // Horner's scheme for the derivative, with each coefficient multiplied by its power.
            for (int power = std::size(to_grid); power > 0; --power)
                slope = slope * zeta + double(power) * to_grid[power - 1];
            zeta -= (zeta * polynomial(to_grid, zeta) - z) / slope;
        }
        return {meridian_.longitude_at(zeta.imag()),
                phi0_ + series_unit * zeta.real() * polynomial(from_isometric, zeta.real())};
    }

private:
    using Complex = std::complex<double>;

    static constexpr double series_unit = 0.48481368110953593; // 100,000 seconds of arc
    // All four start with the first power.
    static constexpr double to_isometric[] = {0.6399175073, -0.1358797613, 0.063294409, -0.02526853,
                                              0.0117879,    -0.0055161,    0.0026906,   -0.001333,
                                              0.00067,      -0.00034};
    static constexpr double from_isometric[] = {1.5627014243, 0.5185406398, -0.03333098,
                                                -0.1052906,   -0.0368594,   0.007317,
                                                0.0122,       0.00394,      -0.0013};
    static constexpr Complex to_grid[] = {{0.7557853228, 0},          {0.249204646, 0.003371507},
                                          {-0.001541739, 0.04105856}, {-0.10162907, 0.01727609},
                                          {-0.26623489, -0.36249218}, {-0.6870983, -1.1651967}};
    // The first coefficient is the reciprocal of the one in to_grid, since the two series undo
    // each other near the origin; the same holds for the isometric pair.
    static constexpr Complex from_grid[] = {
        {1.3231270439, 0},         {-0.577245789, -0.007809598}, {0.508307513, -0.112208952},
        {-0.15094762, 0.18200602}, {1.01418179, 1.64497696},     {1.9660549, 2.5127645}};

    Meridian meridian_;
    double phi0_, a_;
};

// Colombia's urban grids: a plane at the height of the town.
class Igac_plane {
public:
    // m0_ is computed by a member function that reads spheroid_, so spheroid_ must stay declared
    // before it.
    Igac_plane(Spheroid spheroid, const double* parm)
        : meridian_(parm[PE_SLOT_LONGITUDE_OF_CENTER]), spheroid_(spheroid),
          phi0_(parm[PE_SLOT_LATITUDE_OF_CENTER]), height_(parm[PE_SLOT_HEIGHT]),
          k0_(parm[PE_SLOT_SCALE_FACTOR]), m0_(meridian_radius(phi0_)) {
        const double n0 = pe_n(spheroid.a, spheroid.e2, phi0_);
        width_ = k0_ * (spheroid.a + spheroid.a * height_ / n0);
        // The northing that a parallel gains with the square of the easting, as an angle. It is 0
        // for an origin on the equator.
        bend_ = std::tan(phi0_) * square(spheroid.a) / (2 * m0_ * n0);

        // The plane must stay clear of the centres of curvature within its reach.
        constexpr double degree = PE_RADIANS_PER_DEGREE;
        const double latitude = std::abs(phi0_);
        const double reach = std::min(5 * degree, 89.9 * degree - latitude);
        const double lowest = (reach >= latitude ? latitude : latitude - reach) / 2;
        // Written as the negation of what must hold, so that a NaN latitude or height makes the
        // projection idle too.
        idle_ = !(latitude <= 1.567305668290908 && // 89.8°
                  height_ > -0.99 * std::min(meridian_radius(lowest), n0));
    }

    bool idle() const { return idle_; }

    Plane forward(Lon_lat p) const {
        const double u = spheroid_.parallel(p.phi) * meridian_.offset_of(p.lam);
        return {width_ * u, k0_ * m0_ * lift(p.phi) * (p.phi - phi0_ + bend_ * u * u)};
    }

    // The easting gives u directly. The latitude also sits inside lift, so it is found by Newton's
    // method on lift(φ) (φ - base) = rise. At height 0 the lift is 1 and the first guess already
    // solves the equation.
    Lon_lat inverse(Plane p) const {
        const double u = p.x / width_, base = phi0_ - bend_ * u * u, rise = p.y / (k0_ * m0_);
        double phi = base + rise / lift(phi0_);
        for (int pass = 0; pass < 100; ++pass) {
            const Sin_cos mean = sin_cos((phi + phi0_) / 2);
            // The derivative of lift; its factor 1.5 is the 3 from the cube of w, halved because
            // the mean latitude moves half as fast as phi.
            const double lift_slope = -1.5 * spheroid_.e2 * height_ * spheroid_.w(mean.sin) *
                                      mean.sin * mean.cos / (spheroid_.a * (1 - spheroid_.e2));
            const double factor = lift(phi);
            const double step =
                (factor * (phi - base) - rise) / (factor + lift_slope * (phi - base));
            phi -= step;
            // Also ends the loop when the step is NaN.
            if (!(std::abs(step) > PE_EPS))
                break;
        }
        return {meridian_.longitude_at(u / spheroid_.parallel(phi)), phi};
    }

private:
    double meridian_radius(double phi) const { return pe_m(spheroid_.a, spheroid_.e2, phi); }
    // Takes the radius at the mean of the two latitudes: a height of 2550 m over a radius of 6335
    // km gives about 1.0004.
    double lift(double phi) const { return 1 + height_ / meridian_radius((phi + phi0_) / 2); }

    Meridian meridian_;
    Spheroid spheroid_;
    double phi0_, height_, k0_, m0_;
    double width_, bend_;
    bool idle_;
};

} // namespace
} // namespace Pe_projections

// Like PE_DEFINE_PROJECTION, for a grid over the Hotine projection `Base`.
#define PE_DEFINE_GRID_PROJECTION(stem, Base, origin, angle)                                       \
    int pe_prj_##stem##_fwd(const double* sph, const double* parm, int n, double(*coord)[2],       \
                            const int*, const double* dvals) {                                     \
        using namespace Pe_projections;                                                            \
        return with_projection<Base>(sph, parm, dvals, [=](const Hotine& base) {                   \
            return forward_points(Rectified<Grid_origin::origin, Grid_angle::angle>(base, parm),   \
                                  n, coord);                                                       \
        });                                                                                        \
    }                                                                                              \
    int pe_prj_##stem##_inv(const double* sph, const double* parm, int n, double(*coord)[2],       \
                            const int*, const double* dvals) {                                     \
        using namespace Pe_projections;                                                            \
        return with_projection<Base>(sph, parm, dvals, [=](const Hotine& base) {                   \
            return inverse_points(Rectified<Grid_origin::origin, Grid_angle::angle>(base, parm),   \
                                  n, coord);                                                       \
        });                                                                                        \
    }                                                                                              \
    int pe_prj_##stem##_constants(pe_constants_t* constants, const double* sph,                    \
                                  const double* parm) {                                            \
        return Pe_projections::store_constants<Pe_projections::Base>(constants, sph, parm);        \
    }

// These two give the coordinates along and across the central line without a turn. The grids below
// store just the constants of their base and read the rotation from the parameters at each call.
PE_DEFINE_PROJECTION(hotine_azimuth, Hotine_by_azimuth)
PE_DEFINE_PROJECTION(hotine_two_point, Hotine_by_two_points)
PE_DEFINE_GRID_PROJECTION(hotine_azimuth_center, Hotine_by_azimuth, centre, azimuth)
PE_DEFINE_GRID_PROJECTION(hotine_azimuth_natorigin, Hotine_by_azimuth, natural, azimuth)
PE_DEFINE_GRID_PROJECTION(hotine_two_point_center, Hotine_by_two_points, centre, azimuth)
PE_DEFINE_GRID_PROJECTION(hotine_two_point_natorigin, Hotine_by_two_points, natural, azimuth)
PE_DEFINE_GRID_PROJECTION(rso_center, Hotine_by_azimuth, centre, plane_rotation)
PE_DEFINE_GRID_PROJECTION(rso_natorigin, Hotine_by_azimuth, natural, plane_rotation)
PE_DEFINE_PROJECTION(krovak, Krovak)
PE_DEFINE_PROJECTION(laborde, Laborde)
PE_DEFINE_PLAIN_PROJECTION(new_zealand_map_grid, New_zealand_map_grid)
PE_DEFINE_PROJECTION(igac_plano_cartesiano, Igac_plane)

#undef PE_DEFINE_GRID_PROJECTION
