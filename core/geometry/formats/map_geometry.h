/*
 * Carries a geometry and its spatial reference in shared pointers given at construction, with
 * getters but no setters.
 */
#pragma once

#include <memory>
#include <utility>

namespace Vorl_runtimecore::Geometry {

class Geometry;
class Spatial_reference;

// A geometry together with its spatial reference; either may be null.
class Map_geometry {
public:
    Map_geometry() = default;
    Map_geometry(std::shared_ptr<Geometry> geometry, std::shared_ptr<Spatial_reference> reference)
        : geometry_(std::move(geometry)), reference_(std::move(reference)) {}

    // Refers to the member, so copy the pointer to keep the geometry beyond this object's life.
    const std::shared_ptr<Geometry>& get_geometry() const { return geometry_; }
    const std::shared_ptr<Spatial_reference>& get_spatial_reference() const { return reference_; }

private:
    std::shared_ptr<Geometry> geometry_;
    std::shared_ptr<Spatial_reference> reference_;
};

} // namespace Vorl_runtimecore::Geometry
