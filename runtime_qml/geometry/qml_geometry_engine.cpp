#include "runtime_qml/geometry/qml_geometry_engine.h"

#include "runtime_qt/geometry/geometry_engine.h"

using VorlRuntimeQt::GeometryEngine;

QString QmlGeometryEngine::errorText() const {
    return GeometryEngine::error(false);
}

void QmlGeometryEngine::clearError() {
    GeometryEngine::clearError();
}

QmlPoint* QmlGeometryEngine::project(double x, double y, QmlSpatialReference* spatialReference) {
    if (!spatialReference)
        return nullptr;
    return guarded<QmlPoint*>(nullptr, [&] {
        return newScriptObject<QmlPoint>(
            GeometryEngine::project(x, y, spatialReference->rtSpatialReference()));
    });
}

QmlGeometry*
QmlGeometryEngine::createGeodesicEllipse(QmlGeodesicEllipseParameters* parameters) const {
    if (!parameters)
        return nullptr;
    return QmlGeometryFactory::create(
        GeometryEngine::createGeodesicEllipse(parameters->rtParameters()));
}

QmlGeometry*
QmlGeometryEngine::createGeodesicSector(QmlGeodesicSectorParameters* parameters) const {
    if (!parameters)
        return nullptr;
    return QmlGeometryFactory::create(
        GeometryEngine::createGeodesicSector(parameters->rtParameters()));
}

QmlEnums::VorlUnit QmlGeometryEngine::stringToVorlUnit(const QString& string) const {
    return QmlEnums::VorlUnit(VorlRuntimeQt::Unit::StringToVorlUnit(string));
}

QString QmlGeometryEngine::vorlUnitToString(QmlEnums::VorlUnit vorlUnit) const {
    return VorlRuntimeQt::Unit::VorlUnitToString(VorlRuntimeQt::VorlUnit(vorlUnit));
}

QmlEnums::MgrsConversionMode QmlGeometryEngine::intToMgrsConversionMode(int value) const {
    return QmlEnums::MgrsConversionMode(
        VorlRuntimeQt::SpatialReference::intToMgrsConversionMode(value));
}

int QmlGeometryEngine::mgrsConversionModeToInt(QmlEnums::MgrsConversionMode mode) const {
    return VorlRuntimeQt::SpatialReference::mgrsConversionModeToInt(
        VorlRuntimeQt::MgrsConversionMode(mode));
}
