#pragma once

#include "runtime_qml/geometry/qml_point.h"

// KartixRuntime.coordinateConversion: reads written coordinates, which count in WGS 84. Each call
// makes a new point in `spatialReference`, an empty one when the text cannot be read or contradicts
// itself, or the reference is null. Points write themselves.
class QmlCoordinateConversion : public QmlObject {
    Q_OBJECT

public:
    explicit QmlCoordinateConversion(QObject* parent = nullptr) : QmlObject(parent) {}

    // Such as "38.889N 077.035W", latitude first. This and the next two read each other's texts
    // too.
    Q_INVOKABLE QmlPoint* decimalDegreesToPoint(const QString& coordinate,
                                                QmlSpatialReference* spatialReference) const;
    // Such as "38 53.37N 077 02.12W", latitude first.
    Q_INVOKABLE QmlPoint* degreesDecimalMinutesToPoint(const QString& coordinate,
                                                       QmlSpatialReference* spatialReference) const;
    // Such as "38 53 22.2N 077 02 06.9W", latitude first.
    Q_INVOKABLE QmlPoint* degreesMinutesSecondsToPoint(const QString& coordinate,
                                                       QmlSpatialReference* spatialReference) const;
    // Such as "206LT26", which names a cell. The mode says whether its centre or its lower left
    // corner is meant.
    Q_INVOKABLE QmlPoint* garsToPoint(const QString& coordinate,
                                      QmlSpatialReference* spatialReference,
                                      QmlEnums::GarsConversionMode conversionMode);
    // Such as "GJNJ579534".
    Q_INVOKABLE QmlPoint* georefToPoint(const QString& coordinate,
                                        QmlSpatialReference* spatialReference) const;
    // Such as "18SUJ235065". The mode must be the one that the text was written with.
    Q_INVOKABLE QmlPoint* mgrsToPoint(const QString& coordinate,
                                      QmlSpatialReference* spatialReference,
                                      QmlEnums::MgrsConversionMode conversionMode);
    // Such as "18S UJ 234 064".
    Q_INVOKABLE QmlPoint* usngToPoint(const QString& coordinate,
                                      QmlSpatialReference* spatialReference) const;
    // Such as "18N 323481 4306482". The mode says whether the letter is the hemisphere or a band of
    // latitude.
    Q_INVOKABLE QmlPoint* utmToPoint(const QString& coordinate,
                                     QmlSpatialReference* spatialReference,
                                     QmlEnums::UtmConversionMode conversionMode);
};
