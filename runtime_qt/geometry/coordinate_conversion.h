#pragma once

#include "core/geometry/references/notations.h"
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
//
// Readers take the spatial reference that the points are to have. Writers take all points as lying
// in that of the first, and none is a failure. `digits` are the decimals of the last field in the
// degree forms, and the digits of each coordinate in the others, where the rest is cut off unless
// `rounding` is set.
class CoordinateConversion {
public:
    // The latest failure in any thread; a success leaves it alone.
    static QString error(bool clear = false);
    static void clearError();

    // "38.889N 077.035W". Each of the three degree readers takes every degree form, latitude first.
    static QStringList PointsToDecimalDegrees(const QList<Point>& points, int digits) {
        return write(points, {PE_DEGREES_BUFFER_SIZE, pe_geog_to_dd, digits});
    }
    static QString PointToDecimalDegrees(const Point& point, int digits) {
        return PointsToDecimalDegrees({point}, digits).value(0);
    }
    static QList<Point> DecimalDegreesToPoints(const QStringList& texts,
                                               const SpatialReference& reference) {
        return read(texts, reference, Core_geometry::read_degrees);
    }
    static Point DecimalDegreesToPoint(const QString& text, const SpatialReference& reference) {
        return DecimalDegreesToPoints({text}, reference).value(0);
    }

    // "38 53.37N 077 02.12W"
    static QStringList PointsToDegreesDecimalMinutes(const QList<Point>& points, int digits) {
        return write(points, {PE_DEGREES_BUFFER_SIZE, pe_geog_to_ddm, digits});
    }
    static QString PointToDegreesDecimalMinutes(const Point& point, int digits) {
        return PointsToDegreesDecimalMinutes({point}, digits).value(0);
    }
    static QList<Point> DegreesDecimalMinutesToPoints(const QStringList& texts,
                                                      const SpatialReference& reference) {
        return read(texts, reference, Core_geometry::read_degrees);
    }
    static Point DegreesDecimalMinutesToPoint(const QString& text,
                                              const SpatialReference& reference) {
        return DegreesDecimalMinutesToPoints({text}, reference).value(0);
    }

    // "38 53 22.2N 077 02 06.9W"
    static QStringList PointsToDegreesMinutesSeconds(const QList<Point>& points, int digits) {
        return write(points, {PE_DEGREES_BUFFER_SIZE, pe_geog_to_dms, digits});
    }
    static QString PointToDegreesMinutesSeconds(const Point& point, int digits) {
        return PointsToDegreesMinutesSeconds({point}, digits).value(0);
    }
    static QList<Point> DegreesMinutesSecondsToPoints(const QStringList& texts,
                                                      const SpatialReference& reference) {
        return read(texts, reference, Core_geometry::read_degrees);
    }
    static Point DegreesMinutesSecondsToPoint(const QString& text,
                                              const SpatialReference& reference) {
        return DegreesMinutesSecondsToPoints({text}, reference).value(0);
    }

    // "206LT26"
    static QStringList PointsToGars(const QList<Point>& points) {
        return write(points, {PE_GARS_BUFFER_SIZE, pe_geog_to_gars});
    }
    static QString PointToGars(const Point& point) { return PointsToGars({point}).value(0); }
    static QList<Point> GarsToPoints(const QStringList& texts, const SpatialReference& reference,
                                     GarsConversionMode mode) {
        return read(texts, reference, {pe_gars_to_geog, engineMode(mode)});
    }
    static Point GarsToPoint(const QString& text, const SpatialReference& reference,
                             GarsConversionMode mode) {
        return GarsToPoints({text}, reference, mode).value(0);
    }

