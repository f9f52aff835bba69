#pragma once

#include "core/geometry/model/geometry.h"
#include "core/geometry/model/progress_tracker.h"
#include "core/geometry/references/spatial_reference.h"
#include "core/geometry/topology/non_simple_result.h"

namespace Vorl_runtimecore::Geometry {

// Tells whether a geometry is simple, by three sets of rules, and makes it so.
//
// - Planar: no segment is shorter than the tolerance, vertices within it coincide (in a multipoint
//   not even that), segments meet only in their ends and lines only in the ends of paths. Rings do
//   not cross; exterior ones run clockwise, each followed by its holes.
// - OGC: also, lines meet only in open ends, no ring touches itself, and holes don't cut an
//   interior apart.
// - As a feature: a polygon is planar simple, a polyline has no degenerate path or segment, and no
//   two points of a multipoint agree in all attributes.
//
// An envelope has to be wider and higher than the tolerance. References, results and trackers may
// be null.
struct OperatorSimplifyLocalHelper {
    using Reference_ptr = std::shared_ptr<Spatial_reference>;

    // These answer 0 (not simple), 1 (simple; a polygon's rings may be out of order) or 2 (strongly
    // simple). The geometry remembers the answer of the first, which is used again unless `force`.
    static int is_simple_as_feature(const Geometry& geometry, const Reference_ptr& reference,
                                    bool force, Non_simple_result* result,
                                    Progress_tracker* tracker);
    static int is_simple_planar(const Geometry& geometry, const Reference_ptr& reference,
                                bool force, Non_simple_result* result, Progress_tracker* tracker);
    static int is_simple_OGC(const Geometry& geometry, const Reference_ptr& reference, bool force,
                             Non_simple_result* result, Progress_tracker* tracker);

    // The result may be the input itself. A segment becomes a polyline and a flat envelope an empty
    // one. Curves become fine lines, but as a feature only where something has to be mended. The
    // ends of a polyline's paths stay.
    static std::shared_ptr<Geometry> SimplifyAsFeature(const std::shared_ptr<Geometry>& geometry,
                                                       const Reference_ptr& reference, bool force,
                                                       Progress_tracker* tracker);
    static std::shared_ptr<Geometry> simplify_OGC(const std::shared_ptr<Geometry>& geometry,
                                                  const Reference_ptr& reference, bool force,
                                                  Progress_tracker* tracker);
};

} // namespace Vorl_runtimecore::Geometry
