/*
 * Tests how jobs run, fail, are cancelled and end with their owner. Small coroutines and pool
 * functions serve as the jobs; an owner object starts them and turns their ends into signals,
 * which the fixture collects as texts. Two counters help: a witness's use count falls back to 1
 * once the jobs' copies are destroyed, and a gate holds a pool function at a known point while the
 * test acts.
 */
#include "core/common/exception.h"
#include "runtime_qt/core/job_runner.h"

#include <QtTest>

#include <semaphore>

using namespace VorlRuntimeQt;
using namespace std::chrono_literals;

namespace {

using Witness = std::shared_ptr<int>; // its use count shows whether a job's copies are gone

// The work releases `entered` and then blocks on `open`, so a test can cancel or delete while the
// work is surely under way. `saw_stop` is written after `open`, and so reflects a stop requested
// in between.
struct Gate {
    std::binary_semaphore entered{0};
    std::binary_semaphore open{0};
    std::atomic<bool> saw_stop = false;
};

Job<int> at_once(int value) {
    co_return value;
}

// Awaits 200,000 jobs that finish without pausing, which would show up an await that nests each
// resumption on the stack. The timer and the pool follow: 200000 + 7 gives 200007.
Job<int> long_sum(Witness) {
    int sum = 0;
    for (int i = 0; i < 200'000; ++i)
        sum += co_await at_once(1);
    co_await pause_for(1ms);
    co_return co_await on_pool([](int a, QString b) { return a + b.toInt(); }, sum, QString("7"));
}

Job<int> for_an_hour(Witness) {
    co_await pause_for(1h);
    co_return 1;
}

// The pause after the catch shows that a job which has caught its cancellation can still await and
// deliver a result, here -1.
Job<int> tidying_up() {
    try {
        co_return co_await for_an_hour({});
    } catch (const Job_cancelled&) {
    }
    co_await pause_for(1ms);
    co_return -1;
}

// Not a coroutine itself: it hands on the pool's job. The work takes the stop token first, then
// the arguments given to on_pool.
Job<int> behind_gate(std::shared_ptr<Gate> gate) {
    return on_pool(
        [](std::stop_token stop, std::shared_ptr<Gate> gate) {
            gate->entered.release();
            gate->open.acquire();
            gate->saw_stop = stop.stop_requested();
            return 5;
        },
        gate);
}

} // namespace

class Owner : public QObject {
    Q_OBJECT

public:
    Job_handle start(Job<int> job) {
        return jobs.start(std::move(job), &Owner::done, &Owner::failed);
    }
    Job<int> reporting(Witness) {
        emit progress();
        co_await pause_for(1ms);
        co_return 1;
    }

    Job_runner jobs{this};

signals:
    void progress();
    void done(int result);
    void failed(const VorlRuntimeQt::ServiceError& error);
};

class JobsTest : public QObject {
    Q_OBJECT

    std::unique_ptr<Owner> owner;
    // A result is noted as its number, such as "3", a failure as code and message, such as "5
    // Operation canceled".
    QStringList outcomes;

private slots:
    // Qt Test runs this before each test, so every test has a new owner and no outcomes.
    void init() {
        outcomes.clear();
        owner = std::make_unique<Owner>();
        connect(owner.get(), &Owner::done,
                [&](int result) { outcomes << QString::number(result); });
        connect(owner.get(), &Owner::failed, [&](const ServiceError& error) {
            outcomes << QString("%1 %2").arg(error.code()).arg(error.message());
        });
    }

    void deliversOnceAndNeverFromWithinStart() {
        const auto witness = std::make_shared<int>();
        owner->start(at_once(3));
        const Job_handle handle = owner->start(long_sum(witness));
        // The first job has nothing to wait for, yet its result must not arrive before control
        // returns to the event loop.
        QVERIFY(outcomes.isEmpty() && handle.is_running());
        QTRY_COMPARE(outcomes, QStringList({"3", "200007"}));
        QVERIFY(!handle.is_running());
        QCOMPARE(witness.use_count(), 1);
    }

