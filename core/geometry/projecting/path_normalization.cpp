/*
 * Moves vertices by whole worlds, so that paths which jump from one edge of the world to the other
 * run on, and joins what the edge has cut. `geo_normalize` does so for longitudes with
 * `unwrap_path`; rings around a pole become open lines, which are folded and closed again.
 * `by_short_way` has `Path_steps` find the jumps, and leaves a polygon alone if a ring may go
 * round the world. `rejoin_at_edge` builds on it, and `in_one_piece` clears away the vertices at
 * the joints. These three return the pointer they were given if there is nothing to join.
 */
#include "core/geometry/base/straightened.h"
#include "core/geometry/model/internal_utils.h"
#include "core/geometry/model/polyline.h"
#include "core/geometry/overlay/polygon_from_polyline_helper.h"
#include "core/geometry/projecting/edge_seams.h"
#include "core/geometry/projecting/operator_project.h"
#include "core/geometry/projecting/projection_utils.h"
#include "core/geometry/projecting/projector.h"
#include "core/geometry/projecting/vertex_editing.h"
#include "core/geometry/references/spatial_reference_impl.h"
#include "core/geometry/relations/point_in_polygon_helper.h"
#include "core/geometry/topology/operator_simplify.h"

#include <array>
#include <cmath>
#include <functional>
#include <numeric>

