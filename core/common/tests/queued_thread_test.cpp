/*
 * Covers the worker threads and what they are built from: a thread that can be started repeatedly,
 * a message queue with priorities, a thread that processes such a queue, and a pool that lends
 * those threads out. Small subclasses count hook calls or record letters, which makes order and
 * number visible. A message is finished once signalled, whether it was processed or dropped, and a
 * pooled thread returns to its pool after processing a message.
 */
#include "core/common/queued_thread.h"

#include "core/common/exception.h"
#include "core/common/tests/sleeping_thread.h"

#include <gtest/gtest.h>

#include <functional>
#include <latch>
#include <vector>

namespace Vorl_runtimecore::Common {
namespace {

struct Counting_thread : Thread {
    Counting_thread() : Thread("Counting") {}
    // The join belongs in this destructor: once it is over, runs and the override of execute_ are
    // gone, and a running thread would still need them.
    ~Counting_thread() override { join_(); }
    void execute_() override { ++runs; }
    // A plain int will do, because the test reads it only after wait_until_ready or join_.
    int runs = 0;
};

struct Counting_queue : Message_queue {
    void on_queue_post_() override { ++posts; }
    void on_queue_empty_() override { ++empty_reads; }
    int posts = 0;
    int empty_reads = 0;
};

// Adds its letter to a text when it is signalled.
struct Letter_message : Message_queue::Message {
    Letter_message(char letter, std::string& text) : letter(letter), text(text) {}
    void signal_finished_() override { text += letter; }
    char letter;
    std::string& text;
};

struct Call_message : Queued_thread::Queued_thread_message {
    explicit Call_message(std::function<void()> call) : call(std::move(call)) {}
    void on_process_() override { call(); }
    std::function<void()> call;
};

// Returns the message so that the caller can ask later whether it is finished.
std::shared_ptr<Call_message> post_call(Queued_thread& thread, std::function<void()> call) {
    auto message = std::make_shared<Call_message>(std::move(call));
    thread.post_message(message, 2);
    return message;
}

TEST(Thread, runs_once_for_each_start_until_it_is_joined) {
    Counting_thread thread;
    // Starts are not merged while the thread is busy: 100 calls give 100 runs.
    for (int i = 0; i < 100; ++i)
        thread.start();
    thread.wait_until_ready();
    EXPECT_EQ(thread.runs, 100);

    thread.start();
    thread.join_();
    // A start after the join does nothing. The one before it still counts, which makes 101.
    thread.start();
    thread.join_();
    EXPECT_EQ(thread.runs, 101);
}

TEST(Message_queue, reads_and_clears_by_priority_then_age) {
    std::string text;
    Counting_queue queue;
    const auto fill = [&] {
        // A lower number goes first, so a and b lead. c and d share priority 3 and keep the order
        // in which they were posted.
        for (auto [letter, priority] : {std::pair{'e', 4}, {'c', 3}, {'b', 1}, {'d', 3}, {'a', 0}})
            queue.post_message(std::make_shared<Letter_message>(letter, text), priority);
    };

    fill();
    while (const auto message = queue.get_message(false))
        message->signal_finished_();
    EXPECT_EQ(text, "abcde");
    EXPECT_EQ(queue.posts, 5);
    // Only the sixth read, which found nothing, counts; taking the last message does not.
    EXPECT_EQ(queue.empty_reads, 1);

    fill();
    // Clearing signals each dropped message, in reading order, so that nobody waits for one in
    // vain.
    queue.clear();
    EXPECT_EQ(text, "abcdeabcde");
    EXPECT_EQ(queue.get_message(false), nullptr);
}

TEST(Message_queue, refuses_bad_posts) {
    Counting_queue queue;
    const auto message = std::make_shared<Message_queue::Message>();
    // Priorities run from 0 to 4, so -1 and 5 lie just outside.
    EXPECT_THROW(queue.post_message(message, -1), Invalid_argument_exception);
    EXPECT_THROW(queue.post_message(message, 5), Invalid_argument_exception);
    EXPECT_THROW(queue.post_message(nullptr, 2), Invalid_argument_exception);
    EXPECT_EQ(queue.posts, 0);
    EXPECT_EQ(queue.get_message(false), nullptr);
}

TEST(Message_queue, every_waiting_reader_gets_a_message) {
    Counting_queue queue;
    const auto read = [&] { EXPECT_NE(queue.get_message(true), nullptr); };
    {
        Sleeping_thread first(read);
        Sleeping_thread second(read);
        // Both readers are asleep by now. The two posts must wake both, or the join at the end of
        // the block would hang.
        for (int i = 0; i < 2; ++i)
            queue.post_message(std::make_shared<Message_queue::Message>(), 2);
    }
    EXPECT_EQ(queue.empty_reads, 0);
}

TEST(Queued_thread, misses_no_post_while_it_goes_idle) {
    Queued_thread thread("Worker");
    int count = 0;
    std::vector<std::jthread> posters;
    for (int i = 0; i < 3; ++i)
        posters.emplace_back([&] {
            for (int round = 0; round < 300; ++round) {
                // The post may arrive just as the worker finds its queue empty. If it were missed,
                // the message would be unfinished after the wait. Only the worker changes count,
                // so it needs no lock.
                const auto message = post_call(thread, [&] { ++count; });
                thread.wait_until_ready();
                EXPECT_TRUE(message->is_finished());
            }
        });
    posters.clear();
    EXPECT_EQ(count, 900);
}

TEST(Queued_thread, skips_finished_and_foreign_messages) {
    Queued_thread thread("Worker");
    std::string text;
    const auto finished = std::make_shared<Call_message>([&] { text += 'a'; });
    finished->signal_finished_();
    thread.post_message(finished, 2);
    // This type is not a Queued_thread_message. The thread passes over it without signalling it,
    // or a "b" would appear in the text.
    thread.post_message(std::make_shared<Letter_message>('b', text), 2);
    post_call(thread, [&] { text += 'c'; });
    thread.wait_until_ready();
    EXPECT_EQ(text, "c");
}

TEST(Queued_thread, destruction_completes_the_current_message_and_drops_the_rest) {
    auto thread = std::make_unique<Queued_thread>("Worker");
    std::latch running(1);
    std::latch gate(1);
    const auto current = post_call(*thread, [&] {
        running.count_down();
        gate.wait();
    });
    const auto pending = post_call(*thread, [] { ADD_FAILURE(); });
    // Without this wait, destruction could begin before the first message was taken and drop that
    // one as well.
    running.wait();

    Sleeping_thread destroyer([&] { thread.reset(); });
    // The dropped message is finished at once, while the current one still holds up the
    // destructor.
    EXPECT_TRUE(pending->is_finished());
    EXPECT_FALSE(destroyer.has_returned());
    gate.count_down();
    destroyer.join();
    EXPECT_TRUE(current->is_finished());
}

TEST(Thread_pool, lends_the_longest_idle_thread_and_waits_for_busy_ones) {
    const auto pool = std::make_shared<Queued_thread::Pool>();
    // Even a waiting call returns null when the pool has no threads, since none could come back.
    EXPECT_EQ(pool->get_thread(true), nullptr);
    auto* first = new Queued_thread("First");
    auto* second = new Queued_thread("Second");
    pool->add_thread(first);
    pool->add_thread(second);
    EXPECT_EQ(pool->get_thread(false), first);
    EXPECT_EQ(pool->get_thread(false), second);
    EXPECT_EQ(pool->get_thread(false), nullptr);

    Sleeping_thread borrower([&] { EXPECT_EQ(pool->get_thread(true), second); });
    // Both threads are lent. Processing this message sends the second one back to the pool, which
    // wakes the borrower.
    post_call(*second, [] {});
    borrower.join();

    // Removal waits for every lent thread: the first is handed back directly, the second returns
    // after its message.
    Sleeping_thread remover([&] { pool->remove_threads(); });
    pool->add_thread(first);
    EXPECT_FALSE(remover.has_returned());
    const auto last = post_call(*second, [] {});
    remover.join();
    EXPECT_TRUE(last->is_finished());
    EXPECT_EQ(pool->get_thread(true), nullptr);
}

TEST(Thread_pool, a_thread_is_in_one_pool_and_in_that_once) {
    auto pool = std::make_shared<Queued_thread::Pool>();
    const auto other = std::make_shared<Queued_thread::Pool>();
    auto* thread = new Queued_thread("Worker");
    pool->add_thread(thread);
    EXPECT_THROW(other->add_thread(thread), Invalid_argument_exception);
    EXPECT_EQ(other->get_thread(false), nullptr);

    // Destroying the pool frees the thread to join another.
    pool.reset();
    other->add_thread(thread);
    post_call(*thread, [] {}); // comes back without having been lent
    // The join makes sure that the message is done, and the thread back, before the pool is asked.
    thread->join_();
    EXPECT_EQ(other->get_thread(false), thread);
    EXPECT_EQ(other->get_thread(false), nullptr);
    // remove_threads waits for lent threads, so this one has to be given back first.
    other->add_thread(thread);
    other->remove_threads();
}

} // namespace
} // namespace Vorl_runtimecore::Common
