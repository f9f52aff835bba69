/*
 * Tests the reference-counted schedulers on which PPLX runs its tasks. The first initialize brings
 * them up and the last release takes them down, so each test pairs these calls and leaves no
 * reference behind for the next one. Latches hold tasks in place, and Sleeping_thread shows that a
 * release is blocked, so the order of events does not hang on timing.
 */
#include "core/common/pplx_extensions.h"

#include "core/common/exception.h"
#include "core/common/tests/sleeping_thread.h"
#include "core/common/thread.h"

#include <gmock/gmock.h>

#include <latch>

namespace Vorl_runtimecore::Common {
namespace {

// Left to itself, PPLX would take this as the occasion to install its own scheduler.
const pplx::task<int> task_made_at_load = pplx::task_from_result(42);

auto throws_null_ptr_with(const char* message) {
    return testing::Throws<Null_ptr_exception>(testing::Property(&Exception::message, message));
}

void expect_no_schedulers() {
    for (const auto getter :
         {pplx_extensions::normal_scheduler, pplx_extensions::low_priority_scheduler,
          pplx_extensions::high_priority_scheduler, pplx_extensions::inlining_scheduler})
        EXPECT_THAT([&] { getter(); },
                    throws_null_ptr_with("Schedulers have not been initialized"));
    // An ambient scheduler can be had even without a reference; it is scheduling on it that fails.
    EXPECT_THAT([] { pplx::get_ambient_scheduler()->schedule([](void*) {}, nullptr); },
                throws_null_ptr_with("Scheduler dispatcher is null"));
}

TEST(Schedulers, work_from_the_first_reference_to_the_last_and_then_again) {
    expect_no_schedulers();
    EXPECT_THROW(pplx_extensions::release(), Null_ptr_exception);
    for (int round = 0; round < 2; ++round) {
        // Both calls return the number of references that remain after them, and the second round
        // shows that zero is not final.
        EXPECT_EQ(pplx_extensions::initialize(), 1);
        EXPECT_EQ(pplx_extensions::initialize(), 2);
        EXPECT_EQ(pplx_extensions::release(), 1);
        EXPECT_EQ(pplx_extensions::normal_scheduler(), pplx::get_ambient_scheduler());
        // The task dates from before any scheduler was up, yet its continuation must run on the
        // current one.
        EXPECT_EQ(task_made_at_load.then([](int value) { return value + 1; }).get(), 43);
        EXPECT_EQ(pplx_extensions::release(), 0);
        expect_no_schedulers();
    }
}

TEST(Schedulers, the_inlining_one_runs_a_task_at_once_on_the_caller) {
    pplx_extensions::initialize();
    const auto task = pplx::create_task([] { return std::this_thread::get_id(); },
                                        pplx_extensions::inlining_scheduler());
    EXPECT_TRUE(task.is_done());
    EXPECT_EQ(task.get(), std::this_thread::get_id());
    pplx_extensions::release();
}

TEST(Schedulers, each_has_its_priority) {
    pplx_extensions::initialize();
    // Every worker gets a task that blocks, on the footing of one worker for each processor.
    // Whatever is created afterwards has to queue.
    const int workers = Thread::get_processor_count();
    std::latch all_busy(workers);
    std::latch first_gate(1);
    std::latch other_gates(1);
    for (int i = 0; i < workers; ++i)
        pplx::create_task([&, i] {
            all_busy.count_down();
            (i == 0 ? first_gate : other_gates).wait();
        });
    all_busy.wait();

    std::string order;
    const auto low =
        pplx::create_task([&] { order += 'l'; }, pplx_extensions::low_priority_scheduler());
    pplx::create_task([&] { order += 'n'; });
    pplx::create_task([&] { order += 'h'; }, pplx_extensions::high_priority_scheduler());
    // This frees a single worker, which takes the three queued tasks one after another. That makes
    // order a record of the priorities and keeps two threads from writing it at once.
    first_gate.count_down();
    low.wait();
    other_gates.count_down();
    // The release waits for the tasks, so order is complete when it is compared, even if the
    // letters came in the wrong sequence.
    pplx_extensions::release();
    EXPECT_EQ(order, "hnl");
}

TEST(Schedulers, the_last_release_lets_waiting_tasks_and_their_continuations_end) {
    pplx_extensions::initialize();
    // There are three chains for each processor, more than the workers can hold at once, so some
    // are still queued when the release begins.
    const int chains = 3 * Thread::get_processor_count();
    std::latch gate(1);
    std::atomic<int> ended = 0;
    for (int i = 0; i < chains; ++i)
        pplx::create_task([&] {
            gate.wait();
        }).then([] {
              // This task is created while the last release is already waiting, so the schedulers
              // must still take new work then.
              return pplx::create_task([] {}, pplx_extensions::low_priority_scheduler());
          }).then([&] { ++ended; });

    Sleeping_thread releaser([] { pplx_extensions::release(); });
    EXPECT_FALSE(releaser.has_returned());
    gate.count_down();
    releaser.join();
    EXPECT_EQ(ended, chains);
    expect_no_schedulers();
}

TEST(Schedulers, a_new_reference_calls_off_the_last_release) {
    pplx_extensions::initialize();
    std::latch gate(1);
    const auto task = pplx::create_task([&] { gate.wait(); });
    Sleeping_thread releaser([] { pplx_extensions::release(); });
    // The count had dropped to zero although the release is still blocked, so this reference is
    // number 1 again.
    EXPECT_EQ(pplx_extensions::initialize(), 1);
    // The gate is still shut, so the release must return because of the new reference and not
    // because the task ended.
    releaser.join();
    gate.count_down();
    task.wait();
    EXPECT_EQ(task.then([] { return 7; }).get(), 7);
    pplx_extensions::release();
}

TEST(Schedulers, a_task_may_give_back_the_last_reference) {
    for (int round = 0; round < 20; ++round) {
        pplx_extensions::initialize();
        pplx::task_completion_event<void> go; // so that the continuation is there beforehand
        // The release runs on a worker here and cannot wait for its own task to end. It has to
        // return 0 and still let the next continuation run.
        const auto task = pplx::create_task(go)
                              .then([] { return pplx_extensions::release(); })
                              .then([](std::int32_t count) { return count; });
        go.set();
        EXPECT_EQ(task.get(), 0);
    }

    // The workers stop behind the last task; only a refusal shows that they have.
    const auto refuses = [] {
        try {
            pplx::get_ambient_scheduler()->schedule(nullptr, nullptr);
        } catch (const Null_ptr_exception&) {
            return true;
        }
        return false;
    };
    while (!refuses())
        std::this_thread::yield();
}

} // namespace
} // namespace Vorl_runtimecore::Common
