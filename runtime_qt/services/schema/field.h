#pragma once

#include "runtime_qt/core/qml_enums.h"
#include "runtime_qt/services/base/lent_objects.h"
#include "runtime_qt/services/schema/domain.h"

namespace VorlRuntimeQt {

using FieldType = QmlEnums::FieldType;
using enum QmlEnums::FieldType;

// One attribute column of a layer or table. A value: a copy has a domain of its own.
class Field {
public:
    Field() = default;

    // `type` as services name it. The domain, which may be null, is cloned.
    Field(const QString& name, const QString& alias, const QString& type, const Domain* domain);

    // These two concern the name, the alias, the type's text and the domain only.
    bool isEmpty() const;
    void clear();

    QString name() const { return name_; }
    QString alias() const { return alias_; }
    FieldType fieldType() const { return type_; }
    int length() const { return length_; }
    bool isEditable() const { return editable_; }

    // Null without one. Lives until this value is destroyed or assigned to.
    Domain* domain() const { return domain_.get(); }

    // The domain stays where the JSON has no usable one. An unknown type is written as it was read.
    void fromJson(const QString& json);
    void fromVariantMap(const QVariantMap& json);
    QString toJson() const;
    QVariantMap toVariantMap() const;
    QString toString() const;

    bool operator==(const Field& other) const { return toVariantMap() == other.toVariantMap(); }

    // "vorlFieldTypeString" and its like; a null text for no type.
    static QString toVorlFieldType(FieldType type);
    static FieldType toFieldType(const QString& literal);

    // What the values of such a field are held as.
    static QVariant::Type toVariantType(FieldType type);
    static QMetaType::Type toMetaType(FieldType type);

    // The codes 10, 20, ... 130; -1 for no type.
    static int FieldTypeToInt(FieldType type);
    static FieldType intToFieldType(int code);

    // Converts a value to what the field holds, and says whether that worked. A date comes from
    // milliseconds since the epoch or from an ISO text; a null date stays null. What the field's
    // type cannot hold stays as it is, but a text that is no number becomes null.
    static bool convertValueType(QVariant& value, FieldType type);

private:
    QString name_;
    QString alias_;
    QString typeText_;
    FieldType type_ = FieldTypeNoType;
    bool editable_ = false;
    int length_ = 0;
    Lent_objects<Domain> domain_;
};

} // namespace VorlRuntimeQt

Q_DECLARE_METATYPE(VorlRuntimeQt::Field)
