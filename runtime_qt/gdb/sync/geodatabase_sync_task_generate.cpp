// How a GeodatabaseSyncTask has the service make a geodatabase, and puts that in its place.

#include "core/common/sqlite_exceptions.h"
#include "core/geodatabase/database/long_change.h"
#include "core/geodatabase/sync/moved_service.h"
#include "core/geodatabase/sync/renewed_replica.h"
#include "core/geodatabase/sync/replica_state.h"
#include "runtime_qt/core/failure_texts.h"
#include "runtime_qt/core/job_run.h"
#include "runtime_qt/gdb/sync/geodatabase_sync_task.h"
#include "runtime_qt/gdb/sync/sync_process_recovery_info.h"
#include "runtime_qt/gdb/tables/geodatabase_table_util.h"
#include "runtime_qt/network/jobs/job_owner.h"
#include "runtime_qt/network/jobs/server_job.h"
#include "runtime_qt/services/base/service_json.h"
#include "utility_qt/file_utility.h"

#include <QDateTime>
#include <QDir>
#include <QFileInfo>
#include <QScopeGuard>

#include <cstdio>
#include <unistd.h>

namespace VorlRuntimeQt {
namespace {

constexpr char s_generate_geodatabase_request_recovery_info_dir[] = "GenerateGeodatabaseRequest";
constexpr char s_geodatabase_status_recovery_filename[] = "GeodatabaseSyncStatusInfo";
constexpr char s_request_parameters_recovery_filename[] = "RequestParameters";
constexpr char s_geodatabase_path_recovery_filename[] = "GeodatbasePath";
constexpr char s_former_state_recovery_filename[] = "FormerGeodatabase";
constexpr char s_download_ending[] = ".download";
constexpr char s_target_recovery_filename[] = "GeodatabaseFile";

// What a job makes is the service's data of the time when it was asked for. So an interrupted one
// is taken up only within this time.
constexpr qint64 longest_interruption_s = 3600;

// The same for every way to write the path.
QString place_of(const QString& path) {
    const QFileInfo file(path);
    return file.exists() ? file.canonicalFilePath()
                         : QDir(file.absolutePath()).canonicalPath() + '/' + file.fileName();
}

QString timeless_request(const QString& parameters_json) {
    QVariantMap items = Service_json::parse(parameters_json);
    items.remove("clientTime");
    return JSON_helper::variant_map_to_JSON(items);
}

// Changes with every sync that sends or receives something. Empty if the file is no replica.
QString sync_state_of(QString path) {
    QStringList state;
    try {
        if (!QFile::exists(path))
            return {};
        const auto database = Core_gdb::Database::open_database(path.toStdString());
        const Core_gdb::Sync_replica_definition replica = database->get_sync_replica_definition_();
        state.append(Geodatabase_table_util::guid_to_text(replica.replica_id));
        const auto add = [&state](const Core_gdb::Sync_state& part) {
            state.append(QString::number(part.server_gen));
            state.append(QString::number(part.client_upload_gen));
        };
        add(replica);
        for (const Core_gdb::Sync_dataset_definition& dataset : replica.sync_datasets)
            add(dataset);
    } catch (const std::exception&) {
        return {};
    }
    return state.join(' ');
}

QUuid replica_of(const QString& sync_state) {
    return QUuid(sync_state.section(' ', 0, 0));
}

// Dates the interruption of a job that may have run for hours.
void touch_record(const Recovery_folder& recovery) {
    QFile status(recovery.path() + '/' + s_geodatabase_status_recovery_filename);
    if (status.open(QIODevice::ReadWrite | QIODevice::ExistingOnly))
        status.setFileTime(QDateTime::currentDateTimeUtc(), QFileDevice::FileModificationTime);
}

bool was_interrupted_just_now(const Recovery_folder& recovery) {
    const QDateTime now = QDateTime::currentDateTimeUtc();
    return std::ranges::any_of(
        QDir(recovery.path()).entryInfoList(QDir::Files), [&](const QFileInfo& file) {
            return std::abs(file.lastModified().secsTo(now)) < longest_interruption_s;
        });
}

// Without a URL if there is no record, if it is that of another request whose hash is the same, or
// if what it would bring is outdated.
GeodatabaseSyncStatusInfo recorded_generate(const Recovery_folder& recovery,
                                            const GenerateGeodatabaseParameters& parameters,
                                            const QString& former_state) {
    GeodatabaseSyncStatusInfo job;
    if (timeless_request(recovery.read(s_request_parameters_recovery_filename)) ==
            timeless_request(parameters.toJson()) &&
        recovery.read(s_former_state_recovery_filename) == former_state &&
        was_interrupted_just_now(recovery))
        job.fromJson(recovery.read(s_geodatabase_status_recovery_filename));
    return job;
}

// It lies in the root, so that the folders below can be removed while it is held.
QString claim_on(const Recovery_folder& recovery) {
    const QFileInfo folder(recovery.path());
    return folder.path() + '-' + folder.fileName();
}

void check_folder(const Recovery_folder& recovery) {
    if (!recovery.make())
        throw Job_failure({-1, "Unable to write to the recovery folder.",
                           recovery.path() + " cannot be made, or belongs to another account."});
}

void record_generate(const Recovery_folder& recovery, const GeodatabaseSyncStatusInfo& job,
                     const GenerateGeodatabaseParameters& parameters, const QString& path,
                     const QString& former_state) {
    if (recovery.write(s_former_state_recovery_filename, former_state) &&
        recovery.write(s_target_recovery_filename, place_of(path)) &&
        recovery.write(s_geodatabase_status_recovery_filename, job.toJson()) &&
        recovery.write(s_request_parameters_recovery_filename, parameters.toJson()))
        recovery.write(s_geodatabase_path_recovery_filename, QFileInfo(path).absolutePath());
}

// The folder may hold gigabytes. The record goes first: it would take a part of them for the whole.
void discard_generate(Recovery_folder recovery, File_claim) {
    QFile::remove(recovery.path() + '/' + s_geodatabase_status_recovery_filename);
    recovery.remove();
}

// Those that no generate would take up any more. Whoever is at work on one has claimed it.
void discard_unused_generates(const QString& root, const QString& path, const QString& state) {
    const char* const kind = s_generate_geodatabase_request_recovery_info_dir;
    const QDir folder(root + '/' + kind);
    if (!FileUtility::isOwn(folder.path()))
        return;
    for (const QString& name : folder.entryList(QDir::Dirs | QDir::NoDotAndDotDot)) {
        const Recovery_folder recovery(root, kind, name);
        const File_claim turn = try_to_claim(claim_on(recovery));
        const bool isOutdated = recovery.read(s_target_recovery_filename) == path &&
                                recovery.read(s_former_state_recovery_filename) != state;
        if (turn && (isOutdated || !was_interrupted_just_now(recovery)))
            discard_generate(recovery, turn);
    }
}

// Whether a file beside it is the replica, which somebody has moved away.
bool is_replica_beside(const QString& path, const QUuid& replica_id) {
    const QFileInfo file(path);
    const QStringList filters{"*.geodatabase", "*." + file.suffix()};
    const QFileInfoList others = file.dir().entryInfoList(filters, QDir::Files);
    return std::ranges::any_of(others, [&](const QFileInfo& other) {
        return other != file && !other.fileName().contains("_delta_") &&
               replica_of(sync_state_of(other.filePath())) == replica_id;
    });
}

void check_new_geodatabase(const QString& path) {
    QString reason;
    try {
        Core_cache::open(path.toStdString(), false);
        return;
    } catch (const Core_gdb::Item_not_found_exception&) {
        reason = "The file is incomplete or damaged.";
    } catch (const Vorl_runtimecore::Common::Sqlite_corrupt_exception&) {
        reason = "The file is incomplete or damaged.";
    } catch (const std::exception&) {
        reason = message_of_current_exception();
    }
    QFile::remove(path);
    throw Job_failure({-1, "The service sent no geodatabase that opens.", reason});
}

// The recovery folder may be on another disk, from where the file is copied.
void move_beside_target(const QString& downloaded, const QString& beside) {
    QFile::remove(beside);
    QFile moved(beside);
    if (!QFile::rename(downloaded, beside) || !moved.open(QIODevice::ReadOnly) ||
        ::fsync(moved.handle()) != 0) {
        QFile::remove(beside);
        throw Job_failure({-1, "Download failed", "Unable to write file: " + beside});
    }
}

bool rename_over(const QString& from, const QString& to) {
    return std::rename(QFile::encodeName(from), QFile::encodeName(to)) == 0;
}

// SQLite would replay the journals of the former file into the new one. They hold its latest edits,
// and so come back if it stays.
void replace_geodatabase(const QString& replacement, const QString& path) {
    QStringList set_aside;
    bool is_clear = true;
    for (const char* ending : {"-wal", "-shm", "-journal"}) {
        if (rename_over(path + ending, path + ending + ".old"))
            set_aside.append(path + ending);
        is_clear = is_clear && !QFile::exists(path + ending);
    }
    const bool is_replaced = is_clear && rename_over(replacement, path);
    for (const QString& journal : set_aside) {
        if (is_replaced)
            QFile::remove(journal + ".old");
        else
            rename_over(journal + ".old", journal);
    }
    if (is_replaced)
        return;
    QFile::remove(replacement);
    throw Job_failure(QString("Unable to delete geodatabase file: %1").arg(path));
}

// A name beside the file that nothing has yet.
QString name_of_former(const QFileInfo& file) {
    QString name;
    for (int number = 1; name.isEmpty() || QFile::exists(name); ++number)
        name = file.absolutePath() + '/' + file.completeBaseName() + "_former" +
               (number > 1 ? QString::number(number) : "") + '.' + file.suffix();
    return name;
}

// Null if there is none, or if it does not open.
std::shared_ptr<Core_gdb::Database> open_replica(const QString& path) {
    try {
        if (!QFile::exists(path))
            return nullptr;
        const auto database = Core_gdb::Database::open_database(path.toStdString());
        return database->get_sync_replica_info().replica_id.is_nil() ? nullptr : database;
    } catch (const std::exception&) {
        return nullptr;
    }
}

// Its edits can often be read from a damaged file by other means.
bool is_damaged(const QString& path) {
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly) || !file.peek(15).startsWith("SQLite format 3"))
        return false;
    try {
        Core_gdb::Database::open_database(path.toStdString());
        return false;
    } catch (const std::exception&) {
        return true;
    }
}

