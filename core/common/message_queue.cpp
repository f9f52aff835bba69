/*
 * Keeps a list for each priority behind one mutex. A post appends to its list and wakes one
 * waiting reader; a read takes the front of the first list that holds anything, so a message of
 * priority 3 waits until lists 0 to 2 are empty. Clearing moves all lists out under the mutex and
 * signals their messages after it.
 */
#include "core/common/message_queue.h"

#include "core/common/exception.h"

#include <utility>

namespace Vorl_runtimecore::Common {

void Message_queue::post_message(std::shared_ptr<Message> message, int priority) {
    if (priority < 0 || priority >= priority_count)
        throw Invalid_argument_exception("Invalid priority. Must be in range 0-4 inclusive",
                                         Library::common);
    if (!message)
        throw Invalid_argument_exception("Message is null", Library::common);
    const std::lock_guard lock(mutex_);
    queues_[priority].push_back(std::move(message));
    not_empty_event_.notify_one();
    on_queue_post_();
}

std::shared_ptr<Message_queue::Message> Message_queue::get_message(bool wait) {
    std::unique_lock lock(mutex_);
    for (;;) {
        for (auto& queue : queues_) {
            if (queue.empty())
                continue;
            std::shared_ptr<Message> message = std::move(queue.front());
            queue.pop_front();
            return message;
        }
        if (!wait) {
            on_queue_empty_();
            return nullptr;
        }
        // Waiting gives up the mutex, so the scan then starts over at priority 0: the wakeup may
        // be spurious, or another reader may have taken the message.
        not_empty_event_.wait(lock);
    }
}

void Message_queue::clear() {
    Queues dropped; // signalled and destroyed without the lock, since a message may post another
    {
        const std::lock_guard lock(mutex_);
        dropped.swap(queues_);
    }
    for (const auto& queue : dropped)
        for (const auto& message : queue)
            message->signal_finished_();
}

} // namespace Vorl_runtimecore::Common
