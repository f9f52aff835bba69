#pragma once

#include "runtime_qml/geometry/qml_envelope.h"
#include "runtime_qml/geometry/qml_line.h"
#include "runtime_qt/geometry/multi_path.h"

// The QML type MultiPath: what Polyline and Polygon share.
//
// A point's index counts through all paths, except beside a path's index, where it counts from that
// path's start. Null changes nothing. An index that the runtime refuses raises an error, changes
// nothing, and reads as null, (0, 0), -1 or false.
class QmlMultiPath : public QmlGeometry {
    Q_OBJECT
    Q_PROPERTY(int pointCount READ pointCount NOTIFY geometryChanged)
    Q_PROPERTY(int segmentCount READ segmentCount NOTIFY geometryChanged)
    Q_PROPERTY(int pathCount READ pathCount NOTIFY geometryChanged)

public:
    virtual const VorlRuntimeQt::MultiPath& rtMultiPath() const = 0;
    virtual VorlRuntimeQt::MultiPath& rtMultiPath() = 0;
    const VorlRuntimeQt::Geometry& rtGeometry() const override { return rtMultiPath(); }
    VorlRuntimeQt::Geometry& rtGeometry() override { return rtMultiPath(); }
    bool hasZ() const override { return rtMultiPath().hasZ(); }
    bool hasM() const override { return rtMultiPath().hasM(); }

    // In all paths together. The ring of a polygon doesn't repeat its first point.
    int pointCount() const { return rtMultiPath().pointCount(); }
    // In all paths together.
    int segmentCount() const { return rtMultiPath().segmentCount(); }
    // Of a polygon, the number of its rings.
    int pathCount() const { return rtMultiPath().pathCount(); }

    // With its height and measure. Behind the last point it is an empty one, as with the four
    // methods that follow; theirs are without measures.
    Q_INVOKABLE QmlPoint* point(int index);
    // A point without height and measure.
    Q_INVOKABLE QmlPoint* xy(int index);
    // A point with its height.
    Q_INVOKABLE QmlPoint* xyz(int index);
    // The x and y of a point; (0, 0) behind the last one.
    Q_INVOKABLE QPointF qpoint(int index);
    // The same as `qpoint`.
    Q_INVOKABLE QPointF qxy(int index);
    // Whether a segment leads from its last point back to the first. Those of polygons always have
    // one.
    Q_INVOKABLE bool isClosedPath(int pathIndex);
    // How many segments the path has.
    Q_INVOKABLE int pathSegmentCount(int pathIndex);
    // How many points the path has.
    Q_INVOKABLE int pathSize(int pathIndex);
    // The index of the path's first point.
    Q_INVOKABLE int pathStart(int pathIndex);
    // The index behind the path's last point.
    Q_INVOKABLE int pathEnd(int pathIndex);
    // The path that the point belongs to; -1 behind the last point.
    Q_INVOKABLE int pathIndexFromPointIndex(int pointIndex);

    // The point joins the geometry, and counts in `pointCount`, only with the next `lineTo`.
    Q_INVOKABLE void startPath(double x, double y);
    Q_INVOKABLE void startPath(QmlPoint* point);
    // Without a `startPath`, the first line starts at (0, 0).
    Q_INVOKABLE void lineTo(double x, double y);
    Q_INVOKABLE void lineTo(QmlPoint* point);
    // Leads the last path back to its first point.
    Q_INVOKABLE void closePathWithLine();
    // Leads each path back to its first point.
    Q_INVOKABLE void closeAllPaths();

    // Adds all paths of another geometry, and turns them round if `reversePaths` is true.
    Q_INVOKABLE void add(QmlMultiPath* sourcePath, bool reversePaths);
    // Adds one path of another geometry, turned round unless `forward` is true.
    Q_INVOKABLE void addPath(QmlMultiPath* sourcePath, int sourcePathIndex, bool forward);
    // Adds a closed path along the envelope's sides, clockwise unless `reverse` is true.
    Q_INVOKABLE void addEnvelope(QmlEnvelope* envelope, bool reverse);
    // Starts a path with the segment or, if `startNewPath` is false, leads the last path on to the
    // segment's end.
    Q_INVOKABLE void addSegment(QmlSegment* segment, bool startNewPath);
    // As `addPath`, but before the path with this index; -1 puts it at the end.
    Q_INVOKABLE void insertPath(int pathIndex, QmlMultiPath* sourcePath, int sourcePathIndex,
                                bool forward);
    // Copies points of another geometry's path into a path, before a point of it; -1 puts them at
    // its end.
    Q_INVOKABLE void insertPoints(int pathIndex, int beforePointIndex, QmlMultiPath* sourcePath,
                                  int sourcePathIndex, int sourcePointIndexFrom,
                                  int sourcePointCount, bool forward);
    // Before a point of the path; -1 puts it at the path's end.
    Q_INVOKABLE void insertPoint(int pathIndex, int beforePointIndex, QmlPoint* point);

    // Moves a point, and gives it the height and measure of `point`. An index without a point
    // changes nothing.
    Q_INVOKABLE void setPoint(int index, QmlPoint* point);
    // As `setPoint`, without the measure.
    Q_INVOKABLE void setXYZ(int index, QmlPoint* point);
    // Turns the order of the path's points round.
    Q_INVOKABLE void reversePath(int pathIndex);
    // Turns the order of the points in each path round.
    Q_INVOKABLE void reverseAllPaths();
    // Removes the path with all its points.
    Q_INVOKABLE void removePath(int pathIndex);
    // Removes a point of the path, and joins its neighbours.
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

    // Moves the point with this index.
    Q_INVOKABLE void setXY(int index, double x, double y);
    // In the plane, in the square of the coordinates' unit: positive for a clockwise ring, negative
    // for a hole. NaN, with an error, without such a ring.
    Q_INVOKABLE double calculateRingArea2D(int ringIndex);

private:
    VorlRuntimeQt::Polygon m_polygon;
};
