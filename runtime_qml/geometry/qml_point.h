#pragma once

#include "runtime_qml/geometry/qml_geometry.h"
#include "runtime_qt/geometry/coordinate_conversion.h"

#include <QVector2D>
#include <QVector3D>
#include <QVector4D>

class QmlGeodesicDistanceResult;

// A place in a spatial reference. Empty while x or y is NaN.
//
// `x` and `y` count to the east and the north, in the unit of the spatial reference: in WGS 84, `x`
// is the longitude. A few references count the other way, such as the southern African Lo grids: to
// the west and the south.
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
    // The height: 0 without one, NaN in an empty point. Writing it gives the point a height.
    double z() const { return m_point.z(); }
    void setZ(double z);
    // The measure, such as a distance along a road. NaN without one.
    double m() const { return m_point.m(); }
    void setM(double m);

    // `x` and `y`.
    QPointF point() const { return {x(), y()}; }
    void setPoint(const QPointF& point) { setXY(point.x(), point.y()); }
    // `x` and `y`, in single precision.
    QVector2D vector2D() const { return QVector2D(x(), y()); }
    void setVector2D(const QVector2D& v) { setXY(v.x(), v.y()); }
    // `x`, `y` and `z`, in single precision.
    QVector3D vector3D() const { return QVector3D(x(), y(), z()); }
    void setVector3D(const QVector3D& v) { setXYZ(v.x(), v.y(), v.z()); }
    // `x`, `y`, `z` and `m`, in single precision.
    QVector4D vector4D() const { return QVector4D(x(), y(), z(), m()); }
    void setVector4D(const QVector4D& v) { setXYZM(v.x(), v.y(), v.z(), v.w()); }

    // Keeps the height and the measure.
    Q_INVOKABLE void setXY(double x, double y);
    // Keeps the measure.
    Q_INVOKABLE void setXYZ(double x, double y, double z);
    // Sets all four at once.
    Q_INVOKABLE void setXYZM(double x, double y, double z, double m);

    // A copy in another spatial reference. Null, with an error, where either of the two is missing.
    Q_INVOKABLE QmlPoint* project(QmlSpatialReference* spatialReference);

    // In WGS 84. Empty for a point that the notation cannot write, or without a spatial reference.
    Q_INVOKABLE QString toDecimalDegrees(int numberOfDigits) const {
        return Written::PointToDecimalDegrees(pointToWrite(), numberOfDigits);
    }
    // Such as "38 53.37N 077 02.12W" with 2 digits.
    Q_INVOKABLE QString toDegreesDecimalMinutes(int numberOfDigits) const {
        return Written::PointToDegreesDecimalMinutes(pointToWrite(), numberOfDigits);
    }
    // Such as "38 53 22.2N 077 02 06.9W" with 1 digit.
    Q_INVOKABLE QString toDegreesMinutesSeconds(int numberOfDigits) const {
        return Written::PointToDegreesMinutesSeconds(pointToWrite(), numberOfDigits);
    }
    // Such as "206LT26": the cell of five minutes that the point lies in.
    Q_INVOKABLE QString toGars() const { return Written::PointToGars(pointToWrite()); }
    // Such as "GJNJ579534" with 3 digits for each coordinate.
    Q_INVOKABLE QString toGeoref(int numberOfDigits, bool roundToNearestWholeNumber) const {
        return Written::PointToGeoref(pointToWrite(), numberOfDigits, roundToNearestWholeNumber);
    }
    // Such as "18SUJ235065" with 3 digits for each coordinate.
    Q_INVOKABLE QString toMgrs(QmlEnums::MgrsConversionMode conversionMode, int numberOfDigits,
                               bool roundToNearestWholeNumber, bool addSpaces) {
        const VorlRuntimeQt::Point& point = pointToWrite();
        if (!acceptEnum(conversionMode))
            return {};
        return Written::PointToMgrs(point,
                                    enumCast<VorlRuntimeQt::MgrsConversionMode>(conversionMode),
                                    numberOfDigits, roundToNearestWholeNumber, addSpaces);
    }
    // Such as "18S UJ 234 064" with 3 digits for each coordinate.
    Q_INVOKABLE QString toUsng(int numberOfDigits, bool roundToNearestWholeNumber,
                               bool addSpaces) const {
        return Written::PointToUsng(pointToWrite(), numberOfDigits, roundToNearestWholeNumber,
                                    addSpaces);
    }
    // Such as "18N 323481 4306482", in whole metres.
    Q_INVOKABLE QString toUtm(QmlEnums::UtmConversionMode conversionMode, bool addSpaces) {
        const VorlRuntimeQt::Point& point = pointToWrite();
        if (!acceptEnum(conversionMode))
            return {};
        return Written::PointToUtm(
            point, enumCast<VorlRuntimeQt::UtmConversionMode>(conversionMode), addSpaces);
    }

    // The shortest way on the ellipsoid. Without a unit, in that of the other point's spatial
    // reference, or in metres where that counts in degrees.
    Q_INVOKABLE QmlGeodesicDistanceResult* geodesicDistance(QmlPoint* point,
                                                            QmlUnit* unit = nullptr);
    // A copy that lies this far away. The degrees count clockwise from true north, which is not the
    // north of every grid. Without a unit, the distance is in that of the spatial reference, or in
    // metres where that counts in degrees.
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
    using Written = VorlRuntimeQt::CoordinateConversion;

    const VorlRuntimeQt::Point& pointToWrite() const {
        noteReader();
        return m_point;
    }

    VorlRuntimeQt::Point m_point;
};

