#pragma once

#include "core/dromik/evaluators/recognition_data.h"
#include "core/dromik/evaluators/recognition_result.h"

namespace Vorl_runtimecore::Dromik {

// Whoever turns into the far carriageway of a divided road first crosses the near one, and the
// piece between the two may bear a name of its own. Such a turn begins at the near carriageway, and
// the piece gets no instruction. Neither does any other piece of that length straight before a
// turn. `widest` is how long it may be, in the network's units.
void join_turns_into_divided_roads(const Recognition_data& data, double widest,
                                   Result_groups& groups);

// Whoever turns off a divided road may first cross its far carriageway, on a piece with a name of
// its own. The turn then leads into the road behind that. `widest` is how long the piece may be.
void join_turns_out_of_divided_roads(const Recognition_data& data, double widest,
                                     Result_groups& groups);

// The road on the other side of a divided one may begin a few metres back along the far
// carriageway. Whoever crosses over to it turns off once, and does not turn round, which may be
// forbidden there.
void join_turns_across_divided_roads(const Recognition_data& data, double widest,
                                     Result_groups& groups);

} // namespace Vorl_runtimecore::Dromik
