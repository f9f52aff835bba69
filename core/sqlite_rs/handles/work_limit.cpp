/*
 * Keeps the limits alive on a thread in a chain, innermost first, so limits must end in the
 * reverse order of their making and on the thread that made them.
 */
#include "core/sqlite_rs/handles/work_limit.h"

#include <limits>
#include <utility>

namespace Vorl_runtimecore::Sqlite_rs {

namespace {

thread_local Work_limit* innermost_work_limit = nullptr;

} // namespace

Work_limit::Work_limit(std::int64_t steps)
    : steps_left_(steps), outer_(std::exchange(innermost_work_limit, this)) {}

Work_limit::Work_limit(std::stop_token stop)
    : steps_left_(std::numeric_limits<std::int64_t>::max()), stop_(std::move(stop)),
      outer_(std::exchange(innermost_work_limit, this)) {}

Work_limit::~Work_limit() {
    innermost_work_limit = outer_;
}

// Charges only the innermost limit: with 100 steps left and no stop requested, a count of 100
// returns false and the next one true.
bool Work_limit::count(int steps) {
    Work_limit* const limit = innermost_work_limit;
    return limit && ((limit->steps_left_ -= steps) < 0 || is_unwanted());
}

bool Work_limit::is_unwanted() {
    const Work_limit* const limit = innermost_work_limit;
    return limit && limit->stop_.stop_requested();
}

} // namespace Vorl_runtimecore::Sqlite_rs
