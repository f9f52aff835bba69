#pragma once

// Shapes that the horizons of several projections share. Unless said otherwise they are geographic:
// the `pcs` builders make the ring whose image is the projected outline. Steps are degrees.

#include "core/pe_rs/horizons/parts.h"
#include "core/pe_rs/projections/projection_functions.h"

namespace Pe_horizons {

// One turn around the central meridian between two latitudes, `inset` off the cut on both sides.
Part belt(double central_meridian, double south, double north, double inset = margin);
Part whole_world(const double* sph, const double* parm);

// The unrolled cylinder in metres, a micrometre off the cut; none if it has no width.
Part cylinder(double radius, double half_height);
double parallel_radius(const double* sph, double phi);

// Everything within the angle `radius` of a pole: the north pole for a positive `side`.
Part polar_cap(double side, double radius);

// Everything within the angle `radius` of a centre: a box around a pole or for a hemisphere on the
// equator, otherwise a ring, which runs two turns along the pole if it holds one. More than a
// hemisphere is a hole around the antipode.
Part pe_horizon_gcs_circle_setup(double a, double e2, double lon0, double lat0, double radius,
                                 double step);
// The circle around that region, once, and always on a sphere.
Part pe_horizon_pcs_circle_setup(double a, double e2, double lon0, double lat0, double radius,
                                 double step);

// The edge of the world, `eps` inside the 180th meridian, for projections that show the poles as
// points, as straight lines (with `step_pole` beyond the latitude `lat_lim`), or as curves.
Part pe_horizon_pcs_world_point_poles_setup(double step, double eps);
Part pe_horizon_pcs_world_straight_line_poles_setup(double step_mid, double step_pole,
                                                    double lat_lim, double eps);
Part pe_horizon_pcs_world_curved_line_poles_setup(double step, double eps);

// Appends the two sides of a cut along a meridian between the equator and the pole on `side`: from
// next to that pole, `margin` off the cut, down to the equator and back, in quarter degrees.
void append_notch(Points& points, double longitude, double side);
// The hole along such a cut.
Part meridian_cut(double longitude, double side);

// What the two standard parallels make of a normal conic projection.
enum class Cone {
    plane,        // both at one pole
    cylinder,     // symmetric about the equator
    apex_at_pole, // one at a pole
    general,
};
Cone cone_of(const double* parm);
// 1 when the apex is in the north, -1 in the south.
double apex_side(const double* parm);

// Appends a parallel in quarter degrees, from east to west for a positive `direction`, and both of
// its ends `eps` inside the 180th meridian.
void append_parallel(Points& points, double latitude, double direction, double eps);
// The ring along a parallel, clockwise around the pole on `side`.
Part parallel_ring(double latitude, double side);

// The edge of the world for a normal conic; none for standard parallels at opposite poles.
Part pe_horizon_pcs_conic1(const double* sph, const double* parm);

// The radius of the valid cap of a conformal azimuthal projection with this scale at its centre.
double conformal_cap_radius(double scale);

// The horizon of a normal Mercator projection, to 89° of latitude.
Part pe_hzn_mercator_horizon_gcs(const double* sph, const double* parm);

// Already projected: the outline of Lambert's conformal conic.
Part pe_hzn_lambert_conformal_conic_horizon_pcs(const double* sph, double* parm);

inline constexpr pe_prj_constants_func pe_hzn_hotine_azimuth_constants =
    pe_prj_hotine_azimuth_constants;

// Extents of the world's image: from two corners, or from all four and the middles of the edges.
int pe_horizon_world_box_pcsminmax(const pe_object_t* projcs, double* min, double* max);
int pe_horizon_world_oval_pcsminmax(const pe_object_t* projcs, double* min, double* max);

// The four points of a parallel that are farthest out when it is a circle around the pole.
Points compass_points(double latitude);

} // namespace Pe_horizons
