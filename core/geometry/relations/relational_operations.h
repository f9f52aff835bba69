#pragma once

#include "core/geometry/model/geometry.h"
#include "core/geometry/model/progress_tracker.h"
#include "core/geometry/references/spatial_reference.h"

namespace Vorl_runtimecore::Geometry {

// The named spatial predicates of the DE-9IM model, in the plane and at a tolerance.
//
// Positions within the tolerance count as equal. An envelope that is no wider or no higher counts
// as its diagonal, one that is neither as its centre. An empty geometry is disjoint from
// everything, and nothing else. Polygons should be simple, but may run either way round. Curves
// count as fine lines. Operands are only read, their accelerators included.
struct Relational_operations {
    enum Relation : std::int32_t {
        unknown = 0,
        contains = 1,
        within = 2,
        equals = 3,
        disjoint = 4,
        touches = 8,
        crosses = 16,
        overlaps = 32,
        intersects = 1 << 30, // only as an answer of the rasters
    };

    // Whether "`a` relation `b`" holds; false for any other code. The reference and the tracker may
    // be null.
    static bool relate(const Geometry& a, const Geometry& b,
                       const std::shared_ptr<Spatial_reference>& reference, Relation relation,
                       Progress_tracker* tracker);

    // The relation for exchanged operands.
    static constexpr Relation converse(Relation relation) {
        return relation == contains ? within : relation == within ? contains : relation;
    }

    // What the operands' rasters show: `disjoint`, `contains` or `within` (with room to spare),
    // else `unknown`. When `extended`, also `intersects` for a vertex inside the other operand.
    static Relation try_rasterized_contains_or_disjoint_(const Geometry& a, const Geometry& b,
                                                         bool extended);
};

using Relation = Relational_operations::Relation;

} // namespace Vorl_runtimecore::Geometry
