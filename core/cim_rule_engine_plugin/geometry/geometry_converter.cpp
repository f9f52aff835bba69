/*
 * Converts control points to geometries on the map and back by looking up the shape rule of a type
 * and letting its build or invert function do the work. On the way in, points are checked,
 * projected to the map, counted and checked again before the rule sees them. On the way out, the
 * vertices are counted first and the rule's points are checked before they leave the map. The
 * rules can thus work in map coordinates and index up to their least counts. Both directions share
 * the projection cache, the one state here.
 */
#include "core/cim_rule_engine_plugin/geometry/geometry_converter.h"

#include "core/cim_rule_engine/control_points.h"
#include "core/cim_rule_engine_plugin/geometry/shapes.h"
#include "core/geometry/model/multi_path.h"
#include "core/geometry/model/point.h"
#include "core/geometry/references/spatial_reference.h"
#include "core/geometry/references/unit.h"

#include <numbers>

namespace Vorl_runtimecore::Cim_rule_engine_plugin {

namespace {

// No spatial reference reaches that far, and the squares of such lengths are still harmless.
bool are_plausible(std::span<const Geometry::Point_2D> points) {
    constexpr double farthest = 1e12;
    return std::ranges::all_of(points, [](Geometry::Point_2D point) {
        // NaN compares false, so it fails here along with infinity.
        return std::abs(point.x) < farthest && std::abs(point.y) < farthest;
    });
}

// The factor of a unit is taken as metres or radians per unit. With degrees the two pi / 180
// cancel, so 200 metres become about 0.0018 map units; with a unit of 0.3048 metres they become
// about 656.
double map_units_per_metre(const Geometry::Spatial_reference& reference) {
    constexpr double radians_per_metre = 8.98312e-06 * std::numbers::pi / 180; // on the equator
    const auto& unit = reference.get_unit();
    if (!unit)
        return 1;
    const bool is_angular = unit->get_unit_type() == Geometry::Unit::angular;
    return (is_angular ? radians_per_metre : 1) / unit->get_unit_to_base_factor();
}

Drawn_shape drawn_shape_of(const Geometry::Geometry& geometry) {
    using Semantics = Geometry::Vertex_description::Semantics;
    if (const auto* point = dynamic_cast<const Geometry::Point*>(&geometry))
        return {{point->get_xy()}};
    const auto* paths = dynamic_cast<const Geometry::Multi_path*>(&geometry);
    if (!paths)
        return {};
    // The vertices of all paths come in one list, so the size of the first path is kept to tell
    // where it ends.
    return {paths->get_coordinates_2D(), std::size_t(paths->get_path_size(0)),
            paths->get_attribute_as_dbl(Semantics::TEXTURE_1D, 0, 0),
            paths->get_attribute_as_dbl(Semantics::TEXTURE_2D, 0, 0)};
}

} // namespace

Geometry_ptr Geometry_converter::control_points_to_geometry(Points points,
                                                            const Spatial_reference_ptr& source,
                                                            const Attribute_map& attributes,
                                                            std::string_view type) {
    const Shape_rule* rule = find_shape_rule(type);
    if (!rule || !are_plausible(points))
        return nullptr;
    points = projection_cache_.project_to(source, std::move(points));
    // Counted after projecting, because a failed projection gives an empty list, which is then
    // refused like too few points.
    if (points.size() < rule->least_points || !are_plausible(points))
        return nullptr;
    const Geometry_ptr shape =
        rule->build(points, {attributes, map_units_per_metre(*map_reference())});
    return shape && !shape->is_empty() ? shape : nullptr;
}

Points Geometry_converter::derive_control_points(const Geometry_ptr& geometry,
                                                 const Spatial_reference_ptr& wanted,
                                                 std::string_view type) {
    const Shape_rule* rule = find_shape_rule(type);
    // Emptiness is ruled out before drawn_shape_of reads path 0 and its first vertex. The point
    // type must come with dimension 0, and the other types without it.
    if (!rule || !geometry || geometry->is_empty() ||
        (geometry->get_dimension() == 0) != (type == c_gct_point))
        return {};
    const Drawn_shape shape = drawn_shape_of(*geometry);
    if (shape.vertices.size() < rule->least_vertices)
        return {};
    Points points = rule->invert(shape);
    // An invert function gives NaN where two vertices that should set a direction coincide. The
    // check turns that into no points before anything is projected.
    return are_plausible(points) ? projection_cache_.project_from(wanted, std::move(points))
                                 : Points();
}

std::string Geometry_converter::control_points_from_geometry(const Geometry_ptr& geometry,
                                                             const Spatial_reference_ptr& wanted,
                                                             std::string_view type) {
    return Cim_rule_engine::control_points_to_string(derive_control_points(geometry, wanted, type),
                                                     std::chars_format::fixed, 5);
}

bool Geometry_converter::control_points_are_derivable(std::string_view type) {
    return find_shape_rule(type) != nullptr;
}

} // namespace Vorl_runtimecore::Cim_rule_engine_plugin
