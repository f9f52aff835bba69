// Cylindrical projections. Formulas: Snyder, "Map projections: a working manual", 1987, chapters 7
// and 10 to 12, and Snyder and Voxland, "An album of map projections", 1989.

#include "core/pe_rs/projections/cylindrical.h"

namespace Pe_projections {
namespace {

class Miller {
public:
    Miller(Spheroid spheroid, const double* parm)
        : meridian_(parm[PE_SLOT_CENTRAL_MERIDIAN]), a_(spheroid.a) {}

    Plane forward(Lon_lat p) const {
        return {a_ * meridian_.offset_of(p.lam), a_ * std::atanh(std::sin(0.8 * p.phi)) / 0.8};
    }
    Lon_lat inverse(Plane p) const {
        // The arctangent of sinh undoes atanh of sine, so the steps of forward are reversed in
        // turn: divide by the radius, scale by 0.8, then divide the angle by 0.8.
        return {meridian_.longitude_at(p.x / a_), std::atan(std::sinh(0.8 * p.y / a_)) / 0.8};
    }

private:
    Meridian meridian_;
    double a_;
};

// Always on the sphere of the semi-major axis.
class Equirectangular {
public:
    Equirectangular(Spheroid spheroid, const double* parm)
        : Equirectangular(spheroid, parm, std::cos(parm[PE_SLOT_STANDARD_PARALLEL_1])) {}

    Plane forward(Lon_lat p) const { return {radius_ * meridian_.offset_of(p.lam), a_ * p.phi}; }
    Lon_lat inverse(Plane p) const { return {meridian_.longitude_at(p.x / radius_), p.y / a_}; }

protected:
    // Takes the cosine of the standard parallel ready made. It narrows x alone, while y keeps the
    // full semi-major axis: with a standard parallel of 60° the width is 0.5, so 90° of longitude
    // spans 0.785 of the axis and 90° of latitude spans 1.571.
    Equirectangular(Spheroid spheroid, const double* parm, double width)
        : meridian_(parm[PE_SLOT_CENTRAL_MERIDIAN]), a_(spheroid.a), radius_(a_ * width) {}

private:
    Meridian meridian_;
    // radius_ is computed from a_ in the constructor, so a_ must stay declared before it.
    double a_, radius_;
};

// Passes a width of exactly 1, so the standard parallel slot is not read and a degree is equally
// long in x and y.
struct Plate_carree : Equirectangular {
    Plate_carree(Spheroid spheroid, const double* parm) : Equirectangular(spheroid, parm, 1) {}
};

struct Cylindrical_equal_area : Equal_area_cylinder {
    Cylindrical_equal_area(Spheroid spheroid, const double* parm)
        : Equal_area_cylinder(spheroid, parm[PE_SLOT_CENTRAL_MERIDIAN],
                              parm[PE_SLOT_STANDARD_PARALLEL_1]) {}

    // With the standard parallel at a pole the map has no width.
    static bool collapses(const double* parm) {
        // The base class divides by the radius of this parallel to get its height, so this has to
        // be asked before an object is built.
        return pe_is_half_pi(parm[PE_SLOT_STANDARD_PARALLEL_1]);
    }
};

// Runs the points through convert_points with a conversion that yields no result for any of them,
// which leaves the handling of refused points and the return value to that function.
int refuse_all_points(int n, double (*coord)[2]) {
    return convert_points<Plane, Plane>(n, coord, [](Plane) { return std::nullopt; });
}

// The parallel is fixed at 30° and the slot for it is not read. On a sphere of radius 1 this gives
// a cylinder of radius 0.866 and a height factor of 1.155, whose product stays 1.
struct Behrmann : Equal_area_cylinder {
    Behrmann(Spheroid spheroid, const double* parm)
        : Equal_area_cylinder(spheroid, parm[PE_SLOT_CENTRAL_MERIDIAN], PE_PI / 6) {}
};

// Projects from the equator point opposite each meridian onto a cylinder that cuts the sphere at
// 45° north and south. At 45°, y is 1.7071 · tan 22.5° = 0.7071 of the semi-major axis, the same
// as the sine, and at the pole it is 1.7071.
class Gall_stereographic {
public:
    Gall_stereographic(Spheroid spheroid, const double* parm)
        : meridian_(parm[PE_SLOT_CENTRAL_MERIDIAN]), radius_(spheroid.a / std::numbers::sqrt2),
          height_(radius_ + spheroid.a) {}

