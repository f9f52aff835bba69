/*
 * Holds one runtime point and lets QML read, change, project and measure it. The setters write
 * m_point before they emit, and geometryChanged comes last, after the signals of the single
 * values. project, geodesicDistance and geodesicMove leave the point as it is: they check their
 * arguments, run the engine inside engineResult with null as the value for a failure, and return a
 * new object.
 */
#include "runtime_qml/geometry/qml_point.h"

#include "runtime_qml/geometry/engine_result.h"
#include "runtime_qml/geometry/qml_measurement_results.h"
#include "runtime_qt/geometry/geometry_engine.h"
#include "utility_qt/json_utility.h"

using VorlRuntimeQt::GeometryEngine;
using VorlRuntimeQt::Point;

// A null point, which a failed operation gives, would ignore every write.
QmlPoint::QmlPoint(const Point& point, QObject* parent)
    : QmlGeometry(parent), m_point(point.isNull() ? Point(point.spatialReference()) : point) {}

Point QmlPoint::rtPoint(const QVariant& value) {
    const VorlRuntimeQt::Geometry geometry = QmlGeometry::rtGeometry(value);
    // Another type of geometry, such as a polygon, gives a default point instead of being
    // converted.
    return geometry.geometryType() == VorlRuntimeQt::GeometryType::Point ? Point(geometry)
                                                                         : Point();
}

Point QmlPoint::toWgs84() const {
    if (m_point.spatialReference().isWGS84())
        return m_point;
    return GeometryEngine::project(m_point, QmlSpatialReference::wgs84());
}

QString QmlPoint::toText() const {
    const int wkid = m_point.spatialReference().wkid();
    // Tested before the single cases, since either of those would also match such a point and drop
    // a value. Numbers keep six significant digits: an x of 1234567.89 reads 1.23457e+06.
    if (hasZ() && hasM())
        return QString("Point(%1, %2, %3, %4) WKID:%5")
            .arg(x())
            .arg(y())
            .arg(z())
            .arg(m())
            .arg(wkid);
    if (hasZ())
        return QString("PointZ(%1, %2, %3) WKID:%4").arg(x()).arg(y()).arg(z()).arg(wkid);
    if (hasM())
        return QString("PointM(%1, %2, %3) WKID:%4").arg(x()).arg(y()).arg(m()).arg(wkid);
    return QString("Point(%1, %2) WKID:%3").arg(x()).arg(y()).arg(wkid);
}

void QmlPoint::setX(double x) {
    // An unchanged value ends here without a signal, so two properties bound to each other come to
    // rest.
    if (readsAlike(x, m_point.x()))
        return;
    // Read before the write, which can itself fill or empty the point. z and m may then read
    // differently although nobody set them, so their signals go out too.
    const bool wasEmpty = m_point.isEmpty();
    m_point.setX(x);
    emit xChanged();
    if (m_point.isEmpty() != wasEmpty) {
        emit zChanged();
        emit mChanged();
    }
    emit geometryChanged();
}

void QmlPoint::setY(double y) {
    if (readsAlike(y, m_point.y()))
        return;
    const bool wasEmpty = m_point.isEmpty();
    m_point.setY(y);
    emit yChanged();
    if (m_point.isEmpty() != wasEmpty) {
        emit zChanged();
        emit mChanged();
    }
    emit geometryChanged();
}

void QmlPoint::setZ(double z) {
    if (readsAlike(z, m_point.z()))
        return;
    m_point.setZ(z);
    emit zChanged();
    // Goes along with each change of z, also if one height only replaces another.
    emit hasZChanged();
    emit geometryChanged();
}

void QmlPoint::setM(double m) {
    if (readsAlike(m, m_point.m()))
        return;
    m_point.setM(m);
    emit mChanged();
    emit hasMChanged();
    emit geometryChanged();
}

void QmlPoint::setXY(double x, double y) {
    const bool wasEmpty = m_point.isEmpty();
    // Both values are written before the first signal, so no handler sees the new x with the old
    // y. Unlike setX, this signals even if nothing changes.
    m_point.setXY(x, y);
    emit xChanged();
    emit yChanged();
    if (m_point.isEmpty() != wasEmpty) {
        emit zChanged();
        emit mChanged();
    }
    emit geometryChanged();
}

void QmlPoint::setXYZ(double x, double y, double z) {
    m_point.setXYZ(x, y, z);
    emit xChanged();
    emit yChanged();
    emit zChanged();
    emit hasZChanged();
    emit geometryChanged();
}

void QmlPoint::setXYZM(double x, double y, double z, double m) {
    m_point.setXYZ(x, y, z);
    m_point.setM(m);
    emit xChanged();
    emit yChanged();
    emit zChanged();
    emit mChanged();
    emit hasZChanged();
    emit hasMChanged();
    emit geometryChanged();
}

void QmlPoint::emitAllChanged() {
    QmlGeometry::emitAllChanged();
    emit xChanged();
    emit yChanged();
    emit zChanged();
    emit mChanged();
}

QmlPoint* QmlPoint::project(QmlSpatialReference* spatialReference) {
    if (!areComplete({this, spatialReference}))
        return nullptr;
    // Projecting needs a reference to come from as well as one to go to. The null test also guards
    // the lambda below, which reads through the pointer.
    if (!spatialReference || rtSpatialReference().isEmpty()) {
        raiseError(QmlEnums::CategoryParameter, "Spatial reference cannot be empty");
        return nullptr;
    }
    return engineResult<QmlPoint*>(*this, nullptr, [&] {
        return newScriptObject<QmlPoint>(
            GeometryEngine::project(m_point, spatialReference->rtSpatialReference()));
    });
}

QmlGeodesicDistanceResult* QmlPoint::geodesicDistance(QmlPoint* point, QmlUnit* unit) {
    if (!areComplete({this, point, unit}) || !isGiven(point) ||
        !isCompatible(*point, "geodesicDistance"))
        return nullptr;
    return engineResult<QmlGeodesicDistanceResult*>(*this, nullptr, [&] {
        using namespace VorlRuntimeQt;
        LinearUnit meters(Unit::meter);
        const SpatialReference reference = point->m_point.spatialReference();
        // Used if no unit is given. A reference in degrees, such as WGS84, has no linear unit, so
        // the cast gives null and the distance comes in metres.
        Unit* const ownUnit = qobject_cast<LinearUnit*>(reference.unit());
        // This point goes in first, so azimuthFrom1To2 leads away from it and azimuthFrom2To1 back
        // to it.
        return newScriptObject<QmlGeodesicDistanceResult>(
            GeometryEngine::geodesicDistanceBetweenPoints(m_point, point->m_point,
                                                          unit      ? unit->rtUnit()
                                                          : ownUnit ? ownUnit
                                                                    : &meters));
    });
}

QmlGeometry* QmlPoint::geodesicMove(double distance, double degrees, QmlLinearUnit* unit) {
    if (!areComplete({this, unit}))
        return nullptr;
    return engineResult<QmlGeometry*>(*this, nullptr, [&] {
        const VorlRuntimeQt::SpatialReference reference = m_point.spatialReference();
        const QList<Point> moved = GeometryEngine::geodesicMovePoints(
            {m_point}, distance, degrees,
            unit ? unit->rtUnit() : qobject_cast<VorlRuntimeQt::LinearUnit*>(reference.unit()));
        // One point goes in, so the first entry is the whole answer. An empty list has no first
        // entry to read and gives null.
        return moved.isEmpty() ? nullptr : QmlGeometryFactory::create(moved.first());
    });
}
