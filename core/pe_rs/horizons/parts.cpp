/*
 * Builds horizons as values and turns them into the array that callers receive. Shapes are made as
 * parts, closed, reversed or projected, and copied by `publish` at the end. An empty point list
 * carries failure along this path: `project` returns one when the projection fails, and `publish`
 * answers it with null. The remaining functions give the radius, latitudes and great circles of
 * the spheres that builders calculate on.
 */
#include "core/pe_rs/horizons/parts.h"

#include "core/pe_rs/geodesy/latitudes.h"
#include "core/pe_rs/geodesy/lines.h"
#include "core/pe_rs/geodesy/radii.h"

#include <cstring>

namespace Pe_horizons {

// Leaving out `from` lets runs be chained without a repeated point: from x = 0 with a step of 1
// and a count of 3 come 1, 2 and 3. Multiplying instead of summing keeps rounding errors from
// adding up.
void append_steps(Points& points, Point from, Point step, int count) {
    append_each(points, 1, count, [=](int i) {
        return Point{from.x + i * step.x, from.y + i * step.y};
    });
}

Part box(Point low, Point high, int replicate) {
    return {PE_HORIZON_BOX, true, replicate, {low, high}};
}

Part fold_line(Point from, Point to, int replicate) {
    return {PE_HORIZON_LINE, true, replicate, {from, to}};
}

Part ring(Points outline, int replicate) {
    // An empty outline stays empty, so it still means no horizon.
    if (!outline.empty())
        outline.push_back(outline.front());
    return {PE_HORIZON_RING, true, replicate, std::move(outline)};
}

Part hole(Points outline, int replicate) {
    Part part = ring(std::move(outline), replicate);
    part.inclusive = false;
    return part;
}

Points rectangle(Point low, Point high) {
    return {low, {low.x, high.y}, high, {high.x, low.y}};
}

// A part around 170° that reaches 20° to each side ends at 190°. Its western copy covers the
// stretch from -180° to -170°.
int copies_around(double longitude, double reach) {
    if (std::abs(longitude) <= reach)
        return PE_REPLICATE_BOTH;
    return longitude > 0 ? PE_REPLICATE_WEST : PE_REPLICATE_EAST;
}

int copies_for(const Points& points) {
    if (std::ranges::none_of(points, [](Point p) { return p.x > 0; }))
        return PE_REPLICATE_EAST;
    return std::ranges::any_of(points, [](Point p) { return p.x < 0; }) ? PE_REPLICATE_BOTH
                                                                        : PE_REPLICATE_WEST;
}

Part ring_around_rest(const Part& hole) {
    const Points& points = hole.points;
    Points outline;
    outline.reserve(points.size());
    // Stops at 1 because the first point repeats the last. For a hole A, P, Q, B, A with P and Q
    // at a pole, this takes A and B, drops Q and P, and `ring` adds the closing A.
    for (auto i = std::ssize(points) - 1; i >= 1; --i) {
        // Neighbours at the same pole are dropped as a pair; the extra decrement steps over the
        // second.
        if (pe_is_half_pi(points[i].y) && pe_eq(points[i].y, points[i - 1].y))
            --i;
        else
            outline.push_back(points[i]);
    }
    // A run along a pole at the hole's start has left its first point, as the closing one.
    if (points.size() > 2 && pe_is_half_pi(points[0].y) && pe_eq(points[0].y, points[1].y) &&
        !outline.empty())
        outline.erase(outline.begin());
    return ring(std::move(outline));
}

// Takes the part by value, because the projection overwrites the coordinates in place.
Part project(Part part, const pe_prj_vector_t& projection, const double* sph, const double* parm) {
    const int size = static_cast<int>(part.points.size());
    if (projection.fwd(sph, parm, size, as_pairs(part.points), nullptr, nullptr) <= 0)
        return {};
    return part;
}

Part project_centred(Part part, const pe_prj_vector_t& projection, const double* sph,
                     double* parm) {
    // This changes the caller's array, so the real central meridian must be read before the call
    // if it is needed later.
    parm[PE_SLOT_CENTRAL_MERIDIAN] = 0;
    return project(std::move(part), projection, sph, parm);
}

void add_false_origin(Parts& parts, const double* parm) {
    for (Part& part : parts) {
        for (Point& point : part.points)
            point = {point.x + parm[PE_SLOT_FALSE_EASTING], point.y + parm[PE_SLOT_FALSE_NORTHING]};
    }
}

pe_horizon_t* publish(std::span<const Part> parts) {
    // One empty part voids the whole horizon, since the others alone would describe a different
    // region.
    if (std::ranges::any_of(parts, [](const Part& part) { return part.points.empty(); }))
        return nullptr;
    // Owns the array until the end, so an allocation that fails halfway also frees the points
    // copied before it. Without parts the count is 0 and the result null.
    pe_horizon_ptr horizon(pe_horizon_allocate(static_cast<int>(parts.size())));
    if (!horizon)
        return nullptr;
    pe_horizon_t* record = horizon.get();
    for (const Part& part : parts) {
        const std::size_t bytes = part.points.size() * sizeof(Point);
        record->coord = static_cast<double(*)[2]>(pe_allocate_rtn(bytes));
        if (!record->coord)
            return nullptr;
        // Relies on `Point` being exactly two doubles, laid out like `double[2]`.
        std::memcpy(record->coord, part.points.data(), bytes);
        record->kind = part.kind;
        record->inclusive = part.inclusive;
        record->replicate = part.replicate;
        record->size = static_cast<int>(part.points.size());
        ++record;
    }
    return horizon.release();
}

double auxiliary_radius(const double* sph, const double* parm) {
    // Type 1 takes the semiminor axis. Types 2 and 3 share a radius and differ in that only 3 also
    // replaces the latitudes. A sphere and other types keep the semimajor axis.
    switch (is_sphere(sph) ? 0 : selector(parm[PE_SLOT_AUXILIARY_SPHERE_TYPE])) {
    case 1:
        return sph[0] * std::sqrt(1 - sph[1]);
    case 2:
    case 3:
        return pe_auth_r(sph[0], sph[1]);
    default:
        return sph[0];
    }
}

double auxiliary_latitude(const double* sph, const double* parm, double phi) {
    return uses_authalic_latitudes(sph, parm) ? pe_phi_to_beta(sph[1], phi) : phi;
}

double Sphere::distance(Point from, Point to) const {
    double length;
    pe_great_circle_distance(a, from.x, from.y, to.x, to.y, &length, nullptr, nullptr);
    return length;
}

double Sphere::azimuth(Point from, Point to) const {
    double angle;
    pe_great_circle_distance(a, from.x, from.y, to.x, to.y, nullptr, &angle, nullptr);
    return angle;
}

// On a sphere of radius 1 a distance is an angle in radians, so callers can travel by degrees.
Point Sphere::travel(Point from, double distance, double azimuth) const {
    Point end;
    pe_great_circle_coordinate(a, from.x, from.y, distance, azimuth, &end.x, &end.y);
    return end;
}

Points Sphere::arc(Point from, Point to, int count) const {
    count = std::max(count, 2);
    Points points(count, from); // they stay there if the ends coincide
    pe_geodesic_densify_segment(a, 0, from.x, from.y, to.x, to.y, as_pairs(points), 0, count);
    return points;
}

} // namespace Pe_horizons
