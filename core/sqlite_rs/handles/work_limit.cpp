#include "core/sqlite_rs/handles/work_limit.h"

#include <sqlite3.h>

#include <utility>

namespace Vorl_runtimecore::Sqlite_rs {

namespace {

thread_local Work_limit* innermost_work_limit = nullptr;

} // namespace

Work_limit::Work_limit(std::int64_t steps)
    : steps_left_(steps), outer_(std::exchange(innermost_work_limit, this)) {}

Work_limit::~Work_limit() {
    innermost_work_limit = outer_;
}

void Work_limit::watch(sqlite3* connection) {
    constexpr int steps_per_call = 10'000;
    const auto must_stop = [](void*) -> int {
        Work_limit* const limit = innermost_work_limit;
        return limit && (limit->steps_left_ -= steps_per_call) < 0;
    };
    sqlite3_progress_handler(connection, steps_per_call, must_stop, nullptr);
}

} // namespace Vorl_runtimecore::Sqlite_rs
