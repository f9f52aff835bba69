/*
 * Works on lines and rings given as lists of points: it thins, clips and joins them, tells holes
 * from outer rings, and finds where on a line a text goes. Places on a line are passed around as
 * fractions of its length from 0 to 1, and place_at_distance_along_line turns a distance back into
 * a point and a tangent. The sign of clockwise_area_2 tells which side of a ring or shape is its
 * inside. Running lengths, boxes and longest segments are kept with the path, so asking for them
 * again is cheap.
 */
#include "core/labeling/layout/paths.h"

#include <algorithm>
#include <unordered_map>
#include <utility>

namespace Vorl_runtimecore::Labeling {

namespace {

// The stretches wait on a stack of their own, as a spiral would overflow the thread's.
Vertices douglas_peucker(const Vertices& path, double tolerance) {
    Vertices kept{path.front()};
    // The ends of the stretches still to be done, with the nearest on top. Each begins at `first`
    // or where the one above it ends.
    std::vector<std::size_t> ends{path.size() - 1};
    for (std::size_t first = 0; !ends.empty();) {
        const std::size_t last = ends.back();
        std::size_t farthest = first;
        // A ring starts and ends at one point, so its farthest point is split off whatever the
        // tolerance; otherwise the whole ring could shrink to that point.
        double greatest = path[first] == path[last] ? 0 : tolerance * tolerance;
        for (std::size_t i = first + 1; i < last; ++i) {
            const double distance = line_closest_pnt_dist_sqr(path[first], path[last], path[i]);
            if (distance > greatest) {
                greatest = distance;
                farthest = i;
            }
        }
        // The stretch is cut in two and its first half is done next, so points are kept in the
        // order of the path.
        if (farthest != first) {
            ends.push_back(farthest);
            continue;
        }
        // A path whose points all coincide comes out as a single point, not as the same point
        // twice.
        if (kept.size() > 1 || path[last] != path.front())
            kept.push_back(path[last]);
        first = last;
        ends.pop_back();
    }
    return kept;
}

// This knows which paths end at each point.
class Path_ends {
public:
    // Repeats of earlier paths are left out.
    explicit Path_ends(const std::vector<Points>& paths) : is_free_(paths.size()) {
        // Paths must not be empty. A repeat stays taken and is not listed at its ends; otherwise
        // two copies of one street and the next street would make three ends and look like a
        // junction.
        for (std::size_t i = 0; i < paths.size(); ++i) {
            const Vertices& path = paths[i].points();
            std::vector<std::size_t>& at_start = at_[path.front()];
            const auto is_same = [&](std::size_t other) { return paths[other].points() == path; };
            if (std::ranges::any_of(at_start, is_same))
                continue;
            is_free_[i] = true;
            at_start.push_back(i);
            // A closed path is listed once at its point, not as two ends.
            if (path.back() != path.front())
                at_[path.back()].push_back(i);
        }
    }

    // False if the path has been taken before.
    bool take(std::size_t path) { return std::exchange(is_free_[path], false); }

