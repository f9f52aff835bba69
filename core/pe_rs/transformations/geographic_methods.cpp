// The geographic methods that need no grid.

#include "core/pe_rs/transformations/geographic_methods.h"

#include "core/pe_rs/geodesy/radii.h"
#include "core/pe_rs/projections/parameter_list.h"

#include <algorithm>
#include <array>

namespace {

using Geocentric = std::array<double, 3>;

// Relies on the x, y and z slots following one another.
Geocentric three_values(const double* parm, int first_slot) {
    return {parm[first_slot], parm[first_slot + 1], parm[first_slot + 2]};
}

// x ↦ matrix·x + offset, where the matrix is a rotation times a scale.
struct Similarity {
    Geocentric operator()(const Geocentric& x) const {
        const auto row = [&](int i) {
            return matrix[i][0] * x[0] + matrix[i][1] * x[1] + matrix[i][2] * x[2] + offset[i];
        };
        return {row(0), row(1), row(2)};
    }

    // A rotation times a scale s is undone by its transpose divided by s². All rows have the
    // length s, so the first is enough to find s²: with a scale of 2 it is 4, and an entry of 2
    // becomes 2 / 4 = 0.5.
    Similarity inverse() const {
        const Geocentric& row = matrix[0];
        const double squared_scale = row[0] * row[0] + row[1] * row[1] + row[2] * row[2];
        Similarity back;
        for (int i = 0; i < 3; ++i) {
            for (int j = 0; j < 3; ++j)
                back.matrix[i][j] = matrix[j][i] / squared_scale;
        }
        // The offset of `back` is still zero at this point, so the call applies the matrix alone
        // and yields the inverse matrix times the negated offset. The matrix must be complete
        // before this line.
        back.offset = back({-offset[0], -offset[1], -offset[2]});
        return back;
    }

