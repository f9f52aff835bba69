// Fuller's icosahedral map, by the equations of Gray, "Exact transformation equations for Fuller's
// world map", Cartographica 32, 1995.
//
// Faces are numbered 1 to 20, and so are the places of the net that carry them. Faces 6 and 17 are
// cut in two, with their other pieces at places 21 and 22. Option names a face: 6 puts all of face
// 6 at place 23, 106 at 6 and 206 at 21; 17 and 117 put all of face 17 at 17, and 217 at 22.

#include "core/pe_rs/projections/projection_class.h"

#include <array>

namespace Pe_projections {
namespace {
namespace Icosahedron {

using Vector = std::array<double, 3>;
using Axes = std::array<Vector, 3>;

constexpr double half_arc = 0.5535743588970452;   // of an edge, which is its length in the net
constexpr double half_chord = 0.5257311121191336; // of an edge
constexpr double edge_distance = 0.8506508083520399, face_distance = 0.7946544722917661;
constexpr double inradius = half_arc / std::numbers::sqrt3; // of a triangle of the net

// Turns about the polar axis, the x axis and the polar axis again that bring a face to the top.
constexpr Vector face_turns[20] = {
    {-2.077291908981555, 1.801757973853031, -1.185576034523458},
    {-1.972784525276525, 1.079080901107153, -2.247311285091269},
    {-1.120192414103419, 0.9706047321480954, 2.524864469470249},
    {-0.8373668082289278, 1.649862445486841, 1.399909904577838},
    {-1.38312699649713, 2.176725649891282, 0.1586296528331375},
    {2.91831368662726, 2.625547581759695, -1.827411210233713},
    {-2.823512775633688, 1.998166847539455, 1.703075751850868},
    {3.034242100443246, 1.398051001075497, -1.495912500396974},
    {-2.819193740185659, 0.7672136794967376, 1.43116806199316},
    {2.175443985364061, 0.2630484428505735, -0.5228462357039394},
    {-0.2232789669625335, 0.516045071830098, -1.314181443356081},
    {0.3180798779561054, 1.143425806050338, 1.438516901738925},
    {-0.1073505531465477, 1.743541652514296, -1.645680153192819},
    {0.3223989134041336, 2.374378974093055, 1.710424591596633},
    {-0.9661486682257328, 2.87854421073922, -2.618746417885854},
    {2.021400239486374, 2.170987921441698, 0.6167281841195429},
    {2.304225845360865, 1.491730208102952, 1.741682749011956},
    {1.758465657092664, 0.9648670036985111, 2.982963000756656},
    {1.064300744608238, 1.339834679736762, -1.956016619066336},
    {1.168808128313268, 2.06251175248264, -0.8942813684985254},
};

// In sixths of a turn, quarters of an edge and halves of the inradius.
struct Placement {
    int turn, x, y;
};

constexpr Placement placements[23] = {
    {-1, -5, 7}, {0, -3, 5},  {1, -1, 7},  {0, 5, 5},    {0, 9, 5},   {0, 11, -1},
    {3, -7, 1},  {0, -5, -1}, {3, -3, 1},  {0, -1, -1},  {3, 1, 1},   {0, 3, -1},
    {3, 5, 1},   {0, 7, -1},  {3, 9, 1},   {-2, -7, -7}, {3, -5, -5}, {3, -1, -5},
    {3, 3, -5},  {2, 5, -7},  {1, -9, -5}, {-2, -3, -7}, {0, -9, -1}};

double dot(const Vector& u, const Vector& v) {
    return u[0] * v[0] + u[1] * v[1] + u[2] * v[2];
}

Axes axes_from_turns(const Vector& turns) {
    Axes axes;
    for (int i = 0; i < 3; ++i) {
        const Plane first = turned_left({double(i == 0), double(i == 1)}, sin_cos(turns[0]));
        const auto [y, z] = turned_right({first.y, double(i == 2)}, sin_cos(turns[1]));
        const Plane last = turned_left({first.x, y}, sin_cos(turns[2]));
        axes[0][i] = last.x;
        axes[1][i] = last.y;
        axes[2][i] = z;
    }
    return axes;
}

// Right, up and outwards.
const Axes& axes_of(int face) {
    static const auto all = [] {
        std::array<Axes, 20> axes;
        std::ranges::transform(face_turns, axes.begin(), axes_from_turns);
        return axes;
    }();
    return all[face - 1];
}

int nearest_face(const Vector& point) {
    int nearest = 1;
    double closeness = -1;
    for (int face = 1; face <= 20; ++face) {
        if (const double cosine = dot(point, axes_of(face)[2]); cosine > closeness) {
            nearest = face;
            closeness = cosine;
        }
    }
    return nearest;
}

// A point in the flat triangle of a face, which has its centre at the origin and a vertex on top.
// It is found by three arcs, which the lines through it parallel to the edges cut off the edges.
Plane flatten(int face, const Vector& point) {
    const Axes& axes = axes_of(face);
    const double k = face_distance / dot(point, axes[2]);
    const double x = k * dot(point, axes[0]), y = k * dot(point, axes[1]) / std::numbers::sqrt3;
    const auto arc = [](double along) {
        return std::atan((along - half_chord / 3) / edge_distance);
    };
    const double top = arc(2 * y), right = arc(x - y), left = arc(-x - y);
    return {(right - left) / 2, (2 * top - right - left) / (2 * std::numbers::sqrt3)};
}

Vector unflatten(int face, Plane p) {
    // The three arcs are known but for a common part, and their tangents have a fixed sum.
    const double rise = std::numbers::sqrt3 * p.y;
    double common = -0.2, top = 0, right = 0, left = 0;
    for (int pass = 0; pass < 100; ++pass) {
        top = std::tan(common + rise * 2 / 3);
        right = std::tan(common - rise / 3 + p.x);
        left = std::tan(common - rise / 3 - p.x);
        const double step = (top + right + left + half_chord / edge_distance) /
                            (3 + top * top + right * right + left * left);
        if (!(std::abs(step) > PE_EPS52))
            break;
        common -= step;
    }
    const double x = edge_distance * (right - left) / 2;
    const double y = edge_distance * (2 * top - right - left) / (2 * std::numbers::sqrt3);
    const Axes& axes = axes_of(face);
    const double distance = length(length(x, y), face_distance);
    Vector point;
    for (int i = 0; i < 3; ++i)
        point[i] = (x * axes[0][i] + y * axes[1][i] + face_distance * axes[2][i]) / distance;
    return point;
}

Sin_cos turn_of(const Placement& placement) {
    constexpr double s = std::numbers::sqrt3 / 2;
    static constexpr Sin_cos turns[] = {{0, 1},  {s, 0.5},   {s, -0.5},
                                        {0, -1}, {-s, -0.5}, {-s, 0.5}};
    return turns[(placement.turn + 6) % 6];
}

Plane to_net(int place, Plane p) {
    const Placement& at = placements[place - 1];
    const Plane q = turned_left(p, turn_of(at));
    return {q.x + at.x * half_arc / 2, q.y + at.y * inradius / 2};
}

Plane from_net(int place, Plane p) {
    const Placement& at = placements[place - 1];
    return turned_right({p.x - at.x * half_arc / 2, p.y - at.y * inradius / 2}, turn_of(at));
}

int face_at(int place) {
    return place <= 20 ? place : place == 22 ? 17 : 6;
}

// How far a point of a flat triangle's plane lies outside it; negative inside.
double beyond_triangle(Plane p) {
    return std::max(-p.y, (p.y + std::numbers::sqrt3 * std::abs(p.x)) / 2) - inradius;
}

// The same for the piece that is cut off a face: the right half of 6, the left third of 17.
double beyond_cut_piece(int face, Plane p) {
    return face == 6 ? -p.x : std::max(p.x, (p.x - std::numbers::sqrt3 * p.y) / 2);
}

} // namespace Icosahedron

// On the sphere of the semi-major axis, fixed to the globe.
class Fuller {
public:
    Fuller(Spheroid spheroid, const double* parm) : a_(spheroid.a) {
        const int option = choice(parm[PE_SLOT_OPTION]);
        if (option == 6 || option == 206 || option == 217)
            chosen_place_ = option == 6 ? 23 : option == 206 ? 21 : 22;
        else if ((option >= 1 && option <= 20) || option == 106 || option == 117)
            chosen_place_ = option % 100;
        chosen_face_ = Icosahedron::face_at(chosen_place_);
    }

