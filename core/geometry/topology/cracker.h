#pragma once

#include "core/geometry/model/progress_tracker.h"
#include "core/geometry/topology/edit_shape.h"
#include "core/geometry/topology/non_simple_result.h"

namespace Vorl_runtimecore::Geometry {

// Splits the straight segments of an edit shape where they cross, or pass within a tolerance of a
// vertex. Trackers may be null.
class Cracker {
public:
    // One round; true when anything changed. A vertex and the segment it touches meet half way,
    // which can make new contacts: `Crack_and_cluster` repeats until there are none.
    static bool execute(Edit_shape& shape, double tolerance, Progress_tracker* tracker);

    // Whether there is a polyline or polygon.
    static bool can_be_cracked(const Edit_shape& shape);

    // Whether two segments meet other than in exactly equal ends. Without `crack_mode` identical
    // segments count too. `result`, if given, gets the reason and the segments' start vertices.
    static bool needs_cracking(bool crack_mode, const Edit_shape& shape, double tolerance,
                               Non_simple_result* result, Progress_tracker* tracker);
};

} // namespace Vorl_runtimecore::Geometry