    std::array<Geocentric, 3> matrix{{{1, 0, 0}, {0, 1, 0}, {0, 0, 1}}};
    Geocentric offset{};
};

// The matrix keeps its default, the identity.
Similarity translation(const double* parm) {
    return {.offset = three_values(parm, PE_SLOT_X_AXIS_TRANSLATION)};
}

// Whether the angles turn the axes or the points.
constexpr double turns_frame = 1, turns_position = -1;

// Expects radians and a scale difference as a fraction, so 5e-6 gives m = 1.000005. The matrix
// turns about x first, then y, then z. A `sense` of -1 has the effect of negating all three
// angles, as only the sines change sign. With rz alone, the point (1, 0, 0) goes to (cos rz, -sin
// rz, 0) when the frame turns and to (cos rz, sin rz, 0) when the position does.
Similarity helmert(const double* parm, double sense) {
    const auto [rx, ry, rz] = three_values(parm, PE_SLOT_X_AXIS_ROTATION);
    const double sx = sense * std::sin(rx), sy = sense * std::sin(ry), sz = sense * std::sin(rz);
    const double cx = std::cos(rx), cy = std::cos(ry), cz = std::cos(rz);
    const double m = 1 + parm[PE_SLOT_SCALE_DIFFERENCE];
    Similarity map = translation(parm);
    map.matrix[0] = {m * cy * cz, m * (cx * sz + sx * sy * cz), m * (sx * sz - cx * sy * cz)};
    map.matrix[1] = {-m * cy * sz, m * (cx * cz - sx * sy * sz), m * (sx * cz + cx * sy * sz)};
    map.matrix[2] = {m * sy, -m * sx * cy, m * cx * cy};
    return map;
}

// Rotates and scales the distance from the origin o instead of the whole position: x goes to M(x -
// o) + t + o, so o itself only moves by the translation t.
Similarity helmert_about_origin(const double* parm) {
    const Geocentric origin = three_values(parm, PE_SLOT_X_COORDINATE_OF_ROTATION_ORIGIN);
    Similarity map = helmert(parm, turns_frame);
    // While it is applied to -o, the map still has the translation as its offset, so this gives t
    // - M·o; the loop then adds o.
    map.offset = map({-origin[0], -origin[1], -origin[2]});
    for (int i = 0; i < 3; ++i)
        map.offset[i] += origin[i];
    return map;
}

template <typename Map>
int through_geocentric(const Map& map, const double* from, const double* to, int n,
                       double (*coord)[2], double* heights) {
    // In blocks, one stage at a time: within a point each step waits for the one before, and the
    // processor only overlaps the points when the loops are short.
    constexpr int block = 64;
    Geocentric moved[block];
    // For 150 points the blocks are 64, 64 and 22. With no points the loop is skipped and 0 is
    // returned.
    for (int first = 0, count; first < n; first += count) {
        count = std::min(block, n - first);
        // Reads coordinates and heights of the whole block before the second loop overwrites them.
        // Without heights, points start on the spheroid `from`.
        for (int i = 0; i < count; ++i) {
            const auto [lam, phi] = coord[first + i];
            Geocentric x;
            pe_curv_to_cart(from[0], from[1], phi, lam, heights ? heights[first + i] : 0, &x[0],
                            &x[1], &x[2]);
            moved[i] = map(x);
        }
        for (int i = 0; i < count; ++i) {
            auto& [lam, phi] = coord[first + i];
            // Without heights, the height above the new spheroid is computed all the same and
            // dropped.
            double unwanted;
            pe_cart_to_curv(to[0], to[1], moved[i][0], moved[i][1], moved[i][2], &phi, &lam,
                            heights ? &heights[first + i] : &unwanted);
        }
    }
    return n;
}

// Where the vertical of one spheroid through its point `x` meets the other, to which `map` leads.
Geocentric moved_onto(const double* to, const Similarity& map, const Geocentric& x,
                      const double* from) {
    // On the spheroid x² + y² + z² / (1 - e²) = a², so with this product a point belongs to it
    // exactly when its product with itself is to[0]².
    const auto product = [&](const Geocentric& a, const Geocentric& b) {
        return a[0] * b[0] + a[1] * b[1] + a[2] * b[2] / (1 - to[1]); // round on that spheroid
    };
    Geocentric point = map(x);
    // The vertical at x has the direction (x, y, z / (1 - e²)), and this is the image of x plus
    // that vector. In the difference below the offset of the map cancels, which leaves the mapped
    // vertical.
    const Geocentric above = map({2 * x[0], 2 * x[1], x[2] * (1 + 1 / (1 - from[1]))});
    const Geocentric up{above[0] - point[0], above[1] - point[1], above[2] - point[2]};
    const double a = product(up, up), b = product(up, point);
    const double c = product(point, point) - to[0] * to[0];
    // Solves a·s² + 2b·s + c = 0 for the s that puts point + s·up on the spheroid. This form of
    // the root gives the crossing nearest to the point and doesn't subtract nearly equal numbers
    // when c is small. On a sphere of radius 1, the point (1.1, 0, 0) with up = (1, 0, 0) has a =
    // 1, b = 1.1 and c = 0.21, so s = -0.21 / 2.1 = -0.1 and the point lands at 1.
    const double steps = -c / (b + std::sqrt(b * b - a * c));
    for (int i = 0; i < 3; ++i)
        point[i] += steps * up[i];
    return point;
}

// Points without heights lie on the second spheroid, mostly that of GPS, as the inverse takes them.
// If the first spheroid were taken here, they would creep away with every journey there and back.
int forward_through_geocentric(const Similarity& map, const double* sph1, const double* sph2, int n,
                               double (*coord)[2], double* heights) {
    // With heights the position in space is fully known, and the map is applied as it is.
    if (heights)
        return through_geocentric(map, sph1, sph2, n, coord, heights);
    // The result lies on the image of the point's own vertical. The inverse brings it back to that
    // vertical, along which longitude and latitude don't change, so the journey ends where it
    // began.
    return through_geocentric([&](const Geocentric& x) { return moved_onto(sph2, map, x, sph1); },
                              sph1, sph2, n, coord, heights);
}

// A shift across a pole stops at the pole; the longitude isn't turned to the other side.
void move_point(double (&point)[2], double delta_lam, double delta_phi) {
    point[0] = pe_delta(point[0] + delta_lam);
    point[1] = std::clamp(point[1] + delta_phi, -PE_HALF_PI, PE_HALF_PI);
}

enum class Molodensky_form { standard, abridged };

// Finds the shift of each point in metres to the east, north and up, then divides by the radii of
// curvature to get angles. `from` and `to` hold the semi-major axis and the squared eccentricity.
int molodensky(Molodensky_form form, const Geocentric& shift, const double* from, const double* to,
               int n, double (*coord)[2], double* heights) {
    const double a = from[0], e2 = from[1], b_over_a = std::sqrt(1 - e2);
    // As f = 1 - b/a, the difference of the flattenings is the old b/a minus the new one.
    const double delta_a = to[0] - a, delta_f = b_over_a - std::sqrt(1 - to[1]);
    for (int i = 0; i < n; ++i) {
        const double sin_lam = std::sin(coord[i][0]), cos_lam = std::cos(coord[i][0]);
        const double sin_phi = std::sin(coord[i][1]), cos_phi = std::cos(coord[i][1]);
        // At the equator w is 1, so `across` is a and `along` is a(1 - e²).
        const double w = std::sqrt(1 - e2 * sin_phi * sin_phi);
        const double across = a / w, along = across * (1 - e2) / (w * w); // radii of curvature

        // Resolves the translation along the local directions; `outwards` is its part away from
        // the earth's axis. At longitude 0 and latitude 0, a shift (x, y, z) gives up = x, east =
        // y and north = z, before the change of spheroid adds its terms.
        const double outwards = shift[0] * cos_lam + shift[1] * sin_lam;
        const double east = shift[1] * cos_lam - shift[0] * sin_lam;
        double north = shift[2] * cos_phi - outwards * sin_phi;
        double up = outwards * cos_phi + shift[2] * sin_phi;
        double height = 0;
        if (form == Molodensky_form::standard) {
            // Only the standard form lets the height enter the radii below. The abridged form
            // leaves it at 0, though it still updates the heights.
            height = heights ? heights[i] : 0;
            north += sin_phi * cos_phi *
                     (e2 / w * delta_a + (across * b_over_a + along / b_over_a) * delta_f);
            up += across * b_over_a * sin_phi * sin_phi * delta_f - w * delta_a;
        } else {
            // This is a·Δf + f·Δa, which stands in for the longer terms of the standard form.
            const double bulge = a * delta_f + (1 - b_over_a) * delta_a;
            north += 2 * bulge * sin_phi * cos_phi;
            up += bulge * sin_phi * sin_phi - delta_a;
        }
        // A metre to the east spans more longitude the nearer the pole, hence the division by the
        // cosine. At the pole itself that would divide by zero, so the longitude stays.
        move_point(coord[i], pe_is_tiny(cos_phi) ? 0 : east / ((across + height) * cos_phi),
                   north / (along + height));
        if (heights)
            heights[i] += up;
    }
    return n;
}

// The same angles for each point, so spheroids and heights play no part.
int move_points(double delta_lam, double delta_phi, int n, double (*coord)[2]) {
    for (int i = 0; i < n; ++i)
        move_point(coord[i], delta_lam, delta_phi);
    return n;
}

} // namespace

