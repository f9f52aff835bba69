/*
 * Keeps the state of one sync in a folder for each replica and service address, so that a later
 * run can go on from there or learn what the service may have taken. The parameters, the steps and
 * the run are files of their own, and a setter writes the one it has changed at once. The
 * constructor reads them back, can_be_taken_up() judges them, and begin() replaces them. The start
 * time of the run names the deltas beside the geodatabase, and its upload generation is what
 * questions of doubt are measured against.
 */
#include "runtime_qt/gdb/sync/sync_process_recovery_info.h"

#include <QDateTime>
#include <QDir>
#include <QFileInfo>

#include <atomic>

namespace VorlRuntimeQt {
namespace {

constexpr char s_sync_geodatabase_request_recovery_info_dir[] = "SyncGeodatabaseRequest";
constexpr char s_sync_parameters_recovery_filename[] = "SyncParameters";
constexpr char s_geodatabase_file_recovery_filename[] = "GeodatabaseFile";
constexpr char s_sync_process_recovery_filename[] = "SyncProcessRecoveryInfo";
constexpr char s_sync_run_recovery_filename[] = "SyncRun";

// Whoever undoes edits of a table raises the generation of an upload without an answer by one. That
// of another upload is a later moment, in milliseconds.
constexpr qint64 most_undoings = 100;

// The geodatabases of one folder may begin their syncs within a millisecond.
qint64 unique_start_time() {
    // Two calls at 5000 give 5000 and 5001. If another thread comes first, seen is refreshed and
    // the time is reckoned again. This holds within one process only, which is why begin() looks
    // for existing files as well.
    static std::atomic<qint64> latest = 0;
    qint64 seen = latest, time = 0;
    do
        time = std::max(seen + 1, QDateTime::currentMSecsSinceEpoch());
    while (!latest.compare_exchange_weak(seen, time));
    return time;
}

// Those of the same replica, with the service at other addresses.
std::vector<Recovery_folder> folders_beside(const Recovery_folder& folder) {
    const QFileInfo own(folder.path());
    const QDir kind = own.dir();
    // The name ends in a hash of the address, which is cut off: "ab-cd-77" gives "ab-cd-". The
    // hyphen stays, so that an id which merely begins alike does not match.
    const QString replica = own.fileName().section('-', 0, -2) + '-';
    std::vector<Recovery_folder> others;
    for (const QString& name : kind.entryList(QDir::Dirs)) {
        if (name.startsWith(replica) && name != own.fileName())
            others.emplace_back(QFileInfo(kind.path()).path(), kind.dirName(), name);
    }
    return others;
}

} // namespace

auto Sync_process_recovery_info::Steps::record() -> const Record<Steps>& {
    using Row = Record<Steps>::Row;
    static const Record<Steps> rows{
        Row("uploadId", &Steps::upload_id),
        Row("clientDeltaPath", &Steps::client_delta_path),
        Row("createdClientDelta", &Steps::created_client_delta),
        Row("uploadedClientDelta", &Steps::uploaded_client_delta),
        Row("acknowledgedUpload", &Steps::acknowledged_upload),
        Row("syncComplete", &Steps::sync_complete),
        Row("syncStatusUrl", &Steps::sync_status_url),
    };
    return rows;
}

auto Sync_process_recovery_info::Run::record() -> const Record<Run>& {
    using Row = Record<Run>::Row;
    // The constructor and learn_from_other_address_() look for isAsked in the raw text of the
    // file, so that key cannot be renamed here alone.
    static const Record<Run> rows{
        Row("startTime", &Run::start_time),
        Row("uploadGeneration", &Run::upload_generation),
        Row("formerGeneration", &Run::former_generation),
        Row("isAsked", &Run::is_asked),
        Row("refusals", &Run::refusals),
        Row("unansweredGeneration", &Run::unanswered_generation),
        Row("isInDoubt", &Run::is_in_doubt),
        Row("doubtfulGeneration", &Run::doubtful_generation),
        Row("uploadItem", &Run::upload_item),
        Row("uploadedParts", &Run::uploaded_parts),
        Row("uploadedBytes", &Run::uploaded_bytes),
        Row("deltaChecksum", &Run::delta_checksum),
    };
    return rows;
}

Recovery_folder Sync_process_recovery_info::folder_of(const QString& root,
                                                      const QString& replica_id,
                                                      const QString& url) {
    return {root, s_sync_geodatabase_request_recovery_info_dir,
            replica_id + '-' + QString::number(qHash(url))};
}

auto Sync_process_recovery_info::records_at(const QString& root, const QString& path)
    -> std::multimap<QUuid, Sync_process_recovery_info> {
    std::multimap<QUuid, Sync_process_recovery_info> records;
    const char* const kind = s_sync_geodatabase_request_recovery_info_dir;
    const QDir folder(root + '/' + kind);
    for (const QString& name : folder.entryList(QDir::Dirs | QDir::NoDotAndDotDot)) {
        const Recovery_folder record(root, kind, name);
        // Paths are compared as text. A replica recorded at several addresses has several entries
        // under one id, hence the multimap.
        if (record.read(s_geodatabase_file_recovery_filename) == path)
            records.emplace(QUuid(name.section('-', 0, -2)),
                            Sync_process_recovery_info(record, path));
    }
    return records;
}

Sync_process_recovery_info::Sync_process_recovery_info(const Recovery_folder& folder,
                                                       const QString& geodatabase_path)
    : folder_(folder), geodatabase_path_(geodatabase_path) {
    parameters_.fromJson(folder_.read(s_sync_parameters_recovery_filename));
    steps_.fromJson(folder_.read(s_sync_process_recovery_filename));
    const QString run = folder_.read(s_sync_run_recovery_filename);
    if (run.isEmpty())
        learn_from_other_address_();
    else
        run_.fromJson(run);
    // Earlier versions don't note whether the service was asked to apply the upload.
    if (!steps_.upload_id.isEmpty() && !steps_.acknowledged_upload && !run.contains("isAsked")) {
        run_.is_asked = run_.is_in_doubt = true;
        run_.doubtful_generation = run_.upload_generation;
    }
}

void Sync_process_recovery_info::learn_from_other_address_() {
    for (const Recovery_folder& folder : folders_beside(folder_)) {
        const QString text = folder.read(s_sync_run_recovery_filename);
        Run run;
        run.fromJson(text);
        // The latest upload wins, as run_ holds the best one so far: of 1000, 3000 and 2000, 3000
        // stays.
        if (!text.contains("isAsked") || run.upload_generation <= run_.upload_generation)
            continue;
        // Only the generations and the doubt carry over. The start time stays 0, so
        // can_be_taken_up() refuses this record, and remove() looks for no deltas.
        run_ = {};
        run_.upload_generation = run.upload_generation;
        run_.former_generation = run.former_generation;
        run_.unanswered_generation =
            run.is_asked ? run.upload_generation : run.unanswered_generation;
        run_.is_in_doubt = run.is_in_doubt;
        run_.doubtful_generation = run.doubtful_generation;
    }
}

bool Sync_process_recovery_info::can_be_taken_up(const SyncGeodatabaseParameters& parameters,
                                                 qint64 upload_generation) const {
    if (run_.start_time <= 0 || run_.upload_generation != upload_generation ||
        folder_.read(s_geodatabase_file_recovery_filename) != geodatabase_path_)
        return false;
    // Before the service is asked, an upload id or a delta serves only the same parameters. Once
    // it is asked or the job is submitted, the parameters no longer count.
    return steps_.sync_complete || run_.is_asked ||
           ((!steps_.upload_id.isEmpty() || has_client_delta()) && parameters == parameters_);
}

void Sync_process_recovery_info::begin(const SyncGeodatabaseParameters& parameters,
                                       qint64 upload_generation) {
    // This must come first, since it finds the old deltas by the old start time.
    remove();
    parameters_ = parameters;
    steps_.clear();
    // An asked upload is noted as unanswered before its generation is overwritten: asked at 1000
    // and begun anew at 2000, it leaves 1000 in unanswered_generation. The doubt stays as it is.
    if (run_.is_asked)
        run_.unanswered_generation = run_.upload_generation;
    run_.is_asked = false;
    run_.refusals = 0;
    run_.delta_checksum.clear();
    run_.upload_generation = upload_generation;
    run_.former_generation = 0;
    // Files of an earlier process may bear this time, so another is drawn until neither delta
    // exists. Below, the run is written last, because can_be_taken_up() goes by its start time.
    do
        run_.start_time = unique_start_time();
    while (QFile::exists(client_delta_path()) || QFile::exists(server_delta_path()));

    // Old steps that could not be removed must not pass for those of this run.
    if (folder_.write(s_sync_process_recovery_filename, steps_.toJson()) &&
        folder_.write(s_sync_parameters_recovery_filename, parameters_.toJson()) &&
        folder_.write(s_geodatabase_file_recovery_filename, geodatabase_path_))
        folder_.write(s_sync_run_recovery_filename, run_.toJson());
}

void Sync_process_recovery_info::remove_deltas_() const {
    for (const char* ending : {"", ".part", ".part.part", "-journal"}) {
        QFile::remove(client_delta_path() + ending);
        QFile::remove(server_delta_path() + ending);
    }
}

void Sync_process_recovery_info::remove() const {
    if (run_.start_time > 0) {
        remove_deltas_();
        // The next path is counted from the files that exist, so it is asked for before they are
        // removed: with two of them it is others2, and afterwards it would be others0.
        for (const char* ending : {".part", ".part.part"})
            QFile::remove(next_others_delta_path() + ending);
        // The last one first: who is killed in between finds only an unbroken row of them again.
        QStringList others = others_delta_paths();
        while (!others.isEmpty())
            QFile::remove(others.takeLast());
    }
    // The steps go first, as the rest means nothing without them.
    QFile::remove(folder_.path() + '/' + s_sync_process_recovery_filename);
    folder_.remove();
}

void Sync_process_recovery_info::remove_all() const {
    for (const Recovery_folder& folder : folders_beside(folder_))
        Sync_process_recovery_info(folder, geodatabase_path_).remove();
    remove();
}

void Sync_process_recovery_info::give_up_job() {
    if (!run_.is_asked && run_.unanswered_generation == 0)
        return begin(parameters(), run_.upload_generation);
    // What others had changed stays on the disk here, whereas begin() would remove it. An asked
    // upload keeps its id and can be named again. One that was not asked loses its steps, and the
    // run still knows the older one without an answer.
    remove_deltas_();
    steps_.sync_status_url.clear();
    steps_.sync_complete = false;
    if (!run_.is_asked)
        steps_.clear();
    update_file_();
}

// Whether the geodatabase has made no other upload since.
bool Sync_process_recovery_info::is_of_(qint64 upload_generation) const {
    // With 1000 recorded, 1000 to 1100 pass for the same upload, and 1101 for another. The former
    // generation counts too, as a process may end after the new one is recorded and before the
    // geodatabase has it. Without a start time, a generation learned from another address is
    // enough.
    return (run_.start_time > 0 || run_.upload_generation > 0) &&
           ((upload_generation >= run_.upload_generation &&
             upload_generation - run_.upload_generation <= most_undoings) ||
            (run_.former_generation > 0 && upload_generation == run_.former_generation));
}

bool Sync_process_recovery_info::may_have_arrived(qint64 upload_generation) const {
    return !is_of_(upload_generation) || run_.is_in_doubt;
}

qint64 Sync_process_recovery_info::doubtful_generation(qint64 upload_generation) const {
    if (!may_have_arrived(upload_generation))
        return 0;
    // If 2000 is recorded and the doubt is at 1000, the answer is 1000. If the doubt is at 2000 as
    // well, the caller's own generation comes back, even when undoings have raised it to 2003.
    const bool is_earlier = is_of_(upload_generation) && run_.doubtful_generation > 0 &&
                            run_.doubtful_generation < run_.upload_generation;
    return is_earlier ? run_.doubtful_generation : upload_generation;
}

void Sync_process_recovery_info::set_in_doubt() {
    run_.is_in_doubt = true;
    run_.doubtful_generation = run_.upload_generation;
    folder_.write(s_sync_run_recovery_filename, run_.toJson());
}

void Sync_process_recovery_info::set_asked() {
    // The old values are kept in memory only, so take_back_asking() and note_refusal() must follow
    // on this same object. After a first request without an answer they are already true, and a
    // refusal of the second leaves the doubt about the first.
    was_asked_ = std::exchange(run_.is_asked, true);
    was_in_doubt_ = std::exchange(run_.is_in_doubt, true);
    former_doubtful_generation_ = std::exchange(run_.doubtful_generation, run_.upload_generation);
    folder_.write(s_sync_run_recovery_filename, run_.toJson());
}

void Sync_process_recovery_info::take_back_asking() {
    run_.is_asked = was_asked_;
    run_.is_in_doubt = was_in_doubt_;
    run_.doubtful_generation = former_doubtful_generation_;
    folder_.write(s_sync_run_recovery_filename, run_.toJson());
}

void Sync_process_recovery_info::note_refusal() {
    // Only the doubt goes back to what it was. The upload still counts as asked, so the record can
    // be taken up with other parameters.
    ++run_.refusals;
    run_.is_in_doubt = was_in_doubt_;
    run_.doubtful_generation = former_doubtful_generation_;
    folder_.write(s_sync_run_recovery_filename, run_.toJson());
}

void Sync_process_recovery_info::set_upload_generation(qint64 generation) {
    if (generation == run_.upload_generation)
        return;
    run_.former_generation = std::exchange(run_.upload_generation, generation);
    folder_.write(s_sync_run_recovery_filename, run_.toJson());
}

void Sync_process_recovery_info::set_created_client_delta(const QByteArray& checksum) {
    // The geodatabase has the new generation by now, so the former one no longer counts. The run
    // is written with the checksum and without old progress before the step is, so a delta
    // recorded as created has its checksum beside it.
    run_.former_generation = 0;
    run_.delta_checksum = QString::fromLatin1(checksum.toHex());
    set_upload_state({});
    steps_.client_delta_path = client_delta_path();
    steps_.created_client_delta = true;
    update_file_();
}

bool Sync_process_recovery_info::has_client_delta() const {
    return steps_.created_client_delta && !steps_.uploaded_client_delta &&
           !run_.delta_checksum.isEmpty() && QFile::exists(client_delta_path());
}

Upload_state Sync_process_recovery_info::upload_state() const {
    return {run_.upload_item, run_.uploaded_parts, run_.uploaded_bytes,
            QByteArray::fromHex(run_.delta_checksum.toLatin1())};
}

void Sync_process_recovery_info::set_upload_state(const Upload_state& state) {
    run_.upload_item = state.item_id;
    run_.uploaded_parts = state.parts;
    run_.uploaded_bytes = state.bytes;
    folder_.write(s_sync_run_recovery_filename, run_.toJson());
}

void Sync_process_recovery_info::set_upload_client_delta_done(const QString& upload_id) {
    steps_.upload_id = upload_id;
    steps_.created_client_delta = steps_.uploaded_client_delta = true;
    update_file_();
}

void Sync_process_recovery_info::set_sync_complete(const QString& status_url) {
    steps_.sync_status_url = status_url;
    steps_.sync_complete = true;
    update_file_();
}

void Sync_process_recovery_info::set_acknowledged_upload() {
    // The doubt goes first: if the process ends between the two files, the run already denies it,
    // and the step is merely still open.
    run_.is_asked = false;
    run_.unanswered_generation = 0;
    run_.is_in_doubt = false;
    run_.doubtful_generation = 0;
    folder_.write(s_sync_run_recovery_filename, run_.toJson());
    steps_.acknowledged_upload = true;
    update_file_();
}

QString Sync_process_recovery_info::delta_path_(const QString& sender) const {
    return QFileInfo(geodatabase_path_).absolutePath() + '/' + sender + "_delta_" +
           QString::number(run_.start_time) + ".geodatabase";
}

QStringList Sync_process_recovery_info::others_delta_paths() const {
    QStringList paths;
    // The row ends at the first number without a file, so a gap would hide those after it.
    for (QString path; QFile::exists(path = delta_path_("others" + QString::number(paths.size())));)
        paths.append(path);
    return paths;
}

QString Sync_process_recovery_info::next_others_delta_path() const {
    return delta_path_("others" + QString::number(others_delta_paths().size()));
}

void Sync_process_recovery_info::update_file_() const {
    folder_.write(s_sync_process_recovery_filename, steps_.toJson());
}

} // namespace VorlRuntimeQt
