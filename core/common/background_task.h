#pragma once

#include <functional>

namespace Vorl_runtimecore::Common {

enum class Task_priority { normal, low };

// Runs `work` on one of the core's task threads, with nobody to wait for it. An exception that
// leaves it is reported behind `name`, which must be a literal.
//
// Throws Null_ptr_exception while there are no task threads; see pplx_extensions.
void run_in_background(const char* name, std::function<void()> work,
                       Task_priority priority = Task_priority::normal);

// Calls `work` with each number from 0 up to `count`, on this thread and on as many task threads as
// are free, and returns when all are done. It never waits for a thread to become free, so tasks may
// call it too. Throws the first exception that leaves `work`.
void run_in_parallel(int count, const std::function<void(int)>& work);

// For a handler: reports the exception being handled, behind `name`; see report.h.
void report_current_exception(const char* name);

} // namespace Vorl_runtimecore::Common