int pe_mth_geocentric_translation_fwd(const pe_object_t*, const double* sph1, const double* sph2,
                                      const double* parm, int n, double (*coord)[2],
                                      double* heights) {
    return forward_through_geocentric(translation(parm), sph1, sph2, n, coord, heights);
}

int pe_mth_geocentric_translation_inv(const pe_object_t*, const double* sph1, const double* sph2,
                                      const double* parm, int n, double (*coord)[2],
                                      double* heights) {
    // The inverse map leads from the second system to the first, so the spheroids change places.
    // It takes points without heights as lying on the second spheroid, where the forward function
    // leaves them.
    return through_geocentric(translation(parm).inverse(), sph2, sph1, n, coord, heights);
}

int pe_mth_bursa_wolf_fwd(const pe_object_t*, const double* sph1, const double* sph2,
                          const double* parm, int n, double (*coord)[2], double* heights) {
    return forward_through_geocentric(helmert(parm, turns_frame), sph1, sph2, n, coord, heights);
}

int pe_mth_bursa_wolf_inv(const pe_object_t*, const double* sph1, const double* sph2,
                          const double* parm, int n, double (*coord)[2], double* heights) {
    return through_geocentric(helmert(parm, turns_frame).inverse(), sph2, sph1, n, coord, heights);
}

