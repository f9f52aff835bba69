// Inserting, removing, reversing and transforming. All of it is built from a few steps that keep
// vertices, segment kinds, path starts and curve counters in line with each other.

#include "core/geometry/model/multi_path_impl.h"
#include "core/geometry/model/point.h"
#include "core/geometry/model/segment_buffer.h"
#include "core/geometry/model/transformation_2d.h"

namespace Vorl_runtimecore::Geometry {
namespace {

// A negative index stands for the last; -1 when there is no such element.
std::int64_t index_or_last(std::int64_t index, std::int64_t count) {
    if (index >= count)
        return -1;
    return index < 0 ? count - 1 : index;
}

} // namespace

void Multi_path_impl::insert_empty_path_(std::int64_t path, bool closed) {
    ensure_path_streams_();
    const std::int64_t count = get_path_count();
    path_flags_->resize(count + 2, 0);
    paths_->add(point_count_);
    std::shift_right(paths_->data() + path, paths_->data() + count + 2, 1);
    std::shift_right(path_flags_->data() + path, path_flags_->data() + count + 1, 1);
    set_closed_(path, closed);
    mark_changed_();
}

void Multi_path_impl::shift_starts_after_(std::int64_t path, std::int64_t by) {
    for (std::int64_t& start : paths_->values().subspan(path + 1))
        start += by;
}

// Inserts default vertices that start lines, and leaves the segments around them as they are.
void Multi_path_impl::open_gap_(std::int64_t path, std::int64_t vertex, std::int64_t count) {
    const std::int64_t old_count = point_count_;
    insert_vertices_(vertex, count);
    if (segment_flags_) {
        segment_flags_->insert_range(vertex, segment_line, count, old_count);
        segment_param_index_->insert_range(vertex, -1, count, old_count);
    }
    shift_starts_after_(path, count);
}

// The segment that leads to this position is about to get another end, so it cannot stay a curve.
void Multi_path_impl::unlink_before_(std::int64_t path, std::int64_t position) {
    if (position > 0)
        make_line_(start_(path) + position - 1);
    else if (get_path_size(path) > 0)
        make_line_(start_(path + 1) - 1);
}

std::int64_t Multi_path_impl::insert_into_path_(std::int64_t path, std::int64_t position,
                                                std::int64_t count) {
    unlink_before_(path, position);
    const std::int64_t vertex = start_(path) + position;
    open_gap_(path, vertex, count);
    return vertex;
}

void Multi_path_impl::erase_from_path_(std::int64_t path, std::int64_t vertex, std::int64_t count) {
    if (segment_flags_) {
        for (std::int64_t i = vertex; i < vertex + count; ++i)
            make_line_(i);
        segment_flags_->erase_range(vertex, count, point_count_);
        segment_param_index_->erase_range(vertex, count, point_count_);
    }
    erase_vertices_(vertex, count);
    shift_starts_after_(path, -count);
    check_compact_segment_params_();
}

void Multi_path_impl::write_points_(std::int64_t at, const Point_2D* points, std::int64_t count,
                                    bool forward) {
    if (count > 0 && forward)
        std::copy_n(points, count, writable_points_() + at);
    else if (count > 0)
        std::reverse_copy(points, points + count, writable_points_() + at);
}

std::unique_ptr<Multi_path_impl> Multi_path_impl::copy_of_path_(std::int64_t path) const {
    auto copy = std::make_unique<Multi_path_impl>(is_polygon_, get_description());
    copy->add_path(*this, path, true);
    return copy;
}

void Multi_path_impl::add(const Multi_path_impl& source, bool reverse) {
    for (std::int64_t path = 0; path < source.get_path_count(); ++path)
        add_path(source, path, !reverse);
}

void Multi_path_impl::insert_path(std::int64_t path, const Multi_path_impl& source,
                                  std::int64_t source_path, bool forward) {
    source_path = index_or_last(source_path, source.get_path_count());
    if (&source == this || source_path < 0 || path > get_path_count())
        throw_invalid_argument_exception();
    if (path < 0)
        path = get_path_count();
    cancel_pending_start_();
    merge_vertex_description(source.get_description());

    const std::int64_t first = source.start_(source_path);
    const std::int64_t count = source.get_path_size(source_path);
    insert_empty_path_(path, count > 0 && source.is_closed_path(source_path));
    open_gap_(path, start_(path), count);
    copy_vertices_(start_(path), source, first, count);
    copy_curves_(start_(path), source, first, source.get_segment_count(source_path));
    if (!forward)
        reverse_path(path);

    // Only now, so that an open path is reversed whole.
    if (is_polygon_)
        set_closed_(path, true);
}

void Multi_path_impl::insert_path(std::int64_t path, const Point_2D* points, std::int64_t first,
                                  std::int64_t count, bool forward) {
    if (path > get_path_count() || first < 0 || count < 0)
        throw_invalid_argument_exception();
    if (path < 0)
        path = get_path_count();
    cancel_pending_start_();
    insert_empty_path_(path, is_polygon_);
    open_gap_(path, start_(path), count);
    if (points)
        write_points_(start_(path), points + first, count, forward);
}

void Multi_path_impl::add_segments_from_path(const Multi_path_impl& source,
                                             std::int64_t source_path, std::int64_t first_segment,
                                             std::int64_t segment_count, bool start_new_path) {
    source_path = index_or_last(source_path, source.get_path_count());
    if (source_path < 0 || first_segment < 0 || segment_count < 0 ||
        segment_count > source.get_segment_count(source_path) - first_segment)
        throw_out_of_range_exception();
    if (segment_count == 0)
        return;
    if (&source == this)
        return add_segments_from_path(*copy_of_path_(source_path), 0, first_segment, segment_count,
                                      start_new_path);

    start_new_path = start_new_path || get_path_count() == 0;
    const std::int64_t path = get_path_count() - !start_new_path;
    const std::int64_t size = start_new_path ? 0 : get_path_size(path);
    const std::int64_t source_start = source.start_(source_path);
    const std::int64_t source_size = source.get_path_size(source_path);
    const std::int64_t first = source_start + first_segment;

    const bool takes_ring = source.is_closed_path(source_path) && first_segment == 0 &&
                            segment_count + 1 >= source_size;
    const bool closed = start_new_path ? is_polygon_ || takes_ring : is_closed_path(path);
    const bool takes_start = start_new_path || (size == 0 && source.is_curve_(first));

    // The source's closing segment needs its end vertex unless it can close this path too.
    const bool closing = first_segment + segment_count == source_size;
    const bool closing_curve = closing && source.is_curve_(source_start + source_size - 1);
    const Point_2D path_begin =
        size > 0 ? get_xy(start_(path))
                 : source.get_xy(takes_start ? first : source.next_vertex_(source_path, first));
    const bool takes_end =
        closing && (!closed || (closing_curve && path_begin != source.get_xy(source_start)));
    if (closing && segment_count == 1 && !takes_end && !closing_curve)
        return;

    cancel_pending_start_();
    merge_vertex_description(source.get_description());
    if (start_new_path)
        insert_empty_path_(path, closed);
    const std::int64_t copied = segment_count - closing + takes_start;
    const std::int64_t at = insert_into_path_(path, size, copied + takes_end);
    copy_vertices_(at, source, first + !takes_start, copied);
    copy_vertices_(at + copied, source, source_start, takes_end);

    // In an empty path, the first line has no vertex to start at.
    const bool skipped = size == 0 && !takes_start;
    copy_curves_(at - !takes_start + skipped, source, first + skipped, segment_count - skipped);
    mark_changed_();
}

// The position in a path that may be the one yet to be appended.
std::int64_t Multi_path_impl::place_for_insertion_(std::int64_t path, std::int64_t position) const {
    const std::int64_t size = path == get_path_count() ? 0 : get_path_size(path);
    if (position > size)
        throw_out_of_range_exception();
    return position < 0 ? size : position;
}

void Multi_path_impl::insert_points(std::int64_t path, std::int64_t position,
                                    const Multi_path_impl& source, std::int64_t source_path,
                                    std::int64_t first, std::int64_t count, bool forward) {
    if (path < 0)
        path = get_path_count();
    position = place_for_insertion_(path, position);
    source_path = index_or_last(source_path, source.get_path_count());
    const std::int64_t available = source.get_path_size(source_path);
    if (count < 0)
        count = available;
    if (first < 0 || count > available - first)
        throw_out_of_range_exception();
    if (count == 0)
        return;
    if (&source == this)
        return insert_points(path, position, *copy_of_path_(source_path), 0, first, count, forward);

    merge_vertex_description(source.get_description());
    if (path == get_path_count())
        insert_empty_path_(path, is_polygon_ || source.is_closed_path(source_path));
    copy_vertices_(insert_into_path_(path, position, count), source,
                   source.start_(source_path) + first, count, forward);
}

void Multi_path_impl::insert_points(std::int64_t path, std::int64_t position,
                                    const Point_2D* points, std::int64_t first, std::int64_t count,
                                    bool forward) {
    if (path < 0)
        path = get_path_count();
    position = place_for_insertion_(path, position);
    if (first < 0 || count < 0)
        throw_out_of_range_exception();
    if (count == 0)
        return;
    if (path == get_path_count())
        insert_empty_path_(path, is_polygon_);
    write_points_(insert_into_path_(path, position, count), points + first, count, forward);
}

void Multi_path_impl::insert_point(std::int64_t path, std::int64_t position, Point_2D point) {
    insert_points(checked_(path), position, &point, 0, 1, true);
}

void Multi_path_impl::insert_point(std::int64_t path, std::int64_t position, const Point& point) {
    position = place_for_insertion_(checked_(path), position);
    if (point.is_empty())
        throw_invalid_argument_exception();
    if (start_(path) + position == point_count_)
        merge_vertex_description(point.get_description());
    write_point_(insert_into_path_(path, position, 1), point);
}

void Multi_path_impl::remove_point(std::int64_t path, std::int64_t position) {
    path = index_or_last(path, get_path_count());
    position = path < 0 ? -1 : index_or_last(position, get_path_size(path));
    if (position < 0)
        throw_out_of_range_exception("Multi_path::remove_point");
    unlink_before_(path, position);
    erase_from_path_(path, start_(path) + position, 1);
}

void Multi_path_impl::remove_point(std::int64_t vertex) {
    if (vertex < 0)
        return remove_point(-1, -1);
    const std::int64_t path = get_path_index_from_point_index(vertex);
    remove_point(path, vertex - start_(path));
}

void Multi_path_impl::remove_path(std::int64_t path) {
    path = index_or_last(path, get_path_count());
    if (path < 0)
        throw_invalid_argument_exception();
    erase_from_path_(path, start_(path), get_path_size(path));
    paths_->erase_range(path, 1, -1);
    path_flags_->erase_range(path, 1, -1);
}

void Multi_path_impl::reverse_path(std::int64_t path) {
    path = index_or_last(path, get_path_count());
    if (path < 0)
        throw_invalid_argument_exception();
    const std::int64_t start = start_(path);
    if (has_non_linear_segments(path)) {
        const std::int64_t count = get_segment_count(path);
        Segment_buffer buffer;
        for (std::int64_t vertex = start; vertex < start + count; ++vertex) {
            if (!is_curve_(vertex))
                continue;
            Segment& curve = build_segment_(vertex, next_vertex_(path, vertex), buffer, true);
            curve.reverse();
            rewrite_curve_(vertex, curve);
        }
        segment_flags_->reverse_range(start, count, 1);
        segment_param_index_->reverse_range(start, count, 1);
    }
    const bool keeps_first = is_closed_path(path);
    reverse_vertices_(start + keeps_first, get_path_size(path) - keeps_first);
    mark_changed_(coordinates_changed & ~(length_stale | rectangle_unknown));
}

void Multi_path_impl::reverse_all_paths() {
    for (std::int64_t path = 0; path < get_path_count(); ++path)
        reverse_path(path);
}

void Multi_path_impl::check_openable_(std::int64_t path) const {
    if (is_polygon_)
        throw_internal_error_exception();
    if (path < 0 || path >= get_path_count())
        throw_invalid_argument_exception();
}

void Multi_path_impl::open_path(std::int64_t path) {
    check_openable_(path);
    unlink_before_(path, 0);
    set_closed_(path, false);
    mark_changed_();
}

void Multi_path_impl::open_path_and_duplicate_start_vertex(std::int64_t path) {
    check_openable_(path);
    if (is_closed_path(path) && get_path_size(path) > 0) {
        const std::int64_t end = start_(path + 1);
        open_gap_(path, end, 1);
        copy_vertices_(end, *this, start_(path), 1);
    }
    set_closed_(path, false);
    modify_state_flag();
}

void Multi_path_impl::open_all_paths_and_duplicate_start_vertex() {
    if (is_polygon_)
        throw_internal_error_exception();
    const auto grows = [&](std::int64_t path) {
        return is_closed_path(path) && get_path_size(path) > 0;
    };
    std::int64_t shift = 0;
    for (std::int64_t path = 0; path < get_path_count(); ++path)
        shift += grows(path);

    // From the back, so that every vertex moves once.
    std::int64_t end = point_count_;
    resize_impl_(point_count_ + shift);
    for (std::int64_t path = get_path_count() - 1; path >= 0; --path) {
        const std::int64_t start = start_(path);
        const std::int64_t size = end - start;
        const bool duplicates = is_closed_path(path) && size > 0;
        paths_->write(path + 1, end + shift);
        shift -= duplicates;
        const std::int64_t moved = start + shift;
        copy_vertices_(moved, *this, start, shift > 0 ? size : 0);
        copy_vertices_(moved + size, *this, moved, duplicates);
        if (segment_flags_) {
            segment_flags_->write_range(moved, size, *segment_flags_, start, true, 1);
            segment_param_index_->write_range(moved, size, *segment_param_index_, start, true, 1);
            segment_flags_->set_range(segment_line, moved + size, duplicates);
            segment_param_index_->set_range(-1, moved + size, duplicates);
        }
        set_closed_(path, false);
        end = start;
    }
    modify_state_flag();
}

void Multi_path_impl::apply_transformation(const Transformation_2D& transformation,
                                           std::int64_t path) {
    if (is_empty() || transformation == Transformation_2D{})
        return;
    const std::int64_t first_path = path < 0 ? 0 : checked_(path);
    const std::int64_t end_path = path < 0 ? get_path_count() : path + 1;

    // The curves come first, while the vertices that they are built from are still in place.
    Segment_buffer buffer;
    for (path = first_path; curve_count_ > 0 && path < end_path; ++path) {
        for (std::int64_t vertex = start_(path); vertex < start_(path + 1); ++vertex) {
            if (!is_curve_(vertex))
                continue;
            Segment& curve = build_segment_(vertex, next_vertex_(path, vertex), buffer, true);
            curve.apply_transformation(transformation);
            rewrite_curve_(vertex, curve);
        }
    }
    Point_2D* points = writable_points_() + start_(first_path);
    transformation.transform(points, start_(end_path) - start_(first_path), points);
    mark_changed_();
}

void Multi_path_impl::apply_transformation(const Transformation_3D& transformation) {
    if (has_non_linear_segments())
        throw_invalid_call_exception();
    transform_vertices_(transformation);
}

} // namespace Vorl_runtimecore::Geometry
