#pragma once

#include "runtime_qml/base/qml_value.h"
#include "runtime_qml/gdb/qml_geodatabase.h"
#include "runtime_qt/gdb/tables/relationship.h"

// The QML type Relationship is the link from a table to another one. Its JSON can be written once
// `jsonGeodatabase` says where that table is.
class QmlRelationship : public QmlValue<VorlRuntimeQt::Relationship> {
    Q_OBJECT
    Q_PROPERTY(int relationshipId READ relationshipId CONSTANT)
    Q_PROPERTY(QString name READ name CONSTANT)
    Q_PROPERTY(QmlEnums::RelationshipCardinality cardinality READ cardinality CONSTANT)
    Q_PROPERTY(bool isComposite READ isComposite CONSTANT)
    Q_PROPERTY(QString keyField READ keyField CONSTANT)
    Q_PROPERTY(QmlEnums::RelationshipRole role READ role CONSTANT)
    Q_PROPERTY(QmlGeodatabaseFeatureTable* relatedTable READ relatedTable CONSTANT)
    Q_PROPERTY(QmlGeodatabase* jsonGeodatabase READ jsonGeodatabase WRITE setJsonGeodatabase NOTIFY
                   jsonGeodatabaseChanged)
    Q_PROPERTY(QVariantMap json READ json WRITE setJson)

public:
    using QmlValue::QmlValue;

    int relationshipId() const { return m_value.relationshipId(); }
    QString name() const { return m_value.name(); }
    QmlEnums::RelationshipCardinality cardinality() const {
        return enumCast<QmlEnums::RelationshipCardinality>(m_value.cardinality());
    }
    bool isComposite() const { return m_value.isComposite(); }
    QString keyField() const { return m_value.keyField(); }
    QmlEnums::RelationshipRole role() const {
        return enumCast<QmlEnums::RelationshipRole>(m_value.role());
    }
    QmlGeodatabaseFeatureTable* relatedTable() const;

    QmlGeodatabase* jsonGeodatabase() const { return m_jsonGeodatabase; }
    void setJsonGeodatabase(QmlGeodatabase* geodatabase);
    void setJson(const QVariantMap& json) override;

signals:
    void jsonGeodatabaseChanged();

private:
    QPointer<QmlGeodatabase> m_jsonGeodatabase;
};
