#pragma once

// Horizons as values, while they are being built. Angles are radians, lengths metres. Whatever
// allocates here throws std::bad_alloc, which ends in the registry's entries (entries.h).

#include "core/pe_rs/geodesy/angles.h"
#include "core/pe_rs/horizons/horizon.h"
#include "core/pe_rs/projections/parameter_list.h"
#include "core/pe_rs/projections/projection_list.h"
#include "core/pe_rs/support/memory.h"

#include <algorithm>
#include <span>

namespace Pe_horizons {

constexpr double degrees(double value) {
    return value * PE_RADIANS_PER_DEGREE;
}

// How far a horizon stays off a cut or a singular point: 1.3 m on Earth.
inline constexpr double margin = 2e-7;

// Half the width of a box that holds every longitude without copies.
inline constexpr double all_longitudes = PE_TWO_PI + margin;

struct Point {
    double x, y;
};
using Points = Pe_vector<Point>;

// The points as the engine's functions take them.
inline auto as_pairs(Points& points) {
    return reinterpret_cast<double(*)[2]>(points.data());
}

// Appends `count` points, `step` apart, of which the first is one step after `from`.
void append_steps(Points& points, Point from, Point step, int count);

// Appends `point_at(i)` for each `i` from `first` to `last`, both included.
template <class Function>
void append_each(Points& points, int first, int last, Function point_at) {
    for (int i = first; i <= last; ++i)
        points.push_back(point_at(i));
}

// A part without points stands for "no horizon".
struct Part {
    int kind = PE_HORIZON_BOX;
    bool inclusive = true;
    int replicate = PE_REPLICATE_NONE;
    Points points;
};
using Parts = Pe_vector<Part>;

Part box(Point low, Point high, int replicate = PE_REPLICATE_NONE);
Part fold_line(Point from, Point to, int replicate = PE_REPLICATE_NONE);

// These close the clockwise `outline`. A ring lies around the valid region, a hole around what is
// taken out of it.
Part ring(Points outline, int replicate = PE_REPLICATE_NONE);
Part hole(Points outline, int replicate);

// The corners of a rectangle, clockwise from `low`.
Points rectangle(Point low, Point high);

// The copies that a part needs to cover its place on both sides of the 180th meridian: for one that
// reaches `reach` to each side of `longitude`, and for one made of `points`.
int copies_around(double longitude, double reach);
int copies_for(const Points& points);

// The ring around everything but the closed hole: backwards, without its runs along a pole.
Part ring_around_rest(const Part& hole);

// Projects a geographic part. Nothing is left if the parameters allow no projection.
Part project(Part part, const pe_prj_vector_t& projection, const double* sph, const double* parm);
// The same for a part whose longitudes count from the central meridian.
Part project_centred(Part part, const pe_prj_vector_t& projection, const double* sph, double* parm);

// Raster horizons come with the false origin.
void add_false_origin(Parts& parts, const double* parm);

// A copy for pe_horizon_del; null without parts or with an empty one.
pe_horizon_t* publish(std::span<const Part> parts);
inline pe_horizon_t* publish(const Part& part) {
    return publish(std::span(&part, 1));
}

inline bool is_sphere(const double* sph) {
    return sph[1] < PE_EPS;
}

// The value of a parameter that selects one of several forms; 0 for one beyond an int.
inline int selector(double value) {
    return std::abs(value) < 1e9 ? static_cast<int>(value + 0.001) : 0;
}

// Whether an auxiliary-sphere projection replaces latitudes by authalic ones.
inline bool uses_authalic_latitudes(const double* sph, const double* parm) {
    return !is_sphere(sph) && selector(parm[PE_SLOT_AUXILIARY_SPHERE_TYPE]) == 3;
}
double auxiliary_radius(const double* sph, const double* parm);
double auxiliary_latitude(const double* sph, const double* parm, double phi);

// Great circles on a sphere of radius `a`.
struct Sphere {
    double a;

    double distance(Point from, Point to) const;
    double azimuth(Point from, Point to) const;
    Point travel(Point from, double distance, double azimuth) const;
    // `count` evenly spaced points, at least the two ends.
    Points arc(Point from, Point to, int count) const;
};

} // namespace Pe_horizons
