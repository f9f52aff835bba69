#include "core/common/thread.h"

#include <unistd.h>

#include <algorithm>
#include <system_error>
#include <utility>

namespace Vorl_runtimecore::Common {

Thread::Thread(std::string name) : name_(std::move(name)) {
    try {
        thread_ = std::thread(&Thread::thread_proc, this);
    } catch (const std::system_error& error) {
        throw std::system_error(error.code(), "thread constructor failed");
    }
}

Thread::~Thread() {
    Thread::join_();
}

void Thread::start() {
    std::unique_lock lock(mutex_);
    ready_event_.wait(lock, [this] { return ready_; });
    if (quit_)
        return;
    ready_ = false;
    start_pending_ = true;
    start_event_.notify_one();
}

bool Thread::is_ready() const {
    const std::lock_guard lock(mutex_);
    return ready_;
}

void Thread::wait_until_ready() const {
    std::unique_lock lock(mutex_);
    ready_event_.wait(lock, [this] { return ready_; });
}

void Thread::join_() {
    {
        std::unique_lock lock(mutex_);
        ready_event_.wait(lock, [this] { return ready_; });
        if (std::exchange(quit_, true))
            return;
        start_event_.notify_one();
    }
    thread_.join();
}

int Thread::get_processor_count() {
    static const int count = static_cast<int>(std::max(1L, sysconf(_SC_NPROCESSORS_CONF)));
    return count;
}

void Thread::signal_ready_() {
    const std::lock_guard lock(mutex_);
    if (start_pending_) // this run has said so before, and the next one is waiting
        return;
    ready_ = true;
    ready_event_.notify_all();
}

void Thread::thread_proc() {
    for (;;) {
        {
            std::unique_lock lock(mutex_);
            start_event_.wait(lock, [this] { return start_pending_ || quit_; });
            if (quit_)
                return;
            start_pending_ = false;
        }
        execute_();
        signal_ready_();
    }
}

} // namespace Vorl_runtimecore::Common
