/*
 * Copies vertices between stand-alone geometries and the linked vertex records of an edit shape.
 * On the way in, the vertex description is settled first, then append_run_ stores each stretch of
 * source vertices with its rows, links and counts, and read_curves_ hangs curves on the handles it
 * returned. A box may restrict loading to the parts of a source that matter. On the way out,
 * get_geometry sizes a new geometry and the two write functions fill it, walking paths and
 * vertices in the same order so that their positions agree.
 */
#include "core/geometry/topology/edit_shape.h"

#include "core/geometry/indexes/quad_tree.h"
#include "core/geometry/model/envelope.h"
#include "core/geometry/model/multi_point.h"
#include "core/geometry/model/polygon.h"

namespace Vorl_runtimecore::Geometry {
namespace {

// Comparing equal to this box is what selects the unrestricted load, so it serves as the "no box"
// value.
constexpr Envelope_2D whole_plane{-positive_infinity, -positive_infinity, positive_infinity,
                                  positive_infinity};

} // namespace

Edit_shape::Handle Edit_shape::add_geometry(const Geometry& geometry) {
    return add_geometry(geometry, whole_plane);
}

// The box is a hint for leaving things out, not a clip: segments that are kept are kept whole, and
// a source may still be loaded entirely. An envelope is turned into a polygon and goes in whole,
// whatever the box. An empty one still yields a handle, to a polygon without vertices.
Edit_shape::Handle Edit_shape::add_geometry(const Geometry& geometry, const Envelope_2D& box) {
    const Geometry_type type = geometry.get_geometry_type();
    if (type == Geometry::GEOMETRY_ENVELOPE) {
        Polygon polygon(geometry.get_description());
        if (!geometry.is_empty())
            polygon.add_envelope(static_cast<const Envelope&>(geometry), false);
        return add_geometry(polygon);
    }
    // Tested before the record is created, so that a refused geometry leaves nothing behind in the
    // shape.
    if (!Geometry::is_multi_vertex(type))
        throw_invalid_argument_exception();

    const Handle record = create_geometry(type, geometry.get_description());
    if (box == whole_plane)
        append_geometry(record, geometry);
    else if (Geometry::is_multi_path(type))
        append_multi_path_(record, static_cast<const Multi_path_impl&>(*geometry.get_impl_()), box);
    else
        append_multi_point_(record, *geometry.get_impl_(), box);
    return record;
}

void Edit_shape::append_geometry(Handle geometry, const Geometry& source) {
    if (!Geometry::is_multi_vertex(source.get_geometry_type()))
        throw_invalid_argument_exception();
    // Must precede the appending, since append_run_ lays out attribute rows by the shape's current
    // description.
    merge_description_(source.get_description());
    const Multi_vertex_geometry_impl& storage = *source.get_impl_();
    if (Geometry::is_multi_path(source.get_geometry_type()))
        append_multi_path_(geometry, static_cast<const Multi_path_impl&>(storage));
    else
        append_run_(insert_path(geometry, -1), storage, 0, storage.get_point_count());
}

// With as_polygon set, the copy becomes a closed ring even if the source path is open; otherwise
// it is a polyline path that keeps the closedness of its source.
Edit_shape::Handle Edit_shape::add_path_from_multi_path(const Multi_path& source, std::int64_t path,
                                                        bool as_polygon) {
    const bool closed = source.is_closed_path(path) || as_polygon;
    const Handle geometry =
        create_geometry(as_polygon ? Geometry::GEOMETRY_POLYGON : Geometry::GEOMETRY_POLYLINE,
                        source.get_description());
    append_path_(geometry, *source.get_impl_(), path, closed);
    return geometry;
}

// The vertex goes to the end of the path. In a closed path it therefore lands between the old last
// vertex and the first.
Edit_shape::Handle Edit_shape::add_vertex(Handle path, const Multi_vertex_geometry_impl& source,
                                          std::int64_t index) {
    merge_description_(source.get_description());
    return append_run_(path, source, index, 1);
}

// Fills the attribute rows of count consecutive vertices, one column at a time: a row holds all
// attributes of a vertex, while the source has a stream for each attribute. The position is
// skipped because it lives in the vertex record. With width 2 and first 5, ordinate 1 of the
// second vertex is read from (5 + 1) * 2 + 1 = 13. Attributes the source lacks get their default
// value.
void Edit_shape::read_rows_(Handle vertex, const Multi_vertex_geometry_impl& source,
                            std::int64_t first, std::int64_t count) {
    // The records have already grown, so this makes room for the new rows too. It has to come
    // before row_, because resizing can move the storage.
    attributes_.resize(vertices_.records.size() * row_size_);
    double* column = row_(vertex);
    for (const Semantics semantics : description_->get_attributes().subspan(1)) {
        const int width = Vertex_description::get_component_count(semantics);
        const auto stream =
            source.has_attribute(semantics) ? source.get_attribute_stream_ref(semantics) : nullptr;
        for (int ordinate = 0; ordinate < width; ++ordinate, ++column) {
            for (std::int64_t i = 0; i < count; ++i) {
                column[i * row_size_] = stream ? stream->read_as_dbl((first + i) * width + ordinate)
                                               : Vertex_description::get_default_value(semantics);
            }
        }
    }
}

// The new vertices get consecutive handles, of which the first is returned.
Edit_shape::Handle Edit_shape::append_run_(Handle path, const Multi_vertex_geometry_impl& source,
                                           std::int64_t first, std::int64_t count) {
    // Returns before the path is looked at, so a path of -1 is acceptable here;
    // append_multi_point_ depends on that.
    if (count == 0)
        return -1;
    const Link begin = link_(get_vertex_index_limit());
    // Handles are stored as Link. The strict bound also leaves room for last + 1, which the loop
    // below computes.
    if (count >= std::numeric_limits<Link>::max() - begin)
        throw std::bad_alloc();
    const Link last = link_(begin + count - 1);
    vertices_.records.resize(begin + count);
    const Point_2D* point = source.get_points().data() + first;
    // Links each vertex to its numeric neighbours. That is right inside the run; the two outer
    // links are set afterwards.
    for (Link vertex = begin; vertex <= last; ++vertex)
        vertices_[vertex] = {*point++, vertex - 1, vertex + 1, link_(path)};
    if (has_attributes())
        read_rows_(begin, source, first, count);

    Path& owner = paths_[path];
    // An empty path has last == -1, so the run becomes its start; otherwise the old last vertex is
    // pointed at the run.
    vertices_[begin].prev = owner.last;
    (owner.last == -1 ? owner.first : vertices_[owner.last].next) = begin;
    owner.last = last;
    // A closed path is a ring of links, an open one ends in -1 on both sides. Appending 6 and 7 to
    // a ring of 4 and 5 gives 5 -> 6, 7 -> 4 and 4 <- 7.
    const bool closed = owner.flags & path_closed;
    vertices_[last].next = closed ? owner.first : -1;
    vertices_[owner.first].prev = closed ? last : -1;
    owner.size += link_(count);
    geometries_[owner.geometry].points += count;
    return begin;
}

// Here count is in segments, and each curve is stored under the vertex where it starts. Adding i
// to the first handle works because append_run_ gives out consecutive handles. When the shape
// keeps no curves, the segments stay straight between their vertices.
void Edit_shape::read_curves_(Handle vertex, const Multi_path_impl& source, std::int64_t first,
                              std::int64_t count) {
    if (!keeps_curves_ || !source.has_non_linear_segments())
        return;
    Segment_buffer buffer;
    for (std::int64_t i = 0; i < count; ++i) {
        if (source.get_segment_flags(first + i) & Multi_path_impl::segment_line)
            continue;
        source.get_segment(first + i, buffer, true);
        set_curve_(vertex + i, buffer.release_segment());
    }
}

void Edit_shape::append_path_(Handle geometry, const Multi_path_impl& source, std::int64_t path,
                              bool closed) {
    const Handle copy = insert_path(geometry, -1);
    // Comes before the vertices are added, since append_run_ reads this flag to decide how to link
    // the ends.
    set_closed_path(copy, closed);
    const std::int64_t start = source.get_path_start(path);
    read_curves_(append_run_(copy, source, start, source.get_path_size(path)), source, start,
                 source.get_segment_count(path));
}

void Edit_shape::append_multi_path_(Handle geometry, const Multi_path_impl& source) {
    // With room for the vertices that cracking will add.
    const std::size_t needed = vertices_.records.size() + source.get_point_count();
    // Growing to more than double spares later reallocations: if 100 records are needed, space for
    // 216 is reserved.
    if (needed > vertices_.records.capacity())
        vertices_.records.reserve(needed * 2 + 16);
    for (std::int64_t path = 0; path < source.get_path_count(); ++path) {
        // A path with a single vertex has no extent and is left out, unless its segment is a
        // curve, which can loop back to the same point.
        if (source.get_path_size(path) >= 2 ||
            (keeps_curves_ && source.has_non_linear_segments(path)))
            append_path_(geometry, source, path, source.is_closed_path(path));
    }
}

// Loads the segments that the quad tree finds near the box, and falls back to the whole source
// when there is no tree, when the source is small, or when the search would save nothing.
void Edit_shape::append_multi_path_(Handle geometry, const Multi_path_impl& source,
                                    const Envelope_2D& box) {
    const auto& accelerators = source.get_accelerators_();
    const Quad_tree_impl* tree = accelerators ? accelerators->get_quad_tree() : nullptr;
    if (!tree || source.get_point_count() <= 10)
        return append_multi_path_(geometry, source);

    // A ring can only come back into a whole strip on the side where it left, so the short cuts
    // between its pieces stay outside.
    Envelope_2D query = box;
    if (source.is_polygon())
        query = {box.xmin, -positive_infinity, box.xmax, positive_infinity};
    std::int64_t count = tree->get_intersection_count(query, 0, 0);
    // For a polygon either strip would do, so the one that meets fewer elements is taken.
    if (source.is_polygon()) {
        const Envelope_2D across{-positive_infinity, box.ymin, positive_infinity, box.ymax};
        if (const std::int64_t fewer = tree->get_intersection_count(across, 0, 0); fewer < count) {
            count = fewer;
            query = across;
        }
    }
    if (count >= source.get_point_count())
        return append_multi_path_(geometry, source);

    struct Run {
        std::int64_t path, first, count; // in segments
    };
    std::vector<Run> runs;
    // Gathers the found segments into runs without gaps. Segments 3, 4, 5 and 9 of one path become
    // the runs {3, count 3} and {9, count 1}.
    for (auto found = source.query_limited_segment_iterator(query); found.next_segment();) {
        const std::int64_t path = found.get_path_index(), vertex = found.get_start_point_index();
        if (runs.empty() || runs.back().path != path ||
            runs.back().first + runs.back().count != vertex)
            runs.push_back({path, vertex, 0});
        ++runs.back().count;
    }

    Run opening{-1, -1, 0}; // the first run of the path being built
    for (const Run& run : runs) {
        // A path found completely is copied as it is, with its own closedness, and needs none of
        // the joining below.
        if (run.count == source.get_segment_count(run.path)) {
            append_path_(geometry, source, run.path, source.is_closed_path(run.path));
            continue;
        }
        // Runs of the same ring share one closed path, in which straight links bridge the gaps.
        // Each run of a polyline gets an open path of its own, as a bridge there would be a false
        // segment.
        if (run.path != opening.path || !source.is_polygon()) {
            set_closed_path(insert_path(geometry, -1), source.is_polygon());
            opening = run;
        }
        const Handle path = get_last_path(geometry);
        // Adds the start vertex of each segment in the run; the end vertex of the last one follows
        // separately and carries no curve.
        read_curves_(append_run_(path, source, run.first, run.count), source, run.first, run.count);
        const std::int64_t end = run.first + run.count, start = source.get_path_start(run.path);
        // A run that reaches the end of the path finishes with the closing segment, so its end
        // vertex is the path's start. In a ring of vertices 0 to 9, runs {0, 2} and {8, 2} give 0,
        // 1, 2, 8, 9, and the ring closes to 0 by itself. Runs {4, 2} and {8, 2} give 4, 5, 6, 8,
        // 9 and need 0 added.
        if (end < source.get_path_end(run.path))
            append_run_(path, source, end, 1);
        else if (!source.is_polygon() || opening.first != start)
            append_run_(path, source, start, 1);
    }
}

void Edit_shape::append_multi_point_(Handle geometry, const Multi_vertex_geometry_impl& source,
                                     const Envelope_2D& box) {
    const std::span points = source.get_points();
    Handle path = -1;
    // Appends each unbroken stretch of points inside the box as one run, and the increment steps
    // over the point that ended it. If only point 2 of 0 to 3 is outside, the runs are 0 to 1 and
    // 3.
    for (std::int64_t first = 0, end = 0; first < std::ssize(points); first = ++end) {
        while (end < std::ssize(points) && box.contains(points[end]))
            ++end;
        // The path is made on the first hit, so that a source with no point in the box adds no
        // empty path.
        if (end > first && path == -1)
            path = insert_path(geometry, -1);
        append_run_(path, source, first, end - first);
    }
}

// The target must already have its final size, because the writing goes straight into its streams.
void Edit_shape::write_vertices_(Handle geometry, Multi_vertex_geometry_impl& target) const {
    const auto for_each = [&](auto visit) {
        for (Handle path = get_first_path(geometry); path != -1; path = get_next_path(path))
            for_each_vertex(path, visit);
    };
    Point_2D* point =
        static_cast<Attribute_stream_of_dbl&>(*target.get_attribute_stream_ref(Semantics::POSITION))
            .points()
            .data();
    for_each([&](Handle vertex) { *point++ = get_xy(vertex); });

    int offset = 0;
    // Each attribute has its own stream in the target, so all vertices are walked once for each;
    // offset is where the attribute begins within a row.
    for (const Semantics semantics : description_->get_attributes().subspan(1)) {
        const int width = Vertex_description::get_component_count(semantics);
        Attribute_stream_base& stream = *target.get_attribute_stream_ref(semantics);
        std::int64_t position = 0;
        for_each([&](Handle vertex) {
            for (int ordinate = 0; ordinate < width; ++ordinate)
                stream.write_as_dbl(position++, row_(vertex)[offset + ordinate]);
        });
        offset += width;
    }
}

// Expects the vertices to be written already. The starts are running totals with a closing entry:
// paths of 4 and 3 vertices give 0, 4, 7. The flags get a closing 0 to match.
void Edit_shape::write_paths_(Handle geometry, Multi_path_impl& target) const {
    const auto starts = Attribute_stream_base::create_index_stream(1, 0);
    const auto flags = Attribute_stream_base::create_byte_stream(0);
    // Polygon paths are marked closed in the result even where the shape has them open.
    const int always = target.is_polygon() ? path_closed : 0;
    for (Handle path = get_first_path(geometry); path != -1; path = get_next_path(path)) {
        starts->add(starts->values().back() + get_path_size(path));
        flags->add(static_cast<std::int8_t>((get_path_flags(path) & ~path_area_cached) | always));
    }
    flags->add(0);
    target.set_path_stream_ref(starts);
    target.set_path_flags_stream_ref(flags);
    target.notify_modified(Multi_path_impl::all_changed);
    if (!has_curves())
        return;

    // Counts every vertex, including those with straight segments, so that it equals the position
    // of the segment's start in the target.
    std::int64_t index = 0;
    for (Handle path = get_first_path(geometry); path != -1; path = get_next_path(path)) {
        for_each_vertex(path, [&](Handle vertex) {
            if (const Segment* curve = get_segment(vertex))
                target.replace_segment(index, *curve);
            ++index;
        });
    }
}

std::shared_ptr<Geometry> Edit_shape::get_geometry(Handle geometry) const {
    std::shared_ptr<Geometry> result = Geometry::create(get_geometry_type(geometry), description_);
    std::int64_t count = 0;
    for (Handle path = get_first_path(geometry); path != -1; path = get_next_path(path))
        count += get_path_size(path);
    Multi_vertex_geometry_impl* storage = result->get_impl_();
    // With no vertices the new geometry is returned as created, empty but with the shape's
    // description.
    if (count == 0 || !storage)
        return result;

    storage->resize_impl_(count);
    write_vertices_(geometry, *storage);
    if (Geometry::is_multi_path(get_geometry_type(geometry)))
        write_paths_(geometry, static_cast<Multi_path_impl&>(*storage));
    else
        storage->notify_modified(Multi_vertex_geometry_impl::all_changed);
    return result;
}

} // namespace Vorl_runtimecore::Geometry
