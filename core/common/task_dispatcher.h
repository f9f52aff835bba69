#pragma once

#include <array>
#include <atomic>
#include <condition_variable>
#include <cstdint>
#include <deque>
#include <memory>
#include <mutex>
#include <optional>

namespace Vorl_runtimecore::Common {

// What stands behind the schedulers of pplx_extensions.h: the waiting tasks, a thread "Dispatch"
// and the workers that run one task each at a time. Any thread may use it.
//
// Handing a task from thread to thread costs far more than a small task does. So the dispatch
// thread only puts idle workers to work, and a worker then takes task after task itself, always
// the most urgent one, until none waits.
class Task_dispatcher {
public:
    enum class Priority { high = 1, normal = 2, low = 3 };

    // Names the time between two calls of `open`.
    enum class Opening : std::uint64_t {};

    Task_dispatcher();

    // Closes it.
    ~Task_dispatcher();

    // Starts the threads, unless they are still there; it then calls off a `close` that waits.
    Opening open(int worker_count);

    // Waits until no task waits or runs, tasks scheduled meanwhile included, then stops the
    // threads. Returns at once, or gives up waiting, when `opening` is not the latest any more.
    // Not to be called by a task.
    void close(Opening opening);

    // Has a worker call `proc(param)`; tasks of one priority begin in the order they came. Throws
    // Null_ptr_exception while there are no threads. An exception that leaves `proc` ends the
    // process.
    void schedule(void (*proc)(void*), void* param, Priority priority);

    // Whether the caller is one of its tasks.
    bool is_worker_thread() const;

private:
    class Dispatch_thread;
    class PPLx_dispatcher_bridge;

    struct Task {
        void (*proc)(void*);
        void* param;
    };

    std::unique_lock<std::mutex> lock_();
    void run_tasks_();
    std::optional<Task> take_task_();
    bool linger_() const;

    std::mutex mutex_;
    std::array<std::deque<Task>, 3> tasks_; // the most urgent first
    std::int64_t unfinished_count_ = 0;     // tasks that wait or run
    int bridge_count_ = 0;                  // workers that take tasks or are about to
    int worker_count_ = 0;
    Opening opening_{};
    std::unique_ptr<Dispatch_thread> dispatch_thread_;
    std::condition_variable may_close_;

    // A hint that workers read without the lock, on a cache line that the lock does not disturb.
    alignas(64) std::atomic<bool> has_tasks_ = false;
};

} // namespace Vorl_runtimecore::Common
