// Cylinders that touch the globe along the central meridian. On a sphere they hold everywhere but
// on their cut, the half of the equator behind that meridian; on a spheroid within a band.

#include "core/pe_rs/horizons/builders.h"
#include "core/pe_rs/horizons/entries.h"

namespace Pe_horizons {
namespace {

// The meridian is folded but the box is not: at 170° with a half width of 45° it runs from 125° to
// 215°, and the copies have to account for the part past 180°.
Part meridian_band(const double* parm, double half_width, double half_height) {
    const double meridian = pe_delta(parm[PE_SLOT_CENTRAL_MERIDIAN]);
    return box({meridian - half_width, -half_height}, {meridian + half_width, half_height},
               copies_around(meridian, half_width));
}

// The ends are left unfolded, so `west` stays below `east` even where one of them lies beyond the
// 180th meridian. `replicate` says on which sides the hole has to be repeated.
struct Equator_cut {
    double west, east;
    int replicate;
};

// `overhang` is how far the hole reaches beyond the ends of the cut.
Equator_cut equator_cut(const double* parm, double overhang) {
    const double meridian = pe_delta(parm[PE_SLOT_CENTRAL_MERIDIAN]);
    const bool one_copy = std::abs(meridian) < PE_HALF_PI - overhang;
    // The cut is laid towards the side away from the meridian. At 30° it runs from -240° to -60°,
    // so the stretch from 120° to 180° is left to the copy in the east. From 90° on the cut itself
    // lies within ±180°.
    if (meridian >= 0)
        return {meridian - 3 * PE_HALF_PI, meridian - PE_HALF_PI,
                one_copy ? PE_REPLICATE_EAST : PE_REPLICATE_BOTH};
    return {meridian + PE_HALF_PI, meridian + 3 * PE_HALF_PI,
            one_copy ? PE_REPLICATE_WEST : PE_REPLICATE_BOTH};
}

Part pe_hzn_cassini_horizon_gcs(const double* sph, const double* parm) {
    if (!is_sphere(sph))
        return meridian_band(parm, PE_QUARTER_PI, PE_HALF_PI);
    const Equator_cut cut = equator_cut(parm, 0);
    // The cut is a line without area, so the hole is widened by `margin` on each side.
    return hole(rectangle({cut.west - margin, -margin}, {cut.east + margin, margin}),
                cut.replicate);
}

Part pe_hzn_cassini_horizon_pcs(const double* sph, double* parm) {
    if (is_sphere(sph)) {
        // On a sphere x is the angle from the central meridian, at most 90°, and y is the angle
        // along it, a full turn less the origin. With the origin at 30°, y runs from -210° to 150°
        // times the radius.
        const double radius = sph[0] * parm[PE_SLOT_SCALE_FACTOR];
        const double origin = parm[PE_SLOT_LATITUDE_OF_ORIGIN];
        return box({-PE_HALF_PI * radius, (-PE_PI - origin) * radius},
                   {PE_HALF_PI * radius, (PE_PI - origin) * radius});
    }
    Points points;
    // Down the eastern edge, then up the western one. The poles are single points at longitude 0,
    // and 1799 steps of 0.1° from 90° end at -89.9°, just before the next pole.
    for (const double side : {1.0, -1.0}) {
        points.push_back({0, side * PE_HALF_PI});
        append_steps(points, {side * PE_QUARTER_PI, side * PE_HALF_PI}, {0, -side * degrees(0.1)},
                     1799);
    }
    return project_centred(ring(std::move(points)), pe_prj_cassini_vector, sph, parm);
}

// The ends of the cut lie at infinity, so a disc of one degree around each goes too.
Part pe_hzn_gauss_kruger_horizon_gcs(const double* sph, const double* parm) {
    if (!is_sphere(sph))
        return meridian_band(parm, PE_QUARTER_PI, PE_HALF_PI);
    constexpr double disc = degrees(1);
    const Equator_cut cut = equator_cut(parm, disc);
    Points points;
    for (const double side : {1.0, -1.0}) {
        // The hole is shaped like a dumbbell and drawn clockwise: the first round takes the disc
        // at the western end and the northern side of the cut, the second the eastern disc and the
        // southern side.
        const double centre = side > 0 ? cut.west : cut.east,
                     other = side > 0 ? cut.east : cut.west;
        append_each(points, 1, 1439, [=](int i) {
            // The circle is worked out around (0, 0) and then shifted, because the centre may lie
            // beyond 180° and its longitude must not be folded. Step 0, on the equator itself, is
            // left out; the points beside the cut take its place.
            const Point offset =
                Sphere{1}.travel({0, 0}, disc, side * PE_HALF_PI + degrees(i * 0.25));
            return Point{centre + offset.x, offset.y};
        });
        points.push_back({centre + side * disc, side * margin});
        points.push_back({other - side * disc, side * margin});
    }
    return hole(std::move(points), cut.replicate);
}

// Narrows in two steps towards the poles, where the series fail sooner.
Part gauss_kruger_staircase() {
    // `append_steps` adds `count` points and not the start itself, so the quarter of the outline
    // has 1 + 40 + 20 + 40 + 40 + 279 + 1 = 421 points, the last one, at index 420, on the
    // equator. The fixed indices below depend on these counts.
    constexpr double step = degrees(0.25);
    Points points{{0, PE_HALF_PI}};
    append_steps(points, {degrees(30), PE_HALF_PI}, {0, -step}, 40);
    append_steps(points, {degrees(30), degrees(80)}, {step, 0}, 20);
    append_steps(points, {degrees(35), degrees(80)}, {0, -step}, 40);
    append_steps(points, {degrees(35), degrees(70)}, {step, 0}, 40);
    append_steps(points, {degrees(45), degrees(70)}, {0, -step}, 279);
    points.push_back({degrees(45), 0});
    // Mirrors indices 419 to 1 into the south. Both the pole and the point on the equator are left
    // out, as they would be repeated; this makes 840 points.
    append_each(points, 1, 419, [&](int i) {
        return Point{points[420 - i].x, -points[420 - i].y};
    });
    // A half turn of the eastern side gives the western one, beginning at the south pole. The
    // points are read by index, since the vector grows meanwhile.
    append_each(points, 0, 839, [&](int i) { return Point{-points[i].x, -points[i].y}; });
    return ring(std::move(points));
}

Part pe_hzn_gauss_kruger_horizon_pcs(const double* sph, double* parm) {
    // On a sphere the outline is what remains around the geographic hole, so a change to that hole
    // moves this outline too.
    if (is_sphere(sph))
        return project(ring_around_rest(pe_hzn_gauss_kruger_horizon_gcs(sph, parm)),
                       pe_prj_gauss_kruger_vector, sph, parm);
    return project_centred(gauss_kruger_staircase(), pe_prj_gauss_kruger_vector, sph, parm);
}

Part pe_hzn_tm_complex_horizon_gcs(const double* sph, const double* parm) {
    return is_sphere(sph) ? pe_hzn_gauss_kruger_horizon_gcs(sph, parm)
                          : meridian_band(parm, degrees(80), degrees(89));
}

Part pe_hzn_tm_complex_horizon_pcs(const double* sph, double* parm) {
    if (is_sphere(sph))
        return pe_hzn_gauss_kruger_horizon_pcs(sph, parm);
    Points points;
    for (const double side : {1.0, -1.0}) {
        // Clockwise around the band, one vertical and one horizontal edge a round. The corners are
        // added by hand: 178° in steps of 0.1° has 1779 points between its ends, 160° has 1599.
        const double x = side * degrees(80), y = side * degrees(89), step = side * degrees(0.1);
        points.push_back({x, y});
        append_steps(points, {x, y}, {0, -step}, 1779);
        points.push_back({x, -y});
        append_steps(points, {x, -y}, {-step, 0}, 1599);
    }
    return project_centred(ring(std::move(points)), pe_prj_transverse_mercator_complex_vector, sph,
                           parm);
}

Points transverse_extremes(const double* sph, double*) {
    if (is_sphere(sph)) // the last two lie on both sides of the cut
        return {{-PE_HALF_PI, 0}, {PE_HALF_PI, 0}, {PE_PI, 0}, {PE_PI, -2e-10}};
    // Longitudes count from the central meridian: the ends of the band on the equator, and the
    // poles.
    return {{-PE_QUARTER_PI, 0}, {0, PE_HALF_PI}, {PE_QUARTER_PI, 0}, {0, -PE_HALF_PI}};
}

// The spheroid's flags differ by projection, as a band up to 90° has the poles on its outline and
// one up to 89° leaves them outside. On a sphere the poles lie inside the region for each of them.
template <std::uint32_t on_spheroid>
Description describe_transverse(const double* sph, const double* parm) {
    constexpr std::uint32_t on_sphere = poles(Pole::point_inside) | convex | entire_world;
    return {parm[PE_SLOT_CENTRAL_MERIDIAN], (is_sphere(sph) ? on_sphere : on_spheroid) | upright};
}

constexpr pe_dflts_func transverse_defaults =
    defaults_with<PE_PAR_SCALE_FACTOR, PE_PAR_CENTRAL_MERIDIAN, PE_PAR_LATITUDE_OF_ORIGIN>;

constexpr pe_hzn_vector_t gauss_kruger_entry(int code) {
    return entry<pe_hzn_gauss_kruger_horizon_gcs, pe_hzn_gauss_kruger_horizon_pcs,
                 describe_transverse<poles(Pole::point_on_outline) | densify>>(
        code, transverse_defaults, extent_from<transverse_extremes>);
}

} // namespace

constinit const pe_hzn_vector_t pe_hzn_cassini_vector =
    entry<pe_hzn_cassini_horizon_gcs, pe_hzn_cassini_horizon_pcs,
          describe_transverse<poles(Pole::point_on_outline) | convex>>(
        43028, transverse_defaults, extent_from<transverse_extremes>);

constinit const pe_hzn_vector_t pe_hzn_gauss_kruger_vector = gauss_kruger_entry(43005);
constinit const pe_hzn_vector_t pe_hzn_transverse_mercator_vector = gauss_kruger_entry(43006);

constinit const pe_hzn_vector_t pe_hzn_transverse_mercator_complex_vector =
    entry<pe_hzn_tm_complex_horizon_gcs, pe_hzn_tm_complex_horizon_pcs,
          describe_transverse<poles(Pole::outside)>>(43056, transverse_defaults);

} // namespace Pe_horizons