namespace Vorl_runtimecore::Geometry {
namespace {

// Undoes a path's jumps, then moves it so that its westernmost point lies in the world that starts
// at `west`.
void unwrap_path(std::span<Point_2D> path, bool closed, double west, double degree,
                 bool around_pole) {
    if (path.empty())
        return;
    const double turn = 360 * degree;
    Point_2D previous = path[0];
    double shift = 0, westernmost = previous.x;
    // Adds the turns gathered so far to a point, and one more if the step to it is still too long.
    // From 170 to -170 the step is 340, so `shift` becomes 360 and the point 190; a following -160
    // becomes 200 without another turn. Steps between 180 and 210 degrees count as meant.
    const auto follow = [&](Point_2D point) {
        // The outline of a world map runs from one side to the other along each pole.
        const bool along_pole =
            !around_pole && std::abs(previous.y + point.y) / 2 > 89.9999 * degree;
        if (std::abs(previous.x - (point.x + shift)) > 210 * degree && !along_pole)
            shift += previous.x > point.x + shift ? turn : -turn;
        previous = {point.x + shift, point.y};
        westernmost = std::min(westernmost, previous.x);
        return previous.x;
    };

    for (Point_2D& point : path.subspan(1))
        point.x = follow(point);
    // The way back to the start counts for the westernmost point, though no vertex is changed. A
    // ring of 0, -120 and 120 unwraps to 0, -120 and -240, and its closing point lies at -360.
    if (closed)
        follow(path[0]);

    // The smallest number of turns, up or down, that brings the westernmost point to `west` or
    // east of it, by less than a turn. With `west` at -180, a westernmost point at 190 gives
    // ceil(-370 / 360) = -1 and moves to -170; one at 180 moves to -180.
    const double placement = std::ceil((west - westernmost) / turn) * turn;
    if (placement == 0)
        return;
    for (Point_2D& point : path)
        point.x += placement;
}

// Each path is placed on its own, so a hole can end up a turn away from its ring; see
// `return_holes_to_their_rings`.
void unwrap_paths(Multi_path& geometry, double west, double degree, bool around_pole) {
    edit_positions(geometry, [&](std::span<Point_2D> points) {
        for (std::int64_t path = 0; path < geometry.get_path_count(); ++path) {
            unwrap_path(points.subspan(geometry.get_path_start(path), geometry.get_path_size(path)),
                        geometry.is_closed_path(path), west, degree, around_pole);
        }
    });
}

// A ring is closed along the edges of the world, so what misses one by rounding must lie on it.
void snap_to_edges(Multi_path& geometry, const Envelope_2D& world, double tolerance) {
    edit_positions(geometry, [&](std::span<Point_2D> points) {
        for (Point_2D& point : points) {
            // The signed distance to the nearest edge, also to those of the worlds further east or
            // west, where unwrapped paths may reach.
            const double beside = std::remainder(point.x - world.xmin, world.get_width());
            if (std::abs(beside) <= tolerance) // it may be 0 by rounding, too
                point.x = world.xmin + std::round((point.x - world.xmin) / world.get_width()) *
                                           world.get_width();
        }
    });
}

// A hole may touch its ring, so the first vertex that does not decides.
bool hole_lies_in_ring(const Polygon& polygon, std::int64_t hole, double shift, std::int64_t ring,
                       double tolerance) {
    // `shift` moves the hole alone; the ring is tested where the polygon has it at present.
    for (const Point_2D point : polygon.get_path_points(hole)) {
        const int location = PointInPolygonHelper::IsPointInRing(
            *polygon.get_impl_(), ring, {point.x + shift, point.y}, tolerance);
        if (location != PointInPolygonHelper::boundary)
            return location == PointInPolygonHelper::inside;
    }
    // A hole with all its vertices on the ring counts as lying in it, as does an empty one.
    return true;
}

// Paths are moved one by one, which can leave a ring one world away from the ring that it lies in.
// Brings each of `rings` back into one of `outer_rings`.
void return_to_outer_rings(Polygon& polygon, const std::vector<std::int64_t>& rings,
                           const std::vector<std::int64_t>& outer_rings, double turn,
                           double tolerance) {
    std::vector<Envelope_2D> boxes(polygon.get_path_count());
    for (std::int64_t ring = 0; ring < polygon.get_path_count(); ++ring)
        polygon.query_path_envelope(ring, boxes[ring]);

    // To be moved at the end, as each change has the polygon measured anew.
    std::vector<double> shifts(boxes.size());

    // The order matters where a ring is in both lists: one that has been moved is met by those
    // after it in its new place.
    for (const std::int64_t ring : rings) {
        const auto lies_in_outer_ring = [&](double shift) {
            Envelope_2D moved = boxes[ring];
            moved.move(shift, 0);
            // The boxes rule out most rings cheaply before vertices are tested.
            return std::ranges::any_of(outer_rings, [&](std::int64_t outer) {
                // `boxes[outer]` has already been moved, but the vertices have not, hence the
                // difference: if both rings are to move by 360, they are compared as they stand,
                // with a shift of 0.
                return outer != ring &&
                       boxes[outer].get_inflated(tolerance, tolerance).contains(moved) &&
                       hole_lies_in_ring(polygon, ring, shift - shifts[outer], outer, tolerance);
            });
        };
        // 0 comes first, so that a ring which already lies in an outer one stays. So does a ring
        // for which none of the three fits.
        const std::array choices{0.0, turn, -turn};
        const auto shift = std::ranges::find_if(choices, lies_in_outer_ring);
        if (shift == choices.end() || *shift == 0)
            continue;
        shifts[ring] = *shift;
        boxes[ring].move(*shift, 0);
    }
    // Spares the polygon an edit, after which it would have to be measured anew.
    if (std::ranges::all_of(shifts, [](double shift) { return shift == 0; }))
        return;
    edit_positions(polygon, [&](std::span<Point_2D> points) {
        for (std::int64_t ring = 0; ring < polygon.get_path_count(); ++ring)
            for (Point_2D& point :
                 points.subspan(polygon.get_path_start(ring), polygon.get_path_size(ring)))
                point.x += shifts[ring];
    });
}

void return_holes_to_their_rings(Polygon& polygon, double turn, double tolerance) {
    std::vector<std::int64_t> outer_rings, holes;
    // Outer rings have a positive area; one without any area is treated as a hole.
    for (std::int64_t ring = 0; ring < polygon.get_path_count(); ++ring)
        (polygon.calculate_ring_area_2D(ring) > 0 ? outer_rings : holes).push_back(ring);
    return_to_outer_rings(polygon, holes, outer_rings, turn, tolerance);
}

// Moves each vertex next to its predecessor, and each path's first one next to `center`.
void join_up_vertices(Multi_vertex_geometry& geometry, double center, double width) {
    // Other geometries, such as multipoints, have no paths, and all their points are treated as a
    // single one.
    const Multi_path* paths = Geometry::is_multi_path(geometry.get_geometry_type())
                                  ? static_cast<const Multi_path*>(&geometry)
                                  : nullptr;
    edit_positions(geometry, [&](std::span<Point_2D> all) {
        for (std::int64_t path = 0; path < (paths ? paths->get_path_count() : 1); ++path) {
            const std::span<Point_2D> points =
                paths ? all.subspan(paths->get_path_start(path), paths->get_path_size(path)) : all;
            Envelope_1D range;
            // With NaN as the center, the comparison for the first vertex is false, so the first
            // path stays where it begins.
            double previous = center, turns = 0;
            for (Point_2D& point : points) {
                // `previous` is the position before any shift, so each jump is counted once and
                // `turns` carries it on. In a world 360 wide, -170 after 170 gives floor(-340 /
                // 360 + 0.5) = -1, so `turns` becomes 1 and the vertex 190; -160 after that is no
                // jump, and becomes 200.
                if (std::abs(point.x - previous) > width / 2)
                    turns -= std::floor((point.x - previous) / width + 0.5);
                previous = point.x;
                point.x += turns * width;
                range.merge(point.x);
            }
            // From here on the middle of the first path, as it lies after joining, takes the place
            // of the missing center.
            if (std::isnan(center))
                center = range.get_center();
        }
    });
}

// The steps of a path from vertex to vertex, and which of them jump from one edge of a world of
// that width to the other. Step `i` ends at vertex `i`.
class Path_steps {
public:
    Path_steps(std::span<const Point_2D> points, bool is_ring, double width)
        : points_(points), is_ring_(is_ring), width_(width), slack_(slack_of_edges_()) {
        bool goes_on_all_round = false, doubles_back = false; // several such steps share a place
        // Step 0 of a ring leads from its last vertex to its first; an open path has no such step.
        for (std::int64_t i = is_ring ? 0 : 1; i < std::ssize(points); ++i) {
            const Point_2D step = points[i] - points[neighbour_(i, -1)];
            if (step == Point_2D{0, 0})
                continue;
            const bool goes_all_round = goes_all_round_(step);
            // Asked once where a run of steps all round begins, and kept for the rest of the run,
            // as they share one answer.
            if (goes_all_round && !goes_on_all_round)
                doubles_back = doubles_back_(i);
            goes_on_all_round = goes_all_round;

            const double length = std::abs(step.x);
            // Written this way round, the test also passes over NaN.
            if (!(length > width / 2))
                continue;
            // A vertex that was moved with a longitude from the world's other side, in a path that
            // reaches beyond the edge, may lie more than a world away from its neighbours.
            if (length > width + slack_ && (is_ring ? !turns_back_(i) : length > width * 37 / 36))
                continue;
            // Three cases: a step that stops short of a whole world leaves a gap and is a jump;
            // one all round that doubles back is a jump as well; any other one all round is taken
            // as a real line along a parallel. In an open path that last case needs a level step,
            // and a slanting one is a jump.
            if (!goes_all_round) {
                shortest_ = std::min(shortest_, length);
            } else if (doubles_back) {
                doubles_back_somewhere_ = true;
            } else if (is_ring || std::abs(step.y) <= width * rounding_) {
                goes_along_parallel_ = true;
                continue;
            }
            // The full width is kept, not the step's length: a step of -340 in a world of 360 is
            // stored as -360, since vertices may move by whole worlds only.
            jumps_.push_back({i, std::copysign(width, step.x)});
        }
    }

