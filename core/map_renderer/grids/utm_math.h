#pragma once

#include "core/geometry/model/point_2d.h"

namespace Vorl_runtimecore::Map_renderer {

// The transverse Mercator series on WGS 84, after Hofmann-Wellenhof, Lichtenegger and Collins,
// "GPS: Theory and Practice". They are right to a millimetre within a zone, and unlike the
// projection engine's notations they go on smoothly beyond its edges and across the equator.
//
// Coordinates have no false origin: x is in metres east of the central meridian, y north of the
// equator.

// These four are in radians, and without UTM's scale factor.
double ArcLengthOfMeridian(double latitude);
double FootpointLatitude(double y);
void MapLatLonToXY(double latitude, double longitude, double central_meridian, double& x,
                   double& y);
void MapXYToLatLon(double x, double y, double central_meridian, double& latitude,
                   double& longitude);

// These are in degrees, the longitude as x. Beyond the antimeridian it goes on counting, so that a
// line can be cut there.
constexpr double central_meridian_of(int zone) {
    return 6 * zone - 183;
}
Geometry::Point_2D UTMToLatLon(int zone, Geometry::Point_2D utm);
Geometry::Point_2D LatLonToUTM(int zone, Geometry::Point_2D geographic);

} // namespace Vorl_runtimecore::Map_renderer
