// Projections whose parallels are circular arcs. Formulas: Snyder, "Map projections: a working
// manual", 1987, chapters 14 to 16, 18 and 19.

#include "core/pe_rs/projections/cylindrical.h"

namespace Pe_projections {
namespace {

// The three latitudes that shape a cone. Two equal standard parallels leave the usual two-parallel
// formulas as 0/0, and two mirrored ones, such as 30° and -30°, give a cone constant of 0, so the
// constructors below ask about both cases before they divide.
struct Parallels {
    explicit Parallels(const double* parm)
        : first(parm[PE_SLOT_STANDARD_PARALLEL_1]), second(parm[PE_SLOT_STANDARD_PARALLEL_2]),
          origin(parm[PE_SLOT_LATITUDE_OF_ORIGIN]) {}

    bool coincide() const { return pe_eq(first, second); }
    bool mirror_each_other() const { return pe_eq(first, -second); }

    double first, second, origin;
};

// Polar coordinates around the apex of an unrolled cone. All radii have the sign of `side`, which
// is negative when the apex lies to the south.
struct Fan {
    struct Position {
        double rho, theta;
    };

    // y grows northwards from the origin's parallel. With a southern apex both rho and rho0 are
    // negative, which turns the fan over without a second set of formulas.
    Plane to_plane(double rho, Sin_cos theta) const {
        return {rho * theta.sin, rho0 - rho * theta.cos};
    }

    // Undoes to_plane. Multiplying both legs by `side` keeps theta near 0 on the central meridian:
    // with side -1, rho0 -5 and y -2, outwards is 3, so rho comes back as -3 and theta as 0
    // instead of π. At the apex every angle fits, and 0 is chosen.
    Position from_plane(Plane p) const {
        const double east = side * p.x, outwards = side * (rho0 - p.y);
        const double rho = length(east, outwards);
        return {side * rho, pe_is_tiny(rho) ? 0 : std::atan2(east, outwards)};
    }

    double side = 1;
    double rho0 = 0; // the radius of the origin
};

// Lambert's cone, and the plane that it becomes with both standard parallels at one pole.
class Conformal_cone {
public:
    // Ney's variant spreads the meridians over the full circle.
    enum class Spread { conformal, full_circle };

    Conformal_cone(Spheroid spheroid, const double* parm, Spread spread = Spread::full_circle)
        : meridian_(parm[PE_SLOT_CENTRAL_MERIDIAN]), conformal_(spheroid),
          k0_(parm[PE_SLOT_SCALE_FACTOR]) {
        const Parallels parallels(parm);
        is_plane_ = parallels.coincide() && pe_is_half_pi(parallels.first);
        // Mirrored parallels make n_ zero, and a lone parallel at a pole has a circle of radius 0,
        // which has no logarithm. The constructor still runs to its end in these cases, so its
        // values mean something only where possible() holds, or where a cylinder takes over.
        possible_ =
            is_plane_ || !(parallels.mirror_each_other() || pe_is_half_pi(parallels.first) ||
                           pe_is_half_pi(parallels.second));
        if (is_plane_) {
            const double e = std::sqrt(spheroid.e2);
            n_ = pe_sign(parallels.first);
            // The limit of the cone as both parallels move to the pole, where the general formula
            // would be 0/0. On a sphere it comes to 2a, the equator's radius in a stereographic
            // map that touches the pole.
            equator_ = 2 * n_ * spheroid.a / (spheroid.w(1) * std::exp(e * std::atanh(e)));
        } else {
            const double m1 = spheroid.parallel(parallels.first);
            const double psi1 = conformal_.isometric(parallels.first);
            // The constant that makes both parallels true to scale. For coinciding ones the
            // quotient is 0/0 and its limit is the sine, so 30° twice gives 0.5.
            n_ = parallels.coincide() ? std::sin(parallels.first)
                                      : std::log(m1 / spheroid.parallel(parallels.second)) /
                                            (conformal_.isometric(parallels.second) - psi1);
            // Chosen so that radius() yields a * m1 / n_ at the first parallel: an arc of n_ times
            // the longitude then has its true length there. It takes the sign of n_, as Fan
            // requires.
            equator_ = spheroid.a * m1 * std::exp(n_ * psi1) / n_;
        }
        fan_.side = pe_sign(n_);
        fan_.rho0 = is_apex(parallels.origin) ? 0 : radius(parallels.origin);
        // In the plane case n_ is already 1 or -1, so both kinds of spread agree there.
        spread_ = spread == Spread::conformal ? n_ : fan_.side;
    }

