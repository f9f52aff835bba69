#pragma once

#include "runtime_qml/gdb/qml_feature_table.h"
#include "runtime_qml/gdb/qml_geodatabase_attachment.h"
#include "runtime_qml/gdb/qml_geodatabase_edit_error.h"
#include "runtime_qml/gdb/qml_geodatabase_feature.h"
#include "runtime_qml/gdb/qml_relationship.h"
#include "runtime_qml/geometry/qml_envelope.h"
#include "runtime_qml/geometry/qml_spatial_reference.h"
#include "runtime_qml/services/qml_edit_info.h"
#include "runtime_qml/services/qml_feature_type.h"
#include "runtime_qt/gdb/tables/geodatabase_feature_table.h"

// The QML type GeodatabaseFeatureTable is one table of a local geodatabase. One that QML declares
// binds itself as soon as its geodatabase has a table of its layer id or name. When the geodatabase
// opens another file, or the table is given another geodatabase, it and its layers go over to that
// at once. Without such a layer there, the table is empty and takes no edits.
//
// Another program may change the fields of an open table, or their domains. Within seconds the
// table has them, too, and tells it by `featureTableStatusChanged`, though its status is the same.
// So it does when a sync brings other domains or types.
// One that such a program removes or renames ends with an `error`, until there is one of its name
// again.
//
// A call that asks for attachments or related records, or that edits an attachment, returns at
// once. The status of its name, such as `addAttachmentStatus`, becomes `InProgress`, and then
// `Completed`, with a result, or `Errored`, with an error. The others are
// `queryAttachmentInfosStatus`, `updateAttachmentStatus`, `deleteAttachmentStatus`,
// `retrieveAttachmentStatus` and `queryRelatedStatus`.
class QmlGeodatabaseFeatureTable : public QmlFeatureTable {
    Q_OBJECT
    Q_PROPERTY(
        QmlGeodatabase* geodatabase READ geodatabase WRITE setGeodatabase NOTIFY geodatabaseChanged)
    Q_PROPERTY(int featureServiceLayerId READ featureServiceLayerId WRITE setFeatureServiceLayerId
                   NOTIFY featureServiceLayerIdChanged)
    Q_PROPERTY(QString featureServiceLayerName READ featureServiceLayerName WRITE
                   setFeatureServiceLayerName NOTIFY featureServiceLayerNameChanged)
    Q_PROPERTY(bool geodatabaseFeatureTableValid READ geodatabaseFeatureTableValid NOTIFY
                   geodatabaseFeatureTableValidChanged)
    Q_PROPERTY(QVariantMap json READ followedJson WRITE setJson NOTIFY objectChanged)

