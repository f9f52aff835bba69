// The unfolded cube: a row of four faces with a polar face above one and below one of them, or a
// single hemisphere on one square.

#include "core/pe_rs/horizons/builders.h"
#include "core/pe_rs/horizons/entries.h"

namespace Pe_horizons {
namespace {

constexpr double cube_side = PE_HALF_PI;
// The latitudes of the two sides of a cut along a polar face.
constexpr double cut_outside = PE_QUARTER_PI + margin, cut_inside = PE_QUARTER_PI - margin;

struct Cube_layout {
    int hemisphere;   // 1 north, -1 south, 0 for the whole cube
    int north, south; // the columns that hold the polar faces

    explicit Cube_layout(const double* parm) {
        const int option = selector(std::min(parm[PE_SLOT_OPTION], 1000.0));
        hemisphere = option == 901 ? 1 : option == 902 ? -1 : 0;
        north = std::clamp(option, 0, 15) / 4;
        south = std::clamp(option, 0, 15) % 4;
    }
};

// Appends the corners `first` to `last` of faces, counted from `origin`, in either direction.
void append_corners(Points& points, double origin, int first, int last, double latitude) {
    for (int i = 0; i <= std::abs(last - first); ++i)
        points.push_back({origin + (first + (last > first ? i : -i)) * cube_side, latitude});
}

// Appends the way around the cut along one polar face, which has `before` edges on the side of the
// seam where it starts and the others of its three on the other.
void append_face_cut(Points& points, double seam, double side, int before) {
    const int after = 3 - before, sign = static_cast<int>(side);
    const double inside = side * cut_inside, outside = side * cut_outside;
    points.push_back({seam - side * margin, before > 0 ? inside : outside});
    if (before > 0)
        append_corners(points, seam, -sign, -sign * before, inside);
    append_corners(points, seam, -sign * before, sign * after, outside);
    if (after > 0)
        append_corners(points, seam, sign * after, sign, inside);
    points.push_back({seam + side * margin, after > 0 ? inside : outside});
}

// The seam and the cuts along both polar faces, where they fit into one turn.
Part joined_cube_cuts(const Cube_layout& layout, double meridian) {
    const double west = (3 - std::min(layout.north, layout.south)) * cube_side;
    const double east = std::max(layout.north, layout.south) * cube_side;
    const double reach = (west + east) / 2;
    double seam = pe_delta(PE_PI + meridian);
    if (reach - PE_TWO_PI > (seam + east) - reach)
        seam += PE_TWO_PI;
    const double middle = (seam + east) - reach;
    const int copies = ((middle + PE_TWO_PI) - reach < PE_TWO_PI ? PE_REPLICATE_EAST : 0) |
                       ((middle - PE_TWO_PI) + reach > -PE_TWO_PI ? PE_REPLICATE_WEST : 0);
    Points points;
    append_face_cut(points, seam, 1, 3 - layout.north);
    append_face_cut(points, seam, -1, layout.south);
    return hole(std::move(points), copies);
}

// Half of the seam and the cuts that leave it: to the east for `side` 1, starting in the north; to
// the west for -1, starting in the south. `first` and `second` count their edges.
Part cube_cuts_beside_seam(double seam, double side, int first, int second, int copies) {
    const int sign = static_cast<int>(side);
    const double inside = side * cut_inside, outside = side * cut_outside;
    const double behind = seam - side * margin / 2, ahead = seam + side * margin;
    Points points{{behind, outside}};
    if (first > 0) {
        append_corners(points, seam, sign, sign * first, outside);
        append_corners(points, seam, sign * first, sign, inside);
    }
    points.push_back({ahead, first > 0 ? inside : outside});
    points.push_back({ahead, second > 0 ? -inside : -outside});
    if (second > 0) {
        append_corners(points, seam, sign, sign * second, -inside);
        append_corners(points, seam, sign * second, sign, -outside);
    }
    points.push_back({behind, -outside});
    return hole(std::move(points), copies);
}

Parts split_cube_cuts(const Cube_layout& layout, double meridian) {
    double centre = pe_delta(PE_PI + meridian) + PE_PI;
    if (centre >= PE_PI)
        centre -= PE_TWO_PI;
    const int copies = pe_is_pi(centre) ? copies_around(centre, 0) : PE_REPLICATE_BOTH;
    return {cube_cuts_beside_seam(centre - PE_PI, 1, layout.north, layout.south, copies),
            cube_cuts_beside_seam(centre + PE_PI, -1, 3 - layout.south, 3 - layout.north, copies)};
}

Part meridian_fold(double longitude, double south, double north) {
    const double x = pe_delta(longitude);
    return fold_line({x, south}, {x, north}, copies_around(x, 0));
}

Part attached_edge(int column, double meridian, double latitude) {
    double west = pe_delta((column - 2) * cube_side + meridian);
    if (west + cube_side / 2 > PE_PI)
        west -= PE_TWO_PI;
    return fold_line({west, latitude}, {west + cube_side, latitude},
                     copies_around(west + cube_side / 2, cube_side / 2));
}

Parts pe_hzn_cube_horizon_gcs(const double*, const double* parm) {
    const Cube_layout layout(parm);
    const double meridian = pe_delta(parm[PE_SLOT_CENTRAL_MERIDIAN]);
    if (layout.hemisphere != 0) {
        Parts parts{polar_cap(layout.hemisphere, PE_HALF_PI)};
        const double south = parts[0].points[0].y, north = parts[0].points[1].y;
        for (int corner = -1; corner <= 2; ++corner)
            parts.push_back(meridian_fold(corner * cube_side + meridian, south, north));
        return parts;
    }

    Parts parts = std::abs(layout.north - layout.south) <= 1
                      ? Parts{joined_cube_cuts(layout, meridian)}
                      : split_cube_cuts(layout, meridian);
    for (const double south : {PE_QUARTER_PI, -PE_HALF_PI}) {
        for (int corner = 0; corner < 4; ++corner)
            parts.push_back(
                meridian_fold(corner * cube_side + meridian, south, south + PE_QUARTER_PI));
    }
    parts.push_back(attached_edge(layout.south, meridian, -PE_QUARTER_PI));
    parts.push_back(attached_edge(layout.north, meridian, PE_QUARTER_PI));
    return parts;
}

// A point of the net, counted in half faces from its centre.
Point on_net(double a, int x, int y) {
    return {x * PE_QUARTER_PI * a, y * PE_QUARTER_PI * a};
}

void append_diagonals(Parts& parts, Point low, Point high) {
    parts.push_back(fold_line(low, high));
    parts.push_back(fold_line({low.x, high.y}, {high.x, low.y}));
}

Parts pe_hzn_cube_horizon_pcs(const double* sph, const double* parm) {
    const Cube_layout layout(parm);
    const auto at = [a = sph[0]](int x, int y) { return on_net(a, x, y); };
    if (layout.hemisphere != 0) {
        Parts parts{layout.hemisphere > 0 ? box(at(-5, 0), at(-1, 4)) : box(at(-3, -4), at(1, 0))};
        append_diagonals(parts, parts[0].points[0], parts[0].points[1]);
        return parts;
    }

    const int north = 2 * layout.north - 4, south = 2 * layout.south - 4; // the faces' west edges
    Points points;
    for (int x = -4; x <= 4; x += 2) {
        points.push_back(at(x, 1));
        if (x == north)
            points.insert(points.end(), {at(x, 3), at(x + 2, 3)});
    }
    for (int x = 4; x >= -4; x -= 2) {
        points.push_back(at(x, -1));
        if (x == south + 2)
            points.insert(points.end(), {at(x, -3), at(x - 2, -3)});
    }
    Parts parts{ring(std::move(points))};
    append_diagonals(parts, at(north, 1), at(north + 2, 3));
    append_diagonals(parts, at(south, -3), at(south + 2, -1));
    return parts;
}

bool has_cube_rasters(const double* parm) {
    return selector(parm[PE_SLOT_OPTION]) == 1 &&
           pe_is_tiny(pe_delta(parm[PE_SLOT_CENTRAL_MERIDIAN]));
}

// The equatorial band, then the northern and the southern quadrants from west to east.
Parts pe_hzn_cube_horizon_gcs_raster(const double*, const double* parm) {
    if (!has_cube_rasters(parm))
        return {};
    const auto at = [](int x, int y) { return on_net(1, x, y); };
    Parts parts{ring(rectangle(at(-4, -1), at(4, 1)), PE_REPLICATE_BOTH)};
    for (const int side : {1, -1}) {
        for (int middle = -3; middle <= 3; middle += 2)
            parts.push_back(ring({at(middle + side, side), at(middle - side, side),
                                  at(middle - side, 2 * side), at(middle + side, 2 * side)},
                                 copies_around(middle, 0)));
    }
    return parts;
}

Parts pe_hzn_cube_horizon_pcs_raster(const double* sph, const double* parm) {
    if (!has_cube_rasters(parm))
        return {};
    const auto at = [a = sph[0]](int x, int y) { return on_net(a, x, y); };
    // The corners of the polar faces at 180°, -90°, 0° and 90°.
    const Point north[] = {at(-4, 1), at(-2, 1), at(-2, 3), at(-4, 3)};
    const Point south[] = {at(-2, -3), at(-2, -1), at(0, -1), at(0, -3)};
    Parts parts{ring(rectangle(at(-4, -1), at(4, 1)))};
    for (int i = 0; i < 4; ++i)
        parts.push_back(ring({north[(i + 1) % 4], north[i], at(-3, 2)}));
    for (int i = 0; i < 4; ++i)
        parts.push_back(ring({south[i], south[(i + 1) % 4], at(-1, -2)}));
    add_false_origin(parts, parm);
    return parts;
}

constexpr std::uint32_t cube_flags = poles(Pole::point_inside) | edge_duplicated | entire_world |
                                     densify | PE_PCSINFO_PCS_LINE_HORIZON_PRESENT;

} // namespace

constinit const pe_hzn_vector_t pe_hzn_cube_vector =
    with_rasters<pe_hzn_cube_horizon_gcs_raster, pe_hzn_cube_horizon_pcs_raster>(
        entry<pe_hzn_cube_horizon_gcs, pe_hzn_cube_horizon_pcs, always<cube_flags>>(
            43055, defaults_with<PE_PAR_OPTION, PE_PAR_CENTRAL_MERIDIAN>,
            pe_horizon_default_pcsminmax));

} // namespace Pe_horizons
