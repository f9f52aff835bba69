#include "runtime_qt/core/job_run.h"

#include "runtime_qt/core/job.h"

#include <QCoreApplication>
#include <QThreadPool>

#include <mutex>

namespace VorlRuntimeQt {
namespace {

// The pool is never deleted. Work must not run on into the destruction of what is static, so the
// application's end waits for it.
QThreadPool& work_pool() {
    static QThreadPool* const pool = [] {
        auto* made = new QThreadPool;
        made->moveToThread(nullptr);
        made->setMaxThreadCount(std::max(4, QThread::idealThreadCount()));
        qAddPostRoutine([] { work_pool().waitForDone(); });
        return made;
    }();
    return *pool;
}

} // namespace

struct Job_run::Mailbox {
    std::mutex mutex;
    Job_run* run = nullptr; // null once it is gone
    std::stop_source stop;
};

Job_run::~Job_run() {
    if (!mailbox_)
        return;
    mailbox_->stop.request_stop();
    const std::lock_guard lock(mailbox_->mutex);
    mailbox_->run = nullptr;
}

void Job_run::start(std::function<void()> deliver) {
    deliver_ = std::move(deliver);
    resume_soon_();
}

void Job_run::cancel() {
    cancel_is_due_ = true;
    if (mailbox_)
        mailbox_->stop.request_stop();
    if (sleeper_ && sleep_is_cancellable_) {
        interrupted_ = true;
        wake();
    }
}

void Job_run::throw_if_cancelled() {
    if (std::exchange(cancel_is_due_, false))
        throw Job_cancelled();
}

void Job_run::abandon() {
    over_ = true;
    sleeper_ = next_ = nullptr;
}

void Job_run::continue_with(std::coroutine_handle<> job) {
    next_ = job;
    ended_ = !job;
}

void Job_run::sleep(std::coroutine_handle<> job, bool cancellable) {
    sleeper_ = job;
    sleep_is_cancellable_ = cancellable;
    if (cancellable && cancel_is_due_)
        cancel();
}

void Job_run::wake() {
    if (!sleeper_ || over_)
        return;
    next_ = std::exchange(sleeper_, nullptr);
    resume_soon_();
}

void Job_run::end_sleep() {
    if (!std::exchange(interrupted_, false))
        return;
    cancel_is_due_ = false;
    throw Job_cancelled();
}

void Job_run::start_work(std::function<void(const std::stop_token&)> work,
                         std::function<void(QThread*)> hand_over) {
    throw_if_cancelled();
    if (over_)
        return;
    mailbox_ = std::make_shared<Mailbox>();
    mailbox_->run = this;
    work_pool().start(
        [mailbox = mailbox_, work = std::move(work), hand_over = std::move(hand_over)]() mutable {
            // The work's arguments are released before the job goes on: they may hold a file or a
            // lock.
            std::exchange(work, {})(mailbox->stop.get_token());
            const std::lock_guard lock(mailbox->mutex);
            if (Job_run* const run = mailbox->run) {
                std::exchange(hand_over, {})(run->context_.thread());
                QMetaObject::invokeMethod(
                    &run->context_, [run] { run->wake(); }, Qt::QueuedConnection);
            }
        });
}

void Job_run::resume_soon_() {
    QMetaObject::invokeMethod(
        &context_, [this] { resume_(); }, Qt::QueuedConnection);
}

// A loop, and not one job resuming the next: without optimisation that would fill the stack.
void Job_run::resume_() {
    const auto alive = shared_from_this(); // the job may delete its owner
    while (next_ && !over_)
        std::exchange(next_, nullptr).resume();
    if (ended_ && !std::exchange(over_, true))
        deliver_();
}

Job<> pause_for(std::chrono::milliseconds time) {
    QTimer timer;
    timer.setTimerType(Qt::PreciseTimer);
    timer.setSingleShot(true);
    timer.start(time);
    co_await signal_of(&timer, &QTimer::timeout);
}

} // namespace VorlRuntimeQt
