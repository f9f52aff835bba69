#pragma once

#include "runtime_qt/geometry/point.h"

#include <QStringList>

namespace VorlRuntimeQt {

// Whether the letter after a UTM zone is the latitude band or the hemisphere.
enum class UtmConversionMode { NoMode = 0, UseNorthSouthLatitudeIndicators = 1 };

// Which point stands for a GARS cell.
enum class GarsConversionMode { Center = 0, LowerLeft = 1 };

// Positions to and from their written forms. A text counts in WGS 84, whatever the spatial
// reference of the points.
//
// Nothing here throws. A failure gives an empty point, a null string or an empty list (one bad item
// fails its whole list) and leaves its reason in `error`. Any thread may call.
class CoordinateConversion {
public:
    // The latest failure in any thread; a success leaves it alone.
    static QString error(bool clear = false);
    static void clearError();

    // The points are in `reference`. Each of the three degree readers takes every degree form,
    // latitude first.
    static Point DecimalDegreesToPoint(const QString& text, const SpatialReference& reference);
    static Point DegreesDecimalMinutesToPoint(const QString& text,
                                              const SpatialReference& reference);
    static Point DegreesMinutesSecondsToPoint(const QString& text,
                                              const SpatialReference& reference);
    static Point GarsToPoint(const QString& text, const SpatialReference& reference,
                             GarsConversionMode mode);
    static Point GeorefToPoint(const QString& text, const SpatialReference& reference);
    static Point MgrsToPoint(const QString& text, const SpatialReference& reference,
                             MgrsConversionMode mode);
    static Point UsngToPoint(const QString& text, const SpatialReference& reference);
    static Point UtmToPoint(const QString& text, const SpatialReference& reference,
                            UtmConversionMode mode);

    static QList<Point> DecimalDegreesToPoints(const QStringList& texts,
                                               const SpatialReference& reference);
    static QList<Point> DegreesDecimalMinutesToPoints(const QStringList& texts,
                                                      const SpatialReference& reference);
    static QList<Point> DegreesMinutesSecondsToPoints(const QStringList& texts,
                                                      const SpatialReference& reference);
    static QList<Point> GarsToPoints(const QStringList& texts, const SpatialReference& reference,
                                     GarsConversionMode mode);
    static QList<Point> GeorefToPoints(const QStringList& texts, const SpatialReference& reference);
    static QList<Point> MgrsToPoints(const QStringList& texts, const SpatialReference& reference,
                                     MgrsConversionMode mode);
    static QList<Point> UsngToPoints(const QStringList& texts, const SpatialReference& reference);
    static QList<Point> UtmToPoints(const QStringList& texts, const SpatialReference& reference,
                                    UtmConversionMode mode);

    // `digits` are the decimals of the last field in the degree forms, and the digits of each
    // coordinate in the others, where the rest is cut off unless `rounding` is set.
    static QString PointToDecimalDegrees(const Point& point, int digits);
    static QString PointToDegreesDecimalMinutes(const Point& point, int digits);
    static QString PointToDegreesMinutesSeconds(const Point& point, int digits);
    static QString PointToGars(const Point& point);
    static QString PointToGeoref(const Point& point, int digits, bool rounding);
    static QString PointToMgrs(const Point& point, MgrsConversionMode mode, int digits,
                               bool rounding, bool spaces);
    static QString PointToUsng(const Point& point, int digits, bool rounding, bool spaces);
    static QString PointToUtm(const Point& point, UtmConversionMode mode, bool spaces);

    // All points count as lying in the spatial reference of the first. An empty list is a failure.
    static QStringList PointsToDecimalDegrees(const QList<Point>& points, int digits);
    static QStringList PointsToDegreesDecimalMinutes(const QList<Point>& points, int digits);
    static QStringList PointsToDegreesMinutesSeconds(const QList<Point>& points, int digits);
    static QStringList PointsToGars(const QList<Point>& points);
    static QStringList PointsToGeoref(const QList<Point>& points, int digits, bool rounding);
    static QStringList PointsToMgrs(const QList<Point>& points, MgrsConversionMode mode, int digits,
                                    bool rounding, bool spaces);
    static QStringList PointsToUsng(const QList<Point>& points, int digits, bool rounding,
                                    bool spaces);
    static QStringList PointsToUtm(const QList<Point>& points, UtmConversionMode mode, bool spaces);
};

} // namespace VorlRuntimeQt