    bool possible() const { return possible_; }

    Plane forward(Lon_lat p) const {
        const double theta = spread_ * meridian_.offset_of(p.lam);
        // Only the plane sets the pole's radius to 0 outright; a cone takes whatever radius()
        // gives.
        const Plane q = fan_.to_plane(is_plane_ && is_apex(p.phi) ? 0 : radius(p.phi),
                                      spread_ == n_ ? sin_cos(theta) : exact_sin_cos(theta));
        return {k0_ * q.x, k0_ * q.y};
    }

    // rho and equator_ share their sign, so the ratio is not negative and the power is defined. It
    // undoes radius(): the ratio is exp(-n ψ), and its power 1/n is exp(-ψ). At the apex the ratio
    // is 0, which becomes 0 for a northern cone and infinity for a southern one, the half tangents
    // of the two poles.
    Lon_lat inverse(Plane p) const {
        const auto [rho, theta] = fan_.from_plane({p.x / k0_, p.y / k0_});
        return {meridian_.longitude_at(theta / spread_),
                conformal_.from_half_tangent(std::pow(rho / equator_, 1 / n_))};
    }

private:
    bool is_apex(double phi) const { return pe_eq(phi, fan_.side * PE_HALF_PI); }
    double radius(double phi) const { return equator_ * std::exp(n_ * conformal_.isometric(-phi)); }

    Meridian meridian_;
    Conformal conformal_;
    double k0_;
    double n_;       // the cone constant
    double equator_; // its radius
    double spread_;  // the angle at the apex per longitude
    Fan fan_;
    bool is_plane_, possible_;
};

// A cone, or where it has none, the cylinder of the same kind with its y counted from the latitude
// of origin.
template <class Cone, class Cylinder>
class Cone_or_cylinder {
public:
    bool possible() const { return is_cylinder_ || is_possible(cone_); }

    // The scale and the shift of y apply to the cylinder alone; a cone has to bring its own scale
    // and origin. inverse() must undo them in reverse order, the scale first.
    Plane forward(Lon_lat p) const {
        if (!is_cylinder_)
            return cone_.forward(p);
        const Plane q = cylinder_.forward(p);
        return {scale_ * q.x, scale_ * (q.y - y0_)};
    }

    Lon_lat inverse(Plane p) const {
        return is_cylinder_ ? cylinder_.inverse({p.x / scale_, p.y / scale_ + y0_})
                            : cone_.inverse(p);
    }

protected:
    // Both members are built whichever is used, so a cone's constructor must survive mirrored
    // parallels, even if its values are then infinite or NaN. y0_ is taken at longitude 0, which
    // relies on the cylinder's y depending on the latitude alone.
    Cone_or_cylinder(const Cone& cone, const Cylinder& cylinder, const double* parm,
                     double cylinder_scale = 1)
        : cone_(cone), cylinder_(cylinder), is_cylinder_(Parallels(parm).mirror_each_other()),
          scale_(cylinder_scale), y0_(cylinder.forward({0, Parallels(parm).origin}).y) {}

