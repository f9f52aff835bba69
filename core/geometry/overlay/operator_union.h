#pragma once

#include "core/geometry/base/operator.h"

namespace Vorl_runtimecore::Geometry {

// The union of any number of geometries; only those of the highest dimension count. A single one
// comes back as it is, any other result is simple. The reference, which may be null, gives the
// tolerance.
class Operator_union : public Operator_interface<Operator_union, Operator_type::union_> {
public:
    using Operator_interface::Operator_interface;

    // The cursor yields one geometry, or none for a null or empty input. Each `tock` reads one
    // input, and says whether they have run out.
    virtual std::shared_ptr<Geometry_cursor>
    execute(std::shared_ptr<Geometry_cursor> input,
            const std::shared_ptr<Spatial_reference>& reference,
            Progress_tracker* tracker) const = 0;
    std::shared_ptr<Geometry> execute(const std::shared_ptr<Geometry>& a,
                                      const std::shared_ptr<Geometry>& b,
                                      const std::shared_ptr<Spatial_reference>& reference,
                                      Progress_tracker* tracker) const;
};

class Operator_union_local final : public Operator_union {
public:
    using Operator_union::execute;
    using Operator_union::Operator_union;

    std::shared_ptr<Geometry_cursor> execute(std::shared_ptr<Geometry_cursor> input,
                                             const std::shared_ptr<Spatial_reference>& reference,
                                             Progress_tracker* tracker) const override;
};

} // namespace Vorl_runtimecore::Geometry
