#pragma once

class QDate;
class QGeoCoordinate;

namespace VorlRuntimeQt {

// By how many degrees a compass points east of true north at that place; negative for west. Right
// to about half a degree until 2029, and less so later; close to the magnetic poles it tells
// nothing.
double magnetic_declination(const QGeoCoordinate& place, const QDate& day);

} // namespace VorlRuntimeQt