    Q_PROPERTY(QmlEnvelope* extent READ extent NOTIFY extentChanged)
    Q_PROPERTY(
        QmlEnums::GeometryType geometryType READ geometryType NOTIFY featureTableStatusChanged)
    Q_PROPERTY(QString geometryTypeString READ geometryTypeString NOTIFY featureTableStatusChanged)
    Q_PROPERTY(QString numberOfFeatures READ numberOfFeatures NOTIFY rowsChanged)
    Q_PROPERTY(QmlSpatialReference* spatialReference READ spatialReference NOTIFY
                   featureTableStatusChanged)
    Q_PROPERTY(bool isTable READ isTable NOTIFY featureTableStatusChanged)
    Q_PROPERTY(bool isTimeAware READ isTimeAware NOTIFY featureTableStatusChanged)
    Q_PROPERTY(QString defaultDefinitionExpression READ defaultDefinitionExpression NOTIFY
                   featureTableStatusChanged)
    Q_PROPERTY(QString objectIdField READ objectIdField NOTIFY featureTableStatusChanged)
    Q_PROPERTY(QString displayField READ displayField NOTIFY featureTableStatusChanged)
    Q_PROPERTY(QString globalIdField READ globalIdField NOTIFY featureTableStatusChanged)
    Q_PROPERTY(QString typeIdField READ typeIdField NOTIFY featureTableStatusChanged)
    Q_PROPERTY(
        bool isAllowGeometryUpdates READ isAllowGeometryUpdates NOTIFY featureTableStatusChanged)
    Q_PROPERTY(QString capabilities READ capabilities NOTIFY featureTableStatusChanged)
    Q_PROPERTY(
        QmlEditFieldsInfo* editFieldsInfo READ editFieldsInfo NOTIFY featureTableStatusChanged)
    Q_PROPERTY(QQmlListProperty<QmlField> editableAttributeFields READ editableAttributeFields
                   NOTIFY featureTableStatusChanged)
    Q_PROPERTY(QQmlListProperty<QmlFeatureType> featureTypes READ featureTypes NOTIFY
                   featureTableStatusChanged)
    Q_PROPERTY(QQmlListProperty<QmlRelationship> relationships READ relationships NOTIFY
                   featureTableStatusChanged)
    Q_PROPERTY(QQmlListProperty<QmlFeatureTemplate> featureTemplates READ featureTemplates NOTIFY
                   featureTableStatusChanged)
    Q_PROPERTY(QVariantList addedFeatures READ addedFeatures NOTIFY rowsChanged)
    Q_PROPERTY(QVariant deletedFeatures READ deletedFeatures NOTIFY rowsChanged)
    Q_PROPERTY(QVariantList updatedFeatures READ updatedFeatures NOTIFY rowsChanged)
    Q_PROPERTY(bool hasAttachments READ hasAttachments NOTIFY featureTableStatusChanged)
    Q_PROPERTY(QmlOwnershipBasedAccessControlForFeatures* ownershipBasedAccessControlForFeatures
                   READ ownershipBasedAccessControlForFeatures NOTIFY featureTableStatusChanged)

    Q_PROPERTY(
        QVariantList attachmentInfos READ attachmentInfos NOTIFY queryAttachmentInfosStatusChanged)
    Q_PROPERTY(QString queryAttachmentInfosError READ queryAttachmentInfosError NOTIFY
                   queryAttachmentInfosStatusChanged)
    Q_PROPERTY(QmlEnums::QueryAttachmentInfosStatus queryAttachmentInfosStatus READ
                   queryAttachmentInfosStatus NOTIFY queryAttachmentInfosStatusChanged)
    Q_PROPERTY(QmlAttachmentEditResult* addAttachmentResult READ addAttachmentResult NOTIFY
                   addAttachmentStatusChanged)
    Q_PROPERTY(QmlEnums::AttachmentEditStatus addAttachmentStatus READ addAttachmentStatus NOTIFY
                   addAttachmentStatusChanged)
    Q_PROPERTY(QmlAttachmentEditResult* updateAttachmentResult READ updateAttachmentResult NOTIFY
                   updateAttachmentStatusChanged)
    Q_PROPERTY(QmlEnums::AttachmentEditStatus updateAttachmentStatus READ updateAttachmentStatus
                   NOTIFY updateAttachmentStatusChanged)
    Q_PROPERTY(QmlAttachmentEditResult* deleteAttachmentResult READ deleteAttachmentResult NOTIFY
                   deleteAttachmentStatusChanged)
    Q_PROPERTY(QmlEnums::AttachmentEditStatus deleteAttachmentStatus READ deleteAttachmentStatus
                   NOTIFY deleteAttachmentStatusChanged)
    Q_PROPERTY(QmlGeodatabaseAttachment* retrieveAttachmentResult READ retrieveAttachmentResult
                   NOTIFY retrieveAttachmentStatusChanged)
    Q_PROPERTY(QString retrieveAttachmentError READ retrieveAttachmentError NOTIFY
                   retrieveAttachmentStatusChanged)
    Q_PROPERTY(QmlEnums::RetrieveAttachmentStatus retrieveAttachmentStatus READ
                   retrieveAttachmentStatus NOTIFY retrieveAttachmentStatusChanged)
    Q_PROPERTY(QVariantMap relatedResults READ relatedResults NOTIFY queryRelatedStatusChanged)
    Q_PROPERTY(QString relatedError READ relatedError NOTIFY queryRelatedStatusChanged)
    Q_PROPERTY(QmlEnums::QueryRelatedStatus queryRelatedStatus READ queryRelatedStatus NOTIFY
                   queryRelatedStatusChanged)

public:
    using Table = VorlRuntimeQt::GeodatabaseFeatureTable;
    static constexpr WrapperCaching wrapperCaching = WrapperCachingEnabled;

