#pragma once

#include <cstdint>

namespace Vorl_runtimecore::Geometry {

// The first violation that a simplicity test found.
struct Non_simple_result {
    enum Reason : std::int32_t {
        reason_none = 0,
        reason_short_path = 1,
        reason_degenerate_segment = 2,
        reason_close_vertices = 3,
        reason_intersecting_segments = 4,
        reason_crossing = 5, // also two segments that coincide
        reason_ring_orientation = 6,
        reason_hole_outside_exterior = 7,
        reason_polyline_self_touch = 8,
        reason_ring_self_touch = 9,
        reason_disconnected_interior = 10,
    };

    std::int32_t reason = reason_none;
    std::int64_t vertex_index1 = -1;
    std::int64_t vertex_index2 = -1;
};

} // namespace Vorl_runtimecore::Geometry