// Puts the new geodatabase in the place of a damaged one, which stays beside it with its log.
void replace_damaged(const QString& replacement, const QString& path) {
    const QString kept = name_of_former(QFileInfo(path));
    if (!QFile::rename(path, kept))
        return replace_geodatabase(replacement, path);
    const bool has_log = QFile::rename(path + "-wal", kept + "-wal");
    auto putting_back = qScopeGuard([&] {
        QFile::rename(kept, path);
        if (has_log)
            QFile::rename(kept + "-wal", path + "-wal");
    });
    replace_geodatabase(replacement, path);
    putting_back.dismiss();
    qWarning("%s was damaged. What is left of it is kept in %s.", qUtf8Printable(path),
             qUtf8Printable(kept));
}

// What was synced since the state to which a service was set back may be nowhere else, and so may
// what was entered in a field that it has given up. So the former geodatabase stays beside the new
// one, unless that fails.
class Former_geodatabase {
public:
    Former_geodatabase(Core_gdb::Database& replica, const QString& downloaded)
        : replica_(replica), file_(QString::fromStdString(replica.get_file())),
          service_(service_of(replica)) {
        const auto copy = Core_gdb::Database::open_database(downloaded.toStdString());
        isSetBack_ = Core_gdb::is_set_back(replica, *copy);
        isOfSameService_ =
            Core_gdb::match_services(replica, *copy) == Core_gdb::Service_match::same;
        leavesValuesBehind_ = isOfSameService_ && Core_gdb::leaves_values_behind(replica, *copy);
        if (!Core_gdb::is_same_address(service_.toStdString(), service_of(*copy).toStdString()))
            newService_ = service_of(*copy);
        for (const auto& [table, count] : Core_gdb::count_missing_rows(replica, *copy))
            missingRows_.append(QString::fromStdString(table) + ' ' + QString::number(count));
        Core_gdb::Database::close(copy);
        if (isSetBack_)
            copy_();
    }

