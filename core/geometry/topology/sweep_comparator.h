#pragma once

#include "core/geometry/topology/edit_shape.h"
#include "core/geometry/topology/non_simple_result.h"
#include "core/geometry/topology/treap.h"

namespace Vorl_runtimecore::Geometry {

// A straight segment as a sweep sees it: from its lower end, or the left one of two level ends.
struct Sweep_edge {
    Sweep_edge(Point_2D a, Point_2D b)
        : start(a.compare(b) <= 0 ? a : b), end(a.compare(b) <= 0 ? b : a) {}

    bool is_horizontal() const { return start.y == end.y; }
    double xmin() const { return std::min(start.x, end.x); }
    double xmax() const { return std::max(start.x, end.x); }

    // Whether the point is that near, without being one of the ends.
    bool is_touched_by(Point_2D point, double tolerance) const;

    // -1 for a point to the left, 1 for one to the right, 0 for one that touches.
    int side_of(Point_2D point, double tolerance) const;

    Point_2D start, end;
};

// Orders from left to right the straight segments of an edit shape, named by their start vertices,
// that cross a horizontal sweep line. Two that meet within the tolerance have no order: the
// comparator records them and answers -1 to everything until `clear_intersection`.
//
// It keeps nothing about the segments, so the shape may change between comparisons.
class Sweep_comparator : public Treap::Comparator {
public:
    // Identical segments compare equal, or with `report_coincidence` count as meeting. `transposed`
    // exchanges x and y.
    Sweep_comparator(const Edit_shape* shape, double tolerance, bool report_coincidence,
                     bool transposed = false)
        : shape_(shape), tolerance_(tolerance), reports_coincidence_(report_coincidence),
          transposed_(transposed) {}

    int compare(const Treap& treap, std::int64_t element, std::int64_t node) override;
    int compare_segments(Edit_shape::Handle left, Edit_shape::Handle right);

    Sweep_edge read_edge(Edit_shape::Handle vertex) const {
        const Point_2D a = shape_->get_xy(vertex);
        const Point_2D b = shape_->get_xy(shape_->get_next_vertex(vertex));
        return transposed_ ? Sweep_edge({a.y, a.x}, {b.y, b.x}) : Sweep_edge(a, b);
    }

    bool intersection_found() const { return found_.reason != Non_simple_result::reason_none; }
    const Non_simple_result& get_intersection() const { return found_; }
    void clear_intersection() { found_ = {}; }

    // After a meeting, the node of the second segment.
    std::int64_t get_last_compared_node() const { return last_node_; }

protected:
    // The start vertex of the segment that a treap element stands for.
    virtual Edit_shape::Handle vertex_of_(std::int64_t element) const { return element; }

private:
    // These answer 0 for a meeting.
    int order_slanted_(const Sweep_edge& left, const Sweep_edge& right) const;
    int order_horizontal_(const Sweep_edge& horizontal, const Sweep_edge& slanted) const;

    const Edit_shape* shape_;
    double tolerance_;
    bool reports_coincidence_;
    bool transposed_;
    Non_simple_result found_;
    std::int64_t last_node_ = -1;
};

// Searches such a treap for a segment within the tolerance of a point.
class Sweep_moniker_comparator : public Treap::Moniker_comparator {
public:
    Sweep_moniker_comparator(const Edit_shape* shape, double tolerance, Point_2D point)
        : shape_(shape), tolerance_(tolerance), point_(point) {}

    int compare(const Treap&, std::int64_t node) override {
        return compare_vertex_(node, Treap::get_element(node));
    }

    // The nearest of those that the search came by; -1 if none.
    std::int64_t get_best_node() const { return best_node_; }

protected:
    // Throws the not-implemented error for a curve.
    int compare_vertex_(std::int64_t node, Edit_shape::Handle vertex);

private:
    const Edit_shape* shape_;
    double tolerance_;
    Point_2D point_;
    std::int64_t best_node_ = -1;
    double best_distance_ = positive_infinity;
};

} // namespace Vorl_runtimecore::Geometry
