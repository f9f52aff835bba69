#pragma once

#include "runtime_qt/core/recovery_folder.h"
#include "runtime_qt/gdb/sync/replica.h"
#include "runtime_qt/network/credentials/identity_manager_impl.h"
#include "runtime_qt/network/jobs/service_task.h"

namespace VorlRuntimeQt {

class Sync_process_recovery_info;

// What one job at the service has come to. A sync may take several.
struct Exchanged_edits {
    // Of the sync up to here.
    Sync_result result = {};
    // Another job would take edits along that this one has left out or left pending.
    bool isUnfinished = false;
    // False if what was uploaded has been undone here since.
    bool isAcknowledged = true;
    // The next job must only download: this one's answer could not be applied.
    bool mustDownload = false;
    // Nothing has been applied yet: the answer does not tell enough without what is new at the
    // service since the last download.
    bool needsNews = false;

    // No later job would tell of rows of the service that could not be stored here.
    bool isLast() const { return !result.unstoredRows.isEmpty(); }
};

// This task makes local geodatabases from a feature service, and keeps them in step with it.
//
// A generate or a sync ends in one completion, one error, or the status "Cancelled". It stays
// recorded on disk while its job on the service may still be of use: when it is cancelled, when the
// task or the process ends meanwhile, and after an error that may pass. Asked for again, it takes
// up that job. Two that concern the same file take turns, whichever process runs them.
//
// When the user of the credentials signs out, both fail, and edits that were on their way stay
// pending.
class GeodatabaseSyncTask : public Service_task {
    Q_OBJECT

public:
    explicit GeodatabaseSyncTask(QObject* parent = nullptr)
        : GeodatabaseSyncTask({}, nullptr, parent) {}
    explicit GeodatabaseSyncTask(const QString& url, QObject* parent = nullptr)
        : GeodatabaseSyncTask(url, nullptr, parent) {}
    GeodatabaseSyncTask(const QString& url, UserCredentials* credentials,
                        QObject* parent = nullptr);

    // Where jobs are recorded. While it is empty, a job sets it to the folder of its geodatabase.
    QString recoveryDir() const { return recoveryDir_; }
    void setRecoveryDir(const QString& folder) { recoveryDir_ = folder; }

    // A file at `path` stays until the new one has wholly arrived and opens. One with edits that
    // have not been uploaded becomes the new one, but keeps them and its fields. It refuses to if
    // that has other layers, another area or a field of another type, or comes from another
    // service. Without `useCachedJob` a recorded job is dropped. The service is told to forget the
    // replica that was there.
    void generateGeodatabase(const GenerateGeodatabaseParameters& parameters, const QString& path,
                             bool useCachedJob = true);

    // Edits stay pending until the service has completed the job that carried them, and those that
    // it refuses for longer: until it takes them, or they are undone. Those made during a sync go
    // with the next one. A job that is taken up is followed by a new one for what has changed
    // since, unless there are errors to report that the new one would not meet again.
    void syncGeodatabase(const SyncGeodatabaseParameters& parameters, Geodatabase* geodatabase);

    // The first makes the copy of a replica a replica of its own, the second has the service forget
    // one. Both wait in a local event loop, and end with the status "Completed" or "Failed".
    void registerGeodatabase(Geodatabase* geodatabase);
    void unregisterGeodatabase(Geodatabase* geodatabase);

    // The service is not told, and goes on with the job. The first needs the job's id; the second
    // also stops what has none yet, such as an upload.
    void cancelJob(const GeodatabaseSyncStatusInfo& status);
    void cancelAllJobs();

    // For tests, which cannot wait five seconds for each poll, nor three until others' edits are to
    // be asked for again.
    void setPollingInterval(std::chrono::milliseconds interval) { pollingInterval_ = interval; }
    void setLongestIgnorance(std::chrono::milliseconds time) { longestIgnorance_ = time; }

signals:
    void geodatabaseStatus(const VorlRuntimeQt::GeodatabaseSyncStatusInfo& status);
    void generateGeodatabaseComplete(const QString& geodatabasePath);
    // The edits that the service has refused, now or before, and the rows of its own that could not
    // be stored. Null if there was nothing to have errors. The receiver owns them.
    void syncGeodatabaseComplete(VorlRuntimeQt::GeodatabaseFeatureTableEditErrors* editResults);

    // For every failure, before the operation's own signal. The runtime's reasons are only a text.
    void geodatabaseError(const VorlRuntimeQt::ServiceError& error, const QString& errorString);
    void generateGeodatabaseError(const VorlRuntimeQt::ServiceError& error);
    void syncGeodatabaseError(const VorlRuntimeQt::ServiceError& error);

private:
    using Status = GeodatabaseSyncStatusInfo;
    using Error_signal = void (GeodatabaseSyncTask::*)(const ServiceError&);

    using Clock = std::chrono::steady_clock;

    // A run is one generate or sync, for as long as it can be cancelled.
    struct Run {
        Job_handle job;
        Status status; // the latest
        bool isCancelled = false;
        bool isOfFormerUser = false;
        Clock::time_point askedForEdits; // when the service last was, for those of others
        Status othersState;              // with the latest edits of others that were fetched
        bool exchangesEdits = false;     // in both directions
        bool isPatient = false;          // with a silent service
        int renewedUploads = 0;
    };
    using Run_ptr = std::shared_ptr<Run>;

