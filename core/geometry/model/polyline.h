#pragma once

#include "core/geometry/model/multi_path.h"

namespace Vorl_runtimecore::Geometry {

// Paths that are open unless closed expressly, and enclose no area.
class Polyline final : public Multi_path {
public:
    Polyline() : Polyline(nullptr) {}
    explicit Polyline(const Vertex_description* description) : Multi_path(description, false) {}

    Geometry_type get_geometry_type() const override { return GEOMETRY_POLYLINE; }

    // Sets one attribute, or all that can be interpolated, of the vertices between two positions,
    // linearly in the distance along the paths. Throws the invalid-argument error for an absent or
    // angular attribute and across closed paths.
    void interpolate_attributes(Semantics semantics, std::int64_t from_path, std::int64_t from,
                                std::int64_t to_path, std::int64_t to) {
        get_impl_()->interpolate_attributes(semantics, from_path, from, to_path, to);
    }
    void interpolate_attributes(std::int64_t from_path, std::int64_t from, std::int64_t to_path,
                                std::int64_t to) {
        get_impl_()->interpolate_attributes(from_path, from, to_path, to);
    }
};

} // namespace Vorl_runtimecore::Geometry
