#pragma once

#include <cstdint>

namespace Vorl_runtimecore::Geometry {

class Edit_shape;

// Makes a cracked and clustered polygon of an edit shape simple under the even-odd rule.
//
// Edges that lie on each other cancel in pairs, which also takes spikes away. Rings that cross at a
// vertex are joined anew so that they only touch there. Then exterior rings run clockwise and are
// marked, each followed by its holes. No position changes, but a ring that had to be rebuilt is a
// new path of copied vertices.
struct Simplificator {
    // With `fix_self_tangency`, a ring that touches itself is split there. `known_simplicity` makes
    // no difference. Returns whether a ring has changed.
    static bool execute(Edit_shape& shape, std::int64_t geometry, int known_simplicity,
                        bool fix_self_tangency);
};

} // namespace Vorl_runtimecore::Geometry
