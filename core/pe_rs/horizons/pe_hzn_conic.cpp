// Cones around the Earth's axis. Cone constants: Snyder, 1987, chapters 14 to 16.

#include "core/pe_rs/geodesy/latitudes.h"
#include "core/pe_rs/geodesy/radii.h"
#include "core/pe_rs/horizons/builders.h"
#include "core/pe_rs/horizons/entries.h"

namespace Pe_horizons {
namespace {

// The share of a full circle that the unrolled cone covers, negative for an apex in the south: how
// fast `size` of a parallel falls with its `place` along the meridian.
template <class Size, class Place>
double cone_constant(const double* parm, Size size, Place place) {
    // Equal parallels would give 0 / 0, and the quotient tends to the sine there. Swapping the
    // parallels changes both signs and so not the result. For 30° and 60° on a sphere,
    // equidistant: (0.8660 - 0.5) / 0.5236 = 0.699.
    const double phi1 = parm[PE_SLOT_STANDARD_PARALLEL_1], phi2 = parm[PE_SLOT_STANDARD_PARALLEL_2];
    return pe_eq(phi1, phi2) ? std::sin(phi1)
                             : (size(phi1) - size(phi2)) / (place(phi2) - place(phi1));
}

double albers_constant(const double* sph, const double* parm) {
    // On a sphere the quotient reduces to the mean of the sines, 0.683 for 30° and 60°, which also
    // holds for equal parallels.
    if (is_sphere(sph))
        return (std::sin(parm[PE_SLOT_STANDARD_PARALLEL_1]) +
                std::sin(parm[PE_SLOT_STANDARD_PARALLEL_2])) /
               2;
    // Areas count here, so the squared radius of a parallel is set against the sine of its
    // authalic latitude, both on the sphere of equal area.
    const double radius = pe_auth_r(sph[0], sph[1]);
    return cone_constant(
        parm, [=](double phi) { return std::pow(parallel_radius(sph, phi) / radius, 2); },
        [=](double phi) { return 2 * std::sin(pe_phi_to_beta(sph[1], phi)); });
}

double equidistant_constant(const double* sph, const double* parm) {
    // Radius and meridian distance are both lengths, so the size of the ellipsoid cancels out.
    return cone_constant(
        parm, [=](double phi) { return parallel_radius(sph, phi); },
        [=](double phi) { return pe_q(sph[0], sph[1], phi); });
}

double conformal_constant(const double* sph, const double* parm) {
    // The logarithm turns the scale of the radius into a constant that drops out of the
    // difference; the place is the isometric latitude. For 30° and 60° on a sphere: 0.5493 /
    // 0.7677 = 0.716.
    return cone_constant(
        parm, [=](double phi) { return std::log(parallel_radius(sph, phi)); },
        [=](double phi) { return std::asinh(std::tan(pe_phi_to_chi(sph[1], phi))); });
}

// A sector is convex up to half a circle.
std::uint32_t convex_if_narrow(double constant) {
    return flag_if(!(std::abs(constant) > 0.5), convex);
}

// The longitude at which the cone has turned a quarter of a circle, if it gets that far.
double widest_longitude(double constant) {
    // A constant of 0.75 gets there at 120°. At 0.5 it would be 180°, which is the edge itself.
    return std::abs(constant) > 0.5 ? PE_HALF_PI / std::abs(constant) : PE_PI;
}

Points sector_extremes(double widest, double north, double south) {
    // An arc reaches furthest at its ends, its middle or its quarter turns. When `widest` is 180°
    // the quarter turns just repeat the ends.
    Points points;
    for (const double y : {north, south})
        points.insert(points.end(), {{-PE_PI, y}, {-widest, y}, {0, y}, {widest, y}, {PE_PI, y}});
    return points;
}

// Everything from `limit` to the pole on `side`.
Part belt_towards_pole(const double* parm, double limit, double side, double inset) {
    const double meridian = parm[PE_SLOT_CENTRAL_MERIDIAN];
    // The lower latitude goes first, so `limit` is the southern bound in one case and the northern
    // bound in the other.
    return side > 0 ? belt(meridian, limit, PE_HALF_PI, inset)
                    : belt(meridian, -PE_HALF_PI, limit, inset);
}

// `constant` computes the cone constant. It is called just for an apex at the pole, where the
// width of the sector decides whether it is convex.
template <auto constant>
std::optional<Description> describe_world_conic(const double* sph, const double* parm) {
    const double side = apex_side(parm);
    std::uint32_t flags = entire_world | upright;
    switch (cone_of(parm)) {
    case Cone::plane:
        flags |= poles_from(side, Pole::point_inside, Pole::curve_on_outline) | convex;
        break;
    case Cone::cylinder:
        // A cylinder through the poles has no radius, so there is nothing to describe.
        if (pe_is_half_pi(parm[PE_SLOT_STANDARD_PARALLEL_1]))
            return {};
        flags |= poles(Pole::line_on_outline) | convex;
        break;
    case Cone::apex_at_pole:
        flags |= poles_from(side, Pole::point_on_outline, Pole::curve_on_outline) | densify |
                 convex_if_narrow(constant(sph, parm));
        break;
    case Cone::general:
        // The arc of the pole next to the apex bends into the shape, so this case is not flagged
        // as convex.
        flags |= poles(Pole::curve_on_outline) | densify;
        break;
    }
    return Description{parm[PE_SLOT_CENTRAL_MERIDIAN], flags};
}

Part pe_hzn_albers_horizon_gcs(const double* sph, const double* parm) {
    // Around a pole the map closes on itself and needs no cut along a meridian; a cap with a
    // radius of 180° takes in the whole globe.
    return cone_of(parm) == Cone::plane ? polar_cap(1, PE_PI) : whole_world(sph, parm);
}

Part pe_hzn_albers_horizon_pcs(const double* sph, double* parm) {
    return project_centred(pe_horizon_pcs_conic1(sph, parm), pe_prj_albers_vector, sph, parm);
}

// The pole next to the apex is an arc. The chords of this parallel just touch it from outside.
double equidistant_conic_limit(const double* sph, const double* parm) {
    const double phi1 = parm[PE_SLOT_STANDARD_PARALLEL_1], n = equidistant_constant(sph, parm);
    // The latitude at which the radius of the parallels shrinks to zero, counted along the
    // meridian in rectifying latitude. Both parallels at 30° on a sphere give n = 0.5 and 30° +
    // 99.24° = 129.24°. A constant of zero has no apex, so callers come here for Cone::general
    // alone.
    const double apex =
        pe_phi_to_mu(sph[1], phi1) + parallel_radius(sph, phi1) / pe_rect_r(sph[0], sph[1]) / n;
    // Dividing by the cosine of half a 0.25° chord lengthens the radius from the apex until the
    // chords clear the arc. In the same example 39.24° grows by about 0.00002°, so the limit falls
    // that much short of the pole.
    return apex + (pe_sign(n) * PE_HALF_PI - apex) / std::cos(n * degrees(0.125));
}

Part pe_hzn_equidistant_conic_horizon_gcs(const double* sph, const double* parm) {
    constexpr double inset = 2e-9;
    const Cone cone = cone_of(parm);
    // The plane has no cut at a meridian, so a box of two full turns is used in place of a belt.
    if (cone == Cone::plane)
        return box({-PE_TWO_PI - inset, -PE_HALF_PI}, {PE_TWO_PI + inset, PE_HALF_PI});
    const double side = apex_side(parm);
    // In the other cases the limit is the pole itself, and the belt spans all latitudes.
    const double limit =
        cone == Cone::general ? equidistant_conic_limit(sph, parm) : side * PE_HALF_PI;
    return belt_towards_pole(parm, limit, -side, inset);
}

Part pe_hzn_equidistant_conic_horizon_pcs(const double* sph, double* parm) {
    if (cone_of(parm) != Cone::general)
        return project_centred(pe_horizon_pcs_conic1(sph, parm), pe_prj_equidistant_conic_vector,
                               sph, parm);
    const double side = apex_side(parm);
    Points points;
    // The two arcs run in opposite directions, so that the ring closes without crossing itself.
    // Their inset equals that of the belt in the geographic horizon, and the two should change
    // together.
    append_parallel(points, -side * PE_HALF_PI, side, 2e-9);
    append_parallel(points, equidistant_conic_limit(sph, parm), -side, 2e-9);
    return project_centred(ring(std::move(points)), pe_prj_equidistant_conic_vector, sph, parm);
}

Points equidistant_conic_extremes(const double* sph, double* parm) {
    // Needs no case for each cone: two parallels at one pole give a constant of 1 or -1 and
    // quarter turns at 90°, and parallels of 40° and -40° give 0 and leave `widest` at 180°.
    return sector_extremes(widest_longitude(equidistant_constant(sph, parm)), PE_HALF_PI,
                           -PE_HALF_PI);
}

// The latitude at which a conformal cone or plane ends, for the far pole lies at infinity.
double conformal_conic_limit(const double* parm) {
    if (cone_of(parm) == Cone::plane)
        return apex_side(parm) * (PE_HALF_PI - conformal_cap_radius(parm[PE_SLOT_SCALE_FACTOR]));
    const double middle =
        (parm[PE_SLOT_STANDARD_PARALLEL_1] + parm[PE_SLOT_STANDARD_PARALLEL_2]) / 2;
    // The further the middle parallel is from the equator, the earlier the map ends. Parallels of
    // 30° and 60° have their middle at 45°, so the limit is 45° - (23° + 89°) = -67°. With the
    // middle near the equator it is about -89°, near the north pole about -45°, and the south
    // mirrors this.
    return middle - apex_side(parm) * (std::abs(middle) * degrees(46) / PE_HALF_PI + degrees(89));
}

Part conformal_conic_cap(const double* parm) {
    const double side = apex_side(parm);
    // Turns the latitude into a distance from the pole on `side`: a limit of -67° in the north
    // gives 90° + 67° = 157°.
    return polar_cap(side, PE_HALF_PI - side * conformal_conic_limit(parm));
}

Part pe_hzn_lambert_conformal_conic_horizon_gcs(const double* sph, const double* parm) {
    switch (cone_of(parm)) {
    case Cone::plane:
        return conformal_conic_cap(parm);
    case Cone::cylinder:
        return pe_hzn_mercator_horizon_gcs(sph, parm);
    case Cone::general:
        return belt_towards_pole(parm, conformal_conic_limit(parm), apex_side(parm), margin);
    // An apex at the pole ends here and gets an empty part. The projected edge, the description
    // and the extremes leave the same case empty, and must go on agreeing.
    default:
        return {};
    }
}

Part lambert_conic_edge(const double* parm) {
    constexpr double inset = 2e-13;
    const double side = apex_side(parm);
    switch (cone_of(parm)) {
    case Cone::plane:
        return parallel_ring(conformal_conic_limit(parm), side);
    case Cone::cylinder:
        if (pe_is_half_pi(parm[PE_SLOT_STANDARD_PARALLEL_1]))
            return {};
        return box({inset - PE_PI, -degrees(89)}, {PE_PI - inset, degrees(89)});
    case Cone::general: {
        Points points;
        // The ring is the far parallel closed by a single point, because the pole next to the apex
        // shrinks to the apex itself.
        append_parallel(points, conformal_conic_limit(parm), side, inset);
        points.push_back({0, side * PE_HALF_PI});
        return ring(std::move(points));
    }
    default:
        return {};
    }
}

// None of the cases is flagged as the entire world, since the map stops at a limit. For the same
// reason the far pole is not mentioned, and the cylinder names neither pole.
std::optional<Description> describe_lambert_conic(const double* sph, const double* parm) {
    const double meridian = parm[PE_SLOT_CENTRAL_MERIDIAN], side = apex_side(parm);
    switch (cone_of(parm)) {
    case Cone::plane:
        return Description{meridian, poles_from(side, Pole::point_inside) | convex | upright};
    case Cone::cylinder:
        return Description{meridian, convex | upright};
    case Cone::general:
        return Description{meridian, poles_from(side, Pole::point_on_outline) | densify | upright |
                                         convex_if_narrow(conformal_constant(sph, parm))};
    default:
        return {};
    }
}

Points lambert_conic_extremes(const double* sph, double* parm) {
    switch (cone_of(parm)) {
    case Cone::plane:
        return compass_points(conformal_conic_limit(parm));
    case Cone::cylinder:
        // Two opposite corners are enough for the extent of an upright box.
        return {{-PE_PI, -degrees(89)}, {PE_PI, degrees(89)}};
    case Cone::general: {
        constexpr double step = degrees(0.25); // of the outline, whose nearest point is taken
        // For a constant of 0.7155 the quarter turn comes at 125.79°, and the nearest vertex is at
        // 125.75°. An extreme between two vertices would lie outside the outline.
        const double widest =
            std::round(widest_longitude(conformal_constant(sph, parm)) / step) * step;
        // Rounding can bring `widest` a hair above 180°, hence the minimum. In the south the first
        // latitude is the southern one; their order makes no difference to the set of points.
        return sector_extremes(std::min(widest, PE_PI), apex_side(parm) * PE_HALF_PI,
                               conformal_conic_limit(parm));
    }
    default:
        return {};
    }
}

// Ney's projection spreads the parallels of Lambert's to full circles.
bool is_ney_possible(const double* parm) {
    return cone_of(parm) == Cone::plane || cone_of(parm) == Cone::general;
}

Part pe_hzn_neys_horizon_gcs(const double*, const double* parm) {
    // Full circles leave no gap to cut out, so a general cone gets a cap here, where Lambert's
    // gets a belt.
    return is_ney_possible(parm) ? conformal_conic_cap(parm) : Part{};
}

Part pe_hzn_neys_horizon_pcs(const double* sph, double* parm) {
    if (!is_ney_possible(parm))
        return {};
    return project_centred(parallel_ring(conformal_conic_limit(parm), apex_side(parm)),
                           pe_prj_ney_vector, sph, parm);
}

std::optional<Description> describe_ney(const double*, const double* parm) {
    if (!is_ney_possible(parm))
        return {};
    // The outline is a closed circle whatever the cone constant, so it is convex without a test of
    // the width.
    return Description{parm[PE_SLOT_CENTRAL_MERIDIAN],
                       poles_from(apex_side(parm), Pole::point_inside) | convex | upright |
                           flag_if(cone_of(parm) == Cone::general, densify)};
}

Points ney_extremes(const double*, double* parm) {
    return is_ney_possible(parm) ? compass_points(conformal_conic_limit(parm)) : Points{};
}

// `parameters` takes what a projection has beyond the common four: the scale factor for the two
// conformal-limit entries, nothing for the other two.
template <int... parameters>
constexpr pe_dflts_func conic_defaults =
    defaults_with<parameters..., PE_PAR_CENTRAL_MERIDIAN, PE_PAR_LATITUDE_OF_ORIGIN,
                  PE_PAR_STANDARD_PARALLEL_1, PE_PAR_STANDARD_PARALLEL_2>;

} // namespace

// Stands outside the unnamed namespace and so has external linkage, unlike the other horizon
// functions here.
Part pe_hzn_lambert_conformal_conic_horizon_pcs(const double* sph, double* parm) {
    return project_centred(lambert_conic_edge(parm), pe_prj_lambert_conformal_conic_vector, sph,
                           parm);
}

// The constant passed to the description must be that of the same projection, as it decides the
// convex flag. `constinit` makes the build fail if an entry would need initialising at run time.
constinit const pe_hzn_vector_t pe_hzn_albers_vector =
    entry<pe_hzn_albers_horizon_gcs, pe_hzn_albers_horizon_pcs,
          describe_world_conic<albers_constant>>(43007, conic_defaults<>);

constinit const pe_hzn_vector_t pe_hzn_equidistant_conic_vector =
    entry<pe_hzn_equidistant_conic_horizon_gcs, pe_hzn_equidistant_conic_horizon_pcs,
          describe_world_conic<equidistant_constant>>(43027, conic_defaults<>,
                                                      extent_from<equidistant_conic_extremes>);

constinit const pe_hzn_vector_t pe_hzn_lambert_conformal_conic_vector =
    entry<pe_hzn_lambert_conformal_conic_horizon_gcs, pe_hzn_lambert_conformal_conic_horizon_pcs,
          describe_lambert_conic>(43020, conic_defaults<PE_PAR_SCALE_FACTOR>,
                                  extent_from<lambert_conic_extremes>);

constinit const pe_hzn_vector_t pe_hzn_ney_vector =
    entry<pe_hzn_neys_horizon_gcs, pe_hzn_neys_horizon_pcs, describe_ney>(
        43062, conic_defaults<PE_PAR_SCALE_FACTOR>, extent_from<ney_extremes>);

} // namespace Pe_horizons
