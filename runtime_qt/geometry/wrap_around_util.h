#pragma once

#include "runtime_qt/geometry/envelope.h"

namespace VorlRuntimeQt {

// For places on a map whose world repeats from east to west.
class Wrap_around_util {
public:
    static constexpr double web_mercator_half_width = 20037508.34;
    static constexpr double wgs84_half_width = 180;

    // The width of one turn of the world; 0 if it has none.
    static double wrap_around_bounds(const SpatialReference& reference);

    // Whether the range reaches beyond the pannable extent.
    static bool is_crosses_date_line(double xmin, double xmax, const SpatialReference& reference);

    // Takes lines and areas across the edge of the world whose coordinates jump there, as positions
    // on both sides of 180° do when they are joined: their x then reaches beyond the edge. The rule
    // is that of `Projection_utils::by_short_way`.
    static Geometry by_short_way(const Geometry& geometry);

    // The geometry as tables and services have it: by the short way, what lies beyond an edge of
    // the world is brought back into it, and lines and areas are cut there. An envelope stays one
    // if the edge does not cross it, and becomes a polygon otherwise. What has no place there at
    // all stays as it is.
    static Geometry within_world(const Geometry& geometry);

    // The same to search a service in. An area that ends at an edge of a projected world ends a
    // little beyond it, as rounding puts what lies at 180° outside by a hundredth of a millimetre.
    static Geometry area_to_search(const Geometry& geometry);

    // The narrowest extent on such a map that shows all parts of the geometry. It reaches beyond
    // the edge of the world when they lie on both sides of it.
    static Envelope narrowest_extent(const Geometry& geometry);

    // The geometry with its parts in that extent. What jumps at the edge of the world, or is cut
    // there, is in one piece. So it can be moved as a whole.
    static Geometry gathered(const Geometry& geometry);

    // `other` in the copy of the world where both lie together most narrowly. Envelopes themselves
    // compare plain numbers, and -179.9 is far from 180 to them.
    static Envelope beside(const Envelope& envelope, const Envelope& other);

    // Moves `extent` by whole turns until its centre lies between `low` and `high`, which are
    // opposite. Does nothing where the world has no width.
    static void normalize(Envelope& extent, double low, double high,
                          const SpatialReference& reference);
};

} // namespace VorlRuntimeQt
