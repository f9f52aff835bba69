#pragma once

// An example:
//
//     struct Counter {
//         static Job<int> count(QByteArray bytes) {
//             co_await pause_for(std::chrono::seconds(1)); // holds no thread
//             co_return co_await on_pool([](QByteArray text) { return int(text.count('a')); },
//             bytes);
//         }
//     };

#include "runtime_qt/core/job_run.h"

#include <QTimer>

#include <chrono>
#include <optional>
#include <tuple>
#include <variant>

// Jobs and what they can wait for. `docs/developing.md` has examples; a Job_runner starts them.
namespace VorlRuntimeQt {

template <class T>
class Job;

namespace Job_detail {

template <class T>
using Stored = std::conditional_t<std::is_void_v<T>, std::monostate, T>;

// A value, or the exception in its place.
template <class T>
struct Outcome {
    std::optional<Stored<T>> value;
    std::exception_ptr exception;

    T take() {
        if (exception)
            std::rethrow_exception(exception);
        if constexpr (!std::is_void_v<T>)
            return std::move(*value);
    }
};

struct Promise_base {
    struct Return_to_caller : std::suspend_always {
        template <class Promise>
        void await_suspend(std::coroutine_handle<Promise> job) const noexcept {
            job.promise().run->continue_with(job.promise().caller);
        }
    };

    std::suspend_always initial_suspend() const noexcept { return {}; }
    Return_to_caller final_suspend() const noexcept { return {}; }

    Job_run* run = nullptr;
    std::coroutine_handle<> caller; // null for the outermost job
};

template <class T>
struct Promise : Promise_base, Outcome<T> {
    Job<T> get_return_object() { return Job<T>(*this); }
    void return_value(T result) { this->value.emplace(std::move(result)); }
    void unhandled_exception() { this->exception = std::current_exception(); }
};

template <>
struct Promise<void> : Promise_base, Outcome<void> {
    Job<void> get_return_object();
    void return_void() { value.emplace(); }
    void unhandled_exception() { exception = std::current_exception(); }
};

// Gives the run that the waiting job belongs to, without waiting.
struct This_run {
    bool await_ready() const { return false; }
    template <class Promise>
    bool await_suspend(std::coroutine_handle<Promise> job) {
        run = job.promise().run;
        return false;
    }
    Job_run& await_resume() const { return *run; }

    Job_run* run = nullptr;
};

// Waits until the run is woken or, if it is `cancellable`, cancelled.
class Sleep {
public:
    Sleep(Job_run& run, bool cancellable) : run_(run), cancellable_(cancellable) {}

    bool await_ready() const { return false; }
    void await_suspend(std::coroutine_handle<> job) const { run_.sleep(job, cancellable_); }
    void await_resume() const { run_.end_sleep(); }

private:
    Job_run& run_;
    bool cancellable_;
};

// A constant reference may be bound to a temporary, or be the closure of a lambda.
template <class Parameter>
constexpr bool outlives_call =
    !std::is_reference_v<Parameter> || std::is_base_of_v<QObject, std::remove_cvref_t<Parameter>> ||
    (std::is_lvalue_reference_v<Parameter> && !std::is_const_v<std::remove_reference_t<Parameter>>);

template <class T>
void hand_to_thread(T& result, QThread* thread) {
    if constexpr (requires { result->moveToThread(thread); }) {
        if (result && !result->parent())
            result->moveToThread(thread);
    }
}

template <class Work, class... Arguments>
auto call_work(Work work, const std::stop_token& stop, Arguments&... arguments) {
    if constexpr (std::is_invocable_v<Work, Arguments...>)
        return std::invoke(work, std::move(arguments)...);
    else
        return std::invoke(work, stop, std::move(arguments)...);
}

template <class Work, class... Arguments>
using Work_result = decltype(call_work(std::declval<Work>(), {}, std::declval<Arguments&>()...));

} // namespace Job_detail

// A job is work of several steps, written as one function that says `co_await` where it waits and
// `co_return` for its result. Nothing happens until a Job_runner starts it or another job awaits
// it.
//
// Its code runs on the thread that started it, so it needs no lock and may emit its owner's
// signals; it holds no thread while it waits. What takes long goes through `on_pool`. It fails by
// throwing. When the owner goes, the job ends where it waits: only the destructors of its variables
// run.
//
// g++ 12 destroys some temporaries twice that stand in one expression with `co_await`: structs
// initialised with braces, and lambdas with captures. Give those a name in a statement before.
template <class T = void>
class [[nodiscard]] Job {
    static_assert(!std::is_pointer_v<T>, "A result may be dropped: return a std::unique_ptr.");

public:
    using Promise = Job_detail::Promise<T>;

