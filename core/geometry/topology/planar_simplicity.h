#pragma once

// The checks behind the simplicity tests of `OperatorSimplifyLocalHelper`, which states the rules.

#include "core/geometry/model/multi_path_impl.h"
#include "core/geometry/model/progress_tracker.h"
#include "core/geometry/topology/non_simple_result.h"

namespace Vorl_runtimecore::Geometry {

enum class Planar_rules { plain, OGC };

// Strongly simple by default, not simple when made from a violation.
struct Simplicity {
    Simplicity() = default;
    Simplicity(const Non_simple_result& found) : level(0), violation(found) {}

    int level = 2;
    Non_simple_result violation;
};

// For a multipoint, polyline or polygon that is not empty. A violation on a curve names the vertex
// that the curve starts at.
Simplicity test_planar_simplicity(const Geometry& geometry, double tolerance, Planar_rules rules,
                                  Progress_tracker* tracker);

// The first path with too few vertices, else the first segment that is no longer than the tolerance
// and rises or falls by no more than `z_tolerance`.
Simplicity find_degenerate_part(const Multi_path_impl& geometry, double tolerance,
                                double z_tolerance);

struct Sorted_vertex {
    Point_2D xy;
    std::int64_t index;
    std::int64_t path;
};

// Calls `check` with each run of two or more coincident vertices, until one is not simple.
template <class Check>
Simplicity check_bunches(std::span<const Sorted_vertex> vertices, Check check) {
    for (std::size_t first = 0, end = 0; first < vertices.size(); first = end) {
        for (end = first + 1; end < vertices.size() && vertices[end].xy == vertices[first].xy;)
            ++end;
        if (end - first > 1) {
            if (const Simplicity found = check(vertices.subspan(first, end - first)); !found.level)
                return found;
        }
    }
    return {};
}

// Crossings at vertices, orientation, nesting and the OGC's rules for interiors. The polygon's
// segments are straight and meet only in their ends; `vertices` are sorted by y, x and index.
Simplicity check_polygon_rings(const Multi_path_impl& polygon,
                               std::span<const Sorted_vertex> vertices, Planar_rules rules);

} // namespace Vorl_runtimecore::Geometry
