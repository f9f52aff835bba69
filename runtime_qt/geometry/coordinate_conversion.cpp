/*
 * Turns lists of points into written positions and back, with WGS 84 as the system between the
 * texts and the caller's spatial reference. Reading parses the texts and then projects the places
 * into the target; writing folds the points into one world, projects them to WGS 84 and formats
 * them there. The members of SpatialReference use these two paths directly and let exceptions
 * through, while CoordinateConversion catches them and keeps a message in one shared record.
 */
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

// What people read aloud and type counts in WGS 84, like the grids that a map shows, whatever
// system the coordinates are in.
std::shared_ptr<Notations> readersReference() {
    return Notations::create(4326);
}

// All of them, or it throws.
void move(Notations::Points& places, const SpatialReference::Core& from,
          const SpatialReference::Core& to) {
    // A local system has no known place on the globe, so there is no way from it to another system
    // or back.
    if (from->get_coordinate_system_type() == Notations::local ||
        to->get_coordinate_system_type() == Notations::local)
        Core_geometry::throw_invalid_call_exception();
    const auto way = Core_geometry::Projection_transformation::create(from, to);
    // The places are overwritten as they are projected, source and target being one array. A count
    // that falls short fails the whole batch, and the array is then of no further use.
    if (Core_geometry::Operator_project::local()->transform(way, places.data(), places.size(),
                                                            places.data()) != places.size())
        Core_geometry::throw_invalid_argument_exception("A place lies outside the reference.");
}

// This and the next throw the core's exceptions.
QList<Point> readPoints(const QStringList& texts, const SpatialReference& reference,
                        const Core_geometry::Notation_reader& reader) {
    Notations::Texts utf8;
    utf8.reserve(texts.size());
    for (const QString& text : texts)
        utf8.emplace_back(StringUtility::plainInput(text).toUtf8().constData());
    const auto wgs84 = readersReference();
    Notations::Points places = read_notation(*wgs84, reader, utf8);
    // Longitudes past the antimeridian come back into -180 to 180: 190 becomes -170 and -190
    // becomes 170. Exactly 180 or -180 passes unchanged.
    for (Core_geometry::Point_2D& place : places)
        place.x = std::abs(place.x) > 180 ? std::remainder(place.x, 360) : place.x;
    move(places, wgs84, reference.core());
    QList<Point> points;
    points.reserve(texts.size());
    for (const Core_geometry::Point_2D xy : places)
        points.append(Point(xy.x, xy.y, reference));
    return points;
}

QStringList writePoints(const QList<Point>& points, const SpatialReference& reference,
                        const Core_geometry::Notation_writer& writer) {
    Notations::Points places;
    places.reserve(points.size());
    for (const Point& point : points) {
        // The point is rebuilt from x and y alone, so a reference, z or m of its own plays no
        // part. Folding has to come before the projection, which would cut off places beyond the
        // edge of a projected world.
        const Point placed = Wrap_around_util::within_world(Point(point.x(), point.y(), reference));
        places.push_back({placed.x(), placed.y()});
    }
    const auto wgs84 = readersReference();
    move(places, reference.core(), wgs84);
    QStringList texts;
    texts.reserve(points.size());
    for (const std::string& text : write_notation(*wgs84, writer, places))
        texts.append(QString::fromStdString(text));
    return texts;
}

// One record for the process, built at the first call. Failures in the members of SpatialReference
// do not reach it.
Error_message& conversionError() {
    static Error_message record;
    return record;
}

} // namespace

int SpatialReference::mgrsConversionModeToInt(MgrsConversionMode mode) {
    // As an unsigned index a negative mode becomes huge, so one comparison rejects both ends of
    // the range.
    const auto index = static_cast<std::size_t>(mode);
    return index < std::size(coreMgrsModes) ? static_cast<int>(coreMgrsModes[index]) : -1;
}

MgrsConversionMode SpatialReference::intToMgrsConversionMode(int value) {
    // Looks for the core's value and returns its position, so old_style, third in the table, gives
    // mode 2. This holds only while the table follows the order of the enum.
    const auto found = std::ranges::find(coreMgrsModes, Notations::Mgrs_conversion_mode(value));
    return found == std::end(coreMgrsModes) ? MgrsConversionMode::Automatic
                                            : MgrsConversionMode(found - coreMgrsModes);
}

QList<Point> SpatialReference::fromMilitaryGrid(const QStringList& texts,
                                                MgrsConversionMode mode) const {
    if (texts.isEmpty() || isEmpty())
        return {};
    return readPoints(texts, *this,
                      {pe_mgrs_to_geog_extended, std::max(mgrsConversionModeToInt(mode), 0)});
}

QStringList SpatialReference::toMilitaryGrid(MgrsConversionMode mode, int numOfDigits,
                                             bool rounding, bool addSpaces,
                                             const QList<Point>& points) const {
    if (points.isEmpty() || isEmpty())
        return {};
    // An unknown mode comes back as -1, which has every bit set and would swamp the flags; it
    // counts as 0 instead.
    const int flags = std::max(mgrsConversionModeToInt(mode), 0) | (addSpaces ? PE_MGRS_SPACES : 0);
    return writePoints(
        points, *this,
        {PE_MGRS_BUFFER_SIZE, Core_geometry::write_military_grid, numOfDigits, rounding, flags});
}

QString CoordinateConversion::error(bool clear) {
    return conversionError().message(clear);
}

void CoordinateConversion::clearError() {
    conversionError().clear_message();
}

QStringList CoordinateConversion::write(const QList<Point>& points,
                                        const Core_geometry::Notation_writer& writer) {
    // This test comes first because first() must not be called on an empty list.
    if (points.isEmpty()) {
        conversionError().set_message("No valid points specified.");
    } else if (const auto reference = points.first().spatialReference(); reference.isEmpty()) {
        conversionError().set_message(emptyReferenceText);
    } else {
        try {
            return writePoints(points, reference, writer);
        } catch (const std::exception&) {
            // The exception's own text is dropped for a fixed one, and the texts of the other
            // points are lost with it.
            conversionError().set_message("Invalid Point encountered.");
        }
    }
    return {};
}

QList<Point> CoordinateConversion::read(const QStringList& texts, const SpatialReference& reference,
                                        const Core_geometry::Notation_reader& reader) {
    if (reference.isEmpty()) {
        // The reference is checked before the texts, so an empty one is recorded even when there
        // is nothing to read. An empty list with a usable reference is no failure and records
        // nothing, unlike in write.
        conversionError().set_message(emptyReferenceText);
    } else if (!texts.isEmpty()) {
        try {
            return readPoints(texts, reference, reader);
        } catch (const std::exception&) {
            conversionError().set_message("Improperly formatted string encountered.");
        }
    }
    return {};
}

} // namespace VorlRuntimeQt
