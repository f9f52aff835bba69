/*
 * Divides segments, removes vertices that lie too close together, and measures and interpolates
 * along paths. A segment is identified by its start vertex, so the last vertex of an open path has
 * none. Both segment splitters work out their points first, let split_line insert them, and then
 * correct the curves or end points. The filter treats one path after another and merges what it
 * did into one result, in which the strongest finding survives.
 */
#include "core/geometry/topology/edit_shape.h"

#include "core/geometry/model/line.h"
#include "core/geometry/topology/segment_intersector.h"

namespace Vorl_runtimecore::Geometry {
namespace {

// The results of filtering, in which 1 outweighs -1 and that outweighs 0.
void raise_filter_result(int& result, int finding) {
    // After 1, a later -1 changes nothing; after -1, a 0 changes nothing but a 1 takes over.
    if (finding == 1 || result == 0)
        result = finding;
}

int least_path_size(Geometry_type type) {
    return type == Geometry::GEOMETRY_POLYGON ? 3 : 2;
}

} // namespace

Edit_shape::Handle Edit_shape::end_of_segment_(Handle vertex) const {
    const Handle next = get_next_vertex(vertex);
    if (next == -1)
        throw_invalid_argument_exception();
    return next;
}

// For a straight segment the vertex must have a successor, which the callers establish beforehand.
double Edit_shape::segment_length_(Handle vertex) const {
    const Segment* curve = get_segment(vertex);
    return curve ? curve->calculate_length_2D()
                 : Point_2D::distance(get_xy(vertex), get_xy(get_next_vertex(vertex)));
}

// Attributes that cannot be blended are taken from the nearer end; at exactly t = 0.5 that is the
// second one.
void Edit_shape::interpolate_row_(Handle from, Handle to, double t, Handle vertex) {
    int i = 0;
    for (const Semantics semantics : description_->get_attributes().subspan(1)) {
        const bool blends = Vertex_description::get_interpolation(semantics) != Interpolation::NONE;
        for (const int end = i + Vertex_description::get_component_count(semantics); i < end; ++i) {
            row_(vertex)[i] = blends ? Line::interpolate(row_(from)[i], row_(to)[i], t)
                                     : row_(t < 0.5 ? from : to)[i];
        }
    }
}

// The splits must be in ascending order of t, because each new vertex goes directly in front of
// the segment's end, behind those inserted earlier. Each t refers to the undivided segment, whose
// two ends supply the attributes. A curve on the segment is the caller's concern.
void Edit_shape::split_line(Handle vertex, std::span<const Split> splits) {
    const Handle next = end_of_segment_(vertex), path = get_path_from_vertex(vertex);
    const Handle before = vertex == get_last_vertex(path) ? -1 : next; // the first stays first
    for (const Split& split : splits) {
        const Handle inserted = link_new_vertex_(path, before);
        vertices_[inserted].xy = split.point;
        if (has_attributes())
            interpolate_row_(vertex, next, split.t, inserted);
    }
}

Edit_shape::Handle Edit_shape::split_line(Handle vertex, double t, Point_2D point) {
    const Split split{t, point};
    split_line(vertex, {&split, 1});
    return get_next_vertex(vertex);
}

// The parameters must ascend. Returns how many were used, which may be fewer than were given.
int Edit_shape::split_segment(Handle vertex, const double* parameters, int count) {
    const Point_2D start = get_xy(vertex), end = get_xy(end_of_segment_(vertex));
    // Shares ownership of the curve, since its entry is overwritten with the first piece while
    // later pieces are still to be cut from it.
    const std::shared_ptr<Segment> curve = get_segment(vertex) ? curves_[vertex] : nullptr;
    const double length = curve ? curve->calculate_length_2D() : 0;
    Dynamic_array<Split, 8> splits;
    Dynamic_array<double, 8> cuts;
    for (const double t : std::span(parameters, count)) {
        // Drops 0 and 1, which would duplicate the ends, and also NaN, which fails both
        // comparisons.
        if (!(t > 0 && t < 1))
            continue;
        cuts.add(t);
        // Attributes on a curve follow the distance along it, not its parameter: if t = 0.5 lies 3
        // units into a length of 10, they are blended at 0.3.
        if (curve)
            splits.add({length > 0 ? curve->t_to_length(t) / length : 0, curve->get_coord_2D(t)});
        else
            splits.add({t, Line::interpolate(start, end, t)});
    }
    split_line(vertex, {splits.begin(), splits.end()});

    if (curve && !cuts.empty()) {
        // Closes the last piece. Cuts at 0.25 and 0.6 give the pieces 0 to 0.25, 0.25 to 0.6 and
        // 0.6 to 1.
        cuts.add(1);
        double from = 0;
        for (const double to : cuts) {
            const Handle next = get_next_vertex(vertex);
            set_curve_(vertex, curve->cut(std::exchange(from, to), to));
            // Pins the piece to the stored vertices, so that rounding in the cut leaves no gap
            // between neighbours.
            curves_[vertex]->set_ends_xy(get_xy(vertex), get_xy(next));
            vertex = next;
        }
    }
    return static_cast<int>(splits.size());
}

// Replaces the segment by the pieces the intersector made of it. If forward is false, the segment
// runs against the intersector's input, so the pieces are read from the last to the first with
// their ends swapped. With a single piece, only the end points move.
void Edit_shape::_SplitSegment(Handle vertex, const Segment_intersector& intersector, int input,
                               bool forward) {
    const Handle next = end_of_segment_(vertex);
    const int count = intersector.get_result_segment_count(input);
    if (count == 0)
        return;
    const auto piece = [&](int i) -> const Segment& {
        return intersector.get_result_segment(input, forward ? i : count - 1 - i);
    };
    // Taken before the ends are moved, so that the split parameters refer to the original segment.
    const Line line(get_xy(vertex), get_xy(next));
    Dynamic_array<Split, 2> splits;
    for (int i = 1; i < count; ++i) {
        const Point_2D point = piece(i).get_xy_(!forward);
        splits.add({line.get_closest_coordinate(point, false), point});
    }
    straighten_segment(vertex);
    split_line(vertex, {splits.begin(), splits.end()});
    // The intersector may have moved the ends as well. These vertices are shared, so the adjoining
    // segments follow.
    set_xy(vertex, piece(0).get_xy_(!forward));
    set_xy(next, piece(count - 1).get_xy_(forward));
}

// Returns 0 if nothing was removed, -1 if only coincident or lone vertices were, and 1 if a merge
// covered a real distance. For an open path at x = 0, 0.05, 1, 1.05 and tolerance 0.1, the first
// pass merges 0.05 into 0 and the second merges 1 into 1.05, leaving 0 and 1.05.
int Edit_shape::filter_path_(Handle path, double tolerance) {
    int result = 0;
    const auto is_close = [&](Handle start, Handle end) {
        const double square = Point_2D::sqr_distance(get_xy(start), get_xy(end));
        // Written as a negation so that NaN counts as not close. A curve longer than the tolerance
        // survives even if its ends meet, since removing it would lose a visible loop.
        if (!(square <= tolerance * tolerance) ||
            (get_segment(start) && segment_length_(start) > tolerance))
            return false;
        raise_filter_result(result, square > 0 ? 1 : -1);
        return true;
    };
    const auto merge = [&](Handle from, Handle to, bool keep_left) {
        // The data has to be handed over while the vertex still exists.
        transfer_all_data_to_the_vertex(from, to);
        remove_vertex(from, keep_left);
    };

    // From both ends towards the middle, so that the ends stay.
    Handle kept = get_first_vertex(path);
    // The size is read anew at each step, so every merge also shortens the distance left to walk.
    for (std::int64_t steps = 0; steps < get_path_size(path) / 2; ++steps) {
        const Handle next = get_next_vertex(kept);
        if (next == get_last_vertex(path))
            break;
        if (is_close(kept, next))
            merge(next, kept, !get_segment(next));
        else
            kept = next;
    }

    const bool closed = is_closed_path(path);
    // The predecessor of a ring's first vertex is its last, so the backward pass of a closed path
    // begins across the closing segment.
    kept = closed ? get_first_vertex(path) : get_last_vertex(path);
    while (get_path_size(path) > 1) {
        const Handle prev = get_prev_vertex(kept);
        const bool at_start = prev == get_first_vertex(path);
        if (!is_close(prev, kept)) {
            if (at_start)
                break;
            kept = prev;
        } else if (at_start && !closed) {
            merge(kept, prev, false);
            kept = get_next_vertex(prev); // which may be close to the start as well
        } else {
            const Handle before = get_prev_vertex(prev);
            merge(prev, kept, before != -1 && get_segment(before));
        }
    }
    // A single vertex in an open path has no segment and goes. In a closed path it stays if it
    // carries a curve longer than the tolerance.
    if (const Handle lone = get_first_vertex(path);
        get_path_size(path) == 1 && (!closed || is_close(lone, lone))) {
        remove_vertex(lone, false);
        raise_filter_result(result, -1);
    }
    return result;
}

int Edit_shape::filter_close_points(double tolerance, bool remove_degenerate_paths) {
    int result = 0;
    for (Handle g = first_geometry_; g != -1; g = get_next_geometry(g)) {
        if (!Geometry::is_multi_path(get_geometry_type(g)))
            continue;
        // A minimum of 0 is met by any path, which turns the removal off.
        const int least = remove_degenerate_paths ? least_path_size(get_geometry_type(g)) : 0;
        for (Handle path = get_first_path(g); path != -1;) {
            raise_filter_result(result, filter_path_(path, tolerance));
            if (get_path_size(path) >= least) {
                path = get_next_path(path);
                continue;
            }
            // Dropping a path that still has vertices changes the shape, so it counts as 1;
            // dropping an empty one counts as -1.
            raise_filter_result(result, get_path_size(path) > 0 ? 1 : -1);
            path = remove_path(path);
        }
    }
    return result;
}

// A path with too few vertices is degenerate whatever the tolerance. Curves are judged by their
// length, so a long loop with coincident ends is not reported.
bool Edit_shape::has_degenerate_segments(double tolerance) const {
    bool found = false;
    for (Handle g = first_geometry_; g != -1; g = get_next_geometry(g)) {
        if (!Geometry::is_multi_path(get_geometry_type(g)))
            continue;
        for (Handle path = get_first_path(g); path != -1 && !found; path = get_next_path(path)) {
            found = get_path_size(path) < least_path_size(get_geometry_type(g));
            for_each_vertex(path, [&](Handle vertex) {
                found |= get_next_vertex(vertex) != -1 && segment_length_(vertex) <= tolerance;
            });
        }
    }
    return found;
}

// Walks forward from the first vertex, across the closing segment if need be. Equal vertices give
// 0, not the length of the whole ring.
double Edit_shape::calculate_sub_length_2D(Handle path, Handle from, Handle to) const {
    if (get_path_from_vertex(from) != path || get_path_from_vertex(to) != path)
        throw_invalid_call_exception();
    double length = 0;
    for (Handle vertex = from; vertex != to; vertex = get_next_vertex(vertex)) {
        if (get_next_vertex(vertex) == -1)
            throw_invalid_argument_exception("cannot iterate across an open path");
        length += segment_length_(vertex);
    }
    return length;
}

void Edit_shape::interpolate_attributes_for_closed_path(Handle path, Handle from, Handle to) {
    if (!has_attributes())
        return;
    const double length = calculate_sub_length_2D(path, from, to);
    // Covers equal end vertices and coincident points, and protects the division below.
    if (length == 0)
        return;
    // Holds the distance from the start to the vertex being written, so it begins with the first
    // segment. With a length of 8 and 2 walked, values 10 and 30 at the ends give 15.
    double walked = segment_length_(from);
    for (Handle vertex = get_next_vertex(from); vertex != to; vertex = get_next_vertex(vertex)) {
        int i = 0;
        for (const Semantics semantics : description_->get_attributes().subspan(1)) {
            const int end = i + Vertex_description::get_component_count(semantics);
            const Interpolation kind = Vertex_description::get_interpolation(semantics);
            for (; i < end; ++i) {
                // Values that cannot be blended come from the end that is nearer along the path.
                // Angular ones match neither branch and keep what they have.
                if (kind == Interpolation::NONE)
                    row_(vertex)[i] = row_(walked < length / 2 ? from : to)[i];
                else if (kind != Interpolation::ANGULAR)
                    row_(vertex)[i] =
                        Line::interpolate(row_(from)[i], row_(to)[i], walked / length);
            }
        }
        walked += segment_length_(vertex);
    }
}

} // namespace Vorl_runtimecore::Geometry
