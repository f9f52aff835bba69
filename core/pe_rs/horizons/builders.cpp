/*
 * Builds the outlines of the regions that map projections can show, as boxes and rings in
 * longitude and latitude. Coordinates are in radians, while the step parameters are in degrees and
 * are converted where points are made. Rings run clockwise around their region, so reversing one
 * selects the outside. Small circles are first reduced to at most 90°, then traced, and unrolled
 * into a band if they enclose a pole. The world outlines build only a western edge and get the
 * eastern one by turning it upside down.
 */
#include "core/pe_rs/horizons/builders.h"

#include "core/pe_rs/geodesy/lines.h"
#include "core/pe_rs/geodesy/radii.h"
#include "core/pe_rs/horizons/entries.h"

namespace Pe_horizons {
namespace {

int steps_in(double span, double step) {
    // Adding a half rounds to the nearest count, so a quotient that comes out just below a whole
    // number doesn't lose a step.
    return static_cast<int>(span / step + 0.5);
}

// A circle of at most 90°.
struct Small_circle {
    Point centre;
    double pole_latitude; // at which the centre must lie for the circle to pass through a pole
    bool is_complement;   // of the region asked for
};

// A radius of 120° around a centre becomes 60° around its antipode, marked as the complement. In
// both forms the circle touches a pole when its centre lies at latitude 30°, as |90° - 120°| =
// |90° - 60°|.
Small_circle smaller_side(double lon0, double lat0, double radius) {
    const double lon = pe_delta(lon0), pole_latitude = std::abs(PE_HALF_PI - radius);
    if (radius > PE_HALF_PI)
        return {{pe_delta(lon + PE_PI), -lat0}, pole_latitude, true};
    return {{lon, lat0}, pole_latitude, false};
}

// Clockwise from `first_azimuth`, with longitudes within half a turn of the centre's.
Points trace_circle(double a, double e2, const Small_circle& circle, double first_azimuth,
                    double step) {
    double radius;
    // Measures the radius along the meridian from the critical latitude to the pole, so a circle
    // centred at that latitude meets the pole on a spheroid too.
    pe_geodesic_distance(a, e2, 0, circle.pole_latitude, 0, PE_HALF_PI, &radius, nullptr, nullptr);

    const Point centre = circle.centre;
    Points points(steps_in(360, step));
    for (std::size_t i = 0; i < points.size(); ++i) {
        Point& point = points[i];
        // The last azimuth is one step short of a full turn, so the first point isn't repeated.
        const double azimuth = degrees(i * step) + first_azimuth;
        if (e2 < PE_EPS)
            point = Sphere{a}.travel(centre, radius, azimuth);
        else
            pe_geodesic_coordinate(a, e2, centre.x, centre.y, radius, azimuth, &point.x, &point.y);
        // A point at -175° on a circle centred at 170° moves to 185°, which keeps the outline free
        // of jumps at ±180°.
        if (std::abs(point.x - centre.x) > PE_PI)
            point.x -= std::copysign(PE_TWO_PI, point.x - centre.x);
    }
    return points;
}

// The outline of what lies south of a circle around the south pole, from -2π to 2π.
Points unroll_around_south_pole(Points circle) {
    for (Point& point : circle)
        point.x = pe_delta(point.x);
    // Starting at the westernmost point makes the longitudes increase through the circle, as the
    // searches below require.
    std::ranges::rotate(circle, std::ranges::min_element(circle, {}, &Point::x));

    Points unrolled;
    unrolled.reserve(5 * circle.size());
    // Five turns reach past ±2π on both sides, so there are neighbours to interpolate between at
    // the cut.
    for (int turn = -2; turn <= 2; ++turn) {
        for (const Point point : circle) {
            const double x = point.x + turn * PE_TWO_PI;
            // A point at 180° and the next turn's point at -180° fall on the same longitude; only
            // the first is kept, so no two neighbours have equal x.
            if (unrolled.empty() || x > unrolled.back().x)
                unrolled.push_back({x, point.y});
        }
    }
    const auto first = std::ranges::upper_bound(unrolled, -PE_TWO_PI, {}, &Point::x);
    const auto end = std::ranges::lower_bound(unrolled, PE_TWO_PI, {}, &Point::x);
    if (first == unrolled.begin() || first >= end) // the points are no numbers
        return {};
    const Point west = first[-1], east = first[0];
    // Interpolates the latitude at -2π: between -361° at latitude -60° and -359° at -62° it is
    // -61°. The curve repeats with each turn, so the same value serves at 2π.
    const double y = west.y + (east.y - west.y) * (-PE_TWO_PI - west.x) / (east.x - west.x);

    // Up the western side, along the curve and down the eastern side; closing the ring along the
    // south pole completes the band.
    Points outline{{-PE_TWO_PI, -PE_HALF_PI}, {-PE_TWO_PI, y}};
    outline.insert(outline.end(), first, end);
    outline.insert(outline.end(), {{PE_TWO_PI, y}, {PE_TWO_PI, -PE_HALF_PI}});
    return outline;
}

// Turns the map upside down, which keeps a ring clockwise.
Points turned(Points points) {
    for (Point& point : points)
        point = {-point.x, -point.y};
    return points;
}

// This circle consists of two meridians, so the callers build it directly instead of tracing it.
bool is_equatorial_hemisphere(double lat0, double radius) {
    return pe_eq(radius, PE_HALF_PI) && pe_is_tiny(lat0);
}

int copies_for_hemisphere(double longitude) {
    return copies_around(longitude, std::nextafter(PE_HALF_PI, 0));
}

// Compares the centre's latitude with the critical one. For a radius of 30° that is 60°: a centre
// at 60° touches the pole, one at 40° gives a plain closed curve, and one at 80° encloses the
// pole.
Part small_circle_ring(double a, double e2, const Small_circle& circle, double step) {
    const Point centre = circle.centre;
    const int copies = copies_for_hemisphere(centre.x);
    if (pe_eq(std::abs(centre.y), circle.pole_latitude)) {
        const double side = centre.y > 0 ? 1 : -1;
        // The trace starts at the pole, where longitude is arbitrary. The circle leaves and
        // reaches it a quarter turn to either side of the centre, so both end points are put on
        // the pole line at those longitudes.
        Points points = trace_circle(a, e2, circle, side > 0 ? 0 : -PE_PI, step);
        points.front() = {centre.x + side * PE_HALF_PI, side * PE_HALF_PI};
        points.back() = {centre.x - side * PE_HALF_PI, side * PE_HALF_PI};
        return ring(std::move(points), copies);
    }
    if (std::abs(centre.y) < circle.pole_latitude)
        return ring(trace_circle(a, e2, circle, 0, step), copies);
    if (centre.y < 0)
        return ring(unroll_around_south_pole(trace_circle(a, e2, circle, 0, step)));
    // Turning carries a circle around the north pole to the south, where it can be unrolled, and
    // the result is turned back. The start azimuth π points north once turned.
    return ring(turned(unroll_around_south_pole(turned(trace_circle(a, e2, circle, PE_PI, step)))));
}

// A world ring of a western edge, from south to north, and the same upside down.
Part world_ring(Points west) {
    // A point (x, y) becomes (-x, -y), so an edge running north in the west gives one running
    // south in the east. A first point at (0, -90°) also supplies (0, 90°).
    const Points east = turned(west);
    west.insert(west.end(), east.begin(), east.end());
    return ring(std::move(west));
}

Points world_corners(const double*, double*) {
    return {{-PE_PI, -PE_HALF_PI}, {PE_PI, PE_HALF_PI}};
}

// Adds the middles of the sides to the corners, since a curved outline can reach farthest between
// them.
Points world_corners_and_middles(const double*, double*) {
    return {{-PE_PI, 0}, {-PE_PI, PE_HALF_PI}, {0, PE_HALF_PI},  {PE_PI, PE_HALF_PI},
            {PE_PI, 0},  {PE_PI, -PE_HALF_PI}, {0, -PE_HALF_PI}, {-PE_PI, -PE_HALF_PI}};
}

} // namespace

Part belt(double central_meridian, double south, double north, double inset) {
    const double meridian = pe_delta(central_meridian);
    // Without a usable central meridian the belt shrinks to the line at longitude 0.
    if (std::isnan(meridian))
        return box({0, south}, {0, north});
    // The cut lies opposite the central meridian: 30° gives -150° and a box from -150° to 210°,
    // while -30° gives 150° and a box from -210° to 150°. The meridian is in the middle each time,
    // and `inset` trims both ends.
    const double cut = meridian > 0 ? meridian - PE_PI : meridian + PE_PI;
    const bool cut_is_west = cut <= inset;
    return box({(cut_is_west ? cut : cut - PE_TWO_PI) + inset, south},
               {(cut_is_west ? cut + PE_TWO_PI : cut) - inset, north},
               std::abs(cut) <= inset ? PE_REPLICATE_WEST : PE_REPLICATE_BOTH);
}

Part whole_world(const double*, const double* parm) {
    return belt(parm[PE_SLOT_CENTRAL_MERIDIAN], -PE_HALF_PI, PE_HALF_PI);
}

Part cylinder(double radius, double half_height) {
    const double half_width = PE_PI * radius - 1e-6;
    // A radius that is too small, negative or NaN fails this comparison and yields an empty part.
    return half_width > 0 ? box({-half_width, -half_height}, {half_width, half_height}) : Part{};
}

// The radius of the circle of latitude `phi`. On a sphere at 60° it is half of sph[0].
double parallel_radius(const double* sph, double phi) {
    return sph[0] * std::cos(phi) / pe_w(sph[1], phi);
}

// The radius is an angle from the pole: 30° in the north gives latitudes 60° to 90°. Above 90° the
// box simply crosses the equator, so no complement is needed.
Part polar_cap(double side, double radius) {
    return side > 0 ? box({-all_longitudes, PE_HALF_PI - radius}, {all_longitudes, PE_HALF_PI})
                    : box({-all_longitudes, -PE_HALF_PI}, {all_longitudes, radius - PE_HALF_PI});
}

Part pe_horizon_gcs_circle_setup(double a, double e2, double lon0, double lat0, double radius,
                                 double step) {
    if (pe_is_half_pi(lat0))
        return polar_cap(lat0, radius);
    // Must come before the tracing: a hemisphere centred on the equator is a plain box, 180° wide
    // from pole to pole.
    if (is_equatorial_hemisphere(lat0, radius)) {
        const double lon = pe_delta(lon0);
        return box({lon - PE_HALF_PI, -PE_HALF_PI}, {lon + PE_HALF_PI, PE_HALF_PI},
                   copies_for_hemisphere(lon));
    }
    const Small_circle circle = smaller_side(lon0, lat0, radius);
    Part part = small_circle_ring(a, e2, circle, step);
    // For a radius above 90° the ring surrounds the part left out, so it must exclude its
    // interior.
    part.inclusive = !circle.is_complement;
    return part;
}

// Always traces on a sphere, whatever eccentricity is passed, and gives a single ring without
// copies.
Part pe_horizon_pcs_circle_setup(double a, double, double lon0, double lat0, double radius,
                                 double step) {
    const int count = steps_in(360, step);
    Points points;
    if (pe_is_half_pi(lat0)) {
        const double side = pe_sign(lat0);
        append_each(points, 0, count - 1, [=](int i) {
            return Point{side * (PE_PI - degrees(i * step)), side * (PE_HALF_PI - radius)};
        });
    } else if (is_equatorial_hemisphere(lat0, radius)) {
        points.push_back({lon0, PE_HALF_PI});
        // Runs from the north pole down the eastern meridian, then from the south pole up the
        // western one. With a step of 1° that is 2 poles and twice 179 points, 360 in all; an odd
        // count puts the extra point in the west.
        append_steps(points, {lon0 + PE_HALF_PI, PE_HALF_PI}, {0, -degrees(step)}, count / 2 - 1);
        points.push_back({lon0, -PE_HALF_PI});
        append_steps(points, {lon0 - PE_HALF_PI, -PE_HALF_PI}, {0, degrees(step)},
                     count - count / 2 - 1);
    } else {
        const Small_circle circle = smaller_side(lon0, lat0, radius);
        points = trace_circle(a, 0, circle, 0, step);
        if (circle.is_complement)
            std::reverse(points.begin() + 1, points.end());
    }
    return ring(std::move(points));
}

Part pe_horizon_pcs_world_point_poles_setup(double step, double eps) {
    const double x = eps - PE_PI;
    Points west{{0, -PE_HALF_PI}};
    // Fine steps of 0.1° are used near the poles: ten lead from -90° to -89°, the regular ones
    // cover 178° up to 89°, and nine more end at 89.9°. The turned half then begins at the pole
    // itself.
    append_steps(west, {x, -PE_HALF_PI}, {0, degrees(0.1)}, 10);
    append_steps(west, west.back(), {0, degrees(step)}, steps_in(178, step));
    append_steps(west, west.back(), {0, degrees(0.1)}, 9);
    return world_ring(std::move(west));
}

Part pe_horizon_pcs_world_straight_line_poles_setup(double step_mid, double step_pole,
                                                    double lat_lim, double eps) {
    // With a limit of 80° and a polar step of 0.5° there are 20 fine steps at each end and 160° of
    // regular steps between them.
    const int polar_steps = steps_in(90 - std::abs(lat_lim), step_pole);
    Points west{{eps - PE_PI, -PE_HALF_PI}};
    append_steps(west, west.back(), {0, degrees(step_pole)}, polar_steps);
    append_steps(west, west.back(), {0, degrees(step_mid)},
                 2 * steps_in(std::abs(lat_lim), step_mid));
    append_steps(west, west.back(), {0, degrees(step_pole)}, polar_steps - 1);
    // The last fine step is left out above and the pole set directly, so rounding in the sums
    // can't move the corner.
    west.push_back({eps - PE_PI, PE_HALF_PI});
    return world_ring(std::move(west));
}

Part pe_horizon_pcs_world_curved_line_poles_setup(double step, double eps) {
    Points west{{eps - PE_PI, -PE_HALF_PI}};
    append_steps(west, west.back(), {0, degrees(step)}, steps_in(180, step) - 1);
    west.push_back({eps - PE_PI, PE_HALF_PI});
    // The pole is a line here, so it is traced from west to east as well. Its far corner comes
    // from turning the first point of the list, which gives (π - eps, 90°).
    append_steps(west, {-PE_PI, PE_HALF_PI}, {degrees(step), 0}, steps_in(360, step) - 1);
    return world_ring(std::move(west));
}

// Cuts a narrow slit from the pole on `side` to the equator. 359 steps of 0.25° span 89.75°, so
// each flank stops short of the pole and the outline around it has to join the ends.
void append_notch(Points& points, double longitude, double side) {
    const double step = side * degrees(0.25);
    append_steps(points, {longitude - side * margin, side * PE_HALF_PI}, {0, -step}, 359);
    points.push_back({longitude, 0});
    append_steps(points, {longitude + side * margin, 0}, {0, step}, 359);
}

// A closed sliver, 2·margin wide at the pole and pointed at the equator, going out along one flank
// and back along the other.
Part meridian_cut(double longitude, double side) {
    const double step = side * degrees(0.25), pole = side * PE_HALF_PI;
    Points points{{longitude, 0}};
    append_steps(points, {longitude - side * margin, 0}, {0, step}, 359);
    points.insert(points.end(),
                  {{longitude - side * margin, pole}, {longitude + side * margin, pole}});
    append_steps(points, points.back(), {0, -step}, 359);
    return hole(std::move(points), copies_around(longitude, margin));
}

Cone cone_of(const double* parm) {
    const double phi1 = parm[PE_SLOT_STANDARD_PARALLEL_1], phi2 = parm[PE_SLOT_STANDARD_PARALLEL_2];
    if (pe_eq(phi1, phi2) && pe_is_half_pi(phi1))
        return Cone::plane;
    // Must precede the test for an apex: parallels at 90° and -90° also have a pole among them but
    // count as a cylinder.
    if (pe_eq(phi1, -phi2))
        return Cone::cylinder;
    return pe_is_half_pi(phi1) || pe_is_half_pi(phi2) ? Cone::apex_at_pole : Cone::general;
}

double apex_side(const double* parm) {
    const double phi1 = parm[PE_SLOT_STANDARD_PARALLEL_1], phi2 = parm[PE_SLOT_STANDARD_PARALLEL_2];
    // The parallel farther from the equator decides: 20° and -50° give -1. Two parallels on the
    // equator also give -1.
    return (std::abs(phi1) > std::abs(phi2) ? phi1 : phi2) > 0 ? 1 : -1;
}

void append_parallel(Points& points, double latitude, double direction, double eps) {
    points.push_back({direction * (PE_PI - eps), latitude});
    // 1439 steps of 0.25° cover 359.75°, and the end point completes the turn. Only the two end
    // points are drawn in by `eps`.
    append_steps(points, {direction * PE_PI, latitude}, {-direction * degrees(0.25), 0}, 1439);
    points.push_back({-direction * (PE_PI - eps), latitude});
}

Part parallel_ring(double latitude, double side) {
    Points points;
    append_parallel(points, latitude, side, 0);
    // Without an inset the last point is the first one a full turn away, so it is dropped and 1440
    // points remain.
    points.pop_back();
    return ring(std::move(points));
}

Part pe_horizon_pcs_conic1(const double*, const double* parm) {
    const double side = apex_side(parm), far_pole = -side * PE_HALF_PI;
    Points points;
    switch (cone_of(parm)) {
    case Cone::plane:
        return parallel_ring(far_pole, side);
    case Cone::cylinder:
        // Parallels at opposite poles leave no region, so an empty part is returned.
        if (pe_is_half_pi(parm[PE_SLOT_STANDARD_PARALLEL_1]))
            return {};
        return box({2e-9 - PE_PI, -PE_HALF_PI}, {PE_PI - 2e-9, PE_HALF_PI});
    case Cone::apex_at_pole:
        append_parallel(points, far_pole, side, 2e-9);
        // The apex is a single point that closes the ring above the far parallel.
        points.push_back({0, -far_pole});
        break;
    case Cone::general:
        append_parallel(points, far_pole, side, 2e-13);
        // Runs in the opposite direction to the far parallel, so the two join into one ring, and
        // stops 2e-6 short of the apex's pole.
        append_parallel(points, side * (PE_HALF_PI - 2e-6), -side, 2e-13);
        break;
    }
    return ring(std::move(points));
}

double conformal_cap_radius(double scale) {
    // 180° less 45° per unit of scale: 1 gives 135° and 2 gives 90°. The limits take over at the
    // ends, so 0 gives 179° and 4 gives 1°.
    return std::clamp(PE_PI - PE_QUARTER_PI * scale, degrees(1), degrees(179));
}

Part pe_hzn_mercator_horizon_gcs(const double*, const double* parm) {
    // The poles lie at infinity in this projection, so the belt ends a degree before them.
    return belt(parm[PE_SLOT_CENTRAL_MERIDIAN], -degrees(89), degrees(89));
}

int pe_horizon_world_box_pcsminmax(const pe_object_t* projcs, double* min, double* max) {
    return extent_from<world_corners>(projcs, min, max);
}

int pe_horizon_world_oval_pcsminmax(const pe_object_t* projcs, double* min, double* max) {
    return extent_from<world_corners_and_middles>(projcs, min, max);
}

Points compass_points(double latitude) {
    return {{0, latitude}, {PE_HALF_PI, latitude}, {-PE_HALF_PI, latitude}, {PE_PI, latitude}};
}

} // namespace Pe_horizons

pe_horizon_t* pe_horizon_gcs_normal_cylindrical(const double* sph, double* parm) {
    return Pe_horizons::horizon_from<Pe_horizons::whole_world>(sph, parm);
}
