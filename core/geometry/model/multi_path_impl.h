#pragma once

#include "core/geometry/model/multi_vertex_geometry_impl.h"

#include <filesystem>
#include <optional>

namespace Vorl_runtimecore::Geometry {

class Limited_segment_iterator;
class Segment;
class Segment_buffer;
class Segment_iterator;

// Which points count as inside a polygon whose rings overlap.
enum class Fill_rule { alternate, winding };

// The storage of a polyline or polygon: vertices cut into paths. Segments are not stored; each is a
// pair of vertices and, for a curve, a block of parameters. Operations that `Multi_path`,
// `Polyline` and `Polygon` forward are described there.
class Multi_path_impl final : public Multi_vertex_geometry_impl {
public:
    using Segment_iterator_impl = Segment_iterator;
    using Limited_segment_iterator_impl = Limited_segment_iterator;

    enum Path_flags : std::int8_t { path_closed = 1, path_exterior = 2 };
    enum Segment_flags : std::int8_t {
        segment_line = 1,
        segment_bezier = 2,
        segment_arc = 4,
        segment_kind_mask = 7,
    };

    explicit Multi_path_impl(bool is_polygon, const Vertex_description* description = nullptr);
    ~Multi_path_impl() override;

    bool is_polygon() const { return is_polygon_; }
    Fill_rule get_fill_rule() const { return fill_rule_; }
    void set_fill_rule(Fill_rule rule);

    std::int64_t get_path_count() const { return paths_ ? paths_->size() - 1 : 0; }
    std::int64_t get_path_start(std::int64_t path) const { return start_(checked_(path)); }
    std::int64_t get_path_end(std::int64_t path) const { return start_(checked_(path) + 1); }
    std::int64_t get_path_size(std::int64_t path) const {
        return get_path_end(path) - start_(path);
    }
    std::span<const Point_2D> get_path_points(std::int64_t path) const {
        const std::int64_t size = get_path_size(path);
        return get_points().subspan(start_(path), size);
    }
    bool is_closed_path(std::int64_t path) const { return flags_(checked_(path)) & path_closed; }

    // Closed, or ending exactly where it starts.
    bool is_closed_path_in_xy_plane(std::int64_t path) const;

    std::int64_t get_path_index_from_point_index(std::int64_t vertex, std::int64_t hint = -1) const;
    static std::int64_t get_path_index_from_point_index(const Attribute_stream_of_int64& paths,
                                                        std::int64_t path_count,
                                                        std::int64_t vertex, std::int64_t hint);

    std::int64_t get_segment_count() const;
    std::int64_t get_segment_count(std::int64_t path) const {
        return std::max<std::int64_t>(get_path_size(path) - !is_closed_path(path), 0);
    }

    // The `Segment_flags` of the segment that starts at a vertex.
    int get_segment_flags(std::int64_t vertex) const {
        check_vertex_(vertex);
        return segment_flags_ ? segment_flags_->read(vertex) : std::int8_t{segment_line};
    }
    bool has_non_linear_segments() const { return curve_count_ > 0; }
    bool has_non_linear_segments(std::int64_t path) const { return get_number_of_curves(path) > 0; }
    std::int64_t get_number_of_curves(std::int64_t path) const;
    std::int64_t get_curve_count() const { return curve_count_; }
    std::int64_t get_bezier_count() const { return bezier_count_; }
    std::int64_t get_arc_count() const { return arc_count_; }

    void get_segment(std::int64_t vertex, Segment_buffer& buffer, bool xy_only = false) const;
    Segment_iterator query_segment_iterator() const;
    Segment_iterator query_segment_iterator_at_vertex(std::int64_t vertex) const;
    Limited_segment_iterator query_limited_segment_iterator(const Envelope_2D& box) const;

    void start_path(Point_2D point);
    void start_path(double x, double y) { start_path(Point_2D{x, y}); }
    void start_path(const Point_3D& point);
    void start_path(const Point& point);
    void line_to(Point_2D point);
    void line_to(double x, double y) { line_to(Point_2D{x, y}); }
    void line_to(const Point_3D& point);
    void line_to(const Point& point);
    void add_segment(const Segment& segment, bool start_new_path);
    void add_envelope(const Envelope_2D& box, bool reverse);
    void add_envelope(const Envelope& envelope, bool reverse);
    void close_path_with_line();
    void close_path_with_line(std::int64_t path);
    void close_all_paths();

