#pragma once

#include "runtime_qml/base/qml_list.h"
#include "runtime_qml/services/qml_feature_edit_result.h"
#include "runtime_qt/gdb/tables/geodatabase_edit_error.h"

// The QML type GeodatabaseEditError tells which edit failed, and why.
class QmlGeodatabaseEditError : public QmlValue<VorlRuntimeQt::GeodatabaseEditError> {
    Q_OBJECT
    Q_PROPERTY(int layerId READ layerId CONSTANT)
    Q_PROPERTY(QString objectId READ objectId CONSTANT)
    Q_PROPERTY(QString globalId READ globalId CONSTANT)
    Q_PROPERTY(QString attachmentObjectId READ attachmentObjectId CONSTANT)
    Q_PROPERTY(QString attachmentGlobalId READ attachmentGlobalId CONSTANT)
    // Why the edit failed.
    Q_PROPERTY(QmlFeatureEditError* error READ editError CONSTANT)
    Q_PROPERTY(QmlEnums::EditOperation editOperation READ editOperation CONSTANT)
    Q_PROPERTY(QString editOperationString READ editOperationString CONSTANT)
    Q_PROPERTY(bool isAttachment READ isAttachment CONSTANT)

public:
    using QmlValue::QmlValue;

    // The layer of the feature; -1 where that isn't known.
    int layerId() const { return m_value.layerId(); }
    // The id of the feature, also where the edit was one of its attachment. "-1" where it isn't
    // known.
    QString objectId() const { return QString::number(m_value.objectId()); }
    // The global id of the feature; empty where it isn't known.
    QString globalId() const { return m_value.globalId(); }
    // The id of the attachment; "-1" without one.
    QString attachmentObjectId() const { return QString::number(m_value.attachmentObjectId()); }
    // The global id of the attachment; empty without one.
    QString attachmentGlobalId() const { return m_value.attachmentGlobalId(); }
    QmlFeatureEditError* editError() const {
        return newScriptObject<QmlFeatureEditError>(m_value.error());
    }
    // Whether something was to be added, updated or deleted.
    QmlEnums::EditOperation editOperation() const { return m_value.editOperation(); }
    // `editOperation` as a text.
    QString editOperationString() const {
        return m_value.editOperationToString(m_value.editOperation());
    }
    // Whether an attachment was edited, and not the feature itself.
    bool isAttachment() const { return m_value.isAttachment(); }
};

// The QML type AttachmentEditResult tells how an edit of a local attachment went.
class QmlAttachmentEditResult : public QmlGeodatabaseEditError {
    Q_OBJECT
    Q_PROPERTY(bool isSuccess READ isSuccess CONSTANT)

public:
    explicit QmlAttachmentEditResult(const VorlRuntimeQt::AttachmentEditResult& result = {},
                                     QObject* parent = nullptr)
        : QmlGeodatabaseEditError(result, parent), m_success(result.isSuccess()) {}

    // Whether the edit was made. If not, `error` says why.
    bool isSuccess() const { return m_success; }

private:
    const bool m_success;
};

// The QML type GeodatabaseFeatureTableEditErrors lists the edits that failed in one sync.
class QmlGeodatabaseFeatureTableEditErrors : public QmlObject {
    Q_OBJECT
    Q_PROPERTY(
        QQmlListProperty<QmlGeodatabaseEditError> featureEditErrors READ featureEditErrors CONSTANT)
    Q_PROPERTY(QQmlListProperty<QmlGeodatabaseEditError> attachmentEditErrors READ
                   attachmentEditErrors CONSTANT)
    // The errors have no JSON form: this is empty, and writing it changes nothing.
    Q_PROPERTY(QVariantMap json READ followedJson WRITE writeJson NOTIFY objectChanged)

public:
    using Errors = VorlRuntimeQt::GeodatabaseFeatureTableEditErrors;

    // `errors` is not null, and has no parent.
    explicit QmlGeodatabaseFeatureTableEditErrors(
        std::shared_ptr<Errors> errors = std::make_shared<Errors>(), QObject* parent = nullptr)
        : QmlObject(parent), m_errors(std::move(errors)) {}

    QObject* rtObject() const override { return m_errors.get(); }
    void setJson(const QVariantMap& json) override {
        m_errors->fromJson(JsonUtility::toString(json));
    }

    // The errors of features.
    QQmlListProperty<QmlGeodatabaseEditError> featureEditErrors() {
        return valueList<QmlGeodatabaseEditError, &Self::ofFeatures>(this);
    }
    // The errors of attachments.
    QQmlListProperty<QmlGeodatabaseEditError> attachmentEditErrors() {
        return valueList<QmlGeodatabaseEditError, &Self::ofAttachments>(this);
    }

private:
    using Self = QmlGeodatabaseFeatureTableEditErrors;
    using List = QList<VorlRuntimeQt::GeodatabaseEditError>;

    List ofFeatures() const { return m_errors->featureEditErrors(); }
    List ofAttachments() const { return m_errors->attachmentEditErrors(); }

    const std::shared_ptr<Errors> m_errors;
};
