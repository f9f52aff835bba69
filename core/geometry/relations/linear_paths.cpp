/*
 * Decides whether paths meet, cover, equal or overlap one another, and whether they meet a box,
 * within a tolerance. Tests between two paths mostly draw on `Pair_wise_intersector::any_contact`,
 * which reports contacts of segment pairs until the callback returns true. Shared stretches become
 * `Overlap_event`s, measured along the segments of the first path. Sorted by segment and start,
 * they are walked once, either to add up their length or to look for gaps.
 */
#include "core/geometry/relations/linear_paths.h"

#include "core/geometry/indexes/quad_tree.h"
#include "core/geometry/indexes/straight_segments.h"
#include "core/geometry/relations/envelope_relations.h"
#include "core/geometry/relations/pair_wise_intersector.h"

namespace Vorl_runtimecore::Geometry {
namespace {

// A shared stretch, in distances from the start of one segment.
struct Overlap_event {
    // `segment_length` must stay declared before `begin` and `end`, which are computed from it.
    // Fractions 0.25 and 0.75 of a segment of length 8 give 2 and 6. A contact at one point gives
    // an empty stretch.
    explicit Overlap_event(const Pair_wise_intersector::Contact& contact)
        : vertex(contact.red_vertex), segment_length(contact.red_length()),
          begin(contact.on_red[0] * segment_length),
          end(contact.on_red[contact.count - 1] * segment_length) {}

    bool operator<(const Overlap_event& other) const {
        return vertex != other.vertex ? vertex < other.vertex : begin < other.begin;
    }

