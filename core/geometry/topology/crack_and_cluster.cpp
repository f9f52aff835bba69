/*
 * Alternates the merging of near vertices with the cracking of segments until cracking finds
 * nothing more to do. Both steps edit the shape in place and each can spoil the other's result: a
 * merged vertex may land on a segment, and a cut may leave a vertex near another. The two point
 * functions apply the same distance and the same merging rule to a single pair.
 */
#include "core/geometry/topology/crack_and_cluster.h"

#include "core/geometry/topology/clusterer.h"
#include "core/geometry/topology/cracker.h"

#include <cmath>
#include <numbers>

namespace Vorl_runtimecore::Geometry {
namespace {

// In tolerances. Segments that are longer than twice the cracking distance cannot be cracked into
// nothing.
constexpr double clustering_distance = 2 * std::numbers::sqrt2;
constexpr double cracking_distance = std::numbers::sqrt2 * 1.00001;

} // namespace

bool Crack_and_cluster::execute(Edit_shape& shape, double tolerance, Progress_tracker* tracker) {
    if (!std::isfinite(tolerance)) // because a vertex is infinite: all would fall together
        throw_invalid_argument_exception();
    const std::int64_t size = shape.get_total_point_count() + 10;
    // Bounds a shape that never settles: 5 points give a size of 15 and a limit of 225, while 21
    // points or more give 1000.
    const std::int64_t pass_limit = size > 30 ? 1000 : size * size;
    bool changed = false;
    for (std::int64_t pass = 0; pass <= pass_limit; ++pass) {
        // Clusters that have moved may have come near each other.
        while (Clusterer::execute_non_reciprocal(shape, tolerance * clustering_distance))
            changed = true;
        changed |= shape.filter_close_points(tolerance * clustering_distance, true) != 0;
        // The only way out without an exception. The shape has just been clustered and filtered,
        // so nothing is left over from the other steps.
        if (!Cracker::execute(shape, tolerance * cracking_distance, tracker))
            return changed;
        changed = true;
        geometry_progress(tracker);
    }
    throw_internal_error_exception("crack_and_cluster_iteration_exceeded");
}

bool Crack_and_cluster::non_empty_points_need_to_cluster(double tolerance, const Point& a,
                                                         const Point& b) {
    // With a tolerance of 1 the squared limit is about 8, so points 2 apart cluster and points 3
    // apart do not.
    const double distance = tolerance * clustering_distance;
    return Clusterer::is_cluster_candidate(a.get_x(), a.get_y(), b.get_x(), b.get_y(),
                                           distance * distance);
}

Point Crack_and_cluster::cluster_non_empty_points(const Point& a, const Point& b, double weight_a,
                                                  int rank_a, double weight_b, int rank_b) {
    Point_2D position;
    double weight;
    int rank;
    Clusterer::merge_vertices_2D(a.get_xy(), b.get_xy(), weight_a, rank_a, weight_b, rank_b,
                                 position, weight, rank);
    Point merged = a;
    merged.set_xy(position);
    return merged;
}

} // namespace Vorl_runtimecore::Geometry
