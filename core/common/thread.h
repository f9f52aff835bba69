#pragma once

#include <condition_variable>
#include <mutex>
#include <string>
#include <thread>

namespace Vorl_runtimecore::Common {

// The identity of a thread, from `std::this_thread::get_id()`; ordered and hashable.
using Thread_id = std::thread::id;

// A named thread that runs `execute_` once each time it is started, and is "ready" between runs.
//
// The most derived class calls `join_` in its destructor: by the time of this class's own, a run
// would have lost the members and overrides that it uses. `start`, `wait_until_ready` and `join_`
// wait for the current run, so a run must not call them.
class Thread {
public:
    // Throws std::system_error when the system refuses a thread.
    explicit Thread(std::string name);
    Thread(const Thread&) = delete;
    Thread& operator=(const Thread&) = delete;
    virtual ~Thread();

    // Waits until the thread is ready, then begins a run. Does nothing after `join_`.
    void start();

    bool is_ready() const;
    void wait_until_ready() const;

    // Waits until the thread is ready, then ends it for good. A second call does nothing.
    virtual void join_();

    // The system does not learn this name.
    const std::string& name() const { return name_; }

    // The number of configured processors, at least 1.
    static int get_processor_count();

protected:
    // One run. An exception that leaves it ends the process.
    virtual void execute_() = 0;

    // Lets a run declare itself over before it returns, for instance while it still holds a lock.
    // A run started from then on begins when this one has returned.
    void signal_ready_();

private:
    void thread_proc();

    const std::string name_;
    mutable std::mutex mutex_;
    mutable std::condition_variable ready_event_;
    std::condition_variable start_event_;
    bool ready_ = true;
    bool start_pending_ = false;
    bool quit_ = false;
    std::thread thread_;
};

} // namespace Vorl_runtimecore::Common