    Plane forward(Lon_lat p) const {
        using namespace Icosahedron;
        const Sin_cos lam = sin_cos(p.lam), phi = sin_cos(p.phi);
        const Vector point{phi.cos * lam.cos, phi.cos * lam.sin, phi.sin};
        const int face = face_for(point);
        const Plane flat = flatten(face, point);
        int place = face == chosen_face_ ? chosen_place_ : face;
        if (is_cut(face) && beyond_cut_piece(face, flat) <= 0)
            place = face == 6 ? 21 : 22;
        const Plane q = to_net(place, flat);
        return {a_ * q.x, a_ * q.y};
    }

    std::optional<Lon_lat> inverse(Plane p) const {
        const std::optional<Icosahedron::Vector> point = point_at({p.x / a_, p.y / a_});
        if (!point)
            return std::nullopt;
        const auto [x, y, z] = *point;
        const double phi = std::atan2(z, length(x, y));
        return Lon_lat{pe_is_half_pi(phi) ? PE_PI : std::atan2(y, x), phi};
    }

private:
    // How far off the net a point may lie, in radians: some 600 m.
    static constexpr double margin = 9e-5;

    bool is_cut(int face) const { return (face == 6 || face == 17) && face != chosen_face_; }

    // The chosen face keeps its own outline, also where that has been drawn with chords.
    int face_for(const Icosahedron::Vector& point) const {
        using namespace Icosahedron;
        const int nearest = nearest_face(point);
        if (chosen_face_ == 0)
            return nearest;
        const double lead = dot(point, axes_of(nearest)[2]) - dot(point, axes_of(chosen_face_)[2]);
        return lead < margin / 2 ? chosen_face_ : nearest;
    }

