#pragma once

#include <memory>

namespace Vorl_runtimecore::Geometry {
class Geometry;
class Projection_transformation;
class Spatial_reference;
} // namespace Vorl_runtimecore::Geometry

namespace Vorl_runtimecore::Geocoding {

// Geographic WGS 1984, which stands in where a locator has no spatial reference.
std::shared_ptr<Geometry::Spatial_reference> create_default_spatial_reference();

// A Geometry_reprojector moves geometries between a client's spatial reference and the locator's.
class Geometry_reprojector {
public:
    using Shape = std::shared_ptr<Geometry::Geometry>;

    // When either is null or both are the same, nothing is projected. Throws
    // Unsupported_projection_transformation_exception when there is no way between them.
    void initialize(const std::shared_ptr<Geometry::Spatial_reference>& internal,
                    const std::shared_ptr<Geometry::Spatial_reference>& client);

    // These give the same object back where nothing is projected, and throw std::invalid_argument
    // for null.
    Shape to_internal(const Shape& geometry) const { return project(geometry, true); }
    Shape to_client(const Shape& geometry) const { return project(geometry, false); }
    Shape project(const Shape& geometry, bool inwards) const;

private:
    std::shared_ptr<Geometry::Projection_transformation> forward_;
    std::shared_ptr<Geometry::Projection_transformation> inverse_;
};

} // namespace Vorl_runtimecore::Geocoding
