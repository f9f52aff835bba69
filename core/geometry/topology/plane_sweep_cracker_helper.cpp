/*
 * Cuts the segments of a shape where they meet or come within tolerance of one another, in a sweep
 * that changes the shape as it goes. Vertices become events in the order of their positions. At
 * each, edges that end leave the status and edges that begin wait in a list, which is worked off
 * by entering them and comparing neighbours. A meeting replaces the edges by pieces, moves and
 * merges clusters and queues them again, which can bring more edges to compare at the same event.
 * What cannot be settled is flagged as incomplete while the sweep goes on.
 */
#include "core/geometry/topology/plane_sweep_cracker_helper.h"

#include "core/geometry/base/progress_counter.h"
#include "core/geometry/topology/cracker.h"
#include "core/geometry/topology/segment_intersector.h"
#include "core/geometry/topology/sweep_comparator.h"

#include <deque>
#include <map>
#include <memory_resource>

namespace Vorl_runtimecore::Geometry {
namespace {

// One sweep along y, over a graph that mirrors the shape: a cluster for each position, and an edge
// for each segment, or for several once they are found to coincide.
class Cracking_sweep {
public:
    Cracking_sweep(Edit_shape& shape, double tolerance, Progress_tracker* tracker);

    // True when anything was cracked.
    bool run();
    bool is_incomplete() const { return incomplete_; }

private:
    using Handle = Edit_shape::Handle;
    using Index = std::int32_t;
    using List = Dynamic_array<Index, 2>;

    // What an edge has in place of a node of the status.
    static constexpr std::int64_t idle = -1, pending = -2, removed = -3;

    struct Cluster {
        Point_2D xy{};
        List vertices;
        List edges;
        // True while queue_ leads from xy to this cluster; xy must not change until that entry is
        // taken out.
        bool queued = false;
    };
    struct Edge {
        Index ends[2];
        List segments; // by start vertex; the first runs from end 0 to end 1
        // A treap node while the edge is in the status, otherwise one of the marks above. A
        // pending edge is listed once in new_edges_; a removed one never comes back.
        std::int64_t node = idle;
    };
    struct Sweep_order {
        bool operator()(Point_2D a, Point_2D b) const { return a.compare(b) < 0; }
    };

    class Edge_comparator final : public Sweep_comparator {
    public:
        explicit Edge_comparator(const Cracking_sweep& sweep)
            : Sweep_comparator(&sweep.shape_, sweep.tolerance_, false), sweep_(sweep) {}

    private:
        // An edge is compared by its first segment, which stands for those merged into it.
        Handle vertex_of_(std::int64_t edge) const override {
            return sweep_.edges_[edge].segments[0];
        }
        const Cracking_sweep& sweep_;
    };

    class Point_locator final : public Sweep_moniker_comparator {
    public:
        explicit Point_locator(const Cracking_sweep& sweep)
            : Sweep_moniker_comparator(&sweep.shape_, sweep.tolerance_, sweep.sweep_point_),
              sweep_(sweep) {}
        int compare(const Treap&, std::int64_t node) override {
            return compare_vertex_(node, sweep_.edges_[edge_at_(node)].segments[0]);
        }

    private:
        const Cracking_sweep& sweep_;
    };

    static Index edge_at_(std::int64_t node) {
        return static_cast<Index>(Treap::get_element(node));
    }
    Point_2D end_xy_(Index edge, int end) const { return clusters_[edges_[edge].ends[end]].xy; }
    Line line_of_(Index edge) const { return {end_xy_(edge, 0), end_xy_(edge, 1)}; }
    bool is_ahead_(Point_2D point) const { return point.compare(sweep_point_) > 0; }
    // An end at the sweep point counts as passed. So an edge whose lower end is the current event
    // spans the line, and one whose upper end is the current event does not.
    bool spans_sweep_line_(Index edge) const {
        return is_ahead_(end_xy_(edge, 0)) != is_ahead_(end_xy_(edge, 1));
    }

