/*
 * Walks segments by keeping a position of path, segment count and next segment, and builds a
 * segment into the iterator's own buffer only when one is asked for. current_segment_ tells which
 * segment the buffer holds; jumps set it to -1 to force a rebuild. The box-limited walk sends an
 * ordinary iterator to chosen vertices, taken from a ready list or from a scan that remembers
 * where it stopped.
 */
#include "core/geometry/model/segment_iterator.h"

namespace Vorl_runtimecore::Geometry {

Segment_iterator Multi_path_impl::query_segment_iterator() const {
    return Segment_iterator(*this);
}

Segment_iterator Multi_path_impl::query_segment_iterator_at_vertex(std::int64_t vertex) const {
    return {*this, vertex};
}

Limited_segment_iterator
Multi_path_impl::query_limited_segment_iterator(const Envelope_2D& box) const {
    return {*this, box};
}

// No path is entered yet: path_start stays -1, which makes update_segment_ throw until one is.
Segment_iterator::Segment_iterator(const Multi_path_impl& parent) : parent_(&parent) {
    at_.next_segment = 0;
    at_.segment_count = parent.is_empty() ? 0 : parent.get_segment_count(0);
}

Segment_iterator::Segment_iterator(const Multi_path_impl& parent, std::int64_t vertex)
    : parent_(&parent) {
    reset_to_vertex(vertex);
}

Segment_iterator::Segment_iterator(const Multi_path_impl& parent, std::int64_t path,
                                   std::int64_t segment)
    : parent_(&parent) {
    enter_path_(path);
    if (segment < 0 || segment >= at_.segment_count)
        throw_out_of_range_exception();
    move_to_segment_(segment);
}

// The buffer keeps its old segment, so without the -1 a segment of the same number in the former
// geometry could be handed out.
Segment_iterator& Segment_iterator::operator=(const Segment_iterator& other) {
    parent_ = other.parent_;
    at_ = other.at_;
    current_segment_ = -1;
    return *this;
}

void Segment_iterator::reset_to(const Segment_iterator& other) {
    if (other.parent_ != parent_)
        throw_invalid_call_exception();
    *this = other;
}

void Segment_iterator::enter_path_(std::int64_t path) {
    at_.segment_count = parent_->get_segment_count(path);
    at_.path = path;
    at_.next_path = path + 1;
    at_.path_start = parent_->start_(path);
    at_.closed = parent_->is_closed_path(path);
}

bool Segment_iterator::next_path() {
    if (at_.next_path >= parent_->get_path_count()) {
        // next_path stays at the path count, so further calls fail too, and previous_path enters
        // the last path.
        at_.path = at_.next_path;
        return false;
    }
    enter_path_(at_.next_path);
    reset_to_first_segment();
    return true;
}

bool Segment_iterator::previous_path() {
    if (at_.next_path == 0)
        return false;
    enter_path_(at_.next_path - 1);
    // enter_path_ has set next_path behind the path. It goes back to the path itself, so that from
    // 2 the calls enter path 1, then path 0.
    at_.next_path = at_.path;
    reset_to_last_segment();
    return true;
}

void Segment_iterator::reset_to_path(std::int64_t path) {
    if (path < 0 || path > parent_->get_path_count())
        throw_out_of_range_exception();
    // Everything but the circular flag returns to its default, so segment moves throw until a path
    // is entered.
    at_ = {.next_path = path, .circular = at_.circular};
    current_segment_ = -1;
}

void Segment_iterator::reset_to_vertex(std::int64_t vertex, std::int64_t path_hint) {
    // next_path may have left the path index at the path count, hence the upper check before
    // start_ is read.
    const bool in_path = at_.path >= 0 && at_.path < parent_->get_path_count() &&
                         vertex >= at_.path_start && vertex < parent_->start_(at_.path + 1);
    if (!in_path)
        enter_path_(parent_->get_path_index_from_point_index(vertex, path_hint));
    // The last vertex of an open path starts no segment; the position is then behind the last one.
    move_to_segment_(vertex - at_.path_start);
}

const Segment& Segment_iterator::update_segment_() {
    if (at_.next_segment < 0 || at_.next_segment >= at_.segment_count || at_.path_start < 0)
        [[unlikely]]
        throw_out_of_range_exception();
    // Turning round returns the same segment: after segment 3 came from next_segment,
    // previous_segment steps from 4 back to 3 and reuses the buffer.
    if (current_segment_ == at_.next_segment)
        return *segment_buffer_.get();
    // Must come before the build, because both point index getters read current_segment_.
    current_segment_ = at_.next_segment;
    return parent_->build_segment_(get_start_point_index(), get_end_point_index(), segment_buffer_,
                                   false);
}

void Segment_iterator::advance_() {
    if (++at_.next_segment == at_.segment_count && at_.circular)
        at_.next_segment = 0;
}

const Segment& Segment_iterator::next_segment() {
    const Segment& segment = update_segment_();
    advance_();
    return segment;
}

const Segment& Segment_iterator::previous_segment() {
    if (at_.segment_count <= 0 || (at_.next_segment <= 0 && !at_.circular))
        throw_out_of_range_exception();
    // A circular walk at 0 in a path of 5 segments goes to 5 - 1 = 4.
    at_.next_segment = (at_.next_segment > 0 ? at_.next_segment : at_.segment_count) - 1;
    return update_segment_();
}

const Segment* Segment_iterator::next_curve() {
    if (!parent_->has_non_linear_segments()) {
        reset_to_last_segment();
        return nullptr;
    }
    if (at_.path_start < 0)
        throw_out_of_range_exception();
    // In a circular walk has_next_segment stays true, so the step count ends the search after one
    // turn.
    for (std::int64_t steps = 0; steps < at_.segment_count && has_next_segment(); ++steps) {
        if (parent_->is_curve_(at_.path_start + at_.next_segment))
            return &next_segment();
        advance_();
    }
    return nullptr;
}

const Segment* Limited_segment_iterator::next_segment() {
    if (!found_)
        return next_by_scanning_();
    if (found_->empty())
        return nullptr;
    // The list is stored last first, so taking from its back gives storage order. The current path
    // serves as the hint for finding the next one.
    iterator_.reset_to_vertex(found_->back(), iterator_.get_path_index());
    found_->pop_back();
    return &iterator_.next_segment();
}

// Lines are sorted out by their vertices, so that only what is near gets built.
const Segment* Limited_segment_iterator::next_by_scanning_() {
    const std::span<const Point_2D> points = parent_->get_points();
    const bool has_curves = parent_->has_non_linear_segments();
    for (; path_ < parent_->get_path_count(); ++path_) {
        const std::int64_t start = parent_->get_path_start(path_);
        const std::int64_t end = parent_->get_path_end(path_);
        const std::int64_t segments_end = start + parent_->get_segment_count(path_);
        // Resumes behind the last hit; in a later path its start is the larger value. The end
        // leaves out the last vertex of an open path.
        for (std::int64_t vertex = std::max(vertex_, start); vertex < segments_end; ++vertex) {
            const bool is_line =
                !has_curves || parent_->get_segment_flags(vertex) & Multi_path_impl::segment_line;
            Envelope_2D bounds = Envelope_2D::from_corners(
                points[vertex], points[vertex + 1 == end ? start : vertex + 1]);
            // A curve can leave the box of its two ends, so only lines may be dropped here; a
            // curve is built and asked for its bounds.
            if (is_line && !bounds.is_intersecting(box_))
                continue;
            iterator_.reset_to_vertex(vertex, path_);
            const Segment& segment = iterator_.next_segment();
            if (!is_line)
                segment.query_loose_envelope(bounds);
            if (bounds.is_intersecting(box_)) {
                vertex_ = vertex + 1;
                return &segment;
            }
        }
    }
    return nullptr;
}

} // namespace Vorl_runtimecore::Geometry
