#pragma once

#include "core/geometry/topology/edit_shape.h"

namespace Vorl_runtimecore::Geometry {

// Snaps the vertices of an edit shape that lie within a tolerance of each other to their weighted
// mean, in expected linear time. Both methods say whether a vertex moved.
class Clusterer {
public:
    // Each vertex in turn absorbs what is near, and goes on from where that takes it.
    static bool execute_non_reciprocal(Edit_shape& shape, double tolerance);

    // Merges vertices that are each other's nearest until none is near another.
    static bool execute_reciprocal(Edit_shape& shape, double tolerance);

    static bool is_cluster_candidate(double x1, double y1, double x2, double y2,
                                     double sqr_tolerance) {
        return Point_2D::sqr_distance({x1, y1}, {x2, y2}) <= sqr_tolerance;
    }

    // The point of the higher rank wins; equal ranks give the weighted mean, with the attributes of
    // `a`. Returns whether the two were equal.
    static bool merge_vertices(const Point& a, const Point& b, double weight_a, int rank_a,
                               double weight_b, int rank_b, Point& merged, double& weight,
                               int& rank);

    // Returns whether the two differed.
    static bool merge_vertices_2D(Point_2D a, Point_2D b, double weight_a, int rank_a,
                                  double weight_b, int rank_b, Point_2D& merged, double& weight,
                                  int& rank);
};

} // namespace Vorl_runtimecore::Geometry
