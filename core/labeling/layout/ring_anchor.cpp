/*
 * Finds where a horizontal or tilted text goes in an area that has a ring and perhaps holes, and
 * tests given places for it. A text is a middle point with two vectors, `along` as long as the
 * text and `up` as long as its height, and most measures are fractions of these. The area first
 * gets one anchor, its centroid or else the centroid of a convex piece built from triangles, which
 * is kept in the ring's cache. From there one path shifts a text until it fits, while another
 * lists many places row by row, nearest first. Inside and outside come from counting how often a
 * line crosses the edges.
 */
#include "core/labeling/layout/ring_anchor.h"

#include "core/hal/tessellator.h"

#include <algorithm>
#include <map>
#include <ranges>
#include <set>

namespace Vorl_runtimecore::Labeling {

namespace {

using Triangle = std::array<Point_2D, 3>;

// Gives 1 or -1 for a turn to either side and 0 for points in a line, so callers can multiply two
// results to see whether the turns agree.
int sign_of_turn(Point_2D a, Point_2D b, Point_2D c) {
    const double turn = (b - a).cross_product(c - a);
    return (turn > 0) - (turn < 0);
}

double area_2_of(const Triangle& triangle) {
    return std::abs(clockwise_area_2(triangle));
}

// An empty list has the sum 0, which lets the searches below begin with an empty best and replace
// it only by something that has an area.
double area_2_of_all(const std::vector<Triangle>& triangles) {
    double sum = 0;
    for (const Triangle& triangle : triangles)
        sum += area_2_of(triangle);
    return sum;
}

// Nothing for a ring without area.
std::optional<Point_2D> centroid_of(std::span<const Point_2D> ring) {
    // Each pair of neighbouring points forms a triangle with the first point, weighted by its
    // signed area, so the parts that a concave ring covers in excess cancel out. For a square with
    // the corners (0,0), (2,0), (2,2) and (0,2), the two weights have size 4, the sum is (24,24)
    // and the divisor 24, which gives (1,1). The ring's direction cancels in the division, and a
    // repeated closing point adds nothing.
    double weight = 0;
    Point_2D sum{};
    for (std::size_t i = 2; i < ring.size(); ++i) {
        const Point_2D a = ring[i - 1] - ring[0];
        const Point_2D b = ring[i] - ring[0];
        weight += a.cross_product(b);
        sum += (a + b) * a.cross_product(b);
    }
    return weight == 0 ? std::nullopt : std::optional(ring[0] + sum / (3 * weight));
}

// Simplified to a hundredth of its size, which bounds the work on the triangles.
void add_simplified_contour(HAL::Tessellator& tessellator, const Vertices& ring, Point_2D origin) {
    Envelope_2D box;
    box.set_from_points(ring);
    // The smaller side of the box sets the tolerance, so a long, thin ring isn't flattened by its
    // length. The ring must have at least one point.
    Vertices outline = simplify(ring, std::min(box.get_width(), box.get_height()) / 100);
    // The contour is closed by its end, so a closing point would only repeat the first one.
    if (outline.front() == outline.back())
        outline.pop_back();
    tessellator.begin_contour();
    for (const Point_2D point : outline)
        tessellator.add_point(point - origin);
    tessellator.end_contour();
}

// The triangles count from `origin`.
std::vector<Triangle> tesselate_polygon(const Vertices& ring, const std::vector<Vertices>& holes,
                                        Point_2D origin) {
    HAL::Tessellator tessellator;
    tessellator.begin_polygon();
    add_simplified_contour(tessellator, ring, origin);
    // A hole belongs to this ring if its first point lies in it, so a hole must not be empty.
    // Holes of other rings may be in the list and are passed over.
    for (const Vertices& hole : holes)
        if (is_pnt_on_polygon(ring, hole.front()))
            add_simplified_contour(tessellator, hole, origin);
    tessellator.end_polygon();

    const auto vertices = tessellator.vertices();
    std::vector<Triangle> triangles;
    for (const auto [a, b, c] : tessellator.triangles())
        triangles.push_back({vertices[a], vertices[b], vertices[c]});
    return triangles;
}

// The triangles around that corner of `largest` which has the most area around it. Each starts at
// that corner and runs counter-clockwise.
std::vector<Triangle> find_largest_triangle_fan(const Triangle& largest,
                                                const std::vector<Triangle>& triangles) {
    std::vector<Triangle> best;
    // The largest triangle is itself in the list, so if it has an area, the result is never empty.
    for (const Point_2D hub : largest) {
        std::vector<Triangle> fan;
        for (Triangle triangle : triangles) {
            // Corners are compared exactly. This works because triangles that share a corner copy
            // it from the same entry of the tessellator's vertices.
            const auto corner = std::ranges::find(triangle, hub);
            if (corner == triangle.end())
                continue;
            // Bringing the hub to the front may reverse the triangle, so its direction is put
            // right only after this swap.
            std::swap(triangle[0], *corner);
            if (clockwise_area_2(triangle) > 0)
                std::swap(triangle[1], triangle[2]);
            fan.push_back(triangle);
        }
        if (area_2_of_all(fan) > area_2_of_all(best))
            best = std::move(fan);
    }
    return best;
}

// Takes the last triangle out of the fan, with all that join it without a gap, in clockwise order.
std::vector<Triangle> take_chain_from(std::vector<Triangle>& fan) {
    std::vector<Triangle> chain{fan.back()};
    fan.pop_back();
    // A triangle joins at the back if its last corner is the middle corner of the chain's last
    // triangle, or at the front the other way round. With the hub H, {H,B,A} is followed by
    // {H,C,B}. The search starts over after each join, since a triangle passed over before may fit
    // now, and since erasing makes the iterator invalid.
    for (auto next = fan.begin(); next != fan.end();) {
        const bool follows = (*next)[2] == chain.back()[1];
        if (follows || (*next)[1] == chain.front()[2]) {
            chain.insert(follows ? chain.end() : chain.begin(), *next);
            fan.erase(next);
            next = fan.begin();
        } else {
            ++next;
        }
    }
    return chain;
}

// The open ring around the largest unbroken part of a fan that has an area.
Vertices star_polygon_of(std::vector<Triangle> fan) {
    // The fan must hold some triangle with an area, or else `best` stays empty and has no front or
    // back to read below.
    std::vector<Triangle> best;
    while (!fan.empty())
        if (auto chain = take_chain_from(fan); area_2_of_all(chain) > area_2_of_all(best))
            best = std::move(chain);

    Vertices star;
    // An open chain {H,B,A}, {H,C,B} gives the ring H, A, B, C. In a closed chain the last
    // triangle's middle corner is the first one's last corner, so neither the hub nor that corner
    // is added here.
    if (best.back()[1] != best.front()[2]) // or else it surrounds its hub
        star = {best.front()[0], best.front()[2]};
    for (const Triangle& triangle : best)
        star.push_back(triangle[1]);
    return star;
}

// This grows convex polygons whose corners are those of a ring, and which stay inside it.
class Internal_convex_hull_generator {
public:
    explicit Internal_convex_hull_generator(Vertices ring) : ring_(std::move(ring)) {}

