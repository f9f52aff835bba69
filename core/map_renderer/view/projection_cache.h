#pragma once

#include "core/geometry/model/point_2d.h"
#include "core/map_renderer/view/support.h"

#include <span>
#include <vector>

namespace Vorl_runtimecore::Geometry {
class Projection_transformation;
}

namespace Vorl_runtimecore::Map_renderer {

// A projection cache projects into one spatial reference, its target, and keeps the transformation
// from each source. It serves one thread at a time.
//
// The forms that take a well-known id never make a transformation: until one with that source
// exists, they return their input.
class Projection_cache {
public:
    using Geometry_ptr = std::shared_ptr<Geometry::Geometry>;
    using Transformation_ptr = std::shared_ptr<Geometry::Projection_transformation>;

    // Without shifts, longitudes and latitudes count the same in every datum. That is wrong by up
    // to some hundred metres, but keeps poles and antimeridians where they are.
    enum class Datum_shifts { usual, none };

    // Null for null.
    static std::shared_ptr<Projection_cache> create(Spatial_reference_ptr target,
                                                    Datum_shifts shifts = Datum_shifts::usual);
    explicit Projection_cache(Spatial_reference_ptr target,
                              Datum_shifts shifts = Datum_shifts::usual)
        : target_(std::move(target)), shifts_(shifts) {}

    const Spatial_reference_ptr& spatial_reference() const { return target_; }

    // Throws Invalid_argument_exception for null.
    Transformation_ptr get_or_create_transformation_(const Spatial_reference_ptr& source);
    Transformation_ptr get_transformation_(int well_known_id) const;

    // Null for null. These throw what the project operator does.
    Geometry_ptr project_to(const Spatial_reference_ptr& source, const Geometry_ptr& geometry);
    Geometry_ptr project_to(int well_known_id, const Geometry_ptr& geometry) const;
    Geometry_ptr project_from(const Spatial_reference_ptr& to, const Geometry_ptr& geometry);

    // False, with nothing written, for a point beyond the horizon and on any error.
    bool project_to(const Spatial_reference_ptr& source, Geometry::Point_2D in,
                    Geometry::Point_2D& out);
    bool project_to(int well_known_id, Geometry::Point_2D in, Geometry::Point_2D& out) const;

    // In place; a point beyond a horizon becomes NaN. These throw what the project operator does.
    void project_to(const Spatial_reference_ptr& source, std::span<Geometry::Point_2D> points);
    void project_to(int well_known_id, std::span<Geometry::Point_2D> points) const;
    void project_from(const Spatial_reference_ptr& to, std::span<Geometry::Point_2D> points);

private:
    const Spatial_reference_ptr target_;
    const Datum_shifts shifts_;
    std::vector<std::pair<Spatial_reference_ptr, Transformation_ptr>> transformations_;
};

} // namespace Vorl_runtimecore::Map_renderer
