#include "runtime_qt/geometry/multi_path.h"

#include "core/geometry/model/point.h"
#include "core/geometry/model/polygon.h"
#include "core/geometry/model/polyline.h"

namespace VorlRuntimeQt {

using Core_paths = Core_geometry::Multi_path;

namespace {

// A share of the source's paths. While it is held, editing any geometry leaves them as they are.
std::shared_ptr<const Core_paths> hold_paths(const MultiPath& source) {
    return std::dynamic_pointer_cast<const Core_paths>(source.getImpl()->core());
}

} // namespace

MultiPath::MultiPath(GeometryType type, const SpatialReference& reference)
    : Geometry(Core_geometry::Geometry::create(type == GeometryType::Polygon
                                                   ? Core_geometry::Geometry::GEOMETRY_POLYGON
                                                   : Core_geometry::Geometry::GEOMETRY_POLYLINE),
               reference) {}

int MultiPath::pointCount() const {
    const auto* paths = read<Core_paths>();
    return paths ? static_cast<int>(paths->get_point_count()) : -1;
}

int MultiPath::segmentCount() const {
    const auto* paths = read<Core_paths>();
    return paths ? static_cast<int>(paths->get_segment_count()) : -1;
}

int MultiPath::segmentCount(int path) const {
    const auto* paths = read<Core_paths>();
    return paths ? static_cast<int>(paths->get_segment_count(path)) : -1;
}

int MultiPath::pathCount() const {
    const auto* paths = read<Core_paths>();
    return paths ? static_cast<int>(paths->get_path_count()) : 0;
}

int MultiPath::pathStart(int path) const {
    const auto* paths = read<Core_paths>();
    return paths ? static_cast<int>(paths->get_path_start(path)) : 0;
}

int MultiPath::pathEnd(int path) const {
    const auto* paths = read<Core_paths>();
    return paths ? static_cast<int>(paths->get_path_end(path)) : 0;
}

bool MultiPath::isClosedPath(int path) const {
    const auto* paths = read<Core_paths>();
    return paths && paths->is_closed_path(path);
}

int MultiPath::pathIndexFromPointIndex(int index) const {
    const auto* paths = read<Core_paths>();
    if (!paths || index >= paths->get_point_count())
        return -1;
    return static_cast<int>(paths->get_path_index_from_point_index(index));
}

Point MultiPath::point(int index) const {
    const auto* paths = read<Core_paths>();
    if (!paths || index >= paths->get_point_count())
        return {};
    Core_geometry::Point vertex;
    paths->get_point_by_val(index, vertex);
    return {vertex, spatialReference()};
}

Point MultiPath::getXY(int index) const {
    return index < pointCount() ? Point(qxy(index), spatialReference()) : Point();
}

Point MultiPath::xyz(int index) const {
    const Point vertex = point(index);
    return vertex.isEmpty() ? vertex
                            : Point(vertex.x(), vertex.y(), vertex.z(), spatialReference());
}

QList<Point> MultiPath::points() const {
    QList<Point> all;
    for (int i = 0, count = pointCount(); i < count; ++i)
        all.append(point(i));
    return all;
}

QPointF MultiPath::qxy(int index) const {
    const auto* paths = read<Core_paths>();
    if (!paths || index >= paths->get_point_count())
        return {};
    const Core_geometry::Point_2D xy = paths->get_xy(index);
    return {xy.x, xy.y};
}

void MultiPath::startPath(double x, double y) {
    if (auto* paths = edit<Core_paths>())
        paths->start_path(x, y);
}

void MultiPath::startPath(const Point& point) {
    if (auto* paths = editFrom<Core_paths>(point))
        paths->start_path(point.corePoint());
}

void MultiPath::lineTo(double x, double y) {
    if (auto* paths = edit<Core_paths>())
        paths->line_to(x, y);
}

void MultiPath::lineTo(const Point& point) {
    if (auto* paths = editFrom<Core_paths>(point))
        paths->line_to(point.corePoint());
}

void MultiPath::closePathWithLine() {
    if (auto* paths = edit<Core_paths>())
        paths->close_path_with_line();
}

void MultiPath::closeAllPaths() {
    if (auto* paths = edit<Core_paths>())
        paths->close_all_paths();
}

void MultiPath::addSegment(const Segment& segment, bool startNewPath) {
    if (startNewPath || isEmpty())
        startPath(segment.queryStart());
    lineTo(segment.queryEnd());
}

void MultiPath::addEnvelope(const Envelope& envelope, bool reverse) {
    if (auto* paths = editFrom<Core_paths>(envelope))
        paths->add_envelope(envelope.box(), reverse);
}

void MultiPath::add(const MultiPath& source, bool reverse) {
    const auto from = hold_paths(source);
    auto* paths = editFrom<Core_paths>(source);
    if (paths && from)
        paths->add(*from, reverse);
}

void MultiPath::insertPath(int path, const MultiPath& source, int sourcePath, bool forward) {
    const auto from = hold_paths(source);
    auto* paths = editFrom<Core_paths>(source);
    if (paths && from)
        paths->insert_path(path, *from, sourcePath, forward);
}

void MultiPath::insertPoints(int path, int position, const MultiPath& source, int sourcePath,
                             int first, int count, bool forward) {
    const auto from = hold_paths(source);
    auto* paths = editFrom<Core_paths>(source);
    if (paths && from)
        paths->insert_points(path, position, *from, sourcePath, first, count, forward);
}

void MultiPath::insertPath(int path, const QList<Point>& points, int first, int count,
                           bool forward) {
    if (points.isEmpty())
        return;
    QList<QPointF> positions;
    positions.reserve(points.size());
    for (const Point& point : points)
        positions.append(point.toQPointF());
    insertPath(path, positions, first, count, forward);
    setSpatialReference(points.first().spatialReference());
}

void MultiPath::insertPath(int path, const QList<QPointF>& points, int first, int count,
                           bool forward) {
    if (!points.isEmpty() && (first < 0 || count < 0 || count > points.size() - first))
        Core_geometry::throw_out_of_range_exception();
    std::vector<Core_geometry::Point_2D> positions;
    positions.reserve(points.size());
    for (const QPointF& point : points)
        positions.push_back({point.x(), point.y()});
    if (auto* paths = edit<Core_paths>())
        paths->insert_path(path, points.isEmpty() ? nullptr : positions.data(), first, count,
                           forward);
}

void MultiPath::insertPoint(int path, int position, const Point& point) {
    if (auto* paths = editFrom<Core_paths>(point)) {
        paths->merge_vertex_description(point.corePoint().get_description());
        paths->insert_point(path, position, point.corePoint());
    }
}

void MultiPath::insertPoint(int path, int position, const QPointF& xy) {
    if (auto* paths = edit<Core_paths>())
        paths->insert_point(path, position, Core_geometry::Point_2D{xy.x(), xy.y()});
}

void MultiPath::removePoint(int path, int position) {
    if (auto* paths = edit<Core_paths>())
        paths->remove_point(path, position);
}

void MultiPath::removePath(int path) {
    if (auto* paths = edit<Core_paths>())
        paths->remove_path(path);
}

void MultiPath::reversePath(int path) {
    if (auto* paths = edit<Core_paths>())
        paths->reverse_path(path);
}

void MultiPath::reverseAllPaths() {
    if (auto* paths = edit<Core_paths>())
        paths->reverse_all_paths();
}

void MultiPath::setPoint(int index, const Point& point) {
    if (index >= 0 && index < pointCount() && !point.corePoint().is_empty())
        editFrom<Core_paths>(point)->set_point_by_val(index, point.corePoint());
}

void MultiPath::setXYZ(int index, const Point& point) {
    setPoint(index, Point(point.x(), point.y(), point.z(), point.spatialReference()));
}

double Polygon::calculateRingArea2D(int ring) const {
    const auto* polygon = read<Core_geometry::Polygon>();
    return polygon ? polygon->calculate_ring_area_2D(ring) : 0;
}

void Polygon::setXY(int index, double x, double y) {
    if (auto* paths = edit<Core_paths>())
        paths->set_xy(index, x, y);
}

} // namespace VorlRuntimeQt
