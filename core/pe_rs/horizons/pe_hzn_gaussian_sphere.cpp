// Krovak's and Laborde's projections, which go by way of a conformal sphere. Their horizons are
// circles on that sphere, brought back to the spheroid.

#include "core/pe_rs/geodesy/latitudes.h"
#include "core/pe_rs/horizons/builders.h"
#include "core/pe_rs/horizons/entries.h"

namespace Pe_horizons {
namespace {

// Gauss's conformal sphere, which fits the spheroid best at one latitude.
class Gaussian_sphere {
public:
    Gaussian_sphere(const double* sph, double latitude) : e2_(sph[1]), centre_(latitude) {
        // Comes before the return below, because geodetic_latitude needs the constants in every
        // case. For a sphere or a centre at a pole, stretch 1, shift 0 and the given latitude then
        // stay as they are.
        pe_chi_conformal_constants(&conformal_, PE_AUX_ALL, e2_);
        if (is_sphere(sph) || pe_is_half_pi(latitude))
            return;
        // Is 1 at a pole and largest at the equator, where it equals 1/sqrt(1 - e²), about 1.0034
        // for e² = 0.0067.
        stretch_ = std::sqrt(1 + e2_ * std::pow(std::cos(latitude), 4) / (1 - e2_));
        centre_ = std::asin(std::sin(latitude) / stretch_);
        // Makes the given latitude land on `centre_`: the isometric latitude on the sphere is the
        // stretch times that of the conformal latitude, plus this shift. geodetic_latitude solves
        // the same equation backwards.
        shift_ = isometric(centre_) -
                 stretch_ * isometric(pe_phi_to_chi_wconst(&conformal_, e2_, latitude));
    }

    // The factor of longitudes on the way to the sphere.
    double stretch() const { return stretch_; }
    // The latitude of best fit, on the sphere.
    double centre() const { return centre_; }

    double geodetic_latitude(double on_sphere) const {
        if (pe_is_half_pi(on_sphere))
            return std::copysign(PE_HALF_PI, on_sphere);
        const double chi = std::atan(std::sinh((isometric(on_sphere) - shift_) / stretch_));
        return pe_chi_to_phi_wconst(&conformal_, e2_, chi);
    }

private:
    static double isometric(double latitude) { return std::asinh(std::tan(latitude)); }

