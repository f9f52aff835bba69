#pragma once

#include <cstdint>
#include <limits>

namespace Vorl_runtimecore::Values {

// A closed interval of milliseconds since 1970-01-01T00:00:00 UTC; all time by default.
struct Time_extent {
    static constexpr std::int64_t open_start = std::numeric_limits<std::int64_t>::min();
    static constexpr std::int64_t open_end = std::numeric_limits<std::int64_t>::max();

    constexpr bool is_unbounded() const { return start == open_start && end == open_end; }
    constexpr bool overlaps(const Time_extent& other) const {
        return other.end >= start && other.start <= end;
    }

    bool operator==(const Time_extent&) const = default;

    std::int64_t start = open_start;
    std::int64_t end = open_end;
};

} // namespace Vorl_runtimecore::Values
