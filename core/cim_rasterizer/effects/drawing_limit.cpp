/*
 * Counts drawing work down from a budget that belongs to the current thread. A Drawing_limit
 * registers itself in a thread-local pointer if none is there yet, so spend charges the outermost
 * one, while a Measuring_limit keeps a second count beside it. Whichever object registered clears
 * its pointer again when destroyed, so that must happen on the same thread.
 */
#include "core/cim_rasterizer/effects/drawing_limit.h"

#include "core/common/report.h"

namespace Vorl_runtimecore::Cim_rasterizer {

namespace {

thread_local Drawing_limit* outermost_limit = nullptr;
thread_local Measuring_limit* measuring_limit = nullptr;

} // namespace

Drawing_limit::Drawing_limit(std::int64_t units, const std::atomic<bool>* unwanted)
    : units_left_(units), unwanted_(unwanted) {
    if (!outermost_limit)
        outermost_limit = this;
}

Drawing_limit::~Drawing_limit() {
    if (outermost_limit != this)
        return;
    outermost_limit = nullptr;

    // The same symbol comes again with every feature and every frame.
    static std::atomic_flag reported;
    if ((units_left_ < 0 || has_omission_) && !(unwanted_ && *unwanted_) &&
        !reported.test_and_set())
        Common::report("A symbol is too complex, and was drawn only in part.");
}

bool Drawing_limit::spend(std::int64_t units) {
    bool has_left =
        !outermost_limit || ((outermost_limit->units_left_ -= units) >= 0 && !is_unwanted());
    if (measuring_limit) {
        std::int64_t& left = measuring_limit->units_left_;
        // When the outer limit refuses, the measurement is marked as used up too, so is_used_up
        // tells its caller even if units of its own remain.
        left = has_left ? left - units : -1;
        has_left = left >= 0;
    }
    return has_left;
}

bool Drawing_limit::is_unwanted() {
    return outermost_limit && outermost_limit->unwanted_ && *outermost_limit->unwanted_;
}

void Drawing_limit::note_omission() {
    if (outermost_limit && !measuring_limit)
        outermost_limit->has_omission_ = true;
}

Measuring_limit::Measuring_limit() : outermost_(measuring_limit ? *measuring_limit : *this) {
    measuring_limit = &outermost_;
}

Measuring_limit::~Measuring_limit() {
    if (measuring_limit == this)
        measuring_limit = nullptr;
}

bool Measuring_limit::is_active() {
    return measuring_limit != nullptr;
}

} // namespace Vorl_runtimecore::Cim_rasterizer