int pe_mth_position_vector_fwd(const pe_object_t*, const double* sph1, const double* sph2,
                               const double* parm, int n, double (*coord)[2], double* heights) {
    return forward_through_geocentric(helmert(parm, turns_position), sph1, sph2, n, coord, heights);
}

int pe_mth_position_vector_inv(const pe_object_t*, const double* sph1, const double* sph2,
                               const double* parm, int n, double (*coord)[2], double* heights) {
    // The sense is that of the forward function, and the finished map is inverted. Flipping the
    // sense instead would undo the three turns in the wrong order and leave the translation as it
    // was.
    return through_geocentric(helmert(parm, turns_position).inverse(), sph2, sph1, n, coord,
                              heights);
}

int pe_mth_molodensky_badekas_fwd(const pe_object_t*, const double* sph1, const double* sph2,
                                  const double* parm, int n, double (*coord)[2], double* heights) {
    return forward_through_geocentric(helmert_about_origin(parm), sph1, sph2, n, coord, heights);
}

int pe_mth_molodensky_badekas_inv(const pe_object_t*, const double* sph1, const double* sph2,
                                  const double* parm, int n, double (*coord)[2], double* heights) {
    // Inverting the whole map also takes care of the origin, which is part of its offset by then.
    return through_geocentric(helmert_about_origin(parm).inverse(), sph2, sph1, n, coord, heights);
}

int pe_mth_molodensky_fwd(const pe_object_t*, const double* sph1, const double* sph2,
                          const double* parm, int n, double (*coord)[2], double* heights) {
    return molodensky(Molodensky_form::standard, translation(parm).offset, sph1, sph2, n, coord,
                      heights);
}

int pe_mth_molodensky_inv(const pe_object_t*, const double* sph1, const double* sph2,
                          const double* parm, int n, double (*coord)[2], double* heights) {
    // For a pure translation the inverse's offset is just the negated shift. Swapping the
    // spheroids reverses the differences of axis and flattening as well.
    return molodensky(Molodensky_form::standard, translation(parm).inverse().offset, sph2, sph1, n,
                      coord, heights);
}

int pe_mth_molodensky_abridged_fwd(const pe_object_t*, const double* sph1, const double* sph2,
                                   const double* parm, int n, double (*coord)[2], double* heights) {
    return molodensky(Molodensky_form::abridged, translation(parm).offset, sph1, sph2, n, coord,
                      heights);
}

int pe_mth_molodensky_abridged_inv(const pe_object_t*, const double* sph1, const double* sph2,
                                   const double* parm, int n, double (*coord)[2], double* heights) {
    return molodensky(Molodensky_form::abridged, translation(parm).inverse().offset, sph2, sph1, n,
                      coord, heights);
}

int pe_mth_geographic_2d_offset_fwd(const pe_object_t*, const double*, const double*,
                                    const double* parm, int n, double (*coord)[2], double*) {
    return move_points(parm[PE_SLOT_LONGITUDE_OFFSET], parm[PE_SLOT_LATITUDE_OFFSET], n, coord);
}

// A point that the forward shift stopped at a pole does not get its old latitude back.
int pe_mth_geographic_2d_offset_inv(const pe_object_t*, const double*, const double*,
                                    const double* parm, int n, double (*coord)[2], double*) {
    return move_points(-parm[PE_SLOT_LONGITUDE_OFFSET], -parm[PE_SLOT_LATITUDE_OFFSET], n, coord);
}

int pe_mth_longitude_rotation_fwd(const pe_object_t*, const double*, const double*,
                                  const double* parm, int n, double (*coord)[2], double*) {
    return move_points(parm[PE_SLOT_Z_AXIS_ROTATION], 0, n, coord);
}

int pe_mth_null_fwd(const pe_object_t*, const double*, const double*, const double*, int n,
                    double (*)[2], double*) {
    // Counts the points as converted, since the driver's change of unit is all they need.
    return n;
}
