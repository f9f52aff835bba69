/*
 * Reads and edits polylines and polygons by passing calls on to the core's path geometry. Reading
 * methods look at the core object through read and answer with -1, 0, false or an empty value if
 * there is none; changes go through edit, or through editFrom when another geometry supplies the
 * data. Inserting or moving a single vertex takes a detour through the helpers at the top, which
 * take copies of the curves next to the vertex, let the core change the vertices and then fit the
 * curves to the new ends. Where whole paths are copied, the source is held before editing starts,
 * because it may be the geometry that is edited.
 */
#include "runtime_qt/geometry/multi_path.h"

#include "core/geometry/model/internal_utils.h"
#include "core/geometry/model/point.h"
#include "core/geometry/model/polygon.h"
#include "core/geometry/model/polyline.h"
#include "core/geometry/model/segment_buffer.h"
#include "runtime_qt/geometry/wrap_around_util.h"

namespace VorlRuntimeQt {

using Core_paths = Core_geometry::Multi_path;

namespace {

// A share of the source's paths. While it is held, editing any geometry leaves them as they are.
std::shared_ptr<const Core_paths> hold_paths(const MultiPath& source) {
    // Null if the source holds something other than paths, which its constructor from any Geometry
    // permits. The callers test for that and then add nothing.
    return std::dynamic_pointer_cast<const Core_paths>(source.getImpl()->core());
}

// Makes a curve the segment that starts at a vertex. Its ends become the vertices there; an arc of
// a circle keeps its middle.
void fit_curve(Core_paths& paths, std::int64_t vertex, Core_geometry::Segment& curve) {
    // The ends are read from the paths, so the vertices must already be where they belong when
    // this is called.
    const std::int64_t path = paths.get_path_index_from_point_index(vertex);
    const Core_geometry::Point_2D start = paths.get_xy(vertex);
    // The path's end is one behind its last vertex. In a path of vertices 4 to 7 the end is 8, so
    // a curve from vertex 7 is the closing one and ends at vertex 4.
    const Core_geometry::Point_2D end = paths.get_xy(
        vertex + 1 == paths.get_path_end(path) ? paths.get_path_start(path) : vertex + 1);
    auto* const arc = dynamic_cast<Core_geometry::Elliptic_arc*>(&curve);
    // Three points fix a circle: the new ends and the old middle, which is read before the arc is
    // built anew. Other curves, and arcs that are flat as a line, only have their ends moved.
    if (arc && arc->is_circular() && !arc->is_degenerate_to_line())
        arc->construct_circular_arc(start, end, arc->get_coord_2D(0.5));
    else
        curve.set_ends_xy(start, end);
    paths.get_impl_()->replace_segment(vertex, curve);
}

// The vertex after which a new one at `position` comes, if another follows that: the start of the
// segment that it divides. Else -1.
std::int64_t divided_segment(const Core_paths& paths, std::int64_t path, std::int64_t position) {
    // Expects a position from 0 up; insert_vertex replaces a negative one before it asks.
    const std::int64_t size = paths.get_path_size(path);
    if (position > size || paths.get_segment_count(path) == 0)
        return -1;
    // Before the first vertex and behind the last there is a segment only if the path is closed,
    // and it is the same one for both: the closing segment.
    const bool at_end = position == 0 || position == size;
    if (at_end && !paths.is_closed_path(path))
        return -1;
    // In a closed path of four vertices that starts at index 10, positions 0 and 4 both give 13,
    // the start of the closing segment, and position 2 gives 11.
    return position == 0 ? paths.get_path_end(path) - 1 : paths.get_path_start(path) + position - 1;
}

// A vertex that is put on a curve cuts it in two. The heights and measures that it lacks are those
// between its neighbours; at the end of a line, the height there.
void insert_vertex(Core_paths& paths, std::int64_t path, std::int64_t position,
                   const Core_geometry::Point& given, const SpatialReference& reference) {
    using namespace Core_geometry;
    // There is nothing to interpolate or cut in these cases, so they are left to the core. The
    // path is tested first, since its size can only be asked for if it exists.
    if (path < 0 || path >= paths.get_path_count() || position > paths.get_path_size(path) ||
        given.is_empty() || paths.get_path_size(path) == 0)
        return paths.insert_point(path, position, given); // or throws
    const std::int64_t size = paths.get_path_size(path), start = paths.get_path_start(path);
    // A negative position means the end. It becomes a real number here because the index
    // arithmetic below counts with it.
    if (position < 0)
        position = size;

    const std::int64_t divided = divided_segment(paths, path, position);
    const Point_2D xy = given.get_xy();
    Core_geometry::Point vertex;
    Segment_buffer whole, pieces[2];
    if (divided >= 0) {
        paths.get_segment(divided, whole);
        // The place on the old segment that is nearest to the new vertex. The attributes are
        // interpolated there, even if the vertex itself lies beside the segment.
        const double t = whole.get()->get_closest_coordinate(xy, false);
        whole.get()->query_coord(t, vertex);
        const double tolerance =
            Internal_utils::calculate_tolerance_from_geometry(reference.core(), paths, true);
        // Only a point on the curve, within tolerance and strictly between its ends, cuts it: at t
        // = 0 or 1 one piece would have no length. Otherwise the pieces stay empty, which is the
        // sign further down that there is nothing to fit.
        if (whole.get()->is_curve() && t > 0 && t < 1 &&
            Point_2D::distance(vertex.get_xy(), xy) <= tolerance) {
            whole.get()->cut(0, t, pieces[0]);
            whole.get()->cut(t, 1, pieces[1]);
        }
    } else {
        // No segment is divided, so the vertex goes to the end of an open path or next to a single
        // vertex. It gets the attributes of the paths, and its z from the first or the last
        // vertex, whichever it will adjoin.
        vertex.assign_vertex_description(paths.get_description());
        if (paths.has_attribute(Semantics::Z))
            vertex.set_attribute(Semantics::Z, 0,
                                 paths.get_xyz(position == 0 ? start : start + size - 1).z);
    }
    // Replaces the interpolated place by the exact one that was asked for.
    vertex.set_xy(xy);
    // What the given point brings wins over the interpolated values. The first attribute is left
    // out because x and y are set already; a point with nothing else keeps all that was
    // interpolated.
    for (const auto semantics : given.get_description()->get_attributes().subspan(1)) {
        for (int i = 0; i < Vertex_description::get_component_count(semantics); ++i)
            vertex.set_attribute(semantics, i, given.get_attribute_as_dbl(semantics, i));
    }
    paths.insert_point(path, position, vertex);
    if (!pieces[0].get())
        return;

    // The index of the new vertex. The path's start is still valid, as vertices were only added at
    // or behind it.
    const std::int64_t middle = start + position;
    // With start 10 and four vertices, position 2 puts the new vertex at 12 and the pieces start
    // at 11 and 12. At position 0 the old last vertex has moved from 13 to 14, so the closing
    // piece starts at 14 and the other at 10.
    const std::int64_t starts[] = {position == 0 ? start + size : middle - 1, middle};
    for (int i = 0; i < 2; ++i)
        fit_curve(paths, starts[i], *pieces[i].get());
}

// The curves that meet at a vertex go along.
void move_vertex(Core_paths& paths, std::int64_t vertex, const Core_geometry::Point& point) {
    // Straight segments have no shape of their own to keep, so moving the vertex is enough.
    if (!paths.has_non_linear_segments())
        return paths.set_point_by_val(vertex, point);
    const std::int64_t path = paths.get_path_index_from_point_index(vertex);
    // The segment that a new vertex at this position would divide is the one that ends at the
    // present vertex. For the first vertex of a closed path that is the closing segment, for that
    // of an open one there is none.
    const std::int64_t before = divided_segment(paths, path, vertex - paths.get_path_start(path));
    std::vector<std::pair<std::int64_t, Core_geometry::Segment_buffer>> curves;
    // The curves are copied out before the vertex moves, since fit_curve needs the middle that an
    // arc had in its old shape.
    for (const std::int64_t start : {before, vertex}) {
        if (start >= 0 && paths.is_non_linear_segment(start))
            paths.get_segment(
                start, curves.emplace_back(start, Core_geometry::Segment_buffer()).second, true);
    }
    paths.set_point_by_val(vertex, point);
    for (auto& [start, curve] : curves)
        fit_curve(paths, start, *curve.get());
}

} // namespace

MultiPath::MultiPath(GeometryType type, const SpatialReference& reference)
    : Geometry(Core_geometry::Geometry::create(type == GeometryType::Polygon
                                                   ? Core_geometry::Geometry::GEOMETRY_POLYGON
                                                   : Core_geometry::Geometry::GEOMETRY_POLYLINE),
               reference) {}

int MultiPath::pointCount() const {
    const auto* paths = read<Core_paths>();
    // With -1 for a null geometry, a test such as index < pointCount() fails for indices from 0
    // up, and loops over the vertices do not run.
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
    // A null geometry has 0 paths here, not -1 as in the counts above; pathStart and pathEnd also
    // give 0, so that pathSize does too.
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
    // Only indices behind the last vertex are caught here. A negative one goes on to the core.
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
    // Built anew from three numbers, so a measure is dropped, and a vertex without z gets one of
    // 0.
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
    // A line needs a vertex to start from, so an empty geometry gets a new path even if none was
    // asked for. Otherwise the segment's start is not used: the line runs from the last vertex to
    // the segment's end, and the caller sees to it that the two meet.
    if (startNewPath || isEmpty())
        startPath(segment.queryStart());
    lineTo(segment.queryEnd());
}

void MultiPath::addEnvelope(const Envelope& envelope, bool reverse) {
    auto* const paths = editFrom<Core_paths>(envelope);
    if (!paths)
        return;
    paths->add_envelope(envelope.box(), reverse);
    const double world = Wrap_around_util::wrap_around_bounds(envelope.spatialReference());
    const double width = envelope.width();
    // One more vertex in the middle of a side is enough: as the width is less than the world, each
    // half is less than half of it. In a world of 360, a side from -100 to 100 gets a vertex at 0
    // and becomes two of 100.
    if (envelope.isEmpty() || !(width > world / 2 && width < world))
        return;
    // Corners more than half the world apart would be joined by the short way.
    const std::int64_t path = paths->get_path_count() - 1, start = paths->get_path_start(path);
    // From the last corner to the first, so that an insertion does not shift the corners still to
    // come. The remainder joins corner 3 to corner 0. Sides whose ends have the same x need no
    // vertex, so four corners become six vertices.
    for (std::int64_t corner = 3; corner >= 0; --corner) {
        const Core_geometry::Point_2D from = paths->get_xy(start + corner);
        if (const auto to = paths->get_xy(start + (corner + 1) % 4); from.x != to.x)
            paths->insert_point(path, corner + 1, (from + to) / 2);
    }
}

void MultiPath::add(const MultiPath& source, bool reverse) {
    // Taken before editFrom. If the source is this geometry, the core then reads the paths as they
    // were and not the ones that it is adding to.
    const auto from = hold_paths(source);
    auto* paths = editFrom<Core_paths>(source);
    if (paths && from)
        paths->add(*from, reverse);
}

void MultiPath::insertPath(int path, const MultiPath& source, int sourcePath, bool forward) {
    // As in add, the hold comes before the edit, so that a geometry can take in one of its own
    // paths.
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
    // The first point speaks for the whole list. This comes after the insertion, so a range that
    // throws leaves the spatial reference as it was.
    setSpatialReference(points.first().spatialReference());
}

void MultiPath::insertPath(int path, const QList<QPointF>& points, int first, int count,
                           bool forward) {
    // The core gets a bare pointer and cannot know where the list ends, so the range is tested
    // here, before the edit. Of 5 points, first 3 and count 3 throw, as 3 is more than 5 - 3.
    // Subtracting avoids the overflow that first + count could have.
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
        // The paths take on the point's attributes first, so that the vertex that insert_vertex
        // derives from them has a place for each.
        paths->merge_vertex_description(point.corePoint().get_description());
        insert_vertex(*paths, path, position, point.corePoint(), spatialReference());
    }
}