    Former_geodatabase(const Former_geodatabase&) = delete;
    ~Former_geodatabase() {
        if (!kept_.isEmpty())
            QFile::remove(kept_);
    }

    // Whether the service need not know it any more, once the new one is there.
    bool isOutOfUse() const { return isOfSameService_ && !isSetBack_; }

    bool isOfSameService() const { return isOfSameService_; }
    QString service() const { return service_; }

    // The new one is about to take its place, with other fields.
    void prepareReplacement() {
        if (leavesValuesBehind_ && kept_.isEmpty())
            copy_();
    }

    void keep() {
        const QString file = file_.filePath();
        if (!newService_.isEmpty())
            qWarning().noquote() << file << "was of the service" << service_ + ". Now it is of"
                                 << newService_ + '.';
        if (!missingRows_.isEmpty())
            qInfo().noquote() << "The new copy lacks rows that" << file
                              << "had, which may be deleted:" << missingRows_.join(", ");
        if (!kept_.isEmpty())
            qWarning("%s What %s had is kept in %s.",
                     !isSetBack_             ? "The service has no field any more for values that "
                                               "were entered here."
                     : newService_.isEmpty() ? "The service was set back to an earlier state."
                                             : "The new one may not have all of it.",
                     qUtf8Printable(file), qUtf8Printable(kept_));
        kept_.clear();
    }

private:
    static QString service_of(Core_gdb::Database& replica) {
        return QString::fromStdString(replica.get_sync_replica_definition_().service_name);
    }

