/*
 * Brings attribute values to the type that their field asks for, and lists fields as JSON maps.
 * The overload for a Field logs the field and leaves the work to the one for a FieldType.
 */
#include "runtime_qml/services/qml_field.h"

#include "runtime_qml/base/qml_debug.h"

using namespace VorlRuntimeQt;

bool QmlField::convertValueType(QVariant& value, FieldType type) {
    const QVariant::Type target = Field::toVariantType(type);
    if (value.type() == target || target == QVariant::UserType || value.isNull())
        return false;
    const bool converted = Field::convertValueType(value, type);
    if (type == FieldTypeDate)
        qCDebug(QML_FEATURE) << Q_FUNC_INFO << value;
    return converted;
}

bool QmlField::convertValueType(QVariant& value, const Field& field) {
    // An empty field gives no type to convert to, so the value stays as it is.
    if (field.isEmpty())
        return false;
    qCDebug(QML_FEATURE) << Q_FUNC_INFO << int(field.fieldType()) << field.name();
    return convertValueType(value, field.fieldType());
}

QVariantList QmlField::toVariantList(const QList<Field>& fields) {
    QVariantList list;
    for (const Field& field : fields)
        list.append(JsonUtility::toVariantMap(field.toJson()));
    return list;
}
