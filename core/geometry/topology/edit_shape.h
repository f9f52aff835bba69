#pragma once

#include "core/geometry/model/geometry.h"
#include "core/geometry/model/point_2d.h"

#include <memory>
#include <span>
#include <vector>

namespace Vorl_runtimecore::Geometry {

class Line;
class Multi_path;
class Multi_path_impl;
class Multi_point;
class Point;
class Segment;
class Segment_intersector;

// The working copy on which topological algorithms edit geometries: geometries, paths and vertices
// in doubly linked lists, so that inserting, removing and re-linking take constant time.
//
// A handle is a small index, good for side arrays (see `get_vertex_index_limit`); -1 means none.
// Handles are not checked, and those of removed records are given out again. The vertices of a
// closed path form a ring; a multipoint is one open path. The segment of a vertex leads to the next
// vertex. A shape belongs to one thread at a time.
class Edit_shape {
public:
    using Handle = std::int64_t;

    enum Path_flags : int { path_closed = 1, path_exterior = 2, path_area_cached = 4 };

    // Visits the vertices geometry by geometry and path by path.
    class Vertex_iterator {
    public:
        Vertex_iterator(const Edit_shape& shape, bool multi_paths_only);

        // A copy hands out the current vertex once more.
        Vertex_iterator(const Vertex_iterator& other);

        // -1 at the end.
        Handle next() {
            if (std::exchange(first_call_, false) || vertex_ == -1)
                return vertex_;
            vertex_ = shape_->get_next_vertex(vertex_);
            if (vertex_ == -1 || vertex_ == first_vertex_) [[unlikely]]
                enter_(shape_->get_next_path(path_));
            return vertex_;
        }
        Handle current_geometry() const { return geometry_; }
        Handle CurrentPath() const { return path_; }

    private:
        void enter_(Handle path);

        const Edit_shape* shape_;
        Handle geometry_;
        Handle path_ = -1;
        Handle vertex_ = -1;
        Handle first_vertex_ = -1;
        bool multi_paths_only_;
        bool first_call_ = true;
    };

    Edit_shape() = default;
    Edit_shape(const Edit_shape&) = delete;
    Edit_shape& operator=(const Edit_shape&) = delete;

    // Geometries in and out.

    // Makes the geometries added from now on keep their curves. Otherwise a curve enters as its
    // chord, so densify first: cracking, the graph and the simplificator know only lines.
    void keep_curves() { keeps_curves_ = true; }

    // An empty geometry behind all others. Every vertex of the shape gains its attributes.
    Handle create_geometry(Geometry_type type, const Vertex_description* description = nullptr);

    // Copies a multipoint, polyline, polygon or envelope (as a polygon); anything else throws the
    // invalid-argument error. Paths of fewer than two vertices are left out. In a new shape the
    // vertex handles count up from 0 in the order of the source.
    Handle add_geometry(const Geometry& geometry);

    // May leave out what does not matter within `box`: points outside it and, where the source has
    // a quad tree, distant segments. A polyline then falls into pieces; a ring takes short cuts.
    Handle add_geometry(const Geometry& geometry, const Envelope_2D& box);

    // Takes no envelopes.
    void append_geometry(Handle geometry, const Geometry& source);

    Handle add_path_from_multi_path(const Multi_path& source, std::int64_t path, bool as_polygon);

    // Has the attributes of the whole shape, and the default fill rule.
    std::shared_ptr<Geometry> get_geometry(Handle geometry) const;

    // Returns the next geometry.
    Handle remove_geometry(Handle geometry);

    // The whole shape.

    std::int64_t get_total_point_count() const { return vertices_.live_count(); }
    std::int64_t get_total_path_count() const { return paths_.live_count(); }

    // All handles so far are below these.
    std::int64_t get_vertex_index_limit() const { return std::ssize(vertices_.records); }

    const Vertex_description* get_vertex_description() const { return description_; }
    bool has_attributes() const { return row_size_ > 0; } // beyond x and y
    bool has_point_features() const;
    Envelope_2D get_envelope_2D() const;
    void apply_transformation(const Transformation_2D& transformation);
    std::int64_t estimate_memory_size() const;

    Vertex_iterator query_vertex_iterator(bool multi_paths_only = false) const {
        return {*this, multi_paths_only};
    }

    // Calls `visit(vertex)` along a path, whose links it must leave alone.
    template <class Visitor>
    void for_each_vertex(Handle path, Visitor visit) const {
        Handle vertex = get_first_vertex(path);
        for (std::int64_t left = get_path_size(path); left > 0; --left) {
            visit(vertex);
            vertex = get_next_vertex(vertex);
        }
    }

    // Geometry records.

