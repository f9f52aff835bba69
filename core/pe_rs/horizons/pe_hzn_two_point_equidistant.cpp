// The two-point equidistant projection holds everywhere but in a strip around the arc between the
// antipodes of its control points. All of it is worked out on the sphere.

#include "core/pe_rs/horizons/builders.h"
#include "core/pe_rs/horizons/entries.h"

namespace Pe_horizons {
namespace {

// Distances here are in the unit of `sph[0]`, so the width is in metres when the axis is.
constexpr double strip_half_width = 100; // metres
constexpr int strip_points = 720;

// The fields are unpacked by position in `describe_two_point_equidistant`, so their order and
// number matter there. `angle` is the distance between the points in radians, whatever the radius.
struct Baseline {
    Sphere sphere;
    Point first, second, middle;
    double angle;

    Baseline(const double* sph, const double* parm)
        : sphere{sph[0]}, first{parm[PE_SLOT_LONGITUDE_OF_1ST_POINT],
                                parm[PE_SLOT_LATITUDE_OF_1ST_POINT]},
          second{parm[PE_SLOT_LONGITUDE_OF_2ND_POINT], parm[PE_SLOT_LATITUDE_OF_2ND_POINT]} {
        const double length = sphere.distance(first, second);
        middle = sphere.travel(first, length / 2, sphere.azimuth(first, second));
        angle = length / sphere.a;
    }
};

// (30°, 40°) becomes (-150°, -40°).
Point antipode_of(Point point) {
    return {pe_delta(point.x + PE_PI), -point.y};
}

Point mirrored(Point point) {
    return {-point.x, point.y};
}

// Appends `count` points around `centre`, ten degrees apart.
void append_strip_end(Points& points, Sphere sphere, Point centre, double first_azimuth,
                      int count) {
    // Azimuths grow clockwise. 18 points span 170°, so a half circle stops one step short of the
    // side that follows it.
    append_each(points, 0, count - 1, [=](int i) {
        return sphere.travel(centre, strip_half_width, first_azimuth + degrees(10 * i));
    });
}

// The points beside a meridian from the pole on `side` down to `latitude`, ten times as dense in
// the first interval. They lie east of it from the north pole, west from the south pole.
Points beside_meridian(Sphere sphere, double side, double latitude) {
    // `pole` serves as a latitude and as an azimuth: 90° is the north pole and due east, -90° the
    // south pole and due west. The step carries the sign that leads from the pole to `latitude`.
    const double pole = side * PE_HALF_PI, step = (latitude - pole) / (strip_points - 1);
    const auto beside = [=](double y) { return sphere.travel({0, y}, strip_half_width, pole); };
    // At the pole itself the longitude is set by hand and only the latitude of the travelled point
    // is used.
    Points points{{pole, beside(pole).y}};
    append_each(points, 1, 9, [=](int i) { return beside(pole + i * step / 10); });
    append_each(points, 1, strip_points - 1, [=](int i) { return beside(pole + i * step); });
    // Nine points turn from the side to straight ahead, so the last one lies on the meridian. Its
    // longitude is then set to exactly 0, free of rounding, because the mirror axis runs through
    // it.
    append_strip_end(points, sphere, {0, latitude}, pole + degrees(10), 9);
    points.back().x = 0;
    return points;
}

// Closes `half`, which runs from 180° to longitude 0, by its mirror image and along the pole.
Part symmetric_strip(const Points& half, double side, double longitude) {
    Points points{{-side * PE_PI, side * PE_HALF_PI}, {side * PE_PI, side * PE_HALF_PI}};
    points.insert(points.end(), half.begin(), half.end());
    // The last point of `half` lies on the axis and would be doubled, so the mirror image starts
    // one before it. It ends on the other side of the 180th meridian, below the first corner at
    // the pole.
    std::transform(half.rbegin() + 1, half.rend(), std::back_inserter(points), mirrored);
    for (Point& point : points)
        point.x += longitude;
    return hole(std::move(points), copies_around(longitude, std::nextafter(PE_PI, 0)));
}

Part strip_to_pole(Sphere sphere, double side, Point end) {
    Points half = beside_meridian(sphere, side, end.y);
    // Leads along a parallel from the 180th meridian to the first point beside the pole, as
    // `symmetric_strip` expects.
    half.insert(half.begin(), {side * PE_PI, half.front().y});
    return symmetric_strip(half, side, end.x);
}

Part strip_over_pole(Sphere sphere, double side, Point near_end, Point far_end) {
    const Points far = beside_meridian(sphere, side, far_end.y);
    const Points near = beside_meridian(sphere, side, near_end.y);
    Points half;
    // The far part lies on the opposite meridian, so its longitudes are counted back from 180° and
    // its points run from the end up to the pole. Its first point is skipped: turned over, it
    // falls on the first one of `near`, at ±90°.
    std::transform(far.rbegin(), far.rend() - 1, std::back_inserter(half), [=](Point point) {
        return Point{side * PE_PI - point.x, point.y};
    });
    half.insert(half.end(), near.begin(), near.end());
    return symmetric_strip(half, side, near_end.x);
}

// The arc without its end, and with ten points to a degree of longitude where it passes a pole.
Points refined_arc(Sphere sphere, Point from, Point to, double angle) {
    // An arc of 160° is refined above a latitude of 60°, one of 100° above 85°.
    const double polar = angle > degrees(150) ? angle / 2 - degrees(20) : degrees(85);
    const Points arc = sphere.arc(from, to, strip_points);
    Points refined;
    for (int i = 0; i + 1 < strip_points; ++i) {
        const double span = std::abs(pe_delta(arc[i].x - arc[i + 1].x));
        if (std::abs(arc[i].y) > polar && span > degrees(0.25)) {
            // A span of 0.55° gives 6 points, of which 5 are kept, since the next round adds the
            // end.
            const Points fine =
                sphere.arc(arc[i], arc[i + 1], static_cast<int>(span / degrees(0.1) + 1));
            refined.insert(refined.end(), fine.begin(), fine.end() - 1);
        } else {
            refined.push_back(arc[i]);
        }
    }
    return refined;
}

// Leads a closed outline along the pole wherever it crosses the 180th meridian.
Points kept_within_one_turn(const Points& outline) {
    Points result{outline.front()};
    for (std::size_t i = 1; i < outline.size(); ++i) {
        const Point point = outline[i], before = result.back();
        // A jump of more than a half turn means that the 180th meridian was crossed, not that the
        // outline is that wide.
        if (std::abs(point.x - before.x) <= PE_PI) {
            result.push_back(point);
            continue;
        }
        const double side = pe_sign(point.y), x = side * PE_PI, pole = side * PE_HALF_PI;
        // The crossing takes the latitude farther from the pole, say 89.8° of 89.8° and 89.9°. A
        // point on the 180th meridian itself gives its own latitude instead, and is dropped, as
        // one of the four inserted points stands for it.
        double y = std::abs(before.y) > std::abs(point.y) ? point.y : before.y;
        if (pe_is_pi(point.x)) {
            y = point.y;
        } else if (pe_is_pi(before.x)) {
            y = before.y;
            result.pop_back();
        }
        result.insert(result.end(), {{-x, y}, {-x, pole}, {x, pole}, {x, y}});
        if (!pe_is_pi(point.x))
            result.push_back(point);
    }
    return result;
}

Part oblique_strip(const Baseline& baseline, Point from, Point to) {
    const Sphere sphere = baseline.sphere;
    // Longitudes are counted from the middle of the strip, which keeps it away from the 180th
    // meridian unless it goes around a pole.
    const double longitude = antipode_of(baseline.middle).x;
    from.x = pe_delta(from.x - longitude);
    to.x = pe_delta(to.x - longitude);
    const Points arc = refined_arc(sphere, from, to, baseline.angle);
    const int last = static_cast<int>(arc.size()) - 1;
    const auto left_of = [=](Point point, Point goal) {
        return sphere.travel(point, strip_half_width, sphere.azimuth(point, goal) - PE_HALF_PI);
    };

    Points points;
    // Clockwise: around `from`, along the left side to `to`, around `to`, and back along the other
    // side, which is the left one when facing `from`.
    append_strip_end(points, sphere, from, sphere.azimuth(from, to) + PE_HALF_PI, 18);
    append_each(points, 0, last - 1, [&](int i) { return left_of(arc[i], to); });
    append_strip_end(points, sphere, to, sphere.azimuth(to, from) + PE_HALF_PI, 18);
    append_each(points, 0, last - 1, [&](int i) { return left_of(arc[last - i], from); });
    // The outline is closed for a moment so that its last edge is checked for a crossing too.
    points.push_back(points.front());

    points = kept_within_one_turn(points);
    points.pop_back();
    for (Point& point : points)
        point.x += longitude;
    // Counted in a statement of its own, before the points are moved away.
    const int copies = copies_for(points);
    return hole(std::move(points), copies);
}

Part pe_hzn_two_point_equidistant_horizon_gcs(const double* sph, const double* parm) {
    const Baseline baseline(sph, parm);
    // Opposite control points have no single arc between them, so the region is empty. The negated
    // comparison also catches an angle that is not a number.
    if (!(baseline.angle < PE_PI) || pe_is_pi(baseline.angle))
        return {};
    // With both points in one place the strip shrinks to the antipode, and a circle of nearly 180°
    // leaves out just that.
    if (pe_is_tiny(baseline.angle))
        return pe_horizon_gcs_circle_setup(sph[0], 0, baseline.middle.x, baseline.middle.y,
                                           PE_PI - margin, 0.25);

    Point first = antipode_of(baseline.first), second = antipode_of(baseline.second);
    if (pe_is_half_pi(first.y) || pe_is_half_pi(second.y)) {
        // Makes `first` the end at the pole.
        if (std::abs(second.y) > std::abs(first.y))
            std::swap(first, second);
        return strip_to_pole(baseline.sphere, pe_sign(first.y), second);
    }
    // Ends on opposite meridians have their arc over a pole, where azimuths cannot guide the
    // strip. It is the pole on the side of the arc's middle, whose latitude is
    // `-baseline.middle.y`.
    if (pe_is_pi(pe_delta(second.x - first.x))) {
        if (!(std::abs(first.x) < std::abs(second.x)))
            std::swap(first, second);
        return strip_over_pole(baseline.sphere, pe_sign(-baseline.middle.y), first, second);
    }
    return oblique_strip(baseline, second, first);
}

Part pe_hzn_two_point_equidistant_horizon_pcs(const double* sph, const double* parm) {
    const Baseline baseline(sph, parm);
    return project(pe_is_tiny(baseline.angle)
                       ? pe_horizon_pcs_circle_setup(sph[0], 0, baseline.middle.x,
                                                     baseline.middle.y, PE_PI - margin, 0.25)
                       : ring_around_rest(pe_hzn_two_point_equidistant_horizon_gcs(sph, parm)),
                   pe_prj_two_point_equidistant_vector, sph, parm);
}

std::optional<Description> describe_two_point_equidistant(const double* sph, const double* parm) {
    const Part region = pe_hzn_two_point_equidistant_horizon_gcs(sph, parm);
    if (region.points.empty())
        return {};
    const auto [sphere, first, second, middle, angle] = Baseline(sph, parm);
    // Where the middle is a pole its longitude says nothing, so the meridian at right angles to
    // the baseline is taken: points at 0° and 180°, both 60° north, give 180° + 90°, folded to
    // -90°.
    double meridian = middle.x;
    if (pe_is_tiny(angle))
        meridian = first.x;
    else if (pe_eq(first.y, second.y) && pe_is_pi(pe_delta(first.x - second.x)) &&
             pe_is_half_pi(middle.y))
        meridian = pe_delta((middle.y > 0 ? second.x : first.x) + PE_HALF_PI);
    return Description{meridian, poles_of(region)};
}

} // namespace

constinit const pe_hzn_vector_t pe_hzn_two_point_equidistant_vector =
    entry<pe_hzn_two_point_equidistant_horizon_gcs, pe_hzn_two_point_equidistant_horizon_pcs,
          describe_two_point_equidistant>(
        43031, defaults_with<PE_PAR_LONGITUDE_OF_1ST_POINT, PE_PAR_LONGITUDE_OF_2ND_POINT,
                             PE_PAR_LATITUDE_OF_1ST_POINT, PE_PAR_LATITUDE_OF_2ND_POINT>);

} // namespace Pe_horizons
