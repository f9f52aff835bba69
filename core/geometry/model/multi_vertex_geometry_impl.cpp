/*
 * Stores vertices as one stream of values per attribute, positions first, and caches what is
 * costly to derive from them. Editing goes through insert_vertices_, erase_vertices_ and the
 * writers, which keep the streams in step and mark the change, except for the helpers that leave
 * the marking to their caller. Readers then find the dirty flags set and rebuild the bounds on
 * demand; these caches are filled in const methods, under cache_mutex_. The slots of
 * other_streams_ follow the description, so the two must be replaced together.
 */
#include "core/geometry/model/multi_vertex_geometry_impl.h"

#include "core/geometry/model/envelope.h"
#include "core/geometry/model/point.h"
#include "core/geometry/model/transformation_3d.h"

namespace Vorl_runtimecore::Geometry {
namespace {

constexpr std::uint32_t both_envelopes_stale = Multi_vertex_geometry_impl::exact_envelope_stale |
                                               Multi_vertex_geometry_impl::loose_envelope_stale;

// The envelopes share their intervals, so neither goes stale alone.
std::uint32_t with_both_envelopes(std::uint32_t flags) {
    // A set that names either envelope gets both flags; a set with neither passes unchanged.
    return flags & both_envelopes_stale ? flags | both_envelopes_stale : flags;
}

// Spare room makes appending cheap; large geometries get little of it in proportion.
std::int64_t vertex_capacity_for(std::int64_t count) {
    // For example, 3 vertices get room for 4, 100 for 200, 129 for 172 and 80000 for 90000.
    if (count <= 4)
        return 4;
    if (count <= 128)
        return 2 * count;
    return count + count / (count <= 65536 ? 3 : 8);
}

void check_vertex_count(std::int64_t count) {
    if (count < 0)
        throw_invalid_argument_exception();
    // The margin of 64 keeps later products, such as two doubles per position or the doubled
    // capacity, within 64 bits.
    if (count > std::numeric_limits<std::int64_t>::max() / 64)
        throw std::bad_alloc();
}

// Calls `visit(attribute index, component count, ordinate)` for every component beyond x and y, in
// the order of a flattened vertex.
template <class Visitor>
void for_each_further_component(const Vertex_description* description, Visitor visit) {
    // Index 0 is the position, whose x and y are handled apart from the rest.
    for (int index = 1; index < description->get_attribute_count(); ++index) {
        const int width =
            Vertex_description::get_component_count(description->get_semantics(index));
        for (int ordinate = 0; ordinate < width; ++ordinate)
            visit(index, width, ordinate);
    }
}

int width_of_attribute(const Vertex_description* description, int index) {
    return Vertex_description::get_component_count(description->get_semantics(index));
}

} // namespace

// Without a description the geometry is plain 2D. Each attribute beyond the position gets a slot,
// which stays null until there are vertices or reserved room.
Multi_vertex_geometry_impl::Multi_vertex_geometry_impl(const Vertex_description* description)
    : description_(description ? description
                               : Vertex_description_designer::get_default_description_2D()),
      other_streams_(description_->get_attribute_count() - 1) {}

void Multi_vertex_geometry_impl::assign_vertex_description(const Vertex_description* description) {
    // Descriptions are compared by address, here as in comparable_ and SetEnvelopeForImport.
    if (description == description_)
        return;
    if (!description)
        throw_invalid_argument_exception();
    // The new slots are filled on the side, so that a failed allocation leaves the geometry
    // unchanged.
    decltype(other_streams_) streams(description->get_attribute_count() - 1);
    for (int index = 1; index < description->get_attribute_count(); ++index) {
        const Semantics semantics = description->get_semantics(index);
        // Streams are matched by attribute, since an index can shift: one that moves from index 1
        // to index 2 goes from slot 0 to slot 1. Attributes missing from the new description are
        // dropped with their values, and new ones get a stream only if there are vertices.
        if (const int old_index = description_->get_attribute_index(semantics); old_index > 0)
            streams[index - 1] = other_streams_[old_index - 1];
        else if (point_count_ > 0)
            streams[index - 1] =
                Attribute_stream_base::create_attribute_stream(semantics, reserved_point_count_);
    }
    other_streams_ = std::move(streams);
    description_ = description;
    notify_modified(all_internal_changed);
}

void Multi_vertex_geometry_impl::throw_if_empty() const {
    if (is_empty())
        throw_Empty_geometry_exception();
}

// Releases the streams but keeps the description, so vertices added later have the same
// attributes. A stream that was handed out lives on with its other holders.
void Multi_vertex_geometry_impl::set_empty() {
    point_count_ = reserved_point_count_ = 0;
    positions_.reset();
    std::ranges::fill(other_streams_, nullptr);
    mark_changed_();
}

void Multi_vertex_geometry_impl::store_stream_(int index,
                                               std::shared_ptr<Attribute_stream_base> stream) {
    // The cast is unchecked: a stream for index 0 must hold doubles. set_attribute_stream_ref
    // ensures this by comparing the persistence.
    if (index == 0)
        positions_ = std::static_pointer_cast<Attribute_stream_of_dbl>(std::move(stream));
    else
        other_streams_[index - 1] = std::move(stream);
}

void Multi_vertex_geometry_impl::grow_streams_(std::int64_t capacity) {
    // Spare positions stay untouched, and so cost no memory until they are used.
    if (!positions_)
        positions_ = Attribute_stream_base::create_double_stream(2 * capacity);
    else if (positions_->size() < 2 * capacity)
        positions_->resize(2 * capacity);
    // Capacity counts vertices while stream sizes count components, hence the width. Streams that
    // are already long enough are left alone, so this never shortens one.
    for (int index = 1; index < description_->get_attribute_count(); ++index) {
        const Semantics semantics = description_->get_semantics(index);
        const std::int64_t size = capacity * width_of_attribute(description_, index);
        if (!has_stream_(index))
            store_stream_(index,
                          Attribute_stream_base::create_attribute_stream(semantics, capacity));
        else if (stream_(index).get_size() < size)
            stream_(index).resize(size, Vertex_description::get_default_value(semantics));
    }
    // Set last: if an allocation above throws, the old capacity still holds, because streams that
    // have already grown merely have spare room.
    reserved_point_count_ = capacity;
}

// Brings the streams back in line after one was replaced from outside. Short or missing ones are
// filled up to the vertex count, then the capacity is measured anew.
void Multi_vertex_geometry_impl::verify_streams_() {
    if (point_count_ > 0) {
        if (!positions_)
            positions_ = Attribute_stream_base::create_double_stream(0);
        // Vertices beyond the end of a short position stream land at (0, 0). grow_streams_ would
        // leave these places unset, so they are filled before it runs.
        if (positions_->size() < 2 * point_count_)
            positions_->resize(2 * point_count_, 0.0);
        grow_streams_(point_count_);
    }
    // The capacity is that of the shortest stream in whole vertices: 20 position values and 8 Z
    // values give min(10, 8) = 8. A missing stream makes it 0.
    std::int64_t capacity = std::numeric_limits<std::int64_t>::max();
    for (int index = 0; index < description_->get_attribute_count(); ++index)
        capacity = has_stream_(index)
                       ? std::min(capacity, stream_(index).get_size() /
                                                width_of_attribute(description_, index))
                       : 0;
    reserved_point_count_ = capacity;
    verify_streams_after_size_change_extra_impl_();
}

void Multi_vertex_geometry_impl::reserve(std::int64_t point_count) {
    // Smaller and negative requests end here, so reserving never shrinks. Unlike insertion, a
    // larger request is met exactly, without spare room.
    if (point_count <= reserved_point_count_)
        return;
    check_vertex_count(point_count);
    grow_streams_(point_count);
}

void Multi_vertex_geometry_impl::resize_impl_(std::int64_t point_count) {
    check_vertex_count(point_count);
    if (point_count == point_count_)
        return;
    // Growing appends vertices with default values. Shrinking only lowers the count and leaves
    // streams and capacity as they are.
    if (point_count > point_count_)
        insert_vertices_(point_count_, point_count - point_count_);
    point_count_ = point_count;
    verify_streams_after_size_change_extra_impl_();
    mark_changed_();
}

// Opens a gap of `count` default vertices before index `at` in every stream. The index is not
// checked here; it must lie between 0 and the vertex count.
void Multi_vertex_geometry_impl::insert_vertices_(std::int64_t at, std::int64_t count) {
    check_vertex_count(count);
    if (count == 0)
        return;
    // A first load of more than 4 vertices is sized exactly, as it is often the whole geometry;
    // later growth gets spare room. Adding 10 to an empty geometry reserves 10, and one more then
    // reserves 22.
    if (const std::int64_t needed = point_count_ + count; needed > reserved_point_count_)
        grow_streams_(point_count_ == 0 && needed > 4 ? needed : vertex_capacity_for(needed));
    for (int index = 0; index < description_->get_attribute_count(); ++index) {
        const int width = width_of_attribute(description_, index);
        const double value =
            Vertex_description::get_default_value(description_->get_semantics(index));
        // Offsets are in components, and the last argument is the used length before the
        // insertion, so point_count_ may only rise after the loop. Inserting 2 vertices at 3 among
        // 5 opens 4 position values at offset 6 of 10.
        stream_(index).insert_range(at * width, value, count * width, point_count_ * width);
    }
    point_count_ += count;
    mark_changed_();
}

// Closes the gap in every stream. The caller has to check the range.
void Multi_vertex_geometry_impl::erase_vertices_(std::int64_t at, std::int64_t count) {
    for (int index = 0; count > 0 && index < description_->get_attribute_count(); ++index) {
        const int width = width_of_attribute(description_, index);
        stream_(index).erase_range(at * width, count * width, point_count_ * width);
    }
    point_count_ -= count;
    // Lowered by the same amount, so that the capacity stays within the streams' length even where
    // erasing shortens them: erasing 2 from 5 vertices with room for 8 leaves 3 with room for 6.
    reserved_point_count_ -= count;
    mark_changed_();
}

// Passing the width as the last argument keeps the components of a vertex in order while the
// vertices change places. The change is not marked here; that is up to the caller.
void Multi_vertex_geometry_impl::reverse_vertices_(std::int64_t at, std::int64_t count) {
    for (int index = 0; count > 1 && index < description_->get_attribute_count(); ++index) {
        const int width = width_of_attribute(description_, index);
        stream_(index).reverse_range(at * width, count * width, width);
    }
}

// Overwrites vertices that already exist, so room must have been made before. `at` counts in this
// geometry and `first` in the source. Marking the change is left to the caller.
void Multi_vertex_geometry_impl::copy_vertices_(std::int64_t at,
                                                const Multi_vertex_geometry_impl& source,
                                                std::int64_t first, std::int64_t count,
                                                bool forward) {
    for (int index = 0; count > 0 && index < description_->get_attribute_count(); ++index) {
        const int width = width_of_attribute(description_, index);
        // The same attribute can have different indices in the two descriptions. One that the
        // source lacks gives a negative index, and its values here stay as they are.
        const int from =
            source.description_->get_attribute_index(description_->get_semantics(index));
        if (from >= 0)
            stream_(index).write_range(at * width, count * width, source.stream_(from),
                                       first * width, forward, width);
    }
}

// Needs a valid index and a point that is not empty; both are checked by the callers. Attributes
// of the point that this description lacks are ignored.
void Multi_vertex_geometry_impl::write_point_(std::int64_t vertex, const Point& point) {
    positions_->write(2 * vertex, point.get_xy());
    const Vertex_description* given = point.get_description();
    const double* value = point.get_attribute_values().data();
    for_each_further_component(given, [&](int given_index, int width, int ordinate) {
        const int index = description_->get_attribute_index(given->get_semantics(given_index));
        if (index > 0)
            stream_(index).write_as_dbl(vertex * width + ordinate, *value);
        // Advances for skipped attributes too, or the values of the following ones would be read
        // from the wrong place.
        ++value;
    });
}

void Multi_vertex_geometry_impl::transform_vertices_(const Transformation_3D& transformation) {
    if (is_empty())
        return;
    // Positions without Z take part with its default value. Adding it can create the stream, so
    // the pointers are fetched afterwards.
    add_attribute(Semantics::Z);
    Point_2D* xy = writable_points_();
    double* z = static_cast<Attribute_stream_of_dbl&>(stream_(1)).data();
    for (std::int64_t i = 0; i < point_count_; ++i) {
        const Point_3D moved = transformation.transform(Point_3D{xy[i].x, xy[i].y, z[i]});
        xy[i] = {moved.x, moved.y};
        z[i] = moved.z;
    }
    mark_changed_();
}

void Multi_vertex_geometry_impl::set_xy(std::int64_t vertex, Point_2D point) {
    check_vertex_(vertex);
    positions_->write(2 * vertex, point);
    mark_changed_();
}

Point_3D Multi_vertex_geometry_impl::get_xyz(std::int64_t vertex) const {
    // Reading Z first also checks the index before the positions are touched.
    const double z = get_attribute_as_dbl(Semantics::Z, vertex, 0);
    return {get_xy(vertex).x, get_xy(vertex).y, z};
}

void Multi_vertex_geometry_impl::set_xyz(std::int64_t vertex, const Point_3D& point) {
    // This call checks the index, adds Z if needed and marks the change, which covers the position
    // written next.
    set_attribute(Semantics::Z, vertex, 0, point.z);
    positions_->write(2 * vertex, Point_2D{point.x, point.y});
}

void Multi_vertex_geometry_impl::get_point_by_val(std::int64_t vertex, Point& point) const {
    check_vertex_(vertex);
    // Once the point has this description, its value array has the same order as the visit below
    // and can be filled straight through.
    point.assign_vertex_description(description_);
    point.set_xy(get_xy(vertex));
    double* value = point.edit_attribute_values().data();
    for_each_further_component(description_, [&](int index, int width, int ordinate) {
        *value++ = stream_(index).read_as_dbl(vertex * width + ordinate);
    });
}

void Multi_vertex_geometry_impl::set_point_by_val(std::int64_t vertex, const Point& point) {
    check_vertex_(vertex);
    // Tested before the merge, so that an empty point does not leave new attributes behind.
    if (point.is_empty())
        throw_invalid_argument_exception();
    merge_vertex_description(point.get_description());
    write_point_(vertex, point);
    mark_changed_();
}

double Multi_vertex_geometry_impl::get_attribute_as_dbl(Semantics semantics, std::int64_t vertex,
                                                        int ordinate) const {
    check_vertex_(vertex);
    check_ordinate(semantics, ordinate);
    const int index = description_->get_attribute_index(semantics);
    if (index < 0)
        return Vertex_description::get_default_value(semantics);
    return stream_(index).read_as_dbl(vertex * width_of_attribute(description_, index) + ordinate);
}

int Multi_vertex_geometry_impl::get_attribute_as_int(Semantics semantics, std::int64_t vertex,
                                                     int ordinate) const {
    return convert_value<int>(get_attribute_as_dbl(semantics, vertex, ordinate));
}

void Multi_vertex_geometry_impl::set_attribute(Semantics semantics, std::int64_t vertex,
                                               int ordinate, double value) {
    check_vertex_(vertex);
    check_ordinate(semantics, ordinate);
    if (!has_attribute(semantics))
        add_attribute(semantics);
    // Looked up only now, because adding the attribute changes the description.
    const int index = description_->get_attribute_index(semantics);
    stream_(index).write_as_dbl(vertex * width_of_attribute(description_, index) + ordinate, value);
    mark_changed_();
}

// Blends all components linearly, with t = 0 giving `from` and t = 1 giving `to`. The point first
// receives the values of `from`, which the loop then mixes: 10 and 20 at t = 0.25 give 12.5.
void Multi_vertex_geometry_impl::interpolate_two_vertices_(std::int64_t from, std::int64_t to,
                                                           double t, Point& point) const {
    // get_point_by_val checks only `from`. Checking `to` ahead of it leaves the point untouched on
    // a bad index.
    check_vertex_(to);
    get_point_by_val(from, point);
    point.set_xy(get_xy(to) * t + get_xy(from) * (1 - t));
    double* value = point.edit_attribute_values().data();
    for_each_further_component(description_, [&](int index, int width, int ordinate) {
        *value = stream_(index).read_as_dbl(to * width + ordinate) * t + *value * (1 - t);
        ++value;
    });
}

std::int64_t Multi_vertex_geometry_impl::end_of_query_(std::int64_t capacity, std::int64_t start,
                                                       std::int64_t end) const {
    // An end beyond the last vertex is clamped. With 10 vertices, a capacity of 4, start 3 and end
    // -1, the result is 7. A start equal to the vertex count is refused unless the geometry is
    // empty, where 0 is accepted.
    end = end < 0 ? point_count_ : std::min(end, point_count_);
    if (start < 0 || capacity < 0 || end < start || (point_count_ > 0 && start >= point_count_))
        throw_invalid_argument_exception();
    return start + std::min(end - start, capacity);
}

std::int64_t Multi_vertex_geometry_impl::query_coordinates(Point_2D* out, std::int64_t capacity,
                                                           std::int64_t start,
                                                           std::int64_t end) const {
    end = end_of_query_(capacity, start, end);
    std::ranges::copy(get_points().subspan(start, end - start), out);
    return end;
}

std::int64_t Multi_vertex_geometry_impl::query_coordinates(Point_3D* out, std::int64_t capacity,
                                                           std::int64_t start,
                                                           std::int64_t end) const {
    end = end_of_query_(capacity, start, end);
    // Z, when present, takes the first slot. In an empty geometry the slot may be null, but then
    // the loop does not run.
    const auto* z = has_attribute(Semantics::Z)
                        ? static_cast<const Attribute_stream_of_dbl*>(other_streams_[0].get())
                        : nullptr;
    for (std::int64_t i = start; i < end; ++i)
        *out++ = {get_xy(i).x, get_xy(i).y, z ? z->read(i) : 0.0};
    return end;
}

int Multi_vertex_geometry_impl::index_of_stream_(Semantics semantics) const {
    // Emptiness is tested first, so an empty geometry reports that error even for an absent
    // attribute.
    throw_if_empty();
    if (!has_attribute(semantics))
        throw_invalid_argument_exception("AttributeStream : Geometry does not have the attribute");
    return description_->get_attribute_index(semantics);
}

std::shared_ptr<Attribute_stream_base>
Multi_vertex_geometry_impl::get_attribute_stream_ref(Semantics semantics) {
    // The result shares ownership with this object: writes through it show here at once, but the
    // cached bounds notice only after notify_modified.
    const int index = index_of_stream_(semantics);
    return index == 0 ? positions_ : other_streams_[index - 1];
}

std::shared_ptr<const Attribute_stream_base>
Multi_vertex_geometry_impl::get_attribute_stream_ref(Semantics semantics) const {
    const int index = index_of_stream_(semantics);
    return index == 0 ? positions_ : other_streams_[index - 1];
}

void Multi_vertex_geometry_impl::set_attribute_stream_ref(
    Semantics semantics, std::shared_ptr<Attribute_stream_base> stream) {
    // The value type must fit the attribute, since other methods cast streams without checking. A
    // null stream is accepted; if there are vertices, verify_streams_ creates a new one in its
    // place.
    if (stream && stream->get_persistence() != Vertex_description::get_persistence(semantics))
        throw_invalid_argument_exception();
    // Gives the attribute an index, without which there is no slot to store the stream in.
    add_attribute(semantics);
    store_stream_(description_->get_attribute_index(semantics), std::move(stream));
    notify_modified(coordinates_changed | streams_unchecked);
}

bool Multi_vertex_geometry_impl::attribute_stream_is_allocated_(Semantics semantics) const {
    throw_if_empty();
    return has_attribute(semantics);
}

void Multi_vertex_geometry_impl::notify_modified(std::uint32_t flags) {
    if (flags == all_changed)
        notify_modified_all_impl_();
    // streams_unchecked is only a request to run verify_streams_ and is not kept as a dirty flag.
    mark_changed_(with_both_envelopes(flags) & ~streams_unchecked);
    if (flags & streams_unchecked)
        verify_streams_();
}

void Multi_vertex_geometry_impl::set_dirty_flag_protected_(std::uint32_t flags, bool set) const {
    // Setting widens to both envelopes, but clearing takes the flags literally, so the exact box
    // can stay stale after the loose one is computed. Release order makes results written before
    // the clearing visible to a thread that reads the flag with acquire order.
    if (set)
        dirty_flags_.fetch_or(with_both_envelopes(flags), std::memory_order_release);
    else
        dirty_flags_.fetch_and(~flags, std::memory_order_release);
}

// The parameter has no effect here: a box around the vertices is already exact as long as there
// are no curves.
Envelope_2D Multi_vertex_geometry_impl::calculate_envelope_2D(bool) const {
    Envelope_2D box;
    box.set_from_points(get_points());
    return box;
}

// Yields one interval per component beyond x and y, in the order of for_each_further_component, on
// which readers of intervals_ rely.
std::vector<Envelope_1D> Multi_vertex_geometry_impl::calculate_intervals_() const {
    std::vector<Envelope_1D> intervals;
    for_each_further_component(description_, [&](int index, int width, int ordinate) {
        Envelope_1D interval;
        for (std::int64_t i = 0; i < point_count_; ++i)
            interval.merge(stream_(index).read_as_dbl(i * width + ordinate));
        intervals.push_back(interval);
    });
    return intervals;
}

void Multi_vertex_geometry_impl::update_bounds_(bool exact) const {
    // Without curves the two boxes are the same, so one pass settles both.
    exact = exact || !has_curves_();
    const Envelope_2D box = calculate_envelope_2D(exact);
    std::vector<Envelope_1D> intervals;
    if (has_dirty_flag_protected_(loose_envelope_stale))
        intervals = calculate_intervals_();

    // The scan over the vertices is done before locking, so the lock is held only to store
    // results. Threads may compute the same bounds twice, but the flags are tested again here and
    // the first result stays. References that cached_box_ has already returned are therefore not
    // overwritten.
    const std::scoped_lock lock(cache_mutex_);
    if (has_dirty_flag_protected_(loose_envelope_stale)) {
        loose_box_ = box;
        intervals_ = std::move(intervals);
    }
    if (exact && has_dirty_flag_protected_(exact_envelope_stale))
        exact_box_ = box;
    // Cleared only after the values are stored, since readers skip the update as soon as the flag
    // is gone.
    set_dirty_flag_protected_(exact ? both_envelopes_stale : std::uint32_t{loose_envelope_stale},
                              false);
}

const Envelope_2D& Multi_vertex_geometry_impl::cached_box_(bool exact) const {
    if (has_dirty_flag_protected_(exact ? exact_envelope_stale : loose_envelope_stale))
        update_bounds_(exact);
    // An exact box that is up to date also serves requests for a loose one. The loose box is
    // returned only while the exact one is stale.
    return has_dirty_flag_protected_(exact_envelope_stale) ? loose_box_ : exact_box_;
}

Envelope_3D Multi_vertex_geometry_impl::cached_box_3D_(bool exact) const {
    // This call must precede the use of intervals_, which it refreshes. Without Z the box lies
    // flat at 0.
    const Envelope_2D& box = cached_box_(exact);
    if (box.is_empty())
        return {};
    const Envelope_1D z = has_attribute(Semantics::Z) ? intervals_[0] : Envelope_1D{0, 0};
    return {box.xmin, box.ymin, z.vmin, box.xmax, box.ymax, z.vmax};
}

Envelope_1D Multi_vertex_geometry_impl::query_interval(Semantics semantics, int ordinate) const {
    if (is_empty())
        return {};
    check_ordinate(semantics, ordinate);
    const int index = description_->get_attribute_index(semantics);
    if (index < 0) {
        const double value = Vertex_description::get_default_value(semantics);
        return {value, value};
    }
    // Needed for other attributes as well, because the same update fills intervals_.
    const Envelope_2D& box = cached_box_(true);
    // The offset counts the values of a flattened vertex, including x and y, which have no entry
    // in intervals_. Z at offset 2 thus finds entry 0.
    if (index > 0)
        return intervals_[description_->get_point_attribute_offset_(index) - 2 + ordinate];
    return ordinate == 0 ? Envelope_1D{box.xmin, box.xmax} : Envelope_1D{box.ymin, box.ymax};
}

void Multi_vertex_geometry_impl::query_envelope(Envelope& envelope) const {
    // The temporary carries this description over to the result, whose further intervals are then
    // set in the order in which they were cached.
    Envelope(description_, cached_box_(true)).copy_to(envelope);
    if (envelope.is_empty())
        return;
    auto interval = intervals_.cbegin();
    for_each_further_component(description_, [&](int index, int, int ordinate) {
        envelope.set_interval(description_->get_semantics(index), ordinate, *interval++);
    });
}

// Adopts bounds that are already known, so that the vertices need not be scanned. The values are
// not compared with the vertices, so the caller answers for them.
void Multi_vertex_geometry_impl::SetEnvelopeForImport(const Envelope& envelope) {
    if (envelope.get_description() != description_)
        throw_invalid_argument_exception();
    if (envelope.is_empty() || is_empty())
        return;
    intervals_.clear();
    for_each_further_component(description_, [&](int index, int, int ordinate) {
        intervals_.push_back(envelope.query_interval(description_->get_semantics(index), ordinate));
    });
    exact_box_ = loose_box_ = envelope.get_box();
    set_dirty_flag_protected_(both_envelopes_stale, false);
}

int Multi_vertex_geometry_impl::get_is_simple(double tolerance, double& recorded_tolerance) const {
    recorded_tolerance = 0;
    if (has_dirty_flag_protected_(simplicity_unknown))
        return -1;
    const std::scoped_lock lock(cache_mutex_);
    // Flags and tolerance belong together, so they are read under the lock after the quick test
    // above. A result recorded for 0.01 also answers for 0.005 but not for 0.02; the negated
    // comparison rejects NaN too.
    if (has_dirty_flag_protected_(simplicity_unknown) || !has_dirty_flag_protected_(simple_weak) ||
        !(simple_tolerance_ >= tolerance))
        return -1;
    recorded_tolerance = simple_tolerance_;
    return has_dirty_flag_protected_(simple_strong) ? 2 : 1;
}

void Multi_vertex_geometry_impl::set_is_simple(int kind, double tolerance,
                                               bool keep_ogc_flags) const {
    // The range is checked because kind + 1 is used as an index below.
    if (kind < -1 || kind > 2)
        throw_internal_error_exception();
    constexpr std::uint32_t bits_of_kind[] = {simplicity_unknown | ogc_flags_stale, 0, simple_weak,
                                              simple_weak | simple_strong};
    const std::uint32_t bits = bits_of_kind[kind + 1];
    const std::scoped_lock lock(cache_mutex_);
    simple_tolerance_ = tolerance;
    set_dirty_flag_protected_(keep_ogc_flags ? bits : bits | ogc_flags_stale, true);
    // Removes the bits of the other kinds. Kind 1, for example, sets simple_weak and clears
    // simplicity_unknown and simple_strong.
    set_dirty_flag_protected_((simplicity_unknown | simple_weak | simple_strong) & ~bits, false);
}

Geometry_accelerators& Multi_vertex_geometry_impl::ensure_accelerators_() {
    if (!accelerators_)
        accelerators_ = std::make_shared<Geometry_accelerators>();
    return *accelerators_;
}

void Multi_vertex_geometry_impl::copy_to(Geometry& destination) const {
    // Stricter than copy_to_unsafe, which also copies between different kinds of multi-path.
    if (destination.get_geometry_type() != get_geometry_type())
        throw_invalid_argument_exception();
    copy_to_unsafe(*destination.get_impl_());
}

void Multi_vertex_geometry_impl::copy_to_unsafe(Multi_vertex_geometry_impl& destination) const {
    if (&destination == this)
        return;
    if (is_multi_path(get_geometry_type()) != is_multi_path(destination.get_geometry_type()))
        throw_invalid_argument_exception();
    // Emptying first drops the old streams before slots and description are replaced, so at no
    // point do old values stand under a new description.
    destination.set_empty();
    try {
        destination.other_streams_.resize(other_streams_.size());
        destination.description_ = description_;
        // Clones only the used part of each stream. The copy has no spare room, hence its capacity
        // equals its vertex count.
        for (int index = 0; point_count_ > 0 && index < description_->get_attribute_count();
             ++index)
            destination.store_stream_(index,
                                      stream_(index).restricted_clone(
                                          point_count_ * width_of_attribute(description_, index)));
        destination.point_count_ = destination.reserved_point_count_ = point_count_;

        const bool same_type = get_geometry_type() == destination.get_geometry_type();
        if (accelerators_ && same_type)
            destination.ensure_accelerators_() = *accelerators_;

        // Threads reading the source may be filling its caches at the same moment, so flags and
        // boxes are copied as one consistent set.
        const std::scoped_lock lock(cache_mutex_);
        // Cached bounds remain valid in the copy and keep their flags. What depends on the
        // geometry type, such as simplicity and ring areas, is marked for recomputation when the
        // types differ.
        destination.dirty_flags_.store(
            dirty_flags_.load(std::memory_order_relaxed) | ogc_flags_stale |
                (same_type ? 0 : std::uint32_t{simplicity_unknown | ring_areas_stale}),
            std::memory_order_relaxed);
        destination.exact_box_ = exact_box_;
        destination.loose_box_ = loose_box_;
        destination.intervals_ = intervals_;
        destination.simple_tolerance_ = simple_tolerance_;
        copy_to_impl_(destination);
    } catch (...) {
        // A copy that fails halfway leaves the destination empty, never partly filled.
        destination.set_empty();
        throw;
    }
}

// The other's storage, if it has as many vertices of the same description.
const Multi_vertex_geometry_impl*
Multi_vertex_geometry_impl::comparable_(const Geometry& other) const {
    const Multi_vertex_geometry_impl* storage = other.get_impl_();
    return storage && storage->description_ == description_ && storage->point_count_ == point_count_
               ? storage
               : nullptr;
}

bool Multi_vertex_geometry_impl::equals(const Geometry& other) const {
    const Multi_vertex_geometry_impl* storage = comparable_(other);
    // Null means not comparable and gives false. The same object, or two empty ones with the same
    // description, are equal without looking at streams, which may be null. The geometry type is
    // not compared here; Multi_vertex_geometry does that before calling.
    if (!storage || storage == this || is_empty())
        return storage != nullptr;
    for (int index = 0; index < description_->get_attribute_count(); ++index)
        if (!stream_(index).equals(storage->stream_(index), 0,
                                   point_count_ * width_of_attribute(description_, index)))
            return false;
    return equals_impl_(*storage);
}

bool Multi_vertex_geometry_impl::equals(const Geometry& other, double tolerance) const {
    const Multi_vertex_geometry_impl* storage = comparable_(other);
    if (!storage || storage == this || is_empty())
        return storage != nullptr;
    // Runs like the exact comparison, with the tolerance passed on to each stream and to the check
    // of the derived class.
    for (int index = 0; index < description_->get_attribute_count(); ++index)
        if (!stream_(index).equals(storage->stream_(index), 0,
                                   point_count_ * width_of_attribute(description_, index),
                                   tolerance))
            return false;
    return equals_impl_tol_(*storage, tolerance);
}

std::unique_ptr<Geometry> Multi_vertex_geometry_impl::clone() const {
    // Storage is duplicated with create_instance and copy_to_unsafe, and exchanged by the geometry
    // that owns it, so neither this method nor swap is supported on it.
    throw_internal_error_exception();
}

void Multi_vertex_geometry_impl::swap(Geometry&) {
    throw_internal_error_exception();
}

std::int32_t Multi_vertex_geometry_impl::get_hash_code() const {
    // Starts from the set of attributes and chains the streams in index order. Only used values
    // count, so spare capacity does not change the hash.
    std::int64_t hash = description_->get_semantics_mask();
    for (int index = 0; point_count_ > 0 && index < description_->get_attribute_count(); ++index)
        hash = stream_(index).calculate_hash_impl(
            hash, 0, point_count_ * width_of_attribute(description_, index));
    return static_cast<std::int32_t>(hash) ^ get_hash_code_impl_();
}

std::int64_t Multi_vertex_geometry_impl::estimate_memory_size() const {
    // Slots are counted by capacity, and intervals as one per component beyond x and y, whether or
    // not they have been computed yet.
    std::int64_t bytes = sizeof(*this) + other_streams_.capacity() * sizeof(other_streams_[0]) +
                         (description_->get_total_component_count() - 2) * sizeof(Envelope_1D);
    for (int index = 0; index < description_->get_attribute_count(); ++index)
        if (has_stream_(index))
            bytes += stream_(index).estimate_memory_size();
    return accelerators_ ? bytes + accelerators_->estimate_memory_size() : bytes;
}

} // namespace Vorl_runtimecore::Geometry
