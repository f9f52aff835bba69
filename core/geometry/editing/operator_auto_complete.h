#pragma once

#include "core/geometry/base/operator.h"
#include "core/geometry/model/polyline.h"

namespace Vorl_runtimecore::Geometry {

// Makes a polygon of each gap that sketched lines close off, by themselves or against polygons,
// outside all of these. The reference may be null.
class Operator_auto_complete
    : public Operator_interface<Operator_auto_complete, Operator_type::auto_complete> {
public:
    using Operator_interface::Operator_interface;

    // Geometries of other kinds are passed over. The first `next` does the work.
    virtual std::shared_ptr<Geometry_cursor>
    execute(std::shared_ptr<Geometry_cursor> polygons, std::shared_ptr<Geometry_cursor> polylines,
            const std::shared_ptr<Spatial_reference>& reference,
            Progress_tracker* tracker) const = 0;
};

class Operator_auto_complete_local final : public Operator_auto_complete {
public:
    using Operator_auto_complete::Operator_auto_complete;

    std::shared_ptr<Geometry_cursor> execute(std::shared_ptr<Geometry_cursor> polygons,
                                             std::shared_ptr<Geometry_cursor> polylines,
                                             const std::shared_ptr<Spatial_reference>& reference,
                                             Progress_tracker* tracker) const override;
};

} // namespace Vorl_runtimecore::Geometry
