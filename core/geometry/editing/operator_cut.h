#pragma once

#include "core/geometry/base/operator.h"
#include "core/geometry/model/polyline.h"

namespace Vorl_runtimecore::Geometry {

// Splits a polyline or a polygon by a polyline. The results are all that lies to the left of the
// cutter, then all that lies to its right or along it (either may be empty), then each piece whose
// side is undecided, then what was not cut. There are none when nothing lies on either side, and
// for other kinds of geometry. The reference may be null.
class Operator_cut : public Operator_interface<Operator_cut, Operator_type::cut> {
public:
    using Operator_interface::Operator_interface;

    // Does all the work at once. For `cut_at_touches`, which polygons ignore, see `Cutter`.
    virtual std::shared_ptr<Geometry_cursor>
    execute(bool cut_at_touches, const Geometry& cuttee, const Polyline& cutter,
            const std::shared_ptr<Spatial_reference>& reference,
            Progress_tracker* tracker) const = 0;
};

class Operator_cut_local final : public Operator_cut {
public:
    using Operator_cut::Operator_cut;

    std::shared_ptr<Geometry_cursor> execute(bool cut_at_touches, const Geometry& cuttee,
                                             const Polyline& cutter,
                                             const std::shared_ptr<Spatial_reference>& reference,
                                             Progress_tracker* tracker) const override;
};

} // namespace Vorl_runtimecore::Geometry
