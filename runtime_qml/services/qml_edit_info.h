#pragma once

#include "runtime_qml/base/qml_value.h"
#include "runtime_qt/services/feature_service/edit_info.h"

// The QML type EditCapabilities says what the user may do in a layer, or to one of its features.
class QmlEditCapabilities : public QmlValue<VorlRuntimeQt::EditCapabilities> {
    Q_OBJECT
    Q_PROPERTY(bool isCreate READ isCreate CONSTANT)
    Q_PROPERTY(bool isDelete READ isDelete CONSTANT)
    Q_PROPERTY(bool isUpdate READ isUpdate CONSTANT)

public:
    using QmlValue::QmlValue;

    bool isCreate() const { return m_value.isCreate; }
    bool isDelete() const { return m_value.isDelete; }
    bool isUpdate() const { return m_value.isUpdate; }
};

// The QML type EditFieldsInfo names the fields in which a layer records its editors. Its JSON can
// only be written.
class QmlEditFieldsInfo : public QmlValue<VorlRuntimeQt::EditFieldsInfo> {
    Q_OBJECT
    Q_PROPERTY(QString creationDateField READ creationDateField CONSTANT)
    Q_PROPERTY(QString creatorField READ creatorField CONSTANT)
    Q_PROPERTY(QString editDateField READ editDateField CONSTANT)
    Q_PROPERTY(QString editorField READ editorField CONSTANT)
    Q_PROPERTY(QString realm READ realm CONSTANT)
    Q_PROPERTY(QVariantMap json READ json WRITE setJson)

public:
    using QmlValue::QmlValue;

    bool hasJsonForm() const override { return false; }

    QString creationDateField() const { return m_value.creationDateField(); }
    QString creatorField() const { return m_value.creatorField(); }
    QString editDateField() const { return m_value.editDateField(); }
    QString editorField() const { return m_value.editorField(); }
    QString realm() const { return m_value.realm(); }
};

// The QML type EditInfo says who made or last changed a feature, and when.
class QmlEditInfo : public QmlValue<VorlRuntimeQt::EditInfo> {
    Q_OBJECT
    Q_PROPERTY(QmlEnums::ActionType action READ action CONSTANT)
    Q_PROPERTY(QmlEnums::DateDisplayPattern displayPattern READ displayPattern CONSTANT)
    Q_PROPERTY(QString userId READ userId CONSTANT)
    Q_PROPERTY(QString dateValue READ dateValue CONSTANT)

public:
    using QmlValue::QmlValue;

    QmlEnums::ActionType action() const { return enumCast<QmlEnums::ActionType>(m_value.action()); }
    QmlEnums::DateDisplayPattern displayPattern() const {
        return enumCast<QmlEnums::DateDisplayPattern>(m_value.displayPattern());
    }
    QString userId() const { return m_value.userId(); }
    // Milliseconds since the epoch.
    QString dateValue() const { return QString::number(m_value.dateValue()); }
};

// This QML type says what users may do to features that others have made. Its JSON can only be
// written.
class QmlOwnershipBasedAccessControlForFeatures
    : public QmlValue<VorlRuntimeQt::OwnershipBasedAccessControlForFeatures> {
    Q_OBJECT
    Q_PROPERTY(bool isAllowOthersToDelete READ isAllowOthersToDelete CONSTANT)
    Q_PROPERTY(bool isAllowOthersToUpdate READ isAllowOthersToUpdate CONSTANT)
    Q_PROPERTY(QVariantMap json READ json WRITE setJson)

public:
    using QmlValue::QmlValue;

    bool hasJsonForm() const override { return false; }

    bool isAllowOthersToDelete() const { return m_value.isAllowOthersToDelete(); }
    bool isAllowOthersToUpdate() const { return m_value.isAllowOthersToUpdate(); }
};