    // Starts at the first corner, and again at each that no hull has taken in so far.
    std::optional<Point_2D> find_largest_hull_centroid() const {
        std::set<std::size_t> remaining;
        for (std::size_t i = 0; i < ring_.size(); ++i)
            remaining.insert(i);
        Vertices best;
        // Each hull contains its start, so the set shrinks every time and the loop ends. A hull
        // may also use corners that an earlier one has taken; erasing those again does nothing.
        while (!remaining.empty()) {
            Vertices hull;
            for (const std::size_t corner : find_hull_(*remaining.begin())) {
                remaining.erase(corner);
                hull.push_back(ring_[corner]);
            }
            if (std::abs(clockwise_area_2(hull)) > std::abs(clockwise_area_2(best)))
                best = std::move(hull);
        }
        return centroid_of(best);
    }

private:
    std::size_t after_(std::size_t corner) const { return (corner + 1) % ring_.size(); }

    std::vector<std::size_t> find_hull_(std::size_t start) const {
        // This is greedy: it walks once around the ring from the start and takes each corner that
        // the tests allow, skipping the others for good.
        std::vector<std::size_t> hull{start, after_(start)};
        // The direction is 0 until the first real turn, which makes both products below 0, so
        // corners in a straight line are accepted until then.
        int direction = 0;
        for (std::size_t next = after_(hull[1]); next != start; next = after_(next)) {
            const int turn = sign_of_turn(ring_[hull.end()[-2]], ring_[hull.back()], ring_[next]);
            // This is the turn at the start if the hull were closed from `next`. It must not go
            // against the direction, just like the turn at the last corner taken.
            const int closing = sign_of_turn(ring_[next], ring_[hull[0]], ring_[hull[1]]);
            if (turn * direction < 0 || closing * direction < 0 ||
                !stays_inside_(hull.back(), next) || !stays_inside_(next, start))
                continue;
            hull.push_back(next);
            direction = direction == 0 ? turn : direction;
        }
        return hull;
    }

