#pragma once

#include <cstdint>

namespace Vorl_runtimecore::Geometry {

// The first violation that a simplicity test found.
struct Non_simple_result {
    enum Reason : std::int32_t {
        not_determined = 0,
        cracking = 4,   // two segments meet
        cross_over = 5, // or coincide
    };

    std::int32_t reason = not_determined;
    std::int64_t vertex_index1 = -1;
    std::int64_t vertex_index2 = -1;
};

} // namespace Vorl_runtimecore::Geometry
