#pragma once

#include "runtime_qt/geometry/envelope.h"
#include "runtime_qt/geometry/line.h"

namespace VorlRuntimeQt {

// Paths of vertices: what Polyline and Polygon share. An `index` counts through all paths, a
// `position` from the start of its path.
//
// What is taken from another geometry brings its z and m along, and its spatial reference if this
// one has none. An index behind the last vertex reads as an empty point or (0, 0) and writes
// nothing; other bad indices throw the core's errors before anything changes.
class MultiPath : public Geometry {
public:
    // A polygon for that type, else a polyline.
    explicit MultiPath(GeometryType type, const SpatialReference& reference = {});
    MultiPath(const Geometry& geometry) : Geometry(geometry) {}

    // -1 for a null geometry.
    int pointCount() const;
    int segmentCount() const;
    int segmentCount(int path) const;

    // With the geometry's attributes, with x and y only, and with z.
    Point point(int index) const;
    Point getXY(int index) const;
    Point xyz(int index) const;
    QList<Point> points() const;
    QPointF qxy(int index) const;
    QPointF Qpoint(int index) const { return qxy(index); }

    int pathCount() const;
    int pathStart(int path) const;
    int pathEnd(int path) const; // behind its last vertex
    int pathSize(int path) const { return pathEnd(path) - pathStart(path); }
    int pathIndexFromPointIndex(int index) const; // -1 behind the last vertex
    bool isClosedPath(int path) const;

    // The path comes into being with its first line.
    void startPath(double x, double y);
    void startPath(const QPointF& xy) { startPath(xy.x(), xy.y()); }
    void startPath(const Point& point);
    void lineTo(double x, double y);
    void lineTo(const QPointF& xy) { lineTo(xy.x(), xy.y()); }
    void lineTo(const Point& point);
    void closePathWithLine();
    void closeAllPaths();

    void addSegment(const Segment& segment, bool startNewPath);

    // A closed path from the lower left corner, clockwise unless reversed.
    void addEnvelope(const Envelope& envelope, bool reverse);

    // The source may be this geometry. To insert before -1 is to append.
    void add(const MultiPath& source, bool reverse);
    void addPath(const MultiPath& source, int sourcePath, bool forward) {
        insertPath(-1, source, sourcePath, forward);
    }
    void insertPath(int path, const MultiPath& source, int sourcePath, bool forward);
    void insertPoints(int path, int position, const MultiPath& source, int sourcePath, int first,
                      int count, bool forward);

    // Of x and y only. An empty list of Points adds nothing, one of QPointFs vertices at the
    // origin.
    void insertPath(int path, const QList<Point>& points, int first, int count, bool forward);
    void insertPath(int path, const QList<QPointF>& points, int first, int count, bool forward);

    void insertPoint(int path, int position, const Point& point);
    void insertPoint(int path, int position, const QPointF& xy);
    void removePoint(int path, int position);
    void removePath(int path);
    void reversePath(int path);
    void reverseAllPaths();

    // A negative index and an empty point change nothing.
    void setPoint(int index, const Point& point);
    void setPoint(int index, const QPointF& xy) { setPoint(index, Point(xy)); }
    void setXYZ(int index, const Point& point);

protected:
    template <class Vertex>
    void addPaths(const QList<QList<Vertex>>& paths) {
        for (const QList<Vertex>& path : paths) {
            if (!path.isEmpty())
                insertPath(-1, path, 0, path.size(), true);
        }
    }
};

class Polyline : public MultiPath {
public:
    Polyline() : Polyline(SpatialReference()) {}
    explicit Polyline(const SpatialReference& reference)
        : MultiPath(GeometryType::Polyline, reference) {}
    Polyline(const QList<QList<QPointF>>& paths, const SpatialReference& reference)
        : Polyline(reference) {
        addPaths(paths);
    }
    explicit Polyline(const QList<QList<Point>>& paths) : Polyline() { addPaths(paths); }
    Polyline(const Geometry& geometry) : MultiPath(geometry) {}
};

// Clockwise rings are outer rings, the others holes. A ring does not repeat its first vertex.
class Polygon : public MultiPath {
public:
    Polygon() : Polygon(SpatialReference()) {}
    explicit Polygon(const SpatialReference& reference)
        : MultiPath(GeometryType::Polygon, reference) {}
    Polygon(const QList<QList<QPointF>>& rings, const SpatialReference& reference)
        : Polygon(reference) {
        addPaths(rings);
    }
    explicit Polygon(const QList<QList<Point>>& rings) : Polygon() { addPaths(rings); }
    Polygon(const Geometry& geometry) : MultiPath(geometry) {}

    double calculateRingArea2D(int ring) const;
    void setXY(int index, double x, double y);
};

} // namespace VorlRuntimeQt

Q_DECLARE_METATYPE(VorlRuntimeQt::Polyline)
Q_DECLARE_METATYPE(VorlRuntimeQt::Polygon)
