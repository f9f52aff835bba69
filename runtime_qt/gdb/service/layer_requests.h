#pragma once

#include "runtime_qt/network/jobs/service_request.h"
#include "runtime_qt/services/feature_service/edit_results.h"

#include <QSet>

#include <map>

// The steps in which a job edits one layer of a feature service. Whatever changes something is sent
// at most once, and counts as done only if the reply says so.
namespace VorlRuntimeQt {

class Feature;
class SpatialReference;

// The two clauses joined by AND; one that is blank is left out.
QString join_where_clauses(const QString& first, const QString& second);

// A batch holds the edits of one request. The features are in their JSON form.
struct Edit_batch {
    QVariantList adds;
    QVariantList updates;
    QList<qint64> deletes;

    void add(const Feature& feature, const SpatialReference& reference);
    void update(const Feature& feature, const SpatialReference& reference, bool with_geometry);
};

// The results are those that the reply lists; an added feature's has its position.
struct Edit_batch_results {
    QList<FeatureEditResult> adds;
    QList<FeatureEditResult> deletes;
    QList<FeatureEditResult> updates;
};

// Whether the service will never answer such a question: it takes none, or not from this user.
bool is_refused_for_good(const Job_failure& failure);

// For an edit that a reply passes over in silence.
Job_failure unknown_edit_outcome();

Job<Edit_batch_results> send_edits(Service_request layer, Edit_batch batch);

// An attachment file is what an upload says of an attachment.
struct Attachment_file {
    QByteArray data;
    QString name;
    QString content_type;
};

// These take the layer's URL and credentials apart, as they make messages of their own. Without a
// `replaced` attachment the file is added. A reply without a result is an unknown outcome.
Job<FeatureEditResult> send_attachment(QUrl layer, Shared_credentials credentials,
                                       qint64 feature_id, Attachment_file file,
                                       std::optional<qint64> replaced);
Job<QList<FeatureEditResult>> send_attachment_deletes(QUrl layer, Shared_credentials credentials,
                                                      qint64 feature_id,
                                                      QList<qint64> attachment_ids);

// Deleting what the service does not have any more succeeds.
Job<FeatureEditResult> delete_attachment(Service_request layer, QUrl url,
                                         Shared_credentials credentials, qint64 feature_id,
                                         qint64 attachment_id);

FeatureEditResult successful_edit(qint64 id);

// The ids of the features that the service says it does not have; none if it says nothing.
Job<QSet<qint64>> find_missing_features(Service_request layer, QList<qint64> ids);

// A sent file tells a file from others, without its bytes.
struct Sent_file {
    Sent_file() = default;
    explicit Sent_file(const Attachment_file& file);
    bool operator==(const Sent_file&) const = default;

    QString name;
    qint64 size = 0;
    QByteArray digest;
};

// A lost attachment was added without an answer, perhaps more than once. A service gives
// attachments ids of its own, so only the file tells whether it has arrived.
struct Lost_attachment {
    qint64 feature_id = -1;
    QString feature_global_id;
    QSet<qint64> other_ids; // of attachments that are not this one
    QList<Sent_file> sent;
};

using Lost_attachments = std::map<qint64, Lost_attachment>; // by their ids in the cache

struct Found_attachment {
    qint64 id = -1;
    Sent_file file;
};

// What the service has of a feature, unless it gives no such list.
Job<std::optional<QList<AttachmentInfo>>> list_attachments(Service_request layer,
                                                           qint64 feature_id);

Job<std::optional<Found_attachment>> find_lost_attachment(Service_request layer, qint64 feature_id,
                                                          Lost_attachment lost);

// Takes those out of a feature's list that seem to be its lost ones, by name and size. Each of
// these accounts for one at most.
QList<AttachmentInfo> without_lost_attachments(const QList<AttachmentInfo>& listed,
                                               const QList<Lost_attachment>& lost);

// These are paths behind the layer's URL.
QString attachments_path(qint64 feature_id);
QString attachment_path(qint64 feature_id, qint64 attachment_id);

// A gateway's page is not taken for the file that `info` describes.
Service_request attachment_request(const Service_request& layer, qint64 feature_id,
                                   const AttachmentInfo& info);

// Of the reply to the first of those. Throws Job_failure if it has no list.
QList<AttachmentInfo> read_attachment_infos(const QByteArray& reply);

} // namespace VorlRuntimeQt
