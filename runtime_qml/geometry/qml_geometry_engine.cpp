/*
 * Gives QML the engine operations that need no geometry object to be called on, and the
 * conversions of units and MGRS modes to and from text or numbers. What creates an object goes
 * through `made`, which checks the argument, runs the work under engineResult and gives null on
 * failure. The error text is no member of this class: it is the engine's own, shared with the
 * operations of QmlGeometry, and stays until another failure replaces it or clearError empties it.
 */
#include "runtime_qml/geometry/qml_geometry_engine.h"

#include "runtime_qml/geometry/engine_result.h"
#include "runtime_qt/core/exception.h"
#include "runtime_qt/geometry/geometry_engine.h"

using VorlRuntimeQt::GeometryEngine;

// Passing false leaves the text in place, so reading the property again gives the same text.
QString QmlGeometryEngine::errorText() const {
    return GeometryEngine::error(false);
}

void QmlGeometryEngine::clearError() {
    GeometryEngine::clearError();
}

// `make` needs the argument.
template <class Result, class Make>
Result* QmlGeometryEngine::made(const QmlObject* argument, Make make) {
    // A null argument passes this check and is dealt with in the work below.
    if (!areComplete({argument}))
        return nullptr;
    return engineResult<Result*>(*this, nullptr, [&]() -> Result* {
        // Thrown inside the work, so that a missing argument ends the way a failure of the engine
        // does. It also has to come before `make`, whose lambdas dereference the argument without
        // a test of their own.
        if (!argument)
            throw VorlRuntimeQt::Exception("An argument is null, or of another type.");
        return make();
    });
}

QmlPoint* QmlGeometryEngine::project(double x, double y, QmlSpatialReference* spatialReference) {
    return made<QmlPoint>(spatialReference, [&] {
        return newScriptObject<QmlPoint>(
            GeometryEngine::project(x, y, spatialReference->rtSpatialReference()));
    });
}

QmlGeometry* QmlGeometryEngine::createGeodesicEllipse(QmlGeodesicEllipseParameters* parameters) {
    return made<QmlGeometry>(parameters, [&] {
        // The factory turns a null geometry into a null pointer, so QML never gets a wrapper
        // without a value here.
        return QmlGeometryFactory::create(
            GeometryEngine::createGeodesicEllipse(parameters->rtParameters()));
    });
}

QmlGeometry* QmlGeometryEngine::createGeodesicSector(QmlGeodesicSectorParameters* parameters) {
    return made<QmlGeometry>(parameters, [&] {
        return QmlGeometryFactory::create(
            GeometryEngine::createGeodesicSector(parameters->rtParameters()));
    });
}

QmlEnums::VorlUnit QmlGeometryEngine::stringToVorlUnit(const QString& string) const {
    return enumCast<QmlEnums::VorlUnit>(VorlRuntimeQt::Unit::StringToVorlUnit(string));
}

QString QmlGeometryEngine::vorlUnitToString(QmlEnums::VorlUnit vorlUnit) const {
    return VorlRuntimeQt::Unit::VorlUnitToString(enumCast<VorlRuntimeQt::VorlUnit>(vorlUnit));
}

QmlEnums::MgrsConversionMode QmlGeometryEngine::intToMgrsConversionMode(int value) const {
    return enumCast<QmlEnums::MgrsConversionMode>(
        VorlRuntimeQt::SpatialReference::intToMgrsConversionMode(value));
}

int QmlGeometryEngine::mgrsConversionModeToInt(QmlEnums::MgrsConversionMode mode) const {
    return VorlRuntimeQt::SpatialReference::mgrsConversionModeToInt(
        enumCast<VorlRuntimeQt::MgrsConversionMode>(mode));
}
