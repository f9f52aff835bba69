/*
 * Tests whether the turned rectangles that a label covers meet other rectangles, boxes or circles,
 * and finds how far the map can zoom out before two labels meet. Rectangles list their corners
 * counterclockwise, so that their inside lies left of each edge, and the tests build on this. A
 * footprint has to be normalized before it is compared, since that fills the envelope used for
 * quick rejection and for choosing the world. Hanging_footprint then measures from the anchors,
 * whose distance shrinks on the screen while the text keeps its size.
 */
#include "core/labeling/layout/footprint.h"

#include <algorithm>
#include <numbers>

namespace Vorl_runtimecore::Labeling {

namespace {

bool lies_left_of(Point_2D from, Point_2D to, Point_2D point) {
    // A point on the line itself is not left of it, so rectangles that merely touch do not
    // overlap.
    return (to - from).cross_product(point - from) > 0;
}

template <class Test>
bool any_edge_of(const Rect& rect, const Test& test) {
    return test(rect.upper_left, rect.lower_left) || test(rect.lower_left, rect.lower_right) ||
           test(rect.lower_right, rect.upper_right) || test(rect.upper_right, rect.upper_left);
}

// Two convex shapes are apart if an edge of one has the whole other on its outer side. An edge of
// no length has nothing to its left, so a rectangle without area overlaps nothing.
bool has_edge_that_excludes(const Rect& rect, const Rect& other) {
    return any_edge_of(rect, [&](Point_2D from, Point_2D to) {
        return std::ranges::none_of(other.corners(),
                                    [&](Point_2D point) { return lies_left_of(from, to, point); });
    });
}

// How far the other thing has to move to lie beside the footprint's box: a world if only one of
// them reaches over the antimeridian, or else not at all.
double shift_beside(const Envelope_2D& box, double other_left, double wrap_width) {
    const double edge = -wrap_width / 2;
    if (!(wrap_width > 0) || (box.xmin < edge) == (other_left < edge))
        return 0;
    // With a world 360 wide, a box that begins at -190 and another thing at 175 give -360, which
    // brings that thing to -185.
    return other_left < edge ? wrap_width : -wrap_width;
}

struct Span {
    double from, to;
};

Span span_along(Point_2D axis, const Rect& rect, Point_2D origin) {
    Span span{Geometry::positive_infinity, -Geometry::positive_infinity};
    for (const Point_2D corner : rect.corners()) {
        const double place = (corner - origin).dot_product(axis);
        // The places are in multiples of the axis's length, which cancels out once they are
        // divided by a distance along the same axis.
        span = {std::min(span.from, place), std::max(span.to, place)};
    }
    return span;
}

// As the map zooms out, `way` shrinks on the screen, but not what reaches into it from its ends.
double zoom_until_used_up(double way, double reach) {
    // Anchors 30 apart with a reach of 10 use up their gap at a zoom of 30 / 10 = 3.
    if (reach > 0)
        return way / reach;
    // Without reach towards each other, things that are apart now stay so at any zoom out.
    // Otherwise this axis does not separate them now, and 0 lets another axis win the maximum.
    return way >= reach ? Geometry::positive_infinity : 0;
}

} // namespace

double normalize_angle(double radians) {
    constexpr double full_turn = 2 * std::numbers::pi;
    const double rest = std::fmod(radians, full_turn);
    // A tiny negative rest can round to a full turn when one is added, which would break the range
    // from 0 up to but not including it; such an angle becomes 0, as does one that is not finite.
    return rest >= 0 ? rest : rest + full_turn < full_turn ? rest + full_turn : 0;
}

double line_closest_pnt_dist_sqr(Point_2D from, Point_2D to, Point_2D point) {
    const Point_2D way = to - from;
    const double along = (point - from).dot_product(way);
    // This also catches a segment of no length, which would otherwise lead to a division by zero
    // below.
    if (along <= 0)
        return Point_2D::sqr_distance(point, from);
    if (along >= way.sqr_length())
        return Point_2D::sqr_distance(point, to);
    // From (0, 0) to (10, 0) and for the point (4, 3), the product is 30 and the result 900 / 100
    // = 9.
    const double across = way.cross_product(point - from);
    return across * across / way.sqr_length();
}

Rect Rect::of_box(const Envelope_2D& box, Point_2D origin, Point_2D direction, double unit) {
    const Point_2D along = direction * unit;
    const Point_2D up = left_normal_of(along);
    return {origin + along * box.xmin + up * box.ymin, origin + along * box.xmax + up * box.ymin,
            origin + along * box.xmax + up * box.ymax, origin + along * box.xmin + up * box.ymax};
}

Envelope_2D Rect::bnds() const {
    Envelope_2D box = Envelope_2D::from_corners(lower_left, upper_right);
    // In a turned rectangle any corner may be the outermost one, so one diagonal is not enough.
    box.merge_ne(lower_right);
    box.merge_ne(upper_left);
    return box;
}

bool Rect::contains(Point_2D point) const {
    return !any_edge_of(*this,
                        [&](Point_2D from, Point_2D to) { return !lies_left_of(from, to, point); });
}

bool Rect::overlaps(const Rect& other) const {
    // Both have to be asked: near the corner of one rectangle, it may be that only an edge of the
    // other separates them.
    return !has_edge_that_excludes(*this, other) && !has_edge_that_excludes(other, *this);
}

bool Rect::overlaps_circle(Point_2D centre, double radius) const {
    // A small circle deep inside comes near no edge, hence the test of its centre.
    return contains(centre) || any_edge_of(*this, [&](Point_2D from, Point_2D to) {
               return line_closest_pnt_dist_sqr(from, to, centre) < radius * radius;
           });
}

void Rect::expand(double distance) {
    // Each corner moves by the distance along its diagonal, so the sides move by less. A 6 by 8
    // rectangle expanded by 1 has the factor 1.2 and becomes 7.2 by 9.6.
    if (const double diagonal = Point_2D::distance(upper_right, lower_left); diagonal != 0)
        apply_scale(1 + 2 * distance / diagonal);
}

void Rect::apply_scale(double factor) {
    // Both moves are taken from the old corners before any is replaced, and opposite corners move
    // by the same amount, which keeps the centre in place.
    const Point_2D rising = (upper_right - lower_left) * ((factor - 1) / 2);
    const Point_2D falling = (lower_right - upper_left) * ((factor - 1) / 2);
    *this = {lower_left - rising, lower_right + falling, upper_right + rising,
             upper_left - falling};
}

void Rect::move_x(double distance) {
    for (Point_2D* corner : {&lower_left, &lower_right, &upper_right, &upper_left})
        corner->x += distance;
}

void Footprint::normalize_for_wrap_around(double wrap_width) {
    envelope = {};
    for (const Rect& rect : rects)
        envelope.merge(rect.bnds());
    const double shift = shift_to_central_world(envelope.xmax, wrap_width);
    if (shift == 0)
        return;
    envelope.move(shift, 0);
    for (Rect& rect : rects)
        rect.move_x(shift);
}

bool Footprint::overlaps(const Footprint& other, double wrap_width) const {
    const double shift = envelope.is_intersecting(other.envelope)
                             ? 0
                             : shift_beside(envelope, other.envelope.xmin, wrap_width);
    // Each rectangle is copied, so that the shift leaves the other footprint as it is.
    for (Rect theirs : other.rects) {
        theirs.move_x(shift);
        const Envelope_2D box = theirs.bnds();
        const auto meets = [&](const Rect& ours) {
            // Rectangles that both lie along the axes are their own boxes, so the exact test is
            // needed only if one is turned.
            return ours.bnds().is_intersecting(box) &&
                   ((ours.is_axis_aligned() && theirs.is_axis_aligned()) || ours.overlaps(theirs));
        };
        if (envelope.is_intersecting(box) && std::ranges::any_of(rects, meets))
            return true;
    }
    return false;
}

bool Footprint::overlaps(const Envelope_2D& box, double wrap_width) const {
    Rect other{
        {box.xmin, box.ymin}, {box.xmax, box.ymin}, {box.xmax, box.ymax}, {box.xmin, box.ymax}};
    if (!envelope.is_intersecting(box))
        other.move_x(shift_beside(envelope, box.xmin, wrap_width));
    return envelope.is_intersecting(other.bnds()) &&
           std::ranges::any_of(rects, [&](const Rect& rect) { return rect.overlaps(other); });
}

bool Footprint::overlaps_circle(Point_2D centre, double radius, double wrap_width) const {
    const auto meets_at = [&](Point_2D place) {
        return std::ranges::any_of(
            rects, [&](const Rect& rect) { return rect.overlaps_circle(place, radius); });
    };
    const double shift = shift_beside(envelope, centre.x - radius, wrap_width);
    // The circle is tried in both worlds, because no test of the envelope has told beforehand
    // whether it already meets the footprint where it is.
    return meets_at(centre) || (shift != 0 && meets_at({centre.x + shift, centre.y}));
}

// Only a pointer to the footprint is kept, so it has to outlive this object and stay unchanged.
Hanging_footprint::Hanging_footprint(const Footprint& footprint, Point_2D anchor, double wrap_width)
    : footprint_(&footprint), wrap_width_(wrap_width) {
    const Envelope_2D& box = footprint.envelope;
    const Point_2D centre = box.get_center();
    const Point_2D way = in_central_world(centre - anchor, wrap_width);
    anchor_ = centre - way;
    // The distance from the anchor to the farthest corner of the envelope. A box 40 by 30 whose
    // centre lies (10, 25) from the anchor gives hypot(30, 40) = 50.
    reach_ =
        std::hypot(std::abs(way.x) + box.get_width() / 2, std::abs(way.y) + box.get_height() / 2);
}

// Two rectangles are apart as long as they are along one of these axes.
double Hanging_footprint::zoom_until_meeting(const Hanging_footprint& other, double limit) const {
    const Point_2D way = in_central_world(other.anchor_ - anchor_, wrap_width_);
    const double reach = reach_ + other.reach_;
    // Circles around the anchors settle distant pairs without a look at the rectangles. With
    // anchors 60 apart, reaches of 10 each and a limit of 3, 60 is no less than 3 * 20.
    if (way.sqr_length() >= limit * limit * reach * reach)
        return limit;
    const Point_2D shift = anchor_ - other.anchor_;
    const auto boxes_zoom = [&](const Envelope_2D& a, const Envelope_2D& b) {
        // Taking off the shift measures each box from its own anchor. For anchors at 0 and 100, a
        // right edge at 20 and a left edge at 70, the reach is 20 - 70 + 100 = 50 and the zoom 100
        // / 50 = 2. The axis that separates longest decides.
        return std::max({zoom_until_used_up(way.x, a.xmax - b.xmin - shift.x),
                         zoom_until_used_up(-way.x, b.xmax - a.xmin + shift.x),
                         zoom_until_used_up(way.y, a.ymax - b.ymin - shift.y),
                         zoom_until_used_up(-way.y, b.ymax - a.ymin + shift.y)});
    };
    if (boxes_zoom(footprint_->envelope, other.footprint_->envelope) >= limit)
        return limit;
    for (const Rect& ours : footprint_->rects) {
        const Envelope_2D box = ours.bnds();
        // The limit falls as pairs are found to meet, so later rectangles are dismissed sooner.
        if (boxes_zoom(box, other.footprint_->envelope) >= limit)
            continue;
        for (const Rect& theirs : other.footprint_->rects) {
            double zoom = boxes_zoom(box, theirs.bnds());
            // The box of a turned rectangle covers more than the rectangle does, so its own axes
            // may show that the pair stays apart for longer. Both calls raise the same zoom, and
            // they stop once it reaches the limit.
            const auto are_apart_beside = [&](const Rect& rect) {
                const Point_2D along = rect.lower_right - rect.lower_left;
                for (const Point_2D axis : {along, left_normal_of(along)}) {
                    const Span a = span_along(axis, ours, anchor_);
                    const Span b = span_along(axis, theirs, other.anchor_);
                    const double distance = way.dot_product(axis);
                    zoom = std::max({zoom, zoom_until_used_up(distance, a.to - b.from),
                                     zoom_until_used_up(-distance, b.to - a.from)});
                }
                return zoom >= limit;
            };
            if (zoom < limit && (ours.is_axis_aligned() || !are_apart_beside(ours)) &&
                (theirs.is_axis_aligned() || !are_apart_beside(theirs)))
                limit = zoom;
        }
    }
    // A result below 1 means that the two overlap already, provided that the limit given was at
    // least 1.
    return limit;
}

} // namespace Vorl_runtimecore::Labeling
