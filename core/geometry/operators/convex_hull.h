#pragma once

#include "core/geometry/model/point.h"
#include "core/geometry/model/progress_tracker.h"
#include "core/geometry/topology/treap.h"

#include <vector>

namespace Vorl_runtimecore::Geometry {

class Multi_path;
class Multi_vertex_geometry;

// A convex hull that grows point by point, each at logarithmic cost. Its vertices run clockwise,
// and none lies on the line between its neighbours. They are known by nodes; -1 means none.
class Convex_hull {
public:
    // The pairs of vertices at which parallel lines can touch the hull (rotating calipers); none
    // for a hull of fewer than three. The hull must outlive the iterator and not change meanwhile.
    class Antipodal_pairs_iterator {
    public:
        explicit Antipodal_pairs_iterator(const Convex_hull& hull);

        bool next();
        std::int64_t get_vertex_handle_p() const { return p_; }
        std::int64_t get_vertex_handle_q() const { return q_; }

        // The one of the two that has just advanced.
        std::int64_t get_current_support() const { return support_; }

    private:
        enum class Step { increment_p, compare, leave_parallel_edge, done };

        std::int64_t get_next_(std::int64_t node) const;
        double area_(std::int64_t node) const;
        bool increment_p_();
        bool finish_();

        const Convex_hull* hull_;
        std::int64_t p_ = -1, q_ = -1, support_ = -1;
        Step step_ = Step::done;
    };

    // An empty hull, to be fed with `add_geometry`.
    Convex_hull() = default;

    // The hull of vertices that outlive it, and that `get_vertex_index` then refers to.
    explicit Convex_hull(std::span<const Point_2D> points);
    explicit Convex_hull(const Multi_vertex_geometry* geometry);

    // A polygon of the hull's vertices, with their attributes.
    static std::shared_ptr<Geometry> construct(const Multi_vertex_geometry& geometry);

    // Writes the indices of the hull's vertices, at most `count`, and returns their number.
    static std::int64_t construct(const Point_2D* points, std::int64_t count,
                                  std::int64_t* out_indices);

    // Whether a ring is clockwise and turns right at every vertex beyond any doubt of rounding, or
    // has fewer than three. An open path counts as a ring; curves count as their chords.
    static bool is_path_convex(const Multi_path& paths, std::int64_t path, Progress_tracker*);

    // For a hull that started empty: takes in the vertices or corners of a geometry, and gives the
    // polygon so far.
    void add_geometry(const Geometry& geometry);
    std::shared_ptr<Geometry> get_bounding_geometry() const;

    std::int64_t get_point_count() const { return hull_.size(); }
    std::int64_t get_first() const { return hull_.get_first(); }
    std::int64_t get_last() const { return hull_.get_last(); }
    static std::int64_t get_next(std::int64_t node) { return Treap::get_next(node); }
    static std::int64_t get_prev(std::int64_t node) { return Treap::get_prev(node); }
    static std::int64_t get_vertex_index(std::int64_t node) { return Treap::get_element(node); }
    Point_2D get_xy(std::int64_t node) const { return get_xy_with_index(get_vertex_index(node)); }
    Point_2D get_xy_with_index(std::int64_t index) const {
        return source_.empty() ? copies_[index].get_xy_unchecked() : source_[index];
    }
    Antipodal_pairs_iterator get_Antipodal_pairs_iterator() const {
        return Antipodal_pairs_iterator(*this);
    }

private:
    // These return the point's new node, whose element the caller sets, or -1 if it adds nothing.
    std::int64_t add_point_(Point_2D point);
    std::int64_t tree_hull_(Point_2D point);
    std::int64_t extend_closing_edge_(Point_2D point);

    std::int64_t tree_hull_walk_(Point_2D point, std::int64_t from, std::int64_t limit,
                                 bool forward);
    std::int64_t insert_between_(std::int64_t prev, std::int64_t next);
    void delete_node_(std::int64_t node);
    void store_(std::int64_t node, const Point& point);

    Treap hull_;
    std::span<const Point_2D> source_;

    // Without a source: the hull's own vertices, and the places of those that have left it.
    std::vector<Point> copies_;
    std::vector<std::int64_t> free_copies_;
    Point attributes_; // has those of every geometry that was added
};

} // namespace Vorl_runtimecore::Geometry
