#pragma once

#include <array>
#include <condition_variable>
#include <list>
#include <memory>
#include <mutex>

namespace Vorl_runtimecore::Common {

// A queue with five priorities, to which any number of threads may post and from which any number
// may read. Priority 0 is served first; within a priority the oldest message is.
class Message_queue {
public:
    class Message : public std::enable_shared_from_this<Message> {
    public:
        virtual ~Message() = default;

        // Tells the message that nothing more will be done with it.
        virtual void signal_finished_() {}
    };

    static constexpr int priority_count = 5;

    Message_queue() = default;
    Message_queue(const Message_queue&) = delete;
    Message_queue& operator=(const Message_queue&) = delete;

    // Drops the pending messages without signalling them.
    virtual ~Message_queue() = default;

    // Throws Invalid_argument_exception for a priority outside 0 to 4, and for a null message,
    // which a reader would take for an empty queue.
    void post_message(std::shared_ptr<Message> message, int priority);

    // The next message. With none pending it waits for one, or without `wait` returns null.
    std::shared_ptr<Message> get_message(bool wait);

    // Drops the pending messages, signalling each finished in the order they would have been read.
    void clear();

protected:
    // Called after a post, and when a read that does not wait finds nothing. Both run under the
    // queue's lock: nothing can come between the event and its hook, and a hook must not use the
    // queue.
    virtual void on_queue_post_() {}
    virtual void on_queue_empty_() {}

private:
    using Queues = std::array<std::list<std::shared_ptr<Message>>, priority_count>;

    std::mutex mutex_;
    std::condition_variable not_empty_event_;
    Queues queues_;
};

} // namespace Vorl_runtimecore::Common
