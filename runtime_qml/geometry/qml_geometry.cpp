#include "runtime_qml/geometry/qml_geometry.h"

#include "runtime_qml/base/qml_debug.h"
#include "runtime_qml/geometry/qml_line.h"
#include "runtime_qml/geometry/qml_multi_path.h"
#include "runtime_qml/geometry/qml_multi_point.h"
#include "runtime_qt/geometry/geometry_engine.h"
#include "utility_qt/json_utility.h"

using VorlRuntimeQt::Geometry;
using VorlRuntimeQt::GeometryEngine;
using VorlRuntimeQt::GeometryType;

QmlGeometry::QmlGeometry(QObject* parent) : QmlObject(parent) {
    connect(this, &QmlGeometry::geometryChanged, this, &QmlObject::objectChanged);
}

void QmlGeometry::emitAllChanged() {
    emit geometryChanged();
    emit hasZChanged();
    emit hasMChanged();
}

QmlSpatialReference* QmlGeometry::spatialReference() const {
    return newScriptObject<QmlSpatialReference>(rtSpatialReference());
}

void QmlGeometry::setSpatialReference(QmlSpatialReference* reference) {
    if (reference)
        setSpatialReference(reference->rtSpatialReference());
}

void QmlGeometry::setSpatialReference(const VorlRuntimeQt::SpatialReference& reference) {
    const bool wasValid = valid();
    rtGeometry().replaceSpatialReference(reference);
    emit spatialReferenceChanged();
    if (!wasValid && valid())
        emit validChanged();
}

QmlGeometry* QmlGeometry::clone() const {
    return QmlGeometryFactory::create(rtGeometry());
}

QmlEnvelope* QmlGeometry::queryEnvelope() const {
    return newScriptObject<QmlEnvelope>(rtGeometry().queryEnvelope());
}

bool QmlGeometryFactory::isGeometry(const QString& typeName) {
    static const QStringList names{"Point",   "Line",       "Polyline",
                                   "Polygon", "MultiPoint", "Envelope"};
    return names.contains(typeName);
}

QmlGeometry* QmlGeometryFactory::create(const Geometry& geometry, QObject* parent) {
    switch (geometry.geometryType()) {
    case GeometryType::Point:
        return QmlObject::newScriptObject<QmlPoint>(geometry, parent);
    case GeometryType::Line:
        return QmlObject::newScriptObject<QmlLine>(geometry, parent);
    case GeometryType::Envelope:
        return QmlObject::newScriptObject<QmlEnvelope>(geometry, parent);
    case GeometryType::MultiPoint:
        return QmlObject::newScriptObject<QmlMultiPoint>(geometry, parent);
    case GeometryType::Polyline:
        return QmlObject::newScriptObject<QmlPolyline>(geometry, parent);
    case GeometryType::Polygon:
        return QmlObject::newScriptObject<QmlPolygon>(geometry, parent);
    default:
        qCCritical(QML_GEOMETRY) << Q_FUNC_INFO
                                 << "Unhandled geometry type:" << int(geometry.geometryType());
        return nullptr;
    }
}