    std::int64_t vertex;
    double segment_length;
    double begin;
    double end;
};

// Whether stretches that follow each other along a path, with no gap beyond the tolerance, add up
// to more than it.
bool overlaps_add_up(const Multi_path& geometry, std::vector<Overlap_event>& events,
                     double tolerance) {
    // The walk below needs the stretches in path order. With tolerance 1, a stretch from 9.4 to 10
    // on a segment of length 10 and one from 0 to 0.6 on the next add up to 1.2, though neither is
    // enough alone.
    std::sort(events.begin(), events.end());
    double run = 0;
    double covered = 0; // from the start of the current segment
    const Overlap_event* previous = nullptr;
    for (const Overlap_event& event : events) {
        if (previous && event.vertex != previous->vertex) {
            // The next vertex continues the run only in the same path; at the path's end it starts
            // another one.
            const bool follows =
                event.vertex == previous->vertex + 1 &&
                event.vertex != geometry.get_path_end(
                                    geometry.get_path_index_from_point_index(previous->vertex));
            // Restates the covered distance from the start of the new segment: 10 covered of a
            // length of 10 becomes 0. Minus infinity makes any start a gap, which resets the run.
            covered = follows ? covered - previous->segment_length : -positive_infinity;
        }
        if (event.begin - covered > tolerance)
            run = 0;
        // Counts only what lies beyond the part already covered: after 4, a stretch from 3 to 6
        // adds 2.
        run += std::max(event.end - std::max(event.begin, covered), 0.0);
        if (run > tolerance)
            return true;
        covered = std::max(covered, event.end);
        previous = &event;
    }
    return false;
}

} // namespace

bool linear_path_intersects_linear_path_(const Multi_path& a, const Multi_path& b,
                                         double tolerance) {
    // The first contact of whatever kind is enough.
    return Pair_wise_intersector::any_contact(*a.get_impl_(), *b.get_impl_(), tolerance,
                                              [](const auto&) { return true; });
}

bool linear_path_intersects_envelope_(const Multi_path& a, const Envelope_2D& box,
                                      double tolerance) {
    const Multi_path_impl& paths = *a.get_impl_();
    const Envelope_2D reach = box.get_inflated(tolerance, tolerance);
    const auto passes = [&](std::int64_t, Point_2D from, Point_2D to) {
        // The box test is cheap but not sufficient: a segment from (0, 3) to (3, 0) has a box that
        // meets the unit square, yet it passes the corner (1, 1).
        return reach.is_intersecting(Envelope_2D::from_corners(from, to)) &&
               reach.clip_line(from, to) != 0;
    };
    const Quad_tree_impl* tree = segment_tree_of(paths);
    // Without a tree the segments are tested one after another; with one, only its candidates are.
    if (!tree)
        return any_segment(paths, passes);
    auto hits = tree->get_iterator(box, tolerance);
    std::int64_t path = 0;
    for (std::int64_t hit = hits.next(); hit >= 0; hit = hits.next()) {
        const std::int64_t vertex = tree->get_element(hit);
        if (passes(vertex, paths.get_xy(vertex), segment_end(paths, vertex, path)))
            return true;
    }
    return false;
}

// Returns 1 for a shared length beyond the tolerance, 0 for mere contact and -1 for none. The
// search stops at the first contact that is long enough by itself, so `points` may be incomplete
// when the result is 1.
int linear_path_intersects_linear_path_max_dim_(const Multi_path& a, const Multi_path& b,
                                                double tolerance, std::vector<Point_2D>* points) {
    bool in_contact = false;
    std::vector<Overlap_event> events;
    const auto is_long = [&](const Pair_wise_intersector::Contact& contact) {
        in_contact = true;
        if (points)
            points->push_back(
                Line::interpolate(contact.red_from, contact.red_to, contact.on_red[0]));
        if (contact.count == 2)
            events.emplace_back(contact);
        return contact.length() > tolerance;
    };
    // The order matters: the search fills `events`, and only if it finds no long contact are the
    // short ones added up.
    if (Pair_wise_intersector::any_contact(*a.get_impl_(), *b.get_impl_(), tolerance, is_long) ||
        overlaps_add_up(a, events, tolerance))
        return 1;
    return in_contact ? 0 : -1;
}

bool linear_path_within_linear_path_(const Multi_path& a, const Multi_path& b, double tolerance,
                                     bool oriented) {
    if (!envelope_inf_contains_envelope_(b.get_envelope_2D(), a.get_envelope_2D(), tolerance))
        return false;
    std::vector<Overlap_event> events;
    Pair_wise_intersector::any_contact(
        *a.get_impl_(), *b.get_impl_(), tolerance, [&](const auto& contact) {
            // A segment that is hardly more than a point has no direction, and any contact covers
            // it.
            if ((oriented ? contact.runs_same_way() : contact.count == 2) ||
                contact.red_length() <= tolerance)
                events.emplace_back(contact);
            // Never stops early, since coverage can be judged only from the full set of contacts.
            return false;
        });
    std::sort(events.begin(), events.end());

    // Shared by successive calls of `has_gap`, which consume the events of their own segment. This
    // relies on segments being visited in ascending vertex order, the order of the sort.
    auto event = events.begin();
    const auto has_gap = [&](std::int64_t vertex, Point_2D from, Point_2D to) {
        if (event == events.end() || event->vertex != vertex)
            return true;
        double covered = 0;
        for (; event != events.end() && event->vertex == vertex; ++event) {
            // With tolerance 0.1 and length 10, stretches 0 to 4 and 3 to 7 leave no gap between
            // them, but the uncovered 3 at the end is one.
            if (event->begin - covered > tolerance)
                return true;
            covered = std::max(covered, event->end);
        }
        return Point_2D::distance(from, to) - covered > tolerance;
    };
    // Without the first test, a path with no segments would have no gap and count as within.
    return !events.empty() && !any_segment(*a.get_impl_(), has_gap);
}

bool linear_path_equals_linear_path_(const Multi_path& a, const Multi_path& b, double tolerance,
                                     bool oriented) {
    // Goes from cheap to costly. Mutual coverage also accepts paths whose vertices differ, such as
    // a line with an extra vertex in its middle.
    return envelope_equals_envelope_(a.get_envelope_2D(), b.get_envelope_2D(), tolerance) &&
           (multi_path_exactly_equals_multi_path_(a, b, tolerance) ||
            (linear_path_within_linear_path_(a, b, tolerance, oriented) &&
             linear_path_within_linear_path_(b, a, tolerance, oriented)));
}

bool linear_path_overlaps_linear_path_(const Multi_path& a, const Multi_path& b, double tolerance) {
    // Both must share length and keep a part outside the other, in whichever direction they run.
    return linear_path_intersects_linear_path_max_dim_(a, b, tolerance, nullptr) == 1 &&
           !linear_path_within_linear_path_(a, b, tolerance, false) &&
           !linear_path_within_linear_path_(b, a, tolerance, false);
}

bool multi_path_exactly_equals_multi_path_(const Multi_path& a, const Multi_path& b,
                                           double tolerance) {
    if (a.get_path_count() != b.get_path_count())
        return false;
    for (std::int64_t path = 0; path < a.get_path_count(); ++path) {
        // Equal ends for every path mean that points of the same index below belong to the same
        // path.
        if (a.get_path_end(path) != b.get_path_end(path) ||
            a.is_closed_path(path) != b.is_closed_path(path))
            return false;
    }
    // Points are paired in stored order, so a closed path that starts at another vertex does not
    // match here.
    return std::ranges::equal(a.get_points(), b.get_points(), [tolerance](Point_2D p, Point_2D q) {
        return Point_2D::sqr_distance(p, q) <= tolerance * tolerance;
    });
}

} // namespace Vorl_runtimecore::Geometry
