#include "runtime_qt/geometry/coordinate_conversion.h"

#include "core/geometry/model/geometry_exception.h"
#include "core/geometry/projecting/operator_project.h"
#include "runtime_qt/core/error_message.h"
#include "runtime_qt/geometry/wrap_around_util.h"
#include "utility_qt/string_utility.h"

namespace VorlRuntimeQt {
namespace {

using Notations = Core_geometry::Spatial_reference;

constexpr char emptyReferenceText[] = "Spatial Reference cannot be empty";

// In the order of MgrsConversionMode.
constexpr Notations::Mgrs_conversion_mode coreMgrsModes[] = {
    Notations::Mgrs_conversion_mode::automatic,
    Notations::Mgrs_conversion_mode::new_style,
    Notations::Mgrs_conversion_mode::old_style,
    Notations::Mgrs_conversion_mode::new_with_180_in_zone_01,
    Notations::Mgrs_conversion_mode::old_with_180_in_zone_01,
};

Notations::Mgrs_conversion_mode coreMode(MgrsConversionMode mode) {
    return Notations::Mgrs_conversion_mode(
        std::max(SpatialReference::mgrsConversionModeToInt(mode), 0));
}

Notations::Utm_conversion_mode_flags coreMode(UtmConversionMode mode) {
    return mode == UtmConversionMode::UseNorthSouthLatitudeIndicators
               ? Notations::Utm_conversion_mode_flags::north_south_indicators
               : Notations::Utm_conversion_mode_flags::no_mode;
}

Notations::Global_area_conversion_mode_flags coreMode(GarsConversionMode mode) {
    return mode == GarsConversionMode::Center
               ? Notations::Global_area_conversion_mode_flags::center
               : Notations::Global_area_conversion_mode_flags::lower_left;
}

// What people read aloud and type counts in WGS 84, like the grids that a map shows, whatever
// system the coordinates are in.
std::shared_ptr<Notations> readersReference() {
    return Notations::create(4326);
}

// All of them, or it throws.
void move(Notations::Points& places, const SpatialReference::Core& from,
          const SpatialReference::Core& to) {
    if (from->get_coordinate_system_type() == Notations::local ||
        to->get_coordinate_system_type() == Notations::local)
        Core_geometry::throw_invalid_call_exception();
    const auto way = Core_geometry::Projection_transformation::create(from, to);
    if (Core_geometry::Operator_project::local()->transform(way, places.data(), places.size(),
                                                            places.data()) != places.size())
        Core_geometry::throw_invalid_argument_exception("A place lies outside the reference.");
}

// `read(core reference, UTF-8 texts)` may throw.
template <class Read>
QList<Point> readByCore(const QStringList& texts, const SpatialReference& reference, Read read) {
    Notations::Texts utf8;
    utf8.reserve(texts.size());
    for (const QString& text : texts)
        utf8.emplace_back(StringUtility::plainInput(text).toUtf8().constData());
    const auto wgs84 = readersReference();
    Notations::Points places = read(*wgs84, utf8);
    for (Core_geometry::Point_2D& place : places)
        place.x = std::abs(place.x) > 180 ? std::remainder(place.x, 360) : place.x;
    move(places, wgs84, reference.core());
    QList<Point> points;
    points.reserve(texts.size());
    for (const Core_geometry::Point_2D xy : places)
        points.append(Point(xy.x, xy.y, reference));
    return points;
}

// `write(core reference, coordinates)` may throw.
template <class Write>
QStringList writeByCore(const QList<Point>& points, const SpatialReference& reference,
                        Write write) {
    Notations::Points places;
    places.reserve(points.size());
    for (const Point& point : points) {
        const Point placed = Wrap_around_util::within_world(Point(point.x(), point.y(), reference));
        places.push_back({placed.x(), placed.y()});
    }
    const auto wgs84 = readersReference();
    move(places, reference.core(), wgs84);
    QStringList texts;
    texts.reserve(points.size());
    for (const std::string& text : write(*wgs84, places))
        texts.append(QString::fromStdString(text));
    return texts;
}

Error_message& conversionError() {
    static Error_message record;
    return record;
}

template <class Read>
QList<Point> stringsToPoints(const QStringList& texts, const SpatialReference& reference,
                             Read read) {
    if (reference.isEmpty()) {
        conversionError().set_message(emptyReferenceText);
    } else if (!texts.isEmpty()) {
        try {
            return readByCore(texts, reference, read);
        } catch (const std::exception&) {
            conversionError().set_message("Improperly formatted string encountered.");
        }
    }
    return {};
}

template <class Write>
QStringList pointsToStrings(const QList<Point>& points, Write write) {
    if (points.isEmpty()) {
        conversionError().set_message("No valid points specified.");
    } else if (const auto reference = points.first().spatialReference(); reference.isEmpty()) {
        conversionError().set_message(emptyReferenceText);
    } else {
        try {
            return writeByCore(points, reference, write);
        } catch (const std::exception&) {
            conversionError().set_message("Invalid Point encountered.");
        }
    }
    return {};
}

} // namespace

int SpatialReference::mgrsConversionModeToInt(MgrsConversionMode mode) {
    const auto index = static_cast<std::size_t>(mode);
    return index < std::size(coreMgrsModes) ? static_cast<int>(coreMgrsModes[index]) : -1;
}

MgrsConversionMode SpatialReference::intToMgrsConversionMode(int value) {
    const auto found = std::ranges::find(coreMgrsModes, Notations::Mgrs_conversion_mode(value));
    return found == std::end(coreMgrsModes) ? MgrsConversionMode::Automatic
                                            : MgrsConversionMode(found - coreMgrsModes);
}

QList<Point> SpatialReference::fromMilitaryGrid(const QStringList& texts,
                                                MgrsConversionMode mode) const {
    if (texts.isEmpty() || isEmpty())
        return {};
    return readByCore(texts, *this, [=](auto& core, auto& utf8) {
        return core.from_military_grid(utf8, coreMode(mode));
    });
}

QStringList SpatialReference::toMilitaryGrid(MgrsConversionMode mode, int numOfDigits,
                                             bool rounding, bool addSpaces,
                                             const QList<Point>& points) const {
    if (points.isEmpty() || isEmpty())
        return {};
    return writeByCore(points, *this, [=](auto& core, auto& xy) {
        return core.to_military_grid(coreMode(mode), numOfDigits, rounding, addSpaces, xy);
    });
}

QString CoordinateConversion::error(bool clear) {
    return conversionError().message(clear);
}

void CoordinateConversion::clearError() {
    conversionError().clear_message();
}

Point CoordinateConversion::DecimalDegreesToPoint(const QString& text,
                                                  const SpatialReference& reference) {
    return DecimalDegreesToPoints({text}, reference).value(0);
}

QList<Point> CoordinateConversion::DecimalDegreesToPoints(const QStringList& texts,
                                                          const SpatialReference& reference) {
    return stringsToPoints(texts, reference,
                           [](auto& core, auto& utf8) { return core.from_decimal_degree(utf8); });
}

Point CoordinateConversion::DegreesDecimalMinutesToPoint(const QString& text,
                                                         const SpatialReference& reference) {
    return DegreesDecimalMinutesToPoints({text}, reference).value(0);
}

QList<Point>
CoordinateConversion::DegreesDecimalMinutesToPoints(const QStringList& texts,
                                                    const SpatialReference& reference) {
    return stringsToPoints(texts, reference, [](auto& core, auto& utf8) {
        return core.from_degree_decimal_minute(utf8);
    });
}

Point CoordinateConversion::DegreesMinutesSecondsToPoint(const QString& text,
                                                         const SpatialReference& reference) {
    return DegreesMinutesSecondsToPoints({text}, reference).value(0);
}

QList<Point>
CoordinateConversion::DegreesMinutesSecondsToPoints(const QStringList& texts,
                                                    const SpatialReference& reference) {
    return stringsToPoints(texts, reference, [](auto& core, auto& utf8) {
        return core.from_degree_minute_second(utf8);
    });
}

Point CoordinateConversion::GarsToPoint(const QString& text, const SpatialReference& reference,
                                        GarsConversionMode mode) {
    return GarsToPoints({text}, reference, mode).value(0);
}

QList<Point> CoordinateConversion::GarsToPoints(const QStringList& texts,
                                                const SpatialReference& reference,
                                                GarsConversionMode mode) {
    return stringsToPoints(texts, reference, [=](auto& core, auto& utf8) {
        return core.from_global_area(utf8, coreMode(mode));
    });
}

Point CoordinateConversion::GeorefToPoint(const QString& text, const SpatialReference& reference) {
    return GeorefToPoints({text}, reference).value(0);
}

QList<Point> CoordinateConversion::GeorefToPoints(const QStringList& texts,
                                                  const SpatialReference& reference) {
    return stringsToPoints(texts, reference, [](auto& core, auto& utf8) {
        return core.from_world_geographic_reference(utf8);
    });
}

Point CoordinateConversion::MgrsToPoint(const QString& text, const SpatialReference& reference,
                                        MgrsConversionMode mode) {
    return MgrsToPoints({text}, reference, mode).value(0);
}

QList<Point> CoordinateConversion::MgrsToPoints(const QStringList& texts,
                                                const SpatialReference& reference,
                                                MgrsConversionMode mode) {
    return stringsToPoints(texts, reference, [=](auto& core, auto& utf8) {
        return core.from_military_grid(utf8, coreMode(mode));
    });
}

Point CoordinateConversion::UsngToPoint(const QString& text, const SpatialReference& reference) {
    return UsngToPoints({text}, reference).value(0);
}

QList<Point> CoordinateConversion::UsngToPoints(const QStringList& texts,
                                                const SpatialReference& reference) {
    return stringsToPoints(texts, reference, [](auto& core, auto& utf8) {
        return core.from_united_states_national_grid(utf8);
    });
}

Point CoordinateConversion::UtmToPoint(const QString& text, const SpatialReference& reference,
                                       UtmConversionMode mode) {
    return UtmToPoints({text}, reference, mode).value(0);
}

QList<Point> CoordinateConversion::UtmToPoints(const QStringList& texts,
                                               const SpatialReference& reference,
                                               UtmConversionMode mode) {
    return stringsToPoints(texts, reference, [=](auto& core, auto& utf8) {
        return core.from_universal_transverse_mercator(coreMode(mode), utf8);
    });
}

QString CoordinateConversion::PointToDecimalDegrees(const Point& point, int digits) {
    return PointsToDecimalDegrees({point}, digits).value(0);
}

QStringList CoordinateConversion::PointsToDecimalDegrees(const QList<Point>& points, int digits) {
    return pointsToStrings(
        points, [=](auto& core, auto& xy) { return core.to_decimal_degree(xy, digits); });
}

QString CoordinateConversion::PointToDegreesDecimalMinutes(const Point& point, int digits) {
    return PointsToDegreesDecimalMinutes({point}, digits).value(0);
}

QStringList CoordinateConversion::PointsToDegreesDecimalMinutes(const QList<Point>& points,
                                                                int digits) {
    return pointsToStrings(
        points, [=](auto& core, auto& xy) { return core.to_degree_decimal_minute(xy, digits); });
}

QString CoordinateConversion::PointToDegreesMinutesSeconds(const Point& point, int digits) {
    return PointsToDegreesMinutesSeconds({point}, digits).value(0);
}

QStringList CoordinateConversion::PointsToDegreesMinutesSeconds(const QList<Point>& points,
                                                                int digits) {
    return pointsToStrings(
        points, [=](auto& core, auto& xy) { return core.to_degree_minute_second(xy, digits); });
}

QString CoordinateConversion::PointToGars(const Point& point) {
    return PointsToGars({point}).value(0);
}

QStringList CoordinateConversion::PointsToGars(const QList<Point>& points) {
    return pointsToStrings(points, [](auto& core, auto& xy) { return core.to_global_area(xy); });
}

QString CoordinateConversion::PointToGeoref(const Point& point, int digits, bool rounding) {
    return PointsToGeoref({point}, digits, rounding).value(0);
}

QStringList CoordinateConversion::PointsToGeoref(const QList<Point>& points, int digits,
                                                 bool rounding) {
    return pointsToStrings(points, [=](auto& core, auto& xy) {
        return core.to_world_geographic_reference(xy, digits, rounding);
    });
}

QString CoordinateConversion::PointToMgrs(const Point& point, MgrsConversionMode mode, int digits,
                                          bool rounding, bool spaces) {
    return PointsToMgrs({point}, mode, digits, rounding, spaces).value(0);
}

QStringList CoordinateConversion::PointsToMgrs(const QList<Point>& points, MgrsConversionMode mode,
                                               int digits, bool rounding, bool spaces) {
    return pointsToStrings(points, [=](auto& core, auto& xy) {
        return core.to_military_grid(coreMode(mode), digits, rounding, spaces, xy);
    });
}

QString CoordinateConversion::PointToUsng(const Point& point, int digits, bool rounding,
                                          bool spaces) {
    return PointsToUsng({point}, digits, rounding, spaces).value(0);
}

QStringList CoordinateConversion::PointsToUsng(const QList<Point>& points, int digits,
                                               bool rounding, bool spaces) {
    return pointsToStrings(points, [=](auto& core, auto& xy) {
        return core.to_united_states_national_grid(digits, rounding, spaces, xy);
    });
}

QString CoordinateConversion::PointToUtm(const Point& point, UtmConversionMode mode, bool spaces) {
    return PointsToUtm({point}, mode, spaces).value(0);
}

QStringList CoordinateConversion::PointsToUtm(const QList<Point>& points, UtmConversionMode mode,
                                              bool spaces) {
    return pointsToStrings(points, [=](auto& core, auto& xy) {
        return core.to_universal_transverse_mercator(coreMode(mode), spaces, xy);
    });
}

} // namespace VorlRuntimeQt
