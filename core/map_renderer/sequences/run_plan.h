#pragma once

#include "core/geometry/model/envelope_2d.h"
#include "core/map_renderer/sequences/sequence.h"

namespace Vorl_runtimecore::Map_renderer {

// Where something may tint the screen.
struct Footprint {
    static Footprint of(const Sequence& sequence);

    void merge(const Footprint& other);

    Geometry::Envelope_2D places{}; // on the map, of every vertex
    float reach = 0;                // pixels that a vertex lies off its place, at most
};

struct Drawn_sequence {
    const Sequence* sequence;
    Footprint footprint;
};

// Changes the drawing order so that one call can draw more of the sequences, and the picture stays
// the same: each joins earlier ones of its state unless it may overlap anything in between. That
// holds for views up to `coarser_views` times as coarse. False if the order is better left alone.
//
// `whole` is the footprint of all. In a world that wraps, they also meet across the antimeridian.
bool plan_runs(std::vector<Drawn_sequence>& sequences, const Footprint& whole,
               double units_per_pixel);

inline constexpr double coarser_views = 2;

} // namespace Vorl_runtimecore::Map_renderer