    Handle get_first_geometry() const { return first_geometry_; }
    Handle get_next_geometry(Handle geometry) const { return geometries_[geometry].next; }
    Geometry_type get_geometry_type(Handle geometry) const { return geometries_[geometry].type; }
    Handle get_first_path(Handle geometry) const { return geometries_[geometry].first; }
    Handle get_last_path(Handle geometry) const { return geometries_[geometry].last; }
    std::int64_t get_point_count(Handle geometry) const { return geometries_[geometry].points; }
    std::int64_t get_path_count(Handle geometry) const { return geometries_[geometry].paths; }

    // Paths.

    Handle get_next_path(Handle path) const { return paths_[path].next; }
    Handle get_geometry_from_path(Handle path) const { return paths_[path].geometry; }
    Handle get_first_vertex(Handle path) const { return paths_[path].first; }
    Handle get_last_vertex(Handle path) const { return paths_[path].last; }
    std::int64_t get_path_size(Handle path) const { return paths_[path].size; }
    int get_path_flags(Handle path) const { return paths_[path].flags; }
    bool is_closed_path(Handle path) const { return paths_[path].flags & path_closed; }
    bool is_exterior(Handle path) const { return paths_[path].flags & path_exterior; }
    void set_exterior(Handle path, bool exterior) { set_flag_(path, path_exterior, exterior); }

    // An empty open path; `before` -1 appends. Throws the invalid-argument error when `before`
    // belongs to another geometry.
    Handle insert_path(Handle geometry, Handle before);

    // The closing segment is straight.
    void set_closed_path(Handle path, bool closed);

    // Throws the invalid-argument error for a multipoint.
    void close_all_paths(Handle geometry);

    void move_path(Handle geometry, Handle before, Handle path);
    void clear_path(Handle path);

    // Returns the next path.
    Handle remove_path(Handle path);

    // Positive when clockwise. Stays cached, whatever moves.
    double get_ring_area(Handle path);

    // Vertices.

    Handle get_next_vertex(Handle vertex) const { return vertices_[vertex].next; }
    Handle get_prev_vertex(Handle vertex) const { return vertices_[vertex].prev; }
    Handle get_path_from_vertex(Handle vertex) const { return vertices_[vertex].path; }
    Handle get_geometry_from_vertex(Handle vertex) const {
        return get_geometry_from_path(get_path_from_vertex(vertex));
    }
    static std::int64_t get_vertex_index(Handle vertex) { return vertex; }

    Point_2D get_xy(Handle vertex) const { return vertices_[vertex].xy; }
    void get_xy(Handle vertex, Point_2D& point) const { point = get_xy(vertex); }
    double get_x(Handle vertex) const { return get_xy(vertex).x; }
    double get_y(Handle vertex) const { return get_xy(vertex).y; }
    bool is_equal_xy(Handle a, Handle b) const { return get_xy(a) == get_xy(b); }
    bool is_equal_xy(Handle vertex, Point_2D point) const { return get_xy(vertex) == point; }

    // The ends of adjoining curves move along.
    void set_xy(Handle vertex, Point_2D point) {
        vertices_[vertex].xy = point;
        if (has_curves()) [[unlikely]]
            fit_curves_to_(vertex);
    }
    void set_xy(Handle vertex, double x, double y) { set_xy(vertex, {x, y}); }

    // Writing adds attributes to the whole shape; those that the point lacks keep their values.
    void query_point(Handle vertex, Point& point) const;
    void set_point(Handle vertex, const Point& point);
    double get_attribute_as_dbl(Semantics semantics, Handle vertex, int ordinate) const;
    void set_attribute(Semantics semantics, Handle vertex, int ordinate, double value);

    // Everything but x and y.
    void copy_attributes(Handle from, Handle to);

    // How many input points a vertex stands for after clustering; never below 1.
    double get_weight(Handle vertex) const {
        return vertex < std::ssize(weights_) ? weights_[vertex] : 1.0;
    }
    void set_weight(Handle vertex, double weight);

    // These append to the path: a point, a copy of a vertex of this shape, or of one of `source`.
    Handle add_point(Handle path, const Point& point) { return insert_vertex_(path, -1, &point); }
    Handle add_point(Handle path, Point_2D point);
    Handle add_vertex(Handle path, Handle vertex);
    Handle add_vertex(Handle path, const Multi_vertex_geometry_impl& source, std::int64_t index);

    // `before` -1 appends. Without a point the vertex has default values.
    Handle insert_vertex_(Handle path, Handle before, const Point* point);

    // Returns the next vertex. Of two adjoining curves the arriving one (`keep_left`) or the
    // leaving one is stretched over the gap.
    Handle remove_vertex(Handle vertex, bool keep_left);

    // The weight, and every user index that is set.
    void transfer_all_data_to_the_vertex(Handle from, Handle to);

    // Segments.

    // False if every segment is certainly straight.
    bool has_curves() const { return !curves_.empty(); }

