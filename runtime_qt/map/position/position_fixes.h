#pragma once

#include "runtime_qt/geometry/point.h"
#include "runtime_qt/symbols/marker_symbols.h"

#include <QGeoCoordinate>

class QGeoPositionInfo;

// What the position display and the position layer share.
namespace VorlRuntimeQt {

// One of the runtime's own markers, such as "sdk_gps_location".
MarkerSymbol position_marker(const QString& name);

// Whether the source has found its place. Without satellites some receivers report 0°, 0°.
bool tells_place(const QGeoPositionInfo& fix);

// Whether the device counts as moving, and so has the marker that shows its course.
bool is_moving(const QGeoPositionInfo& fix);

// The place of a valid fix in that reference; empty where it has none.
Point map_point_of(const QGeoPositionInfo& fix, const SpatialReference& reference);

// A course keeper tells which way a device moves, or last did: at rest, many receivers tell another
// course with each fix. Some lose it on the way, and Qt's reader of NMEA then repeats the last one.
// So a course that stays the same counts only while the device moves that way. From then on, and
// where none is told, it is that of the movement.
class Course_keeper {
public:
    // At that fix, in degrees clockwise from true north. One that stands keeps its course. NaN
    // before the first.
    double course_at(const QGeoPositionInfo& fix);

private:
    double course_ = qQNaN();
    double told_ = qQNaN();
    bool is_lost_ = false; // whether `told_` has been found wrong
    QGeoCoordinate start_; // of the movement since the last course
};

} // namespace VorlRuntimeQt
