#pragma once

#include "runtime_qml/base/qml_value.h"
#include "runtime_qt/services/schema/table.h"

// The QML type Table is a table without geometry, as a service lists it.
class QmlTable : public QmlValue<VorlRuntimeQt::Table> {
    Q_OBJECT
    Q_PROPERTY(int tableId READ tableId CONSTANT)
    Q_PROPERTY(QString tableName READ tableName CONSTANT)
    Q_PROPERTY(QVariantMap json READ json WRITE setJson)

public:
    using QmlValue::QmlValue;

    int tableId() const { return m_value.tableId(); }
    QString tableName() const { return m_value.name(); }
};