    Index new_cluster_(Point_2D xy);
    void add_vertex_(Index cluster, Handle vertex);
    Index new_edge_(Index from, Index to);
    void remove_edge_(Index edge);
    void leave_status_(Index edge);
    void await_entry_(Index edge);

    void process_event_(Index cluster);
    void settle_();
    void enter_(Index edge, bool between_known_neighbours);
    void check_right_neighbour_(Index edge);

    void fix_intersection_(Index a, Index b);
    void fix_intersection_point_segment_(Index cluster, Index edge);
    void split_edge_(Index edge, int input);
    void move_cluster_(Index cluster, Point_2D to);
    void requeue_modified_();
    void merge_clusters_(Index kept, Index absorbed);
    void merge_edges_(Index kept, Index absorbed);

    Edit_shape& shape_;
    double tolerance_;
    Progress_counter progress_;
    std::deque<Cluster> clusters_; // references outlive additions
    std::deque<Edge> edges_;
    std::vector<Index> cluster_of_; // by vertex

    // Past events stay in the queue, so that no two clusters ever share a position.
    std::pmr::monotonic_buffer_resource queue_memory_;
    // The resource is declared before the map, so it outlives it. Being monotonic, it takes back
    // no memory from erased entries until the sweep is destroyed.
    std::pmr::map<Point_2D, Index, Sweep_order> queue_{&queue_memory_};
    bool queue_changed_ = false;
    Point_2D sweep_point_{};

    Treap status_;
    // Its constructor reads shape_ and tolerance_, so those two have to be declared, and thus
    // initialised, before it.
    std::shared_ptr<Edge_comparator> comparator_;
    std::int64_t left_node_ = -1, right_node_ = -1; // beside the edge that left last

