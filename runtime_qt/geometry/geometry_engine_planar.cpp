#include "core/geometry/base/geometry_cursors.h"
#include "core/geometry/operators/operator_buffer.h"
#include "core/geometry/operators/operator_densify.h"
#include "core/geometry/operators/operator_distance.h"
#include "core/geometry/operators/operator_offset.h"
#include "core/geometry/operators/operator_proximity_2d.h"
#include "core/geometry/overlay/operator_clip.h"
#include "core/geometry/overlay/operator_difference.h"
#include "core/geometry/overlay/operator_intersection.h"
#include "core/geometry/overlay/operator_union.h"
#include "core/geometry/references/spatial_reference.h"
#include "core/geometry/relations/relation_operators.h"
#include "core/geometry/topology/operator_simplify.h"
#include "runtime_qt/geometry/engine_frame.h"

#include <optional>

namespace VorlRuntimeQt {

using Engine_frame::are_usable;
using Engine_frame::core_of;
using Engine_frame::fail;
using Engine_frame::reference_of;
using Engine_frame::wrap;
using Engine_frame::xy_of;

namespace {

template <class Relation>
bool holds(const Geometry& first, const Geometry& second, const char* name) {
    return are_usable({first, second}, name) &&
           Relation::local()->execute(*core_of(first), *core_of(second), reference_of(first),
                                      nullptr);
}

template <class Overlay>
Geometry overlay(const Geometry& first, const Geometry& second, const char* name) {
    if (!are_usable({first, second}, name))
        return {};
    return wrap(
        Overlay::local()->execute(core_of(first), core_of(second), reference_of(first), nullptr),
        first);
}

// A null geometry would end the cursor, so an empty one stands in for it.
std::shared_ptr<Core_geometry::Geometry_cursor> cursor_over(const QList<Geometry>& geometries) {
    Core_geometry::Simple_geometry_cursor::List cores;
    for (const Geometry& geometry : geometries)
        cores.push_back(core_of(geometry.isNull() ? Point() : geometry));
    return std::make_shared<Core_geometry::Simple_geometry_cursor>(std::move(cores));
}

template <class Result>
QList<Result> drain(Core_geometry::Geometry_cursor& results, const Geometry& input) {
    QList<Result> all;
    while (auto result = results.next())
        all.append(wrap(std::move(result), input));
    return all;
}

// What turns a length in `unit` into one in the coordinates; nothing after a recorded failure.
std::optional<double> to_coordinates(const Unit* unit, const SpatialReference& reference) {
    if (!unit)
        return 1;
    if (reference.isEmpty())
        return fail<std::optional<double>>(Engine_frame::no_spatial_reference);
    const auto& own = reference.core()->get_unit();
    if (!own)
        return 1;
    if (own->get_unit_type() != unit->core()->get_unit_type()) {
        return fail<std::optional<double>>(
            "The input unit and the spatial reference unit are not of the same unit type.");
    }
    return unit->core()->get_conversion_factor(*own);
}

Proximity2DResult to_public(const Core_geometry::Proximity_2D_result& found,
                            const Geometry& geometry) {
    const Core_geometry::Point_2D xy = found.get_coordinate();
    return {Point(xy.x, xy.y, geometry.spatialReference()),
            static_cast<int>(found.get_vertex_index()), found.get_distance()};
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

double GeometryEngine::distance(const Geometry& first, const Geometry& second) {
    if (!are_usable({first, second}, "distance"))
        return -1;
    return Core_geometry::Operator_distance::local()->execute(*core_of(first), *core_of(second),
                                                              nullptr);
}

Geometry GeometryEngine::clip(const Geometry& geometry, const Envelope& envelope) {
    if (geometry.isEmpty() || envelope.isEmpty())
        return geometry;
    if (!checkSpatialReference({geometry, envelope}, "clip"))
        return {};
    return wrap(Core_geometry::Operator_clip::local()->execute(core_of(geometry), envelope.box(),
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
    const Geometry& first = geometries.first();
    return wrap(Core_geometry::Operator_union::local()
                    ->execute(cursor_over(geometries), reference_of(first), nullptr)
                    ->next(),
                first);
}

Geometry GeometryEngine::simplify(const Geometry& geometry) {
    if (!are_usable({geometry}, "simplify"))
        return {};
    return wrap(Core_geometry::Operator_simplify::local()->execute(
                    core_of(geometry), reference_of(geometry), false, nullptr),
                geometry);
}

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
    return drain<Polygon>(
        *Core_geometry::Operator_buffer::local()->execute(
            cursor_over(geometries), reference_of(first), converted, unionResults, nullptr),
        first);
}

Polygon GeometryEngine::buffer(const Geometry& geometry, double distance, const Unit* unit) {
    return buffer(QList<Geometry>{geometry}, {distance}, unit, false).value(0);
}

QList<Geometry> GeometryEngine::offset(const QList<Geometry>& geometries, const Unit* unit,
                                       double distance, GeometryEngineJoinType joins,
                                       double bevelRatio, double flattenError) {
    using Offset = Core_geometry::Operator_offset;
    if (!checkSpatialReference(geometries, "offset"))
        return {};
    if (distance == 0)
        return geometries;
    const Geometry& first = geometries.first();
    const auto factor = to_coordinates(unit, first.spatialReference());
    if (!factor)
        return {};
    const bool isKnown =
        joins >= GeometryEngineJoinType::Rounded && joins <= GeometryEngineJoinType::Square;
    const auto join = isKnown ? static_cast<Offset::Join_type>(joins) : Offset::Join_type::round;
    try {
        return drain<Geometry>(*Offset::local()->execute(cursor_over(geometries),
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

Geometry GeometryEngine::densifyGeometry(const Geometry& geometry, double maxSegmentLength) {
    if (geometry.isEmpty())
        return fail<Geometry>(Engine_frame::empty_geometry);
    if (maxSegmentLength <= 0)
        return fail<Geometry>(Engine_frame::bad_segment_length);
    try {
        return wrap(Core_geometry::Operator_densify_by_length::local()->execute(
                        core_of(geometry), maxSegmentLength, nullptr),
                    geometry);
    } catch (const std::exception& exception) {
        return fail<Geometry>(Engine_frame::describe(exception));
    }
}

Proximity2DResult GeometryEngine::nearestCoordinate(const Geometry& geometry,
                                                    const Point& inputPoint,
                                                    bool testPolygonInterior) {
    if (!are_usable({geometry, inputPoint}, "nearestCoordinate"))
        return {};
    return to_public(Core_geometry::Operator_proximity_2D::local()->get_nearest_coordinate(
                         *core_of(geometry), xy_of(inputPoint), testPolygonInterior, false),
                     geometry);
}

Proximity2DResult GeometryEngine::nearestVertex(const Geometry& geometry, const Point& inputPoint) {
    if (!are_usable({geometry, inputPoint}, "nearestVertex"))
        return {};
    return to_public(Core_geometry::Operator_proximity_2D::local()->get_nearest_vertex(
                         *core_of(geometry), xy_of(inputPoint)),
                     geometry);
}

QList<Proximity2DResult> GeometryEngine::nearestVertices(const Geometry& geometry,
                                                         const Point& inputPoint,
                                                         double searchRadius,
                                                         int maxVertexCountToReturn) {
    if (!are_usable({geometry, inputPoint}, "nearestVertices"))
        return {};
    QList<Proximity2DResult> results;
    for (const auto& found : Core_geometry::Operator_proximity_2D::local()->get_nearest_vertices(
             *core_of(geometry), xy_of(inputPoint), searchRadius,
             static_cast<std::uint32_t>(maxVertexCountToReturn)))
        results.append(to_public(found, geometry));
    return results;
}

} // namespace VorlRuntimeQt
