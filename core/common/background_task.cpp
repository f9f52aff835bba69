/*
 * Hands work to the task schedulers and builds a parallel loop on top of that. The threads of a
 * loop draw their numbers from one atomic counter and count what they finish in another, on which
 * the caller waits. This state is shared by pointer, because a helper may start after the caller
 * has returned.
 */
#include "core/common/background_task.h"

#include "core/common/exception.h"
#include "core/common/pplx_extensions.h"
#include "core/common/report.h"
#include "core/common/thread.h"

#include <atomic>

namespace Vorl_runtimecore::Common {

namespace {

struct Background_task {
    static void run(void* pointer) {
        // Taking ownership first frees the task however the work ends.
        const std::unique_ptr<Background_task> task(static_cast<Background_task*>(pointer));
        try {
            task->work();
        } catch (...) {
            report_current_exception(task->name);
        }
    }

    const char* name;
    std::function<void()> work;
};

// A task that starts late finds no number left, and so never touches the caller's `work`.
struct Parallel_work {
    void take_numbers() {
        for (int number = next++; number < count; number = next++) {
            try {
                work(number);
            } catch (...) {
                // Only the first thread to fail stores its exception. It does so before it adds to
                // `done`, so the caller sees it once the count is full. The other numbers still
                // run.
                if (!has_failed.test_and_set())
                    failure = std::current_exception();
            }
            if (++done == count)
                done.notify_all();
        }
    }

    const std::function<void(int)>& work;
    const int count;
    std::atomic<int> next = 0;
    std::atomic<int> done = 0;
    std::atomic_flag has_failed{};
    std::exception_ptr failure{};
};

} // namespace

void run_in_background(const char* name, std::function<void()> work, Task_priority priority) {
    auto task = std::make_unique<Background_task>(Background_task{name, std::move(work)});
    const auto scheduler = priority == Task_priority::low
                               ? pplx_extensions::low_priority_scheduler()
                               : pplx_extensions::normal_scheduler();
    // The pointer is given up only after scheduling succeeds; if that throws, the task is still
    // freed here.
    scheduler->schedule(Background_task::run, task.get());
    static_cast<void>(task.release()); // the task deletes itself
}

void run_in_parallel(int count, const std::function<void(int)>& work) {
    if (count == 1)
        return work(0);
    const std::shared_ptr<Parallel_work> shared(new Parallel_work{work, count});
    try {
        // Counting from 1 leaves a place for this thread: 10 numbers on 4 processors start 3
        // helpers.
        for (int i = 1; i < std::min(count, Thread::get_processor_count()); ++i)
            run_in_background("run_in_parallel", [shared] { shared->take_numbers(); });
    } catch (const Null_ptr_exception&) {
        // There are no task threads, so this one does it all.
    }
    shared->take_numbers();
    // All numbers are handed out by now, so this waits only for those still being worked on.
    for (int done = shared->done; done < count; done = shared->done)
        shared->done.wait(done);
    if (shared->failure)
        std::rethrow_exception(shared->failure);
}

void report_current_exception(const char* name) {
    try {
        throw;
    } catch (const Exception& error) {
        report("%s - %s: %s", name, error.what(), error.message().c_str());
    } catch (const std::exception& error) {
        report("%s - %s", name, error.what());
    } catch (...) {
        report("%s - unknown exception", name);
    }
}

} // namespace Vorl_runtimecore::Common
