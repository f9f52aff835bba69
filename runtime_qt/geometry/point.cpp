/*
 * Wraps a single core point. The getters read it through corePoint, which offers an empty point in
 * place of a missing core or one of another kind, so they need no check of their own. The setters
 * go through edit and do nothing if that yields no point.
 */
#include "runtime_qt/geometry/point.h"

#include "core/geometry/model/point.h"

#include <QGeoCoordinate>

namespace VorlRuntimeQt {

using Core_point = Core_geometry::Point;

Point::Point(const SpatialReference& reference)
    : Geometry(std::make_shared<Core_point>(), reference) {}

Point::Point(double x, double y, const SpatialReference& reference)
    : Geometry(std::make_shared<Core_point>(x, y), reference) {}

Point::Point(double x, double y, double z, const SpatialReference& reference)
    : Geometry(std::make_shared<Core_point>(x, y, z), reference) {}

Point::Point(const Core_point& core, const SpatialReference& reference)
    : Geometry(std::make_shared<Core_point>(core), reference) {}

// Longitude is x and latitude is y, the reverse of the order in which the two are usually spoken.
Point::Point(const QGeoCoordinate& coordinate)
    : Point(coordinate.longitude(), coordinate.latitude(), SpatialReference(4326)) {}

const Core_point& Point::corePoint() const {
    // Static because a reference to it is returned, which must outlast the call.
    static const Core_point empty;
    const Core_geometry::Geometry* const core = getImpl()->core().get();
    const bool isPoint =
        core && core->get_geometry_type() == Core_geometry::Geometry::GEOMETRY_POINT;
    return isPoint ? static_cast<const Core_point&>(*core) : empty;
}

double Point::x() const {
    // Read without the check for emptiness, because setX and setY depend on it: on a new point,
    // setX(3) gives (3, NaN), still empty, and setY(4) then finds the 3 and makes it (3, 4).
    return corePoint().get_xy_unchecked().x;
}
double Point::y() const {
    return corePoint().get_xy_unchecked().y;
}

double Point::z() const {
    const Core_point& point = corePoint();
    return point.is_empty() ? Core_geometry::quiet_nan : point.get_z();
}

double Point::m() const {
    const Core_point& point = corePoint();
    return point.is_empty() ? Core_geometry::quiet_nan : point.get_m();
}

void Point::setX(double x) {
    setXY(x, y());
}
void Point::setY(double y) {
    setXY(x(), y);
}

void Point::setXY(double x, double y) {
    if (auto* point = edit<Core_point>())
        point->set_xy(x, y);
}

void Point::setXYZ(double x, double y, double z) {
    setXY(x, y);
    setZ(z);
}

void Point::setZ(double z) {
    if (auto* point = edit<Core_point>())
        point->set_z(z);
}

void Point::setM(double m) {
    if (auto* point = edit<Core_point>())
        point->set_m(m);
}

} // namespace VorlRuntimeQt
