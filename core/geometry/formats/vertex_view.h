#pragma once

#include "core/geometry/model/multi_path_impl.h"

#include <span>

namespace Vorl_runtimecore::Geometry {

class Spatial_reference;

// The vertices of a geometry as plain arrays, for writers; valid until the geometry changes.
struct Vertex_view {
    Vertex_view() = default;

    // With those of z and m that the geometry has and that are not dropped.
    explicit Vertex_view(const Multi_vertex_geometry_impl& storage, bool drop_z = false,
                         bool drop_m = false);

    std::span<const Point_2D> xy;
    const double* z = nullptr; // null also when there is no vertex
    const double* m = nullptr;
    const std::int32_t* ids = nullptr;
};

// For formats that know no curves: a copy with lines in their place, or null for a polyline or
// polygon without any. The lines stay within the reference's tolerance; without a reference, within
// a ten-millionth of the geometry's size.
std::shared_ptr<Geometry> copy_without_curves(const Geometry& geometry,
                                              const Spatial_reference* reference);

// The significant digits that the export flags of a text format ask for.
constexpr int significant_digits(int export_flags) {
    return 17 - (export_flags >> 13 & 7);
}

} // namespace Vorl_runtimecore::Geometry
