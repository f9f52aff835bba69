#pragma once

#include "runtime_qt/core/failure_texts.h"
#include "runtime_qt/core/job.h"

#include <vector>

namespace VorlRuntimeQt {

// A handle names a started job, and does not keep it. An empty one names none.
class Job_handle {
public:
    Job_handle() = default;
    explicit Job_handle(const std::shared_ptr<Job_run>& run) : run_(run) {}

    bool is_running() const;
    // See Job_cancelled. The job still ends in one result or error, later.
    void cancel() const;

private:
    friend class Job_runner;

    std::weak_ptr<Job_run> run_;
};

// A runner starts the jobs of one object, and delivers for each exactly one result or ServiceError,
// from the event loop. It is for that object's thread.
//
// Make it the owner's last member. Its destruction ends all jobs at once, delivers nothing more and
// waits for nothing.
class Job_runner {
    // What a receiver gets: a std::unique_ptr is released to it.
    template <class T>
    struct Handed_of : std::type_identity<Job_detail::Stored<T>> {};
    template <class T>
    struct Handed_of<std::unique_ptr<T>> : std::type_identity<T*> {};
    template <class T>
    using Handed = typename Handed_of<T>::type;

public:
    explicit Job_runner(QObject* owner) : owner_(owner) {}
    ~Job_runner();
    Q_DISABLE_COPY_MOVE(Job_runner)

    // `complete` and `fail` are signals or other members of the owner, or functions. They may
    // delete the owner. A `fail` that takes a Job_failure also learns the cause.
    template <class T, class Complete, class Fail>
    Job_handle start(Job<T> job, Complete complete, Fail fail) {
        return Job_handle(start_(std::move(job), complete, fail, {}));
    }

    // The blocking form: the same in a local event loop. Also returns the result; nothing after an
    // error, or when the owner was deleted meanwhile, so touch no member afterwards.
    template <class T, class Complete, class Fail>
    std::optional<Handed<T>> wait(Job<T> job, Complete complete, Fail fail) {
        const auto result = std::make_shared<std::optional<Handed<T>>>();
        wait_until_over_(start_(std::move(job), complete, fail, result));
        return std::move(*result);
    }

    void cancel_all();
    // Ends a job at once, and delivers nothing for it: another has taken its place.
    void drop(const Job_handle& job);
    void drop_all();

private:
    template <class T, class Complete, class Fail>
    std::shared_ptr<Job_run> start_(Job<T> job, Complete complete, Fail fail,
                                    std::shared_ptr<std::optional<Handed<T>>> result) {
        if (!result)
            result = std::make_shared<std::optional<Handed<T>>>();
        const auto run = std::make_shared<Job_run>();
        job.begin_in(*run);
        runs_.push_back(run);
        run->start([this, complete, fail, result, run = run.get(),
                    held = std::make_shared<Job<T>>(std::move(job))]() mutable {
            forget_(run);
            std::optional<Job_failure> failure;
            try {
                result->emplace(take_(*held));
            } catch (...) {
                failure = failure_of_current_exception();
            }
            held.reset(); // with the job's arguments
            if (failure) {
                if constexpr (std::is_invocable_v<Fail&, const Job_failure&>)
                    call_(fail, *failure);
                else
                    call_(fail, failure->error());
            } else if constexpr (std::is_void_v<T>) {
                call_(complete);
            } else {
                call_(complete, **result);
            }
        });
        return run;
    }

    template <class T>
    static Handed<T> take_(Job<T>& job) {
        if constexpr (std::is_void_v<T>)
            return job.await_resume(), std::monostate();
        else if constexpr (std::is_pointer_v<Handed<T>>)
            return job.await_resume().release();
        else
            return job.await_resume();
    }

    template <class Function, class... Arguments>
    void call_(Function& function, const Arguments&... arguments) {
        function(arguments...);
    }
    template <class Owner, class Member, class... Arguments>
    void call_(Member Owner::*& member, const Arguments&... arguments) {
        (static_cast<Owner*>(owner_)->*member)(arguments...);
    }

    void forget_(const Job_run* run);
    static void wait_until_over_(std::shared_ptr<Job_run> run);

    QObject* const owner_;
    std::vector<std::shared_ptr<Job_run>> runs_;
};

} // namespace VorlRuntimeQt
