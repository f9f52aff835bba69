#pragma once

#include "runtime_qml/geometry/qml_envelope.h"
#include "runtime_qml/geometry/qml_line.h"
#include "runtime_qt/geometry/multi_path.h"

// The QML type MultiPath: what Polyline and Polygon share.
//
// A point's index counts through all paths, except beside a path's index, where it counts from that
// path's start. Null changes nothing. An index that the runtime refuses raises an error, changes
// nothing, and reads as null or -1.
class QmlMultiPath : public QmlGeometry {
    Q_OBJECT
    Q_PROPERTY(int pointCount READ pointCount)
    Q_PROPERTY(int segmentCount READ segmentCount)
    Q_PROPERTY(int pathCount READ pathCount)

public:
    virtual const VorlRuntimeQt::MultiPath& rtMultiPath() const = 0;
    virtual VorlRuntimeQt::MultiPath& rtMultiPath() = 0;
    const VorlRuntimeQt::Geometry& rtGeometry() const override { return rtMultiPath(); }
    VorlRuntimeQt::Geometry& rtGeometry() override { return rtMultiPath(); }
    bool hasZ() const override { return rtMultiPath().hasZ(); }
    bool hasM() const override { return rtMultiPath().hasM(); }

    int pointCount() const { return rtMultiPath().pointCount(); }
    int segmentCount() const { return rtMultiPath().segmentCount(); }
    int pathCount() const { return rtMultiPath().pathCount(); }

    Q_INVOKABLE QmlPoint* point(int index);
    Q_INVOKABLE QmlPoint* xy(int index);
    Q_INVOKABLE QmlPoint* xyz(int index);
    Q_INVOKABLE QPointF qpoint(int index);
    Q_INVOKABLE QPointF qxy(int index);
    Q_INVOKABLE bool isClosedPath(int pathIndex);
    Q_INVOKABLE int pathSegmentCount(int pathIndex);
    Q_INVOKABLE int pathSize(int pathIndex);
    Q_INVOKABLE int pathStart(int pathIndex);
    Q_INVOKABLE int pathEnd(int pathIndex);
    Q_INVOKABLE int pathIndexFromPointIndex(int pointIndex);

    // The point joins the geometry, and counts in `pointCount`, only with the next `lineTo`.
    Q_INVOKABLE void startPath(double x, double y);
    Q_INVOKABLE void startPath(QmlPoint* point);
    // Without a `startPath`, the first line starts at (0, 0).
    Q_INVOKABLE void lineTo(double x, double y);
    Q_INVOKABLE void lineTo(QmlPoint* point);
    Q_INVOKABLE void closePathWithLine();
    Q_INVOKABLE void closeAllPaths();

    Q_INVOKABLE void add(QmlMultiPath* sourcePath, bool reversePaths);
    Q_INVOKABLE void addPath(QmlMultiPath* sourcePath, int sourcePathIndex, bool forward);
    Q_INVOKABLE void addEnvelope(QmlEnvelope* envelope, bool reverse);
    Q_INVOKABLE void addSegment(QmlSegment* segment, bool startNewPath);
    Q_INVOKABLE void insertPath(int pathIndex, QmlMultiPath* sourcePath, int sourcePathIndex,
                                bool forward);
    Q_INVOKABLE void insertPoints(int pathIndex, int beforePointIndex, QmlMultiPath* sourcePath,
                                  int sourcePathIndex, int sourcePointIndexFrom,
                                  int sourcePointCount, bool forward);
    Q_INVOKABLE void insertPoint(int pathIndex, int beforePointIndex, QmlPoint* point);

    Q_INVOKABLE void setPoint(int index, QmlPoint* point);
    Q_INVOKABLE void setXYZ(int index, QmlPoint* point);
    Q_INVOKABLE void reversePath(int pathIndex);
    Q_INVOKABLE void reverseAllPaths();
    Q_INVOKABLE void removePath(int pathIndex);
    Q_INVOKABLE void removePoint(int pathIndex, int pointIndex);

protected:
    explicit QmlMultiPath(QObject* parent) : QmlGeometry(parent) {}
};

// A geometry of one or more paths. Its JSON has "paths", each an array of [x, y], and a
// "spatialReference".
class QmlPolyline : public QmlMultiPath {
    Q_OBJECT

public:
    explicit QmlPolyline(QObject* parent = nullptr) : QmlMultiPath(parent) {}
    explicit QmlPolyline(const VorlRuntimeQt::Polyline& polyline, QObject* parent = nullptr)
        : QmlMultiPath(parent), m_polyline(polyline) {}

    const VorlRuntimeQt::MultiPath& rtMultiPath() const override { return m_polyline; }
    VorlRuntimeQt::MultiPath& rtMultiPath() override { return m_polyline; }

private:
    VorlRuntimeQt::Polyline m_polyline;
};

// An area bounded by rings. Clockwise rings are outer rings, the others holes. Its JSON has
// "rings", each an array of [x, y], and a "spatialReference".
class QmlPolygon : public QmlMultiPath {
    Q_OBJECT

public:
    explicit QmlPolygon(QObject* parent = nullptr) : QmlMultiPath(parent) {}
    explicit QmlPolygon(const VorlRuntimeQt::Polygon& polygon, QObject* parent = nullptr)
        : QmlMultiPath(parent), m_polygon(polygon) {}

    const VorlRuntimeQt::MultiPath& rtMultiPath() const override { return m_polygon; }
    VorlRuntimeQt::MultiPath& rtMultiPath() override { return m_polygon; }

    Q_INVOKABLE void setXY(int index, double x, double y);
    Q_INVOKABLE double calculateRingArea2D(int ringIndex);

private:
    VorlRuntimeQt::Polygon m_polygon;
};
