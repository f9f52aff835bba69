#include "runtime_qml/tasks/query/qml_related_records.h"

#include "runtime_qml/base/qml_list.h"
#include "runtime_qml/base/value_conversions.h"

using namespace VorlRuntimeQt;

QStringList QmlQueryRelatedRecordsParameters::objectIds() const {
    return Utility::toQStringList(m_value.objectIds());
}

void QmlQueryRelatedRecordsParameters::setObjectIds(const QStringList& ids) {
    const auto former = m_value.objectIds();
    m_value.setObjectIds(Utility::fromQStringList(ids));
    tellIfOther(former, m_value.objectIds(), &QmlQueryRelatedRecordsParameters::objectIdsChanged);
}

QmlSpatialReference* QmlQueryRelatedRecordsParameters::outSpatialReference() const {
    return writablePart(this, "outSpatialReference",
                        newScriptObject<QmlSpatialReference>(m_value.outSpatialReference()));
}

void QmlQueryRelatedRecordsParameters::setOutSpatialReference(QmlSpatialReference* reference) {
    const bool given =
        acceptObject("outSpatialReference",
                     &QmlQueryRelatedRecordsParameters::setOutSpatialReference, reference);
    const auto former = m_value.outSpatialReference();
    m_value.setOutSpatialReference(given ? reference->rtSpatialReference() : SpatialReference());
    tellIfOther(former, m_value.outSpatialReference(),
                &QmlQueryRelatedRecordsParameters::outSpatialReferenceChanged);
}

void QmlRelatedRecordGroup::setJson(const QVariantMap& json) {
    QList<Group> read{Group()};
    if (succeeds([&] { read.first().fromVariantMap(json); }, QmlEnums::CategoryProperty)) {
        m_groups = read;
        m_index = 0;
        emitPropertiesChanged();
    }
}

QQmlListProperty<QmlGraphic> QmlRelatedRecordGroup::graphics() {
    return valueList<QmlGraphic, &QmlRelatedRecordGroup::rtGraphics>(this);
}

void QmlRelatedRecordSet::setJson(const QVariantMap& json) {
    m_groups.clear();
    if (succeeds([&] { m_set->fromVariantMap(json); }, QmlEnums::CategoryProperty))
        emitPropertiesChanged();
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
