#pragma once

#include "core/cim_rule_engine_plugin/geometry/conversion_types.h"
#include "core/cim_rule_engine_plugin/geometry/projection_cache.h"

namespace Vorl_runtimecore::Cim_rule_engine_plugin {

// A geometry converter turns the control points of tactical graphics into the geometries that are
// drawn on one map, and back. All shapes are built and measured on the map, so that circles are
// round and right angles right there. For one thread at a time.
//
// The first vertex of a geometry tells its symbol what the vertices cannot: a width in map units as
// its one-component texture, and an azimuth in degrees or a second width as its two-component one.
class Geometry_converter {
public:
    // The attributes that size a shape, matched exactly. Lengths are metres, 200 by default; the
    // orientation is degrees counter-clockwise.
    static constexpr std::string_view attr_radius = "Radius";
    static constexpr std::string_view attr_length = "length";
    static constexpr std::string_view attr_width = "width";
    static constexpr std::string_view attr_orientation = "Orientation";

    explicit Geometry_converter(Spatial_reference_ptr map_reference)
        : projection_cache_(std::move(map_reference)) {}

    const Spatial_reference_ptr& map_reference() const { return projection_cache_.target(); }

    // Null for too few points, points that the map cannot show or that span no shape, a ring that
    // crosses itself more than 10,000 times, a length that
    // is not positive, and a type that is not derivable. Throws Conversion_failed_exception for a
    // size that is no number.
    Geometry_ptr control_points_to_geometry(Points points, const Spatial_reference_ptr& source,
                                            const Attribute_map& attributes, std::string_view type);

    // The points that give the geometry again; none if it is no geometry of that type.
    Points derive_control_points(const Geometry_ptr& geometry, const Spatial_reference_ptr& wanted,
                                 std::string_view type);

    // The same as a text with five decimals, which in degrees are a metre.
    std::string control_points_from_geometry(const Geometry_ptr& geometry,
                                             const Spatial_reference_ptr& wanted,
                                             std::string_view type);

    static bool control_points_are_derivable(std::string_view type);

private:
    Projection_cache projection_cache_;
};

} // namespace Vorl_runtimecore::Cim_rule_engine_plugin
