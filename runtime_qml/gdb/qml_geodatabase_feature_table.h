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
// binds itself, once, as soon as its geodatabase has a table of its layer id or name. When the
// geodatabase opens the same path anew, the table and its layers go over to the file that is there.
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
    Q_PROPERTY(QVariantMap json READ json WRITE setJson)

    Q_PROPERTY(QmlEnvelope* extent READ extent NOTIFY featureTableStatusChanged)
    Q_PROPERTY(
        QmlEnums::GeometryType geometryType READ geometryType NOTIFY featureTableStatusChanged)
    Q_PROPERTY(QString geometryTypeString READ geometryTypeString NOTIFY featureTableStatusChanged)
    Q_PROPERTY(QString numberOfFeatures READ numberOfFeatures)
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
    Q_PROPERTY(QVariantList addedFeatures READ addedFeatures)
    Q_PROPERTY(QStringList deletedFeatures READ deletedFeatures)
    Q_PROPERTY(QVariantList updatedFeatures READ updatedFeatures)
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

    QmlGeodatabase* geodatabase();
    void setGeodatabase(QmlGeodatabase* geodatabase);
    int featureServiceLayerId() const { return table().featureServiceLayerId(); }
    void setFeatureServiceLayerId(int layerId);
    QString featureServiceLayerName() const { return table().featureServiceLayerName(); }
    void setFeatureServiceLayerName(const QString& layerName);
    bool geodatabaseFeatureTableValid() const { return table().isInitialized(); }

    // It takes "geodatabase" with "layerId" or "layerName", also when it is bound already. Reading
    // gives nothing.
    QVariantMap json() const override;
    void setJson(const QVariantMap& json) override;

    // --- The description

    QmlEnvelope* extent() const { return newScriptObject<QmlEnvelope>(table().extent()); }
    QmlEnums::GeometryType geometryType() const {
        return enumCast<QmlEnums::GeometryType>(table().geometryType());
    }
    QString geometryTypeString() const;
    QString numberOfFeatures() const { return QString::number(table().numberOfFeatures()); }
    QmlSpatialReference* spatialReference();
    bool isTable() const { return table().isTable(); }
    bool isTimeAware() const { return table().isTimeAware(); }
    QString defaultDefinitionExpression() const { return table().defaultDefinitionExpression(); }
    QString objectIdField() const { return table().objectIdField(); }
    QString displayField() const { return table().displayField(); }
    QString globalIdField() const { return table().globalIdField(); }
    // The field whose values are the ids of `featureTypes`, which have their names.
    QString typeIdField() const { return table().typeIdField(); }
    bool isAllowGeometryUpdates() const { return table().isAllowGeometryUpdates(); }
    QString capabilities() const { return table().capabilities(); }
    bool hasAttachments() const { return table().hasAttachments(); }
    QmlEditFieldsInfo* editFieldsInfo() const;
    QmlOwnershipBasedAccessControlForFeatures* ownershipBasedAccessControlForFeatures() const;
    QQmlListProperty<QmlField> editableAttributeFields();
    QQmlListProperty<QmlFeatureType> featureTypes();
    QQmlListProperty<QmlFeatureTemplate> featureTemplates();
    QQmlListProperty<QmlRelationship> relationships();
    Q_INVOKABLE QmlFeatureType* featureType(const QString& typeId) const;

    // --- Editing

    // The edits since the last upload; none for a table that does not track them.
    QVariantList addedFeatures() const { return changedFeatures(&Table::addedFeatures); }
    QVariantList updatedFeatures() const { return changedFeatures(&Table::updatedFeatures); }
    QStringList deletedFeatures() const;
    // Undoes the edits of features and of their attachments since the last upload. New records of
    // related tables stay, and no service takes them without their features: clear those first.
    Q_INVOKABLE void clearEdits() { table().clearEdits(); }

    Q_INVOKABLE bool checkFeatureExists(qint64 featureId) const {
        return table().checkFeatureExists(featureId);
    }

    // A geometry is a wrapper or its JSON. Without a parent the feature goes with its wrapper.
    Q_INVOKABLE QmlFeature* createFeatureWithTemplate(QmlFeatureTemplate* featureTemplate,
                                                      const QVariant& geometry);
    Q_INVOKABLE QmlFeature* createFeatureWithType(QmlFeatureType* featureType,
                                                  const QVariant& geometry);
    Q_INVOKABLE QmlFeature* createNewFeature(QObject* parent = nullptr);
    Q_INVOKABLE QmlFeature* createNewFeature(const QVariantMap& attributes,
                                             const QVariant& geometry, QObject* parent = nullptr);

    Q_INVOKABLE QmlEditInfo* editInfo(const QVariant& feature, QmlEnums::ActionType action);
    Q_INVOKABLE QmlEditCapabilities* editCapabilities(const QVariant& feature);

    // --- Attachments. Their statuses become InProgress without a signal.

    Q_INVOKABLE void queryAttachmentInfos(const QString& featureId);
    // Objects with "attachmentId", "name", "contentType" and "size".
    QVariantList attachmentInfos() const;
    QString queryAttachmentInfosError() const { return m_infos.errorMessage(); }
    QmlEnums::QueryAttachmentInfosStatus queryAttachmentInfosStatus() const {
        return m_infos.currentStatus<QmlEnums::QueryAttachmentInfosStatus>();
    }

    // Adds one at a time: it refuses the next while addAttachmentStatus is InProgress.
    Q_INVOKABLE void addAttachment(const QString& featureId, QmlGeodatabaseAttachment* attachment);
    QmlAttachmentEditResult* addAttachmentResult() const { return resultOf(m_add); }
    QmlEnums::AttachmentEditStatus addAttachmentStatus() const { return statusOf(m_add); }

    Q_INVOKABLE void updateAttachment(const QString& featureId, const QString& attachmentId,
                                      QmlGeodatabaseAttachment* attachment);
    QmlAttachmentEditResult* updateAttachmentResult() const { return resultOf(m_update); }
    QmlEnums::AttachmentEditStatus updateAttachmentStatus() const { return statusOf(m_update); }

    Q_INVOKABLE void deleteAttachment(const QString& featureId, const QString& attachmentId);
    QmlAttachmentEditResult* deleteAttachmentResult() const { return resultOf(m_delete); }
    QmlEnums::AttachmentEditStatus deleteAttachmentStatus() const { return statusOf(m_delete); }

    Q_INVOKABLE void retrieveAttachment(const QString& featureId, const QString& attachmentId);
    QmlGeodatabaseAttachment* retrieveAttachmentResult() const {
        return m_retrieve.wrappedResult<QmlGeodatabaseAttachment>();
    }
    QString retrieveAttachmentError() const { return m_retrieve.errorMessage(); }
    QmlEnums::RetrieveAttachmentStatus retrieveAttachmentStatus() const {
        return m_retrieve.currentStatus<QmlEnums::RetrieveAttachmentStatus>();
    }

    // --- Related records. The results are FeatureResults, by the ids of the features asked about.

    Q_INVOKABLE void queryRelated(const QVariant& query);
    QVariantMap relatedResults() const { return m_relatedWrappers; }
    QString relatedError() const { return m_related.errorMessage(); }
    QmlEnums::QueryRelatedStatus queryRelatedStatus() const {
        return m_related.status<QmlEnums::QueryRelatedStatus>();
    }

