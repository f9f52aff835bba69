#include "core/cim_rasterizer/effects/drawing_limit.h"

#include "core/common/report.h"

#include <atomic>

namespace Vorl_runtimecore::Cim_rasterizer {

namespace {

thread_local Drawing_limit* outermost_limit = nullptr;

} // namespace

Drawing_limit::Drawing_limit(std::int64_t units) : units_left_(units) {
    if (!outermost_limit)
        outermost_limit = this;
}

Drawing_limit::~Drawing_limit() {
    if (outermost_limit != this)
        return;
    outermost_limit = nullptr;

    // The same symbol comes again with every feature and every frame.
    static std::atomic_flag reported;
    if (units_left_ < 0 && !reported.test_and_set())
        Common::report("A symbol is too complex, and was drawn only in part.");
}

bool Drawing_limit::spend(std::int64_t units) {
    return !outermost_limit || (outermost_limit->units_left_ -= units) >= 0;
}

} // namespace Vorl_runtimecore::Cim_rasterizer
