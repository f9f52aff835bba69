#pragma once

#include "core/map_renderer/feature_cache/feature_source.h"
#include "runtime_qt/gdb/tables/core_source.h"
#include "runtime_qt/geometry/envelope.h"

namespace VorlRuntimeQt {

// Of shapes on both sides of the world's edge that lie nearer to each other across it: the box that
// crosses it. `box` is the plain one, which would span the world, and comes back for all others.
// Looks the gap between them up with some dozens of queries.
Envelope::Box extent_across_edge(const Core_cache::Feature_source& shapes, const Envelope::Box& box,
                                 const SpatialReference& reference);

} // namespace VorlRuntimeQt