    double e2_, centre_, stretch_ = 1, shift_ = 0;
    pe_conformal_consts_t conformal_;
};

// The turn from -π to π of a circle's ring that runs along a pole, without the pole; the cuts are
// interpolated. The ring runs west around the north pole, east around the south pole.
Points middle_turn(const Points& band) {
    // Expects a ring that starts at a pole corner, follows the circle and ends with two pole
    // corners; the loop bounds leave out those three. Fewer than two points on the circle give an
    // empty turn.
    const double east = band.front().y > 0 ? -1 : 1;
    Points turn;
    for (std::size_t i = 1; i + 3 < band.size(); ++i) {
        const Point from = band[i], to = band[i + 1];
        const auto at = [=](double x) {
            return Point{x, from.y + (to.y - from.y) * (x - from.x) / (to.x - from.x)};
        };
        // After this test, `at` is called only for a step that crosses ±π, so its divisor is not
        // zero. In the north, a step from 3.2 to 3.1 opens the turn with an interpolated point at
        // π.
        if (east * to.x <= -PE_PI || east * from.x >= PE_PI)
            continue;
        if (turn.empty())
            turn.push_back(east * from.x < -PE_PI ? at(-east * PE_PI) : from);
        turn.push_back(east * to.x > PE_PI ? at(east * PE_PI) : to);
    }
    return turn;
}

// Cuts such a ring down to that turn.
void keep_middle_turn(Part& band) {
    const double pole = band.points.front().y;
    Points points = middle_turn(band.points);
    // Puts back the three pole corners that middle_turn left out, now at the ends of the turn. An
    // empty turn leaves the part empty.
    if (!points.empty()) {
        const Point start{points.front().x, pole}, end{points.back().x, pole};
        points.insert(points.begin(), start);
        points.insert(points.end(), {end, start});
    }
    band.points = std::move(points);
}

// Has to be asked before `replicate` is changed, since a ring without copies is the sign it looks
// for.
bool runs_along_pole(const Part& circle) {
    return circle.kind == PE_HORIZON_RING && circle.replicate == PE_REPLICATE_NONE &&
           !circle.points.empty();
}

// The angle from the cone's axis at which Lambert's conic ends.
double krovak_radius(const double* parm) {
    // Falls evenly from 179° at a parallel of 0 to 135° at 90°; a parallel of 78.5° gives about
    // 140.6°.
    const double parallel = std::abs(parm[PE_SLOT_PSEUDO_STANDARD_PARALLEL_1]);
    return degrees(179) - parallel + degrees(46) * parallel / PE_HALF_PI;
}

// What lies beyond that angle.
Part krovak_far_side(const double* sph, const double* parm, const Gaussian_sphere& sphere) {
    const double tilt = pe_delta(parm[PE_SLOT_AZIMUTH]), radius = krovak_radius(parm);
    const double meridian = pe_delta(parm[PE_SLOT_LONGITUDE_OF_CENTER]);
    // The longitude is relative to the central meridian; a negative tilt carries the axis across
    // the pole to the opposite one.
    const Point axis{tilt >= 0 ? 0 : PE_PI, pe_sign(parm[PE_SLOT_PSEUDO_STANDARD_PARALLEL_1]) *
                                                (PE_HALF_PI - std::abs(tilt))};
    // Around a pole the limit is a parallel: 140.6° from the north pole is -50.6° on the sphere,
    // and the hole is everything south of it. It is two turns wide and so has no copies.
    if (pe_is_half_pi(axis.y)) {
        const double edge = sphere.geodetic_latitude(pe_sign(axis.y) * (PE_HALF_PI - radius));
        return hole(axis.y > 0 ? rectangle({-PE_TWO_PI, -PE_HALF_PI}, {PE_TWO_PI, edge})
                               : rectangle({-PE_TWO_PI, edge}, {PE_TWO_PI, PE_HALF_PI}),
                    PE_REPLICATE_NONE);
    }
    if (is_sphere(sph))
        return pe_horizon_gcs_circle_setup(sph[0], 0, meridian + axis.x, axis.y, radius, 0.25);

    // Set up without the meridian, which is added after the division, because the stretch applies
    // to longitudes counted from the central meridian.
    Part part = pe_horizon_gcs_circle_setup(sph[0], 0, axis.x, axis.y, radius, 0.25);
    const bool is_band = runs_along_pole(part);
    // For a tilt of 0 or more the far side is centred at 180° plus the meridian. An eastern
    // meridian would put that past 180°, so it goes back one turn: a meridian of 20° gives -160°.
    const double shift = meridian - (!is_band && tilt >= 0 && meridian > 0 ? PE_TWO_PI : 0);
    for (Point& point : part.points) {
        const double rest = pe_delta(point.x); // whole turns are not stretched
        point = {rest / sphere.stretch() + (point.x - rest) + shift,
                 sphere.geodetic_latitude(point.y)};
    }
    // Cut after the shift, so the band runs from -180° to 180° in final longitudes and, being one
    // turn, gets copies on both sides.
    if (is_band)
        keep_middle_turn(part);
    part.replicate =
        is_band ? PE_REPLICATE_BOTH : copies_around(PE_PI - axis.x + shift, PE_HALF_PI);
    return part;
}

Part meridian_strip(double longitude, double half_width, double south, double north) {
    return hole(rectangle({longitude - half_width, south}, {longitude + half_width, north}),
                copies_around(longitude, half_width));
}

// The pole on the side that needs a strip along it: 1 north, -1 south, or 0.
double krovak_pole_strip(const double* parm, const Gaussian_sphere& sphere) {
    // The poles lie |tilt| and 180° - |tilt| from the axis, and a strip is needed only within the
    // radius. With a parallel of 78.5° and its radius of 140.6°, a tilt of 30° gives 1, -30° gives
    // 0 because 150° is too far, and -45° gives -1.
    const double tilt = pe_delta(parm[PE_SLOT_AZIMUTH]), radius = krovak_radius(parm);
    const double parallel = parm[PE_SLOT_PSEUDO_STANDARD_PARALLEL_1];
    if (pe_is_tiny(tilt))
        return 0;
    if (pe_is_half_pi(parallel))
        return sphere.stretch() != 1 && radius >= std::abs(tilt) ? pe_sign(parallel) : 0;
    return (tilt > 0 ? radius >= tilt : -tilt >= PE_PI - radius) ? pe_sign(parallel * tilt) : 0;
}

// The far side comes first, then strips along the back meridian, from the axis to the pole on
// `side`, and along a pole. Without tilt `side` is -1 for either sign of the parallel, which does
// no harm: the back strip then runs from pole to pole and the axis strip is left out.
Parts pe_hzn_krovak_horizon_gcs(const double* sph, const double* parm) {
    const double tilt = pe_delta(parm[PE_SLOT_AZIMUTH]);
    const double meridian = pe_delta(parm[PE_SLOT_LONGITUDE_OF_CENTER]);
    const bool is_polar = pe_is_half_pi(parm[PE_SLOT_LATITUDE_OF_CENTER]);
    const Gaussian_sphere sphere(sph, parm[PE_SLOT_LATITUDE_OF_CENTER]);
    // The cone is cut from its axis over the pole on this side.
    const double side = parm[PE_SLOT_PSEUDO_STANDARD_PARALLEL_1] * tilt > 0 ? 1 : -1;
    const double axis = sphere.geodetic_latitude(side * (PE_HALF_PI - std::abs(tilt)));
    const double opposite = sphere.geodetic_latitude(side * (std::abs(tilt) - PE_HALF_PI));
    const auto towards_pole = [=](double longitude, double half_width, double from) {
        return side > 0 ? meridian_strip(longitude, half_width, from, PE_HALF_PI)
                        : meridian_strip(longitude, half_width, -PE_HALF_PI, from);
    };

    Parts parts{krovak_far_side(sph, parm, sphere)};
    if (!(pe_is_pi(tilt) && is_polar)) { // the back, where the sphere overlaps itself
        // On a spheroid, 180° on the sphere is already reached at 180°/stretch, and the strip
        // covers what remains on both sides of the back meridian: about 0.0031 rad each way for a
        // stretch of 1.001.
        const double overlap = is_sphere(sph) ? margin : PE_PI - PE_PI / sphere.stretch() + 2e-6;
        parts.push_back(
            towards_pole(pe_delta(meridian + PE_PI), overlap,
                         is_polar && !pe_is_tiny(tilt) ? opposite : -side * PE_HALF_PI));
    }
    if (!pe_is_tiny(tilt))
        parts.push_back(towards_pole(meridian, margin, axis));
    if (const double pole = krovak_pole_strip(parm, sphere); pole != 0)
        parts.push_back(hole(rectangle({-pole * PE_TWO_PI, pole * (PE_HALF_PI - 2e-5)},
                                       {pole * PE_TWO_PI, pole * PE_HALF_PI}),
                             PE_REPLICATE_NONE));
    return parts;
}

Part pe_hzn_krovak_horizon_pcs(const double* sph, const double* parm) {
    const double parallel = parm[PE_SLOT_PSEUDO_STANDARD_PARALLEL_1];
    const double sine = std::sin(parm[PE_SLOT_LATITUDE_OF_CENTER]);
    // The radius is the geometric mean of the spheroid's two radii of curvature at the centre
    // latitude; the 0 makes it a true sphere.
    const double sphere[2] = {sph[0] * std::sqrt(1 - sph[1]) / (1 - sph[1] * sine * sine), 0};
    // The slots not set below stay 0, so the conic is built without offsets, and its origin at the
    // pole puts the cone's apex there.
    double conic[PE_PARM_MAX] = {};
    conic[PE_SLOT_STANDARD_PARALLEL_1] = conic[PE_SLOT_STANDARD_PARALLEL_2] = parallel;
    conic[PE_SLOT_SCALE_FACTOR] = parm[PE_SLOT_SCALE_FACTOR];
    conic[PE_SLOT_LATITUDE_OF_ORIGIN] = pe_sign(parallel) * PE_HALF_PI;
    if (cone_of(conic) == Cone::cylinder)
        return {};

    Part part = pe_hzn_lambert_conformal_conic_horizon_pcs(sphere, conic);
    const double x_scale = parm[PE_SLOT_X_SCALE], y_scale = parm[PE_SLOT_Y_SCALE];
    const double rotation = parm[PE_SLOT_XY_PLANE_ROTATION];
    const double cos = std::cos(rotation), sin = std::sin(rotation);
    // Scales first and rotates afterwards. With scales -1 and 1 and a rotation of 90° the steps
    // cancel out, apart from rounding, and the conic keeps its position; describe_krovak calls
    // that case upright.
    for (Point& point : part.points) {
        const double south = -point.y * x_scale, west = -point.x * y_scale;
        point = {south * cos - west * sin, south * sin + west * cos};
    }
    if (x_scale * y_scale > 0) // south and west are a mirror image
        std::ranges::reverse(part.points);
    return part;
}

bool is_krovak_convex(const double* sph, const double* parm) {
    const double tilt = parm[PE_SLOT_AZIMUTH], parallel = parm[PE_SLOT_PSEUDO_STANDARD_PARALLEL_1];
    // The unrolled cone spans 360° times this sine, and a sector is convex up to 180°, which
    // allows parallels up to 30°.
    const bool is_narrow = std::abs(std::sin(parallel)) <= 0.5;
    if (!is_sphere(sph) && !pe_is_half_pi(parm[PE_SLOT_LATITUDE_OF_CENTER]))
        return is_narrow && pe_is_tiny(tilt);
    // With a negative tilt the circle must stay short of the far pole: a parallel of 30° has a
    // radius of 164.3°, so a tilt of -10° passes and -20° does not.
    return pe_is_half_pi(parallel) ||
           (is_narrow && (tilt >= -PE_EPS || krovak_radius(parm) - tilt < PE_PI));
}

std::uint32_t krovak_poles(const double* parm) {
    const double tilt = parm[PE_SLOT_AZIMUTH], parallel = parm[PE_SLOT_PSEUDO_STANDARD_PARALLEL_1];
    const bool is_plane = pe_is_half_pi(parallel);
    if (pe_is_tiny(tilt))
        return poles_from(parallel, is_plane ? Pole::point_inside : Pole::point_on_outline);

    const double radius = krovak_radius(parm), near = std::abs(tilt), far = PE_PI - near;
    const auto cut = [=](double distance) {
        return distance <= radius ? Pole::point_on_outline : Pole::outside;
    };
    if (!pe_is_half_pi(parm[PE_SLOT_LATITUDE_OF_CENTER]))
        return poles_from(parallel, tilt > 0 ? Pole::outside : cut(near), cut(far));

    const auto whole = [=](double distance) {
        return pe_eq(distance, radius) ? Pole::point_on_outline
               : distance < radius     ? Pole::point_inside
                                       : Pole::outside;
    };
    // On a cone at most one pole can be inside: with a radius of 140.6°, a tilt of -30° has the
    // near pole inside, and a tilt of 45° the far one, 135° away.
    return poles_from(parallel, is_plane || tilt < 0 ? whole(near) : Pole::outside,
                      is_plane || tilt > 0 ? whole(far) : Pole::outside);
}

std::optional<Description> describe_krovak(const double* sph, const double* parm) {
    // A parallel of 0 would turn the cone into a cylinder, so there is nothing to describe.
    if (pe_is_tiny(parm[PE_SLOT_PSEUDO_STANDARD_PARALLEL_1]))
        return {};
    const bool is_upright = pe_eq(parm[PE_SLOT_X_SCALE], -1) && pe_eq(parm[PE_SLOT_Y_SCALE], 1) &&
                            pe_eq(parm[PE_SLOT_XY_PLANE_ROTATION], PE_HALF_PI) &&
                            pe_is_tiny(parm[PE_SLOT_AZIMUTH]);
    return Description{parm[PE_SLOT_LONGITUDE_OF_CENTER],
                       krovak_poles(parm) | flag_if(is_krovak_convex(sph, parm), convex) |
                           flag_if(is_upright, upright)};
}

constexpr double laborde_radius = PE_PI / 3;

void to_spheroid(Part& part, const Gaussian_sphere& sphere, double meridian) {
    for (Point& point : part.points)
        point = {point.x / sphere.stretch() + meridian, sphere.geodetic_latitude(point.y)};
}

Part pe_hzn_laborde_horizon_gcs(const double* sph, const double* parm) {
    const double meridian = pe_delta(parm[PE_SLOT_LONGITUDE_OF_CENTER]);
    const double latitude = parm[PE_SLOT_LATITUDE_OF_CENTER];
    if (is_sphere(sph))
        return pe_horizon_gcs_circle_setup(sph[0], 0, meridian, latitude, laborde_radius, 0.25);

    const Gaussian_sphere sphere(sph, latitude);
    Part part = pe_horizon_gcs_circle_setup(sph[0], 0, 0, sphere.centre(), laborde_radius, 0.25);
    // Unlike Krovak's band, this one is cut before the stretch is taken out. It ends up
    // 360°/stretch wide around the meridian, and the copies are chosen for that half width.
    if (runs_along_pole(part)) {
        keep_middle_turn(part);
        part.replicate = copies_around(meridian, PE_PI / sphere.stretch());
    } else if (part.kind == PE_HORIZON_RING) {
        part.replicate = copies_around(meridian, PE_HALF_PI);
    }
    to_spheroid(part, sphere, part.kind == PE_HORIZON_RING ? meridian : 0);
    return part;
}

Part pe_hzn_laborde_horizon_pcs(const double* sph, const double* parm) {
    const Gaussian_sphere sphere(sph, parm[PE_SLOT_LATITUDE_OF_CENTER]);
    Part part = pe_horizon_pcs_circle_setup(sph[0], 0, 0, sphere.centre(), laborde_radius, 0.25);
    to_spheroid(part, sphere, parm[PE_SLOT_LONGITUDE_OF_CENTER]);
    return project(std::move(part), pe_prj_laborde_vector, sph, parm);
}

Description describe_laborde(const double*, const double* parm) {
    const double latitude = parm[PE_SLOT_LATITUDE_OF_CENTER], azimuth = parm[PE_SLOT_AZIMUTH];
    // At a latitude of 30° the nearer pole is 60° away, just the circle's radius, so closer to the
    // equator neither pole is flagged.
    return {parm[PE_SLOT_LONGITUDE_OF_CENTER],
            flag_if(std::abs(latitude) >= degrees(30), poles_from(latitude, Pole::point_inside)) |
                flag_if(pe_is_tiny(azimuth) || pe_is_pi(azimuth), upright)};
}

} // namespace

constinit const pe_hzn_vector_t pe_hzn_krovak_vector =
    entry<pe_hzn_krovak_horizon_gcs, pe_hzn_krovak_horizon_pcs, describe_krovak>(
        43039,
        defaults_with<PE_PAR_SCALE_FACTOR, PE_PAR_LONGITUDE_OF_CENTER, PE_PAR_LATITUDE_OF_CENTER,
                      PE_PAR_PSEUDO_STANDARD_PARALLEL_1, PE_PAR_AZIMUTH, PE_PAR_X_SCALE,
                      PE_PAR_Y_SCALE, PE_PAR_XY_PLANE_ROTATION>);

constinit const pe_hzn_vector_t pe_hzn_laborde_vector =
    entry<pe_hzn_laborde_horizon_gcs, pe_hzn_laborde_horizon_pcs, describe_laborde>(
        43063, defaults_with<PE_PAR_SCALE_FACTOR, PE_PAR_LONGITUDE_OF_CENTER,
                             PE_PAR_LATITUDE_OF_CENTER, PE_PAR_AZIMUTH>);

} // namespace Pe_horizons
