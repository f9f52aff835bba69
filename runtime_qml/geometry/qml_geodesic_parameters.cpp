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

void QmlGeodesicShapeParameters::setGeometryType(QmlEnums::GeometryType type) {
    if (type == geometryType())
        return;
    shape().setGeometryType(VorlRuntimeQt::GeometryType(type));
    emit geometryTypeChanged();
}
