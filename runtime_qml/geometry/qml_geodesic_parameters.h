#pragma once

#include "runtime_qml/geometry/qml_point.h"
#include "runtime_qt/geometry/geodesic_parameters.h"

// What the parameters of geodesic ellipses and of their sectors share. Lengths are in `unit`,
// directions in degrees counter-clockwise from east; what has not been set is NaN.
class QmlGeodesicShapeParameters : public QmlObject {
    Q_OBJECT
    Q_PROPERTY(QmlPoint* center READ center WRITE setCenter NOTIFY centerChanged)
    Q_PROPERTY(double semiAxis1Length READ semiAxis1Length WRITE setSemiAxis1Length NOTIFY
                   semiAxis1LengthChanged)
    Q_PROPERTY(double semiAxis2Length READ semiAxis2Length WRITE setSemiAxis2Length NOTIFY
                   semiAxis2LengthChanged)
    Q_PROPERTY(
        double axisDirection READ axisDirection WRITE setAxisDirection NOTIFY axisDirectionChanged)
    Q_PROPERTY(double maxSegmentLength READ maxSegmentLength WRITE setMaxSegmentLength NOTIFY
                   maxSegmentLengthChanged)
    Q_PROPERTY(QmlEnums::GeometryType geometryType READ geometryType WRITE setGeometryType NOTIFY
                   geometryTypeChanged)
    Q_PROPERTY(QmlLinearUnit* unit READ unit WRITE setUnit NOTIFY unitChanged)

public:
    // The centre and the unit are copies, both ways.
    QmlPoint* center() const { return newScriptObject<QmlPoint>(shape().center()); }
    void setCenter(QmlPoint* center);
    QmlLinearUnit* unit() const;
    void setUnit(QmlLinearUnit* unit);

    double semiAxis1Length() const { return shape().semiAxis1Length(); }
    void setSemiAxis1Length(double value);
    double semiAxis2Length() const { return shape().semiAxis2Length(); }
    void setSemiAxis2Length(double value);
    double axisDirection() const { return shape().axisDirection(); }
    void setAxisDirection(double value);
    double maxSegmentLength() const { return shape().maxSegmentLength(); }
    void setMaxSegmentLength(double value);
    QmlEnums::GeometryType geometryType() const {
        return QmlEnums::GeometryType(shape().geometryType());
    }
    void setGeometryType(QmlEnums::GeometryType type);

signals:
    void centerChanged();
    void semiAxis1LengthChanged();
    void semiAxis2LengthChanged();
    void axisDirectionChanged();
    void maxSegmentLengthChanged();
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
    Q_PROPERTY(double startDirection READ startDirection WRITE setStartDirection NOTIFY
                   startDirectionChanged)
    Q_PROPERTY(double sectorAngle READ sectorAngle WRITE setSectorAngle NOTIFY sectorAngleChanged)

public:
    explicit QmlGeodesicSectorParameters(QObject* parent = nullptr)
        : QmlGeodesicShapeParameters(parent) {}
    explicit QmlGeodesicSectorParameters(const VorlRuntimeQt::GeodesicSectorParameters& parameters,
                                         QObject* parent = nullptr)
        : QmlGeodesicShapeParameters(parent), m_parameters(parameters) {}

    const VorlRuntimeQt::GeodesicSectorParameters& rtParameters() const { return m_parameters; }

    double startDirection() const { return m_parameters.startDirection(); }
    void setStartDirection(double value);
    double sectorAngle() const { return m_parameters.sectorAngle(); }
    void setSectorAngle(double value);

signals:
    void startDirectionChanged();
    void sectorAngleChanged();

private:
    const Shape& shape() const override { return m_parameters; }
    Shape& shape() override { return m_parameters; }

    VorlRuntimeQt::GeodesicSectorParameters m_parameters;
};
