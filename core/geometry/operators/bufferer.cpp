/*
 * Turns a geometry into the polygon of everything within a distance of it, or shrinks an area by a
 * negative one. A Bufferer serves one call: its constructor fixes the tolerances and the circle
 * template that round corners copy from, so it has to finish before any tracing. Control then
 * splits by geometry type. Single points and convex rings become one outline directly, and
 * multipoints a union of circles. Other lines and polygons are reduced to source paths, traced
 * into offset outlines and combined by Offset_outlines, with a final simplification where parts
 * may meet.
 */
#include "core/geometry/operators/bufferer.h"

#include "core/geometry/base/geometry_cursors.h"
#include "core/geometry/base/straightened.h"
#include "core/geometry/model/envelope.h"
#include "core/geometry/model/internal_utils.h"
#include "core/geometry/operators/convex_hull.h"
#include "core/geometry/operators/offset_outlines.h"
#include "core/geometry/operators/operator_generalize.h"
#include "core/geometry/overlay/operator_union.h"
#include "core/geometry/topology/operator_simplify.h"

#include <numbers>

namespace Vorl_runtimecore::Geometry {
namespace {

std::shared_ptr<Geometry> set_weak_simple_(std::shared_ptr<Polygon> polygon) {
    polygon->get_impl_()->set_is_simple(1, 0, false);
    return polygon;
}

// Splits points into groups further than `reach` from each other: those in cells of a grid that are
// linked by neighbouring ones.
std::vector<std::vector<Point_2D>> find_separate_groups(std::span<const Point_2D> points,
                                                        double reach) {
    // Cells are `reach` wide, so two points at most that far apart lie in the same or in touching
    // cells and get linked. The reverse does not hold: with a reach of 10, x = 1 and x = 19 fall
    // in columns 0 and 1 and share a group although they are 18 apart.
    struct Place {
        double row, column;
        Point_2D xy;
        std::size_t group; // the index of a place in the same group; the first has its own
    };
    std::vector<Place> places;
    for (const Point_2D point : points) {
        if (!point.is_NAN())
            places.push_back({std::floor(point.y / reach), std::floor(point.x / reach), point, 0});
    }
    const auto cell = [](const Place& place) { return std::pair(place.row, place.column); };
    std::ranges::sort(places, {}, cell);

    const auto find = [&](std::size_t index) {
        // Halves the path to the root on the way, which keeps later searches short.
        while (places[index].group != index)
            index = places[index].group = places[places[index].group].group;
        return index;
    };
    const auto link = [&](std::size_t a, std::size_t b) {
        // The lower index becomes the root, so a group's root comes first in sorted order. The
        // collecting loop relies on that to open a group before filling it.
        const auto [first, second] = std::minmax({find(a), find(b)});
        places[second].group = first;
    };
    std::size_t below = 0; // the first place that may touch the current one from the row below
    for (std::size_t i = 0; i < places.size(); ++i) {
        const auto [row, column] = cell(places[i]);
        places[i].group = i;
        // Only the left neighbour and the row below are examined; cells to the right and above
        // make the link when their own turn comes.
        if (i > 0 && places[i - 1].row == row && places[i - 1].column >= column - 1)
            link(i - 1, i);
        // The first place of this cell has already linked the row below.
        if (i > 0 && cell(places[i - 1]) == cell(places[i]))
            continue;
        // Cells are sorted, so the start of the window never moves back. Its end is not kept,
        // since the next cell may need the same places.
        while (below < i && cell(places[below]) < std::pair(row - 1, column - 1))
            ++below;
        for (std::size_t j = below; j < i && cell(places[j]) <= std::pair(row - 1, column + 1); ++j)
            link(j, i);
    }

    std::vector<std::vector<Point_2D>> groups;
    std::vector<std::size_t> group_of(places.size());
    for (std::size_t i = 0; i < places.size(); ++i) {
        const std::size_t first = find(i);
        if (first == i) {
            group_of[i] = groups.size();
            groups.emplace_back();
        }
        groups[group_of[first]].push_back(places[i].xy);
    }
    return groups;
}

} // namespace

// Makes the circles one at a time as the union asks for them, then returns null. It owns neither
// the bufferer nor the points, so both must outlive it.
class Bufferer::Geometry_cursor_for_multi_point final : public Geometry_cursor {
public:
    Geometry_cursor_for_multi_point(Bufferer& bufferer, std::span<const Point_2D> points)
        : bufferer_(bufferer), points_(points) {}

