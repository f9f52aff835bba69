/*
 * Keeps started jobs alive through a list of shared runs, and ends them or waits for them. Handles
 * hold weak pointers, so they report an ended job as not running. Cancelling leaves a run on the
 * list until its delivery removes it; abandoning takes it off first.
 */
#include "runtime_qt/core/job_runner.h"

#include "utility_qt/waiting_loop.h"

namespace VorlRuntimeQt {

bool Job_handle::is_running() const {
    const auto run = run_.lock();
    return run && !run->is_over();
}

void Job_handle::cancel() const {
    if (const auto run = run_.lock())
        run->cancel();
}

Job_runner::~Job_runner() {
    drop_all();
}

void Job_runner::drop_all() {
    // The list is emptied before the first run is abandoned, so nothing that happens meanwhile can
    // disturb this iteration.
    for (const auto& run : std::exchange(runs_, {}))
        run->abandon();
}

void Job_runner::drop(const Job_handle& job) {
    if (const auto run = job.run_.lock()) {
        forget_(run.get());
        run->abandon();
    }
}

void Job_runner::cancel_all() {
    for (const auto& run : runs_)
        run->cancel();
}

void Job_runner::forget_(const Job_run* run) {
    std::erase_if(runs_, [run](const auto& known) { return known.get() == run; });
}

// The loop ends with the run, or when the thread is told to quit: nobody then takes the result.
void Job_runner::wait_until_over_(std::shared_ptr<Job_run> run) {
    WaitingLoop loop;
    QObject::connect(&run->context(), &QObject::destroyed, &loop, &QEventLoop::quit);
    // Only a weak pointer may stay here: a shared one would keep the run and its context alive,
    // and the loop would wait for its own caller.
    const std::weak_ptr<Job_run> watched = std::exchange(run, nullptr);
    loop.exec();
    if (const auto unfinished = watched.lock())
        unfinished->cancel();
}

} // namespace VorlRuntimeQt
