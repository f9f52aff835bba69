#pragma once

#include "core/geometry/model/multi_path_impl.h"
#include "core/geometry/model/segment_buffer.h"

namespace Vorl_runtimecore::Geometry {

// Walks the paths of a polyline or polygon, and the segments of each, closing segments included:
//
//     for (auto it = polygon.query_segment_iterator(); it.next_path();)
//         while (it.has_next_segment())
//             use(it.next_segment());
//
// The position lies between two paths or segments. A returned segment belongs to the iterator and
// is rebuilt by the next move. The geometry must outlive the iterator and not change meanwhile.
// Moving to where there is nothing throws the out-of-range error. A copy has the same position, and
// no current segment yet.
class Segment_iterator {
public:
    // Only good for being assigned to.
    Segment_iterator() = default;

    // Before the first path; before the segment that starts at a vertex; before a path's segment.
    explicit Segment_iterator(const Multi_path_impl& parent);
    Segment_iterator(const Multi_path_impl& parent, std::int64_t vertex);
    Segment_iterator(const Multi_path_impl& parent, std::int64_t path, std::int64_t segment);

    Segment_iterator(const Segment_iterator& other) : parent_(other.parent_), at_(other.at_) {}
    Segment_iterator& operator=(const Segment_iterator& other);

    // Enter a path, before its first or behind its last segment; false when none is left.
    bool next_path();
    bool previous_path();

    // `next_path` then enters the first path, none, or the given one.
    void reset_to_first_path() { reset_to_path(0); }
    void reset_to_last_path() { reset_to_path(parent_->get_path_count()); }
    void reset_to_path(std::int64_t path);

    void reset_to_first_segment() { move_to_segment_(0); }
    void reset_to_last_segment() { move_to_segment_(at_.segment_count); }

    // Enters the vertex's path, before the segment that starts at the vertex.
    void reset_to_vertex(std::int64_t vertex, std::int64_t path_hint = -1);

    // Throws the invalid-call error for an iterator over another geometry.
    void reset_to(const Segment_iterator& other);

    // Makes the segment moves wrap around within the path.
    void set_circulator(bool circular) { at_.circular = circular; }

    bool has_next_segment() const { return at_.next_segment < at_.segment_count; }
    bool has_previous_segment() const { return at_.next_segment > 0; }
    const Segment& next_segment();
    const Segment& previous_segment();

    // Skips lines; null when the path has no further curve.
    const Segment* next_curve();

    std::int64_t get_path_index() const { return at_.path; }
    bool is_path_closed() const { return at_.closed; }

    // About the segment returned last.
    std::int64_t get_start_point_index() const { return at_.path_start + current_segment_; }
    std::int64_t get_end_point_index() const {
        return is_closing_segment() ? at_.path_start : get_start_point_index() + 1;
    }
    bool is_first_segment_in_path() const { return current_segment_ == 0; }
    bool is_last_segment_in_path() const { return current_segment_ == at_.segment_count - 1; }
    bool is_closing_segment() const { return at_.closed && is_last_segment_in_path(); }

private:
    struct Position {
        std::int64_t path = -1;
        std::int64_t next_path = 0;
        std::int64_t path_start = -1;
        std::int64_t segment_count = -1;
        std::int64_t next_segment = -1;
        bool closed = false;
        bool circular = false;
    };

    void enter_path_(std::int64_t path);
    void move_to_segment_(std::int64_t segment) {
        at_.next_segment = segment;
        current_segment_ = -1;
    }
    void advance_();
    const Segment& update_segment_();

    const Multi_path_impl* parent_ = nullptr;
    Position at_;
    std::int64_t current_segment_ = -1;
    Segment_buffer segment_buffer_;
};

// Walks, in storage order, the segments whose bounds meet a box; through the geometry's quad tree
// where it has one.
class Limited_segment_iterator {
public:
    Limited_segment_iterator(const Multi_path_impl& parent, const Envelope_2D& box);

    // Null at the end.
    const Segment* next_segment();

    // Knows the path and the vertices of the segment returned last.
    std::int64_t get_path_index() const { return iterator_.get_path_index(); }
    std::int64_t get_start_point_index() const { return iterator_.get_start_point_index(); }

private:
    const Segment* next_by_scanning_();

    const Multi_path_impl* parent_;
    Envelope_2D box_;
    Segment_iterator iterator_;
    std::optional<std::vector<std::int64_t>> found_; // start vertices from the tree, last first
    std::int64_t path_ = 0;
    std::int64_t vertex_ = 0;
};

} // namespace Vorl_runtimecore::Geometry