    std::shared_ptr<Geometry> next() override {
        while (next_index_ < points_.size()) {
            if (const Point_2D point = points_[next_index_++]; !point.is_NAN())
                return bufferer_.buffer_point_(point);
        }
        return nullptr;
    }
    std::int64_t get_geometry_ID() const override { return 0; }

private:
    Bufferer& bufferer_;
    std::span<const Point_2D> points_;
    std::size_t next_index_ = 0;
};

std::shared_ptr<Geometry> Bufferer::Buffer(const std::shared_ptr<Geometry>& geometry,
                                           double distance,
                                           const std::shared_ptr<Spatial_reference>& reference,
                                           double max_deviation, int max_vertex_in_complete_circle,
                                           Progress_tracker* tracker) {
    // A NaN deviation passes this test and later selects the default, as 0 does.
    if (!geometry || max_deviation < 0 || !std::isfinite(distance))
        throw_invalid_argument_exception("Geometry::Bufferer::Buffer");
    if (geometry->is_empty())
        return std::make_shared<Polygon>(geometry->get_description());
    // The temporary keeps a reference to the caller's `reference` pointer, not a copy, so it must
    // not outlive this call.
    return Bufferer(*geometry, distance, reference, max_deviation, max_vertex_in_complete_circle,
                    tracker)
        .buffer_(geometry);
}

Bufferer::Bufferer(const Geometry& geometry, double distance,
                   const std::shared_ptr<Spatial_reference>& reference, double max_deviation,
                   int max_vertex_in_complete_circle, Progress_tracker* tracker)
    : description_(geometry.get_description()), spatial_reference_(reference), tracker_(tracker),
      progress_(tracker, 1024), distance_(distance), abs_distance_(std::abs(distance)) {
    using std::numbers::pi;
    Envelope_2D box;
    geometry.query_loose_envelope(box);
    // Growing moves the outline outwards, so the tolerances are computed for the enlarged box.
    if (distance > 0)
        box.inflate(distance, distance);
    tolerance_ = Internal_utils::calculate_tolerance_from_geometry(reference, box, true);
    geometry_tolerance_ = Internal_utils::calculate_tolerance_from_geometry(nullptr, box, true);
    if (!std::isfinite(geometry_tolerance_))
        throw_invalid_argument_exception("Geometry::Bufferer::Buffer");

    // The gap between an arc and its chord when the circle has `count` chords. For 96 points and a
    // distance of 100 it is about 0.054.
    const auto sagitta = [&](int count) { return (1 - std::cos(pi / count)) * abs_distance_; };
    int count = max_vertex_in_complete_circle < 1 ? usual_circle_points
                                                  : std::max(max_vertex_in_complete_circle, 12);
    // The cap at half the distance keeps the argument of acos at 0.5 or more. At distance 0 that
    // argument is NaN, the comparison fails and the count stays.
    max_deviation_ =
        max_deviation > 0 ? std::min(max_deviation, 0.5 * abs_distance_) : 1e-5 * abs_distance_;
    if (sagitta(count) > max_deviation_) {
        // The point limit wins over the deviation. By default a distance of 100 asks for 0.001,
        // but 96 points give 0.054, and later tests work with that.
        max_deviation_ = sagitta(count);
    } else if (const double needed = pi / std::acos(1 - max_deviation_ / abs_distance_);
               count - 1 > needed) {
        // Distance 100 and a deviation of 1 need 22.2 points, so 22 replace the 96. A deviation of
        // 20 would need 4.9; then 12 are used and the deviation drops to 3.4.
        count = static_cast<int>(needed);
        if (count < 12)
            max_deviation_ = sagitta(count = 12);
    }
    generate_circle_template_(count);
}

void Bufferer::generate_circle_template_(int vertex_count) {
    // Rounds up to whole quarters, so 22 becomes 24 points, 15 degrees apart. Adding in
    // std::size_t keeps a count near the int limit from overflowing.
    const std::size_t quarter = (std::size_t{3} + vertex_count) / 4;
    if (quarter >= 1 << 29)
        throw_invalid_argument_exception();
    d_angle_ = std::numbers::pi / 2 / static_cast<double>(quarter);
    circle_template_.resize(4 * quarter);
    const double cosine = std::cos(d_angle_), sine = std::sin(d_angle_);
    Point_2D unit{1, 0};
    // One quarter is computed by repeated rotation; the others reuse its numbers with axes swapped
    // and signs changed. Rounding errors thus build up over a quarter at most.
    for (std::size_t i = 0; i < quarter; ++i) {
        const auto [c, s] = unit * abs_distance_;
        circle_template_[i] = {c, -s};
        circle_template_[quarter + i] = {-s, -c};
        circle_template_[2 * quarter + i] = {-c, s};
        circle_template_[3 * quarter + i] = {s, c};
        unit = cosine * unit + sine * left_normal(unit);
    }
}

Bufferer::Geometry_ptr Bufferer::buffer_(const Geometry_ptr& geometry) {
    const Geometry_type type = geometry->get_geometry_type();
    const Envelope_2D box = geometry->get_envelope_2D();
    // An area vanishes once shrinking from both sides uses up its shorter extent: a box of 10 by 4
    // is gone at -2. Points and lines have no inside, so they need a distance above the tolerance.
    if (Geometry::is_area(type)
            ? distance_ <= 0 && -2 * distance_ >= std::min(box.get_width(), box.get_height())
            : distance_ <= tolerance_)
        return make_polygon_();
    switch (type) {
    case Geometry::GEOMETRY_POINT:
        return buffer_point_(box.query_corner(0));
    case Geometry::GEOMETRY_MULTI_POINT:
        return buffer_multi_point_(geometry->get_impl_()->get_points());
    case Geometry::GEOMETRY_ENVELOPE:
        return buffer_envelope_(geometry);
    case Geometry::GEOMETRY_POLYGON:
        return buffer_polygon_(geometry);
    default:
        return buffer_polyline_(Internal_utils::convert_geometry(geometry));
    }
}

Bufferer::Geometry_ptr Bufferer::buffer_point_(Point_2D centre) {
    Points circle;
    add_circle_(centre, circle);
    const std::shared_ptr<Polygon> polygon = make_polygon_();
    polygon->add_path(circle);
    // One ring from the template cannot cross itself, so its state is recorded here instead of
    // being worked out by Operator_simplify.
    polygon->get_impl_()->set_is_simple(2, tolerance_, false);
    polygon->get_impl_()->update_OGC_flags_unsafe_();
    return polygon;
}

Bufferer::Geometry_ptr Bufferer::buffer_multi_point_(std::span<const Point_2D> points) {
    const std::shared_ptr<Polygon> result = make_polygon_();
    // Circles around centres farther apart than this leave a gap of over 100 tolerances. Each
    // group can therefore be unioned alone and appended without comparing it with the rest.
    const double reach = 2 * abs_distance_ + 100 * tolerance_;
    for (const Points& group : find_separate_groups(points, reach)) {
        Geometry_cursor_for_multi_point circles(*this, group);
        const Geometry_ptr part =
            Operator_union::local()
                ->execute(borrow_cursor(circles), spatial_reference_, tracker_)
                ->next();
        result->add(static_cast<const Polygon&>(*part), false);
    }
    return set_weak_simple_(result);
}

Bufferer::Geometry_ptr Bufferer::buffer_envelope_(const Geometry_ptr& envelope) {
    // Shrinking keeps the corners sharp, so a smaller box is enough. buffer_ has already returned
    // for distances that would turn it inside out.
    if (distance_ <= 0) {
        Envelope shrunk = static_cast<const Envelope&>(*envelope);
        shrunk.inflate(distance_, distance_);
        const std::shared_ptr<Polygon> polygon = make_polygon_();
        polygon->add_envelope(shrunk, false);
        return polygon;
    }
    Points corners(4);
    envelope->get_envelope_2D().query_corners(corners.data());
    if (corners[0] == corners[2])
        return buffer_point_(corners[0]);
    // A flat box has corners that coincide in pairs. Its two ends form a ring there and back,
    // which gives two straight sides with round caps.
    if (corners[0] == corners[1] || corners[0] == corners[3])
        corners = {corners[0], corners[2]};
    return buffer_convex_path_(corners);
}

// The outline of a convex clockwise ring cannot cross itself.
Bufferer::Geometry_ptr Bufferer::buffer_convex_path_(std::span<const Point_2D> ring) {
    Points rotated(ring.size()), outline;
    // A, B, C, D is traced as B, C, D, A, and the outline is turned back afterwards. The ring must
    // not be empty.
    std::ranges::rotate_copy(ring, ring.begin() + 1, rotated.begin());
    buffer_closed_path_(rotated, outline);
    std::ranges::rotate(outline, outline.end() - 1); // to start with the first edge's offset
    // A join adds both its ends even where they coincide, which leaves equal neighbours.
    outline.erase(std::unique(outline.begin(), outline.end()), outline.end());
    const std::shared_ptr<Polygon> polygon = make_polygon_();
    polygon->add_path(outline);
    return set_weak_simple_(polygon);
}

Bufferer::Geometry_ptr Bufferer::buffer_polyline_(const Geometry_ptr& polyline) {
    if (const Envelope_2D box = polyline->get_envelope_2D(); is_degenerate_(box))
        return buffer_point_(box.get_center());
    const Polyline sources = prepare_polyline_(polyline);
    if (sources.is_empty())
        return make_polygon_();
    const Geometry_ptr result = set_weak_simple_(trace_(sources, Sides::both).fill());
    // A single source is returned as marked; outlines of several go through the simplifier with
    // the spatial reference.
    return sources.get_path_count() == 1
               ? result
               : Operator_simplify::local()->execute(result, spatial_reference_, false, tracker_);
}

Bufferer::Geometry_ptr Bufferer::buffer_polygon_(const Geometry_ptr& polygon) {
    // The input itself is returned, shared rather than copied, and not simplified.
    if (distance_ == 0)
        return polygon;
    if (const Envelope_2D box = polygon->get_envelope_2D(); distance_ > 0 && is_degenerate_(box))
        return buffer_point_(box.get_center());
    const auto simplify = Operator_simplify::local();
    // prepare_rings_ tells shells from holes by the sign of the ring's area, so curves are
    // straightened and the rings put in order first.
    const auto simple = std::static_pointer_cast<Polygon>(
        simplify->execute(straighten_curves(polygon, std::max(max_deviation_, geometry_tolerance_)),
                          nullptr, false, tracker_));
    if (simple->is_empty() && distance_ > 0) // it has no area, but is still somewhere
        return buffer_polyline_(polygon);

    const Polyline sources = prepare_rings_(*simple);
    if (sources.is_empty())
        return make_polygon_();
    // A ring that add_source_ reduced to one point has no edges to offset. It takes the general
    // path, where it becomes a circle.
    if (distance_ > 0 && sources.get_path_count() == 1 && sources.get_point_count() > 1 &&
        Convex_hull::is_path_convex(sources, 0, tracker_))
        return buffer_convex_path_(sources.get_points());

    Offset_outlines outlines = trace_(sources, Sides::left);
    const std::shared_ptr<Polygon> result =
        distance_ > 0 ? outlines.fill() : outlines.find_uncovered();
    result->assign_vertex_description(description_);
    // The rings were reversed by prepare_rings_ for a negative distance, so the result is turned
    // over before it is simplified.
    if (distance_ < 0)
        result->reverse_all_paths();
    else if (simple->get_impl_()->get_OGC_polygon_count() == 1)
        return set_weak_simple_(result);
    return simplify->execute(result, spatial_reference_, false, tracker_);
}

// The paths without needless vertices, those that continue each other joined.
Polyline Bufferer::prepare_polyline_(const Geometry_ptr& polyline) const {
    const auto thinned = std::static_pointer_cast<Multi_path>(
        Operator_generalize::local()->execute(polyline, 0.25 * max_deviation_, false, tracker_));
    Polyline sources;
    Points chain;
    for (std::int64_t path = 0; path < thinned->get_path_count(); ++path) {
        const std::span<const Point_2D> points = thinned->get_path_points(path);
        const bool closed = thinned->get_impl_()->is_closed_path_in_xy_plane(path);
        // A chain goes on while an open path starts exactly where the last one ended: A-B, B-C,
        // D-E give A-B-C and D-E. add_source_ drops the doubled B and empties the chain.
        if (closed || (!chain.empty() && chain.back() != points[0]))
            add_source_(chain, false, sources);
        chain.insert(chain.end(), points.begin(), points.end());
        // Written out at once, so that no later path is appended to a ring.
        if (closed)
            add_source_(chain, true, sources);
    }
    add_source_(chain, false, sources);

    // Generalizing drops lone vertices.
    const auto& original = static_cast<const Multi_path&>(*polyline);
    for (std::int64_t path = 0; path < original.get_path_count(); ++path) {
        if (original.get_path_size(path) == 1) {
            chain.assign(1, original.get_path_points(path)[0]);
            add_source_(chain, false, sources);
        }
    }
    return sources;
}

// The rings that leave a trace, turned so that the buffer lies to their left.
Polyline Bufferer::prepare_rings_(const Polygon& polygon) const {
    Polyline sources;
    Points points;
    for (std::int64_t ring = 0; ring < polygon.get_path_count(); ++ring) {
        Envelope_2D box;
        polygon.query_path_envelope(ring, box);
        // True for a shell when shrinking and for a hole when growing. Such a ring disappears once
        // the buffer spans its shorter side: a hole of 10 by 3 is filled at distance 2.
        const bool shrinks = (polygon.calculate_ring_area_2D(ring) > 0) == (distance_ < 0);
        if (shrinks &&
            2 * abs_distance_ >= std::min(box.get_width(), box.get_height()) + tolerance_)
            continue;
        const std::span<const Point_2D> stored = polygon.get_path_points(ring);
        points.assign(stored.begin(), stored.end());
        // Tracing offsets to the left of each edge; reversing puts the inside there.
        if (distance_ < 0)
            std::ranges::reverse(points);
        add_source_(points, true, sources);
    }
    return sources;
}

// Uses up the points. Near neighbours are merged, and a tiny path becomes its centre.
void Bufferer::add_source_(Points& path, bool closed, Polyline& sources) const {
    // A NaN point never counts as coinciding, so it would survive the merging.
    std::erase_if(path, [](Point_2D point) { return point.is_NAN(); });
    if (path.empty())
        return;
    Envelope_2D box;
    box.set_from_points(path);
    if (is_degenerate_(box))
        path.assign(1, box.get_center());

    const double filter_tolerance = std::min(0.25 * max_deviation_, geometry_tolerance_);
    const auto coincide = [&](Point_2D a, Point_2D b) {
        return Point_2D::sqr_distance(a, b) <= filter_tolerance * filter_tolerance;
    };
    // Compacts in place and compares with the last point kept, not the last one read, so small
    // steps cannot add up unnoticed. With a tolerance of 1, points at 0, 0.6 and 1.2 leave 0 and
    // 1.2. Starting at 1 lets the first point match itself.
    std::size_t size = 1;
    for (const Point_2D point : path) {
        if (!coincide(path[size - 1], point))
            path[size++] = point;
    }
    // The closing edge is implied, so a last point on top of the first would add an edge of almost
    // no length. A ring may end up as one point, which trace_ tests for before it asks whether the
    // path is closed.
    while (closed && size > 1 && coincide(path[size - 1], path[0]))
        --size;
    sources.add_path(std::span(path).first(size));
    if (closed)
        sources.close_path_with_line();
    path.clear();
}

Offset_outlines Bufferer::trace_(const Polyline& sources, Sides sides) {
    // A join leaves out the vertices next to its ends, which makes its chords longer.
    const double widest_chord = d_angle_ + 2 * std::min(d_angle_, 10 * tolerance_ / abs_distance_);
    // The distance from a centre to the middle of the longest chord, for 15 degree steps and a
    // distance of 100 about 99.1. The 10 tolerances in the chord match the range in which
    // add_join_ skips vertices.
    Offset_outlines outlines(sources, abs_distance_ * std::cos(widest_chord / 2),
                             geometry_tolerance_, tracker_);
    Points ring, outline;
    for (std::int64_t path = 0; path < sources.get_path_count(); ++path) {
        const std::span<const Point_2D> points = sources.get_path_points(path);
        if (points.size() == 1) {
            add_circle_(points[0], outline);
        } else if (!sources.is_closed_path(path)) { // there and back: the turns are the caps
            // A, B, C, D becomes D, C, B, A, B, C, whose closing edge leads back to D.
            ring.assign(points.rbegin(), points.rend());
            ring.insert(ring.end(), points.begin() + 1, points.end() - 1);
            buffer_closed_path_(ring, outline);
        } else {
            // A closed line has a buffer on its right too, which the reversed ring puts on the
            // left.
            if (sides == Sides::both) {
                ring.assign(points.rbegin(), points.rend());
                buffer_closed_path_(ring, outline);
                outlines.add(outline);
            }
            buffer_closed_path_(points, outline);
        }
        outlines.add(outline);
    }

    // add_in_pieces_ calls trace_ again, and the recursion ends because pieces shrink: 1000 points
    // go in pieces of at most 126, those in pieces of at most 16, which this limit leaves alone.
    if (sources.get_point_count() > 16 && outlines.is_crowded()) {
        Polyline& rings = outlines.restart();
        // The pieces only cover a band along the rings, so the rings themselves must supply the
        // area they enclose.
        if (sides == Sides::left)
            rings.add(sources, false);
        add_in_pieces_(sources, rings);
    }
    return outlines;
}

// For outlines that crowd along the rim, as those of a track that stands still do: a few of them at
// a time cross far less, and so do the resulting rings.
void Bufferer::add_in_pieces_(const Polyline& sources, Polyline& rings) {
    const std::int64_t piece_size = std::max<std::int64_t>(sources.get_point_count() / 8, 8);
    Polyline piece;
    const auto flush = [&] {
        if (!piece.is_empty())
            rings.add(*trace_(piece, Sides::both).fill(), false);
        piece.set_empty();
    };
    Points points;
    for (std::int64_t path = 0; path < sources.get_path_count(); ++path) {
        const std::span<const Point_2D> stored = sources.get_path_points(path);
        points.assign(stored.begin(), stored.end());
        // Pieces are open paths, so the closing edge has to be spelled out or it would be lost.
        if (sources.is_closed_path(path) && points.size() > 1)
            points.push_back(points[0]);
        for (std::span rest(points);;) {
            // One more point than edges. A piece left over from the previous path holds fewer than
            // `piece_size` points, so there is room for at least two and the loop always advances.
            const std::size_t room = piece_size + 1 - piece.get_point_count();
            piece.add_path(rest.first(std::min(room, rest.size())));
            if (piece.get_point_count() >= piece_size)
                flush();
            if (rest.size() <= room)
                break;
            // The next part starts at the last point used, which keeps the edge between them. With
            // a piece size of 8, points 0 to 19 split into 0-8, 8-16 and 16-19.
            rest = rest.subspan(room - 1);
        }
    }
    flush();
}

void Bufferer::buffer_closed_path_(std::span<const Point_2D> ring, Points& outline) {
    trace_offset_outline(
        ring, abs_distance_, outline,
        [&](Point_2D vertex, Point_2D in, Point_2D out) { add_join_(vertex, in, out, outline); });
}

void Bufferer::add_circle_(Point_2D centre, Points& outline) {
    outline.reserve(outline.size() + circle_template_.size());
    for (const Point_2D spoke : circle_template_)
        outline.push_back(centre + spoke);
    progress_.step(4);
}

// The clockwise arc between the offsets of two edges, through the template's vertices.
void Bufferer::add_join_(Point_2D centre, Point_2D in, Point_2D out, Points& outline) {
    // The edge directions must have unit length for these to lie on the circle.
    const Point_2D from = abs_distance_ * left_normal(in), to = abs_distance_ * left_normal(out);
    const std::int64_t size = std::ssize(circle_template_);

    // The sweep comes from the turn: of two directions that are nearly equal, rounding may put the
    // second before the first.
    const double start = static_cast<double>(size) - std::atan2(from.y, from.x) / d_angle_;
    // Positions count template steps clockwise. With 24 points, a right turn from east to south
    // starts at 18 and sweeps 6, up to 24, which wraps to vertex 0.
    const double sweep = std::abs(Point_2D::calculate_angle(in, out)) / d_angle_;
    auto first = static_cast<std::int64_t>(std::ceil(start));
    auto last = static_cast<std::int64_t>(start + sweep);
    const auto is_near = [&](std::int64_t index, Point_2D end) {
        return Point_2D::sqr_distance(circle_template_[index % size], end) <
               100 * tolerance_ * tolerance_;
    };
    // Template vertices within 10 tolerances of an exact end are skipped to avoid tiny edges; in
    // that turn 19 to 23 remain. For a slight turn `first` may pass `last`, and only the two ends
    // are added.
    first += is_near(first, from);
    last -= is_near(last, to);

    outline.push_back(centre + from);
    for (std::int64_t index = first; index <= last; ++index) {
        outline.push_back(centre + circle_template_[index % size]);
        progress_.step();
    }
    outline.push_back(centre + to);
}

bool Bufferer::is_degenerate_(const Envelope_2D& box) const {
    // Both extents are under half the deviation, so no point is farther than about 0.36 of it from
    // the centre that replaces them.
    return 0.5 * max_deviation_ > std::max(box.get_width(), box.get_height());
}

// Carries the input's attributes, and serves as the empty result when nothing is left.
std::shared_ptr<Polygon> Bufferer::make_polygon_() const {
    return std::make_shared<Polygon>(description_);
}

} // namespace Vorl_runtimecore::Geometry
