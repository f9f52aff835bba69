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
    Q_PROPERTY(QmlFeatureEditError* error READ editError CONSTANT)
    Q_PROPERTY(QmlEnums::EditOperation editOperation READ editOperation CONSTANT)
    Q_PROPERTY(QString editOperationString READ editOperationString CONSTANT)
    Q_PROPERTY(bool isAttachment READ isAttachment CONSTANT)

public:
    using QmlValue::QmlValue;

    int layerId() const { return m_value.layerId(); }
    QString objectId() const { return QString::number(m_value.objectId()); }
    QString globalId() const { return m_value.globalId(); }
    QString attachmentObjectId() const { return QString::number(m_value.attachmentObjectId()); }
    QString attachmentGlobalId() const { return m_value.attachmentGlobalId(); }
    QmlFeatureEditError* editError() const {
        return newScriptObject<QmlFeatureEditError>(m_value.error());
    }
    QmlEnums::EditOperation editOperation() const {
        return enumCast<QmlEnums::EditOperation>(m_value.editOperation());
    }
    QString editOperationString() const {
        return m_value.editOperationToString(m_value.editOperation());
    }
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
    Q_PROPERTY(QVariantMap json READ json WRITE setJson)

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

    QQmlListProperty<QmlGeodatabaseEditError> featureEditErrors() {
        return valueList<QmlGeodatabaseEditError, &Self::ofFeatures>(this);
    }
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