    std::vector<Index> new_edges_;
    std::vector<Index> unchecked_; // edges that have lost their right neighbour
    std::vector<Index> modified_;  // clusters that are out of the queue
    Segment_intersector intersector_;
    bool cracked_ = false;
    bool incomplete_ = false;
};

// Builds the graph from vertices in sweep order, so that equal positions come together and fall
// into one cluster. A vertex with NaN coordinates gets no cluster, and a segment that touches one
// gets no edge. Nor do segments whose ends coincide.
Cracking_sweep::Cracking_sweep(Edit_shape& shape, double tolerance, Progress_tracker* tracker)
    : shape_(shape), tolerance_(tolerance), progress_(tracker, 256),
      cluster_of_(shape.get_vertex_index_limit(), -1),
      comparator_(std::make_shared<Edge_comparator>(*this)) {
    status_.set_comparator(comparator_);
    std::vector<Handle> vertices;
    vertices.reserve(shape.get_total_point_count());
    Edit_shape::Vertex_iterator all = shape.query_vertex_iterator();
    for (Handle vertex; (vertex = all.next()) != -1;) {
        if (!shape.get_xy(vertex).is_NAN())
            vertices.push_back(vertex);
    }
    shape.sort_vertices_simple_by_y_(vertices);

    for (const Handle vertex : vertices) {
        const Point_2D xy = shape.get_xy(vertex);
        if (clusters_.empty() || clusters_.back().xy != xy) {
            queue_.emplace_hint(queue_.end(), xy, new_cluster_(xy));
            clusters_.back().queued = true;
        }
        add_vertex_(static_cast<Index>(clusters_.size() - 1), vertex);
    }
    for (const Handle vertex : vertices) {
        const Handle next = shape.get_next_vertex(vertex);
        if (next != -1 && cluster_of_[next] != -1 && cluster_of_[next] != cluster_of_[vertex] &&
            Geometry::is_multi_path(
                shape.get_geometry_type(shape.get_geometry_from_vertex(vertex)))) {
            const Index edge = new_edge_(cluster_of_[vertex], cluster_of_[next]);
            edges_[edge].segments.add(static_cast<Index>(vertex));
        }
    }
}

Cracking_sweep::Index Cracking_sweep::new_cluster_(Point_2D xy) {
    clusters_.emplace_back().xy = xy;
    return static_cast<Index>(clusters_.size() - 1);
}

void Cracking_sweep::add_vertex_(Index cluster, Handle vertex) {
    // Splitting a segment makes vertices whose indices can lie past the limit read at the start.
    if (vertex >= std::ssize(cluster_of_))
        cluster_of_.resize(shape_.get_vertex_index_limit(), -1);
    cluster_of_[vertex] = cluster;
    clusters_[cluster].vertices.add(static_cast<Index>(vertex));
}

Cracking_sweep::Index Cracking_sweep::new_edge_(Index from, Index to) {
    const auto edge = static_cast<Index>(edges_.size());
    edges_.push_back({{from, to}, {}});
    clusters_[from].edges.add(edge);
    clusters_[to].edges.add(edge);
    return edge;
}

// The clusters go on listing it; whoever walks their lists skips it.
void Cracking_sweep::remove_edge_(Index edge) {
    leave_status_(edge);
    edges_[edge].node = removed;
}

// Does nothing for an edge outside the status. The neighbours are noted before the node goes,
// since process_event_ may put a successor between them.
void Cracking_sweep::leave_status_(Index edge) {
    const std::int64_t node = edges_[edge].node;
    if (!Treap::is_valid_node(node))
        return;
    left_node_ = Treap::get_prev(node);
    right_node_ = Treap::get_next(node);
    // The neighbours now stand side by side, a pair still to be compared. If either is missing, no
    // new pair arises.
    if (left_node_ != -1 && right_node_ != -1)
        unchecked_.push_back(edge_at_(left_node_));
    status_.delete_node(node);
    edges_[edge].node = idle;
}

// Takes an edge in whatever state: one in the status leaves it first, one already pending is not
// listed twice, and a removed one stays out.
void Cracking_sweep::await_entry_(Index edge) {
    leave_status_(edge);
    if (edges_[edge].node == idle) {
        edges_[edge].node = pending;
        new_edges_.push_back(edge);
    }
}

bool Cracking_sweep::run() {
    for (auto event = queue_.begin(); event != queue_.end();) {
        progress_.step();
        sweep_point_ = event->first;
        queue_changed_ = false;
        process_event_(event->second);
        // A repair may have erased the current entry, so the iterator cannot be advanced. The
        // search resumes after the sweep point as it was at the start of the event, and entries
        // placed before it are passed over.
        event = queue_changed_ ? queue_.upper_bound(sweep_point_) : std::next(event);
    }
    return cracked_;
}

// Chooses by how many edges end and begin here. One of each lets the new edge take the old one's
// place. With none of either, the point itself is held against the edges around it. In other cases
// settle_ finds the places by search.
void Cracking_sweep::process_event_(Index cluster) {
    int ended = 0;
    for (const Index edge : clusters_[cluster].edges) {
        if (Treap::is_valid_node(edges_[edge].node)) {
            leave_status_(edge);
            ++ended;
        } else if (edges_[edge].node == idle && spans_sweep_line_(edge)) {
            await_entry_(edge);
        }
    }

    if (ended == 1 && new_edges_.size() == 1) { // a path passes through: no search is needed
        const Index edge = new_edges_.back();
        new_edges_.clear();
        enter_(edge, true);
    } else if (ended == 0 && new_edges_.empty()) {
        Point_locator locator(*this);
        status_.search_upper_bound(locator);
        if (locator.get_best_node() != -1)
            fix_intersection_point_segment_(cluster, edge_at_(locator.get_best_node()));
    }
    settle_();
}

// Repairs can chase each other; the limit leaves such a knot to the clusterer.
void Cracking_sweep::settle_() {
    // The allowance is for one event: a shape of 40 points gets 16 * 100 = 1600 steps, one of 1000
    // points gets 16000.
    std::int64_t steps_left = 16 * std::max<std::int64_t>(shape_.get_total_point_count(), 100);
    while (!new_edges_.empty() || !unchecked_.empty()) {
        progress_.step();
        // Waiting edges go first, so that an unchecked edge is compared with whatever is to its
        // right once they are in.
        const bool enters = !new_edges_.empty();
        std::vector<Index>& list = enters ? new_edges_ : unchecked_;
        const Index edge = list.back();
        list.pop_back();
        // It may have been split or merged away while it waited.
        if (edges_[edge].node == removed)
            continue;
        // Past the limit the lists are still emptied, so that the next event starts with none.
        // Pending edges go back to idle, or await_entry_ would refuse them from then on.
        if (--steps_left < 0) {
            incomplete_ = true;
            if (enters)
                edges_[edge].node = idle;
        } else if (enters) {
            enter_(edge, false);
        } else {
            check_right_neighbour_(edge);
        }
    }
}

void Cracking_sweep::enter_(Index edge, bool between_known_neighbours) {
    edges_[edge].node = idle;
    // An edge no longer than the tolerance is kept out of the status, and the sweep counts as
    // incomplete.
    if (Point_2D::sqr_distance(end_xy_(edge, 0), end_xy_(edge, 1)) <= tolerance_ * tolerance_) {
        incomplete_ = true;
        return;
    }
    // The edge stays idle. If it lies ahead, the event at its lower end will bring it in.
    if (!spans_sweep_line_(edge))
        return;
    // The known neighbours are those noted by leave_status_. They hold only because nothing else
    // has left or entered the status since that one edge ended.
    const std::int64_t node =
        between_known_neighbours
            ? status_.add_element_at_position(left_node_, right_node_, edge, true, true)
            : status_.add_unique_element(edge);
    // The status already holds an edge that coincides with this one, and that edge takes over its
    // segments.
    if (node == -1)
        merge_edges_(edge_at_(status_.get_duplicate_element()), edge);
    else
        edges_[edge].node = node;
    // The comparator only notes a meeting during the insertion. It is resolved afterwards, because
    // that takes edges out of the tree. After a merge the edge that was kept stands in for the new
    // one.
    if (comparator_->intersection_found()) {
        comparator_->clear_intersection();
        fix_intersection_(edge_at_(comparator_->get_last_compared_node()),
                          node == -1 ? edge_at_(status_.get_duplicate_element()) : edge);
    } else if (between_known_neighbours) {
        // The only entry there can be is the left neighbour of the edge that ended. Its right
        // neighbour is now this edge, whose insertion found no meeting.
        unchecked_.clear();
    }
}

// The edge may have left the status since it was listed, or have nothing to its right; then there
// is no pair to compare.
void Cracking_sweep::check_right_neighbour_(Index edge) {
    const std::int64_t node = edges_[edge].node;
    const std::int64_t right = Treap::is_valid_node(node) ? Treap::get_next(node) : -1;
    if (right == -1)
        return;
    comparator_->compare(status_, edge, right);
    if (comparator_->intersection_found()) {
        comparator_->clear_intersection();
        fix_intersection_(edge, edge_at_(right));
    }
}

// Replaces two meeting edges by their pieces, after testing that this would alter something. It
// does if a meeting lies inside either line, at a parameter such as 0.5, or if the points computed
// on the two lines differ. Lines that only share an end, at parameters 0 or 1 and in exactly one
// position, would come out as they were.
void Cracking_sweep::fix_intersection_(Index a, Index b) {
    const Line line_a = line_of_(a), line_b = line_of_(b);
    double on_a[2], on_b[2];
    const int count = Line::intersect_line_line_(line_a, line_b, nullptr, on_a, on_b, tolerance_);
    bool changes = false;
    for (int i = 0; i < count; ++i) {
        changes |= (on_a[i] != 0 && on_a[i] != 1) || (on_b[i] != 0 && on_b[i] != 1) ||
                   line_a.get_coord_2D(on_a[i]) != line_b.get_coord_2D(on_b[i]);
    }
    if (!changes) { // rounding has hidden the meeting, and the two have no order
        incomplete_ = true;
        leave_status_(b);
        return;
    }

    cracked_ = true;
    intersector_.push_segment(line_a);
    intersector_.push_segment(line_b);
    incomplete_ |= intersector_.intersect(tolerance_, true);
    // Both are marked before either is split. Splitting can move a cluster that the two share, and
    // move_cluster_ would otherwise put the other edge back on the waiting list.
    remove_edge_(a);
    remove_edge_(b);
    split_edge_(a, 0);
    split_edge_(b, 1);
    intersector_.clear();
    requeue_modified_();
}

// Cuts the edge at the point and moves the point's cluster onto the cut. The new station and the
// cluster then hold one position, and requeue_modified_ merges them.
void Cracking_sweep::fix_intersection_point_segment_(Index cluster, Index edge) {
    const Line line = line_of_(edge);
    cracked_ = true;
    intersector_.push_segment(line);
    intersector_.intersect(tolerance_, Point(clusters_[cluster].xy), 0, 1.0, true);
    remove_edge_(edge);
    split_edge_(edge, 0);
    move_cluster_(cluster, intersector_.get_result_point().get_xy());
    intersector_.clear();
    requeue_modified_();
}

// Replaces a removed edge, and its segments in the shape, by the intersector's pieces.
void Cracking_sweep::split_edge_(Index edge, int input) {
    // The reference survives new_edge_ below, since appending to a deque moves no elements.
    const Edge& old = edges_[edge];
    const int count = intersector_.get_result_segment_count(input);
    Dynamic_array<Index, 4> stations, pieces;
    stations.add(old.ends[0]);
    for (int i = 1; i < count; ++i) {
        // The station gets its own cluster even if another is already at that position;
        // requeue_modified_ sorts that out.
        stations.add(new_cluster_(intersector_.get_result_segment(input, i).get_start_xy()));
        modified_.push_back(stations.back());
    }
    stations.add(old.ends[1]);
    for (int i = 0; i < count; ++i) {
        pieces.add(new_edge_(stations[i], stations[i + 1]));
        await_entry_(pieces.back());
    }

    for (Handle vertex : old.segments) {
        // A merged segment may run against the edge and then meets the pieces from last to first.
        // With 3 pieces, its parts go to pieces 2, 1 and 0, and its two new vertices to stations 2
        // and 1.
        const bool forward = cluster_of_[vertex] == old.ends[0];
        shape_._SplitSegment(vertex, intersector_, input, forward);
        for (int i = 0; i < count; ++i, vertex = shape_.get_next_vertex(vertex)) {
            edges_[pieces[forward ? i : count - 1 - i]].segments.add(static_cast<Index>(vertex));
            if (i > 0)
                add_vertex_(stations[forward ? i : count - i], vertex);
        }
    }
    // The cut can shift the outer ends too. Other edges at those clusters then have to be compared
    // again, which move_cluster_ arranges.
    move_cluster_(old.ends[0], intersector_.get_result_segment(input, 0).get_start_xy());
    move_cluster_(old.ends[1], intersector_.get_result_segment(input, count - 1).get_end_xy());
}

// The cluster's edges leave the status, to be compared afresh.
void Cracking_sweep::move_cluster_(Index cluster, Point_2D to) {
    Cluster& moved = clusters_[cluster];
    if (moved.xy == to)
        return;
    // A cluster that crosses the sweep point upsets the order of events: it loses its event or
    // gets a second one. The signs then differ, as in -1 * 1 = -1, whereas a cluster at the point
    // itself gives 0.
    incomplete_ |= moved.xy.compare(sweep_point_) * to.compare(sweep_point_) < 0;
    if (std::exchange(moved.queued, false)) {
        // The entry is found by the old position, so it goes before xy changes. It is entered
        // again only when the moves of the repair are done, so that a position about to be vacated
        // is not taken for a shared one.
        queue_.erase(moved.xy);
        modified_.push_back(cluster);
    }
    moved.xy = to;
    for (const Index vertex : moved.vertices)
        shape_.set_xy(vertex, to);
    moved.edges.resize(std::remove_if(moved.edges.begin(), moved.edges.end(),
                                      [&](Index edge) { return edges_[edge].node == removed; }) -
                       moved.edges.begin());
    for (const Index edge : moved.edges)
        await_entry_(edge);
}

// Runs when the clusters of a repair are in place. The first to claim a position gets the entry;
// one that finds the position taken is merged into its holder.
void Cracking_sweep::requeue_modified_() {
    queue_changed_ = true;
    for (const Index cluster : modified_) {
        const auto [place, added] = queue_.try_emplace(clusters_[cluster].xy, cluster);
        clusters_[cluster].queued = added;
        if (!added)
            merge_clusters_(place->second, cluster);
    }
    modified_.clear();
}

// Both clusters have the same position, so edges in the status keep their place there while their
// ends are renamed.
void Cracking_sweep::merge_clusters_(Index kept, Index absorbed) {
    for (const Index index : clusters_[absorbed].edges) {
        Edge& edge = edges_[index];
        if (edge.node == removed)
            continue;
        std::ranges::replace(edge.ends, absorbed, kept);
        // The edge joined the two clusters and now has no length.
        if (edge.ends[0] == edge.ends[1])
            remove_edge_(index);
        else
            clusters_[kept].edges.add(index);
    }
    for (const Index vertex : clusters_[absorbed].vertices)
        add_vertex_(kept, vertex);
    // The slot stays, emptied, because clusters are addressed by number.
    clusters_[absorbed] = {};
}

// The absorbed segments may run the other way; split_edge_ finds the direction of each from
// cluster_of_.
void Cracking_sweep::merge_edges_(Index kept, Index absorbed) {
    const List& segments = edges_[absorbed].segments;
    edges_[kept].segments.add(segments.data(), segments.size());
    remove_edge_(absorbed);
}

} // namespace

bool Plane_sweep_cracker_helper::sweep(Edit_shape& shape, double tolerance,
                                       Progress_tracker* tracker) {
    const auto run = [&] {
        Cracking_sweep pass(shape, tolerance, tracker);
        const bool cracked = pass.run();
        incomplete_ |= pass.is_incomplete();
        return cracked;
    };
    // The sweep itself runs along y, so exchanged coordinates make it one along x. A second
    // exchange puts the shape back into its own axes.
    const auto exchange_axes = [&] {
        Edit_shape::Vertex_iterator vertices = shape.query_vertex_iterator();
        for (Edit_shape::Handle vertex; (vertex = vertices.next()) != -1;)
            shape.set_xy(vertex, shape.get_y(vertex), shape.get_x(vertex));
    };
    exchange_axes();
    const bool cracked = run();
    exchange_axes();
    return cracked || run();
}

bool Plane_sweep_cracker_helper::sweep_vertical(Edit_shape& shape, double tolerance) {
    Cracking_sweep pass(shape, tolerance, nullptr);
    const bool cracked = pass.run();
    // Evaluated from the left: an incomplete pass skips the filter, and the last test runs only if
    // the filter does not answer 1.
    incomplete_ = pass.is_incomplete() || shape.filter_close_points(tolerance, true) == 1 ||
                  Cracker::needs_cracking(true, shape, tolerance, nullptr, nullptr);
    return cracked;
}

} // namespace Vorl_runtimecore::Geometry
