#pragma once

// The plane geometry behind Geometry_converter. Everything here is in map units.

#include "core/cim_rule_engine_plugin/geometry/projection_cache.h"

namespace Vorl_runtimecore::Cim_rule_engine_plugin {

// These are the attributes that size a shape, and the scale that brings them to the map.
struct Shape_sizes {
    const Attribute_map& attributes;
    double units_per_metre;
};

// This is a derived geometry, with the two values of its first vertex.
struct Drawn_shape {
    Points vertices; // of all paths
    std::size_t first_path_size = 0;
    double width = 0;
    double second_value = 0;
};

// A shape rule is one conversion type, in both directions. Its functions must be given at least so
// many points or vertices, and give null or no points for what spans no shape.
struct Shape_rule {
    std::string_view type;
    std::size_t least_points;
    Geometry_ptr (*build)(const Points& control_points, const Shape_sizes& sizes);
    std::size_t least_vertices;
    Points (*invert)(const Drawn_shape& shape);
};

// Null for a type that has none.
const Shape_rule* find_shape_rule(std::string_view type);

} // namespace Vorl_runtimecore::Cim_rule_engine_plugin
