#pragma once

#include <algorithm>
#include <cstdlib>

namespace Testing {

// How many times as long as usual the tests of random use run: KARTIX_TEST_ENDURANCE, or 1.
inline int endurance() {
    const char* setting = std::getenv("KARTIX_TEST_ENDURANCE");
    return setting ? std::clamp(std::atoi(setting), 1, 10'000) : 1;
}

} // namespace Testing
