#pragma once

#include "runtime_qml/geometry/qml_point.h"

// KartixRuntime.coordinateConversion: reads written coordinates, which count in WGS 84. Each call
// makes a new point in `spatialReference`, an empty one when the text cannot be read or the
// reference is null. Points write themselves.
class QmlCoordinateConversion : public QmlObject {
    Q_OBJECT

public:
    explicit QmlCoordinateConversion(QObject* parent = nullptr) : QmlObject(parent) {}

    Q_INVOKABLE QmlPoint* decimalDegreesToPoint(const QString& coordinate,
                                                QmlSpatialReference* spatialReference) const;
    Q_INVOKABLE QmlPoint* degreesDecimalMinutesToPoint(const QString& coordinate,
                                                       QmlSpatialReference* spatialReference) const;
    Q_INVOKABLE QmlPoint* degreesMinutesSecondsToPoint(const QString& coordinate,
                                                       QmlSpatialReference* spatialReference) const;
    Q_INVOKABLE QmlPoint* garsToPoint(const QString& coordinate,
                                      QmlSpatialReference* spatialReference,
                                      QmlEnums::GarsConversionMode conversionMode);
    Q_INVOKABLE QmlPoint* georefToPoint(const QString& coordinate,
                                        QmlSpatialReference* spatialReference) const;
    Q_INVOKABLE QmlPoint* mgrsToPoint(const QString& coordinate,
                                      QmlSpatialReference* spatialReference,
                                      QmlEnums::MgrsConversionMode conversionMode);
    Q_INVOKABLE QmlPoint* usngToPoint(const QString& coordinate,
                                      QmlSpatialReference* spatialReference) const;
    Q_INVOKABLE QmlPoint* utmToPoint(const QString& coordinate,
                                     QmlSpatialReference* spatialReference,
                                     QmlEnums::UtmConversionMode conversionMode);
};
