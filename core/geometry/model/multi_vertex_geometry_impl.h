#pragma once

#include "core/geometry/model/attribute_stream.h"
#include "core/geometry/model/geometry.h"
#include "core/geometry/model/geometry_accelerators.h"

#include <atomic>
#include <mutex>
#include <span>
#include <vector>

namespace Vorl_runtimecore::Geometry {

class Point;

// The storage behind a multipoint, polyline or polygon: one stream per attribute, and what has been
// derived from them. Operations that `Multi_vertex_geometry` forwards are described there.
//
// Derived values are computed by the first reader that needs them, outside any lock, and published
// once. From then on they stay as they are until the geometry changes, so reading takes no lock.
class Multi_vertex_geometry_impl : public Geometry {
public:
    // A set bit means stale or unknown, except for the two results of a simplicity test.
    enum Dirty_flags : std::uint32_t {
        simplicity_unknown = 0x1,
        simple_weak = 0x2,
        simple_strong = 0x4,
        ogc_flags_stale = 0x8, // the exterior-ring bits of the path flags
        streams_unchecked = 0x20,
        exact_envelope_stale = 0x40,
        loose_envelope_stale = 0x80,
        rectangle_unknown = 0x100, // clear while known to be one axis-parallel rectangle
        length_stale = 0x200,
        ring_areas_stale = 0x400,

        coordinates_changed = 0x7C9,
        all_internal_changed = 0xFFFF,
        all_changed = 0xFFFFFF,
    };

    Multi_vertex_geometry_impl(const Multi_vertex_geometry_impl&) = delete;
    Multi_vertex_geometry_impl& operator=(const Multi_vertex_geometry_impl&) = delete;

    const Vertex_description* get_description() const final { return description_; }
    void assign_vertex_description(const Vertex_description* description) final;
    bool has_attribute(Semantics semantics) const final {
        return description_->has_attribute(semantics);
    }

    bool is_empty() const final { return point_count_ == 0; }
    void throw_if_empty() const;
    void set_empty() override;

    std::int64_t get_point_count() const { return point_count_; }

    // How many vertices fit without growing.
    std::int64_t get_reserved_point_count() const { return reserved_point_count_; }
    void reserve(std::int64_t point_count);

    // New vertices have default values, so resize before installing streams. Whoever calls this on
    // a multipath also sets its paths.
    void resize_impl_(std::int64_t point_count);

    // The same for an empty geometry whose positions the caller is about to write: it leaves them
    // uninitialised, and keeps no spare room.
    void resize_for_overwrite(std::int64_t point_count) {
        reserve(point_count);
        point_count_ = point_count;
        mark_changed_();
    }

    std::span<const Point_2D> get_points() const {
        return {positions_ ? positions_->points().data() : nullptr,
                static_cast<std::size_t>(point_count_)};
    }

    // Unlike all other accessors, this one does not check the index.
    Point_2D get_xy(std::int64_t vertex) const { return positions_->read_point_2D(2 * vertex); }
    void set_xy(std::int64_t vertex, Point_2D point);
    void set_xy(std::int64_t vertex, double x, double y) { set_xy(vertex, {x, y}); }
    Point_3D get_xyz(std::int64_t vertex) const;
    void set_xyz(std::int64_t vertex, const Point_3D& point);
    void get_point_by_val(std::int64_t vertex, Point& point) const;
    void set_point_by_val(std::int64_t vertex, const Point& point);
    double get_attribute_as_dbl(Semantics semantics, std::int64_t vertex, int ordinate) const;
    int get_attribute_as_int(Semantics semantics, std::int64_t vertex, int ordinate) const;
    void set_attribute(Semantics semantics, std::int64_t vertex, int ordinate, double value);
    std::int64_t query_coordinates(Point_2D* out, std::int64_t capacity, std::int64_t start,
                                   std::int64_t end) const;
    std::int64_t query_coordinates(Point_3D* out, std::int64_t capacity, std::int64_t start,
                                   std::int64_t end) const;

    // Every attribute at the fraction `t` of the way from one vertex to another.
    void interpolate_two_vertices_(std::int64_t from, std::int64_t to, double t,
                                   Point& point) const;

