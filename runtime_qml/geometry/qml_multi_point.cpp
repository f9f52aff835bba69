/*
 * Edits a runtime multipoint for QML: canTake checks an object that is passed in, then edit
 * carries out the change to m_points.
 */
#include "runtime_qml/geometry/qml_multi_point.h"

void QmlMultiPoint::setPoint(int index, QmlPoint* point) {
    if (canTake(point, "setPoint"))
        edit([&] { m_points.setPoint(index, point->rtPoint()); });
}

void QmlMultiPoint::setXY(int index, double x, double y) {
    edit([&] { m_points.setXY(index, x, y); });
}

void QmlMultiPoint::add(QmlPoint* point) {
    if (canTake(point, "add"))
        edit([&] { m_points.add(point->rtPoint()); });
}

void QmlMultiPoint::add(double x, double y) {
    edit([&] { m_points.add(x, y); });
}

void QmlMultiPoint::add(double x, double y, double z) {
    edit([&] { m_points.add(x, y, z); });
}

void QmlMultiPoint::addMultipoint(QmlMultiPoint* multiPoint, int fromPointIndex, int toPointIndex) {
    if (canTake(multiPoint, "addMultipoint"))
        edit([&] { m_points.add(multiPoint->m_points, fromPointIndex, toPointIndex); });
}

void QmlMultiPoint::insertPoint(int beforePointIndex, QmlPoint* point) {
    if (canTake(point, "insertPoint"))
        edit([&] { m_points.insertPoint(beforePointIndex, point->rtPoint()); });
}

void QmlMultiPoint::removePoint(int pointIndex) {
    // A bad index ends here without an edit: with 3 points, 0 to 2 pass, while -1 and 3 do
    // nothing. An empty geometry lets no index through.
    if (pointIndex >= 0 && pointIndex < m_points.pointCount())
        edit([&] { m_points.removePoint(pointIndex); });
}