signals:
    void geodatabaseFeatureTableValidChanged();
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
    // Puts another runtime table in its place, and gives up the operations in progress.
    void setFeatureTable(Table* table);

private:
    using Self = QmlGeodatabaseFeatureTable;

    // An AttachmentOperation knows what it has asked for, as attachment models ask the same table.
    template <class Result>
    struct AttachmentOperation : QmlOperation<Result> {
        AttachmentOperation(Self* owner, void (Self::*changed)(), const char* refusal)
            : QmlOperation<Result>(owner, changed, rules(refusal)) {}

        static OperationRules rules(const char* refusal) {
            const auto quiet = OperationRules::refusing(QML_GEODATABASE, refusal);
            const bool isEdit = std::is_same_v<Result, VorlRuntimeQt::AttachmentEditResult>;
            return isEdit ? quiet.withLoss() : quiet;
        }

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
    void bindOpened();
    bool bindAnew(const QmlGeodatabase& geodatabase);
    void connectSignals();
    void connectOperations(Table* sender);
    std::array<QmlOperationBase*, 6> operations();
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
    QPointer<QmlGeodatabase> m_geodatabase;
    QMetaObject::Connection m_opening;
    QString m_boundPath;
    QmlSpatialReference* m_spatialReference = nullptr;
    int m_layerId = -1;
    QString m_layerName;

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
        blocking("queryRelated blocked. There is a queryRelated operation currently in progress. "
                 "Please try again when the current operation has completed.")};

    // The wrappers of its results are its children until the next ones come, and then the script's.
    QVariantMap m_relatedWrappers;
};
