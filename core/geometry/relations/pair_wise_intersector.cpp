/*
 * Finds the segments of two multipaths that meet within the tolerance and shows each contact to a
 * visitor until that returns true. Candidate pairs come from a segment tree if either side has
 * one, and otherwise from lists of the segments near the other side, which are tried pair by pair
 * or swept. All three ways feed the same test, which drops most pairs cheaply before the real
 * intersection. Contacts are always told from the red side, whichever side is indexed.
 */
#include "core/geometry/relations/pair_wise_intersector.h"

#include "core/geometry/indexes/envelope_2d_intersector.h"
#include "core/geometry/indexes/quad_tree.h"
#include "core/geometry/indexes/straight_segments.h"
#include "core/geometry/model/dynamic_array.h"
#include "core/geometry/model/line.h"

namespace Vorl_runtimecore::Geometry {
namespace {

// A copy of the ends together with the index of the start vertex, so the later steps need not go
// back to the geometry.
struct Stored_segment {
    std::int64_t vertex;
    Point_2D from;
    Point_2D to;

    Envelope_2D box() const { return Envelope_2D::from_corners(from, to); }
};

using Stored_segments = Dynamic_array<Stored_segment, 32>;

// Whether both ends of `b` lie to one side of the line through `a`, well beyond the tolerance. Most
// pairs whose boxes meet fail here, without a square root.
bool lies_clear_of_line(const Stored_segment& a, const Stored_segment& b, double tolerance) {
    const Point_2D direction = a.to - a.from;
    // The cross products below are distances from the line times the length of the direction. The
    // sum of its absolute parts is never less than that length, so no root is needed: for (3, 4)
    // and a tolerance of 0.1 the margin is 0.2 * 7 = 1.4, a distance of 0.28. A segment of zero
    // length gives 0 throughout and is never clear.
    const double margin = 2 * tolerance * (std::abs(direction.x) + std::abs(direction.y));
    const double from = direction.cross_product(b.from - a.from);
    const double to = direction.cross_product(b.to - a.from);
    return std::min(from, to) > margin || std::max(from, to) < -margin;
}

void gather_segments(const Multi_path_impl& geometry, const Envelope_2D& window,
                     Stored_segments& found) {
    any_segment(geometry, [&](std::int64_t vertex, Point_2D from, Point_2D to) {
        if (window.is_intersecting(Envelope_2D::from_corners(from, to)))
            found.add({vertex, from, to});
        // Returning false keeps the walk going to the last segment.
        return false;
    });
}

// The next three call `visit` with the pairs of segments that may meet, until it returns true.

template <class Visitor>
bool any_pair_by_tree(const Multi_path_impl& indexed, const Multi_path_impl& other,
                      double tolerance, Visitor visit) {
    // The caller must have made sure that this tree exists.
    const Quad_tree_impl& tree = *segment_tree_of(indexed);
    // A first query with the whole envelope avoids a walk over all segments when nothing is near.
    auto hits = tree.get_iterator(other.get_envelope_2D(), tolerance);
    if (hits.next() < 0)
        return false;
    std::int64_t path = 0;
    return any_segment(other, [&](std::int64_t vertex, Point_2D from, Point_2D to) {
        hits.reset_iterator(from, to, tolerance);
        for (std::int64_t hit = hits.next(); hit >= 0; hit = hits.next()) {
            const std::int64_t start = tree.get_element(hit);
            // The indexed segment is passed first, so a caller that indexes blue has to exchange
            // the two.
            if (visit({start, indexed.get_xy(start), segment_end(indexed, start, path)},
                      {vertex, from, to}))
                return true;
        }
        return false;
    });
}

template <class Visitor>
bool any_pair_by_trying(const Stored_segments& red, const Stored_segments& blue, double tolerance,
                        Visitor visit) {
    for (const Stored_segment& a : red) {
        const Envelope_2D reach = a.box().get_inflated(tolerance, tolerance);
        for (const Stored_segment& b : blue) {
            if (reach.is_intersecting(b.box()) && visit(a, b))
                return true;
        }
    }
    return false;
}

// Suits two long lists, for which trying all pairs would cost the product of their sizes.
template <class Visitor>
bool any_pair_by_sweeping(const Stored_segments& red, const Stored_segments& blue, double tolerance,
                          Visitor visit) {
    Envelope_2D_intersector_impl pairs;
    pairs.set_tolerance(tolerance);
    pairs.start_red_construction();
    for (const Stored_segment& segment : red)
        pairs.add_red_envelope(segment.vertex, segment.box());
    pairs.end_red_construction();
    pairs.start_blue_construction();
    for (const Stored_segment& segment : blue)
        pairs.add_blue_envelope(segment.vertex, segment.box());
    pairs.end_blue_construction();
    while (pairs.next()) {
        // The handles serve as positions in the lists, not as vertex indices, so the boxes must be
        // added in list order.
        if (visit(red[pairs.get_handle_a()], blue[pairs.get_handle_b()]))
            return true;
    }
    return false;
}

} // namespace

// True means that the visitor stopped the search, not that there was contact: a visitor that
// always returns false sees every contact and gets false.
bool Pair_wise_intersector::any_contact(const Multi_path_impl& red, const Multi_path_impl& blue,
                                        double tolerance,
                                        const std::function<bool(const Contact&)>& visit) {
    const auto test = [&](const Stored_segment& a, const Stored_segment& b) {
        // Either segment lying clear of the other's line is enough to rule out contact.
        if (lies_clear_of_line(a, b, tolerance) || lies_clear_of_line(b, a, tolerance))
            return false;
        Contact contact{a.vertex, a.from, a.to, 0, {}, {}};
        contact.count = Line::intersect_line_line_({a.from, a.to}, {b.from, b.to}, nullptr,
                                                   contact.on_red, contact.on_blue, tolerance);
        return contact.count > 0 && visit(contact);
    };

    // If both sides have a tree, the one with more points is searched and the smaller one walked;
    // on a tie the red tree is used.
    if (segment_tree_of(blue) &&
        (!segment_tree_of(red) || blue.get_point_count() > red.get_point_count())) {
        return any_pair_by_tree(
            blue, red, tolerance,
            [&](const Stored_segment& b, const Stored_segment& a) { return test(a, b); });
    }
    if (segment_tree_of(red))
        return any_pair_by_tree(red, blue, tolerance, test);

    Stored_segments near_red, near_blue;
    gather_segments(red, blue.get_envelope_2D().get_inflated(tolerance, tolerance), near_red);
    // With no red segment near, the blue walk is skipped and the empty lists lead to false below.
    if (near_red.size() > 0)
        gather_segments(blue, red.get_envelope_2D().get_inflated(tolerance, tolerance), near_blue);
    // With at most 32 segments on one side, the pairs grow only in step with the other side, and
    // building a sweep is avoided.
    if (std::min(near_red.size(), near_blue.size()) <= 32)
        return any_pair_by_trying(near_red, near_blue, tolerance, test);
    return any_pair_by_sweeping(near_red, near_blue, tolerance, test);
}

} // namespace Vorl_runtimecore::Geometry
