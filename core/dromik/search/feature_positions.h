#pragma once

#include "core/geometry/model/polyline.h"

#include <optional>
#include <vector>

// Places on a line feature. A position is a fraction of the line's length in plain coordinates.
namespace Vorl_runtimecore::Dromik {

// A Local_metric measures lengths and directions around one point. In degrees, a step east is
// shorter than a step north by the cosine of the latitude.
struct Local_metric {
    Geometry::Point_2D scale(Geometry::Point_2D vector) const {
        return {vector.x * x_scale, vector.y};
    }
    double get_distance(Geometry::Point_2D a, Geometry::Point_2D b) const {
        return scale(a - b).length();
    }

    double x_scale = 1;
};

struct Place_on_line {
    Geometry::Point_2D point;
    double distance; // from the point that was asked for, by the metric
    double position;
    std::int64_t segment; // the vertex that it starts at
    bool right_side;
};

// Nothing for a line without segments.
std::optional<Place_on_line> find_nearest_place(const Geometry::Polyline& line,
                                                Geometry::Point_2D point, Local_metric metric = {});

// The line must have a vertex.
Geometry::Point_2D get_point_at_position(const Geometry::Polyline& line, double position);

// The directions of a segment and, if it lies within `tolerance` of the point, of its neighbours up
// to the first ones that do not: degrees clockwise from north, in the digitized direction.
std::vector<double> get_azimuths_near(const Geometry::Polyline& line, std::int64_t segment,
                                      Geometry::Point_2D point, double tolerance,
                                      Local_metric metric);

// The angle between two directions, from 0 to 180 degrees.
double get_angular_delta(double a, double b);

// The ranges of positions, ascending, at which `part` runs within `tolerance` of the line.
std::vector<std::pair<double, double>> find_covered_ranges(const Geometry::Polyline& line,
                                                           const Geometry::Polyline& part,
                                                           double tolerance);

} // namespace Vorl_runtimecore::Dromik
