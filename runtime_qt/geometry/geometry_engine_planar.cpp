/*
 * Answers questions about geometries on the flat map and builds new ones: relations, distances,
 * overlays, buffers, offsets and nearest places. Much of the code deals with maps whose world
 * repeats from east to west, where one place has many x. Overlays bring their inputs into one
 * world and join the result again if the edge has cut it, while distances and nearest places are
 * tried again with one side moved by whole worlds. Geometries are unwrapped for the core and its
 * results are wrapped again with the spatial reference of an input. Lists pass through the core as
 * cursors.
 */
#include "core/geometry/base/geometry_cursors.h"
#include "core/geometry/model/transformation_2d.h"
#include "core/geometry/operators/operator_buffer.h"
#include "core/geometry/operators/operator_densify.h"
#include "core/geometry/operators/operator_distance.h"
#include "core/geometry/operators/operator_offset.h"
#include "core/geometry/operators/operator_proximity_2d.h"
#include "core/geometry/overlay/operator_clip.h"
#include "core/geometry/overlay/operator_difference.h"
#include "core/geometry/overlay/operator_intersection.h"
#include "core/geometry/overlay/operator_union.h"
#include "core/geometry/projecting/neighbourhood.h"
#include "core/geometry/references/spatial_reference.h"
#include "core/geometry/relations/relation_operators.h"
#include "core/geometry/topology/operator_simplify.h"
#include "runtime_qt/geometry/engine_frame.h"
#include "runtime_qt/geometry/wrap_around_util.h"

#include <cmath>
#include <optional>
#include <unordered_set>
#include <vector>

