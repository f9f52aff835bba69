/*
 * Keeps a set of points in a core multipoint. Methods that take a single index test it with has
 * first; as a null geometry counts -1 points, that test also spares them a check of the pointers
 * from read, edit and editFrom. Points are taken in through editFrom, which is reached only when
 * the point is not empty.
 */
#include "runtime_qt/geometry/multi_point.h"

#include "core/geometry/model/multi_point.h"
#include "core/geometry/model/point.h"

namespace VorlRuntimeQt {

using Core_points = Core_geometry::Multi_point;

MultiPoint::MultiPoint(const SpatialReference& reference)
    : Geometry(std::make_shared<Core_points>(), reference) {}

MultiPoint::MultiPoint(const QList<Point>& points) : MultiPoint() {
    // Through add, so empty points are left out and the spatial reference comes from the first
    // point that has one.
    for (const Point& point : points)
        add(point);
}

int MultiPoint::pointCount() const {
    const auto* points = read<Core_points>();
    return points ? static_cast<int>(points->get_point_count()) : -1;
}

Point MultiPoint::point(int index) const {
    if (!has(index))
        return {};
    Core_geometry::Point point;
    read<Core_points>()->get_point_by_val(index, point);
    return {point, spatialReference()};
}

void MultiPoint::add(const Point& point) {
    if (point.corePoint().is_empty())
        return;
    if (auto* points = editFrom<Core_points>(point))
        points->add(point.corePoint());
}

void MultiPoint::add(const MultiPoint& source, int first, int end) {
    // Held, so that it stays as it is if it is this geometry's.
    const auto from =
        std::dynamic_pointer_cast<Core_geometry::Multi_vertex_geometry>(source.getImpl()->core());
    auto* points = editFrom<Core_points>(source);
    if (!points || !from)
        return;
    const std::int64_t last = end < 0 ? from->get_point_count() : end;
    // A range that does not fit is refused as a whole, not clipped. Of 5 points, first 2 and end
    // -1 add those at 2, 3 and 4, while end 6 adds nothing.
    if (first >= 0 && first < last && last <= from->get_point_count())
        points->add(*from, first, last);
}

void MultiPoint::insertPoint(int index, const Point& point) {
    // An index equal to the count is refused too; add is the way to append.
    if (has(index) && !point.corePoint().is_empty())
        editFrom<Core_points>(point)->insert_point(index, point.corePoint());
}

void MultiPoint::removePoint(int index) {
    if (has(index))
        edit<Core_points>()->remove_point(index);
}

void MultiPoint::setPoint(int index, const Point& point) {
    if (has(index) && !point.corePoint().is_empty())
        editFrom<Core_points>(point)->set_point_by_val(index, point.corePoint());
}

} // namespace VorlRuntimeQt
