/*
 * Finds where segments cross and cuts a segment to a polygon. The crossing of two lines comes from
 * cross products of their directions, `intersect` keeps it only if it lies on both segments, and
 * `clip` gathers such places over the polygon's edges and adds the ends that `point_in_polygon`
 * finds inside.
 */
#include "core/map_renderer/view/geom_util.h"

#include <algorithm>

namespace Vorl_runtimecore::Map_renderer::Geom_util {

bool intersect_infinite(Point_2D p1, Point_2D p2, Point_2D q1, Point_2D q2, double& t,
                        bool& on_first, bool& on_second) {
    t = 0;
    on_first = on_second = false;
    const double divisor = (p2 - p1).cross_product(q2 - q1);
    // Written as a negation so that a NaN divisor is turned away along with the parallel lines.
    if (!(std::abs(divisor) > Geometry::double_epsilon))
        return false;
    // With p from (0, 0) to (4, 0) and q from (1, -1) to (1, 1), the divisor is 8 and the
    // numerator 2, so t is 0.25 and the lines meet at x = 1.
    t = (q2 - q1).cross_product(p1 - q1) / divisor;
    const double along_second = (p2 - p1).cross_product(p1 - q1) / divisor;
    on_first = t >= 0 && t <= 1;
    on_second = along_second >= 0 && along_second <= 1;
    return true;
}

bool intersect(Point_2D p1, Point_2D p2, Point_2D q1, Point_2D q2, double& t) {
    bool on_first = false;
    bool on_second = false;
    if (intersect_infinite(p1, p2, q1, q2, t, on_first, on_second) && on_first && on_second)
        return true;
    t = 0;
    return false;
}

bool point_in_polygon(std::span<const Point_2D> polygon, Point_2D point) {
    bool inside = false;
    for (std::size_t i = 0; i < polygon.size(); ++i) {
        const Point_2D a = polygon[i];
        const Point_2D b = polygon[(i + 1) % polygon.size()];
        // An edge counts without its lower end but with its upper one, so a corner between two
        // rising edges is counted once. A level edge fails this test, which also keeps the
        // division below from having a zero divisor.
        if (point.y > std::min(a.y, b.y) && point.y <= std::max(a.y, b.y) &&
            point.x <= (point.y - a.y) * (b.x - a.x) / (b.y - a.y) + a.x)
            inside = !inside;
    }
    return inside;
}

// All crossings count: a segment through a corner meets two edges in one place, and one that starts
// on an edge meets that first.
bool clip(std::span<const Point_2D> polygon, Point_2D& a, Point_2D& b) {
    // The range starts out reversed, which stands for no crossing yet.
    double first = 1;
    double last = 0;
    const auto keep = [&](double t) {
        first = std::min(first, t);
        last = std::max(last, t);
    };
    for (std::size_t i = 0; i < polygon.size(); ++i)
        if (double t = 0; intersect(a, b, polygon[i], polygon[(i + 1) % polygon.size()], t))
            keep(t);
    // Without a crossing the segment is wholly inside or wholly outside, so one end decides for
    // both.
    if (first > last)
        return point_in_polygon(polygon, a);
    if (point_in_polygon(polygon, a))
        keep(0);
    if (point_in_polygon(polygon, b))
        keep(1);

    // Both are taken before `a` changes, as `b` is worked out from the old start.
    const Point_2D start = a;
    const Point_2D step = b - a;
    a = start + step * first;
    if (last < 1)
        b = start + step * last;
    return true;
}

} // namespace Vorl_runtimecore::Map_renderer::Geom_util