namespace VorlRuntimeQt {

using Engine_frame::are_usable;
using Engine_frame::core_of;
using Engine_frame::fail;
using Engine_frame::in_one_piece;
using Engine_frame::reference_of;
using Engine_frame::wrap;
using Engine_frame::xy_of;
// Serves both as a function to call and as the `prepare` argument of cursor_over.
constexpr auto by_short_way = Wrap_around_util::by_short_way;

namespace {

using Box = Core_geometry::Envelope_2D;

Box box_of(const Geometry& geometry) {
    Box box;
    // A null geometry has no core object to ask, so its box stays as constructed.
    if (!geometry.isNull())
        core_of(geometry)->query_envelope(box);
    return box;
}

// The width of the world in which the geometry lies; 0 unless it repeats from east to west.
double world_width(const Geometry& geometry) {
    const SpatialReference::Core& reference = reference_of(geometry);
    // A geometry without a spatial reference also gives 0, which turns off all handling of
    // repeated worlds in the callers.
    return reference && reference->is_pannable() ? reference->get_pannable_extent().get_width() : 0;
}

// On a map whose world repeats, one place has many x. Two geometries that span more than one world
// may have places in common though they lie far apart, so both go back into it. Others are right as
// they are, but for paths that jump across the edge of the world. Returns whether the edge has cut
// them.
bool bring_together(QList<Geometry>& geometries) {
    // Changes the list in place, so callers pass a copy. The list must not be empty, since its
    // first element supplies the width of the world.
    std::ranges::transform(geometries, geometries.begin(), Wrap_around_util::by_short_way);
    Box box;
    for (const Geometry& geometry : geometries)
        box.merge(box_of(geometry));
    const double world = world_width(geometries.first());
    // With a world 360 wide, boxes from 170 to 190 and from -190 to -170 together span 380, so
    // both are brought back. Boxes from -10 to 10 and from 20 to 30 span 40 and stay. The small
    // factor keeps rounding from making a box of exactly one world count as wider. The test is
    // negated as a whole so that a NaN width also leaves the geometries alone.
    if (!(world > 0 && box.get_width() > world * (1 + 1e-12)))
        return false;
    std::ranges::transform(geometries, geometries.begin(), Wrap_around_util::within_world);
    return true;
}

// The turns of the world, as lengths in x, by which `box` may come nearer to `other` than
// `reached`. Without any, the search is at its end for most.
std::vector<double> turns_towards(const Box& other, const Box& box, double world, double reached) {
    std::vector<double> turns;
    if (!(world > 0))
        return turns;
    // The turn that brings the centres closest together. Its two neighbours are tried as well,
    // because the parts that come nearest need not lie at the centres of the boxes.
    const double nearest = std::round((other.get_center().x - box.get_center().x) / world);
    for (const double turn : {nearest, nearest - 1, nearest + 1}) {
        const double dx = turn * world;
        // The larger of the two differences is the gap in x between the boxes, and no distance can
        // be less than that. Turn 0 is left out because callers have already looked there. For a
        // world of 360, `other` from 170 to 180, `box` at -179 and `reached` 349, the nearest turn
        // is 1: its gap is 1, so 360 is kept, while turn 2 has a gap of 361 and is dropped.
        if (turn != 0 && std::max(other.xmin - box.xmax - dx, box.xmin + dx - other.xmax) < reached)
            turns.push_back(dx);
    }
    return turns;
}

// The relation is judged in the reference of the first geometry, with the second placed beside it
// by Neighbourhood. False is also the answer for input that fails the check, so even a false from
// `disjoint` does not prove that the two meet.
template <class Relation>
bool holds(const Geometry& first, const Geometry& second, const char* name) {
    if (!are_usable({first, second}, name))
        return false;
    const Core_geometry::Neighbourhood around(core_of(first), reference_of(first));
    return Relation::local()->execute(*around.geometry(), *around.beside(core_of(second)),
                                      reference_of(first), nullptr);
}

// Works on a copy of the pair, since bring_together may replace both. What it returns must be kept
// until the overlay is done: only a result made from cut geometries needs joining again.
template <class Overlay>
Geometry overlay(const Geometry& first, const Geometry& second, const char* name) {
    if (!are_usable({first, second}, name))
        return {};
    QList<Geometry> both{first, second};
    const bool were_cut = bring_together(both);
    const Geometry result = wrap(
        Overlay::local()->execute(core_of(both[0]), core_of(both[1]), reference_of(first), nullptr),
        first);
    return were_cut ? in_one_piece(result) : result;
}

// As whatever looks at the border of a geometry needs it: where the edge of the world has cut it,
// it has none.
Geometry without_cuts(const Geometry& geometry) {
    return in_one_piece(by_short_way(geometry));
}

// A null geometry would end the cursor, so an empty one stands in for it.
std::shared_ptr<Core_geometry::Geometry_cursor> cursor_over(const QList<Geometry>& geometries,
                                                            Geometry (*prepare)(const Geometry&)) {
    // Each geometry is prepared here, before the cursor is first read. The order of the list is
    // kept.
    Core_geometry::Simple_geometry_cursor::List cores;
    for (const Geometry& geometry : geometries)
        cores.push_back(core_of(geometry.isNull() ? Point() : prepare(geometry)));
    return std::make_shared<Core_geometry::Simple_geometry_cursor>(std::move(cores));
}

// Reads the cursor to its end, which is the first null result, and gives each result the reference
// of `input`. A cursor can be drained once only.
template <class Result>
QList<Result> drain(Core_geometry::Geometry_cursor& results, const Geometry& input) {
    QList<Result> all;
    while (auto result = results.next())
        all.append(wrap(std::move(result), input));
    return all;
}

// What turns a length in `unit` into one in the coordinates; nothing after a recorded failure.
std::optional<double> to_coordinates(const Unit* unit, const SpatialReference& reference) {
    // Tested before the reference, so that geometries without one can still be used as long as the
    // caller gives plain map units.
    if (!unit)
        return 1;
    if (reference.isEmpty())
        return fail<std::optional<double>>(Engine_frame::no_spatial_reference);
    const auto& own = reference.core()->get_unit();
    if (!own)
        return 1;
    // Lengths and angles cannot be turned into each other by one factor, so metres are refused on
    // a map in degrees.
    if (own->get_unit_type() != unit->core()->get_unit_type()) {
        return fail<std::optional<double>>(
            "The input unit and the spatial reference unit are not of the same unit type.");
    }
    // With kilometres as the unit on a map in metres the factor is 1000, and a distance of 2
    // becomes 2000 in the coordinates.
    return unit->core()->get_conversion_factor(*own);
}

Proximity2DResult to_public(const Core_geometry::Proximity_2D_result& found,
                            const Geometry& geometry) {
    const Core_geometry::Point_2D xy = found.get_coordinate();
    return {Point(xy.x, xy.y, geometry.spatialReference()),
            static_cast<int>(found.get_vertex_index()), found.get_distance()};
}

// `find` takes the place from which to look.
template <class Find>
Proximity2DResult nearest(const Geometry& geometry, const Point& from, Find find) {
    auto found = find(xy_of(from));
    // An empty find has no distance to improve on, so the search ends before any turn is tried.
    if (found.is_empty())
        return to_public(found, geometry);
    // The place is moved and the geometry stays, so the coordinate found still lies on the
    // geometry as given. In a world of 360, a vertex at x 179 is 358 from a place at -179, but
    // only 2 from the same place moved to 181; the answer is 179 with distance 2.
    for (const double turn : turns_towards(box_of(geometry), box_of(from), world_width(geometry),
                                           found.get_distance())) {
        if (const auto other = find({from.x() + turn, from.y()});
            other.get_distance() < found.get_distance())
            found = other;
    }
    return to_public(found, geometry);
}

} // namespace

bool GeometryEngine::contains(const Geometry& first, const Geometry& second) {
    return holds<Core_geometry::Operator_contains>(first, second, "contains");
}

bool GeometryEngine::crosses(const Geometry& first, const Geometry& second) {
    return holds<Core_geometry::Operator_crosses>(first, second, "crosses");
}

bool GeometryEngine::disjoint(const Geometry& first, const Geometry& second) {
    return holds<Core_geometry::Operator_disjoint>(first, second, "disjoint");
}

bool GeometryEngine::equals(const Geometry& first, const Geometry& second) {
    return holds<Core_geometry::Operator_equals>(first, second, "equals");
}

bool GeometryEngine::touches(const Geometry& first, const Geometry& second) {
    return holds<Core_geometry::Operator_touches>(first, second, "touches");
}

bool GeometryEngine::within(const Geometry& first, const Geometry& second) {
    return holds<Core_geometry::Operator_within>(first, second, "within");
}

// Measured in the units of the coordinates, with -1 for input that fails the check. The second
// geometry is moved by whole worlds towards the first, and the least distance counts.
double GeometryEngine::distance(const Geometry& from, const Geometry& other) {
    if (!are_usable({from, other}, "distance"))
        return -1;
    const Geometry first = by_short_way(from), second = by_short_way(other);
    const auto to = [&](const Core_geometry::Geometry& other) {
        return Core_geometry::Operator_distance::local()->execute(*core_of(first), other, nullptr);
    };
    double least = to(*core_of(second));
    for (const double turn :
         turns_towards(box_of(first), box_of(second), world_width(first), least)) {
        // The shift changes the geometry it is applied to. Each turn counts from the original
        // position, so each needs a fresh copy; shifting one copy again and again would add the
        // turns up.
        const auto copy = core_of(second)->clone();
        Core_geometry::Transformation_2D shift;
        shift.set_shift(turn, 0);
        copy->apply_transformation(shift);
        least = std::min(least, to(*copy));
    }
    return least;
}

Geometry GeometryEngine::clip(const Geometry& geometry, const Envelope& envelope) {
    // An empty envelope does not clip everything away: the geometry comes back unchanged.
    if (geometry.isEmpty() || envelope.isEmpty())
        return geometry;
    if (!checkSpatialReference({geometry, envelope}, "clip"))
        return {};
    QList<Geometry> both{geometry, envelope};
    bring_together(both);
    // Operator_clip takes a single box, so an envelope in two parts has to go through intersect.
    // That method judges cuts by the pair it receives, which has already been brought into one
    // world, so the joining is done here.
    if (both[1].type() != GeometryType::Envelope) // it has become two
        return in_one_piece(intersect(both[0], both[1]));
    return wrap(Core_geometry::Operator_clip::local()->execute(core_of(both[0]), box_of(both[1]),
                                                               reference_of(geometry), nullptr),
                geometry);
}

Geometry GeometryEngine::difference(const Geometry& geometry, const Geometry& subtractor) {
    return overlay<Core_geometry::Operator_difference>(geometry, subtractor, "difference");
}

Geometry GeometryEngine::intersect(const Geometry& geometry, const Geometry& intersector) {
    return overlay<Core_geometry::Operator_intersection>(geometry, intersector, "intersect");
}

Geometry GeometryEngine::join(const QList<Geometry>& geometries) {
    if (!checkSpatialReference(geometries, "join"))
        return {};
    // Refers to the caller's list and not to `all`, so it is untouched when bring_together
    // replaces the elements of the copy.
    const Geometry& first = geometries.first();
    QList<Geometry> all = geometries;
    const bool were_cut = bring_together(all);
    const Geometry result =
        wrap(Core_geometry::Operator_union::local()
                 ->execute(cursor_over(all, by_short_way), reference_of(first), nullptr)
                 ->next(),
             first);
    return were_cut ? in_one_piece(result) : result;
}

// Takes paths the short way round before the core sees them, so that a jump across the edge of the
// world is not treated as a line through the whole map.
Geometry GeometryEngine::simplify(const Geometry& geometry) {
    if (!are_usable({geometry}, "simplify"))
        return {};
    return wrap(Core_geometry::Operator_simplify::local()->execute(
                    core_of(by_short_way(geometry)), reference_of(geometry), false, nullptr),
                geometry);
}

// No geometries give an empty list without an error, whereas missing distances are recorded as
// one. Both tests must precede the use of the first geometry and the conversion. The distances are
// turned into map units before the core gets them, and without_cuts keeps a cut at the edge of the
// world from being buffered like a real border.
QList<Polygon> GeometryEngine::buffer(const QList<Geometry>& geometries,
                                      const QList<double>& distances, const Unit* unit,
                                      bool unionResults) {
    if (geometries.isEmpty())
        return {};
    if (distances.isEmpty())
        return fail<QList<Polygon>>("Input distances cannot be empty.");
    const Geometry& first = geometries.first();
    const auto factor = to_coordinates(unit, first.spatialReference());
    if (!factor)
        return {};
    std::vector<double> converted;
    for (const double distance : distances)
        converted.push_back(distance * *factor);
    return drain<Polygon>(*Core_geometry::Operator_buffer::local()->execute(
                              cursor_over(geometries, without_cuts), reference_of(first), converted,
                              unionResults, nullptr),
                          first);
}

Polygon GeometryEngine::buffer(const Geometry& geometry, double distance, const Unit* unit) {
    // value(0) gives a default polygon if the list came back empty after a failure; indexing it
    // would be out of range.
    return buffer(QList<Geometry>{geometry}, {distance}, unit, false).value(0);
}

QList<Geometry> GeometryEngine::offset(const QList<Geometry>& geometries, const Unit* unit,
                                       double distance, GeometryEngineJoinType joins,
                                       double bevelRatio, double flattenError) {
    using Offset = Core_geometry::Operator_offset;
    if (!checkSpatialReference(geometries, "offset"))
        return {};
    // Nothing would move, so the input comes back before the unit is looked at. A unit that does
    // not fit the reference is therefore not reported for a distance of 0.
    if (distance == 0)
        return geometries;
    const Geometry& first = geometries.first();
    const auto factor = to_coordinates(unit, first.spatialReference());
    if (!factor)
        return {};
    const bool isKnown =
        joins >= GeometryEngineJoinType::Rounded && joins <= GeometryEngineJoinType::Square;
    // The cast relies on both enumerations having the same values in the same order, so they must
    // be changed together. A value outside the known range becomes a round join.
    const auto join = isKnown ? static_cast<Offset::Join_type>(joins) : Offset::Join_type::round;
    // Reading the cursor can throw as well as creating it, so drain belongs inside the try. On
    // failure the input list is handed back, which means that the result alone does not show
    // whether the offset worked.
    try {
        return drain<Geometry>(*Offset::local()->execute(cursor_over(geometries, without_cuts),
                                                         reference_of(first), distance * *factor,
                                                         join, bevelRatio, flattenError, nullptr),
                               first);
    } catch (const std::exception&) {
        return fail("Failed to create offset geometries. Point and Multipoint geometries are not "
                    "supported.",
                    geometries);
    }
}

Geometry GeometryEngine::offset(const Geometry& geometry, const Unit* unit, double distance,
                                GeometryEngineJoinType joins, double bevelRatio,
                                double flattenError) {
    return offset(QList<Geometry>{geometry}, unit, distance, joins, bevelRatio, flattenError)
        .value(0);
}

// The length counts in units of the coordinates, since no unit is taken and nothing is converted.
// It must be above 0.
Geometry GeometryEngine::densifyGeometry(const Geometry& geometry, double maxSegmentLength) {
    if (geometry.isEmpty())
        return fail<Geometry>(Engine_frame::empty_geometry);
    if (maxSegmentLength <= 0)
        return fail<Geometry>(Engine_frame::bad_segment_length);
    try {
        return wrap(Core_geometry::Operator_densify_by_length::local()->execute(
                        core_of(by_short_way(geometry)), maxSegmentLength, nullptr),
                    geometry);
    } catch (const std::exception& exception) {
        return fail<Geometry>(Engine_frame::describe(exception));
    }
}

Proximity2DResult GeometryEngine::nearestCoordinate(const Geometry& given, const Point& inputPoint,
                                                    bool testPolygonInterior) {
    if (!are_usable({given, inputPoint}, "nearestCoordinate"))
        return {};
    const auto find = [&](const Geometry& geometry, const Point& from) {
        return nearest(geometry, from, [&](Core_geometry::Point_2D place) {
            return Core_geometry::Operator_proximity_2D::local()->get_nearest_coordinate(
                *core_of(geometry), place, testPolygonInterior, false);
        });
    };
    const Geometry geometry = by_short_way(given);
    // Only the border of a polygon is disturbed by a cut at the edge of the world: the cut would
    // look like a side and could be found as the nearest place. With the interior included, or for
    // other types, the geometry is searched as it is.
    const bool looks_for_border = !testPolygonInterior && geometry.type() == GeometryType::Polygon;
    const Geometry joined = looks_for_border ? in_one_piece(geometry) : geometry;
    const Proximity2DResult found = find(joined, inputPoint);
    // The same core object means that there was nothing to join, so the vertex index already fits.
    if (core_of(joined) == core_of(geometry) || found.isEmpty())
        return found;
    // The caller knows the vertices of the parts.
    const Proximity2DResult there = find(geometry, found.coordinate());
    // The second search starts from the place just found, so its distance is measured from there
    // and not from the input point. That is why the distance of the first search is returned.
    return {there.coordinate(), there.vertexIndex(), found.distance()};
}

Proximity2DResult GeometryEngine::nearestVertex(const Geometry& given, const Point& inputPoint) {
    if (!are_usable({given, inputPoint}, "nearestVertex"))
        return {};
    const Geometry geometry = by_short_way(given);
    return nearest(geometry, inputPoint, [&](Core_geometry::Point_2D place) {
        return Core_geometry::Operator_proximity_2D::local()->get_nearest_vertex(*core_of(geometry),
                                                                                 place);
    });
}

QList<Proximity2DResult> GeometryEngine::nearestVertices(const Geometry& given,
                                                         const Point& inputPoint,
                                                         double searchRadius,
                                                         int maxVertexCountToReturn) {
    if (!are_usable({given, inputPoint}, "nearestVertices"))
        return {};
    const Geometry geometry = by_short_way(given);
    const auto max_count = static_cast<std::uint32_t>(maxVertexCountToReturn);
    // As in `nearest`, the place moves and not the geometry, so vertex indices and coordinates
    // need no correction.
    const auto near = [&](double turn) {
        return Core_geometry::Operator_proximity_2D::local()->get_nearest_vertices(
            *core_of(geometry), {inputPoint.x() + turn, inputPoint.y()}, searchRadius, max_count);
    };
    auto found = near(0);
    // The limit is the whole search radius and not the best distance so far, because every vertex
    // within the circle counts.
    for (const double turn :
         turns_towards(box_of(geometry), box_of(inputPoint), world_width(geometry), searchRadius)) {
        const auto others = near(turn);
        found.insert(found.end(), others.begin(), others.end());
        // Sorting must come before the removal, so that the nearer of two finds of one vertex
        // stays and the limit drops the farthest.
        std::ranges::stable_sort(found, {}, &Core_geometry::Proximity_2D_result::get_distance);
        std::unordered_set<std::int64_t> met; // a wide circle reaches a vertex from both sides
        // With a limit of 2, and vertices 4 at 3, 4 at 5, 2 at 6 and 7 at 9, the second 4 is
        // dropped as a repeat and 7 because the limit is reached; 4 and 2 remain. `met` is
        // captured by reference so that copies of the predicate share it.
        std::erase_if(found, [&](const auto& one) {
            return met.size() == max_count || !met.insert(one.get_vertex_index()).second;
        });
    }
    QList<Proximity2DResult> results;
    for (const auto& one : found)
        results.append(to_public(one, geometry));
    return results;
}

} // namespace VorlRuntimeQt