    explicit QmlGeodatabaseFeatureTable(QObject* parent = nullptr);
    QmlGeodatabaseFeatureTable(const QVariantMap& json, QObject* parent);

    // The table is deleted with the wrapper only if it is its child.
    QmlGeodatabaseFeatureTable(Table* table, QObject* parent);

    // The one wrapper of that table, of the class that suits it; null for null.
    static QmlGeodatabaseFeatureTable* wrapperOf(Table* table);

    // Null once it is gone.
    Table* rtGeodatabaseFeatureTable() const { return static_cast<Table*>(rtFeatureTable()); }

    // Called when an attachment model has got the last answer to its deletes or its fetches. A
    // table of a service sends its attachment edits then.
    virtual void attachmentRequestsEnded() {}

    // --- Binding

    // The geodatabase that the table belongs to. With null the table is as if that had closed its
    // file, until it gets another.
    QmlGeodatabase* geodatabase();
    void setGeodatabase(QmlGeodatabase* geodatabase);
    // The id of the layer, by which the table is found. -1 until it is. Another id exchanges the
    // table, as another name does.
    int featureServiceLayerId() const { return table().featureServiceLayerId(); }
    void setFeatureServiceLayerId(int layerId);
    // The name of the layer, by which the table can be found instead. Its letter case doesn't
    // count. One that the geodatabase lacks is an `error`, and an open table stays.
    QString featureServiceLayerName() const { return table().featureServiceLayerName(); }
    void setFeatureServiceLayerName(const QString& layerName);
    // Whether the table has been found in its geodatabase.
    bool geodatabaseFeatureTableValid() const { return table().isInitialized(); }

    // `json` takes "geodatabase" with "layerId" or "layerName", also when it is bound already.
    // Reading gives nothing.
    QVariantMap json() const override;
    void setJson(const QVariantMap& json) override;

    // --- The description

    // The area that a geodatabase from a service was made for; otherwise, that of the features.
    QmlEnvelope* extent() const;
    // The kind of the features' shapes.
    QmlEnums::GeometryType geometryType() const {
        return enumCast<QmlEnums::GeometryType>(table().geometryType());
    }
    // The services' name of the kind, such as "vorlGeometryPoint".
    QString geometryTypeString() const;
    // A text, "-1" if they cannot be counted.
    QString numberOfFeatures() const { return QString::number(table().numberOfFeatures()); }
    // The one that the features' shapes are in.
    QmlSpatialReference* spatialReference();
    // Whether the rows have no shapes.
    bool isTable() const { return table().isTable(); }
    // Always false.
    bool isTimeAware() const { return table().isTimeAware(); }
    // The SQL condition with which the service shows the layer; mostly empty.
    QString defaultDefinitionExpression() const { return table().defaultDefinitionExpression(); }
    // The field that holds the features' ids.
    QString objectIdField() const { return table().objectIdField(); }
    // The field whose values name the features for people.
    QString displayField() const { return table().displayField(); }
    // The field that holds the ids by which the service knows features in all copies; may be empty.
    QString globalIdField() const { return table().globalIdField(); }
    // The field whose values are the ids of `featureTypes`, which have their names.
    QString typeIdField() const { return table().typeIdField(); }
    // Whether shapes may be changed.
    bool isAllowGeometryUpdates() const { return table().isAllowGeometryUpdates(); }
    // What the service allows, such as "Query,Create,Update,Delete,Editing".
    QString capabilities() const { return table().capabilities(); }
    // Whether features can have attachments.
    bool hasAttachments() const { return table().hasAttachments(); }
    // The fields that say who made and last changed a feature, and when.
    QmlEditFieldsInfo* editFieldsInfo() const;
    // What users may do to features that others have made. Where the layer has no such rules this
    // reads as false, though they may do all: `editCapabilities` knows.
    QmlOwnershipBasedAccessControlForFeatures* ownershipBasedAccessControlForFeatures() const;
    // The fields of `fields` whose values may be changed.
    QQmlListProperty<QmlField> editableAttributeFields();
    // The kinds of features that the layer tells apart; may be empty.
    QQmlListProperty<QmlFeatureType> featureTypes();
    // What new features can be made from.
    QQmlListProperty<QmlFeatureTemplate> featureTemplates();
    // The links to other tables of the geodatabase.
    QQmlListProperty<QmlRelationship> relationships();
    // The one of `featureTypes` with that id, or an empty one.
    Q_INVOKABLE QmlFeatureType* featureType(const QString& typeId) const;

