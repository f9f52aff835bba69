/*
 * Links vertices on one edge of the world to their partners on the other edge, then follows these
 * links to build new rings. stretches_at lists the segments that lie on an edge, and Seams pairs
 * the two lists and keeps the links as vertex indices of the input polygon. add_joined_ring walks
 * along rings and links, copies runs of vertices and shifts them by whole world widths. One array
 * of finished vertices is shared by these walks, so that a vertex goes into one ring at most.
 * Last, gather_behind_gap moves the finished rings close together.
 */
#include "core/geometry/projecting/edge_seams.h"

#include "core/geometry/projecting/vertex_editing.h"

#include <algorithm>
#include <cmath>
#include <unordered_map>
#include <unordered_set>
#include <vector>

namespace Vorl_runtimecore::Geometry {
namespace {

// A segment along an edge of the world.
struct Stretch {
    std::int64_t ring;
    // Indices count through the whole polygon, not within the ring, so that a link can lead into
    // another ring.
    std::int64_t from;
    std::int64_t to;
    double low;
    double high;
};

// Where a ring goes on that comes to an open stretch: at the same place of the other edge.
struct Way {
    std::int64_t to;
    // Worlds to add to x from there on: 1 from the east edge to the west, -1 the other way.
    double turns;
};

// From south to north. Nothing unless they run like the rim of a clockwise ring, and apart.
std::optional<std::vector<Stretch>> stretches_at(const Polygon& polygon, double edge, bool is_east,
                                                 double tolerance) {
    std::vector<Stretch> stretches;
    for (std::int64_t ring = 0; ring < polygon.get_path_count(); ++ring) {
        const std::span<const Point_2D> points = polygon.get_path_points(ring);
        const std::int64_t start = polygon.get_path_start(ring), count = std::ssize(points);
        for (std::int64_t i = 0; i < count; ++i) {
            const std::int64_t next = i + 1 == count ? 0 : i + 1;
            const auto [low, high] = std::minmax(points[i].y, points[next].y);
            // A ring that merely touches the edge with one vertex has no stretch there. A segment
            // without height has no direction to check either.
            if (std::abs(points[i].x - edge) > tolerance ||
                std::abs(points[next].x - edge) > tolerance || points[i].y == points[next].y)
                continue;
            // A clockwise ring runs south on its east side and north on its west side. open_
            // relies on this to know which ends face each other.
            if ((points[i].y > points[next].y) != is_east)
                return std::nullopt;
            stretches.push_back({ring, start + i, start + next, low, high});
        }
    }
    std::ranges::sort(stretches, {}, &Stretch::low);
    const auto overlap = [&](const Stretch& a, const Stretch& b) {
        return a.high > b.low + tolerance;
    };
    return std::ranges::adjacent_find(stretches, overlap) == stretches.end()
               ? std::optional(std::move(stretches))
               : std::nullopt;
}

class Seams {
public:
    // False if it takes a union to tell.
    bool find(const Polygon& polygon, const Envelope_2D& world, double tolerance) {
        const auto east = stretches_at(polygon, world.xmax, true, tolerance);
        const auto west = stretches_at(polygon, world.xmin, false, tolerance);
        if (!east || !west)
            return false;
        // Walks both sorted lists at once. East 0 to 10 against west 10 to 20 only moves on, as
        // they just touch; east 10 to 20 against west 15 to 25 overlap in part, which ends the
        // search.
        for (auto left = east->begin(), right = west->begin();
             left != east->end() && right != west->end();) {
            if (std::abs(left->low - right->low) <= tolerance &&
                std::abs(left->high - right->high) <= tolerance) {
                open_(*left++, *right++);
            } else if (left->high <= right->low + tolerance) {
                ++left;
            } else if (right->high <= left->low + tolerance) {
                ++right;
            } else {
                return false;
            }
        }
        return true;
    }

    bool any() const { return !ways_.empty(); }
    bool cut(std::int64_t ring) const { return rings_.contains(ring); }

    // Both ends of a way lie at the same place; a ring keeps the first.
    bool is_end(std::int64_t vertex) const { return ends_.contains(vertex); }
    const Way* way_from(std::int64_t vertex) const {
        const auto found = ways_.find(vertex);
        return found == ways_.end() ? nullptr : &found->second;
    }

private:
    void open_(const Stretch& east, const Stretch& west) {
        // The east stretch starts at its north end, where the west one ends, so the first link
        // joins the north ends and the second the south ends. A vertex between two opened
        // stretches is both start and end of a link; it and its partner lead only to each other,
        // so no ring takes them up.
        ways_[east.from] = {west.to, 1};
        ways_[west.from] = {east.to, -1};
        ends_.insert({west.to, east.to});
        rings_.insert({east.ring, west.ring});
    }

