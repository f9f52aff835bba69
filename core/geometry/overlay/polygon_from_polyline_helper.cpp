/*
 * Turns paths that were cut at the border of a frame back into closed rings. Constructing the
 * linker does the preparation: it records where paths meet the frame, sorts these ends by
 * clockwise distance and pairs them, so that paths form chains through their next and previous
 * indexes. Building then walks the chains, copying points and filling the stretch of frame between
 * one path's exit and the next one's entry. The pending flags record which paths are used up, so a
 * linker can build only once. If asked, rings of negative total area are finally placed as holes
 * in the frame.
 */
#include "core/geometry/overlay/polygon_from_polyline_helper.h"

#include "core/geometry/operators/operator_densify.h"

namespace Vorl_runtimecore::Geometry {
namespace {

// Links the paths of a source into rings. Distances are measured clockwise along the frame.
class Frame_linker {
public:
    Frame_linker(const Multi_path& source, const Envelope_2D& frame, int orientation)
        : source_(source), frame_(frame), follows_paths_(orientation < 0),
          paths_(source.get_path_count()) {
        // Sorting must come before wraps_ is chosen, because that looks at the first end, and
        // pairing needs both.
        read_paths_();
        std::ranges::stable_sort(ends_, {}, [](const Boundary_struct& end) {
            return std::pair(end.distance, end.angle);
        });
        // Followed clockwise, the frame leads from where a path ends to where one starts. If the
        // lowest distance is a start, the stretch that reaches it comes from the highest distance
        // and runs through 0, as for a path from (0, 1) to (0, 9).
        wraps_ = orientation > 0 || (follows_paths_ && !ends_.empty() && ends_[0].is_start);
        pair_ends_();
    }

    std::shared_ptr<Polygon> build(double densify_distance);

private:
    static constexpr double off_frame = -1;

    // A path's end on the frame.
    struct Boundary_struct {
        double distance;
        double angle; // orders the ends of one place as if they lay a little way into their paths
        std::int64_t path;
        bool is_start;
    };

    struct Path_struct {
        double start_distance = off_frame, end_distance = off_frame;
        // The chain in the direction of travel. Turning a path swaps the two, and -1 is a loose
        // end.
        std::int64_t next = -1, previous = -1;
        bool pending = true, forward = true;

        // Also true if both ends are off the frame, since both distances are then off_frame.
        bool is_ring() const { return start_distance == end_distance; }
        double entry_distance() const { return forward ? start_distance : end_distance; }
        double exit_distance() const { return forward ? end_distance : start_distance; }
    };

    void read_paths_();
    void add_end_(std::int64_t path, bool is_start);
    std::int64_t find_continuation_(std::int64_t path) const;
    void pair_ends_();
    void link_(const Boundary_struct& a, const Boundary_struct& b);
    bool goes_clockwise_(double from, double to);
    void add_ring_(std::int64_t first, Polygon& result, double densify_distance);

