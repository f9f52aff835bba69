#pragma once

#include "runtime_qml/base/qml_value.h"
#include "runtime_qt/services/schema/table.h"

// The QML type Table is a table without geometry, as a service lists it: its number in the service,
// `tableId`, and its `tableName`.
class QmlTable : public QmlValue<VorlRuntimeQt::Table> {
    Q_OBJECT
    Q_PROPERTY(int tableId READ tableId CONSTANT)
    Q_PROPERTY(QString tableName READ tableName CONSTANT)
    Q_PROPERTY(QVariantMap json READ followedJson WRITE writeJson NOTIFY objectChanged)

public:
    using QmlValue::QmlValue;

    int tableId() const { return m_value.tableId(); }
    QString tableName() const { return m_value.name(); }
};

// The QML type LayerRelationship links a layer to another layer or table of its service. Its JSON
// can only be written.
class QmlLayerRelationship : public QmlValue<VorlRuntimeQt::LayerRelationship> {
    Q_OBJECT
    // The number of the relationship itself, not of a layer.
    Q_PROPERTY(int layerId READ layerId NOTIFY layerIdChanged)
    // The name to show.
    Q_PROPERTY(QString name READ name NOTIFY nameChanged)
    // The `layerId` or `tableId` of the other end.
    Q_PROPERTY(int relatedTableId READ relatedTableId NOTIFY relatedTableIdChanged)
    Q_PROPERTY(QVariantMap json READ followedJson WRITE writeJson NOTIFY objectChanged)

public:
    using QmlValue::QmlValue;

    bool hasJsonForm() const override { return false; }

    int layerId() const { return m_value.layerId(); }
    QString name() const { return m_value.name(); }
    int relatedTableId() const { return m_value.relatedTableId(); }

signals:
    void layerIdChanged();
    void nameChanged();
    void relatedTableIdChanged();
};
