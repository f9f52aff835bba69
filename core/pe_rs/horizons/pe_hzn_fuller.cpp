// Fuller's unfolded icosahedron: the whole net, or one of its faces. Two of the twenty faces are
// cut into pieces that the net places apart, 6 into 106 and 206, and 17 into 117 and 217.

#include "core/pe_rs/horizons/builders.h"
#include "core/pe_rs/horizons/entries.h"

namespace Pe_horizons {
namespace {

// 1 to 12 are the icosahedron's corners; 0 is the centre of face 17 and 13 the middle of the edge
// from 7 to 8; from 14 on edges cross the 180th meridian; the last two are the poles.
constexpr int first_crossing = 14, first_pole = 20;
// The order carries meaning: raster_edge compares indices with `first_crossing` and `first_pole`,
// so a new point has to go into its own group. Crossings are stored at +180° only, and
// raster_vertex mirrors them for a negative index. The longitude 0 of the poles gives way to that
// of the edge's other end.
constexpr Point globe_vertices[] = {
    {2.408163135023824, 0.07906611869194431},  // 0
    {-0.09154933611831, 0.04015796681551356},  // 1
    {0.6374205915920295, -0.8744658343327059}, // 2
    {1.015043447221943, 0.1823405689792388},   // 3
    {0.1838913627782051, 1.129228026040331},   // 4
    {-1.17168013348672, 0.413955888742599},    // 5
    {-1.007054978400728, -0.6824237375297829}, // 6
    {-2.957701290811588, -1.129228026040331},  // 7
    {1.969912520103073, -0.4139558887425988},  // 8
    {2.134537675189065, 0.6824237375297829},   // 9
    {-2.504172061997763, 0.8744658343327061},  // 10
    {-2.126549206367851, -0.1823405689792385}, // 11
    {3.050043317471483, -0.04015796681551367}, // 12
    {2.363005911721598, -0.8754529085432856},  // 13
    {PE_PI, -1.122184401755338},               // 14
    {PE_PI, -0.6358628385013074},              // 15
    {PE_PI, 0.9824080928728772},               // 16
    {PE_PI, 0.127571313122641},                // 17
    {PE_PI, -0.056962465614681844},            // 18
    {PE_PI, -1.282554680535921},               // 19
    {0, PE_HALF_PI},                           // 20
    {0, -PE_HALF_PI},                          // 21
};

// inset_net steps inwards from these values. Corner 1 has bisector -30 and opening 60, so its
// edges leave at 0° and -60°. An opening above 180 marks a corner that points into the net.
struct Net_vertex {
    Point point;     // on the unit sphere's net
    double bisector; // degrees from the x axis, pointing into the net
    double opening;  // degrees inside the net
};

// Entry 0 is empty so that indices start at 1. One corner of the globe can have several images
// here: the tip shared by faces 1 to 5 lies at 2, 4 and 5.
constexpr Net_vertex pe_hzn_fuller_pvertex[] = {
    {},
    {{-1.9375102561396584, 1.438228373065576}, -30, 60},    // 1
    {{-0.8303615383455679, 1.438228373065576}, -90, 180},   // 2
    {{0.2767871794485226, 1.438228373065576}, -150, 60},    // 3
    {{1.3839358972426132, 1.438228373065576}, -90, 60},     // 4
    {{2.4910846150367036, 1.438228373065576}, -90, 60},     // 5
    {{-2.4910846150367036, 0.4794094576885254}, -30, 60},   // 6
    {{-1.3839358972426132, 0.4794094576885254}, -30, 300},  // 7
    {{-0.2767871794485226, 0.4794094576885254}, -150, 300}, // 8
    {{0.8303615383455679, 0.4794094576885254}, -60, 240},   // 9
    {{1.9375102561396584, 0.4794094576885254}, -90, 300},   // 10
    {{3.044658973933749, 0.4794094576885254}, -165, 150},   // 11
    {{-3.044658973933749, -0.4794094576885254}, -15, 30},   // 12
    {{-1.9375102561396584, -0.4794094576885254}, -30, 300}, // 13
    {{-0.8303615383455679, -0.4794094576885254}, 60, 300},  // 14
    {{0.2767871794485226, -0.4794094576885254}, 90, 300},   // 15
    {{1.3839358972426132, -0.4794094576885254}, 150, 300},  // 16
    {{2.4910846150367036, -0.4794094576885254}, 90, 180},   // 17
    {{3.044658973933749, -0.4794094576885254}, 135, 90},    // 18
    {{-2.214297435588181, -0.9588189153770508}, 15, 270},   // 19
    {{-1.3839358972426132, -0.7990157628142089}, 150, 240}, // 20
    {{-0.8303615383455679, -1.1186220679398926}, 30, 120},  // 21
    {{-2.4910846150367036, -1.438228373065576}, 30, 60},    // 22
    {{-1.3839358972426132, -1.438228373065576}, 135, 90},   // 23
    {{-0.2767871794485226, -1.438228373065576}, 105, 90},   // 24
    {{0.8303615383455679, -1.438228373065576}, 60, 120},    // 25
    {{1.9375102561396584, -1.438228373065576}, 150, 60},    // 26
};

// Runs clockwise through each corner once. inset_net depends on that direction, as it turns
// anticlockwise around the corners that point into the net.
constexpr int net_outline[] = {1,  2,  3,  8,  9,  4,  10, 5,  11, 18, 17, 16, 26,
                               25, 15, 24, 21, 14, 20, 23, 22, 19, 12, 13, 6,  7};

// Which way a face across the 180th meridian is drawn, or the pole that it holds.
enum class Face_place { plain, eastwards, westwards, north_pole, south_pole };

using Vertices = std::initializer_list<int>;

// `globe` indexes globe_vertices and `net` indexes pe_hzn_fuller_pvertex, but they are not paired
// entry by entry: in face 1 the globe's corner 1 comes first, while its image, net corner 2, comes
// second.
struct Face {
    int option;
    Face_place place;
    Vertices globe, net;
    // The face's pieces on either side of the 180th meridian. A negative vertex lies at -180°.
    // Around a pole they start and end there.
    Vertices raster[2];