    // For polylines; a polygon throws the internal error. The first drops the closing segment, the
    // others keep the shape by repeating the first vertex.
    void open_path(std::int64_t path);
    void open_path_and_duplicate_start_vertex(std::int64_t path);
    void open_all_paths_and_duplicate_start_vertex();

    void add(const Multi_path_impl& source, bool reverse);
    void add_path(const Multi_path_impl& source, std::int64_t source_path, bool forward) {
        insert_path(-1, source, source_path, forward);
    }
    void add_path(const Point_2D* points, std::int64_t count, bool forward) {
        insert_path(-1, points, 0, count, forward);
    }
    void add_segments_from_path(const Multi_path_impl& source, std::int64_t source_path,
                                std::int64_t first_segment, std::int64_t segment_count,
                                bool start_new_path);
    void insert_path(std::int64_t path, const Multi_path_impl& source, std::int64_t source_path,
                     bool forward);
    void insert_path(std::int64_t path, const Point_2D* points, std::int64_t first,
                     std::int64_t count, bool forward);
    void insert_points(std::int64_t path, std::int64_t position, const Multi_path_impl& source,
                       std::int64_t source_path, std::int64_t first, std::int64_t count,
                       bool forward);
    void insert_points(std::int64_t path, std::int64_t position, const Point_2D* points,
                       std::int64_t first, std::int64_t count, bool forward);
    void insert_point(std::int64_t path, std::int64_t position, Point_2D point);
    void insert_point(std::int64_t path, std::int64_t position, const Point& point);
    void remove_point(std::int64_t path, std::int64_t position);
    void remove_point(std::int64_t vertex);
    void remove_path(std::int64_t path);
    void reverse_path(std::int64_t path);
    void reverse_all_paths();

    // Transforms one path, or all with a negative index.
    void apply_transformation(const Transformation_2D& transformation, std::int64_t path);
    void apply_transformation(const Transformation_2D& transformation) override {
        apply_transformation(transformation, -1);
    }
    void apply_transformation(const Transformation_3D& transformation) override;

    double calculate_length_2D() const override;
    double calculate_path_length_2D(std::int64_t path) const;

    // The length from one position in a path to another, which may lie in a later path. Throws the
    // invalid-call error for a bad range.
    double calculate_sub_length_2D(std::int64_t from_path, std::int64_t from, std::int64_t to_path,
                                   std::int64_t to) const;

    // Wraps around in a closed path; going back in an open one throws the invalid-argument error.
    double calculate_sub_length_2D(std::int64_t path, std::int64_t from, std::int64_t to) const;

    // A polyline has no area and no exterior rings; a polygon's are those of positive area.
    double calculate_area_2D() const override;
    double calculate_ring_area_2D(std::int64_t ring) const;
    bool is_exterior_ring(std::int64_t ring) const;
    std::int64_t get_OGC_polygon_count() const;

    // Bring the ring areas, or the `path_exterior` bits, up to date. Both count as reading.
    void update_ring_areas_2D() const;
    void update_OGC_flags_protected_() const;
    void update_OGC_flags_unsafe_() const { update_OGC_flags_protected_(); }

    Envelope_2D calculate_envelope_2D(bool exact = true) const override;
    void query_path_envelope(std::int64_t path, Envelope_2D& box) const;
    std::int64_t query_point_along_path(std::int64_t path, double distance, Point& point) const;

    // The vertex with the largest y, then x; -1 for an empty path.
    std::int64_t get_highest_point_index(std::int64_t path) const;

    void interpolate_attributes(std::int64_t from_path, std::int64_t from, std::int64_t to_path,
                                std::int64_t to);
    void interpolate_attributes(Semantics semantics, std::int64_t from_path, std::int64_t from,
                                std::int64_t to_path, std::int64_t to);
    void interpolate_attributes(std::int64_t path, std::int64_t from, std::int64_t to);
    void interpolate_attributes(Semantics semantics, std::int64_t path, std::int64_t from,
                                std::int64_t to);

