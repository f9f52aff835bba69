// Azimuthal projections, which hold within a cap around their centre.

#include "core/pe_rs/geodesy/latitudes.h"
#include "core/pe_rs/geodesy/radii.h"
#include "core/pe_rs/horizons/builders.h"
#include "core/pe_rs/horizons/entries.h"

namespace Pe_horizons {
namespace {

// The angle from the centre, at `latitude`, to the edge of the cap.
using Cap_radius = double (*)(const double* sph, const double* parm, double latitude);

// Near the antipode the geodesics of a spheroid cross each other.
double equidistant_radius(const double* sph, const double*, double latitude) {
    // The flattening follows from the squared eccentricity in `sph[1]`. At a pole, or on a sphere,
    // the radius is 179.75°. On the equator a flattening of 1/300 takes off another 0.6° and
    // leaves 179.15°.
    const double flattening = 1 - std::sqrt(1 - sph[1]);
    return PE_PI * (1 - flattening * std::cos(latitude)) - degrees(0.25);
}

// On a sphere the geodesics meet only at the antipode itself, so the cap may come within 0.0001°
// of it.
double equidistant_auxs_radius(const double*, const double*, double) {
    return degrees(179.9999);
}

// The projection spreads the antipode over a whole circle, so the cap ends 0.25° before it.
double equal_area_radius(const double*, const double*, double) {
    return degrees(179.75);
}

double stereographic_radius(const double*, const double* parm, double) {
    return conformal_cap_radius(parm[PE_SLOT_SCALE_FACTOR]);
}

// Distances on the map grow with the tangent of the angle and have no limit towards 90°. At 75°
// they are 3.73 radii.
double gnomonic_radius(const double*, const double*, double) {
    return degrees(75);
}

// A circle that would graze a pole stops short of it.
double orthographic_radius(const double*, const double*, double latitude) {
    // With the centre at 0.3° the near pole is 89.7° away, and the radius becomes 89.7° less 6e-5
    // radians, just short of it. From 0.5° on the cap runs well past that pole and needs no such
    // reduction.
    return PE_HALF_PI - (std::abs(latitude) < degrees(0.5) ? std::abs(latitude) : 0) - 6e-5;
}

// Serves the projected outline, which makes no allowance for a nearby pole and so goes closer to
// the full 90°.
double orthographic_limb(const double*, const double*, double) {
    return PE_HALF_PI - 2e-5;
}

// The viewpoint's distance from the spheroid's centre.
double viewpoint_distance(const double* sph, double latitude, double height) {
    // The two arguments below are the distances from the polar axis and from the plane of the
    // equator. On the equator the result is the semimajor axis plus the height.
    const double normal = pe_n(sph[0], sph[1], latitude);
    return std::hypot((normal + height) * std::cos(latitude),
                      (normal * (1 - sph[1]) + height) * std::sin(latitude));
}

// NaN without a viewpoint above the ground.
double perspective_radius(const double* sph, const double* parm, double latitude) {
    const double height = parm[PE_SLOT_HEIGHT];
    // Written as a negation so that a NaN height is caught too. `azimuthal_circle` turns the NaN
    // result into an empty part, and `describe_cap` leaves out the pole flags.
    if (!(height > PE_EPS))
        return PE_NAN;
    // The ground is visible up to the angle whose cosine is radius over distance. Seen from one
    // radius above a sphere, the cosine is 0.5 and the cap 60°. The deduction is then 1e-5
    // radians, and it vanishes as the viewpoint nears the ground.
    const double cosine = sph[0] / viewpoint_distance(sph, latitude, height);
    return std::acos(cosine) - 2e-5 * (1 - cosine);
}

// Where the cap is round in authalic latitudes, the circle is built in those and converted back
// afterwards. With `by_sphere_type` the auxiliary sphere parameter decides this at run time.
enum class Latitudes { geodetic, authalic, by_sphere_type };

// What the shared builders need to know about one projection. The constants of this type are
// passed as template arguments by reference, so each projection gets plain functions that fit a
// registry entry.
struct Azimuthal {
    const pe_prj_vector_t* projection;
    int longitude_slot, latitude_slot;
    Cap_radius radius;
    double step;                               // degrees between the points of the circle
    Latitudes latitudes = Latitudes::geodetic; // in which the cap is round
    bool reaches_antipode = false;
    // The default copies `radius`, which works because that field is declared, and therefore
    // initialised, earlier.
    Cap_radius outline_radius = radius;

