#pragma once

#include "runtime_qml/geometry/qml_geodesic_parameters.h"

// The QML type GeometryEngine, reached as KartixRuntime.geometryEngine: the operations that belong
// to no single geometry.
class QmlGeometryEngine : public QmlObject {
    Q_OBJECT
    // The latest failure of any geometry operation in the app. A success leaves it there.
    Q_PROPERTY(QString error READ errorText)
    Q_PROPERTY(QQmlListProperty<QmlAngularUnit> angularUnits READ angularUnits CONSTANT)
    Q_PROPERTY(QQmlListProperty<QmlAreaUnit> areaUnits READ areaUnits CONSTANT)
    Q_PROPERTY(QQmlListProperty<QmlLinearUnit> linearUnits READ linearUnits CONSTANT)

public:
    explicit QmlGeometryEngine(QObject* parent = nullptr) : QmlObject(parent) {}

    // The latest failure of any geometry operation in the process.
    QString errorText() const;
    // Empties `error`.
    Q_INVOKABLE void clearError();

    // All units of angles.
    QQmlListProperty<QmlAngularUnit> angularUnits() const { return QmlAngularUnit::angularUnits(); }
    // All units of areas.
    QQmlListProperty<QmlAreaUnit> areaUnits() const { return QmlAreaUnit::areaUnits(); }
    // All units of lengths.
    QQmlListProperty<QmlLinearUnit> linearUnits() const { return QmlLinearUnit::linearUnits(); }

    // From longitude and latitude in WGS 84. Null for null.
    Q_INVOKABLE QmlPoint* project(double x, double y, QmlSpatialReference* spatialReference);
    // In the spatial reference of the parameters' centre. Null where the parameters describe no
    // ellipse.
    Q_INVOKABLE QmlGeometry* createGeodesicEllipse(QmlGeodesicEllipseParameters* parameters);
    // In the spatial reference of the parameters' centre. Null where the parameters describe no
    // sector.
    Q_INVOKABLE QmlGeometry* createGeodesicSector(QmlGeodesicSectorParameters* parameters);

    // Takes the services' names, such as "vorlMeters".
    Q_INVOKABLE QmlEnums::VorlUnit stringToVorlUnit(const QString& string) const;
    // The reverse of `stringToVorlUnit`.
    Q_INVOKABLE QString vorlUnitToString(QmlEnums::VorlUnit vorlUnit) const;

    // Takes the number that the projection engine has for the mode.
    Q_INVOKABLE QmlEnums::MgrsConversionMode intToMgrsConversionMode(int value) const;
    // The reverse of `intToMgrsConversionMode`; -1 for what is no mode.
    Q_INVOKABLE int mgrsConversionModeToInt(QmlEnums::MgrsConversionMode mode) const;

private:
    template <class Result, class Make>
    Result* made(const QmlObject* argument, Make make);
};