    // Whether a ring is, or may be meant as, one that goes round the world, as belts, frames of
    // maps and rings around a pole do.
    bool may_go_round() const {
        // A ring that crosses the edge and comes back has as many jumps to the east as to the
        // west, which add up to 0. One around a pole crosses it once more in one direction, which
        // leaves a whole width.
        double balance = 0;
        for (const auto& [vertex, distance] : jumps_)
            balance += distance;
        if (goes_along_parallel_ || balance != 0)
            return true;
        if (jumps_.empty() || doubles_back_somewhere_)
            return false;
        // Frames of the world's maps are wide; what would become a tall strip is one of them.
        if (shortest_ < width_ * 3 / 4 * (1 - rounding_))
            return true;
        // Joins a copy to see its shape. A ring from -170 to 170 and from -80 to 80 would become
        // 20 wide and 160 high, so it counts as a frame; one from -179 to 179 and from 10 to 20
        // would be only 10 high, less than 360 / 8 = 45, and is joined.
        std::vector<Point_2D> joined(points_.begin(), points_.end());
        undo_jumps(joined);
        Envelope_2D box;
        box.set_from_points(joined);
        return box.get_height() >= width_ / 8 && box.get_height() > box.get_width();
    }

    bool has_jumps() const { return !jumps_.empty(); }

    // Moves the vertices behind each jump, but for a ring's first one.
    void undo_jumps(std::span<Point_2D> points) const {
        // The jumps are in the order of their vertices, so one pass will do. The ring 170, -170,
        // -165, 175 has jumps of -360 at vertex 1 and +360 at vertex 3; `shift` goes to 360 and
        // back to 0, which gives 170, 190, 195, 175.
        double shift = 0;
        auto jump = jumps_.begin();
        for (std::int64_t i = 0; i < std::ssize(points); ++i) {
            if (jump != jumps_.end() && jump->first == i) {
                shift -= i > 0 ? jump->second : 0;
                ++jump;
            }
            points[i].x += shift;
        }
    }

private:
    static constexpr double rounding_ = 1e-9; // of the width

