#pragma once

#include "runtime_qt/gdb/service/cache_turns.h"
#include "runtime_qt/gdb/service/layer_requests.h"
#include "runtime_qt/gdb/service/unanswered_edits.h"
#include "runtime_qt/gdb/tables/geodatabase_feature_table.h"
#include "utility_qt/network_retry.h"

#include <deque>
#include <map>
#include <mutex>

class QTemporaryDir;

namespace VorlRuntimeQt {

// A feature service table is one layer of a feature service, seen through a local cache. All that a
// local table does works on that cache, which fills as a layer draws it and as the service is
// queried. The cache is temporary: edits that were not applied end with the table.
class GeodatabaseFeatureServiceTable : public GeodatabaseFeatureTable {
    Q_OBJECT

public:
    // A data request asks for the rows of an area, but for those that the cache has there.
    struct Data_request {
        QList<qint64> existing_row_ids;
        Envelope::Box envelope;
    };

    // A mailbox takes requests from any thread, and drops them once the table is gone.
    class Mailbox {
    public:
        void post(const Data_request& request);

    private:
        friend GeodatabaseFeatureServiceTable;

        std::mutex mutex_;
        GeodatabaseFeatureServiceTable* table_ = nullptr;
    };

    explicit GeodatabaseFeatureServiceTable(QObject* parent = nullptr)
        : GeodatabaseFeatureServiceTable({}, nullptr, parent) {}
    explicit GeodatabaseFeatureServiceTable(const QString& url, QObject* parent = nullptr)
        : GeodatabaseFeatureServiceTable(url, nullptr, parent) {}
    GeodatabaseFeatureServiceTable(const QString& url, UserCredentials* credentials,
                                   QObject* parent = nullptr);
    ~GeodatabaseFeatureServiceTable() override;

    FeatureTableType featureTableType() const override {
        return FeatureTableType::GeodatabaseFeatureServiceTable;
    }

    QString reasonWithoutData(const QString& usual) const override;

    // These four can be set only until the table is initialized. An initialization that is under
    // way begins anew with them.
    QString url() const { return url_; }
    void setUrl(const QString& url);
    void setCredentials(UserCredentials* credentials) override;
    bool isUseAdvancedSymbology() const { return useAdvancedSymbology_; }
    void setUseAdvancedSymbology(bool use);

    // The spatial reference of the cache; without one it gets the service's.
    SpatialReference requestedSpatialReference() const { return requestedReference_; }
    void setSpatialReference(const SpatialReference& reference);

    // Which features are fetched. Setting it empties the cache at once, and keeps the edits.
    QString definitionExpression() const { return definitionExpression_; }
    void setDefinitionExpression(const QString& where);

    // With 2, a layer's request is widened by its own width and height on every side. At least 1.
    double bufferFactor() const { return bufferFactor_; }
    void setBufferFactor(double factor) { bufferFactor_ = factor >= 1 ? factor : 1; }

    // Reads the layer's description and sends `initializeComplete`. After a failure it can be tried
    // again. The blocking forms also return the error, which is empty on success.
    void initialize();
    void initialize(const SpatialReference& reference);
    QString initializeAndWait();
    QString initializeAndWait(const SpatialReference& reference);
    bool isInitializing() const {
        return initialization_.is_running() && !isQuiet_ && !isPreparing_;
    }
    // Reads the description in advance, where the spatial reference is yet to be known. A failure
    // is reported, and mended, like one of `initialize`, which then goes on from here.
    void prepare();

    // Whether features that were asked for are on their way into the cache.
    bool isFetching() const { return fill_.is_running(); }

    // Tells what the table lacks for want of the network: its description, or the features that
    // were asked for last. It asks for them again, and reports no such failure twice.
    NetworkRetry& retry() { return retry_; }

    // The present id of a row, which may be known by the one it had before its upload; or -1.
    qint64 lookupObjectId(qint64 id) const;

    // Fetches `area` anew, or else the one that was asked for last. All that the cache has stays
    // until the service has answered, and goes then; what a user has seen who has signed out since
    // goes at once. Without `preserveEdits`, so do the edits made until now.
    void refreshFeatures(bool preserveEdits, const Envelope& area = {});

