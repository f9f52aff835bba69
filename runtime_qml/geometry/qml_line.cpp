#include "runtime_qml/geometry/qml_line.h"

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
    rtSegment().setStartXY(assigned(point, "startXY"));
    emit startXYChanged();
    emit geometryChanged();
}

void QmlSegment::setStartXYZ(QmlPoint* point) {
    m_declared.note("startXYZ", this, &QmlSegment::setStartXYZ, point);
    if (point && !isCompatible(*point, "startXYZ"))
        return;
    rtSegment().setStartXYZ(assigned(point, "startXYZ"));
    emit startXYZChanged();
    emit geometryChanged();
}

void QmlSegment::setEndXY(QmlPoint* point) {
    m_declared.note("endXY", this, &QmlSegment::setEndXY, point);
    if (point && !isCompatible(*point, "endXY"))
        return;
    rtSegment().setEnd(assigned(point, "endXY"));
    emit endXYChanged();
    emit geometryChanged();
}