    // Takes the path that goes on from a point, unless that is a junction.
    std::optional<std::size_t> take_at(Point_2D point) {
        // One path at a point is a dead end, and three or more make a junction. Of two, one is
        // normally the path being extended, so what can still be taken is the other. When a loop
        // closes both are gone, which ends the extension.
        const auto found = at_.find(point);
        if (found == at_.end() || found->second.size() != 2)
            return std::nullopt;
        for (const std::size_t path : found->second)
            if (take(path))
                return path;
        return std::nullopt;
    }

private:
    std::unordered_map<Point_2D, std::vector<std::size_t>, Point_hash> at_;
    // Not a vector<bool>, as std::exchange needs a reference to a real element.
    std::vector<char> is_free_;
};

// Each piece is joined without its first point, which the path already has, and backwards if it is
// its end that meets the path. It comes to an end because each step uses up a piece.
void extend_path(Vertices& path, const std::vector<Points>& pieces, Path_ends& ends) {
    while (const auto next = ends.take_at(path.back())) {
        const Vertices& piece = pieces[*next].points();
        if (piece.front() == path.back())
            path.insert(path.end(), piece.begin() + 1, piece.end());
        else
            path.insert(path.end(), piece.rbegin() + 1, piece.rend());
    }
}

// Just within the ring, beside the middle of its longest segment: rings that share a vertex or a
// segment don't meet there.
Point_2D point_within(const Vertices& ring, double area) {
    constexpr double way_in = 1e-5; // of the segment
    Point_2D start = ring.front(), way{};
    for (std::size_t i = 1; i < ring.size(); ++i) {
        const Point_2D next = ring[i] - ring[i - 1];
        if (next.sqr_length() > way.sqr_length()) {
            start = ring[i - 1];
            way = next;
        }
    }
    // A clockwise ring has its inside on the right of its segments, and any other on the left. For
    // a clockwise ring whose longest segment runs from (0, 0) to (100, 0), the point is (50,
    // -0.001).
    const Point_2D rightwards{way.y, -way.x};
    return start + way * 0.5 + rightwards * (area > 0 ? way_in : -way_in);
}

// What of a straight way lies within a convex shape. `turn` is -1 for one that runs clockwise, else
// 1. By Cyrus and Beck's method.
Stretch stretch_within(Point_2D start, Point_2D end, std::span<const Point_2D> shape, double turn) {
    Stretch inside{0, 1};
    for (std::size_t i = 0; i < shape.size(); ++i) {
        const Point_2D corner = shape[i];
        const Point_2D side = (shape[(i + 1) % shape.size()] - corner) * turn;
        // The depth is positive inside the side, zero on it and negative outside, so the edge of
        // the shape counts as within.
        const double depth = side.cross_product(start - corner);
        const double last_depth = side.cross_product(end - corner);
        if (depth < 0 && last_depth < 0)
            return {};
        // The depths at both ends give the crossing: from -2 to 6, it lies at -2 / -8 = 0.25. The
        // signs differ here, so the divisor is not zero. A way that passes a corner outside the
        // shape ends up with `from` above `to`.
        if (depth < 0)
            inside.from = std::max(inside.from, depth / (depth - last_depth));
        else if (last_depth < 0)
            inside.to = std::min(inside.to, depth / (depth - last_depth));
    }
    return inside;
}

} // namespace

// Gives twice the area, positive for a clockwise ring. The square (0, 0), (0, 1), (1, 1), (1, 0)
// gives 1 + 1 = 2. Fewer than three points give 0, and repeating the first point at the end adds
// nothing. Measuring from the first point keeps the products small where coordinates are large.
double clockwise_area_2(std::span<const Point_2D> ring) {
    double sum = 0;
    for (std::size_t i = 2; i < ring.size(); ++i)
        sum += (ring[i] - ring[0]).cross_product(ring[i - 1] - ring[0]);
    return sum;
}

Vertices simplify(const Vertices& path, double tolerance) {
    if (path.size() < 2 || !std::isfinite(tolerance))
        return path;
    const bool needs_area = path.front() == path.back() && clockwise_area_2(path) != 0;
    // A ring with an area must not collapse. A square of side 1 shrinks to its diagonal at a
    // tolerance of 2 and of 1, as its other corners are 0.71 away from that, but keeps its shape
    // at 0.5. If halving reaches zero, the path stays as it was.
    for (; tolerance != 0; tolerance /= 2) {
        Vertices result = douglas_peucker(path, tolerance);
        if (!needs_area || clockwise_area_2(result) != 0)
            return result;
    }
    return path;
}

// Counts the segments of other rings below a point of each. As the points are sorted, a segment
// meets only those that lie above or below it.
std::vector<bool> find_holes(std::span<const Points> rings) {
    struct Probe {
        Point_2D point;
        std::size_t ring;
    };
    std::vector<bool> is_hole(rings.size());
    std::vector<Probe> probes;
    // A ring without area gets no probe and so is not a hole; nor is a ring that is alone.
    for (std::size_t i = 0; i < rings.size() && rings.size() > 1; ++i)
        if (const double area = clockwise_area_2(rings[i].points()); area != 0)
            probes.push_back({point_within(rings[i].points(), area), i});
    const auto x_of = [](const Probe& probe) { return probe.point.x; };
    std::ranges::sort(probes, {}, x_of);
    for (std::size_t i = 0; i < rings.size() && !probes.empty(); ++i) {
        const Vertices& ring = rings[i].points();
        for (std::size_t end = 1; end < ring.size(); ++end) {
            const auto [left, right] =
                std::minmax(ring[end - 1], ring[end], [](auto a, auto b) { return a.x < b.x; });
            // The left end counts and the right one does not, so a probe exactly at a vertex
            // between two segments is not counted twice, and upright segments are passed over.
            for (auto probe = std::ranges::lower_bound(probes, left.x, {}, x_of);
                 probe != probes.end() && probe->point.x < right.x; ++probe)
                if (probe->ring != i && (right - left).cross_product(probe->point - left) > 0)
                    is_hole[probe->ring] = !is_hole[probe->ring];
        }
    }
    return is_hole;
}

const Envelope_2D& box_of(const Points& path) {
    std::optional<Envelope_2D>& box = path.cache().box;
    if (!box)
        box.emplace().set_from_points(path.points());
    return *box;
}

// By Sutherland and Hodgman's method.
Vertices clip_ring(Vertices ring, std::span<const Point_2D> shape) {
    // The shape has to be convex, as the ring is cut by one side after another. The turn makes
    // depths positive inside whichever way the shape runs.
    const double turn = clockwise_area_2(shape) > 0 ? -1 : 1;
    for (std::size_t i = 0; i < shape.size() && !ring.empty(); ++i) {
        const Point_2D corner = shape[i];
        const Point_2D side = (shape[(i + 1) % shape.size()] - corner) * turn;
        const Vertices former = std::exchange(ring, {});
        // Starting from the last point covers the closing segment, so the ring may repeat its
        // first point or not. The result need not repeat its own.
        Point_2D last = former.back();
        double last_depth = side.cross_product(last - corner);
        for (const Point_2D point : former) {
            const double depth = side.cross_product(point - corner);
            // The crossing goes in before the point itself, which keeps the order. From a depth of
            // 6 to one of -2 it lies 6 / 8 = 0.75 of the way along.
            if ((depth < 0) != (last_depth < 0))
                ring.push_back(last + (point - last) * (last_depth / (last_depth - depth)));
            if (depth >= 0)
                ring.push_back(point);
            last = point;
            last_depth = depth;
        }
    }
    return ring;
}

std::vector<Stretch> stretches_within(const Points& path, std::span<const Point_2D> shape,
                                      double wrap_width) {
    constexpr double most_copies = 100; // nobody goes round the world more often
    const double turn = clockwise_area_2(shape) > 0 ? -1 : 1;
    const Envelope_2D& bounds = box_of(path);
    const auto holds = [&](Point_2D point) {
        return stretch_within(point, point, shape, turn).to > 0;
    };
    // The shape is convex, so if it holds the four corners of the path's box it holds the whole
    // path, and no segment has to be cut.
    if (holds({bounds.xmin, bounds.ymin}) && holds({bounds.xmax, bounds.ymax}) &&
        holds({bounds.xmin, bounds.ymax}) && holds({bounds.xmax, bounds.ymin}))
        return {{0, 1}};

    const double world = std::max(wrap_width, 0.0);
    Envelope_2D box;
    box.set_from_points(shape);
    const Vertices& points = path.points();
    const std::vector<double>& lengths = path.calc_cum_lengths();
    std::vector<Stretch> found;
    for (std::size_t i = 1; i < points.size(); ++i) {
        const auto [west, east] = std::minmax(points[i - 1].x, points[i].x);
        // These are the shifts by whole worlds that can bring the segment to the shape. With a
        // world of 360, a shape from 170 to 190 and a segment from -175 to -172, both come to -1,
        // and the segment is tried at 185 to 188. Without wrapping, the loop runs once with no
        // shift.
        const double first = world > 0 ? std::ceil((west - box.xmax) / world) : 0;
        const double last = world > 0 ? std::floor((east - box.xmin) / world) : 0;
        if (last - first > most_copies)
            return {{0, 1}};
        const auto fraction_at = [&](double part) {
            return std::lerp(lengths[i - 1], lengths[i], part) / lengths.back();
        };
        for (double copy = first; copy <= last; ++copy) {
            const Point_2D shift{copy * world, 0};
            const Stretch inside =
                stretch_within(points[i - 1] - shift, points[i] - shift, shape, turn);
            if (inside.from <= inside.to)
                found.push_back({fraction_at(inside.from), fraction_at(inside.to)});
        }
    }
    std::ranges::sort(found, {}, &Stretch::from);
    std::vector<Stretch> joined;
    // Stretches that touch are joined as well. std::lerp returns its ends exactly, so a line that
    // stays inside across a vertex gives one stretch, not one for each segment.
    for (const Stretch& next : found)
        if (!joined.empty() && next.from <= joined.back().to)
            joined.back().to = std::max(joined.back().to, next.to);
        else
            joined.push_back(next);
    return joined;
}

void connect_paths(std::vector<Points>& paths) {
    if (paths.size() < 2)
        return;
    Path_ends ends(paths);
    std::vector<Points> joined;
    for (std::size_t i = 0; i < paths.size(); ++i) {
        // Skips repeats and pieces that an earlier path has already taken in.
        if (!ends.take(i))
            continue;
        Vertices path = paths[i].points();
        // Extends the end, turns the path round and extends what was its start. The second turn
        // gives it back its first direction.
        for (int side = 0; side < 2; ++side) {
            extend_path(path, paths, ends);
            std::ranges::reverse(path);
        }
        joined.emplace_back(std::move(path));
    }
    paths = std::move(joined);
}

double length_of(const Points& path) {
    return path.points().empty() ? 0 : path.calc_cum_lengths().back();
}

// Of segments that are equally long, but for rounding, this is the one nearest the middle.
Stretch longest_segment(const Points& path) {
    std::optional<Stretch>& longest = path.cache().longest_segment;
    if (longest)
        return *longest;
    constexpr double rounding = 1e-3;
    const std::vector<double>& lengths = path.calc_cum_lengths();
    const auto size_of = [&](std::size_t end) { return lengths[end] - lengths[end - 1]; };
    // Twice the distance between the middle of the segment and that of the path, which is enough
    // for comparing.
    const auto way_to_middle = [&](std::size_t end) {
        return std::abs(lengths[end - 1] + lengths[end] - lengths.back());
    };
    double greatest = 0;
    for (std::size_t end = 1; end < lengths.size(); ++end)
        greatest = std::max(greatest, size_of(end));
    std::size_t best = 0;
    // With three segments of 10, the measures are 20, 0 and 20, so the middle one wins and gives
    // 1/3 to 2/3. A later segment has to be nearer by a clear margin, so rounding does not decide
    // between two that are equally near. The path needs at least one segment.
    for (std::size_t end = 1; end < lengths.size(); ++end)
        if (size_of(end) >= greatest * (1 - rounding) &&
            (best == 0 || way_to_middle(end) < way_to_middle(best) - rounding * lengths.back()))
            best = end;
    longest = {lengths[best - 1] / lengths.back(), lengths[best] / lengths.back()};
    return *longest;
}

// The straight way from the text's start to its end, divided by its length: 1 long on a straight
// line and shorter in bends. A text of 20 centred on a right-angled corner spans 14.1, which gives
// 0.71.
Point_2D way_of_text(const Points& path, double fraction, double text_length) {
    const double start = fraction * length_of(path) - text_length / 2;
    return (place_at_distance_along_line(path, start + text_length).point -
            place_at_distance_along_line(path, start).point) /
           text_length;
}

double straightness_at(const Points& path, double fraction, double text_length) {
    return way_of_text(path, fraction, text_length).length();
}

// A level text gains up to a quarter over an upright one. A level way of 0.85 scores 1.06 and so
// beats a straight upright one at 1.
double ease_of_reading(Point_2D way_of_text, Point_2D rightwards) {
    return way_of_text.length() + std::abs(way_of_text.dot_product(rightwards)) / 4;
}

double fraction_for_text(const Points& path, double text_length, Point_2D rightwards) {
    const double share = text_length / length_of(path);
    // Takes the middle if the text is as long as the line or longer, and also if a line without
    // length leaves no usable share.
    if (!(share < 1))
        return 0.5;
    const Stretch longest = longest_segment(path);
    if (longest.to - longest.from >= share)
        return (longest.from + longest.to) / 2;

    constexpr double straight_enough = 0.99;
    constexpr double hardly_easier = 0.001;
    constexpr int steps = 8;
    // How far the text's middle may move from the line's without the text sticking out.
    const double reach = (1 - share) / 2;
    double best = 0.5;
    double greatest = 0;
    for (int i = 0; i <= steps; ++i) { // from the middle outwards
        // The factors run 0, -1/4, 1/4, -1/2, 1/2 and so on to -1 and 1. With a share of 0.4 the
        // reach is 0.3, so the places tried are 0.5, 0.425, 0.575 and on to 0.2 and 0.8. The first
        // straight enough is thus also the nearest to the middle.
        const double fraction = 0.5 + reach * (i % 2 == 0 ? i : -i - 1) / steps;
        const Point_2D way = way_of_text(path, fraction, text_length);
        if (way.length() >= straight_enough)
            return fraction;
        // A place farther out has to be clearly easier to read, so near ties stay close to the
        // middle.
        if (const double ease = ease_of_reading(way, rightwards); ease > greatest + hardly_easier) {
            greatest = ease;
            best = fraction;
        }
    }
    return best;
}

std::optional<double> fraction_at(const Points& path, Point_2D point, double farthest) {
    const Vertices& points = path.points();
    const std::vector<double>& lengths = path.calc_cum_lengths();
    double least = farthest * farthest;
    std::optional<double> result;
    for (std::size_t i = 1; i < points.size(); ++i) {
        const double distance = line_closest_pnt_dist_sqr(points[i - 1], points[i], point);
        // Segments without length have no direction to measure along. A distance equal to the
        // least so far does not count, so the earlier segment wins, and a point exactly `farthest`
        // away finds nothing.
        if (!(distance < least) || lengths[i] == lengths[i - 1])
            continue;
        least = distance;
        const double length = lengths[i] - lengths[i - 1];
        const double along =
            (point - points[i - 1]).dot_product((points[i] - points[i - 1]).get_unit_vector());
        // The foot of the point is kept on its segment. On segments of 10 and 20, a point beside 5
        // on the second gives (10 + 5) / 30 = 0.5.
        result = (lengths[i - 1] + std::clamp(along, 0.0, length)) / lengths.back();
    }
    return result;
}

Place_on_line place_at_distance_along_line(const Points& path, double distance) {
    const Vertices& points = path.points();
    const double total = length_of(path);
    if (!(total > 0))
        return {points.empty() ? Point_2D{} : points.front(), {}};

    // Both searches pass over segments without length.
    const std::vector<double>& lengths = path.calc_cum_lengths();
    // Capping the distance at the total makes sure that a vertex is found. At a vertex, the
    // tangent is that of the segment before it, except at the start.
    const auto end = distance > 0 ? std::ranges::lower_bound(lengths, std::min(distance, total))
                                  : std::ranges::upper_bound(lengths, 0.0);
    const std::size_t k = end - lengths.begin();
    const Point_2D tangent = (points[k] - points[k - 1]).get_unit_vector();
    // The distance is not capped here, so the line goes on straight beyond both ends: 110 on a
    // line of 100 lies 10 past its last point. Thus way_of_text can measure texts that stick out.
    return {points[k - 1] + tangent * (distance - lengths[k - 1]), tangent};
}

} // namespace Vorl_runtimecore::Labeling
