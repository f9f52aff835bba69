/*
 * Makes the geometry classes known to QML under the module `uri` that the caller names. Each call
 * ties one C++ class to the name that QML documents write, so a changed string breaks the
 * documents that use it. Classes registered as uncreatable can be named there, but a document
 * cannot instantiate them.
 */
#include "runtime_qml/geometry/geometry_types.h"

#include "runtime_qml/geometry/qml_envelope.h"
#include "runtime_qml/geometry/qml_geodesic_parameters.h"
#include "runtime_qml/geometry/qml_geometry_engine.h"
#include "runtime_qml/geometry/qml_line.h"
#include "runtime_qml/geometry/qml_measurement_results.h"
#include "runtime_qml/geometry/qml_multi_path.h"
#include "runtime_qml/geometry/qml_multi_point.h"
#include "utility_qt/plugin_utility.h"

void registerGeometryTypes(const char* uri) {
    using namespace PluginUtility;
    registerUncreatableType<QmlGeometryEngine>(uri, "GeometryEngine");
    registerUncreatableType<QmlCoordinateConversion>(uri, "CoordinateConversion");
    registerUncreatableType<QmlUnit>(uri, "Unit");
    registerType<QmlAngularUnit>(uri, "AngularUnit");
    registerType<QmlAreaUnit>(uri, "AreaUnit");
    registerType<QmlLinearUnit>(uri, "LinearUnit");
    registerType<QmlSpatialReference>(uri, "SpatialReference");
    // Geometry is a base class, from which Envelope derives. It is registered so that properties
    // and parameters can have this type, while documents create concrete shapes such as Envelope
    // or Point.
    registerUncreatableType<QmlGeometry>(uri, "Geometry");
    registerUncreatableType<QmlMultiPath>(uri, "MultiPath");
    registerUncreatableType<QmlSegment>(uri, "Segment");
    registerType<QmlEnvelope>(uri, "Envelope");
    registerType<QmlPoint>(uri, "Point");
    registerType<QmlMultiPoint>(uri, "MultiPoint");
    registerType<QmlPolyline>(uri, "Polyline");
    registerType<QmlPolygon>(uri, "Polygon");
    registerType<QmlLine>(uri, "Line");
    registerType<QmlProximity2DResult>(uri, "Proximity2DResult");
    registerType<QmlGeodesicSectorParameters>(uri, "GeodesicSectorParameters");
    registerType<QmlGeodesicEllipseParameters>(uri, "GeodesicEllipseParameters");
    registerType<QmlGeodesicDistanceResult>(uri, "GeodesicDistanceResult");
}
