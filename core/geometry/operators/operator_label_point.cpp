/*
 * Finds a point at which to place a label, by a separate rule for each type of geometry. Both
 * public calls lead to label_point(), which sends polylines and polygons to functions of their
 * own. For a polygon, curves are straightened and the centroid of the first ring is computed; a
 * degenerate ring or a lone triangle needs no more. Otherwise Polygon_labeler weighs the centroid
 * against the middles of vertical chords, using one segment tree for crossings, location tests and
 * distances.
 */
#include "core/geometry/operators/operator_label_point.h"

#include "core/geometry/base/geometry_cursors.h"
#include "core/geometry/base/straightened.h"
#include "core/geometry/model/internal_utils.h"
#include "core/geometry/model/multi_path.h"
#include "core/geometry/model/point.h"
#include "core/geometry/operators/operator_proximity_2d.h"
#include "core/geometry/operators/segment_tree.h"
#include "core/geometry/relations/point_in_polygon_helper.h"

#include <array>
#include <optional>

namespace Vorl_runtimecore::Geometry {
namespace {

// NaN for a ring whose area is at most the tolerance squared.
Point_2D CalculateCentroidOfRing(std::span<const Point_2D> ring, double tolerance) {
    // Sums the triangles that ring[0] forms with the edges, relative to ring[0], which keeps
    // digits when the ring lies far from the origin. The direction does not matter, as the signs
    // of `area` and `moment` cancel. The square (0,0), (0,2), (2,2), (2,0) gives area 8 and moment
    // (24,24), hence (1,1).
    double area = 0; // twice
    Point_2D moment{};
    Point_2D b = ring.size() > 1 ? ring[1] - ring[0] : Point_2D{};
    for (std::size_t i = 2; i < ring.size(); ++i) {
        const Point_2D a = std::exchange(b, ring[i] - ring[0]);
        const double triangle = b.cross_product(a);
        area += triangle;
        moment += (a + b) * triangle;
    }
    // Both sides are twice an area. Rings with fewer than three vertices end here with area 0,
    // before ring[0] is read or 0 divided by.
    if (2 * tolerance * tolerance >= std::abs(area))
        return {quiet_nan, quiet_nan};
    return ring[0] + moment * (1 / (3 * area));
}

// Chooses between the centroid of a polygon's first ring and the middles of three vertical chords,
// by their clearance from the boundary and their nearness to the centroid.
class Polygon_labeler {
public:
    Polygon_labeler(const Multi_path_impl& polygon, double tolerance)
        : polygon_(polygon), edges_(polygon), tolerance_(tolerance) {}

    Point_2D choose(Point_2D centroid) {
        static constexpr double weights[] = {1.66666666, 1.33333333, 1};
        const Envelope_2D& extent = edges_.get_root().box;
        std::optional<Point_2D> winner;
        double score = 0;
        if (edges_.locate(centroid, tolerance_ / 4) != PointInPolygonHelper::outside) {
            winner = centroid;
            score = 2 * edges_.distance(centroid, 0, positive_infinity);
            // No point inside has more clearance than half the shorter side, and no chord a
            // greater weight than the first. In an extent of 10 by 4 the bar is about 3.33, so a
            // centroid with a clearance of 1.67 wins at once.
            if (score >= weights[0] * std::min(extent.get_width(), extent.get_height()) / 2)
                return centroid; // there is no room for a better one
        }

        // By their distance from the centroid; equally far ones stay in order.
        const auto remoteness = [&](const Chord& chord) {
            return Point_2D::sqr_distance(chord.middle, centroid);
        };
        // Must come before crossings_at_, which places its lines by this box.
        polygon_.get_path_count() == 1 ? polygon_.query_envelope(ring_box_)
                                       : polygon_.query_path_envelope(0, ring_box_);
        // Mostly the first chord of each scan is good, so that one pass finds all three.
        std::array<Crossings, 3> first{crossings_at_(0.25), crossings_at_(0.5),
                                       crossings_at_(0.75)};
        find_crossings_(first);
        Chord candidates[3];
        std::size_t count = 0;
        for (const auto& chord : {scan_(first[0], 0.25, -0.01, 15), scan_middle_(first[1]),
                                  scan_(first[2], 0.75, 0.01, 15)}) {
            if (!chord)
                continue;
            // Stands in when the centroid is outside; the score stays 0, so a chord with any
            // clearance can still replace it.
            if (!winner)
                winner = chord->middle;
            std::size_t i = count++;
            // Sorted because the rank decides the weight: the chord nearest the centroid gets
            // 1.67, the farthest of three gets 1.
            for (; i > 0 && remoteness(candidates[i - 1]) > remoteness(*chord); --i)
                candidates[i] = candidates[i - 1];
            candidates[i] = *chord;
        }
        for (std::size_t i = 0; i < count; ++i) {
            const auto [middle, reach, is_clear] = candidates[i];
            // The chord's ends lie on the boundary, so the clearance cannot exceed `reach`. At a
            // score of 3, a second chord of reach 2 is out without a distance search, as 1.33 * 2
            // = 2.67.
            if (weights[i] * reach <= score)
                continue;
            const double clearance = edges_.distance(middle, score / weights[i], reach);
            if (weights[i] * clearance > score) {
                score = weights[i] * clearance;
                winner = middle;
            }
        }
        return winner.value_or(centroid);
    }

private:
    struct Chord {
        Point_2D middle;
        double reach;  // half its length
        bool is_clear; // whether the middle is known to be strictly inside, without a test
    };

