// How a GeodatabaseSyncTask exchanges edits with the service.

#include "runtime_qt/core/failure_texts.h"
#include "runtime_qt/core/job_run.h"
#include "runtime_qt/gdb/sync/geodatabase_sync_task.h"
#include "runtime_qt/gdb/sync/sync_process_recovery_info.h"
#include "runtime_qt/gdb/tables/geodatabase_table_util.h"
#include "runtime_qt/network/jobs/server_job.h"
#include "runtime_qt/network/transport/urls.h"
#include "utility_qt/single_send.h"

#include <QCryptographicHash>
#include <QFileInfo>
#include <QMetaMethod>
#include <QMutex>
#include <QScopeGuard>
#include <QSet>
#include <QUuid>

namespace VorlRuntimeQt {
namespace {

// Each lets more edits go than the one before, such as the deletions that wait for others. What is
// left after so many goes with the next sync.
constexpr int mostJobsOfSync = 10;

// An upload whose answer was lost is named again until the service has answered it, or has refused
// it so often while it took other requests.
constexpr int mostRefusalsOfUpload = 3;

// An upload whose rows others have changed while it was sent is made anew so often in one sync.
// After that it is applied, and gives them back what is theirs, as others may never rest.
constexpr int mostRenewedUploads = 3;

// What others have changed while their edits were fetched is fetched as well, and so on. Each piece
// is shorter than the one before, unless others send more than the line takes.
constexpr int mostPiecesOfEdits = 5;

// So that a log tells why something has not arrived. It must not fail the sync.
void log_contents(const char* direction, Replica replica, QString delta) {
    logging_failure("Cannot read a delta of " + replica.path(), [&] {
        qInfo().noquote() << "Sync of" << replica.path() << direction << replica.contents_of(delta);
    });
}

// Once for each difference while the process runs: it lasts for many syncs.
void log_new_schema(const Replica& replica, const QString& delta) {
    static QMutex mutex;
    static QSet<QString> told;
    logging_failure("Cannot read the fields of " + replica.path(), [&] {
        const QString changes = replica.changed_fields_in(delta);
        const QMutexLocker lock(&mutex);
        if (const QString key = replica.path() + '\n' + changes; !told.contains(key)) {
            told.insert(key);
            log_changed_fields(replica.path(), changes);
        }
    });
}

void log_errors(const QString& geodatabase, const Replica::Edit_errors& errors) {
    for (const GeodatabaseEditError& error : errors)
        qInfo().noquote() << "Sync of" << geodatabase << "has not brought through, in layer"
                          << error.layerId() << error.toString();
}

QByteArray checksum_of(QString path) {
    QFile file(path);
    QCryptographicHash hash(QCryptographicHash::Md5);
    if (!file.open(QIODevice::ReadOnly) || !hash.addData(&file))
        throw Job_failure("Cannot read " + path);
    return hash.result();
}

// The record knows of the upload before the geodatabase does. Otherwise, if this is killed between
// the two, the next sync would have to take the upload for one that the service may have.
qint64 make_upload(Replica replica, Sync_process_recovery_info record) {
    return replica.create_client_delta(
        record.parameters(), record.unanswered_generation(), record.client_delta_path(),
        [&record](qint64 generation) { record.set_upload_generation(generation); });
}

// A failure costs only space.
void trim(Replica replica) {
    logging_failure("Cannot trim " + replica.path(), [&] { replica.trim(); });
}

// Even a sync that only uploads needs the delta, if there is one, to learn of refused edits.
bool needs_server_delta(const GeodatabaseSyncStatusInfo& end,
                        const Sync_process_recovery_info& record) {
    if (end.responseType() != GeodatabaseResponseTypeEdits)
        return false;
    return record.parameters().syncDirection() != SyncDirectionUpload ||
           (!record.upload_id().isEmpty() && !end.resultsUrl().isEmpty());
}

// The delta is applied after the upload is acknowledged, or its rows would be passed over as
// pending. That is right for those that the service has refused. Every step can be taken twice.
//
// `news` is a file with what is new at the service since the last download, or empty if there is
// nothing. While it has no value, this may only say that it needs one.
Exchanged_edits apply_sync_job_results(GeodatabaseSyncStatusInfo end, Replica replica,
                                       Sync_process_recovery_info record,
                                       std::optional<QString> news, Sync_result result) {
    const bool only_uploads = record.parameters().syncDirection() == SyncDirectionUpload;
    const bool has_delta = needs_server_delta(end, record);
    result.hasDelta |= has_delta;
    result.editsLeft.clear(); // each job tells anew of all
    Replica::Refusals refusals;
    bool has_corrections = false, has_restored = false;
    try {
        if (has_delta) {
            refusals = replica.read_refusals(record.server_delta_path());
            log_contents("receives", replica, record.server_delta_path());
            log_new_schema(replica, record.server_delta_path());
        }
        if (end.status() == GeodatabaseStatusCompletedWithErrors && refusals.empty())
            throw Job_failure("The service has not told what it refused.");
        if (!record.upload_id().isEmpty()) {
            if (has_delta && !only_uploads && !news &&
                replica.may_have_returned_features(record.server_delta_path(), refusals))
                return {.result = result, .needsNews = true};
            const QStringList earlier = record.others_delta_paths();
            if (has_delta || !earlier.isEmpty())
                has_restored = replica.restore_overtaken_edits(
                    earlier, has_delta ? record.server_delta_path() : QString());
            has_corrections = replica.has_corrections_of(refusals);
            const qint64 generation = record.upload_generation();
            if (has_delta && !only_uploads)
                replica.hold_returned_parts(record.server_delta_path(), news.value_or(""),
                                            refusals);
            if (!replica.acknowledge_upload(record.parameters(), refusals, generation))
                return {.result = result,
                        .isUnfinished = true, // edits were undone here
                        .isAcknowledged = false,
                        .mustDownload = !only_uploads};
        }
        result.editsLeft = replica.edits_left(refusals);
        // Generations that stand for edits which were not applied would skip those for good.
        if (has_delta && !only_uploads) {
            replica.sync_server_delta(record.server_delta_path(), result);
            result.editsLeft = replica.edits_left(refusals);
        } else if (end.responseType() == GeodatabaseResponseTypeNoEdits && !only_uploads) {
            replica.set_sync_geodatabase_parameters(end, record.parameters());
        }
    } catch (const std::exception&) {
        QFile::remove(record.server_delta_path());
        QString details = message_of_current_exception();
        if (!result.editsLeft.isEmpty())
            details += ' ' + GeodatabaseFeatureTableEditErrors(result).toString();
        throw Job_failure({-1, "Sync failed. Unable to apply the server's answer.", details});
    }
    log_errors(replica.path(), result.errors());
    // Edits that were left out and can go by now need another job, or the sync would end without
    // them and without a word. So do refused ones that somebody has corrected since, or an app
    // would hear of a refusal before the correction was sent. Pending edits that nothing explains
    // are looked for only behind an answered upload: that of this job, or of the one before it, if
    // this one only downloads.
    const bool follows_upload = !record.upload_id().isEmpty() ||
                                record.parameters().syncDirection() == SyncDirectionDownload;
    const qint64 answered = follows_upload ? record.upload_generation() : 0;
    return {result, has_corrections || has_restored || replica.has_free_edits(refusals, answered)};
}

// Whether the sync uploads edits to layers from which it takes nothing over.
bool has_layer_that_only_uploads(const SyncGeodatabaseParameters& request) {
    return request.syncDirection() == SyncDirectionUpload ||
           (request.syncDirection() == SyncDirectionBidirectional &&
            request.syncModel() == SyncModelLayer &&
            std::ranges::any_of(request.layerSyncInfos(), [](const LayerSyncInfo& layer) {
                return layer.syncDirection() == SyncDirectionUpload;
            }));
}

// A sync that only uploads has no delta to tell what was refused. Asked for in both directions, the
// same upload takes no effect again, but has its verdicts told.
SyncGeodatabaseParameters in_both_directions(SyncGeodatabaseParameters request) {
    request.setSyncDirection(SyncDirectionBidirectional);
    QList<LayerSyncInfo> layers = request.layerSyncInfos();
    for (LayerSyncInfo& layer : layers) {
        if (layer.syncDirection() == SyncDirectionUpload)
            layer.setSyncDirection(SyncDirectionBidirectional);
    }
    request.setLayerSyncInfos(layers);
    return request;
}

// A sync without an upload changes nothing, and so is asked for once more when no answer comes.
Service_request question_for_edits(const Connect_message& service, const QVariantMap& items) {
    Connect_message message(0, with_path_appended(service.url, "/synchronizeReplica"),
                            service.credentials);
    message.query_as_form = true;
    message.waits_if_put_off = service.waits_if_put_off;
    return Service_request(message).add(items);
}

} // namespace

void GeodatabaseSyncTask::syncGeodatabase(const SyncGeodatabaseParameters& parameters,
                                          Geodatabase* geodatabase) {
    const auto failed = &GeodatabaseSyncTask::syncGeodatabaseError;
    if (!geodatabase)
        return emit syncGeodatabaseError({-1, "The specified Geodatabase is null.", {}});
    if (const QString reason = whyNotSynced_(*geodatabase); !reason.isEmpty())
        return fail_({-1, reason, {}}, failed);
    const Replica replica(*geodatabase);
    if (recoveryDir_.isEmpty())
        recoveryDir_ = QFileInfo(replica.path()).absolutePath();

    const auto complete = [this](const Sync_outcome& outcome) {
        outcome.removeRecord();
        const bool isTaken = isSignalConnected(
            QMetaMethod::fromSignal(&GeodatabaseSyncTask::syncGeodatabaseComplete));
        const bool isAny = outcome.result.hasDelta || !outcome.result.errors().isEmpty();
        emit syncGeodatabaseComplete(
            isAny && isTaken ? new GeodatabaseFeatureTableEditErrors(outcome.result) : nullptr);
    };
    const auto run = std::make_shared<Run>();
    Connect_message service(0, QUrl(url()), credentials());
    service.waits_if_put_off = true;
    start_(run, syncThroughSilence_(run, service, parameters, replica), complete, failed);
}

// An upload takes effect once, however often it is named. So if only silence followed its name, the
// next sync, which names it again, begins at once.
auto GeodatabaseSyncTask::syncThroughSilence_(Run_ptr run, Connect_message service,
                                              SyncGeodatabaseParameters parameters, Replica replica)
    -> Job<Sync_outcome> {
    try {
        co_return co_await sync_(run, service, parameters, replica);
    } catch (const Job_failure& failure) {
        if (!has_met_silence(failure))
            throw;
    }
    run->isPatient = true;
    co_return co_await sync_(run, service, parameters, replica);
}

auto GeodatabaseSyncTask::sync_(Run_ptr run, Connect_message service,
                                SyncGeodatabaseParameters parameters, Replica replica)
    -> Job<Sync_outcome> {
    const QString root = recoveryDir_;
    // With the id of another replica, the edits would be taken for uploaded all the same.
    if (QUuid(parameters.replicaId()) != QUuid(replica.sync_geodatabase_parameters().replicaId()))
        throw Job_failure("The sync parameters are not those of this Geodatabase.");
    const File_claim turn = co_await claim(replica.path());
    replica.keep(turn);

    // Another sync may have ended since they were read. From an earlier generation on, the service
    // lists rows as new that are here, as if it had deleted them in between. A geodatabase that was
    // generated anew meanwhile has another id, too.
    parameters = replica.with_present_state(parameters);
    const QString replicaId = parameters.replicaId();

    Sync_process_recovery_info record(Sync_process_recovery_info::folder_of(root, replicaId, url()),
                                      replica.path());
    run->exchangesEdits = parameters.syncDirection() == SyncDirectionBidirectional;
    bool isTakenUp = record.can_be_taken_up(parameters, replica.upload_generation());
    // Deltas carry whole rows. So what others have changed in these comes first, and goes back with
    // them. That costs an upload that was cut only if there is such a change, and one that the
    // service may have is named again instead, unless its edits were undone here.
    const bool isInDoubt = record.is_asked() || record.unanswered_generation() > 0;
    bool mayDownloadFirst = false;
    if (parameters.syncDirection() == SyncDirectionBidirectional && !(isTakenUp && isInDoubt)) {
        const bool mayReplace = co_await on_pool(&Replica::may_replace_others_edits, replica);
        mayDownloadFirst = mayReplace;
        // New rows alone are asked for since another copy of the file may have sent them.
        if (!isInDoubt)
            mayDownloadFirst = !co_await areRowsLeftAlone_(service, replica, 1, !mayReplace);
    }
    if (isTakenUp && mayDownloadFirst && !record.sync_complete())
        isTakenUp = !co_await wouldReplaceOthersEdits_(run, service, replica, record);
    const qint64 doubtful = record.doubtful_generation(replica.upload_generation());
    if (!isTakenUp && doubtful < replica.upload_generation())
        co_await on_pool(&Replica::forget_uploads_after, replica, doubtful);
    if (record.is_asked() || (isTakenUp && record.has_client_delta()))
        co_await on_pool(&Replica::keep_deletions_since, replica, record.upload_generation());
    if (!isTakenUp) {
        co_await restoreOthersEdits_(run, service, replica, record);
        record.begin(parameters, replica.upload_generation());
        if (doubtful > 0 && replica.has_unanswered_upload())
            record.set_in_doubt();
    }
    const bool isOldJob =
        record.sync_complete() || (isTakenUp && !(record.parameters() == parameters));
    Exchanged_edits exchanged;
    if (!isTakenUp && mayDownloadFirst) {
        SyncGeodatabaseParameters request = parameters;
        request.setSyncDirection(SyncDirectionDownload);
        record.begin(request, replica.upload_generation());
        exchanged = co_await exchangeEdits_(run, service, replica, record, exchanged.result);
        if (!exchanged.isLast())
            record.begin(replica.with_present_state(parameters), replica.upload_generation());
    }
    int foundUploads = 0;
    while (!exchanged.isLast()) {
        const int timesRefused = record.times_refused();
        std::exception_ptr failure;
        try {
            exchanged = co_await exchangeEdits_(run, service, replica, record, exchanged.result);
            break;
        } catch (const Job_failure&) {
            failure = std::current_exception();
        }
        if (record.times_refused() == timesRefused)
            std::rethrow_exception(failure);
        const Trace_result trace = co_await traceUpload_(run, service, replica, record);
        if (trace == Trace_result::found)
            record.set_acknowledged_upload();
        const bool isOver = trace == Trace_result::found
                                ? ++foundUploads == mostJobsOfSync
                                : trace == Trace_result::unknown || timesRefused == 0;
        if (isOver)
            std::rethrow_exception(failure);
        if (trace == Trace_result::found || record.times_refused() >= mostRefusalsOfUpload)
            record.begin(replica.with_present_state(parameters), replica.upload_generation());
    }

    // An old job knows nothing of what was edited since, here or by others, and may have gone in
    // other directions than the caller asks for. But errors have to be handed over first, unless
    // another upload meets them again.
    const bool uploads = parameters.syncDirection() != SyncDirectionDownload;
    bool isOutdated = isOldJob || (isTakenUp && uploads && replica.has_local_edits());
    if (isOldJob && parameters.syncDirection() == SyncDirectionBidirectional &&
        !record.is_asked()) {
        const bool mayReplace = co_await on_pool(&Replica::may_replace_others_edits, replica);
        exchanged.mustDownload |= mayReplace;
    }
    for (int jobs = 1; jobs < mostJobsOfSync; ++jobs) {
        const bool hasErrors = !exchanged.result.errors().isEmpty();
        if (exchanged.isLast() || (hasErrors && !uploads) ||
            !(isOutdated || (uploads && exchanged.isUnfinished)))
            break;
        SyncGeodatabaseParameters request = replica.with_present_state(parameters);
        isOutdated = exchanged.mustDownload;
        if (exchanged.mustDownload)
            request.setSyncDirection(SyncDirectionDownload);
        record.begin(request, replica.upload_generation());
        exchanged = co_await exchangeEdits_(run, service, replica, record, exchanged.result);
    }
    if (parameters.syncDirection() != SyncDirectionUpload)
        co_await renewDomains_(service, replica, parameters);
    co_await on_pool(removeUnusedRecords_, root, replica.path(), turn);
    if (uploads)
        co_await on_pool(trim, replica);
    if (!exchanged.result.errors().isEmpty())
        co_await on_pool(&Replica::note_told, replica);
    Sync_outcome outcome;
    outcome.result = exchanged.result;
    outcome.removeRecord = [record, held = turn]() mutable {
        record.remove();
        held.reset();
    };
    co_return outcome;
}

// Takes the steps that the record lacks.
auto GeodatabaseSyncTask::exchangeEdits_(Run_ptr run, Connect_message address, Replica replica,
                                         Sync_process_recovery_info& record, Sync_result result)
    -> Job<Exchanged_edits> {
    const Service_request service(address);
    const SyncGeodatabaseParameters parameters = record.parameters();
    const bool isTakenUp = record.sync_complete();

    bool isCompleted = false, hasNamedUpload = isTakenUp;
    try {
        if (!isTakenUp) {
            if (record.upload_id().isEmpty())
                co_await uploadEdits_(run, address, replica, record);
            const bool mayGoOverEdits = record.is_asked() ||
                                        has_layer_that_only_uploads(parameters) ||
                                        Clock::now() - run->askedForEdits > longestIgnorance_;
            if (!record.upload_id().isEmpty() && mayGoOverEdits) {
                bool isOfUse = record.others_delta_paths().isEmpty() &&
                               record.upload_generation() == replica.upload_generation();
                if (isOfUse)
                    isOfUse = co_await areRowsLeftAlone_(address, replica, mostPiecesOfEdits);
                if (!isOfUse)
                    isOfUse = co_await keepOthersEdits_(run, address, replica, record);
                if (!isOfUse) {
                    co_await restoreOthersEdits_(run, address, replica, record);
                    record.begin(parameters, replica.upload_generation());
                    const Exchanged_edits nothing{.result = result,
                                                  .isUnfinished = true,
                                                  .isAcknowledged = false,
                                                  .mustDownload = run->exchangesEdits};
                    co_return nothing;
                }
            }
            // Only a delta shows what the upload has gone over.
            const bool needsDelta = !record.others_delta_paths().isEmpty();
            const SyncGeodatabaseParameters asked =
                needsDelta ? in_both_directions(parameters) : parameters;
            Service_request submission = question_for_edits(address, asked.generateRequestParams());
            if (!record.upload_id().isEmpty()) {
                submission.add("editsUploadId", record.upload_id())
                    .post_with_query()
                    .may_be_repeated();
                if (!run->isPatient)
                    submission.light();
                record.set_asked();
                hasNamedUpload = true;
            }
            run->askedForEdits = Clock::now();
            Status submitted;
            try {
                submitted = co_await submit_(submission);
            } catch (const Job_failure& failure) {
                if (!record.upload_id().isEmpty() &&
                    failure.cause() == Job_failure::Cause::no_answer)
                    record.take_back_asking();
                throw;
            }
            record.set_sync_complete(submitted.updateUrl());
            co_await report_(run, submitted);
        }
        const Status job = statusOfJobAt_(record.sync_status_url());
        Status end = co_await waitForCompletion_(run, service, job, isTakenUp);
        if (end.status() == GeodatabaseStatusCompletedWithErrors && !record.upload_id().isEmpty() &&
            end.responseType() != GeodatabaseResponseTypeEdits) {
            Service_request question = service.below("/synchronizeReplica");
            question.add(in_both_directions(parameters).generateRequestParams());
            question.add("editsUploadId", record.upload_id()).post_with_query().may_be_repeated();
            const Status asked = co_await submit_(question);
            end = co_await waitForCompletion_(run, service, asked, false);
            if (end.status() == GeodatabaseStatusCompleted)
                end.setStatus(GeodatabaseStatusCompletedWithErrors);
        }
        isCompleted =
            end.status() == GeodatabaseStatusCompleted ||
            (end.status() == GeodatabaseStatusCompletedWithErrors &&
             end.responseType() == GeodatabaseResponseTypeEdits && !end.resultsUrl().isEmpty());
        if (!isCompleted)
            throw Job_failure("Sync failed. Unable to import changes to server.");

        if (needs_server_delta(end, record) && !QFile::exists(record.server_delta_path()))
            co_await download_result(service, end.resultsUrl(), record.server_delta_path());
        std::optional<QString> news;
        Exchanged_edits exchanged =
            co_await on_pool(apply_sync_job_results, end, replica, record, news, result);
        if (exchanged.needsNews) {
            QFile file(record.client_delta_path() + ".part");
            const auto removal = qScopeGuard([&file] { file.remove(); });
            // They are only looked at, so others' edits have not been asked for with them.
            const Clock::time_point asked = run->askedForEdits;
            const SyncGeodatabaseParameters request = replica.with_present_state(parameters);
            const bool isAny = co_await fetchOthersEdits_(run, address, request, file.fileName());
            run->askedForEdits = asked;
            news = isAny ? file.fileName() : QString();
            exchanged =
                co_await on_pool(apply_sync_job_results, end, replica, record, news, result);
        }
        if (!record.upload_id().isEmpty() && exchanged.isAcknowledged && !exchanged.mustDownload)
            record.set_acknowledged_upload();
        co_return exchanged;
    } catch (const Job_failure& failure) {
        // A result that was of no use gets a second try, but must not stand in the way for good.
        const bool isOfUse = (may_pass(failure) || (isCompleted && !isTakenUp)) &&
                             !is_out_of_reach(failure, record.sync_status_url(), url()) &&
                             record.can_be_taken_up(parameters, replica.upload_generation());
        if (hasNamedUpload && record.is_asked() && !isCompleted && !may_pass(failure))
            record.note_refusal();
        if (!isOfUse)
            record.give_up_job();
        throw;
    }
}

auto GeodatabaseSyncTask::fetchOthersEdits_(Run_ptr run, Connect_message address,
                                            SyncGeodatabaseParameters request, QString path)
    -> Job<bool> {
    const Service_request service(address);
    request.setSyncDirection(SyncDirectionDownload);
    run->askedForEdits = Clock::now();
    const Status asked =
        co_await submit_(question_for_edits(address, request.generateRequestParams()));
    const Status end = co_await waitForCompletion_(run, service, asked, true);
    run->othersState = end;
    if (end.responseType() != GeodatabaseResponseTypeEdits || end.resultsUrl().isEmpty())
        co_return false;
    co_await download_result(service, end.resultsUrl(), path);
    co_return true;
}

// Whether others have left alone what is changed here. Then an upload may go before their edits
// come: on a thin line these take hours if there are many photos among them, and a few rows a
// moment. Asks again while the answers are so slow that others may have changed it meanwhile. A
// service that takes no such questions leaves it open, and the answer is `ifUnknown`.
Job<bool> GeodatabaseSyncTask::areRowsLeftAlone_(Connect_message address, Replica replica,
                                                 int mostTimes, bool ifUnknown) {
    try {
        for (int times = 0; times < mostTimes; ++times) {
            const Clock::time_point begun = Clock::now();
            const auto questions = co_await on_pool(&Replica::questions_for_changed_rows, replica);
            if (!questions)
                co_return ifUnknown;
            std::map<int, QByteArray> answers;
            for (const auto& [layer, query] : questions->queries()) {
                Service_request question =
                    Service_request(address).below('/' + QString::number(layer) + "/query");
                question.add(query.generateRequestParams()).light();
                answers[layer] = co_await request_json_text(question);
            }
            const bool areLeftAlone =
                co_await on_pool(&Row_questions::are_left_alone, *questions, answers);
            if (!areLeftAlone)
                co_return false;
            if (Clock::now() - begun <= longestIgnorance_)
                break;
        }
        co_return true;
    } catch (const std::exception&) {
        qInfo().noquote() << "Sync of" << replica.path()
                          << "cannot ask for single rows:" << message_of_current_exception();
    }
    co_return ifUnknown;
}

// Deltas don't tell which values the service's fields take, and that changes in the middle of a
// season. The edits are through by now, so a failure only leaves it to the next sync.
Job<> GeodatabaseSyncTask::renewDomains_(Connect_message address, Replica replica,
                                         SyncGeodatabaseParameters parameters) {
    try {
        const QList<int> layers =
            co_await on_pool(&Replica::layers_with_domains, replica, parameters);
        for (const int layer : layers) {
            Service_request question = Service_request(address).below('/' + QString::number(layer));
            question.light();
            const QVariantMap description = co_await request_json(question);
            co_await on_pool(&Replica::renew_domains, replica, layer, description);
        }
    } catch (const std::exception&) {
        qInfo().noquote() << "Sync of" << replica.path()
                          << "cannot take over the values that the service's fields take:"
                          << message_of_current_exception();
    }
}

auto GeodatabaseSyncTask::wouldReplaceOthersEdits_(Run_ptr run, Connect_message address,
                                                   Replica replica,
                                                   Sync_process_recovery_info& record)
    -> Job<bool> {
    QFile delta(record.client_delta_path() + ".part"); // goes with the record, if this is killed
    const auto removal = qScopeGuard([&delta] { delta.remove(); });
    const SyncGeodatabaseParameters request = replica.with_present_state(record.parameters());
    const bool isAny = co_await fetchOthersEdits_(run, address, request, delta.fileName());
    if (!isAny)
        co_return false;
    co_return co_await on_pool(&Replica::would_replace_rows_of, replica, delta.fileName());
}

// Whether another upload must take the place of this one, and begin with what others have now. One
// that the service may have is named again, unless it would delete what they have worked on.
auto GeodatabaseSyncTask::mustGiveWay_(Run_ptr run, Replica replica,
                                       Sync_process_recovery_info& record, QString othersEdits)
    -> Job<bool> {
    // Of files that two people have replaced, both stay, and they may be large.
    const bool replacesFeatures = co_await on_pool(&Replica::upload_replaces_rows, replica, false);
    if (!replacesFeatures)
        co_return false;
    const bool isInDoubt = record.may_have_arrived(replica.upload_generation());
    const bool areReturned =
        co_await on_pool(&Replica::return_features_in, replica, othersEdits, isInDoubt);
    if (record.is_asked())
        co_return replica.upload_generation() != record.upload_generation();
    if (areReturned)
        co_return true;
    if (run->renewedUploads == mostRenewedUploads ||
        has_layer_that_only_uploads(record.parameters()))
        co_return false;
    const bool isOutdated = co_await on_pool(&Replica::would_replace_rows_of, replica, othersEdits);
    if (!isOutdated)
        co_return false;
    ++run->renewedUploads;
    const qint64 doubtful = record.doubtful_generation(replica.upload_generation());
    co_await on_pool(&Replica::forget_uploads_after, replica, doubtful);
    co_return true;
}

// An upload without an answer is about to be named again, or one before which nothing was taken
// over from others, or not since it began to be sent. Unless it must give way, it may go over what
// they have changed, and they get that back from here. Returns false if it must.
auto GeodatabaseSyncTask::keepOthersEdits_(Run_ptr run, Connect_message address, Replica replica,
                                           Sync_process_recovery_info& record) -> Job<bool> {
    const bool mayReplace = co_await on_pool(&Replica::upload_replaces_rows, replica, true);
    if (!mayReplace)
        co_return true;
    SyncGeodatabaseParameters request =
        in_both_directions(replica.with_present_state(record.parameters()));
    for (int piece = 0; piece < mostPiecesOfEdits; ++piece) {
        // A file that is damaged, or was not looked at before this was killed, must not stay.
        const QString path = record.next_others_delta_path();
        QFile delta(path + ".part");
        const auto removal = qScopeGuard([&delta] { delta.remove(); });
        const bool isAny = co_await fetchOthersEdits_(run, address, request, delta.fileName());
        if (isAny) {
            const bool mustGiveWay = co_await mustGiveWay_(run, replica, record, delta.fileName());
            if (mustGiveWay)
                co_return false;
        }
        const bool isConcerned =
            isAny && co_await on_pool(&Replica::would_replace_rows_of, replica, delta.fileName());
        if (isConcerned && !QFile::rename(delta.fileName(), path))
            throw Job_failure("Cannot write " + path);
        if (Clock::now() - run->askedForEdits <= longestIgnorance_)
            break;
        request = request.since(run->othersState);
    }
    co_return true;
}

// The latest upload had no answer, and edits of it were undone here since. So it is not named
// again, and what others get back of what it may have gone over is an edit for the next one.
auto GeodatabaseSyncTask::restoreOthersEdits_(Run_ptr run, Connect_message address, Replica replica,
                                              Sync_process_recovery_info& record) -> Job<> {
    const QStringList earlier = record.others_delta_paths();
    if (earlier.isEmpty() || !record.is_asked())
        co_return;
    QFile delta(record.next_others_delta_path() + ".part");
    const auto removal = qScopeGuard([&delta] { delta.remove(); });
    const SyncGeodatabaseParameters request =
        in_both_directions(replica.with_present_state(record.parameters()));
    const bool isAny = co_await fetchOthersEdits_(run, address, request, delta.fileName());
    const QString answer = isAny ? delta.fileName() : QString();
    co_await on_pool(&Replica::restore_overtaken_edits, replica, earlier, answer);
}

// Others may correct what the service has taken, although it refuses to say so. Sending it again
// would undo that.
auto GeodatabaseSyncTask::traceUpload_(Run_ptr run, Connect_message address, Replica replica,
                                       Sync_process_recovery_info& record) -> Job<Trace_result> {
    const Service_request service(address);
    const SyncGeodatabaseParameters request = record.parameters();
    // Not where the answer to the upload would lie: a run that is killed here must not leave it
    // one.
    QFile delta(record.client_delta_path());
    const auto removal = qScopeGuard([&delta] { delta.remove(); });
    const Service_request question = question_for_edits(
        address, in_both_directions(replica.with_present_state(request)).generateRequestParams());
    try {
        const Status asked = co_await submit_(question);
        const Status end = co_await waitForCompletion_(run, service, asked, true);
        if (end.status() != GeodatabaseStatusCompleted)
            co_return Trace_result::unknown;
        // Of several uploads without an answer, nobody can tell which one has left a trace.
        if (end.responseType() != GeodatabaseResponseTypeEdits || end.resultsUrl().isEmpty() ||
            record.unanswered_generation() > 0)
            co_return Trace_result::none;
        co_await download_result(service, end.resultsUrl(), delta.fileName());
        const bool isFound =
            co_await on_pool(&Replica::find_upload, replica, request, record.upload_generation(),
                             record.others_delta_paths(), delta.fileName(),
                             record.times_refused() >= mostRefusalsOfUpload);
        if (isFound) {
            qInfo().noquote() << "Sync of" << replica.path() << "finds upload" << record.upload_id()
                              << "at the service, which refuses it";
            co_return Trace_result::found;
        }
    } catch (const Job_failure&) {
        co_return Trace_result::unknown; // the caller has an error to report
    }
    co_return Trace_result::none;
}

// An upload that was cut goes on with its delta, and edits made since go with the next one. The
// file is written without a journal, so one that is found after a power cut may be torn.
Job<> GeodatabaseSyncTask::uploadEdits_(Run_ptr run, Connect_message service, Replica replica,
                                        Sync_process_recovery_info& record) {
    QFile delta(record.client_delta_path());
    const SyncGeodatabaseParameters request = record.parameters();
    const auto state = std::make_shared<Upload_state>(record.upload_state());
    QByteArray checksum;
    if (record.has_client_delta())
        checksum = co_await on_pool(checksum_of, delta.fileName());
    if (checksum.isEmpty() || checksum != state->checksum) {
        delta.remove();
        qint64 generation = 0;
        if (request.syncDirection() != SyncDirectionDownload)
            generation = co_await on_pool(make_upload, replica, record);
        if (generation == 0) {
            record.set_upload_client_delta_done({});
            co_return;
        }
        record.set_upload_generation(generation);
        co_await on_pool(log_contents, "sends", replica, delta.fileName());
        checksum = co_await on_pool(checksum_of, delta.fileName());
        record.set_created_client_delta(checksum);
        *state = record.upload_state();
    }

    Connect_message message(0, service.url, service.credentials, &delta, "file",
                            "application/octet-stream", true);
    message.upload_state = state;
    message.waits_if_put_off = service.waits_if_put_off;
    Service_request upload(message);
    upload.on_upload([this, run, state, &record](const Upload_response& progress) {
        record.set_upload_state(*state);
        run->status.setDeltaUpload(progress.upload_bytes_progress(), progress.upload_bytes_size());
        emit geodatabaseStatus(run->status);
    });
    Upload_response response;
    try {
        response.from_JSON(QString::fromUtf8(co_await request_json_text(upload)));
    } catch (const Job_failure& failure) {
        if (failure.cause() != Job_failure::Cause::outcome_unknown)
            throw;
        // Whatever became of the file, the service has not been asked to apply it.
        const QString reason =
            failure.error().message().remove(NetworkUtility::outcomeUnknownText).trimmed();
        throw Job_failure({failure.error().code(),
                           QString("File upload failed. " + reason).trimmed(),
                           failure.error().details()},
                          Job_failure::Cause::no_answer);
    }
    if (!response.is_success() || response.item_id().isEmpty())
        throw Job_failure("File upload failed");
    qInfo().noquote() << "Sync of" << replica.path() << "has sent upload" << response.item_id();
    record.set_upload_client_delta_done(response.item_id());
    delta.remove();
}

} // namespace VorlRuntimeQt
