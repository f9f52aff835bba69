/*
 * Keeps geometries, paths and vertices in pools of records linked by handle, and edits them by
 * relinking. A new vertex gets its defaults in `new_vertex_`, then `link_new_vertex_` puts it into
 * its path and raises the counts of path and geometry; removal undoes this and leaves the handle
 * for reuse. Attributes, weights and curves lie outside the records, in arrays indexed by vertex
 * handle, so a reused handle needs them reset. All attribute rows share one layout;
 * `merge_description_` rebuilds them when a write brings in a new attribute, which invalidates
 * pointers into them.
 */
#include "core/geometry/topology/edit_shape.h"

#include "core/geometry/model/line.h"
#include "core/geometry/model/point.h"
#include "core/geometry/model/transformation_2d.h"

#include <algorithm>

namespace Vorl_runtimecore::Geometry {
namespace {

// Where an attribute begins in a row of components beyond x and y.
int offset_in_row(const Vertex_description* description, Semantics semantics) {
    // The description counts x and y as components 0 and 1, which rows leave out: an attribute at
    // offset 3 there begins at 1 in the row.
    return description->get_point_attribute_offset_(description->get_attribute_index(semantics)) -
           2;
}

// `to` must have every attribute of `from`.
void widen_row(const Vertex_description* from, const double* source, const Vertex_description* to,
               double* target) {
    // Skips the position, which is kept in the vertex record and has no place in a row.
    for (const Semantics semantics : from->get_attributes().subspan(1)) {
        std::copy_n(source + offset_in_row(from, semantics),
                    Vertex_description::get_component_count(semantics),
                    target + offset_in_row(to, semantics));
    }
}

} // namespace

Edit_shape::Vertex_iterator::Vertex_iterator(const Edit_shape& shape, bool multi_paths_only)
    : shape_(&shape), geometry_(shape.get_first_geometry()), multi_paths_only_(multi_paths_only) {
    if (geometry_ != -1)
        enter_(shape.get_first_path(geometry_));
}

// `first_call_` is left out on purpose: it starts as true again, so that `next` returns the
// current vertex before moving on. A defaulted copy would lose this.
Edit_shape::Vertex_iterator::Vertex_iterator(const Vertex_iterator& other)
    : shape_(other.shape_), geometry_(other.geometry_), path_(other.path_), vertex_(other.vertex_),
      first_vertex_(other.first_vertex_), multi_paths_only_(other.multi_paths_only_) {}

// Stops at the first vertex of the first path that has any, looking from `path` to the end of the
// geometry and then through the later ones. -1 for `path` means that the current geometry is used
// up.
void Edit_shape::Vertex_iterator::enter_(Handle path) {
    while (geometry_ != -1) {
        if (!multi_paths_only_ || Geometry::is_multi_path(shape_->get_geometry_type(geometry_))) {
            for (path_ = path; path_ != -1; path_ = shape_->get_next_path(path_)) {
                vertex_ = first_vertex_ = shape_->get_first_vertex(path_);
                if (vertex_ != -1)
                    return;
            }
        }
        geometry_ = shape_->get_next_geometry(geometry_);
        path = geometry_ == -1 ? -1 : shape_->get_first_path(geometry_);
    }
    // `geometry_` is -1 as well by now, and with no vertex `next` goes on returning -1.
    path_ = vertex_ = -1;
}

int Edit_shape::User_indices::create() {
    // `remove` leaves an emptied, unused column in place, so the indices of the others stay valid
    // and a reused one reads -1 for every record.
    auto column = std::ranges::find(columns, false, &Column::used);
    if (column == columns.end())
        column = columns.emplace(column);
    column->used = true;
    return static_cast<int>(column - columns.begin());
}

void Edit_shape::User_indices::grow(int index, std::size_t size) {
    // Fills with -1, the value for "not set". `set_index` passes the number of records, so one
    // growth serves all handles given out so far.
    columns[index].values.resize(size, -1);
}

void Edit_shape::User_indices::reset(Handle record) {
    for (Column& column : columns) {
        // A shorter column already reads as -1 for this record.
        if (record < std::ssize(column.values))
            column.values[record] = -1;
    }
}

template <class Record>
Edit_shape::Handle Edit_shape::Pool<Record>::acquire() {
    if (released.empty()) {
        // Handles are stored as `Link`, so the greatest one given out must fit in it.
        if (std::ssize(records) == std::numeric_limits<Link>::max())
            throw std::bad_alloc();
        // May move all records: take references to a record only after acquiring, never across it.
        records.emplace_back();
        return std::ssize(records) - 1;
    }
    const Handle handle = released.back();
    released.pop_back();
    // Clearing happens here and not on release, so a released record can still be read until its
    // handle is reused. `clear_path` and `remove_path` depend on that.
    records[handle] = {};
    indices.reset(handle);
    return handle;
}

template <class Record>
std::int64_t Edit_shape::Pool<Record>::memory_size() const {
    std::size_t bytes = records.capacity() * sizeof(Record) + released.capacity() * sizeof(Link);
    for (const User_indices::Column& column : indices.columns)
        bytes += sizeof column + column.values.capacity() * sizeof(std::int64_t);
    return bytes;
}

std::int64_t Edit_shape::estimate_memory_size() const {
    // Counts the pointers to the curves, but not the segments they point to.
    return sizeof *this + vertices_.memory_size() + paths_.memory_size() +
           geometries_.memory_size() +
           (attributes_.capacity() + weights_.capacity()) * sizeof(double) +
           curves_.capacity() * sizeof(curves_[0]);
}

void Edit_shape::merge_description_(const Vertex_description* description) {
    if (!description || description_->has_attributes_from(description))
        return;
    const Vertex_description* merged =
        Vertex_description_designer::get_merged_vertex_description(description_, description);
    const std::span defaults = merged->get_default_point_attributes_().subspan(2);
    // Released vertices get a row too, because a row is found by multiplying the handle: with 2
    // components per row, vertex 3 begins at 6.
    std::vector<double> rows(vertices_.records.size() * defaults.size());
    for (Handle vertex = 0; vertex < get_vertex_index_limit(); ++vertex) {
        double* row = rows.data() + vertex * defaults.size();
        std::ranges::copy(defaults, row);
        // Defaults come first, so that attributes new to the shape keep them while the old values
        // are written over the rest. `row_` still needs the old row size here, hence the members
        // change only after the loop.
        widen_row(description_, row_(vertex), merged, row);
    }
    attributes_ = std::move(rows);
    description_ = merged;
    row_size_ = static_cast<int>(defaults.size());
}

Edit_shape::Handle Edit_shape::create_geometry(Geometry_type type,
                                               const Vertex_description* description) {
    merge_description_(description);
    const Handle geometry = geometries_.acquire();
    geometries_[geometry].type = type;
    geometries_[geometry].prev = link_(last_geometry_);
    if (last_geometry_ == -1)
        first_geometry_ = geometry;
    else
        geometries_[last_geometry_].next = link_(geometry);
    return last_geometry_ = geometry;
}

Edit_shape::Handle Edit_shape::remove_geometry(Handle geometry) {
    // Each `remove_path` gives back the vertices and returns the path that followed, so the loop
    // never steps from a path that it has yet to remove.
    for (Handle path = get_first_path(geometry); path != -1;)
        path = remove_path(path);
    const Link prev = geometries_[geometry].prev, next = geometries_[geometry].next;
    if (prev == -1)
        first_geometry_ = next;
    else
        geometries_[prev].next = next;
    if (next == -1)
        last_geometry_ = prev;
    else
        geometries_[next].prev = prev;
    geometries_.release(geometry);
    return next;
}

void Edit_shape::recount_geometry_(Handle geometry) {
    Geometry_record& record = geometries_[geometry];
    record.paths = record.points = 0;
    for (Handle path = record.first; path != -1; path = get_next_path(path)) {
        ++record.paths;
        record.points += get_path_size(path);
    }
}

bool Edit_shape::has_point_features() const {
    for (Handle g = first_geometry_; g != -1; g = get_next_geometry(g)) {
        if (!Geometry::is_multi_path(get_geometry_type(g)))
            return true;
    }
    return false;
}

Envelope_2D Edit_shape::get_envelope_2D() const {
    Envelope_2D box;
    Vertex_iterator vertices = query_vertex_iterator();
    for (Handle vertex; (vertex = vertices.next()) != -1;)
        box.merge(get_xy(vertex));
    return box;
}

void Edit_shape::apply_transformation(const Transformation_2D& transformation) {
    // Runs over released records too, which does no harm: `acquire` clears them before reuse.
    for (Vertex& vertex : vertices_.records)
        vertex.xy = transformation.transform(vertex.xy);
    // Curves hold their own coordinates, and writing `xy` directly bypasses `set_xy`, which would
    // have moved their ends.
    for (const std::shared_ptr<Segment>& curve : curves_) {
        if (curve)
            curve->apply_transformation(transformation);
    }
}

void Edit_shape::link_path_(Handle geometry, Handle before, Handle path) {
    Geometry_record& owner = geometries_[geometry];
    Path& record = paths_[path];
    record.geometry = link_(geometry);
    record.next = link_(before);
    // Puts the path in the place of the old predecessor and fetches that predecessor in one step.
    // Inserting P before B in A, B sets B's `prev` to P and P's to A; the next line then sets A's
    // `next` to P.
    record.prev = std::exchange(before == -1 ? owner.last : paths_[before].prev, link_(path));
    (record.prev == -1 ? owner.first : paths_[record.prev].next) = link_(path);
    ++owner.paths;
    // Zero for a new path, but `move_path` brings one that may have vertices.
    owner.points += record.size;
}

// Leaves the counts of the geometry and the path's own links as they are; callers adjust the
// counts.
void Edit_shape::unlink_path_(Handle path) {
    const Path& record = paths_[path];
    Geometry_record& owner = geometries_[record.geometry];
    (record.prev == -1 ? owner.first : paths_[record.prev].next) = record.next;
    (record.next == -1 ? owner.last : paths_[record.next].prev) = record.prev;
}

Edit_shape::Handle Edit_shape::insert_path(Handle geometry, Handle before) {
    // Checked before anything is acquired, so a throw leaves the shape unchanged.
    if (before != -1 && get_geometry_from_path(before) != geometry)
        throw_invalid_argument_exception();
    const Handle path = paths_.acquire();
    link_path_(geometry, before, path);
    return path;
}

void Edit_shape::set_closed_path(Handle path, bool closed) {
    if (is_closed_path(path) == closed)
        return;
    // An empty path only changes its flag; `link_new_vertex_` reads that flag and makes the first
    // vertex a ring of its own.
    if (const Path& record = paths_[path]; record.first != -1) {
        vertices_[record.last].next = closed ? record.first : -1;
        vertices_[record.first].prev = closed ? record.last : -1;
        // The last vertex's segment is the closing one: it is new when closing and gone when
        // opening, so no curve may stay on it.
        straighten_segment(record.last);
    }
    set_flag_(path, path_closed, closed);
}

void Edit_shape::close_all_paths(Handle geometry) {
    if (get_geometry_type(geometry) == Geometry::GEOMETRY_POLYGON)
        return;
    if (!Geometry::is_linear(get_geometry_type(geometry)))
        throw_invalid_argument_exception();
    for (Handle path = get_first_path(geometry); path != -1; path = get_next_path(path))
        set_closed_path(path, true);
}

void Edit_shape::move_path(Handle geometry, Handle before, Handle path) {
    if (path == -1)
        throw_invalid_argument_exception();
    // The path is already where it should go, and linking it before itself would make it its own
    // neighbour.
    if (before == path)
        return;
    unlink_path_(path);
    // The old owner has to be looked up and its counts lowered before `link_path_` overwrites the
    // path's geometry. This also holds when both geometries are the same, as `link_path_` adds the
    // counts again.
    Geometry_record& owner = geometries_[get_geometry_from_path(path)];
    --owner.paths;
    owner.points -= get_path_size(path);
    link_path_(geometry, before, path);
}

void Edit_shape::clear_path(Handle path) {
    // The walk reads the next link of a vertex just freed, which works because releasing only
    // lists the handle.
    for_each_vertex(path, [&](Handle vertex) { free_vertex_(vertex); });
    Path& record = paths_[path];
    geometries_[record.geometry].points -= std::exchange(record.size, 0);
    record.first = record.last = -1;
}

Edit_shape::Handle Edit_shape::remove_path(Handle path) {
    clear_path(path);
    --geometries_[get_geometry_from_path(path)].paths;
    remove_path_only_(path);
    // The record is released, but its `next` is intact until the handle is acquired again.
    return get_next_path(path);
}

void Edit_shape::remove_path_only_(Handle path) {
    unlink_path_(path);
    paths_[path].first = paths_[path].last = -1;
    paths_.release(path);
}

Edit_shape::Handle Edit_shape::insert_closed_path_(Handle geometry, Handle ring_vertex,
                                                   Handle preferred_first,
                                                   bool& contains_preferred) {
    const Handle path = insert_path(geometry, -1);
    Path& record = paths_[path];
    contains_preferred = false;
    Handle vertex = ring_vertex;
    // Needs a closed ring, since only the return to `ring_vertex` ends the loop. The path's size
    // grows here but not the geometry's points, which `recount_geometry_` can set.
    do {
        contains_preferred |= vertex == preferred_first;
        set_path_to_vertex_(vertex, path);
        ++record.size;
        vertex = get_next_vertex(vertex);
    } while (vertex != ring_vertex);
    record.flags = path_closed;
    record.first = link_(contains_preferred ? preferred_first : ring_vertex);
    record.last = vertices_[record.first].prev;
    return path;
}

double Edit_shape::get_ring_area(Handle path) {
    Path& record = paths_[path];
    if (record.flags & path_area_cached)
        return record.area;
    // Returned without caching, so that vertices added later are still measured.
    if (record.first == -1)
        return 0;
    const double base = get_y(record.first); // keeps the products small far from the origin
    double area = 0;
    for_each_vertex(path, [&](Handle vertex) {
        const Handle next = get_next_vertex(vertex);
        if (next == -1)
            return;
        const Point_2D start = get_xy(vertex), step = get_xy(next) - start;
        const Segment* curve = get_segment(vertex);
        // Sums the signed area between each segment and the line y = `base`. For (0,0), (0,1),
        // (1,1), (1,0) only the second step counts, giving 1, as the last runs at y = `base`; the
        // reverse order gives -1. For a curve the helper replaces the triangle term.
        area += (curve ? curve->calculate_area_2D_helper_() : 0.5 * step.x * step.y) +
                (start.y - base) * step.x;
    });
    record.flags |= path_area_cached;
    return record.area = area;
}

Edit_shape::Handle Edit_shape::new_vertex_() {
    const Handle vertex = vertices_.acquire();
    if (has_attributes()) {
        // Changes nothing for a reused handle, whose row exists but holds old values until the
        // defaults are copied in.
        attributes_.resize(vertices_.records.size() * row_size_);
        std::ranges::copy(description_->get_default_point_attributes_().subspan(2), row_(vertex));
    }
    // Beyond the end of the array a weight already reads as 1, so there is no need to grow it.
    if (vertex < std::ssize(weights_))
        weights_[vertex] = 1;
    straighten_segment(vertex);
    return vertex;
}

Edit_shape::Handle Edit_shape::link_new_vertex_(Handle path, Handle before) {
    // Comes before `record` is taken, as a new vertex may move the vertex records.
    const Link vertex = link_(new_vertex_());
    Path& owner = paths_[path];
    Vertex& record = vertices_[vertex];
    record.path = link_(path);
    if (owner.first == -1) {
        owner.first = owner.last = vertex;
        if (owner.flags & path_closed)
            record.prev = record.next = vertex;
    } else {
        record.prev = before == -1 ? owner.last : vertices_[before].prev;
        // When appending, the old last vertex's `next` is the first vertex in a ring and -1 in an
        // open path, so one line serves both. Adding C to the ring A, B gives C the neighbours B
        // and A.
        record.next = before == -1 ? vertices_[owner.last].next : link_(before);
        if (record.prev != -1)
            vertices_[record.prev].next = vertex;
        if (record.next != -1)
            vertices_[record.next].prev = vertex;
        if (before == -1)
            owner.last = vertex;
        else if (before == owner.first)
            owner.first = vertex;
    }
    ++owner.size;
    ++geometries_[owner.geometry].points;
    return vertex;
}

Edit_shape::Handle Edit_shape::insert_vertex_(Handle path, Handle before, const Point* point) {
    // Thrown before a vertex is linked, so the path stays as it was.
    if (point && point->is_empty())
        throw_invalid_argument_exception();
    const Handle vertex = link_new_vertex_(path, before);
    if (point)
        set_point(vertex, *point);
    return vertex;
}

Edit_shape::Handle Edit_shape::add_point(Handle path, Point_2D point) {
    const Handle vertex = link_new_vertex_(path, -1);
    // Set after linking, so that a curve arriving from the previous vertex is fitted to the new
    // end.
    set_xy(vertex, point);
    return vertex;
}

Edit_shape::Handle Edit_shape::add_vertex(Handle path, Handle vertex) {
    const Handle copy = add_point(path, get_xy(vertex));
    // Weight, user indices and curve are not copied; `transfer_all_data_to_the_vertex` handles the
    // first two.
    copy_attributes(vertex, copy);
    return copy;
}

Edit_shape::Handle Edit_shape::remove_vertex(Handle vertex, bool keep_left) {
    const Vertex& record = vertices_[vertex];
    Path& owner = paths_[record.path];
    // The size decides, not the links: in a ring of one the vertex is its own neighbour. The ends
    // are moved here because `remove_vertex_internal_` does not touch the path.
    if (owner.first == vertex)
        owner.first = owner.size > 1 ? record.next : -1;
    if (owner.last == vertex)
        owner.last = owner.size > 1 ? record.prev : -1;
    --owner.size;
    --geometries_[owner.geometry].points;
    return remove_vertex_internal_(vertex, keep_left);
}

Edit_shape::Handle Edit_shape::remove_vertex_internal_(Handle vertex, bool keep_left) {
    const Link prev = vertices_[vertex].prev, next = vertices_[vertex].next;
    if (prev != -1)
        vertices_[prev].next = next;
    if (next != -1)
        vertices_[next].prev = prev;
    if (has_curves() && prev != -1) {
        // The joined segment is stored at `prev`. It vanishes if nothing follows, and is straight
        // if the leaving segment is to be kept and has no curve.
        if (next == -1 || (!keep_left && !get_segment(vertex)))
            straighten_segment(prev);
        else if (!keep_left)
            set_curve_(prev, std::move(curves_[vertex]));
        // Whichever curve was kept ends or starts at the removed vertex, so it is stretched.
        // Removing B from A, B, C without `keep_left` moves B's curve to A and makes it run from A
        // to C.
        if (get_segment(prev))
            curves_[prev]->set_ends_xy(get_xy(prev), get_xy(next));
    }
    free_vertex_(vertex);
    return next;
}

void Edit_shape::reverse_ring_internal_(Handle vertex) {
    Handle current = vertex;
    do {
        Vertex& record = vertices_[current];
        std::swap(record.prev, record.next);
        // After the swap `prev` holds the former next vertex, so the walk continues in the old
        // direction. The path's first and last are not updated.
        current = record.prev;
    } while (current != vertex);
}

bool Edit_shape::ring_parentage_check_internal_(Handle a, Handle b) const {
    // Walks from both at once. On one ring, one walk meets the other's start before returning to
    // its own; on separate rings of 3 and 1000 vertices the answer comes after 3 steps. Both must
    // be closed, as -1 is not checked; equal handles give true at once.
    for (Handle from_a = a, from_b = b; from_a != b && from_b != a;) {
        from_a = get_next_vertex(from_a);
        from_b = get_next_vertex(from_b);
        if (from_a == a || from_b == b)
            return false;
    }
    return true;
}

void Edit_shape::query_point(Handle vertex, Point& point) const {
    point.assign_vertex_description(description_);
    point.set_xy(get_xy(vertex));
    std::copy_n(row_(vertex), row_size_, point.edit_attribute_values().data());
}

void Edit_shape::set_point(Handle vertex, const Point& point) {
    set_xy(vertex, point.get_xy());
    // Must come before `row_` is called: it adds what `widen_row` requires of the target and may
    // replace the array of rows.
    merge_description_(point.get_description());
    widen_row(point.get_description(), point.get_attribute_values().data(), description_,
              row_(vertex));
}

double Edit_shape::get_attribute_as_dbl(Semantics semantics, Handle vertex, int ordinate) const {
    check_ordinate(semantics, ordinate);
    if (semantics == Semantics::POSITION)
        return ordinate == 0 ? get_x(vertex) : get_y(vertex);
    // Reading an attribute that the shape lacks gives its default and does not add it, unlike
    // `set_attribute`.
    if (!description_->has_attribute(semantics))
        return Vertex_description::get_default_value(semantics);
    return row_(vertex)[offset_in_row(description_, semantics) + ordinate];
}

void Edit_shape::set_attribute(Semantics semantics, Handle vertex, int ordinate, double value) {
    check_ordinate(semantics, ordinate);
    if (semantics == Semantics::POSITION)
        return set_xy(vertex, ordinate == 0 ? value : get_x(vertex),
                      ordinate == 0 ? get_y(vertex) : value);
    // The first write of a new attribute rebuilds every row, and the other vertices get its
    // default.
    merge_description_(
        Vertex_description_designer::get_merged_vertex_description(description_, semantics));
    row_(vertex)[offset_in_row(description_, semantics) + ordinate] = value;
}

void Edit_shape::copy_attributes(Handle from, Handle to) {
    if (from != to)
        std::copy_n(row_(from), row_size_, row_(to));
}

void Edit_shape::set_weight(Handle vertex, double weight) {
    if (vertex >= std::ssize(weights_)) {
        // Written as a negation so that NaN is dropped too. A weight of 1 or less needs no entry,
        // as a missing one reads as 1.
        if (!(weight > 1))
            return;
        weights_.resize(vertices_.records.size(), 1.0);
    }
    weights_[vertex] = weight > 1 ? weight : 1;
}

void Edit_shape::transfer_all_data_to_the_vertex(Handle from, Handle to) {
    // Replaces the weight of `to` and does not add to it; a caller that merges vertices has to sum
    // the two itself.
    set_weight(to, get_weight(from));
    for (int index = 0; index < std::ssize(vertices_.indices.columns); ++index) {
        // An index unset on `from` leaves the value on `to`. Removed columns read -1 and are
        // passed over as well.
        if (const std::int64_t value = get_user_index(from, index); value != -1)
            set_user_index(to, index, value);
    }
}

void Edit_shape::set_curve_(Handle vertex, std::shared_ptr<Segment> curve) {
    if (vertex >= std::ssize(curves_)) {
        // Avoids creating the array just to store "straight", so `has_curves` stays false and
        // `set_xy` keeps its short way for shapes without curves.
        if (!curve)
            return;
        curves_.resize(vertices_.records.size());
    }
    curves_[vertex] = std::move(curve);
}

void Edit_shape::fit_curves_to_(Handle vertex) {
    if (get_segment(vertex))
        curves_[vertex]->set_start_xy(get_xy(vertex));
    // The arriving curve belongs to the previous vertex, so moving one vertex can change two
    // curves.
    if (const Handle prev = get_prev_vertex(vertex); prev != -1 && get_segment(prev))
        curves_[prev]->set_end_xy(get_xy(vertex));
}

bool Edit_shape::query_line_connector(Handle vertex, Line& line) const {
    const Handle next = get_next_vertex(vertex);
    if (next == -1)
        return false;
    line.set_ends_xy(get_xy(vertex), get_xy(next));
    if (has_attributes()) {
        // Gives the line the shape's layout first, so that whole rows can be copied to its two
        // ends.
        line.assign_vertex_description(description_);
        std::copy_n(row_(vertex), row_size_, line.get_attributes_(0).data());
        std::copy_n(row_(next), row_size_, line.get_attributes_(1).data());
    }
    return true;
}

} // namespace Vorl_runtimecore::Geometry
