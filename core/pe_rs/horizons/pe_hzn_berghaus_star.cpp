// The Berghaus star cuts the far hemisphere along five great circles through its antipode.

#include "core/pe_rs/geodesy/latitudes.h"
#include "core/pe_rs/geodesy/radii.h"
#include "core/pe_rs/horizons/builders.h"
#include "core/pe_rs/horizons/entries.h"

namespace Pe_horizons {
namespace {

// The oblique star is drawn on the unit sphere of rectifying latitudes.
constexpr Sphere star_sphere{1};
// An arc on the unit sphere, thus in radians. The holes and the projected ring share it, which
// keeps the two outlines in step.
constexpr double star_cut_half_width = 50 * margin;

// Past 85° north or south the step drops from 0.1° to 0.025°, so that a quarter circle gets 3600
// steps instead of 900.
double star_step(const double* parm) {
    return degrees(std::abs(parm[PE_SLOT_LATITUDE_OF_ORIGIN]) > degrees(85) ? 0.025 : 0.1);
}

int points_over(double arc, double step) {
    // Rounds to the nearest number of steps and adds one for the far end: 90° at 0.1° gives 901
    // points, 0.01° at 0.1° gives 1.
    return static_cast<int>(arc / step + 0.5) + 1;
}

void rectifying_to_geodetic(Points& points, double e2) {
    pe_rectifying_consts_t constants;
    pe_mu_rectifying_constants(&constants, PE_AUX_INVERSE, e2);
    for (Point& point : points)
        point.y = pe_mu_to_phi_wconst(&constants, e2, point.y);
}

// Pointed at `start`, square at `end`; longitudes take the sign of `side`.
Points star_cut(Point start, Point end, int count, double side) {
    const Points path = star_sphere.arc(start, end, count);
    // Slot 0 keeps `start`. A path of 3 points gives 5 slots: 1 and 2 run along one side, 4 and 3
    // along the other, and the line from 2 to 3 is the square end.
    Points outline(2 * path.size() - 1, start);
    for (std::size_t i = 1; i < path.size(); ++i) {
        // Looking back works at the last point too, which has no next one.
        const double backwards = star_sphere.azimuth(path[i], path[i - 1]);
        const auto beside = [&](double turn) {
            Point point = star_sphere.travel(path[i], star_cut_half_width, backwards + turn);
            // Keeps the outline from tearing at 180°: with a side of 1, a longitude of -179°
            // becomes 181°.
            if (pe_sign(point.x) != side)
                point.x += side * PE_TWO_PI;
            return point;
        };
        outline[i] = beside(PE_HALF_PI);
        outline[outline.size() - i] = beside(-PE_HALF_PI);
    }
    return outline;
}

// Along longitude 0 to the north pole, pointed at both ends.
Points star_cut_to_pole(double latitude, int count) {
    // Needs a count of at least 2, or this divides by zero. A count of 3 puts one point on each
    // side, halfway up.
    const double step = (PE_HALF_PI - latitude) / (count - 1);
    const auto beside = [=](int i, double azimuth) {
        return star_sphere.travel({0, latitude + i * step}, star_cut_half_width, azimuth);
    };
    Points outline{{0, latitude}};
    append_each(outline, 1, count - 2, [=](int i) { return beside(i, -PE_HALF_PI); });
    outline.push_back({0, PE_HALF_PI});
    // Down the east side in reverse, from index count - 2 to 1, so that the outline does not cross
    // itself.
    append_each(outline, 1, count - 2, [=](int i) { return beside(count - 1 - i, PE_HALF_PI); });
    return outline;
}

Points shifted(Points points, double longitude) {
    for (Point& point : points)
        point.x += longitude;
    return points;
}

// Takes one of the four slanting cuts to its meridian, within half a turn of longitude 0.
Part placed_star_cut(Points outline, double meridian) {
    const std::size_t end = outline.size() / 2;
    // The middle of the cut decides the turn. A cut from 90° to 180° with the meridian at 100° has
    // its middle at 235°, so the shift is 100° - 360° = -260° and the cut runs from -170° to -80°.
    const double middle = meridian + outline[0].x + pe_delta(outline[end].x - outline[0].x) / 2;
    outline = shifted(std::move(outline),
                      meridian - (std::abs(middle) > PE_PI ? pe_sign(middle) * PE_TWO_PI : 0));
    // Read before the move below, since the arguments of one call are evaluated in no fixed order.
    const int copies = copies_for(outline);
    return hole(std::move(outline), copies);
}

Parts oblique_star_cuts(const double* sph, const double* parm) {
    const Point centre{0, pe_phi_to_mu(sph[1], parm[PE_SLOT_LATITUDE_OF_ORIGIN])};
    const Point antipode{PE_PI, -centre.y};
    const double meridian = pe_delta(parm[PE_SLOT_CENTRAL_MERIDIAN]), step = star_step(parm);
    // Puts such shapes within half a turn of longitude 0: a meridian of 100° gives -260° and a
    // shape at -80°, one of -100° gives a shape at 80°.
    const double back = meridian > 0 ? meridian - PE_TWO_PI : meridian; // for shapes around 180°
    // A centre that reaches a pole on this sphere gets no oblique cuts. The negated test also
    // catches a NaN.
    if (!(std::abs(centre.y) < PE_HALF_PI))
        return {};

    // From a centre in the south the first cut crosses the north pole, and comes in three pieces.
    const Point first{PE_PI, PE_HALF_PI - std::max(centre.y, 0.0)};
    // A cut starts 90° from the centre. For a centre at 30° north that is latitude 60° beyond the
    // pole, and the cut runs down to the antipode at -30°. For one at 30° south this piece covers
    // the 60° from the pole to the antipode at 30°, and the other 30° are added further down.
    Parts parts{
        hole(shifted(star_cut(first, antipode, points_over(first.y - antipode.y, step), 1), back),
             meridian < margin ? PE_REPLICATE_BOTH : PE_REPLICATE_WEST)};
    // With the first cut at azimuth 0 these stand 72° apart. The sign of the azimuth is also the
    // side of the centre on which the cut lies.
    for (const double azimuth : {72, -72, 144, -144}) {
        const Point start = star_sphere.travel(centre, PE_HALF_PI, degrees(azimuth));
        parts.push_back(placed_star_cut(
            star_cut(start, antipode, points_over(PE_HALF_PI, step), pe_sign(azimuth)), meridian));
    }
    if (centre.y < 0) {
        // A centre 0.01° south of the equator would give a count of 1 and a zero divisor; 3 is the
        // least that gives the piece any width.
        const int count = std::max(points_over(-centre.y, step), 3);
        parts.push_back(hole(shifted(star_cut_to_pole(PE_HALF_PI + centre.y, count), meridian),
                             meridian < margin ? PE_REPLICATE_BOTH : PE_REPLICATE_WEST));
        // Both pieces narrow to a point at the pole, so a thin strip joins them there. It runs
        // west along its lower edge and back east along the pole. As it spans two full turns, it
        // depends on no meridian and asks for no copies.
        Points strip;
        append_each(strip, 0, 720, [](int i) {
            return Point{degrees(360 - i), PE_HALF_PI - margin};
        });
        strip.insert(strip.end(), {{-PE_TWO_PI, PE_HALF_PI}, {PE_TWO_PI, PE_HALF_PI}});
        parts.push_back(hole(std::move(strip), PE_REPLICATE_NONE));
    }

    // Joins the square ends of the cuts around the antipode. It is built at longitude 0 and then
    // moved, to stay clear of the wrap at 180°.
    Points circle;
    append_each(circle, 0, 359, [&](int i) {
        const Point point = star_sphere.travel({0, antipode.y}, star_cut_half_width, degrees(i));
        return Point{point.x + PE_PI + back, point.y};
    });
    parts.push_back(hole(std::move(circle), copies_around(PE_PI + back, 0)));

    // Comes last, as the parts above are all built in rectifying latitudes. Longitudes are the
    // same in both.
    for (Part& part : parts)
        rectifying_to_geodetic(part.points, sph[1]);
    return parts;
}

Parts pe_hzn_berghaus_star_horizon_gcs(const double* sph, const double* parm) {
    const double latitude = parm[PE_SLOT_LATITUDE_OF_ORIGIN];
    if (!pe_is_half_pi(latitude))
        return oblique_star_cuts(sph, parm);
    // Both arrays must keep the same length, or the conditional expression in the loop no longer
    // yields an array to walk through.
    constexpr double north[] = {36, -36, 108, -108, 180}, south[] = {0, 72, -72, 144, -144};
    const double meridian = pe_delta(parm[PE_SLOT_CENTRAL_MERIDIAN]);
    Parts parts;
    for (const double cut : latitude > 0 ? north : south)
        parts.push_back(meridian_cut(pe_delta(meridian + degrees(cut)), -pe_sign(latitude)));
    return parts;
}

Part polar_star_ring() {
    Points points;
    // Walks west from each tip at the south pole to the cut 36° further on: tips 0°, -72°, -144°
    // and cuts -36°, -108°, -180°, as in the northern star above.
    for (const double tip : {0, -72, -144, 144, 72}) {
        points.push_back({degrees(tip), -PE_HALF_PI});
        append_notch(points, degrees(tip - 36), -1);
    }
    return ring(std::move(points));
}

// As far off the cuts as the holes of an oblique star are.
Part oblique_star_ring(const double* sph, const double* parm) {
    const int steps = points_over(PE_HALF_PI, star_step(parm)) - 1;
    Points edge;
    append_each(edge, 1, steps - 1, [=](int i) {
        return star_sphere.travel({0, PE_HALF_PI * i / steps - PE_HALF_PI}, star_cut_half_width,
                                  PE_HALF_PI);
    });
    rectifying_to_geodetic(edge, sph[1]);

    Points points;
    // Each cut adds a tip, the edge upwards, the notch and the mirrored edge downwards. With 900
    // steps that is 1 + 899 + 1 + 899 = 1800 points, or twice the steps.
    points.reserve(10 * steps + 1);
    for (const double cut :
         {degrees(180), degrees(108), degrees(36), degrees(-36), degrees(-108)}) {
        points.push_back({pe_delta(cut + degrees(36)), -PE_HALF_PI});
        for (const Point point : edge)
            points.push_back({cut + point.x, point.y});
        // Needs no conversion, since the equator has latitude 0 in both kinds of latitude; the
        // same goes for the tips at the pole.
        points.push_back({cut, 0});
        for (auto point = edge.rbegin(); point != edge.rend(); ++point)
            points.push_back({cut - point->x, point->y});
    }
    return ring(std::move(points));
}

// The star is the same in every aspect, so it is drawn around the north pole.
Part pe_hzn_berghaus_star_horizon_pcs(const double* sph, double* parm) {
    // Must come before the latitude is overwritten, which decides the shape and the step.
    Part star = pe_is_half_pi(parm[PE_SLOT_LATITUDE_OF_ORIGIN]) ? polar_star_ring()
                                                                : oblique_star_ring(sph, parm);
    parm[PE_SLOT_LATITUDE_OF_ORIGIN] = PE_HALF_PI;
    return project_centred(std::move(star), pe_prj_berghaus_star_vector, sph, parm);
}

// The outermost points, from -144° to 144° by 72°. Changes the latitude in `parm` as the projected
// horizon does, so that both are drawn around the same pole.
Points star_tips(const double*, double* parm) {
    parm[PE_SLOT_LATITUDE_OF_ORIGIN] = PE_HALF_PI;
    Points tips;
    append_each(tips, -2, 2, [](int i) { return Point{degrees(72 * i), -PE_HALF_PI}; });
    return tips;
}

Description describe_berghaus_star(const double*, const double* parm) {
    const double latitude = parm[PE_SLOT_LATITUDE_OF_ORIGIN];
    // The cut that runs north decides: from a centre on the equator it starts at the north pole,
    // from one in the south it passes through it. The south pole lies at azimuth 180°, midway
    // between the cuts at 144° and -144°, and is on the outline when it is the antipode itself.
    const Pole north = latitude > 0    ? Pole::point_inside
                       : latitude == 0 ? Pole::point_on_outline
                                       : Pole::outside;
    const Pole south = pe_eq(latitude, PE_HALF_PI) ? Pole::point_on_outline : Pole::point_inside;
    return {parm[PE_SLOT_CENTRAL_MERIDIAN],
            poles(north, south) | edge_duplicated | entire_world | upright};
}

} // namespace

constinit const pe_hzn_vector_t pe_hzn_berghaus_star_vector =
    entry<pe_hzn_berghaus_star_horizon_gcs, pe_hzn_berghaus_star_horizon_pcs,
          describe_berghaus_star>(
        43060,
        defaults_with<PE_PAR_CENTRAL_MERIDIAN, PE_PAR_LATITUDE_OF_ORIGIN, PE_PAR_XY_PLANE_ROTATION>,
        extent_from<star_tips>);

} // namespace Pe_horizons
