#pragma once

#include "runtime_qt/geometry/point.h"
#include "runtime_qt/symbols/marker_symbols.h"

class QGeoPositionInfo;

// What the position display and the position layer share.
namespace VorlRuntimeQt {

// One of the runtime's own markers, such as "sdk_gps_location".
MarkerSymbol position_marker(const QString& name);

// Whether the source has found its place. Without satellites some receivers report 0°, 0°.
bool tells_place(const QGeoPositionInfo& fix);

// The place of a valid fix in that reference; empty where it has none.
Point map_point_of(const QGeoPositionInfo& fix, const SpatialReference& reference);

} // namespace VorlRuntimeQt