    // --- Editing

    // The features added since the last upload, as objects. None for a table that does not track
    // its edits.
    QVariantList addedFeatures() const { return changedFeatures(&Table::addedFeatures); }
    // The features changed since the last upload, as objects.
    QVariantList updatedFeatures() const { return changedFeatures(&Table::updatedFeatures); }
    // The ids of the features deleted since the last upload.
    QStringList deletedFeatures() const;
    // Undoes the edits of features and of their attachments since the last upload. New records of
    // related tables stay, and no service takes them without their features: clear those first.
    Q_INVOKABLE void clearEdits() { table().clearEdits(); }

    // Whether the table has a feature with that id.
    Q_INVOKABLE bool checkFeatureExists(qint64 featureId) const {
        return table().checkFeatureExists(featureId);
    }

    // A new feature with the template's values, and with a Geometry or its JSON. `addFeature`
    // stores it. Null if the template has no values.
    Q_INVOKABLE QmlFeature* createFeatureWithTemplate(QmlFeatureTemplate* featureTemplate,
                                                      const QVariant& geometry);
    // As `createFeatureWithTemplate`, with the first template of the type. Null if it has none.
    Q_INVOKABLE QmlFeature* createFeatureWithType(QmlFeatureType* featureType,
                                                  const QVariant& geometry);
    // A new feature for this table. `addFeature` stores it.
    Q_INVOKABLE QmlFeature* createNewFeature(QObject* parent = nullptr);
    Q_INVOKABLE QmlFeature* createNewFeature(const QVariant& attributes, const QVariant& geometry,
                                             QObject* parent = nullptr);

    // Who made the feature, or last changed it, and when. Empty if the table doesn't record that.
    Q_INVOKABLE QmlEditInfo* editInfo(const QVariant& feature, QmlEnums::ActionType action);
    // What the user may do to the feature; for null, in the table.
    Q_INVOKABLE QmlEditCapabilities* editCapabilities(const QVariant& feature);

    // --- Attachments

    // Lists the feature's attachments, without their bytes, in `attachmentInfos`.
    Q_INVOKABLE void queryAttachmentInfos(const QString& featureId);
    // Objects with "attachmentId", "name", "contentType" and "size".
    QVariantList attachmentInfos() const;
    // Why the last such query that failed did so.
    QString queryAttachmentInfosError() const { return m_infos.errorMessage(); }
    QmlEnums::QueryAttachmentInfosStatus queryAttachmentInfosStatus() const {
        return m_infos.currentStatus<QmlEnums::QueryAttachmentInfosStatus>();
    }

