#pragma once

#include "runtime_qt/core/object.h"
#include "runtime_qt/core/qml_enums.h"
#include "runtime_qt/services/feature_service/edit_results.h"

namespace Vorl_runtimecore::Geodatabase {
struct Sync_error;
}

namespace VorlRuntimeQt {

using EditOperation = QmlEnums::EditOperation;
using enum QmlEnums::EditOperation;

// An edit error tells which edit of a feature or of an attachment failed, and why. It is a value;
// what is not known is -1 or empty.
class GeodatabaseEditError {
public:
    GeodatabaseEditError() = default;

    // Without a layer id.
    explicit GeodatabaseEditError(const Vorl_runtimecore::Geodatabase::Sync_error& error);

    static QString editOperationToString(EditOperation operation);

    bool isEmpty() const;
    void clear() { *this = {}; }
    QString toString() const;
    bool operator==(const GeodatabaseEditError&) const = default;

    int layerId() const { return layerId_; }
    EditOperation editOperation() const { return operation_; }
    FeatureEditError error() const { return error_; }
    bool isAttachment() const { return isAttachment_; }

    // Of the feature, also for an attachment.
    qint64 objectId() const { return objectId_; }
    QString globalId() const { return globalId_; }

    qint64 attachmentObjectId() const { return attachmentObjectId_; }
    QString attachmentGlobalId() const { return attachmentGlobalId_; }

    // For those who report edits.
    void setLayerId(int id) { layerId_ = id; }
    void setEditOperation(EditOperation operation) { operation_ = operation; }
    void setError(const FeatureEditError& error) { error_ = error; }
    void setIsAttachment(bool isAttachment) { isAttachment_ = isAttachment; }
    void setObjectId(qint64 id) { objectId_ = id; }
    void setGlobalId(const QString& id) { globalId_ = id; }
    void setAttachmentObjectId(qint64 id) { attachmentObjectId_ = id; }
    void setAttachmentGlobalId(const QString& id) { attachmentGlobalId_ = id; }

private:
    int layerId_ = -1;
    EditOperation operation_ = EditOperationNoType;
    FeatureEditError error_;
    bool isAttachment_ = false;
    qint64 objectId_ = -1;
    QString globalId_;
    qint64 attachmentObjectId_ = -1;
    QString attachmentGlobalId_;
};

// An attachment edit result tells how an edit of a local attachment went, well or not.
class AttachmentEditResult : public GeodatabaseEditError {
public:
    bool isEmpty() const { return !success_ && GeodatabaseEditError::isEmpty(); }
    void clear() { *this = {}; }

    bool isSuccess() const { return success_; }
    void setSuccess(bool success) { success_ = success; }

private:
    bool success_ = false;
};

// What a sync has come to so far. It goes through all jobs of the sync, and then to the app. So
// what apps are to learn of a finished sync is a member here.
struct Sync_result {
    // Whether the service has sent a delta: edits of others, or its verdicts on those from here.
    bool hasDelta = false;
    // The edits that stay pending with a reason.
    QList<GeodatabaseEditError> editsLeft = {};
    // The rows of the service that could not be stored here.
    QList<GeodatabaseEditError> unstoredRows = {};

    QList<GeodatabaseEditError> errors() const { return editsLeft + unstoredRows; }
};

// This holds the edits that failed in one sync, and what else there is to tell of it.
class GeodatabaseFeatureTableEditErrors : public Object, public Sync_result {
public:
    explicit GeodatabaseFeatureTableEditErrors(QObject* parent = nullptr) : Object(parent) {}
    // Drops empty errors.
    explicit GeodatabaseFeatureTableEditErrors(const Sync_result& result);

    QList<GeodatabaseEditError> featureEditErrors() const { return featureErrors_; }
    QList<GeodatabaseEditError> attachmentEditErrors() const { return attachmentErrors_; }
    QString toString() const;

    // The errors have no JSON form: this changes nothing.
    void fromJson(const QString&) {}

private:
    QList<GeodatabaseEditError> featureErrors_;
    QList<GeodatabaseEditError> attachmentErrors_;
};

} // namespace VorlRuntimeQt

Q_DECLARE_METATYPE(VorlRuntimeQt::GeodatabaseEditError)
Q_DECLARE_METATYPE(VorlRuntimeQt::AttachmentEditResult)