    Plane forward(Lon_lat p) const {
        return {radius_ * meridian_.offset_of(p.lam), height_ * std::tan(p.phi / 2)};
    }
    Lon_lat inverse(Plane p) const {
        return {meridian_.longitude_at(p.x / radius_), 2 * std::atan2(p.y, height_)};
    }

private:
    Meridian meridian_;
    double radius_, height_;
};

// Gall's parallels with curved meridians, on the sphere of the mean semi-axis.
class Times {
public:
    // The root of 1 - e2 is the ratio of the semi-minor to the semi-major axis, so this is half
    // the sum of the two.
    Times(Spheroid spheroid, const double* parm)
        : meridian_(parm[PE_SLOT_CENTRAL_MERIDIAN]),
          radius_(spheroid.a * (std::sqrt(1 - spheroid.e2) + 1) / 2) {}

    Plane forward(Lon_lat p) const {
        const double t = std::tan(p.phi / 2);
        return {width(t) * meridian_.offset_of(p.lam), height * radius_ * t};
    }

    std::optional<Lon_lat> inverse(Plane p) const {
        // The row has to be solved first, because the width that scales x depends on it. Snapping
        // to the limits keeps points on the pole lines and edge meridians from being refused over
        // rounding.
        const double t = snapped(p.y / (height * radius_), 1);
        // This division comes before the range check on t, but the width cannot reach zero: even
        // with a squared sine of 1 its first factor is 1.2457.
        const double offset = snapped(p.x / width(t), PE_PI);
        if (std::abs(t) > 1 || std::abs(offset) > PE_PI)
            return std::nullopt;
        return Lon_lat{meridian_.longitude_at(offset), 2 * std::atan(t)};
    }

private:
    static constexpr double height = 1.7071067811865475;

    // Metres of x for each radian of longitude. The factor falls from 2.33246 at the equator to
    // 1.78907 at the poles, where t is ±1 and the squared sine is 0.5, so a pole line is about 77%
    // as long as the equator.
    double width(double t) const {
        return (2.33246 - 1.086778 * square(std::sin(PE_QUARTER_PI * t))) * radius_ / PE_PI;
    }

    Meridian meridian_;
    double radius_;
};

using Mercator_auxs = On_auxiliary_sphere<Mercator, PE_SLOT_STANDARD_PARALLEL_1>;
using Miller_auxs = On_auxiliary_sphere<Miller>;
using Equirectangular_auxs = On_auxiliary_sphere<Equirectangular, PE_SLOT_STANDARD_PARALLEL_1>;

} // namespace
} // namespace Pe_projections

PE_DEFINE_PROJECTION(mercator, Mercator)
PE_DEFINE_PROJECTION(mercator_auxs, Mercator_auxs)
PE_DEFINE_PLAIN_PROJECTION(miller_cylindrical, Miller)
PE_DEFINE_PROJECTION(miller_cylindrical_auxs, Miller_auxs)
PE_DEFINE_PLAIN_PROJECTION(plate_carree, Plate_carree)
PE_DEFINE_PLAIN_PROJECTION(equidistant_cylindrical, Equirectangular)
PE_DEFINE_PROJECTION(equidistant_cylindrical_auxs, Equirectangular_auxs)
PE_DEFINE_PROJECTION(equidistant_cylindrical_ellipsoidal, Equidistant_cylinder)
PE_DEFINE_PROJECTION(behrmann, Behrmann)
PE_DEFINE_PROJECTION(gall_stereographic, Gall_stereographic)
PE_DEFINE_PROJECTION(times, Times)

int pe_prj_cylindrical_eqarea_fwd(const double* sph, const double* parm, int n, double (*coord)[2],
                                  const int*, const double* dvals) {
    using namespace Pe_projections;
    // Tested ahead of with_projection, so that no cylinder of zero width is set up.
    if (Cylindrical_equal_area::collapses(parm))
        return refuse_all_points(n, coord);
    return with_projection<Cylindrical_equal_area>(
        sph, parm, dvals, [=](const auto& p) { return forward_points(p, n, coord); });
}

int pe_prj_cylindrical_eqarea_inv(const double* sph, const double* parm, int n, double (*coord)[2],
                                  const int*, const double* dvals) {
    using namespace Pe_projections;
    if (Cylindrical_equal_area::collapses(parm))
        return refuse_all_points(n, coord);
    return with_projection<Cylindrical_equal_area>(
        sph, parm, dvals, [=](const auto& p) { return inverse_points(p, n, coord); });
}

int pe_prj_cylindrical_eqarea_constants(pe_constants_t* constants, const double* sph,
                                        const double* parm) {
    using namespace Pe_projections;
    // A collapsed map has no usable constants, so this fails outright with -1, whereas the point
    // functions refuse their points one by one.
    return Cylindrical_equal_area::collapses(parm)
               ? -1
               : store_constants<Cylindrical_equal_area>(constants, sph, parm);
}
