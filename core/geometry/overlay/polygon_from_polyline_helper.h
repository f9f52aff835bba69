#pragma once

#include "core/geometry/model/polygon.h"

namespace Vorl_runtimecore::Geometry {

// Rebuilds a polygon from the paths into which its rings were cut at the boundary of a frame.
class Polygon_from_polyline_helper {
public:
    // A path that ends on the frame is continued along it to the next path, one that ends inside by
    // the path that starts there (the internal error if there is none). A path that has neither end
    // on the frame, or both in one place, is a ring and repeats its first point.
    //
    // With `orientation` -1 the paths run as their rings did, and the frame is followed clockwise.
    // Otherwise paths are reversed as needed, and a positive value says that the frame's lower left
    // corner is inside. With `frame_if_negative`, rings of negative total area become holes in the
    // frame. A `densify_distance` above 0 spaces vertices along the frame. The tolerance is unused.
    static std::shared_ptr<Polygon>
    create_polygon_from_polyline(const std::shared_ptr<Multi_path>& source,
                                 const Envelope_2D& frame, bool frame_if_negative, double tolerance,
                                 double densify_distance, int orientation);

    // Appends to the last ring what lies between two points of the frame, without those two.
    static void add_boundary_points_(Point_2D from, Point_2D to, Polygon& result,
                                     const Envelope_2D& frame, bool clockwise,
                                     double densify_distance);
};

} // namespace Vorl_runtimecore::Geometry