    // Where a vertical line crosses the boundary.
    struct Crossings {
        double x, west, east; // the line, and what lies on it within the tolerance
        double lowest = positive_infinity, second = positive_infinity;
        double blur = 0; // how far from its crossing a segment can be within the tolerance

        // For a segment that reaches from `left`, not beyond `east`, to `right`, not before `west`.
        void add(Point_2D from, Point_2D to, double left, double right, double tolerance) {
            const Point_2D way = to - from;
            // A segment across the whole band comes within the tolerance of a point on the line
            // only this near its crossing: slope 3 and tolerance 0.001 give 0.004. One that ends
            // in the band has no such bound; its infinity stays, so the chord is never taken as
            // clear untested.
            blur = left < west && right > east
                       ? std::max(blur, tolerance * (1 + std::abs(way.y / way.x)))
                       : positive_infinity;
            // Follows the blur, which also counts segments that merely touch the band. Whatever
            // passes has some width, so way.x is not 0 below.
            if (x < left || x > right || (left >= west && right <= east))
                return;
            const double y = Line::interpolate(from.y, to.y, (x - from.x) / way.x);
            // `second` goes first because it needs the old `lowest`: 5, 2, 7 end as 2 and 5. A
            // vertex exactly on the line counts for both its segments, which can give a chord of
            // length 0.
            second = std::min(second, std::max(lowest, y));
            lowest = std::min(lowest, y);
        }

        // Between the two lowest crossings, if there are two.
        std::optional<Chord> get_chord() const {
            if (second == positive_infinity)
                return std::nullopt;
            const double reach = (second - lowest) * 0.5;
            return Chord{{x, (lowest + second) * 0.5}, reach, reach > blur};
        }
    };

    Crossings crossings_at_(double fraction) const {
        const double x = ring_box_.xmin + fraction * ring_box_.get_width();
        return {x, x - tolerance_, x + tolerance_};
    }

    // Searches the band, not just the line, so that add() also sees segments that only come near.
    // The tree is built from the whole polygon, so holes and other parts cut the chords too.
    template <std::size_t count>
    void find_crossings_(std::array<Crossings, count>& lines) const {
        edges_.search(
            [&](const Envelope_2D& box) {
                return std::ranges::any_of(lines, [&](const Crossings& line) {
                    return box.xmin <= line.east && line.west <= box.xmax;
                });
            },
            [&](std::int64_t, Point_2D from, Point_2D to) {
                const double left = std::min(from.x, to.x), right = std::max(from.x, to.x);
                for (Crossings& line : lines) {
                    if (left <= line.east && line.west <= right) [[unlikely]]
                        line.add(from, to, left, right, tolerance_);
                }
                return false;
            });
    }

    // The first of the chords at `fraction(i)` of the first ring's width whose middle is strictly
    // inside, else the one with the most clearance.
    template <class Fraction>
    std::optional<Chord> scan_(const Crossings& first, int count, Fraction fraction) const {
        std::optional<Chord> best;
        // Below 0, so that a middle without clearance is still taken when nothing better turns up.
        double best_clearance = -1;
        for (int i = 0; i < count; ++i) {
            const std::optional<Chord> chord =
                i == 0 ? first.get_chord() : CalculateParacentroid(fraction(i));
            if (!chord)
                continue;
            if (chord->is_clear ||
                edges_.locate(chord->middle, tolerance_) == PointInPolygonHelper::inside)
                return chord;
            if (const double clearance = edges_.distance(chord->middle, 0, chord->reach);
                clearance > best_clearance) {
                best_clearance = clearance;
                best = chord;
            }
        }
        return best;
    }
    std::optional<Chord> scan_(const Crossings& first, double start, double step, int count) const {
        return scan_(first, count, [=](int i) { return start + i * step; });
    }
    // Alternates about the middle with growing steps: 0.5, 0.51, 0.48, 0.53, 0.46 and so on.
    std::optional<Chord> scan_middle_(const Crossings& first) const {
        return scan_(first, 20, [](int i) { return 0.5 + (i % 2 ? 0.01 : -0.01) * i; });
    }

    std::optional<Chord> CalculateParacentroid(double fraction) const {
        std::array lines{crossings_at_(fraction)};
        find_crossings_(lines);
        return lines[0].get_chord();
    }

