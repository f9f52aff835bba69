/*
 * Measures lengths and areas on the curved surface of the earth and builds geometries there:
 * densified paths, moved points, ellipses and sectors. The public methods check their input first
 * and leave early with an empty result or -1. They then turn lengths into metres and angles into
 * radians where the core needs it, call a core operator or Geodetic_utils, and convert the answer
 * back. Ellipses and sectors go through one shared template for their checks and conversions. No
 * state is kept between calls.
 */
#include "runtime_qt/geometry/engine_frame.h"

#include "core/geometry/geodesic/geodetic_utils.h"
#include "core/geometry/geodesic/operator_geodetic_area.h"
#include "core/geometry/geodesic/operator_geodetic_densify.h"
#include "core/geometry/geodesic/operator_geodetic_length.h"

#include <QtMath>

namespace VorlRuntimeQt {

namespace {

constexpr auto geodesic_curve = Core_geometry::Geodetic_curve::geodesic;
constexpr std::uint32_t unlimited_point_count = 2147483647;

// False for a null unit as well. Methods that read null as "no unit given" must therefore test for
// null before they ask this, while create_geodesic_shape asks directly and so insists on a unit.
bool is_linear_unit(const Unit* unit) {
    return unit && unit->unitType() == UnitType::Linear;
}

// Of the geometry's spatial reference; 0 if its unit is no length.
double meters_per_map_unit(const Geometry& geometry) {
    const auto& reference = Engine_frame::reference_of(geometry);
    const auto& unit = reference->get_unit();
    // An angular unit such as the degree has no fixed length in metres, hence the 0. Callers must
    // handle it before they divide or scale by the result.
    return unit->get_unit_type() == Core_geometry::Unit::linear ? unit->get_unit_to_base_factor()
                                                                : 0;
}

// What `construct` makes in the spatial reference of `input`, or nothing and an error text.
template <class Construct>
Geometry construct_or_fail(const Geometry& input, Construct construct) {
    // The work comes in as a callable so that it runs inside this try. A finished geometry passed
    // as an argument would have thrown before the try was entered.
    try {
        return Engine_frame::wrap(construct(), input);
    } catch (const std::exception& exception) {
        return Engine_frame::fail<Geometry>(Engine_frame::describe(exception));
    }
}

// Shape parameters as the core takes them.
struct Core_shape {
    Core_geometry::Geometry_type type;
    SpatialReference::Core reference;
    Core_geometry::Point_2D center;
    // From here on lengths are in metres and the direction is in radians, whatever unit the caller
    // chose.
    double semi_axis_1;
    double semi_axis_2;
    double axis_direction;
    double max_segment_length;
};

// `construct` receives values that are already checked and converted, so a further kind of shape
// has to convert only what Core_shape does not hold.
template <class Parameters, class Construct>
Geometry create_geodesic_shape(const Parameters& parameters, const char* operation,
                               Construct construct) {
    using namespace Engine_frame;
    if (parameters.isEmpty())
        return fail<Geometry>("Input parameters cannot be empty.");
    // Must come before the conversion below, which dereferences the unit.
    if (!is_linear_unit(parameters.unit()))
        return fail<Geometry>("Unit for axis length should be in Linear units.");
    const GeometryType type = parameters.geometryType();
    if (type != GeometryType::MultiPoint && type != GeometryType::Polyline &&
        type != GeometryType::Polygon)
        return fail<Geometry>("Output geometry type must be polygon, polyline or multipoint");
    const Point center = parameters.center();
    if (center.isEmpty() || !GeometryEngine::checkSpatialReference({center}, operation))
        return {};

    const double meters = parameters.unit()->unitToBaseFactor();
    const double first = parameters.semiAxis1Length(), second = parameters.semiAxis2Length();
    // A second axis of 0 means a circle. With kilometres (factor 1000) and axes 5 and 0, both
    // semi-axes become 5000; with 5 and 3 they become 5000 and 3000.
    const Core_shape shape{
        Core_geometry::Geometry_type(Geometry_impl::convert_to_core_geometry_type(type)),
        reference_of(center),
        xy_of(center),
        first * meters,
        (second == 0 ? first : second) * meters,
        qDegreesToRadians(parameters.axisDirection()),
        parameters.maxSegmentLength() * meters};
    return construct_or_fail(center, [&] { return construct(shape); });
}

} // namespace

// Gives -1 on failure, a value no length can have. Without a unit the result stays in metres, also
// where the map is drawn in feet or degrees.
double GeometryEngine::geodesicLength(const Geometry& geometry, const LinearUnit* unit) {
    using namespace Engine_frame;
    if (geometry.isEmpty())
        return fail(empty_geometries, -1.0);
    if (!checkSpatialReference({geometry}, "geodesicLength"))
        return -1;

    const double meters = Core_geometry::Operator_geodetic_length::local()->execute(
        *core_of(geometry), reference_of(geometry), geodesic_curve, nullptr);
    return unit ? unit->convertFromMeters(meters) : meters;
}

double GeometryEngine::geodesicArea(const Geometry& geometry, const AreaUnit* unit) {
    using namespace Engine_frame;
    if (geometry.isEmpty())
        return fail(empty_geometry, -1.0);
    if (!checkSpatialReference({geometry}, "geodesicArea"))
        return -1;

    const double area = Core_geometry::Operator_geodetic_area::local()->execute(
        *core_of(geometry), reference_of(geometry), geodesic_curve, nullptr);
    if (unit)
        return unit->convertFromSquareMeters(area);
    // Without a unit the area is given in square map units, so the factor counts twice: on a map
    // in feet (0.3048 m), 0.09290304 square metres become 1. On a map in degrees the factor is 0
    // and the area stays in square metres.
    const double meters = meters_per_map_unit(geometry);
    return meters > 0 ? area / (meters * meters) : area;
}

Geometry GeometryEngine::geodesicDensifyGeometry(const Geometry& geometry, double maxSegmentLength,
                                                 const Unit* unit) {
    using namespace Engine_frame;
    if (geometry.isEmpty())
        return fail<Geometry>(empty_geometry);
    if (!checkSpatialReference({geometry}, "geodesicDensifyGeometry"))
        return {};
    if (maxSegmentLength <= 0)
        return fail<Geometry>(bad_segment_length);
    if (unit && !is_linear_unit(unit))
        return fail<Geometry>("unit for maxSegmentLength has to be a LinearUnit.");
    // Without a unit the length counts in map units, which works only if those are lengths. On a
    // map in degrees the factor is 0, and the call ends with an error instead of passing on a
    // segment length of 0.
    const double meters = unit ? unit->unitToBaseFactor() : meters_per_map_unit(geometry);
    if (meters == 0)
        return fail<Geometry>("Unable to determine the unit for maxSegmentLength.");

    return construct_or_fail(geometry, [&] {
        return Core_geometry::Operator_geodetic_densify_by_length::local()->execute(
            core_of(geometry), maxSegmentLength * meters, reference_of(geometry), geodesic_curve,
            nullptr);
    });
}

QList<Point> GeometryEngine::geodesicMovePoints(const QList<Point>& points, double distance,
                                                double azimuth, const Unit* unit) {
    using namespace Engine_frame;
    if (!checkSpatialReference({points.begin(), points.end()}, "geodesicMovePoints"))
        return {};
    if (unit && !is_linear_unit(unit))
        return fail<QList<Point>>("Distance must be specified in Linear Units.");

    std::vector<Core_geometry::Point_2D> places;
    for (const Point& point : points)
        places.push_back(xy_of(point));
    // The core overwrites `places` with the new positions, so the caller's points stay as they
    // are. A distance without a unit is taken as metres. All points share the reference of the
    // first, which is why they are checked together above.
    Core_geometry::Geodetic_utils::move_points_by_distance(
        reference_of(points.first()), places.data(), std::ssize(places),
        unit ? distance * unit->unitToBaseFactor() : distance, qDegreesToRadians(azimuth),
        geodesic_curve);

    QList<Point> moved;
    // Built from x and y alone, so other values of the old points, such as z, do not come along.
    // The order of the input is kept.
    for (const Core_geometry::Point_2D place : places)
        moved.append(Point(place.x, place.y, points.first().spatialReference()));
    return moved;
}

GeodesicDistanceResult
GeometryEngine::geodesicDistanceBetweenPoints(const Point& first, const Point& second, Unit* unit) {
    using namespace Engine_frame;
    if (first.isEmpty() || second.isEmpty())
        return fail<GeodesicDistanceResult>("Input points cannot be empty.");
    if (!checkSpatialReference({first, second}, "geodesicDistanceBetweenPoints"))
        return {};
    if (unit && !is_linear_unit(unit))
        return fail<GeodesicDistanceResult>("Unit for return distance should be in Linear units.");

    // The core fills both azimuths through references; NaN stands for a direction that it leaves
    // unset.
    double forward = qQNaN(), back = qQNaN();
    const double meters = Core_geometry::Geodetic_utils::calculate_distance_and_azimuth(
        reference_of(first), xy_of(first), xy_of(second), geodesic_curve, forward, back);
    // The factor is metres per unit, so this divides: 1500 metres in kilometres give 1500 / 1000 =
    // 1.5. Without a unit the distance stays in metres and the result carries a null unit.
    return {unit ? meters / unit->unitToBaseFactor() : meters, unit, qRadiansToDegrees(forward),
            qRadiansToDegrees(back)};
}

Geometry GeometryEngine::createGeodesicEllipse(const GeodesicEllipseParameters& parameters) {
    return create_geodesic_shape(parameters, "createGeodesicEllipse", [](const Core_shape& shape) {
        return Core_geometry::Geodetic_utils::construct_geodesic_ellipse2(
            shape.type, shape.reference, shape.center, shape.semi_axis_1, shape.semi_axis_2,
            shape.axis_direction, shape.max_segment_length, unlimited_point_count, nullptr);
    });
}

Geometry GeometryEngine::createGeodesicSector(const GeodesicSectorParameters& parameters) {
    // The start direction and the angle of the sector are not part of Core_shape, so the lambda
    // reads them from `parameters` and converts them itself. Holding a reference is enough, as the
    // lambda runs before this method returns.
    return create_geodesic_shape(parameters, "createGeodesicSector", [&](const Core_shape& shape) {
        return Core_geometry::Geodetic_utils::construct_geodesic_sector2(
            shape.type, shape.reference, shape.center, shape.semi_axis_1, shape.semi_axis_2,
            shape.axis_direction, qDegreesToRadians(parameters.startDirection()),
            qDegreesToRadians(parameters.sectorAngle()), shape.max_segment_length,
            unlimited_point_count, nullptr);
    });
}

} // namespace VorlRuntimeQt
