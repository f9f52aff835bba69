#pragma once

#include "runtime_qt/geometry/point.h"

namespace VorlRuntimeQt {

// A set of points. What is added brings its z and m along, and its spatial reference if the set has
// none. Nothing throws: a bad index reads as an empty point, and it or an empty point writes
// nothing.
class MultiPoint : public Geometry {
public:
    MultiPoint() : MultiPoint(SpatialReference()) {}
    explicit MultiPoint(const SpatialReference& reference);
    explicit MultiPoint(const QList<Point>& points);
    MultiPoint(const Geometry& geometry) : Geometry(geometry) {}

    // -1 for a null geometry.
    int pointCount() const;
    Point point(int index) const;

    void add(const Point& point);
    void add(double x, double y) { add(Point(x, y)); }
    void add(double x, double y, double z) { add(Point(x, y, z)); }

    // The points from `first` up to, but without, `end`; a negative end means all the rest.
    void add(const MultiPoint& source, int first, int end);

    // Before a point that exists.
    void insertPoint(int index, const Point& point);
    void removePoint(int index);
    void setPoint(int index, const Point& point);
    void setXY(int index, double x, double y) { setPoint(index, Point(x, y)); }

private:
    bool has(int index) const { return index >= 0 && index < pointCount(); }
};

} // namespace VorlRuntimeQt

Q_DECLARE_METATYPE(VorlRuntimeQt::MultiPoint)
