/*
 * Turns the contours of a path into line segments for filling. A filled contour gives its own
 * sides, closed if need be. A stroked one goes through a Stroker, which cuts it into legs and
 * walks round them with joins and caps; each of these steps ends in line_to_, which appends to the
 * caller's list. Contours that cannot touch the seen area are left out when the path has several.
 */
#include "core/raster/edges.h"

#include <cmath>

namespace Vorl_runtimecore::Raster {

namespace {

Point moved(Point point, Point direction, double by) {
    return {point.x + direction.x * by, point.y + direction.y * by};
}

// With y downwards this turns clockwise: (1, 0) becomes (0, 1). The side walked is therefore the
// right-hand one in the direction of travel.
Point quarter_turned(Point direction) {
    return {-direction.y, direction.x};
}

// The stroker walks along one side of a contour and back along the other.
class Stroker {
public:
    // Radius 5 gives a cosine of 1 - 4 * 0.05 / 5 = 0.96 and a sine of 0.28, about 16 degrees a
    // chord. The clamp keeps chords between about 0.8 and 46 degrees.
    Stroker(const Paint& paint, Edge_lines& out)
        : paint_(paint), out_(out), radius_(paint.stroke_width / 2),
          // Chords this far apart stay within the tolerance of their arc.
          step_cos_(std::clamp(1 - 4 * tolerance / radius_, 0.7, 0.9999)),
          step_sin_(std::sqrt(1 - step_cos_ * step_cos_)) {}

    // The contour must have at least one point.
    void add(const Path::Contour& contour) {
        thread_local std::vector<Leg> legs;
        legs.clear();
        Point at = contour.points.front();
        const auto go_to = [&](Point end) {
            const Point way{end.x - at.x, end.y - at.y};
            // A shorter step has no reliable direction. As `at` stays where it is, tiny steps add
            // up until they make a leg.
            if (const double length = std::sqrt(way.x * way.x + way.y * way.y); length > 1e-6) {
                legs.push_back({at, end, {way.x / length, way.y / length}, length});
                at = end;
            }
        };
        for (const Point point : contour.points.subspan(1))
            go_to(point);
        if (contour.closed)
            go_to(contour.points.front());

        // A closed contour that keeps fewer than two legs is drawn with caps, like an open one.
        const bool is_ring = contour.closed && legs.size() > 1;
        // The made-up direction gives the caps something to turn by. A contour of one single point
        // draws nothing.
        if (legs.empty() && contour.points.size() > 1)
            legs.push_back({at, at, {1, 0}, 0}); // a dot
        if (legs.empty())
            return;
        const std::size_t count = legs.size();
        for (std::size_t i = is_ring ? 0 : 1; i < count; ++i)
            join_(legs[(i + count - 1) % count], legs[i]);
        // A ring ends its first outline here, and the way back makes a second one that runs the
        // other way round. An open line goes round its end and on along the other side: with three
        // legs it joins 0-1 and 1-2, caps, joins 2-1 and 1-0, and caps again.
        is_ring ? close_() : cap_(legs.back());
        for (std::size_t i = is_ring ? count : count - 1; i > 0; --i)
            join_(legs[i % count].reversed(), legs[i - 1].reversed());
        if (!is_ring)
            cap_(legs.front().reversed());
        close_();
    }

private:
    static constexpr double tolerance = 0.05; // pixels

    struct Leg {
        Leg reversed() const { return {end, start, {-direction.x, -direction.y}, length}; }

        Point start;
        Point end;
        Point direction;
        double length;
    };

    // The first point after close_() just sets the start; later ones add an edge from the pen.
    void line_to_(Point point) {
        if (is_open_)
            out_.push_back({pen_, point});
        else
            first_ = point;
        is_open_ = true;
        pen_ = point;
    }

    void close_() {
        line_to_(first_);
        is_open_ = false;
    }

    // From one side vector to another, at most half a turn away.
    void arc_(Point center, Point from, Point to) {
        line_to_(moved(center, from, radius_));
        // Turns counterclockwise on the screen, so a half turn from a leg's side passes in front
        // of its end. It stops when at most one step is left: at radius 5 a half turn takes 11
        // steps and a short last chord. The small margin absorbs rounding.
        while (from.x * to.x + from.y * to.y < step_cos_ - 1e-9) {
            from = {from.x * step_cos_ + from.y * step_sin_,
                    from.y * step_cos_ - from.x * step_sin_};
            line_to_(moved(center, from, radius_));
        }
        line_to_(moved(center, to, radius_));
    }

