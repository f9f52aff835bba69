#pragma once

#include "runtime_qml/geometry/qml_geodesic_parameters.h"

// The QML type GeometryEngine, reached as KartixRuntime.geometryEngine: the operations that belong
// to no single geometry.
class QmlGeometryEngine : public QmlObject {
    Q_OBJECT
    Q_PROPERTY(QString error READ errorText)
    Q_PROPERTY(QQmlListProperty<QmlAngularUnit> angularUnits READ angularUnits CONSTANT)
    Q_PROPERTY(QQmlListProperty<QmlAreaUnit> areaUnits READ areaUnits CONSTANT)
    Q_PROPERTY(QQmlListProperty<QmlLinearUnit> linearUnits READ linearUnits CONSTANT)

public:
    explicit QmlGeometryEngine(QObject* parent = nullptr) : QmlObject(parent) {}

    // The latest failure of any geometry operation in the process.
    QString errorText() const;
    Q_INVOKABLE void clearError();

    QQmlListProperty<QmlAngularUnit> angularUnits() const { return QmlAngularUnit::angularUnits(); }
    QQmlListProperty<QmlAreaUnit> areaUnits() const { return QmlAreaUnit::areaUnits(); }
    QQmlListProperty<QmlLinearUnit> linearUnits() const { return QmlLinearUnit::linearUnits(); }

    // From longitude and latitude in WGS 84. Null for null.
    Q_INVOKABLE QmlPoint* project(double x, double y, QmlSpatialReference* spatialReference);
    Q_INVOKABLE QmlGeometry* createGeodesicEllipse(QmlGeodesicEllipseParameters* parameters) const;
    Q_INVOKABLE QmlGeometry* createGeodesicSector(QmlGeodesicSectorParameters* parameters) const;

    // "vorlMeters" and its like.
    Q_INVOKABLE QmlEnums::VorlUnit stringToVorlUnit(const QString& string) const;
    Q_INVOKABLE QString vorlUnitToString(QmlEnums::VorlUnit vorlUnit) const;

    // To and from the projection engine's numbers for the modes.
    Q_INVOKABLE QmlEnums::MgrsConversionMode intToMgrsConversionMode(int value) const;
    Q_INVOKABLE int mgrsConversionModeToInt(QmlEnums::MgrsConversionMode mode) const;
};
