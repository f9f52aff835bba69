#pragma once

#include "runtime_qt/core/service_error.h"

#include <QObject>

#include <coroutine>
#include <exception>
#include <functional>
#include <memory>
#include <stop_token>
#include <utility>

namespace VorlRuntimeQt {

// A job throws this to end with a ServiceError, and so do the steps that it waits for.
class Job_failure : public std::exception {
public:
    enum class Cause {
        other,
        no_answer,       // the service was not reached or not understood; asking again may help
        outcome_unknown, // a request that changes something may or may not have been carried out
        no_room,         // the device could not store it; that may help once its disk has room
    };

    explicit Job_failure(const ServiceError& error, Cause cause = Cause::other)
        : error_(error), cause_(cause), what_(error.message().toUtf8()) {}
    explicit Job_failure(const QString& message) : Job_failure(ServiceError(-1, message, {})) {}

    const ServiceError& error() const { return error_; }
    Cause cause() const { return cause_; }
    const char* what() const noexcept override { return what_.constData(); }

private:
    ServiceError error_;
    Cause cause_;
    QByteArray what_;
};

// This is thrown, once, where a cancelled job waits or next would. It is no std::exception, so that
// only a job that asks for it catches it; uncaught, it is the error "Operation canceled".
struct Job_cancelled {};

// A run is the machinery behind one started job. Only job.h, Job_runner and new kinds of steps use
// it, all on the thread that made it.
class Job_run : public std::enable_shared_from_this<Job_run> {
public:
    Job_run() = default;
    ~Job_run();
    Q_DISABLE_COPY_MOVE(Job_run)

    // Goes on from the event loop. `deliver` holds the outermost job, and is called at its end.
    void start(std::function<void()> deliver);
    void cancel();
    // Runs no more of the job and delivers nothing.
    void abandon();
    // For a step that must not even begin in a cancelled job.
    void throw_if_cancelled();
    bool is_over() const { return over_; }

    // Names the job to run once the present one is suspended; null when the outermost has ended.
    void continue_with(std::coroutine_handle<> job);

    // One job sleeps at a time. It goes on from the event loop, never from within `wake`.
    void sleep(std::coroutine_handle<> job, bool cancellable);
    void wake();
    void end_sleep();

    // Has the pool call `work`, then `hand_over` with this run's thread if the run is still there,
    // and wakes the run. Throws Job_cancelled instead if that is due.
    void start_work(std::function<void(const std::stop_token&)> work,
                    std::function<void(QThread*)> hand_over);

    // The parent of what the steps of this run share; it outlives the job's variables.
    QObject& context() { return context_; }

private:
    struct Mailbox;

    void resume_soon_();
    void resume_();

    QObject context_;
    std::shared_ptr<Mailbox> mailbox_; // of the latest work on the pool
    std::function<void()> deliver_;
    std::coroutine_handle<> next_;
    std::coroutine_handle<> sleeper_;
    bool sleep_is_cancellable_ = false;
    bool cancel_is_due_ = false;
    bool interrupted_ = false;
    bool ended_ = false;
    bool over_ = false;
};

} // namespace VorlRuntimeQt