    std::shared_ptr<Attribute_stream_base> get_attribute_stream_ref(Semantics semantics);
    std::shared_ptr<const Attribute_stream_base>
    get_attribute_stream_ref(Semantics semantics) const;

    // Takes over a stream, adding the attribute; null stands for default values. Throws the
    // invalid-argument error for the wrong element type.
    void set_attribute_stream_ref(Semantics semantics,
                                  std::shared_ptr<Attribute_stream_base> stream);

    // Throws the empty-geometry error.
    bool attribute_stream_is_allocated_(Semantics semantics) const;

    // To be called with `coordinates_changed` after writing into a stream, and with `all_changed`
    // after replacing streams; a multipath then takes its point count from its path starts.
    void notify_modified(std::uint32_t flags);

    void set_dirty_flag_protected_(std::uint32_t flags, bool set) const;
    bool has_dirty_flag_protected_(std::uint32_t flags) const {
        return dirty_flags_.load(std::memory_order_acquire) & flags;
    }

    Envelope_1D query_interval(Semantics semantics, int ordinate) const final;
    void query_envelope(Envelope& envelope) const final;
    void query_envelope(Envelope_2D& box) const final { box = cached_box_(true); }
    void query_envelope(Envelope_3D& box) const final { box = cached_box_3D_(true); }
    void query_loose_envelope(Envelope_2D& box) const final { box = cached_box_(false); }
    void query_loose_envelope(Envelope_3D& box) const final { box = cached_box_3D_(false); }

    // Goes through the vertices, whatever is cached.
    virtual Envelope_2D calculate_envelope_2D(bool exact = true) const;

    // Trusts the bounds stored with a shape. Throws the invalid-argument error unless the
    // descriptions agree.
    void SetEnvelopeForImport(const Envelope& envelope);

    // 1 (simple) or 2 (strongly simple) when that was recorded at `tolerance` or a larger one, else
    // -1. `recorded_tolerance` is 0 with the last.
    int get_is_simple(double tolerance, double& recorded_tolerance) const;
    int get_is_simple(double tolerance) const {
        double recorded_tolerance;
        return get_is_simple(tolerance, recorded_tolerance);
    }

    // Records -1 (unknown), 0 (not simple), 1 or 2 until the next change. Counts as reading.
    void set_is_simple(int kind, double tolerance, bool keep_ogc_flags) const;

    // Null until one is built. Building counts as a change as far as threads go.
    const std::shared_ptr<Geometry_accelerators>& get_accelerators_() const {
        return accelerators_;
    }
    void clear_accelerators_() { accelerators_.reset(); }

    // These functions say whether the geometry now has such an accelerator.
    virtual bool build_rasterized_geometry_accelerator_(double /*tolerance*/,
                                                        Geometry_acceleration_degree) {
        return false;
    }
    virtual bool build_quad_tree_accelerator_(Geometry_acceleration_degree) { return false; }

    // These work between storage objects.
    void copy_to(Geometry& destination) const final;
    bool equals(const Geometry& other) const final;
    bool equals(const Geometry& other, double tolerance) const final;

    // Also copies between a polygon and a polyline.
    void copy_to_unsafe(Multi_vertex_geometry_impl& destination) const;

    // Left to the owning geometry: both throw the internal error.
    std::unique_ptr<Geometry> clone() const final;
    void swap(Geometry& other) final;

    std::int32_t get_hash_code() const final;
    std::int64_t estimate_memory_size() const override;
    std::int32_t get_state_flag() const final { return state_flag_.read(); }
    void modify_state_flag() final { state_flag_.touch(); }
    Multi_vertex_geometry_impl* get_impl_() final { return this; }
    const Multi_vertex_geometry_impl* get_impl_() const final { return this; }

protected:
    // A null description stands for x and y only.
    explicit Multi_vertex_geometry_impl(const Vertex_description* description);

    void check_vertex_(std::int64_t vertex) const {
        if (vertex < 0 || vertex >= point_count_) [[unlikely]]
            throw_out_of_range_exception();
    }

