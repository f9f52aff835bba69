#pragma once

#include "runtime_qt/core/job_runner.h"
#include "runtime_qt/gdb/tables/feature_table.h"
#include "runtime_qt/gdb/tables/geodatabase.h"
#include "runtime_qt/gdb/tables/geodatabase_attachment.h"
#include "runtime_qt/gdb/tables/geodatabase_edit_error.h"
#include "runtime_qt/gdb/tables/geodatabase_feature.h"
#include "runtime_qt/gdb/tables/geodatabase_feature_table_iterator.h"
#include "runtime_qt/gdb/tables/relationship.h"
#include "runtime_qt/services/feature_service/feature_layer_info.h"

namespace VorlRuntimeQt {

class QueryRelatedRecordsParameters;
class UserCredentials;

// A geodatabase feature table is one table of a local geodatabase. What it knows of itself comes
// from the description of the service's layer that it was made from, or else from its definition.
//
// Edits, those of attachments too, are on the disk when the call returns. One that cannot be stored
// as it was given is refused, with the reason in the log. Only heights follow the table: it drops
// those that it has no room for, a new shape without any gets the default one, and a point that is
// moved keeps its own. Queries run on other threads.
class GeodatabaseFeatureTable : public FeatureTable {
    Q_OBJECT

public:
    // Not bound to a geodatabase yet.
    explicit GeodatabaseFeatureTable(QObject* parent = nullptr);

    // Throws if the table's description cannot be read.
    GeodatabaseFeatureTable(Data_source_ptr source, Geodatabase* geodatabase, QObject* parent);
    ~GeodatabaseFeatureTable() override;

    // These bind it to the rows of that table, once, and send `initializeComplete`. Nothing happens
    // if there is no such table.
    void setGeodatabaseWithLayerId(Geodatabase* geodatabase, int layerId);
    void setGeodatabaseWithLayerName(Geodatabase* geodatabase, const QString& layerName);

    // Null until it is bound, and once the geodatabase is gone. The table works on without it.
    Geodatabase* geodatabase() const { return geodatabase_; }

    // Never null, but empty until the table is bound. Binding replaces it.
    FeatureLayerInfo* layerInfo() const { return info_; }

    // Whose features are the user's own. They stay the caller's, and can be set only before the
    // table is initialized. Null stands for nobody, at any time.
    UserCredentials* credentials() const;
    virtual void setCredentials(UserCredentials* credentials);

    // --- The description

    FeatureTableType featureTableType() const override {
        return FeatureTableType::GeodatabaseFeatureTable;
    }
    QString reasonWithoutData(const QString& usual) const override {
        return returnListener_ ? whyMissing() : usual;
    }
    QString tableName() const override { return info_->name(); }
    QString description() const override { return description_; }
    QString copyright() const override { return copyright_; }
    QString serviceDescription() const override { return serviceDescription_; }
    QString toString() const override;

    int featureServiceLayerId() const { return info_->featureLayerId(); }
    QString featureServiceLayerName() const { return info_->name(); }
    QString capabilities() const { return info_->capabilities(); }
    QString defaultDefinitionExpression() const { return info_->definitionExpression(); }

    bool hasGeometry() const override;
    GeometryType geometryType() const { return info_->geometryType(); }
    bool isEditable() const override {
        return isInitialized() && capabilities().contains("editing", Qt::CaseInsensitive);
    }
    bool isAllowGeometryUpdates() const {
        return isInitialized() && info_->isAllowGeometryUpdates();
    }
    bool hasAttachments() const { return info_->isHasAttachments(); }
    bool isTable() const { return !hasGeometry(); }
    bool isTimeAware() const { return false; }

    Field field(const QString& name) const override { return info_->field(name); }
    QList<Field> fields() const override { return info_->fields(); }
    QList<Field> editableAttributeFields() const;
    QString displayField() const { return info_->displayField(); }
    QString objectIdField() const { return info_->objectIdField(); }
    QString globalIdField() const;
    QString typeIdField() const { return info_->typeIdField(); }

    QList<FeatureTemplate> featureTemplates() const { return info_->templates(); }
    QList<FeatureType> featureTypes() const { return info_->subTypes(); }
    FeatureType featureType(const QString& id) const { return info_->subType(id); }
    QList<Relationship> relationships() const { return relationships_; }

    EditFieldsInfo editFieldsInfo() const { return info_->editFieldInfo(); }
    OwnershipBasedAccessControlForFeatures ownershipBasedAccessControlForFeatures() const {
        return info_->ownershipBasedAccessControlForFeatures();
    }