    // The streams, for readers and writers of stored shapes; null while not needed. After setting
    // any, call `notify_modified(all_changed)`. Nothing here validates their contents.
    //
    // Path starts: one entry per path, then the point count. Path flags: one `Path_flags` entry per
    // path, then 0.
    std::shared_ptr<const Attribute_stream_of_int64> get_path_stream_ref() const { return paths_; }
    std::shared_ptr<const Attribute_stream_of_int_8> get_path_flags_stream_ref() const {
        return path_flags_;
    }
    void set_path_stream_ref(std::shared_ptr<Attribute_stream_of_int64> starts);
    void set_path_flags_stream_ref(std::shared_ptr<Attribute_stream_of_int_8> flags);

    // Per vertex, of the segment that starts there: its `Segment_flags`, and where its parameters
    // begin (-1 for a line).
    std::shared_ptr<const Attribute_stream_of_int_8> get_segment_flags_stream_ref() const {
        return segment_flags_;
    }
    std::shared_ptr<const Attribute_stream_of_int64> get_segment_index_stream_ref() const {
        return segment_param_index_;
    }
    std::shared_ptr<const Attribute_stream_of_dbl> get_segment_data_stream_ref() const {
        return segment_params_;
    }
    std::int64_t get_curve_parameter_count() const { return curve_parameter_count_; }

    // Whoever installs the three streams also reports their curves: the total, and each kind.
    void set_segment_data(std::shared_ptr<Attribute_stream_of_int64> indices,
                          std::shared_ptr<Attribute_stream_of_dbl> parameters,
                          std::shared_ptr<Attribute_stream_of_int_8> kinds,
                          std::int64_t parameter_count);
    void update_curve_counter_(std::int64_t curve_count);
    void inc_curve_type_(int kind, std::int64_t count);

    // Gives the segment that starts at `vertex` the kind and parameters of `segment`, whose ends
    // must be that segment's. This is how a path gets a curve as its closing segment.
    void replace_segment(std::int64_t vertex, const Segment& segment);

    // Reclaim the parameters of curves that are gone: when they weigh enough, or in any case.
    bool check_compact_segment_params_();
    void force_compact_segment_params_();

    // Keeps a raster that is at least as fine and was built for at least this tolerance.
    bool build_rasterized_geometry_accelerator_(double tolerance,
                                                Geometry_acceleration_degree degree) override;
    bool build_quad_tree_accelerator_(Geometry_acceleration_degree degree) override;
    bool build_quad_tree_for_paths_accelerator_(Geometry_acceleration_degree degree);

    // A dump for debugging, of which only x, y and the paths are read back. False when the file
    // cannot be written or opened; one without data throws the invalid-argument error.
    [[nodiscard]] bool save_to_text_file_dbg(const std::filesystem::path& file) const;
    [[nodiscard]] bool load_from_text_file_dbg(const std::filesystem::path& file);

    Geometry_type get_geometry_type() const override {
        return is_polygon_ ? GEOMETRY_POLYGON : GEOMETRY_POLYLINE;
    }
    void set_empty() override;
    std::unique_ptr<Geometry> create_instance() const override;
    std::unique_ptr<Geometry> get_boundary() const override;
    std::int64_t estimate_memory_size() const override;

private:
    friend class Segment_iterator;

    std::int64_t checked_(std::int64_t path) const {
        if (path < 0 || path >= get_path_count()) [[unlikely]]
            throw_out_of_range_exception();
        return path;
    }
    std::int64_t start_(std::int64_t path) const { return paths_->read(path); }

    // Atomic, because another reader may be updating the exterior bit.
    int flags_(std::int64_t path) const {
        return std::atomic_ref(path_flags_->data()[path]).load(std::memory_order_relaxed);
    }
    int kind_(std::int64_t vertex) const {
        return segment_flags_ ? segment_flags_->read(vertex) & segment_kind_mask : segment_line;
    }
    bool is_curve_(std::int64_t vertex) const { return kind_(vertex) != segment_line; }