    // False on a sphere for every choice, since authalic and geodetic latitudes are the same there
    // and need no conversion.
    bool is_authalic(const double* sph, const double* parm) const {
        return latitudes == Latitudes::by_sphere_type
                   ? uses_authalic_latitudes(sph, parm)
                   : latitudes == Latitudes::authalic && !is_sphere(sph);
    }
    // Around a pole, a cap that almost reaches the antipode ends at a parallel next to the other
    // pole, so a simpler shape replaces the general circle.
    bool spans_both_poles(double latitude) const {
        return reaches_antipode && PE_HALF_PI - std::abs(latitude) < margin;
    }
};

// The geographic and the projected circle setup have the same signature, so the caller chooses
// between them here. Both then share the latitude conversions and the radius check.
template <class Circle>
Part azimuthal_circle(Circle circle, const Azimuthal& member, Cap_radius radius_of,
                      const double* sph, const double* parm) {
    const bool authalic = member.is_authalic(sph, parm);
    const double geodetic = parm[member.latitude_slot];
    const double latitude = authalic ? pe_phi_to_beta(sph[1], geodetic) : geodetic;
    const double radius = radius_of(sph, parm, latitude);
    // The negation rejects NaN as well as zero and negative radii.
    if (!(radius > 0))
        return {};

    // The 0 stands for the squared eccentricity: the circle is drawn on a sphere, in whichever
    // latitudes were chosen above.
    Part part = circle(sph[0], 0, parm[member.longitude_slot], latitude, radius, member.step);
    if (authalic) {
        // The circle is still in authalic latitudes, while a horizon is given in geodetic ones.
        // One set of constants serves all of its points.
        pe_authalic_consts_t constants;
        pe_beta_authalic_constants(&constants, PE_AUX_INVERSE, sph[1]);
        for (Point& point : part.points)
            point.y = pe_beta_to_phi_wconst(&constants, sph[1], point.y);
    }
    return part;
}

template <const Azimuthal& member>
Part azimuthal_cap(const double* sph, const double* parm) {
    const double latitude = parm[member.latitude_slot];
    // The latitude is passed on for its sign, which picks the pole. The cap stops `margin` short
    // of the opposite one.
    if (member.spans_both_poles(latitude))
        return polar_cap(latitude, PE_PI - margin);
    return azimuthal_circle(pe_horizon_gcs_circle_setup, member, member.radius, sph, parm);
}

Part azimuthal_outline(const Azimuthal& member, const double* sph, double* parm) {
    double& latitude = parm[member.latitude_slot];
    // Swaps the spheroid for a sphere and the centre for its authalic latitude, then starts again.
    // The sphere makes `is_authalic` false, so this happens once. `latitude` refers into `parm`,
    // so the projection sees the converted centre as well.
    if (member.latitudes == Latitudes::by_sphere_type && member.is_authalic(sph, parm)) {
        const double sphere[2] = {pe_auth_r(sph[0], sph[1]), 0};
        latitude = pe_phi_to_beta(sph[1], latitude);
        return azimuthal_outline(member, sphere, parm);
    }
    // For a centre at the north pole the side is 1, and the parallel lies `margin` north of the
    // south pole.
    const double side = pe_sign(latitude);
    return project(member.spans_both_poles(latitude)
                       ? parallel_ring(side * (margin - PE_HALF_PI), side)
                       : azimuthal_circle(pe_horizon_pcs_circle_setup, member,
                                          member.outline_radius, sph, parm),
                   *member.projection, sph, parm);
}

template <const Azimuthal& member>
Part azimuthal_outline_of(const double* sph, double* parm) {
    return azimuthal_outline(member, sph, parm);
}

// How a pole lies that is in the cap once `latitude` exceeds `threshold`.
Pole pole_beyond(double threshold, double latitude) {
    // The threshold is 90° less the cap's radius: a radius of 75° gives 15°, so a centre at 40°
    // has the pole inside. This test comes first, so a threshold even slightly above the latitude
    // means outside, although `pe_eq` might call the two equal.
    if (threshold > latitude)
        return Pole::outside;
    return pe_eq(threshold, latitude) ? Pole::point_on_outline : Pole::point_inside;
}

std::uint32_t poles_of_cap(double radius, double latitude) {
    const double height = std::abs(latitude), excess = radius - PE_HALF_PI;
    // From the equator both poles are 90° away, so a cap of 90° touches both. The next branch
    // would report only one of them.
    if (pe_eq(radius, PE_HALF_PI) && pe_is_tiny(latitude))
        return poles(Pole::point_on_outline);
    // A cap of up to 90° can hold only the nearer pole, and does so if the centre's latitude makes
    // up for what the radius lacks.
    if (excess <= 0)
        return poles_from(latitude, pole_beyond(-excess, height));
    // The far pole is 90° plus the centre's latitude away. With a radius of 100° the excess is
    // 10°: a centre at 5° has both poles inside, one at 40° only the near pole.
    const Pole far = pe_eq(excess, height) ? Pole::point_on_outline
                     : excess > height     ? Pole::point_inside
                                           : Pole::outside;
    return poles_from(latitude, Pole::point_inside, far);
}

template <const Azimuthal& member>
Description describe_cap(const double* sph, const double* parm) {
    const double latitude = parm[member.latitude_slot];
    // Subtracting the centre's distance from the pole leaves the excess in `poles_of_cap` exactly
    // `margin` below the latitude, so the far pole does not count as inside, in line with
    // `azimuthal_cap`.
    const double radius = member.spans_both_poles(latitude)
                              ? PE_PI - margin - std::abs(PE_HALF_PI - std::abs(latitude))
                              : member.radius(sph, parm, latitude);
    return {parm[member.longitude_slot],
            flag_if(radius > 0, poles_of_cap(radius, latitude)) | convex | upright |
                flag_if(member.reaches_antipode && radius > degrees(179), entire_world)};
}

// Uses the same 2e-5 that `orthographic_limb` leaves off 90°: closer to the equator than that,
// neither pole is in the cap. `nextafter` lowers the threshold by one representable step, so a
// latitude that rounding left just below it still counts.
Description describe_hemisphere(const double*, const double* parm) {
    const double latitude = parm[PE_SLOT_LATITUDE_OF_CENTER];
    return {parm[PE_SLOT_LONGITUDE_OF_CENTER],
            poles_from(latitude, pole_beyond(std::nextafter(2e-5, 0), std::abs(latitude))) |
                convex | upright};
}

// Around a pole the azimuth says which meridian is vertical.
Description describe_local(const double* sph, const double* parm) {
    Description description = describe_hemisphere(sph, parm);
    const double latitude = parm[PE_SLOT_LATITUDE_OF_CENTER];
    const double azimuth = pe_delta(parm[PE_SLOT_AZIMUTH]);
    // At a pole an azimuth of 30° gives the meridian 150° in the north and 30° in the south.
    // Elsewhere the central meridian stays vertical only if the map is turned by 0° or 180°.
    if (pe_is_half_pi(latitude))
        description.central_meridian = latitude < 0 ? azimuth : pe_delta(PE_PI - azimuth);
    else if (!pe_is_tiny(azimuth) && !pe_is_pi(azimuth))
        description.flags &= ~upright;
    return description;
}

// The antipode lies half a circumference from the centre in every direction, so two corners of the
// square around that disc give the extent.
Points equidistant_auxs_extremes(const double* sph, double* parm) {
    const double radius = PE_PI * auxiliary_radius(sph, parm);
    return {{-radius, -radius}, {radius, radius}};
}

// The distance from the centre is twice the radius times the sine of half the angle, which comes
// to two radii at the antipode.
Points equal_area_auxs_extremes(const double* sph, double* parm) {
    const double radius = 2 * auxiliary_radius(sph, parm);
    return {{-radius, -radius}, {radius, radius}};
}

Points equal_area_extremes(const double* sph, double* parm) {
    const double latitude = parm[PE_SLOT_LATITUDE_OF_ORIGIN];
    // Around a pole the edge of the cap is a parallel, and its four compass points are the
    // farthest.
    if (PE_HALF_PI - std::abs(latitude) < margin)
        return compass_points(pe_sign(latitude) * (margin - PE_HALF_PI));
    Points points;
    // Directions from the centre are kept, so these four azimuths lead to the points where the
    // edge meets the axes of the map. The walk runs in authalic latitudes, in which the cap is
    // round, and its ends are converted back.
    for (const double azimuth : {0.0, PE_HALF_PI, PE_PI, -PE_HALF_PI}) {
        const Point point =
            Sphere{1}.travel({0, pe_phi_to_beta(sph[1], latitude)}, degrees(179.75), azimuth);
        points.push_back({point.x, pe_beta_to_phi(sph[1], point.y)});
    }
    return points;
}

// Moves the centre to (0, 0), where the cap is as large as anywhere, and meets its edge on the
// axes.
template <const Azimuthal& member>
Points equatorial_extremes(const double* sph, double* parm) {
    // This also moves the centre for the projection that `extent_of_points` runs next, because it
    // uses the same array.
    parm[member.longitude_slot] = parm[member.latitude_slot] = 0;
    const double radius = member.radius(sph, parm, 0);
    // Going north from (0, 0) by more than 90° leads over the pole and down the 180th meridian: a
    // radius of 120° ends at longitude 180° and latitude 60°.
    const bool passes_pole = radius > PE_HALF_PI;
    const double x = passes_pole ? PE_PI : 0, reach = passes_pole ? PE_PI - radius : radius;
    const double y = member.is_authalic(sph, parm) ? pe_beta_to_phi(sph[1], reach) : reach;
    return {{-radius, 0}, {x, y}, {radius, 0}, {x, -y}};
}

// Takes the full 90° without the small deductions of the horizons, so the extent covers the whole
// disc.
Points orthographic_extremes(const double*, double* parm) {
    parm[PE_SLOT_LONGITUDE_OF_CENTER] = parm[PE_SLOT_LATITUDE_OF_CENTER] = 0;
    return {{-PE_HALF_PI, 0}, {0, PE_HALF_PI}, {PE_HALF_PI, 0}, {0, -PE_HALF_PI}};
}

constexpr Azimuthal around_origin(const pe_prj_vector_t& projection, Cap_radius radius,
                                  Latitudes latitudes, bool reaches_antipode) {
    return {&projection, PE_SLOT_CENTRAL_MERIDIAN, PE_SLOT_LATITUDE_OF_ORIGIN, radius, 0.25,
            latitudes,   reaches_antipode};
}

// These caps stay below 90°, which is why `reaches_antipode` is false. The outline radius is
// passed separately, since it may differ from that of the geographic cap.
constexpr Azimuthal around_centre(const pe_prj_vector_t& projection, Cap_radius radius,
                                  Cap_radius outline_radius, double step, Latitudes latitudes) {
    return {&projection,
            PE_SLOT_LONGITUDE_OF_CENTER,
            PE_SLOT_LATITUDE_OF_CENTER,
            radius,
            step,
            latitudes,
            false,
            outline_radius};
}

namespace Azimuthals {
using enum Latitudes;
constexpr Azimuthal equidistant =
    around_origin(pe_prj_azimuthal_equidistant_vector, equidistant_radius, geodetic, true);
constexpr Azimuthal equidistant_auxs = around_origin(pe_prj_azimuthal_equidistant_auxs_vector,
                                                     equidistant_auxs_radius, by_sphere_type, true);
constexpr Azimuthal equal_area =
    around_origin(pe_prj_lambert_azimuthal_eqarea_vector, equal_area_radius, authalic, true);
constexpr Azimuthal equal_area_auxs = around_origin(pe_prj_lambert_azimuthal_eqarea_auxs_vector,
                                                    equal_area_radius, by_sphere_type, true);
constexpr Azimuthal stereographic =
    around_origin(pe_prj_stereographic_vector, stereographic_radius, geodetic, false);
constexpr Azimuthal stereographic_auxs =
    around_origin(pe_prj_stereographic_auxs_vector, stereographic_radius, by_sphere_type, false);
constexpr Azimuthal double_stereographic =
    around_origin(pe_prj_double_stereographic_vector, stereographic_radius, geodetic, false);
constexpr Azimuthal gnomonic =
    around_centre(pe_prj_gnomonic_vector, gnomonic_radius, gnomonic_radius, 0.25, geodetic);
constexpr Azimuthal gnomonic_auxs = around_centre(pe_prj_gnomonic_auxs_vector, gnomonic_radius,
                                                  gnomonic_radius, 0.25, by_sphere_type);
constexpr Azimuthal orthographic = around_centre(pe_prj_orthographic_vector, orthographic_radius,
                                                 orthographic_limb, 0.1, geodetic);
constexpr Azimuthal orthographic_auxs = around_centre(
    pe_prj_orthographic_auxs_vector, orthographic_radius, orthographic_radius, 0.1, by_sphere_type);
constexpr Azimuthal perspective =
    around_centre(pe_prj_vertical_near_side_perspective_vector, perspective_radius,
                  perspective_radius, 0.1, geodetic);
constexpr Azimuthal local =
    around_centre(pe_prj_local_vector, orthographic_radius, orthographic_limb, 0.1, geodetic);
} // namespace Azimuthals

// Binds one member into the functions of a registry entry. Parameters beyond the false origin and
// the centre are listed at the end, so that they get defaults as well.
template <const Azimuthal& member, auto describe, int... parameters>
constexpr pe_hzn_vector_t origin_entry(int code, pe_pcsminmax_func extent = nullptr) {
    return entry<azimuthal_cap<member>, azimuthal_outline_of<member>, describe>(
        code, defaults_with<PE_PAR_CENTRAL_MERIDIAN, PE_PAR_LATITUDE_OF_ORIGIN, parameters...>,
        extent);
}

template <const Azimuthal& member, auto describe, int... parameters>
constexpr pe_hzn_vector_t centre_entry(int code, pe_pcsminmax_func extent = nullptr) {
    return entry<azimuthal_cap<member>, azimuthal_outline_of<member>, describe>(
        code, defaults_with<PE_PAR_LONGITUDE_OF_CENTER, PE_PAR_LATITUDE_OF_CENTER, parameters...>,
        extent);
}

// The auxiliary-sphere and double stereographic entries share these descriptions, which read the
// centre from the same slots.
constexpr auto describe_equidistant = describe_cap<Azimuthals::equidistant>;
constexpr auto describe_equal_area = describe_cap<Azimuthals::equal_area>;
constexpr auto describe_stereographic = describe_cap<Azimuthals::stereographic>;

} // namespace

// Gives no extent function, so that field of the entry is null.
constinit const pe_hzn_vector_t pe_hzn_azimuthal_equidistant_vector =
    origin_entry<Azimuthals::equidistant, describe_equidistant>(43032);
// The extreme points are already in metres, so `Plane::projected` has to go with them. Under the
// default plane they would be projected again as if they were radians.
constinit const pe_hzn_vector_t pe_hzn_azimuthal_equidistant_auxs_vector =
    origin_entry<Azimuthals::equidistant_auxs, describe_equidistant, PE_PAR_AUXILIARY_SPHERE_TYPE>(
        43132, extent_from<equidistant_auxs_extremes, Plane::projected>);
constinit const pe_hzn_vector_t pe_hzn_lambert_azimuthal_eqarea_vector =
    origin_entry<Azimuthals::equal_area, describe_equal_area>(43033,
                                                              extent_from<equal_area_extremes>);
constinit const pe_hzn_vector_t pe_hzn_lambert_azimuthal_eqarea_auxs_vector =
    origin_entry<Azimuthals::equal_area_auxs, describe_equal_area, PE_PAR_AUXILIARY_SPHERE_TYPE>(
        43133, extent_from<equal_area_auxs_extremes, Plane::projected>);
constinit const pe_hzn_vector_t pe_hzn_stereographic_vector =
    origin_entry<Azimuthals::stereographic, describe_stereographic, PE_PAR_SCALE_FACTOR>(43026);
constinit const pe_hzn_vector_t pe_hzn_stereographic_auxs_vector =
    origin_entry<Azimuthals::stereographic_auxs, describe_stereographic, PE_PAR_SCALE_FACTOR,
                 PE_PAR_AUXILIARY_SPHERE_TYPE>(
        43126, extent_from<equatorial_extremes<Azimuthals::stereographic_auxs>>);
constinit const pe_hzn_vector_t pe_hzn_double_stereographic_vector =
    origin_entry<Azimuthals::double_stereographic, describe_stereographic, PE_PAR_SCALE_FACTOR>(
        43038);
constinit const pe_hzn_vector_t pe_hzn_gnomonic_vector =
    centre_entry<Azimuthals::gnomonic, describe_hemisphere>(
        43047, extent_from<equatorial_extremes<Azimuthals::gnomonic>>);
constinit const pe_hzn_vector_t pe_hzn_gnomonic_auxs_vector =
    centre_entry<Azimuthals::gnomonic_auxs, describe_hemisphere, PE_PAR_AUXILIARY_SPHERE_TYPE>(
        43147, extent_from<equatorial_extremes<Azimuthals::gnomonic_auxs>>);
// The extreme points are longitudes and latitudes here, which the default plane sends through the
// projection.
constinit const pe_hzn_vector_t pe_hzn_orthographic_vector =
    centre_entry<Azimuthals::orthographic, describe_hemisphere>(43041,
                                                                extent_from<orthographic_extremes>);
constinit const pe_hzn_vector_t pe_hzn_orthographic_auxs_vector =
    centre_entry<Azimuthals::orthographic_auxs, describe_hemisphere, PE_PAR_AUXILIARY_SPHERE_TYPE>(
        43141, extent_from<orthographic_extremes>);
constinit const pe_hzn_vector_t pe_hzn_vertical_near_side_perspective_vector =
    centre_entry<Azimuthals::perspective, describe_cap<Azimuthals::perspective>, PE_PAR_HEIGHT>(
        43049);
// `describe_local` reads the azimuth, so it is among the parameters that get a default.
constinit const pe_hzn_vector_t pe_hzn_local_vector =
    centre_entry<Azimuthals::local, describe_local, PE_PAR_SCALE_FACTOR, PE_PAR_AZIMUTH>(43058);

} // namespace Pe_horizons
