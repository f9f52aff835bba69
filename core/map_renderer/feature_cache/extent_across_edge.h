#pragma once

#include "core/map_renderer/feature_cache/feature_source.h"

namespace Vorl_runtimecore::Map_renderer {

// Of shapes on both sides of the world's edge that lie nearer to each other across it: the box that
// crosses it. `box` is the plain one, which would span the world, and comes back for all others.
// Reads the shapes that lie in the gap between those on either side.
Geometry::Envelope_2D extent_across_edge(const Feature_cache::Feature_source& shapes,
                                         const Geometry::Envelope_2D& box);

} // namespace Vorl_runtimecore::Map_renderer
