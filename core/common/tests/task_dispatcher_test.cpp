#include "core/common/task_dispatcher.h"

#include "core/common/exception.h"
#include "core/common/tests/sleeping_thread.h"

#include <gtest/gtest.h>

#include <functional>
#include <latch>
#include <set>
#include <vector>

namespace Vorl_runtimecore::Common {
namespace {

using Priority = Task_dispatcher::Priority;

void dispatch_call(Task_dispatcher& dispatcher, Priority priority, std::function<void()> call) {
    using Call = std::function<void()>;
    auto owned = std::make_unique<Call>(std::move(call));
    dispatcher.schedule([](void* param) { (*std::unique_ptr<Call>(static_cast<Call*>(param)))(); },
                        owned.get(), priority);
    owned.release();
}

TEST(Task_dispatcher, urgent_tasks_overtake_and_equal_ones_keep_their_order) {
    Task_dispatcher dispatcher;
    const auto opening = dispatcher.open(1);
    std::latch running(1);
    std::latch gate(1);
    dispatch_call(dispatcher, Priority::low, [&] {
        running.count_down();
        gate.wait();
    });
    running.wait();

    std::string order;
    using enum Task_dispatcher::Priority;
    for (const auto& task :
         {std::pair{'e', low}, {'c', normal}, {'a', high}, {'f', low}, {'d', normal}, {'b', high}})
        dispatch_call(dispatcher, task.second, [&order, task] { order += task.first; });
    gate.count_down();
    dispatcher.close(opening);
    EXPECT_EQ(order, "abcdef");
}

TEST(Task_dispatcher, tasks_that_wait_for_each_other_get_all_workers_and_no_more) {
    constexpr int worker_count = 4;
    Task_dispatcher dispatcher;
    const auto opening = dispatcher.open(worker_count);
    std::mutex mutex;
    std::set<std::thread::id> threads;
    std::deque<std::latch> meetings;
    for (int round = 0; round < 100; ++round) {
        std::latch& meeting = meetings.emplace_back(worker_count + 1);
        for (int i = 0; i < worker_count; ++i)
            dispatch_call(dispatcher, Priority::normal, [&] {
                meeting.arrive_and_wait();
                const std::lock_guard lock(mutex);
                threads.insert(std::this_thread::get_id());
            });
        meeting.arrive_and_wait();
    }
    dispatcher.close(opening);
    EXPECT_EQ(threads.size(), worker_count);
}

TEST(Task_dispatcher, a_task_that_races_with_closing_is_run_or_refused) {
    Task_dispatcher dispatcher;
    std::atomic<int> accepted = 0;
    std::atomic<int> run = 0;
    for (int round = 0; round < 30; ++round) {
        const auto opening = dispatcher.open(3);
        std::latch under_way(3);
        std::vector<std::jthread> threads;
        for (const Priority priority : {Priority::high, Priority::normal, Priority::low})
            threads.emplace_back([&, priority] {
                under_way.count_down();
                for (int i = 0; i < 200; ++i) {
                    try {
                        dispatch_call(dispatcher, priority, [&] { ++run; });
                    } catch (const Null_ptr_exception&) {
                        return;
                    }
                    ++accepted;
                }
            });
        under_way.wait();
        dispatcher.close(opening);
        const int run_before_closed = run;
        threads.clear();
        ASSERT_EQ(run_before_closed, accepted);
    }
}

} // namespace
} // namespace Vorl_runtimecore::Common