    void copy_() {
        kept_ = name_of_former(file_);
        auto removal = qScopeGuard([this] { QFile::remove(kept_); }); // of a part
        replica_.execute_sql_("vacuum into " +
                              Vorl_runtimecore::Sqlite_rs::quote_text(kept_.toStdString()));
        removal.dismiss();
    }

    Core_gdb::Database& replica_;
    const QFileInfo file_;
    const QString service_;
    QString newService_; // empty if it is the same, at the same address
    QStringList missingRows_;
    QString kept_; // empty if there is nothing to keep
    bool isOfSameService_ = false;
    bool isSetBack_ = false;
    bool leavesValuesBehind_ = false;
};

// The replica stays, and takes the rows of the new one, so that whoever has it open goes on with
// it, and its edits are kept. False, and nothing changes, if only another file can take its place.
bool renew_geodatabase(const std::shared_ptr<Core_gdb::Database>& replica,
                       const QString& downloaded, const Sync_process_recovery_info& lastSync) {
    bool hasEdits = false, isRenewed = false;
    QString changes;
    const auto renew = [&] {
        const auto copy = Core_gdb::Database::open_database(downloaded.toStdString());
        const auto closing = qScopeGuard([&] { Core_gdb::Database::close(copy); });
        hasEdits = !replica->get_changed_tables().empty();
        isRenewed = Core_gdb::can_renew_replica(*replica, *copy) &&
                    (hasEdits || Core_gdb::has_same_schema(*replica, *copy));
        if (!isRenewed)
            return;
        changes = QString::fromStdString(Core_gdb::changes_of_schema(*replica, *copy));
        const auto upload = latest_upload_gen(replica->get_sync_replica_definition_());
        std::vector<std::shared_ptr<Core_gdb::Database>> beforeUpload;
        for (const QString& path : lastSync.others_delta_paths())
            beforeUpload.push_back(Core_gdb::Database::open_database(path.toStdString()));
        Core_gdb::renew_replica(replica, copy, lastSync.may_have_arrived(upload), beforeUpload);
    };
    try {
        Core_gdb::make_long_change(*replica, renew);
        if (isRenewed)
            log_changed_fields(QString::fromStdString(replica->get_file()), changes);
        return isRenewed;
    } catch (const std::exception&) {
        throw Job_failure({-1,
                           "The geodatabase " + QString::fromStdString(replica->get_file()) +
                               (hasEdits ? " has edits that have not been uploaded, and" : "") +
                               " cannot be renewed.",
                           message_of_current_exception()});
    }
}

