/*
 * Adds up the signed strips between edges and equator, per unit of squared radius, and scales the
 * sum to square metres at the end. Chords and curved edges share the polar plane: latitudes become
 * authalic, then triangles towards the nearer pole give the sector to subtract from the
 * hemisphere's share. Curved edges refine those triangles with points along the curve. Loxodromes
 * need no such points, as their mean height over longitude has a closed form on the spheroid
 * itself.
 */
#include "core/geometry/geodesic/ring_areas.h"

#include "core/geometry/curves/kahan_summator.h"
#include "core/geometry/curves/math_utils.h"
#include "core/pe_rs/geodesy/radii.h"

namespace Vorl_runtimecore::Geometry {
namespace {

// The polar equal-area projection of the unit sphere, around the pole that is nearer to an edge.
// Unlike longitude and latitude, it shows a curve that passes close to that pole as a smooth one.
class Polar_plane {
public:
    struct Place {
        double longitude;
        double radius;
    };

    // All points are longitudes and authalic latitudes.
    Polar_plane(Point_2D from, Point_2D to) : side_(from.y + to.y >= 0 ? 1 : -1) {}

    // This radius makes plane areas equal to those on the sphere. At the equator it is 2 *
    // sin(45°) = sqrt(2), so a sector of one radian has the area 2 / 2 = 1, the same as one radian
    // of the hemisphere.
    Place place(Point_2D point) const {
        return {point.x, 2 * std::sin((PE_HALF_PI - side_ * point.y) / 2)};
    }

    // Between a chord and the pole.
    static double triangle(Place from, Place to) {
        return from.radius * to.radius * std::sin(to.longitude - from.longitude) / 2;
    }

    // Between an edge and the equator, given what lies between it and the pole.
    double strip(double longitude_span, double sector) const {
        // A hemisphere has the area 1 per radian, so what the sector leaves lies between edge and
        // equator. Where an edge runs past the equator, the sector exceeds that share and the far
        // part counts as negative, so the edge needs no split.
        return side_ * (longitude_span - sector);
    }

private:
    double side_;
};

// All areas are those on the unit sphere, of points with authalic latitudes.
bool follows_map(Point_2D from, Point_2D to) {
    // Chords fail in these cases. Beyond half a turn the sine in `triangle` changes sign, two
    // points of the equator one radian apart would give 1 - sin(1) = 0.16 instead of 0, and
    // opposite poles would get one hemisphere's whole strip. The 1e-12 lets a half turn with
    // rounding errors still pass as a chord.
    return std::abs(to.x - from.x) > PE_PI * (1 + 1e-12) || (from.y == 0 && to.y == 0) ||
           (pe_is_half_pi(from.y) && pe_is_half_pi(to.y));
}

double strip_under_chord(Point_2D from, Point_2D to) {
    if (follows_map(from, to))
        return (to.x - from.x) * (std::sin(from.y) + std::sin(to.y)) / 2;
    const Polar_plane plane(from, to);
    return plane.strip(to.x - from.x, Polar_plane::triangle(plane.place(from), plane.place(to)));
}

struct Loxodrome_area_constants {
    explicit Loxodrome_area_constants(double e2)
        : e(std::sqrt(e2)), one_minus_e2(1 - e2), atanh_ratio(Math_utils::atanh_u_over_u(e)),
          pole_height((1 + one_minus_e2 * atanh_ratio) / 2) {}

    double e;
    double one_minus_e2;
    double atanh_ratio;
    double pole_height;
};

// Of a latitude that is not negative. Its height is the area between it and the equator, per radian
// of longitude and squared semi-major axis.
struct Loxodrome_area_variables {
    // Within about 1e-8 radians of the pole `s` rounds to 1, and that is how the code below knows
    // a pole. `isometric` can't serve for this, as the tangent of the rounded half pi is finite.
    Loxodrome_area_variables(const Loxodrome_area_constants& c, double latitude)
        : s(std::sin(latitude)), w((1 + c.e * s) * (1 - c.e * s)),
          psi_s(std::asinh(std::tan(latitude))), psi_e(std::atanh(c.e * s)),
          isometric(psi_s - c.e * psi_e),
          height(c.one_minus_e2 / 2 * s * (1 / w + Math_utils::atanh_u_over_u(c.e * s))) {}

