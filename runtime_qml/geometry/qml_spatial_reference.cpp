#include "runtime_qml/geometry/qml_spatial_reference.h"

#include "runtime_qml/geometry/qml_envelope.h"
#include "runtime_qml/geometry/qml_point.h"

using VorlRuntimeQt::SpatialReference;

QmlSpatialReference::QmlSpatialReference(const SpatialReference& reference, QObject* parent)
    : QmlObject(parent), m_reference(reference) {
    connect(this, &QmlSpatialReference::spatialReferenceChanged, this, &QmlObject::objectChanged);
}

const SpatialReference& QmlSpatialReference::wgs84() {
    static const SpatialReference reference(4326);
    return reference;
}

void QmlSpatialReference::assign(const SpatialReference& reference) {
    m_reference = reference;
    emit spatialReferenceChanged();
}

void QmlSpatialReference::setJson(const QVariantMap& json) {
    assign(SpatialReference::fromVariantMap(json));
}

void QmlSpatialReference::setWkid(int wkid) {
    if (wkid == m_reference.wkid())
        return;
    assign(SpatialReference(wkid));
    if (wkid > 0 && m_reference.isEmpty())
        raiseError(QmlEnums::CategoryProperty,
                   "Not a known coordinate system: " + QString::number(wkid));
}

void QmlSpatialReference::setWkt(const QString& wkt) {
    if (wkt == this->wkt())
        return;
    assign(SpatialReference(wkt));
    if (!wkt.isEmpty() && m_reference.isEmpty())
        raiseError(QmlEnums::CategoryProperty, "Not a known coordinate system: " + wkt.left(80));
}

void QmlSpatialReference::setUnit(QmlUnit* unit) {
    m_declared.note("unit", this, &QmlSpatialReference::setUnit, unit);
    succeeds([&] { assign(unit ? SpatialReference(unit->rtUnit()) : SpatialReference()); },
             QmlEnums::CategoryProperty);
}

QmlEnvelope* QmlSpatialReference::pannableExtent() const {
    return newScriptObject<QmlEnvelope>(m_reference.pannableExtent());
}

QString QmlSpatialReference::toMilitaryGrid(QmlEnums::MgrsConversionMode mgrsConversionMode,
                                            int numOfDigits, bool rounding, bool addSpaces,
                                            QmlPoint* point) {
    if (!areComplete({this, point}) || !acceptEnum(mgrsConversionMode))
        return {};
    if (!point)
        return {};
    const auto mode = enumCast<VorlRuntimeQt::MgrsConversionMode>(mgrsConversionMode);
    return guarded(QString(), [&] {
        return m_reference
            .toMilitaryGrid(mode, numOfDigits, rounding, addSpaces, {point->rtPoint()})
            .value(0);
    });
}

QmlPoint* QmlSpatialReference::fromMilitaryGrid(const QString& mgrs,
                                                QmlEnums::MgrsConversionMode mgrsConversionMode) {
    if (!acceptEnum(mgrsConversionMode))
        return nullptr;
    const auto mode = enumCast<VorlRuntimeQt::MgrsConversionMode>(mgrsConversionMode);
    const auto points = guarded(QList<VorlRuntimeQt::Point>(),
                                [&] { return m_reference.fromMilitaryGrid({mgrs}, mode); });
    return points.isEmpty() ? nullptr : newScriptObject<QmlPoint>(points.first());
}
