#pragma once

#include "runtime_qt/geometry/envelope.h"

namespace VorlRuntimeQt {

// For extents on a map whose world repeats from east to west.
class Wrap_around_util {
public:
    static constexpr double web_mercator_half_width = 20037508.34;
    static constexpr double wgs84_half_width = 180;

    // The width of one turn of the world; 0 if it has none.
    static double wrap_around_bounds(const SpatialReference& reference);

    // Whether the range reaches beyond the pannable extent.
    static bool is_crosses_date_line(double xmin, double xmax, const SpatialReference& reference);

    // Moves `extent` by whole turns until its centre lies between `low` and `high`, which are
    // opposite. Does nothing where the world has no width.
    static void normalize(Envelope& extent, double low, double high,
                          const SpatialReference& reference);
};

} // namespace VorlRuntimeQt
