#pragma once

#include "runtime_qt/geometry/point.h"

#include <QVector>

namespace VorlRuntimeQt {

// The way from one vertex to another. A Segment of its own is null: its coordinates read as 0 and
// it ignores every change.
class Segment : public Geometry {
public:
    Segment() = default;
    explicit Segment(const SpatialReference& reference) : Geometry(nullptr, reference) {}
    Segment(const Geometry& geometry) : Geometry(geometry) {}

    int dimension() const { return 1; }

    double startX() const { return xy(start).x(); }
    double startY() const { return xy(start).y(); }
    double endX() const { return xy(end).x(); }
    double endY() const { return xy(end).y(); }
    Point startXY() const { return isNull() ? Point() : Point(xy(start), spatialReference()); }
    Point endXY() const { return isNull() ? Point() : Point(xy(end), spatialReference()); }
    Point startXYZ() const;

    // With the segment's attributes.
    Point queryStart() const { return vertex(start); }
    Point queryEnd() const { return vertex(end); }

    // A segment without a spatial reference takes the point's.
    void setStartXY(const Point& point);
    void setStartXY(double x, double y);
    void setStartXYZ(const Point& point);
    void setStartXYZ(double x, double y, double z);

    // With the point's attributes. An empty point moves nothing.
    void setStart(const Point& point) { setVertex(start, point); }
    void setEnd(const Point& point) { setVertex(end, point); }

    // 1 if the segment crosses the line y = value (`horizontal`) or x = value, -1 if it lies on it,
    // else 0. The first elements get the crossing's other coordinate and its parameter, or 0.
    int intersectionWithAxis2D(bool horizontal, double value, QVector<double>& coordinates,
                               QVector<double>& parameters) const;

private:
    enum End { start, end };

    QPointF xy(End which) const;
    Point vertex(End which) const;
    void setVertex(End which, const Point& point);
};

// A straight segment; at first both ends lie at the origin.
class Line : public Segment {
public:
    Line() : Line(SpatialReference()) {}
    explicit Line(const SpatialReference& reference);
    Line(const Geometry& geometry) : Segment(geometry) {}

    bool isCurve() const { return false; }
};

} // namespace VorlRuntimeQt
