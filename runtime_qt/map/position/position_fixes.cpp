#include "runtime_qt/map/position/position_fixes.h"

#include "runtime_qt/core/failure_texts.h"
#include "runtime_qt/geometry/geometry_engine.h"
#include "runtime_qt/map/images.h"

#include <QGeoPositionInfo>

namespace VorlRuntimeQt {

MarkerSymbol position_marker(const QString& name) {
    // In points: the small picture is 36 wide at 96 dpi, and shown at 0.72 of that. The others only
    // have more pixels.
    constexpr float size = 36 * 0.72f;
    return PictureMarkerSymbol(image_from_resource(name, "png", "gps", true), size, size);
}

bool tells_place(const QGeoPositionInfo& fix) {
    const QGeoCoordinate place = fix.coordinate();
    return fix.isValid() && (place.latitude() != 0 || place.longitude() != 0);
}

bool is_moving(const QGeoPositionInfo& fix) {
    return fix.attribute(QGeoPositionInfo::GroundSpeed) > 0;
}

Point map_point_of(const QGeoPositionInfo& fix, const SpatialReference& reference) {
    const Point point(fix.coordinate().longitude(), fix.coordinate().latitude(),
                      SpatialReference(4326));
    if (reference == point.spatialReference())
        return point;
    try {
        return GeometryEngine::project(point, reference);
    } catch (const std::exception&) {
        qWarning("A position cannot be projected: %s",
                 qUtf8Printable(message_of_current_exception()));
        return {};
    }
}

double Course_keeper::course_at(const QGeoPositionInfo& fix) {
    const QGeoCoordinate place = fix.coordinate();
    const double told = fix.attribute(QGeoPositionInfo::Direction);
    const double speed = fix.attribute(QGeoPositionInfo::GroundSpeed);
    // While they stand, many receivers tell no course, or 0°.
    const bool tells_course = std::abs(told) <= 360 && !(told == 0 && speed == 0);
    const bool is_news = tells_course && std::exchange(told_, told) != told;

    // In metres per second. What moves less only seems to: its receiver guesses a course, and its
    // places tell none. Whether it shows as moving is for `is_moving` to say.
    constexpr double slowest_walk = 0.4;
    const bool stands = speed < slowest_walk;
    if (is_news && !stands) {
        is_lost_ = false;
        course_ = told;
    }
    if (is_news || stands || !start_.isValid()) {
        start_ = place;
        return course_;
    }
    constexpr double least_way = 15; // metres, or the noise of the fixes would turn it
    const double accuracy = fix.attribute(QGeoPositionInfo::HorizontalAccuracy);
    if (start_.distanceTo(place) < std::fmax(least_way, accuracy))
        return course_;
    constexpr double largest_slant = 30; // degrees
    const double moved = std::exchange(start_, place).azimuthTo(place);
    is_lost_ |= !tells_course || std::abs(std::remainder(moved - told, 360)) > largest_slant;
    return course_ = is_lost_ ? moved : told;
}

} // namespace VorlRuntimeQt