    // One at a time: the next is refused while `addAttachmentStatus` is `InProgress`.
    Q_INVOKABLE void addAttachment(const QString& featureId, QmlGeodatabaseAttachment* attachment);
    // How the last add went, with the new attachment's id.
    QmlAttachmentEditResult* addAttachmentResult() const { return resultOf(m_add); }
    QmlEnums::AttachmentEditStatus addAttachmentStatus() const { return statusOf(m_add); }

    // Replaces an attachment. A name, type or bytes that the new one lacks stay.
    Q_INVOKABLE void updateAttachment(const QString& featureId, const QString& attachmentId,
                                      QmlGeodatabaseAttachment* attachment);
    // How the last update went.
    QmlAttachmentEditResult* updateAttachmentResult() const { return resultOf(m_update); }
    QmlEnums::AttachmentEditStatus updateAttachmentStatus() const { return statusOf(m_update); }

    // One at a time, as the others. Errored if the feature has no such attachment.
    Q_INVOKABLE void deleteAttachment(const QString& featureId, const QString& attachmentId);
    // How the last delete went.
    QmlAttachmentEditResult* deleteAttachmentResult() const { return resultOf(m_delete); }
    QmlEnums::AttachmentEditStatus deleteAttachmentStatus() const { return statusOf(m_delete); }

    // Fetches an attachment with its bytes.
    Q_INVOKABLE void retrieveAttachment(const QString& featureId, const QString& attachmentId);
    // The attachment that was last retrieved. Null if its bytes are not at hand.
    QmlGeodatabaseAttachment* retrieveAttachmentResult() const {
        return m_retrieve.wrappedResult<QmlGeodatabaseAttachment>();
    }
    // Why the last attempt that failed did so.
    QString retrieveAttachmentError() const { return m_retrieve.errorMessage(); }
    QmlEnums::RetrieveAttachmentStatus retrieveAttachmentStatus() const {
        return m_retrieve.currentStatus<QmlEnums::RetrieveAttachmentStatus>();
    }

    // --- Related records. The results are FeatureResults, by the ids of the features asked about.

    // Takes a QueryRelatedRecordsParameters or its JSON. A GeodatabaseFeatureServiceTable finds
    // nothing: ask a QueryTask.
    Q_INVOKABLE void queryRelated(const QVariant& query);
    // An object with a FeatureResult for each feature that has related records, by the feature's
    // id.
    QVariantMap relatedResults() const { return m_relatedWrappers; }
    // Why the last such query that failed did so.
    QString relatedError() const { return m_related.errorMessage(); }
    QmlEnums::QueryRelatedStatus queryRelatedStatus() const {
        return m_related.status<QmlEnums::QueryRelatedStatus>();
    }

signals:
    void geodatabaseFeatureTableValidChanged();
    // After edits and syncs of the table, or of others in its geodatabase: a little later, and once
    // for many. Also within seconds after another program has changed the file.
    void rowsChanged();
    void extentChanged();
    void geodatabaseChanged();
    void featureServiceLayerIdChanged();
    void featureServiceLayerNameChanged();

    void queryAttachmentInfosStatusChanged();
    void addAttachmentStatusChanged();
    void updateAttachmentStatusChanged();
    void deleteAttachmentStatusChanged();
    void retrieveAttachmentStatusChanged();
    void queryRelatedStatusChanged();

protected:
    // Puts another runtime table in its place. Queries in progress fail.
    void setFeatureTable(Table* table);

private:
    using Self = QmlGeodatabaseFeatureTable;

    // An AttachmentOperation knows what it has asked for, as attachment models ask the same table.
    template <class Result>
    struct AttachmentOperation : QmlOperation<Result> {
        AttachmentOperation(Self* owner, void (Self::*changed)(), const char* refusal)
            : QmlOperation<Result>(owner, changed, OperationRules::refusing(refusal)) {}

