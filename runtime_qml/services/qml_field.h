#pragma once

#include "runtime_qml/base/qml_value.h"
#include "runtime_qml/services/qml_domain.h"
#include "runtime_qt/services/schema/field.h"

// The QML type Field describes one attribute column of a layer or a table.
class QmlField : public QmlValue<VorlRuntimeQt::Field> {
    Q_OBJECT
    Q_PROPERTY(QVariantMap json READ followedJson WRITE writeJson NOTIFY objectChanged)
    // What kind of value it holds.
    Q_PROPERTY(QmlEnums::FieldType fieldType READ fieldType NOTIFY objectChanged)
    // The `fieldType` as services write it.
    Q_PROPERTY(QString fieldTypeString READ fieldTypeString NOTIFY objectChanged)
    // The key in a feature's attributes.
    Q_PROPERTY(QString name READ name NOTIFY objectChanged)
    // The name to show.
    Q_PROPERTY(QString alias READ alias NOTIFY objectChanged)
    // How many characters a text may have. 0 if the service doesn't say.
    Q_PROPERTY(int length READ length NOTIFY objectChanged)
    // Whether users may change its values.
    Q_PROPERTY(bool isEditable READ isEditable NOTIFY objectChanged)
    // Which values it may have. Null for any.
    Q_PROPERTY(QmlDomain* domain READ domain NOTIFY objectChanged)

public:
    using Field = VorlRuntimeQt::Field;
    using QmlValue::QmlValue;

    QmlEnums::FieldType fieldType() const { return m_value.fieldType(); }
    QString fieldTypeString() const { return Field::toVorlFieldType(m_value.fieldType()); }
    QString name() const { return m_value.name(); }
    QString alias() const { return m_value.alias(); }
    int length() const { return m_value.length(); }
    bool isEditable() const { return m_value.isEditable(); }
    QmlDomain* domain() const { return QmlDomainFactory::create(m_value.domain()); }

    // Converts a value to the type that Field::toVariantType gives. False where there was nothing
    // to do, and where it failed: a text that is no number then leaves a null number. A date comes
    // from milliseconds since the epoch or from ISO 8601 text; null and all else stay as they are.
    static bool convertValueType(QVariant& value, VorlRuntimeQt::FieldType type);
    static bool convertValueType(QVariant& value, const Field& field);

    // The JSON of each.
    static QVariantList toVariantList(const QList<Field>& fields);
};
