/*
 * Cuts a polygon to a box, one side at a time. `clip` loads the rings into an edit shape, thinned
 * if the source has no curves, splits them at each side and drops what lies outside. It then
 * cancels boundary stretches that are run in both directions, densifies the rest on request, and
 * puts the thinned points back last, when the vertices stand as they will stay. The steps work on
 * the same linked rings and leave notes in user indices: the gap behind a vertex, whether an
 * overlap split made it, and where to go on from a removed one.
 */
#include "core/geometry/overlay/polygon_clipper.h"

namespace Vorl_runtimecore::Geometry {
namespace {

constexpr int max_densified_pieces = 2048;

// Of the open intervals into which `low` and `high` cut an axis, the one that holds the value;
// one that holds nothing for those two themselves.
Envelope_1D zone_of(double value, double low, double high) {
    // With `low` 0 and `high` 10, -3 gives (-inf, 0), 4 gives (0, 10) and 10 gives (10, 10). That
    // last interval is empty, so a point on the line of a side makes a run by itself.
    if (value < low)
        return {-positive_infinity, low};
    if (value > high)
        return {high, positive_infinity};
    return value > low && value < high ? Envelope_1D{low, high} : Envelope_1D{value, value};
}

} // namespace

std::shared_ptr<Geometry> Polygon_clipper::clip(double densify_distance) {
    if (source_.has_non_linear_segments()) {
        shape_.keep_curves();
        geometry_ = shape_.add_geometry(source_, box_);
    } else {
        geometry_ = shape_.create_geometry(Geometry::GEOMETRY_POLYGON, source_.get_description());
        for (std::int64_t ring = 0; ring < source_.get_path_count(); ++ring)
            load_ring_(ring);
    }

    for_each_ring_([&](Handle ring) {
        for (int index = 0; index < 4; ++index) {
            // Each side works on what the one before has left. A ring that one side has emptied
            // has no segments to test, so `split_at_side_` says false and `remove_outside_` does
            // not meet an empty ring.
            if (const Clip_side side(box_, index); split_at_side_(ring, side))
                remove_outside_(ring, side);
        }
    });
    resolve_boundary_overlaps_();
    if (densify_distance > 0)
        densify_along_clip_extent_(densify_distance);

    std::shared_ptr<Geometry> result = shape_.get_geometry(geometry_);
    if (!gaps_.empty())
        result = fill_gaps_(static_cast<const Polygon&>(*result));
    static_cast<Polygon&>(*result).set_fill_rule(source_.get_fill_rule());
    return result;
}

// The lines of the sides cut the plane into nine regions, and nothing happens to a ring while it
// stays within one. So only the ends of such runs enter the shape.
void Polygon_clipper::load_ring_(std::int64_t ring) {
    const std::span points = source_.get_path_points(ring);
    const std::int64_t start = source_.get_path_start(ring), size = std::ssize(points);
    Handle path = -1;
    const auto add = [&](std::int64_t i) {
        return shape_.add_vertex(path, *source_.get_impl_(), start + i);
    };
    // A run goes from `first` to `end - 1`. Its zone is convex, so the straight line between its
    // ends stays within it and the points between them can be left out.
    for (std::int64_t first = 0, end = 1; first < size; first = end++) {
        const Envelope_1D x = zone_of(points[first].x, box_.xmin, box_.xmax);
        const Envelope_1D y = zone_of(points[first].y, box_.ymin, box_.ymax);
        while (end < size && points[end].x > x.vmin && points[end].x < x.vmax &&
               points[end].y > y.vmin && points[end].y < y.vmax)
            ++end;

        const bool inside = box_.contains(points[first]);
        if (path == -1) {
            if (end == size && !inside)
                return;
            path = shape_.insert_path(geometry_, -1);
            shape_.set_closed_path(path, true);
        }
        add(first);
        if (inside && end - first > 2) {
            const Handle second = add(first + 1); // a ring needs three
            // In a ring that starts at 0, a run of its first ten points enters as points 0, 1 and
            // 9, and the gap {2, 7} hangs on point 1. They lie strictly inside the box, so
            // clipping leaves them in place, one behind the other, and the gap stays valid.
            shape_.set_user_index(second, gap_index_, std::ssize(gaps_));
            gaps_.push_back({start + first + 2, end - first - 3});
        }
        if (end - first > 1)
            add(end - 1);
    }
}

std::shared_ptr<Geometry> Polygon_clipper::fill_gaps_(const Polygon& thinned) const {
    struct Copy {
        bool from_source;
        std::int64_t first, count;
    };
    std::vector<Copy> copies;
    const auto starts = Attribute_stream_base::create_index_stream(1, 0);
    // For a thinned ring of points 0, 1 and 9 with the gap {2, 7} on its second vertex, `copies`
    // becomes two points of `thinned`, seven of the source and one more of `thinned`. `read` is
    // then 3, `added` 7, and the next start 10. `thinned` must hold its vertices in the order of
    // the shape.
    std::int64_t read = 0, copied = 0, added = 0;
    for (Handle ring = shape_.get_first_path(geometry_); ring != -1;
         ring = shape_.get_next_path(ring)) {
        shape_.for_each_vertex(ring, [&](Handle vertex) {
            ++read;
            if (const std::int64_t gap = shape_.get_user_index(vertex, gap_index_); gap != -1) {
                copies.push_back({false, copied, read - copied});
                copies.push_back({true, gaps_[gap].first, gaps_[gap].count});
                copied = read;
                added += gaps_[gap].count;
            }
        });
        starts->add(read + added);
    }
    copies.push_back({false, copied, read - copied});

    const auto result = std::make_shared<Polygon>(source_.get_description());
    if (read == 0)
        return result;
    Multi_path_impl& storage = *result->get_impl_();
    storage.resize_impl_(read + added);
    for (const Semantics semantics : source_.get_description()->get_attributes()) {
        const int width = Vertex_description::get_component_count(semantics);
        const auto of_source = source_.get_attribute_stream_ref(semantics);
        const auto of_thinned = thinned.get_attribute_stream_ref(semantics);
        const auto target = storage.get_attribute_stream_ref(semantics);
        std::int64_t position = 0;
        for (const auto& [from_source, first, count] : copies) {
            target->write_range(position * width, count * width,
                                from_source ? *of_source : *of_thinned, first * width, true, width);
            position += count;
        }
    }
    // One closed flag for each ring, and a 0 for the last entry of `starts`, which is an end and
    // begins no ring.
    const auto flags =
        Attribute_stream_base::create_byte_stream(starts->size() - 1, Multi_path_impl::path_closed);
    flags->add(0);
    storage.set_path_stream_ref(starts);
    storage.set_path_flags_stream_ref(flags);
    storage.notify_modified(Multi_path_impl::all_changed);
    return result;
}

// Removes the rings that are degenerate afterwards.
template <class Visitor>
void Polygon_clipper::for_each_ring_(Visitor visit) {
    for (Handle ring = shape_.get_first_path(geometry_); ring != -1;) {
        // The next ring is looked up after the visit, so the visitor may add or remove vertices
        // but has to leave the path record itself.
        visit(ring);
        ring = is_degenerate_(ring) ? shape_.remove_path(ring) : shape_.get_next_path(ring);
    }
}

// Two vertices joined by straight segments enclose nothing, but with a curve between them they can
// still bound an area, so such a ring stays.
bool Polygon_clipper::is_degenerate_(Handle ring) const {
    const std::int64_t size = shape_.get_path_size(ring);
    return size == 0 || (size <= 2 && !shape_.get_segment(shape_.get_first_vertex(ring)) &&
                         !shape_.get_segment(shape_.get_last_vertex(ring)));
}

bool Polygon_clipper::runs_along_(Handle vertex, const Clip_side& side) const {
    return side.depth(shape_.get_xy(vertex)) == 0 &&
           side.depth(shape_.get_xy(shape_.get_next_vertex(vertex))) == 0 &&
           !shape_.get_segment(vertex);
}

// False if the ring is certainly all inside.
bool Polygon_clipper::split_at_side_(Handle ring, const Clip_side& side) {
    bool may_leave = false;
    Handle vertex = shape_.get_first_vertex(ring);
    for (std::int64_t left = shape_.get_path_size(ring); left > 0; --left) {
        const Handle next = shape_.get_next_vertex(vertex);
        if (const Segment* curve = shape_.get_segment(vertex)) {
            // A curve counts as one that may leave even without a crossing; `remove_outside_`
            // judges its pieces later. The buffer below has room for three crossings.
            may_leave = true;
            const Clip_side::Crossings crossings = side.find_crossings(*curve);
            double parameters[3];
            std::ranges::transform(crossings, parameters, &Clip_side::Crossing::t);
            shape_.split_segment(vertex, parameters, static_cast<int>(crossings.size()));
            for (const Clip_side::Crossing& crossing : crossings)
                shape_.set_xy(vertex = shape_.get_next_vertex(vertex), crossing.point);
        } else {
            const Point_2D start = shape_.get_xy(vertex), end = shape_.get_xy(next);
            const Clip_side::Place place = side.check_segment_intersection_(start, end);
            may_leave |= place != Clip_side::Place::inside;
            if (place == Clip_side::Place::crossing) {
                const Clip_side::Crossing crossing = side.find_crossing(start, end);
                shape_.split_line(vertex, crossing.t, crossing.point);
            }
        }
        vertex = next;
    }
    return may_leave;
}

// A vertex goes when both of its segments are outside; the ring then runs along the side.
void Polygon_clipper::remove_outside_(Handle ring, const Clip_side& side) {
    struct Judged {
        Handle vertex;
        bool leaves_inside;
    };
    // The segments are judged before any change, because moving or removing a vertex would alter
    // those still to be judged.
    Dynamic_array<Judged, 64> all;
    shape_.for_each_vertex(ring, [&](Handle vertex) {
        const Segment* curve = shape_.get_segment(vertex);
        const Point_2D end = shape_.get_xy(shape_.get_next_vertex(vertex));
        all.add({vertex, curve ? side.holds(*curve)
                               : side.check_segment_intersection_(shape_.get_xy(vertex), end) ==
                                     Clip_side::Place::inside});
    });

    // The ring is closed, so the last segment leads into the first vertex. In A, B, C, D with B
    // and D on the side and C beyond it, B and D have one inside segment each and are projected, C
    // has none and goes, and B to D then runs along the side.
    bool arrives_inside = all.back().leaves_inside;
    for (const auto [vertex, leaves_inside] : all) {
        if (!leaves_inside)
            shape_.straighten_segment(vertex);
        const Point_2D point = shape_.get_xy(vertex);
        if (!arrives_inside && !leaves_inside)
            shape_.remove_vertex(vertex, false);
        else if (arrives_inside != leaves_inside || side.depth(point) < 0)
            shape_.set_xy(vertex, side.project(point)); // a curve's end may be off by rounding
        arrives_inside = leaves_inside;
    }
}

void Polygon_clipper::resolve_boundary_overlaps_() {
    std::vector<Step> steps;
    for (int side = 0; side < 4; ++side)
        split_segments_(side, steps);
    // Within one side and `low`, falling steps come before rising ones, and the vertex settles
    // ties. Taking pairs from both ends therefore cancels opposite steps: two falling and one
    // rising leave one falling.
    std::ranges::sort(steps, {}, [](const Step& step) {
        return std::tuple(step.side, step.low, step.rises, step.vertex);
    });

    bool relinked = false;
    for (auto first = steps.begin(); first != steps.end();) {
        const auto end = std::find_if(first, steps.end(), [&](const Step& step) {
            return step.side != first->side || step.low != first->low;
        });
        for (auto last = end - 1; !first->rises && last->rises; ++first, --last) {
            remove_overlap_(first->vertex, last->vertex);
            relinked = true;
        }
        first = end;
    }
    if (relinked)
        fix_paths_(steps);
    for_each_ring_([](Handle) {});
}

// Splits the segments along a side at each other's ends, so that those that overlap coincide.
void Polygon_clipper::split_segments_(int index, std::vector<Step>& steps) {
    const Clip_side side(box_, index);
    const auto along = [&](Handle vertex) { return side.along(shape_.get_xy(vertex)); };
    Dynamic_array<Handle, 16> segments;
    Dynamic_array<double, 32> stations;
    for_each_ring_([&](Handle ring) {
        Handle next = shape_.get_first_vertex(ring);
        for (std::int64_t left = shape_.get_path_size(ring); left > 0; --left) {
            const Handle vertex = std::exchange(next, shape_.get_next_vertex(next));
            // Segments without length have no direction and would make no step, so they go first.
            // A ring that this leaves degenerate is removed on return.
            if (runs_along_(vertex, side) && shape_.is_equal_xy(vertex, next))
                shape_.remove_vertex(vertex, true);
        }
        if (is_degenerate_(ring))
            return;
        shape_.for_each_vertex(ring, [&](Handle vertex) {
            const double from = along(vertex), to = along(shape_.get_next_vertex(vertex));
            if (runs_along_(vertex, side) && (from < to || from > to)) {
                segments.add(vertex);
                stations.add(from);
                stations.add(to);
            }
        });
    });
    std::ranges::sort(stations);
    stations.resize(std::unique(stations.begin(), stations.end()) - stations.begin());

    // Segments from 0 to 10 and from 6 to 4 give the stations 0, 4, 6 and 10. The first is split
    // into rising steps with `low` 0, 4 and 6; the second falls with `low` 4, so the two match
    // there. Exact comparison works because the stations are the very coordinates of the ends.
    for (Handle vertex : segments) {
        const double to = along(shape_.get_next_vertex(vertex));
        const bool rises = along(vertex) < to;
        for (const double* station = std::ranges::lower_bound(stations, along(vertex));;) {
            const double from = *station;
            station += rises ? 1 : -1;
            steps.push_back({index, std::min(from, *station), rises, vertex});
            if (*station == to)
                break;
            vertex = shape_.split_line(vertex, (*station - from) / (to - from), side.at(*station));
            shape_.set_user_index(vertex, auxiliary_index_, 1);
        }
    }
}

// The segments of `a` and `b` run over one stretch in opposite directions. Both go, which splits a
// ring or joins two; every other segment keeps its start vertex.
void Polygon_clipper::remove_overlap_(Handle a, Handle b) {
    const Handle after_a = shape_.get_next_vertex(a), after_b = shape_.get_next_vertex(b);
    for (const auto& [vertex, twin] : {std::pair{a, after_b}, {b, after_a}}) {
        shape_.set_next_vertex_(vertex, twin);
        shape_.set_prev_vertex_(twin, vertex);
        // The twin stays and the vertex goes. If an overlap split made the twin but not the
        // vertex, the vertex's attributes are carried over before they are lost, and the twin no
        // longer counts as auxiliary.
        if (shape_.get_user_index(twin, auxiliary_index_) != -1 &&
            shape_.get_user_index(vertex, auxiliary_index_) == -1) {
            shape_.copy_attributes(vertex, twin);
            shape_.set_user_index(twin, auxiliary_index_, -1);
        }
    }
    // The stored successor lets `fix_paths_` get from a removed vertex to one that is still
    // linked.
    for (const Handle vertex : {a, b})
        shape_.set_user_index(vertex, successor_index_,
                              shape_.remove_vertex_internal_(vertex, true));
}

// Gives the re-linked rings new path records, in the old order as far as that goes.
void Polygon_clipper::fix_paths_(const std::vector<Step>& steps) {
    // The first vertices of the old rings lead, which keeps the rings in order; the vertices of
    // the steps come after them, to reach rings that were split off.
    std::vector<Handle> seeds;
    for (Handle ring; (ring = shape_.get_first_path(geometry_)) != -1;) {
        seeds.push_back(shape_.get_first_vertex(ring));
        shape_.remove_path_only_(ring);
    }
    for (const Step& step : steps)
        seeds.push_back(step.vertex);

    std::vector<bool> visited(shape_.get_vertex_index_limit());
    for (Handle vertex : seeds) {
        // Follows removed vertices to one that remains. A chain that runs back into itself ends at
        // a visited vertex and gives no path, and neither does a seed whose ring has been entered
        // already.
        while (!visited[vertex] && shape_.get_user_index(vertex, successor_index_) != -1) {
            visited[vertex] = true;
            vertex = shape_.get_user_index(vertex, successor_index_);
        }
        if (visited[vertex])
            continue;
        bool starts_there;
        shape_.for_each_vertex(shape_.insert_closed_path_(geometry_, vertex, vertex, starts_there),
                               [&](Handle member) { visited[member] = true; });
    }
    shape_.recount_geometry_(geometry_);
}

void Polygon_clipper::densify_along_clip_extent_(double distance) {
    const Clip_side sides[] = {{box_, 0}, {box_, 1}, {box_, 2}, {box_, 3}};
    std::vector<double> parameters;
    for_each_ring_([&](Handle ring) {
        Handle next = shape_.get_first_vertex(ring);
        for (std::int64_t left = shape_.get_path_size(ring); left > 0; --left) {
            const Handle vertex = std::exchange(next, shape_.get_next_vertex(next));
            if (std::ranges::none_of(sides, [&](auto& side) { return runs_along_(vertex, side); }))
                continue;
            const double length = Point_2D::distance(shape_.get_xy(vertex), shape_.get_xy(next));
            // A length of 10 at distance 3 gives 4 pieces and the parameters 0.25, 0.5 and 0.75; a
            // segment no longer than the distance stays whole. `pieces` is a double so that `k /
            // pieces` is not cut to an integer.
            const double pieces =
                std::min<double>(std::ceil(length / distance), max_densified_pieces);
            parameters.clear();
            for (int k = 1; k < pieces; ++k)
                parameters.push_back(k / pieces);
            shape_.split_segment(vertex, parameters.data(), static_cast<int>(parameters.size()));
        }
    });
}

} // namespace Vorl_runtimecore::Geometry
