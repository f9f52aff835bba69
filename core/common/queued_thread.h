#pragma once

#include "core/common/message_queue.h"
#include "core/common/thread.h"

#include <atomic>
#include <condition_variable>
#include <list>
#include <memory>
#include <mutex>
#include <string>

namespace Vorl_runtimecore::Common {

// A thread that works off its own queue: a post starts a run, which lasts until the queue is empty.
class Queued_thread : public Thread, public Message_queue {
public:
    class Queued_thread_message;
    class Pool;

    explicit Queued_thread(std::string name);

    // Clears the queue and lets the current message complete. The destructor of a derived class
    // does the same first, with `clear` and `join_`.
    ~Queued_thread() override;

protected:
    void execute_() override;

    // Runs a Queued_thread_message that is not finished yet, and drops any other message.
    virtual void process_message_(const std::shared_ptr<Message>& message);

    void on_queue_post_() override;
    void on_queue_empty_() override;

private:
    std::mutex pool_mutex_; // guards `pool_`; no other lock is taken under it
    std::weak_ptr<Pool> pool_;
};

// A piece of work for a Queued_thread. It is finished once it has run or been cleared from a queue;
// signalling it finished while it waits keeps it from running.
class Queued_thread::Queued_thread_message : public Message_queue::Message {
public:
    void signal_finished_() override { finished_ = true; }
    bool is_finished() const { return finished_; }

protected:
    // The work. An exception that leaves it ends the process.
    virtual void on_process_() {}

private:
    friend Queued_thread;

    std::atomic<bool> finished_ = false;
};

// Lends threads out: a borrower posts to the thread it got, which comes back by itself when its
// queue runs dry. Any thread may use a pool.
//
// A pool must be held by a shared pointer, and its owner calls `remove_threads` before letting go:
// the destructor deletes no thread.
class Queued_thread::Pool : public std::enable_shared_from_this<Pool> {
public:
    Pool() = default;
    Pool(const Pool&) = delete;
    Pool& operator=(const Pool&) = delete;
    virtual ~Pool() = default;

    // Takes back a member, or takes over a thread made with `new`. Throws
    // Invalid_argument_exception for a member of another pool that still exists; a refused thread
    // stays its owner's.
    void add_thread(Queued_thread* thread);

    // Lends the thread that has been idle longest. With all of them busy it waits for one, or
    // without `wait` returns null; a pool without threads returns null at once.
    Queued_thread* get_thread(bool wait);

    // Waits until no member is busy, then deletes them all. Not to be called by a member.
    void remove_threads();

private:
    std::mutex mutex_;
    std::condition_variable thread_available_event_;
    std::list<Queued_thread*> busy_threads_; // nodes move between the two: lending never allocates
    std::list<Queued_thread*> idle_threads_;
};

} // namespace Vorl_runtimecore::Common
