#pragma once

// The predicates of polylines and polygons, for operands whose envelopes meet and whose rasters
// have left the answer open.

#include "core/geometry/base/straightened.h"
#include "core/geometry/model/polygon.h"
#include "core/geometry/relations/relational_operations.h"

namespace Vorl_runtimecore::Geometry {

// A polyline or polygon with straight segments and, as a polygon, with rings that bound it by the
// even-odd rule. It is copied only where it has to be, so it must outlive this.
class Plain_paths {
public:
    Plain_paths(const Multi_path& geometry, double tolerance, Progress_tracker* tracker);

    const Multi_path& get() const {
        return static_cast<const Multi_path&>(unwound_ ? *unwound_ : lines_.get());
    }

private:
    Straightened lines_;
    std::shared_ptr<Geometry> unwound_;
};

// `a` is a polygon if `b` is one.
bool relate_paths(const Multi_path& a, const Multi_path& b, double tolerance, Relation relation,
                  Progress_tracker* tracker);
bool relate_paths_to_envelope(const Multi_path& a, const Envelope_2D& b, double tolerance,
                              Relation relation, Progress_tracker* tracker);

// For straight segments; all but the first also for the even-odd rule only.
bool polygon_disjoint_multi_path_(const Polygon& a, const Multi_path& b, double tolerance);
bool polygon_relate_multi_path_(const Polygon& a, const Multi_path& b, double tolerance,
                                Relation relation, Progress_tracker* tracker);

} // namespace Vorl_runtimecore::Geometry
