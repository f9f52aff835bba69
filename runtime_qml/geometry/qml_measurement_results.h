#pragma once

#include "runtime_qml/geometry/qml_point.h"
#include "runtime_qt/geometry/measurement_results.h"

// The place on a geometry that is nearest to a point.
class QmlProximity2DResult : public QmlObject {
    Q_OBJECT
    Q_PROPERTY(QmlPoint* coordinate READ coordinate CONSTANT)
    Q_PROPERTY(int vertexIndex READ vertexIndex CONSTANT)
    Q_PROPERTY(double distance READ distance CONSTANT)

public:
    explicit QmlProximity2DResult(QObject* parent = nullptr) : QmlObject(parent) {}
    explicit QmlProximity2DResult(const VorlRuntimeQt::Proximity2DResult& result,
                                  QObject* parent = nullptr)
        : QmlObject(parent), m_result(result) {}

    // The place itself, with x and y only.
    QmlPoint* coordinate() const { return newScriptObject<QmlPoint>(m_result.coordinate()); }
    // Of `nearestVertex`, the index of that point. Of `nearestCoordinate`, that of the point at
    // which the nearest segment starts, also if the place is a corner at its end. -1 if nothing was
    // found.
    int vertexIndex() const { return m_result.vertexIndex(); }
    // In the plane, in the coordinates' unit.
    double distance() const { return m_result.distance(); }

private:
    VorlRuntimeQt::Proximity2DResult m_result;
};

// The way between two points on the ellipsoid. Azimuths are degrees clockwise from north, from -180
// to 180: west is -90.
class QmlGeodesicDistanceResult : public QmlObject {
    Q_OBJECT
    Q_PROPERTY(double distance READ distance CONSTANT)
    Q_PROPERTY(QmlUnit* unit READ unit CONSTANT)
    Q_PROPERTY(double azimuthFrom1To2 READ azimuthFrom1To2 CONSTANT)
    Q_PROPERTY(double azimuthFrom2To1 READ azimuthFrom2To1 CONSTANT)

public:
    explicit QmlGeodesicDistanceResult(QObject* parent = nullptr) : QmlObject(parent) {}
    explicit QmlGeodesicDistanceResult(const VorlRuntimeQt::GeodesicDistanceResult& result,
                                       QObject* parent = nullptr)
        : QmlObject(parent), m_result(result) {}

    // The length of the shortest way, in `unit`.
    double distance() const { return m_result.distance(); }
    // The unit of `distance`.
    QmlUnit* unit() const { return QmlUnitFactory::create(m_result.unit()); }
    // Where the way starts out to at the first point.
    double azimuthFrom1To2() const { return m_result.azimuthFrom1To2(); }
    // Where the way back starts out to at the second point.
    double azimuthFrom2To1() const { return m_result.azimuthFrom2To1(); }

private:
    VorlRuntimeQt::GeodesicDistanceResult m_result;
};
