#pragma once

#include "runtime_qml/geometry/qml_point.h"
#include "runtime_qt/geometry/geodesic_parameters.h"

// What the parameters of geodesic ellipses and of their sectors share. Lengths are in `unit`,
// directions in degrees counter-clockwise from east; what has not been set is NaN.
class QmlGeodesicShapeParameters : public QmlObject {
    Q_OBJECT
    Q_PROPERTY(QmlPoint* center READ center WRITE setCenter NOTIFY centerChanged)
    QML_PROPERTY(double, semiAxis1Length, setSemiAxis1Length, shape())
    QML_PROPERTY(double, semiAxis2Length, setSemiAxis2Length, shape())
    QML_PROPERTY(double, axisDirection, setAxisDirection, shape())
    QML_PROPERTY(double, maxSegmentLength, setMaxSegmentLength, shape())
    Q_PROPERTY(QmlEnums::GeometryType geometryType READ geometryType WRITE setGeometryType NOTIFY
                   geometryTypeChanged)
    Q_PROPERTY(QmlLinearUnit* unit READ unit WRITE setUnit NOTIFY unitChanged)

public:
    // The centre and the unit are copies, both ways.
    QmlPoint* center() const { return newScriptObject<QmlPoint>(shape().center()); }
    void setCenter(QmlPoint* center);
    QmlLinearUnit* unit() const;
    void setUnit(QmlLinearUnit* unit);

    QmlEnums::GeometryType geometryType() const {
        return QmlEnums::GeometryType(shape().geometryType());
    }
    void setGeometryType(QmlEnums::GeometryType type);

signals:
    void centerChanged();
    void geometryTypeChanged();
    void unitChanged();

protected:
    using Shape = VorlRuntimeQt::Geodesic_shape_parameters;
    using QmlObject::QmlObject;

private:
    virtual const Shape& shape() const = 0;
    virtual Shape& shape() = 0;
};

// Describes an ellipse on the ellipsoid, for the geometry engine to construct. Its direction counts
// in degrees counter-clockwise from east.
class QmlGeodesicEllipseParameters : public QmlGeodesicShapeParameters {
    Q_OBJECT

public:
    explicit QmlGeodesicEllipseParameters(QObject* parent = nullptr)
        : QmlGeodesicShapeParameters(parent) {}
    explicit QmlGeodesicEllipseParameters(
        const VorlRuntimeQt::GeodesicEllipseParameters& parameters, QObject* parent = nullptr)
        : QmlGeodesicShapeParameters(parent), m_parameters(parameters) {}

    const VorlRuntimeQt::GeodesicEllipseParameters& rtParameters() const { return m_parameters; }

private:
    const Shape& shape() const override { return m_parameters; }
    Shape& shape() override { return m_parameters; }

    VorlRuntimeQt::GeodesicEllipseParameters m_parameters;
};

// Describes a sector of an ellipse on the ellipsoid, for the geometry engine to construct.
// Directions count in degrees counter-clockwise from east, and the sector opens clockwise from its
// start.
class QmlGeodesicSectorParameters : public QmlGeodesicShapeParameters {
    Q_OBJECT
    QML_PROPERTY(double, startDirection, setStartDirection, m_parameters)
    QML_PROPERTY(double, sectorAngle, setSectorAngle, m_parameters)

public:
    explicit QmlGeodesicSectorParameters(QObject* parent = nullptr)
        : QmlGeodesicShapeParameters(parent) {}
    explicit QmlGeodesicSectorParameters(const VorlRuntimeQt::GeodesicSectorParameters& parameters,
                                         QObject* parent = nullptr)
        : QmlGeodesicShapeParameters(parent), m_parameters(parameters) {}

    const VorlRuntimeQt::GeodesicSectorParameters& rtParameters() const { return m_parameters; }

private:
    const Shape& shape() const override { return m_parameters; }
    Shape& shape() override { return m_parameters; }

    VorlRuntimeQt::GeodesicSectorParameters m_parameters;
};
