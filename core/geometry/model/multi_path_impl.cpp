// Paths, segments and the store of curves; building a multipath segment by segment.

#include "core/geometry/model/multi_path_impl.h"

#include "core/geometry/base/boundary.h"
#include "core/geometry/curves/curve_segment_helper.h"
#include "core/geometry/model/envelope.h"
#include "core/geometry/model/point.h"
#include "core/geometry/model/segment_iterator.h"

namespace Vorl_runtimecore::Geometry {
namespace {

// Stores a polyline or polygon as one run of vertices cut into paths, with the segments implied by
// neighbouring vertices. Path starts sit in paths_, closed by the vertex count, while a curve also
// has a kind and an offset into segment_params_, both kept at its first vertex. Drawing is lazy:
// start_path only remembers a point, the next line_to writes it, and add_segment runs through both
// before replace_segment turns the new line into a curve. Replaced curves leave their parameter
// blocks behind until compaction moves the live ones together. Each curve change also has to keep
// the per-geometry counts and the shared total in step.
template <class Stream>
std::shared_ptr<Stream> copy_of_stream(const std::shared_ptr<Stream>& stream) {
    // A null stream stays null in the copy, because null has a meaning here: no paths, or nothing
    // but lines.
    return stream ? std::static_pointer_cast<Stream>(stream->clone()) : nullptr;
}

} // namespace

Multi_path_impl::Multi_path_impl(bool is_polygon, const Vertex_description* description)
    : Multi_vertex_geometry_impl(description), is_polygon_(is_polygon) {}

Multi_path_impl::~Multi_path_impl() {
    // Takes this geometry's curves off the shared total, so a geometry that held 3 curves adds -3
    // on its way out.
    update_curve_counter_(0);
}

// Carries over only the kind and the vertex description; the fill rule starts at its default.
std::unique_ptr<Geometry> Multi_path_impl::create_instance() const {
    return std::make_unique<Multi_path_impl>(is_polygon_, get_description());
}

std::unique_ptr<Geometry> Multi_path_impl::get_boundary() const {
    return Boundary::calculate(*this, nullptr);
}

void Multi_path_impl::set_fill_rule(Fill_rule rule) {
    if (rule == fill_rule_)
        return;
    fill_rule_ = rule;
    mark_changed_(0);
}

void Multi_path_impl::set_empty() {
    // A start left waiting would be written by the next line_to, as if the geometry had never been
    // emptied.
    cancel_pending_start_();
    paths_.reset();
    path_flags_.reset();
    set_segment_data(nullptr, nullptr, nullptr, 0);
    // Must run while curve_count_ still holds the old number, since the shared total changes by
    // the difference. The two counts per kind have no shared total and are simply reset.
    update_curve_counter_(0);
    bezier_count_ = arc_count_ = 0;
    Multi_vertex_geometry_impl::set_empty();
}

void Multi_path_impl::copy_to_impl_(Multi_vertex_geometry_impl& destination) const {
    auto& copy = static_cast<Multi_path_impl&>(destination);
    // A path that is being drawn goes on in the copy, and in the original once that is copied
    // before its next change.
    copy.pending_start_ = pending_start_;
    copy.pending_attributes_ =
        pending_attributes_ ? std::make_unique<Point>(*pending_attributes_) : nullptr;
    copy.paths_ = copy_of_stream(paths_);
    copy.path_flags_ = copy_of_stream(path_flags_);
    copy.segment_flags_ = copy_of_stream(segment_flags_);
    copy.segment_param_index_ = copy_of_stream(segment_param_index_);
    copy.segment_params_ = copy_of_stream(segment_params_);
    copy.curve_parameter_count_ = curve_parameter_count_;
    // Goes through the counter instead of assigning, so the shared total follows: a destination
    // that had 2 curves and receives 5 adds 3.
    copy.update_curve_counter_(curve_count_);
    copy.bezier_count_ = bezier_count_;
    copy.arc_count_ = arc_count_;
    copy.cached_length_2D_ = cached_length_2D_;
    copy.cached_area_2D_ = cached_area_2D_;
    copy.ring_areas_ = ring_areas_;
    // is_polygon_ is fixed for life, so a copy between a polygon and a polyline keeps the
    // destination's kind. The flags just cloned are then rewritten: a polygon closes every path, a
    // polyline keeps each path as closed or open as it was. The fill rule passes only between
    // geometries of the same kind.
    if (copy.is_polygon_ == is_polygon_)
        copy.fill_rule_ = fill_rule_;
    else
        for (std::int64_t path = 0; path < get_path_count(); ++path)
            copy.set_closed_(path, copy.is_polygon_ || is_closed_path(path));
}

std::int64_t Multi_path_impl::estimate_memory_size() const {
    std::int64_t bytes = Multi_vertex_geometry_impl::estimate_memory_size() + sizeof(*this) -
                         sizeof(Multi_vertex_geometry_impl);
    for (const Attribute_stream_base* stream : std::initializer_list<const Attribute_stream_base*>{
             paths_.get(), path_flags_.get(), segment_flags_.get(), segment_param_index_.get(),
             segment_params_.get()})
        bytes += stream ? stream->estimate_memory_size() : 0;
    if (pending_attributes_)
        bytes += pending_attributes_->estimate_memory_size();
    // A const call may refill ring_areas_, so its capacity is read under the cache lock.
    const std::scoped_lock lock(cache_mutex_);
    return bytes + ring_areas_.capacity() * sizeof(double);
}

void Multi_path_impl::set_path_stream_ref(std::shared_ptr<Attribute_stream_of_int64> starts) {
    // point_count_ still belongs to the old starts until the change notification derives it again.
    paths_ = std::move(starts);
    mark_changed_();
}

void Multi_path_impl::set_path_flags_stream_ref(std::shared_ptr<Attribute_stream_of_int_8> flags) {
    path_flags_ = std::move(flags);
    mark_changed_();
}

// Derives the vertex count and the path flags from the installed path starts. Starts of {0, 4, 7}
// mean two paths and 7 vertices.
void Multi_path_impl::notify_modified_all_impl_() {
    ensure_path_streams_();
    // get_path_count is the stream size minus one, so an empty stream would give -1 paths. A
    // single 0 stands for none.
    if (paths_->size() == 0)
        paths_->add(0);
    point_count_ = start_(get_path_count());
    // Cutting the flags to one per path drops an old closing entry, and the add below puts it
    // back. Paths that had no flags yet become closed in a polygon and open in a polyline.
    path_flags_->resize(get_path_count(), is_polygon_ ? path_closed : 0);
    path_flags_->add(0);
}

// Only lengthens the streams. Vertices beyond their old end start lines, with -1 for no
// parameters.
void Multi_path_impl::verify_streams_after_size_change_extra_impl_() {
    if (segment_flags_ && segment_flags_->size() < point_count_)
        segment_flags_->resize(point_count_, segment_line);
    if (segment_param_index_ && segment_param_index_->size() < point_count_)
        segment_param_index_->resize(point_count_, -1);
}

void Multi_path_impl::ensure_path_streams_() {
    if (!paths_)
        paths_ = Attribute_stream_base::create_index_stream(1, 0);
    if (!path_flags_)
        path_flags_ = Attribute_stream_base::create_byte_stream(0);
}

bool Multi_path_impl::is_closed_path_in_xy_plane(std::int64_t path) const {
    const std::span<const Point_2D> points = get_path_points(path);
    // An open path with a single vertex passes, since its front and back are the same point; an
    // open path with none does not.
    return is_closed_path(path) || (!points.empty() && points.front() == points.back());
}

std::int64_t Multi_path_impl::get_path_index_from_point_index(std::int64_t vertex,
                                                              std::int64_t hint) const {
    check_vertex_(vertex);
    // The last path found serves as the hint when the caller gives none. It is atomic because
    // const calls on several threads may share it, and relaxed order is enough: the search checks
    // the hint, so a stale one costs time but not correctness.
    const std::int64_t last = path_index_hint_.load(std::memory_order_relaxed);
    const std::int64_t path =
        get_path_index_from_point_index(*paths_, get_path_count(), vertex, hint < 0 ? last : hint);
    if (path != last)
        path_index_hint_.store(path, std::memory_order_relaxed);
    return path;
}

std::int64_t
Multi_path_impl::get_path_index_from_point_index(const Attribute_stream_of_int64& paths,
                                                 std::int64_t path_count, std::int64_t vertex,
                                                 std::int64_t hint) {
    const std::int64_t* starts = paths.data();
    // Neighbouring vertices tend to be asked for in turn, so the hinted path and the ones beside
    // it are tried before the binary search. An empty path never matches, as its start equals its
    // end.
    if (hint >= 0 && hint < path_count)
        for (const std::int64_t path : {hint, hint + 1, hint - 1})
            if (path >= 0 && path < path_count && starts[path] <= vertex &&
                vertex < starts[path + 1])
                return path;
    // Finds the first start beyond the vertex and steps back one. With starts {0, 4, 4, 7}, vertex
    // 4 gives entry 3 and so path 2, passing over the empty path 1.
    const std::int64_t path =
        std::upper_bound(starts, starts + path_count + 1, vertex) - starts - 1;
    // Vertex 7 in that example lands on path 3 of 3, and a negative vertex on -1. Neither belongs
    // to a path.
    if (path < 0 || path >= path_count)
        throw_Corrupted_geometry_exception();
    return path;
}

std::int64_t Multi_path_impl::get_segment_count() const {
    // Rings are closed, so each vertex starts a segment. An open path has one segment fewer than
    // vertices, hence the sum below for polylines.
    if (is_polygon_)
        return point_count_;
    std::int64_t count = 0;
    for (std::int64_t path = 0; path < get_path_count(); ++path)
        count += get_segment_count(path);
    return count;
}

std::int64_t Multi_path_impl::get_number_of_curves(std::int64_t path) const {
    // Also checks the path index, which start_ in the loop does not.
    const std::int64_t end = get_path_end(path);
    std::int64_t count = 0;
    // Testing curve_count_ here skips the scan altogether when the geometry has no curves.
    for (std::int64_t vertex = start_(path); curve_count_ > 0 && vertex < end; ++vertex)
        count += is_curve_(vertex);
    return count;
}

Segment& Multi_path_impl::build_segment_(std::int64_t from, std::int64_t to, Segment_buffer& buffer,
                                         bool xy_only) const {
    const int kind = kind_(from);
    Segment* segment = nullptr;
    if (kind == segment_line) [[likely]]
        segment = buffer.create_line();
    else if (kind == segment_bezier)
        segment = buffer.create_cubic_bezier();
    else if (kind == segment_arc)
        segment = buffer.create_elliptic_arc();
    else
        throw_internal_error_exception();

    const Vertex_description* description =
        xy_only ? Vertex_description_designer::get_default_description_2D() : get_description();
    segment->assign_vertex_description(description);
    segment->set_ends_xy(get_xy(from), get_xy(to));
    // Attribute 0 is the position, already set through the ends. The streams are read per
    // attribute but written to consecutive slots: for an attribute of width 3, ordinate 2 of
    // vertex 5 is read at 5 * 3 + 2 = 17, while slot keeps counting across attributes.
    for (int index = 1, slot = 0; index < description->get_attribute_count(); ++index) {
        const int width =
            Vertex_description::get_component_count(description->get_semantics(index));
        for (int ordinate = 0; ordinate < width; ++ordinate, ++slot) {
            segment->get_attributes_(0)[slot] = stream_(index).read_as_dbl(from * width + ordinate);
            segment->get_attributes_(1)[slot] = stream_(index).read_as_dbl(to * width + ordinate);
        }
    }
    // A line has -1 as its offset and perhaps no parameter stream at all, so only curves may read
    // one.
    if (kind != segment_line)
        Curve_segment_helper::read_from_buffer(*segment_params_, segment_param_index_->read(from),
                                               *segment);
    return *segment;
}

void Multi_path_impl::get_segment(std::int64_t vertex, Segment_buffer& buffer, bool xy_only) const {
    throw_if_empty();
    const std::int64_t path = get_path_index_from_point_index(vertex);
    // The last vertex of an open path starts no segment. In one that begins at vertex 10 and has 4
    // vertices, vertex 12 is the last accepted: 13 - 10 is 3, which equals the segment count.
    if (vertex - start_(path) >= get_segment_count(path))
        throw_out_of_range_exception();
    build_segment_(vertex, next_vertex_(path, vertex), buffer, xy_only);
}

// Writes no vertex yet. A second call before any line_to replaces the waiting start, so no path of
// one point is left behind.
void Multi_path_impl::start_path(Point_2D point) {
    pending_start_ = point;
    pending_attributes_.reset();
    modify_state_flag();
}

void Multi_path_impl::start_path(const Point_3D& point) {
    // Going through Point lets z wait with the other attributes until the start is written.
    start_path(Point(point.x, point.y, point.z));
}

void Multi_path_impl::start_path(const Point& point) {
    if (point.is_empty())
        throw_invalid_argument_exception();
    merge_vertex_description(point.get_description());
    start_path(point.get_xy());
    // Has to follow the call above, which clears pending_attributes_.
    if (point.get_description()->get_attribute_count() > 1)
        pending_attributes_ = std::make_unique<Point>(point);
}

void Multi_path_impl::cancel_pending_start_() {
    pending_start_.reset();
    pending_attributes_.reset();
}

void Multi_path_impl::write_pending_start_() {
    // A polygon's path is born closed, a polyline's open.
    insert_empty_path_(get_path_count(), is_polygon_);
    // Without a waiting start, which happens when line_to is the first call on an empty geometry,
    // the path begins at the origin.
    append_to_last_path_(pending_start_.value_or(Point_2D{0, 0}));
    if (pending_attributes_)
        write_point_(point_count_ - 1, *pending_attributes_);
    // Comes last because both pending values are read up to here. Leaving them would make the next
    // line_to begin another path.
    cancel_pending_start_();
}

void Multi_path_impl::append_to_last_path_(Point_2D point) {
    // The stream has one entry more than there are paths, so with 3 entries the last path is 1.
    const std::int64_t path = paths_->size() - 2;
    // Once the curve streams exist, a new vertex needs entries there as well, so it takes the
    // general insertion. The quick way below writes only the vertex and the path's new end.
    if (segment_flags_) [[unlikely]] {
        const std::int64_t vertex = insert_into_path_(path, point_count_ - start_(path), 1);
        writable_points_()[vertex] = point;
    } else {
        append_vertex_(point);
        paths_->write(path + 1, point_count_);
    }
}

void Multi_path_impl::line_to(Point_2D point) {
    // With no start waiting, the line goes on from the last path's final vertex.
    if (pending_start_ || is_empty()) [[unlikely]]
        write_pending_start_();
    append_to_last_path_(point);
}

void Multi_path_impl::line_to(const Point_3D& point) {
    line_to(point.x, point.y);
    set_attribute(Semantics::Z, point_count_ - 1, 0, point.z);
}

void Multi_path_impl::line_to(const Point& point) {
    if (point.is_empty())
        throw_invalid_argument_exception();
    // The description grows before the vertex is appended, so that the attributes have a place
    // when write_point_ fills them in.
    merge_vertex_description(point.get_description());
    line_to(point.get_xy());
    write_point_(point_count_ - 1, point);
}

void Multi_path_impl::add_segment(const Segment& segment, bool start_new_path) {
    if (segment.get_start_xy().is_NAN() || segment.get_end_xy().is_NAN())
        throw_invalid_argument_exception();
    const bool is_curve = segment.is_curve();
    // A curve also begins a new path when the last one is empty and no start is waiting, since the
    // vertex at the end of the store would then belong to an earlier path.
    start_new_path = start_new_path || is_empty() ||
                     (is_curve && !pending_start_ && get_path_size(get_path_count() - 1) == 0);
    // Only curves are checked; a line simply runs from the current end to the segment's end. The
    // start is compared unless the last vertex is where the previous add_segment ended.
    // last_segment_end_ begins as NaN, which equals nothing, so the first curve is compared too.
    if (is_curve && !start_new_path) {
        const Point_2D last = get_xy(point_count_ - 1);
        if (last != last_segment_end_ && segment.get_start_xy() != pending_start_.value_or(last))
            throw_invalid_argument_exception("add_segment: start point mismatch");
    }

    Point point;
    if (start_new_path) {
        segment.query_start(point);
        start_path(point);
    }
    segment.query_end(point);
    line_to(point);
    last_segment_end_ = segment.get_end_xy();
    // The segment went in as a line because replace_segment needs both vertices in place. If
    // line_to has just written vertex 4, the segment starts at 3, which is point_count_ - 2.
    if (is_curve)
        replace_segment(point_count_ - 2, segment);
}

void Multi_path_impl::finish_envelope_(bool is_rectangle) {
    close_path_with_line();
    // Done after closing, because closing reports a change.
    if (is_rectangle)
        set_dirty_flag_protected_(rectangle_unknown, false);
}

void Multi_path_impl::add_envelope(const Envelope_2D& box, bool reverse) {
    if (box.is_empty())
        return;
    // Read before the corners go in. Only a box that is the whole geometry, with its corners in
    // the usual order, counts as a known rectangle.
    const bool was_empty = is_empty();
    Point_2D corners[4];
    reverse ? box.query_corners_reversed(corners) : box.query_corners(corners);
    // Four vertices suffice: the fourth side comes from the closed flag, not from a repeated
    // corner.
    add_path(corners, 4, true);
    finish_envelope_(was_empty && !reverse);
}

void Multi_path_impl::add_envelope(const Envelope& envelope, bool reverse) {
    if (envelope.is_empty())
        return;
    const bool was_empty = is_empty();
    Point corner;
    for (int i = 0; i < 4; ++i) {
        envelope.query_corner_by_val(reverse ? 3 - i : i, corner);
        i == 0 ? start_path(corner) : line_to(corner);
    }
    finish_envelope_(was_empty && !reverse);
}

void Multi_path_impl::set_closed_(std::int64_t path, bool closed) {
    // Writes the whole entry, so path_exterior is cleared along with it.
    path_flags_->write(path, closed ? path_closed : 0);
}

void Multi_path_impl::close_path_with_line() {
    throw_if_empty();
    // Closes the last path already written; a start that is still waiting is dropped, not drawn.
    cancel_pending_start_();
    close_path_with_line(get_path_count() - 1);
}

void Multi_path_impl::close_path_with_line(std::int64_t path) {
    throw_if_empty();
    const std::int64_t last = get_path_end(path) - 1;
    // In an empty path, last is one before the start and belongs to another path, so the bound is
    // tested before the kind.
    const bool has_closing_curve = last >= start_(path) && is_curve_(last);
    if (is_closed_path(path) && !has_closing_curve)
        return modify_state_flag();
    // The last vertex starts the closing segment, so turning that segment into a line is enough to
    // replace a closing curve.
    if (has_closing_curve)
        make_line_(last);
    set_closed_(path, true);
    mark_changed_();
}

void Multi_path_impl::close_all_paths() {
    if (is_polygon_ || is_empty())
        return;
    cancel_pending_start_();
    // No vertices are added. The last vertex of an open path counts as starting a line, so the new
    // closing segments are straight.
    for (std::int64_t path = 0; path < get_path_count(); ++path)
        set_closed_(path, true);
    mark_changed_();
}

void Multi_path_impl::set_segment_data(std::shared_ptr<Attribute_stream_of_int64> indices,
                                       std::shared_ptr<Attribute_stream_of_dbl> parameters,
                                       std::shared_ptr<Attribute_stream_of_int_8> kinds,
                                       std::int64_t parameter_count) {
    segment_param_index_ = std::move(indices);
    segment_params_ = std::move(parameters);
    segment_flags_ = std::move(kinds);
    curve_parameter_count_ = parameter_count;
    verify_streams_after_size_change_extra_impl_();
    mark_changed_();
}

// Passes only the difference to the total shared by all geometries, so it must run before
// curve_count_ is overwritten. Going from 5 curves to 2 adds -3.
void Multi_path_impl::update_curve_counter_(std::int64_t curve_count) {
    if (curve_count != curve_count_)
        st_total_curve_count.fetch_add(curve_count - curve_count_, std::memory_order_relaxed);
    curve_count_ = curve_count;
}

void Multi_path_impl::inc_curve_type_(int kind, std::int64_t count) {
    // A line's value, 1, has neither bit, so lines change no count.
    if (kind & segment_bezier)
        bezier_count_ += count;
    else if (kind & segment_arc)
        arc_count_ += count;
}

void Multi_path_impl::make_line_(std::int64_t vertex) {
    if (!is_curve_(vertex))
        return;
    // The kind is read here, so the count has to be lowered before the flag is overwritten. The
    // parameter block stays in segment_params_, unreferenced, until compaction.
    inc_curve_type_(kind_(vertex), -1);
    update_curve_counter_(curve_count_ - 1);
    segment_flags_->write(vertex, segment_line);
    segment_param_index_->write(vertex, -1);
}

// Makes the segment a curve and returns where its parameters go.
std::int64_t Multi_path_impl::allocate_curve_(std::int64_t vertex, int kind) {
    if (!segment_flags_) {
        // Kept in a local until the flags exist too. If either allocation throws, segment_flags_
        // stays null, and testing it alone still tells whether both streams are there.
        auto indices = Attribute_stream_base::create_index_stream(point_count_, -1);
        segment_flags_ = Attribute_stream_base::create_byte_stream(point_count_, segment_line);
        segment_param_index_ = std::move(indices);
    }
    if (!segment_params_)
        segment_params_ = Attribute_stream_base::create_double_stream(0);
    // New blocks go at the end. With 8 values in use and a kind that takes 4, the block starts at
    // 8 and the count becomes 12. Growing comes before any flag or counter changes, so a failed
    // allocation leaves the segment as it was.
    const std::int64_t position = curve_parameter_count_;
    segment_params_->resize(position + Curve_segment_helper::size_in_buffer(kind), 0.0);
    curve_parameter_count_ = segment_params_->size();

    // Takes a former curve off the counts first. Replacing a Bezier by an arc thus leaves the
    // total unchanged and moves one from one kind to the other.
    make_line_(vertex);
    segment_flags_->write(vertex, static_cast<std::int8_t>(kind));
    segment_param_index_->write(vertex, position);
    inc_curve_type_(kind, 1);
    update_curve_counter_(curve_count_ + 1);
    return position;
}

void Multi_path_impl::rewrite_curve_(std::int64_t vertex, const Segment& curve) {
    // Overwrites the block in place, so one of the right size for this curve's kind must already
    // be allocated.
    Curve_segment_helper::write_in_buffer(*segment_params_, segment_param_index_->read(vertex),
                                          curve);
}

void Multi_path_impl::replace_segment(std::int64_t vertex, const Segment& segment) {
    const std::int64_t path = get_path_index_from_point_index(vertex);
    if (vertex - start_(path) >= get_segment_count(path))
        throw_out_of_range_exception();
    if (segment.is_curve()) {
        // Curves other than cubic Beziers are stored as arcs.
        allocate_curve_(vertex, segment.get_geometry_type() == GEOMETRY_CUBIC_BEZIER
                                    ? segment_bezier
                                    : segment_arc);
        rewrite_curve_(vertex, segment);
    } else {
        make_line_(vertex);
    }
    // Either branch may have left an unused block. Compaction moves the live ones, so an offset
    // read before this call may no longer hold.
    check_compact_segment_params_();
    mark_changed_();
}

// Copies the curves among `count` segments of another geometry.
void Multi_path_impl::copy_curves_(std::int64_t at, const Multi_path_impl& source,
                                   std::int64_t first, std::int64_t count) {
    for (std::int64_t i = 0; source.curve_count_ > 0 && i < count; ++i) {
        const int kind = source.kind_(first + i);
        if (kind == segment_line)
            continue;
        const std::int64_t position = allocate_curve_(at + i, kind);
        // The values are copied raw, without building segments. Both data pointers are taken after
        // allocate_curve_, whose resize may move the array, which matters when the source is this
        // geometry.
        std::copy_n(source.segment_params_->data() + source.segment_param_index_->read(first + i),
                    Curve_segment_helper::size_in_buffer(kind), segment_params_->data() + position);
    }
}

bool Multi_path_impl::check_compact_segment_params_() {
    // What the live curves take, worked out from the counts per kind; those must be right for the
    // limit below to make sense.
    const std::int64_t needed =
        arc_count_ * Curve_segment_helper::size_in_buffer(segment_arc) +
        bezier_count_ * Curve_segment_helper::size_in_buffer(segment_bezier);
    // Compacts only when the store exceeds all three limits, so that small or mostly live stores
    // are not copied for little gain. With 10 vertices and 16 live values the limits are 20, 24
    // and 10, so it takes more than 24 values.
    if (!segment_params_ ||
        segment_params_->size() <= std::max({2 * point_count_, needed * 3 / 2, std::int64_t{10}}))
        return false;
    force_compact_segment_params_();
    return true;
}

void Multi_path_impl::force_compact_segment_params_() {
    if (!segment_params_)
        return;
    std::int64_t total = 0;
    // Measured from the kinds themselves, not the counters. A line takes 0 values.
    for (std::int64_t vertex = 0; vertex < point_count_; ++vertex)
        total += Curve_segment_helper::size_in_buffer(kind_(vertex));
    auto compact = Attribute_stream_base::create_double_stream(total);
    // Doubles as the write position below and ends equal to total.
    curve_parameter_count_ = 0;
    for (std::int64_t vertex = 0; vertex < point_count_; ++vertex) {
        const int size = Curve_segment_helper::size_in_buffer(kind_(vertex));
        if (size == 0)
            continue;
        // Blocks are laid out in vertex order. Curves of 4 and 6 values at offsets 10 and 0 move
        // to 0 and 4. The old offset is read here before the next statement replaces it, and the
        // old stream must live until the loop is done.
        std::copy_n(segment_params_->data() + segment_param_index_->read(vertex), size,
                    compact->data() + curve_parameter_count_);
        segment_param_index_->write(vertex, curve_parameter_count_);
        curve_parameter_count_ += size;
    }
    segment_params_ = std::move(compact);
}

} // namespace Vorl_runtimecore::Geometry
