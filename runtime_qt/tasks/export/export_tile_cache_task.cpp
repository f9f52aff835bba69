/*
 * Submits jobs to a tiled map service, polls them until they end, and turns the result into a
 * signal. An export first looks for a record in its recovery folder: if URL, parameters and owner
 * match, it goes on with that job, otherwise it submits a new one and records it. After the polls
 * it reads the address of the output listing and hands it to Tile_cache_download. The staged files
 * and the record go once the outcome is final, and stay after an error that may pass. Estimates
 * share the submission and the polls, but are not recorded.
 */
#include "runtime_qt/tasks/export/export_tile_cache_task.h"

#include "runtime_qt/geoprocessing/gp_values.h"
#include "runtime_qt/network/jobs/job_owner.h"
#include "runtime_qt/network/jobs/server_job.h"
#include "runtime_qt/tasks/export/tile_cache_download.h"

#include <QFileInfo>

namespace VorlRuntimeQt {
namespace {

constexpr char export_operation[] = "/exportTiles";
constexpr char estimate_operation[] = "/estimateExportTilesSize";

// Later processes look these names up: with another name, an export that was interrupted earlier
// would not be found and would be submitted again.
constexpr char s_export_request_recovery_info_dir[] = "ExportTileCacheRequest";
constexpr char s_tile_cache_status_recovery_filename[] = "ExportTileCacheStatus";
constexpr char s_request_parameters_recovery_filename[] = "RequestParameters";
constexpr char s_tile_cache_path_recovery_filename[] = "TileCachePath";

// The runtime's own errors say in their details what went wrong.
QStringList texts_of(const ServiceError& error) {
    QStringList texts{error.message()};
    if (error.code() == -1 || error.message().isEmpty())
        texts.append(error.details());
    // An error of code 500 without any text leaves the list empty here and becomes "Error 500", so
    // receivers get at least one text.
    texts.removeAll({});
    texts.removeDuplicates();
    return texts.isEmpty() ? QStringList{QString("Error %1").arg(error.code())} : texts;
}

QStringList reasons_of(const GPJobResource& job) {
    QStringList reasons;
    for (const GPMessage& message : job.messages()) {
        if (message.type() == "vorlJobMessageTypeError")
            reasons.append(message.description());
    }
    if (reasons.isEmpty())
        reasons.append("The export job has ended: " + job.statusToString(job.jobStatus()));
    return reasons;
}

// Empty without a record, and for that of another export whose hash is the same.
QString recorded_job_id(const Recovery_folder& recovery, const QString& url,
                        const ExportTileCacheParameters& parameters) {
    ExportTileCacheStatus status;
    status.fromJson(recovery.read(s_tile_cache_status_recovery_filename));
    const bool is_same =
        status.url() == url &&
        recovery.read(s_request_parameters_recovery_filename) == parameters.toJson();
    return is_same ? status.jobId() : QString();
}

void record_job(const Recovery_folder& recovery, const ExportTileCacheStatus& status,
                const ExportTileCacheParameters& parameters, const QString& path) {
    // The status goes before the parameters: a record without parameters does not match in
    // recorded_job_id, so a job is taken up only if both were written.
    if (recovery.write(s_tile_cache_status_recovery_filename, status.toJson()) &&
        recovery.write(s_request_parameters_recovery_filename, parameters.toJson()))
        recovery.write(s_tile_cache_path_recovery_filename, path);
}

// Empty unless the job's result is a GPString.
Job<QString> fetch_job_result(Service_request job) {
    const QVariantMap json = co_await request_json(job.below("/results/out_service_url"));
    const std::unique_ptr<GPParameter> result(GPParameter::createFromVariantMap(json));
    // The cast gives null for a null parameter and for one of another type, so both come out
    // empty. The export then reports an invalid URL, and the estimate finds no number.
    const auto* const text = qobject_cast<const GPString*>(result.get());
    co_return text ? text->value() : QString();
}

GPJobResource read_polled_job(const QVariantMap& json, const QString& job_id) {
    GPJobResource job;
    job.fromVariantMap(json);
    if (job.jobId().isEmpty())
        job.setJobId(job_id);
    return job;
}

// A cache that was replaced can be large.
void discard_download(Tile_cache_download download) {
    download.discard();
}

} // namespace

ExportTileCacheTask::ExportTileCacheTask(const QString& url, UserCredentials* credentials,
                                         QObject* parent)
    : Service_task(url, credentials, parent) {
    for (const auto failed :
         {&ExportTileCacheTask::exportFailed, &ExportTileCacheTask::estimateFailed})
        connect(this, failed, this, &ExportTileCacheTask::exportTileCacheError);
}

void ExportTileCacheTask::exportTileCache(const ExportTileCacheParameters& parameters,
                                          const QString& path) {
    if (parameters.isEmpty())
        return emit exportFailed({"No parameters provided for exporting tile cache."});
    if (path.isEmpty())
        return emit exportFailed({"No path provided for exporting tile cache."});
    // The folder of the first path stays for later exports of this task: after /a/x.tpk, an export
    // to /b/y.tpk is recorded in /a as well.
    if (recoveryDir_.isEmpty())
        recoveryDir_ = QFileInfo(path).absolutePath();
    // The path is not part of the name. The same export to another place finds the same record and
    // takes up the job, but its download has staged files of its own there.
    const Recovery_folder recovery(recoveryDir_, s_export_request_recovery_info_dir,
                                   QString::number(parameters.hashValue() + qHash(url())));
    jobs_.start(
        export_(request(), parameters, path, recovery),
        [this](const Export_outcome& outcome) {
            if (outcome.path.isEmpty())
                emit exportFailed(outcome.errors);
            else
                emit exportTileCacheComplete(outcome.path);
        },
        [this](const ServiceError& error) { emit exportFailed(texts_of(error)); });
}

void ExportTileCacheTask::estimateTileCacheSize(const ExportTileCacheParameters& parameters) {
    jobs_.start(estimate_(request(), parameters),
                &ExportTileCacheTask::estimateTileCacheSizeComplete,
                [this](const ServiceError& error) { emit estimateFailed(texts_of(error)); });
}

// The arguments come by value because the coroutine outlives the call that starts it; references
// to the caller's objects could dangle after the first suspension.
Job<ExportTileCacheTask::Export_outcome>
ExportTileCacheTask::export_(Service_request service, ExportTileCacheParameters parameters,
                             QString path, Recovery_folder recovery) {
    const Shared_credentials user(credentials());
    QString jobId = recorded_job_id(recovery, url(), parameters);
    if (!jobId.isEmpty()) {
        const bool isOwn = co_await is_owner_of_recorded_job(recovery, service, user);
        if (!isOwn) {
            // Staging names follow from path, URL and job id, so a download built with the
            // recorded id finds the other user's files. They go before the record, which holds
            // that id.
            co_await on_pool(discard_download, Tile_cache_download(path, url(), jobId));
            recovery.remove();
            jobId.clear();
        }
    }
    const bool isTakenUp = !jobId.isEmpty();
    if (!isTakenUp) {
        jobId = co_await submit_(service, export_operation, parameters);
        const ExportTileCacheStatus status(url(), jobId);
        // Without a recorded owner a later export could not tell whose job it is, so then the job
        // is not recorded. The record comes before the signal, as a receiver may delete the task
        // there.
        if (record_job_owner(recovery, service, user))
            record_job(recovery, status, parameters, path);
        emit tileCacheJobStatus(status);
        co_await pause_for({}); // a receiver may have deleted the task
    }

    const Service_request poll = service.below(export_operation + ("/jobs/" + jobId));
    Tile_cache_download download(path, url(), jobId);
    Export_outcome outcome;
    try {
        const GPJobResource job = co_await waitFor_(poll, jobId, isTakenUp);
        if (job.jobStatus() != JobStatus::Succeeded)
            outcome.errors = reasons_of(job);
        else if (const QString listing = co_await fetch_job_result(poll); listing.isEmpty())
            outcome.errors = QStringList{"Invalid URL."};
        else
            outcome.path = co_await download.fetch(service, listing);
    } catch (const Job_failure& failure) {
        // Rethrowing skips the clean-up below: the record and the partial files stay, and the next
        // call goes on from them. Other failures become a final outcome.
        if (may_pass(failure))
            throw;
        outcome.errors = texts_of(failure.error());
    }
    // After a success this removes what fetch left in staging, such as the lock and the former
    // cache. The record goes last, since after a crash in between it still leads to these files.
    co_await on_pool(discard_download, download);
    recovery.remove();
    co_return outcome;
}

Job<qint64> ExportTileCacheTask::estimate_(Service_request service,
                                           ExportTileCacheParameters parameters) {
    if (parameters.isEmpty())
        throw Job_failure("No parameters provided for estimating tile cache size.");
    if (url().isEmpty())
        throw Job_failure("Unable to send request to estimate tile cache size.");
    const QString jobId = co_await submit_(service, estimate_operation, parameters);
    const Service_request poll = service.below(estimate_operation + ("/jobs/" + jobId));
    const GPJobResource job = co_await waitFor_(poll, jobId, false);
    if (job.jobStatus() == JobStatus::Succeeded) {
        const QString text = co_await fetch_job_result(poll);
        bool isNumber = false;
        // Zero is a valid size. Text such as "12 MB" or "-1" falls through to the error below.
        if (const qint64 size = text.toLongLong(&isNumber); isNumber && size >= 0)
            co_return size;
    }
    throw Job_failure("Unable to estimate tile cache size");
}

// Without an area or without levels a service would export all that it has.
Job<QString> ExportTileCacheTask::submit_(Service_request service, QString operation,
                                          ExportTileCacheParameters parameters) {
    QVariantMap items = parameters.generateRequestParams();
    if (!parameters.extent().isEmpty() && !items.contains("area_of_interest"))
        throw Job_failure("The extent must be an area with a known spatial reference.");

    const bool hasRange = items.contains("exportBy");
    if (hasRange && lods_.isEmpty()) {
        const QVariantMap description = co_await request_json(service);
        lods_ = Json_codec<TileInfo>::read(description["tileInfo"]).lods();
    }
    // With levels 0 to 3 on offer, the range 1 to 2 gives "1;2", and the range 8 to 9 gives
    // nothing, which must not be submitted.
    const QStringList levels = parameters.levelsAmong(lods_);
    if (hasRange && levels.isEmpty())
        throw Job_failure("The service has no level of detail in the range to export.");
    items["levels"] = levels.join(';');

    Service_request submission = service.below(operation + "/submitJob");
    submission.add(items).post_with_query();
    const QVariantMap reply = co_await start_job(submission);
    const QString jobId = reply["jobId"].toString();
    if (jobId.isEmpty())
        throw Job_failure("The service has not started a job.");
    co_return jobId;
}

// The first poll sends no signal, so a job that has ended by then is returned without one.
// Estimates come through here too, and their later polls emit tileCacheJobStatus as well.
Job<GPJobResource> ExportTileCacheTask::waitFor_(Service_request poll, QString jobId,
                                                 bool isTakenUp) {
    // Whoever asks while offline should learn that at once.
    poll.retries(isTakenUp ? 0 : job_status_retries, pollingInterval_);
    GPJobResource job = read_polled_job(co_await request_json(poll), jobId);
    poll.retries(job_status_retries, pollingInterval_);
    while (!job.hasEnded()) {
        co_await pause_for(pollingInterval_);
        job = read_polled_job(co_await request_json(poll), jobId);
        emit tileCacheJobStatus({job, url()});
        co_await pause_for({}); // a receiver may have deleted the task
    }
    co_return job;
}

} // namespace VorlRuntimeQt
