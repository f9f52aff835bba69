#pragma once

#include "core/geometry/model/point_2d.h"

#include <optional>

namespace Vorl_runtimecore::Geometry {

class Multi_path_impl;
class Point;
class Polygon;
class Quad_tree_impl;
class Segment;

// Locates a point in a polygon by counting the segments that cross the ray to its left. Curves are
// taken as they are. Nothing is allocated.
//
// A point within the tolerance of a segment is on the boundary. At tolerance 0 only vertices are,
// and under the even-odd rule the points of level edges.
class PointInPolygonHelper {
public:
    static constexpr int outside = 0;
    static constexpr int inside = 1;
    static constexpr int boundary = -1;

    // By the polygon's fill rule, and through its accelerators. Where its raster decides, the
    // tolerance is the one it was built with. An empty point is outside.
    static int IsPointInPolygon(const Polygon& polygon, Point_2D point, double tolerance);
    static int IsPointInPolygon(const Polygon& polygon, const Point& point, double tolerance);
    static int IsPointInPolygon(const Multi_path_impl& polygon, Point_2D point, double tolerance);

    // Always by the even-odd rule.
    static int IsPointInRing(const Multi_path_impl& polygon, std::int64_t ring, Point_2D point,
                             double tolerance);

    // As if the polygon had no holes.
    static int is_point_in_any_outer_ring(const Polygon& polygon, Point_2D point, double tolerance);

    // The full tests: over all segments, or over those that a tree of them finds near the ray.
    static int is_point_in_polygon_internal_(const Multi_path_impl& polygon, Point_2D point,
                                             double tolerance);
    static int is_point_in_polygon_internal_with_quad_tree_(const Multi_path_impl& polygon,
                                                            const Quad_tree_impl& tree,
                                                            Point_2D point, double tolerance);

    // For boundaries that are stored otherwise: set the point, feed the segments in any order until
    // one returns true, which means on the boundary, then read the result.
    PointInPolygonHelper(bool even_odd, double tolerance)
        : tolerance_(tolerance), even_odd_(even_odd) {}
    void SetInputPoint(Point_2D point);
    bool process_segment_(const Segment& segment);
    bool process_segment_(Point_2D from, Point_2D to) {
        if ((from.y > band_top_ && to.y > band_top_) ||
            (from.y < band_bottom_ && to.y < band_bottom_)) [[likely]]
            return false;
        return process_line_in_band_(from, to);
    }
    int get_result() const {
        if (on_boundary_)
            return boundary;
        return (even_odd_ ? winding_ % 2 : winding_) != 0 ? inside : outside;
    }

    // Whether the segment comes within the tolerance of the point.
    bool test_border_(const Segment& segment) const;

private:
    // The two rays give up after `limit` segments; the second, whose ray goes down, takes no
    // curves.
    static std::optional<int> cast_ray_left_(const Multi_path_impl& polygon,
                                             const Quad_tree_impl& tree, Point_2D point,
                                             double tolerance, std::int64_t limit);
    static std::optional<int> cast_ray_down_(const Multi_path_impl& polygon,
                                             const Quad_tree_impl& tree, Point_2D point,
                                             double tolerance, std::int64_t limit);

    bool process_line_in_band_(Point_2D from, Point_2D to);
    void count_curve_(const Segment& curve);
    bool process_ring_(const Multi_path_impl& polygon, std::int64_t ring);
    bool process_stored_(const Multi_path_impl& polygon, std::int64_t vertex, Point_2D to);

    Point_2D point_{quiet_nan, quiet_nan};
    double band_bottom_ = 0;
    double band_top_ = 0;
    double tolerance_;
    std::int64_t winding_ = 0;
    bool even_odd_;
    bool on_boundary_ = false;
};

} // namespace Vorl_runtimecore::Geometry
