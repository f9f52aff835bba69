#pragma once

#include "core/geometry/indexes/quad_tree.h"

#include <span>
#include <unordered_map>

namespace Vorl_runtimecore::Map_renderer {

// This index finds the ids whose boxes meet an area. It needs no extent: its tree grows as boxes
// arrive further out. Its owner guards it.
class Graphic_index {
public:
    // In place of the id's former box. One that is empty or not finite is never found.
    void set(int id, const Geometry::Envelope_2D& box);
    void remove(int id);

    // Each id once, in no order. With a positive `world_width`, every copy of the world counts.
    std::vector<int> find(std::span<const Geometry::Envelope_2D> areas, double world_width) const;

private:
    void grow_to_hold_(const Geometry::Envelope_2D& box);

    Geometry::Quad_tree_impl tree_{{-1, -1, 1, 1}, 0};
    std::unordered_map<int, std::int64_t> handles_;
};

} // namespace Vorl_runtimecore::Map_renderer
