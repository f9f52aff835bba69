#pragma once

#include "runtime_qt/core/recovery_folder.h"
#include "runtime_qt/gdb/sync/sync_geodatabase_parameters.h"
#include "runtime_qt/network/messages.h"

#include <QUuid>

#include <map>

namespace VorlRuntimeQt {

// This is the record of how far one sync has come. Every step is on the disk when its setter
// returns, so a later sync of the same geodatabase can go on from there.
//
// A step that was taken but not recorded is taken again, which loses nothing: edits stay pending
// until they are acknowledged, and the service matches them by their global ids.
class Sync_process_recovery_info {
public:
    // Where the syncs of a replica with that service are recorded.
    static Recovery_folder folder_of(const QString& root, const QString& replica_id,
                                     const QString& url);

    // Reads what the folder holds for that geodatabase, if anything. Otherwise it learns from a
    // sync at another address of the service whether that may have the edits.
    Sync_process_recovery_info(const Recovery_folder& folder, const QString& geodatabase_path);

    // What is recorded for the geodatabase at that path, by the ids of its replicas: others may
    // have lain there before.
    static std::multimap<QUuid, Sync_process_recovery_info> records_at(const QString& root,
                                                                       const QString& path);

    // Whether a sync with these parameters should go on from the record. Once its job is submitted,
    // or may be, that is so for any parameters, but never when the geodatabase has made another
    // upload since: the job's success would acknowledge that one.
    bool can_be_taken_up(const SyncGeodatabaseParameters& parameters,
                         qint64 upload_generation) const;

    // Drops what is recorded, but for the upload that is unanswered, and records a sync that has
    // done nothing yet.
    void begin(const SyncGeodatabaseParameters& parameters, qint64 upload_generation);

    // With the deltas.
    void remove() const;
    // With what was recorded at other addresses, for a replica that is no more.
    void remove_all() const;

    // The recorded job is of no use. What the service may have taken is still remembered, and that
    // it has taken nothing, too.
    void give_up_job();

    SyncGeodatabaseParameters parameters() const { return parameters_; }

    // Beside the geodatabase.
    QString client_delta_path() const { return delta_path_("client"); }
    QString server_delta_path() const { return delta_path_("server"); }

    qint64 upload_generation() const { return run_.upload_generation; }
    // The geodatabase is about to have that upload, or has it now.
    void set_upload_generation(qint64 generation);
    void set_created_client_delta(const QByteArray& checksum);
    // Whether that upload has begun, or may have, and its file is still there.
    bool has_client_delta() const;

    // What the service has of the client's delta.
    Upload_state upload_state() const;
    void set_upload_state(const Upload_state& state);

    // What others had changed at the service each time that the upload was about to be named,
    // oldest first, and where the next of these goes. One may have only what is newer than the one
    // before. They stay until the upload is settled.
    QStringList others_delta_paths() const;
    QString next_others_delta_path() const;

    // Empty when there was nothing to upload.
    QString upload_id() const { return steps_.upload_id; }
    void set_upload_client_delta_done(const QString& upload_id);

    // The service is about to be asked to apply the upload. Until it has answered, nobody knows
    // whether it has: the same upload can be named again, as it takes effect once.
    void set_asked();
    // That request has never reached it.
    void take_back_asking();
    bool is_asked() const { return run_.is_asked; }

    // How often the service has refused to apply the upload, as a whole.
    int times_refused() const { return run_.refusals; }
    void note_refusal();

    // The service may have the edits up to the recorded upload, though no record has said so.
    void set_in_doubt();

    // Whether the service may have the edits up to this upload, or some of them, without having
    // said so. It has none if it has refused each at once.
    bool may_have_arrived(qint64 upload_generation) const;

    // The last upload with edits that the service may have so; 0 if there is none. It has refused
    // those after it at once, or was never asked to apply them.
    qint64 doubtful_generation(qint64 upload_generation) const;

    // The last upload that was given up without an answer; 0 if there is none.
    qint64 unanswered_generation() const { return run_.unanswered_generation; }

    // Whether the job has been submitted, not whether it has ended.
    bool sync_complete() const { return steps_.sync_complete; }
    QString sync_status_url() const { return steps_.sync_status_url; }
    void set_sync_complete(const QString& status_url);

    void set_acknowledged_upload();

private:
    struct Steps : Json_record<Steps> {
        static const Record<Steps>& record();

        QString upload_id;
        QString client_delta_path;
        bool created_client_delta = false;
        bool uploaded_client_delta = false;
        bool acknowledged_upload = false;
        bool sync_complete = false;
        QString sync_status_url;
    };

    struct Run : Json_record<Run> {
        static const Record<Run>& record();

        qint64 start_time = 0; // names the deltas
        qint64 upload_generation = 0;
        qint64 former_generation = 0; // which the geodatabase may still have; 0 if it has not
        bool is_asked = false;
        int refusals = 0;
        qint64 unanswered_generation = 0;
        bool is_in_doubt = false;
        qint64 doubtful_generation = 0; // in doubt; 0 for the latest one
        QString upload_item;
        int uploaded_parts = 0;
        qint64 uploaded_bytes = 0;
        QString delta_checksum;
    };

    void learn_from_other_address_();
    bool is_of_(qint64 upload_generation) const;
    QString delta_path_(const QString& sender) const;
    void update_file_() const;
    void remove_deltas_() const;

    Recovery_folder folder_;
    QString geodatabase_path_;
    SyncGeodatabaseParameters parameters_;
    Steps steps_;
    Run run_;
    // Before the service was last asked:
    bool was_asked_ = false, was_in_doubt_ = false;
    qint64 former_doubtful_generation_ = 0;
};

} // namespace VorlRuntimeQt
