#pragma once

// The steps that projecting is made of, for the project operator and the geodesic operations.
//
// Longitudes and latitudes are in the unit of their geographic system. A "world" is a full turn of
// longitude, or the width of a pannable projected system. Where a function keeps only some points
// of an array, it moves them to the front in their order and returns their number; `indices`, which
// may be null, are moved alike.

#include "core/geometry/geodesic/geodetic_curve.h"
#include "core/geometry/model/polygon.h"
#include "core/geometry/model/progress_tracker.h"
#include "core/geometry/references/projection_transformation.h"

#include <functional>

namespace Vorl_runtimecore::Geometry {

// The copy of `x`, whole widths of `range` away, that lies nearest to the interval from `a` to `b`.
inline double InverseNormalizeX(double x, double a, double b, const Envelope_1D& range) {
    return x + std::round(((a + b) / 2 - x) / range.get_width()) * range.get_width();
}

// `x`, or the side of the box that it misses by less than the tolerance.
inline double snap_x_(double x, const Envelope_2D& box, double tolerance) {
    if (x > box.xmax && x - box.xmax < tolerance)
        return box.xmax;
    return x < box.xmin && box.xmin - x < tolerance ? box.xmin : x;
}

namespace Projection_utils {

// Conversions vertex by vertex, in place, without regard to horizons or curves. On the edge of a
// pannable world a vertex stays on its side. Where the engine converts nothing, NaN comes out.

// Longitudes come out within half a turn of `center`; NaN counts as 0.
void PE_proj_to_geog_center(const Spatial_reference& projected, double center, Point_2D* points,
                            std::size_t count);
void PE_proj_to_geog_center(const Spatial_reference& projected, double center,
                            Multi_vertex_geometry& geometry);
void PE_proj_to_geog_center(const Spatial_reference& projected, double center, Point& point);

void PE_geog_to_proj(const Spatial_reference& projected, Point_2D* points, std::size_t count);
void PE_geog_to_proj(const Spatial_reference& projected, Multi_vertex_geometry& geometry);
void PE_geog_to_proj(const Spatial_reference& projected, Point& point);

// From the geographic system of the transformation's input to that of its output; true when that
// took a datum shift. All longitudes wrap around as the first one does, so paths stay in one piece.
// `clamp_latitudes` shifts points near a pole as if they lay at 89.9°, where longitudes still mean
// something.
bool PE_geog_to_geog(const Projection_transformation& transformation, Point_2D* points,
                     std::size_t count, bool clamp_latitudes);
bool PE_geog_to_geog(const Projection_transformation& transformation,
                     Multi_vertex_geometry& geometry, bool clamp_latitudes);
bool PE_geog_to_geog(const Projection_transformation& transformation, Point& point,
                     bool clamp_latitudes);

// Projects each point to the same place in `output`, which may be `input`; one that is NaN or gets
// lost at a horizon leaves NaN there. Returns the number of the others.
std::size_t
transform_points_in_place(const std::shared_ptr<Projection_transformation>& transformation,
                          const Point_2D* input, std::size_t count, Point_2D* output);

// Takes the paths of a pannable projected system to its geographic one, vertex for vertex. False,
// with an empty output, for any other system, and when they leave the world or cross its edge.
bool project_multi_path_vertices_PCS_to_GCS(
    const std::shared_ptr<Projection_transformation>& transformation, const Multi_path& input,
    Multi_path& output, Progress_tracker* tracker);

// Folding.

// `x`, moved by whole widths of `range` into it.
inline double normalize_x(double x, const Envelope_1D& range) {
    return range.snap_clip(x -
                           std::floor((x - range.vmin) / range.get_width()) * range.get_width());
}

// Brings x into the world from `west` to `west + width`; with `close_right` a point on its eastern
// edge goes to the western one. Paths are cut, or come back empty when they reach out more than a
// million worlds; envelopes stay as they are. Returns the input when there is nothing to do, and
// with `in_place` also the points that it changed.
std::shared_ptr<Geometry> fold_geometry(const std::shared_ptr<Geometry>& geometry, double west,
                                        double width,
                                        const std::shared_ptr<Spatial_reference>& reference,
                                        bool in_place, double densify_distance, bool close_right);
void fold_geometry(Point_2D* points, std::size_t count, double west, double width,
                   bool close_right);

// Into the turn of longitude around `center`.
std::shared_ptr<Geometry>
fold_into_360_degree_range(const std::shared_ptr<Geometry>& geometry,
                           const std::shared_ptr<Spatial_reference>& geographic, double center,
                           bool in_place, double densify_distance);
void fold_into_360_degree_range(Point_2D* points, std::size_t count,
                                const Spatial_reference& geographic, double center);

// The same, but for a projected system into its pannable extent. Throws the invalid-argument error
// when there is none.
std::shared_ptr<Geometry>
fold_into_360_degree_PCS_range(const std::shared_ptr<Geometry>& geometry,
                               const std::shared_ptr<Spatial_reference>& reference, double center,
                               bool in_place, double densify_distance);
void fold_into_360_degree_PCS_range(Point_2D* points, std::size_t count, const Envelope_2D& extent,
                                    const Spatial_reference& reference, double center);

// `snap_x_` for each vertex. Leaves polygons alone; throws the internal error for a lone segment.
inline Point_2D snap_to_horizon_envelope(Point_2D point, const Envelope_2D& box, double tolerance) {
    return {snap_x_(point.x, box, tolerance), point.y};
}
void snap_to_horizon_envelope(Geometry& geometry, const Envelope_2D& box, double tolerance);

// Paths after unprojecting or a datum shift. Both may change their input; a NaN centre counts as 0.

// For paths that have no jumps: folds them around `center`.
std::shared_ptr<Multi_path>
geo_normalize_pannable(const std::shared_ptr<Multi_path>& geometry,
                       const std::shared_ptr<Spatial_reference>& geographic, double center,
                       double densify_distance);

// Undoes jumps of more than 210°, starts each path in the world around `center`, and keeps holes in
// their rings. A polygon around the poles of `pole_bits` is folded and closed over them instead.
std::shared_ptr<Multi_path> geo_normalize(const std::shared_ptr<Multi_path>& geometry,
                                          const std::shared_ptr<Spatial_reference>& geographic,
                                          double center, double densify_distance, int pole_bits);

// How the longitudes of a path are read, wherever lines and areas are drawn, found, measured or
// stored. Where the world repeats, a path goes from vertex to vertex by the short way, so a step
// from 179.95° to -179.95° crosses 180°. The result runs on beyond the edge of the world instead of
// jumping; it is the input itself if nothing jumps.
//
// A step from one edge of the world to the other goes nowhere if the path comes from, or goes on
// to, where that step would have led along: so come tracks with a vertex on either side of 180°.
// Alone it is a whole parallel, also if its ends miss the edges by a metre or two.
//
// A polygon stays as it is if one of its rings goes round the world, or may be meant to: those that
// do not close by the short way, have a whole parallel, leave more than a quarter of the world
// open, or would become a strip that is taller than wide and as high as an eighth of the world's
// width.
std::shared_ptr<Geometry> by_short_way(const std::shared_ptr<Geometry>& geometry,
                                       const Spatial_reference& reference);

// The same for whoever knows only the width of the world, which is not positive if that does not
// repeat.
std::shared_ptr<Geometry> by_short_way(const std::shared_ptr<Geometry>& geometry,
                                       double world_width);

// Paths that the edge of their world has cut in parts, as one shape that begins in the world and
// reaches out beyond its eastern edge. The input itself if it holds nothing of that kind.
std::shared_ptr<Geometry> rejoin_at_edge(const std::shared_ptr<Geometry>& geometry,
                                         const std::shared_ptr<Spatial_reference>& reference);

// The same without the corners that the cut has made, for whoever goes on editing the shape: a
// corner may move back over the edge, and theirs would stay behind.
std::shared_ptr<Geometry> in_one_piece(const std::shared_ptr<Geometry>& geometry,
                                       const std::shared_ptr<Spatial_reference>& reference);

// Lines that another map's edge has cut at 180°, where nothing parts them in this reference.
std::shared_ptr<Geometry> rejoin_at_date_line(const std::shared_ptr<Geometry>& lines,
                                              const std::shared_ptr<Spatial_reference>& reference);

// Horizons.

enum Pole_bits : int { north_pole_bit = 1, south_pole_bit = 2 };

// Puts vertices on the edges of a polygon that run across the map like the top of a box: they span
// `least_degrees` of longitude or more, and at both ends the ring turns along the meridian to the
// same side. Such an edge would otherwise be taken for a jump across the antimeridian, and the area
// behind it be lost. `piece_count(from, to)` must be at least 2. Edges along a pole are left alone.
// The input itself if there is nothing to split; it must have no curves.
std::shared_ptr<Multi_path>
split_edges_across_world(const std::shared_ptr<Multi_path>& paths,
                         const Spatial_reference& geographic, double least_degrees,
                         const std::function<std::int64_t(Point_2D, Point_2D)>& piece_count);

// The poles that a ring, or for -1 the polygon, encloses or touches; holes don't count.
int get_ring_pole_bits(const Polygon& polygon, std::int64_t ring,
                       const Spatial_reference& reference);

// Of points or paths in geographic coordinates, what the projected system can show. The input may
// be moved by whole worlds, and may be the result.
std::shared_ptr<Geometry> intersect_with_GCS_horizon(std::shared_ptr<Geometry> geometry,
                                                     const Spatial_reference& projected);
std::size_t intersect_with_GCS_horizon(Point_2D* points, std::size_t count, std::size_t* indices,
                                       const Spatial_reference& projected);

// Keeps the points strictly inside; `indices` receives where they stood. `reference` may be null.
std::size_t intersect_array_with_polygon(const Polygon& polygon, const Spatial_reference* reference,
                                         Point_2D* points, std::size_t count, std::size_t* indices);

// Cuts off what lies above or below the pannable extent; the input itself when nothing does.
std::shared_ptr<Geometry>
clip_geometry_from_top_and_bottom(const std::shared_ptr<Geometry>& geometry,
                                  const std::shared_ptr<Spatial_reference>& reference);

// Crossings of geodetic curves.

// A copy with a vertex wherever the curve along a segment of less than half a world crosses the
// meridian x = `value`, or else the equator y = `value`. Throws the invalid-call error for a
// reference that is not pannable, and for an equator that is none.
std::shared_ptr<Multi_path>
insert_geodetic_points(const std::shared_ptr<Multi_path>& geometry,
                       const std::shared_ptr<Spatial_reference>& reference,
                       Geodetic_curve::Type curve, bool meridian, double value);

// The latitude, or the longitude, of a crossing, to 1e-12 of the semi-major axis `a`; NaN when
// there is none or the points are half a turn apart. All angles are radians.
double intersect_with_meridian_(double a, double e2, Point_2D from, Point_2D to, double longitude,
                                Geodetic_curve::Type curve);
double intersect_with_equator_(double a, double e2, Point_2D from, Point_2D to,
                               Geodetic_curve::Type curve);

} // namespace Projection_utils
} // namespace Vorl_runtimecore::Geometry