    // Empty if it can be.
    static QString whyNotSynced_(const Geodatabase& geodatabase);

    // What a request without the upload tells of one that the service refuses. `none` means that
    // the service takes other requests, and `unknown` that it does not.
    enum class Trace_result { unknown, none, found };

    // The errors of a sync exist only in the service's delta. So its record stays until they have
    // been handed over, and a sync that is stopped at the last moment finds them again.
    struct Sync_outcome {
        Sync_result result;
        std::function<void()> removeRecord;
    };

    template <class T, class Complete>
    void start_(const Run_ptr& run, Job<T> job, Complete complete, Error_signal failed);
    void fail_(const ServiceError& error, Error_signal failed);
    void leave_(const Shared_credentials& signedOut);
    void endBlockingCall_(Job<Status> job, Error_signal failed);

    // Gives the first status of the job, with its id and its URL.
    static Job<Status> submit_(Service_request operation);
    static Status statusOfNewJob_(const QVariantMap& reply);
    static Status statusOfJobAt_(const QString& statusUrl);
    Job<> report_(Run_ptr run, Status status);
    Job<Status> waitForCompletion_(Run_ptr run, Service_request service, Status job,
                                   bool isTakenUp);

    Job<QString> generate_(Run_ptr run, Service_request service,
                           GenerateGeodatabaseParameters parameters, QString path,
                           Recovery_folder recovery, bool useCachedJob);
    // Of generates and syncs that have ended midway, and that nobody can take up any more since
    // another geodatabase lies at the path. The turn is the claim on that, or null to take it if
    // nobody has it.
    static void removeUnusedRecords_(QString root, QString path, File_claim turn);
    // These take the service as a message, since an upload is one of their own making.
    Job<Sync_outcome> syncThroughSilence_(Run_ptr run, Connect_message service,
                                          SyncGeodatabaseParameters parameters, Replica replica);
    Job<Sync_outcome> sync_(Run_ptr run, Connect_message service,
                            SyncGeodatabaseParameters parameters, Replica replica);
    // Adds to the result of the sync's earlier jobs.
    Job<Exchanged_edits> exchangeEdits_(Run_ptr run, Connect_message address, Replica replica,
                                        Sync_process_recovery_info& record, Sync_result result);
    // Returns whether there are any, which then lie at the path.
    Job<bool> fetchOthersEdits_(Run_ptr run, Connect_message address,
                                SyncGeodatabaseParameters request, QString path);
    Job<bool> areRowsLeftAlone_(Connect_message address, Replica replica, int mostTimes,
                                bool ifUnknown = false);
    static Job<> renewDomains_(Connect_message address, Replica replica,
                               SyncGeodatabaseParameters parameters);
    Job<bool> wouldReplaceOthersEdits_(Run_ptr run, Connect_message address, Replica replica,
                                       Sync_process_recovery_info& record);
    Job<bool> mustGiveWay_(Run_ptr run, Replica replica, Sync_process_recovery_info& record,
                           QString othersEdits);
    Job<bool> keepOthersEdits_(Run_ptr run, Connect_message address, Replica replica,
                               Sync_process_recovery_info& record);
    Job<> restoreOthersEdits_(Run_ptr run, Connect_message service, Replica replica,
                              Sync_process_recovery_info& record);
    Job<Trace_result> traceUpload_(Run_ptr run, Connect_message address, Replica replica,
                                   Sync_process_recovery_info& record);
    Job<> uploadEdits_(Run_ptr run, Connect_message service, Replica replica,
                       Sync_process_recovery_info& record);
    static Job<Status> register_(Service_request service, Replica replica);
    static Job<Status> unregister_(Service_request service, QString replicaId);
    // For a copy that nobody has any more. Nothing waits for it, and a failure is only logged.
    void forgetCopy_(const Service_request& service, const QString& replicaId);

    QString recoveryDir_;
    std::chrono::milliseconds pollingInterval_{5000};
    // If others' edits were asked for longer ago than this when the service is to apply an upload,
    // they are asked for again before. That takes about as long itself.
    std::chrono::milliseconds longestIgnorance_{3000};
    std::vector<Run_ptr> runs_;
    Job_runner jobs_{this};
};

template <class T, class Complete>
void GeodatabaseSyncTask::start_(const Run_ptr& run, Job<T> job, Complete complete,
                                 Error_signal failed) {
    const auto end = [this, run](const auto& tell) {
        std::erase(runs_, run);
        if (!run->isCancelled)
            return tell();
        run->status.setStatus(GeodatabaseStatusCancelled);
        emit geodatabaseStatus(run->status);
    };
    runs_.push_back(run);
    run->job = jobs_.start(
        std::move(job), [=](const T& result) { end([&] { complete(result); }); },
        [=, this](const ServiceError& error) {
            end([&] {
                fail_(run->isOfFormerUser ? Identity_manager_impl::error_of_ended_request() : error,
                      failed);
            });
        });
}

} // namespace VorlRuntimeQt
