// Oblique Mercator projections. They hold everywhere but in a slot that runs from one pole of their
// cylinder, through the antipode of the natural origin, to the other.

#include "core/pe_rs/geodesy/latitudes.h"
#include "core/pe_rs/geodesy/lines.h"
#include "core/pe_rs/horizons/builders.h"
#include "core/pe_rs/horizons/entries.h"

namespace Pe_horizons {
namespace {

struct Ellipsoid {
    double a, e2;

    double azimuth(Point from, Point to) const {
        double angle;
        pe_geodesic_distance(a, e2, from.x, from.y, to.x, to.y, nullptr, &angle, nullptr);
        return angle;
    }
    double back_azimuth(Point from, Point to) const {
        double angle;
        pe_geodesic_distance(a, e2, from.x, from.y, to.x, to.y, nullptr, nullptr, &angle);
        return angle;
    }
    Point travel(Point from, double distance, double azimuth) const {
        Point end;
        pe_geodesic_coordinate(a, e2, from.x, from.y, distance, azimuth, &end.x, &end.y);
        return end;
    }
};

// Where the central line crosses the equator of the aposphere, and its azimuth there.
struct Natural_origin {
    Point point;
    double azimuth;
};

// None for parameters that define no central line.
std::optional<Natural_origin> natural_origin(const pe_prj_vector_t& form, const double* sph,
                                             const double* parm) {
    enum { exponent, log_e, longitude, sin_azimuth, cos_azimuth }; // in the projection's constants
    const std::unique_ptr<pe_constants_t, decltype(&pe_constants_del)> constants(pe_constants_new(),
                                                                                 pe_constants_del);
    if (!constants || form.constants(constants.get(), sph, parm) <= 0)
        return {};
    const double* values = constants->dvals;
    // The conformal latitude of the crossing, turned into a geodetic one below. With a `log_e` of
    // 0 it is 2 * atan(1) - π/2 = 0, the equator.
    const double chi = 2 * std::atan(std::exp(-values[log_e] / values[exponent])) - PE_HALF_PI;
    const Natural_origin origin{{values[longitude], pe_chi_to_phi(sph[1], chi)},
                                std::atan2(values[sin_azimuth], values[cos_azimuth])};
    // A NaN in one of the three makes the sum NaN, so one test covers them.
    if (std::isnan(origin.point.x + origin.point.y + origin.azimuth))
        return {};
    return origin;
}

// The cylinder's northern pole: a quarter of the auxiliary sphere's circle from the origin, across
// the central line. Vincenty, Survey Review 23, 1975, the direct solution for σ = π/2.
Point northern_oblique_pole(double e2, const Natural_origin& origin) {
    const double f = 1 - std::sqrt(1 - e2);
    // Turns a quarter circle towards the north: an azimuth of 30 degrees gives -60, one of 120
    // gives 30. The result stays within ±90 degrees, so its cosine isn't negative, which the
    // arcsine for `sigma1` needs to be on the right branch.
    double across = origin.azimuth - pe_sign(origin.azimuth) * PE_HALF_PI;
    // For a central line along a meridian the two poles are equally far north. The eastern one is
    // taken, whether the azimuth came as 180 or -180 degrees.
    if (pe_is_half_pi(across))
        across = std::abs(across);
    const double reduced = pe_phi_to_eta(e2, origin.point.y);
    const double sin_u = std::sin(reduced), cos_u = pe_cos(reduced);
    const double sin_az = std::sin(across), cos_az = pe_cos(across);
    const double sin_alpha = cos_u * sin_az, cos2_alpha = 1 - sin_alpha * sin_alpha;
    // The arc from the equator to the origin. If the line across is the equator itself,
    // `cos2_alpha` is 0 and the quotient has no value; the clamp absorbs rounding beyond ±1.
    const double sigma1 =
        cos2_alpha > 0 ? std::asin(std::clamp(sin_u / std::sqrt(cos2_alpha), -1.0, 1.0)) : 0;
    const double c = f / 16 * cos2_alpha * (4 + f * (4 - 3 * cos2_alpha));
    // At σ = π/2 the cosine of σ is 0 and its sine 1, which removes the last term of the series
    // and leaves 2σm = 2 * sigma1 + π/2.
    const double lag =
        (1 - c) * f * sin_alpha * (PE_HALF_PI + c * std::cos(2 * sigma1 + PE_HALF_PI));
    const double x = origin.point.x + std::atan2(sin_az, -sin_u * cos_az) - lag;
    const double y = std::atan2(cos_u * cos_az, (1 - f) * std::hypot(sin_alpha, sin_u));
    return y >= 0 ? Point{pe_delta(x), y} : Point{pe_delta(x + PE_PI), -y};
}

// The closed outline at one degree of arc around the path from `south` over `middle` to `north`.
Points slot_outline(const Ellipsoid& earth, Point south, Point middle, Point north) {
    double width;
    pe_geodesic_distance(earth.a, earth.e2, 0, PE_HALF_PI, 0, degrees(89), &width, nullptr,
                         nullptr);

    Points left, right;
    const auto step_aside = [&](Point on_path, Point goal) {
        const double heading = earth.azimuth(on_path, goal);
        left.push_back(earth.travel(on_path, width, heading - PE_HALF_PI));
        right.push_back(earth.travel(on_path, width, heading + PE_HALF_PI));
    };
    // Leaves out both ends: `turn_around` covers the poles, and the middle gets its own step,
    // since at `to` itself there is no heading to `to`. Each half thus gives 359 points per side.
    const auto follow = [&](Point from, Point to) {
        Points path(361, from);
        pe_geodesic_densify_segment(earth.a, earth.e2, from.x, from.y, to.x, to.y, as_pairs(path),
                                    0, 361);
        for (int i = 1; i < 360; ++i)
            step_aside(path[i], to);
    };
    // The poles are antipodes, between which there is no single shortest line, so the path is laid
    // in two halves through the middle.
    follow(south, middle);
    step_aside(middle, north);
    follow(middle, north);

    Points outline;
    // Half a circle in quarter degrees, clockwise. At the southern end of a path that runs due
    // north it starts at 90 degrees, on the right, and turns through 180 to 270, where `left`
    // takes over.
    const auto turn_around = [&](Point end) {
        const double first = earth.back_azimuth(middle, end) + PE_HALF_PI;
        append_each(outline, 0, 720,
                    [&](int i) { return earth.travel(end, width, first + degrees(i * 0.25)); });
    };
    turn_around(south);
    outline.insert(outline.end(), left.begin(), left.end());
    turn_around(north);
    outline.insert(outline.end(), right.rbegin(), right.rend());
    outline.push_back(outline.front());
    return outline;
}

// Where the outline jumps in longitude it passes behind a pole, or through it: leads it along the
// pole instead.
Points with_polar_detours(const Points& outline, bool anywhere) {
    Points result{outline.front()};
    for (std::size_t i = 1; i < outline.size(); ++i) {
        const Point from = outline[i - 1], to = outline[i];
        // The outline runs clockwise, so an eastward jump belongs to the north pole and a westward
        // one to the south pole; `side` is the sign of both.
        const double jump = std::abs(to.x - from.x), side = pe_sign(to.x - from.x);
        if (jump > PE_QUARTER_PI && (from.x >= 0) != (to.x >= 0) &&
            (side * from.y > PE_QUARTER_PI || anywhere)) {
            // A jump over 270 degrees crosses the ±180 edge, a smaller one passes through the
            // pole. From (-170, 80) to (170, 80) the detour is (-180, 80), (-180, 90), (180, 90),
            // (180, 80). From -90 to 90 just the two points on the pole are added, as the outline
            // is at those longitudes already.
            const double reach = jump > 3 * PE_HALF_PI ? PE_PI : PE_HALF_PI;
            if (std::abs(from.x) < reach)
                result.push_back({-side * reach, from.y});
            result.push_back({-side * reach, side * PE_HALF_PI});
            result.push_back({side * reach, side * PE_HALF_PI});
            if (std::abs(to.x) < reach)
                result.push_back({side * reach, from.y});
        }
        result.push_back(to);
    }
    return result;
}

double plane_direction(Point from, Point to) {
    return std::atan2(to.y - from.y, to.x - from.x);
}

// Drops the points of a closed outline at which its `image` doubles back, or leaps farther than
// `leap`. That happens where the aposphere overlaps itself.
void remove_folds(Points& outline, Points image, double leap) {
    // `image` must hold the projected point of each outline point, in the same order. Both are
    // compacted in place: `last` is the end of what is kept, `next` the point being tried. The
    // first point and the closing one survive, so the outline stays closed.
    const std::size_t size = outline.size();
    const auto at_pole = [&](std::size_t i) { return pe_is_half_pi(outline[i].y); };
    // The outline is closed, so its final segment gives the heading with which the first point is
    // reached.
    double heading = plane_direction(image[size - 2], image[size - 1]);
    // The origin of the plane lies inside the image, so a turn towards it counts as positive
    // below, whichever way the outline runs.
    const double inwards =
        pe_delta(plane_direction(image[size - 2], {0, 0}) - heading) > 0 ? 1 : -1;

    std::size_t last = 0; // the points up to here are kept so far
    for (std::size_t next = 1; next < size;) {
        const double length =
            std::hypot(image[next].x - image[last].x, image[next].y - image[last].y);
        const double direction = plane_direction(image[last], image[next]);
        const double turn = inwards * pe_delta(direction - heading);
        if (at_pole(next) || length < 1e-9 * leap) {
            image[next] = image[last]; // a detour along a pole is no part of the projected outline
        } else {
            // A leap, or a turn outwards by over 90 degrees, rejects the coming point. The last
            // two points are exempt, which keeps the outline closed, and so is a point right
            // before a pole.
            if (next + 2 < size && (length > leap || turn < -PE_HALF_PI) && !at_pole(next + 1)) {
                ++next;
                continue;
            }
            // A turn inwards by over 90 degrees is blamed on the points already kept: they are
            // taken back one at a time, and the same `next` is tried again from there. Starting
            // from 2 or more leaves two points to measure a heading from.
            if (last >= 2 && turn > PE_HALF_PI && !at_pole(last) && !at_pole(last - 1)) {
                --last;
                heading = plane_direction(image[last - 1], image[last]);
                continue;
            }
            heading = direction;
        }
        ++last;
        outline[last] = outline[next];
        image[last] = image[next++];
    }
    outline.resize(last + 1);
}

// `form` is the projection that reads the same parameters and has its origin at the centre.
Part oblique_mercator_region(const pe_prj_vector_t& form, const double* sph, const double* parm) {
    // The region doesn't depend on the scale factor, and at a scale of 1 the semi-major axis is a
    // fixed measure for the leaps in `remove_folds`.
    double unscaled[PE_PARM_MAX];
    std::copy_n(parm, PE_PARM_MAX, unscaled);
    unscaled[PE_SLOT_SCALE_FACTOR] = 1;
    const std::optional<Natural_origin> origin = natural_origin(form, sph, unscaled);
    if (!origin)
        return {};
    const auto [longitude, latitude] = origin->point;
    if (pe_is_tiny(latitude) && pe_is_half_pi(origin->azimuth))
        return box({longitude - degrees(179), -degrees(89)},
                   {longitude + degrees(179), degrees(89)}, copies_around(longitude, degrees(179)));

    // Longitudes count from the antipode's.
    const Ellipsoid earth{sph[0], sph[1]};
    const double antipode = pe_delta(longitude + PE_PI);
    const Point pole = northern_oblique_pole(sph[1], *origin), middle{0, -latitude};
    const Point north{pe_delta(pole.x - antipode), pole.y},
        south{pe_delta(north.x + PE_PI), -pole.y};
    const double heading = earth.azimuth(middle, north);
    // A central line that crosses its meridian squarely this near the equator has the cylinder's
    // poles within about a degree of the true ones. One more degree for the slot around them gives
    // the limit of 88.
    if (!pe_is_tiny(latitude) && std::abs(latitude) <= degrees(1) && pe_is_tiny(heading)) {
        // Keeps the box from starting far east: an antipode of 170 degrees gives -190 and a box
        // from -189 to 169.
        const double west = antipode > PE_EPS ? antipode - PE_TWO_PI : antipode;
        return box({west + degrees(1), -degrees(88)}, {west + PE_TWO_PI - degrees(1), degrees(88)},
                   pe_is_tiny(antipode) ? PE_REPLICATE_WEST : PE_REPLICATE_BOTH);
    }

    Points outline =
        with_polar_detours(slot_outline(earth, south, middle, north), heading <= degrees(1));
    // This has to follow the detours, which are defined for an antipode at longitude 0.
    for (Point& point : outline)
        point.x += antipode;
    Part image = project({.points = outline}, form, sph, unscaled);
    if (image.points.empty())
        return {};
    remove_folds(outline, std::move(image.points), sph[0]);
    // The closing point goes, as the outline is handed on open.
    outline.pop_back();
    const int copies = copies_for(outline);
    return hole(std::move(outline), copies);
}

// The form with its origin at the centre serves for the natural-origin entries too, because
// `remove_folds` needs the origin of the plane inside the outline.
Part pe_hzn_hotine_azimuth_horizon_gcs(const double* sph, const double* parm) {
    return oblique_mercator_region(pe_prj_hotine_azimuth_center_vector, sph, parm);
}

Part pe_hzn_hotine_two_point_horizon_gcs(const double* sph, const double* parm) {
    return oblique_mercator_region(pe_prj_hotine_two_point_center_vector, sph, parm);
}

// Each edge gives its first corner and the points short of the next, so corners aren't doubled. A
// box of 358 by 178 degrees has 1432 columns and 712 rows; rounding takes up quotients just off a
// whole number.
Part ring_along_box(Point low, Point high) {
    constexpr double step = degrees(0.25);
    const int columns = std::lround((high.x - low.x) / step),
              rows = std::lround((high.y - low.y) / step);
    Points points;
    const auto edge = [&](Point corner, Point direction, int steps) {
        points.push_back(corner);
        append_steps(points, corner, direction, steps - 1);
    };
    edge(low, {0, step}, rows);
    edge({low.x, high.y}, {step, 0}, columns);
    edge(high, {0, -step}, rows);
    edge({high.x, low.y}, {-step, 0}, columns);
    return ring(std::move(points));
}

template <auto horizon_gcs, const pe_prj_vector_t& projection>
Part pe_hzn_hotine_horizon_pcs(const double* sph, const double* parm) {
    // The region is found at a scale of 1, but projected with the caller's own parameters and
    // projection.
    const Part region = horizon_gcs(sph, parm);
    if (region.points.empty())
        return {};
    return project(region.kind == PE_HORIZON_BOX
                       ? ring_along_box(region.points[0], region.points[1])
                       : ring_around_rest(region),
                   projection, sph, parm);
}

bool is_north_south(double azimuth) {
    return pe_is_tiny(pe_delta(azimuth)) || pe_is_pi(pe_delta(azimuth));
}

bool follows_equator(const double* parm) {
    return pe_is_half_pi(pe_delta(parm[PE_SLOT_AZIMUTH])) &&
           pe_is_tiny(parm[PE_SLOT_LATITUDE_OF_CENTER]);
}

bool is_azimuth_upright(const double* parm) {
    return is_north_south(parm[PE_SLOT_AZIMUTH]) || follows_equator(parm);
}

bool is_two_point_upright(const double* parm) {
    const double latitude = parm[PE_SLOT_LATITUDE_OF_1ST_POINT];
    // Meridians 180 degrees apart count as well, as the line then runs over a pole: 100 and -80
    // differ by 180.
    return is_north_south(pe_delta(parm[PE_SLOT_LONGITUDE_OF_1ST_POINT]) -
                          pe_delta(parm[PE_SLOT_LONGITUDE_OF_2ND_POINT])) ||
           (pe_is_tiny(latitude) && pe_eq(latitude, parm[PE_SLOT_LATITUDE_OF_2ND_POINT]));
}

// The rotation has to match the central line: 0 or 180 degrees for a meridian, a right angle for
// the equator.
bool is_rectified_upright(const double* parm) {
    const double rotation = parm[PE_SLOT_XY_PLANE_ROTATION];
    return (is_north_south(parm[PE_SLOT_AZIMUTH]) && is_north_south(rotation)) ||
           (follows_equator(parm) && pe_is_half_pi(pe_delta(rotation)));
}

// Reports the longitude of the natural origin, which for a slanted line can differ from that of
// the centre.
template <const pe_prj_vector_t& form, auto is_upright>
std::optional<Description> pe_hzn_hotine_info(const double* sph, const double* parm) {
    const Part region = oblique_mercator_region(form, sph, parm);
    const std::optional<Natural_origin> origin = natural_origin(form, sph, parm);
    if (region.points.empty() || !origin)
        return {};
    return Description{origin->point.x, poles_of(region) | flag_if(is_upright(parm), upright)};
}

template <const pe_prj_vector_t& projection, auto is_upright, int... parameters>
constexpr pe_hzn_vector_t hotine_azimuth_entry(int code) {
    return entry<pe_hzn_hotine_azimuth_horizon_gcs,
                 pe_hzn_hotine_horizon_pcs<pe_hzn_hotine_azimuth_horizon_gcs, projection>,
                 pe_hzn_hotine_info<pe_prj_hotine_azimuth_center_vector, is_upright>>(
        code, defaults_with<PE_PAR_SCALE_FACTOR, PE_PAR_LONGITUDE_OF_CENTER,
                            PE_PAR_LATITUDE_OF_CENTER, PE_PAR_AZIMUTH, parameters...>);
}

template <const pe_prj_vector_t& projection>
constexpr pe_hzn_vector_t hotine_two_point_entry(int code) {
    return entry<pe_hzn_hotine_two_point_horizon_gcs,
                 pe_hzn_hotine_horizon_pcs<pe_hzn_hotine_two_point_horizon_gcs, projection>,
                 pe_hzn_hotine_info<pe_prj_hotine_two_point_center_vector, is_two_point_upright>>(
        code, defaults_with<PE_PAR_SCALE_FACTOR, PE_PAR_LONGITUDE_OF_1ST_POINT,
                            PE_PAR_LONGITUDE_OF_2ND_POINT, PE_PAR_LATITUDE_OF_1ST_POINT,
                            PE_PAR_LATITUDE_OF_2ND_POINT, PE_PAR_LATITUDE_OF_CENTER>);
}

} // namespace

constinit const pe_hzn_vector_t pe_hzn_hotine_azimuth_center_vector =
    hotine_azimuth_entry<pe_prj_hotine_azimuth_center_vector, is_azimuth_upright>(43037);
constinit const pe_hzn_vector_t pe_hzn_hotine_azimuth_natorigin_vector =
    hotine_azimuth_entry<pe_prj_hotine_azimuth_natorigin_vector, is_azimuth_upright>(43036);
constinit const pe_hzn_vector_t pe_hzn_hotine_two_point_center_vector =
    hotine_two_point_entry<pe_prj_hotine_two_point_center_vector>(43035);
constinit const pe_hzn_vector_t pe_hzn_hotine_two_point_natorigin_vector =
    hotine_two_point_entry<pe_prj_hotine_two_point_natorigin_vector>(43025);
constinit const pe_hzn_vector_t pe_hzn_rso_center_vector =
    hotine_azimuth_entry<pe_prj_rso_center_vector, is_rectified_upright, PE_PAR_XY_PLANE_ROTATION>(
        43054);
constinit const pe_hzn_vector_t pe_hzn_rso_natorigin_vector =
    hotine_azimuth_entry<pe_prj_rso_natorigin_vector, is_rectified_upright,
                         PE_PAR_XY_PLANE_ROTATION>(43053);

} // namespace Pe_horizons
