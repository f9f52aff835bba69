#pragma once

#include "runtime_qt/geometry/geometry.h"

#include <QPointF>

class QGeoCoordinate;

namespace Vorl_runtimecore::Geometry {
class Point;
}

namespace VorlRuntimeQt {

// A position with, optionally, a height z and a measure m. Empty while x or y is NaN.
class Point : public Geometry {
public:
    Point() : Point(SpatialReference()) {}
    explicit Point(const SpatialReference& reference);
    Point(double x, double y, const SpatialReference& reference = {});
    Point(double x, double y, double z, const SpatialReference& reference = {});
    explicit Point(const QPointF& xy, const SpatialReference& reference = {})
        : Point(xy.x(), xy.y(), reference) {}
    Point(const Core_geometry::Point& core, const SpatialReference& reference);
    Point(const Geometry& geometry) : Geometry(geometry) {}

    // In WGS 84, without the altitude.
    explicit Point(const QGeoCoordinate& coordinate);

    // An empty point still tells the one of x and y that it has. Without z it reads as 0, without
    // m as NaN; of an empty point both are NaN.
    double x() const;
    double y() const;
    double z() const;
    double m() const;
    QPointF toQPointF() const { return isNull() ? QPointF() : QPointF(x(), y()); }

    void setX(double x);
    void setY(double y);
    void setXY(double x, double y);
    void setXY(const QPointF& xy) { setXY(xy.x(), xy.y()); }

    // These add the attribute.
    void setXYZ(double x, double y, double z);
    void setZ(double z);
    void setM(double m);

    // An empty one for a geometry that is no point.
    const Core_geometry::Point& corePoint() const;
};

} // namespace VorlRuntimeQt

Q_DECLARE_METATYPE(VorlRuntimeQt::Point)