    const Multi_path& source_;
    Envelope_2D frame_;
    bool follows_paths_;
    bool wraps_; // the stretch from the last end around to the first is part of a ring
    std::vector<Path_struct> paths_;
    std::vector<Boundary_struct> ends_;
};

void Frame_linker::read_paths_() {
    const auto distance_of = [&](Point_2D point) {
        return frame_.is_point_on_boundary(point, 0) && !point.is_NAN()
                   ? frame_.boundary_distance(point)
                   : off_frame;
    };
    for (std::int64_t i = 0; i < std::ssize(paths_); ++i) {
        const std::span points = source_.get_path_points(i);
        Path_struct& path = paths_[i];
        // An empty path has equal distances and would pass for a ring, so it counts as used from
        // the start.
        path.pending = !points.empty();
        if (points.empty())
            continue;
        path.start_distance = distance_of(points.front());
        path.end_distance = distance_of(points.back());
        if (path.is_ring())
            continue;
        if (path.start_distance != off_frame)
            add_end_(i, true);
        if (path.end_distance != off_frame) {
            add_end_(i, false);
        } else {
            // An end inside is linked at once. A start inside needs no entry of its own, because
            // the path that ends there sets its previous index.
            path.next = find_continuation_(i);
            paths_[path.next].previous = i;
        }
    }
}

void Frame_linker::add_end_(std::int64_t path, bool is_start) {
    Segment_buffer buffer;
    source_.get_segment(is_start ? source_.get_path_start(path) : source_.get_path_end(path) - 2,
                        buffer, true);
    const Segment& segment = *buffer.get();
    // At (0, 5) on the left side of a 10 by 10 frame, a path towards (5, 3) has an angle of about
    // 68 degrees to the backward direction and one towards (5, 7) about 112. The first therefore
    // sorts lower, and ends in one place pair without their paths crossing.
    const Point_2D inwards = is_start ? segment.get_tangent_(0) : -segment.get_tangent_(1);
    const int side = frame_.envelope_side(segment.get_xy_(!is_start));
    const Point_2D backwards = frame_.query_corner(side) - frame_.query_corner(side + 1);
    ends_.push_back({is_start ? paths_[path].start_distance : paths_[path].end_distance,
                     std::abs(Point_2D::calculate_angle(backwards, inwards)), path, is_start});
}

// The piece that starts where this one ends. With several rings only the place tells which that is,
// and where they touch, the nearest piece before this one.
std::int64_t Frame_linker::find_continuation_(std::int64_t path) const {
    const Point_2D end = source_.get_path_points(path).back();
    std::int64_t best = -1;
    double least = frame_.get_width() * 10 * double_epsilon;
    const std::int64_t count = std::ssize(paths_);
    // Goes back from this path and wraps around, so later paths are tried last. An exact match
    // makes the limit 0 and stops the search.
    for (std::int64_t step = 1; step < count && least > 0; ++step) {
        const std::int64_t i = (path - step + count) % count;
        const std::span points = source_.get_path_points(i);
        const bool is_whole_ring = !points.empty() && points.front() == points.back();
        if (points.empty() || is_whole_ring || paths_[i].start_distance != off_frame ||
            paths_[i].previous != -1)
            continue;
        if (const double distance = Point_2D::distance(points.front(), end); distance < least) {
            least = distance;
            best = i;
        }
    }

    // Rounding can have moved them apart. Cutting a ring leaves the piece with its start before the
    // piece with its end.
    for (std::int64_t i = path - 1; best == -1 && i >= 0; --i) {
        if (paths_[i].start_distance == off_frame && paths_[i].end_distance != off_frame &&
            paths_[i].previous == -1)
            best = i;
    }
    if (best == -1)
        throw_internal_error_exception();
    return best;
}

void Frame_linker::pair_ends_() {
    std::span rest(ends_);
    if (wraps_ && rest.size() >= 2) {
        link_(rest.front(), rest.back());
        rest = rest.subspan(1, rest.size() - 2);
    }
    // Pairs from the highest distance down, so an odd count leaves the lowest one loose: of 1, 6
    // and 9, the last two pair.
    for (std::size_t n = rest.size(); n >= 2; n -= 2)
        link_(rest[n - 1], rest[n - 2]);
}

// Turns the chain of `b` around where it runs against that of `a`.
void Frame_linker::link_(const Boundary_struct& a, const Boundary_struct& b) {
    // An end is an entry if its path starts there and runs forward, or ends there and runs
    // backward. A link needs one entry and one exit, so two of a kind mean that one chain has to
    // turn.
    const bool enters_a = a.is_start == paths_[a.path].forward;
    if (a.path != b.path && enters_a == (b.is_start == paths_[b.path].forward)) {
        std::int64_t i = b.path;
        for (std::size_t steps = 0; i != -1 && steps < paths_.size(); ++steps) {
            Path_struct& path = paths_[i];
            // Read before the swap below. From an entry the rest of the chain lies ahead, from an
            // exit behind.
            i = enters_a ? path.next : path.previous;
            path.forward = !path.forward;
            std::swap(path.next, path.previous);
        }
    }
    const std::int64_t from = enters_a ? b.path : a.path, to = enters_a ? a.path : b.path;
    paths_[from].next = to;
    paths_[to].previous = from;
}

bool Frame_linker::goes_clockwise_(double from, double to) {
    if (follows_paths_)
        return true;
    // The direct way between two distances does not pass 0 and is clockwise if the distance grows.
    // The stretch between the last and first ends goes the other way. Clearing wraps_ makes a
    // second stretch between the same distances take the direct way.
    if (wraps_ && std::min(from, to) == ends_.front().distance &&
        std::max(from, to) == ends_.back().distance) {
        wraps_ = false;
        return from > to;
    }
    return to > from;
}

void Frame_linker::add_ring_(std::int64_t first, Polygon& result, double densify_distance) {
    result.add_path(source_, first, paths_[first].forward);
    paths_[first].pending = false;
    const std::int64_t ring = result.get_path_count() - 1;
    for (std::int64_t current = first, next; (next = paths_[current].next) != -1; current = next) {
        Path_struct& path = paths_[next];
        const std::span points = source_.get_path_points(next);
        const std::int64_t last = result.get_path_size(ring) - 1;
        const double exit = paths_[current].exit_distance();
        if (exit != off_frame) {
            Polygon_from_polyline_helper::add_boundary_points_(
                result.get_points().back(), path.forward ? points.front() : points.back(), result,
                frame_, goes_clockwise_(exit, path.entry_distance()), densify_distance);
        }
        const std::int64_t size = result.get_path_size(ring);
        // A path already used means that the chain has come back to its beginning: the stretch
        // along the frame is in, and no more points are copied.
        const bool goes_on = std::exchange(path.pending, false);
        if (goes_on) {
            const bool shared = exit == off_frame; // both paths have the point where they meet
            // The shared point comes first in a path that runs forward, but last in the source
            // order of a reversed one, so only the former skips an index.
            result.insert_points(ring, size, source_, next, shared && path.forward,
                                 std::ssize(points) - shared, path.forward);
        }
        // Attributes of the new frame vertices are interpolated between their neighbours, so this
        // has to wait until the next path is inserted. Where the ring closes, the far neighbour is
        // vertex 0.
        if (size > last + 1)
            result.interpolate_attributes(ring, last, goes_on ? size : 0);
        if (!goes_on)
            return;
    }
}

std::shared_ptr<Polygon> Frame_linker::build(double densify_distance) {
    const auto result = std::make_shared<Polygon>(source_.get_description());
    for (std::int64_t i = 0; i < std::ssize(paths_); ++i) {
        if (!paths_[i].pending)
            continue;
        if (paths_[i].is_ring()) {
            const std::span points = source_.get_path_points(i);
            result->add_path(source_, i, true);
            if (points.size() > 1 && points.front() == points.back()) {
                const std::int64_t repeated = result->get_point_count() - 1;
                // The closing segment is saved before its end point goes. A curve is then put back
                // on the same start vertex, from which the ring now closes.
                Segment_buffer closing;
                result->get_segment(repeated - 1, closing);
                result->remove_point(repeated);
                if (closing.get()->is_curve())
                    result->get_impl_()->replace_segment(repeated - 1, *closing.get());
            }
        } else if (paths_[i].entry_distance() != off_frame) {
            add_ring_(i, *result, densify_distance);
        }
    }
    return result;
}

} // namespace

std::shared_ptr<Polygon> Polygon_from_polyline_helper::create_polygon_from_polyline(
    const std::shared_ptr<Multi_path>& source, const Envelope_2D& frame, bool frame_if_negative,
    double /*tolerance*/, double densify_distance, int orientation) {
    const std::shared_ptr rings = Frame_linker(*source, frame, orientation).build(densify_distance);
    if (!frame_if_negative || !(rings->calculate_area_2D() < 0))
        return rings;

    auto framed = std::make_shared<Polygon>();
    framed->add_envelope(frame, false);
    if (densify_distance > 0) {
        framed = std::static_pointer_cast<Polygon>(
            Operator_densify_by_length::local()->execute(framed, densify_distance, nullptr));
    }
    framed->add(*rings, false);
    return framed;
}

void Polygon_from_polyline_helper::add_boundary_points_(Point_2D from, Point_2D to, Polygon& result,
                                                        const Envelope_2D& frame, bool clockwise,
                                                        double densify_distance) {
    const double start = frame.boundary_distance(from), end = frame.boundary_distance(to);
    // Equal distances leave nothing to add, and NaN fails both comparisons.
    if (!(start < end || start > end))
        return;
    const auto densify = [&](Point_2D a, Point_2D b) {
        // A stretch of 8 with a spacing of 5 gets one vertex, in its middle. The count stays a
        // double, so that even a huge one can be compared with the limit.
        const double count =
            densify_distance > 0 ? std::trunc((b - a).norm(0) / densify_distance) : 0;
        if (count > Operator_densify::max_vertex_count)
            throw_invalid_argument_exception();
        for (int k = 1; k <= count; ++k)
            result.line_to(a + (b - a) * k / (count + 1));
    };

    // A corner ends the side before it.
    int side = frame.envelope_side(from), last_side = frame.envelope_side(to);
    // On the way clockwise from (10, 5) to (0, 0) in a 10 by 10 frame, this turns side 0 into side
    // 3, and the walk stops after adding (10, 0).
    if (to == frame.query_corner(last_side))
        last_side = (last_side + 3) % 4;
    // Two points on one side are joined directly only if that runs the wanted way. Otherwise the
    // walk passes all four corners, so the loop tests its condition last. Distance 0 also ends the
    // last side: (4, 0) to (0, 0) is clockwise although the distance falls.
    if (side != last_side || clockwise != (end > start || end == 0)) {
        do {
            const Point_2D corner = frame.query_corner(side + clockwise);
            side = (side + (clockwise ? 1 : 3)) % 4;
            if (corner == from || corner == to)
                continue;
            densify(std::exchange(from, corner), corner);
            result.line_to(corner);
        } while (side != last_side);
    }
    densify(from, to);
}

} // namespace Vorl_runtimecore::Geometry