    // Tells whether the straight line between two corners of the ring stays within it. An edge of
    // the ring always counts as inside.
    bool stays_inside_(std::size_t from, std::size_t to) const {
        if (after_(from) == to)
            return true;
        const Point_2D a = ring_[from];
        const Point_2D b = ring_[to];
        for (std::size_t i = 0; i < ring_.size(); ++i) {
            const Point_2D c = ring_[i];
            const Point_2D d = ring_[after_(i)];
            // Both products are negative only for a true crossing. Edges that merely touch the
            // line, such as those that meet at its own ends, give 0 and don't count.
            if (sign_of_turn(a, b, c) * sign_of_turn(a, b, d) < 0 &&
                sign_of_turn(c, d, a) * sign_of_turn(c, d, b) < 0)
                return false;
        }
        // A line that crosses no edge lies on one side of the ring throughout, so its middle tells
        // whether that is the inside.
        return is_pnt_on_polygon(ring_, (a + b) / 2);
    }

    const Vertices ring_;
};

Point_2D calculate_centroid_triangulate_method(const Vertices& ring,
                                               const std::vector<Vertices>& holes) {
    Envelope_2D box;
    box.set_from_points(ring);
    // Coordinates are counted from the middle of the box, which keeps them small for the products
    // of the area sums. The result is moved back at the end.
    const Point_2D origin = box.get_center();
    const std::vector<Triangle> triangles = tesselate_polygon(ring, holes, origin);
    const auto largest = std::ranges::max_element(triangles, {}, area_2_of);
    // Without a triangle that has an area there is nothing to build on, so the first point of the
    // ring serves. The negated comparison also catches an area that is not a number.
    if (largest == triangles.end() || !(area_2_of(*largest) > 0))
        return ring.front();
    const Internal_convex_hull_generator hulls(
        star_polygon_of(find_largest_triangle_fan(*largest, triangles)));
    // The fallback is evaluated even if a hull was found, so the largest triangle must have an
    // area here, as the check above ensures.
    return origin + hulls.find_largest_hull_centroid().value_or(*centroid_of(*largest));
}

// Visits where a line through `origin` crosses the edges, in lengths of `way` from there.
template <class Visit>
void for_each_crossing(std::span<const Point_2D> edges, Point_2D origin, Point_2D way,
                       const Visit& visit) {
    if (edges.empty())
        return;
    // Starting with the edge from the last point to the first closes an open ring. In a closed
    // one, that edge has no length and crosses nothing.
    Point_2D a = edges.back() - origin;
    double from = way.cross_product(a);
    for (const Point_2D edge_end : edges) {
        const Point_2D b = edge_end - origin;
        const double to = way.cross_product(b);
        // A point on the line counts with the negative side, so a corner there is not counted
        // twice by the edges that meet at it. The sides return to the first one after a full
        // round, so the number of crossings is even. It also keeps the divisor from being 0: from
        // 3 to -1, the crossing lies 3/4 of the way along the edge.
        if ((from > 0) != (to > 0))
            visit((a + (b - a) * (from / (from - to))).dot_product(way) / way.sqr_length());
        a = b;
        from = to;
    }
}

// `both` means that an edge crosses the line within the text's length.
enum class Side { outside, inside, both };

// Where the level line through a text lies, which is as long as that.
Side side_of_line(std::span<const Point_2D> ring, Point_2D middle, Point_2D along) {
    // An odd number of crossings behind the middle means that the middle is inside. Crossings at
    // -2 and 3 give `inside`, at -2 and -1 `outside`, and at -2 and 0.3 `both`, because the last
    // one is within half a length.
    bool is_inside = false;
    bool is_crossed = false;
    for_each_crossing(ring, middle, along, [&](double crossing) {
        is_inside = is_inside != (crossing < 0);
        is_crossed = is_crossed || std::abs(crossing) < 0.5;
    });
    return is_crossed ? Side::both : is_inside ? Side::inside : Side::outside;
}

// Where those lines of a text lie on which it is tested, in heights from its middle.
constexpr std::array tested_lines{-0.5, 0.0, 0.5};

// The middle of the widest part above or below the holes, if a text has room there.
std::optional<Point_2D> place_beside_holes(const Vertices& ring, const std::vector<Vertices>& holes,
                                           Point_2D along, Point_2D up) {
    // The holes are left out of this centroid: it only fixes the upright line on which room is
    // looked for.
    const std::optional<Point_2D> middle = centroid_of(ring);
    if (!middle)
        return std::nullopt;
    const auto crossings_of = [&](Point_2D origin, Point_2D way) {
        std::vector<double> crossings;
        const auto add = [&](double crossing) { crossings.push_back(crossing); };
        for_each_crossing(ring, origin, way, add);
        for (const Vertices& hole : holes)
            for_each_crossing(hole, origin, way, add);
        std::ranges::sort(crossings);
        return crossings;
    };
    constexpr double height_of_letters = 0.75; // of the text's, with the room between rows
    double widest = height_of_letters;
    double height = 0;
    const std::vector<double> edges = crossings_of(*middle, up);
    // Sorted crossings pair up into stretches of land. With the ring at -5 and 5 and a hole at -1
    // and 1, these are -5 to -1 and 1 to 5, and the first of two equally wide ones wins, so the
    // height is -3.
    for (std::size_t i = 1; i < edges.size(); i += 2) {
        if (edges[i] - edges[i - 1] > widest) {
            widest = edges[i] - edges[i - 1];
            height = (edges[i] + edges[i - 1]) / 2;
        }
    }
    const Point_2D place = *middle + up * height;
    // `widest` still has its first value if no stretch is higher than the letters. Otherwise, no
    // edge may come within half a width of the place on the line through it.
    const bool has_room = widest > height_of_letters &&
                          std::ranges::none_of(crossings_of(place, along), [](double crossing) {
                              return std::abs(crossing) < 0.5;
                          });
    return has_room ? std::optional(place) : std::nullopt;
}

// This tells where a text has room between edges, on rows half its height apart. It counts in
// widths of the text from `origin`.
class Text_rows {
public:
    static constexpr int highest = 10; // above the origin, and as many below

