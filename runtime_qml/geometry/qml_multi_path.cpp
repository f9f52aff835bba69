/*
 * Lets QML read and edit the paths of a polyline or polygon by index. Reads run through told or
 * guarded, along with the value to give back on failure; changes run through edit, behind canTake
 * if they take an object. rtMultiPath is virtual, so one body serves both geometries, while the
 * two polygon methods at the end use m_polygon directly. The lambdas hold their arguments by
 * reference and so have to run before the method returns.
 */
#include "runtime_qml/geometry/qml_multi_path.h"

#include <cmath>

QmlPoint* QmlMultiPath::point(int index) {
    // nullptr has a type of its own, so the result type is named here; the calls with -1, false or
    // QPointF() leave it to be deduced.
    return told<QmlPoint*>(nullptr,
                           [&] { return newScriptObject<QmlPoint>(rtMultiPath().point(index)); });
}

QmlPoint* QmlMultiPath::xy(int index) {
    return told<QmlPoint*>(nullptr,
                           [&] { return newScriptObject<QmlPoint>(rtMultiPath().getXY(index)); });
}

QmlPoint* QmlMultiPath::xyz(int index) {
    return told<QmlPoint*>(nullptr,
                           [&] { return newScriptObject<QmlPoint>(rtMultiPath().xyz(index)); });
}

QPointF QmlMultiPath::qpoint(int index) {
    // A point at the origin reads as (0, 0) too, so the value alone doesn't show that the index
    // was refused.
    return told(QPointF(), [&] { return rtMultiPath().Qpoint(index); });
}

QPointF QmlMultiPath::qxy(int index) {
    return told(QPointF(), [&] { return rtMultiPath().qxy(index); });
}

bool QmlMultiPath::isClosedPath(int pathIndex) {
    return told(false, [&] { return rtMultiPath().isClosedPath(pathIndex); });
}

int QmlMultiPath::pathSegmentCount(int pathIndex) {
    return told(-1, [&] { return rtMultiPath().segmentCount(pathIndex); });
}

int QmlMultiPath::pathSize(int pathIndex) {
    return told(-1, [&] { return rtMultiPath().pathSize(pathIndex); });
}

int QmlMultiPath::pathStart(int pathIndex) {
    return told(-1, [&] { return rtMultiPath().pathStart(pathIndex); });
}

int QmlMultiPath::pathEnd(int pathIndex) {
    // One past the last point: with paths of 3 and 4 points, the second starts at 3 and ends at 7,
    // and the difference is its pathSize, 4.
    return told(-1, [&] { return rtMultiPath().pathEnd(pathIndex); });
}

int QmlMultiPath::pathIndexFromPointIndex(int pointIndex) {
    // With paths of 3 and 4 points, point 5 lies in path 1. Less that path's start, 3, it is point
    // 2 there, which is the index that insertPoint and removePoint take.
    return told(-1, [&] { return rtMultiPath().pathIndexFromPointIndex(pointIndex); });
}

void QmlMultiPath::startPath(double x, double y) {
    edit([&] { rtMultiPath().startPath(x, y); });
}

void QmlMultiPath::startPath(QmlPoint* point) {
    // This check has to come first, as the lambda reads through the pointer.
    if (canTake(point, "startPath"))
        edit([&] { rtMultiPath().startPath(point->rtPoint()); });
}

void QmlMultiPath::lineTo(double x, double y) {
    edit([&] { rtMultiPath().lineTo(x, y); });
}

void QmlMultiPath::lineTo(QmlPoint* point) {
    if (canTake(point, "lineTo"))
        edit([&] { rtMultiPath().lineTo(point->rtPoint()); });
}

void QmlMultiPath::closePathWithLine() {
    edit([&] { rtMultiPath().closePathWithLine(); });
}

void QmlMultiPath::closeAllPaths() {
    edit([&] { rtMultiPath().closeAllPaths(); });
}

void QmlMultiPath::add(QmlMultiPath* sourcePath, bool reversePaths) {
    if (canTake(sourcePath, "add"))
        edit([&] { rtMultiPath().add(sourcePath->rtMultiPath(), reversePaths); });
}

void QmlMultiPath::addPath(QmlMultiPath* sourcePath, int sourcePathIndex, bool forward) {
    if (canTake(sourcePath, "addPath"))
        edit([&] { rtMultiPath().addPath(sourcePath->rtMultiPath(), sourcePathIndex, forward); });
}

void QmlMultiPath::addEnvelope(QmlEnvelope* envelope, bool reverse) {
    if (canTake(envelope, "addEnvelope"))
        edit([&] { rtMultiPath().addEnvelope(envelope->rtEnvelope(), reverse); });
}

void QmlMultiPath::addSegment(QmlSegment* segment, bool startNewPath) {
    if (canTake(segment, "addSegment"))
        edit([&] { rtMultiPath().addSegment(segment->rtSegment(), startNewPath); });
}

void QmlMultiPath::insertPath(int pathIndex, QmlMultiPath* sourcePath, int sourcePathIndex,
                              bool forward) {
    if (canTake(sourcePath, "insertPath"))
        edit([&] {
            rtMultiPath().insertPath(pathIndex, sourcePath->rtMultiPath(), sourcePathIndex,
                                     forward);
        });
}

void QmlMultiPath::insertPoints(int pathIndex, int beforePointIndex, QmlMultiPath* sourcePath,
                                int sourcePathIndex, int sourcePointIndexFrom, int sourcePointCount,
                                bool forward) {
    if (canTake(sourcePath, "insertPoints"))
        edit([&] {
            // The first two indices count in this geometry, the next two in the source. The last
            // number is a count and not an end: from 2 with a count of 3 means the source path's
            // points 2, 3 and 4.
            rtMultiPath().insertPoints(pathIndex, beforePointIndex, sourcePath->rtMultiPath(),
                                       sourcePathIndex, sourcePointIndexFrom, sourcePointCount,
                                       forward);
        });
}

void QmlMultiPath::insertPoint(int pathIndex, int beforePointIndex, QmlPoint* point) {
    if (canTake(point, "insertPoint"))
        edit([&] { rtMultiPath().insertPoint(pathIndex, beforePointIndex, point->rtPoint()); });
}

void QmlMultiPath::setPoint(int index, QmlPoint* point) {
    if (canTake(point, "setPoint"))
        edit([&] { rtMultiPath().setPoint(index, point->rtPoint()); });
}

void QmlMultiPath::setXYZ(int index, QmlPoint* point) {
    if (canTake(point, "setXYZ"))
        edit([&] { rtMultiPath().setXYZ(index, point->rtPoint()); });
}

void QmlMultiPath::reversePath(int pathIndex) {
    edit([&] { rtMultiPath().reversePath(pathIndex); });
}

void QmlMultiPath::reverseAllPaths() {
    edit([&] { rtMultiPath().reverseAllPaths(); });
}

void QmlMultiPath::removePath(int pathIndex) {
    // The paths behind it move up one place, so remove several from the highest index down.
    edit([&] { rtMultiPath().removePath(pathIndex); });
}

void QmlMultiPath::removePoint(int pathIndex, int pointIndex) {
    edit([&] { rtMultiPath().removePoint(pathIndex, pointIndex); });
}

void QmlPolygon::setXY(int index, double x, double y) {
    edit([&] { m_polygon.setXY(index, x, y); });
}

double QmlPolygon::calculateRingArea2D(int ringIndex) {
    // NaN marks the failure because -1 could be the area of a hole. The type is named because NAN
    // is a float.
    return guarded<double>(NAN, [&] { return m_polygon.calculateRingArea2D(ringIndex); });
}
