/*
 * Caps the work spent on a symbol, separately for each thread. The first limit alive on a thread
 * takes charge, and limits made inside its lifetime change nothing. Callers ask `spend` before a
 * piece of work and stop once it returns false; without a limit it returns true.
 */
#include "core/cim_rasterizer/effects/work_limit.h"

#include "core/common/report.h"

#include <atomic>

namespace Vorl_runtimecore::Cim_rasterizer {

namespace {

thread_local Work_limit* outermost_limit = nullptr;

} // namespace

Work_limit::Work_limit(std::int64_t units) : units_left_(units) {
    if (!outermost_limit)
        outermost_limit = this;
}

Work_limit::~Work_limit() {
    if (outermost_limit != this)
        return;
    outermost_limit = nullptr;

    // The same symbol comes again with every feature and every frame.
    static std::atomic_flag reported;
    // The count goes below zero only if more was asked for than there was; using up the exact
    // amount isn't reported.
    if (units_left_ < 0 && !reported.test_and_set())
        Common::report("A symbol is too complex, and was drawn only in part.");
}

bool Work_limit::spend(std::int64_t units) {
    return !outermost_limit || (outermost_limit->units_left_ -= units) >= 0;
}

} // namespace Vorl_runtimecore::Cim_rasterizer