    // Dividing by the squared length makes a plain dot product count in widths or heights, so
    // neither vector may be zero. The rows are shared by the whole thread: a new object empties
    // them, so only one may be in use at a time.
    Text_rows(Point_2D origin, Point_2D along, Point_2D up)
        : origin_(origin), along_(along / along.sqr_length()), up_(up / up.sqr_length()) {
        for (std::vector<double>& row : crossings_)
            row.clear();
    }

    void add_edges(std::span<const Point_2D> ring) {
        const auto place_of = [&](Point_2D point) {
            const Point_2D way = point - origin_;
            // Row 11 goes through the origin, and each row is half a height from the next. Rows 0
            // and 22 are needed for the bottom of the lowest text and the top of the highest one.
            return Point_2D{way.dot_product(along_), 2 * way.dot_product(up_) + highest + 1};
        };
        const auto first_row_from = [&](double height) {
            // The height is clamped before the conversion, since a negative or huge number would
            // not fit an index.
            return std::size_t(std::ceil(std::clamp(height, 0.0, double(crossings_.size()))));
        };
        Point_2D a = place_of(ring.back());
        for (const Point_2D point : ring) {
            const Point_2D b = place_of(point);
            // An edge takes the rows from its lower end up to, but not including, its upper end.
            // One from 2.3 to 5 takes 3 and 4, and the next one from 5 to 7 takes 5 and 6, so a
            // shared corner counts once. A level edge takes none, which also avoids a division by
            // 0.
            const std::size_t end = first_row_from(std::max(a.y, b.y));
            for (std::size_t row = first_row_from(std::min(a.y, b.y)); row < end; ++row)
                crossings_[row].push_back(std::lerp(a.x, b.x, (double(row) - a.y) / (b.y - a.y)));
            a = b;
        }
    }