    // Null for a straight segment. Valid until the segment changes.
    const Segment* get_segment(Handle vertex) const {
        return vertex < std::ssize(curves_) ? curves_[vertex].get() : nullptr;
    }
    void straighten_segment(Handle vertex) { set_curve_(vertex, nullptr); }

    // The chord of the segment, with all attributes; false without a next vertex.
    bool query_line_connector(Handle vertex, Line& line) const;

    // Inserts a vertex for each of the increasing parameters within (0, 1) and says how many.
    // Attributes are interpolated by length; an id is that of the nearer end. All forms of
    // splitting throw the invalid-argument error without a next vertex.
    int split_segment(Handle vertex, const double* parameters, int count);

    // Inserts one vertex at `point` into a straight segment, with the attributes at `t`.
    Handle split_line(Handle vertex, double t, Point_2D point);

    // The same for several, in order along the segment.
    struct Split {
        double t;
        Point_2D point;
    };
    void split_line(Handle vertex, std::span<const Split> splits);

    // Replaces the segment by the pieces of one input of the intersector, which runs the other way
    // unless `forward`. Both ends move; the attributes remain this segment's own.
    void _SplitSegment(Handle vertex, const Segment_intersector& intersector, int input,
                       bool forward);

    // Merges neighbours in a path that are at most `tolerance` apart; an open path keeps its ends.
    // Returns 0 when there were none, -1 when only coincident vertices and empty paths went,
    // else 1.
    int filter_close_points(double tolerance, bool remove_degenerate_paths);

    // Whether a path has too few vertices, or a segment is no longer than the tolerance.
    bool has_degenerate_segments(double tolerance) const;

    // Throws the invalid-argument error when an open path ends before `to`.
    double calculate_sub_length_2D(Handle path, Handle from, Handle to) const;

    // Sets the attributes of the vertices in between by their distance along the path; an id is
    // that of the nearer end, and normals stay.
    void interpolate_attributes_for_closed_path(Handle path, Handle from, Handle to);

    // Re-linking by hand. These leave lists and counts to the caller, except as they say.

    void set_next_vertex_(Handle vertex, Handle next) { vertices_[vertex].next = link_(next); }
    void set_prev_vertex_(Handle vertex, Handle prev) { vertices_[vertex].prev = link_(prev); }
    void set_path_to_vertex_(Handle vertex, Handle path) { vertices_[vertex].path = link_(path); }

    // Sets the geometry's two counts from its list of paths and their sizes.
    void recount_geometry_(Handle geometry);

    // Joins the neighbours and frees the vertex; returns the next one.
    Handle remove_vertex_internal_(Handle vertex, bool keep_left);
    void free_vertex_(Handle vertex) { vertices_.release(vertex); }

    // Unlinks and frees the record, not its vertices.
    void remove_path_only_(Handle path);

    // Appends, and counts, a closed path that takes over the ring through `ring_vertex`. It starts
    // at `preferred_first` if that lies on the ring.
    Handle insert_closed_path_(Handle geometry, Handle ring_vertex, Handle preferred_first,
                               bool& contains_preferred);

    // For straight segments.
    void reverse_ring_internal_(Handle vertex);

    // Whether both lie on one ring; costs at most the length of the shorter.
    bool ring_parentage_check_internal_(Handle a, Handle b) const;

    // User indices: an algorithm's own number per record, -1 until it is set.

    int create_user_index() { return vertices_.indices.create(); }
    void remove_user_index(int index) { vertices_.indices.remove(index); }
    std::int64_t get_user_index(Handle vertex, int index) const {
        return vertices_.indices.get(vertex, index);
    }
    void set_user_index(Handle vertex, int index, std::int64_t value) {
        vertices_.set_index(vertex, index, value);
    }

    int create_path_user_index() { return paths_.indices.create(); }
    void remove_path_user_index(int index) { paths_.indices.remove(index); }
    std::int64_t get_path_user_index(Handle path, int index) const {
        return paths_.indices.get(path, index);
    }
    void set_path_user_index(Handle path, int index, std::int64_t value) {
        paths_.set_index(path, index, value);
    }

    int create_geometry_user_index() { return geometries_.indices.create(); }
    void remove_geometry_user_index(int index) { geometries_.indices.remove(index); }
    std::int64_t get_geometry_user_index(Handle geometry, int index) const {
        return geometries_.indices.get(geometry, index);
    }
    void set_geometry_user_index(Handle geometry, int index, std::int64_t value) {
        geometries_.set_index(geometry, index, value);
    }

    // Sorting.

    // By y, then x, then path.
    void sort_vertices_simple_by_y_(std::span<Handle> vertices) const;
    template <class Array>
    void sort_vertices_simple_by_y_(Array& array, std::int64_t begin, std::int64_t end) const {
        sort_vertices_simple_by_y_({array.data() + begin, array.data() + end});
    }

