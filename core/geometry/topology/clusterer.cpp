#include "core/geometry/topology/clusterer.h"

#include "core/geometry/model/dynamic_array.h"
#include "core/geometry/model/point.h"

#include <bit>

namespace Vorl_runtimecore::Geometry {
namespace {

Point_2D weighted_mean(Point_2D a, double weight_a, Point_2D b, double weight_b) {
    const auto mean = [&](double u, double v) {
        return u == v ? u : (u * weight_a + v * weight_b) / (weight_a + weight_b);
    };
    return {mean(a.x, b.x), mean(a.y, b.y)};
}

// The vertices of a shape, in its order, in a hashed grid; and the clusters they are merged into.
class Cluster_grid {
public:
    using Index = std::int32_t;

    Cluster_grid(Edit_shape& shape, double tolerance)
        : shape_(shape), sqr_tolerance_(tolerance * tolerance), reach_(tolerance * 1.001),
          cells_per_unit_(std::min(1 / (cell_size_ * tolerance), 1e100)) {
        const std::int64_t count = shape.get_total_point_count();
        const int bits = std::bit_width(static_cast<std::uint64_t>(2 * count + 1));
        shift_ = 64 - bits;
        buckets_.resize(std::int64_t{1} << bits, -1);
        entries_.reserve(count);
        Edit_shape::Vertex_iterator vertices = shape.query_vertex_iterator();
        for (Edit_shape::Handle vertex; (vertex = vertices.next()) != -1;) {
            if (!shape.get_xy(vertex).is_NAN())
                entries_.add({shape.get_xy(vertex), static_cast<Index>(vertex), -1, -1, false});
        }
        for (Index i = size(); i-- > 0;) { // so that the buckets are in order
            if (i >= lookahead_)
                __builtin_prefetch(&bucket_of_(i - lookahead_));
            enter(i);
        }
    }

    Index size() const { return static_cast<Index>(entries_.size()); }
    bool is_absorbed(Index i) const { return entries_[i].head != -1; }
    Point_2D position(Index i) const { return entries_[i].xy; }

    // False if certainly no later entry is near, which is the rule. Reads nothing of the table.
    bool may_have_later_neighbour(Index i) const {
        const Point_2D point = position(i);
        return entries_[i].next != -1 || cell_(point.x - reach_) != cell_(point.x + reach_) ||
               cell_(point.y - reach_) != cell_(point.y + reach_);
    }

    void prefetch_ahead_of(Index i) {
        if (i < size() - lookahead_ && may_have_later_neighbour(i + lookahead_)) {
            __builtin_prefetch(&bucket_of_(i + lookahead_));
            __builtin_prefetch(&entries_[std::max(entries_[i + lookahead_].next, 0)]);
        }
    }

    void enter(Index i) {
        Index& first = bucket_of_(i);
        entries_[i].next = std::exchange(first, i);
        entries_[i].listed = true;
    }

    // To be called before the entry moves.
    void leave(Index i) {
        if (!std::exchange(entries_[i].listed, false))
            return;
        Index* link = &bucket_of_(i);
        while (*link != i)
            link = &entries_[*link].next;
        *link = entries_[i].next;
    }

    // Offers the entries within the tolerance of a point to `take`, which returns true to have one
    // taken out of the grid.
    template <class Take>
    void search(Point_2D point, Take take) {
        const double x0 = cell_(point.x - reach_), x1 = cell_(point.x + reach_);
        const double y0 = cell_(point.y - reach_), y1 = cell_(point.y + reach_);
        const auto probe = [&](double x, double y) {
            for (Index* link = &bucket_(x, y); *link != -1;) {
                Entry& entry = entries_[*link];
                if (Point_2D::sqr_distance(entry.xy, point) <= sqr_tolerance_ && take(*link)) {
                    entry.listed = false;
                    *link = entry.next;
                } else {
                    link = &entry.next;
                }
            }
        };
        probe(x0, y0);
        if (y1 != y0)
            probe(x0, y1);
        if (x1 != x0)
            probe(x1, y0);
        if (x1 != x0 && y1 != y0)
            probe(x1, y1);
    }

    // The head must be out of the grid. True when the two differed.
    bool merge(Index head, Index member) {
        Entry &kept = entries_[head], &absorbed = entries_[member];
        const double weight = shape_.get_weight(kept.vertex);
        const double added = shape_.get_weight(absorbed.vertex);
        const bool differed = kept.xy != absorbed.xy;
        kept.xy = weighted_mean(kept.xy, weight, absorbed.xy, added);
        shape_.set_weight(kept.vertex, weight + added);
        absorbed.head = head;
        moved_ |= differed;
        return differed;
    }