    // The text's bottom, middle and top all lie inside there.
    template <class Visit>
    void for_each_gap(int height, const Visit& visit) {
        std::vector<std::pair<double, unsigned>>& edges = edges_;
        edges.clear();
        // Each of the three lines has its own bit, which flips at each of its crossings. If the
        // bottom is inside from 0 to 4, the middle from 1 to 5 and the top from 0.5 to 6, all bits
        // are set from 1 to 4. `visit` must not start another search, since the list is shared.
        for (const unsigned line : {0, 1, 2})
            for (const double x : crossings_[height + highest + line])
                edges.emplace_back(x, 1u << line);
        std::ranges::sort(edges);
        unsigned inside = 0;
        for (std::size_t i = 1; i < edges.size(); ++i) {
            inside ^= edges[i - 1].second;
            if (inside == 7)
                visit(edges[i - 1].first, edges[i].first);
        }
    }

private:
    const Point_2D origin_;
    const Point_2D along_;
    const Point_2D up_;

    // They keep their memory, which would cost more than all else.
    static thread_local std::array<std::vector<double>, 2 * highest + 3> crossings_;
    static thread_local std::vector<std::pair<double, unsigned>> edges_;
};

thread_local std::array<std::vector<double>, 2 * Text_rows::highest + 3> Text_rows::crossings_;
thread_local std::vector<std::pair<double, unsigned>> Text_rows::edges_;

} // namespace

Point_2D get_centroid(const Points& ring, const std::vector<Vertices>& holes) {
    const Vertices& points = ring.points();
    // Too few points for an area: the first one serves, or the zero point if there is none. This
    // isn't cached.
    if (points.size() < 3)
        return points.empty() ? Point_2D{} : points.front();
    std::optional<Point_2D>& anchor = ring.cache().centroid;
    // The first call decides for as long as the cache holds the value, and later calls don't look
    // at their holes. A ring must therefore come with the same holes each time.
    if (!anchor) {
        // The plain centroid is cheap but knows nothing of holes and may lie outside a bent ring,
        // so it is used only without holes and after a test.
        const auto centroid = holes.empty() ? centroid_of(points) : std::nullopt;
        anchor = centroid && is_pnt_on_polygon(points, *centroid)
                     ? *centroid
                     : calculate_centroid_triangulate_method(points, holes);
    }
    return *anchor;
}

// Keeps the text at the area's anchor if it fits, else slides it along its own direction, and else
// tries beside the holes. If nothing fits, the anchor comes back all the same, so a result doesn't
// prove that there is room.
Point_2D anchor_for_text(const Points& ring, const std::vector<Vertices>& holes, Point_2D along,
                         Point_2D up) {
    const Point_2D centre = get_centroid(ring, holes);
    const auto elsewhere = [&] {
        return holes.empty() ? centre
                             : place_beside_holes(ring.points(), holes, along, up).value_or(centre);
    };

    // How far the place may move each way, in widths of the text, until one of its lines meets an
    // edge.
    double back = Geometry::positive_infinity;
    double ahead = Geometry::positive_infinity;
    const auto stop_at_edges = [&](std::span<const Point_2D> edges, Point_2D origin) {
        for_each_crossing(edges, origin, along, [&](double meeting) {
            (meeting < 0 ? back : ahead) = std::min(meeting < 0 ? back : ahead, std::abs(meeting));
        });
    };
    // The distances shrink over all three lines, so they hold for the text as a whole. One line
    // that starts outside the ring ends the attempt.
    for (const double height : tested_lines) {
        const Point_2D origin = centre + up * height;
        if (!is_pnt_on_polygon(ring.points(), origin))
            return elsewhere();
        stop_at_edges(ring.points(), origin);
        for (const Vertices& hole : holes)
            stop_at_edges(hole, origin);
    }
    // The text itself takes up one width of the free stretch, and what is left is the room to
    // move.
    const double spare = back + ahead - 1;
    if (!(spare > 0))
        return elsewhere();
    if (!std::isfinite(spare) || std::min(back, ahead) >= 0.5)
        return centre;
    // The text keeps up to half its height away from the nearer edge, or half of the spare room if
    // that is less. With 0.2 behind, 1.4 ahead and a height of 0.25 widths, the margin is 0.125
    // and the text moves ahead by 0.425, which leaves 0.625 behind and 0.975 ahead.
    const double margin = std::min(spare, up.length() / along.length()) / 2;
    return centre + along * (back < ahead ? 0.5 + margin - back : ahead - 0.5 - margin);
}

// Lists places up to five heights above or below `origin` and two widths to either side, nearest
// first. `step` is in widths and must be positive, or else the loops don't end. Holes must not be
// empty.
std::vector<Point_2D> places_for_text(const Points& ring, const std::vector<Vertices>& holes,
                                      Point_2D origin, Point_2D along, Point_2D up, double step) {
    constexpr double farthest = 2; // widths of the text
    if (!(along.sqr_length() > 0 && up.sqr_length() > 0))
        return {};
    const auto has_width_of = [&](Point_2D side) {
        const auto place_of = [&](Point_2D point) { return (point - origin).dot_product(side); };
        const auto [low, high] =
            std::ranges::minmax(ring.points() | std::views::transform(place_of));
        // The dot products are longer than the true extent by the factor of the side's length, so
        // they are compared with its square. This cheaply rejects rings that are too small before
        // the rows are filled.
        return high - low >= side.sqr_length();
    };
    if (ring.points().empty() || !has_width_of(along) || !has_width_of(up))
        return {};
    Text_rows rows(origin, along, up);
    rows.add_edges(ring.points());
    for (const Vertices& hole : holes)
        rows.add_edges(hole);

    std::vector<Point_2D> places;
    for (int height = -Text_rows::highest; height <= Text_rows::highest; ++height) {
        const auto add = [&](double x) { places.push_back(along * x + up * (height / 2.0)); };
        rows.for_each_gap(height, [&](double from, double to) {
            const double spare = to - from - 1;
            if (!(spare >= 0))
                return;
            const double margin = std::min(spare, up.length() / along.length()) / 2;
            const double first = from + 0.5 + margin;
            // If the margin is half the spare room, both ends are the same point and rounding
            // could swap them, which `clamp` doesn't allow.
            const double last = std::max(first, to - 0.5 - margin);
            // The places start from the one nearest the origin and go outwards both ways. For a
            // gap from -1 to 2, a margin of 0.1 and a step of 0.5, the range is -0.4 to 1.4 and
            // the places are 0, 0.5 and 1.
            const double nearest = std::clamp(0.0, first, last);
            if (std::abs(nearest) > farthest)
                return;
            for (double x = nearest; x <= std::min(last, farthest); x += step)
                add(x);
            for (double x = nearest - step; x >= std::max(first, -farthest); x -= step)
                add(x);
        });
    }
    // The places still count from the origin here, so their lengths are the distances to it.
    // Adding it earlier would spoil the order. Equally near ones stay in the order of the rows.
    std::ranges::stable_sort(places, {}, &Point_2D::sqr_length);
    for (Point_2D& place : places)
        place += origin;
    return places;
}

bool has_room_for_text(const Points& ring, const std::vector<Vertices>& holes, Point_2D place,
                       Point_2D along, Point_2D up) {
    return std::ranges::all_of(tested_lines, [&](double height) {
        const Point_2D middle = place + up * height;
        return side_of_line(ring.points(), middle, along) == Side::inside &&
               std::ranges::none_of(holes, [&](const Vertices& hole) {
                   // An edge of any hole across a line rules the place out. A line wholly within a
                   // hole does so only if that hole starts inside this ring, as holes of other
                   // areas may be in the list.
                   const Side side = side_of_line(hole, middle, along);
                   return side == Side::both ||
                          (side == Side::inside && is_pnt_on_polygon(ring.points(), hole.front()));
               });
    });
}

// True for an empty ring, since no line crosses it.
bool keeps_text_out(const Points& ring, Point_2D place, Point_2D along, Point_2D up) {
    return std::ranges::all_of(tested_lines, [&](double height) {
        return side_of_line(ring.points(), place + up * height, along) == Side::outside;
    });
}

// Averages over three lines the part of the text's length that lies in the ring, from 0 for none
// to 1 for all of it if the ring doesn't overlap itself. Neither vector may be zero.
double share_of_text_within(const Points& ring, Point_2D place, Point_2D along, Point_2D up) {
    constexpr std::array lines{-0.3, 0.0, 0.3}; // where the letters are, in heights from the middle
    if (ring.points().empty())
        return 0;
    const Point_2D per_width = along / along.sqr_length();
    const Point_2D per_height = up / up.sqr_length();

    // A line goes into the ring where that runs one way, and leaves it where it runs the other.
    std::array<double, lines.size()> lengths{};
    Point_2D a = ring.points().back() - place;
    double from = a.dot_product(per_height);
    for (const Point_2D point : ring.points()) {
        const Point_2D b = point - place;
        const double to = b.dot_product(per_height);
        // Skips edges that lie wholly above or below all three lines.
        if (std::min(from, to) <= lines.back() && std::max(from, to) > lines.front())
            for (std::size_t i = 0; i < lines.size(); ++i)
                if ((from > lines[i]) != (to > lines[i])) {
                    const Point_2D crossing = a + (b - a) * ((lines[i] - from) / (to - from));
                    // Clamping to the text's ends makes what lies beyond them cancel out. A ring
                    // from -0.2 to 2 gives 0.5 + 0.2 = 0.7, and one from 1 to 2 gives 0.5 - 0.5 =
                    // 0.
                    const double x = std::clamp(crossing.dot_product(per_width), -0.5, 0.5);
                    lengths[i] += to > from ? x : -x;
                }
        a = b;
        from = to;
    }
    double sum = 0;
    // The sign depends only on the ring's direction, so it is dropped for each line.
    for (const double length : lengths)
        sum += std::abs(length);
    return sum / lines.size();
}

// Points on the outline count as inside, and an empty ring contains none. The ring may be open or
// closed.
bool is_pnt_on_polygon(std::span<const Point_2D> ring, Point_2D point) {
    bool inside = false;
    for (std::size_t i = 0; i < ring.size(); ++i) {
        const Point_2D a = ring[i == 0 ? ring.size() - 1 : i - 1];
        const Point_2D b = ring[i];
        const int side = sign_of_turn(a, b, point);
        if (side == 0 && Envelope_2D::from_corners(a, b).contains(point))
            return true;
        // Counts the edges that pass the point on one side along y. Treating an equal x as not
        // greater gives a shared corner to just one of two edges that go on in the same direction.
        if ((a.x > point.x) != (b.x > point.x) && side == (a.x < b.x ? -1 : 1))
            inside = !inside;
    }
    return inside;
}

} // namespace Vorl_runtimecore::Labeling