    Cone cone_;
    Cylinder cylinder_;
    bool is_cylinder_;

private:
    double scale_, y0_;
};

// The cone multiplies by the scale factor itself, so the factor is passed to the base class again,
// for the cylinder's sake.
struct Lambert_conic : Cone_or_cylinder<Conformal_cone, Mercator> {
    Lambert_conic(Spheroid spheroid, const double* parm)
        : Cone_or_cylinder({spheroid, parm, Conformal_cone::Spread::conformal}, {spheroid, parm},
                           parm, parm[PE_SLOT_SCALE_FACTOR]) {}
};

class Equal_area_cone {
public:
    Equal_area_cone(Spheroid spheroid, const double* parm)
        : meridian_(parm[PE_SLOT_CENTRAL_MERIDIAN]), authalic_(spheroid) {
        const Parallels parallels(parm);
        const double q_pole = 2 * square(authalic_radius(spheroid) / spheroid.a);
        const double q1 = q_pole * authalic_.sin_cos_of(parallels.first).sin;
        const double q2 = q_pole * authalic_.sin_cos_of(parallels.second).sin;
        const double m1 = spheroid.parallel(parallels.first);
        const double m2 = spheroid.parallel(parallels.second);
        // On a sphere the quotient reduces to the mean of the sines, which also holds when the
        // parallels coincide and the quotient would be 0/0.
        n_ = spheroid.is_sphere() || pe_eq(q1, q2)
                 ? (std::sin(parallels.first) + std::sin(parallels.second)) / 2
                 : (m1 * m1 - m2 * m2) / (q2 - q1);
        // Fixes ρ² as a linear function of sin β, with ρ = a * m1 / n at the first parallel. On a
        // unit sphere with parallels at 30° and 90°, n is 0.75, m1² is 0.75 and q1 is 1, so
        // equator2_ is 1.5 / 0.5625 = 2.667. slope_ is 2 / 0.75 = 2.667 as well, and the pole gets
        // ρ² = 0.
        equator2_ = square(spheroid.a / n_) * (m1 * m1 + n_ * q1);
        slope_ = square(spheroid.a) * q_pole / n_;
        fan_.side = pe_sign(n_);
        fan_.rho0 = radius(parallels.origin);
    }

    // Everything else here divides by n_, so a cone this flat has to be replaced by the cylinder.
    bool is_flat() const { return pe_is_tiny(n_); }

    Plane forward(Lon_lat p) const {
        return fan_.to_plane(radius(p.phi), sin_cos(n_ * meridian_.offset_of(p.lam)));
    }

    Lon_lat inverse(Plane p) const {
        const auto [rho, theta] = fan_.from_plane(p);
        const double lam = meridian_.longitude_at(theta / n_);
        return {pe_is_tiny(lam) ? 0 : lam,
                from_authalic_sine(authalic_, (equator2_ - rho * rho) / slope_)};
    }

private:
    // With a standard parallel at the pole the square is 0 there, or by rounding less.
    double radius(double phi) const {
        const double rho2 = equator2_ - slope_ * authalic_.sin_cos_of(phi).sin;
        return fan_.side * std::sqrt(std::max(rho2, 0.0));
    }

    Meridian meridian_;
    Authalic authalic_;
    double n_;
    double equator2_, slope_; // ρ² = equator2 - slope sin β
    Fan fan_;
};

// possible() hides the one of the base class and is not virtual, so it has to be called on an
// Albers. The private constructor exists to have the parallels at hand in the initialisers.
class Albers : public Cone_or_cylinder<Equal_area_cone, Equal_area_cylinder> {
public:
    Albers(Spheroid spheroid, const double* parm) : Albers(spheroid, parm, Parallels(parm)) {}

    bool possible() const { return possible_; }

private:
    // The cylinder's standard parallel is the mean of the absolute values: -30° and 30° give 30°.
    // Mirrored parallels at the two poles are refused, since that cylinder would have no width.
    Albers(Spheroid spheroid, const double* parm, Parallels parallels)
        : Cone_or_cylinder({spheroid, parm},
                           {spheroid, parm[PE_SLOT_CENTRAL_MERIDIAN],
                            (std::abs(parallels.first) + std::abs(parallels.second)) / 2},
                           parm),
          possible_(!(is_cylinder_ && pe_is_half_pi(parallels.first))) {
        // The sines can nearly cancel although the latitudes do not count as mirrored. This needs
        // the finished cone, so it comes after the base class is built.
        is_cylinder_ = is_cylinder_ || cone_.is_flat();
    }

    bool possible_;
};

class Equidistant_cone {
public:
    Equidistant_cone(Spheroid spheroid, const double* parm)
        : meridian_(parm[PE_SLOT_CENTRAL_MERIDIAN]), arc_(spheroid) {
        const Parallels parallels(parm);
        const double r1 = spheroid.a * spheroid.parallel(parallels.first);
        const double r2 = spheroid.a * spheroid.parallel(parallels.second);
        const double arc1 = arc_.to(parallels.first);
        n_ = parallels.coincide() ? std::sin(parallels.first)
                                  : (r1 - r2) / (arc_.to(parallels.second) - arc1);
        // The radius falls by exactly the meridian arc, from r1 / n at the first parallel. On a
        // unit sphere with 30° twice, n is 0.5 and equator_ is 1.732 + 0.524 = 2.256; the pole
        // then has radius 2.256 - 1.571 = 0.685 and is an arc, not a point.
        equator_ = r1 / n_ + arc1;
        fan_ = {pe_sign(n_), equator_ - arc_.to(parallels.origin)};
    }

