#pragma once

#include "core/geometry/base/operator.h"

namespace Vorl_runtimecore::Geometry {

// Cuts geometries to a box, as `Clipper::clip` does without densifying. The reference may be null.
class Operator_clip : public Operator_interface<Operator_clip, Operator_type::clip> {
public:
    using Operator_interface::Operator_interface;

    // Throws the invalid-argument error for a null cursor.
    virtual std::shared_ptr<Geometry_cursor>
    execute(std::shared_ptr<Geometry_cursor> input, const Envelope_2D& box,
            const std::shared_ptr<Spatial_reference>& reference,
            Progress_tracker* tracker) const = 0;

    // Null for null.
    std::shared_ptr<Geometry> execute(const std::shared_ptr<Geometry>& geometry,
                                      const Envelope_2D& box,
                                      const std::shared_ptr<Spatial_reference>& reference,
                                      Progress_tracker* tracker) const;
};

class Operator_clip_local final : public Operator_clip {
public:
    using Operator_clip::execute;
    using Operator_clip::Operator_clip;

    std::shared_ptr<Geometry_cursor> execute(std::shared_ptr<Geometry_cursor> input,
                                             const Envelope_2D& box,
                                             const std::shared_ptr<Spatial_reference>& reference,
                                             Progress_tracker* tracker) const override;
};

} // namespace Vorl_runtimecore::Geometry