    void cap_(const Leg& leg) {
        const Point side = quarter_turned(leg.direction);
        // A round cap on such a dot falls through to the square corners below: width 1 gives a
        // square of 1 by 1. With butt caps both ends of a dot lie on one line, so it covers
        // nothing.
        const bool is_speck = leg.length == 0 && radius_ <= 0.5; // shows as a whole pixel
        if (paint_.cap == Paint::Cap::round && !is_speck)
            return arc_(leg.end, side, {-side.x, -side.y});
        const Point end =
            moved(leg.end, leg.direction, paint_.cap == Paint::Cap::butt ? 0 : radius_);
        line_to_(moved(end, side, radius_));
        line_to_(moved(end, side, -radius_));
    }

    void join_(const Leg& in, const Leg& out) {
        const Point before = quarter_turned(in.direction);
        const Point after = quarter_turned(out.direction);
        const double sin = in.direction.x * out.direction.y - in.direction.y * out.direction.x;
        const double cos = in.direction.x * out.direction.x + in.direction.y * out.direction.y;
        // The walked side is inside the turn when the path turns clockwise.
        const bool is_inner = sin > 0;

        // The sides meet at 1 / cos(turn / 2) radii from the corner, tan(turn / 2) along the legs.
        const double limit =
            paint_.join == Paint::Join::miter ? paint_.miter_limit : 1 + tolerance / radius_;
        // Both tests are multiplied out to avoid dividing by 1 + cos. Inside, the meeting point
        // may use up half of the shorter leg, which leaves the other half to the join at its far
        // end: a right angle at radius 5 needs legs of 10. Outside, 1 / cos(turn / 2) must not
        // exceed the limit; for round and bevel joins that admits only turns too slight to show.
        const bool sides_meet =
            is_inner ? radius_ * sin <= (1 + cos) * std::min(in.length, out.length) / 2
                     : (1 + cos) * limit * limit >= 2;
        if (sides_meet && cos > -1) {
            // The sum of the two sides points at the meeting point. For a right angle at radius 5
            // it is sqrt(2) long, and times 5 / (1 + 0) it reaches 7.07 from the corner.
            line_to_(moved(in.end, {before.x + after.x, before.y + after.y}, radius_ / (1 + cos)));
        } else if (!is_inner && paint_.join == Paint::Join::round) {
            arc_(in.end, before, after);
        } else {
            line_to_(moved(in.end, before, radius_));
            // Where the legs are too short for their inner sides to meet, the outline goes by way
            // of the corner itself.
            if (is_inner)
                line_to_(in.end);
            line_to_(moved(in.end, after, radius_));
        }
    }

    const Paint& paint_;
    Edge_lines& out_;
    // These three are computed from one another in the order of declaration, so the order must
    // stay.
    const double radius_;
    const double step_cos_;
    const double step_sin_;
    bool is_open_ = false;
    Point first_;
    Point pen_;
};

} // namespace

void append_edges(const Path& path, const Paint& paint, const Rect& seen, Edge_lines& out) {
    const Rect area = seen.outset(paint.reach());
    for (std::size_t i = 0; i < path.contour_count(); ++i) {
        const Path::Contour contour = path.contour(i);
        if (path.contour_count() > 1) {
            const Rect box = bounds_of(contour.points);
            // A closed contour winds around no point outside its box, so leaving it out does not
            // change the fill within the area.
            if (box.right < area.left || box.left > area.right || box.bottom < area.top ||
                box.top > area.bottom)
                continue;
        }
        if (paint.style == Paint::Style::stroke) {
            Stroker(paint, out).add(contour);
            continue;
        }
        // Starting from the last point closes the contour, whether or not the path did.
        Point from = contour.points.back();
        for (const Point to : contour.points) {
            out.push_back({from, to});
            from = to;
        }
    }
}

} // namespace Vorl_runtimecore::Raster
