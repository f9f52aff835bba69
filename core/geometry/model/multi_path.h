#pragma once

// An example:
//
//     #include "core/geometry/model/polyline.h"
//     Polyline track;
//     track.start_path(Point_2D{0, 0});
//     track.line_to(Point_2D{3, 4});
//     track.add_path(std::array{Point_2D{10, 0}, Point_2D{10, 5}}); // a second part
//     for (std::int64_t path = 0; path < track.get_path_count(); ++path) {
//         for (const Point_2D& vertex : track.get_path_points(path))
//             std::cout << vertex.x << ' ' << vertex.y << '\n';
//     }

#include "core/geometry/model/multi_path_impl.h"
#include "core/geometry/model/multi_vertex_geometry.h"
#include "core/geometry/model/segment_iterator.h"

namespace Vorl_runtimecore::Geometry {

// What polylines and polygons share: vertices cut into paths, joined by lines or curves. A closed
// path has one more segment, from its last vertex back to its first, which is not repeated. A path
// may be empty.
//
// A `vertex` counts through the whole geometry, a `position` from the start of its path. The
// geometry gains the attributes of what is added to it. Bad indices throw the out-of-range error
// (the invalid-argument error where whole paths are inserted, removed or reversed), empty points
// the invalid-argument error; both before anything changes.
class Multi_path : public Multi_vertex_geometry {
public:
    using Segment_iterator = Vorl_runtimecore::Geometry::Segment_iterator;

    std::int64_t get_path_count() const { return get_impl_()->get_path_count(); }
    std::int64_t get_path_start(std::int64_t path) const {
        return get_impl_()->get_path_start(path);
    }
    std::int64_t get_path_end(std::int64_t path) const { return get_impl_()->get_path_end(path); }
    std::int64_t get_path_size(std::int64_t path) const { return get_impl_()->get_path_size(path); }
    bool is_closed_path(std::int64_t path) const { return get_impl_()->is_closed_path(path); }

    // Valid until the geometry changes.
    std::span<const Point_2D> get_path_points(std::int64_t path) const {
        return get_impl_()->get_path_points(path);
    }

    // Constant time in or next to the path `hint`, by default the one found last.
    std::int64_t get_path_index_from_point_index(std::int64_t vertex,
                                                 std::int64_t hint = -1) const {
        return get_impl_()->get_path_index_from_point_index(vertex, hint);
    }

    std::int64_t get_segment_count() const { return get_impl_()->get_segment_count(); }
    std::int64_t get_segment_count(std::int64_t path) const {
        return get_impl_()->get_segment_count(path);
    }
    bool has_non_linear_segments() const { return get_impl_()->has_non_linear_segments(); }
    bool has_non_linear_segments(std::int64_t path) const {
        return get_impl_()->has_non_linear_segments(path);
    }
    std::int64_t get_number_of_curves(std::int64_t path) const {
        return get_impl_()->get_number_of_curves(path);
    }

    // A segment is known by the vertex it starts at.
    bool is_non_linear_segment(std::int64_t vertex) const {
        return !(get_impl_()->get_segment_flags(vertex) & Multi_path_impl::segment_line);
    }
    void get_segment(std::int64_t vertex, Segment_buffer& buffer, bool xy_only = false) const {
        get_impl_()->get_segment(vertex, buffer, xy_only);
    }
    Segment_iterator query_segment_iterator() const { return Segment_iterator(*get_impl_()); }
    Segment_iterator query_segment_iterator_at_vertex(std::int64_t vertex) const {
        return {*get_impl_(), vertex};
    }

    double calculate_path_length_2D(std::int64_t path) const {
        return get_impl_()->calculate_path_length_2D(path);
    }
    void query_path_envelope(std::int64_t path, Envelope_2D& box) const {
        get_impl_()->query_path_envelope(path, box);
    }

    // The point at a distance from the path's start, at most its end. Returns the vertex that its
    // segment starts at; -1, with an empty point, for an empty path or a negative distance.
    std::int64_t query_point_along_path(std::int64_t path, double distance, Point& point) const {
        return get_impl_()->query_point_along_path(path, distance, point);
    }

    // The path comes into being with its first segment.
    void start_path(Point_2D point) { get_impl_()->start_path(point); }
    void start_path(double x, double y) { get_impl_()->start_path(x, y); }
    void start_path(const Point_3D& point) { get_impl_()->start_path(point); }
    void start_path(const Point& point) { get_impl_()->start_path(point); }

    // Continues the last path; in an empty geometry without a start, from the origin.
    void line_to(Point_2D point) { get_impl_()->line_to(point); }
    void line_to(double x, double y) { get_impl_()->line_to(x, y); }
    void line_to(const Point_3D& point) { get_impl_()->line_to(point); }
    void line_to(const Point& point) { get_impl_()->line_to(point); }

