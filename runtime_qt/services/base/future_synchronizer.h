#pragma once

#include <QFuture>

#include <functional>
#include <mutex>
#include <utility>
#include <vector>

namespace VorlRuntimeQt {

// The jobs that an object has started on a thread pool. `addFuture` is for any thread.
//
// A job that works on its owner's state is waited for when the synchronizer is destroyed, so the
// synchronizer is the owner's last member. A job that waits for a server, or for the owner's
// thread, must not hold that thread up: it keeps its state to itself and comes with a way to abort
// it.
template <class T>
class FutureSynchronizer {
public:
    FutureSynchronizer() = default;
    FutureSynchronizer(const FutureSynchronizer&) = delete;
    FutureSynchronizer& operator=(const FutureSynchronizer&) = delete;

    ~FutureSynchronizer() {
        for (Job& job : jobs_) {
            if (job.abort && !job.future.isFinished())
                job.abort();
        }
        for (Job& job : jobs_) {
            if (!job.abort)
                job.future.waitForFinished();
        }
    }

    // A job with `abort` is not waited for on destruction: that is called, and the job left to end
    // by itself. Forgets the jobs that are over.
    void addFuture(const QFuture<T>& future, std::function<void()> abort = {}) {
        const std::lock_guard lock(futures_mutex_);
        // A cancelled job may still be running.
        std::erase_if(jobs_, [](const Job& job) { return job.future.isFinished(); });
        jobs_.push_back({future, std::move(abort)});
    }

    QList<QFuture<T>> futures() const {
        const std::lock_guard lock(futures_mutex_);
        QList<QFuture<T>> listed;
        for (const Job& job : jobs_)
            listed.append(job.future);
        return listed;
    }

    // For all jobs, of either kind.
    void waitForFinished() {
        for (QFuture<T>& future : futures())
            future.waitForFinished();
    }

private:
    struct Job {
        QFuture<T> future;
        std::function<void()> abort;
    };

    mutable std::mutex futures_mutex_;
    std::vector<Job> jobs_;
};

} // namespace VorlRuntimeQt
