#pragma once

#include "core/geometry/model/multi_path.h"

namespace Vorl_runtimecore::Geometry {

// Closed paths that enclose an area. Clockwise rings (y axis up) have positive area and are
// exterior rings; holes run counter-clockwise.
class Polygon final : public Multi_path {
public:
    using Fill_rule = Vorl_runtimecore::Geometry::Fill_rule;

    Polygon() : Polygon(nullptr) {}
    explicit Polygon(const Vertex_description* description) : Multi_path(description, true) {}

    Geometry_type get_geometry_type() const override { return GEOMETRY_POLYGON; }

    Fill_rule get_fill_rule() const { return get_impl_()->get_fill_rule(); }
    void set_fill_rule(Fill_rule rule) { get_impl_()->set_fill_rule(rule); }

    double calculate_ring_area_2D(std::int64_t ring) const {
        return get_impl_()->calculate_ring_area_2D(ring);
    }

    // Sets one attribute, or all that can be interpolated, of the vertices between two positions,
    // linearly in the distance along the ring and wrapping around it. Throws the invalid-argument
    // error for an absent or angular attribute.
    void interpolate_attributes(Semantics semantics, std::int64_t ring, std::int64_t from,
                                std::int64_t to) {
        get_impl_()->interpolate_attributes(semantics, ring, from, to);
    }
    void interpolate_attributes(std::int64_t ring, std::int64_t from, std::int64_t to) {
        get_impl_()->interpolate_attributes(ring, from, to);
    }
};

} // namespace Vorl_runtimecore::Geometry
