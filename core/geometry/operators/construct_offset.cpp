#include "core/geometry/operators/construct_offset.h"

#include "core/geometry/base/geometry_cursors.h"
#include "core/geometry/base/straightened.h"
#include "core/geometry/indexes/straight_segments.h"
#include "core/geometry/model/envelope.h"
#include "core/geometry/model/internal_utils.h"
#include "core/geometry/operators/offset_outlines.h"
#include "core/geometry/overlay/operator_difference.h"
#include "core/geometry/overlay/operator_union.h"
#include "core/geometry/topology/operator_simplify.h"

#include <map>
#include <numbers>

namespace Vorl_runtimecore::Geometry {
namespace {

// A point moved to the right of a unit direction.
Point_2D beside(Point_2D point, Point_2D direction, double distance) {
    return point - distance * left_normal(direction);
}

// Where the offsets of two edges meet.
Point_2D miter_point(Point_2D vertex, Point_2D in, Point_2D out, double distance) {
    return beside(vertex, in + out, 2 * distance / (in + out).sqr_length());
}

Polygon polygon_of_ring(const std::vector<Point_2D>& ring) {
    Polygon polygon;
    polygon.add_path(ring);
    return polygon;
}

bool crosses_itself(Polygon ring, Progress_tracker* tracker) {
    if (ring.calculate_area_2D() < 0)
        ring.reverse_all_paths();
    return !Operator_simplify::local()->is_simple_as_feature(ring, nullptr, tracker);
}

std::vector<Point_2D> there_and_back(const std::vector<Point_2D>& path) {
    std::vector<Point_2D> ring = path;
    ring.insert(ring.end(), path.rbegin() + 1, path.rend() - 1);
    return ring;
}

double outline_tolerance(const Polyline& source, double distance) {
    return Internal_utils::calculate_tolerance_from_geometry(
        nullptr, source.get_envelope_2D().get_inflated(distance, distance), true);
}

// The runs of edges of `rings` that lie on `line`, in the order in which the line reaches them.
std::vector<std::vector<Point_2D>> stretches_along(const Polygon& rings, const Polyline& line,
                                                   double tolerance) {
    const Segment_tree segments(*line.get_impl_(), false);
    const double limit = tolerance * tolerance;
    // The number of a segment plus the share of it, or -1 off the line.
    const auto place_of = [&](Point_2D point) {
        double found = -1;
        segments.search([&](const Envelope_2D& box) { return box.sqr_distance(point); }, limit,
                        [&](std::int64_t segment, Point_2D from, Point_2D to) {
                            if (from != to && sqr_distance_to_segment(point, from, to) <= limit)
                                found = double(segment) + Point_2D::distance(from, point) /
                                                              Point_2D::distance(from, to);
                            return found >= 0;
                        });
        return found;
    };

    std::multimap<double, std::vector<Point_2D>> runs;
    for (std::int64_t ring = 0; ring < rings.get_path_count(); ++ring) {
        const std::span<const Point_2D> points = rings.get_path_points(ring);
        const std::size_t count = points.size();
        std::vector<double> places(count);
        for (std::size_t i = 0; i < count; ++i)
            places[i] = place_of((points[i] + points[(i + 1) % count]) / 2);

        // No run goes on through the earliest edge, or through one that is off the line.
        const std::size_t start = std::ranges::min_element(places) - places.begin();
        std::vector<Point_2D>* run = nullptr;
        for (std::size_t step = 0; step < count; ++step) {
            const std::size_t i = (start + step) % count;
            if (places[i] < 0) {
                run = nullptr;
                continue;
            }
            if (!run)
                run = &runs.emplace(places[i], std::vector{points[i]})->second;
            run->push_back(points[(i + 1) % count]);
        }
    }
    std::vector<std::vector<Point_2D>> stretches;
    for (auto& [place, run] : runs)
        stretches.push_back(std::move(run));
    return stretches;
}

} // namespace

std::shared_ptr<Geometry> Construct_offset::execute(const std::shared_ptr<Geometry>& geometry,
                                                    double distance, Join_type join,
                                                    double bevel_ratio, double flatten_error,
                                                    Progress_tracker* tracker) {
    if (!geometry || geometry->get_dimension() < 1 || !std::isfinite(distance))
        throw_invalid_argument_exception();
    if (distance == 0 || geometry->is_empty())
        return geometry;
    return Construct_offset(distance, join, bevel_ratio, flatten_error, tracker)
        .construct_offset_(geometry);
}

Construct_offset::Construct_offset(double distance, Join_type join, double bevel_ratio,
                                   double flatten_error, Progress_tracker* tracker)
    : distance_(distance), join_(join), bevel_ratio_(bevel_ratio),
      curve_tolerance_(flatten_error > 0 ? flatten_error : 0), tracker_(tracker),
      progress_(tracker, 256) {
    const double cosine = 1 - flatten_error / 2 / std::abs(distance);
    arc_step_ = flatten_error > 0 && cosine > -1
                    ? std::max(std::numbers::pi / 180, 2 * std::acos(cosine))
                    : positive_infinity;
}

std::shared_ptr<Geometry>
Construct_offset::construct_offset_(const std::shared_ptr<Geometry>& geometry) {
    const Geometry_type type = geometry->get_geometry_type();
    if (type == Geometry::GEOMETRY_LINE) {
        const auto line = std::make_shared<Line>(static_cast<const Line&>(*geometry));
        const Point_2D shift = distance_ * left_normal(line->get_tangent_(0).get_unit_vector());
        line->set_ends_xy(line->get_start_xy() + shift, line->get_end_xy() + shift);
        return line;
    }
    if (type == Geometry::GEOMETRY_ENVELOPE && (distance_ < 0 || join_ == Join_type::miter)) {
        const auto envelope = std::make_shared<Envelope>(static_cast<const Envelope&>(*geometry));
        envelope->inflate(distance_, distance_);
        return envelope;
    }

    const auto paths = std::static_pointer_cast<Multi_path>(
        straighten_curves(Internal_utils::convert_geometry(geometry), curve_tolerance_));
    const std::shared_ptr<Geometry> result = Geometry::create(paths->get_geometry_type());
    for (std::int64_t path = 0; path < paths->get_path_count(); ++path)
        offset_path_(*paths, path, static_cast<Multi_path&>(*result));

    // Each ring is sound by itself, but it may have met others. A polygon that is inside out stays
    // so.
    if (type == Geometry::GEOMETRY_POLYGON && paths->get_path_count() > 1 &&
        paths->calculate_area_2D() > 0 &&
        !Operator_simplify::local()->is_simple_as_feature(*result, nullptr, tracker_))
        return offset_polygons_(paths);
    return result;
}

std::shared_ptr<Geometry>
Construct_offset::offset_polygons_(const std::shared_ptr<Geometry>& geometry) {
    const auto simple = std::static_pointer_cast<Polygon>(
        Operator_simplify::local()->execute(geometry, nullptr, false, tracker_));
    Simple_geometry_cursor::List polygons;
    for (std::int64_t ring = 0; ring < simple->get_path_count(); ++ring) {
        const auto moved = std::make_shared<Polygon>();
        offset_path_(*simple, ring, *moved);
        if (polygons.empty() || simple->get_impl_()->is_exterior_ring(ring)) {
            polygons.push_back(moved);
        } else {
            moved->reverse_all_paths();
            polygons.back() =
                Operator_difference::local()->execute(polygons.back(), moved, nullptr, tracker_);
        }
    }
    const auto all = std::make_shared<Simple_geometry_cursor>(std::move(polygons));
    const auto result = Operator_union::local()->execute(all, nullptr, tracker_)->next();
    return result ? result : std::make_shared<Polygon>();
}

void Construct_offset::offset_path_(const Multi_path& paths, std::int64_t path,
                                    Multi_path& result) {
    // An edge without length has no direction to go by.
    Points points;
    for (const Point_2D point : paths.get_path_points(path)) {
        if (points.empty() ? !point.is_NAN() : Point_2D::distance(point, points.back()) > 0)
            points.push_back(point);
    }
    const bool closed = paths.is_closed_path(path);
    if (closed && points.size() > 1 && points.back() == points.front())
        points.pop_back();
    if (points.size() < 2)
        return;
    if (closed)
        offset_closed_path_(points, result);
    else
        offset_open_path_(points, result);
}

void Construct_offset::offset_closed_path_(const Points& ring, Multi_path& result) {
    corners_.assign(ring.size(), {});
    build_offset_(ring);

    // The search for a loop's crossing is quadratic: far ones are left to the winding rule.
    if (remove_bad_segs_fast_(512)) {
        Points offset;
        for (std::size_t i = 0; i + 1 < output_.size(); ++i)
            offset.push_back(output_[i].xy);
        if (is_sound_(ring, offset)) {
            result.add_path(offset);
            return result.close_path_with_line();
        }
    }
    offset_by_winding_(ring, result);
}

void Construct_offset::offset_open_path_(const Points& path, Multi_path& result) {
    const Points ring = there_and_back(path);
    corners_.assign(ring.size(), {});
    corners_[0].flags = cap_mark | return_mark;
    corners_[path.size() - 1].flags = cap_mark;
    for (std::size_t i = path.size(); i < ring.size(); ++i)
        corners_[i].flags = return_mark;
    build_offset_(ring);
    if (!remove_bad_segs_fast_(2048))
        return offset_side_by_winding_(path, result);

    // Each run of the way there starts at the point before it.
    Polyline side;
    Points run;
    for (std::size_t i = 1; i <= output_.size(); ++i) {
        if (i < output_.size() && !(output_[i].flags & return_mark)) {
            if (run.empty())
                run.push_back(output_[i - 1].xy);
            run.push_back(output_[i].xy);
        } else if (!run.empty()) {
            side.add_path(run);
            run.clear();
        }
    }
    if (is_complete_(path, side))
        result.add(side, false);
    else
        offset_side_by_winding_(path, result);
}

// A cut at the wrong crossing takes sound stretches with it. It shows in an edge that has room
// beside it, but no offset anywhere near there.
bool Construct_offset::is_complete_(const Points& path, const Polyline& side) const {
    if (side.is_empty())
        return false;
    Polyline source;
    source.add_path(path);
    const Segment_tree edges(*source.get_impl_(), false), offset(*side.get_impl_(), false);
    const double size = std::abs(distance_), room = size - outline_tolerance(source, size);
    for (std::size_t i = 1; i < path.size(); ++i) {
        const Point_2D place = beside((path[i - 1] + path[i]) / 2,
                                      (path[i] - path[i - 1]).get_unit_vector(), distance_);
        if (offset.distance(place, size / 2, size) > size / 2 &&
            edges.distance(place, 0, size) >= room)
            return false;
    }
    return true;
}

// Whether local repairs were enough. A ring that is turned inside out twice over is simple and runs
// the right way, but comes too near.
bool Construct_offset::is_sound_(const Points& ring, const Points& offset) const {
    if (offset.size() < 2 || std::ranges::any_of(offset, &Point_2D::is_NAN))
        return false;
    const Polygon source = polygon_of_ring(ring), moved = polygon_of_ring(offset);
    const Segment_tree edges(*source.get_impl_(), false);
    const double least = std::abs(distance_) -
                         Internal_utils::calculate_tolerance_from_geometry(nullptr, moved, true);
    const auto is_too_near = [&](Point_2D point) {
        return edges.distance(point, 0, least) < least;
    };
    if (source.calculate_area_2D() * moved.calculate_area_2D() > 0 &&
        std::ranges::none_of(offset, is_too_near) && !crosses_itself(moved, tracker_))
        return true;
    return crosses_itself(source, tracker_); // then its offset has to as well
}

void Construct_offset::offset_by_winding_(Points ring, Multi_path& result) const {
    if (distance_ > 0) // outlines run on the left
        std::ranges::reverse(ring);
    const double size = std::abs(distance_);
    double covered_radius = size;
    Points outline;
    trace_offset_outline(ring, size, outline, [&](Point_2D vertex, Point_2D in, Point_2D out) {
        covered_radius = std::min(covered_radius, append_left_join_({vertex, in, out, 0}, outline));
    });

    Polyline source;
    source.add_path(ring);
    source.close_path_with_line();
    Offset_outlines outlines(source, covered_radius, outline_tolerance(source, size), tracker_);
    outlines.add(outline);
    const bool grows = polygon_of_ring(ring).calculate_area_2D() >= 0;
    result.add(*(grows ? outlines.fill() : outlines.find_uncovered()), distance_ > 0);
}

// Fills the outline around an open path, and keeps the stretches of the boundary that come from the
// wanted side. There are none where the path curls so tightly that it leaves no room on that side.
void Construct_offset::offset_side_by_winding_(Points path, Multi_path& result) const {
    if (distance_ > 0) // outlines run on the left
        std::ranges::reverse(path);
    const double size = std::abs(distance_);
    double covered_radius = size;
    Points outline;
    std::size_t side_start = 0;
    std::vector<std::size_t> turns_at_end; // those before and behind the cap come in pairs
    const auto join = [&](Point_2D vertex, Point_2D in, Point_2D out) {
        const Corner corner{vertex, in, out, 0};
        const bool is_start = outline.empty(), is_end = vertex == path.back() && out == -1.0 * in;
        if (!is_start && !is_end) {
            covered_radius = std::min(covered_radius, append_left_join_(corner, outline));
            return;
        }
        if (!is_start)
            turns_at_end.push_back(outline.size());
        outline.push_back(beside(vertex, in, -size));
        append_arc_(corner, -size, outline);
        if (is_start)
            side_start = outline.size();
        outline.push_back(beside(vertex, out, -size));
    };
    trace_offset_outline(there_and_back(path), size, outline, join);
    if (turns_at_end.empty()) // coordinates too large for directions
        throw_invalid_argument_exception();

    Polyline source, side;
    source.add_path(path);
    side.add_path(Points(outline.begin() + side_start,
                         outline.begin() + turns_at_end[turns_at_end.size() / 2] + 1));
    const double tolerance = outline_tolerance(source, size);
    Offset_outlines outlines(source, covered_radius, tolerance, tracker_);
    outlines.add(outline);

    const std::shared_ptr<Polygon> covered = outlines.fill();
    if (distance_ > 0) {
        covered->reverse_all_paths();
        side.reverse_all_paths();
    }
    for (const Points& stretch : stretches_along(*covered, side, 4 * tolerance))
        result.add_path(stretch);
}

// Returns how near the join comes to its vertex.
double Construct_offset::append_left_join_(const Corner& corner, Points& outline) const {
    double nearest = std::abs(distance_);
    const std::size_t first = outline.size();
    append_join_(corner, -nearest, outline);
    for (std::size_t i = first + 1; i < outline.size(); ++i) {
        const double gap = sqr_distance_to_segment(corner.xy, outline[i - 1], outline[i]);
        nearest = std::min(nearest, std::sqrt(gap));
    }
    return nearest;
}

// The flags of the corners are set.
void Construct_offset::build_offset_(const Points& ring) {
    for (std::size_t i = 0; i < ring.size(); ++i) {
        const std::size_t next = (i + 1) % ring.size();
        corners_[i].xy = ring[i];
        corners_[i].out = corners_[next].in = (ring[next] - ring[i]).get_unit_vector();
    }
    output_.clear();
    for (std::size_t i = 0; i < ring.size(); ++i) {
        progress_.step();
        add_corner_(i);
    }
    add_point_(output_.front(), 0);
    output_.front() = output_.back();
}

void Construct_offset::add_corner_(std::size_t index) {
    const Corner& corner = corners_[index];
    const auto& [vertex, in, out, flags] = corner;
    join_points_.clear();
    if (flags & cap_mark) {
        add_point_({beside(vertex, in, distance_), flags}, index);
        append_arc_(corner, distance_, join_points_);
        join_points_.push_back(beside(vertex, out, distance_));
        for (const Point_2D point : join_points_)
            output_.push_back({point, flags | return_mark});
        return;
    }

    // A turn that is lost in the rounding of the directions is none.
    const double turn = in.cross_product(out);
    if (turn * distance_ < 0 && std::abs(turn) > 4 * double_epsilon) {
        if (has_straight_joins_())
            add_loop_(corner, 0.001);
        else
            add_point_({miter_point(vertex, in, out, distance_), flags}, index);
        return;
    }
    append_join_(corner, distance_, join_points_);
    add_point_({join_points_[0], flags}, index);
    for (std::size_t i = 1; i < join_points_.size(); ++i)
        output_.push_back({join_points_[i], flags});
}

// From the offset of a corner's first edge to that of its second. Bevels and miters go by way of
// two points at a fraction of the distance.
void Construct_offset::add_loop_(const Corner& corner, double depth) {
    const auto& [vertex, in, out, flags] = corner;
    output_.push_back({beside(vertex, in, distance_), flags});
    if (has_straight_joins_()) {
        output_.push_back({beside(vertex, in, depth * distance_), flags});
        output_.push_back({beside(vertex, out, depth * distance_), flags | loop_mark});
        output_.push_back({beside(vertex, out, distance_), flags});
    } else {
        output_.push_back({beside(vertex, out, distance_), flags | loop_mark});
    }
}

// Takes a corner's first point if it lies ahead along the incoming edge. Otherwise that edge is too
// short for the corner at one of its ends, which becomes a loop.
void Construct_offset::add_point_(Graphic_point point, std::size_t index, bool may_retract) {
    if (output_.empty())
        return output_.push_back(point);
    const Corner& corner = corners_[index];
    const Point_2D last = output_.back().xy;
    const double advance = (point.xy - last).dot_product(corner.in);
    if (advance > 0) {
        output_.push_back(point);
    } else if (advance < 0 && may_retract && (last - corner.xy).dot_product(corner.in) > 0) {
        output_.pop_back();
        add_loop_(corners_[(index == 0 ? corners_.size() : index) - 1], 0.5);
        add_point_(point, index, false);
    } else if (advance < 0) {
        add_loop_(corner, 0.5);
    }
}

// The points of an outer corner. The first and the last lie on the offsets of its edges.
void Construct_offset::append_join_(const Corner& corner, double distance, Points& points) const {
    const auto& [vertex, in, out, flags] = corner;
    const Point_2D end = beside(vertex, in, distance), start = beside(vertex, out, distance);
    const double size = std::abs(distance), cosine = in.dot_product(out);
    if (join_ == Join_type::round)
        return append_arc_(corner, distance, points);
    if (join_ == Join_type::bevel) {
        points.push_back(end);
        if (start != end)
            points.push_back(start);
        return;
    }

    // How far both edges go on beyond the vertex, when they don't until they meet.
    double extension = size;
    bool is_cut = cosine < 0;
    if (join_ == Join_type::miter && cosine >= -0.99999999) {
        // Of half the turn. A miter is cut square to the bisector, but no shorter than a bevel.
        const double half_cosine = (in + out).length() / 2, half_sine = (in - out).length() / 2;
        const double ratio = std::max(half_cosine, std::abs(bevel_ratio_));
        is_cut = ratio * half_cosine < 1 && half_sine > 1e-8;
        if (is_cut)
            extension = size * (ratio - half_cosine) / half_sine;
    }
    if (is_cut)
        points.insert(points.end(), {end + extension * in, start - extension * out});
    else
        points.push_back(miter_point(vertex, in, out, distance));
}

// The corners of a polygon around the arc. A wide turn gets at least two: one would lie far away.
void Construct_offset::append_arc_(const Corner& corner, double distance, Points& points) const {
    const double sweep = std::abs(Point_2D::calculate_angle(corner.in, corner.out));
    const int count = std::max(static_cast<int>(sweep / arc_step_ + 1.5),
                               sweep > 0.75 * std::numbers::pi ? 2 : 1);
    const double step = std::copysign(sweep, distance) / count;
    const double radius = distance / std::cos(step / 2);
    for (int i = 0; i < count; ++i) {
        const double angle = (i + 0.5) * step;
        points.push_back(
            beside(corner.xy,
                   std::cos(angle) * corner.in + std::sin(angle) * left_normal(corner.in), radius));
    }
}

// False if a loop has no crossing within `reach` points.
bool Construct_offset::remove_bad_segs_fast_(std::size_t reach) {
    const std::size_t count = output_.size() - 1;
    if (count < 2)
        return false;
    for (std::size_t i = 0; i < count; ++i) {
        output_[i].next = (i + 1) % count;
        output_[i].previous = (i + count - 1) % count;
    }
    std::size_t at = 0;
    for (std::size_t step = 0; step <= count; ++step) {
        progress_.step();
        if (!(output_[at].flags & loop_mark)) {
            at = output_[at].next;
        } else if (const auto behind = delete_closed_seg_(at, std::min(reach, count - 2))) {
            at = *behind;
        } else {
            return false;
        }
    }

    while (output_[at].previous < at)
        at = output_[at].previous;
    std::vector<Graphic_point> ring{output_[at]};
    do {
        ring.push_back(output_[ring.back().next]);
    } while (ring[ring.size() - 2].next != at);
    output_ = std::move(ring);
    return true;
}

// Cuts at the crossing with the fewest points in between; returns the point behind it.
std::optional<std::size_t> Construct_offset::delete_closed_seg_(std::size_t loop,
                                                                std::size_t reach) {
    std::size_t farthest = loop;
    for (std::size_t width = 1; width <= reach; ++width) {
        farthest = output_[farthest].next;
        std::size_t before = loop, behind = farthest;
        for (std::size_t i = 0; i < width; ++i, behind = output_[behind].previous) {
            progress_.step();
            before = output_[before].previous;
            if (!((output_[before].flags | output_[behind].flags) & loop_mark) &&
                handle_closed_intersection_(before, behind))
                return behind;
        }
    }
    return std::nullopt;
}

// If the segments that end at two points cross as those of an inner corner do, drops all between.
bool Construct_offset::handle_closed_intersection_(std::size_t a, std::size_t b) {
    const Point_2D a_start = output_[output_[a].previous].xy, a_end = output_[a].xy;
    const Point_2D b_start = output_[output_[b].previous].xy, b_end = output_[b].xy;
    if (!Envelope_2D::from_corners(a_start, a_end)
             .is_intersecting(Envelope_2D::from_corners(b_start, b_end)))
        return false;
    const Point_2D along_a = a_end - a_start, along_b = b_end - b_start;
    const double turn = along_a.cross_product(along_b);
    if (!(turn * distance_ < 0))
        return false;
    const double on_a = (b_start - a_start).cross_product(along_b) / turn;
    const double on_b = (b_start - a_start).cross_product(along_a) / turn;
    if (!(on_a > 0 && on_a < 1 && on_b > 0 && on_b < 1))
        return false;
    output_[a].xy = a_start + on_a * along_a;
    output_[a].next = b;
    output_[b].previous = a;
    return true;
}

} // namespace Vorl_runtimecore::Geometry