    bool apply_cluster_positions() {
        for (Index i = 0; moved_ && i < size(); ++i) {
            Index head = i;
            while (is_absorbed(head))
                head = entries_[head].head;
            shape_.set_xy(entries_[i].vertex, position(head));
        }
        return moved_;
    }

private:
    struct Entry {
        Point_2D xy;
        Index vertex;
        Index next; // in the bucket
        Index head; // that absorbed it
        bool listed;
    };

    // In tolerances: wide enough that most searches stay within one cell.
    static constexpr double cell_size_ = 32;
    static constexpr Index lookahead_ = 24;

    // Adding 1.5 * 2^52 rounds to a whole number. Cells are named by that double, so that no
    // coordinate is too large.
    double cell_(double coordinate) const { return coordinate * cells_per_unit_ + 0x1.8p52; }

    Index& bucket_(double x, double y) {
        std::uint64_t hash = std::bit_cast<std::uint64_t>(x) * 0x9E3779B97F4A7C15;
        hash = (hash ^ (hash >> 32)) + std::bit_cast<std::uint64_t>(y);
        return buckets_[(hash ^ (hash >> 29)) * 0xBF58476D1CE4E5B9 >> shift_];
    }
    Index& bucket_of_(Index i) { return bucket_(cell_(position(i).x), cell_(position(i).y)); }

    Edit_shape& shape_;
    double sqr_tolerance_;
    double reach_;
    double cells_per_unit_;
    int shift_;
    Dynamic_array<Entry, 64> entries_;
    Dynamic_array<Index, 256> buckets_;
    bool moved_ = false;
};

} // namespace

bool Clusterer::execute_non_reciprocal(Edit_shape& shape, double tolerance) {
    using Index = Cluster_grid::Index;
    Cluster_grid grid(shape, tolerance);
    Dynamic_array<Index, 16> candidates;
    for (Index head = 0; head < grid.size(); ++head) {
        grid.prefetch_ahead_of(head);
        if (grid.is_absorbed(head) || !grid.may_have_later_neighbour(head))
            continue;
        for (bool moved = true; moved;) {
            candidates.clear();
            grid.search(grid.position(head), [&](Index found) {
                if (found > head) // the others have had their turn
                    candidates.add(found);
                return true;
            });
            moved = false;
            for (const Index candidate : candidates)
                moved |= grid.merge(head, candidate);
        }
    }
    return grid.apply_cluster_positions();
}

// Follows chains of nearest neighbours: Murtagh, "A survey of recent advances in hierarchical
// clustering algorithms", 1983.
bool Clusterer::execute_reciprocal(Edit_shape& shape, double tolerance) {
    using Index = Cluster_grid::Index;
    Cluster_grid grid(shape, tolerance);
    for (Index start = 0; start < grid.size(); ++start) {
        // Each link is shorter than the one before, so no chain runs in a circle.
        Index prev = -1, top = start;
        double last_link = positive_infinity;
        while (!grid.is_absorbed(start)) {
            Index nearest = prev;
            grid.search(grid.position(top), [&](Index found) {
                const double link =
                    Point_2D::sqr_distance(grid.position(top), grid.position(found));
                if (found != top && link < last_link) {
                    last_link = link;
                    nearest = found;
                }
                return false;
            });
            if (nearest == -1)
                break;
            if (nearest != prev) {
                prev = std::exchange(top, nearest);
                continue;
            }
            // The later vertex is the head, so that the merged one is looked at again.
            const Index head = std::max(top, prev), member = std::min(top, prev);
            grid.leave(head);
            grid.leave(member);
            grid.merge(head, member);
            grid.enter(head);
            prev = -1;
            top = start;
            last_link = positive_infinity;
        }
    }
    return grid.apply_cluster_positions();
}

bool Clusterer::merge_vertices_2D(Point_2D a, Point_2D b, double weight_a, int rank_a,
                                  double weight_b, int rank_b, Point_2D& merged, double& weight,
                                  int& rank) {
    rank = std::max(rank_a, rank_b);
    if (rank_a == rank_b) {
        merged = weighted_mean(a, weight_a, b, weight_b);
        weight = weight_a + weight_b;
    } else {
        merged = rank_a > rank_b ? a : b;
        weight = rank_a > rank_b ? weight_a : weight_b;
    }
    return a != b;
}

bool Clusterer::merge_vertices(const Point& a, const Point& b, double weight_a, int rank_a,
                               double weight_b, int rank_b, Point& merged, double& weight,
                               int& rank) {
    const bool equal = a.equals(b);
    Point_2D position;
    merge_vertices_2D(a.get_xy(), b.get_xy(), weight_a, rank_a, weight_b, rank_b, position, weight,
                      rank);
    merged = rank_b > rank_a ? b : a;
    merged.set_xy(position);
    return equal;
}

} // namespace Vorl_runtimecore::Geometry
