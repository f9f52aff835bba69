#pragma once

#include "core/geodatabase/sync/sync_records.h"
#include "runtime_qt/gdb/sync/file_claim.h"
#include "runtime_qt/gdb/sync/generate_geodatabase_parameters.h"
#include "runtime_qt/gdb/sync/geodatabase_sync_status_info.h"
#include "runtime_qt/gdb/sync/row_questions.h"
#include "runtime_qt/gdb/tables/geodatabase.h"
#include "runtime_qt/gdb/tables/geodatabase_edit_error.h"

namespace VorlRuntimeQt {

// Tells how the service's fields differ from those of the file. Says nothing if they don't.
void log_changed_fields(const QString& path, const QString& changes);

// A Replica is the sync state of a geodatabase. It keeps the file open, and any thread may use it,
// so this is what a job takes along. All that fails throws.
class Replica {
public:
    using Edit_errors = QList<GeodatabaseEditError>;
    using Refusals = std::vector<Core_gdb::Sync_error>;

    explicit Replica(const Geodatabase& geodatabase);

    // Without links, so the same for all who have the file open.
    QString path() const { return path_; }

    // Holds the claim for as long as a copy lives: work on the pool may outlast its job.
    void keep(File_claim claim) { claim_ = std::move(claim); }

    // A geodatabase that is not valid answers these like one that is no replica.
    bool is_sync_enabled() const;
    bool has_local_edits() const;
    QString service_url() const;
    SyncGeodatabaseParameters sync_geodatabase_parameters() const;
    GenerateGeodatabaseParameters register_parameters() const;

    // The same request, from where the replica is now, and by the id that it has now.
    SyncGeodatabaseParameters with_present_state(SyncGeodatabaseParameters request) const;

    // Writes the edits that are not acknowledged, of the layers that the request lets upload, to a
    // new file, and makes that the latest upload. Returns its generation; 0, and no file, if there
    // are none. Edits that were undone end, unless the service may have them from the upload of
    // `unanswered`, a generation, or 0 for none. `announce` hears of the generation just before the
    // geodatabase has it.
    qint64 create_client_delta(
        const SyncGeodatabaseParameters& request, qint64 unanswered, const QString& path,
        const std::function<void(qint64)>& announce = [](qint64) {}) const;

    // What was added with the upload of this generation and deleted since is a deletion from now
    // on, as the service may have it. Whoever moves the edits to another copy finds it among those.
    void keep_deletions_since(qint64 generation) const;

    // Whether the next upload would replace what others may have changed since the last sync.
    bool may_replace_others_edits() const;

    // Nothing if only a delta can tell what others may lose by an upload, as by a deletion, or if
    // that is as soon fetched.
    std::optional<Row_questions> questions_for_changed_rows() const;

    // Whether the latest upload, which has had no answer, replaces what others may have changed.
    bool upload_replaces_rows(bool with_files) const;

    // Whether it would replace what this delta of the service has, or delete what that has for
    // features that are deleted here.
    bool would_replace_rows_of(const QString& delta_path) const;

    // Takes back the deletions of features on which others have worked since, as this delta tells.
    // Returns whether there are any. Then the latest upload is forgotten if it cannot have arrived,
    // and otherwise another one must take its place.
    bool return_features_in(const QString& delta_path, bool may_have_arrived) const;

    // No upload after this one was ever applied; nor was any since the last answer, if it is 0.
    void forget_uploads_after(qint64 generation) const;

    // What a delta carries, for the log: the counts and the first rows for each table, by their
    // object ids here. Rows that are not here go by their global ids.
    QString contents_of(const QString& delta_path) const;

    // How the service's fields in this delta differ from those here, for the log.
    QString changed_fields_in(const QString& delta_path) const;

    // The layers that the request lets download and whose fields take only some values, by their
    // ids.
    QList<int> layers_with_domains(const SyncGeodatabaseParameters& request) const;

    // Which values these are now, and the types, come from the layer's description by the service.
    void renew_domains(int layer_id, const QVariantMap& description) const;

    // Tells the latest upload from every other, and from itself before its edits were undone.
    qint64 upload_generation() const;
    bool has_unanswered_upload() const;

    // The uploaded edits that the service has refused, as its delta tells.
    Refusals read_refusals(const QString& delta_path) const;

    // Whether the latest upload may have brought features back that the service had deleted. This
    // answer to it cannot tell, but what is new at the service since the last download does.
    bool may_have_returned_features(const QString& delta_path, const Refusals& refusals) const;

    // Such a feature lacks its parts there. They are kept for the next upload. Without the second
    // path, only a snapshot tells of any.
    void hold_returned_parts(const QString& delta_path, const QString& since_download,
                             const Refusals& refusals) const;

    // What others had changed before the latest upload took effect, as the `earlier` deltas tell,
    // and it has gone over, is an edit from now on. Returns whether there is any. The path of its
    // answer is empty if that has no delta. To be called before the upload is acknowledged; doing
    // it twice changes nothing.
    bool restore_overtaken_edits(const QStringList& earlier, const QString& delta_path) const;

    // Whether any of the refused rows has been edited since the latest upload.
    bool has_corrections_of(const Refusals& refusals) const;

    // The service has taken the latest upload, for the layers that the request let it take, but for
    // what it has refused. That stays pending. Doing this twice changes nothing. False, and nothing
    // changes, if the upload is no longer the one of that generation.
    bool acknowledge_upload(const SyncGeodatabaseParameters& request, const Refusals& refusals,
                            qint64 generation) const;

    // The service gives no answer for the latest upload, but has made this delta since, and the
    // `earlier` ones before. If that shows that the service has the upload, this acknowledges it,
    // but for what is missing there, and restores what it has gone over. If not, and the upload is
    // given up, what others may have corrected in it is not to be sent again.
    bool find_upload(const SyncGeodatabaseParameters& request, qint64 generation,
                     const QStringList& earlier, const QString& delta_path, bool is_given_up) const;

    // Removes what no sync needs any more after that.
    void trim() const;

    // All that stays pending with a reason: the refusals of one upload, and what no upload carries
    // until somebody changes it.
    Edit_errors edits_left(const Refusals& refusals) const;

    // They are handed over. What somebody changes from now on is an answer to them.
    void note_told() const;

    // Whether edits can go with another upload that were left out of one, or that the answer to the
    // one of this generation has left pending for no reason of their own.
    bool has_free_edits(const Refusals& refusals, qint64 generation) const;

    // Applies the service's delta, and notes in the result what that has come to. Rows that are
    // passed over for their local edits are none that could not be stored.
    void sync_server_delta(const QString& delta_path, Sync_result& result) const;

    // Stores the id that a finished job reports, and the server generations of the layers that the
    // request let download. Others have yet to get what the service had before.
    void set_sync_geodatabase_parameters(const GeodatabaseSyncStatusInfo& status,
                                         const SyncGeodatabaseParameters& request) const;

private:
    File_claim claim_;
    std::shared_ptr<Core_cache> cache_;
    QString path_;
};

} // namespace VorlRuntimeQt