    // By y, then x, in place and without scratch memory.
    void sort_vertices_simple_by_x_(std::span<Handle> vertices) const;

    // All vertices of the geometries listed (null for all) by y, then x, merged from the paths'
    // monotone runs.
    void sort_vertices_simple_by_y_heap_merge(std::vector<Handle>& sorted,
                                              const std::vector<Handle>* geometries) const;

    // The first of the path's vertices with the smallest y, then x.
    Handle get_min_path_vertex_y(Handle path) const;

private:
    // Half the size of a handle, so that two vertices share a cache line.
    using Link = std::int32_t;
    static Link link_(Handle handle) { return static_cast<Link>(handle); }

    struct Vertex {
        Point_2D xy{};
        Link prev = -1, next = -1, path = -1;
    };
    struct Path {
        Link prev = -1, next = -1, first = -1, last = -1, geometry = -1, size = 0;
        int flags = 0;
        double area = 0;
    };
    struct Geometry_record {
        Link prev = -1, next = -1, first = -1, last = -1;
        Geometry_type type = Geometry::GEOMETRY_UNKNOWN;
        std::int64_t points = 0, paths = 0;
    };

    struct User_indices {
        struct Column {
            std::vector<std::int64_t> values;
            bool used = false;
        };
        std::vector<Column> columns;

        int create();
        void remove(int index) { columns[index] = {}; }
        std::int64_t get(Handle record, int index) const {
            const std::vector<std::int64_t>& values = columns[index].values;
            return record < std::ssize(values) ? values[record] : -1;
        }
        void grow(int index, std::size_t size);
        void reset(Handle record);
    };

    template <class Record>
    struct Pool {
        std::vector<Record> records;
        std::vector<Link> released;
        User_indices indices;

        Record& operator[](Handle handle) { return records[handle]; }
        const Record& operator[](Handle handle) const { return records[handle]; }
        std::int64_t live_count() const { return std::ssize(records) - std::ssize(released); }
        Handle acquire();
        void release(Handle handle) { released.push_back(link_(handle)); }
        void set_index(Handle record, int index, std::int64_t value) {
            if (record >= std::ssize(indices.columns[index].values)) [[unlikely]]
                indices.grow(index, records.size());
            indices.columns[index].values[record] = value;
        }
        std::int64_t memory_size() const;
    };

    void set_flag_(Handle path, int flag, bool set) {
        paths_[path].flags = set ? paths_[path].flags | flag : paths_[path].flags & ~flag;
    }
    double* row_(Handle vertex) { return attributes_.data() + vertex * row_size_; }
    const double* row_(Handle vertex) const { return attributes_.data() + vertex * row_size_; }

    void merge_description_(const Vertex_description* description);
    Handle new_vertex_();
    Handle link_new_vertex_(Handle path, Handle before);
    void link_path_(Handle geometry, Handle before, Handle path);
    void unlink_path_(Handle path);
    void set_curve_(Handle vertex, std::shared_ptr<Segment> curve);
    void fit_curves_to_(Handle vertex);
    Handle end_of_segment_(Handle vertex) const;
    double segment_length_(Handle vertex) const;
    void interpolate_row_(Handle from, Handle to, double t, Handle vertex);
    int filter_path_(Handle path, double tolerance);

    void read_rows_(Handle vertex, const Multi_vertex_geometry_impl& source, std::int64_t first,
                    std::int64_t count);
    Handle append_run_(Handle path, const Multi_vertex_geometry_impl& source, std::int64_t first,
                       std::int64_t count);
    void read_curves_(Handle vertex, const Multi_path_impl& source, std::int64_t first,
                      std::int64_t count);
    void append_path_(Handle geometry, const Multi_path_impl& source, std::int64_t path,
                      bool closed);
    void append_multi_path_(Handle geometry, const Multi_path_impl& source);
    void append_multi_path_(Handle geometry, const Multi_path_impl& source, const Envelope_2D& box);
    void append_multi_point_(Handle geometry, const Multi_vertex_geometry_impl& source,
                             const Envelope_2D& box);
    void write_vertices_(Handle geometry, Multi_vertex_geometry_impl& target) const;
    void write_paths_(Handle geometry, Multi_path_impl& target) const;

    Pool<Vertex> vertices_;
    Pool<Path> paths_;
    Pool<Geometry_record> geometries_;
    Handle first_geometry_ = -1;
    Handle last_geometry_ = -1;

    const Vertex_description* description_ =
        Vertex_description_designer::get_default_description_2D();
    int row_size_ = 0;
    std::vector<double> attributes_; // a row for each vertex: its components beyond x and y

    // By vertex, and only as long as they need to be.
    std::vector<double> weights_;
    std::vector<std::shared_ptr<Segment>> curves_; // x and y only
    bool keeps_curves_ = false;
};

} // namespace Vorl_runtimecore::Geometry
