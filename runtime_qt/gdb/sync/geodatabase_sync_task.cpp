// What the operations of a GeodatabaseSyncTask share, and how it registers and unregisters.

#include "runtime_qt/gdb/sync/geodatabase_sync_task.h"

#include "runtime_qt/network/jobs/server_job.h"

#include <QPointer>
#include <QUrlQuery>

namespace VorlRuntimeQt {

// Turns requests to the service into jobs, follows each job by polling its status URL, and reports
// its end through signals. The reply to a submission gives the first status, and
// waitForCompletion_ polls from there, keeping the latest status in the Run. The list of runs is
// shared with start_, which removes a run before it reports how that ended. So the cancelling
// methods only set a flag and cancel the job. Registering and unregistering have no Run, and wait
// in endBlockingCall_ instead.
GeodatabaseSyncTask::GeodatabaseSyncTask(const QString& url, UserCredentials* credentials,
                                         QObject* parent)
    : Service_task(url, credentials, parent) {
    // Queued connections can carry these types as signal arguments only once they are registered.
    qRegisterMetaType<GeodatabaseSyncStatusInfo>();
    qRegisterMetaType<ServiceError>();
    connect(Identity_manager_impl::instance_impl(), &Identity_manager_impl::sign_in_ended, this,
            &GeodatabaseSyncTask::leave_);
}

void GeodatabaseSyncTask::leave_(const Shared_credentials& signedOut) {
    if (signedOut != Shared_credentials(credentials()))
        return;
    for (const Run_ptr& run : runs_) {
        // Set before the job is cancelled, since start_ reads it to replace the error by that of
        // an ended request. The run does not count as cancelled, and so ends with a failure.
        run->isOfFormerUser = true;
        run->job.cancel();
    }
}

void GeodatabaseSyncTask::cancelJob(const GeodatabaseSyncStatusInfo& status) {
    for (const Run_ptr& run : runs_) {
        // The exchange comes last, so that only a run with this id is marked, and a second call
        // does nothing. A run without an id yet never matches.
        if (!status.jobId().isEmpty() && run->status.jobId() == status.jobId() &&
            !std::exchange(run->isCancelled, true))
            run->job.cancel();
    }
}

void GeodatabaseSyncTask::cancelAllJobs() {
    for (const Run_ptr& run : runs_) {
        if (!std::exchange(run->isCancelled, true))
            run->job.cancel();
    }
}

void GeodatabaseSyncTask::fail_(const ServiceError& error, Error_signal failed) {
    // A receiver of the first signal may delete the task, and then the second must not be emitted.
    const QPointer<QObject> alive(this);
    // With code -1, "A non-empty filename must be specified." and no details, geodatabaseError
    // gets an empty error and the text. With details, it gets the whole error. The operation's own
    // signal gets the whole error either way.
    const bool isOnlyText = error.code() == -1 && error.details().isEmpty();
    emit geodatabaseError(isOnlyText ? ServiceError() : error, error.message());
    if (alive && failed)
        emit(this->*failed)(error);
}

// The URL is kept on disk and shown to the app, and requests bring the present token anyway.
GeodatabaseSyncStatusInfo GeodatabaseSyncTask::statusOfJobAt_(const QString& statusUrl) {
    QUrl url(statusUrl);
    QUrlQuery items(url);
    items.removeAllQueryItems("token");
    url.setQuery(items);
    Status status;
    status.setUpdateUrl(url.toString(QUrl::FullyEncoded));
    // The path "/jobs/j12/" gives "j12": the empty section after the last slash is skipped.
    status.setJobId(url.path().section('/', -1, -1, QString::SectionSkipEmpty));
    return status;
}

Job<GeodatabaseSyncStatusInfo> GeodatabaseSyncTask::submit_(Service_request operation) {
    const QVariantMap reply = co_await request_json(operation);
    co_return statusOfNewJob_(reply);
}

GeodatabaseSyncStatusInfo GeodatabaseSyncTask::statusOfNewJob_(const QVariantMap& reply) {
    // A missing key reads as an empty string too, so a reply without the URL ends here rather than
    // in polls of no address.
    if (reply["statusUrl"].toString().isEmpty())
        throw Job_failure("The service has not started a job.");
    return statusOfJobAt_(reply["statusUrl"].toString());
}

Job<> GeodatabaseSyncTask::report_(Run_ptr run, Status status) {
    // Stored before the signal, so that a receiver can pass this status to cancelJob and its id is
    // found.
    run->status = status;
    emit geodatabaseStatus(status);
    co_await pause_for({}); // a receiver may have deleted the task, or cancelled the job
}

Job<GeodatabaseSyncStatusInfo> GeodatabaseSyncTask::waitForCompletion_(Run_ptr run,
                                                                       Service_request service,
                                                                       Status job, bool isTakenUp) {
    // Lets cancelJob find the run while the first poll is still under way.
    run->status = job;
    Service_request poll = service.at(job.updateUrl());
    // Whoever asks while offline should learn that at once.
    poll.retries(isTakenUp ? 0 : job_status_retries, pollingInterval_);
    for (bool isFirst = true;; isFirst = false) {
        Status status;
        status.fromVariantMap(co_await request_json(poll));
        // A poll's reply may lack the id or the URL. Both are filled in from the submission, as
        // cancelJob ignores an empty id.
        if (status.jobId().isEmpty())
            status.setJobId(job.jobId());
        if (status.updateUrl().isEmpty())
            status.setUpdateUrl(job.updateUrl());
        // The last status is left to the caller, unless it is also the first. Pending, executing,
        // completed gives two signals and returns the third. A job that had ended before the first
        // poll is still reported once.
        if (isFirst || !status.hasEnded())
            co_await report_(run, status);
        // Ended does not mean completed: the caller has to check which it is.
        if (status.hasEnded())
            co_return status;
        // The service has answered once, so from now on a job that was taken up gets the same
        // retries as a new one.
        poll.retries(job_status_retries, pollingInterval_);
        co_await pause_for(pollingInterval_);
    }
}

void GeodatabaseSyncTask::endBlockingCall_(Job<Status> job, Error_signal failed) {
    jobs_.wait(std::move(job), &GeodatabaseSyncTask::geodatabaseStatus,
               [=, this](const ServiceError& error) {
                   // fail_ has a guard of its own, but does not tell whether the task outlived its
                   // signals.
                   const QPointer<QObject> alive(this);
                   fail_(error, failed);
                   Status status;
                   status.setStatus(GeodatabaseStatusFailed);
                   if (alive)
                       emit geodatabaseStatus(status);
               });
}

QString GeodatabaseSyncTask::whyNotSynced_(const Geodatabase& geodatabase) {
    return !geodatabase.isValid()         ? "The Geodatabase is not open."
           : !geodatabase.isSyncEnabled() ? "Sync is not enabled on this Geodatabase."
                                          : "";
}

void GeodatabaseSyncTask::registerGeodatabase(Geodatabase* geodatabase) {
    // Comes first, because whyNotSynced_ takes a reference.
    if (!geodatabase)
        return emit geodatabaseError({}, "Sync is not enabled on this Geodatabase.");
    if (const QString reason = whyNotSynced_(*geodatabase); !reason.isEmpty())
        return emit geodatabaseError({}, reason);
    endBlockingCall_(register_(request(), Replica(*geodatabase)),
                     &GeodatabaseSyncTask::generateGeodatabaseError);
}

void GeodatabaseSyncTask::unregisterGeodatabase(Geodatabase* geodatabase) {
    if (!geodatabase)
        return emit geodatabaseError({}, "The specified Geodatabase is null.");
    if (const QString reason = whyNotSynced_(*geodatabase); !reason.isEmpty())
        return emit geodatabaseError({}, reason);
    // The id is all that the service needs, so unregister_ also works for a replica whose file is
    // gone, as in forgetCopy_.
    const QString id = Replica(*geodatabase).sync_geodatabase_parameters().replicaId();
    endBlockingCall_(unregister_(request(), id), nullptr);
}

Job<GeodatabaseSyncStatusInfo> GeodatabaseSyncTask::register_(Service_request service,
                                                              Replica replica) {
    // It cannot wait for its turn: the caller may be a receiver of that very sync's signals.
    const File_claim turn = try_to_claim(replica.path());
    if (!turn)
        throw Job_failure("The geodatabase is being synced.");
    replica.keep(turn);

    GenerateGeodatabaseParameters parameters = replica.register_parameters();
    parameters.set_data_format("json");
    Service_request submission = service.below("/createReplica");
    submission.add(parameters.generateRequestParams()).post_with_query();
    const QVariantMap reply = co_await start_job(submission);

    Status status;
    status.setResponseType(Status::responseTypeFromString(reply["responseType"].toString()));
    status.setUpdateUrl(reply["URL"].toString());
    Status registration;
    if (status.responseType() == GeodatabaseResponseTypeInfo) {
        const QByteArray text = co_await request_bytes(service.at(status.updateUrl()));
        QVariantMap json;
        if (JSON_helper::load_JSON_utf8(json, text))
            registration.fromVariantMap(json);
    }
    // Catches three cases at once: a reply of another type, a text that is no JSON, and one
    // without an id. The local file is still unchanged then.
    if (registration.replicaId().isEmpty())
        throw Job_failure("The service has not registered the geodatabase.");
    // Only now does the copy take on the identity that the service gave it.
    co_await on_pool(&Replica::set_sync_geodatabase_parameters, replica, registration,
                     SyncGeodatabaseParameters());
    status.setStatus(GeodatabaseStatusCompleted);
    co_return status;
}

Job<GeodatabaseSyncStatusInfo> GeodatabaseSyncTask::unregister_(Service_request service,
                                                                QString replicaId) {
    Service_request removal = service.below("/unRegisterReplica");
    removal.add("replicaID", replicaId).post_with_query().may_be_repeated();
    Status status;
    status.fromVariantMap(co_await request_json(removal));
    // An answer alone is no success; it has to say that the removal is completed.
    if (status.status() != GeodatabaseStatusCompleted)
        throw Job_failure("The service has not unregistered the geodatabase.");
    co_return status;
}

void GeodatabaseSyncTask::forgetCopy_(const Service_request& service, const QString& replicaId) {
    // It is no run, so cancelAllJobs does not reach it and no signal tells of it. The id is
    // captured by value, since this method returns before the answer comes.
    jobs_.start(
        unregister_(service, replicaId), [](const Status&) {},
        [replicaId](const ServiceError& error) {
            qInfo("The replica %s is out of use, and its service has not unregistered it: %s",
                  qUtf8Printable(replicaId), qUtf8Printable(error.message()));
        });
}

} // namespace VorlRuntimeQt