    // A segment that continues a path brings only its end vertex. A curve must start at the path's
    // end (the invalid-argument error), unless it follows another added segment.
    void add_segment(const Segment& segment, bool start_new_path) {
        get_impl_()->add_segment(segment, start_new_path);
    }

    // Appends a closed path of four vertices, clockwise unless reversed; nothing for an empty box.
    void add_envelope(const Envelope_2D& box, bool reverse) {
        get_impl_()->add_envelope(box, reverse);
    }
    void add_envelope(const Envelope& envelope, bool reverse) {
        get_impl_()->add_envelope(envelope, reverse);
    }

    // Closes the last path. Throws the empty-geometry error.
    void close_path_with_line() { get_impl_()->close_path_with_line(); }
    void close_all_paths() { get_impl_()->close_all_paths(); }

    // From here on, a negative index means the last path or vertex, and a negative place to insert
    // at means the end. A closed path that is reversed keeps its first vertex.

    // Whole paths, curves included; the source must be another geometry.
    void add(const Multi_path& source, bool reverse) {
        get_impl_()->add(*source.get_impl_(), reverse);
    }
    void add_path(const Multi_path& source, std::int64_t source_path, bool forward) {
        get_impl_()->add_path(*source.get_impl_(), source_path, forward);
    }
    void insert_path(std::int64_t path, const Multi_path& source, std::int64_t source_path,
                     bool forward) {
        get_impl_()->insert_path(path, *source.get_impl_(), source_path, forward);
    }

    // Null stands for points at the origin.
    void add_path(const Point_2D* points, std::int64_t count, bool forward) {
        get_impl_()->add_path(points, count, forward);
    }
    void add_path(std::span<const Point_2D> points, bool forward = true) {
        add_path(points.data(), std::ssize(points), forward);
    }
    void insert_path(std::int64_t path, const Point_2D* points, std::int64_t first,
                     std::int64_t count, bool forward) {
        get_impl_()->insert_path(path, points, first, count, forward);
    }

    // Appends a run of segments, curves included, to the last path or as a new one. A polyline's
    // new path is closed when it takes all vertices of a closed one. A closed path does not take
    // the end vertex of the source's closing line.
    void add_segments_from_path(const Multi_path& source, std::int64_t source_path,
                                std::int64_t first_segment, std::int64_t segment_count,
                                bool start_new_path) {
        get_impl_()->add_segments_from_path(*source.get_impl_(), source_path, first_segment,
                                            segment_count, start_new_path);
    }

    // Inserted vertices are joined by lines, and a curve that loses an end becomes a line. A
    // negative `path`, or the path count, makes a new path; a negative count takes the whole source
    // path.
    void insert_points(std::int64_t path, std::int64_t position, const Multi_path& source,
                       std::int64_t source_path, std::int64_t first, std::int64_t count,
                       bool forward) {
        get_impl_()->insert_points(path, position, *source.get_impl_(), source_path, first, count,
                                   forward);
    }
    void insert_points(std::int64_t path, std::int64_t position, const Point_2D* points,
                       std::int64_t first, std::int64_t count, bool forward) {
        get_impl_()->insert_points(path, position, points, first, count, forward);
    }

    // The path must exist. A `Point` brings new attributes only behind the very last vertex.
    void insert_point(std::int64_t path, std::int64_t position, Point_2D point) {
        get_impl_()->insert_point(path, position, point);
    }
    void insert_point(std::int64_t path, std::int64_t position, const Point& point) {
        get_impl_()->insert_point(path, position, point);
    }

    // A path that loses its last vertex stays.
    void remove_point(std::int64_t path, std::int64_t position) {
        get_impl_()->remove_point(path, position);
    }
    void remove_point(std::int64_t vertex) { get_impl_()->remove_point(vertex); }
    void remove_path(std::int64_t path) { get_impl_()->remove_path(path); }
    void reverse_path(std::int64_t path) { get_impl_()->reverse_path(path); }
    void reverse_all_paths() { get_impl_()->reverse_all_paths(); }

    Multi_path_impl* get_impl_() final { return static_cast<Multi_path_impl*>(impl_.get()); }
    const Multi_path_impl* get_impl_() const final {
        return static_cast<const Multi_path_impl*>(impl_.get());
    }

protected:
    Multi_path(const Vertex_description* description, bool is_polygon)
        : Multi_vertex_geometry(std::make_unique<Multi_path_impl>(is_polygon, description)) {}
};

} // namespace Vorl_runtimecore::Geometry