    // "GJNJ579534"
    static QStringList PointsToGeoref(const QList<Point>& points, int digits, bool rounding) {
        return write(points, {PE_GEOREF_BUFFER_SIZE, pe_geog_to_georef, digits, rounding});
    }
    static QString PointToGeoref(const Point& point, int digits, bool rounding) {
        return PointsToGeoref({point}, digits, rounding).value(0);
    }
    static QList<Point> GeorefToPoints(const QStringList& texts,
                                       const SpatialReference& reference) {
        return read(texts, reference, pe_georef_to_geog);
    }
    static Point GeorefToPoint(const QString& text, const SpatialReference& reference) {
        return GeorefToPoints({text}, reference).value(0);
    }

    // "18SUJ235065"
    static QStringList PointsToMgrs(const QList<Point>& points, MgrsConversionMode mode, int digits,
                                    bool rounding, bool spaces) {
        return write(points, {PE_MGRS_BUFFER_SIZE, Core_geometry::write_military_grid, digits,
                              rounding, engineMode(mode) | (spaces ? PE_MGRS_SPACES : 0)});
    }
    static QString PointToMgrs(const Point& point, MgrsConversionMode mode, int digits,
                               bool rounding, bool spaces) {
        return PointsToMgrs({point}, mode, digits, rounding, spaces).value(0);
    }
    static QList<Point> MgrsToPoints(const QStringList& texts, const SpatialReference& reference,
                                     MgrsConversionMode mode) {
        return read(texts, reference, {pe_mgrs_to_geog_extended, engineMode(mode)});
    }
    static Point MgrsToPoint(const QString& text, const SpatialReference& reference,
                             MgrsConversionMode mode) {
        return MgrsToPoints({text}, reference, mode).value(0);
    }

    // "18S UJ 234 064"
    static QStringList PointsToUsng(const QList<Point>& points, int digits, bool rounding,
                                    bool spaces) {
        return write(points, {PE_MGRS_BUFFER_SIZE, pe_geog_to_usng, digits, rounding, spaces});
    }
    static QString PointToUsng(const Point& point, int digits, bool rounding, bool spaces) {
        return PointsToUsng({point}, digits, rounding, spaces).value(0);
    }
    static QList<Point> UsngToPoints(const QStringList& texts, const SpatialReference& reference) {
        return read(texts, reference, pe_usng_to_geog);
    }
    static Point UsngToPoint(const QString& text, const SpatialReference& reference) {
        return UsngToPoints({text}, reference).value(0);
    }

    // "18N 323481 4306482"
    static QStringList PointsToUtm(const QList<Point>& points, UtmConversionMode mode,
                                   bool spaces) {
        return write(points, {PE_UTM_BUFFER_SIZE, pe_geog_to_utm,
                              engineMode(mode) | (spaces ? PE_UTM_SPACES : 0)});
    }
    static QString PointToUtm(const Point& point, UtmConversionMode mode, bool spaces) {
        return PointsToUtm({point}, mode, spaces).value(0);
    }
    static QList<Point> UtmToPoints(const QStringList& texts, const SpatialReference& reference,
                                    UtmConversionMode mode) {
        return read(texts, reference, {pe_utm_to_geog, engineMode(mode)});
    }
    static Point UtmToPoint(const QString& text, const SpatialReference& reference,
                            UtmConversionMode mode) {
        return UtmToPoints({text}, reference, mode).value(0);
    }

private:
    // By a function of core/pe_rs/notations/notations.h, with its options.
    static QStringList write(const QList<Point>& points,
                             const Core_geometry::Notation_writer& writer);
    static QList<Point> read(const QStringList& texts, const SpatialReference& reference,
                             const Core_geometry::Notation_reader& reader);

    static int engineMode(MgrsConversionMode mode) {
        return std::max(SpatialReference::mgrsConversionModeToInt(mode), 0);
    }
    static int engineMode(UtmConversionMode mode) {
        return mode == UtmConversionMode::UseNorthSouthLatitudeIndicators
                   ? PE_UTM_HEMISPHERE_LETTERS
                   : 0;
    }
    static int engineMode(GarsConversionMode mode) {
        return mode == GarsConversionMode::Center ? PE_GARS_CENTER : PE_GARS_LOWER_LEFT;
    }
};

} // namespace VorlRuntimeQt