    // The end of the segment that starts at a vertex of the path.
    std::int64_t next_vertex_(std::int64_t path, std::int64_t vertex) const {
        return vertex + 1 == start_(path + 1) ? start_(path) : vertex + 1;
    }
    Segment& build_segment_(std::int64_t from, std::int64_t to, Segment_buffer& buffer,
                            bool xy_only) const;
    double segment_length_(std::int64_t from, std::int64_t to, Segment_buffer& buffer) const;
    double path_length_(std::int64_t path) const;
    double path_area_(std::int64_t path) const;
    void merge_curves_(std::int64_t path, bool exact, Envelope_2D& box) const;
    template <class Visitor>
    void walk_(std::int64_t from, std::int64_t to, bool wrap, Visitor visit) const;
    void interpolate_(Semantics semantics, std::int64_t from, std::int64_t to, bool wrap,
                      double length);
    void check_no_closed_paths_between_(std::int64_t from_path, std::int64_t to_path) const;
    bool needs_interpolation_(Semantics semantics) const;

    void ensure_path_streams_();
    void insert_empty_path_(std::int64_t path, bool closed);
    std::int64_t insert_into_path_(std::int64_t path, std::int64_t position, std::int64_t count);
    void open_gap_(std::int64_t path, std::int64_t vertex, std::int64_t count);
    void unlink_before_(std::int64_t path, std::int64_t position);
    void append_to_last_path_(Point_2D point);
    void erase_from_path_(std::int64_t path, std::int64_t vertex, std::int64_t count);
    void shift_starts_after_(std::int64_t path, std::int64_t by);
    void write_points_(std::int64_t at, const Point_2D* points, std::int64_t count, bool forward);
    void write_pending_start_();
    void cancel_pending_start_();
    void set_closed_(std::int64_t path, bool closed);
    void finish_envelope_(bool is_rectangle);
    void check_openable_(std::int64_t path) const;
    std::int64_t place_for_insertion_(std::int64_t path, std::int64_t position) const;
    std::unique_ptr<Multi_path_impl> copy_of_path_(std::int64_t path) const;

    void make_line_(std::int64_t vertex);
    std::int64_t allocate_curve_(std::int64_t vertex, int kind);
    void copy_curves_(std::int64_t at, const Multi_path_impl& source, std::int64_t first,
                      std::int64_t count);
    void rewrite_curve_(std::int64_t vertex, const Segment& curve);

    bool has_curves_() const override { return curve_count_ > 0; }
    void notify_modified_all_impl_() override;
    void verify_streams_after_size_change_extra_impl_() override;
    std::int32_t get_hash_code_impl_() const override;
    void copy_to_impl_(Multi_vertex_geometry_impl& destination) const override;
    bool has_same_structure_(const Multi_path_impl& other) const;
    bool equals_impl_(const Multi_vertex_geometry_impl& other) const override;
    bool equals_impl_tol_(const Multi_vertex_geometry_impl& other, double tolerance) const override;

    const bool is_polygon_;
    Fill_rule fill_rule_ = Fill_rule::alternate;
    std::shared_ptr<Attribute_stream_of_int64> paths_;
    std::shared_ptr<Attribute_stream_of_int_8> path_flags_;

    // These come with the first curve. The last vertex of an open path counts as starting a line.
    std::shared_ptr<Attribute_stream_of_int_8> segment_flags_;
    std::shared_ptr<Attribute_stream_of_int64> segment_param_index_;
    std::shared_ptr<Attribute_stream_of_dbl> segment_params_;
    std::int64_t curve_parameter_count_ = 0;
    std::int64_t curve_count_ = 0;
    std::int64_t bezier_count_ = 0;
    std::int64_t arc_count_ = 0;

    // A path's start waits here for its first segment; the point only when it has more than x, y.
    std::optional<Point_2D> pending_start_;
    std::unique_ptr<Point> pending_attributes_;
    Point_2D last_segment_end_{quiet_nan, quiet_nan};

    mutable double cached_length_2D_ = 0;
    mutable double cached_area_2D_ = 0;
    mutable std::vector<double> ring_areas_; // empty for a single ring
    mutable std::atomic<std::int64_t> path_index_hint_ = 0;
};

} // namespace Vorl_runtimecore::Geometry
