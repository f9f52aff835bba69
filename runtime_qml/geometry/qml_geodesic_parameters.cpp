#include "runtime_qml/geometry/qml_geodesic_parameters.h"

using VorlRuntimeQt::Geodesic_shape_parameters;
using VorlRuntimeQt::GeodesicSectorParameters;

void QmlGeodesicShapeParameters::setCenter(QmlPoint* center) {
    acceptObject("center", &QmlGeodesicShapeParameters::setCenter, center);
    shape().setCenter(center ? center->rtPoint() : VorlRuntimeQt::Point());
    emit centerChanged();
}

QmlLinearUnit* QmlGeodesicShapeParameters::unit() const {
    return getWrapper<VorlRuntimeQt::LinearUnit, QmlLinearUnit>(shape().unit());
}

void QmlGeodesicShapeParameters::setUnit(QmlLinearUnit* unit) {
    acceptObject("unit", &QmlGeodesicShapeParameters::setUnit, unit);
    shape().setUnit(unit ? unit->rtUnit() : nullptr);
    emit unitChanged();
}

void QmlGeodesicShapeParameters::setSemiAxis1Length(double value) {
    change(shape(), &Geodesic_shape_parameters::semiAxis1Length,
           &Geodesic_shape_parameters::setSemiAxis1Length, value,
           &QmlGeodesicShapeParameters::semiAxis1LengthChanged);
}

void QmlGeodesicShapeParameters::setSemiAxis2Length(double value) {
    change(shape(), &Geodesic_shape_parameters::semiAxis2Length,
           &Geodesic_shape_parameters::setSemiAxis2Length, value,
           &QmlGeodesicShapeParameters::semiAxis2LengthChanged);
}

void QmlGeodesicShapeParameters::setAxisDirection(double value) {
    change(shape(), &Geodesic_shape_parameters::axisDirection,
           &Geodesic_shape_parameters::setAxisDirection, value,
           &QmlGeodesicShapeParameters::axisDirectionChanged);
}

void QmlGeodesicShapeParameters::setMaxSegmentLength(double value) {
    change(shape(), &Geodesic_shape_parameters::maxSegmentLength,
           &Geodesic_shape_parameters::setMaxSegmentLength, value,
           &QmlGeodesicShapeParameters::maxSegmentLengthChanged);
}

void QmlGeodesicShapeParameters::setGeometryType(QmlEnums::GeometryType type) {
    change(shape(), &Geodesic_shape_parameters::geometryType,
           &Geodesic_shape_parameters::setGeometryType, type,
           &QmlGeodesicShapeParameters::geometryTypeChanged);
}

void QmlGeodesicSectorParameters::setStartDirection(double value) {
    change(m_parameters, &GeodesicSectorParameters::startDirection,
           &GeodesicSectorParameters::setStartDirection, value,
           &QmlGeodesicSectorParameters::startDirectionChanged);
}

void QmlGeodesicSectorParameters::setSectorAngle(double value) {
    change(m_parameters, &GeodesicSectorParameters::sectorAngle,
           &GeodesicSectorParameters::setSectorAngle, value,
           &QmlGeodesicSectorParameters::sectorAngleChanged);
}
