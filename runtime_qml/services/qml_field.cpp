#include "runtime_qml/services/qml_field.h"

#include "runtime_qml/base/qml_debug.h"

#include <QDateTime>

using namespace VorlRuntimeQt;

namespace {

// Not valid for a value that is neither a number nor a date's text.
QDateTime attributeDateOf(const QVariant& value) {
    bool isNumber = false;
    const qint64 milliseconds = value.toLongLong(&isNumber);
    return isNumber ? QDateTime::fromMSecsSinceEpoch(milliseconds)
                    : QDateTime::fromString(value.toString(), Qt::ISODateWithMs).toLocalTime();
}

} // namespace

bool QmlField::convertValueType(QVariant& value, FieldType type) {
    const QVariant::Type target = Field::toVariantType(type);
    if (value.type() == target || target == QVariant::UserType || value.isNull())
        return false;
    if (type != FieldTypeDate)
        return Field::convertValueType(value, type);
    const QDateTime date = attributeDateOf(value);
    qCDebug(QML_FEATURE) << Q_FUNC_INFO << date;
    if (date.isValid())
        value = date;
    return date.isValid();
}

bool QmlField::convertValueType(QVariant& value, const Field& field) {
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
