#include "runtime_qml/tasks/query/qml_related_records.h"

#include "runtime_qml/base/qml_list.h"
#include "runtime_qml/base/value_conversions.h"

using namespace VorlRuntimeQt;

void QmlQueryRelatedRecordsParameters::setDefinitionExpression(const QString& value) {
    change(m_value, &QueryRelatedRecordsParameters::definitionExpression,
           &QueryRelatedRecordsParameters::setDefinitionExpression, value,
           &QmlQueryRelatedRecordsParameters::definitionExpressionChanged);
}

void QmlQueryRelatedRecordsParameters::setReturnGeometry(bool value) {
    change(m_value, &QueryRelatedRecordsParameters::isReturnGeometry,
           &QueryRelatedRecordsParameters::setReturnGeometry, value,
           &QmlQueryRelatedRecordsParameters::returnGeometryChanged);
}

void QmlQueryRelatedRecordsParameters::setReturnZ(bool value) {
    change(m_value, &QueryRelatedRecordsParameters::isReturnZ,
           &QueryRelatedRecordsParameters::setReturnZ, value,
           &QmlQueryRelatedRecordsParameters::returnZChanged);
}

void QmlQueryRelatedRecordsParameters::setReturnM(bool value) {
    change(m_value, &QueryRelatedRecordsParameters::isReturnM,
           &QueryRelatedRecordsParameters::setReturnM, value,
           &QmlQueryRelatedRecordsParameters::returnMChanged);
}

void QmlQueryRelatedRecordsParameters::setMaxAllowableOffset(double value) {
    change(m_value, &QueryRelatedRecordsParameters::maxAllowableOffset,
           &QueryRelatedRecordsParameters::setMaxAllowableOffset, value,
           &QmlQueryRelatedRecordsParameters::maxAllowableOffsetChanged);
}

void QmlQueryRelatedRecordsParameters::setOutFields(const QStringList& value) {
    change(m_value, &QueryRelatedRecordsParameters::outFields,
           &QueryRelatedRecordsParameters::setOutFields, value,
           &QmlQueryRelatedRecordsParameters::outFieldsChanged);
}

void QmlQueryRelatedRecordsParameters::setGeometryPrecision(int value) {
    change(m_value, &QueryRelatedRecordsParameters::geometryPrecision,
           &QueryRelatedRecordsParameters::setGeometryPrecision, value,
           &QmlQueryRelatedRecordsParameters::geometryPrecisionChanged);
}

void QmlQueryRelatedRecordsParameters::setRelationshipId(int value) {
    change(m_value, &QueryRelatedRecordsParameters::relationshipId,
           &QueryRelatedRecordsParameters::setRelationshipId, value,
           &QmlQueryRelatedRecordsParameters::relationshipIdChanged);
}

void QmlQueryRelatedRecordsParameters::setGeodatabaseVersion(const QString& value) {
    change(m_value, &QueryRelatedRecordsParameters::geodatabaseVersion,
           &QueryRelatedRecordsParameters::setGeodatabaseVersion, value,
           &QmlQueryRelatedRecordsParameters::geodatabaseVersionChanged);
}

QStringList QmlQueryRelatedRecordsParameters::objectIds() const {
    return Utility::toQStringList(m_value.objectIds());
}

void QmlQueryRelatedRecordsParameters::setObjectIds(const QStringList& ids) {
    m_value.setObjectIds(Utility::fromQStringList(ids));
    emit objectIdsChanged();
}

QmlSpatialReference* QmlQueryRelatedRecordsParameters::outSpatialReference() const {
    return newScriptObject<QmlSpatialReference>(m_value.outSpatialReference());
}

void QmlQueryRelatedRecordsParameters::setOutSpatialReference(QmlSpatialReference* reference) {
    const bool given =
        acceptObject("outSpatialReference",
                     &QmlQueryRelatedRecordsParameters::setOutSpatialReference, reference);
    m_value.setOutSpatialReference(given ? reference->rtSpatialReference() : SpatialReference());
    emit outSpatialReferenceChanged();
}

void QmlRelatedRecordGroup::setJson(const QVariantMap& json) {
    QList<Group> read{Group()};
    if (succeeds([&] { read.first().fromVariantMap(json); }, QmlEnums::CategoryProperty)) {
        m_groups = read;
        m_index = 0;
    }
}

QQmlListProperty<QmlGraphic> QmlRelatedRecordGroup::graphics() {
    return valueList<QmlGraphic, &QmlRelatedRecordGroup::rtGraphics>(this);
}

void QmlRelatedRecordSet::setJson(const QVariantMap& json) {
    succeeds([&] { m_set->fromVariantMap(json); }, QmlEnums::CategoryProperty);
    m_groups.clear();
}

QQmlListProperty<QmlField> QmlRelatedRecordSet::fields() {
    return valueList<QmlField, &QmlRelatedRecordSet::rtFields>(this);
}

QQmlListProperty<QmlRelatedRecordGroup> QmlRelatedRecordSet::relatedRecordGroups() {
    return objectList<&QmlRelatedRecordSet::groupCount, &QmlRelatedRecordSet::groupAt>(this);
}

QmlRelatedRecordGroup* QmlRelatedRecordSet::groupAt(int index) const {
    return m_groups.at(this, index, m_set->relatedRecordGroups(), index);
}