    std::unordered_map<std::int64_t, Way> ways_;
    std::unordered_set<std::int64_t> ends_;
    std::unordered_set<std::int64_t> rings_;
};

// Appends the joined ring that begins at a vertex. False if it would go round the world.
bool add_joined_ring(Polygon& out, const Polygon& cut, const Seams& seams, std::int64_t first,
                     double width, std::vector<bool>& is_done) {
    const std::int64_t ring = out.get_path_count();
    const std::int64_t start = out.get_point_count();
    std::vector<std::pair<std::int64_t, double>> shifts; // from these vertices on
    double turns = 0;
    // Each vertex has one successor and one predecessor, so the walk closes where it began.
    for (std::int64_t vertex = first; !is_done[vertex];) {
        const std::int64_t path = cut.get_path_index_from_point_index(vertex);
        const std::int64_t path_start = cut.get_path_start(path);
        const std::int64_t end = path_start + cut.get_path_size(path);
        std::int64_t last = vertex; // of those that follow each other in `cut`
        is_done[vertex] = true;
        while (!seams.way_from(last) && last + 1 < end && !is_done[last + 1])
            is_done[++last] = true;
        // Skips a vertex reached over a link, as its partner is already in the ring. That may
        // leave nothing to copy.
        const std::int64_t from = vertex + seams.is_end(vertex);
        if (from <= last) {
            // With a world from -180 to 180, a ring that crosses at the east edge goes on at -180
            // with a shift of 360, so that -170 becomes 190. The link back takes the shift away
            // again.
            shifts.push_back({out.get_point_count(), turns * width});
            out.insert_points(out.get_path_count() > ring ? ring : -1, -1, cut, path,
                              from - path_start, last - from + 1, true);
        }
        const Way* const way = seams.way_from(last);
        turns += way ? way->turns : 0;
        vertex = way ? way->to : last + 1 < end ? last + 1 : path_start;
    }
    edit_positions(out, [&](std::span<Point_2D> points) {
        for (std::size_t i = 0; i < shifts.size(); ++i) {
            const std::int64_t end =
                i + 1 < shifts.size() ? shifts[i + 1].first : std::ssize(points);
            for (std::int64_t at = shifts[i].first; at < end; ++at)
                points[at].x += shifts[i].second;
        }
    });
    // Fewer than three vertices enclose no area.
    if (out.get_path_count() > ring && out.get_point_count() - start < 3)
        out.remove_path(ring);
    return turns == 0;
}

// Moves each ring by whole worlds to behind the widest gap between them all. False without a gap,
// when nothing is moved.
bool gather_behind_gap(Polygon& polygon, const Envelope_2D& world) {
    const double width = world.get_width();
    std::vector<Envelope_1D> ranges;
    const auto range_of = [&](std::int64_t ring) {
        Envelope_2D box;
        polygon.query_path_envelope(ring, box);
        // Brings the west end of the ring into the world; its east end may reach beyond.
        const double turn = std::floor((box.xmin - world.xmin) / width) * width;
        return Envelope_1D{box.xmin - turn, box.xmax - turn};
    };
    for (std::int64_t ring = 0; ring < polygon.get_path_count(); ++ring)
        ranges.push_back(range_of(ring));
    std::ranges::sort(ranges, {}, &Envelope_1D::vmin);
    // The world is a circle, so the gap before the first range begins where the furthest one ends,
    // a world earlier.
    double reached = std::ranges::max(ranges, {}, &Envelope_1D::vmax).vmax - width;
    double widest = 0, begin = 0, end = 0;
    for (const Envelope_1D& range : ranges) {
        if (range.vmin - reached > widest) {
            // Ranges -170 to -100 and 150 to 190 leave a gap of 250 before 150, so begin is 150
            // and end is -100 + 360 = 260.
            widest = range.vmin - reached;
            begin = range.vmin;
            end = reached + width;
        }
        reached = std::max(reached, range.vmax);
    }
    if (!(widest > 0))
        return false;
    for (std::int64_t ring = 0; ring < polygon.get_path_count(); ++ring) {
        Envelope_2D box;
        polygon.query_path_envelope(ring, box);
        const double middle = box.get_center().x;
        // The span from begin to end is narrower than the world, so the copy of a ring nearest to
        // its middle is the one that fits inside.
        const double turn = std::round(((begin + end) / 2 - middle) / width) * width;
        if (turn != 0)
            polygon.get_impl_()->apply_transformation({.xd = turn}, ring);
    }
    return true;
}

} // namespace

std::optional<std::shared_ptr<Polygon>>
join_along_edges(const Polygon& polygon, const Envelope_2D& world, double tolerance) {
    Seams seams;
    if (!seams.find(polygon, world, tolerance))
        return std::nullopt;
    if (!seams.any())
        return nullptr;
    const auto joined = std::make_shared<Polygon>(polygon.get_description());
    std::vector<bool> is_done(polygon.get_point_count());
    for (std::int64_t ring = 0; ring < polygon.get_path_count(); ++ring) {
        if (!seams.cut(ring)) {
            joined->add_path(polygon, ring, true);
            continue;
        }
        const std::int64_t start = polygon.get_path_start(ring);
        // One ring may fall into several joined ones, or be used up by an earlier ring, so each
        // vertex still left over starts a new walk.
        for (std::int64_t vertex = start; vertex < start + polygon.get_path_size(ring); ++vertex)
            if (!is_done[vertex] && !seams.is_end(vertex) &&
                !add_joined_ring(*joined, polygon, seams, vertex, world.get_width(), is_done))
                return nullptr;
    }
    if (!gather_behind_gap(*joined, world))
        return std::nullopt;
    return joined;
}

} // namespace Vorl_runtimecore::Geometry
