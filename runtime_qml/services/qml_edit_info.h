#pragma once

#include "runtime_qml/base/qml_value.h"
#include "runtime_qt/services/feature_service/edit_info.h"

// The QML type EditCapabilities says what the user may do in a layer, or to one of its features:
// whether `isCreate` new features, `isUpdate` and `isDelete` those that are there. One that QML
// creates allows everything.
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

// The QML type EditFieldsInfo names the fields in which a layer records who made a feature and
// when, `creatorField` and `creationDateField`, and who changed it last, `editorField` and
// `editDateField`. They are empty for a layer that doesn't. Its JSON can only be written.
class QmlEditFieldsInfo : public QmlValue<VorlRuntimeQt::EditFieldsInfo> {
    Q_OBJECT
    Q_PROPERTY(QString creationDateField READ creationDateField NOTIFY objectChanged)
    Q_PROPERTY(QString creatorField READ creatorField NOTIFY objectChanged)
    Q_PROPERTY(QString editDateField READ editDateField NOTIFY objectChanged)
    Q_PROPERTY(QString editorField READ editorField NOTIFY objectChanged)
    // Where the recorded user names are at home.
    Q_PROPERTY(QString realm READ realm NOTIFY objectChanged)
    Q_PROPERTY(QVariantMap json READ followedJson WRITE writeJson NOTIFY objectChanged)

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
    // Whether it tells of the feature's making or of its last change.
    Q_PROPERTY(QmlEnums::ActionType action READ action CONSTANT)
    // How the date is best shown, by its age at this moment: a fresh one in minutes, an old one in
    // full.
    Q_PROPERTY(QmlEnums::DateDisplayPattern displayPattern READ displayPattern CONSTANT)
    // The user's name.
    Q_PROPERTY(QString userId READ userId CONSTANT)
    // Milliseconds since 1970, as a text: `new Date(Number(dateValue))`. "0" for no date, or "-1"
    // if a table has only the user's name.
    Q_PROPERTY(QString dateValue READ dateValue CONSTANT)

public:
    using QmlValue::QmlValue;

    QmlEnums::ActionType action() const { return m_value.action(); }
    QmlEnums::DateDisplayPattern displayPattern() const { return m_value.displayPattern(); }
    QString userId() const { return m_value.userId(); }
    QString dateValue() const { return QString::number(m_value.dateValue()); }
};

// This QML type says whether users may change and delete features that others have made:
// `isAllowOthersToUpdate` and `isAllowOthersToDelete`. Its JSON can only be written.
class QmlOwnershipBasedAccessControlForFeatures
    : public QmlValue<VorlRuntimeQt::OwnershipBasedAccessControlForFeatures> {
    Q_OBJECT
    Q_PROPERTY(bool isAllowOthersToDelete READ isAllowOthersToDelete CONSTANT)
    Q_PROPERTY(bool isAllowOthersToUpdate READ isAllowOthersToUpdate CONSTANT)
    Q_PROPERTY(QVariantMap json READ followedJson WRITE writeJson NOTIFY objectChanged)

public:
    using QmlValue::QmlValue;

    bool hasJsonForm() const override { return false; }

    bool isAllowOthersToDelete() const { return m_value.isAllowOthersToDelete(); }
    bool isAllowOthersToUpdate() const { return m_value.isAllowOthersToUpdate(); }
};
