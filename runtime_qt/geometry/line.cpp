/*
 * Reads and changes the two ends of a segment through the core line that it wraps. Access goes
 * through read, edit or editFrom, whose pointer is tested before use, so a segment without a line
 * gives default values and ignores changes. The setters that take a point first pass on its
 * spatial reference and then use the overload for plain numbers.
 */
#include "runtime_qt/geometry/line.h"

#include "core/geometry/model/line.h"
#include "core/geometry/model/point.h"

namespace VorlRuntimeQt {

using Core_line = Core_geometry::Line;

Line::Line(const SpatialReference& reference)
    : Segment(Geometry_impl::create(std::make_shared<Core_line>(), reference)) {}

QPointF Segment::xy(End which) const {
    const auto* line = read<Core_line>();
    return line ? QPointF(line->get_xy_(which).x, line->get_xy_(which).y) : QPointF();
}

Point Segment::vertex(End which) const {
    const auto* line = read<Core_line>();
    if (!line)
        return {};
    // The core fills this point with the whole vertex, attributes included, where `xy` gives the
    // two coordinates alone.
    Core_geometry::Point point;
    line->get_(which, point);
    return {point, spatialReference()};
}

Point Segment::startXYZ() const {
    // A null segment gives a point that has the reference but no coordinates, so it cannot be
    // mistaken for a start at the origin.
    if (isNull())
        return Point(spatialReference());
    return {startX(), startY(), queryStart().z(), spatialReference()};
}

void Segment::setVertex(End which, const Point& point) {
    auto* line = editFrom<Core_line>(point);
    if (line && !point.isEmpty())
        line->set_(which, point.corePoint());
}

void Segment::setStartXY(const Point& point) {
    setSpatialReference(point.spatialReference());
    setStartXY(point.x(), point.y());
}

void Segment::setStartXY(double x, double y) {
    if (auto* line = edit<Core_line>())
        line->set_xy_(start, {x, y});
}

void Segment::setStartXYZ(const Point& point) {
    setSpatialReference(point.spatialReference());
    setStartXYZ(point.x(), point.y(), point.z());
}

void Segment::setStartXYZ(double x, double y, double z) {
    if (auto* line = edit<Core_line>())
        line->set_start_xyz(x, y, z);
}

int Segment::intersectionWithAxis2D(bool horizontal, double value, QVector<double>& coordinates,
                                    QVector<double>& parameters) const {
    const auto* line = read<Core_line>();
    // Leaves before the vectors are touched, so for a null segment they keep their size and
    // values.
    if (!line)
        return 0;
    double coordinate[3] = {};
    double parameter[3] = {};
    const int count =
        line->intersection_with_axis_2D_impl_(horizontal, value, coordinate, parameter);
    // Grows empty vectors to one element and never shrinks longer ones, whose further elements
    // stay as they were.
    coordinates.resize(std::max(coordinates.size(), 1));
    parameters.resize(std::max(parameters.size(), 1));
    // From (0, 0) to (4, 2) with the horizontal line y = 1, the count is 1, the coordinate 2 and
    // the parameter 0.5. A segment on the line gives -1 and two zeros, so callers must look at the
    // count first.
    coordinates[0] = count == 1 ? coordinate[0] : 0;
    parameters[0] = count == 1 ? parameter[0] : 0;
    return count;
}

} // namespace VorlRuntimeQt
