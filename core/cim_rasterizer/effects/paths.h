#pragma once

// What effects and placements do with one path of a polyline or polygon. Curves count as their
// chords, and segments without length don't count at all.

#include "core/cim_rasterizer/model/types.h"
#include "core/geometry/model/polygon.h"
#include "core/geometry/model/polyline.h"

#include <optional>

namespace Vorl_runtimecore::Cim_rasterizer {

using Geometry::Geometry_type;
using Geometry::Polygon;
using Geometry::Polyline;

struct Path_vertex {
    Point_2D point;
    std::int64_t index;    // in the whole geometry
    bool is_control_point; // where dash patterns start anew
};

// This is a place on a path, with the unit vector in which the path runs there.
struct Path_location {
    Point_2D point;
    Point_2D direction;
};

// The vertices between the segments: a closed path ends with its first once more.
std::vector<Path_vertex> get_path_vertices(const Multi_path& paths, std::int64_t path);

void mark_control_point(Multi_path& paths, std::int64_t vertex);

// The factor by which a military arrow is wider than its symbol says; 1 if it has none. It travels
// in the first texture coordinate of vertex 1.
double get_arrow_width_factor(const Multi_path& paths);
void set_arrow_width_factor(Multi_path& paths, double factor);

// An envelope as a polygon, a polyline or polygon itself, and null for anything else.
std::shared_ptr<Multi_path> to_multi_path(const Geometry_ptr& geometry);

// One path as a geometry of the same type.
std::shared_ptr<Multi_path> copy_path(const Multi_path& paths, std::int64_t path);

// The stretch between two distances from the path's start, as a new path with its control points.
// False, or null, if nothing lies between them.
bool append_sub_curve(Multi_path& out, const Multi_path& paths, std::int64_t path, double from,
                      double to);
std::shared_ptr<Polyline> get_sub_curve(const Multi_path& paths, std::int64_t path, double from,
                                        double to);

enum class Measured_from { start, end };

// Nothing at the path's length and beyond; a negative distance extends the outermost segment. The
// direction leads away from the end that is measured from.
std::optional<Path_location> get_point_along(const Multi_path& paths, std::int64_t path,
                                             double distance,
                                             Measured_from origin = Measured_from::start);

} // namespace Vorl_runtimecore::Cim_rasterizer