    void anExceptionBecomesTheError() {
        using namespace Vorl_runtimecore::Common;
        // Thrown value and expected outcome. An exception with an empty text and a thrown int both
        // end as code -1 with the general message.
        const std::pair<int (*)(), const char*> cases[] = {
            {[]() -> int { throw Job_failure(ServiceError(400, "No", {})); }, "400 No"},
            {[]() -> int { throw Not_found_exception("Roads", Library::common); }, "8 Roads"},
            {[]() -> int { throw std::runtime_error(""); }, "-1 The operation failed."},
            {[]() -> int { throw 1; }, "-1 The operation failed."}};
        for (const auto& [work, expected] : cases) {
            QVERIFY(!owner->jobs.wait(on_pool(work), &Owner::done, &Owner::failed));
            // Compared without waiting, since the signal must have come by the time wait()
            // returns. The exchange empties the list for the next case.
            QCOMPARE(std::exchange(outcomes, {}), QStringList(expected));
        }
    }

    void cancellingWakesAtOnceAndMayBeCaught() {
        owner->start(for_an_hour({})).cancel(); // before it has begun
        owner->start(tidying_up());
        // Only the first job has ended here; the second is still in its hour's pause until
        // cancel_all() wakes it.
        QTRY_COMPARE(outcomes, QStringList("5 Operation canceled"));
        owner->jobs.cancel_all();
        QTRY_COMPARE(outcomes, QStringList({"5 Operation canceled", "-1"}));
    }

    void workThatWasDoneIsNotReportedAsCancelled() {
        const auto gate = std::make_shared<Gate>();
        const Job_handle handle = owner->start(behind_gate(gate));
        // `in` remembers the success: the semaphore can be acquired only once, so a further call
        // of the test would otherwise say no.
        QVERIFY(QTest::qWaitFor(
            [&, in = false]() mutable { return in = in || gate->entered.try_acquire(); }));
        // Cancelled before the gate opens, so the work sees the stop request but still returns 5,
        // and that result counts.
        handle.cancel();
        gate->open.release();
        QTRY_COMPARE(outcomes, QStringList("5"));
        QVERIFY(gate->saw_stop);
    }

    void theOwnersEndWaitsForNothingAndDeliversNothing() {
        const auto witness = std::make_shared<int>();
        const auto gate = std::make_shared<Gate>();
        owner->start(for_an_hour(witness));
        owner->start(behind_gate(gate));
        QVERIFY(QTest::qWaitFor(
            [&, in = false]() mutable { return in = in || gate->entered.try_acquire(); }));
        owner->start(long_sum(witness));
        owner.reset();
        // The gate is still shut, so reset() did not wait for the pool. The copies of the paused
        // and the newly started job must be gone at once.
        QCOMPARE(witness.use_count(), 1);
        gate->open.release();
        // The work holds its copy of the gate until it has returned, hence the wait before
        // `saw_stop` is read.
        QTRY_COMPARE(gate.use_count(), 1);
        QVERIFY(gate->saw_stop && outcomes.isEmpty());
    }

    void aReceiverMayDeleteTheOwnerOfABlockingJob() {
        const auto witness = std::make_shared<int>();
        // The signal comes from inside the job while wait() is on the stack, so wait() must return
        // empty-handed without its runner.
        connect(owner.get(), &Owner::progress, [&] { owner.reset(); });
        QVERIFY(!owner->jobs.wait(owner->reporting(witness), &Owner::done, &Owner::failed));
        QVERIFY(outcomes.isEmpty());
        QCOMPARE(witness.use_count(), 1);
    }

    void anObjectFromThePoolArrivesInTheOwnersThread() {
        QObject* signalled = nullptr;
        const std::unique_ptr<QObject> result(
            owner->jobs
                .wait(
                    on_pool([] { return std::make_unique<QObject>(); }),
                    [&](QObject* object) { signalled = object; }, &Owner::failed)
                .value_or(nullptr));
        // The receiver gets a plain pointer to the same object, which `result` owns and deletes.
        QVERIFY(result && result.get() == signalled);
        QCOMPARE(result->thread(), thread());
        // A job without a result fits a signal without arguments, and wait() still tells success
        // from failure.
        QVERIFY(owner->jobs.wait(on_pool([] {}), &Owner::progress, &Owner::failed));
    }
};

QTEST_GUILESS_MAIN(JobsTest)
#include "tst_jobs.moc"
