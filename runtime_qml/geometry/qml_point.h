#pragma once

#include "runtime_qml/geometry/qml_geometry.h"
#include "runtime_qt/geometry/point.h"

#include <QVector2D>
#include <QVector3D>
#include <QVector4D>

class QmlGeodesicDistanceResult;

// A place in a spatial reference. Empty while x or y is NaN.
class QmlPoint : public QmlGeometry {
    Q_OBJECT
    Q_PROPERTY(double x READ x WRITE setX NOTIFY xChanged)
    Q_PROPERTY(double y READ y WRITE setY NOTIFY yChanged)
    Q_PROPERTY(double z READ z WRITE setZ NOTIFY zChanged)
    Q_PROPERTY(double m READ m WRITE setM NOTIFY mChanged)
    Q_PROPERTY(QPointF point READ point WRITE setPoint NOTIFY geometryChanged)
    Q_PROPERTY(QVector2D vector2D READ vector2D WRITE setVector2D NOTIFY geometryChanged)
    Q_PROPERTY(QVector3D vector3D READ vector3D WRITE setVector3D NOTIFY geometryChanged)
    Q_PROPERTY(QVector4D vector4D READ vector4D WRITE setVector4D NOTIFY geometryChanged)

public:
    explicit QmlPoint(QObject* parent = nullptr) : QmlGeometry(parent) {}
    explicit QmlPoint(const VorlRuntimeQt::Point& point, QObject* parent = nullptr);

    const VorlRuntimeQt::Geometry& rtGeometry() const override { return m_point; }
    VorlRuntimeQt::Geometry& rtGeometry() override { return m_point; }
    const VorlRuntimeQt::Point& rtPoint() const { return m_point; }
    // From a Point or from an object in a point's JSON form; empty from anything else.
    static VorlRuntimeQt::Point rtPoint(const QVariant& value);
    VorlRuntimeQt::Point toWgs84() const;

    QString toText() const override;
    bool hasZ() const override { return m_point.hasZ(); }
    bool hasM() const override { return m_point.hasM(); }

    double x() const { return m_point.x(); }
    void setX(double x);
    double y() const { return m_point.y(); }
    void setY(double y);
    double z() const { return m_point.z(); }
    void setZ(double z);
    double m() const { return m_point.m(); }
    void setM(double m);

    QPointF point() const { return {x(), y()}; }
    void setPoint(const QPointF& point) { setXY(point.x(), point.y()); }
    // In single precision.
    QVector2D vector2D() const { return QVector2D(x(), y()); }
    void setVector2D(const QVector2D& v) { setXY(v.x(), v.y()); }
    QVector3D vector3D() const { return QVector3D(x(), y(), z()); }
    void setVector3D(const QVector3D& v) { setXYZ(v.x(), v.y(), v.z()); }
    QVector4D vector4D() const { return QVector4D(x(), y(), z(), m()); }
    void setVector4D(const QVector4D& v) { setXYZM(v.x(), v.y(), v.z(), v.w()); }

    Q_INVOKABLE void setXY(double x, double y);
    Q_INVOKABLE void setXYZ(double x, double y, double z);
    Q_INVOKABLE void setXYZM(double x, double y, double z, double m);

    Q_INVOKABLE QmlPoint* project(QmlSpatialReference* spatialReference);

    // In WGS 84. Empty for a point that the notation cannot write, or without a spatial reference.
    Q_INVOKABLE QString toDecimalDegrees(int numberOfDigits) const;
    Q_INVOKABLE QString toDegreesDecimalMinutes(int numberOfDigits) const;
    Q_INVOKABLE QString toDegreesMinutesSeconds(int numberOfDigits) const;
    Q_INVOKABLE QString toGars() const;
    Q_INVOKABLE QString toGeoref(int numberOfDigits, bool roundToNearestWholeNumber) const;
    Q_INVOKABLE QString toMgrs(QmlEnums::MgrsConversionMode conversionMode, int numberOfDigits,
                               bool roundToNearestWholeNumber, bool addSpaces);
    Q_INVOKABLE QString toUsng(int numberOfDigits, bool roundToNearestWholeNumber,
                               bool addSpaces) const;
    Q_INVOKABLE QString toUtm(QmlEnums::UtmConversionMode conversionMode, bool addSpaces);

    // Without a unit, that of the (other) point's spatial reference. `degrees` is an azimuth.
    Q_INVOKABLE QmlGeodesicDistanceResult* geodesicDistance(QmlPoint* point,
                                                            QmlUnit* unit = nullptr);
    // The degrees count clockwise from true north, which is not the north of every grid.
    Q_INVOKABLE QmlGeometry* geodesicMove(double distance, double degrees,
                                          QmlLinearUnit* unit = nullptr);

signals:
    void xChanged();
    void yChanged();
    void zChanged();
    void mChanged();

protected:
    void emitAllChanged() override;

private:
    VorlRuntimeQt::Point m_point;
};
