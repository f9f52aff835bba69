#pragma once

#include "runtime_qt/core/qml_enums.h"
#include "runtime_qt/core/record.h"

namespace VorlRuntimeQt {

using ActionType = QmlEnums::ActionType;
using enum QmlEnums::ActionType;

using DateDisplayPattern = QmlEnums::DateDisplayPattern;
using enum QmlEnums::DateDisplayPattern;

// This value names the fields in which a layer records who made and changed a feature, and when.
class EditFieldsInfo : public Json_record<EditFieldsInfo> {
public:
    static const Record<EditFieldsInfo>& record();

    QString creatorField() const { return creatorField_; }
    QString creationDateField() const { return creationDateField_; }
    QString editorField() const { return editorField_; }
    QString editDateField() const { return editDateField_; }

    // Where the editors' user names are at home.
    QString realm() const { return realm_; }

private:
    QString creatorField_;
    QString creationDateField_;
    QString editorField_;
    QString editDateField_;
    QString realm_;
};

// This value says who made or last changed one feature, and when.
class EditInfo {
public:
    EditInfo() = default;
    EditInfo(const QString& userId, qint64 dateValue, ActionType action)
        : action_(action), userId_(userId), date_(dateValue) {}

    bool isEmpty() const {
        return userId_.isEmpty() && date_ == 0 && action_ == ActionTypeCreation;
    }
    void clear() { *this = {}; }

    ActionType action() const { return action_; }
    QString userId() const { return userId_; }
    // Milliseconds since the epoch; 0 for no date.
    qint64 dateValue() const { return date_; }

    // How the date is best shown, by its age at this moment or at that one.
    DateDisplayPattern displayPattern() const;
    DateDisplayPattern displayPatternAt(qint64 now) const;

private:
    ActionType action_ = ActionTypeCreation;
    QString userId_;
    qint64 date_ = 0;
};

// This value says what the present user may do in a layer, or to one of its features.
struct EditCapabilities {
    bool isCreate = true;
    bool isDelete = true;
    bool isUpdate = true;
};

// This value says what users may do to the features of a layer that others have made.
class OwnershipBasedAccessControlForFeatures
    : public Json_record<OwnershipBasedAccessControlForFeatures> {
public:
    static const Record<OwnershipBasedAccessControlForFeatures>& record();

    bool isAllowOthersToUpdate() const { return othersUpdate_; }
    bool isAllowOthersToDelete() const { return othersDelete_; }

private:
    bool othersUpdate_ = false;
    bool othersDelete_ = false;
};

} // namespace VorlRuntimeQt

Q_DECLARE_METATYPE(VorlRuntimeQt::EditFieldsInfo)
Q_DECLARE_METATYPE(VorlRuntimeQt::EditInfo)
