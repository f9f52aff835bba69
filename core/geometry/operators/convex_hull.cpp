/*
 * Grows a convex hull point by point, keeping its vertices in clockwise order in a treap, dropping
 * points that fall inside or on the boundary and deleting vertices that a new one hides. Nodes
 * hold indices, either into the caller's points or, when add_geometry feeds the hull, into
 * copies_; an empty source_ marks the second case. A new node has no index until the caller of
 * add_point_ sets it, so the steps in between work from coordinates and must not read that node.
 * An iterator walks pairs of opposite vertices around a finished hull, and a separate test checks
 * a path for convexity without building one.
 */
#include "core/geometry/operators/convex_hull.h"

#include "core/geometry/curves/e_coordinate.h"
#include "core/geometry/model/envelope.h"
#include "core/geometry/model/polygon.h"

#include <utility>

namespace Vorl_runtimecore::Geometry {
namespace {

// Whether `c` lies to the right of a -> b by more than rounding can account for.
bool is_surely_clockwise(Point_2D a, Point_2D b, Point_2D c) {
    using E = E_coordinate;
    // Twice the signed area of the triangle, carried together with a bound on its rounding error.
    // For a = (0, 0), b = (0, 1), c = (1, 0) it is 0 * 0 - 1 * 1 = -1, which is clockwise.
    const E determinant =
        (E(b.x) - E(a.x)) * (E(c.y) - E(a.y)) - (E(b.y) - E(a.y)) * (E(c.x) - E(a.x));
    return determinant.value < -determinant.error;
}

// Unlike a path that is drawn, this one may consist of a single vertex.
void append_hull_vertex(Polygon& polygon, const Point& vertex) {
    if (polygon.is_empty()) {
        polygon.add_path(nullptr, 1, true);
        polygon.set_point_by_val(0, vertex);
    } else {
        polygon.insert_point(0, -1, vertex);
    }
}

} // namespace

Convex_hull::Convex_hull(std::span<const Point_2D> points) : source_(points) {
    for (std::int64_t i = 0; i < std::ssize(points); ++i) {
        if (const std::int64_t node = add_point_(points[i]); node != -1)
            hull_.set_element(node, i);
    }
    // Points that all coincide leave a single vertex. The last one is added as a second, so three
    // equal points give the indices 0 and 2.
    if (get_point_count() == 1 && points.size() > 1)
        hull_.add_biggest_element(std::ssize(points) - 1);
}

Convex_hull::Convex_hull(const Multi_vertex_geometry* geometry)
    : Convex_hull(geometry->get_points()) {}

std::shared_ptr<Geometry> Convex_hull::construct(const Multi_vertex_geometry& geometry) {
    const Convex_hull hull(&geometry);
    const auto polygon = std::make_shared<Polygon>(geometry.get_description());
    Point vertex;
    for (std::int64_t node = hull.get_first(); node != -1; node = get_next(node)) {
        geometry.get_point_by_val(get_vertex_index(node), vertex);
        append_hull_vertex(*polygon, vertex);
    }
    return polygon;
}

// `out_indices` needs room for up to `count` entries, since every point may be a vertex.
std::int64_t Convex_hull::construct(const Point_2D* points, std::int64_t count,
                                    std::int64_t* out_indices) {
    const Convex_hull hull(std::span(points, count));
    for (std::int64_t node = hull.get_first(); node != -1; node = get_next(node))
        *out_indices++ = get_vertex_index(node);
    return hull.get_point_count();
}

bool Convex_hull::is_path_convex(const Multi_path& paths, std::int64_t path, Progress_tracker*) {
    std::span<const Point_2D> ring = paths.get_path_points(path);
    if (!ring.empty() && !paths.is_closed_path(path) && ring.front() == ring.back())
        ring = ring.first(ring.size() - 1);
    // Right turns at the corners are not enough: a five-pointed star drawn in one stroke has them
    // too, but fails at i = 3, where the ring falls behind its first edge. Collinear or doubtful
    // corners count as not convex, while fewer than three points pass.
    for (std::size_t i = 2; i < ring.size(); ++i) {
        if (!is_surely_clockwise(ring[i - 1], ring[i], ring[0]) ||
            !is_surely_clockwise(ring[1], ring[i], ring[0]) ||
            !is_surely_clockwise(ring[i - 1], ring[i], ring[i - 2]))
            return false;
    }
    return true;
}

void Convex_hull::add_geometry(const Geometry& geometry) {
    if (geometry.is_empty())
        return;
    const Geometry_type type = geometry.get_geometry_type();
    attributes_.merge_vertex_description(geometry.get_description());
    Point vertex;
    if (Geometry::is_multi_vertex(type)) {
        const Multi_vertex_geometry_impl& vertices = *geometry.get_impl_();
        for (std::int64_t i = 0; i < vertices.get_point_count(); ++i) {
            if (const std::int64_t node = add_point_(vertices.get_xy(i)); node != -1) {
                vertices.get_point_by_val(i, vertex);
                store_(node, vertex);
            }
        }
    } else if (Geometry::is_segment(type)) {
        for (const int end : {0, 1}) {
            static_cast<const Segment&>(geometry).get_(end, vertex);
            add_geometry(vertex);
        }
    } else if (type == Geometry::GEOMETRY_ENVELOPE) {
        for (int corner = 0; corner < 4; ++corner) {
            static_cast<const Envelope&>(geometry).query_corner_by_val(corner, vertex);
            add_geometry(vertex);
        }
    } else if (type == Geometry::GEOMETRY_POINT) {
        const auto& point = static_cast<const Point&>(geometry);
        if (const std::int64_t node = add_point_(point.get_xy()); node != -1)
            store_(node, point);
    } else {
        throw_invalid_argument_exception("invalid shape type");
    }
}

// Reads `copies_`, so it suits a hull that was filled through `add_geometry`.
std::shared_ptr<Geometry> Convex_hull::get_bounding_geometry() const {
    const auto polygon = std::make_shared<Polygon>(attributes_.get_description());
    for (std::int64_t node = get_first(); node != -1; node = get_next(node))
        append_hull_vertex(*polygon, copies_[get_vertex_index(node)]);
    return polygon;
}

// Runs after `add_point_` has deleted the hidden vertices, so their slots are reused before
// `copies_` grows.
void Convex_hull::store_(std::int64_t node, const Point& point) {
    if (free_copies_.empty()) {
        free_copies_.push_back(std::ssize(copies_));
        copies_.emplace_back();
    }
    copies_[free_copies_.back()] = point;
    hull_.set_element(node, free_copies_.back());
    free_copies_.pop_back();
}

void Convex_hull::delete_node_(std::int64_t node) {
    if (source_.empty())
        free_copies_.push_back(get_vertex_index(node));
    hull_.delete_node(node);
}

// A -1 for `prev` or `next` stands for that end of the sequence. The element -1 is a placeholder
// until the caller sets the index.
std::int64_t Convex_hull::insert_between_(std::int64_t prev, std::int64_t next) {
    return hull_.add_element_at_position(prev, next, -1, false, false);
}

std::int64_t Convex_hull::add_point_(Point_2D point) {
    if (point.is_NAN())
        return -1;
    if (get_point_count() >= 2)
        return tree_hull_(point);
    // A second vertex too close to the first would give the closing edge no usable direction.
    if (get_point_count() == 1) {
        const Point_2D step = point - get_xy(get_first());
        if (std::abs(step.x) <= double_epsilon && std::abs(step.y) <= double_epsilon)
            return -1;
    }
    return insert_between_(get_last(), -1);
}

// Needs at least two vertices. Returns the new node, or -1 if the point changes nothing.
std::int64_t Convex_hull::tree_hull_(Point_2D point) {
    const std::int64_t first = get_first(), last = get_last();
    const Point_2D pivot = get_xy(first);
    const int side = Point_2D::orientation_robust(get_xy(last), point, pivot);
    if (side == 0)
        return extend_closing_edge_(point);
    if (side < 0) {
        // The point lies beyond the closing edge, so vertices at both ends may be hidden. The
        // second walk stops one vertex short of `kept`, which leaves a triangle at least.
        const std::int64_t node = insert_between_(last, -1);
        if (const std::int64_t kept = tree_hull_walk_(point, last, first, false); kept != first)
            tree_hull_walk_(point, first, get_prev(kept), true);
        return node;
    }

    // The triangle of the fan around the first vertex in whose angle the point lies.
    std::int64_t low = first, high = last;
    // A binary search down the treap. The test puts the first vertex on the low side and the last
    // on the high side, so the two bounds always close in on neighbours.
    for (std::int64_t node = hull_.get_root(); low != get_prev(high);) {
        if (Point_2D::orientation_robust(get_xy(node), point, pivot) > 0) {
            high = node;
            node = Treap::get_left(node);
        } else {
            low = node;
            node = Treap::get_right(node);
        }
    }
    // With the hull (0, 0), (0, 2), (2, 2), (2, 0), the point (1, 3) falls between the second and
    // third vertices and lies outside their edge, while (1, 1) is dropped. If `low` is the first
    // vertex, the search has already shown the point to be outside.
    if (low != first && Point_2D::orientation_robust(get_xy(low), point, get_xy(high)) >= 0)
        return -1;
    const std::int64_t node = insert_between_(low, high);
    // The closing edge is not visible from the point, so the first and last vertices stay and
    // serve as limits.
    tree_hull_walk_(point, high, last, true);
    tree_hull_walk_(point, low, first, false);
    return node;
}

// For a point on the line through the last and the first vertex.
std::int64_t Convex_hull::extend_closing_edge_(Point_2D point) {
    const std::int64_t first = get_first(), last = get_last();
    const int direction = get_xy(first).compare(get_xy(last));
    // Beyond the last vertex, which would now lie inside an edge and is replaced. With first (0,
    // 0) and last (2, 0), the point (3, 0) gets here, and (1, 0) returns -1.
    if (point.compare(get_xy(last)) == -direction) {
        const std::int64_t before = get_prev(last);
        delete_node_(last);
        const std::int64_t node = insert_between_(before, -1);
        tree_hull_walk_(point, before, first, false);
        return node;
    }
    if (point.compare(get_xy(first)) == direction) {
        const std::int64_t second = get_next(first);
        delete_node_(first);
        const std::int64_t node = insert_between_(-1, second);
        tree_hull_walk_(point, second, last, true);
        return node;
    }
    return -1;
}

// Removes the vertices that the new point hides, walking away from it; returns the first to stay.
std::int64_t Convex_hull::tree_hull_walk_(Point_2D point, std::int64_t from, std::int64_t limit,
                                          bool forward) {
    while (from != limit && get_point_count() > 2) {
        const std::int64_t beyond = forward ? get_next(from) : get_prev(from);
        // The sign to keep a vertex flips with the direction, because the three points are then
        // met in reverse order. Zero deletes, so no vertex stays in the middle of a straight edge.
        const int turn = Point_2D::orientation_robust(get_xy(beyond), point, get_xy(from));
        if (forward ? turn < 0 : turn > 0)
            break;
        delete_node_(std::exchange(from, beyond));
    }
    return from;
}

Convex_hull::Antipodal_pairs_iterator::Antipodal_pairs_iterator(const Convex_hull& hull)
    : hull_(&hull) {
    if (hull.get_point_count() < 3)
        return;
    // Starting at the last vertex makes the first call to `next` step p to the first one. Areas
    // are negative, so q advances for as long as they fall, to the vertex farthest from the
    // closing edge.
    p_ = hull.get_last();
    q_ = hull.get_first();
    while (area_(get_next_(q_)) < area_(q_))
        q_ = get_next_(q_);
    step_ = Step::increment_p;
}

// A square with vertices 0 to 3 gives the pairs 0-1, 0-2, 0-3, 1-2, 1-3, 2-3 and then false.
bool Convex_hull::Antipodal_pairs_iterator::next() {
    switch (step_) {
    case Step::done:
        return false;
    case Step::leave_parallel_edge:
        // The far end of the parallel edge has been reported; q goes back so that the next p is
        // paired with its near end too. It has a predecessor, as this step is not set when q would
        // wrap to the first vertex.
        q_ = get_prev(q_);
        return increment_p_();
    case Step::increment_p:
        return increment_p_();
    case Step::compare:
        break;
    }
    const std::int64_t ahead = get_next_(q_);
    const double gain = area_(q_) - area_(ahead);
    const bool parallel = std::abs(gain) <= double_epsilon;
    if (!parallel && !(gain > 0))
        return increment_p_();
    if (ahead == hull_->get_first())
        return parallel ? increment_p_() : finish_();
    // `support_` is whichever of the two vertices moved last.
    support_ = q_ = ahead;
    step_ = parallel ? Step::leave_parallel_edge : Step::compare;
    return true;
}

bool Convex_hull::Antipodal_pairs_iterator::increment_p_() {
    support_ = p_ = get_next_(p_);
    // The old step tells the first call apart from later ones, of which the one that brings p to
    // the last vertex ends the walk.
    const bool has_started = std::exchange(step_, Step::compare) != Step::increment_p;
    return has_started && p_ == hull_->get_last() ? finish_() : true;
}

bool Convex_hull::Antipodal_pairs_iterator::finish_() {
    p_ = q_ = support_ = -1;
    step_ = Step::done;
    return false;
}

std::int64_t Convex_hull::Antipodal_pairs_iterator::get_next_(std::int64_t node) const {
    return node == hull_->get_last() ? hull_->get_first() : get_next(node);
}

// Of the triangle of a vertex and the edge that starts at p, twice and negative.
double Convex_hull::Antipodal_pairs_iterator::area_(std::int64_t node) const {
    const Point_2D start = hull_->get_xy(p_);
    return (hull_->get_xy(get_next_(p_)) - start).cross_product(hull_->get_xy(node) - start);
}

} // namespace Vorl_runtimecore::Geometry