// Returns whether the service may forget the former replica: an upload of that may still be on its
// way.
bool install_geodatabase(std::stop_token stop, QString downloaded, QString path,
                         QString former_state, Sync_process_recovery_info lastSync, File_claim,
                         File_claim) {
    if (sync_state_of(path) != former_state)
        throw Job_failure("The geodatabase " + path +
                          " has been synced meanwhile, and is newer than the one that was asked "
                          "for before. Generate it again.");
    check_new_geodatabase(downloaded);
    if (stop.stop_requested())
        throw Job_cancelled();
    const std::shared_ptr<Core_gdb::Database> replica = open_replica(path);
    std::optional<Former_geodatabase> former;
    bool isOutOfUse = false;
    if (replica) {
        former.emplace(*replica, downloaded);
        isOutOfUse = former->isOutOfUse() &&
                     !Core_gdb::has_unanswered_upload(replica->get_sync_replica_definition_());
        if (renew_geodatabase(replica, downloaded, lastSync)) {
            former->keep();
            return isOutOfUse;
        }
    }
    if (former && replica->get_changed_tables().empty())
        former->prepareReplacement();
    const QString beside = path + s_download_ending;
    move_beside_target(downloaded, beside);
    auto putting_back = qScopeGuard([&] {
        if (!QFile::rename(beside, downloaded))
            QFile::remove(beside);
    });
    if (stop.stop_requested())
        throw Job_cancelled();
    // Who waits for this lock finds the file replaced, and cannot write to it any more.
    const auto lock = replica ? replica->start_transaction() : nullptr;
    const bool hasEdits = replica && !replica->get_changed_tables().empty();
    if (hasEdits && !former->isOfSameService())
        throw Job_failure("The geodatabase " + path +
                          " has edits that have not been uploaded, and the new one is of another "
                          "service. Sync it with its own, " +
                          former->service() + ", or move it away first.");
    if (hasEdits)
        throw Job_failure("The geodatabase " + path +
                          " has edits that have not been uploaded, and the new one is of other "
                          "layers, a smaller area or another spatial reference, or has a field of "
                          "another type. Sync it, ask for the same again, or move it away first.");
    putting_back.dismiss();
    if (!replica && is_damaged(path))
        replace_damaged(beside, path);
    else
        replace_geodatabase(beside, path);
    if (former)
        former->keep();
    return isOutOfUse;
}

} // namespace

// A process that was killed leaves what it had fetched, which may be another person's.
void GeodatabaseSyncTask::removeUnusedRecords_(QString root, QString path, File_claim turn) {
    try {
        path = place_of(path);
        if (!turn)
            turn = try_to_claim(path);
        const QString state = sync_state_of(path);
        if (!turn || state.isEmpty())
            return;
        QFile::remove(path + s_download_ending);
        discard_unused_generates(root, path, state);
        for (const auto& [id, sync] : Sync_process_recovery_info::records_at(root, path)) {
            if (id != replica_of(state) && !is_replica_beside(path, id))
                sync.remove();
        }
    } catch (const std::exception&) {
        qWarning().noquote() << "What was left of earlier downloads to" << path
                             << "cannot be removed:" << message_of_current_exception();
    }
}

void GeodatabaseSyncTask::generateGeodatabase(const GenerateGeodatabaseParameters& parameters,
                                              const QString& path, bool useCachedJob) {
    const auto failed = &GeodatabaseSyncTask::generateGeodatabaseError;
    const QString folder = QFileInfo(path).absolutePath();
    if (path.isEmpty())
        return fail_({-1, "A non-empty filename must be specified.", {}}, failed);
    if (QFileInfo(path).isDir())
        return fail_({-1, QString("Unable to delete geodatabase file: %1").arg(path), {}}, failed);
    if (!FileUtility::mkpath(folder))
        return fail_({-1, QString("Unable to create geodatabase folder: %1").arg(folder), {}},
                     failed);
    if (recoveryDir_.isEmpty())
        recoveryDir_ = folder;
    const Recovery_folder recovery(recoveryDir_, s_generate_geodatabase_request_recovery_info_dir,
                                   QString::number(parameters.hashValue() + qHash(url())));
    const auto run = std::make_shared<Run>();
    start_(
        run, generate_(run, request().waits_if_put_off(), parameters, path, recovery, useCachedJob),
        [this](const QString& made) { emit generateGeodatabaseComplete(made); }, failed);
}