    explicit Job(Promise& promise) : promise_(&promise) {}
    Job(Job&& other) noexcept : promise_(std::exchange(other.promise_, nullptr)) {}
    ~Job() {
        if (promise_)
            handle_().destroy();
    }

    bool await_ready() const { return false; }
    template <class Caller>
    void await_suspend(std::coroutine_handle<Caller> caller) {
        promise_->caller = caller;
        begin_in(*caller.promise().run);
    }
    T await_resume() { return promise_->take(); }

    void begin_in(Job_run& run) {
        promise_->run = &run;
        run.continue_with(handle_());
    }

private:
    auto handle_() const { return std::coroutine_handle<Promise>::from_promise(*promise_); }

    Promise* promise_;
};

inline Job<void> Job_detail::Promise<void>::get_return_object() {
    return Job<void>(*this);
}

} // namespace VorlRuntimeQt

template <class T, class... Parameters>
struct std::coroutine_traits<VorlRuntimeQt::Job<T>, Parameters...> {
    static_assert((VorlRuntimeQt::Job_detail::outlives_call<Parameters> && ...),
                  "A job outlives its call: it takes copies, and is no lambda.");
    using promise_type = VorlRuntimeQt::Job_detail::Promise<T>;
};

namespace VorlRuntimeQt {

// Waits so long at least, by the steady clock.
Job<> pause_for(std::chrono::milliseconds time);

// Waits for the next emission of a signal. Fails if the sender, of the job's thread, goes first.
template <class Sender, class Signal>
Job<> signal_of(Sender* sender, Signal signal) {
    Job_run& run = co_await Job_detail::This_run();
    bool emitted = false;
    const QObject receiver;
    QObject::connect(sender, signal, &receiver, [&] {
        emitted = true;
        run.wake();
    });
    QObject::connect(sender, &QObject::destroyed, &receiver, [&] { run.wake(); });
    co_await Job_detail::Sleep(run, true);
    if (!emitted)
        throw Job_failure("What the operation waited for was deleted.");
}

// Calls `work(arguments...)` on the pool for databases, solves and other long work, and gives its
// result or throws its exception. A QObject in a smart pointer arrives moved to the job's thread.
//
// The work may outlive the job, so it captures nothing and gets copies. It is never interrupted: if
// its first parameter is a std::stop_token, that tells of a cancellation or of the owner's end. A
// cancelled job waits for it and gets its result; the cancellation is thrown at the next wait.
template <class Work, class... Arguments>
Job<Job_detail::Work_result<Work, Arguments...>> on_pool(Work work, Arguments... arguments) {
    static_assert(!std::is_class_v<Work> || std::is_empty_v<Work>,
                  "Work on the pool captures nothing: pass copies as arguments.");
    using Result = Job_detail::Work_result<Work, Arguments...>;

    Job_run& run = co_await Job_detail::This_run();
    const auto outcome = std::make_shared<Job_detail::Outcome<Result>>();
    run.start_work(
        [outcome, work,
         given = std::make_shared<std::tuple<Arguments...>>(std::move(arguments)...)](
            const std::stop_token& stop) {
            const auto call = [&](auto&... values) {
                return Job_detail::call_work(work, stop, values...);
            };
            try {
                if constexpr (std::is_void_v<Result>)
                    std::apply(call, *given);
                else
                    outcome->value.emplace(std::apply(call, *given));
            } catch (...) {
                outcome->exception = std::current_exception();
            }
        },
        [outcome](QThread* thread) {
            if (outcome->value)
                Job_detail::hand_to_thread(*outcome->value, thread);
        });
    co_await Job_detail::Sleep(run, false);
    co_return outcome->take();
}

} // namespace VorlRuntimeQt
