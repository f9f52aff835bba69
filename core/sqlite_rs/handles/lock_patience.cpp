/*
 * Decides how long a thread goes on waiting for a lock. The limit is the lesser of the
 * connection's busy timeout and a value of the thread, which nested Lock_patience objects can only
 * lower and put back in reverse order. A window's thread has a further cap and remembers its last
 * wait in vain.
 */
#include "core/sqlite_rs/handles/lock_patience.h"

#include "core/sqlite_rs/handles/connection.h"
#include "core/sqlite_rs/handles/schema_limits.h"

#include <algorithm>
#include <utility>

namespace Vorl_runtimecore::Sqlite_rs {

namespace {

using Clock = std::chrono::steady_clock;

constexpr std::chrono::milliseconds patience_of_window(2000);

thread_local std::chrono::milliseconds patience_of_thread = std::chrono::milliseconds::max();

// An app may ask a locked file ten things in a row.
struct Vain_wait {
    const Connection* connection = nullptr;
    Clock::time_point end;
};
thread_local Vain_wait last_vain_wait;

} // namespace

Lock_patience::Lock_patience(std::chrono::milliseconds most)
    : outer_(std::exchange(patience_of_thread, std::min(most, patience_of_thread))) {}

Lock_patience::~Lock_patience() {
    patience_of_thread = outer_;
}

bool Lock_patience::lasts(const Connection& waiting, Clock::duration waited,
                          bool is_for_long_change) {
    const auto patience = std::min(waiting.busy_timeout(), patience_of_thread);
    if (!Schema_limits::is_thread_of_window())
        return waited < patience;
    const auto now = Clock::now();
    Vain_wait& last = last_vain_wait;
    // Refusals here leave last.end as it was, so asking repeatedly doesn't prolong the two
    // seconds.
    if (!is_for_long_change && last.connection == &waiting && now - last.end < patience_of_window)
        return false;
    if (waited < std::min(patience, patience_of_window))
        return true;
    // A refusal without any waiting, as with a timeout of zero, says nothing about the lock and
    // isn't remembered.
    if (waited > Clock::duration::zero())
        last = {&waiting, now};
    return false;
}

} // namespace Vorl_runtimecore::Sqlite_rs