    // Only referenced, so the polygon must outlive the labeler.
    const Multi_path_impl& polygon_;
    Segment_tree edges_;
    double tolerance_;
    Envelope_2D ring_box_; // of the first ring
};

Point_2D label_point_of_polygon(const Geometry& geometry) {
    const Envelope_2D extent = geometry.get_envelope_2D();
    const double tolerance =
        Internal_utils::calculate_tolerance_from_geometry(nullptr, extent, true);
    // An extent of 2000 by 500 asks for a deviation of 0.002, unless the tolerance is larger.
    const Straightened straight(
        geometry, Straightened::practical_deviation(
                      geometry, std::max(tolerance, 1e-6 * std::max(extent.get_width(),
                                                                    extent.get_height()))));
    const Multi_path_impl& polygon = straight.get_paths();
    const Point_2D centroid = CalculateCentroidOfRing(polygon.get_path_points(0), tolerance);
    // Without a usable area, the middle of the ring's box serves, or that of the whole extent if
    // this box is empty.
    if (centroid.is_NAN()) {
        Envelope_2D box;
        polygon.query_path_envelope(0, box);
        return (box.is_empty() ? extent : box).get_center();
    }
    // With an area and at most three vertices, the polygon is one triangle, and its centroid lies
    // inside.
    return polygon.get_point_count() <= 3 ? centroid
                                          : Polygon_labeler(polygon, tolerance).choose(centroid);
}

// The middle vertex of the longest path; where most paths are single segments, the middle of the
// longest first segment.
Point_2D label_point_of_polyline(const Multi_path& polyline) {
    // True for more than two vertices per path on average: 3 paths with 7 vertices qualify, with 6
    // they do not.
    const bool by_vertex = 2 * polyline.get_path_count() < polyline.get_point_count();
    Point_2D best = polyline.get_xy(0);
    double longest = -1;
    Segment_buffer buffer;
    for (std::int64_t path = 0; path < polyline.get_path_count(); ++path) {
        // Must precede get_segment(), as a path of one vertex has no segment at `start`. By
        // vertex, paths of two are skipped as well, having none between their ends.
        if (by_vertex ? polyline.get_path_size(path) < 3 : polyline.get_segment_count(path) == 0)
            continue;
        const std::int64_t start = polyline.get_path_start(path);
        polyline.get_segment(start, buffer, true);
        const double length = by_vertex ? polyline.calculate_path_length_2D(path)
                                        : buffer.get()->calculate_length_2D();
        if (length > longest) {
            longest = length;
            // Halfway by the number of vertices, not by length.
            best = by_vertex ? polyline.get_xy((start + polyline.get_path_end(path)) / 2)
                             : buffer.get()->get_coord_2D(0.5);
        }
    }
    return best;
}

std::shared_ptr<Geometry> label_point(const std::shared_ptr<Geometry>& geometry) {
    if (!geometry)
        throw_invalid_argument_exception("null pointer is not allowed");
    // Comes before the test for emptiness, so even an empty point is returned as the same object.
    // Other empty geometries give an empty point with their description, so an unsupported type
    // throws only when it is not empty.
    if (geometry->get_geometry_type() == Geometry::GEOMETRY_POINT)
        return geometry;
    if (geometry->is_empty())
        return std::make_shared<Point>(geometry->get_description());
    switch (geometry->get_geometry_type()) {
    case Geometry::GEOMETRY_ENVELOPE:
        return std::make_shared<Point>(geometry->get_envelope_2D().get_center());
    case Geometry::GEOMETRY_MULTI_POINT:
        return std::make_shared<Point>(
            Operator_proximity_2D::local()
                ->get_nearest_vertex(*geometry, geometry->get_envelope_2D().get_center())
                .get_coordinate());
    case Geometry::GEOMETRY_POLYLINE:
        return std::make_shared<Point>(
            label_point_of_polyline(static_cast<const Multi_path&>(*geometry)));
    case Geometry::GEOMETRY_POLYGON:
        return std::make_shared<Point>(label_point_of_polygon(*geometry));
    default:
        throw_invalid_argument_exception("geometry is not supported");
    }
}

class OperatorLabelPointCursor final : public Mapping_cursor {
public:
    using Mapping_cursor::Mapping_cursor;

private:
    std::shared_ptr<Geometry> map_(const std::shared_ptr<Geometry>& geometry) override {
        return label_point(geometry);
    }
};

} // namespace

// Labels nothing yet: an unsupported geometry throws when the cursor maps it, not here. The
// tracker is not used.
std::shared_ptr<Geometry_cursor>
Operator_label_point_local::execute(std::shared_ptr<Geometry_cursor> input,
                                    Progress_tracker*) const {
    return std::make_shared<OperatorLabelPointCursor>(std::move(input));
}

std::shared_ptr<Geometry>
Operator_label_point_local::execute(const std::shared_ptr<Geometry>& geometry,
                                    Progress_tracker*) const {
    return label_point(geometry);
}

} // namespace Vorl_runtimecore::Geometry