    // By how much the ends of a step all round the world may miss its edges, which people write
    // with few digits, such as 20037508. Within a path that is not much taller than that, only
    // rounding counts, as it may be a plot or a track of a few metres across the edge.
    double slack_of_edges_() const {
        constexpr double few_digits = 1e-7; // of the width
        Envelope_2D box;
        box.set_from_points(points_);
        const double height = box.get_height();
        // A level open path gets the widest slack at once. Otherwise the slack grows with the
        // height: in a world 40,000,000 wide it lies between 0.04 and 4, and a path 10,000 high
        // gets 1.
        return !is_ring_ && height <= width_ * rounding_
                   ? width_ * few_digits
                   : std::clamp(height / 10'000, width_ * rounding_, width_ * few_digits);
    }

    bool goes_all_round_(Point_2D step) const {
        // Either direction counts, and the change in y is left to the caller.
        return std::abs(std::abs(step.x) - width_) <= slack_;
    }

    // -1 beyond the end of an open path.
    std::int64_t neighbour_(std::int64_t vertex, int direction) const {
        const std::int64_t count = std::ssize(points_), next = vertex + direction;
        // Before the first vertex of an open path, `next` is already -1 and is returned as it is.
        return is_ring_ ? (next + count) % count : next < count ? next : -1;
    }

    // Whether the path jumps there and back again.
    bool turns_back_(std::int64_t vertex) const {
        // For rings only, as the constructor calls it: an open path may have no neighbour here,
        // and -1 would be used as an index.
        const std::int64_t before = neighbour_(vertex, -1);
        const double step = points_[vertex].x - points_[before].x;
        const auto is_opposite = [&](double other) {
            return other * step < 0 && std::abs(other) > width_ / 2;
        };
        return is_opposite(points_[before].x - points_[neighbour_(before, -1)].x) ||
               is_opposite(points_[neighbour_(vertex, 1)].x - points_[vertex].x);
    }

    // Whether the path comes from or goes on to where a step all round the world has led along.
    bool doubles_back_(std::int64_t vertex) const {
        // A path that comes from 170 to 180 and then steps to -180 would pass over 170 again, so
        // the step must be a jump across the edge. On the outline of a world map, from (-180, -90)
        // to (180, -90) and on to (180, 90), the neighbours stay on the edges, and the step is a
        // line.
        const std::int64_t before = neighbour_(vertex, -1);
        const double middle = (points_[before].x + points_[vertex].x) / 2;
        const double reach = std::abs(points_[vertex].x - middle) - width_ * rounding_;
        const auto leads_inside = [&](std::int64_t from, int direction) {
            // Passes over repeated vertices and further steps all round to the first ordinary
            // step. The counter ends the search in a ring that has no such step, where it would
            // circle forever.
            for (std::int64_t left = std::ssize(points_); left > 0; --left) {
                const std::int64_t to = neighbour_(from, direction);
                if (to < 0)
                    return false;
                const Point_2D step = points_[to] - points_[from];
                if (step != Point_2D{0, 0} && !goes_all_round_(step))
                    return std::abs(points_[to].x - middle) < reach;
                from = to;
            }
            return false;
        };
        return leads_inside(before, -1) || leads_inside(vertex, 1);
    }

    // A view of the caller's vertices, which have to outlive the use of `may_go_round`;
    // `undo_jumps` needs no more than `jumps_`.
    std::span<const Point_2D> points_;
    bool is_ring_;
    double width_;
    // Computed from the three members above, which therefore have to be declared before it.
    double slack_;
    std::vector<std::pair<std::int64_t, double>>
        jumps_; // the step, and a world's width to its side
    double shortest_ = std::numeric_limits<double>::infinity(); // of the jumps that leave a gap
    bool doubles_back_somewhere_ = false;
    bool goes_along_parallel_ = false;
};

// Moves each path by whole worlds, to where it begins next to the middle of the first one.
void gather_paths(Polyline& lines, double width) {
    // Needs at least one path. The first one stays and sets the place for the others.
    Envelope_2D first;
    lines.query_path_envelope(0, first);
    edit_positions(lines, [&](std::span<Point_2D> all) {
        for (std::int64_t path = 1; path < lines.get_path_count(); ++path) {
            const std::span<Point_2D> points =
                all.subspan(lines.get_path_start(path), lines.get_path_size(path));
            // With the first path centred at 177.5 in a world of 360, a path that begins at -180
            // has a way of 357.5 to go, which rounds to one world, and it then begins at 180.
            const double way = points.empty() ? 0 : first.get_center().x - points.front().x;
            for (Point_2D& point : points)
                point.x += std::round(way / width) * width;
        }
    });
}

// Appends each path to one that ends where it begins, if they `may_meet` there: if there are
// several, to the one before it.
void connect_paths(Polyline& lines, double tolerance,
                   const std::function<bool(Point_2D)>& may_meet) {
    // A chain goes by its first path. Each path has the one that goes on from it, or -1.
    std::vector<std::int64_t> next(lines.get_path_count(), -1), last_of_chain(next.size());
    std::iota(last_of_chain.begin(), last_of_chain.end(), 0);
    std::vector<bool> is_first(next.size(), true);
    // Each path is visited once, and until then it is the first of its chain. So whatever was
    // linked behind it comes along when it is appended to another one.
    for (std::int64_t path = std::ssize(next) - 1; path >= 0; --path) {
        const std::span<const Point_2D> points = lines.get_path_points(path);
        if (points.empty() || !may_meet(points.front())) // which spares most paths the search
            continue;
        // Only whole chains can be extended, at their last path. Leaving out `path` itself keeps a
        // chain from being closed into a circle, which the loop that follows `next` would not
        // leave.
        const auto ends_here = [&](std::int64_t other) {
            const std::span<const Point_2D> others = lines.get_path_points(last_of_chain[other]);
            return other != path && is_first[other] && !others.empty() &&
                   Point_2D::distance(others.back(), points.front()) <= tolerance;
        };
        // Searches backwards from the nearest path, and among the later ones only if none of those
        // fits.
        std::int64_t before = path - 1;
        while (before >= 0 && !ends_here(before))
            --before;
        for (std::int64_t later = path + 1; before < 0 && later < std::ssize(next); ++later)
            before = ends_here(later) ? later : -1;
        if (before < 0)
            continue;
        // Of three paths that follow each other, the third is linked first: `next[1]` = 2 and
        // `last_of_chain[1]` = 2. Then the second gives `next[0]` = 1, and `last_of_chain[0]`
        // takes over the 2.
        next[last_of_chain[before]] = path;
        last_of_chain[before] = last_of_chain[path];
        is_first[path] = false;
    }
    if (std::ranges::find(is_first, false) == is_first.end())
        return;
    Polyline joined(lines.get_description());
    for (std::int64_t first = 0; first < std::ssize(next); ++first) {
        if (!is_first[first])
            continue;
        joined.add_path(lines, first, true);
        // Starts at point 1, because the first point of each path repeats the end of the one
        // before it.
        for (std::int64_t path = next[first]; path >= 0; path = next[path])
            joined.insert_points(joined.get_path_count() - 1, -1, lines, path, 1,
                                 lines.get_path_size(path) - 1, true);
    }
    lines = std::move(joined);
}

// Whether a vertex lies on the straight way between its neighbours, in its height and measure, too.
bool is_halfway(const Multi_path& paths, std::int64_t before, std::int64_t vertex,
                std::int64_t after, double tolerance) {
    const Point_2D from = paths.get_xy(before), to = paths.get_xy(after);
    const Point_2D way = to - from, done = paths.get_xy(vertex) - from;
    // If the neighbours have the same x, this is infinite or NaN, and the test below refuses it:
    // on a line due north no vertex counts as halfway.
    const double part = done.x / way.x;
    if (!(part > 0 && part < 1) || !(std::abs(done.y - part * way.y) <= tolerance))
        return false;
    return std::ranges::all_of(std::array{Semantics::Z, Semantics::M}, [&](Semantics semantics) {
        if (!paths.has_attribute(semantics))
            return true;
        const auto value = [&](std::int64_t at) {
            return paths.get_attribute_as_dbl(semantics, at, 0);
        };
        const double expected = std::lerp(value(before), value(after), part);
        // Where a neighbour has no value, the vertex must have none either, or removing it would
        // lose one.
        return std::isnan(expected) ? std::isnan(value(vertex))
                                    : std::abs(value(vertex) - expected) <= 1e-3;
    });
}

} // namespace

std::shared_ptr<Geometry> Projection_utils::by_short_way(const std::shared_ptr<Geometry>& geometry,
                                                         const Spatial_reference& reference) {
    return Geometry::is_multi_path(geometry->get_geometry_type()) && reference.is_pannable()
               ? by_short_way(geometry, reference.get_pannable_extent().get_width())
               : geometry;
}

std::shared_ptr<Geometry> Projection_utils::by_short_way(const std::shared_ptr<Geometry>& geometry,
                                                         double width) {
    // No step can be longer than the whole extent, so a geometry at most half a world wide has no
    // jumps, and is spared the search.
    if (!(width > 0) || !Geometry::is_multi_path(geometry->get_geometry_type()) ||
        !(geometry->get_envelope_2D().get_width() > width / 2))
        return geometry;

    const double tolerance = 1e-10 * width;
    const std::shared_ptr<Geometry> straight = straighten_curves(geometry, tolerance);
    const auto& given = static_cast<const Multi_path&>(*straight);
    const bool is_polygon = Geometry::is_area(given.get_geometry_type());
    std::vector<std::pair<std::int64_t, Path_steps>> torn;
    for (std::int64_t path = 0; path < given.get_path_count(); ++path) {
        Path_steps steps(given.get_path_points(path), is_polygon, width);
        // One such ring is enough to leave the whole polygon as it was given, curves included,
        // since its rings have to stay in place relative to each other.
        if (is_polygon && steps.may_go_round())
            return geometry;
        if (steps.has_jumps())
            torn.emplace_back(path, std::move(steps));
    }
    if (torn.empty())
        return geometry;

    // The edit goes to a copy, while `given` keeps the vertices from which the steps were taken.
    const std::shared_ptr<Geometry> result = straight->clone();
    auto& paths = static_cast<Multi_path&>(*result);
    edit_positions(paths, [&](std::span<Point_2D> points) {
        for (const auto& [path, steps] : torn)
            steps.undo_jumps(points.subspan(paths.get_path_start(path), paths.get_path_size(path)));
    });
    // Joining may leave other rings behind: if the outer ring now runs from 170 to 190, a hole
    // from -175 to -172 has to move by 360, to 185 to 188. Only the joined rings can take others
    // in.
    if (is_polygon && paths.get_path_count() > 1) {
        std::vector<std::int64_t> rings(paths.get_path_count()), joined;
        std::iota(rings.begin(), rings.end(), 0);
        for (const auto& [path, steps] : torn)
            joined.push_back(path);
        return_to_outer_rings(static_cast<Polygon&>(paths), rings, joined, width, tolerance);
    }
    return result;
}

std::shared_ptr<Geometry>
Projection_utils::rejoin_at_date_line(const std::shared_ptr<Geometry>& lines,
                                      const std::shared_ptr<Spatial_reference>& reference) {
    if (!reference || reference->get_coordinate_system_type() != Spatial_reference::projected ||
        lines->get_geometry_type() != Geometry::GEOMETRY_POLYLINE ||
        static_cast<const Polyline&>(*lines).get_path_count() < 2)
        return lines;
    const double half_turn =
        180 * Spatial_reference_impl::of(*reference).get_value().get_one_degree_GCS_unit();
    // The point is a copy, so converting it to longitude and latitude leaves the line alone.
    // Within 1e-4 of half a turn, that is 0.018 degrees, it counts as lying on the date line.
    const auto lies_there = [&](Point_2D point) {
        PE_proj_to_geog_center(*reference, 0, &point, 1);
        return std::abs(std::abs(point.x) - half_turn) <= 1e-4 * half_turn; // by any datum
    };
    const auto whole = std::make_shared<Polyline>(static_cast<const Polyline&>(*lines));
    connect_paths(*whole, 2 * reference->get_tolerance(Semantics::POSITION), lies_there);
    // Without a single joint the caller gets the same pointer back, not the copy.
    return whole->get_path_count() < static_cast<const Polyline&>(*lines).get_path_count() ? whole
                                                                                           : lines;
}

std::shared_ptr<Geometry>
Projection_utils::rejoin_at_edge(const std::shared_ptr<Geometry>& geometry,
                                 const std::shared_ptr<Spatial_reference>& reference) {
    if (!reference || !reference->is_pannable() ||
        !Geometry::is_multi_path(geometry->get_geometry_type()) ||
        static_cast<const Multi_path&>(*geometry).get_path_count() < 2)
        return geometry;
    const Envelope_2D world = reference->get_pannable_extent();
    const Envelope_2D extent = geometry->get_envelope_2D();
    const double tolerance =
        std::max(reference->get_tolerance(Semantics::POSITION), 1e-10 * world.get_width());
    // Parts that the edge has cut from each other touch both sides of the world, as 170 to 180 and
    // -180 to -170 do. Anything that misses one of them, or reaches beyond, has nothing to rejoin
    // here.
    if (std::abs(extent.xmin - world.xmin) > tolerance ||
        std::abs(extent.xmax - world.xmax) > tolerance)
        return geometry;
    // An empty optional leaves the polygon to the general way below, whereas one that holds null
    // settles that it stays as it is.
    if (const auto* polygon = dynamic_cast<const Polygon*>(geometry.get());
        polygon && !polygon->has_non_linear_segments())
        if (const auto joined = join_along_edges(*polygon, world, 2 * tolerance))
            return *joined ? *joined : geometry;
    std::shared_ptr<Geometry> whole;
    if (geometry->get_geometry_type() == Geometry::GEOMETRY_POLYLINE) {
        // The order counts: first the jumps within the paths are undone, then the paths are
        // gathered, and only then do their ends meet. Of 175 to 180 and -180 to -175, the second
        // moves to 180 to 185 and is joined at 180.
        whole = by_short_way(copy_without_curves(geometry, *reference, nullptr), world.get_width());
        auto& lines = static_cast<Polyline&>(*whole);
        gather_paths(lines, world.get_width());
        // Paths that meet elsewhere were not cut by the edge and stay apart.
        connect_paths(lines, 2 * tolerance, [&](Point_2D point) {
            return std::abs(std::remainder(point.x - world.xmin, world.get_width())) <=
                   2 * tolerance;
        });
    } else {
        const auto& rings = static_cast<const Multi_path&>(*geometry);
        for (std::int64_t ring = 0; ring < rings.get_path_count(); ++ring)
            if (Path_steps(rings.get_path_points(ring), true, world.get_width()).may_go_round())
                return geometry;
        // Normalizing lays the parts side by side around the first ring, and simplifying then
        // merges those that share a stretch of the edge.
        whole = Operator_project::local()->normalize_geometry(geometry, reference, quiet_nan);
        whole = Operator_simplify::local()->execute(whole, reference, true, nullptr);
    }
    // Holes across the edge are notches in the parts, and only then become rings.
    const auto part_count = [](const Geometry& shape) {
        // Only outer rings count for polygons. Two parts with a notch each may become one ring
        // with a hole: still two paths, but one part instead of two.
        const auto& paths = static_cast<const Multi_path&>(shape);
        std::int64_t count = 0;
        for (std::int64_t path = 0; path < paths.get_path_count(); ++path)
            count += !Geometry::is_area(shape.get_geometry_type()) ||
                     static_cast<const Polygon&>(shape).calculate_ring_area_2D(path) > 0;
        return count;
    };
    // Unless there are fewer parts than before, nothing was joined, and the geometry stays where
    // it was.
    if (part_count(*whole) >= part_count(*geometry))
        return geometry;
    const double west = whole->get_envelope_2D().xmin;
    // Brings the western end into the world, while the eastern one may reach beyond it: from -190
    // in a world that starts at -180, floor(-10 / 360) = -1 moves it by 360, to 170.
    move_in_x(*whole, -std::floor((west - world.xmin) / world.get_width()) * world.get_width());
    return whole;
}

std::shared_ptr<Geometry>
Projection_utils::in_one_piece(const std::shared_ptr<Geometry>& geometry,
                               const std::shared_ptr<Spatial_reference>& reference) {
    if (!geometry || !Geometry::is_multi_path(geometry->get_geometry_type()) || !reference)
        return geometry;
    std::shared_ptr<Geometry> whole = rejoin_at_edge(geometry, reference);
    // The same pointer means that nothing was joined, and the vertices of the caller's own
    // geometry must not be removed. Past this point the reference is known to be pannable, as
    // `rejoin_at_edge` joins nothing otherwise.
    if (whole == geometry || static_cast<const Multi_path&>(*whole).has_non_linear_segments())
        return whole;
    const Envelope_2D world = reference->get_pannable_extent();
    const double tolerance =
        2 * std::max(reference->get_tolerance(Semantics::POSITION), 1e-10 * world.get_width());
    auto& paths = static_cast<Multi_path&>(*whole);
    // Both loops run backwards, so that a removal does not renumber what is still to be visited.
    // The start and size of the path are read again for each vertex, as they may have changed.
    for (std::int64_t path = paths.get_path_count() - 1; path >= 0; --path) {
        const bool is_ring = paths.is_closed_path(path);
        for (std::int64_t i = paths.get_path_size(path) - 1; i >= 0; --i) {
            const std::int64_t first = paths.get_path_start(path), size = paths.get_path_size(path);
            // Leaves a ring at least three vertices and a line two, and never takes the ends of a
            // line.
            if (size < (is_ring ? 4 : 3) || (!is_ring && (i == 0 || i == size - 1)))
                continue;
            const std::int64_t vertex = first + i;
            const double x = paths.get_xy(vertex).x - world.xmin;
            // Vertices away from the edge were not put there by the cut, and stay even if they are
            // halfway. The remainders in the indices lead round the start of a ring.
            if (std::abs(std::remainder(x, world.get_width())) <= tolerance &&
                is_halfway(paths, first + (i + size - 1) % size, vertex, first + (i + 1) % size,
                           tolerance))
                paths.remove_point(vertex);
        }
    }
    return whole;
}

std::shared_ptr<Multi_path>
Projection_utils::geo_normalize_pannable(const std::shared_ptr<Multi_path>& geometry,
                                         const std::shared_ptr<Spatial_reference>& geographic,
                                         double center, double densify_distance) {
    return std::static_pointer_cast<Multi_path>(fold_into_360_degree_range(
        geometry, geographic, std::isnan(center) ? 0 : center, true, densify_distance));
}

std::shared_ptr<Multi_path>
Projection_utils::geo_normalize(const std::shared_ptr<Multi_path>& geometry,
                                const std::shared_ptr<Spatial_reference>& geographic, double center,
                                double densify_distance, int pole_bits) {
    if (std::isnan(center))
        center = 0;
    const double degree =
        Spatial_reference_impl::of(*geographic).get_value().get_one_degree_GCS_unit();
    const Envelope_2D world{center - 180 * degree, -90 * degree, center + 180 * degree,
                            90 * degree};
    const bool is_polygon = Geometry::is_area(geometry->get_geometry_type());
    // Called only in the branches that build or test rings, and then it measures `geometry` as it
    // is at that moment.
    const auto tolerance = [&] {
        return Internal_utils::calculate_tolerance_from_geometry(geographic, *geometry, false);
    };

    if (pole_bits == 0) {
        // Works on the caller's object, which is also the result.
        unwrap_paths(*geometry, world.xmin, degree, false);
        // A ring that reaches beyond the world may have holes there that begin within it.
        if (is_polygon && geometry->get_path_count() > 1 &&
            geometry->get_envelope_2D().xmax > world.xmax)
            return_holes_to_their_rings(static_cast<Polygon&>(*geometry), 360 * degree,
                                        tolerance());
        return geometry;
    }

    // A ring around a pole ends one turn away from where it starts.
    std::shared_ptr<Multi_path> lines = geometry;
    if (is_polygon) {
        lines = std::make_shared<Polyline>(geometry->get_description());
        for (std::int64_t ring = 0; ring < geometry->get_path_count(); ++ring) {
            lines->add_path(*geometry, ring, true);
            // The line back to the start becomes an ordinary segment, so that the start can be
            // repeated at the end. The ring 0, 120, -120 becomes 0, 120, -120, 0 and unwraps to 0,
            // 120, 240, 360.
            lines->get_impl_()->close_path_with_line(ring);
            lines->get_impl_()->open_path_and_duplicate_start_vertex(ring);
        }
    }
    // `around_pole` is set, so steps along the pole are unwrapped like all others.
    unwrap_paths(*lines, world.xmin, degree, true);
    // Has to come before the folding, which cuts at these edges: a vertex beside one by rounding
    // would leave a sliver.
    if (is_polygon)
        snap_to_edges(*lines, world, geographic->get_tolerance(Semantics::POSITION));
    // No densifying here; the distance goes to the step that closes the rings.
    lines = geo_normalize_pannable(lines, geographic, center, 0);
    if (!is_polygon)
        return lines;
    return Polygon_from_polyline_helper::create_polygon_from_polyline(
        lines, world, pole_bits == (north_pole_bit | south_pole_bit), tolerance(), densify_distance,
        -1);
}

std::shared_ptr<Geometry>
Operator_project_local::normalize_geometry(const std::shared_ptr<Geometry>& geometry,
                                           const std::shared_ptr<Spatial_reference>& reference,
                                           double center_x) const {
    if (!geometry || !reference)
        throw_invalid_argument_exception();
    if (!reference->is_pannable() || geometry->is_empty())
        return geometry;
    const double width = reference->get_pannable_extent().get_width();
    const Envelope_2D extent = geometry->get_envelope_2D();

    // A narrower geometry cannot contain a jump, and is moved as a whole below. A wide one has its
    // vertices joined one after the other.
    if (extent.get_width() >= width / 2 &&
        Geometry::is_multi_vertex(geometry->get_geometry_type())) {
        const auto result = copy_without_curves(geometry, *reference, nullptr);
        join_up_vertices(static_cast<Multi_vertex_geometry&>(*result), center_x, width);
        return result;
    }

    const double distance = center_x - extent.get_center().x;
    // Also true for a NaN `center_x`, which leaves a narrow geometry where it is.
    if (!(std::abs(distance) > width / 2))
        return geometry;
    const std::shared_ptr<Geometry> result = geometry->clone();
    // With the center at 150 and the geometry around -170, the distance is 320, and floor(320 /
    // 360 + 0.5) = 1 world moves it to 190, which is 40 away.
    move_in_x(*result, std::floor(distance / width + 0.5) * width);
    return result;
}

} // namespace Vorl_runtimecore::Geometry