    // A writer is alone with the geometry, so this needs no atomic read-modify-write.
    void mark_changed_(std::uint32_t flags = coordinates_changed) {
        dirty_flags_.store(dirty_flags_.load(std::memory_order_relaxed) | flags,
                           std::memory_order_relaxed);
        if (accelerators_) [[unlikely]]
            accelerators_.reset();
        state_flag_.touch();
    }

    // The stream of an attribute index; it exists unless the geometry is empty.
    Attribute_stream_base& stream_(int index) const {
        return index == 0 ? *positions_ : *other_streams_[index - 1];
    }
    Point_2D* writable_points_() { return positions_->points().data(); }

    // Other attributes get their defaults.
    void append_vertex_(Point_2D point) {
        if (point_count_ < reserved_point_count_ && other_streams_.empty()) [[likely]] {
            ++point_count_;
            mark_changed_();
        } else {
            insert_vertices_(point_count_, 1);
        }
        positions_->write(2 * (point_count_ - 1), point);
    }

    // These work on all attribute streams, and check nothing. New vertices have default values.
    void insert_vertices_(std::int64_t at, std::int64_t count);
    void erase_vertices_(std::int64_t at, std::int64_t count);
    void reverse_vertices_(std::int64_t at, std::int64_t count);

    // Overwrites the attributes that both have; `source` may be this.
    void copy_vertices_(std::int64_t at, const Multi_vertex_geometry_impl& source,
                        std::int64_t first, std::int64_t count, bool forward = true);
    void write_point_(std::int64_t vertex, const Point& point);
    void transform_vertices_(const Transformation_3D& transformation);

    Geometry_accelerators& ensure_accelerators_();

    virtual bool has_curves_() const { return false; }
    virtual void notify_modified_all_impl_() {}
    virtual void verify_streams_after_size_change_extra_impl_() {}
    virtual std::int32_t get_hash_code_impl_() const = 0;

    // Called with `cache_mutex_` held.
    virtual void copy_to_impl_(Multi_vertex_geometry_impl&) const {}

    // Called for geometries that are not empty and whose vertices agree.
    virtual bool equals_impl_(const Multi_vertex_geometry_impl&) const { return true; }
    virtual bool equals_impl_tol_(const Multi_vertex_geometry_impl&, double) const { return true; }

    std::int64_t point_count_ = 0;

    // Held to publish or to copy derived values.
    mutable std::mutex cache_mutex_;

private:
    void store_stream_(int index, std::shared_ptr<Attribute_stream_base> stream);
    bool has_stream_(int index) const {
        return index == 0 ? positions_ != nullptr : other_streams_[index - 1] != nullptr;
    }
    void grow_streams_(std::int64_t capacity);
    void verify_streams_();
    int index_of_stream_(Semantics semantics) const;
    std::int64_t end_of_query_(std::int64_t capacity, std::int64_t start, std::int64_t end) const;
    const Multi_vertex_geometry_impl* comparable_(const Geometry& other) const;

    const Envelope_2D& cached_box_(bool exact) const;
    Envelope_3D cached_box_3D_(bool exact) const;
    void update_bounds_(bool exact) const;
    std::vector<Envelope_1D> calculate_intervals_() const;

    const Vertex_description* description_;
    std::shared_ptr<Attribute_stream_of_dbl> positions_;
    std::vector<std::shared_ptr<Attribute_stream_base>> other_streams_; // attribute index - 1
    std::int64_t reserved_point_count_ = 0; // all streams hold this many; never below the count
    mutable std::atomic<std::uint32_t> dirty_flags_ = all_internal_changed & ~streams_unchecked;
    State_flag state_flag_;

    // Two boxes, so that publishing the exact one never disturbs a reader of the loose one.
    mutable Envelope_2D exact_box_;
    mutable Envelope_2D loose_box_;
    mutable std::vector<Envelope_1D> intervals_; // the components beyond x and y; valid with either
    mutable double simple_tolerance_ = 0;
    std::shared_ptr<Geometry_accelerators> accelerators_;
};

} // namespace Vorl_runtimecore::Geometry
