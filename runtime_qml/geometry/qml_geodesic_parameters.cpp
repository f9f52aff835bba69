/*
 * Writes the centre, unit and geometry type of a geodesic shape into the runtime object behind
 * shape(), and signals a change only if the value differs afterwards. Null for centre or unit
 * raises a warning but is still carried out.
 */
#include "runtime_qml/geometry/qml_geodesic_parameters.h"

void QmlGeodesicShapeParameters::setCenter(QmlPoint* center) {
    m_declared.note("center", this, &QmlGeodesicShapeParameters::setCenter, center);
    if (!center)
        setPropertyNullWarning("center");
    const auto former = shape().center();
    // Null is stored as an empty point.
    shape().setCenter(center ? center->rtPoint() : VorlRuntimeQt::Point());
    tellIfOther(former, shape().center(), &QmlGeodesicShapeParameters::centerChanged);
}

QmlLinearUnit* QmlGeodesicShapeParameters::unit() const {
    return writablePart(this, "unit",
                        getWrapper<VorlRuntimeQt::LinearUnit, QmlLinearUnit>(shape().unit()));
}

void QmlGeodesicShapeParameters::setUnit(QmlLinearUnit* unit) {
    m_declared.note("unit", this, &QmlGeodesicShapeParameters::setUnit, unit);
    if (!unit)
        setPropertyNullWarning("unit");
    // Units are compared by number, with 0 for none, so another object for the same unit is no
    // change.
    const auto wkidOf = [](const auto* known) { return known ? known->wkid() : 0; };
    const int former = wkidOf(shape().unit());
    shape().setUnit(unit ? unit->rtUnit() : nullptr);
    if (wkidOf(shape().unit()) != former)
        emit unitChanged();
}

void QmlGeodesicShapeParameters::setGeometryType(QmlEnums::GeometryType type) {
    if (type == geometryType())
        return;
    shape().setGeometryType(enumCast<VorlRuntimeQt::GeometryType>(type));
    emit geometryTypeChanged();
}
