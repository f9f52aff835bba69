#include "core/geometry/projecting/edited_shape.h"

#include "core/geometry/base/straightened.h"
#include "core/geometry/model/multi_path.h"
#include "core/geometry/model/point.h"
#include "core/geometry/model/segment_buffer.h"
#include "core/geometry/projecting/operator_project.h"
#include "core/geometry/projecting/projection_utils.h"
#include "core/geometry/projecting/projector.h"

#include <algorithm>
#include <numeric>
#include <optional>
#include <random>
#include <unordered_map>

namespace Vorl_runtimecore::Geometry {
namespace {

using Geometry_ptr = std::shared_ptr<Geometry>;
using Transformation_ptr = std::shared_ptr<Projection_transformation>;
using Indices = std::vector<std::int64_t>;

Geometry_ptr project(const Geometry_ptr& geometry, const Transformation_ptr& way) {
    return Operator_project::local()->execute(geometry, way, nullptr);
}

const Multi_vertex_geometry& vertices_of(const Geometry& geometry) {
    return static_cast<const Multi_vertex_geometry&>(geometry);
}

// For each vertex of `after`, which `change` makes of `before`, the one that it comes from; -1 for
// a new one.
template <class Change>
Indices origins_of(const Geometry& after, const Geometry& before, Change change) {
    // Changes keep the attributes of a vertex, and interpolate those of a new one. That does not
    // hit a random number.
    std::mt19937_64 generator;
    std::uniform_real_distribution<double> random;
    std::unordered_map<double, std::int64_t> vertices;
    const Geometry_ptr marked = before.clone();
    for (std::int64_t i = 0; i < vertices_of(before).get_point_count(); ++i) {
        const double mark = random(generator);
        static_cast<Multi_vertex_geometry&>(*marked).set_attribute(Semantics::M, i, 0, mark);
        vertices.emplace(mark, i);
    }
    const Geometry_ptr changed = change(marked);
    Indices origins(vertices_of(after).get_point_count(), -1);
    if (!std::ranges::equal(vertices_of(*changed).get_points(), vertices_of(after).get_points()))
        return origins;
    for (std::size_t i = 0; i < origins.size(); ++i) {
        const auto vertex = vertices.find(
            vertices_of(*changed).get_attribute_as_dbl(Semantics::M, std::int64_t(i), 0));
        if (vertex != vertices.end())
            origins[i] = vertex->second;
    }
    return origins;
}

// A datum shift and its reverse differ by up to some millimetres. This moves places to where the
// way forth ends exactly at their targets.
void refine(std::span<Point_2D> places, std::span<const Point_2D> targets,
            const Transformation_ptr& forth, const Transformation_ptr& back) {
    const std::size_t count = places.size();
    if (!back->get_geographic_transformations() || count == 0)
        return;
    const auto projected = [&](std::vector<Point_2D> points, const Transformation_ptr& way) {
        Projection_utils::transform_points_in_place(way, points.data(), count, points.data());
        return points;
    };
    const std::vector<Point_2D> seen = projected({places.begin(), places.end()}, forth);
    std::vector<Point_2D> aims(count);
    for (std::size_t i = 0; i < count; ++i)
        aims[i] = targets[i] - (seen[i] - targets[i]);
    const std::vector<Point_2D> from = projected({targets.begin(), targets.end()}, back);
    const std::vector<Point_2D> to = projected(aims, back);
    std::vector<Point_2D> refined(count);
    for (std::size_t i = 0; i < count; ++i)
        refined[i] = places[i] + (to[i] - from[i]);
    const std::vector<Point_2D> seen_then = projected(refined, forth);
    for (std::size_t i = 0; i < count; ++i) {
        if (Point_2D::distance(seen_then[i], targets[i]) < Point_2D::distance(seen[i], targets[i]))
            places[i] = refined[i];
    }
}

// The vertex after or before one in its path; -1 at the end of an open path.
std::int64_t neighbour(const Multi_path& paths, std::int64_t vertex, int step) {
    const std::int64_t path = paths.get_path_index_from_point_index(vertex);
    const std::int64_t start = paths.get_path_start(path), end = paths.get_path_end(path);
    if (vertex + step >= start && vertex + step < end)
        return vertex + step;
    if (!paths.is_closed_path(path))
        return -1;
    return step > 0 ? start : end - 1;
}

// What a stored shape looks like on a map, and where in it each vertex comes from.
class Shown_shape {
public:
    struct Segment_way {
        std::int64_t start; // its vertex in the stored shape
        bool reversed;
    };