// KartixRuntime.coordinateConversion: reads written coordinates, which count in WGS 84. Each call
// makes a new point in `spatialReference`, an empty one when the text cannot be read or contradicts
// itself, or the reference is null. Points write themselves.
class QmlCoordinateConversion : public QmlObject {
    Q_OBJECT

public:
    explicit QmlCoordinateConversion(QObject* parent = nullptr) : QmlObject(parent) {}

    // Such as "38.889N 077.035W", latitude first. This and the next two read each other's texts
    // too. Beware of national grids: a pair of six or seven digits, such as "101500 324800", is
    // read as degrees, minutes and seconds.
    Q_INVOKABLE QmlPoint* decimalDegreesToPoint(const QString& coordinate,
                                                QmlSpatialReference* spatialReference) const {
        return newScriptObject<QmlPoint>(
            Written::DecimalDegreesToPoint(coordinate, referenceOf(spatialReference)));
    }
    // Such as "38 53.37N 077 02.12W", latitude first.
    Q_INVOKABLE QmlPoint*
    degreesDecimalMinutesToPoint(const QString& coordinate,
                                 QmlSpatialReference* spatialReference) const {
        return newScriptObject<QmlPoint>(
            Written::DegreesDecimalMinutesToPoint(coordinate, referenceOf(spatialReference)));
    }
    // Such as "38 53 22.2N 077 02 06.9W", latitude first.
    Q_INVOKABLE QmlPoint*
    degreesMinutesSecondsToPoint(const QString& coordinate,
                                 QmlSpatialReference* spatialReference) const {
        return newScriptObject<QmlPoint>(
            Written::DegreesMinutesSecondsToPoint(coordinate, referenceOf(spatialReference)));
    }
    // Such as "206LT26", which names a cell. The mode says whether its centre or its lower left
    // corner is meant.
    Q_INVOKABLE QmlPoint* garsToPoint(const QString& coordinate,
                                      QmlSpatialReference* spatialReference,
                                      QmlEnums::GarsConversionMode conversionMode) {
        if (!acceptEnum(conversionMode))
            return nullptr;
        return newScriptObject<QmlPoint>(
            Written::GarsToPoint(coordinate, referenceOf(spatialReference),
                                 enumCast<VorlRuntimeQt::GarsConversionMode>(conversionMode)));
    }
    // Such as "GJNJ579534".
    Q_INVOKABLE QmlPoint* georefToPoint(const QString& coordinate,
                                        QmlSpatialReference* spatialReference) const {
        return newScriptObject<QmlPoint>(
            Written::GeorefToPoint(coordinate, referenceOf(spatialReference)));
    }
    // Such as "18SUJ235065". The mode must be the one that the text was written with.
    Q_INVOKABLE QmlPoint* mgrsToPoint(const QString& coordinate,
                                      QmlSpatialReference* spatialReference,
                                      QmlEnums::MgrsConversionMode conversionMode) {
        if (!acceptEnum(conversionMode))
            return nullptr;
        return newScriptObject<QmlPoint>(
            Written::MgrsToPoint(coordinate, referenceOf(spatialReference),
                                 enumCast<VorlRuntimeQt::MgrsConversionMode>(conversionMode)));
    }
    // Such as "18S UJ 234 064".
    Q_INVOKABLE QmlPoint* usngToPoint(const QString& coordinate,
                                      QmlSpatialReference* spatialReference) const {
        return newScriptObject<QmlPoint>(
            Written::UsngToPoint(coordinate, referenceOf(spatialReference)));
    }
    // Such as "18N 323481 4306482". The mode says whether the letter is the hemisphere or a band of
    // latitude.
    Q_INVOKABLE QmlPoint* utmToPoint(const QString& coordinate,
                                     QmlSpatialReference* spatialReference,
                                     QmlEnums::UtmConversionMode conversionMode) {
        if (!acceptEnum(conversionMode))
            return nullptr;
        return newScriptObject<QmlPoint>(
            Written::UtmToPoint(coordinate, referenceOf(spatialReference),
                                enumCast<VorlRuntimeQt::UtmConversionMode>(conversionMode)));
    }

private:
    using Written = VorlRuntimeQt::CoordinateConversion;

    static VorlRuntimeQt::SpatialReference referenceOf(const QmlSpatialReference* reference) {
        return reference ? reference->rtSpatialReference() : VorlRuntimeQt::SpatialReference();
    }
};