    void clearEdits() override;

    const std::shared_ptr<Mailbox>& mailbox() const { return mailbox_; }

    // These ask the service, the last two only if the cache has no answer, and keep what it says.
    // So the first also waits for an initialization that is under way or waits for the network, and
    // fails if that cannot reach the service.
    void queryServiceFeatures(const Query& query);
    void queryAttachmentInfos(qint64 featureId) override;
    void retrieveAttachment(qint64 featureId, qint64 attachmentId) override;
    // Whether the last answer to `queryAttachmentInfos` had only those that were edited here, for
    // want of the network.
    bool isAttachmentListPartial(qint64 featureId) const {
        return partlyListedFeatures_.contains(featureId);
    }

    // These send the pending edits, one call after the other. An edit stays pending unless the
    // service says that it has made it. Attachments of new features need those to be sent first.
    // Once the user has signed out, nothing more goes out for the calls that he has made.
    void applyFeatureEdits() { queueUpload(Edits::features); }
    void applyAttachmentEdits() { queueUpload(Edits::attachments); }
    // But for the edits that users have left behind who have signed out.
    void applyOwnAttachmentEdits() { queueUpload(Edits::ownAttachments); }

    bool isApplying() const { return !uploads_.empty(); }

    // For an owner that goes while edits are being sent: the table lives on until that has ended.
    // Only the log tells then of what was refused. If the app ends, so does the table.
    void finishApplying(bool isAppEnding);

    // Whether the last attempt has left it open if the service took some attachment.
    bool hasAttachmentsInDoubt() const { return hasAttachmentsInDoubt_; }

signals:
    // Whoever waits for what `prepare` leaves open, or for the end of the initialization, looks
    // again.
    void preparationChanged();

    // Why the features that were asked for last are missing, unless the network is to blame. Empty
    // once they have come.
    void fetchError(const QString& reason);

    // The receiver owns the result.
    void queryServiceFeaturesComplete(VorlRuntimeQt::FeatureResult* result);
    void queryServiceFeaturesError(const VorlRuntimeQt::ServiceError& error);

    // With the edits that were refused, and a text if the whole attempt has failed. All that were
    // sent are listed then; with none, nothing was sent, or the device had no room for what came of
    // it, with which the next call begins. An error says if an outcome is unknown.
    void applyFeatureEditsComplete(const QList<VorlRuntimeQt::GeodatabaseEditError>& result,
                                   const QString& error);
    void applyAttachmentEditsComplete(const QList<VorlRuntimeQt::GeodatabaseEditError>& result,
                                      const QString& error);

private:
    enum class Edits { features, attachments, ownAttachments };

    struct Upload {
        Edits edits;
        std::stop_token user; // who has asked for it
    };

    using Versions = std::map<qint64, std::int64_t>; // of rows, by their ids

    struct Upload_outcome {
        QList<GeodatabaseEditError> errors;
        QString failure;
        bool isInDoubt = false;
    };

    struct Cache_reply;

    Service_request service() const { return {url_, sharedCredentials_}; }
    // Edits that people have sent wait for a busy service.
    Service_request uploadService() const {
        return service().waits_if_put_off().ends_with_sign_in();
    }
    bool waitsForChange(qint64 id) const override {
        return missingVersions_.contains(id) || disputedVersions_.contains(id);
    }
    bool acceptsSetting();
    void startInitialization(bool isQuiet);
    Job<> initialize_();
    void settleRefusal();
    void askAgain();
    void leaveUser();
    QString whyNotInitialize() const;

    Job<Cache_reply> fetchForCache(Job<QByteArray> (*fetch)(Service_request),
                                   Service_request request);
    Service_request rowsRequest(Query query) const;
    Job<> forgetMissingRows();
    void forgetAttachmentLists(const std::vector<std::int64_t>& ids);
    void cancelFill();
    void emptyCache();
    bool undoEdits();
    void undoPendingEdits();
    void noteRowsOfFormerUser();
    void noteAttachmentsOfFormerUser();
    void processRequest(const Data_request& request);
    void setFetchError(const QString& reason);
    Job<> fillCache(Query query, QSet<qint64> present);
    Job<QByteArray> fetchRows(Query query);
    Job<> finishInitialization();
    Job<std::unique_ptr<FeatureResult>> queryService(Query query);
    Job<QList<AttachmentInfo>> listAttachments(qint64 featureId, bool mustAsk);
    Job<std::unique_ptr<GeodatabaseAttachment>> fetchAttachment(qint64 featureId,
                                                                qint64 attachmentId);