    bool holds_pole() const {
        return place == Face_place::north_pole || place == Face_place::south_pole;
    }
};

// A face clear of the 180th meridian leaves its second raster list empty. Face 6 shows the split:
// {14, 19, 2, 8} follows +180° from 14 to 19, {-19, -14, 7} follows -180°. The globe list of a
// pole face must cross longitude 0 before the 180th meridian, because unrolled_face looks for the
// first point past 0.
constexpr Face faces[] = {
    {1, Face_place::plain, {1, 3, 2}, {1, 2, 7}, {{2, 1, 3}}},
    {2, Face_place::plain, {1, 4, 3}, {2, 8, 7}, {{1, 4, 3}}},
    {3, Face_place::plain, {1, 5, 4}, {2, 3, 8}, {{1, 5, 4}}},
    {4, Face_place::plain, {1, 6, 5}, {4, 10, 9}, {{1, 6, 5}}},
    {5, Face_place::plain, {1, 2, 6}, {5, 11, 10}, {{1, 2, 6}}},
    {6, Face_place::eastwards, {2, 8, 7}, {6, 13, 12}, {{14, 19, 2, 8}, {-19, -14, 7}}},
    {7, Face_place::plain, {2, 3, 8}, {6, 7, 13}, {{2, 3, 8}}},
    {8, Face_place::plain, {3, 9, 8}, {7, 14, 13}, {{3, 9, 8}}},
    {9, Face_place::plain, {3, 4, 9}, {7, 8, 14}, {{3, 4, 9}}},
    {10,
     Face_place::north_pole,
     {4, 10, 9},
     {8, 15, 14},
     {{20, 16, 9, 4, 20}, {20, 4, 10, -16, -20}}},
    {11, Face_place::plain, {4, 5, 10}, {8, 9, 15}, {{4, 5, 10}}},
    {12, Face_place::plain, {5, 11, 10}, {9, 16, 15}, {{5, 11, 10}}},
    {13, Face_place::plain, {5, 6, 11}, {9, 10, 16}, {{5, 6, 11}}},
    {14, Face_place::plain, {6, 7, 11}, {10, 17, 16}, {{6, 7, 11}}},
    {15,
     Face_place::south_pole,
     {6, 2, 7},
     {10, 11, 17},
     {{21, 2, 19, 21}, {-21, -19, 7, 6, 2, 21}}},
    {16, Face_place::eastwards, {7, 8, 12}, {13, 23, 22}, {{15, 14, 8, 12}, {-14, -15, 7}}},
    {17, Face_place::plain, {8, 9, 12}, {13, 14, 23}, {{8, 9, 12}}},
    {18, Face_place::eastwards, {9, 10, 12}, {14, 15, 24}, {{16, 17, 12, 9}, {-17, -16, 10}}},
    {19, Face_place::westwards, {10, 11, 12}, {15, 16, 25}, {{17, 18, 12}, {-18, -17, 10, 11}}},
    {20, Face_place::westwards, {7, 12, 11}, {16, 26, 25}, {{18, 15, 12}, {-15, -18, 11, 7}}},
    {106, Face_place::eastwards, {2, 13, 7}, {11, 18, 17}, {{14, 19, 2, 13}, {-19, -14, 7}}},
    {117, Face_place::plain, {12, 8, 9, 0}, {13, 14, 20, 23}, {{8, 9, 0, 12}}},
    {206, Face_place::plain, {2, 8, 13}, {12, 13, 19}, {{2, 8, 13}}},
    {217, Face_place::plain, {0, 9, 12}, {14, 24, 21}, {{9, 12, 0}}},
};

// Faces 6 and 17 are replaced by their pieces, which makes 22 entries. Each needs a row in
// `faces`, because raster_pieces dereferences the result of find_face directly.
constexpr int net_faces[] = {1,  2,  3,   4,   5,   106, 7,  8,  9,  11, 12,
                             13, 14, 117, 217, 206, 16,  18, 19, 20, 10, 15};

struct Net_cut {
    int from, to;
    bool ends_round; // otherwise pointed, inside the round start of another
    bool crosses_180;
    int replicate;
};

// The slits form a tree over the points 0 to 13, so they open the globe without separating any
// region of it. Round ends overlap other slits where the tree goes on, as at 2 and 12, or where
// two slits meet, at 13. The pointed ends are its tips: 3, 4, 6, 8, 9, 10 and 11.
constexpr Net_cut net_cuts[] = {
    {1, 2, true, false, PE_REPLICATE_BOTH},   {1, 5, true, false, PE_REPLICATE_EAST},
    {2, 13, true, false, PE_REPLICATE_WEST},  {12, 0, true, false, PE_REPLICATE_WEST},
    {7, 12, true, true, PE_REPLICATE_WEST},   {7, 13, true, true, PE_REPLICATE_WEST},
    {1, 6, false, false, PE_REPLICATE_EAST},  {2, 3, false, false, PE_REPLICATE_WEST},
    {2, 8, false, false, PE_REPLICATE_WEST},  {5, 4, false, false, PE_REPLICATE_BOTH},
    {7, 11, false, true, PE_REPLICATE_WEST},  {0, 9, false, false, PE_REPLICATE_WEST},
    {12, 10, false, true, PE_REPLICATE_WEST},
};

constexpr Sphere fuller_sphere{1};
// Counts both ends of an arc, so its inner points have the indices 1 to 258.
constexpr int edge_points = 260;

// Null for the whole net.
const Face* find_face(int option) {
    // An option without a row gives null too, and the callers then take the whole net.
    const Face* face = std::ranges::find(faces, option, &Face::option);
    return face == std::end(faces) ? nullptr : face;
}

const Face* chosen_face(const double* parm) {
    return find_face(selector(parm[PE_SLOT_OPTION]));
}

// Gives all longitudes the sign of `side`.
void move_to_side(Points& points, double side) {
    for (Point& point : points) {
        if (side * point.x < 0)
            point.x += side * PE_TWO_PI;
    }
}

// Walks once around the slit: a half circle behind `from`, one side, the end at `to`, and the
// other side back. The steps below must keep this order to form one outline.
Part hole_along(const Net_cut& cut) {
    constexpr double half_width = 50 / 6378137.0;
    const Point from = globe_vertices[cut.from], to = globe_vertices[cut.to];
    const Points path = fuller_sphere.arc(from, to, edge_points);
    Points points;
    // Goes from 90° to 270° past the azimuth of the other end in steps of 15°. If that end lies
    // due north, the half circle runs from east by south to west, where the side with a turn of
    // -90° begins.
    const auto turn_around = [&](Point end, Point other) {
        const double first = fuller_sphere.azimuth(end, other) + PE_HALF_PI;
        append_each(points, 0, 12, [&](int i) {
            return fuller_sphere.travel(end, half_width, first + degrees(15 * i));
        });
    };
    // The azimuth changes along a great circle, so it is taken anew at each point. It has no
    // meaning at `to` itself, and the calls below leave out the path's ends, which the turns or
    // the tip cover.
    const auto beside = [&](int i, double turn) {
        return fuller_sphere.travel(path[i], half_width, fuller_sphere.azimuth(path[i], to) + turn);
    };

    turn_around(from, to);
    append_each(points, 1, edge_points - 2, [&](int i) { return beside(i, -PE_HALF_PI); });
    if (cut.ends_round)
        turn_around(to, from);
    else
        points.push_back(to);
    append_each(points, 1, edge_points - 2,
                [&](int i) { return beside(edge_points - 1 - i, PE_HALF_PI); });
    // Moved as a whole once complete, so that no step jumps a full turn between +180° and -180°.
    if (cut.crosses_180)
        move_to_side(points, 1);
    return hole(std::move(points), cut.replicate);
}

// Two turns of an outline around the pole on `side`, from where it has just passed longitude 0.
Part unrolled_face(Points turn, double side) {
    // The north outline runs west, so its first negative longitude comes just after 0; the south
    // one runs east and the test is mirrored.
    const auto start = std::ranges::find_if(turn, [=](Point point) { return side * point.x < 0; });
    std::ranges::rotate(turn, start);
    turn.pop_back();
    // This removes the jump at the 180th meridian: in the north, longitudes now fall from just
    // under 360° to just above 0°.
    move_to_side(turn, side);

    Points points = turn;
    for (const Point point : turn)
        points.push_back({point.x - side * PE_TWO_PI, point.y});
    // `end` lies two full turns from the start, so the ring is 720° wide before it closes along
    // the pole, and it is made without copies.
    const double end = points[turn.size()].x - side * PE_TWO_PI, pole = side * PE_HALF_PI;
    points.insert(points.end(), {{end, turn[0].y}, {end, pole}, {turn[0].x, pole}});
    return ring(std::move(points));
}

Part face_on_globe(const Face& face) {
    Points points;
    const int* corner = face.globe.begin();
    // Each arc gives up its last point, which the next arc has as its first; the modulo leads the
    // last arc back to the first corner.
    for (std::size_t i = 0, count = face.globe.size(); i < count; ++i) {
        const Points edge = fuller_sphere.arc(globe_vertices[corner[i]],
                                              globe_vertices[corner[(i + 1) % count]], edge_points);
        points.insert(points.end(), edge.begin(), edge.end() - 1);
    }
    if (face.holds_pole())
        return unrolled_face(std::move(points), face.place == Face_place::north_pole ? 1 : -1);
    if (face.place != Face_place::plain)
        move_to_side(points, face.place == Face_place::eastwards ? 1 : -1);
    // Worked out before the points are moved into the ring, since the order in which one call
    // evaluates its arguments is not fixed.
    const int copies = copies_for(points);
    return ring(std::move(points), copies);
}

// A single face is a ring around what is shown; the whole net is described the other way round, by
// the holes along its cuts.
Parts pe_hzn_fuller_horizon_gcs(const double*, const double* parm) {
    if (const Face* face = chosen_face(parm))
        return {face_on_globe(*face)};
    Parts parts;
    for (const Net_cut& cut : net_cuts)
        parts.push_back(hole_along(cut));
    return parts;
}

Points net_points(std::span<const int> vertices, double a) {
    Points points;
    for (const int vertex : vertices) {
        const Point point = pe_hzn_fuller_pvertex[vertex].point;
        points.push_back({point.x * a, point.y * a});
    }
    return points;
}

// A little inside the net, with the corners that point into it rounded.
Part inset_net(double a) {
    const double inset = a >= 1e7 ? 1 : a >= 1e3 ? 0.1 : 0.01;
    Points points;
    for (const int index : net_outline) {
        const Net_vertex& vertex = pe_hzn_fuller_pvertex[index];
        const auto towards = [&](double direction, double distance) {
            return Point{vertex.point.x * a + distance * std::cos(degrees(direction)),
                         vertex.point.y * a + distance * std::sin(degrees(direction))};
        };
        // Positive where the corner points into the net. Corner 8, with opening 300 and bisector
        // -150, has an arc of 120: 17 points from -210° to -90°, square to the edges that arrive
        // from 3 and leave for 9.
        const double arc = vertex.opening - 180;
        // Dividing by the sine of half the opening puts the point at distance `inset` from both
        // edges: twice the inset along the bisector for an opening of 60, the inset itself for
        // 180.
        if (arc <= 0)
            points.push_back(
                towards(vertex.bisector, inset / std::sin(degrees(vertex.opening / 2))));
        else
            append_each(points, 0, static_cast<int>(arc / 7.5),
                        [&](int i) { return towards(vertex.bisector - arc / 2 + 7.5 * i, inset); });
    }
    return ring(std::move(points));
}

Part pe_hzn_fuller_horizon_pcs(const double* sph, const double* parm) {
    const Face* face = chosen_face(parm);
    return face ? ring(net_points(face->net, sph[0])) : inset_net(sph[0]);
}

// Uses the net's true corners, so the extent is not short by the inset.
Points fuller_extremes(const double* sph, double* parm) {
    const Face* face = chosen_face(parm);
    return face ? net_points(face->net, sph[0]) : net_points(net_outline, sph[0]);
}

Point raster_vertex(int index) {
    const Point point = globe_vertices[std::abs(index)];
    return {index < 0 ? -point.x : point.x, point.y};
}

// Four points to a degree. A meridian keeps its longitude up to the pole and on the 180th.
Points raster_edge(int from, int to) {
    const Point start = raster_vertex(from), end = raster_vertex(to);
    // Rounded to whole steps, plus one for the far end: an edge of 63.43° has 254 steps and 255
    // points.
    const int count =
        static_cast<int>(fuller_sphere.distance(start, end) / degrees(0.25) + 0.5) + 1;
    Points points = fuller_sphere.arc(start, end, count);
    points.front().x = start.x;
    // An edge at a pole is a meridian and takes the longitude of its other end; an edge between
    // two crossings keeps that of its start. So {20, 16} lies wholly at 180° and {-16, -20} at
    // -180°.
    if (std::abs(from) >= first_pole || std::abs(to) >= first_pole ||
        std::min(std::abs(from), std::abs(to)) >= first_crossing) {
        for (Point& point : points)
            point.x = std::abs(from) >= first_pole ? end.x : start.x;
    }
    return points;
}

Part raster_piece(std::span<const int> vertices, bool holds_pole) {
    Points points;
    // A pole piece is an open path from pole to pole: {20, 16, 9, 4, 20} has four edges. Other
    // pieces also have an edge from the last vertex back to the first.
    const std::size_t edges = vertices.size() - holds_pole;
    for (std::size_t i = 0; i < edges; ++i) {
        const Points edge = raster_edge(vertices[i], vertices[(i + 1) % vertices.size()]);
        // Each edge leaves its end to the next. In a pole piece the first edge also drops the pole
        // at its start, and the last keeps the pole at its end.
        points.insert(points.end(), edge.begin() + (holds_pole && i == 0),
                      edge.end() - !(holds_pole && i + 1 == edges));
    }
    // The path ends at the pole on its last meridian; this adds the pole on its first, so the
    // piece has an edge along the pole between them.
    if (holds_pole)
        points.push_back({points.front().x, points.back().y});
    const int copies = copies_for(points);
    return ring(std::move(points), copies);
}

// What `make(face, piece)` returns for each piece of the chosen faces.
template <class Make>
Parts raster_pieces(const double* parm, Make make) {
    // Both raster functions use this walk, so their pieces match one to one in order.
    Parts parts;
    const auto add = [&](const Face& face) {
        for (const Vertices& vertices : face.raster) {
            if (vertices.size() > 0)
                parts.push_back(make(face, raster_piece(vertices, face.holds_pole())));
        }
    };
    if (const Face* face = chosen_face(parm)) {
        add(*face);
    } else {
        for (const int option : net_faces)
            add(*find_face(option));
    }
    return parts;
}

Parts pe_hzn_fuller_horizon_gcs_raster(const double*, const double* parm) {
    return raster_pieces(parm, [](const Face&, Part piece) { return piece; });
}

Parts pe_hzn_fuller_horizon_pcs_raster(const double* sph, const double* parm) {
    double of_face[PE_PARM_MAX];
    std::copy_n(parm, PE_PARM_MAX, of_face);
    Parts parts = raster_pieces(parm, [&](const Face& face, Part piece) {
        if (face.holds_pole() || face.option == 6) // a pole's two corners have one image
            piece.points.erase(piece.points.end() - 2);
        // Copies a full turn apart belong to the globe, not to the net.
        piece.replicate = PE_REPLICATE_NONE;
        // Set before projecting: an edge shared by two faces can lie in two places of the net, and
        // the option names the face that this piece belongs to.
        of_face[PE_SLOT_OPTION] = face.option;
        return project(std::move(piece), pe_prj_fuller_vector, sph, of_face);
    });
    add_false_origin(parts, parm);
    return parts;
}

Description describe_fuller(const double*, const double* parm) {
    const Face* face = chosen_face(parm);
    // Face 117 is the one with four corners, and it is dented at net corner 20.
    const std::uint32_t shape =
        face ? flag_if(face->net.size() == 3, convex)
             : edge_duplicated | entire_world | PE_PCSINFO_GCS_HORIZON_MULTI_OVERLAP;
    return {degrees(85), poles(Pole::point_inside) | densify | shape};
}

} // namespace

constinit const pe_hzn_vector_t pe_hzn_fuller_vector =
    with_rasters<pe_hzn_fuller_horizon_gcs_raster, pe_hzn_fuller_horizon_pcs_raster>(
        entry<pe_hzn_fuller_horizon_gcs, pe_hzn_fuller_horizon_pcs, describe_fuller>(
            43052, defaults_with<PE_PAR_OPTION>, extent_from<fuller_extremes, Plane::projected>));

} // namespace Pe_horizons
