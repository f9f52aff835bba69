#include "core/common/task_dispatcher.h"

#include "core/common/exception.h"
#include "core/common/queued_thread.h"

#include <algorithm>
#include <string>
#include <utility>

namespace Vorl_runtimecore::Common {

namespace {

thread_local const Task_dispatcher* dispatcher_of_this_thread = nullptr;

// Passes a moment without touching memory or giving up the processor.
void pause_processor(int times) {
    for (int i = 0; i < times; ++i) {
#if defined(__x86_64__) || defined(__i386__)
        __builtin_ia32_pause();
#else
        std::atomic_signal_fence(std::memory_order_seq_cst);
#endif
    }
}

} // namespace

// Makes the worker that receives it run the waiting tasks.
class Task_dispatcher::PPLx_dispatcher_bridge : public Queued_thread::Queued_thread_message {
public:
    explicit PPLx_dispatcher_bridge(Task_dispatcher& dispatcher) : dispatcher_(dispatcher) {}

private:
    void on_process_() override { dispatcher_.run_tasks_(); }

    Task_dispatcher& dispatcher_;
};

// Passes each message on to an idle worker, so that whoever schedules never waits for one.
class Task_dispatcher::Dispatch_thread : public Queued_thread {
public:
    explicit Dispatch_thread(int worker_count) : Queued_thread("Dispatch") {
        try {
            for (int i = 0; i < worker_count; ++i) {
                auto worker = std::make_unique<Queued_thread>("Worker " + std::to_string(i));
                workers_->add_thread(worker.get());
                worker.release();
            }
        } catch (...) {
            workers_->remove_threads();
            throw;
        }
    }

    ~Dispatch_thread() override {
        join_(); // first, for it needs the workers as long as it runs
        workers_->remove_threads();
    }

private:
    void process_message_(const std::shared_ptr<Message>& message) override {
        workers_->get_thread(true)->post_message(message, static_cast<int>(Priority::normal));
    }

    const std::shared_ptr<Pool> workers_ = std::make_shared<Pool>();
};

Task_dispatcher::Task_dispatcher() = default;

Task_dispatcher::~Task_dispatcher() {
    close(opening_);
}

Task_dispatcher::Opening Task_dispatcher::open(int worker_count) {
    const std::lock_guard lock(mutex_);
    if (!dispatch_thread_) {
        worker_count_ = std::max(1, worker_count);
        dispatch_thread_ = std::make_unique<Dispatch_thread>(worker_count_);
    }
    opening_ = Opening{static_cast<std::uint64_t>(opening_) + 1};
    may_close_.notify_all();
    return opening_;
}

void Task_dispatcher::close(Opening opening) {
    std::unique_ptr<Dispatch_thread> threads; // stopped without the lock
    std::unique_lock lock(mutex_);
    may_close_.wait(lock, [&] { return bridge_count_ == 0 || opening_ != opening; });
    if (opening_ == opening)
        threads = std::move(dispatch_thread_);
}

// Every waiting task has a bridge that is free for it, unless all workers have one: so no task
// waits for a worker that sleeps, and none is woken while another looks for work.
void Task_dispatcher::schedule(void (*proc)(void*), void* param, Priority priority) {
    const auto lock = lock_();
    if (!dispatch_thread_)
        throw Null_ptr_exception("Scheduler dispatcher is null", Library::common);
    if (!proc)
        return;
    const int level = static_cast<int>(priority);
    if (bridge_count_ < worker_count_ && bridge_count_ <= unfinished_count_) {
        dispatch_thread_->post_message(std::make_shared<PPLx_dispatcher_bridge>(*this), level);
        ++bridge_count_;
    }
    tasks_[level - static_cast<int>(Priority::high)].push_back({proc, param});
    ++unfinished_count_;
    if (!has_tasks_.load(std::memory_order_relaxed))
        has_tasks_.store(true, std::memory_order_relaxed);
}

bool Task_dispatcher::is_worker_thread() const {
    return dispatcher_of_this_thread == this;
}

// The lock is held for nanoseconds, and going to sleep on it takes microseconds. Backing off also
// lets its holder do several steps while the queue is in its cache.
std::unique_lock<std::mutex> Task_dispatcher::lock_() {
    for (int pauses = 16; pauses <= 512; pauses *= 2) {
        if (mutex_.try_lock())
            return {mutex_, std::adopt_lock};
        pause_processor(pauses);
    }
    return std::unique_lock(mutex_);
}

void Task_dispatcher::run_tasks_() {
    dispatcher_of_this_thread = this;
    auto lock = lock_();
    for (bool has_lingered = false;;) {
        if (const std::optional<Task> task = take_task_()) {
            lock.unlock();
            task->proc(task->param);
            lock = lock_();
            --unfinished_count_;
            has_lingered = false;
        } else if (!has_lingered) {
            lock.unlock();
            has_lingered = !linger_();
            lock = lock_();
        } else {
            break;
        }
    }
    if (--bridge_count_ == 0)
        may_close_.notify_all();
}

std::optional<Task_dispatcher::Task> Task_dispatcher::take_task_() {
    for (std::deque<Task>& queue : tasks_) {
        if (queue.empty())
            continue;
        const Task task = queue.front();
        queue.pop_front();
        return task;
    }
    has_tasks_.store(false, std::memory_order_relaxed);
    return std::nullopt;
}

// Tasks come in bursts: a worker stays for about as long as waking it again would take. Returns
// whether a task seems to have come.
bool Task_dispatcher::linger_() const {
    for (int look = 0; look < 8; ++look) {
        pause_processor(128);
        if (has_tasks_.load(std::memory_order_relaxed))
            return true;
    }
    return false;
}

} // namespace Vorl_runtimecore::Common