    Plane forward(Lon_lat p) const {
        return fan_.to_plane(equator_ - arc_.to(p.phi), sin_cos(n_ * meridian_.offset_of(p.lam)));
    }

    Lon_lat inverse(Plane p) const {
        const auto [rho, theta] = fan_.from_plane(p);
        return {meridian_.longitude_at(theta / n_), arc_.latitude_at(equator_ - rho)};
    }

private:
    Meridian meridian_;
    Meridian_arc arc_;
    double n_, equator_;
    Fan fan_;
};

struct Equidistant_conic : Cone_or_cylinder<Equidistant_cone, Equidistant_cylinder> {
    Equidistant_conic(Spheroid spheroid, const double* parm)
        : Cone_or_cylinder({spheroid, parm}, {spheroid, parm}, parm) {}
};

// Concentric parallels, all true to scale; straight ones when the standard parallel is the equator.
class Bonne {
public:
    Bonne(Spheroid spheroid, const double* parm)
        : Bonne(spheroid, parm[PE_SLOT_CENTRAL_MERIDIAN], parm[PE_SLOT_STANDARD_PARALLEL_1]) {}

    Plane forward(Lon_lat p) const {
        const double along = parallel(p.phi) * meridian_.offset_of(p.lam);
        if (is_straight_)
            return {along, arc_.to(p.phi)};
        // `along` is the true length on the parallel, and divided by the radius it gives the
        // angle. The radius is 0 where the standard parallel is a pole and the point lies on it;
        // the angle would be 0/0.
        const double rho = equator_ - arc_.to(p.phi);
        return fan_.to_plane(rho, sin_cos(rho == 0 ? 0 : along / rho));
    }

    // The fan is first unrolled to the straight case, with x the length along the parallel and y
    // the arc from the equator, so both cases share the last two lines. At a pole the parallel has
    // no length to divide by, and the central meridian is returned.
    Lon_lat inverse(Plane p) const {
        if (!is_straight_) {
            const auto [rho, theta] = fan_.from_plane(p);
            p = {rho * theta, equator_ - rho};
        }
        const double phi = arc_.latitude_at(p.y);
        return {meridian_.longitude_at(pe_is_half_pi(phi) ? 0 : p.x / parallel(phi)), phi};
    }

protected:
    Bonne(Spheroid spheroid, double lam0, double phi1)
        : meridian_(lam0), spheroid_(spheroid), arc_(spheroid),
          is_straight_(pe_is_tiny(phi1)), fan_{pe_sign(phi1),
                                               is_straight_ ? 0 : parallel(phi1) / std::sin(phi1)},
          equator_(fan_.rho0 + arc_.to(phi1)) {}

private:
    double parallel(double phi) const { return spheroid_.a * spheroid_.parallel(phi); }

    // The order of these members matters: fan_ is initialised from spheroid_ and is_straight_, and
    // equator_ from fan_ and arc_.
    Meridian meridian_;
    Spheroid spheroid_;
    Meridian_arc arc_;
    bool is_straight_;
    Fan fan_;
    double equator_;
};

// The fixed 0 selects Bonne's straight case, whatever standard parallel the parameters hold.
struct Sinusoidal : Bonne {
    Sinusoidal(Spheroid spheroid, const double* parm)
        : Bonne(spheroid, parm[PE_SLOT_CENTRAL_MERIDIAN], 0) {}
};

// Each parallel is the arc of its own tangent cone.
class Polyconic {
public:
    Polyconic(Spheroid spheroid, const double* parm)
        : meridian_(parm[PE_SLOT_CENTRAL_MERIDIAN]), spheroid_(spheroid), arc_(spheroid),
          y0_(arc_.to(parm[PE_SLOT_LATITUDE_OF_ORIGIN])) {}