void MultiPath::insertPoint(int path, int position, const QPointF& xy) {
    // The point has only x and y, so insert_vertex fills in the other attributes from the
    // neighbours.
    if (auto* paths = edit<Core_paths>())
        insert_vertex(*paths, path, position, Core_geometry::Point(xy.x(), xy.y()),
                      spatialReference());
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
    // Tested before editFrom, so that a call without effect does not bring in attributes or a
    // spatial reference either. A null geometry has a count of -1 and fails the test, hence no
    // check of the pointer.
    if (index >= 0 && index < pointCount() && !point.corePoint().is_empty())
        move_vertex(*editFrom<Core_paths>(point), index, point.corePoint());
}

void MultiPath::setXYZ(int index, const Point& point) {
    // Without the measure. If x or y is NaN the new point is empty as well, and setPoint ignores
    // it.
    setPoint(index, Point(point.x(), point.y(), point.z(), point.spatialReference()));
}

double Polygon::calculateRingArea2D(int ring) const {
    const auto* polygon = read<Core_geometry::Polygon>();
    return polygon ? polygon->calculate_ring_area_2D(ring) : 0;
}

void Polygon::setXY(int index, double x, double y) {
    // Goes through move_vertex so that curves of the ring stay joined to the vertex.
    if (auto* paths = edit<Core_paths>())
        move_vertex(*paths, index, Core_geometry::Point(x, y));
}

} // namespace VorlRuntimeQt