    Shown_shape(const Geometry_ptr& stored, const Geometry_ptr& shown,
                const Transformation_ptr& forth)
        : stored_(vertices_of(*stored)), shown_(vertices_of(*shown)) {
        const auto without_curves = [&](const Geometry_ptr& geometry) {
            return copy_without_curves(geometry, *forth->get_input_SR(), nullptr);
        };
        const bool curved = has_curves(*stored);
        const Geometry_ptr straight = curved ? without_curves(stored) : stored;
        Indices corners(vertices_of(*straight).get_point_count());
        std::iota(corners.begin(), corners.end(), 0);
        if (curved)
            corners = origins_of(*straight, *stored, without_curves);

        segments_ = corners;
        divided_.resize(stored_.get_point_count());
        for (std::size_t i = 1; i < segments_.size(); ++i) {
            if (segments_[i] < 0) {
                segments_[i] = segments_[i - 1];
                divided_[segments_[i]] = true;
            }
        }
        places_ = origins_of(*shown, *straight,
                             [&](const Geometry_ptr& marked) { return project(marked, forth); });
        corners_.resize(places_.size(), -1);
        for (std::size_t i = 0; i < places_.size(); ++i) {
            if (places_[i] >= 0)
                corners_[i] = corners[places_[i]];
            by_position_.emplace_back(shown_.get_points()[i], i);
        }
        std::ranges::sort(by_position_, is_before_);
    }

    // The vertices that are shown exactly there.
    auto find(Point_2D position) const {
        return std::ranges::equal_range(by_position_, std::pair(position, std::int64_t(0)),
                                        is_before_);
    }
    Point_2D get_position(std::int64_t shown) const { return shown_.get_xy(shown); }
    std::int64_t get_next(std::int64_t shown, int step) const {
        return neighbour(static_cast<const Multi_path&>(shown_), shown, step);
    }

    // The stored vertex that it shows; -1 for a point of a curve, or one that projecting put there.
    std::int64_t get_corner(std::int64_t shown) const { return corners_[shown]; }

    // The segment that is shown from one corner to the next, by that step.
    std::optional<Segment_way> find_segment(std::int64_t from, std::int64_t to, int step) const {
        const std::int64_t a = corners_[from], b = corners_[to];
        std::int64_t first = -1, last = -1; // of the points that stand for a curve
        for (std::int64_t i = get_next(from, step); i != to; i = get_next(i, step)) {
            if (places_[i] >= 0) {
                first = first < 0 ? places_[i] : first;
                last = places_[i];
            }
        }
        const auto joins = [&](std::int64_t start, std::int64_t end) {
            return first < 0 ? !divided_[start] && neighbour(get_paths(), start, 1) == end
                             : segments_[first] == start && neighbour(get_paths(), start, 1) == end;
        };
        if (joins(a, b) && (a != b || first <= last))
            return Segment_way{a, false};
        return joins(b, a) ? std::optional(Segment_way{b, true}) : std::nullopt;
    }

    Point_2D get_stored_position(std::int64_t corner) const { return stored_.get_xy(corner); }
    const Multi_path& get_paths() const { return static_cast<const Multi_path&>(stored_); }

private:
    using Entry = std::pair<Point_2D, std::int64_t>;

    static bool is_before_(const Entry& a, const Entry& b) {
        return std::pair(a.first.x, a.first.y) < std::pair(b.first.x, b.first.y);
    }