    Plane forward(Lon_lat p) const {
        const double offset = meridian_.offset_of(p.lam), y = arc_.to(p.phi) - y0_;
        // A pole is a single point on the central meridian. The equator needs its own case because
        // its cone has an infinite radius: the general formula divides by sin φ.
        if (pe_is_half_pi(p.phi))
            return {0, y};
        if (pe_is_tiny(p.phi))
            return {spheroid_.a * offset, -y0_};
        const Sin_cos phi = sin_cos(p.phi), half = sin_cos(offset * phi.sin / 2);
        // The chord from the central meridian to the point, split by half the angle, which avoids
        // the cancelling difference 1 - cos. On a unit sphere at 30° and an offset of 90° the
        // angle is 45° and the chord 1.326, giving x = 1.225 and a rise of 0.507.
        const double chord =
            2 * half.sin * spheroid_.a * phi.cos / (spheroid_.w(phi.sin) * phi.sin);
        return {chord * half.cos, y + chord * half.sin};
    }

    // Works on the northern half and restores the sign of the latitude at the end. y must be
    // clearly above 0 before parallel_through() is called, and this also keeps sin φ from being 0
    // in the division.
    std::optional<Lon_lat> inverse(Plane p) const {
        const double north = p.y + y0_;
        const double x = p.x / spheroid_.a, y = std::abs(north) / spheroid_.a;
        if (pe_is_tiny(y))
            return Lon_lat{meridian_.longitude_at(x), 0};
        const std::optional<double> latitude = parallel_through(x, y);
        if (!latitude)
            return std::nullopt;
        const Sin_cos phi = sin_cos(*latitude);
        const double rise = y - arc_.to(*latitude) / spheroid_.a;
        // The angle at the centre of the parallel's circle. Both legs are multiplied by sin φ, so
        // the large radius near the equator is never formed.
        const double theta =
            std::atan2(x * phi.sin, phi.cos / spheroid_.w(phi.sin) - rise * phi.sin);
        return Lon_lat{meridian_.longitude_at(pe_is_half_pi(*latitude) ? 0 : theta / phi.sin),
                       std::copysign(*latitude, north)};
    }

private:
    // The circles of the northern parallels lie within each other, so exactly one passes through a
    // point with y > 0. Newton's method on its equation, held between bounds; lengths in units of
    // a.
    std::optional<double> parallel_through(double x, double y) const {
        double low = 0, high = PE_HALF_PI;
        // Exact on the central meridian, where x is 0, and lowered away from it because the
        // parallels curve upwards.
        double latitude = std::min(arc_.latitude_at(y * spheroid_.a) / (1 + x * x), high);
        for (int pass = 0; pass < 200 && std::isfinite(x + y); ++pass) {
            const Sin_cos phi = sin_cos(latitude);
            const double w = spheroid_.w(phi.sin), m = (1 - spheroid_.e2) / (w * w * w);
            const double rise = y - arc_.radius * arc_.rectifying.of(latitude, phi) / spheroid_.a;
            const double chord2 = x * x + rise * rise;
            // The circle's equation multiplied by sin φ * w, which keeps it finite at the equator.
            // It is -2y there and not negative at the pole, so its sign tells which bound to move.
            // `slope` is its derivative by latitude.
            const double excess = chord2 * phi.sin * w - 2 * rise * phi.cos;
            const double slope = chord2 * phi.cos * (2 * w - 1 / w) + 2 * m * phi.cos +
                                 2 * rise * phi.sin * (1 - m * w);
            (excess < 0 ? low : high) = latitude;
            double next = latitude - excess / slope;
            // Written as a negation so that a NaN step, too, falls back to halving the interval.
            if (!(next >= low && next <= high))
                next = (low + high) / 2;
            if (pe_eq(next, latitude))
                return next;
            latitude = next;
        }
        return std::nullopt;
    }

    Meridian meridian_;
    Spheroid spheroid_;
    Meridian_arc arc_;
    double y0_;
};

} // namespace
} // namespace Pe_projections

// Ney's projection uses the cone directly, with its default spread and no cylinder to fall back
// on, so mirrored parallels are not possible there.
PE_DEFINE_PROJECTION(lambert_conformal_conic, Lambert_conic)
PE_DEFINE_PROJECTION(neys, Conformal_cone)
PE_DEFINE_PROJECTION(albers, Albers)
PE_DEFINE_PROJECTION(equidistant_conic, Equidistant_conic)
PE_DEFINE_PROJECTION(bonne, Bonne)
PE_DEFINE_PROJECTION(sinusoidal, Sinusoidal)
PE_DEFINE_PROJECTION(polyconic, Polyconic)
