// Lengths, areas, bounds, interpolation by distance, and comparison.

#include "core/geometry/curves/curve_segment_helper.h"
#include "core/geometry/curves/kahan_summator.h"
#include "core/geometry/model/multi_path_impl.h"
#include "core/geometry/model/point.h"
#include "core/geometry/model/segment_buffer.h"

#ifdef __SSE2__
#include <emmintrin.h>
#endif

namespace Vorl_runtimecore::Geometry {
namespace {

using Two_doubles = double __attribute__((vector_size(16)));

// SSE2 takes both roots in one instruction; elsewhere each lane is computed alone.
Two_doubles square_roots(Two_doubles values) {
#ifdef __SSE2__
    return _mm_sqrt_pd(values);
#else
    return Two_doubles{std::sqrt(values[0]), std::sqrt(values[1])};
#endif
}

// The sum of `term(x1, y1, x2, y2)` over the lines of a path, two at a time. The term of a line of
// no length must be 0.
//
// The rounding error of every addition is kept on the side (Ogita, Rump and Oishi, "Accurate sum
// and dot product", 2005, Sum2). Unlike in Kahan's method the next addition does not wait for it,
// which makes the loop as fast as a plain sum.
template <class Term>
double sum_over_lines(std::span<const Point_2D> points, bool closed, Term term) {
    if (points.size() < 2)
        return 0;
    Two_doubles sum{}, error{};
    const auto add = [&](const Point_2D& a, const Point_2D& b, const Point_2D& c) {
        const Two_doubles value = term(Two_doubles{a.x, b.x}, Two_doubles{a.y, b.y},
                                       Two_doubles{b.x, c.x}, Two_doubles{b.y, c.y});
        const Two_doubles total = sum + value;
        // `taken` is the part of `value` that really reached `total`; what both operands lost goes
        // into `error`. The order of these operations matters: if the compiler may reassociate
        // floating-point math, the correction can fold to 0.
        const Two_doubles taken = total - sum;
        error += (sum - (total - taken)) + (value - taken);
        sum = total;
    };
    const Point_2D* point = points.data();
    const Point_2D* last = &points.back();

    // Long paths come from main memory, where the processor's own prefetching stops at every page.
    constexpr int look_ahead = 128;
    // Each pass adds four lines and prefetches once, since four points of two doubles fill 64
    // bytes, a common cache line size. The bound keeps the prefetched address inside the array,
    // and the next loop takes the lines that remain.
    for (; last - point > look_ahead; point += 4) {
        __builtin_prefetch(point + look_ahead);
        add(point[0], point[1], point[2]);
        add(point[2], point[3], point[4]);
    }
    for (; last - point >= 2; point += 2)
        add(point[0], point[1], point[2]);
    // At most one line is left, plus the closing one. Four points stop the loop at point 2, and
    // this adds 2-3 and 3-0. Five stop it at the last point, and this adds a line of no length and
    // 4-0. On an open path the closing line has no length either, hence the demand on `term`.
    add(*point, *last, closed ? points.front() : *last);
    return (sum[0] + sum[1]) + (error[0] + error[1]);
}

} // namespace

// The kind of a segment is stored with its first vertex, so `from` alone decides. Callers pass one
// buffer through a whole loop, and each curve overwrites the one before.
double Multi_path_impl::segment_length_(std::int64_t from, std::int64_t to,
                                        Segment_buffer& buffer) const {
    return is_curve_(from) ? build_segment_(from, to, buffer, true).calculate_length_2D()
                           : Point_2D::distance(get_xy(from), get_xy(to));
}

// Only a path with curves is measured segment by segment. Both ways include the closing segment of
// a closed path: the first through its `closed` argument, the second through the segment count and
// next_vertex_.
double Multi_path_impl::path_length_(std::int64_t path) const {
    if (curve_count_ == 0 || !has_non_linear_segments(path))
        return sum_over_lines(
            get_path_points(path), is_closed_path(path), [](auto x1, auto y1, auto x2, auto y2) {
                return square_roots((x2 - x1) * (x2 - x1) + (y2 - y1) * (y2 - y1));
            });
    Kahan_summator length;
    Segment_buffer buffer;
    const std::int64_t end = start_(path) + get_segment_count(path);
    for (std::int64_t vertex = start_(path); vertex < end; ++vertex)
        length.add(segment_length_(vertex, next_vertex_(path, vertex), buffer));
    return length.sum;
}

double Multi_path_impl::calculate_length_2D() const {
    if (!has_dirty_flag_protected_(length_stale))
        return cached_length_2D_;
    // The sum is made without the lock, so two threads may do the same work at once. The first to
    // get the lock stores its result, and each returns its own.
    Kahan_summator length;
    for (std::int64_t path = 0; path < get_path_count(); ++path)
        length.add(path_length_(path));

    const std::scoped_lock lock(cache_mutex_);
    if (has_dirty_flag_protected_(length_stale)) {
        // The value is stored before the flag is cleared, because the test at the top reads the
        // flag without the lock and then uses the cached value.
        cached_length_2D_ = length.sum;
        set_dirty_flag_protected_(length_stale, false);
    }
    return length.sum;
}

double Multi_path_impl::calculate_path_length_2D(std::int64_t path) const {
    check_vertex_(get_path_start(path));
    return path_length_(path);
}

// Goes from one vertex to another, around its path or on into the next ones, and calls
// `visit(vertex, distance)` for every vertex reached. Nothing lies between two paths.
template <class Visitor>
void Multi_path_impl::walk_(std::int64_t from, std::int64_t to, bool wrap, Visitor visit) const {
    Segment_buffer buffer;
    double distance = 0;
    std::int64_t path = -1;
    // The loop ends only on meeting `to`, so callers must make sure that it can be reached: in the
    // same path when wrapping, otherwise not before `from`. The start itself is not visited, and
    // equal ends visit nothing.
    for (std::int64_t vertex = from; vertex != to;) {
        path = get_path_index_from_point_index(vertex, path);
        const std::int64_t next = next_vertex_(path, vertex);
        // After the last vertex of an open path `next` does not lie further on, so nothing is
        // added. A closed path adds its closing segment there, even when the walk then moves on to
        // the next path.
        if (next > vertex || is_closed_path(path))
            distance += segment_length_(vertex, next, buffer);
        vertex = wrap ? next : vertex + 1;
        visit(vertex, distance);
    }
}

// Offsets become indexes into the whole geometry first, and the checks are made on those. Equal
// ends give 0, because the visitor is then not called.
double Multi_path_impl::calculate_sub_length_2D(std::int64_t from_path, std::int64_t from,
                                                std::int64_t to_path, std::int64_t to) const {
    from += get_path_start(from_path);
    to += get_path_start(to_path);
    if (to < from || from < 0 || to >= point_count_)
        throw_invalid_call_exception();
    double length = 0;
    walk_(from, to, false, [&](std::int64_t, double distance) { length = distance; });
    return length;
}

double Multi_path_impl::calculate_sub_length_2D(std::int64_t path, std::int64_t from,
                                                std::int64_t to) const {
    if (std::min(from, to) < 0 || std::max(from, to) >= get_path_size(path))
        throw_invalid_call_exception();
    // Going backwards is possible only round a closed path. On a square with sides of 1, going
    // from 3 to 1 passes vertex 0 and gives 2. Equal indexes give 0, not the perimeter.
    if (to < from && !is_closed_path(path))
        throw_invalid_argument_exception("cannot iterate across an open path");
    double length = 0;
    walk_(start_(path) + from, start_(path) + to, true,
          [&](std::int64_t, double distance) { length = distance; });
    return length;
}

// Trapezoids down to the level of the first vertex, which keeps the terms small far from the
// origin.
double Multi_path_impl::path_area_(std::int64_t path) const {
    const std::span<const Point_2D> points = get_path_points(path);
    if (points.empty())
        return 0;
    // The x steps round a ring add up to 0, so subtracting one level from every y leaves the area
    // unchanged. For (0,10), (0,11), (1,11), (1,10) the level is 10, the terms are 0, 2, 0 and 0,
    // and half their sum is 1. Clockwise rings are thus positive and counterclockwise ones
    // negative.
    const double level = points.front().y;
    if (curve_count_ == 0 || !has_non_linear_segments(path))
        return 0.5 * sum_over_lines(points, true, [level](auto x1, auto y1, auto x2, auto y2) {
                   return (x2 - x1) * ((y1 - level) + (y2 - level));
               });
    Kahan_summator area;
    Segment_buffer buffer;
    for (std::int64_t vertex = start_(path); vertex < start_(path + 1); ++vertex) {
        const Segment& segment = build_segment_(vertex, next_vertex_(path, vertex), buffer, true);
        const Point_2D start = segment.get_start_xy();
        area.add(segment.calculate_area_2D_helper_());
        // Adds the rectangle between the height of the segment's start and the common level, so
        // that all segments are measured down to the same line.
        area.add((start.y - level) * (segment.get_end_xy().x - start.x));
    }
    return area.sum;
}

void Multi_path_impl::update_ring_areas_2D() const {
    if (!has_dirty_flag_protected_(ring_areas_stale))
        return;
    const std::int64_t count = get_path_count();
    // The area of a single ring is the total, so the vector stays empty and calculate_ring_area_2D
    // returns the cached total instead.
    std::vector<double> areas(count > 1 ? count : 0);
    Kahan_summator total;
    for (std::int64_t ring = 0; ring < count; ++ring) {
        const double area = path_area_(ring);
        total.add(area);
        if (count > 1)
            areas[ring] = area;
    }

    const std::scoped_lock lock(cache_mutex_);
    // Another thread may have stored its areas in the meantime, so the flag is read again under
    // the lock. Both results are in place before it is cleared.
    if (has_dirty_flag_protected_(ring_areas_stale)) {
        ring_areas_ = std::move(areas);
        cached_area_2D_ = total.sum;
        set_dirty_flag_protected_(ring_areas_stale, false);
    }
}

// Ring areas are signed, so holes that run against their outer ring reduce the total.
double Multi_path_impl::calculate_area_2D() const {
    if (!is_polygon_)
        return 0;
    update_ring_areas_2D();
    return cached_area_2D_;
}

double Multi_path_impl::calculate_ring_area_2D(std::int64_t ring) const {
    if (!is_polygon_)
        return 0;
    // With one ring the return below does not look at the index, so it has to be checked here. A
    // polyline has already answered 0, whatever the index.
    checked_(ring);
    update_ring_areas_2D();
    return ring_areas_.empty() ? cached_area_2D_ : ring_areas_[ring];
}

void Multi_path_impl::update_OGC_flags_protected_() const {
    if (!is_polygon_ || !has_dirty_flag_protected_(ogc_flags_stale))
        return;
    // This takes cache_mutex_ itself, so it has to come before the lock. The area calls in the
    // loop then find the flag clear and return before they reach the mutex.
    update_ring_areas_2D();
    const std::scoped_lock lock(cache_mutex_);
    for (std::int64_t ring = 0; ring < get_path_count(); ++ring) {
        const int old_flags = flags_(ring);
        // Only an area above 0 makes a ring exterior, so a degenerate ring does not count as one.
        // The other bits are kept. A changed byte is stored atomically, because is_exterior_ring
        // reads the flags without the lock.
        const int flags = calculate_ring_area_2D(ring) > 0 ? old_flags | path_exterior
                                                           : old_flags & ~path_exterior;
        if (flags != old_flags)
            std::atomic_ref(path_flags_->data()[ring])
                .store(static_cast<std::int8_t>(flags), std::memory_order_relaxed);
    }
    set_dirty_flag_protected_(ogc_flags_stale, false);
}

// The flags are brought up to date before they are read. For a polyline the answer is false and
// the index is not checked.
bool Multi_path_impl::is_exterior_ring(std::int64_t ring) const {
    update_OGC_flags_protected_();
    return is_polygon_ && (flags_(checked_(ring)) & path_exterior);
}

std::int64_t Multi_path_impl::get_OGC_polygon_count() const {
    std::int64_t count = 0;
    for (std::int64_t ring = 0; ring < get_path_count(); ++ring)
        count += is_exterior_ring(ring);
    return count;
}

void Multi_path_impl::merge_curves_(std::int64_t path, bool exact, Envelope_2D& box) const {
    Segment_buffer buffer;
    for (std::int64_t vertex = start_(path); vertex < start_(path + 1); ++vertex) {
        // The ends of a straight segment are vertices, so callers must have put the points of the
        // path into the box already.
        if (!is_curve_(vertex))
            continue;
        const Segment& curve = build_segment_(vertex, next_vertex_(path, vertex), buffer, true);
        Envelope_2D bounds;
        exact ? curve.query_envelope(bounds) : curve.query_loose_envelope(bounds);
        box.merge(bounds);
    }
}

// The base class covers the vertices, but curves can reach beyond them. A half circle from (0,0)
// to (2,0) gets 1 away from the x axis, while the box of its ends has no height.
Envelope_2D Multi_path_impl::calculate_envelope_2D(bool exact) const {
    Envelope_2D box = Multi_vertex_geometry_impl::calculate_envelope_2D(exact);
    for (std::int64_t path = 0; curve_count_ > 0 && path < get_path_count(); ++path)
        merge_curves_(path, exact, box);
    return box;
}

void Multi_path_impl::query_path_envelope(std::int64_t path, Envelope_2D& box) const {
    if (path < 0 || path >= get_path_count())
        throw_invalid_argument_exception();
    box.set_from_points(get_path_points(path));
    if (curve_count_ > 0)
        merge_curves_(path, true, box);
}

std::int64_t Multi_path_impl::query_point_along_path(std::int64_t path, double distance,
                                                     Point& point) const {
    // Emptied first, so that a return of -1 leaves no old coordinates behind.
    point.set_empty();
    if (is_empty())
        return -1;
    if (path < 0 || path >= get_path_count())
        throw_invalid_argument_exception("query_point_along_path");
    const std::int64_t start = start_(path);
    const std::int64_t size = get_path_size(path);
    // A lone vertex is the answer for every distance, even a negative one, so this comes before
    // the test of the distance.
    if (size == 1) {
        get_point_by_val(start, point);
        return start;
    }
    if (size == 0 || distance < 0)
        return -1;

    Kahan_summator walked;
    Segment_buffer buffer;
    const std::int64_t end = start + get_segment_count(path);
    for (std::int64_t vertex = start; vertex < end; ++vertex) {
        const std::int64_t next = next_vertex_(path, vertex);
        const double length = segment_length_(vertex, next, buffer);
        // Taken before the length is added to the sum. Rounding can make the difference slightly
        // larger than the segment, and the cap keeps the point on it.
        const double remaining = std::min(distance - walked.sum, length);
        walked.add(length);
        // With lengths 3 and 4, distance 5 passes the first segment and stops on the second with 2
        // remaining. Distance 3 stops at the end of the first, so a distance that falls on a
        // vertex belongs to the segment before it.
        if (walked.sum >= distance) {
            const Segment& segment = build_segment_(vertex, next, buffer, false);
            point.assign_vertex_description(get_description());
            // A segment of no length has no ratio to compute, so its start is used. The
            // description has to be assigned before this call fills in the point.
            segment.query_coord(length > 0 ? segment.length_to_t(remaining) : 0, point);
            return vertex;
        }
    }
    // A distance beyond the end gives the end of the last segment, which on a closed path is the
    // first vertex.
    get_point_by_val(next_vertex_(path, end - 1), point);
    return end - 1;
}

std::int64_t Multi_path_impl::get_highest_point_index(std::int64_t path) const {
    throw_if_empty();
    const std::span<const Point_2D> points = get_path_points(path);
    if (points.empty())
        return -1;
    // The first of several equal maxima wins. The offset found is relative to the path, so its
    // start is added.
    const auto highest =
        std::ranges::max_element(points, [](Point_2D a, Point_2D b) { return a.compare(b) < 0; });
    return start_(path) + (highest - points.begin());
}

void Multi_path_impl::interpolate_(Semantics semantics, std::int64_t from, std::int64_t to,
                                   bool wrap, double length) {
    // A length of 0 would be a divisor below. Position and angular attributes are passed over
    // silently, so the overloads for all attributes need no tests of their own; those for one
    // attribute reject angular ones in needs_interpolation_.
    if (length == 0 || semantics == Semantics::POSITION ||
        Vertex_description::get_interpolation(semantics) == Interpolation::ANGULAR)
        return;
    for (int ordinate = 0; ordinate < Vertex_description::get_component_count(semantics);
         ++ordinate) {
        const double first = get_attribute_as_dbl(semantics, from, ordinate);
        const double last = get_attribute_as_dbl(semantics, to, ordinate);
        // Both ends keep their values: walk_ does not visit `from`, and `to` is left out here.
        // With end values 10 and 20 and length 5, a vertex at distance 2 gets 14.
        walk_(from, to, wrap, [&](std::int64_t vertex, double distance) {
            if (vertex != to)
                set_attribute(semantics, vertex, ordinate,
                              Line::interpolate(first, last, distance / length));
        });
    }
}

// False is returned for the position alone, whose values define the distances and must stay as
// they are. A missing or angular attribute throws.
bool Multi_path_impl::needs_interpolation_(Semantics semantics) const {
    if (!has_attribute(semantics))
        throw_invalid_argument_exception("does not have the given attribute");
    if (Vertex_description::get_interpolation(semantics) == Interpolation::ANGULAR)
        throw_invalid_argument_exception("not implemented for the given semantics");
    return semantics != Semantics::POSITION;
}

void Multi_path_impl::check_no_closed_paths_between_(std::int64_t from_path,
                                                     std::int64_t to_path) const {
    for (std::int64_t path = from_path; path + 1 < to_path; ++path)
        if (is_closed_path(path))
            throw_invalid_argument_exception("cannot interpolate across closed paths");
}

void Multi_path_impl::interpolate_attributes(Semantics semantics, std::int64_t from_path,
                                             std::int64_t from, std::int64_t to_path,
                                             std::int64_t to) {
    if (!needs_interpolation_(semantics))
        return;
    check_no_closed_paths_between_(from_path, to_path);
    // This also checks the two ends, and throws before any value has changed.
    const double length = calculate_sub_length_2D(from_path, from, to_path, to);
    interpolate_(semantics, start_(from_path) + from, start_(to_path) + to, false, length);
}

void Multi_path_impl::interpolate_attributes(std::int64_t from_path, std::int64_t from,
                                             std::int64_t to_path, std::int64_t to) {
    if (get_description()->get_attribute_count() == 1)
        return;
    check_no_closed_paths_between_(from_path, to_path);
    const double length = calculate_sub_length_2D(from_path, from, to_path, to);
    for (const Semantics semantics : get_description()->get_attributes())
        interpolate_(semantics, start_(from_path) + from, start_(to_path) + to, false, length);
}

void Multi_path_impl::interpolate_attributes(Semantics semantics, std::int64_t path,
                                             std::int64_t from, std::int64_t to) {
    if (!needs_interpolation_(semantics))
        return;
    // Length and interpolation walk the same way round, so the ratio grows from 0 to 1 even when
    // `to` comes before `from` on a closed path.
    const double length = calculate_sub_length_2D(path, from, to);
    interpolate_(semantics, start_(path) + from, start_(path) + to, true, length);
}

void Multi_path_impl::interpolate_attributes(std::int64_t path, std::int64_t from,
                                             std::int64_t to) {
    if (get_description()->get_attribute_count() == 1)
        return;
    // Measured once for all attributes, which is possible because interpolation leaves positions
    // alone.
    const double length = calculate_sub_length_2D(path, from, to);
    for (const Semantics semantics : get_description()->get_attributes())
        interpolate_(semantics, start_(path) + from, start_(path) + to, true, length);
}

// The cheap counts come first, then the paths, then the kind of every vertex. No coordinates are
// compared. The vertex loop reads both sides up to this geometry's point_count_, so it relies on
// equal point counts.
bool Multi_path_impl::has_same_structure_(const Multi_path_impl& other) const {
    if (get_path_count() != other.get_path_count() || curve_count_ != other.curve_count_ ||
        bezier_count_ != other.bezier_count_ || fill_rule_ != other.fill_rule_)
        return false;
    for (std::int64_t path = 0; path < get_path_count(); ++path)
        if (start_(path) != other.start_(path) ||
            is_closed_path(path) != other.is_closed_path(path))
            return false;
    for (std::int64_t vertex = 0; curve_count_ > 0 && vertex < point_count_; ++vertex)
        if (kind_(vertex) != other.kind_(vertex))
            return false;
    return true;
}

bool Multi_path_impl::equals_impl_(const Multi_vertex_geometry_impl& storage) const {
    const auto* other = dynamic_cast<const Multi_path_impl*>(&storage);
    if (!other || !has_same_structure_(*other))
        return false;
    for (std::int64_t vertex = 0; curve_count_ > 0 && vertex < point_count_; ++vertex) {
        if (!is_curve_(vertex))
            continue;
        // Each side looks up its own offset, since the same curve may lie at different places in
        // the two buffers. The kinds already match, so one size serves both.
        const double* ours = segment_params_->data() + segment_param_index_->read(vertex);
        const double* theirs =
            other->segment_params_->data() + other->segment_param_index_->read(vertex);

        // The centre of a straight arc is NaN, and a copy must equal its original.
        if (!std::equal(ours, ours + Curve_segment_helper::size_in_buffer(kind_(vertex)), theirs,
                        [](double a, double b) { return equal_values(a, b); }))
            return false;
    }
    return true;
}

bool Multi_path_impl::equals_impl_tol_(const Multi_vertex_geometry_impl& storage,
                                       double tolerance) const {
    const auto* other = dynamic_cast<const Multi_path_impl*>(&storage);
    if (!other || !has_same_structure_(*other))
        return false;
    // Two buffers keep both curves alive for the comparison. The tolerance is applied to built
    // segments, not to raw parameters as in the exact comparison, and lines are skipped because
    // they have nothing beyond their vertices.
    Segment_buffer ours, theirs;
    for (std::int64_t vertex = 0; curve_count_ > 0 && vertex < point_count_; ++vertex) {
        if (!is_curve_(vertex))
            continue;
        get_segment(vertex, ours, true);
        other->get_segment(vertex, theirs, true);
        if (!ours.get()->equals(*theirs.get(), tolerance))
            return false;
    }
    return true;
}

// Only paths_ enters the hash here, so geometries that differ in their curves may share one. That
// is allowed, since unequal objects may collide. An empty geometry gives the seed whether or not
// paths_ exists.
std::int32_t Multi_path_impl::get_hash_code_impl_() const {
    constexpr std::int32_t seed = 0x9871235;
    return is_empty() || !paths_
               ? seed
               : static_cast<std::int32_t>(paths_->calculate_hash_impl(seed, 0, paths_->size()));
}

} // namespace Vorl_runtimecore::Geometry