    // What the layer's own renderer draws the feature with.
    Symbol symbol(const Feature* feature) const;

    // --- Reading

    using FeatureTable::feature;
    GeodatabaseFeature* feature(qint64 id, const QList<Field>& fields) const override;
    GeodatabaseFeatureTableIterator* features(const QList<qint64>& ids) const override;
    bool checkFeatureExists(qint64 id) const;

    void queryIds(const Query& query) override;
    QList<qint64> queryIdsAndWait(const Query& query) override;
    void queryFeatures(const Query& query) override;
    virtual void queryRelated(const QueryRelatedRecordsParameters& parameters);

    const Row_reader& rowReader() const { return reader_; }

    // The edits since the last upload. An iterator is a new child of the table, or null for no
    // features. All of these throw for a table that does not track its changes.
    virtual GeodatabaseFeatureTableIterator* addedFeatures() const;
    virtual GeodatabaseFeatureTableIterator* updatedFeatures() const;
    virtual QList<qint64> deletedFeatures() const;
    qint64 addedFeaturesCount() const;
    qint64 updatedFeaturesCount() const;
    qint64 deletedFeaturesCount() const;

    // --- Editing

    // These store nothing. The first two give null without a prototype that has attributes, and
    // without a template.
    GeodatabaseFeature* createFeatureWithTemplate(const FeatureTemplate& featureTemplate,
                                                  const Geometry& geometry,
                                                  QObject* parent = nullptr);
    GeodatabaseFeature* createFeatureWithType(const FeatureType& type, const Geometry& geometry,
                                              QObject* parent = nullptr);
    GeodatabaseFeature* createNewFeature(QObject* parent = nullptr);
    GeodatabaseFeature* createNewFeature(const QVariantMap& attributes, const Geometry& geometry,
                                         QObject* parent = nullptr);

    // A batch ends at the first feature that is refused, and keeps what it has stored. Attribute
    // names count in any letter case, and geometries are projected.
    //
    // A feature that was added gets its id and becomes the table's child, which is deleted with its
    // row unless it has another parent by then. A graphic stays in its layer.
    QList<qint64> addFeatures(const QList<Feature*>& features) override;

    // Writes what was changed in a feature since it was read from its row or last stored there. Any
    // other feature's attributes and geometry are written as far as they differ from the row. One
    // without a geometry, or without any attributes, is given the stored ones. If one is refused,
    // none is updated.
    bool updateFeatures(const QList<qint64>& ids, const QList<Feature*>& features) override;
    bool deleteFeatures(const QList<qint64>& ids) override;

    // Undoes the edits of rows since the last upload, and what a delete did to related records.
    virtual void clearEdits();

    // Of the table, for a null feature.
    EditCapabilities editCapabilities(const Feature* feature) const;
    EditInfo editInfo(const Feature* feature, ActionType action) const;

    // --- Attachments. All answers come from the event loop. An edit is done at once, and also
    // returns its answer.

    virtual void queryAttachmentInfos(qint64 featureId);
    // The number of the last of these calls, and that of the one which is being answered. Others
    // may have asked about the same feature before its last edit.
    int lastInfosQuestion() const { return lastInfosQuestion_; }
    int answeredInfosQuestion() const { return answeredInfosQuestion_; }
    virtual void retrieveAttachment(qint64 featureId, qint64 attachmentId);
    AttachmentEditResult addAttachment(qint64 featureId, const GeodatabaseAttachment* attachment);
    AttachmentEditResult updateAttachment(qint64 featureId, qint64 attachmentId,
                                          const GeodatabaseAttachment* attachment);
    AttachmentEditResult deleteAttachment(qint64 featureId, qint64 attachmentId);

    // Queries that are under way fail. Some would take minutes, and hold the file for as long.
    void stopQueries();

    // Makes it a table that is not initialized, as `initializeComplete` tells. It keeps its name
    // and description.
    void end();

    // Features find their table through this.
    std::shared_ptr<const QPointer<GeodatabaseFeatureTable>> place() const { return place_; }

    // If this is the same layer of the same file, opened anew, it becomes the table of the other's
    // features. Whoever has called tells it by the other's `replaced`.
    void succeed(GeodatabaseFeatureTable& former);

signals:
    // The features have another table.
    void replaced();

    // A sync or another program has changed the fields, their domains or what else the description
    // tells.
    void described();