Job<QString> GeodatabaseSyncTask::generate_(Run_ptr run, Service_request service,
                                            GenerateGeodatabaseParameters parameters, QString path,
                                            Recovery_folder recovery, bool useCachedJob) {
    const QString root = recoveryDir_;
    const Shared_credentials user(credentials());
    FileUtility::mkpath(root);
    const File_claim recordClaim = co_await claim(claim_on(recovery));

    const QString former = co_await on_pool(sync_state_of, path);
    Status job = useCachedJob ? recorded_generate(recovery, parameters, former) : Status();
    if (!job.updateUrl().isEmpty()) {
        const bool isOwn = co_await is_owner_of_recorded_job(recovery, service, user);
        if (!isOwn)
            job = Status();
    }
    const bool isTakenUp = !job.updateUrl().isEmpty();
    if (!isTakenUp) {
        co_await on_pool(discard_generate, recovery, recordClaim);
        check_folder(recovery);
        Service_request submission = service.below("/createReplica");
        submission.add(parameters.generateRequestParams()).post_with_query();
        const QVariantMap reply = co_await start_job(submission);
        job = statusOfNewJob_(reply);
        if (record_job_owner(recovery, service, user))
            record_generate(recovery, job, parameters, path, former);
    }

    const auto interruption = qScopeGuard([recovery] { touch_record(recovery); });
    const QString downloaded = recovery.path() + "/result.geodatabase";
    const QString formerId = former.section(' ', 0, 0);
    std::exception_ptr failure;
    bool isCompleted = false, isOfUse = false, isFormerOutOfUse = false;
    try {
        const Status end = co_await waitForCompletion_(run, service, job, isTakenUp);
        isCompleted = end.status() == GeodatabaseStatusCompleted;
        if (!isCompleted)
            throw Job_failure("The job that generates the geodatabase has ended: " +
                              Status::statusToString(end.status()));
        check_folder(recovery);
        if (!QFile::exists(downloaded))
            co_await download_result(service, end.resultsUrl(), downloaded);
        const QFileInfo target(path);
        const QString place = target.exists() ? target.canonicalFilePath() : path;
        const File_claim targetClaim = co_await claim(place);
        const Sync_process_recovery_info lastSync(
            Sync_process_recovery_info::folder_of(root, formerId, url()), place);
        isFormerOutOfUse = co_await on_pool(install_geodatabase, downloaded, path, former, lastSync,
                                            recordClaim, targetClaim);
        if (!formerId.isEmpty())
            lastSync.remove_all();
    } catch (const Job_failure& error) {
        // A result that was of no use gets a second try, but must not stand in the way for good.
        isOfUse = (may_pass(error) && !is_out_of_reach(error, job.updateUrl(), url())) ||
                  (isCompleted && !isTakenUp);
        failure = std::current_exception();
    }
    QString unusedId = isFormerOutOfUse ? formerId : QString();
    if (failure && isCompleted) {
        const QString present = co_await on_pool(sync_state_of, path);
        isOfUse = isOfUse && present == former; // or it would never be taken up
        const QString result = co_await on_pool(sync_state_of, downloaded);
        unusedId = result.section(' ', 0, 0);
    }
    if (failure && isOfUse)
        std::rethrow_exception(failure);
    co_await on_pool(discard_generate, recovery, recordClaim);
    if (!failure)
        co_await on_pool(removeUnusedRecords_, root, path, File_claim());
    if (!unusedId.isEmpty())
        forgetCopy_(service, unusedId);
    if (failure)
        std::rethrow_exception(failure);
    co_return path;
}

} // namespace VorlRuntimeQt