    void queueUpload(Edits edits);
    void startUpload();
    bool hasUploaderLeft() const { return uploads_.front().user.stop_requested(); }
    template <class T>
    Job<T> asUploader(Job<T> request);
    void endUpload(const Upload_outcome& outcome);
    Job<Upload_outcome> upload(Edits edits);
    Job<> storeOutcome();
    Job<Upload_outcome> uploadFeatures(bool hasArrived);
    QList<Query> queriesForGlobalIds(const QStringList& globalIds) const;
    Job<QList<QByteArray>> askForRows(QList<Query> queries);
    Job<bool> settleUnansweredEdits();
    Job<bool> followReturnedFeatures(QList<qint64> ids);
    Job<bool> noteMissingFeatures(QSet<qint64> ids);
    Job<Upload_outcome> uploadAttachments(bool hasArrived, bool isOwnOnly);
    Job<std::optional<FeatureEditResult>> sendAttachmentEdit(GeodatabaseEditError edit,
                                                             QSet<qint64> knownIds);
    Job<FeatureEditResult> sendNewAttachment(GeodatabaseEditError edit, Attachment_file file,
                                             QSet<qint64> knownIds);
    Job<FeatureEditResult> deleteLostAttachment(qint64 id);
    bool isReplacedByOthers(const AttachmentInfo& former,
                            const QList<AttachmentInfo>& listed) const;

    QString url_;
    Shared_credentials sharedCredentials_;
    SpatialReference requestedReference_;
    QString definitionExpression_;
    bool useAdvancedSymbology_ = false;
    double bufferFactor_ = 1;

    std::shared_ptr<QTemporaryDir> cacheFolder_;
    Job_handle initialization_;
    int initializationNumber_ = 0;
    std::optional<Job_failure> lostInitialization_; // since then the table waits for the network
    bool isQuiet_ = false;                          // the table has begun it by itself
    bool isPreparing_ = false;                      // no cache is made before `initialize`
    int settingsVersion_ = 0;

    const std::shared_ptr<Mailbox> mailbox_ = std::make_shared<Mailbox>();
    Job_handle fill_;
    int fillNumber_ = 0; // tells the latest from those that were cancelled
    std::optional<Data_request> pendingRequest_;
    std::optional<Data_request> missedRequest_; // the latest, if it failed
    QList<qint64> arrivedIds_; // of the rows that the cache has of the latest request's
    Envelope::Box lastRequestEnvelope_;
    QString fetchError_;
    std::stop_source user_;            // stops when he signs out, and is then that of the next
    bool isOfFormerUser_ = false;      // what the cache has, until it is refreshed
    QSet<qint64> rowsOfFormerUser_;    // that have stayed for their edits
    Versions attachmentsOfFormerUser_; // that were edited, and not sent
    bool isStale_ = false;             // the next answer replaces all that the cache has

    std::deque<Upload> uploads_;                  // the first is running
    std::function<Stored_outcome()> openOutcome_; // of an upload, while that is to be done
    bool hasAttachmentsInDoubt_ = false;
    QSet<qint64> listedFeatures_;       // those whose attachments the cache has wholly
    QSet<qint64> partlyListedFeatures_; // by the ids that were asked about
    Lost_attachments lostAttachments_;
    Lost_attachments sentAttachments_; // by the present upload, whose end gives them their new ids
    std::map<qint64, QList<Sent_file>> unansweredFiles_; // sent in place of those attachments
    QSet<qint64> missingIds_;  // of features that the service has deleted, and the cache may have
    Versions missingVersions_; // of those where an edit was refused for that
    Unanswered_edits unansweredEdits_;
    Versions disputedVersions_; // of rows that are sent only once they are changed again
    Former_values disputedValues_;

    NetworkRetry retry_;
    Cache_turns turns_;
    Job_runner serviceJobs_{this};
};

} // namespace VorlRuntimeQt
