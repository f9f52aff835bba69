#pragma once

#include "runtime_qml/base/qml_value.h"
#include "runtime_qml/gdb/qml_geodatabase.h"
#include "runtime_qt/gdb/tables/relationship.h"

// The QML type Relationship is the link from a table to another one. Its JSON can be written once
// `jsonGeodatabase` says where that table is.
class QmlRelationship : public QmlValue<VorlRuntimeQt::Relationship> {
    Q_OBJECT
    Q_PROPERTY(int relationshipId READ relationshipId NOTIFY objectChanged)
    Q_PROPERTY(QString name READ name NOTIFY objectChanged)
    Q_PROPERTY(QmlEnums::RelationshipCardinality cardinality READ cardinality NOTIFY objectChanged)
    Q_PROPERTY(bool isComposite READ isComposite NOTIFY objectChanged)
    Q_PROPERTY(QString keyField READ keyField NOTIFY objectChanged)
    Q_PROPERTY(QmlEnums::RelationshipRole role READ role NOTIFY objectChanged)
    Q_PROPERTY(QmlGeodatabaseFeatureTable* relatedTable READ relatedTable NOTIFY objectChanged)
    Q_PROPERTY(QmlGeodatabase* jsonGeodatabase READ jsonGeodatabase WRITE setJsonGeodatabase NOTIFY
                   jsonGeodatabaseChanged)
    // Can only be written.
    Q_PROPERTY(QVariantMap json READ followedJson WRITE writeJson NOTIFY objectChanged)

public:
    using QmlValue::QmlValue;

    // The number of the relationship, which a query for related records names.
    int relationshipId() const { return m_value.relationshipId(); }
    // The name of the relationship.
    QString name() const { return m_value.name(); }
    // How many records can belong together on either side.
    QmlEnums::RelationshipCardinality cardinality() const {
        return enumCast<QmlEnums::RelationshipCardinality>(m_value.cardinality());
    }
    // Whether records of the one table are parts of those of the other, and are deleted with them.
    bool isComposite() const { return m_value.isComposite(); }
    // The field of this table that links its records to the others.
    QString keyField() const { return m_value.keyField(); }
    // Whether this table is the origin or the destination of the link.
    QmlEnums::RelationshipRole role() const {
        return enumCast<QmlEnums::RelationshipRole>(m_value.role());
    }
    // The table at the other end. Null if the geodatabase doesn't have it.
    QmlGeodatabaseFeatureTable* relatedTable() const;

    QmlGeodatabase* jsonGeodatabase() const { return m_jsonGeodatabase; }
    void setJsonGeodatabase(QmlGeodatabase* geodatabase);
    void setJson(const QVariantMap& json) override;

signals:
    void jsonGeodatabaseChanged();

private:
    QPointer<QmlGeodatabase> m_jsonGeodatabase;
};