        // The feature's id and the attachment's, which is -1 where there is none.
        std::pair<qint64, qint64> ids;
    };
    using AttachmentEdit = AttachmentOperation<VorlRuntimeQt::AttachmentEditResult>;

    static QmlAttachmentEditResult* resultOf(const AttachmentEdit& edit) {
        return edit.wrappedResult<QmlAttachmentEditResult>();
    }
    static QmlEnums::AttachmentEditStatus statusOf(const AttachmentEdit& edit);

    // An unbound one stands in for a runtime table that is gone.
    Table& table() const;
    void bind(bool preferName);
    void exchange(const QString& layer, bool preferName);
    void follow(QmlGeodatabase* geodatabase);
    void goOver();
    // Whether it stands for a layer of whatever file its geodatabase has open.
    bool isDeclared() const { return m_layerId != -1 || !m_layerName.isEmpty(); }
    bool bindAnew(QmlGeodatabase& geodatabase);
    void missLayer(const QmlGeodatabase& geodatabase, const QString& layer);
    // Whether an argument was given that QML could convert. If not, raises an error.
    bool isGiven(const QObject* argument, const char* kind);
    void connectSignals();
    void tellRows();
    void connectOperations(Table* sender);
    void connectEdits(Table* sender);
    void keepRelated(const QMap<qint64, VorlRuntimeQt::FeatureResult*>& results);

    QList<VorlRuntimeQt::Field> rtEditableFields() const {
        return table().editableAttributeFields();
    }
    QList<VorlRuntimeQt::FeatureType> rtTypes() const { return table().featureTypes(); }
    QList<VorlRuntimeQt::FeatureTemplate> rtTemplates() const { return table().featureTemplates(); }
    QList<VorlRuntimeQt::Relationship> rtRelationships() const { return table().relationships(); }
    QVariantList changedFeatures(VorlRuntimeQt::GeodatabaseFeatureTableIterator* (Table::*list)()
                                     const) const;

    mutable Table* m_standIn = nullptr;
    // What those who listen have last read or been told.
    mutable std::optional<VorlRuntimeQt::Envelope> m_toldExtent;
    QPointer<QmlGeodatabase> m_geodatabase;
    QPointer<QmlGeodatabase> m_noGeodatabase; // stands for null, and has no file
    QMetaObject::Connection m_opening;
    bool m_isClosed = false; // with its geodatabase, after it was bound
    QmlSpatialReference* m_spatialReference = nullptr;
    int m_layerId = -1;
    QString m_layerName;

    int m_infosQuestion = 0; // the number of the last one at the runtime's table
    AttachmentOperation<QList<VorlRuntimeQt::AttachmentInfo>> m_infos{
        this, &Self::queryAttachmentInfosStatusChanged,
        "There is a queryAttachmentInfos operation currently in progress. Please try again after "
        "the current operation completes."};
    AttachmentEdit m_add{this, &Self::addAttachmentStatusChanged,
                         "There is an addAttachment operation currently in progress. Please try "
                         "again after the current operation completes."};
    AttachmentEdit m_update{this, &Self::updateAttachmentStatusChanged,
                            "There is an updateAttachment operation currently in progress. Please "
                            "try again after the current operation completes."};
    AttachmentEdit m_delete{this, &Self::deleteAttachmentStatusChanged,
                            "There is a deleteAttachment operation currently in progress. Please "
                            "try again after the current operation completes."};
    AttachmentOperation<QmlGeodatabaseAttachment::Shared> m_retrieve{
        this, &Self::retrieveAttachmentStatusChanged,
        "There is a retrieveAttachment operation currently in progress. Please try again after the "
        "current operation completes."};
    QmlOperation<> m_related{
        this, &Self::queryRelatedStatusChanged,
        OperationRules::refusing(
            "queryRelated blocked. There is a queryRelated operation currently in progress. "
            "Please try again when the current operation has completed.")};

    // The wrappers of its results are its children until the next ones come, and then the script's.
    QVariantMap m_relatedWrappers;
};
