#pragma once

#include "core/geometry/base/operator.h"

namespace Vorl_runtimecore::Geometry {

// Splits multipoints into points, polylines into paths, and polygons, once simplified, into
// exterior rings with their holes. Every part has the id of its geometry, and an empty geometry is
// one part. The reference may be null; a null input throws the invalid-argument error.
class Operator_multi_part_to_single_part
    : public Operator_interface<Operator_multi_part_to_single_part,
                                Operator_type::multi_part_to_single_part> {
public:
    using Operator_interface::Operator_interface;

    virtual std::shared_ptr<Geometry_cursor>
    execute(std::shared_ptr<Geometry_cursor> input,
            const std::shared_ptr<Spatial_reference>& reference,
            Progress_tracker* tracker) const = 0;
};

class Operator_multi_part_to_single_part_local final : public Operator_multi_part_to_single_part {
public:
    using Operator_multi_part_to_single_part::Operator_multi_part_to_single_part;

    std::shared_ptr<Geometry_cursor> execute(std::shared_ptr<Geometry_cursor> input,
                                             const std::shared_ptr<Spatial_reference>& reference,
                                             Progress_tracker* tracker) const override;
};

} // namespace Vorl_runtimecore::Geometry