    // How far a point of the net lies outside what is drawn at a place; negative inside.
    double beyond_place(int place, Plane p) const {
        using namespace Icosahedron;
        const int face = face_at(place);
        if (face == chosen_face_ ? place != chosen_place_ : place == 23)
            return PE_INFINITY;
        const Plane flat = from_net(place, p);
        if (!is_cut(face))
            return beyond_triangle(flat);
        return std::max(beyond_triangle(flat),
                        (place > 20 ? 1 : -1) * beyond_cut_piece(face, flat));
    }

    std::optional<Icosahedron::Vector> point_at(Plane p) const {
        using namespace Icosahedron;
        const auto through = [p](int place) {
            return unflatten(face_at(place), from_net(place, p));
        };
        if (chosen_face_ != 0 && beyond_place(chosen_place_, p) < margin) {
            if (const Vector point = through(chosen_place_); face_for(point) == chosen_face_)
                return point;
        }
        int best = 0;
        double least = margin;
        for (int place = 1; place <= 23 && least > 0; ++place) {
            if (const double beyond = beyond_place(place, p); beyond < least) {
                best = place;
                least = beyond;
            }
        }
        return best == 0 ? std::nullopt : std::optional(through(best));
    }

    double a_;
    int chosen_face_, chosen_place_ = 0; // 0 for none
};

} // namespace
} // namespace Pe_projections

PE_DEFINE_PLAIN_PROJECTION(fuller, Fuller)
