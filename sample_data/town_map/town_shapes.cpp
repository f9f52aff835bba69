/*
 * Brings positions, ways and relations of an extract into the reference `wkid` and cuts them to
 * the extract's box. Lines and areas take one path: `projected_` turns degrees into map units,
 * then `clipped_` simplifies and cuts. A relation first has its member ways joined into closed
 * rings by `rings_of`. The constructor must set up the projection before the box, since the box is
 * projected too.
 */
#include "sample_data/town_map/town_shapes.h"

#include "core/geometry/model/point.h"
#include "core/geometry/model/polygon.h"
#include "core/geometry/model/polyline.h"
#include "core/geometry/overlay/operator_clip.h"
#include "core/geometry/projecting/operator_project.h"
#include "core/geometry/references/projection_transformation.h"
#include "core/geometry/references/spatial_reference.h"
#include "core/geometry/topology/operator_simplify.h"

#include <algorithm>

namespace Sample_data::Town {

namespace {

// The rings that the lines form when they are joined end to end.
std::vector<std::vector<Osm::Position>> rings_of(std::vector<std::vector<Osm::Position>> lines) {
    // Each ring grows at its tail: with A-B-C in hand, a line D-C is reversed to C-D and added
    // without its first position, giving A-B-C-D. Each line must hold a position, as `front` and
    // `back` are read unchecked.
    std::vector<std::vector<Osm::Position>> rings;
    while (!lines.empty()) {
        std::vector<Osm::Position> ring = std::move(lines.back());
        lines.pop_back();
        while (ring.front() != ring.back()) {
            const auto next = std::ranges::find_if(lines, [&](const auto& line) {
                return line.front() == ring.back() || line.back() == ring.back();
            });
            // Nothing continues this chain, so it stays open and the test below drops it.
            if (next == lines.end())
                break;
            if (next->front() != ring.back())
                std::ranges::reverse(*next);
            ring.insert(ring.end(), next->begin() + 1, next->end());
            lines.erase(next);
        }
        // The first position is repeated at the end, so even a triangle has four.
        if (ring.size() > 3 && ring.front() == ring.back())
            rings.push_back(std::move(ring));
    }
    return rings;
}

} // namespace

Shapes::Shapes(const Osm::Extract& extract)
    : extract_(extract), reference_(Geometry::Spatial_reference::create(wkid)),
      projection_(Geometry::Projection_transformation::create(
          Geometry::Spatial_reference::create(4326), reference_)) {
    box_.set_from_points(projected_({extract.south_west, extract.north_east}));
}

std::vector<Geometry::Point_2D> Shapes::projected_(const Line& line) const {
    std::vector<Geometry::Point_2D> points;
    for (const Osm::Position& position : line)
        points.push_back({position.lon, position.lat});
    // The transform writes over its own input; the vector shrinks to the count it returns.
    points.resize(Geometry::Operator_project::local()->transform(projection_, points.data(),
                                                                 points.size(), points.data()));
    return points;
}

Shape Shapes::clipped_(const Shape& shape) const {
    // Rings arrive in whatever direction their ways ran, so they are simplified before the cut.
    const Shape simple =
        Geometry::Operator_simplify::local()->execute(shape, reference_, true, nullptr);
    const Shape inside =
        Geometry::Operator_clip::local()->execute(simple, box_, reference_, nullptr);
    return inside->is_empty() ? nullptr : inside;
}

Shape Shapes::whole_area() const {
    const auto polygon = std::make_shared<Geometry::Polygon>();
    polygon->add_envelope(box_, false);
    return polygon;
}

Shape Shapes::point(Osm::Position position) const {
    const std::vector<Geometry::Point_2D> points = projected_({position});
    if (points.empty() || !box_.contains(points.front()))
        return nullptr;
    return std::make_shared<Geometry::Point>(points.front().x, points.front().y);
}

Shape Shapes::line(const Osm::Way& way) const {
    if (way.positions.size() < 2)
        return nullptr;
    const auto polyline = std::make_shared<Geometry::Polyline>();
    polyline->add_path(projected_(way.positions));
    return clipped_(polyline);
}

// A polygon closes its paths itself, so each ring gives up its repeated last position. Rings must
// therefore be closed and not empty.
Shape Shapes::area_of_(const std::vector<Line>& rings) const {
    const auto polygon = std::make_shared<Geometry::Polygon>();
    for (const Line& ring : rings)
        polygon->add_path(projected_({ring.begin(), ring.end() - 1}));
    return rings.empty() ? nullptr : clipped_(polygon);
}

Shape Shapes::area(const Osm::Way& way) const {
    return way.is_closed() ? area_of_({way.positions}) : nullptr;
}

std::vector<const Osm::Way*> Shapes::members_(const Osm::Relation& relation, bool inner) const {
    std::vector<const Osm::Way*> ways;
    if (relation.tags.get("type") != "multipolygon")
        return ways;
    // Ways that the extract lacks are skipped. Any role but "inner", even an empty one, counts as
    // outer.
    for (const Osm::Member& member : relation.members) {
        const bool is_way = member.kind == Osm::Member::Kind::way;
        const Osm::Way* way = is_way ? extract_.find_way(member.id) : nullptr;
        if (way && way->positions.size() > 1 && (member.role == "inner") == inner)
            ways.push_back(way);
    }
    return ways;
}

Shape Shapes::area(const Osm::Relation& relation) const {
    std::vector<Line> rings;
    // Outer ways come first: without a closed outline the result is null, while missing holes do
    // not stop it. Joining the two apart keeps a hole from being chained to an outline it touches.
    for (const bool inner : {false, true}) {
        std::vector<Line> lines;
        for (const Osm::Way* way : members_(relation, inner))
            lines.push_back(way->positions);
        std::ranges::move(rings_of(std::move(lines)), std::back_inserter(rings));
        if (rings.empty())
            return nullptr;
    }
    return area_of_(rings);
}

} // namespace Sample_data::Town
