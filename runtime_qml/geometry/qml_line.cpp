/*
 * Carries a script's writes to a segment's ends over to the runtime segment. Each setter notes the
 * assignment in m_declared, turns away an incompatible point, writes, and emits its signals only
 * if the geometry then reads differently.
 */
#include "runtime_qml/geometry/qml_line.h"

// Null gets past the setters' compatibility check and ends up here, where it warns and becomes an
// empty point.
VorlRuntimeQt::Point QmlSegment::assigned(const QmlPoint* point, const char* propertyName) const {
    if (point)
        return point->rtPoint();
    setPropertyNullWarning(propertyName);
    return {};
}

void QmlSegment::setStartXY(QmlPoint* point) {
    m_declared.note("startXY", this, &QmlSegment::setStartXY, point);
    if (point && !isCompatible(*point, "startXY"))
        return;
    // A copy, because rtGeometry returns a reference to the object written next; compared through
    // a reference, the segment would always equal itself.
    const VorlRuntimeQt::Geometry former = rtGeometry();
    rtSegment().setStartXY(assigned(point, "startXY"));
    if (readsAlike(former, rtGeometry()))
        return;
    emit startXYChanged();
    emit geometryChanged();
}

void QmlSegment::setStartXYZ(QmlPoint* point) {
    m_declared.note("startXYZ", this, &QmlSegment::setStartXYZ, point);
    if (point && !isCompatible(*point, "startXYZ"))
        return;
    const VorlRuntimeQt::Geometry former = rtGeometry();
    rtSegment().setStartXYZ(assigned(point, "startXYZ"));
    if (readsAlike(former, rtGeometry()))
        return;
    emit startXYZChanged();
    emit geometryChanged();
}

void QmlSegment::setEndXY(QmlPoint* point) {
    m_declared.note("endXY", this, &QmlSegment::setEndXY, point);
    if (point && !isCompatible(*point, "endXY"))
        return;
    const VorlRuntimeQt::Geometry former = rtGeometry();
    rtSegment().setEnd(assigned(point, "endXY"));
    if (readsAlike(former, rtGeometry()))
        return;
    emit endXYChanged();
    emit geometryChanged();
}
