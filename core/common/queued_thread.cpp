#include "core/common/queued_thread.h"

#include "core/common/exception.h"

#include <algorithm>
#include <utility>

namespace Vorl_runtimecore::Common {

Queued_thread::Queued_thread(std::string name) : Thread(std::move(name)) {}

Queued_thread::~Queued_thread() {
    clear();
    Thread::join_(); // a thread that is ready may still be on its way out of the queue
}

void Queued_thread::execute_() {
    while (const std::shared_ptr<Message> message = get_message(false))
        process_message_(message);
}

void Queued_thread::process_message_(const std::shared_ptr<Message>& message) {
    auto* work = dynamic_cast<Queued_thread_message*>(message.get());
    if (!work || work->is_finished())
        return;
    work->on_process_();
    work->signal_finished_();
}

// The queue's two hooks run under its lock, so either the run sees a message or the post sees the
// thread ready.
void Queued_thread::on_queue_post_() {
    if (is_ready())
        start();
}

void Queued_thread::on_queue_empty_() {
    signal_ready_();
    std::unique_lock lock(pool_mutex_);
    const std::shared_ptr<Pool> pool = pool_.lock();
    lock.unlock();
    if (pool)
        pool->add_thread(this);
}

void Queued_thread::Pool::add_thread(Queued_thread* thread) {
    const std::shared_ptr<Pool> self = shared_from_this();
    const std::lock_guard lock(mutex_);
    if (const auto busy = std::ranges::find(busy_threads_, thread); busy != busy_threads_.end()) {
        idle_threads_.splice(idle_threads_.end(), busy_threads_, busy);
    } else {
        const std::lock_guard membership_lock(thread->pool_mutex_);
        const std::shared_ptr<Pool> owner = thread->pool_.lock();
        if (owner == self) // a member that was given work without being lent
            return;
        if (owner)
            throw Invalid_argument_exception("Thread already belongs to another pool",
                                             Library::common);
        idle_threads_.push_back(thread);
        thread->pool_ = self;
    }
    thread_available_event_.notify_all();
}

Queued_thread* Queued_thread::Pool::get_thread(bool wait) {
    std::unique_lock lock(mutex_);
    if (wait)
        thread_available_event_.wait(
            lock, [this] { return !idle_threads_.empty() || busy_threads_.empty(); });
    if (idle_threads_.empty())
        return nullptr;
    busy_threads_.splice(busy_threads_.end(), idle_threads_, idle_threads_.begin());
    return busy_threads_.back();
}

void Queued_thread::Pool::remove_threads() {
    std::list<Queued_thread*> threads; // joined without the lock, which one of them may yet want
    {
        std::unique_lock lock(mutex_);
        thread_available_event_.wait(lock, [this] { return busy_threads_.empty(); });
        threads.swap(idle_threads_);
    }
    for (Queued_thread* thread : threads) {
        thread->clear();
        thread->join_();
        delete thread;
    }
}

} // namespace Vorl_runtimecore::Common
