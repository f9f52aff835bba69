#pragma once

#include "core/cim_rule_engine/rule_engine.h"
#include "core/geometry/model/point_2d.h"

namespace Vorl_runtimecore::Geometry {
class Projection_transformation;
}

namespace Vorl_runtimecore::Cim_rule_engine_plugin {

using Cim_rule_engine::Attribute_map;
using Cim_rule_engine::Geometry_ptr;
using Cim_rule_engine::Spatial_reference_ptr;
using Points = std::vector<Geometry::Point_2D>;

// A projection cache moves control points to and from the spatial reference of one map, its target,
// and keeps the transformations that it has used last. For one thread at a time.
class Projection_cache {
public:
    // Not null.
    explicit Projection_cache(Spatial_reference_ptr target) : target_(std::move(target)) {}

    const Spatial_reference_ptr& target() const { return target_; }

    // `project_to` and `project_from` give no points if one of them lies where the other reference
    // does not reach. Points on either side of the antimeridian stay neighbours. They throw what
    // the project operator does.
    Points project_to(const Spatial_reference_ptr& source, Points points);
    Points project_from(const Spatial_reference_ptr& wanted, Points points);

private:
    using Transformation_ptr = std::shared_ptr<Geometry::Projection_transformation>;

    Transformation_ptr get_or_create_transformation_(const Spatial_reference_ptr& source);

    Spatial_reference_ptr target_;
    std::vector<Transformation_ptr> transformations_; // the oldest first
};

} // namespace Vorl_runtimecore::Cim_rule_engine_plugin
