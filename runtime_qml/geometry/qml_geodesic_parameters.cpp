#include "runtime_qml/geometry/qml_geodesic_parameters.h"

void QmlGeodesicShapeParameters::setCenter(QmlPoint* center) {
    m_declared.note("center", this, &QmlGeodesicShapeParameters::setCenter, center);
    if (!center)
        setPropertyNullWarning("center");
    shape().setCenter(center ? center->rtPoint() : VorlRuntimeQt::Point());
    emit centerChanged();
}

QmlLinearUnit* QmlGeodesicShapeParameters::unit() const {
    return getWrapper<VorlRuntimeQt::LinearUnit, QmlLinearUnit>(shape().unit());
}

void QmlGeodesicShapeParameters::setUnit(QmlLinearUnit* unit) {
    m_declared.note("unit", this, &QmlGeodesicShapeParameters::setUnit, unit);
    if (!unit)
        setPropertyNullWarning("unit");
    shape().setUnit(unit ? unit->rtUnit() : nullptr);
    emit unitChanged();
}

void QmlGeodesicShapeParameters::setSemiAxis1Length(double value) {
    if (value == semiAxis1Length())
        return;
    shape().setSemiAxis1Length(value);
    emit semiAxis1LengthChanged();
}

void QmlGeodesicShapeParameters::setSemiAxis2Length(double value) {
    if (value == semiAxis2Length())
        return;
    shape().setSemiAxis2Length(value);
    emit semiAxis2LengthChanged();
}

void QmlGeodesicShapeParameters::setAxisDirection(double value) {
    if (value == axisDirection())
        return;
    shape().setAxisDirection(value);
    emit axisDirectionChanged();
}

void QmlGeodesicShapeParameters::setMaxSegmentLength(double value) {
    if (value == maxSegmentLength())
        return;
    shape().setMaxSegmentLength(value);
    emit maxSegmentLengthChanged();
}

void QmlGeodesicShapeParameters::setGeometryType(QmlEnums::GeometryType type) {
    if (type == geometryType())
        return;
    shape().setGeometryType(VorlRuntimeQt::GeometryType(type));
    emit geometryTypeChanged();
}

void QmlGeodesicSectorParameters::setStartDirection(double value) {
    if (value == startDirection())
        return;
    m_parameters.setStartDirection(value);
    emit startDirectionChanged();
}

void QmlGeodesicSectorParameters::setSectorAngle(double value) {
    if (value == sectorAngle())
        return;
    m_parameters.setSectorAngle(value);
    emit sectorAngleChanged();
}