    const Multi_vertex_geometry& stored_;
    const Multi_vertex_geometry& shown_;
    std::vector<bool> divided_; // whether a segment of the stored shape is shown as several
    Indices segments_; // where the segment starts, for each vertex of the shape without curves
    Indices places_;   // in the shape without curves, for each shown vertex
    Indices corners_;
    std::vector<Entry> by_position_;
};

// The vertices of an edited shape, brought back, and which of the edited ones they were.
struct Returned_shape {
    const Multi_vertex_geometry& edited;
    const Multi_vertex_geometry& returned;
    Indices origins;
};

void refine_vertices(const Returned_shape& shape, Multi_vertex_geometry& returned,
                     const Transformation_ptr& forth, const Transformation_ptr& back) {
    Indices vertices;
    std::vector<Point_2D> places, targets;
    for (std::int64_t i = 0; i < returned.get_point_count(); ++i) {
        if (shape.origins[i] < 0)
            continue;
        vertices.push_back(i);
        places.push_back(returned.get_xy(i));
        targets.push_back(shape.edited.get_xy(shape.origins[i]));
    }
    refine(places, targets, forth, back);
    for (std::size_t i = 0; i < vertices.size(); ++i)
        returned.set_xy(vertices[i], places[i]);
}

// Finds where a stored segment comes back whole, from `vertex` on, if it starts as the shown vertex
// `shown` and goes on by `step`. Returns the shown vertex and the returned one that it ends at.
std::optional<std::pair<std::int64_t, std::int64_t>> follow_segment(const Returned_shape& shape,
                                                                    const Shown_shape& stored,
                                                                    std::int64_t vertex,
                                                                    std::int64_t shown, int step) {
    const auto& paths = static_cast<const Multi_path&>(shape.returned);
    const std::int64_t first = vertex;
    do {
        do {
            vertex = neighbour(paths, vertex, 1);
            if (vertex < 0)
                return std::nullopt;
        } while (shape.origins[vertex] < 0 && vertex != first);
        shown = stored.get_next(shown, step);
        if (shape.origins[vertex] < 0 || shown < 0 ||
            stored.get_position(shown) != shape.edited.get_xy(shape.origins[vertex]))
            return std::nullopt;
        if (stored.get_corner(shown) >= 0)
            return std::pair(shown, vertex);
    } while (vertex != first);
    return std::nullopt;
}

// What of the stored shape stands for the vertices of a returned one.
struct Untouched_parts {
    std::vector<Point_2D> positions; // of all vertices
    std::vector<bool> is_dropped;    // those that only stand on a stored segment
    std::unordered_map<std::int64_t, Shown_shape::Segment_way> segments; // by their first vertex
};

Untouched_parts find_untouched_parts(const Returned_shape& shape, const Shown_shape& stored) {
    const auto& paths = static_cast<const Multi_path&>(shape.returned);
    const std::int64_t count = paths.get_point_count();
    Untouched_parts parts{paths.get_coordinates_2D(), std::vector<bool>(count), {}};
    const auto restore_segment = [&](std::int64_t vertex, std::int64_t shown, int step) {
        const auto end = follow_segment(shape, stored, vertex, shown, step);
        const auto segment = end ? stored.find_segment(shown, end->first, step) : std::nullopt;
        if (!segment)
            return false;
        for (std::int64_t i = neighbour(paths, vertex, 1); i != end->second;
             i = neighbour(paths, i, 1))
            parts.is_dropped[i] = true;
        parts.segments.emplace(vertex, *segment);
        return true;
    };
    for (std::int64_t vertex = 0; vertex < count; ++vertex) {
        if (shape.origins[vertex] < 0)
            continue;
        for (const auto& [position, shown] :
             stored.find(shape.edited.get_xy(shape.origins[vertex]))) {
            if (stored.get_corner(shown) < 0)
                continue;
            parts.positions[vertex] = stored.get_stored_position(stored.get_corner(shown));
            if (restore_segment(vertex, shown, 1) || restore_segment(vertex, shown, -1))
                break;
        }
    }
    return parts;
}

// Returns which vertices of `paths` the result has, in their order.
Indices copy_kept_vertices(const Multi_path& paths, const std::vector<bool>& is_dropped,
                           Multi_path& result) {
    Indices kept;
    for (std::int64_t path = 0; path < paths.get_path_count(); ++path) {
        const std::int64_t start = paths.get_path_start(path), end = paths.get_path_end(path);
        std::int64_t target = -1; // a new path
        for (std::int64_t first = start, last; first < end; first = last + 1) {
            for (last = first; last < end && !is_dropped[last]; ++last)
                kept.push_back(last);
            if (first == last)
                continue;
            result.insert_points(target, -1, paths, path, first - start, last - first, true);
            target = result.get_path_count() - 1;
        }
    }
    return kept;
}

Geometry_ptr with_untouched_parts(const Returned_shape& shape, const Shown_shape& stored) {
    const auto& paths = static_cast<const Multi_path&>(shape.returned);
    const Untouched_parts parts = find_untouched_parts(shape, stored);
    const Geometry_ptr result = paths.create_instance();
    auto& restored = static_cast<Multi_path&>(*result);
    const Indices kept = copy_kept_vertices(paths, parts.is_dropped, restored);
    for (std::size_t i = 0; i < kept.size(); ++i)
        restored.set_xy(std::int64_t(i), parts.positions[kept[i]]);
    Segment_buffer buffer;
    for (std::size_t i = 0; i < kept.size(); ++i) {
        const auto segment = parts.segments.find(kept[i]);
        if (segment == parts.segments.end() ||
            !stored.get_paths().is_non_linear_segment(segment->second.start))
            continue;
        stored.get_paths().get_segment(segment->second.start, buffer, true);
        if (segment->second.reversed)
            buffer.get()->reverse();
        restored.get_impl_()->replace_segment(std::int64_t(i), *buffer.get());
    }
    return result;
}

// Whether each vertex has a place there. Lines and areas would come out cut off else. An area that
// covers a pole may end at the edge of a world that leaves the poles out.
bool is_whole_there(const Geometry& shape, const Transformation_ptr& way) {
    if (!Geometry::is_multi_vertex(shape.get_geometry_type()))
        return true;
    std::vector<Point_2D> places = vertices_of(shape).get_coordinates_2D();
    const Spatial_reference& from = *way->get_input_SR();
    if (shape.get_geometry_type() == Geometry::GEOMETRY_POLYGON &&
        way->get_output_SR()->is_pannable() &&
        from.get_coordinate_system_type() == Spatial_reference::geographic) {
        const Envelope_2D world = from.get_pannable_extent();
        std::erase_if(
            places, [&](Point_2D place) { return place.y <= world.ymin || place.y >= world.ymax; });
    }
    return Projection_utils::transform_points_in_place(way, places.data(), places.size(),
                                                       places.data()) == places.size();
}

// Whether they have a vertex in common.
bool meet(const Geometry& a, const Geometry& b) {
    const auto is_before = [](Point_2D p, Point_2D q) {
        return std::pair(p.x, p.y) < std::pair(q.x, q.y);
    };
    std::vector<Point_2D> places = vertices_of(a).get_coordinates_2D();
    std::ranges::sort(places, is_before);
    return std::ranges::any_of(vertices_of(b).get_points(), [&](Point_2D place) {
        return std::ranges::binary_search(places, place, is_before);
    });
}

} // namespace

Geometry_ptr bring_back_edited_shape(const Geometry_ptr& edited,
                                     const std::shared_ptr<Spatial_reference>& shown_in,
                                     const Geometry_ptr& stored,
                                     const std::shared_ptr<Spatial_reference>& stored_in) {
    const auto back = Projection_transformation::create(shown_in, stored_in);
    const auto forth = Projection_transformation::create(stored_in, shown_in);
    const bool is_known = edited && stored && !stored->is_empty() &&
                          stored->get_geometry_type() == edited->get_geometry_type();
    const Geometry_ptr shown = is_known ? project(stored, forth) : nullptr;
    if (shown && shown->equals(*edited))
        return stored;
    if (edited && !is_whole_there(*edited, back))
        return nullptr;
    if (shown && !is_whole_there(*stored, forth) && meet(*shown, *edited))
        return nullptr; // what the map could not show would be lost
    const Geometry_ptr returned = project(edited, back);
    if (shown_in->equal_horizontal(*stored_in) || !returned || returned->is_empty())
        return returned;

    if (edited->get_geometry_type() == Geometry::GEOMETRY_POINT) {
        const Point_2D target = static_cast<const Point&>(*edited).get_xy();
        Point_2D place = static_cast<const Point&>(*returned).get_xy();
        if (shown && !shown->is_empty() && static_cast<const Point&>(*shown).get_xy() == target)
            place = static_cast<const Point&>(*stored).get_xy();
        else
            refine({&place, 1}, {&target, 1}, forth, back);
        static_cast<Point&>(*returned).set_xy(place);
        return returned;
    }
    if (!Geometry::is_multi_vertex(edited->get_geometry_type()))
        return returned;

    auto& vertices = static_cast<Multi_vertex_geometry&>(*returned);
    const Returned_shape shape{vertices_of(*edited), vertices,
                               origins_of(vertices, *edited, [&](const Geometry_ptr& marked) {
                                   return project(marked, back);
                               })};
    refine_vertices(shape, vertices, forth, back);
    if (!shown)
        return returned;
    const Shown_shape before(stored, shown, forth);
    if (Geometry::is_multi_path(edited->get_geometry_type()))
        return with_untouched_parts(shape, before);
    for (std::int64_t i = 0; i < vertices.get_point_count(); ++i) {
        if (shape.origins[i] < 0)
            continue;
        for (const auto& [position, point] : before.find(shape.edited.get_xy(shape.origins[i]))) {
            if (before.get_corner(point) >= 0)
                vertices.set_xy(i, before.get_stored_position(before.get_corner(point)));
        }
    }
    return returned;
}

} // namespace Vorl_runtimecore::Geometry
