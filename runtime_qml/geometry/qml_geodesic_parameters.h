#pragma once

#include "runtime_qml/geometry/qml_point.h"
#include "runtime_qt/geometry/geodesic_parameters.h"

// What the parameters of geodesic ellipses and of their sectors share. Lengths are in `unit`,
// directions in degrees counter-clockwise from east; what has not been set is NaN.
class QmlGeodesicShapeParameters : public QmlObject {
    Q_OBJECT
    Q_PROPERTY(QmlPoint* center READ center WRITE setCenter NOTIFY centerChanged)
    // Half of one axis: the radius of a circle.
    QML_PROPERTY(double, semiAxis1Length, setSemiAxis1Length, shape())
    // Half of the other axis; 0 makes a circle. It has to be written.
    QML_PROPERTY(double, semiAxis2Length, setSemiAxis2Length, shape())
    // The direction of the longer axis, which lies to the east until this is written.
    QML_PROPERTY(double, axisDirection, setAxisDirection, shape())
    // How far the points of the outline may be apart. Without a positive length the outline of an
    // ellipse has 360 points.
    QML_PROPERTY(double, maxSegmentLength, setMaxSegmentLength, shape())
    Q_PROPERTY(QmlEnums::GeometryType geometryType READ geometryType WRITE setGeometryType NOTIFY
                   geometryTypeChanged)
    Q_PROPERTY(QmlLinearUnit* unit READ unit WRITE setUnit NOTIFY unitChanged)

public:
    // Both reading and writing copy the point.
    QmlPoint* center() const {
        return writablePart(this, "center", newScriptObject<QmlPoint>(shape().center()));
    }
    void setCenter(QmlPoint* center);
    // The unit of the lengths, at first the metre.
    QmlLinearUnit* unit() const;
    void setUnit(QmlLinearUnit* unit);

    // What to make: a polygon, as at first, a polyline or a multipoint.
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
    // The direction of the side at which the sector starts.
    QML_PROPERTY(double, startDirection, setStartDirection, m_parameters)
    // How far the sector opens, in degrees.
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
