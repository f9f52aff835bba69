// The stereographic projections around a pole, whose scale is given by a standard parallel. `side`
// is 1 for the north pole and -1 for the south pole. Formulas: Snyder, 1987, chapter 21.

#include "core/pe_rs/geodesy/latitudes.h"
#include "core/pe_rs/horizons/builders.h"
#include "core/pe_rs/horizons/entries.h"

namespace Pe_horizons {
namespace {

// sqrt((1 + e)^(1 + e) · (1 - e)^(1 - e)).
double polar_factor(double e2) {
    // On a sphere e is 0, both powers are 1, and so is the factor.
    const double e = std::sqrt(e2);
    return std::sqrt(std::pow(1 + e, 1 + e) * std::pow(1 - e, 1 - e));
}

// `side` makes the sine positive towards the chosen pole, so 60° for the north and -60° for the
// south give the same scale. On a sphere that is (1 + 0.866) / 2 = 0.933. A standard parallel at
// the pole itself gives 1.
double scale_at_pole(int side, const double* sph, const double* parm) {
    const double e2 = sph[1], e = std::sqrt(e2);
    const double sine = side * std::sin(parm[PE_SLOT_STANDARD_PARALLEL_1]);
    const double conformal = std::pow((1 - e * sine) / (1 + e * sine), e);
    return std::sqrt(conformal / (1 - e2 * sine * sine)) * (polar_factor(e2) * ((1 + sine) * 0.5));
}

template <int side>
Part polar_stereographic_cap(const double* sph, const double* parm) {
    return polar_cap(side, conformal_cap_radius(scale_at_pole(side, sph, parm)));
}

// The edge of the cap on the map. Its latitude comes from the same cap radius as the geographic
// region, so the two must change together or the outlines part.
template <int side>
Part polar_stereographic_circle(const double* sph, const double* parm) {
    const double scale = scale_at_pole(side, sph, parm);
    const double chi = pe_phi_to_chi(sph[1], PE_HALF_PI - conformal_cap_radius(scale));
    const double radius =
        std::tan((PE_HALF_PI - chi) / 2) * (2 * sph[0] * scale) / polar_factor(sph[1]);
    Points points;
    // 1440 points a quarter degree apart, clockwise because y takes the minus sign. The start is
    // not repeated at the end.
    append_each(points, 0, 1439, [=](int i) {
        return Point{radius * std::cos(degrees(i * 0.25)), -radius * std::sin(degrees(i * 0.25))};
    });
    return ring(std::move(points));
}

// The edge lies 90° less the cap radius away from the equator, and `side` puts it in the right
// hemisphere.
template <int side>
Points polar_stereographic_extremes(const double* sph, double* parm) {
    return compass_points(side *
                          (PE_HALF_PI - conformal_cap_radius(scale_at_pole(side, sph, parm))));
}

template <int side>
constexpr pe_hzn_vector_t polar_stereographic_entry(int code) {
    return entry<polar_stereographic_cap<side>, polar_stereographic_circle<side>,
                 always<poles_from(side, Pole::point_inside) | convex | upright>>(
        code, defaults_with<PE_PAR_CENTRAL_MERIDIAN, PE_PAR_STANDARD_PARALLEL_1>,
        extent_from<polar_stereographic_extremes<side>>);
}

} // namespace

constinit const pe_hzn_vector_t pe_hzn_stereographic_north_pole_vector =
    polar_stereographic_entry<1>(43050);
constinit const pe_hzn_vector_t pe_hzn_stereographic_south_pole_vector =
    polar_stereographic_entry<-1>(43051);

} // namespace Pe_horizons