    // Another program has removed or renamed it. It is not initialized until there is a table of
    // that name again.
    void lost(const QString& reason);

    // By the ids of the features that have related rows. The receiver owns the results. A failure
    // sends `queryError`, its own error, and then an empty completion.
    void queryRelatedComplete(const QMap<qint64, VorlRuntimeQt::FeatureResult*>& results);
    void queryRelatedError(const QString& error);

    void queryAttachmentInfosComplete(const QList<VorlRuntimeQt::AttachmentInfo>& result,
                                      qint64 featureId = -1);
    void queryAttachmentInfosError(const VorlRuntimeQt::ServiceError& error, qint64 featureId = -1);

    void addAttachmentComplete(const VorlRuntimeQt::AttachmentEditResult& result);
    void updateAttachmentComplete(const VorlRuntimeQt::AttachmentEditResult& result);
    void deleteAttachmentComplete(const VorlRuntimeQt::AttachmentEditResult& result);

    // Null if its bytes are not at hand. The receivers own it: where there may be several, each
    // keeps a clone and calls `deleteLater`.
    void retrieveAttachmentComplete(VorlRuntimeQt::GeodatabaseAttachment* attachment,
                                    qint64 attachmentId, qint64 featureId = -1);
    void retrieveAttachmentError(const VorlRuntimeQt::ServiceError& error, qint64 attachmentId,
                                 qint64 featureId = -1);

protected:
    // Initializes the table from its source and the description stored with that, and sends no
    // signal. If it throws, the table is as it was.
    void bind(Data_source_ptr source, Geodatabase* geodatabase);
    void tellEdits() override;

    // These run the job, and send its outcome as the answer for that feature.
    void answerAttachmentInfos(Job<QList<AttachmentInfo>> job, qint64 featureId);
    void answerAttachment(Job<std::unique_ptr<GeodatabaseAttachment>> job, qint64 featureId,
                          qint64 attachmentId);

private:
    using Related_ids = QMap<qint64, QList<qint64>>;

    void takeDescription(const QVariantMap& json, const Data_source_ptr& source,
                         Geodatabase* geodatabase);
    void followDescription();
    void followTable(const std::shared_ptr<Core_cache>& cache, const Data_source_ptr& present);
    void bindLike(const GeodatabaseFeatureTable* other, Geodatabase* geodatabase);
    QList<Field> filterFields(const QStringList& names) const;
    std::unique_ptr<FeatureResult> resultOver(GeodatabaseFeatureTableIterator* iterator,
                                              const QList<Field>& fields,
                                              const SpatialReference& output) const;
    Job<std::unique_ptr<FeatureResult>> findFeatures(Query query);
    Job<Related_ids> findRelated(QueryRelatedRecordsParameters parameters);
    Relationship relationship(int id) const;
    void failIds(const ServiceError& error);
    void failQuery(const QString& error, void (GeodatabaseFeatureTable::*signal)(const QString&),
                   const std::function<void()>& complete);

    // Refuses the edit, for the reason that `work` throws.
    bool succeeds(const char* action, const std::function<void()>& work);
    void keepAdded(qint64 id, Feature* feature);
    GeodatabaseFeature* ownFeature(qint64 id, Feature* feature) const;
    void updateRow(qint64 id, Feature& feature);
    virtual bool waitsForChange(qint64 id) const;
    ServiceError attachmentError(const ServiceError& error) const;
    AttachmentEditResult
    reportEdit(AttachmentEditResult result,
               void (GeodatabaseFeatureTable::*signal)(const AttachmentEditResult&));

    std::shared_ptr<QPointer<GeodatabaseFeatureTable>> place_;
    QPointer<Geodatabase> geodatabase_;
    QString file_; // of the geodatabase
    QPointer<UserCredentials> credentials_;
    FeatureLayerInfo* info_;
    QString description_;
    QString copyright_;
    QString serviceDescription_;
    bool hasOwnershipRules_ = false;
    QList<Relationship> relationships_;
    Row_reader reader_;
    std::weak_ptr<Core_cache> cache_;
    std::string table_;                  // its name in the file
    std::uint64_t descriptionCount_ = 0; // the cache's, when the description was read
    uint descriptionHash_ = 0;
    EditListener returnListener_; // while another program has taken the table away
    QHash<qint64, QPointer<Feature>> addedFeatures_;
    std::stop_source queries_;
    int lastInfosQuestion_ = 0;
    int answeredInfosQuestion_ = 0;
    Job_runner jobs_{this};
};

} // namespace VorlRuntimeQt
