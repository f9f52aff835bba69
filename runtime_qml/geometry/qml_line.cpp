#include "runtime_qml/geometry/qml_line.h"

VorlRuntimeQt::Point QmlSegment::assigned(const QmlPoint* point, const char* propertyName) const {
    if (point)
        return point->rtPoint();
    setPropertyNullWarning(propertyName);
    return {};
}

void QmlSegment::setStartXY(QmlPoint* point) {
    rtSegment().setStartXY(assigned(point, "startXY"));
    emit startXYChanged();
}

void QmlSegment::setStartXYZ(QmlPoint* point) {
    rtSegment().setStartXYZ(assigned(point, "startXYZ"));
    emit startXYZChanged();
}

void QmlSegment::setEndXY(QmlPoint* point) {
    rtSegment().setEnd(assigned(point, "endXY"));
    emit endXYChanged();
}
