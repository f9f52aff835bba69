/*
 * Reads coordinates in several notations and gives scripts the points. The methods share one path:
 * referenceOrEmpty replaces a null reference, the runtime's static function reads the text, and
 * newScriptObject wraps the point. Those that take a conversion mode check it first and return
 * null if it is refused, whereas an unreadable text still gives a point object.
 */
#include "runtime_qml/geometry/qml_coordinate_conversion.h"

#include "runtime_qt/geometry/coordinate_conversion.h"

using VorlRuntimeQt::CoordinateConversion;

namespace {

// Stands in for null, so that the methods can pass on a reference without a test of their own.
VorlRuntimeQt::SpatialReference referenceOrEmpty(const QmlSpatialReference* reference) {
    return reference ? reference->rtSpatialReference() : VorlRuntimeQt::SpatialReference();
}

} // namespace

QmlPoint*
QmlCoordinateConversion::decimalDegreesToPoint(const QString& coordinate,
                                               QmlSpatialReference* spatialReference) const {
    return newScriptObject<QmlPoint>(CoordinateConversion::DecimalDegreesToPoint(
        coordinate, referenceOrEmpty(spatialReference)));
}

QmlPoint*
QmlCoordinateConversion::degreesDecimalMinutesToPoint(const QString& coordinate,
                                                      QmlSpatialReference* spatialReference) const {
    return newScriptObject<QmlPoint>(CoordinateConversion::DegreesDecimalMinutesToPoint(
        coordinate, referenceOrEmpty(spatialReference)));
}

QmlPoint*
QmlCoordinateConversion::degreesMinutesSecondsToPoint(const QString& coordinate,
                                                      QmlSpatialReference* spatialReference) const {
    return newScriptObject<QmlPoint>(CoordinateConversion::DegreesMinutesSecondsToPoint(
        coordinate, referenceOrEmpty(spatialReference)));
}

QmlPoint* QmlCoordinateConversion::garsToPoint(const QString& coordinate,
                                               QmlSpatialReference* spatialReference,
                                               QmlEnums::GarsConversionMode conversionMode) {
    // Tested before the conversion, so that a refused mode does not reach enumCast.
    if (!acceptEnum(conversionMode))
        return nullptr;
    // The cell of "206LT26" is 5 minutes wide and high, so its centre lies 2.5 minutes north and
    // east of its lower left corner. A wrong mode moves the point by that much.
    return newScriptObject<QmlPoint>(CoordinateConversion::GarsToPoint(
        coordinate, referenceOrEmpty(spatialReference),
        enumCast<VorlRuntimeQt::GarsConversionMode>(conversionMode)));
}

// In "GJNJ579534" the letters name a cell of one degree, and the digits are minutes within it:
// 57.9 to the east and 53.4 to the north.
QmlPoint* QmlCoordinateConversion::georefToPoint(const QString& coordinate,
                                                 QmlSpatialReference* spatialReference) const {
    return newScriptObject<QmlPoint>(
        CoordinateConversion::GeorefToPoint(coordinate, referenceOrEmpty(spatialReference)));
}

QmlPoint* QmlCoordinateConversion::mgrsToPoint(const QString& coordinate,
                                               QmlSpatialReference* spatialReference,
                                               QmlEnums::MgrsConversionMode conversionMode) {
    if (!acceptEnum(conversionMode))
        return nullptr;
    return newScriptObject<QmlPoint>(CoordinateConversion::MgrsToPoint(
        coordinate, referenceOrEmpty(spatialReference),
        enumCast<VorlRuntimeQt::MgrsConversionMode>(conversionMode)));
}

// Without a mode there is nothing to refuse, so this one has no early return of null.
QmlPoint* QmlCoordinateConversion::usngToPoint(const QString& coordinate,
                                               QmlSpatialReference* spatialReference) const {
    return newScriptObject<QmlPoint>(
        CoordinateConversion::UsngToPoint(coordinate, referenceOrEmpty(spatialReference)));
}

QmlPoint* QmlCoordinateConversion::utmToPoint(const QString& coordinate,
                                              QmlSpatialReference* spatialReference,
                                              QmlEnums::UtmConversionMode conversionMode) {
    if (!acceptEnum(conversionMode))
        return nullptr;
    // The S of "18S" is either the southern hemisphere or band S, which lies between 32 and 40
    // degrees north. The mode therefore decides on which side of the equator the point falls.
    return newScriptObject<QmlPoint>(CoordinateConversion::UtmToPoint(
        coordinate, referenceOrEmpty(spatialReference),
        enumCast<VorlRuntimeQt::UtmConversionMode>(conversionMode)));
}
