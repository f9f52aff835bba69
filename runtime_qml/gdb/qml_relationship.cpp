/*
 * Gives QML the table at the other end of a relationship, and fills the relationship from JSON
 * with the help of a geodatabase that must be set first.
 */
#include "runtime_qml/gdb/qml_relationship.h"

#include "runtime_qml/base/lent_parts.h"
#include "runtime_qml/gdb/qml_geodatabase_feature_table.h"

QmlGeodatabaseFeatureTable* QmlRelationship::relatedTable() const {
    return QmlGeodatabaseFeatureTable::wrapperOf(m_value.relatedTable());
}

void QmlRelationship::setJsonGeodatabase(QmlGeodatabase* geodatabase) {
    const QObject* const former = m_jsonGeodatabase;
    m_jsonGeodatabase = LentParts::lend(this, "jsonGeodatabase", geodatabase, 20);
    if (geodatabase != former)
        emit jsonGeodatabaseChanged();
}

void QmlRelationship::setJson(const QVariantMap& json) {
    // The wrapper may have been deleted since it was set, or have no runtime geodatabase. In both
    // cases the relationship keeps its value and an error is raised.
    if (m_jsonGeodatabase && m_jsonGeodatabase->rtGeodatabase()) {
        m_value.fromVariantMap(json, m_jsonGeodatabase->rtGeodatabase());
        emit objectChanged();
    } else {
        raiseError(QmlEnums::CategoryProperty,
                   QString(S_FROM_JSON_PROPERTY_REQUIRED).arg("jsonGeodatabase"));
    }
}
