#pragma once

// Include this header, never PPLX's own: see `ambient_scheduler_claimed` below. It is slow to
// compile, so keep it out of headers that many files include.

#include <pplx/pplxtasks.h>

#include <cstdint>
#include <memory>

namespace Vorl_runtimecore::Common {

// The schedulers on which the core's PPLX tasks run: one worker a processor, which takes the
// waiting tasks by priority and within a priority in the order they came. Tasks that name no
// scheduler run at normal priority, unless another module of the process has given PPLX its ambient
// scheduler first. Any thread may call these functions, tasks too.
//
// The workers exist from the first `initialize` to the last `release`. At other times the three
// priority schedulers refuse tasks with Null_ptr_exception, which PPLX makes the task's result.
class pplx_extensions {
public:
    using Scheduler = std::shared_ptr<pplx::scheduler_interface>;

    pplx_extensions() = delete;

    // Takes a reference and returns their number. Takes none when it throws: std::system_error
    // when threads are refused.
    static std::int32_t initialize();

    // Gives a reference back and returns the number left; throws Null_ptr_exception without one.
    //
    // After the last, the tasks that wait or run still come to their end, and those that they
    // schedule; then the workers stop. The call waits for this, so hold no lock that a task wants.
    // Called by a task it returns at once, and the same happens behind it. An `initialize`
    // meanwhile keeps the workers and ends the wait.
    static std::int32_t release();

    // These throw Null_ptr_exception while there is no reference, except to a task that is being
    // run to its end.
    static Scheduler normal_scheduler();
    static Scheduler low_priority_scheduler();
    static Scheduler high_priority_scheduler();

    // Runs a task at once, on the thread that schedules it.
    static Scheduler inlining_scheduler();
};

namespace detail {

bool claim_ambient_scheduler();

// PPLX takes one ambient scheduler in the life of a process, and installs its own as soon as any
// task is made, even a finished one. This variable installs ours at load, ahead of the statics of
// every file that includes this header, and makes the linker take it from the static library.
inline const bool ambient_scheduler_claimed = claim_ambient_scheduler();

} // namespace detail

} // namespace Vorl_runtimecore::Common
