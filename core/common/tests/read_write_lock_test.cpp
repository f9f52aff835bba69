/*
 * Tests a lock that many readers or one writer can hold and that a reader may take again while
 * holding it. Sleeping_thread puts writers and readers into a known waiting order, and plain
 * integers guarded by the lock reveal any overlap.
 */
#include "core/common/read_write_lock.h"

#include "core/common/exception.h"
#include "core/common/tests/sleeping_thread.h"

#include <gmock/gmock.h>

#include <latch>

namespace Vorl_runtimecore::Common {
namespace {

auto refuses_unlock_with(const char* message) {
    return testing::Throws<Internal_error_exception>(
        testing::Property(&Exception::message, message));
}

TEST(Read_write_lock, a_waiting_writer_holds_off_new_readers_but_not_the_present_one) {
    Read_write_lock lock;
    int value = 0;
    int seen = 0;

    lock.lock_read();
    Sleeping_thread writer([&] {
        const Write_locker locker(lock);
        value = 1;
    });
    Sleeping_thread late_reader([&] {
        const Read_locker locker(lock);
        seen = value;
    });
    // The writer is already waiting, but this thread reads already. Making it queue would
    // deadlock, as the writer waits for it in turn.
    lock.lock_read();
    lock.unlock();
    // One of two read locks is still held, so the writer cannot have run.
    EXPECT_EQ(value, 0);
    lock.unlock();

    late_reader.join();
    EXPECT_EQ(seen, 1);
}

TEST(Read_write_lock, a_refused_unlock_changes_nothing) {
    Read_write_lock lock;
    const auto unlock = [&] { lock.unlock(); };
    lock.lock_read();
    std::thread([&] {
        EXPECT_THAT(unlock, refuses_unlock_with("Unlock called by thread that does not own lock!"));
    }).join();
    // The refused call took nothing away: the owner can still unlock exactly once.
    lock.unlock();
    EXPECT_THAT(unlock, refuses_unlock_with("Unlock called with no current locks!"));
}

TEST(Read_write_lock, many_read_together_and_each_writes_alone) {
    constexpr int thread_count = 20; // more than the lock has room for at first
    constexpr int rounds = 200;
    Read_write_lock lock;
    std::latch all_reading(thread_count);
    int first = 0;
    int second = 0;

    std::vector<std::jthread> threads;
    for (int i = 0; i < thread_count; ++i)
        threads.emplace_back([&] {
            {
                const Read_locker locker(lock);
                // The latch opens only when all twenty threads hold the read lock together.
                all_reading.arrive_and_wait();
            }
            for (int round = 0; round < rounds; ++round) {
                {
                    const Write_locker locker(lock);
                    // Neither counter is atomic, so overlapping writers could lose a step and miss
                    // the total of 4000.
                    ++first;
                    ++second;
                }
                const Read_locker outer(lock);
                const int before = first;
                // Other threads may be waiting to write by now, and the nested read must still get
                // through.
                const Read_locker inner(lock);
                EXPECT_EQ(second, before);
            }
        });
    threads.clear();
    EXPECT_EQ(first, thread_count * rounds);
}

TEST(Read_write_lock_DeathTest, destroying_a_held_lock_stops_the_process) {
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    // The temporary lock is destroyed at the end of the expression, while it is still held.
    EXPECT_DEATH(Read_write_lock().lock_read(), "Lock is in-place during destruction!");
    EXPECT_DEATH(Read_write_lock().lock_write(), "Lock is in-place during destruction!");
}

} // namespace
} // namespace Vorl_runtimecore::Common
