#include "runtime_qml/tasks/query/qml_spatial_filter.h"

#include "runtime_qml/base/qml_debug.h"

using namespace VorlRuntimeQt;

QmlGeometry* QmlSpatialFilter::geometry() const {
    return writablePart(this, "geometry", QmlGeometryFactory::create(m_value.geometry()));
}

void QmlSpatialFilter::setGeometry(QmlGeometry* geometry) {
    m_declared.note("geometry", this, &QmlSpatialFilter::setGeometry, geometry);
    const Geometry former = m_value.geometry();
    m_value.setGeometry(geometry ? geometry->rtGeometry() : Geometry());
    qCDebug(QML_TASK) << Q_FUNC_INFO << int(m_value.geometry().geometryType());
    tellIfOther(former, m_value.geometry(), &QmlSpatialFilter::geometryChanged);
}

QString QmlSpatialFilter::spatialRelationshipString() const {
    return Query::fromSpatialRelationshipType(m_value.spatialRelationship());
}
