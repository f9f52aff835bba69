#pragma once

#include "core/geometry/model/multi_path_impl.h"

#include <span>

namespace Vorl_runtimecore::Geometry {

class Spatial_reference;

// The vertices of a geometry as plain arrays, for writers; valid until the geometry changes.
struct Vertex_view {
    Vertex_view() = default;

    // With those of z and m that the geometry has and that are not dropped.
    explicit Vertex_view(const Multi_vertex_geometry_impl& storage, bool without_z = false,
                         bool without_m = false);

    std::span<const Point_2D> xy;
    const double* z = nullptr; // null also when there is no vertex
    const double* m = nullptr;
    const std::int32_t* ids = nullptr;
};

// The vertices of one path in the order in which a format writes them.
struct Vertex_run {
    std::int64_t start = 0;
    std::int64_t end = 0;
    bool closed = false;   // the first vertex comes again at the end
    bool reversed = false; // only when closed: the same first vertex, then the other way round

    Vertex_run() = default;
    Vertex_run(std::int64_t start, std::int64_t end) : start(start), end(end) {}
    Vertex_run(const Multi_path_impl& paths, std::int64_t path, bool reverse_rings)
        : start(paths.get_path_start(path)), end(paths.get_path_end(path)),
          closed(start < end && (paths.is_polygon() || paths.is_closed_path(path))),
          reversed(closed && reverse_rings && paths.is_polygon()) {}

    std::int64_t size() const { return end - start + closed; }

    template <class Visitor>
    void for_each(Visitor visit) const {
        if (reversed) {
            visit(start);
            for (std::int64_t vertex = end - 1; vertex >= start; --vertex)
                visit(vertex);
            return;
        }
        for (std::int64_t vertex = start; vertex < end; ++vertex)
            visit(vertex);
        if (closed)
            visit(start);
    }
};

// For formats that know no curves: a copy with lines in their place, or null for a polyline or
// polygon without any. The lines stay within the reference's tolerance; without a reference, within
// a ten-millionth of the geometry's size.
std::shared_ptr<Geometry> copy_without_curves(const Geometry& geometry,
                                              const Spatial_reference* reference);

} // namespace Vorl_runtimecore::Geometry
