#pragma once

// An example:
//
//     const SpatialReference wgs84(4326);
//     const Point bern(7.4386, 46.9511, wgs84);
//     const Geometry there = GeometryEngine::project(bern, SpatialReference(2056));
//     if (there.isEmpty())
//         qWarning() << GeometryEngine::error(true);

#include "runtime_qt/geometry/geodesic_parameters.h"
#include "runtime_qt/geometry/measurement_results.h"
#include "runtime_qt/geometry/multi_path.h"

namespace Vorl_runtimecore::Common {
class JSON_iterator;
}

namespace VorlRuntimeQt {

// The shape of an offset's corners.
enum class GeometryEngineJoinType { Rounded = 0, Bevelled = 1, Mitered = 2, Square = 3 };

// The operations on geometries; callable from any thread.
//
// Input that cannot be used (an empty geometry, a missing or different spatial reference, a unit
// of the wrong type) gives an empty result, false or -1, and leaves a text for `error`. What the
// core throws passes on, unless said otherwise. Results have the first input's spatial reference.
class GeometryEngine {
public:
    GeometryEngine() = delete;

    // The latest failure in any thread. Success leaves it alone.
    static QString error(bool clear = false);
    static void clearError();

    // Whether the first geometry has a spatial reference and no other is in a different system.
    static bool checkSpatialReference(const QList<Geometry>& geometries, const QString& operation);
    // Whether coordinates of one are coordinates of the other: a table's may differ from an app's
    // in names, in the precision of storing, or by a vertical system that the other doesn't name.
    static bool isSameSystem(const SpatialReference& first, const SpatialReference& second);

    // --- Projection

    static Geometry project(const Geometry& geometry, const SpatialReference& target);
    static Geometry projectGeometry(const Geometry& geometry, const QString& wellKnownText);
    static Point project(double longitude, double latitude, const SpatialReference& target);

    // The envelope of the projected geometry. Never throws: coordinates that the core refuses, as a
    // server or a script may give them, make it empty.
    static Envelope projectedEnvelope(const Geometry& geometry, const SpatialReference& target);
    // Folds what lies beyond the edges of a repeating world back into it. Never throws.
    static Geometry normalizeCentralMeridianOfGeometry(const Geometry& geometry);

    // --- JSON, as services write it. Nothing here throws.

    static Geometry fromJsonToGeometry(const QString& json);

    // The object at the iterator's current token, which is left on the object's end. For readers
    // that stream a reply; this one does throw the core's errors.
    static Geometry readGeometry(Vorl_runtimecore::Common::JSON_iterator& json);

    // A missing coordinate reads as 0.
    static Point fromJsonToPoint(const QString& json);
    static Envelope fromJsonToEnvelope(const QString& json);

    // A null string for a null geometry.
    static QString geometryToJson(const Geometry& geometry);

    // "vorlGeometryPoint" and its like.
    static QString toStringfromGeometryType(GeometryType type);
    static GeometryType toGeometryTypefromString(const QString& name);

    // --- In the plane. Without a unit, lengths are in that of the spatial reference.

    static bool contains(const Geometry& first, const Geometry& second);
    static bool crosses(const Geometry& first, const Geometry& second);
    static bool disjoint(const Geometry& first, const Geometry& second);
    static bool equals(const Geometry& first, const Geometry& second);
    static bool touches(const Geometry& first, const Geometry& second);
    static bool within(const Geometry& first, const Geometry& second);
    static double distance(const Geometry& first, const Geometry& second);

    // An empty envelope clips nothing away.
    static Geometry clip(const Geometry& geometry, const Envelope& envelope);
    static Geometry difference(const Geometry& geometry, const Geometry& subtractor);
    static Geometry intersect(const Geometry& geometry, const Geometry& intersector);
    static Geometry join(const QList<Geometry>& geometries);
    static Geometry simplify(const Geometry& geometry);

    // A distance for each geometry; the last one holds for those beyond the list.
    static QList<Polygon> buffer(const QList<Geometry>& geometries, const QList<double>& distances,
                                 const Unit* unit, bool unionResults);
    static Polygon buffer(const Geometry& geometry, double distance, const Unit* unit = nullptr);

    // When the core fails, as it does for points, the input comes back with an error text.
    static QList<Geometry> offset(const QList<Geometry>& geometries, const Unit* unit,
                                  double distance,
                                  GeometryEngineJoinType joins = GeometryEngineJoinType::Square,
                                  double bevelRatio = 0, double flattenError = 0);
    static Geometry offset(const Geometry& geometry, const Unit* unit, double distance,
                           GeometryEngineJoinType joins = GeometryEngineJoinType::Square,
                           double bevelRatio = 0, double flattenError = 0);

    // Never throws.
    static Geometry densifyGeometry(const Geometry& geometry, double maxSegmentLength);

    static Proximity2DResult nearestCoordinate(const Geometry& geometry, const Point& inputPoint,
                                               bool testPolygonInterior);
    static Proximity2DResult nearestVertex(const Geometry& geometry, const Point& inputPoint);
    static QList<Proximity2DResult> nearestVertices(const Geometry& geometry,
                                                    const Point& inputPoint, double searchRadius,
                                                    int maxVertexCountToReturn);

    // --- On the ellipsoid. Azimuths are degrees clockwise from north.

    // Metres without a unit.
    static double geodesicLength(const Geometry& geometry, const LinearUnit* unit = nullptr);
    static QList<Point> geodesicMovePoints(const QList<Point>& points, double distance,
                                           double azimuth, const Unit* unit = nullptr);
    static GeodesicDistanceResult
    geodesicDistanceBetweenPoints(const Point& first, const Point& second, Unit* unit = nullptr);

    // Without a unit: the square of the spatial reference's if that is linear, else square metres.
    static double geodesicArea(const Geometry& geometry, const AreaUnit* unit = nullptr);

    // These three never throw. Without a unit, the spatial reference's must be linear. A second
    // axis of 0 makes a circle.
    static Geometry geodesicDensifyGeometry(const Geometry& geometry, double maxSegmentLength,
                                            const Unit* unit = nullptr);
    static Geometry createGeodesicEllipse(const GeodesicEllipseParameters& parameters);
    static Geometry createGeodesicSector(const GeodesicSectorParameters& parameters);
};

} // namespace VorlRuntimeQt