    double s, w, psi_s, psi_e, isometric, height;
};

// The mean height of a loxodrome within one hemisphere, over its longitude.
double mean_loxodrome_height(const Loxodrome_area_constants& c, const Loxodrome_area_variables& v1,
                             const Loxodrome_area_variables& v2) {
    if (v1.s == 1 || v2.s == 1)
        return c.pole_height;
    const double rise = v2.isometric - v1.isometric;
    if (std::abs(rise) < 3e-3) {
        // The closed form cancels here, while the trapezoid with its end correction is good to
        // 1e-12.
        const auto slope = [](const Loxodrome_area_variables& v) { return (1 - v.s * v.s) / v.w; };
        return (v1.height + v2.height) / 2 + rise * (slope(v1) - slope(v2)) / 12;
    }

    const auto dilogarithms = [&](double s) {
        const auto li = [&](double z) { return Math_utils::dilogarithm_ez_over_e(z, c.e); };
        return li((1 - s) / (1 + c.e)) + li((1 + s) / (1 + c.e)) - li((s - 1) / (1 - c.e)) -
               li(-(1 + s) / (1 - c.e));
    };
    const double psi_e_rise = v2.psi_e - v1.psi_e;
    const double x = -2 * c.atanh_ratio * (std::log((1 + v2.s) / (1 + v1.s)) - c.e * psi_e_rise);
    const double y = rise / c.one_minus_e2;
    const double z = (x / c.atanh_ratio + std::log(v2.w / v1.w)) / c.one_minus_e2;
    const double b = 1 / v1.w - 1 / v2.w + z - (v1.psi_e + v2.psi_e) * psi_e_rise + x +
                     (dilogarithms(v2.s) - dilogarithms(v1.s)) / 2;
    // Height grows with latitude, so a mean outside the two end heights can only come from
    // rounding.
    return std::clamp(c.pole_height + b / (4 * y), std::min(v1.height, v2.height),
                      std::max(v1.height, v2.height));
}

} // namespace

Authalic_sphere::Authalic_sphere(const Geodetic_spheroid& spheroid)
    : e2_(spheroid.e2), sqr_radius_(std::pow(pe_auth_r(spheroid.semi_major, spheroid.e2), 2)) {
    pe_beta_authalic_constants(&constants_, PE_AUX_ALL, e2_);
}

double chord_edges_area(const Geodetic_context& context, const Multi_path& rings) {
    const Authalic_sphere sphere(context);
    const double u = context.unit_factor;
    Kahan_summator area;
    for_each_edge(
        rings,
        [&](Point_2D point) {
            return Point_2D{point.x * u, sphere.latitude(point.y * u)};
        },
        [&](Point_2D from, Point_2D to) { area.add(strip_under_chord(from, to)); });
    return area.sum * sphere.sqr_radius();
}

double curved_edges_area(const Geodetic_context& context, const Multi_path& rings,
                         Geodetic_curve::Type curve, Progress_tracker* tracker) {
    struct Vertex {
        Point_2D geodetic;
        Point_2D authalic;
    };
    const Authalic_sphere sphere(context);
    const auto vertex_at = [&](Point_2D point) {
        return Vertex{point, {point.x, sphere.latitude(point.y)}};
    };
    const double u = context.unit_factor;
    // In square radians of the map. A square of one degree has 3.05e-4, which gives 3e-15 on the
    // unit sphere or about 0.12 square metres on the Earth. The limit holds for each piece, not
    // for the sum.
    const double tolerance = std::abs(rings.calculate_area_2D()) * u * u * 1e-11;
    const double short_edge = 50 / context.semi_major;

    Progress_counter progress(tracker, progress_interval);
    const auto strip = [&](const Vertex& from, const Vertex& to) {
        const Point_2D span = to.geodetic - from.geodetic;
        if (span.x == 0 || span.length() < short_edge || follows_map(from.authalic, to.authalic))
            return strip_under_chord(from.authalic, to.authalic);

        const Geodetic_arc arc = context.measure(from.geodetic, to.geodetic, curve);
        const Geodetic_ray ray(context, from.geodetic, arc.forward_azimuth, curve);
        const Polar_plane plane(from.authalic, to.authalic);
        const auto place_at = [&](double t) {
            progress.step();
            return plane.place(vertex_at(ray.at(t * arc.distance)).authalic);
        };
        constexpr auto triangle = Polar_plane::triangle;
        // The ends come from the vertices and not from the ray, so neighbouring edges meet in the
        // same place. Longitudes from the ray may be whole turns off, since only the sine of their
        // difference counts; the span is taken from the vertices.
        const Polar_plane::Place start = plane.place(from.authalic), end = plane.place(to.authalic);
        const double length = arc.distance / context.semi_major;
        if (length < 5e-4) {
            // Up to 3 km the curve is as good as a parabola.
            const Polar_plane::Place middle = place_at(0.5);
            // Halving cuts the error of the triangles to about a quarter. If the whole is off by 4
            // and the halves by 1, they differ by 3, and a third of that is the error left.
            const double halves = triangle(start, middle) + triangle(middle, end);
            return plane.strip(span.x, halves + (halves - triangle(start, end)) / 3);
        }
        // Rings with next to no area have a tolerance near 0, and rounding alone would then keep
        // the pieces splitting down to the narrowest.
        const double rounding_noise = length * 1e-14;
        return plane.strip(
            span.x, sum_over_pieces(start, end, tolerance + rounding_noise, place_at, triangle));
    };

    Kahan_summator area;
    for_each_edge(
        rings, [&](Point_2D point) { return vertex_at(point * u); },
        [&](const Vertex& from, const Vertex& to) { area.add(strip(from, to)); });
    return area.sum * sphere.sqr_radius();
}

double loxodrome_area_(const Geodetic_context& context, const Multi_path& rings) {
    struct Vertex {
        double longitude;
        double side; // of the equator: 1, -1 or 0
        Loxodrome_area_variables mirrored_north;
    };
    const Loxodrome_area_constants constants(context.e2);
    const Loxodrome_area_variables equator(constants, 0);
    const auto vertex_at = [&](Point_2D point) {
        // The conversion may round to slightly more than half pi, where the tangent turns
        // negative, hence the limit below.
        point *= context.unit_factor;
        return Vertex{point.x,
                      double((point.y > 0) - (point.y < 0)),
                      {constants, std::min(std::abs(point.y), PE_HALF_PI)}};
    };
    const auto mean_height = [&](const Vertex& from, const Vertex& to) {
        const Loxodrome_area_variables &v1 = from.mirrored_north, &v2 = to.mirrored_north;
        if (from.side * to.side >= 0)
            return std::copysign(mean_loxodrome_height(constants, v1, v2), from.side + to.side);
        if (v1.s == 1 && v2.s == 1)
            return quiet_nan;
        // Longitude grows evenly with the isometric latitude, which is infinite at a pole.
        const double before_equator = v1.s == 1   ? 1
                                      : v2.s == 1 ? 0
                                                  : v1.isometric / (v1.isometric + v2.isometric);
        // Each part weighs by its share of the longitude: isometric latitudes of 0.3 and 0.1 put
        // 0.75 of it before the equator. The side makes the southern part negative.
        return from.side * before_equator * mean_loxodrome_height(constants, v1, equator) +
               to.side * (1 - before_equator) * mean_loxodrome_height(constants, equator, v2);
    };

    Kahan_summator area;
    for_each_edge(rings, vertex_at, [&](const Vertex& from, const Vertex& to) {
        // A meridian adds nothing, and skipping it keeps the NaN for an edge from pole to pole out
        // of the sum.
        if (from.longitude != to.longitude)
            area.add((to.longitude - from.longitude) * mean_height(from, to));
    });
    return area.sum * context.semi_major * context.semi_major;
}

} // namespace Vorl_runtimecore::Geometry
